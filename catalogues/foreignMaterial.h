// The layered material of another renderer: its parameters, as its own plug-in numbers them.
#pragma once

#include "c4d.h"

constexpr Bool isForeignMaterial(Int32 type) {
    using namespace materialType;
    return type == type1020295 || type == type1022115 || type == type1022116 || type == type1024192;
}

namespace foreignParam {
enum : Int32 {
    diffuseOn = 2000,
    refractionOn = 2002,
    reflectionOn,
    bumpOn,
    specularOn,
    diffuse = 3000,
    diffuseFactor,
    diffuseMix,
    clearColor = 3004,
    clearMix,
    reflectionColor = 3400,
    reflectionFactor,
    reflectionMix,
    bumpAmount = 3500,
    bumpKind = 3510,
    specular = 3601,
    specularFactor,
    specularMix,
    gloss = 3611,
    glossMix,
    ownIndex = 3618, // else the usual one
    specularIndex,
    diffuseLink = 4100,
    clearLink,
    reflectionLink = 4107,
    bumpLink = 4109,
    specularLink,
    glossLink = 4113,
    refractionLink = 4122,
};
constexpr Int32 kShines[] = {reflectionOn, specularOn, 2006, 2007, 2010, 2011}; // switches of all that makes it glossy
constexpr Float kUsualIndex = 1.6;
} // namespace foreignParam
