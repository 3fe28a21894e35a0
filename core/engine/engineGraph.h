// Questions to the engine's node graphs and item lists. `graph` null is the root graph of the engine's project.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <memory>

void getRootGraphItems(Lumora::ApiItemArray& items);
Int32 countRootGraphItems();

// Lists compare addresses and never read the items, so that dead ones may be looked for.
Lumora::ApiItem* const* itemArrayItems(const Lumora::ApiItemArray& items);
Int32 itemArraySize(const Lumora::ApiItemArray& items);
Lumora::ApiItem* itemArrayFind(const Lumora::ApiItemArray& items, const Lumora::ApiItem* item);

// Only what the graph itself owns, nothing from graphs inside it.
Bool isNodeOfTypeInGraph(Lumora::ApiNodeGraph* graph, const Lumora::ApiNode* node, Lumora::NodeType type);
Lumora::ApiNode* findFirstNodeOfType(Lumora::ApiNodeGraph* graph, Lumora::NodeType type);
// Graphs inside the graph count too. False without a valid project.
Bool isItemInGraph(Lumora::ApiNodeGraph* graph, const Lumora::ApiItem* item);

// Outside the project, so that a reset of it leaves the graph alone.
struct DestroyGraph {
    void operator()(Lumora::ApiRootNodeGraph* graph) const { graph->destroy(); }
};
using OwnGraph = std::unique_ptr<Lumora::ApiRootNodeGraph, DestroyGraph>;
OwnGraph createOwnGraph(); // null without an engine

// The meshes below a geometry node, in the order of the inputs.
void collectGeometryNodes(Lumora::ApiNode* node, std::vector<Lumora::ApiNode*>& meshes);
