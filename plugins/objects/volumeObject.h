// The volume object: generated voxels, a volume file, or a distance field.
#pragma once

#include "c4d.h"

#include <vector>

struct Voxel {
    Float64 density = 0;
    Vector position; // in the object's space
};

// A regular grid around the object's origin.
struct VoxelGrid {
    Vector counts, extent;     // along the axes; the extent is that of all voxels together
    std::vector<Voxel> voxels; // x first, then y, then z
    void clear() { *this = {}; }
};

class VolumeObject : public ObjectData {
public:
    VoxelGrid voxels;
    Bool generateVoxels(BaseObject* object); // false: there are none
    // The volume file, and the one of a frame in a sequence.
    static Bool hasFileName(const BaseObject* object);
    static String getFrameFileName(const BaseObject* object, Int32 frame);
    static Int32 getImportUnit(const BaseObject* object);

    // Gives the object a medium with two grey colours, in place of the one it has, and on demand an emission.
    static Bool createDefaultMedium(BaseList2D* object, Bool withEmission);
};
