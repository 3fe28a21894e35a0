// Particles of emitters and of the particle system.
#pragma once

#include "c4d/tag.h"

struct Particle {
    Int32 flags = 3; // `particleFlag`: it counts while both are set
    Vector position; // in the scene
    Float time = 0;  // seconds since its birth
    Float size = 1;
    friend Bool operator==(const Particle&, const Particle&) = default;
};

// The tag that holds the particles of an emitter or particle group.
class ParticleTag : public ArrayTag<ParticleTag, Particle> {
public:
    Float GetLifeTime() const; // seconds, of every particle

private:
    friend struct CloneAccess;
    using ArrayTag::ArrayTag;
};

Int32 GetParticleCount(const BaseObject* emitter);

// The document's particle system (`sceneHook::particleSystem`): the particles of all group objects. None without such
// an object.
class ParticleSystem : public BaseList2D {
public:
    Int32 GetGroupCount() const;
    BaseObject* GetGroup(Int32 index) const;
    Int32 GetCount(const BaseObject* group = nullptr) const;

    // Of each particle, counted through all groups.
    Bool IsSkipped(Int32 index) const;
    BaseObject* GetParticleGroup(Int32 index) const;
    Matrix GetMatrix(Int32 index) const;
    Float GetSize(Int32 index) const;

private:
    friend struct CloneAccess;
    explicit ParticleSystem(const BaseDocument* document);
    ~ParticleSystem() override = default;
    std::vector<BaseObject*> Groups() const;
    const Particle* Find(Int32 index, BaseObject*& group) const;
    const BaseDocument* document;
};
