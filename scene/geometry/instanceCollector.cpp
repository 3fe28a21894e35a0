#include "scene/geometry/instanceCollector.h"

#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/nodes/parameter.h"
#include "core/objects/objectWalk.h"
#include "scene/geometry/objectGroup.h"
#include "scene/geometry/objectParts.h"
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

// A number that tells apart what instances give to their object. Copies of an instance have texture tags of their own,
// which show the same.
class Look {
public:
    explicit Look(const ObjectSettings& instance) {
        static const ObjectLayerSettings plain;
        const ObjectLayerSettings& layer = instance;
        if (layer != plain) {
            for (const Bool flag : {layer.cameraVisible, layer.shadowVisible, layer.dirtVisible, layer.curvatureVisible,
                                    layer.customLayerColor})
                add(flag);
            for (const Int32 value :
                 {layer.renderLayer, layer.bakingGroup, layer.customAov, layer.customAovChannel, layer.lightPassMask})
                add(value);
            for (const Float value : {layer.visibility, layer.layerColor.x, layer.layerColor.y, layer.layerColor.z})
                add(value);
        }
        for (const TextureSelection& selection : instance.selections) {
            add(selection.name.ToUtf8());
            for (const BaseTag* tag : selection.tags) addTag(*tag, selection.projected);
        }
    }
    operator UInt64() const { return sum; }

private:
    void addTag(const BaseTag& tag, Bool projected) {
        using namespace textureTagParam;
        if (projected) return add(&tag);
        add(static_cast<const TextureTag&>(tag).GetMaterial());
        for (const Int32 id : {tilesX, tilesY, offsetX, offsetY}) add(getPrmFloat(&tag, id, 0));
    }
    template <class T>
    void add(const T& value) {
        sum = sum * 0x9E3779B97F4A7C15 + std::hash<T>()(value) + 1;
    }
    UInt64 sum = 0;
};

// Texture tags that stand above an object cover it, over those that it has from elsewhere.
void coverWith(const ObjectTextures& textures, const Matrix& place, ObjectTextures& covered) {
    if (textures.selections.empty()) return;
    if (textures.selections.front().name.IsEmpty())
        covered = {.textureTag = textures.textureTag, .material = textures.material};
    covered.cameraMapped |= textures.cameraMapped;
    covered.textureDirty += textures.textureDirty;
    covered.materialDirty += textures.materialDirty;
    const Matrix inverse = place.GetInverse();
    for (TextureSelection selection : textures.selections) {
        selection.place = inverse * selection.place; // as seen from the object
        const auto present = std::ranges::find(covered.selections, selection.name, &TextureSelection::name);
        if (present != covered.selections.end()) covered.selections.erase(present);
        covered.selections.push_back(std::move(selection));
    }
}

} // namespace

// ---- What the instances refer to

Bool InstanceCollector::findAndCheckBaseObjects(BaseDocument* scene, const std::vector<ObjectSettings>& instances,
                                                Bool force) {
    document = scene;
    logStatus("find And Check BaseObjects " + String::IntToString(Int64(liveController->updateCount)));

    for (auto& base : bases) {
        const auto* object = static_cast<const BaseObject*>(base->link.GetLink(document));
        (object ? former[{object, base->look}] : retired.emplace_back()) = std::move(base);
    }
    bases.clear();
    known.clear();
    nestedChanged = false;
    const std::vector<Base*> basesBefore = std::move(baseOf);
    baseOf.clear();
    baseOf.reserve(instances.size());
    for (const ObjectSettings& instance : instances) {
        baseOf.push_back(findBase(instance));
        if (baseOf.back()) ++baseOf.back()->instanceCount;
    }
    for (auto& [key, base] : former)
        if (base) retired.push_back(std::move(base));
    former.clear();

    Bool changed = force || nestedChanged || baseOf != basesBefore;
    for (const auto& base : bases) changed |= base->linker.updateLinks(0);
    objectChanges = countObjectChanges();
    return changed;
}

// Objects inherit textures from those above them.
UInt64 InstanceCollector::countObjectChanges() const {
    UInt64 sum = 0;
    for (const auto& base : bases) {
        auto* object = static_cast<BaseObject*>(base->link.ForceGetLink());
        sum = sum * 31 + (object ? countChangesBelow(object) : 0);
        for (const BaseObject* above = object ? object->GetUp() : nullptr; above; above = above->GetUp())
            sum = sum * 31 + UInt64(Int64(above->GetDirty(dirty::dirtyAll)) + above->GetHDirty(dirty::dirtyTags));
    }
    return sum;
}

InstanceCollector::Base* InstanceCollector::findBase(const ObjectSettings& instance) {
    BaseObject* object = referenceOf(instance, document);
    if (!object) return nullptr;
    const BaseKey key{object, Look(instance)};
    const auto [entry, isNew] = known.try_emplace(key);
    if (!isNew) return entry->second;

    std::unique_ptr<Base> base = std::move(former[key]);
    if (!base) {
        base = std::make_unique<Base>();
        base->link.SetLink(object);
        base->look = key.second;
    }
    entry->second = base.get();
    collectBase(*bases.emplace_back(std::move(base)), object, instance);
    return entry->second;
}

// The object stands at the origin. It shows its own textures, or else those of the instance over those that it
// inherits.
void InstanceCollector::collectBase(Base& base, BaseObject* object, const ObjectSettings& instance) {
    base.instanceCount = 0;
    base.settings = instance;
    base.settings.visible = true;
    base.settings.object = object;
    base.settings.idOffsetSource = nullptr;
    base.settings.globalMatrix = Matrix();
    base.settings.guidKey = object->GetGUID();
    base.settings.pathName = getObjectIndexPath(object);
    static_cast<ObjectTextures&>(base.settings) = {};
    coverWith(readAbove(document, object), object->GetMg(), base.settings);
    coverWith(instance, instance.globalMatrix, base.settings);

    const std::vector<Nested> nestedBefore = std::exchange(base.nested, {});
    ObjectParts parts = collectParts(document, object, base.settings);
    base.isOpen = true;
    for (const ObjectSettings& below : parts.instances) addNested(base, below);
    base.isOpen = false;
    base.parts = std::move(parts.shown);
    nestedChanged |= base.nested != nestedBefore;
    base.linker.follow(base.parts, liveController->updateCount);
}

void InstanceCollector::addNested(Base& base, const ObjectSettings& instance) {
    Base* inner = findBase(instance);
    if (!inner || inner->isOpen) return; // it would lie within itself
    auto found = std::ranges::find(base.nested, inner, &Nested::base);
    if (found == base.nested.end()) found = base.nested.insert(found, {inner, {}});
    found->places.push_back(toEnginePlace(instance.globalMatrix));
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
        for (const auto& link : base->linker.links) triangleCount += link->triangles;
        if (!base->nested.empty() && !base->nestedGroup)
            base->nestedGroup = createNode(NodeType::geometryGroup, "nestedGrp");
    }
    for (const auto& base : bases) {
        if (!base->nested.empty()) connectNested(*base);
        if (base->scatterNode) base->scatterNode->connectTo(Pin::geometry, base->getContent());
    }
    return changed;
}

void InstanceCollector::connectNested(Base& base) {
    if (!base.nestedGroup) return;
    const auto count = Int32(base.nested.size());
    base.nestedGroup->set(Attribute::inputCount, count + 1, true);
    base.nestedGroup->connectToIx(0, base.childGroup);
    while (Int32(base.nestedNodes.size()) < count)
        base.nestedNodes.push_back(createNode(NodeType::placement, "nestedSct"));
    for (Int32 i = 0; i < count; ++i) {
        ApiNode* node = base.nestedNodes[std::size_t(i)];
        const Nested& nested = base.nested[std::size_t(i)];
        if (!node) continue;
        node->set(Attribute::transforms, nested.places, true);
        node->connectTo(Pin::geometry, nested.base->getContent());
        base.nestedGroup->connectToIx(i + 1, node);
    }
}

void InstanceCollector::destroyUnused() {
    const Bool anyRemoved = std::ranges::any_of(bases, [](const auto& base) { return !base->linker.removed.empty(); });
    if (retired.empty() && !anyRemoved) return;
    NodeSet nodes = collectRootItems();
    for (const auto& base : retired) {
        for (auto& link : base->linker.links) base->linker.removed.push_back(std::move(link));
        base->linker.links.clear();
        ObjectGroup::destroyRemoved(base->linker, nodes);
        for (ApiNode* node : base->nestedNodes) destroyNodeInList(nodes, node);
        for (ApiNode* node : {base->nestedGroup, base->childGroup, base->scatterNode}) destroyNodeInList(nodes, node);
    }
    retired.clear();
    for (const auto& base : bases) ObjectGroup::destroyRemoved(base->linker, nodes);
}

// Takes the parts of a moving object from the world into its space, at every sample.
std::vector<EngineMatrix> InstanceCollector::invertPlaces(const Base& base, Bool live) const {
    const Matrix present = base.settings.object->GetMg();
    MotionData& motion = liveController->motionProcessor->get(base.settings);
    if (live) motion.follow(present, shutter->present);
    std::vector<EngineMatrix> inverses;
    for (const Float64 frame : shutter->frames) {
        Matrix sample;
        inverses.push_back(invertMatrix(toEnginePlace(motion.getMatrixAt(sample, frame) ? sample : present)));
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
        MotionData& motion = liveController->motionProcessor->get(instance);
        motion.follow(instance.globalMatrix, shutter->present);
        for (const Float64 frame : shutter->frames) {
            Matrix sample;
            const Bool moves = instance.motionBlurMode != 0 && motion.getMatrixAt(sample, frame);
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
    const auto isInScene = [](const auto& base) { return base->instanceCount > 0; };
    group->set(Attribute::inputCount, Int32(std::ranges::count_if(bases, isInScene)), true);
    Int32 input = 0;
    for (const auto& each : bases) {
        if (!isInScene(each)) continue;
        Base& base = *each;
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
        group->connectToIx(input++, scatter);
    }
    parent->connectToIx(groupInput, group);
    return groupInput + 1;
}

// ---- Ends

void InstanceCollector::clear() {
    bases.clear();
    retired.clear();
    baseOf.clear();
    triangleCount = 0;
}
