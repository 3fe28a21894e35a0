// The shapes of Geodex objects: which dimensions each has.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <array>

namespace geodexShape {
enum : Int32 { script = 133, box = 296, capsule, cylinder, prism, sphere, torus, tube };
}

struct GeodexDimension {
    Int32 value; // the parameter
    const char* label;
    Float preset;
    Lumora::Pin pin;
    Bool isLength;
    std::array<Bool, 7> shapes; // from the box on
};
extern const std::array<GeodexDimension, 10> geodexDimensions; // in the order that the user sees

Bool hasDimension(Int32 shape, const GeodexDimension& dimension);
