#include "core/engineLock.h"

#include "core/flags.h"
#include "lumora.h"

EngineLock engineLock;

static Bool waitEngineIdle(const EngineLock& lock) {
    constexpr Int32 kLooks = 501, kPause = 2; // ms
    for (Int32 look = 0; look < kLooks; ++look) {
        if (!lock.busy) return true;
        GeSleep(kPause);
    }
    return false;
}

Bool lockEngine(EngineLock& lock) {
    const std::lock_guard guard(lock.taking);
    if (!waitEngineIdle(lock)) {
        GePrint("lock failed...");
        return false;
    }
    lock.busy = true;
    return true;
}

void unlockEngine(EngineLock& lock) {
    lock.busy = false;
}

void engineStop(EngineLock& lock) {
    if (const EngineGuard guard(lock); guard) Lumora::ApiRenderEngine::stopRendering();
}

void enginePause(EngineLock& lock) {
    if (const EngineGuard guard(lock); guard) Lumora::ApiRenderEngine::pauseRendering();
}

void engineContinue(EngineLock& lock) {
    if (const EngineGuard guard(lock); guard) Lumora::ApiRenderEngine::continueRendering();
}

Bool engineIsPaused(EngineLock& lock) {
    const EngineGuard guard(lock);
    return guard && Lumora::ApiRenderEngine::isRenderingPaused();
}

void releaseEngine() {
    if (engineIsPaused(engineLock)) engineContinue(engineLock);
    if (renderFailureFlag) Lumora::ApiRenderEngine::resetRenderFailure();
    renderFailureFlag = renderErrorFlag = false;
}
