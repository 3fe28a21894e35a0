// What the program that reads volume files tells the engine: for each grid its mark, name, type, head, and blocks up to
// one of size 0; then the end mark.
#pragma once

#include <cstddef>
#include <cstdint>

namespace Lumora::VolumeStream {

constexpr char kGrid = 'g', kEnd = 'e';
constexpr std::size_t kMaxText = 4096;
constexpr std::size_t kBuffer = std::size_t(1) << 20; // on both sides, and between them

struct Grid {
    std::int32_t minimum[3], maximum[3]; // of the voxels in use
    double transform[12];                // index space to world
};

struct Block {
    std::int32_t origin[3];
    std::int32_t size; // along each axis; 8: its values follow, z fastest
    float value;       // of a bigger one
};

} // namespace Lumora::VolumeStream
