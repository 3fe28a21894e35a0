#include "core/engine/apiUpdate.h"

#include "core/elapsedTimer.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/updates.h"

#include <mutex>

ElapsedTimer updateTimer;

static Bool imageLagsBehind() {
    return Lumora::ApiRenderEngine::getRenderImageChangeLevel() < Lumora::ApiRenderEngine::getCurrentChangeLevel();
}

static std::recursive_mutex updateLock;

Bool ApiUpdate(const String& caller, Bool waits) {
    if (!liveController) return false;
    ElapsedTimer timer;
    timer.restart();
    const std::lock_guard guard(updateLock);
    writeLog(LOG_RENDER, true, String("ApiUpdate Wait:") + (waits ? "1" : "0") + " Caller:" + caller);

    if (apiUpdateRunning && imageLagsBehind()) {
        writeLog(LOG_RENDER, false, " [FALSE]\n");
        return false;
    }
    if (Lumora::ApiRenderEngine::updatesAreAsync()) Lumora::ApiRenderEngine::setAsyncUpdateCallback(nullptr, nullptr);
    updateTimer.restart();
    apiUpdateRunning = true;
    needApiUpdate = false; // what changes from here on is due again
    Lumora::ApiChangeManager::update();
    apiUpdateRunning = false;
    updateTimer.stop();

    writeLog(LOG_RENDER, false, " tm:" + elapsedMsText(timer, true) + " [OK]\n");
    setExportStatus(exportUpdated, 0, false);
    return true;
}

void requestApiUpdate(const String& caller) {
    writeLog(LOG_RENDER, true, "An update is due for " + caller + "\n");
    needApiUpdate = true;
}

Bool canApiUpdate() {
    return !imageLagsBehind() || !apiUpdateRunning;
}
