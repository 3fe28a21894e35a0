// The fog that a volume object makes from shapes, particles and a shader.
#pragma once

#include "c4d.h"

#include <array>
#include <memory>
#include <mutex>
#include <vector>

// A box of cells.
struct VoxelGrid {
    std::array<Int32, 3> counts{};
    Float size = 0;                 // of a cell
    Matrix place;                   // from cells, the first from 0 to 1, to the object's space
    std::vector<Float32> densities; // x first, then y, then z
};

// `fineness` divides the cells' size. Without a source below the object the fog fills its box.
VoxelGrid makeVoxels(BaseObject& object, Float fineness);
Bool changesWithTime(BaseObject& object); // what its fog is made of

// Keeps the fog of an object until something changes that it is made of: views and renderer share it, on any thread.
class VoxelCache {
public:
    std::shared_ptr<const VoxelGrid> get(BaseObject& object);

private:
    struct Inputs {
        std::vector<Int32> changes;
        Int32 frame = 0;
        Matrix place; // of the object among particles
        friend Bool operator==(const Inputs&, const Inputs&) = default;
    };
    static Inputs readInputs(BaseObject& object);

    std::mutex guard;
    Inputs made;
    std::shared_ptr<const VoxelGrid> voxels;
};
