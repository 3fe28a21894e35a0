// Surfaces spread out by their texture coordinates: which place of the scene each pixel of a baked picture shows.
#pragma once

#include "render/world/world.h"

namespace Lumora::Render {

struct BakingOptions {
    int group = -1;      // whose objects are shown; -1: nothing is baked
    int padding = 0;     // pixels around each piece that show its edge
    float edgeNoise = 0; // how much edges are cleaned, up to 1
    int uvSet = 1;       // texture coordinates by which surfaces are spread out
    Vec2 corner;         // the part of them that fills the picture; with these start values all that is in use
    Vec2 size{1, 1};
};

class BakingMap {
public:
    BakingMap(const World& world, const BakingOptions& options, int width, int height); // the world lives longer
    // False where no surface lies.
    bool find(Vec2 pixel, float time, Vec3& position, Vec3& normal) const;
    // Pixels at the edges of pieces that are far darker or brighter than those beside them become like these.
    void cleanEdges(std::vector<float>& picture) const;

private:
    struct Cell {
        std::int32_t instance = -1; // none
        std::uint32_t triangle = 0;
        bool edge = false; // beside another object, or none
    };
    // On the picture: a corner, and the ways to the two others.
    struct Piece {
        Vec2 corner, a, b;
        Vec2 barycentric(Vec2 pixel) const;
    };
    // Calls f(instance, shape, triangle) for all that is baked.
    template <class F>
    void eachTriangle(F f) const;
    Vec2 uvOf(const Shape& shape, std::uint32_t triangle, int corner) const;
    void showAllTiles();
    Piece pieceOf(const Shape& shape, std::uint32_t triangle) const;
    void addTriangle(Cell cell, const Shape& shape);
    void markEdges();
    void pad();
    // Calls f(i) for each of the four pixels beside one that shows a surface.
    template <class F>
    void besides(int x, int y, const std::vector<Cell>& cells, F f) const;

    const World& world;
    BakingOptions options;
    int width, height;
    std::vector<Cell> cells;
};

} // namespace Lumora::Render
