// Meshes of a group of objects, gathered into one engine mesh.
#pragma once

#include "c4d.h"

class MeshCollector {
public:
    void clear();
};
