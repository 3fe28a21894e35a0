// Emission and displacement.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr auto kBlackBodyEmission = rows({
    {.kind = value, .label = "Temperature", .value = blackBody::temperature, .pin = Pin::temperature, .init = 6500.0, .missing = 0.0, .box = 3},
    {.kind = value, .label = "Power", .value = blackBody::power, .pin = Pin::power, .init = 100.0, .missing = 0.0, .box = 2},
    {.kind = value, .label = "Normalize", .value = blackBody::normalize, .pin = Pin::normalize, .init = true, .missing = false},
    {.kind = value, .label = "Surface brightness", .value = blackBody::flag234, .pin = Pin::surfaceBrightness, .init = false, .missing = true},
    {.kind = value, .label = "Visible in diffuse", .value = blackBody::visibleInDiffuse, .pin = Pin::visibleInDiffuse, .init = true},
    {.kind = value, .label = "Visible in specular", .value = 2032, .pin = Pin::visibleInSpecular, .init = true},
    {.kind = value, .label = "Double sided", .value = 2034, .pin = Pin::doubleSided, .init = false},
    {.kind = value, .label = "Keep instance power", .value = 2033, .pin = Pin::keepInstancePower, .init = true},
    {.kind = value, .label = "Cast shadow", .value = 2035, .pin = Pin::castShadow, .init = true},
    {.kind = value, .label = "Sampling", .value = blackBody::sampling, .pin = Pin::samplingRate, .init = 1.0},
    {.kind = value, .label = "Light pass ID", .value = blackBody::lightPass, .pin = Pin::lightPassId, .init = 1},
    {.kind = value, .label = "Transparent emission", .value = 2036, .pin = Pin::transparentEmission, .init = false},
    {.kind = link, .label = "Distribution", .link = blackBody::distribution, .pin = Pin::distribution, .missing = 1.0, .flags = insideWhenInside, .box = 4},
    {.kind = link, .label = "Texture", .link = blackBody::texture, .pin = Pin::emissionTexture, .missing = 0.025, .flags = insideWhenInside, .box = 1},
    {.kind = stored, .value = 2025, .init = kBlack},
    {.kind = button, .label = "Area light", .add = {blackBody::areaButton}},
    {.kind = button, .label = "IES light", .add = {blackBody::iesButton}},
});

constexpr auto kTextureEmission = rows({
    {.kind = value, .label = "Power", .value = textureEmission::power, .pin = Pin::power, .init = 100.0, .missing = 0.0, .flags = freeRange, .box = 2},
    {.kind = value, .label = "Surface brightness", .value = textureEmission::flag234, .pin = Pin::surfaceBrightness, .init = false},
    {.kind = value, .label = "Visible in diffuse", .value = textureEmission::visibleInDiffuse, .pin = Pin::visibleInDiffuse, .init = true},
    {.kind = value, .label = "Visible in specular", .value = textureEmission::visibleInSpecular, .pin = Pin::visibleInSpecular, .init = true},
    {.kind = value, .label = "Double sided", .value = textureEmission::doubleSided, .pin = Pin::doubleSided, .init = false},
    {.kind = value, .label = "Keep instance power", .value = 2179, .pin = Pin::keepInstancePower, .missing = true},
    {.kind = value, .label = "Cast shadow", .value = textureEmission::castShadow, .pin = Pin::castShadow, .init = true},
    {.kind = value, .label = "Sampling", .value = textureEmission::sampling, .pin = Pin::samplingRate, .init = 1.0},
    {.kind = value, .label = "Light pass ID", .value = 2176, .pin = Pin::lightPassId, .init = 1},
    {.kind = value, .label = "Transparent emission", .value = 2182, .pin = Pin::transparentEmission, .init = false},
    {.kind = link, .label = "Distribution", .link = textureEmission::distribution, .pin = Pin::distribution, .missing = 1.0, .flags = insideWhenInside, .box = 3},
    {.kind = link, .label = "Texture", .link = textureEmission::texture, .pin = Pin::emissionTexture, .missing = 0.025, .flags = insideWhenInside, .box = 1},
    {.kind = stored, .value = 2173, .init = kBlack},
    {.kind = button, .label = "Area light", .add = {textureEmission::areaButton}},
    {.kind = button, .label = "IES light", .add = {textureEmission::iesButton}},
});

constexpr auto kSpotlightDistribution = rows({
    {.kind = value, .label = "Orientation", .value = 1140, .pin = Pin::orientation, .init = 0},
    {.kind = value, .label = "Target", .value = 1141, .pin = Pin::target, .init = Vector(0, -1, 0), .range = {0, 0, 0.01}},
    {.kind = value, .label = "Outer angle", .value = 1142, .pin = Pin::outerAngle, .init = 60.0, .missing = 4.0, .range = {0, 180, 0.1}},
    {.kind = value, .label = "Inner angle ratio", .value = 1143, .pin = Pin::innerAngleRatio, .init = 0.75, .missing = 4.0, .range = kShare},
});

constexpr Choice kDisplacementTypes[] = {{0, "Texture displacement"}, {1, "Vertex displacement"}};
enum : Int32 { byTexture = 0, byVertex };
constexpr Variant kLumoraDisplacementTypes[] = {
    {byTexture, NodeType::textureDisplacement}, {byVertex, NodeType::vertexDisplacement},
};
constexpr auto kLumoraDisplacement = rows({
    {.kind = selector, .label = "Type", .value = 2049, .init = 0, .choices = kDisplacementTypes},
    {.kind = value, .label = "Filter type", .value = 2057, .pin = Pin::filterType, .init = 0, .when = {byTexture}},
    {.kind = value, .label = "Filter size", .value = 2058, .pin = Pin::filterSize, .init = 1.0, .conversion = truncate, .when = {byTexture}},
    {.kind = value, .label = "Level of detail", .value = displacement::detail, .pin = Pin::levelOfDetail, .init = 8, .missing = 0, .when = {byTexture}},
    {.kind = value, .label = "Direction", .value = 2055, .pin = Pin::displacementDirection, .init = 3, .missing = 0, .when = {byTexture}},
    {.kind = value, .label = "Map type", .value = 2059, .pin = Pin::mapType, .init = 1, .missing = 0, .when = {byVertex}},
    {.kind = value, .label = "Subdivision levels", .value = 2062, .pin = Pin::subdivisionLevels, .init = 0, .when = {byVertex}},
    {.kind = value, .label = "Vector space", .value = 2060, .pin = Pin::vectorSpace, .init = 0, .when = {byVertex}},
    {.kind = value, .label = "Auto bump", .value = 2061, .pin = Pin::bump, .init = false, .when = {byVertex}},
    {.kind = link, .label = "Texture", .link = displacement::texture, .pin = Pin::texture, .box = 3},
    {.kind = value, .label = "Mid level", .value = displacement::middle, .pin = Pin::midLevel, .init = 0.0, .box = 2},
    {.kind = value, .label = "Height", .value = displacement::height, .pin = Pin::amount, .init = 10.0, .missing = 0.0, .conversion = length, .box = 1},
    {.kind = stored, .value = displacement::oldHeight, .init = 0.0},
    {.kind = stored, .value = 2056, .init = 0},
});

constexpr Node kNodes[] = {
    {.host = pluginId::BlackBodyEmission, .className = "BlackBodyEmission", .nameString = 10038,
     .catalogueName = "Blackbody emission", .helpButton = 2044, .type = NodeType::blackBodyEmission,
     .place = Place::emissionPin, .preview = kWhite, .needsData = true, .category = NODECAT_EMISSION,
     .icon = iconId::emission, .rows = kBlackBodyEmission},
    {.host = pluginId::TextureEmission, .className = "TextureEmission", .nameString = 10039,
     .catalogueName = "Texture emission", .helpButton = 2186, .type = NodeType::textureEmission,
     .place = Place::emissionPin, .preview = kWhite, .needsData = true, .category = NODECAT_EMISSION,
     .icon = iconId::emission, .rows = kTextureEmission},
    {.host = pluginId::SpotlightDistribution, .className = "SpotlightDistribution", .nameString = 10092,
     .type = NodeType::spotlightDistribution, .trace = " SPOTLIGHT_DIST", .preview = kWhite, .boxWidth = 0,
     .category = NODECAT_UTILITY, .icon = iconId::utility, .rows = kSpotlightDistribution},
    {.host = pluginId::LumoraDisplacement, .className = "LumoraDisplacement", .nameString = 10050,
     .catalogueName = "Displacement", .hidden = true, .helpButton = 2065, .variants = kLumoraDisplacementTypes,
     .preview = kWhite, .needsData = true, .boxType = NodeType::textureDisplacement, .category = NODECAT_DISPLACEMENT,
     .icon = iconId::displacement, .rows = kLumoraDisplacement},
};

// clang-format on

constinit const std::span<const Node> family::emission = kNodes;

} // namespace nodes
