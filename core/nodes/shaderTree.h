// Which nodes own shaders, which shaders hang below them, and where their links lead. This unit only reads.
#pragma once

#include "c4d.h"

constexpr Int32 kDeepestShader = 1000; // a longer chain of links would end the stack

Bool isLumoraMaterialType(Int32 type);
Bool canOwnShaders(const BaseList2D* node); // in a list of its own; other nodes have them as children
// The material itself, last, and all that it mixes or cuts with: each once, and none before its own parts.
std::vector<BaseMaterial*> getMaterialParts(BaseMaterial* material);
// By its opacity: such a material lies on top of those before it.
Bool isSeeThrough(BaseMaterial* material);

// A node, its shader list, its children, then its next siblings. `startAtShaderList` begins with the node's own list.
void collectShaderTree(std::vector<BaseList2D*>& list, BaseList2D* node, Bool startAtShaderList);
// The node and all that its links reach, each once, however many ways lead to it. Type 0 takes any node; another one
// lists only nodes of that type.
void collectLinkedNodes(std::vector<BaseList2D*>& list, BaseList2D* node, Int32 type);

Bool ownsShader(BaseList2D* owner, const BaseList2D* shader);
Bool ownsShaderOfType(BaseList2D* owner, Int32 type);
