// The engine's picture before another one, in the live viewer and in final frames.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <array>

// How the engine's colours are meant.
struct PictureForm {
    Int32 colorSpace; // a named one
    Int32 alphaType;  // whether colours hold their opacity already

    Bool isLinear() const { // the host's pictures are not
        using namespace Lumora::namedColorSpace;
        return colorSpace != sRgb && colorSpace != ocio;
    }
};

// Of what the present kernel renders.
PictureForm describePicture(Int32 colorSpace, Int32 alphaType);

using ColorPixel = std::array<Float32, 4>; // red, green, blue, opacity

// The pixel becomes opaque. The backdrop's colour is linear where the picture's is.
void layOnBackdrop(ColorPixel& pixel, ColorPixel backdrop, const PictureForm& form);
