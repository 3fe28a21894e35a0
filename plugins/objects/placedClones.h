// Clones that keep others away, sorted into cells: each new one asks only those around it.
#pragma once

#include "c4d.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <unordered_map>
#include <vector>

class PlacedClones {
public:
    struct Placed {
        Vector position;
        Int32 face;
    };
    explicit PlacedClones(Float usualDistance) : cellSize(4 * usualDistance) {}
    void add(const Placed& clone) { cells[keyOf(cellOf(clone.position))].push_back(clone); }
    // Whether one of those within a distance has something.
    template <class Has>
    Bool anyNear(const Vector& position, Float distance, const Has& has) const {
        const auto hasNear = [&](const std::vector<Placed>& cell) {
            return std::ranges::any_of(cell, [&](const Placed& each) {
                return (each.position - position).GetLength() < distance && has(each);
            });
        };
        const Vector low = cellOf(position - Vector(distance)), high = cellOf(position + Vector(distance)),
                     counts = high - low + Vector(1);
        if (counts.x * counts.y * counts.z > Float(cells.size()))
            return std::ranges::any_of(cells, [&](const auto& cell) { return hasNear(cell.second); });
        for (Float x = low.x; x <= high.x; ++x)
            for (Float y = low.y; y <= high.y; ++y)
                for (Float z = low.z; z <= high.z; ++z)
                    if (const auto cell = cells.find(keyOf({x, y, z})); cell != cells.end() && hasNear(cell->second))
                        return true;
        return false;
    }

private:
    Vector cellOf(const Vector& position) const {
        constexpr Float kFarthest = 1e15; // beyond, numbers no longer count by one
        const auto cell = [&](Float at) { return std::clamp(std::floor(at / cellSize), -kFarthest, kFarthest); };
        return {cell(position.x), cell(position.y), cell(position.z)};
    }
    // Two cells far apart may share a key, which only costs time.
    static std::uint64_t keyOf(const Vector& cell) {
        constexpr std::uint64_t kOdd = 0x9E3779B97F4A7C15;
        const std::hash<Float> hash;
        return (hash(cell.x) * kOdd + hash(cell.y)) * kOdd + hash(cell.z);
    }

    Float cellSize;
    std::unordered_map<std::uint64_t, std::vector<Placed>> cells;
};
