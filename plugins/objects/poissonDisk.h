// Spreads points over a mesh so that no two lie closer together than a radius.
#pragma once

#include "plugins/objects/scatterWork.h"

#include <vector>

struct PoissonSurface {
    std::vector<Vector> positions, uvws, normals; // of the points
    std::vector<Int32> triangles;                 // three points each
};
struct PoissonPoint {
    Vector position, uvw, normal;
};

// Throws `tries` points and keeps those with enough room. Without a radius it follows from the wanted count. The same
// seed gives the same points.
std::vector<PoissonPoint> spreadPoints(const PoissonSurface& surface, Int32 seed, Int32 tries, Int32 wanted,
                                       Float radius, ScatterWork& work);
