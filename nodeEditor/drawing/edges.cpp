// What lies at the edges of the canvas, whatever its zoom: the tool strip at the left, the outputs of the open group at
// the right.
#include "core/pluginPrefs.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/drawing/colors.h"

#include <algorithm>

void NodeGraphArea::drawToolStrip() {
    if (stripContext.font.empty() || stripContext.font.size() != Float32(pluginPrefs->buttonFontSize))
        stripContext.font.createFromFace(stripContext.face, Float32(pluginPrefs->buttonFontSize));
    const Float top = categoryButtons.empty() ? 0 : categoryButtons.back().y + categoryButtons.back().h;
    const Float slide = (sideMenuReveal - 1) * pluginPrefs->buttonSize;
    for (cButton& button : nodeButtons) {
        if (!button.visible || button.y + button.h < 0 || button.y > areaSize.y) continue;
        button.opacity = button.y >= top || top <= 0 ? 1 : std::max(0.0, (button.y + button.h - top) / top);
        button.drawBL(stripContext, 1, slide, 0);
    }
    const Bool isExclusive = std::ranges::find(categoryButtons, true, &cButton::secondFlag) != categoryButtons.end();
    for (cButton& button : categoryButtons) {
        const Bool active = button.active;
        if (isExclusive) button.active = button.secondFlag;
        button.drawBL(stripContext, 1, slide, 0);
        button.active = active;
    }
}

void NodeGraphArea::drawGroupPorts() {
    constexpr Float kWidth = 80, kRadius = 5, kTitleX = 92, kTitleY = 12, kAfterStrip = 8;
    const GuiBox* group = findBoxById(currentGroup);
    if (!group) return;
    BLContext& context = mainContext.context;
    const Float strip = pluginPrefs->sideMenu ? pluginPrefs->buttonSize + kAfterStrip : 0;
    context.setFillStyle(BLRgba(0.8f, 0.8f, 0.8f));
    mainContext.drawTextSized(group->title, kTitleX + strip, kTitleY + 12, 14);
    context.setFillStyle(BLRgba(0.1f, 0.1f, 0.1f));
    context.fillRect(areaSize.x - kWidth, 0, kWidth, areaSize.y);
    for (Int32 i = 0; i < Int32(group->outputs.size()); ++i) {
        const BLPoint place = getPortPlace(i);
        if (GuiBox* member = findBoxById(group->outputs[std::size_t(i)].sourceBoxId)) {
            context.setStrokeStyle(BLRgba(0.8f, 0.8f, 0.8f));
            drawWireCurve(view.toScreen(member->pinPosition(0, true)), place);
        }
        context.setFillStyle(BLRgba32(248, 169, 0));
        context.fillCircle(place.x, place.y, kRadius);
    }
}
