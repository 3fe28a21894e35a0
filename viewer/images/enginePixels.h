// How the engine's images lie in memory.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <algorithm>
#include <array>

// Passes of facts, such as depths and masks, in place of light. Their fourth number is no opacity.
constexpr Bool holdsFacts(Int32 passId) {
    return passId >= 2000 && passId < 5000;
}

struct PixelLayout {
    Int32 type, components; // grey, grey and opacity, or red, green, blue and opacity
    Bool isFloat;

    Int32 bytes() const { return components * (isFloat ? 4 : 1); }
};

// Null: unknown.
inline const PixelLayout* findPixelLayout(const Lumora::ApiRenderImage& image) {
    static constexpr PixelLayout kLayouts[] = {{Lumora::imageType::rgbaBytes, 4, false}, {1, 1, false}, {3, 1, true},
                                               {Lumora::imageType::rgbaFloats, 4, true}, {4, 2, false}, {5, 2, true}};
    const auto* found = std::ranges::find(kLayouts, image.type, &PixelLayout::type);
    return found == std::end(kLayouts) ? nullptr : found;
}

template <class Component>
std::array<Component, 4> readPixel(const Component* pixel, Int32 components) {
    constexpr Component kOpaque = std::is_same_v<Component, UInt8> ? 255 : 1;
    if (components == 4) return {pixel[0], pixel[1], pixel[2], pixel[3]};
    return {pixel[0], pixel[0], pixel[0], components == 2 ? pixel[1] : kOpaque};
}

// Where the row begins.
template <class Component>
const Component* pixelRow(const Lumora::ApiRenderImage& image, Int32 components, Int32 y) {
    return static_cast<const Component*>(image.pixels) + std::size_t(y) * image.pitch * std::size_t(components);
}
