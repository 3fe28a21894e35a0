// Parameters of the module's own objects and tags that code outside their classes names. Those of materials and shaders
// stand in catalogues/nodes/ids.h.
#pragma once

#include "c4d/ids.h"

// clang-format off

// ---- Objects
namespace geodexParam { enum : std::int32_t { operation = 1179, shape = 1914 }; }

// clang-format on
