#include "scene/geometry/copiedObjects.h"

#include "core/flags.h"
#include "core/log.h"
#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/objectWalk.h"
#include "materials/matManager.h"
#include "materials/moGraphCache.h"
#include "scene/engineScene.h"
#include "scene/geometry/meshData.h"
#include "scene/geometry/objectGroup.h"
#include "scene/geometry/objectLayer.h"
#include "scene/geometry/objectParts.h"
#include "scene/geometry/sharedMesh.h"
#include "scene/motion/motionProcessor.h"
#include "scene/particles/particleMotion.h"
#include "scene/sceneWalk.h"

#include <algorithm>
#include <utility>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

// A number that tells apart what instances give to their object. Copies of an instance have texture tags of their own,
// which show the same.
class Look {
public:
    explicit Look(const ObjectSettings& instance) {
        addSettings<ObjectLayerSettings>(instance);
        addSettings<GeometrySettings>(instance);
        for (const TextureSelection& selection : instance.selections) {
            sum.add(selection.name);
            for (const BaseTag* tag : selection.tags) addTag(*tag, selection.projected);
        }
    }
    operator UInt64() const { return sum; }

private:
    // Most instances have no settings of their own, and there may be a million.
    template <class Settings>
    void addSettings(const Settings& settings) {
        static const Settings plain;
        if (settings.values() != plain.values()) sum.add(settings.values());
    }
    void addTag(const BaseTag& tag, Bool projected) {
        using namespace textureTagParam;
        sum.add(static_cast<const TextureTag&>(tag).GetMaterial());
        if (projected) return sum.add(&tag);
        for (const Int32 id : {tilesX, tilesY, offsetX, offsetY}) sum.add(getPrmFloat(&tag, id, 0));
    }
    ChangeSum sum;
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

Bool showsVoxels(const ObjectSettings& source) {
    return source.object->GetType() == objectType::volumeObject;
}

// What stands for the objects where nobody named one: a small sphere, and a cube for a voxel.
ApiNode* makePlaceholder(const ObjectSettings& source) {
    constexpr Float32 kSphereSize = 4;
    const Bool isCube = showsVoxels(source);
    MeshData shape;
    if (!shape.fromPrimitive(isCube ? objectType::cube : objectType::sphere, (isCube ? 1 : kSphereSize) * sceneScale))
        return nullptr;
    ApiNode* mesh = createNode(NodeType::mesh, "Placeholder");
    if (mesh) shape.setMeshAttributes(*mesh, nullptr);
    return mesh;
}

// With the looks of the source.
void showPlaceholder(CopiedObject& copied) {
    const ObjectSettings& source = copied.settings;
    if (!copied.placeholder) copied.placeholder = makePlaceholder(source);
    ApiNode* mesh = copied.placeholder;
    if (!mesh) return;
    mesh->connectToIx(mesh->staticPinCount(), matMngr->getShownNode(source.material));
    if (!source.needsObjectLayer && copied.layer) std::exchange(copied.layer, nullptr)->destroy();
    if (source.needsObjectLayer && !copied.layer) copied.layer = createNode(NodeType::objectLayerMap, "Placeholder");
    if (copied.layer) {
        copied.layer->connectTo(Pin::geometry, mesh);
        updateObjectLayer(copied.layer, source);
    }
    copied.childGroup->set(Attribute::inputCount, 1, true);
    copied.childGroup->connectToIx(0, copied.layer ? copied.layer : mesh);
}

// Takes the parts of a moving object from the world into its space, at every sample.
std::vector<EngineMatrix> invertPlaces(const CopiedObject& copied, const ShutterSamples& shutter) {
    const Matrix present = copied.settings.object->GetMg();
    MotionData& motion = motionProcessor->get(copied.settings);
    motion.follow(present, shutter.present);
    std::vector<EngineMatrix> inverses;
    for (const Float64 frame : shutter.frames) {
        Matrix sample;
        inverses.push_back(invertMatrix(toEnginePlace(motion.getMatrixAt(sample, frame) ? sample : present)));
    }
    return inverses;
}

// Empty: they stand still within the object.
std::vector<EngineMatrix> sampleNested(const CopiedObject& copied, const CopiedObject::Nested& nested,
                                       const ShutterSamples& shutter) {
    if (!shutter.isOn() || nested.source == 0) return {};
    const CopiedObject::Source& source = copied.sources[nested.source - 1];
    std::vector<EngineMatrix> samples =
        sampleCopies(source.settings, placesOf(*source.settings.object, source.copies), nested.copied, shutter);
    const std::vector<EngineMatrix> inverses = invertPlaces(copied, shutter);
    for (std::size_t i = 0; i < samples.size(); ++i) samples[i] = multiply(inverses[i % inverses.size()], samples[i]);
    return samples;
}

} // namespace

Bool CopiedObject::shows(const Lumora::ApiItem* node) {
    return node && (placeholder == node || linker.findByNode(node) ||
                    std::ranges::any_of(nested, [&](const Nested& each) { return each.object->shows(node); }));
}

// ---- What is copied

constexpr Int32 kMostNested = 100; // the engine goes no deeper, and a chain of instances may have any length

BaseObject* getReference(const BaseObject& instance, const BaseDocument* document) {
    return static_cast<BaseObject*>(
        instance.GetDataInstance()->GetLink(instanceParam::reference, document, baseType::object));
}

void CopiedObjects::beginLook(BaseDocument* scene) {
    document = scene;
    for (auto& copied : objects) {
        const auto* object = static_cast<const BaseObject*>(copied->link.GetLink(document));
        (object || copied->isPlaceholder ? former[{object, copied->look}] : retired.emplace_back()) = std::move(copied);
    }
    objects.clear();
    known.clear();
    changed = false;
}

const std::shared_ptr<CopiedObject>& CopiedObjects::find(BaseObject* object, const ObjectSettings& copy) {
    ChangeSum look;
    look.add(UInt64(Look(copy)));
    if (!object) // nobody compares placeholders later
        look.add(std::tuple(showsVoxels(copy), copy.needsObjectLayer));
    const Key key{object, look};
    const auto [entry, isNew] = known.try_emplace(key);
    std::shared_ptr<CopiedObject>& copied = entry->second;
    if (!isNew) return copied;
    copied = std::move(former[key]);
    if (!copied) {
        copied = std::make_shared<CopiedObject>();
        copied->link.SetLink(object);
        copied->look = key.second;
        copied->isPlaceholder = !object;
        changed = true;
    }
    objects.push_back(copied);
    copied->instanceCount = 0;
    copied->settings = copy;
    if (!object) return copied;
    if (depth < kMostNested) {
        ++depth;
        collect(*copied, object, copy);
        --depth;
    } else if (!std::exchange(isTooDeepTold, true)) {
        warn(object, "Only " + numberText(kMostNested) + " copies within each other show");
    }
    return copied;
}

// The object stands at the origin. It shows its own textures, or else those of the copy over those that it inherits.
void CopiedObjects::collect(CopiedObject& copied, BaseObject* object, const ObjectSettings& copy) {
    copied.settings.visible = true;
    copied.settings.object = object;
    copied.settings.idOffsetSource = nullptr;
    copied.settings.globalMatrix = Matrix();
    copied.settings.guidKey = object->GetGUID();
    copied.settings.pathName = getObjectIndexPath(object);
    static_cast<ObjectTextures&>(copied.settings) = {};
    const ObjectSettings above = readAbove(object, false, [](auto&, auto&) {});
    coverWith(above, object->GetMg(), copied.settings);
    copied.settings.particleMode = above.particleMode;
    if (above.objectTag) {
        copied.settings.objectTag = above.objectTag;
        static_cast<GeometrySettings&>(copied.settings) = above;
    }
    coverWith(copy, copy.globalMatrix, copied.settings);

    const std::vector<CopiedObject::Nested> nestedBefore = std::exchange(copied.nested, {});
    copied.sources.clear();
    ObjectParts parts = collectParts(object, copied.settings);
    copied.isOpen = true;
    for (const ObjectSettings& instance : parts.instances) addInstance(copied, instance);
    for (const ObjectSettings& source : parts.particles) addParticles(copied, *object, source);
    copied.isOpen = false;
    copied.parts = std::move(parts.shown);
    changed |= copied.nested != nestedBefore;
    copied.linker.follow(copied.parts, engineScene->updateCount);
}

void CopiedObjects::addInstance(CopiedObject& above, const ObjectSettings& instance) {
    BaseObject* object = getReference(*instance.object, document);
    CopiedObject* inner = object ? find(object, instance).get() : nullptr;
    if (!inner || inner->isOpen) return; // it would lie within itself
    auto found = std::ranges::find(above.nested, inner, &CopiedObject::Nested::object);
    if (found == above.nested.end()) found = above.nested.insert(found, {inner});
    found->places.push_back(toEnginePlace(instance.globalMatrix));
    found->ids.push_back(instance.objectId == -1 ? Int32(found->ids.size()) + 1 : instance.objectId);
}

// Particles stand in the world.
void CopiedObjects::addParticles(CopiedObject& above, const BaseObject& object, const ObjectSettings& settings) {
    CopiedObject::Source& source = above.sources.emplace_back();
    source.link.SetLink(settings.object);
    source.settings = settings;
    readParticles(settings, source.copies);
    const std::size_t number = above.sources.size();
    const std::vector<BaseObject*>& listed = source.copies.objects;
    const std::vector<ParticlePlaces>& places = placesOf(*settings.object, source.copies);
    const Matrix toObject = object.GetMg().GetInverse();
    for (std::size_t i = 0; i < places.size(); ++i) {
        if (places[i].matrices.empty()) continue;
        CopiedObject* inner = find(listed.empty() ? nullptr : listed[i], settings).get();
        if (inner->isOpen) continue;
        CopiedObject::Nested& nested = above.nested.emplace_back(
            CopiedObject::Nested{.object = inner, .ids = places[i].sampleIds, .source = number, .copied = i});
        if (settings.idOffsetSource)
            for (Int32& id : nested.ids) id += *settings.idOffsetSource;
        nested.places.reserve(places[i].matrices.size());
        for (const ClonePlace& place : places[i].matrices) nested.places.push_back(toEnginePlace(toObject * place));
    }
}

Bool CopiedObjects::endLook() {
    for (auto& [key, copied] : former)
        if (copied) retired.push_back(std::move(copied)), changed = true;
    former.clear();
    for (const auto& copied : objects) {
        changed |= copied->linker.updateLinks(moGraphCache->totalClones);
        for (const auto& link : copied->linker.links) // the mesh follows the object, which may look different now
            if (link->sharesMesh && !findSharedMesh(engineScene->linkers[1], *link)) changed = link->meshDue = true;
    }
    changes = sumChanges();
    return changed;
}

// Objects inherit textures from those above them.
UInt64 CopiedObjects::sumChanges() const {
    ChangeSum sum;
    for (const auto& copied : objects) {
        auto* object = static_cast<BaseObject*>(copied->link.ForceGetLink());
        sum.add(object ? sumChangesBelow(object) : 0);
        for (const BaseObject* above = object ? object->GetUp() : nullptr; above; above = above->GetUp())
            sum.add(sumObjectChanges(above));
        for (const CopiedObject::Source& source : copied->sources)
            if (const auto* system = static_cast<const BaseObject*>(source.link.ForceGetLink()))
                sum.add(sumParticleChanges(*system));
    }
    return sum;
}

// ---- Into the engine

Bool CopiedObjects::generate(const ShutterSamples& shutter, Bool live) {
    if (!engineScene->exportMode) destroyUnused();
    ObjectGroup group(shutter, live);
    group.nameOfPlacements = "SCT";
    if (reuseLinkedMeshes) group.shareMeshesOf(&engineScene->linkers[1]);
    if (engineScene->exportMode) group.layerAll();
    Bool anyChange = false;
    triangleCount = 0;
    for (const auto& copied : objects) {
        if (!copied->childGroup) copied->childGroup = createNode(NodeType::geometryGroup, "childGrp");
        if (!copied->childGroup) continue;
        if (copied->isPlaceholder) {
            showPlaceholder(*copied);
            continue;
        }
        if (shutter.isOn()) group.setParent(invertPlaces(*copied, shutter));
        anyChange |= group.build(*copied->childGroup, copied->linker);
        if (logMask & LOG_GEO) {
            const String number = numberText(&copied - objects.data());
            writeLog(LOG_GEO, true,
                     number + " GENERATE new instance base mesh:" + number +
                         " objects:" + joinObjectNames(copied->parts) + "\n");
        }
        for (const auto& link : copied->linker.links) triangleCount += link->triangles;
        if (!copied->nested.empty() && !copied->nestedGroup)
            copied->nestedGroup = createNode(NodeType::geometryGroup, "nestedGrp");
    }
    for (const auto& copied : objects)
        if (copied->nestedGroup && !copied->nested.empty()) connectNested(*copied, shutter);
    return anyChange;
}

void CopiedObjects::connectNested(CopiedObject& copied, const ShutterSamples& shutter) {
    const auto count = Int32(copied.nested.size());
    copied.nestedGroup->set(Attribute::inputCount, count + 1, true);
    copied.nestedGroup->connectToIx(0, copied.childGroup);
    while (Int32(copied.nestedNodes.size()) < count)
        copied.nestedNodes.push_back(createNode(NodeType::placement, "nestedSct"));
    for (Int32 i = 0; i < count; ++i) {
        ApiNode* node = copied.nestedNodes[std::size_t(i)];
        const CopiedObject::Nested& nested = copied.nested[std::size_t(i)];
        if (!node) continue;
        const std::vector<EngineMatrix> samples = sampleNested(copied, nested, shutter);
        if (samples.empty())
            node->set(Attribute::transforms, nested.places, false);
        else
            node->setAnim(Attribute::transforms, samples, shutter.getSampling());
        node->set(Attribute::instanceIds, nested.ids, true);
        node->connectTo(Pin::geometry, nested.object->getContent());
        copied.nestedGroup->connectToIx(i + 1, node);
    }
}

void CopiedObjects::destroyUnused() {
    const auto hasRemoved = [](const auto& copied) { return !copied->linker.removed.empty(); };
    if (retired.empty() && std::ranges::none_of(objects, hasRemoved)) return;
    NodeSet nodes = collectRootItems();
    for (const auto& copied : retired) {
        for (auto& link : copied->linker.links) copied->linker.removed.push_back(std::move(link));
        copied->linker.links.clear();
        ObjectGroup::destroyRemoved(copied->linker, nodes);
        for (ApiNode* node : copied->nestedNodes) destroyNodeInList(nodes, node);
        for (ApiNode* node :
             {copied->nestedGroup, copied->childGroup, copied->scatterNode, copied->layer, copied->placeholder})
            destroyNodeInList(nodes, node);
    }
    retired.clear();
    for (const auto& copied : objects) ObjectGroup::destroyRemoved(copied->linker, nodes);
}

void CopiedObjects::clear() {
    objects.clear();
    retired.clear();
    known.clear();
    triangleCount = 0;
}
