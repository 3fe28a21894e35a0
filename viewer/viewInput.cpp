// What mouse, wheel and keys do in the live image.
#include "viewer/viewInput.h"

#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/messages.h"
#include "core/updates.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "settings/settings.h"
#include "viewer/imageSize.h"
#include "viewer/picking.h"
#include "viewer/previewMode.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"
#include "viewer/viewedCamera.h"
#include "viewer/viewerCommand.h"
#include "viewer/viewerState.h"

#include <algorithm>
#include <cmath>

using namespace qualifier;

namespace {

Bool isRendering() {
    const Int32 state = liveController->renderState;
    return state == stateRendering || state == stateFinished;
}

} // namespace

BLPoint RenderView::toLocal(const BaseContainer& message) const {
    Int32 x = message.GetInt32(inputEntry::BFM_INPUT_X), y = message.GetInt32(inputEntry::BFM_INPUT_Y);
    Global2Local(x, y);
    return {Float(x), Float(y)};
}

void RenderView::followDrag(const BaseContainer& press, const std::function<void(const BLPoint&)>& follow) {
    BaseContainer state;
    while (GetInputState(inputDevice::mouse, press.GetInt32(inputEntry::BFM_INPUT_CHANNEL), state) &&
           state.GetInt32(inputEntry::BFM_INPUT_VALUE)) {
        follow(toLocal(state));
        Redraw();
    }
}

Bool RenderView::InputEvent(const BaseContainer& message) {
    const Bool used = takeInput(message);
    const Bool isClick = message.GetInt32(inputEntry::BFM_INPUT_DEVICE) == inputDevice::mouse &&
                         message.GetInt32(inputEntry::BFM_INPUT_CHANNEL) != mouseChannel::mouseWheel;
    if (isClick && !windowed && toolbarDlg) openToolbarDialog(); // in front again
    return used;
}

Bool RenderView::takeInput(const BaseContainer& message) {
    using namespace inputEntry;
    if (!liveController || !engineStarted || !showsImage()) return false;
    if (isEngineLent()) return changeView(message);
    if (!isEngineFree()) return false;
    const Int32 channel = message.GetInt32(BFM_INPUT_CHANNEL), keys = message.GetInt32(BFM_INPUT_QUALIFIER);
    const BLPoint at = toLocal(message);
    if (message.GetInt32(BFM_INPUT_DEVICE) == inputDevice::keyboard) return keys == 0 && pressKey(channel, at);
    if (channel == mouseChannel::mouseWheel) return turnWheel(message.GetInt32(BFM_INPUT_VALUE), keys, at);

    Click click{message, keys, at, viewToPicked(at.x, at.y), viewToEditor(at.x, at.y)};
    MouseState mouse;
    mouse.update(message, at.x, at.y);
    if (infoBar.selectPassButton(mouse)) {
        Redraw();
        if (channel == mouseChannel::mouseRight) {
            followDrag(message, [](const BLPoint&) {});
            showPassMenu();
        }
        return true;
    }
    if (displayBitmap->GetBw() == 0) return false;
    click.kind = getPickIntersection(click.hit, click.image.x, click.image.y);
    if (keys & qualifierCtrl) GeShowMouse(copiedMaterial ? pointer::pointerDrop : pointer::pointerPick);
    switch (channel) {
    case mouseChannel::mouseLeft:
        return pressLeft(click);
    case mouseChannel::mouseMiddle:
        return pressMiddle(click);
    case mouseChannel::mouseRight:
        return pressRight(click);
    default:
        return false;
    }
}

// While others have the engine nothing can be picked: the image is zoomed and moved, and regions are drawn for the next
// live render.
Bool RenderView::changeView(const BaseContainer& message) {
    const Int32 keys = message.GetInt32(inputEntry::BFM_INPUT_QUALIFIER);
    if (message.GetInt32(inputEntry::BFM_INPUT_DEVICE) != inputDevice::mouse || keys != 0) return false;
    const BLPoint at = toLocal(message);
    switch (message.GetInt32(inputEntry::BFM_INPUT_CHANNEL)) {
    case mouseChannel::mouseWheel:
        return turnWheel(message.GetInt32(inputEntry::BFM_INPUT_VALUE), keys, at);
    case mouseChannel::mouseMiddle:
        return dragImage(message, at), true;
    case mouseChannel::mouseLeft:
        return dragRegions(message);
    default:
        return false;
    }
}

// ---- Buttons

Bool RenderView::pressLeft(const Click& click) {
    if (click.keys & qualifierAlt) return dragCamera(click);
    if (click.keys & qualifierCtrl) return pickMaterialAt(click.image, true);
    if (click.keys & qualifierShift) return dragObject(click);
    if (viewerState.pickMode == ViewerState::pickFocus) return pickFocusAt(click.image), true;
    if (viewerState.pickMode == ViewerState::pickMaterial) return pickMaterialAt(click.image);
    if (viewerState.abCompareOn) {
        const BLPoint point = viewToImage(click.view.x, click.view.y);
        if (click.message.GetBool(inputEntry::BFM_INPUT_DOUBLECLICK)) {
            compareHorizontal = !compareHorizontal;
            compareSplit = point;
            Redraw();
            return true;
        }
        if (isOnSplit(point)) return dragSplit(click.message), true;
    }
    return dragRegions(click.message);
}

Bool RenderView::pressMiddle(const Click& click) {
    if (click.keys & qualifierAlt) return dragCamera(click);
    if (click.keys & qualifierCtrl) return pickFocusAt(click.image), true;
    dragImage(click.message, click.view);
    return true;
}

Bool RenderView::pressRight(const Click& click) {
    if (click.keys & qualifierAlt) return dragCamera(click);
    click.keys& qualifierCtrl ? pasteMaterial(click) : contextMenu(click);
    return true;
}

// ---- The image in the view

void RenderView::dragImage(const BaseContainer& press, const BLPoint& from) {
    const BLPoint start = pan;
    followDrag(press, [&](const BLPoint& at) {
        // A part of the image stays in the view.
        constexpr Float kLeast = 32;
        const Float scale = getZoom() / GetPixelRatio();
        const auto along = [&](Float place, Int32 viewSize, Int32 imageSize) {
            const Float most = std::max(0.0, (viewSize + imageSize * scale) / 2 - kLeast);
            return std::clamp(place, -most, most);
        };
        pan = {along(start.x + at.x - from.x, GetWidth(), displayBitmap->GetBw()),
               along(start.y + at.y - from.y, GetHeight(), displayBitmap->GetBh())};
    });
}

void RenderView::resetPan() {
    pan = {};
}

// What is under the mouse stays there, unless all of the image can be seen.
void RenderView::zoomAt(const BLPoint& at, Float zoom) {
    const BLPoint anchor = viewToImage(at.x, at.y);
    storeZoom(zoom);
    const BLPoint moved = viewToImage(at.x, at.y);
    const Float scale = getZoom() / GetPixelRatio();
    const auto along = [&](Float place, Float by, Int32 viewSize, Int32 imageSize) {
        return imageSize * scale <= viewSize ? 0 : place + by * scale;
    };
    pan = {along(pan.x, moved.x - anchor.x, GetWidth(), imageSize->getWidth()),
           along(pan.y, moved.y - anchor.y, GetHeight(), imageSize->getHeight())};
}

void RenderView::zoomTo(Float zoom) {
    zoomAt({GetWidth() / 2.0, GetHeight() / 2.0}, zoom);
}

Bool RenderView::turnWheel(Int32 steps, Int32 qualifiers, const BLPoint& at) {
    constexpr Float kStepsOfOne = 10, kSmallestZoom = 0.1, kLargestZoom = 10;
    if (steps == 0 || displayBitmap->GetBw() == 0) return false;
    const Int32 direction = steps > 0 ? 1 : -1;
    if (qualifiers & qualifierAlt) {
        constexpr Int32 kParts = 20, kPause = 2;
        constexpr Float kPart = 0.001, kLongest = 50; // ms: a slow view goes the rest of the way at once
        if (!isRendering()) return false;
        Lumora::ApiRenderEngine::PickIntersection hit;
        const BLPoint image = viewToPicked(at.x, at.y);
        getPickIntersection(hit, image.x, image.y);
        ViewedCamera camera(&hit);
        if (!camera) return false;
        const Float64 start = GeGetMilliSeconds();
        for (Int32 left = kParts; left > 0;) {
            const Int32 parts = GeGetMilliSeconds() - start < kLongest ? 1 : left;
            camera.dolly(kPart * parts * direction);
            Redraw();
            if (left -= parts) GeSleep(kPause);
        }
        SpecialEventAdd(privateMessage::redrawViews);
        return true;
    }
    if (qualifiers != 0) return false;
    zoomAt(at,
           std::clamp((std::round(getZoom() * kStepsOfOne) + direction) / kStepsOfOne, kSmallestZoom, kLargestZoom));
    updateViewerToolbar(renderDlg.get());
    Redraw();
    return true;
}

// ---- Keys

Bool RenderView::pressKey(Int32 key, const BLPoint& at) {
    constexpr std::pair<Int32, Int32> kCommands[] = {{'C', viewerCommand::optionCheckCamera},
                                                     {'D', viewerCommand::holdUpdates},
                                                     {'G', viewerCommand::optionCheckGeometry},
                                                     {'L', viewerCommand::optionCheckLights},
                                                     {'M', viewerCommand::optionCheckMaterials}};
    if (displayBitmap->GetBw() == 0) return false;
    if (key == 'P') return toggleReadout(at), true;
    const auto* command = std::ranges::find(kCommands, key, &std::pair<Int32, Int32>::first);
    if (command != std::end(kCommands)) return renderDlg && renderDlg->commandDispatch(command->second, {});
    return key == '+' || key == '-';
}

void RenderView::toggleReadout(const BLPoint& at) {
    readoutShown = !readoutShown;
    hovered = at;
    Redraw();
}

// ---- Picking

Bool RenderView::pickMaterialAt(const BLPoint& point, Bool remember) {
    BaseMaterial* material = pickMaterial(pickOne | pickVolumes, point.x, point.y, true);
    if (!material) {
        Lumora::ApiRenderEngine::PickIntersection hit; // a light has no material either, and was selected
        if (getPickIntersection(hit, point.x, point.y) == 0) tellNothingThere();
        return false;
    }
    if (remember) copiedMaterial = material;
    if (g_nodeEditorDialog && material->GetDocument() == GetActiveDocument())
        g_nodeEditorDialog->showObjectGraph(material, true);
    material->GetDocument()->SetActiveMaterial(material);
    EventAdd();
    return true;
}

Bool RenderView::pickFocusAt(const BLPoint& point) {
    if (!pickFocus(point.x, point.y)) return false;
    if (canApiUpdate()) requestApiUpdate("PickDOF");
    SendCoreMessage(privateMessage::newImage);
    return true;
}

void RenderView::pasteMaterial(const Click& click) {
    if (copiedMaterial)
        assignMaterialAtPoint(copiedMaterial, click.image.x, click.image.y, click.editor.x, click.editor.y);
    EventAdd();
}

// ---- Camera and objects

Bool RenderView::dragCamera(const Click& click) {
    constexpr Float kDollySpeed = 4; // for a drag over the whole image
    if (!isRendering()) return false;
    ViewedCamera camera(&click.hit);
    if (!camera) return false;
    const Int32 channel = click.message.GetInt32(inputEntry::BFM_INPUT_CHANNEL);
    BLPoint last = click.view;
    followDrag(click.message, [&](const BLPoint& at) {
        const Float width = imageSize->getWidth() * getZoom() / GetPixelRatio();
        const Float x = (at.x - last.x) / width, y = (at.y - last.y) / width;
        last = at;
        if (x == 0 && y == 0) return;
        if (channel == mouseChannel::mouseLeft) camera.orbit(x, y);
        if (channel == mouseChannel::mouseMiddle) camera.pan(x, y);
        if (channel == mouseChannel::mouseRight) camera.dolly((x - y) * kDollySpeed);
    });
    return true;
}

// Selects it; a drag moves it parallel to the image.
Bool RenderView::dragObject(const Click& click) {
    Vector position;
    BaseObject* object = pickObject(true, position, click.image.x, click.image.y, click.editor.x, click.editor.y);
    const ViewedCamera camera(&click.hit);
    if (!object || !camera || !isRendering() || materialPreview->isOn) return object != nullptr;
    const Matrix start = object->GetMg(), axes = camera.getAxesAtCentre();
    const Float unit = camera.getWidthAtCentre() / (imageSize->getWidth() * getZoom() / GetPixelRatio());
    std::optional<UndoStep> step;
    followDrag(click.message, [&](const BLPoint& at) {
        const Float x = at.x - click.view.x, y = at.y - click.view.y;
        if (!step) {
            if (x == 0 && y == 0) return;
            step.emplace(object->GetDocument());
            object->GetDocument()->AddUndo(undo::UNDOTYPE_CHANGE, object);
        }
        Matrix moved = start;
        moved.off += (axes.v1 * x - axes.v2 * y) * unit;
        object->SetMg(moved);
        object->Message(nodeMessage::MSG_UPDATE);
        RequestUpdate(updateOfObjects, true);
    });
    if (!step) return true;
    autoTake(object->GetDocument(), object, undo::UNDOTYPE_CHANGE);
    step.reset();
    EventAdd();
    return true;
}
