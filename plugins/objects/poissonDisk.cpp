#include "plugins/objects/poissonDisk.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

namespace {

// A part of space with the points thrown into it; those that stay come first.
struct Cell {
    Int64 place = 0;
    std::size_t first = 0, count = 0, accepted = 0;
};

class Grid {
public:
    Grid(const std::vector<PoissonPoint>& points, Float radius) {
        lowest = points.front().position;
        Vector highest = lowest;
        for (const PoissonPoint& point : points) {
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
    // The middle cells of the nine rows around a cell, lowest first.
    std::array<Int64, 9> rowsAround(Int64 cell) const {
        std::array<Int64, 9> rows;
        for (Int64 z = -1, i = 0; z <= 1; ++z)
            for (Int64 y = -1; y <= 1; ++y) rows[std::size_t(i++)] = cell + counts[0] * (y + counts[1] * z);
        return rows;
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
std::vector<PoissonPoint> throwPoints(const PoissonSurface& surface, Int32 seed, Int32 count, Float& total) {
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
    std::vector<PoissonPoint> points(std::size_t(std::max(count, 0)));
    for (PoissonPoint& point : points) {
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

// Orders the points by their cells, and those of one as they were thrown.
std::vector<Cell> sortIntoCells(const Grid& grid, std::vector<PoissonPoint>& points) {
    std::vector<std::pair<Int64, std::size_t>> order(points.size());
    for (std::size_t i = 0; i < points.size(); ++i) order[i] = {grid.cellOf(points[i].position), i};
    std::ranges::sort(order);
    std::vector<PoissonPoint> sorted;
    sorted.reserve(points.size());
    std::vector<Cell> cells;
    for (const auto& [place, point] : order) {
        if (cells.empty() || cells.back().place != place) cells.push_back({place, sorted.size()});
        ++cells.back().count;
        sorted.push_back(points[point]);
    }
    points = std::move(sorted);
    return cells;
}

} // namespace

std::vector<PoissonPoint> spreadPoints(const PoissonSurface& surface, Int32 seed, Int32 tries, Int32 wanted,
                                       Float radius, ScatterWork& work) {
    constexpr std::size_t kPasses = 5; // points that a cell may offer
    constexpr Float32 kPacking = 0.75F;
    Float area = 0;
    std::vector<PoissonPoint> thrown = throwPoints(surface, seed, tries, area);
    if (thrown.empty()) return {};
    // Without a wanted number it has no end, and the first point keeps all others out.
    if (radius <= 0) radius = kPacking * std::sqrt(Float32(area) / Float32(std::max(wanted, 0)));

    const Grid grid(thrown, radius);
    std::vector<Cell> cells = sortIntoCells(grid, thrown);
    for (std::size_t pass = 0; pass < kPasses; ++pass) {
        std::array<std::size_t, 9> rows{}; // where those around begin: as the cells come in order, they only move on
        for (std::size_t at = 0; Cell & cell : cells) {
            work.goOn(Float64(pass * cells.size() + at++), Float64(kPasses * cells.size()));
            const std::array<Int64, 9> around = grid.rowsAround(cell.place);
            for (std::size_t i = 0; i < rows.size(); ++i)
                while (rows[i] < cells.size() && cells[rows[i]].place < around[i] - 1) ++rows[i];
            if (cell.count <= pass) continue;
            PoissonPoint& candidate = thrown[cell.first + pass];
            const auto isFreeOf = [&](const Cell& other) {
                const auto first = thrown.begin() + std::ptrdiff_t(other.first);
                return std::none_of(first, first + std::ptrdiff_t(other.accepted), [&](const PoissonPoint& point) {
                    return squaredDistance(candidate, point) < radius * radius;
                });
            };
            Bool isFree = true;
            for (std::size_t i = 0; i < rows.size(); ++i)
                for (std::size_t k = rows[i]; isFree && k < cells.size() && cells[k].place <= around[i] + 1; ++k)
                    isFree = isFreeOf(cells[k]);
            if (isFree) std::swap(candidate, thrown[cell.first + cell.accepted++]);
        }
    }
    std::size_t accepted = 0;
    for (const Cell& cell : cells)
        for (std::size_t i = 0; i < cell.accepted; ++i) thrown[accepted++] = thrown[cell.first + i];
    thrown.resize(accepted);
    return thrown;
}
