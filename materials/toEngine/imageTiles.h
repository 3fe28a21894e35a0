// The files of an image tiles node: named by the first one, or by a pattern.
#pragma once

#include "c4d.h"

#include <array>

struct TilePattern {
    String name;                      // with up to two places for numbers
    std::array<Int32, 2> first{1, 1}; // of the first tile
    Int32 numbers = 0;                // one runs on, two are column and row
};
TilePattern getTilePattern(const String& file); // as the file itself is named
// Row by row; `file` is the first tile. None for an empty grid.
std::vector<std::string> getTileFiles(const BaseShader* tiles, const String& file);
