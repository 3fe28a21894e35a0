// Solid shapes made of others: united, cut away, intersected.
#pragma once

#include "render/shading/texture.h"

namespace Lumora::Render {

bool isSolid(NodeType type); // an operator, or a shape that one can take

// A whole ball, or a whole box with sharp edges: it needs no mesh made from distances, and keeps its transform.
bool isPlain(const NodeState& solid);

// A mesh node without materials; empty when nothing is left. Its transforms are applied.
NodeRef solidMesh(TextureCompiler& textures, const NodeState& node);

} // namespace Lumora::Render
