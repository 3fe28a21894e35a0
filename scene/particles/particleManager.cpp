#include "scene/particles/particleManager.h"

#include "core/log.h"
#include "plugins/objects/scatterObject.h"
#include "scene/geometry/objectGroup.h"
#include "scene/geometry/ownGeometry.h"
#include "scene/sceneWalk.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

namespace {

ApiNode* createNode(NodeType type, const char* name) {
    ApiNode* node = ApiNode::create(type, Lumora::ApiProjectManager::rootNodeGraph(), false);
    if (node) node->setName(name);
    return node;
}

// What renders below an object, each part in its place relative to that object. The object itself may be hidden from
// the render: it shows through its copies.
void collectParts(BaseDocument* document, BaseObject* object, BaseObject* generator, Int32 index, Bool isTop,
                  const ObjectSettings& above, std::vector<ObjectSettings>& parts) {
    ObjectSettings record = above;
    record.object = object;
    if (!isTop) record.globalMatrix = above.globalMatrix * object->GetMl();
    readWalkedObject(document, object, generator, index, false, record);
    if (isTop) record.visible = record.visibility != 0;
    readChangeCounts(above, record);
    if (isPlainMesh(record)) parts.push_back(record);
    visitBelow(object, [&](BaseObject* below, BaseObject* from, Int32 place) {
        collectParts(document, below, from, place, false, record, parts);
    });
}

ScatterObject* getScatter(const BaseObject* object) {
    return object && object->GetType() == objectType::ScatterObject ? object->GetNodeData<ScatterObject>() : nullptr;
}

} // namespace

// ---- Looks at the scene

void ParticleManager::addObject(const ObjectSettings& source, Int64 pass) {
    if (!getScatter(source.object)) {
        reportLeftOut(source.object);
        return;
    }
    auto known = std::ranges::find_if(
        records, [&](const auto& record) { return record->link.GetLink(nullptr) == source.object; });
    if (known == records.end()) {
        known = records.insert(known, std::make_unique<ParticleRecord>());
        (*known)->link.SetLink(source.object);
    }
    ParticleRecord& record = **known;
    record.settings = source;
    record.passId = pass;
}

void ParticleManager::followSources(ParticleRecord& record) const {
    const std::vector<BaseObject*> objects = ScatterObject::collectClones(*record.settings.object);
    record.changed |= objects.size() != record.sources.size();
    while (record.sources.size() < objects.size()) record.sources.push_back(std::make_unique<ParticleRecord::Source>());
    for (std::size_t i = 0; i < objects.size(); ++i) {
        ParticleRecord::Source& source = *record.sources[i];
        source.parts.clear();
        ObjectSettings above = record.settings;
        above.globalMatrix = Matrix();
        above.usedUp = false;
        collectParts(document, objects[i], nullptr, 0, true, above, source.parts);
        source.linker.follow(source.parts, record.passId);
        record.changed |= source.linker.updateLinks(0);
    }
}

Bool ParticleManager::checkChanges(BaseDocument* scene, Int64 pass) {
    document = scene;
    lastPass = pass;
    Bool changed = false;
    for (const auto& record : records) {
        if (record->passId == pass) {
            followSources(*record);
            record->changed |= getScatter(record->settings.object)->generation != record->builtGeneration;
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
        for (ApiNode* node : {source->group, source->copies}) destroyNodeInList(nodes, node);
    }
    destroyNodeInList(nodes, record.outputNode);
    record.sources.clear();
    record.outputNode = nullptr;
}

void ParticleManager::build(ParticleRecord& record, const ShutterSamples& shutter) const {
    const ScatterObject& scatter = *getScatter(record.settings.object);
    const std::vector<BaseObject*> objects = ScatterObject::collectClones(*record.settings.object);
    if (objects.size() < record.sources.size()) { // rarely: all is made anew
        destroy(record);
        followSources(record);
    }
    if (!record.outputNode) record.outputNode = createNode(NodeType::geometryGroup, "SctGroup");
    if (!record.outputNode) return;
    record.outputNode->set(Attribute::inputCount, Int32(record.sources.size()), true);
    ObjectGroup parts(shutter, false);
    for (std::size_t i = 0; i < record.sources.size(); ++i) {
        ParticleRecord::Source& source = *record.sources[i];
        if (!source.group) source.group = createNode(NodeType::geometryGroup, "ObjGroup");
        if (!source.copies) source.copies = createNode(NodeType::placement, "cloneSct");
        if (!source.group || !source.copies) continue;
        parts.build(*source.group, source.linker);
        source.copies->connectTo(Pin::geometry, source.group);
        const Bool hasCopies = i < scatter.clones.size() && !scatter.clones[i].matrices.empty();
        if (hasCopies) {
            std::vector<EngineMatrix> places;
            places.reserve(scatter.clones[i].matrices.size());
            for (const Matrix& place : scatter.clones[i].matrices) places.push_back(toEnginePlace(place));
            source.copies->set(Attribute::transforms, places, false);
            source.copies->set(Attribute::instanceIds, scatter.clones[i].sampleIds, true);
        }
        record.outputNode->connectToIx(Int32(i), hasCopies ? source.copies : nullptr);
    }
    record.builtGeneration = scatter.generation;
    record.changed = false;
}

void ParticleManager::generate(BaseDocument* scene, ApiNode* parent, Int32 input, Bool motionBlur, Int64 pass) {
    document = scene;
    std::erase_if(records, [&](const auto& record) {
        const Bool isGone = record->passId != lastPass;
        if (isGone) destroy(*record);
        return isGone;
    });
    const ShutterSamples shutter(document, motionBlur);
    ApiNode* group = parent->connectedNodeIx(input);
    if (!group || group->type() != NodeType::geometryGroup) group = createNode(NodeType::geometryGroup, "Particles");
    if (!group) return;
    group->set(Attribute::inputCount, Int32(records.size()), true);
    for (std::size_t i = 0; i < records.size(); ++i) {
        if (records[i]->changed || pass == 0) build(*records[i], shutter);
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
            if (source->linker.findByNode(node)) return record->settings.object;
    return nullptr;
}
