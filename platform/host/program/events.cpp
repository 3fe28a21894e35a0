/*
 * Runs the GUI thread's turns and delivers core messages. SpecialEventAdd and EventAdd only note
 * work under postMutex and wake waitForTurn; runTurn later delivers the events, ticks plug-ins and
 * windows, compares the active document with the last turn's and updates it if needed. Messages go
 * through deliver, which serves message plug-ins first and windows after them.
 */
#include "platform/host/program/events.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>

#include "c4d/document.h"
#include "c4d/object.h"
#include "c4d/system.h"
#include "c4d/thread.h"
#include "c4d/view.h"
#include "platform/host/documents/documentData.h"
#include "platform/host/documents/undo.h"
#include "platform/host/nodes/nodeTree.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/windows/windows.h"

namespace {

struct Event {
    Int32 id;
    UInt64 value1, value2;
    Bool own; // posted by the GUI thread itself
};

std::mutex postMutex;
std::condition_variable posted;
std::vector<Event> events;         // under postMutex
std::atomic<Bool> documentChanged; // EventAdd was called
std::atomic<UInt64> messageNumber;

// What the last turn saw of the active document. The pointers are compared, never followed.
struct Seen {
    const BaseDocument* document = nullptr;
    Int32 openDocuments = 0;
    const BaseList2D* material = nullptr;
    BaseTime time;
    const BaseList2D* camera = nullptr;
    Matrix cameraMatrix;
};
Seen seen;

Seen lookAt(const BaseDocument* document) {
    Seen now{document};
    // Counted so that opening or closing a document is noticed even when the active one stays the
    // same.
    for (const BaseDocument* each = GetFirstDocument(); each; each = each->GetNext()) ++now.openDocuments;
    if (!document) return now;
    now.material = document->GetActiveMaterial();
    now.time = document->GetTime();
    const BaseDraw* view = document->GetActiveBaseDraw();
    if (const BaseObject* camera = view ? view->GetEditorCamera() : nullptr) {
        now.camera = camera;
        now.cameraMatrix = camera->GetMg();
    }
    return now;
}

void deliver(Int32 id, UInt64 value1, UInt64 value2) {
    ++messageNumber;
    BaseContainer message(id);
    message.SetInt64(coreValue::coreValue1, Int64(value1));
    message.SetInt64(coreValue::coreValue2, Int64(value2));
    // The list is indexed and its size asked again each round, so it may grow while a plug-in
    // handles the message.
    for (std::size_t i = 0; i < messagePlugins().size(); ++i) {
        HostCall call;
        messagePlugins()[i]->data->CoreMessage(id, message);
    }
    sendToWindows(id, message);
}

Bool deliverPosted() {
    std::vector<Event> due;
    {
        std::lock_guard lock(postMutex);
        // The events are taken out under the lock but delivered without it, so handlers can post
        // new ones. Those wait for the next turn, which keeps a handler that always posts from
        // holding this one forever.
        due.swap(events);
    }
    for (const Event& event : due) deliver(event.id, event.value1, event.value2);
    return !due.empty();
}

Bool tickMessagePlugins() {
    Bool any = false;
    for (std::size_t i = 0; i < messagePlugins().size(); ++i) {
        MessagePlugin& plugin = *messagePlugins()[i];
        const Float64 now = GeGetMilliSeconds();
        if (plugin.interval <= 0 || plugin.nextTick > now) continue;
        // Counted from now and not from the missed time, so late ticks are not made up. With an
        // interval of 100, a tick due at 1000 but reached at 1250 runs once and is next due at
        // 1350.
        plugin.nextTick = now + plugin.interval;
        HostCall call;
        plugin.data->CoreMessage(coreMessage::timerTick, BaseContainer(coreMessage::timerTick));
        any = true;
    }
    return any;
}

// Nodes that watch the scene look for changes.
void pollNodes(BaseDocument* document) {
    BaseContainer none;
    forEachNode(document, [&](BaseList2D* node) {
        const Bool isObject = node->IsInstanceOf(baseType::object);
        if (!isObject && !node->IsInstanceOf(baseType::material)) return;
        HostCall call;
        node->Message(nodeMessage::pollChange, &none);
        if (isObject) node->Message(nodeMessage::pollVolume, &none);
    });
}

void tellHooks(BaseDocument* document, Int32 type, void* data) {
    for (const NodeClass* hook : nodeClasses(0)) {
        HostCall call;
        if (BaseList2D* node = document->FindSceneHook(hook->type)) node->Message(type, data);
    }
}

void updateDocument(BaseDocument* document) {
    if (document) {
        // Nodes are polled before the evaluation so that changes they notice are part of it.
        // Hooks, messages and drawing follow, when the result is there. Without a document the
        // messages and the drawing still take place.
        pollNodes(document);
        {
            HostCall call;
            evaluateEdits(document, GetCurrentThread(), buildFlag::livePasses);
        }
        BaseContainer none;
        tellHooks(document, nodeMessage::changed, &none);
    }
    deliver(coreMessage::documentRecalculated, 0, 0);
    deliver(coreMessage::EVMSG_CHANGE, 0, 0);
    deliver(coreMessage::imagesChanged, 0, 0);
    DrawViews(0);
}

// Changes that nobody announces.
Bool noticeChanges() {
    const Seen last = seen;
    // Replaced before anything is delivered, so what a handler changes shows up as a difference
    // next turn.
    seen = lookAt(GetActiveDocument());
    // With another document, or another number of them, the full update follows and the single
    // messages below are left out.
    if (seen.document != last.document || seen.openDocuments != last.openDocuments) return true;
    if (!seen.document) return false;
    const Bool newTime = !(seen.time == last.time);
    const Bool newMaterial = seen.material != last.material;
    const Bool moved = seen.camera && (seen.camera != last.camera || !(seen.cameraMatrix == last.cameraMatrix));
    if (newTime) deliver(coreMessage::timeChanged, 0, 0);
    if (newMaterial) deliver(coreMessage::activeMaterial, 0, 0);
    if (moved) deliver(coreMessage::editorMove, 0, 0);
    // A new active material is announced but does not by itself cause an update.
    return newTime || moved;
}

} // namespace

void SpecialEventAdd(Int32 id, UInt64 value1, UInt64 value2) {
    {
        std::lock_guard lock(postMutex);
        events.push_back({id, value1, value2, IsMainThread()});
    }
    posted.notify_all();
}

void SendCoreMessage(Int32 id, UInt64 value1, UInt64 value2) {
    // Delivered at once on the calling thread, before this returns, unlike SpecialEventAdd.
    deliver(id, value1, value2);
}

UInt64 GetCoreValue(const BaseContainer& message, Int32 index) {
    return UInt64(message.GetInt64(index == 2 ? coreValue::coreValue2 : coreValue::coreValue1));
}

void EventAdd(Int32) {
    {
        std::lock_guard lock(postMutex);
        // The flag is atomic, yet it is set under the mutex: otherwise it could change between
        // waitForTurn's check and its sleep, and the wake-up would be missed.
        documentChanged = true;
    }
    posted.notify_all();
}

void UpdateOwner(BaseList2D*) {
    EventAdd();
}
void GeSyncMessage(Int32 flags) {
    DrawViews(flags);
}

void MultiMessage(BaseDocument* document, Int32 type, void* data) {
    if (!document) return;
    forEachNode(document, [&](BaseList2D* node) { node->Message(type, data); });
    tellHooks(document, type, data);
}

Bool runTurn() {
    Bool any = deliverPosted();
    any |= tickMessagePlugins();
    any |= tickWindows();
    // Called on a line of its own because inside the condition below it would be skipped whenever
    // documentChanged is set, and seen would grow stale.
    const Bool isNoticed = noticeChanges();
    // The flag is cleared before the update, so an EventAdd made during it leads to another turn.
    if (documentChanged.exchange(false) || isNoticed) {
        updateDocument(GetActiveDocument());
        any = true;
    }
    return any;
}

Bool hasOwnWork() {
    std::lock_guard lock(postMutex);
    // Events from other threads are left out through own, so waiting for this to turn false does
    // not depend on what they keep posting.
    return documentChanged || std::ranges::any_of(events, &Event::own);
}

Float64 timeToNextTurn() {
    {
        std::lock_guard lock(postMutex);
        if (!events.empty() || documentChanged) return 0;
    }
    Float64 next = nextWindowTick();
    for (const auto& plugin : messagePlugins()) {
        if (plugin->interval > 0) next = std::min(next, plugin->nextTick);
    }
    // An overdue timer would give a negative time; it counts as due now.
    return std::max(next - GeGetMilliSeconds(), 0.0);
}

void waitForTurn(Float64 atMost) {
    const Float64 wait = std::min(timeToNextTurn(), atMost);
    if (wait <= 0) return;
    std::unique_lock lock(postMutex);
    // The condition is checked under the lock, before sleeping and after each wake-up, so a post
    // made since timeToNextTurn is not slept through.
    posted.wait_for(lock, std::chrono::duration<Float64, std::milli>(wait),
                    [] { return !events.empty() || documentChanged; });
}

void dropEvents() {
    std::lock_guard lock(postMutex);
    events.clear();
    documentChanged = false;
    seen = {};
}

UInt64 coreMessageNumber() {
    return messageNumber;
}
