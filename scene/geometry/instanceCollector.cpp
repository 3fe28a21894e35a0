#include "scene/geometry/instanceCollector.h"

#include "core/log.h"
#include "core/numberText.h"
#include "scene/engineScene.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/objectGroup.h"
#include "scene/motion/motionProcessor.h"
#include "scene/particles/particleManager.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

Kept<InstanceCollector> instanceCollector;

// ---- What the instances refer to

Bool InstanceCollector::findAndCheckBaseObjects(BaseDocument* scene, const std::vector<ObjectSettings>& instances,
                                                ParticleManager& particles, Bool force) {
    logStatus("find And Check BaseObjects " + numberText(engineScene->updateCount));
    beginLook(scene);
    const std::vector<CopiedObject*> basesBefore = std::exchange(baseOf, {});
    baseOf.reserve(instances.size());
    for (const ObjectSettings& instance : instances) {
        BaseObject* object = getReference(*instance.object, document);
        baseOf.push_back(object ? find(object, instance).get() : nullptr);
        if (baseOf.back()) ++baseOf.back()->instanceCount;
    }
    particles.findObjects(*this);
    return endLook() || force || baseOf != basesBefore;
}

// ---- Into the engine

Bool InstanceCollector::generateBaseMeshes(BaseDocument* scene, Int32 input, Bool motionBlur, Bool live) {
    document = scene;
    groupInput = input;
    shutter = std::make_unique<ShutterSamples>(document, motionBlur);
    logStatus("Generate mesh data for intance base objects cnt:" + numberText(objects.size()));
    return generate(*shutter, live);
}

void InstanceCollector::generateInstances(BaseDocument* scene, const std::vector<ObjectSettings>& instances,
                                          Bool motionBlur) {
    document = scene;
    if (!shutter || shutter->isOn() != motionBlur) shutter = std::make_unique<ShutterSamples>(document, motionBlur);
    if (!instances.empty()) logStatus("Generate instance objects cnt:" + numberText(instances.size()));
    for (const auto& base : objects) {
        base->places.clear();
        base->ids.clear();
        base->places.reserve(std::size_t(base->instanceCount) * std::max<std::size_t>(shutter->frames.size(), 1));
        base->ids.reserve(std::size_t(base->instanceCount));
    }
    std::unordered_map<const BaseObject*, Int32> numbers; // by object, whatever its instances look like
    for (std::size_t i = 0; i < std::min(instances.size(), baseOf.size()); ++i)
        if (baseOf[i]) addInstance(*baseOf[i], instances[i], ++numbers[baseOf[i]->settings.object]);
}

void InstanceCollector::addInstance(CopiedObject& base, const ObjectSettings& instance, Int32 number) const {
    const EngineMatrix present = toEnginePlace(instance.globalMatrix);
    if (shutter->isOn()) {
        if (logMask & LOG_MOT && !motionProcessor->find(instance))
            logMsg(LOG_MOT, "Cannot GET INST.MOTION " + instance.object->GetName() + describeKeys(instance));
        MotionData& motion = motionProcessor->get(instance);
        motion.follow(instance.globalMatrix, shutter->present);
        for (const Float64 frame : shutter->frames) {
            Matrix sample;
            const Bool moves = instance.motionBlurMode != 0 && motion.getMatrixAt(sample, frame);
            base.places.push_back(moves ? toEnginePlace(sample) : present);
        }
    } else {
        base.places.push_back(present);
    }
    base.ids.push_back(instance.objectId == -1 ? number : instance.objectId);
}

void InstanceCollector::createInstanceGroup(ApiNode* parent, Bool motionBlur) {
    ApiNode* group = parent->connectedNodeIx(groupInput);
    if (!group || group->type() != NodeType::geometryGroup) group = createNode(NodeType::geometryGroup, "instGroup");
    if (!group) return;
    const auto isInScene = [](const auto& base) { return base->instanceCount > 0; };
    group->set(Attribute::inputCount, Int32(std::ranges::count_if(objects, isInScene)), true);
    Int32 input = 0;
    for (const auto& each : objects) {
        if (!isInScene(each)) continue;
        CopiedObject& base = *each;
        if (!base.scatterNode) base.scatterNode = createNode(NodeType::placement, "BaseSct");
        ApiNode* scatter = base.places.empty() ? nullptr : base.scatterNode;
        if (scatter) {
            if (motionBlur && shutter && shutter->frames.size() > 1)
                scatter->setAnim(Attribute::transforms, base.places, shutter->getSampling());
            else
                scatter->set(Attribute::transforms, base.places, false);
            scatter->set(Attribute::instanceIds, base.ids, true);
            scatter->connectTo(Pin::geometry, base.getContent());
            base.places = {}; // the engine has them now
            base.ids = {};
        }
        group->connectToIx(input++, scatter);
    }
    parent->connectToIx(groupInput, group);
}

// ---- Ends

void InstanceCollector::clear() {
    CopiedObjects::clear();
    baseOf.clear();
}
