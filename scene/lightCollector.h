// Lights and glowing objects of the scene.
#pragma once

#include "c4d.h"

#include <memory>

class LightCollector {
public:
    void clear();
};

extern std::unique_ptr<LightCollector> lightCollector;
