// Shaders and the nodes that use them. A shader has one owner, in whose list or below which it lies, but any number of
// links may lead to it, also from other owners. Whatever happens to one user, the others keep their shader.
//
// The undo step that is open (core/nodes/undo.h) records all changes. Without one nothing is recorded.
#pragma once

#include "c4d.h"

#include <span>
#include <unordered_map>

// The material, tag, object or video post that a shader belongs to, at any depth; none for a shader that is nowhere.
// Every other node belongs to itself.
BaseList2D* getShaderOwner(BaseList2D* node);

// Puts a shader where the owner keeps them, also one that comes from another owner.
void insertShader(BaseList2D* owner, BaseShader* shader);

// Put a shader into a link; null empties it. A new shader goes below the user, one that its owner does not use moves to
// a node that does. What the link held before stays in the document with the first function, and goes with the second,
// together with all that nothing else needs.
void connectShader(BaseList2D* user, Int32 linkId, BaseShader* shader);
void replaceShader(BaseList2D* user, Int32 linkId, BaseShader* shader);

// Shaders that are taken out stay the host's, for undo.
void removeShader(BaseShader* shader);                         // it alone; what lies below it takes its place
void giveUpShader(BaseShader* shader);                         // the same, unless another owner needs it: it goes there
void removeShaderList(BaseList2D* owner);                      // all that it owns; what others need moves to them
void removeShaderLists(std::span<BaseMaterial* const> owners); // at once, which is quicker than one by one

// With all that its links reach, each once; what an earlier call has copied is not copied again. The owner may lie in
// another document or in none.
using ShaderCopies = std::unordered_map<const BaseList2D*, BaseShader*>; // from the originals
BaseShader* copyShader(BaseShader* shader, BaseList2D* owner, ShaderCopies* earlier = nullptr);

// Adds the materials without which the node would look different: those that it, its shaders or another of these
// materials link to, and the owners of linked shaders. Each once; the node itself is not one of them.
void collectNeededMaterials(BaseList2D* node, std::vector<BaseMaterial*>& list);
