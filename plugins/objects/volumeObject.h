// The volume object: generated voxels, a volume file, or a distance field.
#pragma once

#include "c4d.h"

class VolumeObject : public ObjectData {
public:
    // Gives the object a medium with two grey colours, in place of the one it has, and on demand an emission.
    static Bool createDefaultMedium(BaseList2D* object, Bool withEmission);
};
