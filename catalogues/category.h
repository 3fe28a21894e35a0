// What kind of node it is, in bits: catalogue entries, boxes and the inputs that let them in share them.
#pragma once

#include "c4d.h"

enum NodeCategory : UInt32 {
    NODECAT_GENERATOR = 1 << 0,
    NODECAT_TEXTURE = 1 << 1,
    NODECAT_MAPPING = 1 << 2,
    NODECAT_TRANSFORM = 1 << 3,
    NODECAT_PROJECTION = 1 << 4,
    NODECAT_MATERIAL = 1 << 5,
    NODECAT_EMISSION = 1 << 6,
    NODECAT_MEDIUM = 1 << 7,
    NODECAT_DISPLACEMENT = 1 << 8,
    NODECAT_HOSTSHADER = 1 << 9,
    NODECAT_SUBMATERIAL = 1 << 10,
    NODECAT_TOONRAMP = 1 << 11,
    NODECAT_MATERIALLAYER = 1 << 12,
    NODECAT_ROUNDEDGES = 1 << 13,
    NODECAT_TAG = 1 << 14,
    NODECAT_OBJECT = 1 << 15,
    NODECAT_OSL = 1 << 16,
    NODECAT_VOLUMERAMP = 1 << 17,
    NODECAT_NODEGRAPH = 1 << 18,
    NODECAT_AOV = 1 << 19,
    NODECAT_UTILITY = 1 << 20,
    NODECAT_COMPOSITELAYER = 1 << 21,
    NODECAT_RENDERAOV = 1 << 22,
    NODECAT_VALUE = 1 << 23,
};

// What an input for textures takes.
inline constexpr UInt32 kTextureCategories =
    NODECAT_GENERATOR | NODECAT_TEXTURE | NODECAT_MAPPING | NODECAT_HOSTSHADER | NODECAT_OSL | NODECAT_UTILITY;
inline constexpr UInt32 kAnyCategory = ~UInt32(0);
