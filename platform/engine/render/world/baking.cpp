#include "render/world/baking.h"

namespace Lumora::Render {

BakingMap::BakingMap(const World& world, const BakingOptions& options, int width, int height)
    : world(world), options(options), width(width), height(height), cells(std::size_t(width) * height) {
    if (options.corner.x == 0 && options.corner.y == 0 && options.size.x == 1 && options.size.y == 1) showAllTiles();
    eachTriangle([&](std::size_t i, const Shape& shape, std::uint32_t t) { addTriangle({std::int32_t(i), t}, shape); });
    markEdges();
    for (int i = 0; i < options.padding; ++i) pad();
}

template <class F>
void BakingMap::eachTriangle(F f) const {
    for (std::size_t i = 0; i < world.instances.size(); ++i) {
        const Look& look = world.looks[world.instances[i].look];
        if (look.layer.bakingGroup != options.group) continue;
        for (std::uint32_t t = 0; t < look.shape->triangleCount(); ++t) f(i, *look.shape, t);
    }
}

Vec2 BakingMap::uvOf(const Shape& shape, std::uint32_t triangle, int corner) const {
    Point p;
    shape.complete(shape.hitOn(triangle, corner == 1, corner == 2), true, p);
    const Vec3 uv = options.uvSet > 1 ? p.cloneUv : p.uvw;
    return {uv.x, uv.y};
}

// Coordinates that repeat a texture lie on many tiles.
void BakingMap::showAllTiles() {
    constexpr float kFar = 1e9F, kRounding = 1e-3F;
    Vec2 low{kFar, kFar}, high{-kFar, -kFar};
    eachTriangle([&](std::size_t, const Shape& shape, std::uint32_t t) {
        for (int i = 0; i < 3; ++i) {
            const Vec2 uv = uvOf(shape, t, i);
            low = {std::min(low.x, std::floor(uv.x + kRounding)), std::min(low.y, std::floor(uv.y + kRounding))};
            high = {std::max(high.x, std::ceil(uv.x - kRounding)), std::max(high.y, std::ceil(uv.y - kRounding))};
        }
    });
    if (low.x >= high.x || low.y >= high.y) return;
    options.corner = low;
    options.size = {high.x - low.x, high.y - low.y};
}

template <class F>
void BakingMap::besides(int x, int y, const std::vector<Cell>& cells, F f) const {
    for (const auto& [u, v] : {std::pair{x - 1, y}, {x + 1, y}, {x, y - 1}, {x, y + 1}})
        if (u >= 0 && v >= 0 && u < width && v < height)
            if (const std::size_t i = std::size_t(v) * width + u; cells[i].instance >= 0) f(i);
}

Vec2 BakingMap::Piece::barycentric(Vec2 pixel) const {
    const Vec2 way{pixel.x - corner.x, pixel.y - corner.y};
    const float area = a.x * b.y - a.y * b.x;
    if (area == 0) return {-1, -1};
    return {(way.x * b.y - way.y * b.x) / area, (a.x * way.y - a.y * way.x) / area};
}

BakingMap::Piece BakingMap::pieceOf(const Shape& shape, std::uint32_t triangle) const {
    Vec2 at[3];
    for (int i = 0; i < 3; ++i) {
        const Vec2 uv = uvOf(shape, triangle, i);
        const float u = (uv.x - options.corner.x) / (options.size.x == 0 ? 1 : options.size.x),
                    v = (uv.y - options.corner.y) / (options.size.y == 0 ? 1 : options.size.y);
        at[i] = {u * float(width), (1 - v) * float(height)};
    }
    return {at[0], {at[1].x - at[0].x, at[1].y - at[0].y}, {at[2].x - at[0].x, at[2].y - at[0].y}};
}

void BakingMap::addTriangle(Cell cell, const Shape& shape) {
    const Piece piece = pieceOf(shape, cell.triangle);
    const auto range = [](float from, float a, float b, int size) {
        const float low = from + std::min({0.F, a, b}), high = from + std::max({0.F, a, b});
        return std::pair{int(std::clamp(low, 0.F, float(size))), int(std::clamp(high + 1, 0.F, float(size)))};
    };
    const auto [left, right] = range(piece.corner.x, piece.a.x, piece.b.x, width);
    const auto [top, bottom] = range(piece.corner.y, piece.a.y, piece.b.y, height);
    for (int y = top; y < bottom; ++y)
        for (int x = left; x < right; ++x) {
            const Vec2 at = piece.barycentric({float(x) + 0.5F, float(y) + 0.5F});
            if (at.x >= 0 && at.y >= 0 && at.x + at.y <= 1) cells[std::size_t(y) * width + x] = cell;
        }
}

void BakingMap::markEdges() {
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            Cell& cell = cells[std::size_t(y) * width + x];
            int same = 0;
            besides(x, y, cells, [&](std::size_t i) { same += cells[i].instance == cell.instance; });
            cell.edge = same < 4;
        }
}

void BakingMap::pad() {
    const std::vector<Cell> before = cells;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (Cell& cell = cells[std::size_t(y) * width + x]; cell.instance < 0)
                besides(x, y, before, [&](std::size_t i) { cell = before[i]; });
}

void BakingMap::cleanEdges(std::vector<float>& picture) const {
    if (options.edgeNoise <= 0) return;
    const std::vector<float> before = picture;
    const auto light = [&](std::size_t i) { return Vec3{before[4 * i], before[4 * i + 1], before[4 * i + 2]}; };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const std::size_t i = std::size_t(y) * width + x;
            if (cells[i].instance < 0 || !cells[i].edge) continue;
            Vec3 sum;
            int count = 0;
            besides(x, y, cells, [&](std::size_t beside) {
                sum += light(beside);
                ++count;
            });
            const float here = luminance(light(i)) * float(count), there = luminance(sum);
            if (count && (here < there * options.edgeNoise || here * options.edgeNoise > there))
                for (int c = 0; c < 3; ++c) picture[4 * i + c] = sum[c] / float(count);
        }
}

bool BakingMap::find(Vec2 pixel, float time, Vec3& position, Vec3& normal) const {
    const int x = std::clamp(int(pixel.x), 0, width - 1), y = std::clamp(int(pixel.y), 0, height - 1);
    const Cell& cell = cells[std::size_t(y) * width + x];
    if (cell.instance < 0) return false;
    const Instance& instance = world.instances[cell.instance];
    const Shape& shape = *world.looks[instance.look].shape;
    Vec2 at = pieceOf(shape, cell.triangle).barycentric(pixel);
    if (at.x < 0 || at.y < 0 || at.x + at.y > 1) { // the nearest edge, a little inside: rays miss the very edge
        constexpr float kInside = 1e-3F;
        at = {std::max(0.F, at.x), std::max(0.F, at.y)};
        const float shrink = (1 - 3 * kInside) / std::max(1.F, at.x + at.y);
        at = {kInside + at.x * shrink, kInside + at.y * shrink};
    }
    Vec3 c[3];
    shape.triangleCorners(cell.triangle, c);
    const Affine toWorld = world.toWorld(instance, time);
    position = toWorld.point(c[0] + (c[1] - c[0]) * at.x + (c[2] - c[0]) * at.y);
    normal = normalize(toWorld.inverse().transposed(cross(c[1] - c[0], c[2] - c[0])));
    return true;
}

} // namespace Lumora::Render
