// The engine comes up with its first use, and calls back from then on.
#include "core/engine/deviceManager.h"
#include "core/engine/engineOwner.h"
#include "core/engine/network.h"
#include "core/engineLock.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "scene/statistics.h"
#include "settings/colorManagement.h"

#include <mutex>

using Lumora::ApiNetRenderManager, Lumora::ApiRenderEngine;

// ---- Callbacks, on the engine's threads

namespace {

Bool isFinal() {
    return getEngineOwner() == EngineOwner::finalFrames;
}

void onNewImage(const Lumora::ApiRenderImages&, void*) {
    newImageFlag = true;
    if (moduleClosing || isFinal()) return;
    if (!newImagePosted.exchange(true)) SpecialEventAdd(privateMessage::newImage); // else one waits that will show it
}

void adviseOnMemory() {
    constexpr UInt64 kLittle = 100ULL << 20;
    if (ApiRenderEngine::getMemoryUsage(0).free >= kLittle) return;
    logPrint(describeMemory());
    logPrint("Free VRAM is too low!\nTry to decrease polygon counts and use out-of-core for textures.\nUse 'render "
             "instances' when it's possible.' ");
}

// Once for each failure; the main loop stops the render and opens the logs.
void onRenderFailure(void*) {
    if (moduleClosing || renderFailureFlag) return;
    logMask |= LOG_RENDER;
    logMsg(LOG_RENDER, String(88, '-'));
    logMsg(LOG_RENDER, "<<< Render failure detected!!! >>>\nPlease check render statistics to solve the problem.");
    logDevices();
    adviseOnMemory();
    if (isFinal())
        logPrint("Check geometry subdivisons.\n Picture viewer uses 'Render' subdivisions. But Live Viewer uses "
                 "'Editor' subdivision values.\n   Try to decrease 'render/editor' subdivison values.");
    renderErrorFlag = false;
    renderFailureFlag = true;
    SpecialEventAdd(privateMessage::newImage); // the viewer says it, and the main loop counts the scene
}

} // namespace

// ---- Start

static Bool startEngine() {
    logStatus("Init LumoraLive...");
    if (!Lumora::apiMode_Shared_start()) return false;
    liveColors->loadOcioConfig();
    if (lastSessionCrashed.exchange(false)) deleteTextureCache(); // it may be damaged
    DeviceManager& devices = *deviceManager;
    if (!devices.readDone) {
        devices.useRtx = getAppPreference352();
        devices.compositeAovsOnGpu = getAppPreference433();
        devices.readDeviceSettings();
    }
    ApiRenderEngine::setOnNewImageCallback(onNewImage, nullptr);
    ApiRenderEngine::setOnRenderFailureCallback(onRenderFailure, nullptr);
    watchNetwork();
    devices.disableAllDevices(); // until something renders
    return true;
}

void initLumoraLive() {
    writeLog(LOG_RENDER, true, "initLumoraLive()\n");
    if (activityEnded || moduleClosing) return;
    static std::recursive_mutex starting; // a start takes longer than others wait for the engine's lock
    const std::lock_guard oneStart(starting);
    {
        const EngineGuard guard(engineLock);
        if (!guard) return; // another thread is at it
        const Bool isNew = !engineStarted;
        if (isNew) engineStarted = startEngine();
        if (!engineStarted) return logPrint("Initialization error!!!!");
        if (isNew) EventAdd(); // scatter objects may ask textures of the engine where their clones stand
        Lumora::ApiLogManager::registerLogCallbackProc(engineLogCallback);
        deviceManager->readDeviceSettings();
        logDevices();
    }
    logRenderStatistics(memoryFigures);
}
