// Output colour spaces: from the renderer's linear sRGB to what a viewer or a file asks for.
#pragma once

#include "lumora/render.h"

#include <filesystem>
#include <functional>

namespace Lumora {

struct ColorOutput {
    bool toneMapped = false; // begins with the picture after tone mapping, made linear again
    bool exposed = false;    // ... with the picture that was exposed, and has no curves yet: views have their own
    // Converts straight RGBA pixels in place; empty: they stay linear sRGB.
    std::function<void(float* pixels, std::size_t count)> convert;

    static ColorOutput make(const OutputColorSpace& space);
    static ApiOutputColorSpaceInfo* copy(const ApiOutputColorSpaceInfo* info); // null for null
};

// Converts straight RGBA pixels in place, from a space of the colour configuration in force to linear sRGB. Empty: it
// has no such space.
std::function<void(float* pixels, std::size_t count)> convertFromSpace(const std::string& name);

float encodeSRgb(float linear);

// When a file of the colour library was last written. The library remembers files by their names; when this one has
// changed since the last call, it looks again.
std::filesystem::file_time_type colorFileTime(const std::string& path);

} // namespace Lumora
