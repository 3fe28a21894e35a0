// What is known of the scene in the engine: the records of its objects, and the nodes made from them. Whoever has
// claimed the engine may use it.
#pragma once

#include "core/elapsedTimer.h"
#include "core/kept.h"
#include "core/updates.h"
#include "scene/objectLinker.h"
#include "scene/particles/particleManager.h"
#include "scene/sceneRecords.h"

#include <array>
#include <atomic>
#include <memory>
#include <optional>
#include <vector>

class EngineScene {
public:
    // Group 0 is one merged mesh; the objects of the others are nodes of their own, so that edits stay small.
    static constexpr Int32 kGroups = 4;

    Bool exportMode = false; // a package is being exported: what earlier frames show stays, and has layers of its own

    Int64 updateCount = 0; // checks and updates since the last full send

    // ---- What the last check found
    BaseDocument* lastDocument = nullptr;
    SceneRecords records;
    std::array<ObjectLinker, kGroups> linkers; // one for each group
    ParticleManager particleManager;
    ElapsedTimer meshTimer, collectTimer, checkTimer;
    Float64 othersMs = 0; // the last check of lights, environments and images
    std::atomic<Int32> meshCount = 0;
    Int32 mergedTriangles = 0; // of the merged meshes

    // Bits of EngineChange; 0 also when it was broken off.
    Int32 checkObjects(BaseDocument* document, Bool fullCheck, Bool motionBlur);
    // Brings the engine in step with the last check. Without `perObject` the movable groups are merged too. True: the
    // engine's scene changed.
    Bool generateObjects(BaseDocument* document, Bool perObject, Bool motionBlur, Bool live);
    // The engine has the moving objects at other moments than the shutter sees now.
    Bool needsOtherMoments(const BaseDocument* document, Bool motionBlur) const;
    void forgetMoments() { generatedFrames.clear(); }
    void resetGroups();   // everything is built anew
    void unlinkObjects(); // their nodes are not known any more
    BaseObject* findObjectByNode(const Lumora::ApiItem* node);
    Int32 countTriangles() const;

private:
    friend class ObjectGeneration;

    void checkAll(BaseDocument* document, Bool named);
    // False: all has to be checked.
    Bool checkEdits(BaseDocument* document, Bool named, SceneRecords::Edits& edits);
    void linkMovableObjects();
    Int32 compareObjects();
    Int32 compareInstances(const std::vector<ObjectSettings>& before, Bool fullCheck);
    void reportCheck();

    SceneRecords former;                  // of the look before the last one
    Int32 pendingChanges = 0;             // found and not generated yet
    Bool groupsMerged = false;            // at the last generation
    std::vector<Float64> generatedFrames; // at which moving objects were sampled then
    std::optional<UInt64> mergedObjects;  // that the engine has in one mesh; none before the first
};

extern Kept<EngineScene> engineScene;
