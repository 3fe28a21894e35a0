// Pixels of image textures, read from a file or handed over in memory.
#pragma once

#include "render/shading/values.h"

#include <array>
#include <memory>
#include <mutex>
#include <set>

namespace Lumora::Render {

struct Texel {
    Vec3 color;
    float alpha = 1;
};

enum class Repeat { wrap, black, white, clamp, mirror };
struct Borders {
    Repeat u = Repeat::wrap, v = Repeat::wrap;

    constexpr Borders() = default;
    constexpr Borders(Repeat both) : u(both), v(both) {}
    constexpr Borders(Repeat u, Repeat v) : u(u), v(v) {}
};

class Image {
public:
    // How the stored values were encoded; the last two are linear with other primaries.
    // `automatic`: as a screen's when stored in whole numbers.
    enum class Curve { none, sRgb, gamma, aces20651, acesCg, automatic };

    // Null when the node has neither pixels nor a readable file. Image tiles have several files.
    static std::shared_ptr<const Image> load(const NodeState& node, Curve curve, float gamma, std::size_t file = 0);

    Texel at(float u, float v, Borders borders = {}) const; // v = 0 is the lower edge
    Texel pixel(int column, int row) const;                 // row 0 is the lowest
    int width() const { return columns; }
    int height() const { return rows; }
    std::size_t bytes() const { return small.size() + large.size() * sizeof(float); }
    bool isFloat() const { return !large.empty(); }
    bool isGrey() const { return channels < 3; }
    bool hasAlpha() const { return channels % 2 == 0; }
    // A lamp's measured light: columns are turns around its axis, rows go from its back (lowest) to where it shines.
    bool isPhotometric() const { return photometric; }

private:
    bool read(const std::string& path);
    bool readPhotometric(const std::string& path);

    int columns = 0, rows = 0, channels = 4;
    bool topFirst = false, photometric = false, fractions = false;
    std::vector<std::uint8_t> small; // one of the two is filled
    std::vector<float> large;
    std::array<float, 256> linear{}; // of the 8-bit values
    Curve curve = Curve::none;
    float gamma = 1;
};

float sRgbToLinear(float v);
float linearToSRgb(float v);

constexpr float kScreenGamma = 2.2F;
Image::Curve curveOf(int colorSpace);                  // by the number that nodes have for it
Vec3 decoded(Vec3 v, Image::Curve curve, float gamma); // to our linear colours

// Which pixel stands for one beyond the edge.
int wrapped(int i, int size, Repeat repeat);

// What lies between the four pixels around a place. `pixel` gives one by its column and row.
template <class Pixel>
Texel between(float u, float v, int columns, int rows, Borders borders, const Pixel& pixel) {
    for (const auto& [at, repeat] : {std::pair{u, borders.u}, {v, borders.v}})
        if ((repeat == Repeat::black || repeat == Repeat::white) && (at < 0 || at > 1))
            return {Vec3{repeat == Repeat::white ? 1.F : 0.F}, 0};
    if (!std::isfinite(u + v) || std::abs(u) > 1e6F || std::abs(v) > 1e6F) u = v = 0;
    const float x = u * float(columns) - 0.5F, y = v * float(rows) - 0.5F, x0 = std::floor(x), y0 = std::floor(y);
    Texel result{{}, 0};
    for (int i = 0; i < 4; ++i) {
        const int dx = i & 1, dy = i >> 1;
        const float weight = (dx ? x - x0 : 1 - x + x0) * (dy ? y - y0 : 1 - y + y0);
        if (weight == 0) continue;
        const Texel t = pixel(wrapped(int(x0) + dx, columns, borders.u), wrapped(int(y0) + dy, rows, borders.v));
        result.color += t.color * weight;
        result.alpha += t.alpha * weight;
    }
    return result;
}

// Images stay as long as the attributes that they were made from. Nodes that name the same file share what was read.
class ImageCache {
public:
    std::shared_ptr<const Image> get(const NodeState& node, Image::Curve curve, float gamma, std::size_t file = 0);
    void dropUnused(); // what no texture holds any more
    std::array<std::uint32_t, 4> countByFormat() const;
    std::size_t bytes() const;

private:
    struct FileState {
        std::string path; // empty: no file
        std::uint64_t number = 0;
        std::int64_t size = 0, seconds = 0, nanoseconds = 0; // of its last change: copies may bring an old date along
        friend bool operator==(const FileState&, const FileState&) = default;
    };
    struct Entry {
        std::vector<AttributeRef> source;
        Image::Curve curve;
        float gamma;
        std::size_t file;
        FileState read;
        std::shared_ptr<const Image> image;
    };
    static FileState stateOf(const NodeState& node, std::size_t file);
    std::set<const Image*> distinct() const;

    mutable std::mutex mutex;
    std::vector<Entry> entries;
};

} // namespace Lumora::Render
