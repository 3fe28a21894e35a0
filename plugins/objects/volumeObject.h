// The volume object: fog that it makes itself, or a volume file.
#pragma once

#include "plugins/objects/voxelGrid.h"

// As coarse as in the view. A final frame may want finer cells.
std::shared_ptr<const VoxelGrid> getVoxels(BaseObject& volumeObject);
