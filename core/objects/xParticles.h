// Questions to the X-Particles plug-in, where it is installed. Without it every answer is an empty one.
#pragma once

#include "c4d.h"

struct XpParticle;

Int32 xpGetParticleCount(const BaseObject* system);
const XpParticle* xpGetParticle(const BaseObject* system, Int32 index);

Int32 xpGetParticleId(const XpParticle* particle);
Int32 xpGetParticleGroup(const XpParticle* particle);
Float xpGetParticleAge(const XpParticle* particle);
Float xpGetParticleLifespan(const XpParticle* particle); // seconds
Float xpGetParticleRadius(const XpParticle* particle);
Vector xpGetParticlePosition(const XpParticle* particle);
Vector xpGetParticleColor(const XpParticle* particle);
Matrix xpGetParticleMatrix(const XpParticle* particle);
// What a particle colour node may show; the numbers are its modes.
Float xpGetParticleValueMode3(const XpParticle* particle);
Float xpGetParticleValueMode4(const XpParticle* particle);
Float xpGetParticleValueMode5(const XpParticle* particle);
Float xpGetParticleValueMode6(const XpParticle* particle);
Vector xpGetParticleVectorMode7(const XpParticle* particle);
Vector xpGetParticleVectorMode8(const XpParticle* particle);

// A grid of voxels: how many cells it has, and what they hold
Int32 xpGetGridSizeX(const BaseObject* grid);
Int32 xpGetGridSizeY(const BaseObject* grid);
Int32 xpGetGridSizeZ(const BaseObject* grid);
struct XpGridData {
    const Float32* values = nullptr;
    Int32 extents[3] = {};
};
XpGridData xpGetGridData(const BaseObject* grid);

// How thick the hair along a line is, and its colour: one key after the other, from root to tip.
struct XpHairKey {
    Int32 strand;
    Float32 position, thickness; // from 0 at the root to 1; a factor
    UInt32 color;                // a byte each, red in the lowest
};
Int32 xpGetHairCount(const BaseTag* tag);
const XpHairKey* xpGetHairData(const BaseTag* tag);
