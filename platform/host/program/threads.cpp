#include "platform/host/program/threads.h"

#include <atomic>
#include <mutex>
#include <thread>

#include "c4d/ids.h"
#include "c4d/system.h"
#include "platform/host/windows/pointer.h"

namespace {

std::atomic<std::thread::id> guiThread = std::this_thread::get_id();
std::atomic<Int32> threadCount, lateCount;
thread_local BaseThread* currentThread = nullptr;

} // namespace

BaseThread::~BaseThread() = default;
// On the GUI thread the user holds Escape.
Bool BaseThread::TestBreak() {
    return IsMainThread() && isKeyHeld(key::keyEscape);
}

struct C4DThread::State {
    std::thread thread;
    std::atomic<Bool> running = false, breakAsked = false;
};

C4DThread::C4DThread() : state(std::make_unique<State>()) {}

C4DThread::~C4DThread() {
    if (state->running) {
        ++lateCount;
        GePrint("A thread object was deleted before its thread had ended.");
    }
    End();
}

Bool C4DThread::Start(Int32, Int32) {
    if (state->running) return false;
    if (state->thread.joinable()) state->thread.join();
    state->breakAsked = false;
    state->running = true;
    state->thread = std::thread([this] {
        currentThread = this;
        Main();
        state->running = false;
    });
    return true;
}

void C4DThread::End(Bool wait) {
    state->breakAsked = true;
    if (wait && state->thread.joinable() && state->thread.get_id() != std::this_thread::get_id()) state->thread.join();
}

Bool C4DThread::IsRunning() const {
    return state->running;
}
Bool C4DThread::TestBreak() {
    return state->breakAsked || TestDBreak();
}
Bool C4DThread::TestDBreak() {
    return false;
}
const char* C4DThread::GetThreadName() {
    return "";
}

// Evaluation and previews run on the GUI thread, so none is under way when a plug-in gets to call this.
void StopAllThreads() {}

Int32 GetCurrentThreadId() {
    thread_local const Int32 id = threadCount++;
    return id;
}

BaseThread* GetCurrentThread() {
    static BaseThread plain; // for threads that no C4DThread stands behind, the GUI thread among them
    return currentThread ? currentThread : &plain;
}

Bool IsMainThread() {
    return guiThread.load() == std::this_thread::get_id();
}
void adoptGuiThread() {
    guiThread = std::this_thread::get_id();
}
Int32 lateThreads() {
    return lateCount;
}
