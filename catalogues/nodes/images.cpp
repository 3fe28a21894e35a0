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
// What several of them say.
constexpr Text kPower = "Makes the image brighter or darker: 1 leaves it as it is.";
constexpr Text kLegacyGamma = "How dark the middle tones are, in the colour space \"Linear sRGB + legacy gamma\" alone: 2.2 for pictures as screens show them, 1 for data.";
constexpr Text kFirstFrame = "The number of the first file, when the image is one of a sequence.";
constexpr Text kLastFrame = "The number of the last file. 0: it is a single image.";
constexpr Text kFrameRate = "How many files show in a second.";
constexpr Text kTiming = "How files follow the time: one for each frame, by their own rate, or spread over a range. "
                         "The first file shows at frame 0. For a shot that begins later, choose \"Range\", and type "
                         "its first and last frame.";
constexpr Text kAfterLast = "What follows the last file: it stays, the sequence begins again, or it runs back.";

constexpr auto kImageTexture = rows({
    {.kind = group, .label = "Image", .element = imageTexture::imageGroup, .open = true},
    {.kind = stored, .label = "File", .value = imageTexture::file, .init = Val::emptyFile(),
     .help = "The image, or the first one of a sequence. \"Detect frames\" finds the others."},
    {.kind = selector, .label = "Type", .value = imageTexture::type, .init = 0, .choices = kImageTypes,
     .help = "What is read: colours, a grey that takes a third of the memory, or the alpha channel alone."},
    {.kind = choice, .label = "IES scaling", .value = 1121, .init = 1,
     .pin = Attribute::iesScaling,
     .choices = kIesScalings, .look = fixedChoice,
     .help = "How bright the light file of a real lamp counts, when the image is one."},
    {.kind = special, .value = imageTexture::reload, .init = false, .pin = Attribute::reload},
    {.kind = special, .value = imageTexture::fileText, .init = "", .pin = Attribute::fileName},
    {.kind = choice, .value = imageTexture::compression, .init = 0,
     .pin = Attribute::channelFormat, .conversion = minusOne},
    {.kind = special, .value = imageTexture::colorSpace, .init = 2, .pin = inner(Pin::colorSpace)},
    {.kind = special, .value = imageTexture::ocioName, .init = "", .pin = inner(Pin::colorSpace)},
    {.kind = floatPair, .label = "Power", .value = imageTexture::power, .link = imageTexture::powerLink, .init = 1.0,
     .pin = Pin::power,
     .range = {0, 1000, 0.01, 0, 1}, .element = 1130, .add = {1129, 1.0}, .group = kNoGroup, .box = 1,
     .help = kPower},
    {.kind = value, .label = "Gamma", .value = imageTexture::gamma, .init = 2.2,
     .pin = Pin::gamma,
     .range = {0.1, 8, 0.01}, .group = kNoGroup, .box = 2,
     .help = kLegacyGamma},
    {.kind = value, .label = "Invert", .value = imageTexture::invert, .init = false,
     .pin = Pin::invert,
     .group = kNoGroup, .box = 3},
    {.kind = value, .value = 1117, .init = true, .missing = false, .pin = Pin::imageFlag466, .group = kNoGroup},
    {.kind = value, .label = "Border U", .value = imageTexture::borderU, .init = 0,
     .pin = Pin::borderU,
     .choices = kRepetitionModes, .group = kNoGroup},
    {.kind = value, .label = "Border V", .value = imageTexture::borderV, .init = 0,
     .pin = Pin::borderV,
     .choices = kRepetitionModes, .group = kNoGroup},
    {.kind = transform, .label = "Transform", .link = imageTexture::transformLink,
     .pin = Pin::transform,
     .element = 1127, .add = {1127}, .group = kNoGroup, .box = 4},
    {.kind = projection, .label = "Projection", .link = imageTexture::projectionLink,
     .pin = Pin::projection,
     .element = 1126, .add = {1126}, .group = kNoGroup, .box = 5},
    {.kind = group, .element = 1143, .columns = 3, .open = true},
    {.kind = button, .label = "Reload", .add = {imageTexture::reloadButton}},
    {.kind = button, .label = "Open file", .add = {imageTexture::openFile}},
    {.kind = button, .label = "Open folder", .add = {imageTexture::openFolder},
     .help = "Shows the image's folder."},
    {.kind = button, .label = "Detect frames", .add = {imageTexture::detectFrames},
     .help = "Looks for the other images of a sequence, and sets its first and last frame."},
    {.kind = button, .label = "Fit transform", .add = {imageTexture::fitTransform},
     .help = "Gives the transform the image's proportions, so that it is not stretched."},
    {.kind = stored, .label = "First frame", .value = imageTexture::firstFrame, .init = 0, .group = kNoGroup,
     .help = kFirstFrame},
    {.kind = stored, .label = "Last frame", .value = imageTexture::lastFrame, .init = 0, .group = kNoGroup,
     .help = kLastFrame},
    {.kind = stored, .label = "Frame rate", .value = 2002, .init = 25.0, .group = kNoGroup,
     .help = kFrameRate},
    {.kind = stored, .label = "Timing", .value = imageTexture::timing, .missing = 0,
     .choices = kTimings, .group = kNoGroup,
     .help = kTiming},
    {.kind = stored, .label = "Repetition", .value = 2005, .missing = 0, .choices = kRepetitions, .group = kNoGroup,
     .help = kAfterLast},
});
constexpr Start kImageTextureStarts[] = {
    {imageTexture::cachedPath, ""}, {imageTexture::ocioLabel, ""}, {1106, 1.0}, {1107, 1.0}, {1113, true}, {1115, 0},
    {nodeEntry::nodeDisabled, false},
};

constexpr auto kBakingTexture = rows({
    {.kind = link, .label = "Texture", .link = bakingTexture::texture,
     .pin = Pin::texture, .failed = Failed::keeps,
     .box = 1,
     .help = "What is computed into an image."},
    {.kind = value, .label = "Enabled", .value = 1401, .init = true, .pin = Pin::enabled,
     .help = "Off, the texture goes on as it is, without an image."},
    {.kind = value, .value = 1404, .missing = true, .pin = Pin::bakingTextureFlag355},
    {.kind = value, .label = "Sampling rate", .value = 1402, .init = 32.0,
     .pin = Pin::samplingRate, .conversion = truncate,
     .help = "Smooths the image: more is finer, and takes longer to compute."},
    {.kind = value, .value = 1403, .init = 0, .pin = Pin::bakingTextureInt356},
    {.kind = value, .label = "Border U", .value = 1407, .init = 0, .pin = Pin::borderU, .choices = kRepetitionModes},
    {.kind = value, .label = "Border V", .value = 1419, .init = 0, .pin = Pin::borderV, .choices = kRepetitionModes},
    {.kind = value, .label = "Resolution", .value = 1405, .init = 1024.0, .pin = Pin::resolution, .conversion = twice,
     .help = "Edge length of the image in pixels: raise it when it looks blurred."},
    {.kind = value, .label = "Power", .value = 1412, .init = 1.0, .pin = Pin::power,
     .help = kPower},
    {.kind = value, .label = "Gamma", .value = 1413, .init = 2.2, .pin = Pin::gamma,
     .help = "2.2 leaves the texture as it is; lower values make its middle tones brighter, higher ones darker."},
    {.kind = transform, .label = "Transform", .link = 1408,
     .pin = Pin::transform, .flags = emptyKeeps,
     .element = 1420, .add = {1420}, .box = 2},
    {.kind = projection, .label = "Projection", .link = 1409,
     .pin = Pin::projection,
     .element = 1421, .add = {1421}, .box = 3},
});
constexpr Start kBakingTextureStarts[] = {{1406, 1024.0}, {1411, false}, {1414, 0.01}, {1418, kBlack}};

constexpr Choice kSources[] = {{0, "Image file"}, {1, "Source object"}};
constexpr Choice kParticleColors[] = {
    {0, "Color"}, {1, "Age"}, {2, "Radius"}, {3, "Mass"}, {4, "Speed"}, {5, "Temperature"}, {6, "Density"},
    {7, "Velocity"}, {8, "Direction"},
};
constexpr auto kInstanceColor = rows({
    {.kind = special, .label = "Source", .value = 1115, .init = 0, .choices = kSources,
     .help = "Colours by the place of a copy in an image, or those of an object, such as particles."},

    {.kind = group, .label = "Image", .element = 1133, .open = true},
    {.kind = stored, .label = "File", .value = 1108, .init = Val::emptyFile(),
     .help = "An image with one pixel for each copy, row by row from its lower left corner."},
    {.kind = special, .value = 1100, .init = "", .pin = Attribute::fileName},
    {.kind = special, .value = 1004, .init = false, .pin = Attribute::reload},
    {.kind = stored, .label = "Type", .value = 1105, .init = 0, .choices = kImageTypes},
    {.kind = button, .label = "Reload", .add = {1122}},
    {.kind = button, .label = "Open file", .add = {1123}},
    {.kind = stored, .label = "First frame", .value = 2000, .init = 0,
     .help = kFirstFrame},
    {.kind = stored, .label = "Last frame", .value = 2001, .init = 0,
     .help = kLastFrame},
    {.kind = stored, .label = "Frame rate", .value = 2002, .init = 25.0,
     .help = kFrameRate},
    {.kind = stored, .label = "Timing", .value = 2004, .missing = 0, .choices = kTimings,
     .help = kTiming},
    {.kind = stored, .label = "Repetition", .value = 2005, .missing = 0, .choices = kRepetitions,
     .help = kAfterLast},

    {.kind = group, .label = "Source object", .element = 1134, .open = true},
    {.kind = special, .label = "Source object", .link = 1116,
     .help = "The cloner or the particles whose colours show. For several cloners with one material, take the host's "
             "\"Mg color shader\"."},
    {.kind = special, .label = "Particle data", .value = 1118, .init = 0, .choices = kParticleColors,
     .help = "What about a particle decides on its colour."},
    {.kind = special, .label = "Minimum", .value = 1119, .init = 0.0},
    {.kind = special, .label = "Maximum", .value = 1120, .init = 1.0},
    {.kind = group, .label = "Colors", .element = 1135, .open = true, .group = 1134},
    {.kind = ramp, .label = "Gradient", .value = 1117},

    {.kind = group, .label = "Look", .element = 1136, .open = true},
    {.kind = floatPair, .label = "Power", .value = 1109, .link = 1101, .init = 1.0,
     .pin = Pin::power,
     .element = 1127, .add = {1126, 1.0}, .box = 1,
     .help = kPower},
    {.kind = value, .label = "Gamma", .value = 1102, .init = 1.0, .missing = 2.2,
     .pin = Pin::gamma,
     .range = {0.1, 8, 0.01}, .box = 2,
     .help = "How dark the middle tones of the image are: 2.2 for pictures as screens show them, 1 for data. The colours "
             "of an object stay as they are."},
    {.kind = value, .label = "Invert", .value = 1104, .init = false, .pin = Pin::invert, .box = 3},
    {.kind = transform, .label = "Transform", .link = 1110, .when = sentFor(kNever), .element = 1125, .add = {1125}},
    {.kind = projection, .label = "Projection", .link = 1111, .when = sentFor(kNever), .element = 1124, .add = {1124}},
});
constexpr Start kInstanceColorStarts[] = {{991, false}, {1113, true}, {1106, 1.0}, {1107, 1.0}};

constexpr auto kImageTiles = rows({
    {.kind = group, .label = "Image", .element = imageTiles::imageGroup, .open = true},
    {.kind = stored, .label = "File", .value = 1108, .missing = Val::emptyFile(),
     .help = "One of the images: the others are found by its name."},
    {.kind = special, .value = imageTiles::fileText, .init = "image_01_01.jpg", .pin = Attribute::fileName},
    {.kind = button, .label = "Pattern from file name", .add = {imageTiles::patternButton},
     .help = "Finds the number of the tile in the name of the file, and makes the pattern from it."},
    {.kind = special, .label = "Name pattern", .value = imageTiles::pattern, .missing = "",
     .help = "The name of all files, with a place for the number of the tile."},
    {.kind = special, .label = "Start", .value = imageTiles::start, .init = 1,
     .help = "The number of the first tile."},
    {.kind = component, .label = "Grid size X", .value = imageTiles::columns, .init = 1,
     .pin = Attribute::tileGridSize, .conversion = x,
     .help = "How many images lie side by side: 10 where the row above 1001 begins with 1011 (UDIM)."},
    {.kind = component, .label = "Grid size Y", .value = imageTiles::rows, .init = 1,
     .pin = Attribute::tileGridSize, .conversion = y,
     .help = "How many images lie above each other."},
    {.kind = stored, .label = "Tiles", .value = imageTiles::list, .missing = ""},
    {.kind = button, .label = "List tiles", .add = {imageTiles::listButton},
     .help = "Looks for the files of all tiles."},
    {.kind = button, .label = "Reload", .add = {imageTiles::reloadButton}},
    {.kind = special, .value = imageTiles::colorSpace, .init = 0, .pin = inner(Pin::colorSpace)},
    {.kind = special, .value = imageTiles::ocioName, .init = "", .pin = inner(Pin::colorSpace), .group = kNoGroup},
    {.kind = floatPair, .label = "Power", .value = 1109, .link = 1101, .init = 1.0,
     .pin = Pin::power,
     .element = 1133, .add = {1132, 1.0}, .group = kNoGroup, .box = 1,
     .help = kPower},
    {.kind = value, .label = "Gamma", .value = 1102, .init = 2.2, .pin = Pin::gamma, .group = kNoGroup, .box = 2,
     .help = kLegacyGamma},
    {.kind = value, .label = "Empty tiles", .value = 1122, .init = kBlack, .missing = Vector(0, 1, 0),
     .pin = Pin::emptyTileColor,
     .group = kNoGroup, .box = 4,
     .help = "The colour where no image is."},
    {.kind = value, .label = "Invert", .value = 1104, .init = false, .pin = Pin::invert, .group = kNoGroup, .box = 3},
    {.kind = value, .value = 1121, .missing = false, .pin = Pin::imageFlag466, .group = kNoGroup},
    {.kind = transform, .label = "Transform", .link = 1110,
     .pin = Pin::transform,
     .element = 1131, .add = {1131}, .group = kNoGroup, .box = 5},
    {.kind = projection, .label = "Projection", .link = 1111,
     .pin = Pin::projection,
     .element = 1130, .add = {1130}, .group = kNoGroup, .box = 6},
    {.kind = stored, .label = "First frame", .value = 2000, .init = 0, .group = kNoGroup,
     .help = kFirstFrame},
    {.kind = stored, .label = "Last frame", .value = 2001, .init = 0, .group = kNoGroup,
     .help = kLastFrame},
    {.kind = stored, .label = "Frame rate", .value = 2002, .init = 25.0, .group = kNoGroup,
     .help = kFrameRate},
    {.kind = stored, .label = "Timing", .value = 2004, .missing = 0, .choices = kTimings, .group = kNoGroup,
     .help = kTiming},
    {.kind = stored, .label = "Repetition", .value = 2005, .missing = 0, .choices = kRepetitions, .group = kNoGroup,
     .help = kAfterLast},
});
constexpr Start kImageTilesStarts[] = {
    {993, ""}, {1118, 2}, {imageTiles::ocioLabel, ""}, {1004, false}, {991, false}, {1113, true}, {1106, 1.0},
    {1107, 1.0},
};

constexpr Node kNodes[] = {
    {.host = pluginId::ImageTexture, .className = "ImageTexture", .nameString = 10025,
     .catalogueName = "Image texture", .helpButton = 1135, .variants = kImageTextureTypes, .boxHeight = 120,
     .boxFlags = preview, .boxType = NodeType::imageTexture, .category = NODECAT_TEXTURE, .icon = iconId::image,
     .rows = kImageTexture, .starts = kImageTextureStarts},
    {.host = pluginId::BakingTexture, .className = "BakingTexture", .nameString = 10065,
     .catalogueName = "Baking texture", .helpButton = 1422, .type = NodeType::bakingTexture, .passLink = 1400,
     .passPin = Pin::texture, .trace = " BAKING_TEXTURE ", .preview = kWhite, .channelLink = 1400, .needsData = true,
     .boxHeight = 120, .boxFlags = preview, .category = NODECAT_TEXTURE, .icon = iconId::texture,
     .rows = kBakingTexture, .starts = kBakingTextureStarts},
    {.host = pluginId::InstanceColor, .className = "InstanceColor", .nameString = 10046,
     .catalogueName = "Instance color", .helpButton = 1132, .type = NodeType::instanceColor,
     .trace = " INSTANCE_COLOR ", .boxHeight = 120, .boxFlags = preview, .category = NODECAT_GENERATOR,
     .icon = iconId::texture, .rows = kInstanceColor, .starts = kInstanceColorStarts},
    {.host = pluginId::ImageTiles, .className = "ImageTiles", .nameString = 10047, .catalogueName = "Image tiles",
     .helpButton = 1138, .type = NodeType::imageTiles, .trace = " IMAGE_TILES ", .boxHeight = 120, .boxFlags = preview,
     .category = NODECAT_TEXTURE, .icon = iconId::image, .rows = kImageTiles,
     .starts = kImageTilesStarts},
};

// clang-format on

constinit const std::span<const Node> family::images = kNodes;

} // namespace nodes
