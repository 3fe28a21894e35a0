// Emission and displacement.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr auto kBlackBodyEmission = rows({
    {.kind = value, .label = "Temperature", .value = blackBody::temperature, .init = 6500.0, .missing = 0.0,
     .pin = Pin::temperature,
     .box = 3},
    {.kind = value, .label = "Power", .value = blackBody::power, .init = 100.0, .missing = 0.0,
     .pin = Pin::power,
     .box = 2,
     .help = "How bright the light is."},
    {.kind = value, .label = "Normalize", .value = blackBody::normalize, .init = true, .missing = false,
     .pin = Pin::normalize},
    {.kind = value, .label = "Surface brightness", .value = blackBody::surfaceBrightness, .init = false,
     .missing = true, .pin = Pin::surfaceBrightness},
    {.kind = value, .label = "Visible in diffuse", .value = blackBody::visibleInDiffuse, .init = true,
     .pin = Pin::visibleInDiffuse},
    {.kind = value, .label = "Visible in specular", .value = 2032, .init = true, .pin = Pin::visibleInSpecular},
    {.kind = value, .label = "Double sided", .value = 2034, .init = false, .pin = Pin::doubleSided},
    {.kind = value, .label = "Keep instance power", .value = 2033, .init = true, .pin = Pin::keepInstancePower},
    {.kind = value, .label = "Cast shadow", .value = 2035, .init = true, .pin = Pin::castShadow},
    {.kind = value, .label = "Sampling", .value = blackBody::sampling, .init = 1.0, .pin = Pin::samplingRate},
    {.kind = value, .label = "Light pass ID", .value = blackBody::lightPass, .init = 1, .pin = Pin::lightPassId},
    {.kind = value, .label = "Transparent emission", .value = 2036, .init = false, .pin = Pin::transparentEmission},
    {.kind = link, .label = "Distribution", .link = blackBody::distribution, .missing = 1.0,
     .pin = Pin::distribution, .flags = insideWhenInside,
     .box = 4},
    {.kind = link, .label = "Texture", .link = blackBody::texture, .missing = 0.025,
     .pin = Pin::emissionTexture, .flags = insideWhenInside,
     .box = 1},
    {.kind = button, .label = "Area light", .add = {blackBody::areaButton}},
    {.kind = button, .label = "IES light", .add = {blackBody::iesButton}},
});
// A start gives an id its first value and nothing else: no label, pin or range. The value is a
// vector, as kBlack is, so code that reads 2025 has to ask for a vector.
constexpr Start kBlackBodyEmissionStarts[] = {{2025, kBlack}};

// Follows kBlackBodyEmission without Temperature and Normalize, so a change to a light row there
// is likely to concern this table too. One difference is easy to miss: Keep instance power has
// .init = true there and .missing = true here. Distribution and Texture are links with the numbers
// 1.0 and 0.025 to fall back on when nothing is linked. The .box numbers count apart from the
// order of the rows: Texture is 1, Power 2, Distribution 3.
constexpr auto kTextureEmission = rows({
    {.kind = value, .label = "Power", .value = textureEmission::power, .init = 100.0, .missing = 0.0,
     .pin = Pin::power,
     .look = freeRange, .box = 2,
     .help = "How bright the light is."},
    {.kind = value, .label = "Surface brightness", .value = textureEmission::surfaceBrightness, .init = false,
     .pin = Pin::surfaceBrightness},
    {.kind = value, .label = "Visible in diffuse", .value = textureEmission::visibleInDiffuse, .init = true,
     .pin = Pin::visibleInDiffuse},
    {.kind = value, .label = "Visible in specular", .value = textureEmission::visibleInSpecular, .init = true,
     .pin = Pin::visibleInSpecular},
    {.kind = value, .label = "Double sided", .value = textureEmission::doubleSided, .init = false,
     .pin = Pin::doubleSided},
    {.kind = value, .label = "Keep instance power", .value = 2179, .missing = true, .pin = Pin::keepInstancePower},
    {.kind = value, .label = "Cast shadow", .value = textureEmission::castShadow, .init = true, .pin = Pin::castShadow},
    {.kind = value, .label = "Sampling", .value = textureEmission::sampling, .init = 1.0, .pin = Pin::samplingRate},
    {.kind = value, .label = "Light pass ID", .value = 2176, .init = 1, .pin = Pin::lightPassId},
    {.kind = value, .label = "Transparent emission", .value = 2182, .init = false, .pin = Pin::transparentEmission},
    {.kind = link, .label = "Distribution", .link = textureEmission::distribution, .missing = 1.0,
     .pin = Pin::distribution, .flags = insideWhenInside,
     .box = 3},
    {.kind = link, .label = "Texture", .link = textureEmission::texture, .missing = 0.025,
     .pin = Pin::emissionTexture, .flags = insideWhenInside,
     .box = 1},
    {.kind = button, .label = "Area light", .add = {textureEmission::areaButton}},
    {.kind = button, .label = "IES light", .add = {textureEmission::iesButton}},
});
// The counterpart of 2025 in the black body: an id that starts as a black vector.
constexpr Start kTextureEmissionStarts[] = {{2173, kBlack}};

// These numbers reach the pin as they are, since row 1140 has no conversion or mapping. They are
// the engine's numbers as much as the menu's: the entries may change places, but not numbers.
constexpr Choice kOrientations[] = {{0, "World"}, {1, "Object"}};
// The two angles work together. The inner one is a share of the outer, so the start values of 60
// degrees and 0.75 put 45 degrees in full light and leave the rest to the soft border; widening
// the outer angle to 80 widens the inner one to 60. Target starts at (0, -1, 0), which is straight
// down while Orientation is 0, the world's directions. Its range has a step but no limits, so
// parts of a direction may be negative.
constexpr auto kSpotlightDistribution = rows({
    {.kind = value, .label = "Orientation", .value = 1140, .init = 0, .pin = Pin::orientation, .choices = kOrientations,
     .help = "Whether the cone points in the world's directions or turns with the object."},
    {.kind = value, .label = "Target", .value = 1141, .init = Vector(0, -1, 0),
     .pin = Pin::target,
     .range = {0, 0, 0.01},
     .help = "Where the cone points."},
    {.kind = value, .label = "Outer angle", .value = 1142, .init = 60.0, .missing = 4.0,
     .pin = Pin::outerAngle,
     .range = {0, 180, 0.1},
     .help = "The width of the cone in degrees."},
    {.kind = value, .label = "Inner angle ratio", .value = 1143, .init = 0.75, .missing = 4.0,
     .pin = Pin::innerAngleRatio,
     .range = kShare,
     .help = "The share of the cone in full light: lower makes its border softer."},
});

// The menu of the Type row. Its numbers must stay equal to byTexture and byVertex, which decide on
// the engine node and on the rows that apply.
constexpr Choice kDisplacementTypes[] = {{0, "Texture displacement"}, {1, "Vertex displacement"}};
// Shared by .when and the variants, so those two can't drift apart; the menu above repeats the 0
// and 1 by hand.
enum : Int32 { byTexture = 0, byVertex };
// The type changes the engine node itself, not a pin on it. Rows without .when therefore serve
// both nodes, and their pins (texture, midLevel and amount) have to exist on either. Both numbers
// are listed and there is no kAnyOther, so a third type needs its own entry.
constexpr Variant kLumoraDisplacementTypes[] = {
    {byTexture, NodeType::textureDisplacement}, {byVertex, NodeType::vertexDisplacement},
};
// Sent without a mapping by row 2057. With 0 there is no filter, so Filter size has nothing to
// work on.
constexpr Choice kFilters[] = {{0, "None"}, {1, "Even"}, {2, "Soft"}};
// Counts from 1, so a number is not an index: the start value 3 is the entry at index 2.
constexpr Choice kDirections[] = {{1, "Vertex normals"}, {2, "Polygon normals"}, {3, "Smooth normals"}};
// Counts from 1 as well. The start value 1 reads the texture as heights; 2 is the case in which
// kVectorSpaces matters.
constexpr Choice kMapTypes[] = {{1, "Height"}, {2, "Vector"}};
// Counts from 0, unlike the two lists above; the start value 0 is Object.
constexpr Choice kVectorSpaces[] = {{0, "Object"}, {1, "Surface"}};
// The rows fall into three groups: those for byTexture, those for byVertex, and at the end
// Texture, Mid level and Height, which serve both. Filter size is kept as a fraction and cut off
// on its way out, so 2.7 becomes 2. Height passes through length because it is a distance in the
// scene. Subdivision levels multiply: 3 levels make 4 x 4 x 4 = 64 polygons of one, and 6 make
// 4096. The .box numbers run against the order of the rows, with Height at 1 and Texture at 3.
constexpr auto kLumoraDisplacement = rows({
    {.kind = selector, .label = "Type", .value = 2049, .init = 0, .choices = kDisplacementTypes,
     .help = "\"Texture\" makes fine details without more polygons; \"Vertex\" moves the points of a subdivided "
             "mesh."},
    {.kind = value, .label = "Filter type", .value = 2057, .init = 0, .when = {byTexture},
     .pin = Pin::filterType,
     .choices = kFilters,
     .help = "Smooths the steps of the image."},
    {.kind = value, .label = "Filter size", .value = 2058, .init = 1.0, .when = {byTexture},
     .pin = Pin::filterSize, .conversion = truncate,
     .help = "How many pixels are smoothed: raise it when the surface shows terraces."},
    {.kind = value, .label = "Level of detail", .value = displacement::detail, .init = 8, .missing = 0,
     .when = {byTexture},
     .pin = Pin::levelOfDetail,
     .help = "The finest detail, as a power of 2: 8 is an image of 256 pixels, 11 one of 2048. Each step takes four "
             "times the memory."},
    {.kind = value, .label = "Direction", .value = 2055, .init = 3, .missing = 0, .when = {byTexture},
     .pin = Pin::displacementDirection,
     .choices = kDirections,
     .help = "Along which normals the surface moves: smooth ones keep edges closed."},
    {.kind = value, .label = "Map type", .value = 2059, .init = 1, .missing = 0, .when = {byVertex},
     .pin = Pin::mapType,
     .choices = kMapTypes,
     .help = "\"Height\" moves along the normal by a grey, \"Vector\" in any direction by a colour."},
    {.kind = value, .label = "Subdivision levels", .value = 2062, .init = 0, .when = {byVertex},
     .pin = Pin::subdivisionLevels,
     .help = "How often polygons are parted before their points move: each step makes four of one."},
    {.kind = value, .label = "Vector space", .value = 2060, .init = 0, .when = {byVertex},
     .pin = Pin::vectorSpace,
     .choices = kVectorSpaces,
     .help = "What the colours of a vector map count from."},
    {.kind = value, .label = "Auto bump", .value = 2061, .init = false, .when = {byVertex}, .pin = Pin::bump,
     .help = "Shows what is too fine for the polygons as a bump."},
    {.kind = link, .label = "Texture", .link = displacement::texture, .pin = Pin::texture, .box = 3,
     .help = "The heights. Patterns that are computed need a baking texture before them."},
    {.kind = value, .label = "Mid level", .value = displacement::middle, .init = 0.0, .pin = Pin::midLevel, .box = 2,
     .help = "The grey that leaves the surface where it is: 0.5 when the texture also digs in."},
    {.kind = value, .label = "Height", .value = displacement::height, .init = 10.0, .missing = 0.0,
     .pin = Pin::amount, .conversion = length,
     .box = 1,
     .help = "How far white moves the surface."},
});
// oldHeight is named apart from displacement::height: the Height row starts at 10.0 and this one
// at 0.0, so a new start value for the row doesn't belong here. 2056 holds a whole number, so its
// 0 must not become 0.0.
constexpr Start kLumoraDisplacementStarts[] = {{displacement::oldHeight, 0.0}, {2056, 0}};

// The two emissions share place, category, icon and needsData, so another kind of light can start
// as a copy of either. LumoraDisplacement has .variants in place of .type, and its boxType is the
// engine node of type 0, where its selector starts; change those two together. The spotlight and
// the displacement differ from the emissions in the catalogue: one has no catalogueName, the other
// is marked hidden. Fields that a node leaves out take the defaults of Node.
constexpr Node kNodes[] = {
    {.host = pluginId::BlackBodyEmission, .className = "BlackBodyEmission", .nameString = 10038,
     .catalogueName = "Blackbody emission", .helpButton = 2044, .type = NodeType::blackBodyEmission,
     .place = Place::emissionPin, .preview = kWhite, .needsData = true, .category = NODECAT_EMISSION,
     .icon = iconId::emission, .rows = kBlackBodyEmission, .starts = kBlackBodyEmissionStarts},
    {.host = pluginId::TextureEmission, .className = "TextureEmission", .nameString = 10039,
     .catalogueName = "Texture emission", .helpButton = 2186, .type = NodeType::textureEmission,
     .place = Place::emissionPin, .preview = kWhite, .needsData = true, .category = NODECAT_EMISSION,
     .icon = iconId::emission, .rows = kTextureEmission, .starts = kTextureEmissionStarts},
    {.host = pluginId::SpotlightDistribution, .className = "SpotlightDistribution", .nameString = 10092,
     .type = NodeType::spotlightDistribution, .trace = " SPOTLIGHT_DIST", .preview = kWhite, .boxFlags = preview,
     .category = NODECAT_UTILITY, .icon = iconId::utility, .rows = kSpotlightDistribution},
    {.host = pluginId::LumoraDisplacement, .className = "LumoraDisplacement", .nameString = 10050,
     .catalogueName = "Displacement", .hidden = true, .helpButton = 2065, .variants = kLumoraDisplacementTypes,
     .preview = kWhite, .boxType = NodeType::textureDisplacement, .category = NODECAT_DISPLACEMENT,
     .icon = iconId::displacement, .rows = kLumoraDisplacement, .starts = kLumoraDisplacementStarts},
};

// clang-format on

constinit const std::span<const Node> family::emission = kNodes;

} // namespace nodes
