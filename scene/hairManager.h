// Hair of the scene.
#pragma once

#include "c4d.h"

#include <memory>

class HairManager {
public:
    void clear();
};

extern std::unique_ptr<HairManager> hairManager;
