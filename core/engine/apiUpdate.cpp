#include "core/engine/apiUpdate.h"

#include "core/elapsedTimer.h"
#include "core/log.h"
#include "core/lumoraLive.h"

static Bool imageLagsBehind() {
    return Lumora::ApiRenderEngine::getRenderImageChangeLevel() < Lumora::ApiRenderEngine::getCurrentChangeLevel();
}

static ReentrantSpinLock updateLock;

Bool ApiUpdate(const String& caller) {
    if (!liveController) return false;
    lumoraLive& live = *liveController;
    ElapsedTimer timer;
    timer.restart();
    const SpinLockGuard guard(updateLock);
    writeLog(LOG_RENDER, true, "ApiUpdate Caller:" + caller);

    if (live.apiUpdateRunning && imageLagsBehind()) {
        writeLog(LOG_RENDER, false, " [FALSE]\n");
        return false;
    }
    if (Lumora::ApiRenderEngine::updatesAreAsync()) Lumora::ApiRenderEngine::setAsyncUpdateCallback(nullptr, nullptr);
    live.updateTimer.restart();
    live.apiUpdateRunning = true;
    Lumora::ApiChangeManager::update();
    live.apiUpdateRunning = false;
    live.updateTimer.stop();

    writeLog(LOG_RENDER, false, " tm:" + elapsedMsText(timer, true) + " [OK]\n");
    live.setExportStatus(exportUpdated, 0, false);
    return true;
}

void requestApiUpdate(const String& caller) {
    if (logMask) logMsg(LOG_RENDER, "An update is due for " + caller);
    needApiUpdate = true;
}

Bool canApiUpdate() {
    return !imageLagsBehind() || !(liveController && liveController->apiUpdateRunning);
}
