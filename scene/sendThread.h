// The one background thread of the scene transfer. It makes sends that were asked for, and paces engine updates so that
// dragging a value does not flood the engine. It also holds what the live updates know of the scene.
#pragma once

#include "core/elapsedTimer.h"
#include "scene/objectLinker.h"
#include "scene/objectSettings.h"
#include "scene/particleManager.h"

#include <array>
#include <atomic>
#include <memory>
#include <vector>

class SendThread : public C4DThread {
public:
    static constexpr Int32 kGroups = 4;

    // ---- Polled by others
    std::atomic<Bool> running = false;
    std::atomic<Bool> needApiUpdate = false; // an engine update, soon
    std::atomic<Bool> callUpdate = false;    // an engine update, now
    std::atomic<Bool> sendRequested = false, restartPending = false;
    std::atomic<Bool> busy = false; // objects are checked or generated
    std::atomic<Bool> restartNeeded = false;
    std::atomic<Bool> exportMode = false; // a package is being exported

    // ---- What the last check found
    BaseDocument* lastDocument = nullptr;
    std::array<std::vector<ObjectSettings>, kGroups> groupRecords;
    std::vector<ObjectSettings> allRecords, instanceRecords, particleSources, hairSources;
    std::array<ObjectLinker, kGroups + 1> linkers; // one for each group, and one more
    ParticleManager particleManager;
    ElapsedTimer meshTimer, collectTimer, checkTimer;
    std::atomic<Int32> meshCount = 0;

    void Main() override;
    const char* GetThreadName() override { return "SendThread"; }
    virtual void requestSend(BaseDocument* active, BaseDocument* sent, Bool renderMode);
    virtual Bool isIdle() const; // no send, update or check is under way or asked for
    virtual void stop() { running = false; }

    // 0: nothing changed, or refused. Both run on the caller's thread.
    Int32 checkObjects(BaseDocument* document, Bool fullCheck, Bool motionBlur);
    Bool GenerateObjectsNEW(BaseDocument* document, Bool all, Bool motionBlur, Bool live);
    Bool isObjectUpdatePending() const;
    Bool isNewDocument(const BaseDocument* document) const;
    void resetGroups(); // everything is built anew
    BaseObject* findObjectByNode(const Lumora::ApiItem* node);
    Int32 countTriangles() const;
};

extern std::unique_ptr<SendThread> sendThread;
