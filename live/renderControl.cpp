// What the user sees of the live render, and its pause and end.
#include "core/dialogs.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineOwner.h"
#include "core/engine/graphCache.h"
#include "core/engine/packages.h"
#include "core/engineLock.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "scene/engineScene.h"
#include "scene/sceneSend.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerSend.h"

#include <limits>

using Lumora::ApiRenderEngine;

// ---- State

// Windows belong to the GUI thread.
static void refreshToolbars() {
    if (IsMainThread())
        updateViewerToolbar(renderDlg.get());
    else
        SpecialEventAdd(privateMessage::refreshToolbars);
}

void lumoraLive::setRenderState(Int32 state) {
    if (renderState.exchange(state) == state) return;
    refreshToolbars();
    if (IsMainThread()) showStateName(); // else the next message does
}

void lumoraLive::showSending(Bool on) {
    if (!IsMainThread()) return SpecialEventAdd(privateMessage::refreshToolbars);
    if (toolbarDlg) toolbarDlg->setExportingState(on);
}

Int32 lumoraLive::getRenderState() const {
    return engineStarted && renderState == stateNotInit ? Int32(stateReady) : renderState.load();
}

void lumoraLive::showStateName() {
    static constexpr const char* kNames[] = {"NOTINIT",   "READY",    "IDLE", "EXPORTING",
                                             "RENDERING", "FINISHED", "IDLE"}; // the last one: was reset
    if (!engineStarted || !renderDlg) return;
    const Int32 state = getRenderState();
    if (getEngineOwner() == EngineOwner::finalFrames)
        stateName = "PICTURE VIEWER"; // whose state it is
    else if (state >= stateNotInit && state <= stateClosed)
        stateName = kNames[state - stateNotInit];
    renderDlg->showStateName(stateName);
}

Bool lumoraLive::showGpuInfo() {
    String text;
    for (Int32 i = 0; engineStarted && i < ApiRenderEngine::getDeviceCount(); ++i) {
        const Lumora::MemoryUsage memory = ApiRenderEngine::getMemoryUsage(i);
        text += String(ApiRenderEngine::getDeviceName(i)) + "\n    " + formatBytes(memory.free) + " of " +
                formatBytes(memory.total) + " are free\n";
    }
    MessageDialog(text.IsEmpty() ? String("The render engine has no devices.") : text);
    return true;
}

EngineClaim lumoraLive::claimForUser() {
    EngineClaim claim(EngineOwner::liveRender);
    if (const char* owner = claim ? nullptr : describeEngineOwner()) {
        logStatus(owner);
        SpecialEventAdd(privateMessage::newImage); // the viewer says it too
    }
    return claim;
}

// ---- Stop, pause, reset

void lumoraLive::StopRender() {
    writeLog(LOG_RENDER, true, "StopRender()\n");
    if (!engineStarted) return;
    const EngineClaim claim = claimForUser();
    if (!claim.isOutermost()) return;
    ApiRenderEngine::stopRendering();
    Lumora::ApiNetRenderManager::enable(false);
    setRenderState(stateIdle);
}

void lumoraLive::PauseRender(Bool pause) {
    const EngineClaim claim = claimForUser();
    if (!claim.isOutermost()) return;
    if (engineIsPaused(engineLock) != pause) {
        if (pause)
            enginePause(engineLock);
        else
            releaseEngine();
        if (ApiRenderEngine::getRenderTargetNode()) setRenderState(pause ? stateIdle : stateRendering);
    }
    setViewerTimers(pause ? 0 : Int32(pluginPrefs->liveRefreshMs));
    updateViewerToolbar(toolbarDlg.get());
}

void lumoraLive::clearEngine() {
    engineStop(engineLock);
    ApiRenderEngine::stopRendering(); // also when others hold the lock for long
    dropPackages();
    matMngr->clear();
    showWholeScene();
    ResetAndInit(false, false);
    engineScene->unlinkObjects();
    clearGraphCache();
    viewportRendering = apiUpdateRunning = false;
    deviceManager->disableAllDevices();
    Lumora::ApiNetRenderManager::enable(false);
    setRenderState(stateClosed);
    setExportStatus(exportUpdated, 0, false);
    SpecialEventAdd(privateMessage::newImage);
}

void lumoraLive::StopAndResetRender() {
    writeLog(LOG_RENDER, true, "StopAndResetRender()\n");
    if (!engineStarted) return;
    const EngineClaim claim = claimForUser();
    if (!claim.isOutermost()) return;
    clearEngine();
}

void lumoraLive::endLiveRender() {
    const EngineClaim claim(EngineOwner::liveRender);
    if (!engineStarted || !claim.isOutermost()) return; // engine, scene and network stay with their owner
    clearEngine();
    Lumora::ApiProjectManager::resetProject();
    expectedLevel = std::numeric_limits<UInt64>::max(); // a new viewer shows nothing before the next send
}
