// Surfaces spread out by their texture coordinates: which place of the scene each pixel of a baked picture shows.
#pragma once

#include "render/world/world.h"

namespace Lumora::Render {

class BakingMap {
public:
    // Of a world that lives longer. `padding` pixels around each piece show its edge.
    BakingMap(const World& world, int group, int width, int height, int padding);
    // False where no surface lies.
    bool find(Vec2 pixel, float time, Vec3& position, Vec3& normal) const;

private:
    struct Cell {
        std::int32_t instance = -1; // none
        std::uint32_t triangle = 0;
    };
    // On the picture: a corner, and the ways to the two others.
    struct Piece {
        Vec2 corner, a, b;
        Vec2 barycentric(Vec2 pixel) const;
    };
    Piece pieceOf(const Shape& shape, std::uint32_t triangle) const;
    void addTriangle(Cell cell, const Shape& shape);
    void pad();

    const World& world;
    int width, height;
    std::vector<Cell> cells;
};

} // namespace Lumora::Render
