// Voxel grids of host volume objects.
#pragma once

#include "c4d/types.h"
#include "c4d/vector.h"

#include <functional>
#include <memory>

class BaseObject;

struct VoxelIndex {
    Int32 x = 0, y = 0, z = 0;
};

class VolumeInterface {
public:
    explicit VolumeInterface(std::shared_ptr<const struct VolumeGrid> grid);
    ~VolumeInterface();

    // Both corners are included; the highest below the lowest: empty.
    void GetActiveBox(VoxelIndex& lowest, VoxelIndex& highest) const;
    Matrix GetGridTransform() const;
    // Active voxels, always in the same order.
    void ForEachVoxel(const std::function<void(const VoxelIndex& index, Float32 value)>& visit) const;

private:
    std::shared_ptr<const struct VolumeGrid> grid;
};

const VolumeInterface* GetVolume(const BaseObject* volumeCache); // none: no volume cache, or an empty one
