#include "scene/sendThread.h"

#include "core/engine/apiUpdate.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/objects/particleNode.h"
#include "core/pluginPrefs.h"
#include "scene/particles/hairManager.h"

#include <algorithm>

std::unique_ptr<SendThread> sendThread;

namespace {

constexpr Int32 kTurnMs = 5, kImageTurnMs = 100;
constexpr Float64 kStatusMs = 1000;

// How long to wait between two engine updates: it follows the time that they take.
class Pacing {
public:
    Bool isDue() {
        interval = std::max(interval, Float64(pluginPrefs->liveRefreshMs));
        return GeGetMilliSeconds() - last > interval;
    }
    void update() {
        const Float64 start = GeGetMilliSeconds();
        ApiUpdate(false, "needApiUpdate");
        last = GeGetMilliSeconds();
        const Float64 elapsed = last - start;
        const Float64 candidate = elapsed > interval ? 2 * interval : interval;
        interval = elapsed < candidate ? candidate / 2 : candidate;
    }

private:
    Float64 interval = 50, last = GeGetMilliSeconds();
};

void announceImage() {
    SpecialEventAdd(privateMessage::newImage);
}

} // namespace

SendThread::~SendThread() {
    stop();
    End();
}

void SendThread::requestSend(BaseDocument* active, BaseDocument* sent) {
    requestedActive = active;
    requestedDocument = sent;
    sendRequested = true; // last: the thread reads the others once it sees this
}

Bool SendThread::isIdle() const {
    return !sendRequested && !sending && !restartPending && !busy && !callUpdate && !liveController->sendBusy;
}

Bool SendThread::mustEnd() {
    return !running || TestBreak();
}

void SendThread::Main() {
    restartPending = false;
    running = true;
    Pacing pacing;
    while (!mustEnd()) {
        GeSleep(kTurnMs);
        // At the end of the module nobody serves these any more, and everybody waits for an idle thread.
        if (moduleClosing) sendRequested = restartPending = callUpdate = needApiUpdate = false;

        if (liveController->sendBusy) continue; // half a scene is no use to the engine
        if (sendRequested && requestedDocument && !busy) serveSend();
        if (callUpdate.exchange(false)) {
            ApiUpdate(false, "SendThread callUpdate");
            announceImage();
        }
        if (needApiUpdate && !isFollowingEdits() && pacing.isDue()) {
            needApiUpdate = false;
            pacing.update();
            announceImage();
        }
    }
    sendRequested = restartPending = callUpdate = false;
}

void SendThread::serveSend() {
    sending = true;
    sendRequested = false;
    liveController->SendAndStartRender(requestedActive, requestedDocument, false, nullptr);
    sending = false;
    if (!isCancelled()) {
        if (!Lumora::ApiRenderEngine::setRenderTargetNode(liveController->renderTarget)) logPrint("renderTarget FALSE");
        ApiUpdate(true, "SendAndStartRender");
        waitForImage();
    }
    liveController->setInteractive(true);
}

// Until the engine shows what was sent.
void SendThread::waitForImage() {
    GeSleep(kImageTurnMs);
    const auto level = Lumora::ApiRenderEngine::getCurrentChangeLevel();
    Float64 lastStatus = GeGetMilliSeconds();
    while (Lumora::ApiRenderEngine::getRenderImageChangeLevel() < level) {
        if (renderErrorFlag || renderFailureFlag || isCancelled() || mustEnd()) return;
        if (GeGetMilliSeconds() - lastStatus > kStatusMs) {
            liveController->setExportStatus(exportUpdating, 0, true);
            lastStatus = GeGetMilliSeconds();
        }
        GeSleep(kImageTurnMs);
    }
}

void SendThread::resetGroups() {
    pendingChanges = objectsChanged | instancesReplaced;
    mergedTriangles = 0;
    restartPending = false;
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
