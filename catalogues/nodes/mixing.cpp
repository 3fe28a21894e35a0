// Textures made from other textures, and single channels.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr auto kMixTexture = rows({
    {.kind = floatPair, .label = "Amount", .value = textureMix::amount, .link = textureMix::amountLink, .init = 0.5,
     .pin = Pin::amount,
     .range = kShare, .look = linkOnly, .element = 1135, .add = {1134, 1.0}, .box = 1,
     .help = "How much of the second texture shows: a grey one paints it over the first."},
    {.kind = link, .label = "Texture1", .link = textureMix::first,
     .pin = Pin::texture1, .failed = Failed::keeps,
     .box = 2},
    {.kind = link, .label = "Texture2", .link = textureMix::second,
     .pin = Pin::texture2, .failed = Failed::keeps,
     .box = 3},
});

constexpr auto kCosinemixTexture = rows({
    {.kind = floatPair, .label = "Amount", .value = cosineMix::amount, .link = cosineMix::amountLink, .init = 0.5,
     .pin = Pin::amount,
     .range = kShare, .look = linkOnly, .element = 1065, .add = {1064, 1.0}, .box = 1,
     .help = "How much of the second texture shows: a grey one paints it over the first."},
    {.kind = link, .label = "Texture1", .link = cosineMix::first,
     .pin = Pin::texture1, .failed = Failed::keeps,
     .box = 2},
    {.kind = link, .label = "Texture2", .link = cosineMix::second,
     .pin = Pin::texture2, .failed = Failed::keeps,
     .box = 3},
});

constexpr auto kTwoTextures = rows({
    {.kind = link, .label = "Texture1", .link = twoTextures::first,
     .pin = Pin::texture1, .failed = Failed::keeps,
     .box = 1},
    {.kind = link, .label = "Texture2", .link = twoTextures::second,
     .pin = Pin::texture2, .failed = Failed::keeps,
     .box = 2},
});

constexpr auto kCompareTexture = rows({
    {.kind = link, .label = "Input A", .link = 1130, .pin = Pin::texture1, .failed = Failed::keeps, .box = 1},
    {.kind = link, .label = "Input B", .link = 1131, .pin = Pin::texture2, .failed = Failed::keeps, .box = 2},
    {.kind = link, .label = "If A<B", .link = 1132, .pin = Pin::texture3, .failed = Failed::keeps, .box = 3},
    {.kind = link, .label = "If A>=B", .link = 1133, .pin = Pin::texture4, .failed = Failed::keeps, .box = 4},
});

constexpr auto kClampTexture = rows({
    {.kind = floatPair, .label = "Texture", .value = clampTexture::input, .link = clampTexture::inputLink, .init = 0.5,
     .pin = Pin::input,
     .element = 1049, .add = {1046, 1.0}, .box = 1},
    {.kind = floatPair, .label = "Min", .value = clampTexture::minimum, .link = clampTexture::minimumLink, .init = 0.0,
     .pin = Pin::minimum,
     .element = 1050, .add = {1047, 0.0}, .box = 2},
    {.kind = floatPair, .label = "Max", .value = clampTexture::maximum, .link = clampTexture::maximumLink, .init = 1.0,
     .pin = Pin::maximum,
     .element = 1051, .add = {1048, 0.5}, .box = 3},
});

constexpr auto kInvertTexture = rows({
    {.kind = link, .label = "Texture", .link = invertTexture::texture,
     .pin = Pin::texture, .failed = Failed::keeps,
     .box = 1},
});

constexpr auto kChannelMap = rows({
    {.kind = link, .label = "Input", .link = channelNodes::mapped,
     .pin = Pin::texture, .failed = Failed::keeps,
     .box = 1},
    {.kind = choice, .label = "Red channel", .value = 1201, .init = 0,
     .pin = Pin::indexOfRefraction,
     .choices = choices::kColors},
    {.kind = choice, .label = "Green channel", .value = 1202, .init = 1, .missing = 0,
     .pin = Pin::indexOfRefractionGreen,
     .choices = choices::kColors},
    {.kind = choice, .label = "Blue channel", .value = 1203, .init = 2, .missing = 0,
     .pin = Pin::indexOfRefractionBlue,
     .choices = choices::kColors},
});

constexpr auto kChannelMerge = rows({
    {.kind = link, .label = "Red", .link = channelNodes::red, .pin = Pin::texture1, .failed = Failed::keeps, .box = 1},
    {.kind = link, .label = "Green", .link = 1231, .pin = Pin::texture2, .failed = Failed::keeps, .box = 2},
    {.kind = link, .label = "Blue", .link = 1232, .pin = Pin::texture3, .failed = Failed::keeps, .box = 3},
    {.kind = choice, .label = "Conversion color space", .value = 1233, .missing = 0,
     .pin = Pin::conversionColorSpace,
     .choices = choices::kConversionSpaces},
});

constexpr auto kChannelPick = rows({
    {.kind = link, .label = "Input", .link = channelNodes::picked,
     .pin = Pin::texture, .failed = Failed::keeps,
     .box = 1},
    {.kind = choice, .label = "Picked channel", .value = 1201, .init = 0,
     .pin = Pin::pickedChannel,
     .choices = choices::kColors},
    {.kind = choice, .label = "Conversion color space", .value = 1202, .missing = 0,
     .pin = Pin::conversionColorSpace,
     .choices = choices::kConversionSpaces},
});

constexpr auto kChannelInvert = rows({
    {.kind = link, .label = "Input", .link = channelNodes::inverted,
     .pin = Pin::texture, .failed = Failed::keeps,
     .box = 1},
    {.kind = value, .label = "Invert red", .value = 1221, .init = false, .pin = Pin::invert,
     .help = "Inverts this channel."},
    {.kind = value, .label = "Invert green", .value = 1222, .init = false, .pin = Pin::invertSecondChannel,
     .help = "Inverts this channel."},
    {.kind = value, .label = "Invert blue", .value = 1223, .init = false, .pin = Pin::invertThirdChannel,
     .help = "Inverts this channel."},
});

consteval auto rayRows() {
    constexpr std::pair<Text, Pin> kRays[] = {
        {"Camera ray", Pin::texture}, {"Shadow ray", Pin::texture1}, {"Diffuse ray", Pin::texture2},
        {"Reflection ray", Pin::texture3}, {"Refraction ray", Pin::texture4}, {"AO ray", Pin::aoRay},
        {"Photon ray", Pin::photonRay},
    };
    std::array<Row, std::size(kRays)> rows;
    for (Int32 i = 0; i < std::ssize(kRays); ++i)
        rows[i] = {.kind = floatPair, .label = kRays[i].first, .value = 2001 + 2 * i, .link = 2000 + 2 * i, .init = 1.0,
                   .pin = kRays[i].second,
                   .element = 2015 + 2 * i, .add = {2016 + 2 * i, Fill::What::shaderMenu}, .box = UInt8(i + 1)};
    return rows;
}
constexpr auto kRaySwitch = rows(rayRows());

constexpr Text kBlendHelp =
    "How the layer b changes what lies below it, a.\n"
    "Plain: Normal b, Average (a + b) / 2, Add a + b, Multiply a b, Subtract a - b, Inverse subtract b - a, "
    "Divide a / b, Inverse divide b / a, Geometric the root of a b, Hypotenuse the root of a² + b².\n"
    "Darker: Darken the lesser of both, Color burn 1 - (1 - a) / b, Linear burn a + b - 1.\n"
    "Brighter: Lighten the greater, Screen 1 - (1 - a) (1 - b), Color dodge a / (1 - b), Linear dodge a + b up to 1, "
    "Spotlight 2 a b, Spotlight blend a + a b, Reflect a² / (1 - b), Glow b² / (1 - a), Freeze 1 - (1 - a)² / b.\n"
    "Contrast: Hard light 2 a b or Screen, by b; Overlay the same, by a; Soft light (1 - 2 b) a² + 2 a b; "
    "Linear light a + 2 b - 1; Vivid light Color burn or dodge, Pin light Darken or Lighten, each by 2 b; "
    "Hard mix 1 where a + b reaches 1.\n"
    "Comparing: Difference |a - b|, Exclude a + b - 2 a b, Negate 1 - |1 - a - b|, Phoenix 1 - |a - b|, "
    "Ratio the lesser by the greater.\n"
    "Whole colours: Darker and Lighter choose one of both by the sum of its channels or by its luminance; Hue, "
    "Saturation, Color, Luminosity, Value, Red, Green and Blue take this from b and leave the rest; Chromaticity is b "
    "as bright as a. Reoriented normal lays one normal map on another.";

constexpr auto kCompositeTextureLayer = rows({
    {.kind = link, .label = "Texture", .link = 2050, .pin = Pin::input, .box = 1,
     .help = "What the layer shows."},
    {.kind = floatPair, .label = "Opacity", .value = 2052, .link = 2051, .init = 1.0,
     .pin = Pin::opacity,
     .range = kShare, .look = freeRange, .box = 2,
     .help = "How much of what lies below is hidden."},
    {.kind = choice, .label = "Blend mode", .value = 2053, .init = 16, .missing = 0,
     .pin = Pin::blendMode,
     .choices = choices::kBlendModes,
     .help = kBlendHelp},
    {.kind = choice, .label = "Alpha operation", .value = 2055, .init = 1, .missing = 0,
     .pin = Pin::alphaOperation,
     .choices = choices::kLayerModes,
     .help = "How the layer changes what the composite covers, when it lies in another one."},
    {.kind = choice, .label = "Alpha compositing", .value = 2054, .init = 1, .missing = 0,
     .pin = Pin::layerInt637,
     .choices = choices::kAlphaOperations,
     .help = "How both coverages are combined, when \"Alpha operation\" has the same name."},
});

constexpr Node kNodes[] = {
    {.host = pluginId::MixTexture, .className = "MixTexture", .nameString = 10013, .catalogueName = "Mix",
     .type = NodeType::mixTexture, .passLink = 1131, .passPin = Pin::texture1, .channelLink = 1131, .needsData = true,
     .category = NODECAT_MAPPING, .icon = iconId::operation, .rows = kMixTexture},
    {.host = pluginId::CosinemixTexture, .className = "CosinemixTexture", .nameString = 10018,
     .catalogueName = "Cosine mix", .type = NodeType::cosineMixTexture, .passLink = 1060, .passPin = Pin::texture1,
     .trace = " TEXTURE_MIX ", .channelLink = 1061, .needsData = true, .category = NODECAT_MAPPING,
     .icon = iconId::operation, .rows = kCosinemixTexture},
    {.host = pluginId::MultiplyTexture, .className = "MultiplyTexture", .nameString = 10028,
     .catalogueName = "Multiply", .type = NodeType::multiplyTexture, .passLink = 1140, .passPin = Pin::texture1,
     .trace = " MULTIPLY_TEXTURE ", .channelLink = 1140, .boxFlags = preview, .category = NODECAT_MAPPING,
     .icon = iconId::operation, .rows = kTwoTextures},
    {.host = pluginId::AddTexture, .className = "AddTexture", .nameString = 10072, .catalogueName = "Add",
     .type = NodeType::addTexture, .passLink = 1140, .passPin = Pin::texture1, .trace = " ADD_TEXTURE ",
     .channelLink = 1140, .boxFlags = preview, .category = NODECAT_MAPPING, .icon = iconId::operation,
     .rows = kTwoTextures},
    {.host = pluginId::SubtractTexture, .className = "SubtractTexture", .nameString = 10075,
     .catalogueName = "Subtract", .type = NodeType::subtractTexture, .passLink = 1140, .passPin = Pin::texture1,
     .trace = " SUBTRACT_TEXTURE ", .channelLink = 1140, .boxFlags = preview, .category = NODECAT_MAPPING,
     .icon = iconId::operation, .rows = kTwoTextures},
    {.host = pluginId::CompareTexture, .className = "CompareTexture", .nameString = 10076, .catalogueName = "Compare",
     .helpButton = 1135, .type = NodeType::compareTexture, .passLink = 1130, .passPin = Pin::texture1,
     .trace = " COMPARE_TEXTURE ", .preview = kWhite, .channelLink = 1130, .needsData = true, .boxFlags = preview,
     .category = NODECAT_MAPPING, .icon = iconId::operation, .rows = kCompareTexture},
    {.host = pluginId::ClampTexture, .className = "ClampTexture", .nameString = 10016,
     .catalogueName = "Clamp texture", .type = NodeType::clampTexture, .passLink = 1040, .passPin = Pin::input,
     .channelLink = 1040, .needsData = true, .boxFlags = preview, .category = NODECAT_MAPPING,
     .icon = iconId::operation, .rows = kClampTexture},
    {.host = pluginId::InvertTexture, .className = "InvertTexture", .nameString = 10026, .catalogueName = "Invert",
     .type = NodeType::invertTexture, .place = Place::byPin, .passLink = 1110, .passPin = Pin::texture,
     .trace = " INVERT_TEXTURE ", .channelLink = 1110, .needsData = true, .category = NODECAT_MAPPING,
     .icon = iconId::operation, .rows = kInvertTexture},
    {.host = pluginId::ChannelMap, .className = "ChannelMap", .nameString = 10084, .helpButton = 1205,
     .type = NodeType::channelMap, .passLink = 1200, .passPin = Pin::texture, .trace = " ChnMap_tex ",
     .channelLink = 1200, .category = NODECAT_UTILITY, .icon = iconId::utility, .rows = kChannelMap},
    {.host = pluginId::ChannelMerge, .className = "ChannelMerge", .nameString = 10085, .helpButton = 1235,
     .type = NodeType::channelMerge, .passLink = 1230, .passPin = Pin::texture1, .trace = " ChnMerge_tex",
     .channelLink = 1230, .category = NODECAT_UTILITY, .icon = iconId::utility, .rows = kChannelMerge},
    {.host = pluginId::ChannelPick, .className = "ChannelPick", .nameString = 10086, .helpButton = 1204,
     .type = NodeType::channelPick, .passLink = 1200, .passPin = Pin::texture, .trace = " ChnPick_tex ",
     .channelLink = 1200, .category = NODECAT_UTILITY, .icon = iconId::utility, .rows = kChannelPick},
    {.host = pluginId::ChannelInvert, .className = "ChannelInvert", .nameString = 10087, .helpButton = 1225,
     .type = NodeType::channelInvert, .passLink = 1220, .passPin = Pin::texture, .trace = " ChnInv_tex ",
     .channelLink = 1220, .category = NODECAT_UTILITY, .icon = iconId::utility, .rows = kChannelInvert},
    {.host = pluginId::RaySwitch, .className = "RaySwitch", .nameString = 10090, .type = NodeType::raySwitch,
     .trace = " RaySwitch_tex ", .preview = kBlack, .needsData = true, .wholeOnly = true, .category = NODECAT_UTILITY,
     .icon = iconId::utility, .rows = kRaySwitch},
    {.host = pluginId::CompositeTextureLayer, .className = "CompositeTextureLayer", .nameString = 10089,
     .helpButton = 4005, .type = NodeType::compositeTextureLayer, .preview = kBlack,
     .needsData = true, .wholeOnly = true, .boxWidth = 130, .boxHeight = 60, .boxFlags = changingRows | wireRecheck,
     .category = NODECAT_COMPOSITELAYER, .icon = iconId::utility, .rows = kCompositeTextureLayer},
};

// clang-format on

constinit const std::span<const Node> family::mixing = kNodes;

} // namespace nodes
