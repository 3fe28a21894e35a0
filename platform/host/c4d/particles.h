// Particles of emitters and of the particle system.
#pragma once

#include "c4d/basetime.h"
#include "c4d/node.h"
#include "c4d/vector.h"

class BaseObject;

struct Particle {
    Int32 flags = 0; // `particleFlag`; both are set while a particle counts
    Vector position;
    BaseTime time; // its age
};

struct ParticleDetails {
    Float lifeTime = 0.0; // seconds
};

// An emitter's particles lie in its particle tag.
Int32 GetParticleCount(const BaseObject* emitter);
const Particle* GetParticle(const BaseObject* emitter, Int32 index);
Bool GetParticleDetails(const BaseObject* emitter, ParticleDetails& details);

// The document's particle system (`sceneHook::particleSystem`), none without one.
struct SystemParticle {
    BaseList2D* group = nullptr;
    Matrix matrix;
    Float size = 1.0;
    Bool skipped = false;
};

class ParticleSystem : public BaseList2D {
public:
    Int32 GetGroupCount() const;
    BaseList2D* GetGroup(Int32 index) const;
    Int32 GetCount(const BaseList2D* group = nullptr) const;

    // Of each particle of all groups.
    Bool IsSkipped(Int32 index) const;
    BaseList2D* GetParticleGroup(Int32 index) const;
    Matrix GetMatrix(Int32 index) const;
    Float GetSize(Int32 index) const;
};
