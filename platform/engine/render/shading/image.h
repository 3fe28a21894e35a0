// Pixels of image textures, read from a file or handed over in memory.
#pragma once

#include "render/shading/values.h"

#include <array>
#include <memory>
#include <mutex>

namespace Lumora::Render {

struct Texel {
    Vec3 color;
    float alpha = 1;
};

enum class Repeat { wrap, black, white, clamp, mirror };

class Image {
public:
    // How the stored values were encoded; the last two are linear with other primaries.
    // `automatic`: as a screen's when stored in whole numbers.
    enum class Curve { none, sRgb, gamma, aces20651, acesCg, automatic };

    // Null when the node has neither pixels nor a readable file. Image tiles have several files.
    static std::shared_ptr<const Image> load(const NodeState& node, Curve curve, float gamma, std::size_t file = 0);

    Texel at(float u, float v, Repeat repeat = Repeat::wrap) const; // v = 0 is the lower edge
    Texel pixel(int column, int row) const;                         // row 0 is the lowest
    int width() const { return columns; }
    int height() const { return rows; }
    std::size_t bytes() const { return small.size() + large.size() * sizeof(float); }
    bool isFloat() const { return !large.empty(); }
    bool isGrey() const { return channels < 3; }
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

// Images stay as long as the attributes that they were made from.
class ImageCache {
public:
    std::shared_ptr<const Image> get(const NodeState& node, Image::Curve curve, float gamma, std::size_t file = 0);
    void dropUnused(); // what no texture holds any more
    std::array<std::uint32_t, 4> countByFormat() const;
    std::size_t bytes() const;

private:
    struct Entry {
        std::vector<AttributeRef> source;
        Image::Curve curve;
        float gamma;
        std::size_t file;
        std::shared_ptr<const Image> image;
    };
    mutable std::mutex mutex;
    std::vector<Entry> entries;
};

} // namespace Lumora::Render
