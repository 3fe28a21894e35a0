// A plane of unit squares, each with random numbers of its own, and what patterns scatter over it.
#pragma once

#include "render/colorMath.h"
#include "render/shading/noise.h"
#include "render/shading/textures/drawing.h"

#include <complex>

namespace Lumora::Render {

inline Vec2 cellOf(Vec2 p) {
    return {std::floor(p.x), std::floor(p.y)};
}
inline float randomOf(Vec2 cell, float kind = 0) {
    return cellValue({cell.x, cell.y, kind});
}
inline Vec3 colorOf(Vec2 cell, float kind = 0) {
    return randomColor(hashCell({cell.x, cell.y, kind}));
}

// Each cell and those around it, for what reaches over the edge. `from`: from the cell's middle to the place.
template <class Visit>
void visitAround(Vec2 p, const Visit& visit) {
    const Vec2 middle = cellOf(p);
    for (int i = 0; i < 9; ++i) {
        const Vec2 cell{middle.x + float(i % 3 - 1), middle.y + float(i / 3 - 1)};
        visit(cell, Vec2{p.x - cell.x - 0.5F, p.y - cell.y - 0.5F});
    }
}

struct Tile {
    float edge; // distance to it
    Vec2 cell;
};

// One scattered point a cell; the borders lie between the two nearest.
inline Tile voronoi(Vec2 p, float time = 0) {
    float first = 8, second = 8;
    Vec2 found{};
    visitAround(p, [&](Vec2 cell, Vec2 from) {
        const float turn = 2 * kPi * (randomOf(cell, 2) + time);
        const float away = std::hypot(from.x - 0.4F * std::cos(turn), from.y - 0.4F * std::sin(turn));
        second = std::min(second, std::max(first, away));
        if (away < first) first = away, found = cell;
    });
    return {(second - first) / 2, found};
}

// How soon a number grows beyond all bounds when it is squared again and again.
inline Vec3 escape(std::complex<float> z, std::complex<float> step) {
    constexpr int kMost = 64;
    for (int i = 0; i < kMost; ++i) {
        z = z * z + step;
        if (std::norm(z) > 16)
            return saturate(shiftHue({1, 0.4F, 0.1F}, float(i) / kMost)) * std::sqrt(float(i + 1) / kMost);
    }
    return {};
}

} // namespace Lumora::Render
