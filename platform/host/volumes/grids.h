// What the library of voxel grids offers.
#pragma once

#include "c4d/container.h"
#include "c4d/volume.h"

struct VolumeGrid {
    virtual ~VolumeGrid() = default;
    virtual void getActiveBox(VoxelIndex& lowest, VoxelIndex& highest) const = 0;
    virtual Matrix getTransform() const = 0;
    virtual void forEachVoxel(const std::function<void(const VoxelIndex&, Float32)>& visit) const = 0;
};

struct VolumeGrids {
    std::shared_ptr<const VolumeGrid> (*make)(const BaseContainer& settings); // of a volume object; none: no volume
};

extern "C" const VolumeGrids volumeGrids;
