#include "scene/particles/particleManager.h"

#include "core/nodes/changes.h"
#include "core/nodes/parameter.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/objectGroup.h"
#include "scene/particles/particleMotion.h"
#include "scene/sceneWalk.h"

#include <algorithm>
#include <utility>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

ParticleRecord::Origin ParticleRecord::readOrigin() const {
    ChangeSum changes;
    changes.add(sumParticleChanges(*settings.object));
    for (const auto& each : shown) {
        const auto* object = static_cast<const BaseObject*>(each->link.GetLink(settings.object->GetDocument()));
        changes.add(object ? sumObjectChanges(object) : 0);
    }
    // Listed ones that are not shown yet may come back: switched on, or when their deletion is undone.
    if (settings.objectTag)
        for (const BaseList2D* node :
             getInExcludeObjects(settings.object->GetDocument(), settings.objectTag, objectTagParam::particleObjects))
            if (node->IsInstanceOf(baseType::object))
                changes.add(sumObjectChanges(static_cast<const BaseObject*>(node)));
    return {readSource(settings, 0), changes};
}

// ---- Looks at the scene

void ParticleManager::beginLook() {
    for (const auto& record : records) record->isMet = false;
}

Bool ParticleManager::addObject(const ObjectSettings& source) {
    auto known = std::ranges::find_if(
        records, [&](const auto& record) { return record->link.GetLink(nullptr) == source.object; });
    if (known == records.end()) {
        known = records.insert(known, std::make_unique<ParticleRecord>());
        (*known)->link.SetLink(source.object);
    }
    ParticleRecord& record = **known;
    record.settings = source;
    record.isMet = true;
    const Int32 firstNumber = source.idOffsetSource ? *source.idOffsetSource : 0;
    record.changed |= std::exchange(record.firstNumber, firstNumber) != firstNumber;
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
        if (!record->isMet) continue; // its objects may have gone too
        for (BaseObject* object : record->copies.objects)
            record->shown.push_back(objects.find(object, record->settings));
        if (record->shown.empty()) record->shown.push_back(objects.find(nullptr, record->settings));
        record->origin = record->readOrigin();
    }
}

Bool ParticleManager::hasChanged() const {
    return std::ranges::any_of(records, [](const auto& record) { return record->changed || !record->isMet; });
}

// ---- Into the engine

namespace {

void writePlaces(ApiNode& node, const ParticleRecord& record, std::size_t copied, const ShutterSamples& shutter) {
    const ParticlePlaces& places = record.places()[copied];
    std::vector<EngineMatrix> matrices = sampleCopies(record.settings, record.places(), copied, shutter);
    if (!matrices.empty()) {
        node.setAnim(Attribute::transforms, matrices, shutter.getSampling());
    } else {
        matrices.reserve(places.matrices.size());
        for (const ClonePlace& place : places.matrices) matrices.push_back(toEnginePlace(place));
        node.set(Attribute::transforms, matrices, false);
    }
    if (record.firstNumber == 0) return node.set(Attribute::instanceIds, places.sampleIds, true);
    std::vector<Int32> numbers = places.sampleIds;
    for (Int32& number : numbers) number += record.firstNumber;
    node.set(Attribute::instanceIds, numbers, true);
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
        if (record->isMet) return false;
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
            return static_cast<BaseObject*>(record->link.ForceGetLink());
    return nullptr;
}
