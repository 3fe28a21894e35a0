#include "scene/particles/particleManager.h"

#include "core/lumoraLive.h"
#include "core/objects/xParticles.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/objectGroup.h"
#include "scene/motion/motionProcessor.h"
#include "scene/sceneWalk.h"

#include <algorithm>
#include <utility>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

ParticleRecord::Origin ParticleRecord::readOrigin() const {
    UInt64 changes = countParticleChanges(*settings.object);
    for (const auto& each : shown) {
        const auto* object = static_cast<const BaseObject*>(each->link.ForceGetLink());
        changes = changes * 31 + (object ? UInt64(countChanges(object)) : 0);
    }
    return {readSource(settings, 0), changes};
}

// ---- Looks at the scene

Bool ParticleManager::addObject(const ObjectSettings& source, Int64 pass) {
    auto known = std::ranges::find_if(
        records, [&](const auto& record) { return record->link.GetLink(nullptr) == source.object; });
    if (known == records.end()) {
        known = records.insert(known, std::make_unique<ParticleRecord>());
        (*known)->link.SetLink(source.object);
    }
    ParticleRecord& record = **known;
    record.settings = source;
    record.passId = pass;
    ParticleRecord::Origin origin = record.readOrigin();
    if (record.origin == origin) return false;
    ParticleCopies copies;
    readParticles(source, copies);
    const Bool showsOthers = record.origin.source != origin.source || record.copies.objects != copies.objects;
    record.origin = std::move(origin);
    record.changed |= record.copies != copies;
    record.copies = std::move(copies);
    return showsOthers;
}

void ParticleManager::findObjects(CopiedObjects& objects) {
    for (const auto& record : records) {
        record->shown.clear();
        for (BaseObject* object : record->copies.objects)
            record->shown.push_back(objects.find(object, record->settings));
        if (record->shown.empty()) record->shown.push_back(objects.find(nullptr, record->settings));
        record->origin = record->readOrigin();
    }
}

Bool ParticleManager::checkChanges(Int64 pass) {
    lastPass = pass;
    return std::ranges::any_of(records, [&](const auto& record) { return record->changed || record->passId != pass; });
}

// ---- Into the engine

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

void writePlaces(ApiNode& node, const ParticleRecord& record, std::size_t copied, const ShutterSamples& shutter) {
    const ParticlePlaces& places = record.places()[copied];
    const Int32 type = record.settings.object->GetType();
    std::vector<EngineMatrix> matrices;
    if (shutter.isOn() && type == objectType::xParticles)
        matrices = sampleParticles(record.settings, places, shutter);
    else if (shutter.isOn() && type == objectType::ScatterObject)
        matrices = sampleCopies(record, copied, shutter);
    if (!matrices.empty()) {
        node.setAnim(Attribute::transforms, matrices, shutter.getSampling());
    } else {
        matrices.reserve(places.matrices.size());
        for (const Matrix& place : places.matrices) matrices.push_back(toEnginePlace(place));
        node.set(Attribute::transforms, matrices, false);
    }
    node.set(Attribute::instanceIds, places.sampleIds, true);
}

void destroyNodes(ParticleRecord& record, std::size_t first) {
    if (first >= record.nodes.size()) return;
    NodeSet present = collectRootItems();
    for (std::size_t i = first; i < record.nodes.size(); ++i) destroyNodeInList(present, record.nodes[i]);
    record.nodes.resize(first);
}

} // namespace

void ParticleManager::build(ParticleRecord& record, const ShutterSamples& shutter) {
    const Bool arePlacesDue = std::exchange(record.changed, false) || shutter.isNew; // at new moments all
    if (!record.outputNode) record.outputNode = createNode(NodeType::geometryGroup, "SctGroup");
    if (!record.outputNode) return;
    destroyNodes(record, record.shown.size());
    while (record.nodes.size() < record.shown.size())
        record.nodes.push_back(createNode(NodeType::placement, "cloneSct"));
    record.outputNode->set(Attribute::inputCount, Int32(record.nodes.size()), true);
    const std::vector<ParticlePlaces>& places = record.places();
    for (std::size_t i = 0; i < record.nodes.size(); ++i) {
        ApiNode* node = record.nodes[i];
        const Bool hasCopies = node && i < places.size() && !places[i].matrices.empty();
        record.outputNode->connectToIx(Int32(i), hasCopies ? node : nullptr);
        if (!hasCopies) continue;
        node->connectTo(Pin::geometry, record.shown[i]->getContent());
        if (arePlacesDue) writePlaces(*node, record, i, shutter);
    }
}

void ParticleManager::generate(ApiNode* parent, Int32 input, const ShutterSamples& shutter) {
    std::erase_if(records, [&](const auto& record) {
        if (record->passId == lastPass) return false;
        destroyNodes(*record, 0);
        if (record->outputNode) record->outputNode->destroy();
        return true;
    });
    ApiNode* group = parent->connectedNodeIx(input);
    if (!group || group->type() != NodeType::geometryGroup) group = createNode(NodeType::geometryGroup, "Particles");
    if (!group) return;
    group->set(Attribute::inputCount, Int32(records.size()), true);
    for (std::size_t i = 0; i < records.size(); ++i) {
        build(*records[i], shutter);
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
        if (std::ranges::any_of(record->shown, [&](const auto& each) { return each->shows(node); }))
            return record->settings.object;
    return nullptr;
}
