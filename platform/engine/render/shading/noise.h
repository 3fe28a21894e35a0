// Noise and the patterns made of it. Values lie around 0, between -1 and 1, unless a comment says otherwise.
#pragma once

#include "render/sampling.h"

namespace Lumora::Render {

float noise(Vec3 p); // smooth gradient noise
// Octaves of noise, each `lacunarity` times finer and `gain` times weaker; turbulence sums their absolute values.
float fractalNoise(Vec3 p, int octaves, float lacunarity, float gain, bool turbulence = false);
float ridgedNoise(Vec3 p, int octaves, float lacunarity, float gain); // 0 to 1
Vec2 cellNoise(Vec3 p);  // distance to the nearest cell point, and a value of that cell, both 0 to 1
float cellValue(Vec3 p); // one random value a unit cube, 0 to 1
std::uint32_t hashCell(Vec3 p);

} // namespace Lumora::Render
