// The OSL scripts that the module offers: those of its resource folder, or of a folder that the user chose.
#pragma once

#include "c4d.h"
#include "core/kept.h"

#include <vector>

struct OslScripts {
    String folder;                         // that the scripts are relative to
    std::vector<String> files, categories; // a category is the folder of its scripts
    String gradientCode, noiseCode;        // guarded by oslCodeMutex
};
extern Kept<OslScripts> oslScripts;

void LoadOslScripts();
