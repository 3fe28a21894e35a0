// Brings the engine in step with what the last check of the scene found.
#include "core/log.h"
#include "core/lumoraLive.h"
#include "materials/moGraphCache.h"
#include "scene/engineScene.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/geometry/mergedGroup.h"
#include "scene/geometry/objectGroup.h"
#include "scene/mainGroup.h"
#include "scene/motion/motionProcessor.h"
#include "scene/particles/hairManager.h"

#include <algorithm>
#include <utility>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

class ObjectGeneration {
public:
    ObjectGeneration(EngineScene& thread, ApiNode& mainGroup, BaseDocument* document, Bool motionBlur, Bool live)
        : thread(thread), mainGroup(mainGroup), document(document), motionBlur(motionBlur), live(live),
          shutter(document, motionBlur) {
        shutter.isNew = thread.generatedFrames != shutter.frames;
    }

    void destroyRemoved() {
        if (thread.exportMode) return; // earlier frames of a package still show them
        if (std::ranges::all_of(thread.linkers, [](const ObjectLinker& linker) { return linker.removed.empty(); }))
            return;
        NodeSet nodes = collectRootItems();
        for (ObjectLinker& linker : thread.linkers) ObjectGroup::destroyRemoved(linker, nodes);
    }

    // One mesh for all that stands still. Edits of it wait for the next send; whoever comes or goes shows at once.
    Bool buildStaticGroup() {
        const std::vector<ObjectSettings>& members = thread.records.groups[0];
        const UInt64 wanted = identify(members);
        if (thread.mergedObjects == wanted || (thread.exportMode && thread.mergedObjects)) return false;
        thread.mergedTriangles = 0;
        replaceInput(mainGroupInput::firstGroup,
                     buildMergedGroup(*liveController->meshCollector, members, shutter, thread.mergedTriangles));
        if (!isCancelled()) thread.mergedObjects = wanted;
        return true;
    }

    // Each object becomes a node of its own, which edits find again.
    Bool buildGroups() {
        Bool changed = false;
        const Bool wereMerged = std::exchange(thread.groupsMerged, false);
        ObjectGroup builder(shutter, live);
        for (Int32 group = 1; group < EngineScene::kGroups; ++group) {
            ObjectLinker& linker = thread.linkers[std::size_t(group)];
            const Int32 input = mainGroupInput::firstGroup + group;
            if (wereMerged) replaceInput(input, nullptr);
            ApiNode* node = mainGroup.connectedNodeIx(input);
            if (!node && linker.links.empty()) continue;
            if (!node) {
                node = createNode(NodeType::geometryGroup, "Group_" + std::to_string(group));
                if (!node) continue;
                mainGroup.connectToIx(input, node);
            }
            changed |= builder.build(*node, linker);
        }
        thread.meshCount = builder.meshCount;
        return changed;
    }

    // For images that are sent once.
    Bool mergeGroups() {
        thread.groupsMerged = true;
        thread.records.forget(); // the next check links the objects again
        MeshCollector& collector = *liveController->meshCollector;
        for (Int32 group = 1; group < EngineScene::kGroups && !isCancelled(); ++group) {
            thread.linkers[std::size_t(group)].clear();
            replaceInput(mainGroupInput::firstGroup + group,
                         buildMergedGroup(collector, thread.records.groups[std::size_t(group)], shutter,
                                          thread.mergedTriangles));
        }
        return true;
    }

    Bool buildInstances() {
        if (hasEmptyGeometryInput(mainGroup.connectedNodeIx(mainGroupInput::instances)))
            thread.pendingChanges |= instancesReplaced;
        if (!(thread.pendingChanges & (instancesReplaced | instancesMoved)) && !shutter.isNew) return false;
        const std::vector<ObjectSettings>& instances = thread.records.instances;
        instanceCollector->generateBaseMeshes(document, mainGroupInput::instances, motionBlur, live);
        if (isCancelled()) return false;
        instanceCollector->generateInstances(document, instances, motionBlur);
        instanceCollector->createInstanceGroup(&mainGroup, motionBlur);
        return true;
    }

    Bool buildParticles() {
        if (!(thread.pendingChanges & (particlesChanged | instancesReplaced)) && !shutter.isNew) return false;
        thread.particleManager.generate(&mainGroup, mainGroupInput::particles, shutter);
        return true;
    }

    Bool buildHair() { return hairManager->generate(mainGroup, mainGroupInput::hair, shutter, live); }

    void forgetOldMotion() const {
        if (shutter.isOn() && shutter.isNew)
            liveController->motionProcessor->dropOld(shutter.frames.front(), shutter.frames.back());
    }

    const std::vector<Float64>& getFrames() const { return shutter.frames; }

private:
    void replaceInput(Int32 input, ApiNode* node) {
        ApiNode* const before = mainGroup.connectedNodeIx(input);
        mainGroup.connectToIx(input, node);
        destroyGeometryTree(before, false);
    }

    EngineScene& thread;
    ApiNode& mainGroup;
    BaseDocument* document;
    const Bool motionBlur, live;
    ShutterSamples shutter;
};

Bool EngineScene::GenerateObjectsNEW(BaseDocument* document, Bool perObject, Bool motionBlur, Bool live) {
    if (logMask) writeLog(LOG_GEO, true, "EngineScene::GenerateObjectsNEW\n");
    ApiNode* mainGroup = getMainGroup();
    if (!document || document != lastDocument || !mainGroup) return false;
    if (isCancelled()) return false; // the last check may not have been made
    logStatus("Generate mesh data....");
    meshTimer.restart();

    ObjectGeneration generation(*this, *mainGroup, document, motionBlur, live);
    generation.destroyRemoved();
    Bool changed = generation.buildStaticGroup();
    if (isCancelled()) return false;
    changed |= perObject ? generation.buildGroups() : generation.mergeGroups();
    if (isCancelled()) return false;
    changed |= generation.buildInstances();
    if (isCancelled()) return false;
    changed |= generation.buildParticles();
    changed |= generation.buildHair();
    generation.forgetOldMotion();
    pendingChanges = 0;
    generatedFrames = generation.getFrames();
    meshTimer.stop();
    return changed || moGraphCache->hasActiveCloners();
}
