// Mouse and keys on the canvas. A gesture lasts from a press to the release; all that it changes is one undo step.
#include "core/messages.h"
#include "core/nodes/undo.h"
#include "core/pluginPrefs.h"
#include "gui/canvas/animManager.h"
#include "gui/canvas/comboBox.h"
#include "materials/matManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/host/iconPreviewThread.h"
#include "nodeEditor/nodeEditorDialog.h"

#include <algorithm>
#include <cmath>

using namespace inputEntry;

constexpr Int32 kSecondClick = 200, kClickTimer = 100; // ms
constexpr Int32 kHeld = 2;                             // of a hotkey

Bool NodeGraphArea::InputEvent(const BaseContainer& message) {
    if (!getOpenDocument()) return false;
    const Int32 channel = message.GetInt32(BFM_INPUT_CHANNEL), device = message.GetInt32(BFM_INPUT_DEVICE);
    if (device == inputDevice::keyboard) return keyEvent(channel, message.GetInt32(BFM_INPUT_QUALIFIER));
    if (device != inputDevice::mouse) return false;
    readPointer(message);
    if (channel == mouseChannel::mouseWheel) {
        constexpr Float kStep = 0.1, kSmallest = 0.2; // to step further out from
        if (!toolStrip.turnWheel(pointerPos, mouse.wheel > 0) && (mouse.wheel > 0 || view.zoom > kSmallest))
            zoomAround(pointerPos, view.zoom + (mouse.wheel > 0 ? kStep : -kStep));
        mouse.wheel = 0;
        Redraw();
        return true;
    }
    if (channel < mouseChannel::mouseLeft || channel > mouseChannel::mouseMiddle) return false;

    const UndoStep step(getOpenDocument());
    pressPos = pointerPos;
    viewAtPress = view;
    beginGesture();
    Redraw();
    BaseContainer state;
    while (GetInputState(device, channel, state) && state.GetInt32(BFM_INPUT_VALUE) != 0) {
        readPointer(state);
        if (mouse.moved) continueGesture();
        const Bool isNew = updatePreviewsInDrag();
        if (mouse.moved || isNew) Redraw();
    }
    releaseButtons();
    endGesture();
    mouse.left = mouse.right = mouse.middle = {};
    GeShowMouse(pointer::pointerNormal);
    Redraw();
    return true;
}

// Of the box whose value is dragged, and of all that it feeds; no timer runs meanwhile. True: one is new.
Bool NodeGraphArea::updatePreviewsInDrag() {
    GuiBox* box = pluginPrefs->updatePreviewsOnDrag && activeWidget ? findBoxById(pressedBoxId) : nullptr;
    if (!box) return false;
    if (mouse.moved) {
        std::vector<GuiBox*> changed{box};
        collectWireTargets(*box, changed, true);
        for (GuiBox* each : changed) assignToPreview(each);
    }
    return iconThread->work();
}

void NodeGraphArea::readPointer(const BaseContainer& message) {
    Int32 x = message.GetInt32(BFM_INPUT_X), y = message.GetInt32(BFM_INPUT_Y);
    Global2Local(x, y);
    pointerPos = {Float(x), Float(y)};
    mouse.update(message, x, y);
}

void NodeGraphArea::releaseButtons() {
    mouse.left = {.released = mouse.button == mouseChannel::mouseCodeLeft};
    mouse.right = {.released = mouse.button == mouseChannel::mouseCodeRight};
    mouse.middle = {.released = mouse.button == mouseChannel::mouseCodeMiddle};
    mouse.button = 0;
}

// A single click on a wire asks for a node to put into it.
void NodeGraphArea::Timer(const BaseContainer&) {
    if (wireClickEnd != 0 && GeGetMilliSeconds() < wireClickEnd) return;
    SetTimer(0);
    if (std::exchange(wireClickEnd, 0) != 0) openInsertPopup();
}

// ---- The view

void NodeGraphArea::zoomAround(const BLPoint& pixel, Float zoom) {
    const BLPoint fixed = view.toCanvas(pixel);
    view.zoom = std::clamp(std::round(zoom * 100) / 100, kSmallestZoom, kLargestZoom);
    view.offset = {pixel.x - fixed.x * view.zoom, pixel.y - fixed.y * view.zoom};
}

void NodeGraphArea::moveView() {
    const Float dx = pointerPos.x - pressPos.x, dy = pointerPos.y - pressPos.y;
    view = viewAtPress;
    if (gestureMode == pan)
        view.offset = {view.offset.x + dx, view.offset.y + dy};
    else
        zoomAround(pressPos, view.zoom + (dx - dy) * 0.005);
}

// ---- Gestures

void NodeGraphArea::beginGesture() {
    const BLPoint point = view.toCanvas(pointerPos);
    if (giveToOpenList() || toolStrip.press(pointerPos, mouse)) return;
    GuiBox* box = boxAtPoint(point.x, point.y);
    if (mouse.middle.pressed || (mouse.right.pressed && mouse.alt)) {
        gestureMode = mouse.middle.pressed ? pan : zoomDrag;
        return;
    }
    if (mouse.right.pressed) return;
    if (GetHotkeyState(hotkey::cameraMove) == kHeld || GetHotkeyState(hotkey::cameraScale) == kHeld) {
        gestureMode = GetHotkeyState(hotkey::cameraMove) == kHeld ? pan : zoomDrag;
        return;
    }
    if (mouse.control) {
        if (!mouse.alt) gestureMode = beginCopy;
        if (mouse.alt && box && box->ownsShaders) dragMaterial(*box);
        return;
    }
    if (!box) return pressEmptyCanvas();
    if (BoxPin* pin = box->pinAt(point.x, point.y)) return beginWire(*box, *pin);
    if (BoxPin* header = box->headerAt(point.x, point.y)) {
        header->collapsed = !header->collapsed;
        box->updateLayout(GuiBox::Height::followRows);
        return;
    }

    deselectsOnRelease = mouse.shift && box->selected;
    if (!box->selected && !mouse.shift) selectOnly(box);
    box->selected = true;
    if (childSelectionOn) selectHierarchy(box);
    showSelected();
    activateWidget(box->widgetAt(point.x, point.y, view));
    pressedBoxId = box->boxId;
    carryBoxes(*box);
    moveBoxes();
}

// The other selected boxes, with Shift all that feeds them too; and what lies in a frame.
void NodeGraphArea::carryBoxes(GuiBox& pressed) {
    const std::vector<GuiBox*> selected = collectSelectedBoxes();
    carriedBoxes.clear();
    const auto carry = [&](const GuiBox* box) {
        if (box && box != &pressed && std::ranges::find(carriedBoxes, box->boxId) == carriedBoxes.end())
            carriedBoxes.push_back(box->boxId);
    };
    for (GuiBox* box : mouse.shift ? withUpstream(selected) : selected) carry(getShownBox(box));
    for (const auto& box : boxes)
        if (box->visible && pressed.holds(*box)) carry(box.get());
}

void NodeGraphArea::beginDragCopy() {
    constexpr Float kNear = 10; // pixels
    if (std::hypot(pointerPos.x - pressPos.x, pointerPos.y - pressPos.y) <= kNear) return;
    const BLPoint press = view.toCanvas(pressPos);
    GuiBox* box = boxAtPoint(press.x, press.y);
    if (box && collectSelectedBoxes().size() < 2) selectOnly(box);
    copySelBoxes(press);
    gestureMode = dragCopy;
    GeShowMouse(pointer::pointerCopy);
}

// The viewer takes it when the pointer gets there.
void NodeGraphArea::dragMaterial(const GuiBox& box) {
    gestureMode = materialToViewer;
    *pendingMaterial = box.getMaterial();
    GeShowMouse(pointer::pointerDrag);
}

void NodeGraphArea::pressEmptyCanvas() {
    BoxConnection* wire = wireAtPoint(pointerPos);
    wireClickEnd = 0;
    if (wire && mouse.doubleClick) return disconnectBoxes(wire->toBoxId, wire->toPin);
    if (wire && isNearMiddle(*wire)) {
        gestureMode = clickWire;
        return;
    }
    if (!mouse.shift) selectAllBoxes(false);
    gestureMode = rubberBand;
}

void NodeGraphArea::continueGesture() {
    constexpr Float kClick = 4; // pixels that the hand may move
    if (toolStrip.isPressed()) return dragInToolStrip();
    if (gestureMode == clickWire && std::hypot(pointerPos.x - pressPos.x, pointerPos.y - pressPos.y) > kClick)
        gestureMode = rubberBand;
    if (gestureMode == pan || gestureMode == zoomDrag) return moveView();
    if (gestureMode == newWire || gestureMode == moveWire) return dragWire();
    if (gestureMode == noGesture) moveBoxes();
    if (gestureMode == beginCopy) beginDragCopy();
}

void NodeGraphArea::dragInToolStrip() {
    toolStrip.drag(pointerPos, mouse);
    if (!toolStrip.isNodeTaken(pointerPos)) return;
    GeShowMouse(pointer::pointerDrag);
    markHovered(); // what the node would be put into
}

void NodeGraphArea::endGesture() {
    if (toolStrip.isPressed()) {
        if (const Int32 entry = toolStrip.release(pointerPos); entry != -1)
            SpecialEventAdd(privateMessage::insertDraggedNode, UInt64(entry));
        return;
    }
    const Bool opensMenu = mouse.right.released && gestureMode == noGesture;
    if (gestureMode == rubberBand) selectInBand();
    if (gestureMode == clickWire) {
        wireClickEnd = GeGetMilliSeconds() + kSecondClick;
        SetTimer(kClickTimer);
    }
    if (gestureMode == newWire || gestureMode == moveWire) dropWire();
    if (gestureMode == noGesture) moveBoxes();
    if (gestureMode == dragCopy) {
        pasteBoxesAt(view.toCanvas(pointerPos));
        clearClipboard();
    }
    const Bool isInside =
        pointerPos.x >= 0 && pointerPos.y >= 0 && pointerPos.x < GetWidth() && pointerPos.y < GetHeight();
    if (gestureMode == materialToViewer && isInside) *pendingMaterial = nullptr; // dropped too early
    finishSplice();
    GuiBox* pressed = findBoxById(pressedBoxId);
    if (pressed && std::exchange(deselectsOnRelease, false)) pressed->selected = false;
    if (mouse.left.released)
        for (const auto& box : boxes) box->headerButtons = box.get() == pressed;
    pressedBoxId = -1;
    carriedBoxes.clear();
    for (SnapGuide* guide : {&snapGuideX, &snapGuideY}) fadeGuide(*guide, 0, 0.1);
    gestureMode = noGesture;
    writeBoxValuesToC4D();
    for (const auto& box : boxes)
        if (box->previewDirty) assignToPreview(box.get());
    if (opensMenu) {
        const BLPoint point = view.toCanvas(pointerPos);
        menuBox = boxAtPoint(point.x, point.y);
        if (menuBox && !menuBox->selected) selectOnly(menuBox);
        SpecialEventAdd(privateMessage::canvasMenu);
    }
}

// The pressed box takes the mouse; when it moves, others come along.
void NodeGraphArea::moveBoxes() {
    GuiBox* pressed = findBoxById(pressedBoxId);
    if (!pressed) return;
    const Int32 grid = snapToGridOn ? GuiBox::kGrid : 1;
    const std::vector<GuiBox*> selected = collectSelectedBoxes();
    const Bool usesWidget = activeWidget && pressed->rowOfWidget(activeWidget);
    const BLRect before = pressed->getRect();
    const GuiBox::Drag drag = pressed->dragMode; // the release ends it
    if (!pressed->mouseInput(mouse, view, selected.size() < 2, !usesWidget, grid) || usesWidget) return;
    const Bool hasMoved = pointerPos.x != pressPos.x || pointerPos.y != pressPos.y;
    if (hasMoved) deselectsOnRelease = false;
    if (snapToNodesOn && hasMoved && drag != GuiBox::resting) snapBox(*pressed, drag == GuiBox::resizing);
    if (drag != GuiBox::moving) return;
    const Float dx = pressed->x - before.x, dy = pressed->y - before.y;
    for (const Int32 id : carriedBoxes)
        if (GuiBox* box = findBoxById(id)) box->setPosition(box->x + dx, box->y + dy);
    if (hasMoved) previewSplice(*pressed);
}

void NodeGraphArea::selectInBand() {
    constexpr Float kSmallest = 4;
    const BLPoint a = view.toCanvas(pressPos), b = view.toCanvas(pointerPos);
    const auto [left, right] = std::minmax(a.x, b.x);
    const auto [top, bottom] = std::minmax(a.y, b.y);
    if (right - left >= kSmallest && bottom - top >= kSmallest)
        for (const auto& box : boxes) {
            const Bool touches =
                box->x <= right && box->x + box->w >= left && box->y <= bottom && box->y + box->h >= top;
            const Bool inside = box->x > left && box->x + box->w < right && box->y > top && box->y + box->h < bottom;
            if (box->visible && (box->boxKind == GuiBox::commentFrame ? inside : touches)) box->selected = true;
        }
    showSelected();
}

GuiComboBox* NodeGraphArea::findOpenList(GuiBox*& owner) const {
    for (const auto& box : boxes)
        for (const BoxPin& row : box->rows) {
            if (!row.widget || row.widget->kind != GuiWidget::dropDown) continue;
            auto* list = static_cast<GuiComboBox*>(row.widget.get());
            owner = box.get();
            if (list->open) return list;
        }
    return nullptr;
}

Bool NodeGraphArea::giveToOpenList() {
    GuiBox* box = nullptr;
    GuiComboBox* list = findOpenList(box);
    if (!list) return false;
    const BLPoint corner = view.toScreen({box->x, box->y});
    if (!list->hitTest({pointerPos.x - corner.x, pointerPos.y - corner.y}, 0)) {
        list->open = false;
        return false;
    }
    pressedBoxId = box->boxId;
    activeWidget = list;
    box->mouseInput(mouse, view, false, false, 1);
    return true;
}

// ---- Keys

Bool NodeGraphArea::keyEvent(Int32 code, Int32 qualifiers) {
    using namespace key;
    const Bool control = qualifiers & qualifier::qualifierCtrl, shift = qualifiers & qualifier::qualifierShift;
    if (control && (code == 'Z' || code == 'Y')) return false; // the host's
    const auto owner =
        std::ranges::find_if(boxes, [&](const auto& box) { return box->rowOfWidget(activeWidget) != nullptr; });
    if (activeWidget && owner != boxes.end()) {
        GuiBox& box = **owner;
        const Bool used = box.keyInput(activeWidget, code, control);
        if (code == keyTab) activateWidget(box.nextWidget(activeWidget, shift));
        if (code == keyEscape) activateWidget(nullptr);
        if (used || code == keyTab) return Redraw(), true;
    }
    if (code == keyF1 && control && firstSelectedBox())
        firstSelectedBox()->showHelp();
    else if (code == 'A' && control)
        selectAllBoxes(!shift);
    else if (code == 'S' && qualifiers == 0)
        frameBoxes(true);
    else if (code == 'H' && qualifiers == 0)
        frameBoxes(false);
    else if (code == 'D')
        matMngr->soloMode ? disableSolo() : enableSolo();
    else if (code == 'C' && control)
        copySelBoxes();
    else if (code == 'V' && control)
        pasteTempBoxes();
    else if (code == keyTab || code == keySpace || code == 'C')
        openInsertPopup();
    else if (code == keyDelete || code == keyBackspace)
        deleteBoxes(collectSelectedBoxes());
    else
        return false;
    Redraw();
    return true;
}

// ---- A place for a node that is searched for

void NodeGraphArea::openInsertPopup(const WireDrag& wire) {
    constexpr Float kWidth = 100, kSeconds = 0.4;
    const BLPoint place = view.toCanvas(pointerPos);
    insertPopup = {.shown = true,
                   .fromBoxId = wire.fromBoxId,
                   .fromPin = wire.fromPin,
                   .toBoxId = wire.toBoxId,
                   .toPin = wire.toPin};
    insertPopup.rect.x = place.x, insertPopup.rect.y = place.y;
    AnimEntry growth;
    growth.changed = [this] { Redraw(); };
    growth.animateTo(&insertPopup.rect.w, kSeconds, kWidth);
    animManagerRef->add(growth);
    SpecialEventAdd(privateMessage::openNodeSearch);
}

void NodeGraphArea::closeInsertPopup() {
    insertPopup.shown = false;
    Redraw();
}
