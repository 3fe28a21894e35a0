// Geometry nodes of the engine: their ends, and gaps among them.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <string>
#include <unordered_set>

// What a graph owned when it was asked.
using NodeSet = std::unordered_set<const Lumora::ApiItem*>;
NodeSet collectRootItems();

// New nodes among the items of the root; the second has its value nodes too.
Lumora::ApiNode* createNode(Lumora::NodeType type, const std::string& name = {});
Lumora::ApiNode* createNodeWithValues(Lumora::NodeType type);

void destroyStackedMaterials(const Lumora::ApiNode& mesh); // that were made for it

// A mesh takes the stacked materials with it. Nodes outside the set are left alone.
void destroyNodeInList(NodeSet& nodes, Lumora::ApiNode* node);

// Frees a tree of geometry nodes from the leaves up, but for meshes that the live updates still link.
void destroyGeometryTree(Lumora::ApiNode* node, Bool keepObjectLayer);

// A missing node counts as empty, and so does all that leads to one.
Bool hasEmptyGeometryInput(const Lumora::ApiNode* node);
