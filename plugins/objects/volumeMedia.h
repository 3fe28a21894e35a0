// Ready-made looks of fog.
#pragma once

#include "c4d.h"

// What the inputs of a volume medium are filled with.
struct FogLook {
    Vector absorption, scattering;
    Bool glows = false; // from red to yellow
    Float hottest = 0;  // the value at the end of these colours
};
void fillFog(BaseShader& medium, const FogLook& look);

// The medium of a volume object, in place of the one that it has: two greys, and on demand an emission.
void createDefaultMedium(BaseList2D& object, Bool withEmission);

// Box, density and medium of a volume object.
void makeNoiseFog(BaseObject& object, Bool isRandom); // a cube of some kind of noise
void makeClouds(BaseObject& object);                  // a wide sky; pressed again it gives other ones
