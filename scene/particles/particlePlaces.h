// What a particle source copies, and where the copies stand.
#pragma once

#include "core/objects/objectSettings.h"
#include "plugins/objects/scatteredClones.h"

using ParticlePlaces = ClonePlaces;

struct ParticleCopies {
    std::vector<BaseObject*> objects;
    std::vector<ParticlePlaces> places; // see placesOf
    UInt64 generation = 0;              // of those that a scatter object keeps itself
    friend Bool operator==(const ParticleCopies&, const ParticleCopies&) = default;
};

void readParticles(const ObjectSettings& source, ParticleCopies& copies);
// Of each object; without any there is one entry, for a placeholder.
const std::vector<ParticlePlaces>& placesOf(const BaseObject& source, const ParticleCopies& copies);
// Where a material reads the colours of all clones, those of a scatter object have their own. False: none does.
Bool numberScattered(ObjectSettings& source);
UInt64 sumParticleChanges(const BaseObject& source); // another number: the places may be others

// A particle as large as its radius says.
Matrix resize(Matrix particle, Float radius);
