#include "viewer/renderDialog.h"

#include "core/dialogs.h"
#include "core/edition.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "gui/helpPage.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "settings/settings.h"
#include "viewer/imageSaving.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageManager.h"
#include "viewer/picking.h"
#include "viewer/region.h"
#include "viewer/viewerCommand.h"
#include "viewer/viewerState.h"

using Lumora::ApiRenderEngine;

ViewerState viewerState;

static constexpr Int32 kState = 10610; // group around its name

// ---- What both windows share

Bool ViewerWindow::Command(Int32 id, const BaseContainer& message) {
    openHelpPage(this == static_cast<ViewerWindow*>(toolbarDlg.get()) ? "lmrdlg.html" : "index.html");
    const std::pair alive(renderDlg, toolbarDlg); // the command may close this window
    commandDispatch(id, message);
    return liveController != nullptr;
}

// ---- The viewer: setters of the live render

RenderDialog::RenderDialog() {
    viewerState.pickMode = ViewerState::pickNothing;
    viewerState.selectedBufferIndex = imageManager->count() - 1; // images outlive the viewer
}

void RenderDialog::setStatusText(const String& text) {
    view.progress.setStatus(text);
    showProgress();
}

void RenderDialog::setExportProgress(const String& text, Bool busy) {
    view.progress.setExport(text, busy);
    showProgress();
}

void RenderDialog::showProgress() {
    if (!IsMainThread()) return SpecialEventAdd(privateMessage::newImage); // it is drawn with the next image
    if (!IsOpen()) return;
    redrawPending = liveController->renderState == stateExporting && !followSend();
    if (!redrawPending) view.Redraw(view.progress.isBusy());
}

// A send lets no event through, so Escape is asked for. False: the last text was shown just now.
Bool RenderDialog::followSend() {
    constexpr Float64 kInterval = 50; // ms
    BaseContainer key;
    if (view.GetInputState(inputDevice::keyboard, key::keyEscape, key) && key.GetInt32(inputEntry::BFM_INPUT_VALUE))
        sendAborted = true;
    const Float64 now = GeGetMilliSeconds();
    if (now - lastProgressTime < kInterval) return false;
    lastProgressTime = now;
    return true;
}

void RenderDialog::showStateName(const String& name) {
    String shown;
    const String text = " [" + name + "] ";
    if (!GetString(stateText, shown) || shown == text) return;
    SetString(stateText, text);
    RelayoutGroup(kState);
}

void RenderDialog::setResolution(Int32 width, Int32 height) {
    resolutionWidth = width;
    resolutionHeight = height;
}

void RenderDialog::redrawView(Bool threaded) {
    if (!IsMainThread() || !IsOpen()) return;
    view.Redraw(threaded);
    redrawPending = false;
    autosaveCheck();
}

// ---- Layout

Bool RenderDialog::CreateLayout() {
    constexpr Int32 kInner = 13021, kView = 10608;
    SetTitle("Live Viewer " + String(kModuleVersionText));
    if (!liveController) return true;
    liveSettings->readPrmsFrScn(true);
    if (menuLineStatus) buildViewerMenus(*this);
    if (menuLineStatus && GroupBeginInMenuLine()) {
        GroupBegin(kState, layoutFlag::fillWidth, 2);
        AddStaticText(0, layoutFlag::fillWidth); // keeps the state at the right edge
        AddStaticText(stateText, 0);
        GroupEnd();
        GroupEnd();
    }
    GroupBegin(viewerCommand::content, layoutFlag::fillBoth, 1);
    if (menuLineStatus) buildViewerToolbar(*this);
    GroupBegin(kInner, layoutFlag::fillBoth, 1, 0, "Live Viewer");
    AddUserArea(kView, layoutFlag::fillBoth, resolutionWidth, resolutionHeight);
    AttachUserArea(view, kView);
    GroupEnd();
    GroupEnd();
    updateMenuStates(this);
    processRegions(GetPixelRatio());
    return true;
}

Bool RenderDialog::InitValues() {
    if (!liveController) return true;
    readPluginPrefs(*pluginPrefs);
    SetTimer(pluginPrefs->liveRefreshMs); // a render may run already
    liveController->showStateName();
    updateViewerToolbar(this);
    return true;
}

// ---- Messages

static void showState(ViewerWindow* window) {
    if (!window || !window->IsOpen()) return;
    breakToolbar(*window);
    updateMenuStates(window);
    updateViewerToolbar(window);
}

// New images and menus, of both windows.
static void handleUpdateMessage(Int32 id, const BaseContainer& message) {
    if (id == privateMessage::newImage && renderDlg) renderDlg->redrawView(GetCoreValue(message, 1) != 0);
    if (id != privateMessage::rebuildMenus) return;
    for (ViewerWindow* window :
         {static_cast<ViewerWindow*>(renderDlg.get()), static_cast<ViewerWindow*>(toolbarDlg.get())})
        if (window && window->IsOpen()) {
            buildViewerMenus(*window);
            updateMenuStates(window);
        }
}

Bool RenderDialog::CoreMessage(Int32 id, const BaseContainer& message) {
    if (!liveController || toolbarDlg) return true;
    if (id == privateMessage::showPass) {
        redrawView();
    } else if (id == privateMessage::refreshToolbars) {
        showState(this);
    } else if (id == coreMessage::EVMSG_CHANGE || id == coreMessage::activeMaterial) {
        if (pluginPrefs->previewMode != 0) redrawView();
    }
    handleUpdateMessage(id, message);
    return true;
}

void RenderDialog::Timer(const BaseContainer&) {
    if (!liveController) return;
    // The engine's last image may come before it counts itself as done.
    Float32 done = 0;
    if (isEngineFree() && liveController->renderState == stateRendering &&
        getPassProgress(Lumora::renderPass::beauty, done)) {
        liveController->setRenderState(stateFinished);
        liveController->showStateName();
        redrawPending = true;
    }
    if (liveController->renderState >= stateIdle && redrawPending) redrawView();
    serveWaitingForImage();
    imageSize->followSize(); // an undo may have taken the lock away
}

Bool RenderDialog::AskClose() {
    if (!liveController || programEnding) return false;
    writeLog(LOG_RENDER, true, "LV AskClose");
    if (!isEngineLent()) { // else it is not the viewer's render that works
        if (apiUpdateRunning) {
            MessageDialog("Please wait until update progress is completed...");
            return true;
        }
        if (!isEngineFree()) return true; // a send
    }
    view.ReleaseView();
    SpecialEventAdd(privateMessage::viewerClosed);
    writeLog(LOG_RENDER, false, " OK\n");
    return false;
}

// ---- Drops

void RenderDialog::assignMaterial(BaseMaterial* material, Int32 x, Int32 y) {
    const BLPoint image = view.viewToPicked(x, y), editor = view.viewToEditor(x, y);
    assignMaterialAtPoint(material, image.x, image.y, editor.x, editor.y);
    EventAdd();
}

Int32 RenderDialog::receiveDrag(const BaseContainer& message, BaseContainer& result) {
    Int32 type = 0;
    void* object = nullptr;
    if (message.GetBool(dragEntry::cancelled) || message.GetBool(dragEntry::lost) ||
        !GetDragObject(message, type, object))
        return GeDialog::Message(message, result);
    if (!object) return false;
    const Bool dropped = message.GetBool(dragEntry::dropped);
    Int32 x = message.GetInt32(dragEntry::screenX), y = message.GetInt32(dragEntry::screenY);
    view.ScreenToLocal(x, y);

    if (type == dragType::dragAssets) {
        const auto& assets = *static_cast<const DraggedAssets*>(object);
        if (assets.GetCount() != 1) return true;
        if (!dropped) return SetDragDestination(pointer::pointerDrag);
        logPrint("+ASSET:" + assets.GetAssetFile(0).GetString());
        logPrint("DROP ASSET:" + assets.GetAssetFile(0).GetString());
    } else if (type == dragType::dragNodes) {
        const auto& nodes = *static_cast<const AtomArray*>(object);
        auto* node = nodes.GetCount() == 1 ? static_cast<BaseList2D*>(nodes.GetIndex(0)) : nullptr;
        if (!node || !node->IsInstanceOf(baseType::material)) return true;
        if (!dropped) return SetDragDestination(pointer::pointerDrop);
        assignMaterial(static_cast<BaseMaterial*>(node), x, y);
    } else if (type == dragType::dragImage || type == dragType::dragFile || type == dragType::dragFile204) {
        if (!dropped) return SetDragDestination(pointer::pointerDrop);
        view.dropFile(type, *static_cast<const Filename*>(object), x, y);
    }
    return true;
}

Int32 RenderDialog::Message(const BaseContainer& message, BaseContainer& result) {
    if (!liveController) return false;
    if (!isEngineFree()) return GeDialog::Message(message, result); // which finds the objects in the image
    if (message.GetId() == windowMessage::drag) return receiveDrag(message, result);
    if (message.GetId() == windowMessage::BFM_GETCURSORINFO) {
        // Dragged out of the node editor; it may have been deleted since.
        auto* pending = std::exchange(*pendingMaterial, nullptr).get();
        if (pending && isMaterialInDocument(GetActiveDocument(), pending)) {
            Int32 x = message.GetInt32(dragEntry::screenX), y = message.GetInt32(dragEntry::screenY);
            view.ScreenToLocal(x, y);
            assignMaterial(pending, x, y);
        }
    }
    return GeDialog::Message(message, result);
}

// ---- Autosave

void RenderDialog::autosaveCheck() {
    constexpr Float32 kCompressionLevel = 45;
    if (!liveController || liveController->renderState != stateRendering || isEngineLent()) return;
    if (!std::exchange(autosaveArmed, pluginPrefs->autoBackup)) lastAutosaveTime = GeGetMilliSeconds();
    if (!autosaveArmed || GeGetMilliSeconds() <= lastAutosaveTime + pluginPrefs->backupSeconds * 1000.0) return;
    const BaseDocument* document = getRenderedDocument();
    const Filename folder = document ? document->GetDocumentPath() : Filename(), file = folder + "backup.png";
    // A document that was never saved has no folder.
    const Bool saved =
        !folder.IsEmpty() && ApiRenderEngine::saveImage(Lumora::renderPass::beauty, file.GetString().ToUtf8().c_str(),
                                                        Lumora::saveFormat::png16, getViewerForm().colorSpace, 0,
                                                        Lumora::exrCompression::zip, kCompressionLevel);
    logStatus("Autosaving the render buffer to " + file.GetString() + (saved ? "" : " has been failed...."));
    lastAutosaveTime = GeGetMilliSeconds();
}

// ---- The toolbar alone

ToolbarDialog::ToolbarDialog() {
    viewerState.pickMode = ViewerState::pickNothing;
    if (!liveController) return;
    liveController->viewportRendering = false;
}

void ToolbarDialog::setExportingState(Bool on) {
    if (!liveController) return;
    setViewerTimers(on ? 0 : Int32(pluginPrefs->liveRefreshMs));
    SetString(viewerCommand::sendScene, on ? "Exporting" : "Restart");
    RelayoutGroup(viewerCommand::controls);
}

Bool ToolbarDialog::CreateLayout() {
    SetTitle("Lumora X For Cinema 4D " + String(kModuleVersionText));
    if (!liveController) return true;
    buildViewerMenus(*this);
    GroupBegin(viewerCommand::content, layoutFlag::fillBoth, 1);
    buildViewerToolbar(*this);
    AttachUserArea(edge, AddUserArea(0, layoutFlag::fillWidth));
    GroupEnd();
    updateMenuStates(this);
    return true;
}

Bool ToolbarDialog::Edge::GetMinSize(Int32& width, Int32& height) {
    width = height = 0;
    return true;
}
void ToolbarDialog::Edge::Sized(Int32 width, Int32) {
    setToolbarRoom(window, width);
}

Bool ToolbarDialog::InitValues() {
    setViewerTimers(pluginPrefs->liveRefreshMs);
    updateViewerToolbar(this);
    return true;
}

Bool ToolbarDialog::CoreMessage(Int32 id, const BaseContainer& message) {
    if (!liveController) return true;
    if (id == privateMessage::refreshToolbars) {
        showState(this);
        showState(renderDlg.get());
    }
    handleUpdateMessage(id, message);
    return true;
}

// On the whole screen it lies over the image, which the keys are meant for.
Int32 ToolbarDialog::Message(const BaseContainer& message, BaseContainer& result) {
    const Bool isKey = message.GetId() == windowMessage::input &&
                       message.GetInt32(inputEntry::BFM_INPUT_DEVICE) == inputDevice::keyboard;
    if (isKey && renderDlg && !renderDlg->view.windowed && renderDlg->view.InputEvent(message)) return true;
    return GeDialog::Message(message, result);
}

Bool ToolbarDialog::AskClose() {
    if (liveController && !programEnding && !isEngineFree() && !isEngineLent()) return true; // a send
    SetTimer(0);
    SpecialEventAdd(privateMessage::toolbarClosed);
    return false;
}
