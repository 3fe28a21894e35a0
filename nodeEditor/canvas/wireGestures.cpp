// Drawing wires from pin to pin, and taking them up again.
#include "core/engine/apiUpdate.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>
#include <cmath>

BoxConnection* NodeGraphArea::wireAtPoint(const BLPoint& pixel, Float limit) {
    BoxConnection* nearest = nullptr;
    for (BoxConnection& line : lines) {
        const Float distance = line.onScreen ? WireCurve(line.start, line.end).distance(pixel, limit) : -1;
        if (distance < 0) continue;
        limit = distance;
        nearest = &line;
    }
    return nearest;
}

// At an input that is fed, its wire is taken up; anywhere else a new one starts.
void NodeGraphArea::beginWire(GuiBox& box, BoxPin& pin) {
    Bool isOutput = false;
    const Int32 index = box.pinIndex(&pin, isOutput);
    const GuiBox* sender = isOutput ? getWireSource(box, pin) : nullptr;
    const BoxConnection* present = isOutput ? nullptr : findLineInto(box.boxId, index);
    wireDrag = {};
    expandedBoxId = -1;
    gestureMode = present ? moveWire : newWire;
    if (present) {
        wireDrag.fromBoxId = present->fromBoxId, wireDrag.fromPin = present->fromPin;
        wireDrag.toBoxId = box.boxId, wireDrag.toPin = index;
    } else if (isOutput) {
        if (sender) wireDrag.fromBoxId = sender->boxId, wireDrag.fromPin = sender == &box ? index : 0;
    } else {
        wireDrag.toBoxId = box.boxId, wireDrag.toPin = index;
    }
    GuiBox* source = findBoxById(wireDrag.fromBoxId);
    wireDrag.start = view.toScreen(source ? getWireStart(*source, wireDrag.fromPin) : box.pinPosition(pin));
    wireDrag.end = pointerPos;
}

Bool NodeGraphArea::canConnect(GuiBox& target, Int32 row, const GuiBox& source) const {
    GuiBox* fed = &target;
    enterGroupInput(fed, row);
    const BoxPin* pin = fed ? fed->rowAt(row) : nullptr;
    return pin && pin->accepts(source.category) && !isUpstream(&source, fed);
}

// A minimised box shows its pins while a wire is over it.
void NodeGraphArea::expandBelowWire(GuiBox* box) {
    if (box && box->getMode() != GuiBox::full && box->boxId != wireDrag.fromBoxId) {
        expandedBoxId = box->boxId;
        box->setMode(GuiBox::full);
    } else if (GuiBox* expanded = box ? nullptr : findBoxById(std::exchange(expandedBoxId, -1))) {
        expanded->restoreMode();
    }
}

// The colour says whether the wire can end here. From an output it snaps to pins, from an input it looks at whole
// boxes.
void NodeGraphArea::dragWire() {
    constexpr Vector kLoose{1, 1, 1}, kFits{0, 1, 0}, kRefused{1, 0, 0}, kBoxFits{0, 0, 1}, kBoxRefused{1, 1, 0};
    const BLPoint point = view.toCanvas(pointerPos);
    GuiBox* box = boxAtPoint(point.x, point.y);
    const BoxPin* pin = box ? box->pinAt(point.x, point.y) : nullptr;
    for (const auto& each : boxes) each->setHoverPin(each.get() == box ? pin : nullptr);
    expandBelowWire(box);
    wireDrag.end = pointerPos;
    wireDrag.color = kLoose;
    if (wireDrag.fromBoxId == -1) {
        GuiBox* target = findBoxById(wireDrag.toBoxId);
        const BoxPin* row = target ? target->rowAt(wireDrag.toPin) : nullptr;
        if (box && row) wireDrag.color = box != target && row->accepts(box->category) ? kBoxFits : kBoxRefused;
    } else if (const GuiBox* source = pin ? findBoxById(wireDrag.fromBoxId) : nullptr) {
        Bool isOutput = false;
        const Int32 index = box->pinIndex(pin, isOutput);
        wireDrag.end = view.toScreen(box->pinPosition(*pin));
        wireDrag.color = !isOutput && canConnect(*box, index, *source) ? kFits : kRefused;
    } else if (const Int32 port = portAtPoint(pointerPos); port != -1) {
        wireDrag.end = getPortPlace(port);
        wireDrag.color = kBoxFits;
    }
}

void NodeGraphArea::dropWire() {
    constexpr Float kShort = 11; // pixels: it was only touched
    const BLPoint point = view.toCanvas(pointerPos);
    GuiBox* box = boxAtPoint(point.x, point.y);
    const BoxPin* pin = box ? box->pinAt(point.x, point.y) : nullptr;
    Bool isOutput = false;
    const Int32 index = pin ? box->pinIndex(pin, isOutput) : -1;
    const Int32 port = pin || wireDrag.fromBoxId == -1 ? -1 : portAtPoint(pointerPos);
    for (const auto& each : boxes) each->setHoverPin(nullptr);

    if (gestureMode == moveWire) {
        const Float moved = std::hypot(pointerPos.x - pressPos.x, pointerPos.y - pressPos.y);
        const Bool isBack = box && box->boxId == wireDrag.toBoxId && index == wireDrag.toPin && !isOutput;
        if (moved <= kShort || isBack) return;
        const BoxConnection* other = pin && !isOutput ? findLineInto(box->boxId, index) : nullptr;
        const Int32 exchanged = other && box->boxId == wireDrag.toBoxId ? other->fromBoxId : -1;
        if (pin && !isOutput && !connectPinTo(*box, index, wireDrag.fromBoxId, wireDrag.fromPin)) return;
        if (port != -1 && !setPortSource(port, *findBoxById(wireDrag.fromBoxId))) return;
        disconnectBoxes(wireDrag.toBoxId, wireDrag.toPin);
        if (exchanged != -1 && exchanged != wireDrag.fromBoxId) connectPinTo(*box, wireDrag.toPin, exchanged, 0);
    } else if (pin && wireDrag.fromBoxId != -1 && !isOutput) {
        connectPinTo(*box, index, wireDrag.fromBoxId, wireDrag.fromPin);
    } else if (pin && wireDrag.fromBoxId == -1 && isOutput) {
        GuiBox *target = findBoxById(wireDrag.toBoxId), *source = getWireSource(*box, *pin);
        if (target && source) connectPinTo(*target, wireDrag.toPin, source->boxId, source == box ? index : 0);
    } else if (port != -1) {
        setPortSource(port, *findBoxById(wireDrag.fromBoxId));
    } else if (!box) {
        openInsertPopup(wireDrag);
    }
}

Bool NodeGraphArea::connectPinTo(GuiBox& target, Int32 row, Int32 fromBoxId, Int32 fromPin) {
    const GuiBox* source = findBoxById(fromBoxId);
    if (!source || !canConnect(target, row, *source) || !connectBoxes(fromBoxId, fromPin, target.boxId, row))
        return false;
    requestApiUpdate("nodegraph3");
    return true;
}
