// The AOVs that there are, and the presets made of them, from the module's start on.
#pragma once

#include "core/kept.h"
#include "render/aovs/aov.h"

struct AovTables {
    std::vector<AovInfo> infos; // each type once
    std::vector<AovPreset> presets;
};
extern Kept<AovTables> aovTables;

void buildAovTables();
// The file of presets, as it is on the disk now. False: there is none, or it is damaged, and nothing changes.
Bool readAovPresets();
Bool writeAovPresets();
