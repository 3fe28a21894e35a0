// LUT files: those that the module offers, and what is wrong with one before the engine gets it, which renders without
// those that it cannot read.
#pragma once

#include "c4d.h"
#include "core/kept.h"

#include <vector>

String findLutFault(const Filename& file); // empty: none

struct CustomLuts {
    String folder;
    std::vector<String> files;     // below it
    Filename lastFile, lastCustom; // that the engine got
};
extern Kept<CustomLuts> customLuts;

void LoadCustomLuts();
