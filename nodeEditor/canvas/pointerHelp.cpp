// What the pointer looks like over the canvas, what lights up below it, and the bubble help.
#include "nodeEditor/canvas/nodeGraphArea.h"

using namespace cursorAnswer;

namespace {

Int32 pointerOver(GuiBox& box, const BLPoint& point, const CanvasView& view, const BoxPin* pin) {
    using namespace pointer;
    const Int32 hit = box.hitTest(point.x, point.y, 2);
    if (hit & GuiBox::edge) {
        const Bool sideways = hit & (GuiBox::left + GuiBox::right), upright = hit & (GuiBox::top + GuiBox::bottom);
        return sideways && upright ? pointerCorner : sideways ? pointerEdgeX : pointerEdgeY;
    }
    if (pin || box.headerAt(point.x, point.y) || box.toggleAt(point.x, point.y, view)) return pointerPin;
    if (box.overResizeHandle(point.x, point.y, view)) return pointerCorner;
    if (box.overModeButton(point.x, point.y, view) || box.widgetAt(point.x, point.y, view)) return pointerControl;
    return pointerMove;
}

} // namespace

Int32 NodeGraphArea::Message(const BaseContainer& message, BaseContainer& result) {
    if (message.GetId() != windowMessage::BFM_GETCURSORINFO) return GeUserArea::Message(message, result);
    constexpr Int32 kX = 3, kY = 4;
    constexpr Float kMargin = 4, kPinScale = 1.7;
    Int32 x = message.GetInt32(kX), y = message.GetInt32(kY);
    ScreenToLocal(x, y);
    const BLPoint point = view.toCanvas({Float(x), Float(y)});
    GuiBox* over = boxAtPoint(point.x, point.y, kMargin);
    const BoxPin* pin = over ? over->pinAt(BoxPin::input, point.x, point.y, kPinScale) : nullptr;
    Bool changed = false;
    for (const auto& box : boxes) {
        const Bool hovered = box.get() == over;
        changed |= box->setHoverPin(hovered ? pin : nullptr) || box->hovered != hovered;
        box->hovered = hovered;
    }
    if (changed) Redraw();
    result.SetInt32(RESULT_CURSOR, over ? pointerOver(*over, point, view, pin) : Int32(pointer::pointerNormal));
    if (!over) return GeUserArea::Message(message, result);
    const BaseList2D* node = over->getObject();
    const String tip = over->headerToggleTip(over->toggleAt(point.x, point.y, view));
    result.SetString(RESULT_BUBBLEHELP_TITLE, over->title);
    result.SetString(RESULT_BUBBLEHELP, !tip.IsEmpty() ? tip
                                        : pin          ? pin->label
                                        : node         ? node->GetTypeName()
                                                       : String());
    return 1;
}
