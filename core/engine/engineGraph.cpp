#include "core/engine/engineGraph.h"

#include <algorithm>

using namespace Lumora;

namespace {

ApiNodeGraph* orRoot(ApiNodeGraph* graph) {
    return graph ? graph : ApiProjectManager::rootNodeGraph();
}

} // namespace

void getRootGraphItems(ApiItemArray& items) {
    items.clear();
    if (const ApiNodeGraph* root = ApiProjectManager::rootNodeGraph()) root->getOwnedItems(items);
}

Int32 countRootGraphItems() {
    ApiItemArray items;
    getRootGraphItems(items);
    return itemArraySize(items);
}

ApiItem* const* itemArrayItems(const ApiItemArray& items) {
    return items.items();
}

Int32 itemArraySize(const ApiItemArray& items) {
    return Int32(items.size());
}

ApiItem* itemArrayFind(const ApiItemArray& items, const ApiItem* item) {
    const Int32 index = items.indexOf(item);
    return index < 0 ? nullptr : items.get(UInt32(index));
}

Bool isNodeOfTypeInGraph(ApiNodeGraph* graph, const ApiNode* node, NodeType type) {
    graph = node ? orRoot(graph) : nullptr;
    ApiNodeArray nodes;
    if (graph) graph->findNodes(type, nodes, false);
    return nodes.contains(node);
}

ApiNode* findFirstNodeOfType(ApiNodeGraph* graph, NodeType type) {
    ApiNodeArray nodes;
    if (graph) graph->findNodes(type, nodes, false);
    return nodes.get(0);
}

Bool isItemInGraph(ApiNodeGraph* graph, const ApiItem* item) {
    if (!item || !ApiProjectManager::isValid()) return false;
    ApiItemArray items;
    if ((graph = orRoot(graph))) graph->getOwnedItems(items);
    return std::any_of(items.begin(), items.end(), [=](ApiItem* owned) {
        return owned == item || (owned->isGraph() && isItemInGraph(owned->toGraph(), item));
    });
}

OwnGraph createOwnGraph() {
    return OwnGraph(ApiRootNodeGraph::create(kVersion));
}

void collectGeometryNodes(ApiNode* node, std::vector<ApiNode*>& meshes) {
    if (!node) return;
    switch (node->type()) {
    case NodeType::mesh:
        meshes.push_back(node);
        break;
    case NodeType::geometryGroup:
        for (Int32 i = 0; i < node->getInt(Attribute::inputCount); ++i) {
            collectGeometryNodes(node->connectedNodeIx(i), meshes);
        }
        break;
    case NodeType::placement4:
    case NodeType::placement:
    case NodeType::objectLayerMap:
        collectGeometryNodes(node->connectedNode(Pin::geometry), meshes);
        break;
    default:
        break;
    }
}
