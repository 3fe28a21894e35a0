// Colour systems that shaders name: "rgb", "hsv", "hsl", "YIQ", "XYZ", "xyY", "sRGB".
#pragma once

#include "render/vector.h"

#include <string_view>

namespace Lumora::Osl {

using Render::Vec3;

Vec3 toRgb(std::string_view system, Vec3 color);
Vec3 fromRgb(std::string_view system, Vec3 rgb);
Vec3 spectral(float nanometres); // light of one wavelength

} // namespace Lumora::Osl
