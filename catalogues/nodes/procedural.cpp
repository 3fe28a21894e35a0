// Patterns from formulas.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr auto kRidgedFractal = rows({
    {.kind = floatPair, .label = "Power", .value = 1219, .link = 1210, .pin = Pin::power, .init = 0.9, .element = 1229, .add = {1226, 1.0}, .box = 1},
    {.kind = floatPair, .label = "Offset", .value = 1220, .link = 1211, .pin = Pin::offset, .init = 0.0, .element = 1230, .add = {1227, 0.0}, .box = 2},
    {.kind = floatPair, .label = "Lacunarity", .value = 1221, .link = 1214, .pin = Pin::lacunarity, .init = 0.5, .element = 1231, .add = {1228, 0.5}, .box = 3},
    {.kind = value, .label = "Octaves", .value = 1212, .pin = Pin::octaves, .init = 3.0, .missing = 0.0, .conversion = truncate, .range = kOctaves},
    {.kind = transform, .label = "Transform", .link = 1218, .pin = Pin::transform, .element = 1224, .add = {1224}, .box = 4},
    {.kind = projection, .label = "Projection", .link = 1222, .pin = Pin::projection, .element = 1225, .add = {1225}, .box = 5},
    {.kind = stored, .value = 1215, .init = 1.0},
    {.kind = stored, .value = 1216, .init = 1.0},
    {.kind = stored, .value = 1217, .init = 1.0},
    {.kind = stored, .value = 1223, .init = 2},
});

constexpr auto kMarbleTexture = rows({
    {.kind = floatPair, .label = "Power", .value = 1131, .link = 1120, .pin = Pin::power, .init = 1.0, .element = 1137, .add = {1143, 1.0}, .box = 1},
    {.kind = floatPair, .label = "Offset", .value = 1132, .link = 1122, .pin = Pin::offset, .init = 0.0, .element = 1138, .add = {1144, 0.0}, .box = 2},
    {.kind = floatPair, .label = "Omega", .value = 1133, .link = 1124, .pin = Pin::omega, .init = 0.5, .element = 1139, .add = {1145, 0.5}, .box = 3},
    {.kind = floatPair, .label = "Variance", .value = 1134, .link = 1125, .pin = Pin::variance, .init = 0.5, .element = 1140, .add = {1146, 0.5}, .box = 4},
    {.kind = value, .label = "Octaves", .value = 1123, .pin = Pin::octaves, .init = 5.0, .missing = 0.0, .conversion = truncate, .range = kOctaves, .box = 5},
    {.kind = transform, .label = "Transform", .link = 1130, .pin = Pin::transform, .flags = emptyKeeps, .element = 1147, .add = {1147}, .box = 6},
    {.kind = projection, .label = "Projection", .link = 1135, .pin = Pin::projection, .element = 1148, .add = {1148}, .box = 7},
    {.kind = stored, .value = 1126, .init = 1.0},
    {.kind = stored, .value = 1127, .init = 1.0},
    {.kind = stored, .value = 1128, .init = 1.0},
    {.kind = stored, .value = 1136, .init = 2},
});

constexpr auto kTurbulenceTexture = rows({
    {.kind = floatPair, .label = "Power", .value = 1232, .link = 1220, .pin = Pin::power, .init = 1.0, .element = 1247, .add = {1240, 1.0}, .box = 1},
    {.kind = floatPair, .label = "Offset", .value = 1233, .link = 1221, .pin = Pin::offset, .init = 0.0, .element = 1248, .add = {1241, 0.0}, .box = 2},
    {.kind = floatPair, .label = "Omega", .value = 1234, .link = 1224, .pin = Pin::omega, .init = 0.5, .element = 1249, .add = {1242, 0.5}, .box = 3},
    {.kind = value, .label = "Gamma", .value = 1239, .pin = Pin::gamma, .init = 1.0},
    {.kind = value, .label = "Invert", .value = 1238, .pin = Pin::invert, .init = false, .box = 4},
    {.kind = value, .label = "Turbulence", .value = 1237, .pin = Pin::turbulence, .init = true},
    {.kind = value, .label = "Octaves", .value = 1222, .pin = Pin::octaves, .init = 3.0, .missing = 0.0, .conversion = truncate, .range = kOctaves},
    {.kind = transform, .label = "Transform", .link = 1228, .pin = Pin::transform, .element = 1243, .add = {1243}, .box = 5},
    {.kind = projection, .label = "Projection", .link = 1231, .pin = Pin::projection, .element = 1244, .add = {1244}, .box = 6},
    {.kind = stored, .value = 1225, .init = 1.0},
    {.kind = stored, .value = 1226, .init = 1.0},
    {.kind = stored, .value = 1227, .init = 1.0},
    {.kind = stored, .value = 1235, .init = 2},
    {.kind = stored, .value = 1230, .init = kBlack},
});

constexpr Choice kNoiseTypes[] = {{0, "Perlin"}, {1, "Turbulence"}, {2, "Circular"}, {3, "Chips"}};
constexpr auto kNoiseTexture = rows({
    {.kind = floatPair, .label = "Power", .value = 1228, .link = 1220, .pin = Pin::power, .init = 1.0, .element = 1238, .add = {1237, 1.0}, .box = 1},
    {.kind = value, .label = "Invert", .value = 1227, .pin = Pin::invert, .init = false, .box = 5},
    {.kind = value, .label = "Gamma", .value = 1231, .pin = Pin::gamma, .init = 1.0, .box = 6},
    {.kind = value, .label = "Omega", .value = 1230, .pin = Pin::omega, .init = 0.5, .box = 4},
    {.kind = value, .label = "Contrast", .value = 1232, .pin = Pin::contrast, .init = 0.01, .box = 7},
    {.kind = value, .label = "Octaves", .value = 1225, .pin = Pin::octaves, .init = 5, .range = kOctaves, .box = 3},
    {.kind = choice, .label = "Type", .value = 1226, .pin = Pin::noiseType, .init = 0, .choices = kNoiseTypes, .box = 2},
    {.kind = transform, .label = "Transform", .link = 1223, .pin = Pin::transform, .element = 1240, .add = {1240}, .box = 8},
    {.kind = projection, .label = "Projection", .link = 1224, .pin = Pin::projection, .element = 1241, .add = {1241}, .box = 9},
    {.kind = stored, .value = 1229, .init = 0.0},
    {.kind = stored, .value = 1236, .init = kBlack},
});

constexpr Choice kWaves[] = {{0, "Sine"}, {1, "Triangle"}, {2, "Saw"}};
constexpr Variant kSineWaveTextureTypes[] = {
    {0, NodeType::sineWaveTexture}, {1, NodeType::triangleWaveTexture}, {2, NodeType::sawWaveTexture},
};
constexpr auto kSineWaveTexture = rows({
    {.kind = selector, .label = "Type", .value = sineWave::kind, .init = 0, .choices = kWaves},
    {.kind = link, .label = "Offset", .link = 1250, .pin = Pin::offset, .flags = inside, .box = 1},
    {.kind = transform, .label = "Transform", .link = sineWave::transformLink, .pin = Pin::transform, .element = 1264, .add = {1264}, .box = 2},
    {.kind = projection, .label = "Projection", .link = sineWave::projectionLink, .pin = Pin::projection, .element = 1265, .add = {1265}, .box = 3},
    {.kind = stored, .value = 1251, .init = false},
    {.kind = stored, .value = 1252, .init = 0.0},
    {.kind = stored, .value = 1253, .init = 0.0},
    {.kind = stored, .value = 1254, .init = 0.0},
    {.kind = stored, .value = 1255, .init = 0.0},
    {.kind = stored, .value = 1256, .init = 0.0},
    {.kind = stored, .value = 1257, .init = 0.0},
    {.kind = stored, .value = 1258, .init = 1.0},
    {.kind = stored, .value = 1259, .init = 1.0},
    {.kind = stored, .value = 1260, .init = 1.0},
});

constexpr auto kChecksMixTexture = rows({
    {.kind = transform, .label = "Transform", .link = 1033, .pin = Pin::transform, .element = 1038, .add = {1038}, .box = 1},
    {.kind = projection, .label = "Projection", .link = 1034, .pin = Pin::projection, .element = 1039, .add = {1039}, .box = 2},
    {.kind = stored, .value = 1030, .init = Vector(4.0)},
    {.kind = stored, .value = 1031, .init = kBlack},
    {.kind = stored, .value = 1032, .init = kBlack},
});

constexpr auto kChaosTexture = rows({
    {.kind = link, .label = "Texture", .link = 1200, .pin = Pin::texture, .failed = Failed::keeps, .box = 1},
    {.kind = value, .label = "Blending exponent", .value = 1202, .pin = Pin::blendingExponent, .init = 4.0},
    {.kind = value, .label = "Coverage", .value = 1203, .pin = Pin::coverage, .init = 0.5, .range = kShare},
    {.kind = value, .label = "Scale variation", .value = 1204, .pin = Pin::scaleVariation, .init = 0.5, .missing = 4.0},
    {.kind = value, .value = 1205, .pin = Pin::chaosFlag624, .init = false},
    {.kind = value, .value = 1211, .pin = Pin::chaosFlag629, .init = false},
    {.kind = value, .label = "Seed", .value = 1208, .pin = Pin::seed, .init = 0},
    {.kind = component, .label = "Resolution X", .value = 1190, .pin = Pin::resolution, .init = 4096, .conversion = x},
    {.kind = component, .label = "Resolution Y", .value = 1191, .pin = Pin::resolution, .init = 4096, .conversion = y},
    {.kind = value, .label = "Maximum rotation", .value = 1209, .pin = Pin::maximumRotation, .init = 360.0, .conversion = truncate},
    {.kind = value, .value = 1207, .pin = Pin::chaosFlag625, .init = false},
    {.kind = transform, .label = "Transform", .link = 1206, .pin = Pin::chaosTransform, .flags = emptyKeeps, .element = 1213, .add = {1213}, .box = 2},
});

constexpr auto kC4DNoiseTexture = rows({
    {.kind = floatPair, .label = "Power", .value = 2000, .link = 2001, .pin = Pin::power, .init = 1.0, .element = 2018, .add = {2015, 1.0}, .box = 1},
    {.kind = value, .label = "Octaves", .value = 2003, .pin = Pin::octaves, .init = 5.0, .missing = 0.0, .range = {1, 16, 0.1}},
    {.kind = value, .label = "Noise type", .value = 2002, .pin = Pin::noiseType, .missing = 0, .range = {-1, 30, 1}},
    {.kind = value, .label = "Time", .value = 2010, .pin = Pin::time, .init = 0.0},
    {.kind = value, .label = "Lacunarity", .value = 2004, .pin = Pin::lacunarity, .init = 2.1, .missing = 0.0},
    {.kind = value, .label = "Gain", .value = 2005, .pin = Pin::gain, .init = 0.5, .missing = 0.0, .box = 2},
    {.kind = value, .label = "Seed", .value = 2014, .pin = Pin::seed, .init = 0},
    {.kind = value, .value = 2013, .pin = Pin::noiseValue569, .init = 0.0},
    {.kind = value, .label = "Animated", .value = 2012, .pin = Pin::animated, .init = true, .missing = false},
    {.kind = value, .value = 2011, .pin = Pin::noiseFlag567, .init = false},
    {.kind = transform, .label = "Transform", .link = hostNoise::transformLink, .pin = Pin::transform, .flags = emptyKeeps, .element = 2016, .add = {2016}, .box = 3},
    {.kind = special, .label = "Scale", .value = hostNoise::scale, .pin = inner(Pin::transform), .init = 1.0, .missing = 0.0},
    {.kind = special, .label = "Scale XYZ", .value = hostNoise::scaleVector, .pin = inner(Pin::transform), .init = kWhite, .range = {0, 0, 0.01}},
    {.kind = projection, .label = "Projection", .link = 2009, .pin = Pin::projection, .element = 2017, .add = {2017}, .box = 4},
});

constexpr Node kNodes[] = {
    {.host = pluginId::RidgedFractal, .className = "RidgedFractal", .nameString = 10029,
     .catalogueName = "Ridged fractal", .type = NodeType::ridgedFractal, .trace = " RGFRACTAL ", .preview = kWhite,
     .needsData = true, .boxHeight = 120, .boxFlags = preview, .category = NODECAT_GENERATOR,
     .icon = iconId::texture, .textId = 10312, .rows = kRidgedFractal},
    {.host = pluginId::MarbleTexture, .className = "MarbleTexture", .nameString = 10027, .catalogueName = "Marble",
     .type = NodeType::marbleTexture, .passLink = 1120, .passPin = Pin::power, .trace = " MARBLE_TEXTURE ",
     .preview = kWhite, .needsData = true, .boxHeight = 120, .boxFlags = preview, .category = NODECAT_GENERATOR,
     .icon = iconId::texture, .textId = 10281, .rows = kMarbleTexture},
    {.host = pluginId::TurbulenceTexture, .className = "TurbulenceTexture", .nameString = 10033,
     .catalogueName = "Turbulence", .type = NodeType::turbulenceTexture, .preview = kWhite, .needsData = true,
     .boxHeight = 140, .boxFlags = preview, .category = NODECAT_GENERATOR, .icon = iconId::texture, .textId = 10310,
     .rows = kTurbulenceTexture},
    {.host = pluginId::NoiseTexture, .className = "NoiseTexture", .nameString = 10064,
     .catalogueName = "Lumora noise", .type = NodeType::noiseTexture, .trace = " NOISE_TEXTURE ", .preview = kWhite,
     .needsData = true, .boxFlags = preview, .category = NODECAT_GENERATOR, .icon = iconId::texture,
     .textId = 10283, .rows = kNoiseTexture},
    {.host = pluginId::SineWaveTexture, .className = "SineWaveTexture", .nameString = 10031,
     .catalogueName = "Sine wave", .variants = kSineWaveTextureTypes, .passLink = 1250, .passPin = Pin::offset,
     .preview = kWhite, .needsData = true, .boxType = NodeType::sineWaveTexture, .category = NODECAT_GENERATOR,
     .icon = iconId::texture, .textId = 10304, .rows = kSineWaveTexture},
    {.host = pluginId::ChecksMixTexture, .className = "ChecksMixTexture", .nameString = 10014,
     .catalogueName = "Checker", .type = NodeType::checksMixTexture, .preview = kGrey, .needsData = true,
     .boxHeight = 60, .boxFlags = preview, .category = NODECAT_GENERATOR, .icon = iconId::texture, .textId = 10295,
     .rows = kChecksMixTexture},
    {.host = pluginId::ChaosTexture, .className = "ChaosTexture", .nameString = 10083, .type = NodeType::chaosTexture,
     .passLink = 1200, .passPin = Pin::texture, .trace = " TEX_CHAOS", .preview = kWhite, .needsData = true,
     .category = NODECAT_UTILITY, .icon = iconId::utility, .rows = kChaosTexture},
    {.host = pluginId::C4DNoiseTexture, .className = "C4DNoiseTexture", .name = "Noise4D", .helpButton = 2022,
     .type = NodeType::hostNoiseTexture, .trace = " C4D_NOISE", .preview = kRed, .boxHeight = 120, .boxFlags = preview,
     .category = NODECAT_GENERATOR, .icon = iconId::texture, .textId = 10284, .rows = kC4DNoiseTexture},
};

// clang-format on

constinit const std::span<const Node> family::procedural = kNodes;

} // namespace nodes
