// Textures that depend on the surface around the point.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr Choice kBiasSpaces[] = {{0, "World space"}, {1, "Normal space"}, {2, "Object space"}};
// Shared by the dirt and the curvature texture, and sent by both without a mapping, so a number
// changed here changes both nodes.
constexpr Choice kIncludedObjects[] = {{0, "All"}, {1, "Self"}, {2, "Others"}};
// Pairs of the number in the menu and the number sent: 0 becomes 1, 1 becomes 4 and 2 becomes 3. A
// new node starts at 1, normal space, and therefore sends 4. A space added to kBiasSpaces needs a
// pair here too. Nodes hold the menu's number, so if the engine's changes, the second of the pair
// is the one to adapt.
constexpr Mapping kBiasSpaceTypes[] = {{0, 1}, {1, 4}, {2, 3}};
// The ids of the rows below in an order of their own, which the node takes as .order. The eleven
// ids are the eleven rows of kDirtTexture, each once, so a row added there belongs here too. The
// map stands here by its value 1246; its link 1245 and element 1254 are not listed.
constexpr Int32 kDirtTextureOrder[] = {1240, 1241, 1242, 1246, 1244, 1247, 1248, 1249, 1250, 1251, 1243};
// Bias and its coordinate space belong together. A new node has (0, 0, 1) in normal space,
// straight out of the surface; the .missing values are (0, 1, 0) in world space, straight up.
// Change one of such a pair alone and dirt gathers on another side. Dirt map is a floatPair: the
// number in 1246 and the link in 1245 share the pin radiusMap. Radius is a distance, so it passes
// through length, and its range stops at 0.00001, short of 0.
constexpr auto kDirtTexture = rows({
    {.kind = floatPair, .label = "Dirt map", .hostLabel = "Radius map", .value = 1246, .link = 1245, .init = 1.0,
     .pin = Pin::radiusMap, .failed = Failed::clears,
     .range = {0, 1e24, 0.01, 0, 1}, .look = namedElement, .element = 1254,
     .add = {1255, Fill::What::shaderMenu, "Tex"}, .box = 3,
     .help = "Makes the radius smaller by a texture: black is clean."},
    {.kind = choice, .label = "Bias coordinate space", .value = 1250, .init = 1, .missing = 0,
     .pin = Pin::biasSpace, .conversion = mapped, .mapping = kBiasSpaceTypes,
     .choices = kBiasSpaces,
     .help = "What the direction of the bias counts from."},
    {.kind = value, .label = "Radius", .value = 1242, .init = 1.0, .missing = 0.0,
     .pin = Pin::radius, .conversion = length,
     .range = {0.00001, 100000, 0.01, 0.00001, 1000, true}, .unit = unit::unitLength, .box = 4,
     .help = "How near things must be to leave dirt."},
    {.kind = value, .label = "Spread", .value = 1247, .init = 1.0, .missing = 0.0,
     .pin = Pin::spread,
     .range = {0, 1, 0.01}, .box = 6,
     .help = "How far to the sides dirt is looked for: lower keeps it in deep corners."},
    {.kind = value, .label = "Distribution", .value = 1248, .init = 1.0, .missing = 0.0,
     .pin = Pin::distribution,
     .range = {1, 100, 0.01}, .box = 7,
     .help = "Higher values look more to the sides, and find flat hollows."},
    {.kind = value, .label = "Bias", .value = 1249, .init = Vector(0, 0, 1), .missing = Vector(0, 1, 0),
     .pin = Pin::offset,
     .range = {0, 0, 0.01},
     .help = "The direction in which dirt gathers, such as up for what the rain leaves."},
    {.kind = choice, .label = "Include object mode", .value = 1251, .init = 0,
     .pin = Pin::includeObjectMode,
     .choices = kIncludedObjects,
     .help = "Which objects leave dirt here."},
    {.kind = value, .label = "Strength", .value = 1240, .init = 1.0,
     .pin = Pin::strength,
     .range = {0.1, 10, 0.01, 0.1, 10, true}, .box = 1,
     .help = "How dark the dirt is."},
    {.kind = value, .label = "Details", .value = 1241, .init = 0.0, .missing = 1.0,
     .pin = Pin::details,
     .range = {0, 100, 0.01, 0, 1}, .box = 2,
     .help = "Adds dirt in the finest cracks."},
    {.kind = value, .label = "Tolerance", .value = 1244, .init = 0.0,
     .pin = Pin::tolerance,
     .range = {0, 0.3, 0.01}, .box = 5,
     .help = "Ignores faint dirt: raise it when flat surfaces look dirty."},
    {.kind = value, .label = "Invert", .hostLabel = "Invert normal", .value = 1243, .init = false,
     .pin = Pin::invertNormal,
     .box = 8,
     .help = "Looks inside the object: finds edges in place of corners."},
}, 1252);

// The order is that of the menu, the numbers are those a node holds, so All comes first and yet is
// 3.
constexpr Choice kCurvatures[] = {{3, "All"}, {1, "Concavity"}, {2, "Convexity"}};
// 0 isn't in the menu, but a node that holds it sends 3, which is All. The numbers 1, 2 and 3 have
// no pair, so this relies on mapped passing on what it doesn't find; kBiasSpaceTypes has a pair
// for each number of its menu and doesn't need that.
constexpr Mapping kCurvatureModes[] = {{0, 3}};
// As with the dirt texture, these are the ids of the rows below, nine of them and each once. Mode
// leads here, then Strength and Radius. 1249 is left out, as it has a start value but no row.
constexpr Int32 kCurvatureTextureOrder[] = {1241, 1240, 1242, 1245, 1247, 1243, 1246, 1250, 1248};
// Much like the dirt texture, but the same numbers mean other things: 1241 is Mode here and
// Details there, 1243 is Tolerance here and Invert there, 1246 is Spread here and the radius map
// there. Check the ids before copying a row from one to the other. Pin::offset differs as well,
// taking a plain number here and the Bias vector there. The radius map may go below 0 here, and
// Spread stops at 0.001, where the dirt texture lets it reach 0.
constexpr auto kCurvatureTexture = rows({
    {.kind = floatPair, .label = "Radius map", .value = 1245, .link = 1244, .init = 1.0,
     .pin = Pin::radiusMap, .failed = Failed::clears,
     .range = {-1e24, 1e24, 0.001, 0, 1}, .look = namedElement, .element = 1253,
     .add = {1254, Fill::What::shaderMenu, "Tex"}, .box = 3,
     .help = "Makes the radius smaller by a texture."},
    {.kind = value, .label = "Radius", .value = 1242, .init = 1.0, .missing = 0.0,
     .pin = Pin::radius, .conversion = length,
     .range = {0.001, 100000, 0.001, 0.001, 1000, true}, .unit = unit::unitLength, .box = 2,
     .help = "How wide the edges and hollows are."},
    {.kind = value, .label = "Spread", .value = 1246, .init = 1.0, .missing = 0.0,
     .pin = Pin::spread,
     .range = {0.001, 1, 0.001}, .box = 6,
     .help = "How much of the surroundings counts: lower finds sharper lines."},
    {.kind = choice, .label = "Mode", .value = 1241, .init = 3,
     .pin = Pin::curvatureMode, .conversion = mapped, .mapping = kCurvatureModes,
     .choices = kCurvatures,
     .help = "Whether edges, hollows or both are white."},
    {.kind = choice, .label = "Include object mode", .value = 1250, .init = 0,
     .pin = Pin::includeObjectMode,
     .choices = kIncludedObjects,
     .help = "Which objects count."},
    {.kind = value, .label = "Offset", .value = 1247, .init = 0.0,
     .pin = Pin::offset,
     .range = {0.001, 0.1, 0.001}, .box = 4,
     .help = "Brightens all."},
    {.kind = value, .label = "Strength", .value = 1240, .init = 1.0,
     .pin = Pin::strength,
     .range = {0.1, 5, 0.001, 0.1, 5, true}, .box = 1,
     .help = "How bright edges are."},
    {.kind = value, .label = "Tolerance", .value = 1243, .init = 0.5, .missing = 0.0,
     .pin = Pin::tolerance,
     .range = {0, 1, 0.001}, .box = 5,
     .help = "Ignores gentle bends: raise it to keep to sharp edges."},
    {.kind = value, .label = "Invert", .hostLabel = "Invert normal", .value = 1248, .init = false,
     .pin = Pin::invertNormal,
     .box = 7,
     .help = "Takes edges for hollows."},
}, 1251);
// A whole number for an id without a row in this table. In the dirt texture the same id is the
// Bias vector.
constexpr Start kCurvatureTextureStarts[] = {{1249, 1}};

// Not the list of the same name in choices, which the floatToInt kind of the custom value uses;
// the plain name in this source means this one. Off is also the .missing value, while a new node
// starts at 1, Fast.
constexpr Choice kRoundings[] = {{0, "Off"}, {1, "Fast"}, {2, "Accurate"}, {3, "Convex"}, {4, "Concave"}};
// A new node has mode 1 but a radius of 0, so no edge has any width until the radius is raised.
// Samples is kept as a fraction and cut off on its way to the engine: 7.9 becomes 7. Within its
// range of 4 to 16 this can't lead below 4, as 4.0 stays 4.
constexpr auto kRoundEdges = rows({
    {.kind = choice, .label = "Mode", .value = 2603, .init = 1, .missing = 0,
     .pin = Pin::roundEdgesMode,
     .choices = kRoundings, .box = 1,
     .help = "Which edges are rounded: all, or only those that stand out or lie in."},
    {.kind = value, .label = "Radius", .value = roundEdges::radius, .init = 0.0,
     .pin = Pin::roundRadius, .conversion = length,
     .range = {0, 100, 0.001}, .unit = unit::unitLength, .box = 2,
     .help = "How wide the rounded edge is: a few millimetres make most things look real."},
    {.kind = value, .label = "Roundness", .value = 2604, .init = 1.0,
     .pin = Pin::roundness,
     .range = {0, 1, 0.001}, .box = 3,
     .help = "How far the edge is rounded: below 1 it looks cut."},
    {.kind = value, .label = "Samples", .value = 2606, .init = 4.0, .missing = 0.0,
     .pin = Pin::samples, .conversion = truncate,
     .range = {4, 16, 1},
     .help = "More make the edge smoother, and take longer."},
    {.kind = value, .label = "Consider others", .value = 2605, .init = false, .pin = Pin::considerOthers, .box = 4,
     .help = "Rounds the line where two objects meet, too."},
}, 2607);

// The enum below repeats these numbers, so the two have to change together.
constexpr Choice kFields[] = {{0, "Angular"}, {1, "Planar"}, {2, "Shape"}, {3, "Spherical"}};
// Used by .when and by the variants. angular is 0 and so the type a new node starts with, though
// kFieldTextureTypes doesn't name it.
enum : Int32 { angular = 0, planar, shape, spherical };
// angular has no entry of its own: kAnyOther takes 0 and also a number that belongs to no type, so
// 7 still gives an angular field. A fifth type forgotten here would thus turn out angular without
// an error. The texts have the form of .trace in other nodes; they differ by type, so they stand
// here and the node itself sets no .trace.
constexpr Variant kFieldTextureTypes[] = {
    {planar, NodeType::planarField, " FIELD_PLANAR "}, {shape, NodeType::shapeField, " FIELD_SHAPE "},
    {spherical, NodeType::sphericalField, " FIELD_SPHERICAL "}, {kAnyOther, NodeType::angularField, " FIELD_ANGULAR "},
};
// Angle X and Angle Y fill one pin as the x and y of Pin::angles, so 45 and 45 arrive as one
// vector and the two rows must keep the same pin. Offset has sentFor({shape}) and not a plain
// list, as its value counts for shape alone while its help speaks to users of the other types.
// Transform and Projection have no .when and so serve the four types; they use Failed::keeps where
// the radius maps above use clears. Size is stored without a pin, so changing it doesn't change
// the field.
constexpr auto kFieldTexture = rows({
    {.kind = selector, .label = "Type", .value = 1200, .init = 0, .choices = kFields},
    {.kind = component, .label = "Angle X", .value = 1201, .init = 45.0, .missing = 0.0, .when = {angular},
     .pin = Pin::angles, .conversion = x},
    {.kind = component, .label = "Angle Y", .value = 1202, .init = 45.0, .missing = 0.0, .when = {angular},
     .pin = Pin::angles, .conversion = y},
    {.kind = value, .label = "Falloff angle", .value = 1207, .init = 45.0, .missing = 0.0, .when = {angular},
     .pin = Pin::falloffAngle},
    {.kind = value, .label = "Falloff", .value = 1206, .init = 1.0, .missing = 0.0, .when = {planar, shape},
     .pin = Pin::fieldFalloff},
    {.kind = value, .label = "Offset", .value = 1204, .missing = 0.0, .when = sentFor({shape}), .pin = Pin::offset,
     .help = "Makes a shape larger. The other types do without."},
    {.kind = value, .label = "Radius 1", .value = 1205, .init = 1.0, .missing = 0.0, .when = {spherical},
     .pin = Pin::radius1},
    {.kind = value, .label = "Radius 2", .value = 1203, .init = 0.0, .when = {spherical}, .pin = Pin::radius2},
    {.kind = transform, .label = "Transform", .link = 1210,
     .pin = Pin::transform, .failed = Failed::keeps,
     .element = 1214, .add = {1214}, .box = 1},
    {.kind = projection, .label = "Projection", .link = 1211,
     .pin = Pin::projection, .flags = plainProjection, .failed = Failed::keeps,
     .element = 1215, .add = {1215}, .box = 2},
    {.kind = group, .label = "Shape", .when = {shape}, .element = 1209, .open = true},
    {.kind = stored, .label = "Size", .value = 1208, .init = 0.0,
     .help = "A note for yourself: what scales the shape is the transform."},
});

// Modes 1 and 2 measure against the Falloff vector and mode 0 against the line of sight, so the
// vector has no part in mode 0. The numbers are sent without a mapping.
constexpr Choice kFalloffModes[] = {
    {0, "Normal vs. eye ray"}, {1, "Normal vs. vector 90deg"}, {2, "Normal vs. vector 180deg"},
};
// Minimum goes to Pin::normal, an odd partner for Pin::falloffMaximum, yet the two are the ends of
// one scale: swap their 0.0 and 1.0 and the rim turns dark. The vector passes through negateZ,
// which turns the sign of z: (0, 0, 1) goes out as (0, 0, -1), while the start value (0, 1, 0)
// stays as it is. A test with the start value therefore doesn't show whether the conversion works.
constexpr auto kLumoraFalloffMap = rows({
    {.kind = value, .label = "Minimum", .value = 1160, .init = 0.0, .pin = Pin::normal, .box = 2,
     .help = "The grey where the surface faces you."},
    {.kind = value, .label = "Maximum", .value = 1161, .init = 1.0, .pin = Pin::falloffMaximum, .box = 3,
     .help = "The grey where you look along the surface."},
    {.kind = value, .label = "Skew factor", .value = falloffMap::skew, .init = 6.0, .pin = Pin::skewFactor, .box = 4,
     .help = "How close to the rim the change lies: 1 is even, 6 a thin rim."},
    {.kind = choice, .label = "Mode", .value = 1163, .init = 0, .pin = Pin::mode, .choices = kFalloffModes, .box = 1,
     .help = "Counts the angle from the camera, or from a direction of the scene, as for snow on roofs."},
    {.kind = value, .label = "Falloff vector", .value = 1164, .init = Vector(0, 1, 0),
     .pin = Pin::falloffVector, .conversion = negateZ,
     .range = {0, 0, 0.01},
     .help = "That direction."},
});

// Dirt and curvature are the two with an .order, so a change to their rows has to be matched in
// that list. FieldTexture has .variants in place of .type, because its type row decides on the
// engine node. The class name lumoraFalloffMap begins with a small letter, unlike its plugin id,
// so a comparison of names has to allow for that. The span at the end refers to this array without
// a copy, and constinit makes it ready before other sources run their dynamic initializers.
constexpr Node kNodes[] = {
    {.host = pluginId::DirtTexture, .className = "DirtTexture", .nameString = 10044, .catalogueName = "Dirt",
     .helpButton = 1256, .type = NodeType::dirtTexture, .place = Place::byPin, .trace = " DIRT ", .preview = kRed,
     .order = kDirtTextureOrder, .category = NODECAT_GENERATOR, .icon = iconId::texture,
     .rows = kDirtTexture},
    {.host = pluginId::CurvatureTexture, .className = "CurvatureTexture", .nameString = 10093,
     .catalogueName = "Curvature", .helpButton = 1255, .type = NodeType::curvatureTexture, .place = Place::byPin,
     .trace = " CURVATURE ", .preview = kRed, .order = kCurvatureTextureOrder, .category = NODECAT_GENERATOR,
     .icon = iconId::texture, .rows = kCurvatureTexture, .starts = kCurvatureTextureStarts},
    {.host = pluginId::RoundEdges, .className = "RoundEdges", .nameString = 10073, .catalogueName = "Round edges",
     .type = NodeType::roundEdges, .trace = " ROUND_EDGES ", .preview = kGrey, .category = NODECAT_ROUNDEDGES,
     .rows = kRoundEdges},
    {.host = pluginId::FieldTexture, .className = "FieldTexture", .name = "Field texture", .helpButton = 1213,
     .variants = kFieldTextureTypes, .place = Place::byPin, .preview = kWhite, .boxHeight = 120, .boxFlags = preview,
     .category = NODECAT_TEXTURE, .icon = iconId::texture, .rows = kFieldTexture},
    {.host = pluginId::LumoraFalloffMap, .className = "lumoraFalloffMap", .nameString = 10012,
     .catalogueName = "Falloff", .type = NodeType::falloffMap, .trace = " FALLOFF ", .preview = kGrey,
     .category = NODECAT_GENERATOR, .icon = iconId::texture, .rows = kLumoraFalloffMap},
};

// clang-format on

constinit const std::span<const Node> family::geometry = kNodes;

} // namespace nodes
