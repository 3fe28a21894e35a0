// What the sources of the node tables share.
#pragma once

#include "catalogues/choices.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"
#include "catalogues/nodes/rows.h"

#include <cfloat>
#include <climits>

namespace nodes {

using enum Kind;
using enum Conversion;

constexpr Vector kWhite(1), kBlack(0), kGrey(0.7), kRed(1, 0, 0);
constexpr Float kAny = FLT_MAX;
constexpr Float kAnyInt = INT_MAX;

// How an image sequence follows the document's time; the same for every node that shows files.
constexpr Choice kTimings[] = {{0, "Exact frame"}, {1, "Frame rate"}, {imageTexture::timingRange, "Range"}};
constexpr Choice kRepetitions[] = {{0, "Clamp"}, {1, "Loop"}, {2, "Ping-pong"}};

// What lies beyond the border of an image or gradient.
constexpr Choice kRepetitionModes[] = {
    {0, "Wrap around"}, {4, "Mirror"}, {1, "Black color"}, {2, "White color"}, {3, "Clamp value"},
};

// How light gets through a material.
constexpr Choice kTransmissionTypes[] = {{0, "Default"}, {1, "Solid"}, {2, "Thin wall"}, {3, "Diffuse"}};

// Numbers that mean a share: opacities, roughnesses, amounts of a mix.
constexpr Range kShare{0, 1, 0.001};

// How often a noise repeats itself in ever finer detail.
constexpr Range kOctaves{1, 16, 1};

// Of the way of light through a volume. Steps of no length would never arrive.
constexpr Range kStepLength{0.01, 10000, 0.01, 0.01, 100}, kDirectedness{-1, 1, 0.01};

// Where the light of toon materials comes from.
constexpr Choice kLightingModes[] = {{0, "Scene lights"}, {1, "Camera"}};

// Versions of the engine that a node can behave like.
constexpr Choice kCompatibilityModes[] = {{12000007, "2022.1-RC1-[r2]"}, {11000099, "2021.1 compatibility mode"}};

namespace family {
extern const std::span<const Node> values, images, procedural, geometry, mixing, colors, transforms, projections, media,
    emission, customTextures, customPatterns, aovs, materials, universal, layers, gradients, stacks, customValues,
    others;
}

} // namespace nodes
