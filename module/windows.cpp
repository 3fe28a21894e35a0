// Opens and closes the module's windows, also from a saved layout of the host.
#include "core/dialogs.h"
#include "core/engine/deviceManager.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "module/menuCommands.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "scene/sendThread.h"
#include "settings/cameraResponse.h"
#include "settings/settings.h"
#include "settings/window/settingsDialog.h"
#include "viewer/renderDialog.h"

std::shared_ptr<RenderDialog> renderDlg;
std::shared_ptr<ToolbarDialog> toolbarDlg;

namespace {

constexpr Int32 kPlace = 400; // of new windows

template <class Dialog>
void closeWindow(std::shared_ptr<Dialog>& dialog, const char* name) {
    writeLog(LOG_RENDER, true, name);
    // Other threads may be taking hold of it.
    if (const std::shared_ptr<Dialog> closed = std::atomic_exchange(&dialog, std::shared_ptr<Dialog>()))
        closed->Close();
    writeLog(LOG_RENDER, false, " [OK]\n");
}

void takeDocumentSize(lumoraLive& live) {
    constexpr Int32 kWidth = 400, kHeight = 300;
    live.width = kWidth;
    live.height = kHeight;
    live.setResFromRndSettings(GetActiveDocument());
}

Bool makeEngineReady(lumoraLive& live) {
    if (!live.engineStarted) live.initLumoraLive();
    return live.engineStarted;
}

} // namespace

// ---- Opening

Bool lumoraLive::Execute(BaseDocument*, GeDialog*) {
    if (renderDlg && renderDlg->IsOpen()) return true;
    if (renderDlg) closeRenderDialog();
    if (pvRendering) return false;
    getResponseNames();
    takeDocumentSize(*this);
    initLumoraLive();
    return openRenderDialog();
}

Bool lumoraLive::openRenderDialog() {
    makeEngineReady(*this);
    if (!renderDlg) std::atomic_store(&renderDlg, std::make_shared<RenderDialog>());
    liveSettings->resetDefaults();
    liveSettings->setDoc(GetActiveDocument(), engineStarted);
    liveSettings->readPrmsFrScn(true);
    const Bool isBare = toolbarDlg && fullScreen;
    renderDlg->menuLineStatus = renderDlg->view.windowed = !isBare;
    renderDlg->setResolution(width, height);
    renderDlg->Open(isBare ? dialogType::DLG_TYPE_ASYNC_POPUP_RESIZEABLE : dialogType::DLG_TYPE_ASYNC,
                    liveCommand::openViewer, kPlace, kPlace, width, height, viewerWindow);
    notInteractive = false; // until a send begins
    deviceManager->restoreDeviceStates(renderState);
    return true;
}

Bool lumoraLive::openToolbarDialog() {
    if (!makeEngineReady(*this)) {
        openSettingsDialog();
        return false;
    }
    if (!toolbarDlg) toolbarDlg = std::make_shared<ToolbarDialog>();
    toolbarDlg->Open(dialogType::DLG_TYPE_ASYNC, liveCommand::openViewer, kPlace, kPlace, 0, 0, toolbarWindow);
    updateViewerToolbar(toolbarDlg.get());
    deviceManager->restoreDeviceStates(renderState);
    return true;
}

// ---- Closing

void lumoraLive::closeRenderDialog() {
    if (renderDlg) {
        if (g_nodeEditorDialog) {
            g_nodeEditorDialog->stopPreviews();
            g_nodeEditorDialog->disableSolo();
        }
        if (sendThread) sendThread->unlinkObjects();
    }
    const Bool wasOpen = renderDlg != nullptr;
    closeWindow(renderDlg, "closeRenderDialog");
    if (!wasOpen) return;
    setInteractive(false);
    setRenderState(stateClosed);
    if (engineStarted) Lumora::ApiNetRenderManager::enable(false);
}

void lumoraLive::closeLumoraDialog() {
    const Bool wasOpen = toolbarDlg != nullptr;
    closeWindow(toolbarDlg, "closeLumoraDialog");
    viewportRendering = false;
    if (!wasOpen || pvRendering || closeAllRunning || renderDlg) return;
    deviceManager->disableAllDevices();
    Lumora::ApiNetRenderManager::enable(false);
}

// ---- From a saved layout

Bool lumoraLive::InitFromRestoreLayout() {
    logMsg(LOG_RENDER, "InitFromRestoreLayout");
    if (pvRendering) return false;
    takeDocumentSize(*this);
    initLumoraLive();
    return true;
}

Bool lumoraLive::RestoreLayout(LayoutRecord* record) {
    if (!record) return false;
    const Int32 subId = record->subId;
    if (subId != viewerWindow && subId != toolbarWindow) return true;
    if (!engineStarted) InitFromRestoreLayout();
    if (!engineStarted) return false;
    if (subId == viewerWindow) {
        if (!renderDlg) std::atomic_store(&renderDlg, std::make_shared<RenderDialog>());
        renderDlg->setResolution(width, height);
        const Bool restored = renderDlg->RestoreLayout(liveCommand::openViewer, subId, record);
        setInteractive(true);
        return restored;
    }
    if (!toolbarDlg) toolbarDlg = std::make_shared<ToolbarDialog>();
    toolbarDlg->RestoreLayout(liveCommand::openViewer, subId, record);
    updateViewerToolbar(toolbarDlg.get());
    deviceManager->disableAllDevices();
    return true;
}
