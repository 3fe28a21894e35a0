#include "scene/geometry/ownGeometry.h"

#include "scene/geometry/geometryNodes.h"

#include <utility>

using Lumora::ApiNode, Lumora::NodeType;

void buildFloorNode(ObjectLink& link, const ShutterSamples&) {
    if (!link.geometryNode) link.geometryNode = createNodeWithValues(NodeType::floorPlane);
}

void dropGeometry(ObjectLink& link) {
    ApiNode* geometry = std::exchange(link.geometryNode, nullptr);
    if (std::exchange(link.sharesMesh, false) || !geometry) return;
    if (!std::exchange(link.loadedGraph, false))
        geometry->destroy();
    else if (Lumora::ApiNodeGraph* graph = geometry->graphOwner())
        graph->destroy();
}
