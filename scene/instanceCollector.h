// Instances and clones of the scene.
#pragma once

#include "c4d.h"

#include <memory>

class InstanceCollector {
public:
    void clear();
};

extern std::unique_ptr<InstanceCollector> instanceCollector;
