// The end of the module: what still works is stopped, then everything that the registration made goes.
#include "core/dialogs.h"
#include "core/engine/engineOwner.h"
#include "core/engine/graphCache.h"
#include "core/engine/packages.h"
#include "core/flags.h"
#include "core/kept.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/pluginPrefs.h"
#include "core/waiting.h"
#include "gui/canvas/colorSwatch.h"
#include "live/updatePacer.h"
#include "materials/previewThread.h"
#include "scene/engineScene.h"
#include "scene/lights/lightCollector.h"
#include "scene/motion/motionProcessor.h"

namespace {

// A send sees the flags and ends by itself; nothing else bounds the wait.
void breakOffSend() {
    constexpr Float64 kTellEvery = 1000; // milliseconds
    constexpr Int32 kAnyCategory = 0xffff;
    if (liveController->renderState == stateExporting)
        MessageDialog("Update of Lumora Scene is still in progress.\nIt will be forced to be closed.");
    sendAborted = true;
    cancelExport = true;
    // An export job works on this thread, so that only closing its window can end it.
    if (getEngineOwner() == EngineOwner::exportJob) closeWindow(exportWindow);
    if (isEngineFree()) return;
    Lumora::ApiRenderEngine::setRenderTargetNode(nullptr);
    while (!waitUntil(isEngineFree, kTellEvery, isNeverCalledOff)) logMsg(kAnyCategory, "...");
}

void removeEngineCallbacks() {
    Lumora::ApiRenderEngine::setOnNewImageCallback(nullptr, nullptr);
    Lumora::ApiRenderEngine::setOnRenderFailureCallback(nullptr, nullptr);
    Lumora::ApiNetRenderManager::setNetStatusListener(nullptr, nullptr);
    Lumora::ApiNetRenderManager::setDaemonListener(nullptr, nullptr);
    Lumora::ApiLogManager::unregisterLogCallbackProc(engineLogCallback);
    Lumora::ApiRenderEngine::setAsyncUpdateCallback(nullptr, nullptr);
}

void closeWindows() {
    closeLumoraDialog();
    closeRenderDialog();
    closeAllWindows();
    colorChooserDialog = nullptr;
}

void stopThreads() {
    writeLog(LOG_RENDER, true, "Stopping threads");
    updatePacer->stop();
    updatePacer->End(); // waits: an update or a preview can take seconds
    matPreviewThread->running = false;
    matPreviewThread->End();
    writeLog(LOG_RENDER, false, " [OK]\n");
}

void clearScene() {
    motionProcessor->clear();
    engineScene->unlinkObjects();
    clearGraphCache();
    dropPackages();
    lightCollector->clear();
}

} // namespace

void closeLumoraLive() {
    moduleClosing = true;
    logMask = LOG_RENDER;
    writeLog(LOG_RENDER, true, "closeLumoraLive\n");
    if (!liveController) {
        sendAborted = true;
        cancelExport = true;
        return;
    }
    breakOffSend();
    if (engineStarted) removeEngineCallbacks();
    liveController->closeAll();
    if (engineStarted) Lumora::apiMode_Shared_exit();
    engineStarted = false;
}

void lumoraLive::closeAll() {
    writeLog(LOG_RENDER, true, "closeAll\n");
    if (closeAllRunning.exchange(true)) return;
    cancelExport = true;
    GePrint("CLOSE ALL");

    writePluginPrefs(*pluginPrefs);
    // Windows and threads first: they use what goes after them.
    closeWindows();
    stopThreads();
    clearScene();
    KeptBase::emptyAll();

    closeAllRunning = false;
    writeLog(LOG_RENDER, true, "All closed\n");
}
