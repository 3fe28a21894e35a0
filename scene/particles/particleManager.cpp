#include "scene/particles/particleManager.h"

#include "core/lumoraLive.h"
#include "core/nodes/parameter.h"
#include "core/objects/xParticles.h"
#include "materials/matManager.h"
#include "plugins/objects/scatterObject.h"
#include "scene/geometry/meshData.h"
#include "scene/geometry/objectGroup.h"
#include "scene/geometry/objectLayer.h"
#include "scene/geometry/objectParts.h"
#include "scene/motion/motionProcessor.h"
#include "scene/sceneWalk.h"

#include <algorithm>
#include <utility>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

// What stands for the objects where nobody named one: a small sphere, and a cube for a voxel.
ApiNode* makePlaceholder(Int32 type) {
    constexpr Float32 kSphereSize = 4;
    const Bool isVoxel = type == objectType::volumeObject;
    MeshData shape;
    if (!shape.fromPrimitive(isVoxel ? objectType::cube : objectType::sphere, (isVoxel ? 1 : kSphereSize) * sceneScale))
        return nullptr;
    ApiNode* mesh = createNode(NodeType::mesh, "Placeholder");
    if (mesh) shape.setMeshAttributes(*mesh, nullptr);
    return mesh;
}

// With the looks of the source.
void updatePlaceholder(ParticleRecord::Source& source, const ObjectSettings& settings) {
    if (!source.placeholder) source.placeholder = makePlaceholder(settings.object->GetType());
    ApiNode* mesh = source.placeholder;
    if (!mesh) return;
    mesh->connectToIx(mesh->staticPinCount(), matMngr->getShownNode(settings.material));
    if (!settings.needsObjectLayer) {
        if (source.layer) std::exchange(source.layer, nullptr)->destroy();
        return;
    }
    if (!source.layer) source.layer = createNode(NodeType::objectLayerMap, "Placeholder");
    if (!source.layer) return;
    source.layer->connectTo(Pin::geometry, mesh);
    updateObjectLayer(source.layer, settings);
}

ScatterObject* getScatter(const BaseObject* object) {
    return object && object->GetType() == objectType::ScatterObject ? object->GetNodeData<ScatterObject>() : nullptr;
}

} // namespace

const std::vector<ParticlePlaces>& ParticleRecord::places() const {
    const ScatterObject* scatter = getScatter(settings.object);
    return scatter ? scatter->clones : copies.places;
}

UInt64 ParticleRecord::generation() const {
    const ScatterObject* scatter = getScatter(settings.object);
    return scatter ? scatter->generation : copiesRead;
}

ParticleRecord::Origin ParticleRecord::readOrigin() const {
    auto changes = UInt64(countChanges(settings.object));
    for (const auto& source : sources) {
        auto* shown = static_cast<BaseObject*>(source->link.ForceGetLink());
        changes = changes * 31 + (shown ? countChangesBelow(shown) : 0);
    }
    return {settings.object->GetDocument()->GetTime(), readSource(settings, 0), changes};
}

// ---- Looks at the scene

void ParticleManager::forgetSources() {
    for (const auto& record : records) record->origin = {};
}

void ParticleManager::addObject(const ObjectSettings& source, Int64 pass) {
    auto known = std::ranges::find_if(
        records, [&](const auto& record) { return record->link.GetLink(nullptr) == source.object; });
    if (known == records.end()) {
        known = records.insert(known, std::make_unique<ParticleRecord>());
        (*known)->link.SetLink(source.object);
    }
    ParticleRecord& record = **known;
    record.settings = source;
    record.passId = pass;
    if (record.origin == record.readOrigin()) return;
    record.isRead = true;
    ParticleCopies copies;
    if (getScatter(source.object))
        copies.objects = ScatterObject::collectClones(*source.object);
    else
        readParticles(source, copies);
    if (record.copies == copies) return;
    record.copies = std::move(copies);
    ++record.copiesRead;
}

void ParticleManager::followSources(ParticleRecord& record) const {
    struct Shown {
        std::vector<BaseObject*> way; // from the object that is copied through instances to what they refer to
        std::size_t copied;
        Matrix place;
        ObjectSettings above;
    };
    constexpr std::size_t kMost = 10000;
    std::vector<Shown> all;
    const std::vector<BaseObject*>& objects = record.objects();
    for (std::size_t i = 0; i < objects.size(); ++i) {
        all.push_back({{objects[i]}, i, Matrix(), record.settings});
        all.back().above.usedUp = false;
    }
    const std::size_t before = std::exchange(record.sourceCount, 0);
    for (std::size_t i = 0; i < all.size(); ++i) {
        const Shown now = all[i];
        if (i == record.sources.size()) record.sources.push_back(std::make_unique<ParticleRecord::Source>());
        ParticleRecord::Source& source = *record.sources[i];
        record.changed |= source.copied != now.copied || source.place != now.place;
        source.copied = now.copied;
        source.place = now.place;
        source.link.SetLink(now.way.back());
        ObjectSettings above = now.above;
        above.globalMatrix = Matrix();
        ObjectParts parts = collectParts(document, now.way.back(), above);
        for (const ObjectSettings& instance : parts.instances) {
            auto* shown =
                static_cast<BaseObject*>(getPrmLinkOfType(instance.object, instanceParam::reference, baseType::object));
            if (!shown || all.size() >= kMost || std::ranges::find(now.way, shown) != now.way.end()) continue;
            all.push_back({now.way, now.copied, now.place * instance.globalMatrix, instance});
            all.back().way.push_back(shown);
        }
        source.parts = std::move(parts.shown);
        source.linker.follow(source.parts, record.passId);
        record.changed |= source.linker.updateLinks(0);
    }
    if (record.sources.empty()) record.sources.push_back(std::make_unique<ParticleRecord::Source>());
    record.sourceCount = std::max<std::size_t>(all.size(), 1);
    record.changed |= record.sourceCount != before || objects.empty() != !!record.sources.front()->placeholder;
    const ParticleRecord::Looks looks{record.settings.material, record.settings};
    if (std::exchange(record.looks, looks) != looks) record.changed |= objects.empty();
}

Bool ParticleManager::checkChanges(BaseDocument* scene, Int64 pass) {
    document = scene;
    lastPass = pass;
    Bool changed = false;
    for (const auto& record : records) {
        if (record->passId == pass) {
            if (std::exchange(record->isRead, false)) {
                followSources(*record);
                record->origin = record->readOrigin();
            }
            record->changed |= record->generation() != record->builtGeneration;
        }
        changed |= record->changed || record->passId != pass;
    }
    return changed;
}

// ---- Into the engine

void ParticleManager::destroy(ParticleRecord& record) {
    NodeSet nodes = collectRootItems();
    for (const auto& source : record.sources) {
        for (auto& link : source->linker.links) source->linker.removed.push_back(std::move(link));
        source->linker.links.clear();
        ObjectGroup::destroyRemoved(source->linker, nodes);
        for (ApiNode* node : {source->group, source->copies, source->layer, source->placeholder})
            destroyNodeInList(nodes, node);
    }
    destroyNodeInList(nodes, record.outputNode);
    record.sources.clear();
    record.outputNode = nullptr;
}

namespace {

// Samples of a particle's whole life may be missing; the present one is always there.
MotionData& followParticle(const ObjectSettings& system, const XpParticle* particle, const ShutterSamples& shutter) {
    MotionData& motion = liveController->motionProcessor->getOfParticle(system, xpGetParticleId(particle));
    motion.addSample(xpGetParticleMatrix(particle), shutter.present);
    return motion;
}

// A particle that is born or dies while the shutter is open grows or shrinks where it was seen last.
void sampleParticle(const MotionData& motion, const XpParticle* particle, const ShutterSamples& shutter,
                    EngineMatrix* samples) {
    constexpr Int32 kForward = 3;
    const Bool forward = liveController->shutterAlignment == kForward;
    const Float radius = xpGetParticleRadius(particle);
    const std::size_t count = shutter.frames.size();
    Matrix last = xpGetParticleMatrix(particle);
    for (std::size_t step = 0; step < count; ++step) {
        const std::size_t frame = forward ? step : count - 1 - step;
        const Bool isKnown = motion.getMatrixAt(last, shutter.frames[frame]);
        const Float left = Float(count - step - std::size_t(!forward)) / Float(count);
        samples[frame] = toEnginePlace(resize(last, isKnown ? radius : radius * left));
    }
}

// Place after place, each with all its moments.
std::vector<EngineMatrix> sampleParticles(const ObjectSettings& system, const ParticlePlaces& places,
                                          const ShutterSamples& shutter) {
    const std::size_t count = shutter.frames.size();
    std::vector<EngineMatrix> samples(places.matrices.size() * count);
    for (std::size_t i = 0; i < places.matrices.size(); ++i) {
        EngineMatrix* const first = &samples[i * count];
        if (const XpParticle* particle = xpGetParticle(system.object, places.sampleIds[i]))
            sampleParticle(followParticle(system, particle, shutter), particle, shutter, first);
        else
            std::fill_n(first, count, toEnginePlace(places.matrices[i]));
    }
    return samples;
}

// The same for the copies of one object of a scatter object. Empty: they stand still, or cannot be followed, because
// there are more or fewer of them at times.
std::vector<EngineMatrix> sampleCopies(const ParticleRecord& record, std::size_t copied,
                                       const ShutterSamples& shutter) {
    const MotionData* motion = liveController->motionProcessor->find(record.settings);
    std::vector<std::size_t> first{0}; // of the places of each object, among all
    for (const ParticlePlaces& places : record.places()) first.push_back(first.back() + places.matrices.size());
    std::vector<const std::vector<Matrix>*> states;
    for (const Float64 frame : shutter.frames) {
        const std::vector<Matrix>* places = motion ? motion->getCopiesAt(frame) : nullptr;
        if (!places || places->size() != first.back()) return {};
        states.push_back(places);
    }
    if (std::ranges::all_of(states, [&](const auto* places) { return *places == *states.front(); })) return {};
    std::vector<EngineMatrix> samples;
    samples.reserve((first[copied + 1] - first[copied]) * states.size());
    for (std::size_t i = first[copied]; i < first[copied + 1]; ++i)
        for (const std::vector<Matrix>* places : states) samples.push_back(toEnginePlace((*places)[i]));
    return samples;
}

// ---- The nodes of one source

// What is copied: the parts of the object, or a placeholder where there is none.
void buildShape(ParticleRecord::Source& source, const ParticleRecord& record, ObjectGroup& parts) {
    parts.build(*source.group, source.linker);
    if (!source.linker.removed.empty()) {
        NodeSet nodes = collectRootItems();
        ObjectGroup::destroyRemoved(source.linker, nodes);
    }
    if (record.objects().empty()) {
        updatePlaceholder(source, record.settings);
        source.copies->connectTo(Pin::geometry, source.layer ? source.layer : source.placeholder);
        return;
    }
    for (ApiNode** node : {&source.layer, &source.placeholder})
        if (*node) std::exchange(*node, nullptr)->destroy();
    source.copies->connectTo(Pin::geometry, source.group);
}

void writePlaces(const ParticleRecord::Source& source, const ParticleRecord& record, const ShutterSamples& shutter) {
    const ParticlePlaces& places = record.places()[source.copied];
    const Int32 type = record.settings.object->GetType();
    std::vector<EngineMatrix> matrices;
    if (shutter.isOn() && type == objectType::xParticles)
        matrices = sampleParticles(record.settings, places, shutter);
    else if (shutter.isOn() && type == objectType::ScatterObject)
        matrices = sampleCopies(record, source.copied, shutter);
    const Bool moves = !matrices.empty();
    if (!moves) {
        matrices.reserve(places.matrices.size());
        for (const Matrix& place : places.matrices) matrices.push_back(toEnginePlace(place));
    }
    if (source.place != Matrix())
        for (EngineMatrix& matrix : matrices) matrix = multiply(matrix, toEnginePlace(source.place));
    if (moves)
        source.copies->setAnim(Attribute::transforms, matrices, shutter.getSampling());
    else
        source.copies->set(Attribute::transforms, matrices, false);
    source.copies->set(Attribute::instanceIds, places.sampleIds, true);
}

} // namespace

void ParticleManager::build(ParticleRecord& record, const ShutterSamples& shutter) const {
    if (record.sourceCount < record.sources.size()) { // rarely: all is made anew
        destroy(record);
        followSources(record);
    }
    if (!record.outputNode) record.outputNode = createNode(NodeType::geometryGroup, "SctGroup");
    if (!record.outputNode) return;
    record.outputNode->set(Attribute::inputCount, Int32(record.sources.size()), true);
    const std::vector<ParticlePlaces>& places = record.places();
    ObjectGroup parts(shutter, false);
    for (std::size_t i = 0; i < record.sources.size(); ++i) {
        ParticleRecord::Source& source = *record.sources[i];
        if (!source.group) source.group = createNode(NodeType::geometryGroup, "ObjGroup");
        if (!source.copies) source.copies = createNode(NodeType::placement, "cloneSct");
        if (!source.group || !source.copies) continue;
        buildShape(source, record, parts);
        const Bool hasCopies = source.copied < places.size() && !places[source.copied].matrices.empty();
        record.outputNode->connectToIx(Int32(i), hasCopies ? source.copies : nullptr);
        if (hasCopies) writePlaces(source, record, shutter);
    }
    record.builtGeneration = record.generation();
    record.changed = false;
}

void ParticleManager::generate(BaseDocument* scene, ApiNode* parent, Int32 input, const ShutterSamples& shutter,
                               Int64 pass) {
    document = scene;
    std::erase_if(records, [&](const auto& record) {
        const Bool isGone = record->passId != lastPass;
        if (isGone) destroy(*record);
        return isGone;
    });
    ApiNode* group = parent->connectedNodeIx(input);
    if (!group || group->type() != NodeType::geometryGroup) group = createNode(NodeType::geometryGroup, "Particles");
    if (!group) return;
    group->set(Attribute::inputCount, Int32(records.size()), true);
    for (std::size_t i = 0; i < records.size(); ++i) {
        if (records[i]->changed || pass == 0 || shutter.isNew) build(*records[i], shutter); // at new moments all
        group->connectToIx(Int32(i), records[i]->outputNode);
    }
    parent->connectToIx(input, group);
}

void ParticleManager::clear() {
    records.clear();
}

// ---- Questions

const ParticleRecord* ParticleManager::findByObject(const BaseObject* object) const {
    const auto found =
        std::ranges::find_if(records, [&](const auto& each) { return each->link.GetLink(nullptr) == object; });
    return found == records.end() ? nullptr : found->get();
}

BaseObject* ParticleManager::findObjectOfNode(const Lumora::ApiItem* node) {
    for (const auto& record : records)
        for (const auto& source : record->sources)
            if (source->placeholder == node || source->linker.findByNode(node)) return record->settings.object;
    return nullptr;
}
