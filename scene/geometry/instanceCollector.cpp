#include "scene/geometry/instanceCollector.h"

#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/objects/objectWalk.h"
#include "scene/geometry/objectGroup.h"
#include "scene/motion/motionProcessor.h"
#include "scene/sceneWalk.h"
#include "scene/sendThread.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

std::unique_ptr<InstanceCollector> instanceCollector;

namespace {

BaseObject* referenceOf(const ObjectSettings& instance, const BaseDocument* document) {
    return static_cast<BaseObject*>(
        instance.object->GetDataInstance()->GetLink(instanceParam::reference, document, baseType::object));
}

Bool isGeometry(const ObjectSettings& record) {
    const Int32 type = record.object->GetType();
    if (type == objectType::GeodexObject || type == objectType::IvexLoader) return isShown(record);
    return isPlainMesh(record);
}

ApiNode* createNode(NodeType type, const char* name) {
    ApiNode* node = ApiNode::create(type, Lumora::ApiProjectManager::rootNodeGraph(), false);
    if (node) node->setName(name);
    return node;
}

} // namespace

// ---- What the instances refer to

Bool InstanceCollector::findAndCheckBaseObjects(BaseDocument* scene, const std::vector<ObjectSettings>& instances,
                                                Bool force) {
    document = scene;
    logStatus("find And Check BaseObjects " + String::IntToString(Int64(liveController->updateCount)));

    BaseMap before;
    for (auto& base : bases) {
        const auto* object = static_cast<const BaseObject*>(base->link.GetLink(document));
        (object ? before[object] : retired.emplace_back()) = std::move(base);
    }
    bases.clear();
    const std::vector<Base*> basesBefore = std::move(baseOf);
    baseOf.clear();
    baseOf.reserve(instances.size());
    std::unordered_map<const BaseObject*, Base*> known;
    for (const ObjectSettings& instance : instances) {
        BaseObject* object = referenceOf(instance, document);
        Base* base = nullptr;
        if (object) {
            const auto [entry, isNew] = known.try_emplace(object);
            if (isNew) entry->second = addBase(object, instance, before);
            base = entry->second;
            ++base->instanceCount;
        }
        baseOf.push_back(base);
    }
    for (auto& [object, base] : before)
        if (base) retired.push_back(std::move(base));

    Bool changed = force || baseOf != basesBefore;
    for (const auto& base : bases) changed |= base->linker.updateLinks(0);
    return changed;
}

InstanceCollector::Base* InstanceCollector::addBase(BaseObject* object, const ObjectSettings& instance,
                                                    BaseMap& before) {
    std::unique_ptr<Base> base = std::move(before[object]);
    if (!base) {
        base = std::make_unique<Base>();
        base->link.SetLink(object);
    }
    base->instanceCount = 0;
    base->settings = instance.group != 0 ? instance : ObjectSettings();
    base->settings.object = object;
    base->settings.globalMatrix = base->settings.textureMatrix = Matrix();
    base->settings.pathName = getObjectIndexPath(object);
    base->parts.clear();
    collectParts(*base, object, nullptr, 0, base->settings);
    base->linker.document = document;
    base->linker.follow(base->parts, liveController->updateCount);
    return bases.emplace_back(std::move(base)).get();
}

// All that renders below an object, each part with its place relative to that object.
void InstanceCollector::collectParts(Base& base, BaseObject* object, BaseObject* generator, Int32 index,
                                     const ObjectSettings& above) {
    const Bool isTop = object == base.settings.object;
    if (!isTop && isGeneratorInput(object)) return;
    ObjectSettings record = above;
    if (!isTop) record.globalMatrix = above.globalMatrix * object->GetMl();
    readWalkedObject(document, object, generator, index, !isTop, record);
    readChangeCounts(above, record);
    if (isGeometry(record)) base.parts.push_back(record);
    visitBelow(object, [&](BaseObject* below, BaseObject* from, Int32 place) {
        collectParts(base, below, from, place, record);
    });
}

// ---- Into the engine

Bool InstanceCollector::generateBaseMeshes(BaseDocument* scene, Int32 input, Bool motionBlur, Bool live) {
    document = scene;
    groupInput = input;
    shutter = std::make_unique<ShutterSamples>(document, motionBlur);
    logStatus("Generate mesh data for intance base objects cnt:" + String::IntToString(Int64(bases.size())));
    if (!exportMode) destroyUnused();

    ObjectGroup group(*shutter, live);
    if (reuseLinkedMeshes) group.shareMeshesOf(&sendThread->linkers[1]);
    if (exportMode) group.layerAll();
    Bool changed = false;
    triangleCount = 0;
    for (const auto& base : bases) {
        if (!base->childGroup) base->childGroup = createNode(NodeType::geometryGroup, "childGrp");
        if (!base->scatterNode) base->scatterNode = createNode(NodeType::placement, "BaseSct");
        if (!base->childGroup || !base->scatterNode) continue;
        if (shutter->isOn()) group.setParent(invertPlaces(*base, live));
        changed |= group.build(*base->childGroup, base->linker);
        base->scatterNode->connectTo(Pin::geometry, base->childGroup);
        for (const auto& link : base->linker.links) triangleCount += link->triangles;
    }
    return changed;
}

void InstanceCollector::destroyUnused() {
    const Bool anyRemoved = std::ranges::any_of(bases, [](const auto& base) { return !base->linker.removed.empty(); });
    if (retired.empty() && !anyRemoved) return;
    NodeSet nodes = collectRootItems();
    for (const auto& base : retired) {
        for (auto& link : base->linker.links) base->linker.removed.push_back(std::move(link));
        base->linker.links.clear();
        ObjectGroup::destroyRemoved(base->linker, nodes);
        destroyNodeInList(nodes, base->childGroup);
        destroyNodeInList(nodes, base->scatterNode);
    }
    retired.clear();
    for (const auto& base : bases) ObjectGroup::destroyRemoved(base->linker, nodes);
}

// Takes the parts of a moving object from the world into its space, at every sample.
std::vector<EngineMatrix> InstanceCollector::invertPlaces(const Base& base, Bool live) const {
    const Matrix present = base.settings.object->GetMg();
    MotionData* motion = liveController->motionProcessor->findMotionData(base.settings);
    if (!motion) return {invertMatrix(toEnginePlace(present))};
    if (live) motion->addSample(present, false, shutter->present);
    std::vector<EngineMatrix> inverses;
    for (const Float64 frame : shutter->frames) {
        Matrix sample;
        inverses.push_back(invertMatrix(toEnginePlace(motion->getMatrixAt(sample, frame) ? sample : present)));
    }
    return inverses;
}

void InstanceCollector::generateInstances(BaseDocument* scene, const std::vector<ObjectSettings>& instances,
                                          Bool motionBlur) {
    document = scene;
    if (!shutter || shutter->isOn() != motionBlur) shutter = std::make_unique<ShutterSamples>(document, motionBlur);
    if (!bases.empty()) logStatus("Generate instance objects cnt:" + String::IntToString(Int64(instances.size())));
    for (const auto& base : bases) {
        base->places.clear();
        base->ids.clear();
        base->places.reserve(std::size_t(base->instanceCount) * std::max<std::size_t>(shutter->frames.size(), 1));
        base->ids.reserve(std::size_t(base->instanceCount));
    }
    for (std::size_t i = 0; i < std::min(instances.size(), baseOf.size()); ++i)
        if (baseOf[i]) addInstance(*baseOf[i], instances[i]);
}

void InstanceCollector::addInstance(Base& base, const ObjectSettings& instance) const {
    const EngineMatrix present = toEnginePlace(instance.globalMatrix);
    if (shutter->isOn()) {
        MotionProcessor& processor = *liveController->motionProcessor;
        MotionData* motion = processor.findMotionDataForRecord(instance);
        if (!motion) {
            logMsg(LOG_MOT, "Cannot GET INST.MOTION " + instance.object->GetName() + " IP:" + instance.pathName);
            motion = processor.addMotionData(instance); // for later sends
        }
        motion->dropSamplesAfter(shutter->frames.back());
        motion->dropSamplesBefore(shutter->frames.front());
        motion->addSample(instance.globalMatrix, false, shutter->present);
        for (const Float64 frame : shutter->frames) {
            Matrix sample;
            const Bool moves = instance.motionBlurMode != 0 && motion->getMatrixAt(sample, frame);
            base.places.push_back(moves ? toEnginePlace(sample) : present);
        }
    } else {
        base.places.push_back(present);
    }
    base.ids.push_back(instance.objectId == -1 ? Int32(base.ids.size()) + 1 : instance.objectId);
}

Int32 InstanceCollector::createInstanceGroup(ApiNode* parent, Bool motionBlur) {
    ApiNode* group = parent->connectedNodeIx(groupInput);
    if (!group || group->type() != NodeType::geometryGroup) group = createNode(NodeType::geometryGroup, "instGroup");
    if (!group) return groupInput + 1;
    group->set(Attribute::inputCount, Int32(bases.size()), true);
    for (std::size_t i = 0; i < bases.size(); ++i) {
        Base& base = *bases[i];
        ApiNode* scatter = base.places.empty() ? nullptr : base.scatterNode;
        if (scatter) {
            if (motionBlur && shutter && shutter->frames.size() > 1)
                scatter->setAnim(Attribute::transforms, base.places, shutter->getSampling());
            else
                scatter->set(Attribute::transforms, base.places, false);
            scatter->set(Attribute::instanceIds, base.ids, true);
            base.places = {}; // the engine has them now
            base.ids = {};
        }
        group->connectToIx(Int32(i), scatter);
    }
    parent->connectToIx(groupInput, group);
    return groupInput + 1;
}

Int32 InstanceCollector::exportToSingleMesh(BaseDocument* scene, Int32 input,
                                            const std::vector<ObjectSettings>& instances, Bool motionBlur) {
    findAndCheckBaseObjects(scene, instances, true);
    generateBaseMeshes(scene, input, motionBlur, false);
    generateInstances(scene, instances, motionBlur);
    return input + 1;
}

// ---- Ends

void InstanceCollector::destroyNodes() {
    std::ranges::move(bases, std::back_inserter(retired));
    bases.clear();
    baseOf.clear();
    destroyUnused();
}

void InstanceCollector::clear() {
    bases.clear();
    retired.clear();
    baseOf.clear();
    triangleCount = 0;
}
