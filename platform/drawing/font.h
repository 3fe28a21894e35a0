// Inside of a font face: glyph outlines in font units, read once. One face serves many threads.
#pragma once

#include "path.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <mutex>
#include <string>
#include <unordered_map>

struct Glyph {
    Outline outline;
    double advance = 0, left = 0, right = 0; // left and right edge of the ink
};

struct BLFontFace::Impl {
    ~Impl();
    const Glyph& glyph(char32_t character);

    FT_Library library = nullptr;
    FT_Face face = nullptr;

private:
    std::mutex mutex;
    std::unordered_map<char32_t, Glyph> glyphs;
};

struct BLGlyphBuffer::Impl {
    std::u32string text;
};

// The text ends at its zero byte when no size is given.
std::u32string decodeUtf8(const char* bytes, std::size_t size);
