// The tags that make engine lights and skies of the host's: light tag, daylight tag and environment tag.
#include "catalogues/nodes/families.h"
#include "catalogues/nodes/tags.h"

namespace nodes {

namespace {

using Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

// clang-format off

// ---- Light tag. Area and spot lights have an emission; omni and distant lights a few settings of their own.

namespace lamp {
using namespace lightTagParam;

constexpr Choice kEmissions[] = {{0, "Blackbody"}, {1, "Texture"}};
constexpr Variant kEmissionTypes[] = {{0, NodeType::blackBodyEmission}, {kAnyOther, NodeType::textureEmission}};

constexpr auto kEmissionRows = rows({
    {.kind = stored, .label = "Enable", .value = enabled, .init = true,
     .help = "Off, the lamp is as without this tag: an area light shines as the host says, omni and spot lights not at "
             "all."},
    {.kind = group, .hostLabel = "Light settings", .element = emissionGroup, .open = true},
    {.kind = selector, .label = "Type", .value = emissionType, .init = 0, .choices = kEmissions,
     .help = "The colour by a temperature, or by a texture. Spot lights always take the texture."},
    {.kind = special, .label = "Power", .value = power, .init = 100.0, .missing = 1.0,
     .range = {0, 1e5, 0.01, 0, 1000, true},
     .help = "How bright the light is."},
    {.kind = group, .hostLabel = "Blackbody", .when = shownFor({0}),
     .element = blackBodyGroup, .open = true, .group = emissionGroup},
    {.kind = value, .label = "Temperature", .value = temperature, .init = 6500.0, .missing = 1.0,
     .pin = Pin::temperature, .flags = ifPin,
     .range = {500, 12000, 1}},
    {.kind = value, .label = "Normalize", .value = 1153, .init = true, .when = shownFor({0}),
     .pin = Pin::normalize, .flags = ifPin, .group = emissionGroup},
    {.kind = stored, .label = "Use light color", .value = useHostColor, .init = false, .group = emissionGroup,
     .help = "Takes colour and brightness of the host's lamp; the power multiplies them. For a texture, such as the "
             "slide of a spot, switch it off."},
    {.kind = link, .label = "Texture", .link = texture, .missing = 0.7,
     .pin = Pin::emissionTexture,
     .group = emissionGroup},
    {.kind = link, .label = "Distribution", .link = distribution, .missing = 0.7,
     .pin = Pin::distribution,
     .group = emissionGroup},
    {.kind = value, .label = "Surface brightness", .value = emitter, .init = true, .missing = false,
     .pin = Pin::surfaceBrightness,
     .group = emissionGroup},
    {.kind = value, .label = "Keep instance power", .value = 1169, .init = true,
     .pin = Pin::keepInstancePower,
     .group = emissionGroup},
    {.kind = value, .label = "Double sided", .value = 1172, .init = false,
     .pin = Pin::doubleSided,
     .group = emissionGroup},
    {.kind = value, .label = "Transparent emission", .value = 1175, .init = false,
     .pin = Pin::transparentEmission,
     .group = emissionGroup},
    {.kind = value, .label = "Sampling rate", .value = 1157, .init = 1.0, .missing = 0.0,
     .pin = Pin::samplingRate,
     .range = {0, 10000, 0.001, 0, 100}, .group = emissionGroup},
    {.kind = value, .label = "Light pass ID", .value = 1165, .init = 1,
     .pin = Pin::lightPassId,
     .range = {1, 8, 1}, .group = emissionGroup},
    {.kind = group, .element = primitiveGroup, .open = true, .group = emissionGroup},
    {.kind = stored, .label = "Use primitives", .value = usePrimitives, .init = true,
     .help = "Balls and rectangles are sent as such, which leaves less noise than polygons."},

    {.kind = group, .hostLabel = "Visibility", .element = visibilityGroup, .open = true},
    {.kind = stored, .label = "Opacity", .value = opacity, .init = 1.0, .range = {0, 1, 0.001},
     .help = "Below 1 one sees through the lamp itself."},
    {.kind = value, .label = "Visible in diffuse", .value = 1167, .init = true, .pin = Pin::visibleInDiffuse},
    {.kind = value, .label = "Visible in specular", .value = 1170, .init = true, .pin = Pin::visibleInSpecular},
    {.kind = value, .label = "Cast shadows", .value = 1171, .init = true, .pin = Pin::castShadow},
    {.kind = stored, .label = "General", .value = visibility, .init = 1.0, .range = {0, 1, 0.001},
     .help = "Below 1 the body of an area light is transparent, and its light stays; spot lights grow dim. At 0 all is "
             "gone."},
    {.kind = stored, .label = "Camera visibility", .value = cameraVisible, .init = true,
     .help = "Off, the camera does not see the lamp, but its light stays."},
    {.kind = stored, .label = "Shadow visibility", .value = shadowVisible, .init = true,
     .help = "Off, the body of the lamp casts no shadow."},
});

constexpr auto kPointRows = rows({
    {.kind = group, .hostLabel = "Light settings", .element = pointGroup, .open = true},
    {.kind = special, .label = "Texture", .link = pointTexture,
     .help = "Colours the light."},
    {.kind = value, .label = "Power", .value = 1174, .init = 1.0,
     .pin = Pin::power,
     .range = {0, 1e5, 0.01, 0, 1000, true},
     .help = "How bright the light is."},
    {.kind = value, .label = "Cast shadows", .value = 1186, .init = true, .pin = Pin::castShadow},
    {.kind = value, .label = "Light pass ID", .value = 1187, .init = 1, .pin = Pin::lightPassId, .range = {1, 8, 1}},
});

constexpr auto kSpotRows = rows({
    {.kind = group, .hostLabel = "Spotlight", .element = spotGroup, .open = true},
    {.kind = special, .label = "Medium", .link = medium, .accepts = Accepts::medium,
     .help = "Fog within the cone, which makes it visible."},
    {.kind = value, .label = "Barn doors", .value = 1177, .init = true, .pin = Pin::barnDoors,
     .help = "Four flaps before the lamp cut its cone."},
    {.kind = value, .label = "Door hardness", .value = 1178, .init = 0.08, .missing = 0.0,
     .pin = Pin::doorHardness,
     .range = {0, 1, 0.001},
     .help = "How sharp the edges of the flaps are in the light."},
    {.kind = value, .label = "Upper door", .value = 1179, .init = 0.75, .missing = 0.0,
     .pin = Pin::upperDoor,
     .range = {0, 1, 0.001},
     .help = "How far this flap is open."},
    {.kind = value, .label = "Lower door", .value = 1180, .init = 0.75, .missing = 0.0,
     .pin = Pin::lowerDoor,
     .range = {0, 1, 0.001},
     .help = "How far this flap is open."},
    {.kind = value, .label = "Left door", .value = 1181, .init = 0.75, .missing = 0.0,
     .pin = Pin::leftDoor,
     .range = {0, 1, 0.001},
     .help = "How far this flap is open."},
    {.kind = value, .label = "Right door", .value = 1182, .init = 0.75, .missing = 0.0,
     .pin = Pin::rightDoor,
     .range = {0, 1, 0.001},
     .help = "How far this flap is open."},
});
} // namespace lamp

// ---- Daylight tag

namespace sky {
using namespace daylightTagParam;

constexpr Choice kKinds[] = {{daylight, "Daylight environment"}, {planetary, "Planetary environment"}};
constexpr Variant kTypes[] = {
    {daylight, NodeType::daylightEnvironment}, {planetary, NodeType::planetaryEnvironment},
    {kAnyOther, NodeType::daylightEnvironment},
};
constexpr Choice kPlaces[] = {{0, "Environment"}, {1, "Visible environment"}};
constexpr Choice kModels[] = {
    {0, "Preetham daylight model"}, {ownModel, "Lumora daylight model"}, {2, "Nishita daylight model"},
    {3, "Hosek Wilkie daylight model"},
};
constexpr Choice kVersions[] = {{Lumora::kVersion, "2022.1-RC1-[r2]"}, {11000099, "2021.1 compatibility mode"}};
constexpr When kDay{daylight}, kPlanet{planetary};

constexpr auto kDaylightRows = rows({
    {.kind = group, .hostLabel = "Model", .element = modelGroup, .open = true},
    {.kind = selector, .label = "Type", .value = kind, .init = daylight, .choices = kKinds,
     .help = "The sky over a place on the ground, or that over a planet seen from far above."},
    {.kind = stored, .label = "Use as", .value = secondPlace, .missing = 0, .choices = kPlaces,
     .help = "The environment lights the scene; a visible one shows in its place where the switches below say so."},
    {.kind = special, .label = "compatibility mode", .value = modelVersion, .init = Lumora::kVersion,
     .choices = kVersions,
     .help = "Computes the sky as an older version did, so that finished scenes keep their look."},
    {.kind = choice, .label = "Daylight model", .value = model, .init = ownModel, .when = kDay,
     .pin = Pin::daylightModel,
     .choices = kModels,
     .help = "How the sky's colours are computed. That of Lumora lets you choose them below."},

    {.kind = group, .hostLabel = "Sky", .element = 1263, .open = true},
    {.kind = value, .label = "Sky turbidity", .value = 1230, .init = 2.2,
     .pin = Pin::skyTurbidity,
     .range = {2, 15, 0.001},
     .help = "Haze in the air: 2 is a clear day in the mountains, 6 a hazy one, 10 almost fog."},
    {.kind = value, .label = "Power", .value = power, .init = 1.0, .pin = Pin::power, .range = {0, 1000, 0.001, 0, 10},
     .help = "How bright sun and sky are together."},
    {.kind = value, .label = "North offset", .value = 1232, .init = 0.0,
     .pin = Pin::northOffset,
     .range = {-1, 1, 0.001},
     .help = "Turns the sky, and with it where shadows fall: 0.5 is half a turn."},
    {.kind = value, .label = "Sun size", .value = 1236, .init = 1.0, .pin = Pin::sunSize, .range = {0.1, 30, 0.001},
     .help = "A larger sun casts softer shadows: 1 is the real one."},
    {.kind = value, .label = "Sun intensity", .value = 1261, .init = 1.0,
     .pin = Pin::sunIntensity,
     .range = {0, 1000, 0.001, 0, 10},
     .help = "How bright the sun is, compared with the sky."},
    {.kind = value, .label = "Importance sampling", .value = 1238, .missing = false, .pin = Pin::importanceSampling,
     .help = "Looks for the bright parts of the sky: less noise with a sun in it."},
    {.kind = stored, .label = "Mix sky texture", .value = mixTexture, .missing = false, .when = kDay,
     .help = "Adds the texture of an environment tag to this sky, such as clouds or stars."},

    {.kind = group, .hostLabel = "Colors", .when = kDay, .element = 1268, .open = true},
    {.kind = value, .label = "Sky color", .value = 1234, .init = Vector(0.05, 0.3, 1), .pin = Pin::skyColor,
     .help = "The colour of the sky by day."},
    {.kind = value, .label = "Sunset color", .value = 1235, .init = Vector(0.6, 0.12, 0.02), .pin = Pin::sunsetColor,
     .help = "The colour around a low sun."},
    {.kind = value, .label = "Ground color", .value = groundColor, .init = kBlack, .pin = Pin::groundColor,
     .help = "What lies below the horizon; black leaves the haze of the horizon there."},
    {.kind = value, .label = "Ground start angle", .value = 1247, .init = 90.0,
     .pin = Pin::groundStartAngle,
     .range = {0, 90, 0.001},
     .help = "Where the ground begins, in degrees from straight up: 90 is the horizon."},
    {.kind = value, .label = "Ground blend angle", .value = groundBlend, .init = 5.0, .missing = 1.0,
     .pin = Pin::groundBlendAngle,
     .range = {1, 90, 0.001},
     .help = "How softly sky and ground meet, in degrees."},

    {.kind = group, .hostLabel = "Planet", .when = kPlanet, .element = 1269, .open = true},
    {.kind = value, .label = "Altitude", .value = 1250, .init = 1.0,
     .pin = Pin::altitude, .conversion = length,
     .range = {0.01, 1e8, 0.001, 0.01, 1e5, true},
     .help = "How high above the planet the scene is: below 10 km it is still in the air."},
    {.kind = value, .label = "Latitude", .value = 1251, .init = 0.0, .pin = Pin::latitude, .range = {-90, 90, 0.001},
     .help = "The place below, from the south pole at -90 to the north pole at 90."},
    {.kind = value, .label = "Longitude", .value = 1252, .init = 0.0, .pin = Pin::longitude, .range = {0, 360, 0.001},
     .help = "The place below, around the planet."},
    {.kind = link, .label = "Starfield", .link = 1253, .pin = Pin::starfield, .box = 1,
     .help = "What shows behind the air: stars or the milky way."},
    {.kind = link, .label = "Ground albedo", .link = 1254, .pin = Pin::groundAlbedo,
     .help = "The planet's surface, such as a map of the earth."},
    {.kind = link, .label = "Reflection", .link = 1255, .pin = Pin::planetaryReflection, .box = 2,
     .help = "Where the planet mirrors the sun: white for seas."},
    {.kind = link, .label = "Glossiness", .link = 1256, .pin = Pin::planetaryGlossiness, .box = 3,
     .help = "How small the mirror image of the sun is."},
    {.kind = link, .label = "Emission", .link = 1257, .pin = Pin::planetaryEmission, .box = 4,
     .help = "The lights of the night side."},
    {.kind = link, .label = "Normal map", .link = 1258, .pin = Pin::planetaryNormalMap, .box = 5,
     .help = "The relief of the planet."},
    {.kind = link, .label = "Elevation", .link = 1259, .pin = Pin::planetaryElevation, .box = 6,
     .help = "The heights of the planet, for the shadows of its mountains."},

    {.kind = group, .hostLabel = "Medium", .element = 1270, .open = true},
    {.kind = stored, .label = "Use medium", .value = useMedium, .init = true, .when = kDay,
     .help = "Fills the air with the medium below: haze that grows with distance."},
    {.kind = special, .label = "Medium", .link = medium, .accepts = Accepts::anyMedium, .box = 7,
     .help = "The fog in the air."},
    {.kind = value, .label = "Medium radius", .value = mediumThickness, .init = 1.0,
     .pin = Pin::mediumThickness, .conversion = length,
     .range = {0, 1e10, 0.01, 0, 1e5, true},
     .help = "How far the fog reaches."},
    {.kind = button, .label = "Make atmosphere", .add = {makeMedium},
     .help = "Fills the surroundings with air, so that far things turn pale."},

    {.kind = group, .hostLabel = "Visible environment", .element = placeGroup, .open = true},
    {.kind = value, .label = "Backplate", .value = 1242, .missing = false, .pin = Pin::backplate,
     .help = "The camera sees this sky behind the scene."},
    {.kind = value, .label = "Reflections", .value = 1243, .missing = false, .pin = Pin::reflections,
     .help = "Mirrors show this sky."},
    {.kind = value, .label = "Refractions", .value = 1244, .missing = false, .pin = Pin::refractions,
     .help = "Glass shows this sky behind it."},
});
} // namespace sky

// ---- Environment tag

namespace dome {
using namespace environmentTagParam;

constexpr Choice kPlaces[] = {{0, "Environment"}, {1, "Visible environment"}};

constexpr auto kRows = rows({
    {.kind = group, .hostLabel = "Environment", .element = 1166, .open = true},
    {.kind = stored, .label = "Type", .value = secondPlace, .missing = 0, .choices = kPlaces,
     .help = "The environment lights the scene; a visible one shows in its place where the switches below say so."},
    {.kind = special, .label = "Texture", .link = texture, .box = 1,
     .help = "The image that surrounds the scene: one with a wide range of brightness lights it as the real place "
             "would."},
    {.kind = value, .label = "Power", .value = power, .init = 1.0, .pin = Pin::power, .range = {0, 1000, 0.001, 0, 10},
     .help = "How bright it is."},
    {.kind = stored, .label = "RotX", .value = offsetX, .init = 0.0, .range = {-1, 1, 0.001},
     .help = "Turns the image around the scene, and with it where light comes from: 0.5 is half a turn."},
    {.kind = stored, .label = "RotY", .value = offsetY, .init = 0.0, .range = {-1, 1, 0.001},
     .help = "Tilts the image."},
    {.kind = value, .label = "Importance sampling", .value = 1153, .init = true, .pin = Pin::importanceSampling,
     .help = "Looks for the bright parts of the image: less noise when it shows a sun or lamps."},

    {.kind = group, .hostLabel = "Medium", .element = 1172},
    {.kind = special, .label = "Medium", .link = medium, .accepts = Accepts::anyMedium,
     .help = "Fog between the objects."},
    {.kind = value, .label = "Medium radius", .value = 1158, .init = 10.0,
     .pin = Pin::mediumThickness,
     .range = {0, 1e10, 0.01, 0, 1000, true},
     .help = "How far the fog reaches, in metres."},
    {.kind = button, .label = "Make medium", .add = {makeMedium},
     .help = "Fills the surroundings with fog."},

    {.kind = group, .hostLabel = "Visible environment", .element = placeGroup, .open = true},
    {.kind = value, .label = "Backplate", .value = 1159, .init = true, .pin = Pin::backplate,
     .help = "The camera sees this sky behind the scene."},
    {.kind = value, .label = "Reflections", .value = 1160, .init = false, .pin = Pin::reflections,
     .help = "Mirrors show this sky."},
    {.kind = value, .label = "Refractions", .value = 1161, .init = false, .pin = Pin::refractions,
     .help = "Glass shows this sky behind it."},

    {.kind = group, .hostLabel = "Ambient occlusion", .element = occlusionGroup, .open = true},
    {.kind = special, .label = "AO texture", .link = occlusion,
     .help = "What ambient occlusion sees in place of the sky, with the kernel for direct lighting."},
});
constexpr Start kStarts[] = {{1152, kBlack}};
} // namespace dome

// clang-format on

} // namespace

const Node tags::light = {.host = pluginId::LumoraLightTag,
                          .className = "LumoraLightTag",
                          .nameString = 10045,
                          .variants = lamp::kEmissionTypes,
                          .rows = lamp::kEmissionRows};
const Node tags::pointLight = {.host = pluginId::LumoraLightTag, .rows = lamp::kPointRows};
const Node tags::spotLight = {.host = pluginId::LumoraLightTag, .type = NodeType::spotLight, .rows = lamp::kSpotRows};
const Node tags::daylight = {.host = pluginId::LumoraDayLightTag,
                             .className = "LumoraDayLightTag",
                             .nameString = 10043,
                             .variants = sky::kTypes,
                             .boxCategory = NODECAT_TAG,
                             .rows = sky::kDaylightRows};
const Node tags::environment = {.host = pluginId::LumoraEnvironmentTag,
                                .className = "LumoraEnvironmentTag",
                                .nameString = 10040,
                                .type = NodeType::textureEnvironment,
                                .boxCategory = NODECAT_TAG,
                                .rows = dome::kRows,
                                .starts = dome::kStarts};

} // namespace nodes
