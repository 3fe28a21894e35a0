// Corrections of colour.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr auto kColorCorrectionTexture = rows({
    {.kind = link, .label = "Texture", .link = colorCorrection::texture, .pin = Pin::texture, .failed = Failed::keeps, .box = 1},
    {.kind = floatPair, .label = "Brightness", .value = colorCorrection::brightness, .link = 1052, .pin = Pin::brightness, .init = 1.0, .element = 1067, .add = {1065, 1.0}, .box = 2},
    {.kind = value, .label = "Invert", .value = 1051, .pin = Pin::invert, .init = false},
    {.kind = value, .label = "Hue", .value = colorCorrection::hue, .pin = Pin::hue, .init = 0.0, .range = {-1, 1, 0.001}, .box = 3},
    {.kind = value, .label = "Saturation", .value = colorCorrection::saturation, .pin = Pin::saturation, .init = 1.0, .range = {0, 10, 0.01, 0, 2}, .box = 4},
    {.kind = value, .label = "Contrast", .value = colorCorrection::contrast, .pin = Pin::contrast, .init = 0.001, .missing = 0.01, .box = 6},
    {.kind = value, .label = "Gamma", .value = colorCorrection::gamma, .pin = Pin::gamma, .init = 1.0, .box = 5},
    {.kind = value, .label = "Gain", .value = 1061, .pin = Pin::gain, .init = 1.0, .box = 7},
    {.kind = value, .label = "Exposure", .value = 1062, .pin = Pin::exposure, .init = 0.0, .range = {-10, 4096, 0.01, -10, 10}, .box = 8},
    {.kind = value, .label = "Mask", .value = 1063, .pin = Pin::mask, .init = 1.0, .range = kShare, .box = 9},
});

// Holds one id for each of the twelve rows of kColorKey: the row's .value id, or its .link id
// where it has no .value. A colour pair therefore shows up once, as 1501 and not as 1501 and 1502.
// The sequence is not that of the table: the projection link 1510 is the last row there but stands
// here between 1509 and 1512, so the two lists can't be swapped for one another. The 1511 of the
// projection row is left out, since it is an .element and neither a value nor a link. A row added
// to the table needs its id placed here by hand.
constexpr Int32 kColorKeyOrder[] = {1500, 1501, 1503, 1505, 1507, 1508, 1509, 1510, 1512, 1513, 1514, 1515};
// The designated initialisers have to follow the order in which the row type declares its fields,
// or the table won't compile; a field left out takes its default. Rows whose .init is a number
// other than 0 also spell out .missing, because the two differ: Low cutoff has 0.5 against 0.0,
// while U cutoff low has .init 0.0 and leaves .missing out. Computational gamma and the two V
// cutoffs have no .box, so the box numbers run 1 to 8 through the other rows and end with 9 at the
// projection. Numbering a new box row must not reuse one of these.
constexpr auto kColorKey = rows({
    {.kind = link, .label = "Input", .hostLabel = "Input image", .link = 1500, .pin = Pin::input, .failed = Failed::keeps, .box = 1},
    {.kind = linearPair, .label = "Color key", .hostLabel = "Key color", .value = 1501, .link = 1502, .pin = Pin::keyColor, .init = Vector(0, 1, 0), .box = 2},
    {.kind = linearPair, .label = "Mask key", .hostLabel = "Mask", .value = 1503, .link = 1504, .pin = Pin::mask, .init = kWhite, .box = 3},
    {.kind = linearPair, .label = "Fill key", .hostLabel = "Fill color", .value = 1505, .link = 1506, .pin = Pin::fillColor, .init = kBlack, .box = 4},
    {.kind = value, .label = "Low cutoff", .value = 1507, .pin = Pin::lowCutoff, .init = 0.5, .missing = 0.0, .range = {-kAny, kAny, 0.001, -kAny, kAny}, .box = 5},
    {.kind = value, .label = "High cutoff", .value = 1508, .pin = Pin::highCutoff, .init = 0.7, .missing = 0.0, .range = {-kAny, kAny, 0.001, -kAny, kAny}, .box = 6},
    {.kind = value, .label = "Computational gamma", .value = 1509, .pin = Pin::gamma, .init = 1.0, .missing = 0.0, .range = {-kAny, kAny, 0.001, -kAny, kAny}},
    {.kind = value, .label = "U cutoff low", .value = 1512, .pin = Pin::uCutoffLow, .init = 0.0, .range = {-kAny, kAny, 0.001, -kAny, kAny}, .box = 7},
    {.kind = value, .label = "U cutoff high", .value = 1513, .pin = Pin::uCutoffHigh, .init = 1.0, .missing = 0.0, .range = {-kAny, kAny, 0.001, -kAny, kAny}, .box = 8},
    {.kind = value, .label = "V cutoff low", .value = 1514, .pin = Pin::vCutoffLow, .init = 0.0, .range = {-kAny, kAny, 0.001, -kAny, kAny}},
    {.kind = value, .label = "V cutoff high", .value = 1515, .pin = Pin::vCutoffHigh, .init = 1.0, .missing = 0.0, .range = {-kAny, kAny, 0.001, -kAny, kAny}},
    {.kind = projection, .label = "Projection", .link = 1510, .pin = Pin::projection, .element = 1511, .add = {1511, {}, "Add projection"}, .box = 9},
}, 1517);

// The texture link and the choice are the whole table, and the choice carries no .box, so 1 is the
// sole box number. The link id 1040 and Pin::texture come back as .passLink and .passPin in this
// class's entry in kNodes; change them in both places together. The choice has .init 0 and no
// separate .missing, unlike the mapping choices of kImageAdjustment, where the two differ.
constexpr auto kColorSpaceConv = rows({
    {.kind = link, .label = "Texture", .link = 1040, .pin = Pin::texture, .failed = Failed::keeps, .box = 1},
    {.kind = choice, .label = "Conversion color space", .value = 1041, .pin = Pin::conversionColorSpace, .init = 0, .choices = choices::kConversionSpaces},
});

// Ids count from 0 here, so 0 is a real id, that of the texture link, and must not be read as
// "none". Seven settings are pairs of numbers that share one pin: ids 2 and 3 both name
// Pin::brightnessRange, and .conversion x or y tells which half a row supplies. Dropping a row or
// repeating an x would leave half of the pin without its row. Invert at 4 sits between pairs, so
// an even id doesn't mean x: brightness x is 2, but hue x is 5. Pairs with .init 1.0 state
// .missing 0.0; the hue, contrast and exposure pairs are 0.0 and leave it out.
constexpr auto kJitteredColorCorrection = rows({
    {.kind = link, .label = "Texture", .hostLabel = "Input", .link = 0, .pin = Pin::texture, .failed = Failed::keeps, .box = 1},
    {.kind = value, .label = "Seed", .value = 1, .pin = Pin::seed, .init = 0, .range = {0, kAnyInt, 1, 0, 100}},
    {.kind = component, .label = "Brightness range X", .value = 2, .pin = Pin::brightnessRange, .init = 1.0, .missing = 0.0, .conversion = x, .range = {0, 1, 0.001}},
    {.kind = component, .label = "Brightness range Y", .value = 3, .pin = Pin::brightnessRange, .init = 1.0, .missing = 0.0, .conversion = y, .range = {0, 1, 0.001}},
    {.kind = value, .label = "Invert", .value = 4, .pin = Pin::invert, .init = false},
    {.kind = component, .label = "Hue range X", .value = 5, .pin = Pin::hueRange, .init = 0.0, .conversion = x, .range = {-1, 1, 0.001}},
    {.kind = component, .label = "Hue range Y", .value = 6, .pin = Pin::hueRange, .init = 0.0, .conversion = y, .range = {-1, 1, 0.001}},
    {.kind = component, .label = "Saturation range X", .value = 7, .pin = Pin::saturationRange, .init = 1.0, .missing = 0.0, .conversion = x, .range = {0, 3, 0.001}},
    {.kind = component, .label = "Saturation range Y", .value = 8, .pin = Pin::saturationRange, .init = 1.0, .missing = 0.0, .conversion = y, .range = {0, 3, 0.001}},
    {.kind = component, .label = "Gamma range X", .value = 9, .pin = Pin::gammaRange, .init = 1.0, .missing = 0.0, .conversion = x, .range = {0.01, 100, 0.001}},
    {.kind = component, .label = "Gamma range Y", .value = 10, .pin = Pin::gammaRange, .init = 1.0, .missing = 0.0, .conversion = y, .range = {0.01, 100, 0.001}},
    {.kind = component, .label = "Contrast range X", .value = 11, .pin = Pin::contrastRange, .init = 0.0, .conversion = x, .range = {0, 1000, 0.001}},
    {.kind = component, .label = "Contrast range Y", .value = 12, .pin = Pin::contrastRange, .init = 0.0, .conversion = y, .range = {0, 1000, 0.001}},
    {.kind = component, .label = "Gain range X", .value = 13, .pin = Pin::gainRange, .init = 1.0, .missing = 0.0, .conversion = x, .range = {0, kAny, 0.001, 0, 100}},
    {.kind = component, .label = "Gain range Y", .value = 14, .pin = Pin::gainRange, .init = 1.0, .missing = 0.0, .conversion = y, .range = {0, kAny, 0.001, 0, 100}},
    {.kind = component, .label = "Exposure range X", .value = 15, .pin = Pin::exposureRange, .init = 0.0, .conversion = x, .range = {-10, 10, 0.001}},
    {.kind = component, .label = "Exposure range Y", .value = 16, .pin = Pin::exposureRange, .init = 0.0, .conversion = y, .range = {-10, 10, 0.001}},
    {.kind = floatPair, .label = "Mask", .value = 17, .link = 18, .pin = Pin::mask, .init = 1.0, .range = {0, 1, 0.001}, .box = 2},
}, 19);

constexpr Choice kBoxMappings[] = {
    {0, "Red"}, {1, "Green"}, {2, "Blue"}, {3, "Red(Inverse)"}, {4, "Green(Inverse)"}, {5, "Blue(Inverse)"},
    {6, "Luminance"}, {7, "Luminance(Inverse)"}, {8, "Zero"}, {9, "One"},
};
// Headings form a tree of two levels: 1537 is the root and 1538 to 1543 name it in .group. The
// other rows have no .group, so a row's place under a heading is what shows where it belongs;
// moving a row may move it to another section. Headings below the root take box numbers too: 2 is
// the Hue range heading and 3 its switch, so inserting a box row means renumbering up to 36. The
// ids overlap those of kColorKey and hold for this class alone: 1510 is the green mapping here and
// the projection link there. Brightness adjustment and Clamp are the switches with .init true, and
// their .missing is false.
constexpr auto kImageAdjustment = rows({
    {.kind = group, .label = "Image adjustment", .open = true, .element = 1537},
    {.kind = link, .label = "Input", .hostLabel = "Shader", .link = 1500, .pin = Pin::input, .failed = Failed::keeps, .box = 1},
    {.kind = value, .label = "Bypass", .value = 1501, .pin = Pin::bypass, .init = false},
    {.kind = value, .label = "Strength", .value = 1502, .pin = Pin::strength, .init = 1.0, .missing = 0.0, .range = {0.1, 10, 0.01, 0.1, 10, true}},
    {.kind = group, .label = "Hue range", .open = true, .element = 1538, .group = 1537, .box = 2},
    {.kind = value, .label = "Hue range", .value = 1503, .pin = Pin::hueRangeOn, .init = false, .box = 3},
    {.kind = linearPair, .label = "Affect hue", .value = 1504, .link = 1505, .pin = Pin::affectedHue, .init = Vector(0, 0, 1), .add = {1544, Fill::What::shaderMenu}, .box = 4},
    {.kind = value, .label = "Range width", .hostLabel = "Hue range width", .value = 1506, .pin = Pin::hueRangeWidth, .init = 10.0, .missing = 0.0, .range = {0, 360, 0.001, -100, 100}, .box = 5},
    {.kind = value, .label = "Range softness", .hostLabel = "Hue range softness", .value = 1507, .pin = Pin::hueRangeSoftness, .init = 10.0, .missing = 0.0, .range = {0, 360, 0.001, -100, 100}, .box = 6},
    {.kind = group, .label = "Channel map", .hostLabel = "Channel mapping", .open = true, .element = 1539, .group = 1537, .box = 7},
    {.kind = value, .label = "Hue range", .hostLabel = "Channel mapping", .value = 1508, .pin = Pin::channelMapping, .init = false, .box = 8},
    {.kind = choice, .label = "Red mapping", .value = 1509, .pin = Pin::redMapping, .init = 0, .choices = choices::kChannelMappings, .boxChoices = kBoxMappings, .box = 9},
    {.kind = choice, .label = "Green mapping", .value = 1510, .pin = Pin::greenMapping, .init = 1, .missing = 0, .choices = choices::kChannelMappings, .boxChoices = kBoxMappings, .box = 10},
    {.kind = choice, .label = "Blue mapping", .value = 1511, .pin = Pin::blueMapping, .init = 2, .missing = 0, .choices = choices::kChannelMappings, .boxChoices = kBoxMappings, .box = 11},
    {.kind = group, .label = "Brightness", .hostLabel = "Brightness adjustment", .open = true, .element = 1540, .group = 1537, .box = 12},
    {.kind = value, .label = "Adjustment", .hostLabel = "Brightness adjustment", .value = 1512, .pin = Pin::brightnessAdjustment, .init = true, .missing = false, .box = 13},
    {.kind = value, .label = "Invert", .value = 1513, .pin = Pin::invert, .init = false, .box = 14},
    {.kind = value, .label = "Brightness", .value = 1514, .pin = Pin::brightness, .init = 1.0, .missing = 0.0, .range = {-kAny, kAny, 0.001, -10, 10}, .box = 15},
    {.kind = value, .label = "Contrast", .value = 1515, .pin = Pin::contrast, .init = 1.0, .missing = 0.0, .range = {-kAny, kAny, 0.001, -10, 10}, .box = 16},
    {.kind = value, .label = "Lift", .value = 1516, .pin = Pin::lift, .init = 0.0, .range = {-kAny, kAny, 0.001, -10, 10}, .box = 17},
    {.kind = value, .label = "Pivot", .value = 1517, .pin = Pin::pivot, .init = 0.5, .missing = 0.0, .range = {-kAny, kAny, 0.001, -10, 10}, .box = 18},
    {.kind = value, .label = "Invert gamma", .hostLabel = "Inverse gamma", .value = 1518, .pin = Pin::inverseGamma, .init = false, .box = 19},
    {.kind = value, .label = "Gamma", .value = 1519, .pin = Pin::gamma, .init = 1.0, .missing = 0.0, .range = {-kAny, kAny, 0.001, -10, 10}, .box = 20},
    {.kind = group, .label = "Color adjustment", .open = true, .element = 1541, .group = 1537, .box = 21},
    {.kind = value, .label = "Enable", .hostLabel = "Color adjustment", .value = 1520, .pin = Pin::colorAdjustment, .init = false, .box = 22},
    {.kind = value, .label = "Hue shift", .value = 1521, .pin = Pin::hueShift, .init = 0.0, .range = {-360, 360, 0.001, -360, 360}, .box = 23},
    {.kind = value, .label = "Saturation", .value = 1522, .pin = Pin::saturation, .init = 1.0, .missing = 0.0, .range = {0, 10, 0.001, 0, 10}, .box = 24},
    {.kind = linearPair, .label = "Tint Color", .hostLabel = "Tint color", .linkLabel = "Tint Color", .value = 1523, .link = 1524, .pin = Pin::tintColor, .init = kWhite, .box = 25},
    {.kind = value, .label = "Tint Strength", .value = 1525, .pin = Pin::tintStrength, .init = 0.0, .range = {0, 1, 0.001, 0, 1}, .box = 26},
    {.kind = group, .label = "Output tint", .open = true, .element = 1542, .group = 1537, .box = 27},
    {.kind = value, .label = "Enable", .hostLabel = "Output tint", .value = 1526, .pin = Pin::outputTint, .init = false, .box = 28},
    {.kind = linearPair, .label = "Shadows", .value = 1527, .link = 1528, .pin = Pin::shadows, .init = kBlack, .box = 29},
    {.kind = linearPair, .label = "Midtones", .value = 1529, .link = 1530, .pin = Pin::midtones, .init = Vector(0.2), .box = 30},
    {.kind = linearPair, .label = "Highlights", .value = 1531, .link = 1532, .pin = Pin::highlights, .init = kWhite, .box = 31},
    {.kind = value, .label = "Midtone level", .hostLabel = "Midtone Luminance", .value = 1533, .pin = Pin::midtoneLuminance, .init = 0.2, .missing = 0.0, .range = {0, 1, 0.001, -100, 100}, .box = 32},
    {.kind = group, .label = "Clamp", .open = true, .element = 1543, .group = 1537, .box = 33},
    {.kind = value, .label = "Enable", .hostLabel = "Clamp", .value = 1534, .pin = Pin::clamp, .init = true, .missing = false, .box = 34},
    {.kind = value, .label = "Clamp low", .value = 1535, .pin = Pin::clampLow, .init = 0.0, .range = {0, 1, 0.001, -100, 100}, .box = 35},
    {.kind = value, .label = "Clamp high", .value = 1536, .pin = Pin::clampHigh, .init = 1.0, .missing = 0.0, .range = {0, 1, 0.001, -100, 100}, .box = 36},
});

// Ties each table above to its host class and node type; a table not named in an entry here
// reaches nobody. .passPin repeats the pin of the table's first link row, and .passLink goes with
// that row's id, such as 1500 with Pin::input for ColorKey, so a renumbered input has to be
// changed here as well. The .helpButton ids 1516, 20 and 1545 must stay clear of the ids in the
// matching rows. ColorKey alone gives an .order. The span family::colors views this array without
// owning it, which holds because the array has static storage, and constinit makes it ready before
// any dynamic initialisation runs.
constexpr Node kNodes[] = {
    {.host = pluginId::ColorCorrectionTexture, .className = "ColorCorrectionTexture", .nameString = 10017,
     .catalogueName = "Color correction", .type = NodeType::colorCorrectionTexture, .passLink = 1050,
     .passPin = Pin::texture, .channelLink = 1050, .category = NODECAT_MAPPING, .icon = iconId::operation,
     .rows = kColorCorrectionTexture},
    {.host = pluginId::ColorKey, .className = "ColorKey", .name = "Color key", .helpButton = 1516,
     .type = NodeType::colorKey, .passLink = 1500, .passPin = Pin::input, .trace = " COLOR_KEY ", .preview = kRed,
     .plainNumbers = true, .order = kColorKeyOrder, .boxHeight = 60, .boxFlags = preview, .category = NODECAT_GENERATOR,
     .icon = iconId::texture, .textId = 10311, .rows = kColorKey},
    {.host = pluginId::ColorSpaceConv, .className = "ColorSpaceConv", .name = "Color space conversion",
     .type = NodeType::colorSpaceConversion, .passLink = 1040, .passPin = Pin::texture, .trace = " COLORSPACE_CONV ",
     .preview = kWhite, .category = NODECAT_UTILITY, .icon = iconId::texture, .rows = kColorSpaceConv},
    {.host = pluginId::JitteredColorCorrection, .className = "JitteredColorCorrection",
     .name = "Jittered Color Correction", .catalogueName = "Jittered color correction", .helpButton = 20,
     .type = NodeType::jitteredColorCorrection, .passLink = 0, .passPin = Pin::texture,
     .trace = " JITTERED_COLOR_CORRECTION ", .preview = kRed, .plainNumbers = true, .category = NODECAT_MAPPING,
     .icon = iconId::operation, .rows = kJitteredColorCorrection},
    {.host = pluginId::ImageAdjustment, .className = "ImageAdjustment", .name = "Image adjustment",
     .helpButton = 1545, .type = NodeType::imageAdjustment, .passLink = 1500, .passPin = Pin::input,
     .trace = " IMAGE_ADJUSTMENT ", .preview = kRed, .category = NODECAT_MAPPING, .icon = iconId::operation,
     .rows = kImageAdjustment},
};

// clang-format on

constinit const std::span<const Node> family::colors = kNodes;

} // namespace nodes
