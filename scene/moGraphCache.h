// Cloners and their clones.
#pragma once

#include "c4d.h"

#include <memory>

struct ObjectSettings;

class MoGraphCache {
public:
    Int32 totalClones = 0; // of all cloners whose colours count

    void clear();
    Bool hasActiveCloners() const;
    void addCloner(ObjectSettings& record);         // clones inherit from the record where their numbers begin
    void updateCloneTextures(Int32 linearWorkflow); // the colours of all clones, for the engine
};

extern std::unique_ptr<MoGraphCache> moGraphCache;
