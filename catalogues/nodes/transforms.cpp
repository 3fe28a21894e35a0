// Where a texture lies.
#include "catalogues/nodes/families.h"
#include "catalogues/nodes/ids.h"

namespace nodes {

// clang-format off

using namespace transformNode;
constexpr Choice kTransforms[] = {
    {flat, "2D"}, {rotationOnly, "Rotation"}, {scaleOnly, "Scale"}, {full, "3D"}, {asValue, "Transform value"},
};
constexpr Variant kTransformTypes[] = {
    {rotationOnly, NodeType::rotationTransform}, {scaleOnly, NodeType::scaleTransform}, {full, NodeType::transform3d},
    {asValue, NodeType::transformValue}, {kAnyOther, NodeType::transform2d},
};
constexpr auto kTransform = rows({
    {.kind = selector, .label = "Type", .value = transformNode::type, .init = asValue, .missing = 0,
     .choices = kTransforms},
    {.kind = choice, .label = "Rotation order", .value = order, .init = 0,
     .pin = Pin::rotationOrder, .flags = ifPin,
     .choices = choices::kRotationOrders},
    {.kind = group, .label = "Rotation", .when = shownFor({flat, rotationOnly, full, asValue}),
     .element = rotationGroup, .open = true},
    {.kind = special, .label = "R.X", .value = rotationX, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.1, -180, 180}},
    {.kind = special, .label = "R.Y", .value = rotationY, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.1, -180, 180}},
    {.kind = special, .label = "R.Z", .value = rotationZ, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.1, -180, 180}},
    {.kind = group, .label = "Scale", .when = shownFor({flat, scaleOnly, full, asValue}),
     .element = scaleGroup, .open = true},
    {.kind = special, .label = "S.X", .value = scaleX, .init = 1.0, .when = boxedFor(kEver),
     .range = {-kAny, kAny, 0.01, 0, 10}, .box = 1},
    {.kind = special, .label = "S.Y", .value = scaleY, .init = 1.0, .when = boxedFor(kEver),
     .range = {-kAny, kAny, 0.01, 0, 10}, .box = 2},
    {.kind = special, .label = "S.Z", .value = scaleZ, .init = 1.0, .when = boxedFor(kEver),
     .range = {-kAny, kAny, 0.01, 0, 10}, .box = 3},
    {.kind = special, .label = "Lock proportions", .value = scaleLock, .init = true},
    {.kind = special, .value = ratioXY, .init = 1.0},
    {.kind = special, .value = ratioXZ, .init = 1.0},
    {.kind = group, .label = "Translation", .when = shownFor({flat, full, asValue}),
     .element = translationGroup, .open = true},
    {.kind = special, .label = "T.X", .value = translationX, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.01, -1, 1}},
    {.kind = special, .label = "T.Y", .value = translationY, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.01, -1, 1}},
    {.kind = special, .label = "T.Z", .value = translationZ, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.01, -1, 1}},
    {.kind = button, .label = "Reset", .add = {resetButton}, .group = kNoGroup},
});
constexpr Start kTransformStarts[] = {{1260, kBlack}, {1261, kWhite}, {1262, kBlack}, {1263, kBlack}, {999, false}};

constexpr auto kUvwTransform = rows({
    {.kind = link, .label = "Texture", .link = 1264, .pin = Pin::texture, .failed = Failed::keeps, .box = 1},
    {.kind = transform, .label = "Transform", .link = 1265,
     .pin = Pin::transform,
     .element = 1266, .add = {1266}, .box = 2},
});
constexpr Start kUvwTransformStarts[] = {{1260, kBlack}, {1261, kWhite}, {1262, kBlack}, {1263, kBlack}, {999, false}};

// One texture for all faces, or one for each.
constexpr Mapping kSpaceTypes[] = {{0, 1}, {1, 3}};
constexpr Choice kSpaces[] = {{0, "World"}, {1, "Object"}};
constexpr auto kTriplanarTexture = rows({
    {.kind = value, .label = "Blend", .value = 1130, .init = 5.0, .pin = Pin::blend, .range = {0, 100, 0.01, 0, 10}},
    {.kind = link, .label = "X+", .link = 1131, .pin = Pin::textureXPositive, .failed = Failed::keeps, .box = 1},
    {.kind = special, .label = "Single texture", .value = triplanar::singleTexture, .init = true, .missing = false},
    {.kind = group, .label = "Faces", .element = triplanar::faces, .open = true},
    {.kind = link, .label = "X-", .link = 1132, .pin = Pin::textureXNegative, .failed = Failed::keeps, .box = 2},
    {.kind = link, .label = "Y+", .link = 1133, .pin = Pin::textureYPositive, .failed = Failed::keeps, .box = 3},
    {.kind = link, .label = "Y-", .link = 1134, .pin = Pin::textureYNegative, .failed = Failed::keeps, .box = 4},
    {.kind = link, .label = "Z+", .link = 1135, .pin = Pin::textureZPositive, .failed = Failed::keeps, .box = 5},
    {.kind = link, .label = "Z-", .link = 1136, .pin = Pin::textureZNegative, .failed = Failed::keeps, .box = 6},
    {.kind = choice, .label = "Coordinate space", .value = 1138, .init = 1,
     .pin = Pin::coordinateSpace, .conversion = onlyMapped, .mapping = kSpaceTypes,
     .choices = kSpaces, .group = kNoGroup},
    {.kind = transform, .label = "Transform", .link = 1137,
     .pin = Pin::transform,
     .element = 1142, .add = {1142}, .group = kNoGroup, .box = 7},
});

constexpr Node kNodes[] = {
    {.host = pluginId::Transform, .className = "Transform", .nameString = 10054, .catalogueName = "Transform",
     .helpButton = 1284, .variants = kTransformTypes, .preview = kWhite, .boxType = NodeType::transformValue,
     .category = NODECAT_TRANSFORM, .icon = iconId::transform, .rows = kTransform,
     .starts = kTransformStarts},
    {.host = pluginId::UvwTransform, .className = "UvwTransform", .nameString = 10055,
     .catalogueName = "Uvw transform", .helpButton = 1267, .type = NodeType::uvwTransform, .trace = " UWM_TRANSFORM",
     .preview = kWhite, .channelLink = 1264, .boxHeight = 120, .boxFlags = preview, .category = NODECAT_MAPPING,
     .icon = iconId::operation, .rows = kUvwTransform, .starts = kUvwTransformStarts},
    {.host = pluginId::TriplanarTexture, .className = "TriplanarTexture", .nameString = 10077,
     .catalogueName = "Triplanar", .helpButton = 1143, .type = NodeType::triplanarTexture, .passLink = 1131,
     .passPin = Pin::textureXNegative, .trace = " TRIPLANAR ", .preview = kWhite, .channelLink = 1131,
     .boxFlags = changingRows, .category = NODECAT_MAPPING, .icon = iconId::operation, .rows = kTriplanarTexture},
};

// clang-format on

constinit const std::span<const Node> family::transforms = kNodes;

} // namespace nodes
