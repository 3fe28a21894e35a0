// Shapes that are given by the distance to their surface, as meshes.
#pragma once

#include "render/shading/values.h"

#include <functional>

namespace Lumora::Render {

// Negative inside; called by several threads at once. What lies outside a box of that size around the origin is cut
// off.
using Distance = std::function<float(Vec3)>;
// A mesh node without materials; null when there is no surface.
NodeRef meshOf(const Distance& distance, Vec3 size);

} // namespace Lumora::Render
