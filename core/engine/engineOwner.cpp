#include "core/engine/engineOwner.h"
#include "core/waiting.h"

#include <atomic>
#include <mutex>
#include <thread>
#include <utility>

namespace {

std::mutex lock; // guards the changes, which take no time
std::atomic<EngineOwner> owner = EngineOwner::nobody;
std::atomic<EngineOwner> next = EngineOwner::nobody; // waits for the live render, which begins nothing new
std::thread::id liveThread;
Int32 claims = 0;

Bool isLong(EngineOwner who) {
    return who == EngineOwner::finalFrames || who == EngineOwner::exportJob;
}

EngineOwner getLender() {
    return isLong(owner) ? owner.load() : next.load();
}

} // namespace

EngineOwner getEngineOwner() {
    return owner;
}
Bool isEngineFree() {
    return owner == EngineOwner::nobody;
}
Bool isEngineLent() {
    return isLong(getLender());
}

void readBesideFinalFrames(const std::function<void()>& read) {
    const std::lock_guard guard(lock);
    if (owner != EngineOwner::finalFrames) read();
}

const char* describeEngineOwner() {
    switch (getLender()) {
    case EngineOwner::finalFrames:
        return "Picture viewer renders: start again after it.";
    case EngineOwner::exportJob:
        return "An export is under way: start again after it.";
    default:
        return nullptr;
    }
}

EngineClaim::EngineClaim(EngineOwner claimant) {
    const std::lock_guard guard(lock);
    const Bool isFurtherStep = claims > 0 && claimant == EngineOwner::liveRender && owner == claimant &&
                               liveThread == std::this_thread::get_id();
    const Bool isMine = claims == 0 && (next == EngineOwner::nobody || next == claimant);
    if (!isFurtherStep && !isMine) return;
    owner = claimant;
    liveThread = std::this_thread::get_id();
    depth = ++claims;
}

EngineClaim EngineClaim::waitFor(EngineOwner claimant, const std::function<Bool()>& isCancelled) {
    {
        const std::lock_guard guard(lock);
        if (isEngineLent()) return {};
        next = claimant;
    }
    EngineClaim claim;
    waitUntil([&] { return Bool(claim = EngineClaim(claimant)); }, kAsLongAsItTakes, isCancelled);
    next = EngineOwner::nobody;
    return claim;
}

EngineClaim::EngineClaim(EngineClaim&& other) noexcept : depth(std::exchange(other.depth, 0)) {}

EngineClaim& EngineClaim::operator=(EngineClaim&& other) noexcept {
    giveBack();
    depth = std::exchange(other.depth, 0);
    return *this;
}

void EngineClaim::giveBack() {
    if (std::exchange(depth, 0) == 0) return;
    const std::lock_guard guard(lock);
    if (--claims == 0) owner = EngineOwner::nobody;
}
