// The fog that a volume object makes from shapes, particles and a shader.
#pragma once

#include "c4d.h"

#include <array>
#include <vector>

// A box of cells around the object's origin.
struct VoxelGrid {
    std::array<Int32, 3> counts{};
    Float size = 0;                 // of a cell
    std::vector<Float32> densities; // x first, then y, then z
};

// `fineness` divides the cells' size. Without a source below the object the fog fills its box.
VoxelGrid makeVoxels(BaseObject& object, Float fineness);
