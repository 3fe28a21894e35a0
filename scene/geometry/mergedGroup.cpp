#include "scene/geometry/mergedGroup.h"

#include "core/flags.h"
#include "core/nodes/changes.h"
#include "materials/matManager.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/meshCollector.h"
#include "scene/geometry/objectGroup.h"
#include "scene/geometry/objectLayer.h"
#include "scene/motion/motionProcessor.h"
#include "scene/motion/pvAnalysis.h"

#include <algorithm>
#include <map>

using Lumora::ApiNode, Lumora::NodeType, Lumora::Pin, Lumora::PinType;

namespace {

// Objects that say the same share a mesh.
auto layerOf(const ObjectSettings& record) {
    return record.needsObjectLayer ? record.ObjectLayerSettings::values() : ObjectLayerSettings().values();
}

ApiNode* mergeObjects(MeshCollector& collector, const std::vector<ObjectSettings>& records) {
    collector.freeBuffers();
    ApiNode* mesh = collector.collectSingleMesh(records, sceneScale);
    if (!mesh || isCancelled()) {
        collector.freeBuffers();
        return nullptr;
    }
    collector.connectMaterials();
    if (!records.front().needsObjectLayer) return mesh;
    ApiNode* layered = createNodeWithValues(NodeType::objectLayerMap);
    if (!layered) return mesh;
    layered->connectTo(Pin::geometry, mesh);
    updateObjectLayer(layered, records.front());
    return layered;
}

Bool movesWhileOpen(const ObjectSettings& record, const ShutterSamples& shutter) {
    const MotionData* motion = shutter.isOn() && record.motionBlurMode != 0 ? motionProcessor->find(record) : nullptr;
    Matrix first;
    return motion && motion->getMatrixAt(first, shutter.frames.front()) &&
           std::ranges::any_of(shutter.frames, [&](Float64 frame) {
               Matrix place;
               return motion->getMatrixAt(place, frame) && place != first;
           });
}

// Its light would be shared out over the whole mesh.
Bool glows(const ApiNode* material) {
    if (!material) return false;
    if (material->connectedNode(Pin::emission)) return true;
    for (Int32 pin = 0; pin < material->pinCount(); ++pin) // what it mixes
        if (material->pinTypeIx(pin) == PinType::material && glows(material->connectedNodeIx(pin, true))) return true;
    return false;
}

Bool glows(const ObjectSettings& record) {
    return std::ranges::any_of(record.selections, [](const TextureSelection& selection) {
        return std::ranges::any_of(selection.tags, [](BaseTag* tag) {
            const MatRecord* material = matMngr->findRecord(static_cast<TextureTag*>(tag)->GetMaterial());
            return material && glows(material->shownNode());
        });
    });
}

// What a merged mesh cannot hold. Such objects stay by themselves, made as those that edits follow.
Bool standsAlone(const ObjectSettings& record, const ShutterSamples& shutter) {
    if (movesWhileOpen(record, shutter) || glows(record)) return true;
    const BaseTag* values = record.vertexMapTag;
    return record.object->GetType() != objectType::polygon || record.subdivisionLevels > 0 ||
           (values && values->GetObject() == record.object) ||
           std::ranges::any_of(record.selections, &TextureSelection::layered);
}

ApiNode* buildSingles(std::vector<ObjectSettings>& records, const ShutterSamples& shutter, Int32& triangles) {
    ObjectLinker links; // nobody follows these objects later
    links.follow(records, 0);
    ApiNode* group = links.links.empty() ? nullptr : createNodeWithValues(NodeType::geometryGroup);
    if (!group) return nullptr;
    ObjectGroup(shutter, false).build(*group, links);
    for (const auto& link : links.links) triangles += link->triangles;
    return group;
}

} // namespace

UInt64 identify(const std::vector<ObjectSettings>& records) {
    ChangeSum sum;
    for (const ObjectSettings& record : records) {
        const BaseObject* maker = record.object;
        while (const BaseObject* generator = maker->GetCacheParent()) maker = generator;
        sum.add(maker->GetGUID());
    }
    return sum;
}

ApiNode* buildMergedGroup(MeshCollector& collector, std::vector<ObjectSettings> records, const ShutterSamples& shutter,
                          Int32& triangles) {
    std::map<decltype(layerOf(records[0])), std::vector<ObjectSettings>> layers;
    std::vector<ObjectSettings> singles;
    const Bool all = pvAnalysis->allApart;
    for (ObjectSettings& record : records)
        (all || standsAlone(record, shutter) ? singles : layers[layerOf(record)]).push_back(std::move(record));
    std::vector<ApiNode*> nodes;
    for (const auto& [layer, members] : layers) {
        ApiNode* node = mergeObjects(collector, members);
        if (!node) continue;
        nodes.push_back(node);
        triangles += collector.triangleCount;
    }
    if (ApiNode* node = buildSingles(singles, shutter, triangles)) nodes.push_back(node);
    if (nodes.size() < 2) return nodes.empty() ? nullptr : nodes.front();

    ApiNode* group = createNodeWithValues(NodeType::geometryGroup);
    if (!group) return nodes.front();
    group->set(Lumora::Attribute::inputCount, Int32(nodes.size()), true);
    for (std::size_t i = 0; i < nodes.size(); ++i) group->connectToIx(Int32(i), nodes[i]);
    return group;
}
