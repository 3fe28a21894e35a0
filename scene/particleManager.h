// Particle sources and the engine nodes made from them.
#pragma once

#include "c4d.h"
#include "lumora.h"

class ParticleManager {
public:
    void activate();
    void clear();
    BaseObject* findObjectOfNode(const Lumora::ApiItem* node);
};
