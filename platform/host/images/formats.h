// What the library of image formats offers. Both may throw.
#pragma once

#include "platform/host/bitmaps/bitmapData.h"

struct ImageFormats {
    Int32 (*read)(BaseBitmap& target, const std::string& path, Int32 frame, Bool& isFilm);
    Int32 (*write)(std::span<const NamedImage> images, const std::string& path, Int32 format,
                   const BaseContainer* settings, Int32 flags);
};

extern "C" const ImageFormats imageFormats;
