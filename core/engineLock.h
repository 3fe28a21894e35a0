// The lock around engine calls.
#pragma once

#include "c4d.h"

#include <atomic>
#include <mutex>

// Held across one engine call that must not interleave with others (stop, pause, start of the engine, statistics).
// Waiting for it ends after about a second. A thread that holds it cannot take it again.
struct EngineLock {
    std::mutex taking; // held only while `busy` is tested and set
    std::atomic<Bool> busy = false;
};

extern EngineLock engineLock;

Bool lockEngine(EngineLock& lock);
void unlockEngine(EngineLock& lock);

// Takes the engine lock, and releases it only when it was had in time.
class EngineGuard {
public:
    explicit EngineGuard(EngineLock& lock) : lock(lock), held(lockEngine(lock)) {}
    ~EngineGuard() { release(); }
    EngineGuard(const EngineGuard&) = delete;
    EngineGuard& operator=(const EngineGuard&) = delete;

    explicit operator bool() const { return held; }
    void release() {
        if (held) unlockEngine(lock);
        held = false;
    }

private:
    EngineLock& lock;
    Bool held;
};

void engineStop(EngineLock& lock);
void enginePause(EngineLock& lock);
void engineContinue(EngineLock& lock);
Bool engineIsPaused(EngineLock& lock); // false when the lock cannot be had
void releaseEngine();                  // from a pause or a failure
