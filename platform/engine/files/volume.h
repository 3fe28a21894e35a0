// Volume files.
#pragma once

#include "store/description.h"

namespace Lumora {

// The grids of a volume file as attributes for the renderer: the values of absorption, scatter and emission
// interleaved (and of velocities, and others, with their places in a list), their resolution, and the transform from
// index to object space. Empty without a readable file.
struct VolumeSource {
    std::string path;
    std::vector<std::string> gridNames; // absorption, scatter, emission, velocity x, y, z, others; empty: takes no part
    float unit = 1;                     // metres that a unit of the file stands for
};
std::vector<std::pair<Attribute, AttributeRef>> loadVolume(const VolumeSource& source);
float lengthOfUnit(std::int32_t importUnit); // metres

} // namespace Lumora
