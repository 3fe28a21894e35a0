// Brings the engine in step with what the last check of the scene found.
#include "core/flags.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/trace.h"
#include "materials/moGraphCache.h"
#include "scene/engineScene.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/geometry/mergedGroup.h"
#include "scene/geometry/meshCollector.h"
#include "scene/geometry/objectGroup.h"
#include "scene/mainGroup.h"
#include "scene/motion/motionProcessor.h"
#include "scene/particles/hairManager.h"

#include <algorithm>
#include <utility>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

class ObjectGeneration {
public:
    ObjectGeneration(EngineScene& scene, ApiNode& mainGroup, BaseDocument* document, Bool motionBlur, Bool live)
        : scene(scene), mainGroup(mainGroup), document(document), motionBlur(motionBlur), live(live),
          shutter(document, motionBlur) {
        shutter.isNew = scene.generatedFrames != shutter.frames;
    }

    void destroyRemoved() {
        if (scene.exportMode) return; // earlier frames of a package still show them
        if (std::ranges::all_of(scene.linkers, [](const ObjectLinker& linker) { return linker.removed.empty(); }))
            return;
        NodeSet nodes = collectRootItems();
        for (ObjectLinker& linker : scene.linkers) ObjectGroup::destroyRemoved(linker, nodes);
    }

    // One mesh for all that stands still. Edits of it wait for the next send; whoever comes or goes shows at once.
    Bool buildStaticGroup() {
        const UInt64 wanted = identify(scene.records.groups[0]);
        if (scene.mergedObjects == wanted || (scene.exportMode && scene.mergedObjects)) return false;
        scene.mergedTriangles = 0;
        mergeGroup(0);
        if (!isCancelled()) scene.mergedObjects = wanted;
        return true;
    }

    // Each object becomes a node of its own, which edits find again.
    Bool buildGroups() {
        Bool changed = false;
        const Bool wereMerged = std::exchange(scene.groupsMerged, false);
        ObjectGroup builder(shutter, live);
        for (Int32 group = 1; group < EngineScene::kGroups; ++group) {
            ObjectLinker& linker = scene.linkers[std::size_t(group)];
            const Int32 input = mainGroupInput::firstGroup + group;
            if (wereMerged) replaceInput(input, nullptr);
            ApiNode* node = mainGroup.connectedNodeIx(input);
            if (!node && linker.links.empty()) continue;
            if (!node) {
                node = createNode(NodeType::geometryGroup, "Group_" + std::to_string(group));
                if (!node) continue;
                mainGroup.connectToIx(input, node);
            }
            logUpdate(group, linker);
            changed |= builder.build(*node, linker);
        }
        scene.meshCount = builder.meshCount;
        return changed;
    }

    // For images that are sent once.
    Bool mergeGroups() {
        scene.groupsMerged = true;
        scene.records.forget(); // the next check links the objects again
        for (Int32 group = 1; group < EngineScene::kGroups && !isCancelled(); ++group) {
            scene.linkers[std::size_t(group)].clear();
            mergeGroup(group);
        }
        return true;
    }

    Bool buildInstances() {
        if (hasEmptyGeometryInput(mainGroup.connectedNodeIx(mainGroupInput::instances)))
            scene.pendingChanges |= instancesReplaced;
        if (!(scene.pendingChanges & (instancesReplaced | instancesMoved)) && !shutter.isNew) return false;
        const std::vector<ObjectSettings>& instances = scene.records.instances;
        instanceCollector->generateBaseMeshes(document, mainGroupInput::instances, motionBlur, live);
        if (isCancelled()) return false;
        instanceCollector->generateInstances(document, instances, motionBlur);
        instanceCollector->createInstanceGroup(&mainGroup, motionBlur);
        return true;
    }

    Bool buildParticles() {
        if (!(scene.pendingChanges & (particlesChanged | instancesReplaced)) && !shutter.isNew) return false;
        scene.particleManager.generate(&mainGroup, mainGroupInput::particles, shutter);
        return true;
    }

    Bool buildHair() { return hairManager->generate(mainGroup, mainGroupInput::hair, shutter, live); }

    void forgetOldMotion() const {
        if (shutter.isOn() && shutter.isNew) motionProcessor->dropOld(shutter.frames.front(), shutter.frames.back());
    }

    const std::vector<Float64>& getFrames() const { return shutter.frames; }

private:
    static void logUpdate(Int32 group, const ObjectLinker& linker) {
        if (!logMask || linker.getUpdated().empty()) return;
        const Bool all = linker.allUpdated;
        logMsg(LOG_GEO, String(all ? "MESH OBJE COUNT CHANGED grp:" : "MESH MATRIX UPDATED grp:") + numberText(group) +
                            " cnt:" + numberText(linker.count()) + " UPD:" + (all ? "2" : "1"));
    }
    void mergeGroup(Int32 group) {
        const std::vector<ObjectSettings>& members = scene.records.groups[std::size_t(group)];
        const Int32 input = mainGroupInput::firstGroup + group;
        ApiNode* mesh = buildMergedGroup(*meshCollector, members, shutter, scene.mergedTriangles);
        replaceInput(input, mesh);
        if (!isTracing()) return;
        const String place = "[" + numberText(group) + "] geoSlot:" + numberText(input);
        logPrint(mesh ? "  >> MESHNO:" + place + " cnt:" + numberText(members.size()) +
                            " Mesh:" + String::PointerToString(mesh)
                      : "MESH null " + place);
    }
    void replaceInput(Int32 input, ApiNode* node) {
        ApiNode* const before = mainGroup.connectedNodeIx(input);
        mainGroup.connectToIx(input, node);
        destroyGeometryTree(before, false);
    }

    EngineScene& scene;
    ApiNode& mainGroup;
    BaseDocument* document;
    const Bool motionBlur, live;
    ShutterSamples shutter;
};

Bool EngineScene::generateObjects(BaseDocument* document, Bool perObject, Bool motionBlur, Bool live) {
    if (logMask) writeLog(LOG_GEO, true, "SendThread::GenerateObjectsNEW\n");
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
