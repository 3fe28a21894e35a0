// Collects samples for all passes and gives them out as pictures, also while more arrive.
#pragma once

#include "render/film/passes.h"
#include "render/renderer.h"
#include "render/workers.h"

#include <mutex>

namespace Lumora::Render {

class Film {
public:
    static constexpr int kTile = 32;

    Film(int width, int height, std::vector<Pass> passes);

    int width() const { return columns; }
    int height() const { return rows; }
    int tileCount() const { return int(tileLocks.size()); }
    const std::vector<Pass>& passes() const { return requested; }
    int indexOf(int pass) const; // -1: not there
    std::size_t bytes() const;

    // A rectangle of pixels; the last ones are outside.
    struct Area {
        int x0 = 0, y0 = 0, x1 = 0, y1 = 0;
        bool operator==(const Area&) const = default;
    };
    Area tile(int index) const;
    static bool has(const Area& area, int x, int y) {
        return x >= area.x0 && x < area.x1 && y >= area.y0 && y < area.y1;
    }

    // One sample for each pixel of a tile that `taken` marks: four numbers a pass, pass after pass within a pixel.
    void add(int tile, const std::vector<float>& values, const std::vector<std::uint8_t>& taken, bool beauty,
             bool info);

    // Takes over what an earlier film has outside of an area. False: that one is of another size, or lacks a pass.
    bool keepOutside(const Area& area, const Film& old);

    void limit(const Area& area) { wanted = area; } // what lies outside stays empty

    // Means, RGBA. Pixels without a sample take that of the block that they belong to.
    std::vector<float> read(int index) const;
    std::vector<float> readMatte(int index) const; // the two strongest: id, coverage, id, coverage
    DeepPicture readDeep() const;

private:
    struct Matte {
        std::uint32_t id[4];
        float weight[4];
    };
    struct Thing { // that a part of a pixel's samples met first
        float nearest = 0, farthest = 0, samples = 0;
        Vec3 light;
    };
    void addThing(const Pass& pass, std::size_t pixel, float distance, Vec3 light, float cover); // fire covers nothing
    const std::vector<std::uint32_t>& counts(int index) const {
        return requested[index].isInfo() ? infoCounts : beautyCounts;
    }
    template <class F>
    void eachTile(F f) const;

    int columns, rows, tilesAcross;
    Area wanted{0, 0, columns, rows};
    std::vector<Pass> requested;
    std::vector<std::vector<float>> sums;
    std::vector<std::vector<Matte>> mattes;
    std::vector<std::vector<Thing>> things;              // by pixel; empty without a deep image
    std::vector<std::uint32_t> beautyCounts, infoCounts; // by pixel
    mutable std::vector<std::mutex> tileLocks;
};

std::uint32_t matteNumber(std::uint32_t id); // an id travels as a float: its bits must make a number

} // namespace Lumora::Render
