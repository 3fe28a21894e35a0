// What the sources of the node tables share.
#pragma once

#include "catalogues/choices.h"
#include "catalogues/nodes/node.h"

#include <cfloat>
#include <climits>

namespace nodes {

using enum Kind;
using enum Conversion;

constexpr Vector kWhite(1), kBlack(0), kGrey(0.7), kRed(1, 0, 0);
constexpr Float kAny = FLT_MAX;
constexpr Float kAnyInt = INT_MAX;

namespace family {
extern const std::span<const Node> values, images, procedural, geometry, mixing, colors, transforms, projections, media,
    emission, customTextures, customPatterns, aovs, materials, universal, layers;
}

} // namespace nodes
