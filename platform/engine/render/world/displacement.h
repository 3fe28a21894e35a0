// How far textures move a surface.
#pragma once

#include "render/shading/texture.h"

namespace Lumora::Render {

struct Displacement {
    // In object space. The point's `normal` is the mean one of all faces that meet there.
    std::function<Vec3(const Point&)> way;
    float texels = 0;  // that must show along the texture's square
    int levels = 0;    // or: how often edges are halved
    bool bump = false; // finer parts turn the normals only
};

// What moves the surface of a material: its own displacement, else the material itself when parts of it have one. Null:
// nothing does.
const NodeState* displacementOf(const NodeState* material);
// Of such a node. Without a way when there is nothing that moves.
Displacement compileDisplacement(TextureCompiler& textures, const NodeState* node);

} // namespace Lumora::Render
