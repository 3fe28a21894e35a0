// What bitmaps hold, for the units that read and write whole images.
#pragma once

#include "c4d/bitmap.h"
#include "c4d/container.h"

#include <span>
#include <vector>

struct BitmapData {
    Int32 width = 0, height = 0, depth = 0;
    Int32 components = 3;
    std::vector<UInt8> bytes;    // rows from the top, components side by side;
    std::vector<Float32> floats; // one of the two is filled
    const ColorProfile* profile = ColorProfile::GetDefaultSRGB();
    std::vector<AutoFree<BaseBitmap>> channels;
    BaseBitmap* internal = nullptr; // one of the channels

    Bool isFloat() const { return !floats.empty(); }
    Bool holds(Int32 x, Int32 y) const { return x >= 0 && y >= 0 && x < width && y < height; }
    std::size_t offset(Int32 x, Int32 y) const { return (std::size_t(y) * width + x) * components; }
    Float32 component(std::size_t index) const { return isFloat() ? floats[index] : bytes[index] / 255.0f; }
    void setComponent(std::size_t index, Float32 value);

    Bool allocate(Int32 newWidth, Int32 newHeight, Int32 newDepth, Int32 newComponents); // false: no memory
};

struct MultipassLayer {
    BaseContainer parameters; // `layerParam`
    std::vector<AutoFree<MultipassBitmap>> further;
};

struct BitmapAccess {
    static BitmapData& data(const BaseBitmap& bitmap) { return *bitmap.data; }
    static MultipassLayer& layer(const MultipassBitmap& bitmap) { return *bitmap.layer; }
    static BaseBitmap* newChannel(Int32 width, Int32 height, Bool isFloat); // opaque
    static MultipassBitmap* newLayer(Int32 width, Int32 height, Int32 mode);
};

inline UInt8 toByte(Float32 value) {
    return value >= 1 ? 255 : value > 0 ? UInt8(value * 255 + 0.5f) : 0;
}
inline void BitmapData::setComponent(std::size_t index, Float32 value) {
    if (isFloat())
        floats[index] = value;
    else
        bytes[index] = toByte(value);
}

// Image files, and single frames of films. A failure leaves the target empty.
Int32 readImageFile(BaseBitmap& target, const std::string& path, Int32 frame, Bool& isFilm);
// The layers of a multi-layer file with their names, or one image.
struct NamedImage {
    const BaseBitmap* image;
    std::string name;
};
Int32 writeImageFile(std::span<const NamedImage> images, const std::string& path, Int32 format,
                     const BaseContainer* settings, Int32 flags);
