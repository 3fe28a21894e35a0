// Making the nodes that hold clones and particles.
#pragma once

#include "c4d/mograph.h"
#include "c4d/particles.h"

struct CloneAccess {
    static BaseList2D* makeDataTag(Int32 type) { return new MoDataTag(type); }
    static void affect(MoDataTag& tag, const std::function<void()>& effectors) { tag.Affect(effectors); }
    static BaseList2D* makeParticleTag(Int32 type) { return new ParticleTag(type); }
    static std::shared_ptr<ParticleSystem> makeSystem(const BaseDocument* document);
};

// Classes of the host's MoGraph objects.
NodeData* allocateCloner();
NodeData* allocateEffector();

void installInstanceLibrary();

// The particle system of a document, none while it has no particle group.
BaseList2D* findParticleSystem(const BaseDocument* document);
