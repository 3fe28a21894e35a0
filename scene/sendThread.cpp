#include "scene/sendThread.h"

#include "core/engine/apiUpdate.h"
#include "core/engine/engineOwner.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/objects/particleNode.h"
#include "core/pluginPrefs.h"
#include "scene/particles/hairManager.h"

#include <algorithm>

std::unique_ptr<SendThread> sendThread;

namespace {

constexpr Int32 kTurnMs = 5;

// How long to wait between two engine updates: it follows the time that they take.
class Pacing {
public:
    Bool isDue() {
        interval = std::max(interval, Float64(pluginPrefs->liveRefreshMs));
        return GeGetMilliSeconds() - last > interval;
    }
    void update() {
        const Float64 start = GeGetMilliSeconds();
        ApiUpdate("needApiUpdate");
        last = GeGetMilliSeconds();
        const Float64 elapsed = last - start;
        const Float64 candidate = elapsed > interval ? 2 * interval : interval;
        interval = elapsed < candidate ? candidate / 2 : candidate;
    }

private:
    Float64 interval = 50, last = GeGetMilliSeconds();
};

} // namespace

SendThread::~SendThread() {
    stop();
    End();
}

void SendThread::Main() {
    running = true;
    Pacing pacing;
    while (running && !TestBreak()) {
        GeSleep(kTurnMs);
        if (moduleClosing || !isEngineFree()) continue; // half a scene is no use to the engine
        if (!needApiUpdate || !pacing.isDue()) continue;
        needApiUpdate = false;
        pacing.update();
        SpecialEventAdd(privateMessage::newImage);
    }
}

void SendThread::resetGroups() {
    pendingChanges = objectsChanged | instancesReplaced;
    mergedTriangles = 0;
}

void SendThread::unlinkObjects() {
    for (ObjectLinker& linker : linkers) linker.clear();
    hairManager->clear();
    records.forget();
}

BaseObject* SendThread::findObjectByNode(const Lumora::ApiItem* node) {
    for (Int32 group = 0; group < kGroups; ++group)
        if (BaseObject* object = linkers[std::size_t(group)].findObjectOfNode(node)) return object;
    if (BaseObject* object = hairManager->findObjectOfNode(node)) return object;
    return particleManager.findObjectOfNode(node);
}

Int32 SendThread::countTriangles() const {
    Int32 sum = mergedTriangles;
    for (Int32 group = 0; group < kGroups; ++group)
        for (const auto& link : linkers[std::size_t(group)].links) sum += link->triangles;
    return sum;
}

Bool findParticleNode(const BaseObject* object, Lumora::ApiNode*& node) {
    const ParticleRecord* record = sendThread ? sendThread->particleManager.findByObject(object) : nullptr;
    if (record) node = record->outputNode;
    return record != nullptr;
}
