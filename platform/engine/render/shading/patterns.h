// Drawn patterns: tiles, stripes, rings, stars and the like.
#pragma once

#include "render/shading/texture.h"

namespace Lumora::Render {

using MakeTexture = Texture (*)(TextureCompiler&, const NodeState&);
MakeTexture findPattern(NodeType type); // null: it is none

} // namespace Lumora::Render
