// Inside of a font face: glyph outlines in font units, read once. One face serves many threads.
#pragma once

#include "path.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <mutex>
#include <string>
#include <unordered_map>
#include <vector>

struct Glyph {
    Outline outline;
    double advance = 0, left = 0, right = 0; // left and right edge of the ink
};

// How much of each pixel a glyph covers, around the pixel of its origin.
struct GlyphMask {
    int left = 0, top = 0, width = 0, height = 0;
    std::vector<std::uint8_t> coverage;
};

struct BLFontFace::Impl {
    ~Impl();
    const Glyph& glyph(char32_t character);

    // Masks for text that stands level: kept, since windows write the same texts over and over. `phaseX` and `phaseY`
    // are the place within a pixel, in quarters. Hold `masksInUse` as long as the mask is read.
    static constexpr int kPhases = 4;
    const GlyphMask& mask(char32_t character, float size, int phaseX, int phaseY);
    void limitMasks(); // before a text
    std::mutex masksInUse;

    FT_Library library = nullptr;
    FT_Face face = nullptr;

private:
    std::mutex mutex;
    std::unordered_map<char32_t, Glyph> glyphs;
    std::unordered_map<std::uint64_t, GlyphMask> masks;
};

struct BLGlyphBuffer::Impl {
    std::u32string text;
};

// The text ends at its zero byte when no size is given.
std::u32string decodeUtf8(const char* bytes, std::size_t size);
