// The two locks around engine calls. Both know the thread that holds them.
#pragma once

#include "c4d.h"

#include <atomic>

// A short lock. The thread that holds it may pass again.
class ReentrantSpinLock {
public:
    Bool take(); // true: this call took it and has to give it back
    void giveBack();

private:
    std::atomic<Int32> spinWord = 0;
    std::atomic<Int32> ownerThread = -1;
};

class SpinLockGuard {
public:
    explicit SpinLockGuard(ReentrantSpinLock& lock) : lock(lock), taken(lock.take()) {}
    ~SpinLockGuard() {
        if (taken) lock.giveBack();
    }
    SpinLockGuard(const SpinLockGuard&) = delete;
    SpinLockGuard& operator=(const SpinLockGuard&) = delete;

private:
    ReentrantSpinLock& lock;
    Bool taken;
};

// Held across one engine call that must not interleave with others (stop, pause, start of the engine, statistics).
// Waiting for it ends after about a second. A thread that holds it cannot take it again.
struct EngineLock {
    ReentrantSpinLock spin; // held only while `busy` is tested and set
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

void enginePause(EngineLock& lock);
void engineContinue(EngineLock& lock);
Bool engineIsPaused(EngineLock& lock); // false when the lock cannot be had
