// Surfaces that a texture moves.
#pragma once

#include "render/world/shape.h"

namespace Lumora::Render {

bool isDisplaced(const NodeState& mesh);
// A finer mesh with its points in place, without materials.
NodeRef displacedMesh(TextureCompiler& textures, const NodeState& mesh);

} // namespace Lumora::Render
