// Plain values and data of the scene.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr auto kRgbSpectrum = rows({
    {.kind = value, .label = "Color", .value = rgbSpectrum::color, .init = Vector(0.9), .missing = kBlack,
     .pin = Attribute::value,
     .box = 1},
});
constexpr Start kRgbSpectrumStarts[] = {{999, false}};

constexpr auto kFloatTexture = rows({
    {.kind = value, .label = "Value", .value = floatTexture::value, .init = 0.5, .missing = 0.0,
     .pin = Attribute::value,
     .look = freeRange, .box = 1},
});
constexpr Start kFloatTextureStarts[] = {{999, false}};

constexpr auto kGaussianSpectrum = rows({
    {.kind = floatPair, .label = "Wavelength", .value = 1093, .link = 1090, .init = 1.0,
     .pin = Pin::wavelength,
     .element = 1099, .add = {1096, 1.0}, .box = 1},
    {.kind = floatPair, .label = "Width", .value = 1094, .link = 1091, .init = 0.255,
     .pin = Pin::width,
     .element = 1100, .add = {1097, 0.0}, .box = 2},
    {.kind = floatPair, .label = "Power", .value = 1095, .link = 1092, .init = 0.9,
     .pin = Pin::power,
     .element = 1101, .add = {1098, 0.5}, .box = 3},
});

constexpr auto kPolygonSide = rows({
    {.kind = value, .label = "Invert", .value = 3020, .init = false, .pin = Pin::invert, .box = 1},
});

constexpr auto kRandomColor = rows({
    {.kind = value, .label = "Seed", .value = randomColor::seed, .init = 1.0, .missing = 0.0,
     .pin = Pin::seed, .conversion = truncate,
     .look = freeRange, .box = 1},
});

constexpr Choice kAttributeTypes[] = {{0, "Float"}, {1, "Color"}};
constexpr Variant kAttributeTexTypes[] = {
    {0, NodeType::floatAttribute, " FLOAT_ATTRIB_TEX "}, {kAnyOther, NodeType::colorAttribute, " COLOR_ATTRIB_TEX "},
};
constexpr auto kAttributeTex = rows({
    {.kind = selector, .label = "Type", .value = 2001, .init = 1, .missing = 0, .choices = kAttributeTypes},
    {.kind = value, .label = "Attribute name", .value = 2002, .init = "colorAttrib1", .missing = "",
     .pin = Pin::attributeName,
     .help = "The name of the vertex map or vertex colour tag on the object. Without such a tag the texture is black. "
             "Each object has room for four maps and two colours."},
});

constexpr auto kInstanceRange = rows({
    {.kind = value, .label = "Maximum ID", .value = 1160, .init = 0, .pin = Pin::maximum, .box = 1,
     .help = "The clone that is white: the number of all clones, for a ramp from the first to the last. Numbers run on "
             "through all cloners of the scene."},
    {.kind = value, .label = "Invert", .value = 1161, .init = false, .pin = Pin::invert, .box = 2},
});

constexpr Int32 kInstanceHighlightOrder[] = {1200, 1202, 1204, 1205};
constexpr auto kInstanceHighlight = rows({
    {.kind = value, .label = "Instance ID", .value = 1204, .init = 0,
     .pin = Pin::instanceId,
     .range = {0, kAnyInt, 1, 0, 100}},
    {.kind = colorPair, .label = "Highlight color", .value = 1200, .link = 1201, .init = kWhite, .pin = Pin::operand1},
    {.kind = colorPair, .label = "Regular color", .value = 1202, .link = 1203, .init = kBlack, .pin = Pin::operand2},
    {.kind = value, .label = "Swap colors", .value = 1205, .init = false, .pin = Pin::swapColors},
}, 1206);

// These two stand for the shader that they link to.
constexpr auto kRefShader = rows({
    {.kind = special, .label = "Link", .hostLabel = "Shader", .link = 1400, .accepts = Accepts::any, .box = 1},
});
constexpr auto kNodeGraphTexture = rows({{.kind = special, .label = "Shader", .link = nodeGraphTexture::texture}});

constexpr Node kNodes[] = {
    {.host = pluginId::RgbSpectrum, .className = "RgbSpectrum", .nameString = 10011, .catalogueName = "Rgb spectrum",
     .type = NodeType::rgbSpectrum, .place = Place::byPin, .slot = 1200, .boxWidth = 100, .boxHeight = 24,
     .category = NODECAT_TEXTURE, .icon = iconId::texture, .rows = kRgbSpectrum,
     .starts = kRgbSpectrumStarts},
    {.host = pluginId::FloatTexture, .className = "FloatTexture", .nameString = 10020,
     .catalogueName = "Float texture", .type = NodeType::floatTexture, .place = Place::byPin, .slot = 1080,
     .category = NODECAT_TEXTURE, .icon = iconId::texture, .rows = kFloatTexture,
     .starts = kFloatTextureStarts},
    {.host = pluginId::GaussianSpectrum, .className = "GaussianSpectrum", .nameString = 10021,
     .catalogueName = "Gaussian spectrum", .helpButton = 1103, .help = Help::page, .helpPage = "GaussianSpectrum.html",
     .type = NodeType::gaussianSpectrum, .place = Place::byPin, .trace = " GAUSSIANSPECTRUM val=", .preview = kWhite,
     .needsData = true, .boxCategory = NODECAT_GENERATOR, .category = NODECAT_TEXTURE, .icon = iconId::texture, .rows = kGaussianSpectrum},
    {.host = pluginId::WCoordinate, .className = "WCoordinate", .nameString = 10063, .catalogueName = "W Coordinate",
     .helpButton = 1001, .type = NodeType::wCoordinate, .place = Place::byPin, .trace = " WCOORDINATE ",
     .preview = kWhite, .boxFlags = preview, .category = NODECAT_TEXTURE, .icon = iconId::texture},
    {.host = pluginId::ObjectLayerColor, .className = "ObjectLayerColor", .name = "Object layer color",
     .helpButton = 1001, .type = NodeType::objectLayerColor, .place = Place::byPin, .preview = kWhite, .boxFlags = preview,
     .category = NODECAT_GENERATOR, .icon = iconId::texture},
    {.host = pluginId::PolygonSide, .className = "PolygonSide", .nameString = 10062, .catalogueName = "Side",
     .helpButton = 3022, .help = Help::page, .helpPage = "Side.html", .type = NodeType::polygonSide,
     .trace = " POLYGON_SIDE ", .preview = kWhite, .category = NODECAT_GENERATOR, .icon = iconId::texture,
     .rows = kPolygonSide},
    {.host = pluginId::RandomColor, .className = "RandomColor", .nameString = 10061, .catalogueName = "Random color",
     .type = NodeType::randomColor, .place = Place::byPin, .slot = 1500, .trace = " RANDOM_COLOR ", .boxHeight = 40,
     .category = NODECAT_GENERATOR, .icon = iconId::texture, .rows = kRandomColor},
    {.host = pluginId::AttributeTex, .className = "AttributeTex", .nameString = 10124, .catalogueName = "Attribute",
     .helpButton = 2003, .variants = kAttributeTexTypes, .place = Place::byPin, .preview = kWhite, .boxFlags = preview,
     .category = NODECAT_TEXTURE, .icon = iconId::texture, .rows = kAttributeTex},
    {.host = pluginId::InstanceRange, .className = "InstanceRange", .nameString = 10074,
     .catalogueName = "Instance range", .helpButton = 1162, .type = NodeType::instanceRange, .place = Place::byPin,
     .trace = " INSTANCE_RANGE ", .preview = kWhite, .category = NODECAT_GENERATOR, .icon = iconId::texture, .rows = kInstanceRange},
    {.host = pluginId::InstanceHighlight, .className = "InstanceHighlight", .name = "Instance highlight",
     .helpButton = 1207, .type = NodeType::instanceHighlight, .place = Place::byPin, .preview = kRed,
     .order = kInstanceHighlightOrder, .boxFlags = preview, .category = NODECAT_GENERATOR, .icon = iconId::texture,
     .rows = kInstanceHighlight},
    {.host = pluginId::RefShader, .className = "RefShader", .nameString = 10060, .catalogueName = "RefShader",
     .preview = kBlack, .boxCategory = kAnyCategory, .category = NODECAT_HOSTSHADER, .rows = kRefShader},
    {.host = pluginId::NodeGraphTexture, .className = "NodeGraphTexture", .nameString = 10071, .hidden = true,
     .needsData = true, .category = NODECAT_NODEGRAPH, .rows = kNodeGraphTexture},
};

// clang-format on

constinit const std::span<const Node> family::values = kNodes;

} // namespace nodes
