#include "scene/geometry/geometryNodes.h"

#include "core/engine/engineGraph.h"
#include "materials/stackedMaterial.h"
#include "scene/engineScene.h"

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

NodeSet collectRootItems() {
    Lumora::ApiItemArray items;
    getRootGraphItems(items);
    return {items.begin(), items.end()};
}

ApiNode* createNode(NodeType type, const std::string& name) {
    ApiNode* node = ApiNode::create(type, Lumora::ApiProjectManager::rootNodeGraph(), false);
    if (node) node->setName(name);
    return node;
}

ApiNode* createNodeWithValues(NodeType type) {
    return ApiNode::create(type, Lumora::ApiProjectManager::rootNodeGraph(), true);
}

void destroyStackedMaterials(const ApiNode& mesh) {
    for (Int32 pin = mesh.staticPinCount(); pin < mesh.pinCount(); ++pin) {
        const ApiNode* material = mesh.connectedNodeIx(pin);
        if (!material || material->type() != NodeType::materialOutput) continue;
        Lumora::ApiNodeGraph* graph = material->graphOwner();
        if (graph && graph->pluginData() == kStackedGraphMark) graph->destroy();
    }
}

void destroyNodeInList(NodeSet& nodes, ApiNode* node) {
    if (!nodes.erase(node)) return;
    if (node->type() == NodeType::mesh) destroyStackedMaterials(*node);
    node->destroy();
}

void destroyGeometryTree(ApiNode* node, Bool keepObjectLayer) {
    if (!node) return;
    const NodeType type = node->type();
    if (type == NodeType::mesh && engineScene->linkers[1].findByNode(node)) return;
    if (type == NodeType::geometryGroup) {
        for (Int32 i = 0; i < node->getInt(Attribute::inputCount); ++i) {
            destroyGeometryTree(node->connectedNodeIx(i), keepObjectLayer);
        }
    } else if (type == NodeType::placement || type == NodeType::objectLayerMap) {
        destroyGeometryTree(node->connectedNode(Pin::geometry), keepObjectLayer);
    }
    if (type != NodeType::objectLayerMap || !keepObjectLayer) node->destroy();
}

Bool hasEmptyGeometryInput(const ApiNode* node) {
    if (!node) return true;
    switch (node->type()) {
    case NodeType::geometryGroup:
        for (Int32 i = 0; i < node->getInt(Attribute::inputCount); ++i)
            if (hasEmptyGeometryInput(node->connectedNodeIx(i))) return true;
        return false;
    case NodeType::placement:
    case NodeType::objectLayerMap:
        return hasEmptyGeometryInput(node->connectedNode(Pin::geometry));
    default:
        return false;
    }
}
