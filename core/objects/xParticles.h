// Questions to the X-Particles plug-in, where it is installed. Without it every answer is an empty one.
#pragma once

#include "c4d.h"

struct XpParticle;

Int32 xpGetParticleCount(const BaseObject* system);
const XpParticle* xpGetParticle(const BaseObject* system, Int32 index);
Int32 xpGetParticleId(const XpParticle* particle);
Float xpGetParticleLifespan(const XpParticle* particle); // seconds
Matrix xpGetParticleMatrix(const XpParticle* particle);
