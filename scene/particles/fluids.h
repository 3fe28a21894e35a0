// Fluids of other vendors' plug-ins as grids of voxels.
#pragma once

#include "core/objects/objectSettings.h"

#include <array>

struct FluidGrid {
    std::array<Int32, 3> counts{};
    Int32 channels = 0;          // side by side in every cell: what absorbs and scatters, then what glows
    Bool hasVelocity = false;    // in three more channels
    std::vector<Float32> values; // x first, then y, then z
    Matrix cellsToObject;
};

Bool isFluid(const BaseObject* object);
FluidGrid readFluid(const ObjectSettings& record); // without the plug-in it is empty
