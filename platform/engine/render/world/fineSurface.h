// Meshes made finer: rounded by subdivision, or moved by a texture.
#pragma once

#include "render/world/shape.h"

namespace Lumora::Render {

// What a finer surface is made from, besides the mesh. Equal ones give the same surface.
struct Refinement {
    std::vector<NodeRef> displacements; // by material slot; empty when none has one
    int levels = 0;                     // of subdivision
    int halvings = 0; // of the triangles that it may have, because many displaced meshes share the memory

    bool empty() const { return displacements.empty() && levels == 0; }
    auto operator<=>(const Refinement&) const = default;
};
Refinement refinementOf(const NodeState& mesh, int mostLevels);

std::shared_ptr<const Shape> refinedMesh(TextureCompiler& textures, const NodeState& mesh, const Refinement& refinement,
                                         const Shutter& shutter);

} // namespace Lumora::Render
