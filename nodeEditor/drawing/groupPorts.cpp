// The outputs of the open group, at the right edge of the canvas.
#include "gui/sharedIcons.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

void NodeGraphArea::drawGroupPorts() {
    constexpr Float kWidth = 80, kRadius = 5, kTitleX = 92, kTitleY = 24, kAfterStrip = 8;
    const GuiBox* group = findBoxById(currentGroup);
    if (!group) return;
    const Float room = toolStrip.getRoom(), strip = room > 0 ? room + kAfterStrip : 0;
    drawCaption(group->title, kTitleX + strip, kTitleY, Vector(0.8));
    mainContext.setFillColor(Vector(0.1));
    mainContext.fillRect(view.size.x - kWidth, 0, view.size.x, view.size.y);
    for (Int32 i = 0; i < Int32(group->outputs.size()); ++i) {
        const BLPoint place = getPortPlace(i);
        if (GuiBox* member = findBoxById(group->outputs[std::size_t(i)].sourceBoxId)) {
            mainContext.setStrokeColor(Vector(0.8));
            drawWireCurve(view.toScreen(getWireStart(*member, 0)), place);
        }
        if (BaseBitmap* icon = sharedIcons->emptyPinIcon.get(); icon && mainContext.area) {
            DrawBitmap(icon, Int32(place.x - kRadius), Int32(place.y - kRadius), Int32(2 * kRadius), Int32(2 * kRadius),
                       0, 0, icon->GetBw(), icon->GetBh(), blit::blitAlpha);
            continue;
        }
        mainContext.context.set_fill_style(BLRgba32(248, 169, 0));
        mainContext.context.fill_circle(place.x, place.y, kRadius);
    }
}
