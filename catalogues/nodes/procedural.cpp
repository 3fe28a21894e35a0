// Patterns from formulas.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr auto kRidgedFractal = rows({
    {.kind = floatPair, .label = "Power", .value = 1219, .link = 1210, .init = 0.9,
     .pin = Pin::power,
     .element = 1229, .add = {1226, 1.0}, .box = 1,
     .help = "Makes the pattern brighter."},
    {.kind = floatPair, .label = "Offset", .value = 1220, .link = 1211, .init = 0.0,
     .pin = Pin::offset,
     .element = 1230, .add = {1227, 0.0}, .box = 2,
     .help = "Moves through the pattern: animate it to let the pattern flow."},
    {.kind = floatPair, .label = "Lacunarity", .value = 1221, .link = 1214, .init = 0.5,
     .pin = Pin::lacunarity,
     .element = 1231, .add = {1228, 0.5}, .box = 3,
     .help = "How much finer each further pattern is: 2 is half as large."},
    {.kind = value, .label = "Octaves", .value = 1212, .init = 3.0, .missing = 0.0,
     .pin = Pin::octaves, .conversion = truncate,
     .range = kOctaves},
    {.kind = transform, .label = "Transform", .link = 1218,
     .pin = Pin::transform,
     .element = 1224, .add = {1224}, .box = 4},
    {.kind = projection, .label = "Projection", .link = 1222,
     .pin = Pin::projection,
     .element = 1225, .add = {1225}, .box = 5},
});
constexpr Start kRidgedFractalStarts[] = {{1215, 1.0}, {1216, 1.0}, {1217, 1.0}, {1223, 2}};

constexpr auto kMarbleTexture = rows({
    {.kind = floatPair, .label = "Power", .value = 1131, .link = 1120, .init = 1.0,
     .pin = Pin::power,
     .element = 1137, .add = {1143, 1.0}, .box = 1,
     .help = "Makes the pattern brighter."},
    {.kind = floatPair, .label = "Offset", .value = 1132, .link = 1122, .init = 0.0,
     .pin = Pin::offset,
     .element = 1138, .add = {1144, 0.0}, .box = 2,
     .help = "Moves through the pattern: animate it to let the pattern flow."},
    {.kind = floatPair, .label = "Omega", .value = 1133, .link = 1124, .init = 0.5,
     .pin = Pin::omega,
     .element = 1139, .add = {1145, 0.5}, .box = 3},
    {.kind = floatPair, .label = "Variance", .value = 1134, .link = 1125, .init = 0.5,
     .pin = Pin::variance,
     .element = 1140, .add = {1146, 0.5}, .box = 4,
     .help = "How far the bands are bent."},
    {.kind = value, .label = "Octaves", .value = 1123, .init = 5.0, .missing = 0.0,
     .pin = Pin::octaves, .conversion = truncate,
     .range = kOctaves, .box = 5},
    {.kind = transform, .label = "Transform", .link = 1130,
     .pin = Pin::transform, .flags = emptyKeeps,
     .element = 1147, .add = {1147}, .box = 6},
    {.kind = projection, .label = "Projection", .link = 1135,
     .pin = Pin::projection,
     .element = 1148, .add = {1148}, .box = 7},
});
constexpr Start kMarbleTextureStarts[] = {{1126, 1.0}, {1127, 1.0}, {1128, 1.0}, {1136, 2}};

constexpr auto kTurbulenceTexture = rows({
    {.kind = floatPair, .label = "Power", .value = 1232, .link = 1220, .init = 1.0,
     .pin = Pin::power,
     .element = 1247, .add = {1240, 1.0}, .box = 1,
     .help = "Makes the pattern brighter."},
    {.kind = floatPair, .label = "Offset", .value = 1233, .link = 1221, .init = 0.0,
     .pin = Pin::offset,
     .element = 1248, .add = {1241, 0.0}, .box = 2,
     .help = "Moves through the pattern: animate it to let the pattern flow."},
    {.kind = floatPair, .label = "Omega", .value = 1234, .link = 1224, .init = 0.5,
     .pin = Pin::omega,
     .element = 1249, .add = {1242, 0.5}, .box = 3},
    {.kind = value, .label = "Gamma", .value = 1239, .init = 1.0, .pin = Pin::gamma,
     .help = kPatternGamma},
    {.kind = value, .label = "Invert", .value = 1238, .init = false, .pin = Pin::invert, .box = 4},
    {.kind = value, .label = "Turbulence", .value = 1237, .init = true, .pin = Pin::turbulence,
     .help = "Folds the pattern, as smoke and fire do. Off, it is soft as clouds."},
    {.kind = value, .label = "Octaves", .value = 1222, .init = 3.0, .missing = 0.0,
     .pin = Pin::octaves, .conversion = truncate,
     .range = kOctaves},
    {.kind = transform, .label = "Transform", .link = 1228,
     .pin = Pin::transform,
     .element = 1243, .add = {1243}, .box = 5},
    {.kind = projection, .label = "Projection", .link = 1231,
     .pin = Pin::projection,
     .element = 1244, .add = {1244}, .box = 6},
});
constexpr Start kTurbulenceTextureStarts[] = {{1225, 1.0}, {1226, 1.0}, {1227, 1.0}, {1235, 2}, {1230, kBlack}};

constexpr Choice kNoiseTypes[] = {{0, "Perlin"}, {1, "Turbulence"}, {2, "Circular"}, {3, "Chips"}};
constexpr auto kNoiseTexture = rows({
    {.kind = floatPair, .label = "Power", .value = 1228, .link = 1220, .init = 1.0,
     .pin = Pin::power,
     .element = 1238, .add = {1237, 1.0}, .box = 1,
     .help = "Makes the pattern brighter."},
    {.kind = value, .label = "Invert", .value = 1227, .init = false, .pin = Pin::invert, .box = 5},
    {.kind = value, .label = "Gamma", .value = 1231, .init = 1.0, .pin = Pin::gamma, .box = 6,
     .help = kPatternGamma},
    {.kind = value, .label = "Omega", .value = 1230, .init = 0.5, .pin = Pin::omega, .box = 4},
    {.kind = value, .label = "Contrast", .value = 1232, .init = 0.01, .pin = Pin::contrast, .box = 7,
     .help = "Drives the greys apart: higher leaves only black and white."},
    {.kind = value, .label = "Octaves", .value = 1225, .init = 5, .pin = Pin::octaves, .range = kOctaves, .box = 3},
    {.kind = choice, .label = "Type", .value = 1226, .init = 0,
     .pin = Pin::noiseType,
     .choices = kNoiseTypes, .box = 2,
     .help = "The shape of the pattern: clouds, smoke, rings or chips."},
    {.kind = transform, .label = "Transform", .link = 1223,
     .pin = Pin::transform,
     .element = 1240, .add = {1240}, .box = 8},
    {.kind = projection, .label = "Projection", .link = 1224,
     .pin = Pin::projection,
     .element = 1241, .add = {1241}, .box = 9},
});
constexpr Start kNoiseTextureStarts[] = {{1229, 0.0}, {1236, kBlack}};

constexpr Choice kWaves[] = {{0, "Sine"}, {1, "Triangle"}, {2, "Saw"}};
constexpr Variant kSineWaveTextureTypes[] = {
    {0, NodeType::sineWaveTexture}, {1, NodeType::triangleWaveTexture}, {2, NodeType::sawWaveTexture},
};
constexpr auto kSineWaveTexture = rows({
    {.kind = selector, .label = "Type", .value = sineWave::kind, .init = 0, .choices = kWaves,
     .help = "The shape of the waves: round, straight, or with a sharp edge."},
    {.kind = link, .label = "Offset", .link = 1250, .pin = Pin::offset, .flags = inside, .box = 1,
     .help = "Moves the waves; a texture bends them."},
    {.kind = transform, .label = "Transform", .link = sineWave::transformLink,
     .pin = Pin::transform,
     .element = 1264, .add = {1264}, .box = 2},
    {.kind = projection, .label = "Projection", .link = sineWave::projectionLink,
     .pin = Pin::projection,
     .element = 1265, .add = {1265}, .box = 3},
});
constexpr Start kSineWaveTextureStarts[] = {
    {1251, false}, {1252, 0.0}, {1253, 0.0}, {1254, 0.0}, {1255, 0.0}, {1256, 0.0}, {1257, 0.0}, {1258, 1.0},
    {1259, 1.0}, {1260, 1.0},
};

constexpr auto kChecksMixTexture = rows({
    {.kind = transform, .label = "Transform", .link = 1033,
     .pin = Pin::transform,
     .element = 1038, .add = {1038}, .box = 1},
    {.kind = projection, .label = "Projection", .link = 1034,
     .pin = Pin::projection,
     .element = 1039, .add = {1039}, .box = 2},
});
constexpr Start kChecksMixTextureStarts[] = {{1030, Vector(4.0)}, {1031, kBlack}, {1032, kBlack}};

constexpr auto kChaosTexture = rows({
    {.kind = link, .label = "Texture", .link = 1200, .pin = Pin::texture, .failed = Failed::keeps, .box = 1,
     .help = "The image that is repeated."},
    {.kind = value, .label = "Blending exponent", .value = 1202, .init = 4.0, .pin = Pin::blendingExponent,
     .help = "How sharply one piece goes over into the next."},
    {.kind = value, .label = "Coverage", .value = 1203, .init = 0.5, .pin = Pin::coverage, .range = kShare,
     .help = "How large the pieces are."},
    {.kind = value, .label = "Scale variation", .value = 1204, .init = 0.5, .missing = 4.0, .pin = Pin::scaleVariation,
     .help = "How much their sizes differ."},
    {.kind = value, .value = 1205, .init = false, .pin = Pin::chaosFlag624},
    {.kind = value, .value = 1211, .init = false, .pin = Pin::chaosFlag629},
    {.kind = value, .label = "Seed", .value = 1208, .init = 0, .pin = Pin::seed,
     .help = "Another number gives another pattern of the same kind."},
    {.kind = component, .label = "Resolution X", .value = 1190, .init = 4096, .pin = Pin::resolution, .conversion = x},
    {.kind = component, .label = "Resolution Y", .value = 1191, .init = 4096, .pin = Pin::resolution, .conversion = y},
    {.kind = value, .label = "Maximum rotation", .value = 1209, .init = 360.0,
     .pin = Pin::maximumRotation, .conversion = truncate,
     .help = "How far pieces are turned, in degrees: 0 for wood and cloth, whose threads have a direction."},
    {.kind = value, .value = 1207, .init = false, .pin = Pin::chaosFlag625},
    {.kind = transform, .label = "Transform", .link = 1206,
     .pin = Pin::chaosTransform, .flags = emptyKeeps,
     .element = 1213, .add = {1213}, .box = 2},
});

// Of the host's noise, by what they look like.
constexpr Choice kHostNoiseTypes[] = {
    {-1, "Cells (hollow)"}, {0, "Hills"}, {1, "Cells"}, {2, "Folds"}, {3, "Waves"}, {4, "Cells (hard)"}, {5, "Walls"},
    {6, "Hills (hard)"}, {7, "Folds (hard)"}, {8, "Hills (rings)"}, {9, "Waves (hard)"}, {10, "Hills (hollow)"},
    {11, "Hills (wide)"}, {12, "Waves (rings)"}, {13, "Hills (wide, hard)"}, {14, "Folds (rings)"},
    {15, "Cells (rings)"}, {16, "Waves (hollow)"}, {17, "Hills (wide, rings)"}, {18, "Folds (hollow)"},
    {19, "Folds (wide)"}, {20, "Folds (wide, hard)"}, {21, "Waves (wide)"}, {22, "Cells (wide)"},
    {23, "Walls (hard)"}, {24, "Cells (wide, rings)"}, {25, "Cells (wide, hollow)"}, {26, "Walls (rings)"},
    {27, "Walls (hollow)"}, {28, "Waves (wide, hard)"}, {29, "Folds (wide, rings)"}, {30, "Walls (wide)"},
};
constexpr auto kC4DNoiseTexture = rows({
    {.kind = floatPair, .label = "Power", .value = 2000, .link = 2001, .init = 1.0,
     .pin = Pin::power,
     .element = 2018, .add = {2015, 1.0}, .box = 1,
     .help = "Makes the pattern brighter."},
    {.kind = value, .label = "Octaves", .value = 2003, .init = 5.0, .missing = 0.0,
     .pin = Pin::octaves,
     .range = {1, 16, 0.1}},
    {.kind = choice, .label = "Noise type", .value = 2002, .missing = 0, .pin = Pin::noiseType, .choices = kHostNoiseTypes,
     .help = "The shape of the pattern."},
    {.kind = value, .label = "Time", .value = 2010, .init = 0.0, .pin = Pin::time,
     .help = "Lets the pattern change its shape."},
    {.kind = value, .label = "Lacunarity", .value = 2004, .init = 2.1, .missing = 0.0, .pin = Pin::lacunarity,
     .help = "How much finer each further pattern is: 2 is half as large."},
    {.kind = value, .label = "Gain", .value = 2005, .init = 0.5, .missing = 0.0, .pin = Pin::gain, .box = 2,
     .help = "How strong the fine details are, compared with the coarse ones."},
    {.kind = value, .label = "Seed", .value = 2014, .init = 0, .pin = Pin::seed,
     .help = "Another number gives another pattern of the same kind."},
    {.kind = value, .value = 2013, .init = 0.0, .pin = Pin::noiseValue569},
    {.kind = value, .label = "Animated", .value = 2012, .init = true, .missing = false, .pin = Pin::animated,
     .help = "The pattern changes by itself as time goes on."},
    {.kind = value, .value = 2011, .init = false, .pin = Pin::noiseFlag567},
    {.kind = transform, .label = "Transform", .link = hostNoise::transformLink,
     .pin = Pin::transform, .flags = emptyKeeps,
     .element = 2016, .add = {2016}, .box = 3},
    {.kind = special, .label = "Scale", .value = hostNoise::scale, .init = 1.0, .missing = 0.0,
     .pin = inner(Pin::transform),
     .help = "The size of the pattern."},
    {.kind = special, .label = "Scale XYZ", .value = hostNoise::scaleVector, .init = kWhite,
     .pin = inner(Pin::transform),
     .range = {0, 0, 0.01},
     .help = "The size of the pattern along each axis."},
    {.kind = projection, .label = "Projection", .link = 2009,
     .pin = Pin::projection,
     .element = 2017, .add = {2017}, .box = 4},
});

constexpr Node kNodes[] = {
    {.host = pluginId::RidgedFractal, .className = "RidgedFractal", .nameString = 10029,
     .catalogueName = "Ridged fractal", .type = NodeType::ridgedFractal, .trace = " RGFRACTAL ", .preview = kWhite,
     .needsData = true, .boxHeight = 120, .boxFlags = preview, .category = NODECAT_GENERATOR,
     .icon = iconId::texture, .rows = kRidgedFractal, .starts = kRidgedFractalStarts},
    {.host = pluginId::MarbleTexture, .className = "MarbleTexture", .nameString = 10027, .catalogueName = "Marble",
     .type = NodeType::marbleTexture, .passLink = 1120, .passPin = Pin::power, .trace = " MARBLE_TEXTURE ",
     .preview = kWhite, .needsData = true, .boxHeight = 120, .boxFlags = preview, .category = NODECAT_GENERATOR,
     .icon = iconId::texture, .rows = kMarbleTexture, .starts = kMarbleTextureStarts},
    {.host = pluginId::TurbulenceTexture, .className = "TurbulenceTexture", .nameString = 10033,
     .catalogueName = "Turbulence", .type = NodeType::turbulenceTexture, .preview = kWhite, .needsData = true,
     .boxHeight = 140, .boxFlags = preview, .category = NODECAT_GENERATOR, .icon = iconId::texture,
     .rows = kTurbulenceTexture, .starts = kTurbulenceTextureStarts},
    {.host = pluginId::NoiseTexture, .className = "NoiseTexture", .nameString = 10064,
     .catalogueName = "Lumora noise", .type = NodeType::noiseTexture, .trace = " NOISE_TEXTURE ", .preview = kWhite,
     .needsData = true, .boxFlags = preview, .category = NODECAT_GENERATOR, .icon = iconId::texture,
     .rows = kNoiseTexture, .starts = kNoiseTextureStarts},
    {.host = pluginId::SineWaveTexture, .className = "SineWaveTexture", .nameString = 10031,
     .catalogueName = "Sine wave", .variants = kSineWaveTextureTypes, .passLink = 1250, .passPin = Pin::offset,
     .preview = kWhite, .needsData = true, .boxType = NodeType::sineWaveTexture, .category = NODECAT_GENERATOR,
     .icon = iconId::texture, .rows = kSineWaveTexture, .starts = kSineWaveTextureStarts},
    {.host = pluginId::ChecksMixTexture, .className = "ChecksMixTexture", .nameString = 10014,
     .catalogueName = "Checker", .type = NodeType::checksMixTexture, .preview = kGrey, .needsData = true,
     .boxHeight = 60, .boxFlags = preview, .category = NODECAT_GENERATOR, .icon = iconId::texture,
     .rows = kChecksMixTexture, .starts = kChecksMixTextureStarts},
    {.host = pluginId::ChaosTexture, .className = "ChaosTexture", .nameString = 10083, .type = NodeType::chaosTexture,
     .passLink = 1200, .passPin = Pin::texture, .trace = " TEX_CHAOS", .preview = kWhite, .needsData = true,
     .category = NODECAT_UTILITY, .icon = iconId::utility, .rows = kChaosTexture},
    {.host = pluginId::C4DNoiseTexture, .className = "C4DNoiseTexture", .name = "Noise4D", .helpButton = 2022,
     .type = NodeType::hostNoiseTexture, .trace = " C4D_NOISE", .preview = kRed, .boxHeight = 120, .boxFlags = preview,
     .category = NODECAT_GENERATOR, .icon = iconId::texture, .rows = kC4DNoiseTexture},
};

// clang-format on

constinit const std::span<const Node> family::procedural = kNodes;

} // namespace nodes
