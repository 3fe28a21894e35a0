// Arithmetic that nodes offer by number: blend modes, mathematical functions, hues.
#pragma once

#include "render/vector.h"

namespace Lumora::Render {

constexpr int kAddition = 0, kNormalBlend = 16;

Vec3 blend(int mode, Vec3 below, Vec3 above);
Vec3 binaryMath(int operation, Vec3 a, Vec3 b);
Vec3 unaryMath(int operation, Vec3 a);
Vec3 shiftHue(Vec3 color, float turns);
Vec3 randomColor(std::uint32_t seed);

// How far a ramp is on its way from one knot to the next.
float eased(int interpolation, float share);

// Of light of one wavelength, in micrometres from 0.4 to 0.7. Their mean is white.
Vec3 spectralColor(float wavelength);
// The index of glass for light of such a wavelength.
float dispersedIndex(float ior, float dispersion, float wavelength);
Vec3 blackBody(float kelvin);       // colour of glowing matter, luminance 1
float heatBrightness(float kelvin); // of such matter, beside the sun's surface

} // namespace Lumora::Render
