// One class, a node type for each kind.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr Choice kRangeModes[] = {
    {0, "Linear"}, {1, "Steps"}, {2, "Smoothsteps"}, {3, "Smoothersteps"}, {4, "Posterize"},
};
// Serves the Normal type row, which applies to the normal kind alone. That row sets no .init but
// has .missing 0, which is Geometric in this list.
constexpr Choice kNormalTypes[] = {{0, "Geometric"}, {1, "Smooth"}, {2, "Shading"}};
// The entries are not in number order: Object, 2, comes before Camera, 1. Look an entry up by its
// number and never by its index, since kSystems[1] is Object. The normal and rayDirection kinds
// share this list, so an added system shows up in both.
constexpr Choice kSystems[] = {{0, "World"}, {2, "Object"}, {1, "Camera"}, {3, "Tangent"}};
// The position kind uses the same id 1208 and the same pin as the rows with kSystems, so the
// numbers have to agree: 1 is Camera and 2 is Object in both. Tangent is absent, which leaves a 3
// without a name in this list.
constexpr Choice kPositionSystems[] = {{0, "World"}, {1, "Camera"}, {2, "Object"}};
// Belongs to id 1240 of the randomMap kind. The number goes with Pin::noiseType, so entries may be
// reordered for display but not renumbered; .missing 0 in that row is Perlin.
constexpr Choice kNoiseFunctions[] = {{0, "Perlin"}, {1, "Unsigned perlin"}, {2, "Cell"}, {3, "Hash"}};
// Numbering starts at 1, so the .missing 0 of the Grid ID row matches no entry here. Velocity is
// split into its axes, 4 to 6, because a choice of one number has to name the grid and the
// component together.
constexpr Choice kGrids[] = {
    {1, "Scatter"}, {2, "Absorption"}, {3, "Emission"}, {4, "Velocity.x"}, {5, "Velocity.y"}, {6, "Velocity.z"},
};
// 0 is the plain distance and 1 to 3 are the offsets along X, Y and Z, so the axis counted from
// zero is the number minus 1: mode 3 gives axis 2, which is Z.
constexpr Choice kDistanceModes[] = {{0, "Distance"}, {1, "X-axis offset"}, {2, "Y-axis offset"}, {3, "Z-axis offset"}};
// Picks the shape for the gradientGenerator kind. The .when of the neighbouring rows tests the
// kind of texture and not this choice, so Polygon side, for instance, is listed for Linear and
// Spiral as well as for Polygonal.
constexpr Choice kGradientTypes[] = {{0, "Linear"}, {1, "Radial"}, {2, "Angular"}, {3, "Polygonal"}, {4, "Spiral"}};
// The values follow from position, 0 for floatToGrey up to 18 for uvCoordinate, and the selector
// row with id 1200 works with the same numbers. Add new kinds at the end: one put before range
// would turn its 8 into 9 and shift the meaning of all numbers after it. The enum is unscoped, so
// the names convert to Int32 and live directly in the namespace. That is why {range} in a .when is
// the kind while .range = is a field of the row; the two don't clash.
enum : Int32 {
    floatToGrey = 0, floatsToColor, float3ToColor, surfaceTangentDPdu, surfaceTangentDPdv, captureAOV, mathBinary,
    mathUnary, range, normal, position, zDepth, randomMap, rayDirection, volumeToTexture, relativeDistance,
    samplePosition, gradientGenerator, uvCoordinate,
};
// Gives each of the 19 kinds its node type, which is why the entry in kNodes has .variants and no
// .type. A new enumerator needs a line here too. The two surface tangents, volumeToTexture and
// samplePosition have no trace string, so code that reads this field has to cope with its default.
constexpr Variant kCustomTextureTypes[] = {
    {floatToGrey, NodeType::floatToGrey, " TEX_FLOAT_TO_GREYSCALE "},
    {floatsToColor, NodeType::floatsToColor, " FLOATS_TO_COLOR "},
    {float3ToColor, NodeType::float3ToColor, " TEX_FLOAT3_TO_COLOR "},
    {surfaceTangentDPdu, NodeType::surfaceTangentDpdu}, {surfaceTangentDPdv, NodeType::surfaceTangentDpdv},
    {captureAOV, NodeType::captureAov, " TEX_CAPTURE "}, {mathBinary, NodeType::mathBinary, " TEX_MATH_BINARY "},
    {mathUnary, NodeType::mathUnary, " TEX_MATH_UNARY "}, {range, NodeType::range, " TEX_RANGE "},
    {normal, NodeType::normal, " TEX_NORMAL "}, {position, NodeType::position, " TEX_POSITION "},
    {zDepth, NodeType::zDepth, " TEX_Z_DEPTH "}, {randomMap, NodeType::randomMap, " TEX_RANDOM_MAP "},
    {rayDirection, NodeType::rayDirection, " RAY_DIRECTION "}, {volumeToTexture, NodeType::volumeToTexture},
    {relativeDistance, NodeType::relativeDistance, " RELATIVE_DISTANCE "}, {samplePosition, NodeType::samplePosition},
    {gradientGenerator, NodeType::gradientGenerator, " GRADIENT_GENERATOR "},
    {uvCoordinate, NodeType::uvCoordinate, " UV_COORD "},
};
// A partial list, unlike kColorKeyOrder: most value ids of the table below are absent. Its
// sequence departs from the rows in places. For captureAOV the AOV choice 1221 comes between the
// links 1206 and 1207, and for randomMap the noise function 1240 comes before the input scale
// 1239. Since kinds share ids, moving 1206 or 1207 affects mathBinary as well as captureAOV.
constexpr Int32 kCustomTextureOrder[] = {1206, 1221, 1207, 1240, 1239, 1250, 1209, 1210, 1243};
// One flat table serves all kinds, and .when names those a row applies to. An id alone therefore
// doesn't identify a row: 1206 is Pin::texture for captureAOV, Pin::texture1 for mathBinary and
// Pin::input for range. Search by id and kind together. Box numbers restart with each kind for the
// same reason. The surface tangents and samplePosition have no rows of their own and get by with
// the selector. The volume file and the stored animation rows carry no .when; they follow headings
// limited to volumeToTexture, so keep them below those. subspan(1) drops the first entry of the
// shared AOV list.
constexpr auto kCustomTexture = rows({
    {.kind = selector, .label = "Type", .value = 1200, .init = 0, .choices = choices::kCustomTextureMenu, .group = kNoGroup},
    {.kind = value, .label = "Value", .value = 1201, .pin = Pin::input, .init = 0.0, .flags = freeRange, .range = {0, 1, 0.001, 0, 1}, .when = {floatToGrey}, .box = 1},
    {.kind = value, .label = "R", .value = 1203, .pin = Pin::operand1, .init = 0.0, .flags = freeRange, .range = {0, 1, 0.001, 0, 1}, .when = {floatsToColor}, .box = 1},
    {.kind = value, .label = "G", .value = 1204, .pin = Pin::operand2, .init = 0.0, .flags = freeRange, .range = {0, 1, 0.001, 0, 1}, .when = {floatsToColor}, .box = 2},
    {.kind = value, .label = "B", .value = 1205, .pin = Pin::operand3, .init = 0.0, .flags = freeRange, .range = {0, 1, 0.001, 0, 1}, .when = {floatsToColor}, .box = 3},
    {.kind = value, .label = "Value", .value = 1202, .pin = Pin::input, .init = kBlack, .range = {0, 0, 0.001}, .when = {float3ToColor}},
    {.kind = link, .label = "Capture texture", .link = 1206, .pin = Pin::texture, .failed = Failed::keeps, .when = {captureAOV}, .box = 1},
    {.kind = link, .label = "Override texture", .link = 1207, .pin = Pin::overrideTexture, .failed = Failed::keeps, .when = {captureAOV}, .box = 2},
    {.kind = choice, .label = "Custom AOV", .value = 1221, .pin = Pin::customAov, .missing = 0, .choices = choices::Choices(choices::kCustomAovs).subspan(1), .when = {captureAOV}},
    {.kind = link, .label = "Argument A", .link = 1206, .pin = Pin::texture1, .failed = Failed::keeps, .when = {mathBinary}, .box = 1},
    {.kind = link, .label = "Argument B", .link = 1207, .pin = Pin::texture2, .failed = Failed::keeps, .when = {mathBinary}, .box = 2},
    {.kind = choice, .label = "Operation", .value = 1234, .pin = Pin::operation, .missing = 0, .choices = choices::kBinaryOperations, .when = {mathBinary}},
    {.kind = link, .label = "Argument", .link = 1206, .pin = Pin::texture, .failed = Failed::keeps, .when = {mathUnary}, .box = 1},
    {.kind = choice, .label = "Operation", .value = 1237, .pin = Pin::operation, .missing = 0, .choices = choices::kUnaryOperations, .when = {mathUnary}},
    {.kind = link, .label = "Value", .link = 1206, .pin = Pin::input, .failed = Failed::keeps, .when = {range}, .box = 1},
    {.kind = choice, .label = "Interpolation", .value = 1225, .pin = Pin::interpolation, .missing = 0, .choices = kRangeModes, .when = {range}},
    {.kind = floatPair, .label = "Input min.", .hostLabel = "Input min", .value = 1226, .link = 1246, .pin = Pin::inputMinimum, .init = 0.0, .flags = freeRange, .range = {-1e24, 1e24, 0.001, -1, 1}, .when = {range}, .box = 2},
    {.kind = floatPair, .label = "Input max.", .hostLabel = "Input max", .value = 1227, .link = 1247, .pin = Pin::inputMaximum, .init = 1.0, .flags = freeRange | valueOnly, .range = {-1e24, 1e24, 0.001, -1, 1}, .when = {range}, .box = 3},
    {.kind = floatPair, .label = "Output min.", .hostLabel = "Output min", .value = 1228, .link = 1248, .pin = Pin::outputMinimum, .init = 0.0, .flags = freeRange | valueOnly, .range = {-1e24, 1e24, 0.001, -1, 1}, .when = {range}, .box = 4},
    {.kind = floatPair, .label = "Output max.", .hostLabel = "Output max", .value = 1229, .link = 1249, .pin = Pin::outputMaximum, .init = 1.0, .flags = freeRange | valueOnly, .range = {-1e24, 1e24, 0.001, -1, 1}, .when = {range}, .box = 5},
    {.kind = value, .label = "Levels", .value = 1230, .pin = Pin::levels, .init = 1, .missing = 0, .range = {1, 1e24, 1, 1, 100}, .when = {range}},
    {.kind = value, .label = "Clamp", .value = 1231, .pin = Pin::clamp, .init = false, .when = {range}},
    {.kind = choice, .label = "Compatibility mode", .value = 1254, .pin = Attribute::compatibilityVersion, .init = 12000007, .missing = 0, .choices = kCompatibilityModes, .when = {range}},
    {.kind = choice, .label = "Normal type", .value = 1238, .pin = Pin::normalType, .missing = 0, .choices = kNormalTypes, .when = {normal}},
    {.kind = choice, .label = "Coordinate system", .value = 1208, .pin = Pin::coordinateSystem, .missing = 0, .choices = kSystems, .when = {normal}},
    {.kind = value, .label = "Normalize result", .value = 1211, .pin = Pin::normalize, .init = false, .when = {normal}},
    {.kind = choice, .label = "Coordinate system", .value = 1208, .pin = Pin::coordinateSystem, .missing = 0, .choices = kPositionSystems, .when = {position}},
    {.kind = value, .label = "Normalize result", .value = 1212, .pin = Pin::normalize, .init = true, .missing = false, .when = {zDepth}},
    {.kind = component, .label = "Normalization range.x", .value = 1213, .pin = Pin::normalizationRange, .init = 0.0, .conversion = x, .range = {-1e24, 1e24, 0.001, -1, 1}, .when = {zDepth}},
    {.kind = component, .label = "Normalization range.y", .value = 1214, .pin = Pin::normalizationRange, .init = 1.0, .conversion = y, .range = {-1e24, 1e24, 0.001, -1, 1}, .when = {zDepth}},
    {.kind = link, .label = "Value", .hostLabel = "Input texture", .link = 1206, .pin = Pin::input, .failed = Failed::keeps, .when = {randomMap}, .box = 1},
    {.kind = value, .label = "Input scale", .value = 1239, .pin = Pin::inputScale, .init = 1, .range = {1, 65535, 1, 1, 16}, .when = {randomMap}},
    {.kind = choice, .label = "Noise function", .value = 1240, .pin = Pin::noiseType, .missing = 0, .choices = kNoiseFunctions, .when = {randomMap}},
    {.kind = value, .label = "View direction", .value = 1222, .pin = Pin::viewDirection, .init = true, .missing = false, .when = {rayDirection}},
    {.kind = choice, .label = "Coordinate system", .value = 1208, .pin = Pin::coordinateSystem, .missing = 0, .choices = kSystems, .when = {rayDirection}},
    {.kind = value, .label = "Normalize result", .value = 1211, .pin = Pin::normalize, .init = false, .when = {rayDirection}},
    {.kind = choice, .label = "Grid ID", .value = 1243, .pin = Pin::gridId, .missing = 0, .choices = kGrids, .when = {volumeToTexture}},
    {.kind = transform, .label = "Transform", .link = customTexture::transformLink, .pin = Pin::transform, .failed = Failed::keeps, .when = {volumeToTexture}, .box = 1},
    {.kind = projection, .label = "Projection", .link = customTexture::projectionLink, .pin = Pin::projection, .flags = plainProjection, .failed = Failed::keeps, .when = {volumeToTexture}, .box = 2},
    {.kind = choice, .label = "Distance mode", .value = 1241, .pin = Pin::distanceMode, .missing = 0, .choices = kDistanceModes, .when = {relativeDistance}},
    {.kind = value, .label = "Use full transform", .value = 1242, .pin = Pin::useFullTransform, .missing = false, .when = {relativeDistance}},
    {.kind = value, .label = "Normalize result", .value = 1211, .pin = Pin::normalize, .init = false, .when = {relativeDistance}},
    {.kind = transform, .label = "Transform", .link = customTexture::transformLink, .pin = Pin::transform, .when = byReader({relativeDistance}, kNever, {relativeDistance}), .box = 1},
    {.kind = component, .label = "Normalization range.min", .value = 1213, .pin = Pin::normalizationRange, .init = 0.0, .conversion = x, .range = {-1e24, 1e24, 0.001, -1, 1}, .when = {relativeDistance}},
    {.kind = component, .label = "Normalization range.max", .value = 1214, .pin = Pin::normalizationRange, .init = 1.0, .conversion = y, .range = {-1e24, 1e24, 0.001, -1, 1}, .when = {relativeDistance}},
    {.kind = choice, .label = "Gradient type", .value = 1215, .pin = Pin::gradientType, .missing = 0, .choices = kGradientTypes, .when = {gradientGenerator}},
    {.kind = value, .label = "Repetition", .value = 1216, .pin = Pin::repetition, .init = 1.0, .missing = 0.0, .range = {1, 20, 0.01, 1, 20}, .when = {gradientGenerator}},
    {.kind = value, .label = "Polygon side", .value = 1218, .pin = Pin::sides, .init = 4, .missing = 0, .range = {1, 20, 1, 1, 20}, .when = {gradientGenerator}},
    {.kind = value, .label = "Gamma", .value = 1219, .pin = Pin::gamma, .init = 2.2, .missing = 0.0, .range = {0.1, 8, 0.001, 1, 8}, .when = {gradientGenerator}},
    {.kind = value, .label = "Invert", .value = 1220, .pin = Pin::invert, .missing = false, .when = {gradientGenerator}},
    {.kind = transform, .label = "Transform", .link = customTexture::transformLink, .pin = Pin::transform, .when = {gradientGenerator}, .box = 1},
    {.kind = projection, .label = "Projection", .link = customTexture::projectionLink, .pin = Pin::projection, .when = {gradientGenerator}, .box = 2},
    {.kind = choice, .label = "Repetition mode", .value = 1217, .pin = Pin::repetitionMode, .missing = 0, .choices = kRepetitionModes, .when = {gradientGenerator}},
    {.kind = special, .label = "UV set", .value = 1252, .pin = inner(Pin::projection), .init = 1.0, .conversion = truncate, .range = {1, 3, 1, 1, 3}, .when = {uvCoordinate}},
    {.kind = value, .label = "UV max", .value = 1253, .pin = Pin::uvMax, .init = 1.0, .range = {0.00001, 1000, 0.001, 0.00001, 1}, .when = {uvCoordinate}},
    {.kind = button, .add = {{customTexture::placementButton, {}, "Add transform"}, {customTexture::placementButton, {}, "Add projection"}}, .when = {volumeToTexture}},
    {.kind = group, .label = "File", .open = true, .element = 2009, .when = {volumeToTexture}},
    {.kind = special, .label = "Volume file", .value = 1100, .pin = inner(Pin::geometry), .missing = Val::emptyFile()},
    {.kind = group, .label = "Animation", .element = 2013, .when = {volumeToTexture}},
    {.kind = stored, .label = "First frame", .value = 2000, .missing = 0},
    {.kind = stored, .label = "Last frame", .value = 2001, .missing = 0},
    {.kind = stored, .label = "Frame rate", .value = 2002, .missing = 25.0},
    {.kind = stored, .label = "Timing", .value = 2004, .missing = 0, .choices = kTimings},
    {.kind = stored, .label = "Repetition", .value = 2005, .missing = 0, .choices = kRepetitions},
    {.kind = stored, .label = "Range start", .value = 2006, .missing = 0},
    {.kind = stored, .label = "Range end", .value = 2007, .missing = 0},
}, 2008);

// A single entry covers all kinds through .variants, with floatToGrey, the kind the selector
// starts with, as .boxType. The flag changingRows goes with a table whose rows depend on the kind.
// .passLink 1206 exists as a row for just five kinds, captureAOV, mathBinary, mathUnary, range and
// randomMap, and its pin varies among them, so .passPin Pin::texture doesn't describe that row for
// each kind. The span family::customTextures points at this array, which lives as long as the
// program, and further classes of this family would be added here.
constexpr Node kNodes[] = {
    {.host = pluginId::CustomTexture, .className = "CustomTexture", .name = "CustomTexture",
     .catalogueName = "Custom texture", .helpButton = 2012, .help = Help::contents, .variants = kCustomTextureTypes,
     .place = Place::byPin, .passLink = 1206, .passPin = Pin::texture, .preview = kWhite, .order = kCustomTextureOrder,
     .boxWidth = 100, .boxHeight = 40, .boxFlags = changingRows, .boxType = NodeType::floatToGrey,
     .category = NODECAT_TEXTURE, .icon = iconId::texture, .textId = 10323, .rows = kCustomTexture},
};

// clang-format on

constinit const std::span<const Node> family::customTextures = kNodes;

} // namespace nodes
