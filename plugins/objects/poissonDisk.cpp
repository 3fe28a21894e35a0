#include "plugins/objects/poissonDisk.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <unordered_map>

namespace {

struct Thrown : PoissonPoint {
    Int64 cell = 0;
};

class Grid {
public:
    Grid(const std::vector<Thrown>& points, Float radius) {
        lowest = points.front().position;
        Vector highest = lowest;
        for (const Thrown& point : points) {
            const Vector& p = point.position;
            lowest = {std::min(lowest.x, p.x), std::min(lowest.y, p.y), std::min(lowest.z, p.z)};
            highest = {std::max(highest.x, p.x), std::max(highest.y, p.y), std::max(highest.z, p.z)};
        }
        const Vector extent = highest - lowest;
        const Float extents[] = {extent.x, extent.y, extent.z};
        for (std::size_t i = 0; i < 3; ++i) {
            counts[i] = Int64(std::clamp(std::nearbyint(extents[i] / radius), 1.0, kMost));
            sizes[i] = extents[i] / Float(counts[i]);
        }
    }
    Int64 cellOf(const Vector& point) const {
        const Float at[] = {point.x - lowest.x, point.y - lowest.y, point.z - lowest.z};
        Int64 place[3];
        for (std::size_t i = 0; i < 3; ++i) place[i] = sizes[i] > 0 ? Int64(at[i] / sizes[i]) : 0;
        return place[0] + counts[0] * (place[1] + counts[1] * place[2]);
    }
    template <class Visit>
    void visitAround(Int64 cell, const Visit& visit) const {
        for (Int64 z = -1; z <= 1; ++z)
            for (Int64 y = -1; y <= 1; ++y)
                for (Int64 x = -1; x <= 1; ++x) visit(cell + x + counts[0] * (y + counts[1] * z));
    }

private:
    static constexpr Float kMost = 1 << 20; // cells along an axis
    Vector lowest;
    Int64 counts[3];
    Float sizes[3];
};

// Along the surface, as the normals let it be guessed.
Float squaredDistance(const PoissonPoint& a, const PoissonPoint& b) {
    constexpr Float kSame = 0.0001;
    const Vector way = a.position - b.position;
    const Float squared = Dot(way, way);
    if (squared == 0) return 0;
    const Vector direction = way / std::sqrt(squared);
    const Float first = std::clamp(Dot(direction, b.normal), -1.0, 1.0);
    const Float second = std::clamp(Dot(direction, a.normal), -1.0, 1.0);
    if (std::abs(first - second) <= kSame) return squared;
    return squared * (std::asin(first) - std::asin(second)) / (first - second);
}

// Larger triangles get more of them.
std::vector<Thrown> throwPoints(const PoissonSurface& surface, Int32 seed, Int32 count, Float& total) {
    const std::size_t triangles = surface.triangles.size() / 3;
    const auto corner = [&](std::size_t triangle, std::size_t i) {
        return std::size_t(surface.triangles[triangle * 3 + i]);
    };
    std::vector<Float> before(triangles); // the area of those before it
    total = 0;
    for (std::size_t i = 0; i < triangles; ++i) {
        before[i] = total;
        const Vector& a = surface.positions[corner(i, 0)];
        total += Cross(surface.positions[corner(i, 1)] - a, surface.positions[corner(i, 2)] - a).GetLength() / 2;
    }
    if (!(total > 0)) return {};
    std::ranlux48_base engine{std::uint64_t(std::int64_t(seed))};
    const auto next = [&] {
        constexpr Float32 kUnit = 0x1p-48F;
        return Float(Float32(engine()) * kUnit);
    };
    std::vector<Thrown> points(std::size_t(std::max(count, 0)));
    for (Thrown& point : points) {
        const Float at = Float32(next()) * Float32(total), side = std::sqrt(next()), part = next();
        const auto triangle = std::size_t(std::ranges::upper_bound(before, at) - before.begin()) - 1;
        const Float shares[] = {1 - side, side * (1 - part), side * part};
        for (std::size_t i = 0; i < 3; ++i) {
            const std::size_t from = corner(triangle, i);
            point.position += surface.positions[from] * shares[i];
            point.uvw += surface.uvws[from] * shares[i];
            point.normal += surface.normals[from] * shares[i];
        }
        if (const Float length = point.normal.GetLength(); length > 0) point.normal /= length;
    }
    return points;
}

} // namespace

std::vector<PoissonPoint> spreadPoints(const PoissonSurface& surface, Int32 seed, Int32 tries, Int32 wanted,
                                       Float radius) {
    constexpr std::size_t kPasses = 5; // points that a cell may offer
    constexpr Float32 kPacking = 0.75F;
    Float area = 0;
    std::vector<Thrown> thrown = throwPoints(surface, seed, tries, area);
    if (thrown.empty()) return {};
    if (radius <= 0) radius = kPacking * std::sqrt(Float32(area) / Float32(std::max(wanted, 1)));

    struct Cell {
        std::size_t first = 0, count = 0;
        std::vector<PoissonPoint> accepted;
    };
    const Grid grid(thrown, radius);
    for (Thrown& point : thrown) point.cell = grid.cellOf(point.position);
    std::ranges::stable_sort(thrown, {}, &Thrown::cell);
    std::unordered_map<Int64, Cell> cells;
    std::vector<Int64> order;
    for (std::size_t i = 0; i < thrown.size(); ++i) {
        Cell& cell = cells[thrown[i].cell];
        if (cell.count++ > 0) continue;
        cell.first = i;
        order.push_back(thrown[i].cell);
    }
    for (std::size_t pass = 0; pass < kPasses; ++pass)
        for (const Int64 id : order) {
            Cell& cell = cells[id];
            if (cell.count <= pass) continue;
            const Thrown& candidate = thrown[cell.first + pass];
            Bool isFree = true;
            grid.visitAround(id, [&](Int64 other) {
                const auto found = cells.find(other);
                if (!isFree || found == cells.end()) return;
                isFree = std::ranges::none_of(found->second.accepted, [&](const PoissonPoint& point) {
                    return squaredDistance(candidate, point) < radius * radius;
                });
            });
            if (isFree) cell.accepted.push_back(candidate);
        }
    std::vector<PoissonPoint> points;
    for (const Int64 id : order) points.insert(points.end(), cells[id].accepted.begin(), cells[id].accepted.end());
    return points;
}
