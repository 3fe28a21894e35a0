// Nodes that read or make images.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr Choice kImageTypes[] = {{0, "Color"}, {1, "Greyscale"}, {2, "Alpha"}};
constexpr Choice kIesScalings[] = {
    {1, "Normalize peak to 1.0"}, {2, "Normalize using lamp luminance"}, {3, "Absolute photometric"},
};
constexpr Variant kImageTextureTypes[] = {
    {0, NodeType::imageTexture}, {1, NodeType::greyscaleImageTexture}, {2, NodeType::alphaImageTexture},
    {kAnyOther, NodeType::imageTexture},
};
constexpr auto kImageTexture = rows({
    {.kind = group, .label = "Image", .open = true, .element = imageTexture::imageGroup},
    {.kind = stored, .label = "File", .value = imageTexture::file, .init = Val::emptyFile()},
    {.kind = selector, .label = "Type", .value = imageTexture::type, .init = 0, .choices = kImageTypes},
    {.kind = choice, .label = "IES scaling", .value = 1121, .pin = Attribute::iesScaling, .init = 1, .flags = fixedChoice, .choices = kIesScalings},
    {.kind = special, .value = imageTexture::reload, .pin = Attribute::reload, .init = false},
    {.kind = special, .value = imageTexture::fileText, .pin = Attribute::fileName, .init = ""},
    {.kind = choice, .value = imageTexture::compression, .pin = Attribute::channelFormat, .init = 0, .conversion = minusOne},
    {.kind = special, .value = imageTexture::colorSpace, .pin = inner(Pin::colorSpace), .init = 2},
    {.kind = special, .value = imageTexture::ocioName, .pin = inner(Pin::colorSpace), .init = ""},
    {.kind = floatPair, .label = "Power", .value = imageTexture::power, .link = imageTexture::powerLink, .pin = Pin::power, .init = 1.0, .range = {0, 1000, 0.01, 0, 1}, .element = 1130, .add = {1129, 1.0}, .group = kNoGroup, .box = 1},
    {.kind = value, .label = "Gamma", .value = imageTexture::gamma, .pin = Pin::gamma, .init = 2.2, .range = {0.1, 8, 0.01}, .group = kNoGroup, .box = 2},
    {.kind = value, .label = "Invert", .value = imageTexture::invert, .pin = Pin::invert, .init = false, .group = kNoGroup, .box = 3},
    {.kind = value, .value = 1117, .pin = Pin::imageFlag466, .init = true, .missing = false, .group = kNoGroup},
    {.kind = value, .label = "Border U", .value = imageTexture::borderU, .pin = Pin::borderU, .init = 0, .choices = kRepetitionModes, .group = kNoGroup},
    {.kind = value, .label = "Border V", .value = imageTexture::borderV, .pin = Pin::borderV, .init = 0, .choices = kRepetitionModes, .group = kNoGroup},
    {.kind = transform, .label = "Transform", .link = imageTexture::transformLink, .pin = Pin::transform, .element = 1127, .add = {1127}, .group = kNoGroup, .box = 4},
    {.kind = projection, .label = "Projection", .link = imageTexture::projectionLink, .pin = Pin::projection, .element = 1126, .add = {1126}, .group = kNoGroup, .box = 5},
    {.kind = button, .label = "Reload", .add = {imageTexture::reloadButton}, .group = kNoGroup},
    {.kind = button, .label = "Open file", .add = {imageTexture::openFile}, .group = kNoGroup},
    {.kind = button, .label = "Open folder", .add = {imageTexture::openFolder}, .group = kNoGroup},
    {.kind = button, .label = "Fit transform to image", .add = {imageTexture::fitTransform}, .group = kNoGroup},
    {.kind = stored, .label = "First frame", .value = imageTexture::firstFrame, .init = 0, .group = kNoGroup},
    {.kind = stored, .label = "Last frame", .value = imageTexture::lastFrame, .init = 0, .group = kNoGroup},
    {.kind = button, .label = "Detect frames", .add = {imageTexture::detectFrames}, .group = kNoGroup},
    {.kind = stored, .label = "Frame rate", .value = 2002, .init = 25.0, .group = kNoGroup},
    {.kind = stored, .label = "Timing", .value = imageTexture::timing, .missing = 0, .choices = kTimings, .group = kNoGroup},
    {.kind = stored, .label = "Repetition", .value = 2005, .missing = 0, .choices = kRepetitions, .group = kNoGroup},
    {.kind = stored, .value = imageTexture::cachedPath, .init = ""},
    {.kind = stored, .value = imageTexture::cachedName, .missing = ""},
    {.kind = stored, .value = imageTexture::ocioLabel, .init = ""},
    {.kind = stored, .value = 1106, .init = 1.0},
    {.kind = stored, .value = 1107, .init = 1.0},
    {.kind = stored, .value = 1113, .init = true},
    {.kind = stored, .value = 1115, .init = 0},
    {.kind = stored, .value = nodeEntry::nodeDisabled, .init = false},
});

constexpr auto kBakingTexture = rows({
    {.kind = link, .label = "Texture", .link = bakingTexture::texture, .pin = Pin::texture, .failed = Failed::keeps, .box = 1},
    {.kind = value, .label = "Enabled", .value = 1401, .pin = Pin::enabled, .init = true},
    {.kind = value, .value = 1404, .pin = Pin::bakingTextureFlag355, .missing = true},
    {.kind = value, .label = "Sampling rate", .value = 1402, .pin = Pin::samplingRate, .init = 32.0, .conversion = truncate},
    {.kind = value, .value = 1403, .pin = Pin::bakingTextureInt356, .init = 0},
    {.kind = value, .label = "Border U", .value = 1407, .pin = Pin::borderU, .init = 0, .choices = kRepetitionModes},
    {.kind = value, .label = "Border V", .value = 1419, .pin = Pin::borderV, .init = 0, .choices = kRepetitionModes},
    {.kind = value, .label = "Resolution", .value = 1405, .pin = Pin::resolution, .init = 1024.0, .conversion = twice},
    {.kind = value, .label = "Power", .value = 1412, .pin = Pin::power, .init = 1.0},
    {.kind = value, .label = "Gamma", .value = 1413, .pin = Pin::gamma, .init = 2.2},
    {.kind = transform, .label = "Transform", .link = 1408, .pin = Pin::transform, .flags = emptyKeeps, .element = 1420, .add = {1420}, .box = 2},
    {.kind = projection, .label = "Projection", .link = 1409, .pin = Pin::projection, .element = 1421, .add = {1421}, .box = 3},
    {.kind = stored, .value = 1406, .init = 1024.0},
    {.kind = stored, .value = 1411, .init = false},
    {.kind = stored, .value = 1414, .init = 0.01},
    {.kind = stored, .value = 1418, .init = kBlack},
});

constexpr Choice kSources[] = {{0, "Image file"}, {1, "Source object"}};
constexpr Choice kParticleColors[] = {
    {0, "Color"}, {1, "Age"}, {2, "Radius"}, {3, "Mass"}, {4, "Speed"}, {5, "Temperature"}, {6, "Density"},
    {7, "Velocity"}, {8, "Direction"},
};
constexpr auto kInstanceColor = rows({
    {.kind = special, .label = "Source", .value = 1115, .init = 0, .choices = kSources},

    {.kind = group, .label = "Image", .open = true, .element = 1133},
    {.kind = stored, .label = "File", .value = 1108, .init = Val::emptyFile()},
    {.kind = special, .value = 1100, .pin = Attribute::fileName, .init = ""},
    {.kind = special, .value = 1004, .pin = Attribute::reload, .init = false},
    {.kind = stored, .label = "Type", .value = 1105, .init = 0, .choices = kImageTypes},
    {.kind = button, .label = "Reload", .add = {1122}},
    {.kind = button, .label = "Open file", .add = {1123}},
    {.kind = stored, .label = "First frame", .value = 2000, .init = 0},
    {.kind = stored, .label = "Last frame", .value = 2001, .init = 0},
    {.kind = stored, .label = "Frame rate", .value = 2002, .init = 25.0},
    {.kind = stored, .label = "Timing", .value = 2004, .missing = 0, .choices = kTimings},
    {.kind = stored, .label = "Repetition", .value = 2005, .missing = 0, .choices = kRepetitions},

    {.kind = group, .label = "Source object", .open = true, .element = 1134},
    {.kind = special, .label = "Source object", .link = 1116},
    {.kind = special, .label = "Particle data", .value = 1118, .init = 0, .choices = kParticleColors},
    {.kind = special, .label = "Minimum", .value = 1119, .init = 0.0},
    {.kind = special, .label = "Maximum", .value = 1120, .init = 1.0},
    {.kind = group, .label = "Colors", .open = true, .element = 1135, .group = 1134},
    {.kind = ramp, .label = "Gradient", .value = 1117},

    {.kind = group, .label = "Look", .open = true, .element = 1136},
    {.kind = floatPair, .label = "Power", .value = 1109, .link = 1101, .pin = Pin::power, .init = 1.0, .element = 1127, .add = {1126, 1.0}, .box = 1},
    {.kind = value, .label = "Gamma", .value = 1102, .pin = Pin::gamma, .init = 1.0, .missing = 2.2, .range = {0.1, 8, 0.01}, .box = 2},
    {.kind = value, .label = "Invert", .value = 1104, .pin = Pin::invert, .init = false, .box = 3},
    {.kind = transform, .label = "Transform", .link = 1110, .element = 1125, .add = {1125}, .when = sentFor(kNever)},
    {.kind = projection, .label = "Projection", .link = 1111, .element = 1124, .add = {1124}, .when = sentFor(kNever)},
    {.kind = stored, .value = 991, .init = false},
    {.kind = stored, .value = 1113, .init = true},
    {.kind = stored, .value = 1106, .init = 1.0},
    {.kind = stored, .value = 1107, .init = 1.0},
});

constexpr auto kImageTiles = rows({
    {.kind = floatPair, .label = "Power", .value = 1109, .link = 1101, .pin = Pin::power, .init = 1.0, .element = 1133, .add = {1132, 1.0}, .box = 1},
    {.kind = value, .label = "Gamma", .value = 1102, .pin = Pin::gamma, .init = 2.2, .box = 2},
    {.kind = value, .label = "Empty tiles", .value = 1122, .pin = Pin::emptyTileColor, .init = kBlack, .missing = Vector(0, 1, 0), .box = 4},
    {.kind = value, .label = "Invert", .value = 1104, .pin = Pin::invert, .init = false, .box = 3},
    {.kind = value, .value = 1121, .pin = Pin::imageFlag466, .missing = false},
    {.kind = component, .label = "Grid size X", .value = imageTiles::columns, .pin = Attribute::tileGridSize, .init = 1, .conversion = x},
    {.kind = component, .label = "Grid size Y", .value = imageTiles::rows, .pin = Attribute::tileGridSize, .init = 1, .conversion = y},
    {.kind = transform, .label = "Transform", .link = 1110, .pin = Pin::transform, .element = 1131, .add = {1131}, .box = 5},
    {.kind = projection, .label = "Projection", .link = 1111, .pin = Pin::projection, .element = 1130, .add = {1130}, .box = 6},
    {.kind = special, .value = imageTiles::fileText, .pin = Attribute::fileName, .init = "image_01_01.jpg"},
    {.kind = special, .label = "Name pattern", .value = imageTiles::pattern, .missing = ""},
    {.kind = special, .label = "Start", .value = imageTiles::start, .init = 1},
    {.kind = group, .label = "Image", .element = imageTiles::imageGroup},
    {.kind = special, .value = imageTiles::colorSpace, .pin = inner(Pin::colorSpace), .init = 0},
    {.kind = special, .value = imageTiles::ocioName, .pin = inner(Pin::colorSpace), .init = "", .group = kNoGroup},
    {.kind = stored, .label = "File", .value = 1108, .missing = Val::emptyFile(), .group = kNoGroup},
    {.kind = stored, .value = 992, .missing = ""},
    {.kind = stored, .value = 993, .init = ""},
    {.kind = stored, .value = 1118, .init = 2},
    {.kind = stored, .label = "Tiles", .value = imageTiles::list, .missing = "", .group = kNoGroup},
    {.kind = stored, .value = imageTiles::ocioLabel, .init = ""},
    {.kind = stored, .value = 1105, .missing = 0},
    {.kind = stored, .value = 1004, .init = false},
    {.kind = stored, .value = 991, .init = false},
    {.kind = stored, .value = 1113, .init = true},
    {.kind = stored, .value = 1106, .init = 1.0},
    {.kind = stored, .value = 1107, .init = 1.0},
    {.kind = stored, .label = "First frame", .value = 2000, .init = 0, .group = kNoGroup},
    {.kind = stored, .label = "Last frame", .value = 2001, .init = 0, .group = kNoGroup},
    {.kind = stored, .label = "Frame rate", .value = 2002, .init = 25.0, .group = kNoGroup},
    {.kind = button, .label = "Reload", .add = {imageTiles::reloadButton}, .group = kNoGroup},
    {.kind = button, .label = "Pattern from file name", .add = {imageTiles::patternButton}, .group = kNoGroup},
    {.kind = button, .label = "List tiles", .add = {imageTiles::listButton}, .group = kNoGroup},
    {.kind = stored, .label = "Timing", .value = 2004, .missing = 0, .choices = kTimings, .group = kNoGroup},
    {.kind = stored, .label = "Repetition", .value = 2005, .missing = 0, .choices = kRepetitions, .group = kNoGroup},
});

constexpr Node kNodes[] = {
    {.host = pluginId::ImageTexture, .className = "ImageTexture", .nameString = 10025,
     .catalogueName = "Image texture", .helpButton = 1135, .variants = kImageTextureTypes, .boxHeight = 120,
     .boxFlags = preview, .boxType = NodeType::imageTexture, .category = NODECAT_TEXTURE, .icon = iconId::image,
     .textId = 10277, .rows = kImageTexture},
    {.host = pluginId::BakingTexture, .className = "BakingTexture", .nameString = 10065,
     .catalogueName = "Baking texture", .helpButton = 1422, .type = NodeType::bakingTexture, .passLink = 1400,
     .passPin = Pin::texture, .trace = " BAKING_TEXTURE ", .preview = kWhite, .channelLink = 1400, .needsData = true,
     .boxHeight = 120, .boxFlags = preview, .category = NODECAT_TEXTURE, .icon = iconId::texture, .textId = 10272,
     .rows = kBakingTexture},
    {.host = pluginId::InstanceColor, .className = "InstanceColor", .nameString = 10046,
     .catalogueName = "Instance color", .helpButton = 1132, .type = NodeType::instanceColor,
     .trace = " INSTANCE_COLOR ", .boxHeight = 120, .boxFlags = preview, .category = NODECAT_GENERATOR,
     .icon = iconId::texture, .textId = 10305, .rows = kInstanceColor},
    {.host = pluginId::ImageTiles, .className = "ImageTiles", .nameString = 10047, .catalogueName = "Image tiles",
     .helpButton = 1138, .type = NodeType::imageTiles, .trace = " IMAGE_TILES ", .boxHeight = 120, .boxFlags = preview,
     .category = NODECAT_TEXTURE, .icon = iconId::image, .textId = 10273, .rows = kImageTiles},
};

// clang-format on

constinit const std::span<const Node> family::images = kNodes;

} // namespace nodes
