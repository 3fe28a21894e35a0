#include "core/engineLock.h"

#include "lumora.h"

#include <thread>

EngineLock engineLock;

Bool ReentrantSpinLock::take() {
    const Int32 self = GetCurrentThreadId();
    if (ownerThread == self) return false;
    constexpr Int32 kYields = 100; // then the holder needs longer, and the core
    for (Int32 free = 0, tries = 0; !spinWord.compare_exchange_weak(free, 1); free = 0)
        ++tries < kYields ? std::this_thread::yield() : GeSleep(1);
    ownerThread = self;
    return true;
}

void ReentrantSpinLock::giveBack() {
    ownerThread = -1;
    spinWord = 0;
}

static Bool waitEngineIdle(const EngineLock& lock) {
    constexpr Int32 kLooks = 501, kPause = 2; // ms
    for (Int32 look = 0; look < kLooks; ++look) {
        if (!lock.busy) return true;
        GeSleep(kPause);
    }
    return false;
}

Bool lockEngine(EngineLock& lock) {
    const SpinLockGuard guard(lock.spin);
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
