// What a particle source copies, and where the copies stand.
#pragma once

#include "core/objects/objectSettings.h"
#include "plugins/objects/scatterObject.h"

using ParticlePlaces = ScatterObject::Clone;

struct ParticleCopies {
    std::vector<BaseObject*> objects;
    std::vector<ParticlePlaces> places; // of each object; without any there is one entry, for a placeholder
    friend Bool operator==(const ParticleCopies&, const ParticleCopies&) = default;
};

void readParticles(const ObjectSettings& source, ParticleCopies& copies);

// A particle as large as its radius says.
Matrix resize(Matrix particle, Float radius);
