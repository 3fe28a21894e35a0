// Parameters of the instance colour node. Those of its file are the ones of the image texture.
#pragma once

#include "c4d.h"

namespace nodes::instanceColor {
// clang-format off
enum : int {
    source = 1115, sourceLink, gradient, particleMode, minimum, maximum, // source: 0 the file, 1 the object
    reloadButton = 1122, openFile,
    imageGroup = 1133, objectGroup, gradientGroup,
};
// clang-format on
} // namespace nodes::instanceColor
