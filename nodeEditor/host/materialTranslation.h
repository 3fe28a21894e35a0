#pragma once

#include "materials/matManager.h"

// The material with all its parts in a graph of its own; null: it has no engine node. What the running render knows of
// it stays as it is.
Lumora::ApiNode* translateMaterial(MatManager& manager, Lumora::ApiNodeGraph* graph, BaseMaterial* material);
