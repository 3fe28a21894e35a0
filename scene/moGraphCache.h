// Cloners and their clones.
#pragma once

#include "c4d.h"

#include <memory>

class MoGraphCache {
public:
    Int32 totalClones = 0; // of all cloners whose colours count

    void clear();
    Bool hasActiveCloners() const;
    void updateCloneTextures(Int32 linearWorkflow); // the colours of all clones, for the engine
};

extern std::unique_ptr<MoGraphCache> moGraphCache;
