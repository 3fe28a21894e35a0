// Textures that show what lies near a point: they send short rays from it.
#pragma once

#include "render/shading/texture.h"

namespace Lumora::Render {

Texture dirt(TextureCompiler& textures, const NodeState& node);
Texture curvature(TextureCompiler& textures, const NodeState& node);

} // namespace Lumora::Render
