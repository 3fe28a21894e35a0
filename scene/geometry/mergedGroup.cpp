#include "scene/geometry/mergedGroup.h"

#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/nodes/changes.h"
#include "materials/matManager.h"
#include "materials/moGraphCache.h"
#include "res/description/LumoraObjectTag.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/meshCollector.h"
#include "scene/geometry/objectGroup.h"
#include "scene/geometry/objectLayer.h"
#include "scene/motion/motionProcessor.h"
#include "scene/motion/pvAnalysis.h"

#include <algorithm>
#include <map>
#include <unordered_map>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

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
    if (!shutter.isOn() || record.motionBlurMode == 0) return false;
    if (record.motionBlurMode != objectTagParam::blurByPlace) return true; // its points move by themselves
    const MotionData* motion = motionProcessor->find(record);
    Matrix first;
    return motion && motion->getMatrixAt(first, shutter.frames.front()) &&
           std::ranges::any_of(shutter.frames, [&](Float64 frame) {
               Matrix place;
               return motion->getMatrixAt(place, frame) && place != first;
           });
}

// Materials that look different on a mesh that holds other objects too.
class OwnMeshMaterials {
public:
    Bool cover(const ObjectSettings& record) {
        return std::ranges::any_of(record.selections, [&](const TextureSelection& selection) {
            return std::ranges::any_of(selection.tags, [&](BaseTag* tag) {
                const MatRecord* material = matMngr->findRecord(static_cast<TextureTag*>(tag)->GetMaterial());
                return material && depends(material->shownNode());
            });
        });
    }

private:
    // Light and the points that displacement needs are shared out over the mesh, and textures ask where the object
    // stands, what belongs to it, or which number it has among clones.
    static Bool asksForObject(const ApiNode& node) {
        constexpr NodeType kTypes[] = {NodeType::oslTexture,    NodeType::instancePositionProjection,
                                       NodeType::roundEdges,    NodeType::toonMaterial,
                                       NodeType::randomColor,   NodeType::jitteredColorCorrection,
                                       NodeType::instanceRange, NodeType::instanceHighlight};
        constexpr Pin kPins[] = {Pin::coordinateSpace, Pin::coordinateSystem, Pin::orientation, Pin::includeObjectMode};
        const auto isFilled = [&](Pin pin) { return node.hasPin(pin) && node.connectedNode(pin); };
        return isFilled(Pin::emission) || isFilled(Pin::displacement) || std::ranges::count(kTypes, node.type()) ||
               asksForHighNumbers(node) || std::ranges::any_of(kPins, [&](Pin pin) { return node.hasPin(pin); });
    }
    // Beyond the first hundred, the clones in one mesh find their colours only in the image that is made for them.
    static Bool asksForHighNumbers(const ApiNode& node) {
        return node.type() == NodeType::instanceColor && moGraphCache->totalClones > MoGraphCache::kImageWidth &&
               node.getInt2(Attribute::pixelSize).x != MoGraphCache::kImageWidth;
    }
    Bool depends(const ApiNode* node) {
        if (!node) return false;
        const auto [known, isNew] = answers.try_emplace(node, false);
        if (!isNew) return known->second;
        Bool answer = asksForObject(*node);
        for (Int32 pin = 0; !answer && pin < node->pinCount(); ++pin)
            answer = depends(node->connectedNodeIx(pin, true));
        return answers[node] = answer;
    }

    std::unordered_map<const ApiNode*, Bool> answers;
};

// It cuts each body by itself, and closes the cut.
Bool isClipping(const std::unique_ptr<MatRecord>& record) {
    const auto* material = record->baseLink.ForceGetLink(); // it may have been deleted since
    return material && material->GetType() == pluginId::ClippingMaterial;
}

// What a merged mesh cannot hold. Such objects stay by themselves, made as those that edits follow.
Bool standsAlone(const ObjectSettings& record, const ShutterSamples& shutter, OwnMeshMaterials& materials) {
    if (movesWhileOpen(record, shutter) || materials.cover(record)) return true;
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
    const Bool all = pvAnalysis->allApart || std::ranges::any_of(matMngr->records, isClipping);
    OwnMeshMaterials materials;
    for (ObjectSettings& record : records)
        (all || standsAlone(record, shutter, materials) ? singles : layers[layerOf(record)])
            .push_back(std::move(record));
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
    group->set(Attribute::inputCount, Int32(nodes.size()), true);
    for (std::size_t i = 0; i < nodes.size(); ++i) group->connectToIx(Int32(i), nodes[i]);
    return group;
}
