// What the pointer looks like over the canvas, what lights up below it, and the bubble help.
#include "catalogues/nodes/ids.h"
#include "core/numberText.h"
#include "gui/canvas/comboBox.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>
#include <cmath>

using namespace cursorAnswer;
using namespace pointer;

namespace {

struct Help {
    Int32 pointer;
    String text;
};

// With the section that holds it.
String getPath(const GuiBox& box, const BoxPin& row) {
    const String section = row.sectionIndex >= 0 ? box.rows[std::size_t(row.sectionIndex)].label + "/" : String();
    return section + row.label;
}

String withHelp(const String& label, const BoxPin& row) {
    const nodes::Row* parameter = row.tableRow;
    return parameter && !parameter->help.empty() ? label + "\n" + String(parameter->help) : label;
}

// By which scripts and expressions reach the parameter.
String getNumbers(const BoxPin& row) {
    return " ID:" + numberText(std::max(row.linkParamId, 0)) + "/" + numberText(row.valueParamId) +
           " gui:" + numberText(Int32(row.controlKind)) + " lmrPID:" + numberText(row.enginePinId) + " [" +
           String(Lumora::ApiInfo::getPinIdName(Lumora::Pin(row.enginePinId))) + "]";
}

Help helpForFrame(Int32 hit) {
    if (!(hit & GuiBox::edge)) return {pointerMove, {}};
    const Bool sideways = hit & (GuiBox::left + GuiBox::right), upright = hit & (GuiBox::top + GuiBox::bottom);
    return {sideways && upright ? pointerCorner : sideways ? pointerEdgeX : pointerEdgeY, {}};
}

Help helpForNode(GuiBox& box, const BLPoint& at, const CanvasView& view) {
    if (const auto toggle = box.toggleAt(at.x, at.y, view)) return {pointerPin, box.headerToggleTip(toggle)};
    if (box.overModeButton(at.x, at.y, view)) return {pointerControl, "Change State"};
    if (const BoxPin* pin = box.pinAt(at.x, at.y))
        return {pointerPin, pin->kind == BoxPin::output ? pin->label : withHelp("Input:" + getPath(box, *pin), *pin)};
    if (box.headerAt(at.x, at.y)) return {pointerPin, {}};
    if (const GuiWidget* widget = box.widgetAt(at.x, at.y, view)) {
        const BoxPin& row = *box.rowOfWidget(widget);
        return {pointerControl, withHelp(row.label + getNumbers(row), row)};
    }
    if (box.overResizeHandle(at.x, at.y, view)) return {pointerCorner, "Change Size"};
    return {pointerMove, {}};
}

} // namespace

Bool NodeGraphArea::markHovered() {
    const BLPoint point = view.toCanvas(pointerPos);
    const cButton* button = toolStrip.buttonAt(pointerPos);
    GuiBox* over = button ? nullptr : boxAtPoint(point.x, point.y);
    const BoxPin* pin = over ? over->pinAt(point.x, point.y) : nullptr;
    const BoxConnection* wire = button || over ? nullptr : wireAtPoint(pointerPos);
    Bool changed = toolStrip.markHovered(button);
    const auto set = [&](Bool& mark, Bool on) { changed |= std::exchange(mark, on) != on; };
    for (const auto& box : boxes) {
        changed |= box->setHoverPin(box.get() == over ? pin : nullptr);
        set(box->hovered, box.get() == over || (over && box->boxKind == GuiBox::node && over->holds(*box)));
        if (box->boxKind != GuiBox::commentFrame || gestureMode != noGesture) continue;
        const Int32 hit = box->hitTest(point.x, point.y);
        const Int32 edges = box->hovered && hit & GuiBox::edge ? hit & 0xFF : 0;
        changed |= std::exchange(box->edgeFlags, edges) != edges;
    }
    for (BoxConnection& each : lines) {
        set(each.hovered, &each == wire);
        set(each.midMark, &each == wire && isNearMiddle(each));
    }
    return changed;
}

// Where a click puts a node into the wire.
Bool NodeGraphArea::isNearMiddle(const BoxConnection& wire) const {
    const BLPoint middle{(wire.start.x + wire.end.x) / 2, (wire.start.y + wire.end.y) / 2};
    const Float length = std::hypot(wire.end.x - wire.start.x, wire.end.y - wire.start.y);
    return std::hypot(pointerPos.x - middle.x, pointerPos.y - middle.y) < std::max(10 * view.zoom, length / 7);
}

void NodeGraphArea::helpForBox(GuiBox& box, BaseContainer& result) {
    const BLPoint point = view.toCanvas(pointerPos);
    const Int32 hit = box.hitTest(point.x, point.y);
    Help help = box.boxKind == GuiBox::commentFrame ? helpForFrame(hit) : helpForNode(box, point, view);
    const BaseList2D* node = box.getObject();
    if (box.isGroup()) help.text = groupPortsTip(box);
    const String title = node ? box.title + " [" + node->GetTypeName() + "]" : box.title;
    if (!wireAtPoint(pointerPos))
        help.text += String(help.text.IsEmpty() ? "(" : "\n(") + numberText(Int32(box.x)) + "," +
                     numberText(Int32(box.y)) + "), (" + numberText(Int32(box.w)) + "," + numberText(Int32(box.h)) +
                     ")";
    result.SetInt32(RESULT_CURSOR, help.pointer);
    result.SetString(RESULT_BUBBLEHELP_TITLE, title);
    result.SetString(RESULT_BUBBLEHELP, help.text);
    result.SetString(RESULT_HELP1, title);
    result.SetBool(RESULT_SUPPRESSBUBBLE, false);
}

void NodeGraphArea::helpForWire(const BoxConnection& wire, BaseContainer& result) const {
    const GuiBox* source = findBoxById(wire.fromBoxId);
    GuiBox* target = findBoxById(wire.toBoxId);
    const BoxPin* row = source && target ? target->rowAt(wire.toPin) : nullptr;
    if (row) result.SetString(RESULT_BUBBLEHELP_TITLE, source->title + "  ->  " + target->title + ":" + row->label);
    result.SetString(RESULT_BUBBLEHELP, wire.midMark ? "Click to insert a node or\ndouble click to break the connection"
                                                     : "Double click to break the connection");
    result.SetBool(RESULT_SUPPRESSBUBBLE, false);
}

Int32 NodeGraphArea::Message(const BaseContainer& message, BaseContainer& result) {
    if (message.GetId() != windowMessage::BFM_GETCURSORINFO) return GeUserArea::Message(message, result);
    constexpr Int32 kX = 3, kY = 4;
    constexpr Float kNearEdge = 74;
    Int32 x = message.GetInt32(kX), y = message.GetInt32(kY);
    ScreenToLocal(x, y);
    pointerPos = {Float(x), Float(y)};
    if (toolStrip.comesAndGoes() && x >= 1 && x <= kNearEdge && gestureMode == noGesture) toolStrip.slide(true);

    result.SetInt32(RESULT_CURSOR, pointerNormal);
    GuiBox* owner = nullptr;
    if (GuiComboBox* list = findOpenList(owner)) {
        const BLPoint corner = view.toScreen({owner->x, owner->y}),
                      at{pointerPos.x - corner.x, pointerPos.y - corner.y};
        if (list->hitTestList(at, reach::kBox)) {
            list->mouseInput({}, at.x, at.y); // marks the choice
            Redraw();
            return 1;
        }
    }
    if (markHovered()) Redraw();
    const auto box = std::ranges::find(boxes, true, &GuiBox::hovered);
    const auto wire = std::ranges::find(lines, true, &BoxConnection::hovered);
    const cButton* button = toolStrip.buttonAt(pointerPos);
    if (box != boxes.end())
        helpForBox(**box, result);
    else if (wire != lines.end())
        helpForWire(*wire, result);
    else if (button && !button->toolTip.IsEmpty())
        result.SetString(RESULT_BUBBLEHELP, button->toolTip);
    else
        return GeUserArea::Message(message, result);
    return 1;
}
