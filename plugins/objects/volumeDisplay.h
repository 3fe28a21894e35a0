// Volumes in the host's view: a sign for each cell that is not empty.
#pragma once

#include "plugins/objects/voxelGrid.h"

class VolumeDisplay {
public:
    enum Style : Int32 { none, ticks, circles, squares };

    // In the view's space of the object; without a grid nothing.
    void draw(const std::shared_ptr<const VoxelGrid>& grid, Int32 style, BaseDraw& view, BaseDrawHelp& help);

private:
    void drawSquares(const std::shared_ptr<const VoxelGrid>& grid, BaseDraw& view, BaseDrawHelp& help);

    std::shared_ptr<const VoxelGrid> meshed; // whose squares these are
    AutoFree<PolygonObject> mesh;
};
