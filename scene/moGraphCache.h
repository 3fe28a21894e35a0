// Cloners and their clones.
#pragma once

#include "c4d.h"

#include <memory>

class MoGraphCache {
public:
    void clear();
};

extern std::unique_ptr<MoGraphCache> moGraphCache;
