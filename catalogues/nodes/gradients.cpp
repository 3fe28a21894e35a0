// Colour ramps. Their knots stand in the host's gradient data; translation and way back do them by hand.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

using namespace gradientNode;

constexpr Choice kRampInterpolations[] = {{0, "Constant"}, {1, "Linear"}, {2, "Smooth"}};
constexpr auto kGradientTexture = rows({
    {.kind = ramp, .label = "Gradient", .value = knots},
    {.kind = choice, .label = "Interpolation", .value = interpolation, .init = 1, .missing = 0,
     .pin = Pin::rampInterpolation,
     .choices = kRampInterpolations},
    {.kind = link, .label = "Texture", .hostLabel = "Input", .link = inputLink, .pin = Pin::input, .box = 1},
    {.kind = button, .add = {{linearButton, {}, "Linear ramp"}, {sphericalButton, {}, "Spherical ramp"}},
     .help = "Lays the colours across the surface, or around a point, in place of what was linked."},
    {.kind = group, .label = "Textures", .value = inputsOn, .missing = false,
     .off = Off::keeps, .element = inputsGroup, .open = true},
    {.kind = link, .label = "Start", .link = startLink, .pin = Pin::minimum, .toggle = kNoToggle, .box = 2,
     .help = "Shows before the ramp's first knot: one that stands at the very edge hides it."},
    {.kind = link, .label = "End", .link = endLink, .pin = Pin::maximum, .toggle = kNoToggle, .box = 3,
     .help = "Shows behind the ramp's last knot: one that stands at the very edge hides it."},
});
constexpr Start kGradientTextureStarts[] = {{startColor, kRed}, {endColor, kWhite}};

constexpr auto kToonRampTexture = rows({
    {.kind = ramp, .label = "Ramp", .value = knots},
    {.kind = choice, .label = "Interpolation", .value = interpolation, .init = 1, .missing = 0,
     .pin = Pin::rampInterpolation,
     .choices = kRampInterpolations},
});

constexpr auto kVolumeGradient = rows({
    {.kind = ramp, .label = "Ramp", .value = knots},
    {.kind = choice, .label = "Interpolation", .value = volumeInterpolation, .init = 1, .missing = 0,
     .pin = Pin::rampInterpolation,
     .choices = kRampInterpolations},
    {.kind = value, .label = "Max value", .value = volumeMaximum, .init = 10.0, .missing = 0.0,
     .pin = inner(Pin::maxValue),
     .look = freeRange, .box = 1},
});
constexpr Start kVolumeGradientStarts[] = {{startColor, kRed}, {endColor, kWhite}};

constexpr Node kNodes[] = {
    {.host = pluginId::GradientTexture, .className = "GradientTexture", .nameString = 10022,
     .catalogueName = "Lumora gradient", .helpButton = 3006, .help = Help::page, .helpPage = "Gradient.html",
     .type = NodeType::gradientTexture, .preview = kWhite, .channelLink = inputLink, .boxHeight = 240,
     .boxFlags = changingRows, .category = NODECAT_MAPPING, .icon = iconId::operation, .rows = kGradientTexture,
     .starts = kGradientTextureStarts},
    {.host = pluginId::ToonRampTexture, .className = "ToonRampTexture", .nameString = 10079,
     .catalogueName = "Toon ramp", .type = NodeType::toonRampTexture, .preview = kWhite, .needsData = true,
     .boxHeight = 40, .category = NODECAT_TOONRAMP, .icon = iconId::texture,
     .rows = kToonRampTexture},
    {.host = pluginId::VolumeGradient, .className = "VolumeGradient", .nameString = 10070,
     .catalogueName = "Volume ramp", .helpButton = 3007, .help = Help::page, .helpPage = "VolumeGradient.html",
     .type = NodeType::volumeGradient, .preview = kWhite, .needsData = true, .category = NODECAT_VOLUMERAMP,
     .icon = iconId::medium, .rows = kVolumeGradient, .starts = kVolumeGradientStarts},
};

// clang-format on

constinit const std::span<const Node> family::gradients = kNodes;

} // namespace nodes
