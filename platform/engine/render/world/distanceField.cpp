#include "render/world/distanceField.h"

#include "render/workers.h"
#include "render/world/nodeBuilder.h"

namespace Lumora::Render {

namespace {

constexpr int kCoarse = 32, kFine = 96; // cells along the longest side
constexpr int kBlock = 8;               // cells that are looked at together

// Distances at the corners of cells.
struct Grid {
    Vec3 low, step;
    int x, y, z; // cells
    std::vector<float> values;

    Grid(Vec3 low, Vec3 high, int most) : low(low) {
        const Vec3 size = high - low;
        const float cell = maximum(size) / float(most);
        const auto count = [&](float length) { return std::max(1, int(std::ceil(length / cell - 1e-3F))); };
        x = count(size.x);
        y = count(size.y);
        z = count(size.z);
        step = size / Vec3{float(x), float(y), float(z)};
        values.resize(std::size_t(x + 1) * std::size_t(y + 1) * std::size_t(z + 1));
    }
    std::size_t index(int i, int j, int k) const {
        return (std::size_t(k) * std::size_t(y + 1) + std::size_t(j)) * std::size_t(x + 1) + std::size_t(i);
    }
    Vec3 at(int i, int j, int k) const { return low + step * Vec3{float(i), float(j), float(k)}; }

    // Blocks that are further from the surface than they are wide get one value.
    void fill(const Distance& distance) {
        const auto blocks = [](int cells) { return cells / kBlock + 1; };
        const int across = blocks(x), deep = blocks(y);
        const float reach = 0.75F * kBlock * length(step);
        inParallel(across * deep * blocks(z), [&](int block) {
            const int i0 = block % across * kBlock, j0 = block / across % deep * kBlock,
                      k0 = block / across / deep * kBlock;
            const float middle = distance(at(i0, j0, k0) + step * (0.5F * kBlock));
            const bool far = std::abs(middle) > reach;
            for (int k = k0; k < std::min(k0 + kBlock, z + 1); ++k)
                for (int j = j0; j < std::min(j0 + kBlock, y + 1); ++j)
                    for (int i = i0; i < std::min(i0 + kBlock, x + 1); ++i)
                        values[index(i, j, k)] = far ? middle : distance(at(i, j, k));
        });
    }
};

Vec3 slope(const Distance& distance, Vec3 p, float h) {
    return Vec3{distance(p + Vec3{h, 0, 0}) - distance(p - Vec3{h, 0, 0}),
                distance(p + Vec3{0, h, 0}) - distance(p - Vec3{0, h, 0}),
                distance(p + Vec3{0, 0, h}) - distance(p - Vec3{0, 0, h})} /
           (2 * h);
}

// Where the surface is, roughly: a fine grid over an empty room would be a waste.
bool narrow(const Distance& distance, Vec3& low, Vec3& high) {
    Grid grid(low, high, kCoarse);
    grid.fill(distance);
    const float reach = length(grid.step);
    Vec3 from{kFar}, to{-kFar};
    for (int k = 0; k <= grid.z; ++k)
        for (int j = 0; j <= grid.y; ++j)
            for (int i = 0; i <= grid.x; ++i) {
                if (std::abs(grid.values[grid.index(i, j, k)]) > reach) continue;
                const Vec3 p = grid.at(i, j, k);
                for (int axis = 0; axis < 3; ++axis) {
                    from[axis] = std::min(from[axis], p[axis]);
                    to[axis] = std::max(to[axis], p[axis]);
                }
            }
    if (from.x > to.x) return false;
    low = from - grid.step;
    high = to + grid.step;
    return true;
}

} // namespace

// One point in each cell that the surface crosses, one face for each edge.
NodeRef meshOf(const Distance& given, Vec3 size) {
    const Vec3 half = each(size, [](float v) { return std::clamp(std::abs(v) / 2, 1e-4F, 1e6F); });
    const Distance distance = [&](Vec3 p) {
        const float d = given(p);
        const Vec3 out = each(p, [](float v) { return std::abs(v); }) - half;
        return std::max(std::isfinite(d) ? d : kFar, std::max({out.x, out.y, out.z}));
    };
    Vec3 low = half * -1.01F, high = half * 1.01F;
    if (!narrow(distance, low, high)) return nullptr;
    Grid grid(low, high, kFine);
    grid.fill(distance);

    std::vector<std::int32_t> pointOf(grid.values.size(), -1);
    std::vector<Vec3> points;
    for (int k = 0; k < grid.z; ++k)
        for (int j = 0; j < grid.y; ++j)
            for (int i = 0; i < grid.x; ++i) {
                float corner[8];
                int inside = 0;
                for (int c = 0; c < 8; ++c) {
                    corner[c] = grid.values[grid.index(i + (c & 1), j + (c >> 1 & 1), k + (c >> 2))];
                    inside += corner[c] < 0;
                }
                if (inside == 0 || inside == 8) continue;
                Vec3 sum;
                int crossed = 0;
                for (int c = 0; c < 8; ++c)
                    for (int axis = 0; axis < 3; ++axis) {
                        const int other = c | 1 << axis;
                        if (other == c || (corner[c] < 0) == (corner[other] < 0)) continue;
                        Vec3 p{float(c & 1), float(c >> 1 & 1), float(c >> 2)};
                        p[axis] = corner[c] / (corner[c] - corner[other]);
                        sum += p;
                        ++crossed;
                    }
                pointOf[grid.index(i, j, k)] = std::int32_t(points.size());
                points.push_back(grid.at(i, j, k) + grid.step * (sum / float(crossed)));
            }
    if (points.empty()) return nullptr;

    std::vector<float> places(points.size() * 3), normals(points.size() * 3);
    const float h = 0.1F * std::min({grid.step.x, grid.step.y, grid.step.z});
    constexpr int kTogether = 256;
    inParallel(int(points.size()) / kTogether + 1, [&](int part) {
        for (std::size_t i = std::size_t(part) * kTogether;
             i < std::min(points.size(), std::size_t(part + 1) * kTogether); ++i) {
            Vec3 p = points[i], n = slope(distance, p, h);
            // Onto the surface itself, when that is near.
            const float square = dot(n, n), way = square > 0 ? distance(p) / square : 0;
            if (std::abs(way) * std::sqrt(square) < 0.5F * length(grid.step)) p = p - n * way;
            n = normalize(n);
            for (int axis = 0; axis < 3; ++axis) {
                places[3 * i + std::size_t(axis)] = p[axis];
                normals[3 * i + std::size_t(axis)] = n[axis];
            }
        }
    });

    std::vector<std::int32_t> corners;
    const int strides[] = {int(grid.index(1, 0, 0)), int(grid.index(0, 1, 0)), int(grid.index(0, 0, 1))};
    for (int k = 0; k < grid.z; ++k)
        for (int j = 0; j < grid.y; ++j)
            for (int i = 0; i < grid.x; ++i)
                for (int axis = 0; axis < 3; ++axis) {
                    const int place[] = {i, j, k}, u = (axis + 1) % 3, v = (axis + 2) % 3;
                    const int here = int(grid.index(i, j, k));
                    const bool inside = grid.values[std::size_t(here)] < 0;
                    if (place[u] == 0 || place[v] == 0 ||
                        inside == (grid.values[std::size_t(here + strides[axis])] < 0))
                        continue;
                    const int cells[] = {here, here - strides[u], here - strides[u] - strides[v], here - strides[v]};
                    for (int c = 0; c < 4; ++c) corners.push_back(pointOf[std::size_t(cells[inside ? c : 3 - c])]);
                }
    // Normals run against the points.
    std::vector<std::int32_t> back = corners;
    for (std::size_t i = 0; i < back.size(); i += 4)
        std::reverse(back.begin() + std::ptrdiff_t(i), back.begin() + std::ptrdiff_t(i) + 4);
    return NodeBuilder(NodeType::mesh)
        .set(Attribute::points, attributeData(std::move(places), 3))
        .set(Attribute::normals, attributeData(std::move(normals), 3))
        .set(Attribute::verticesPerPolygon, attributeData(std::vector<std::int32_t>(back.size() / 4, 4)))
        .set(Attribute::normalIndices, attributeData(std::move(back)))
        .set(Attribute::pointIndices, attributeData(std::move(corners)));
}

} // namespace Lumora::Render
