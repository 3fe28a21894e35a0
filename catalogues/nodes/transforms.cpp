// Where a texture lies.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr Choice kTransforms[] = {{0, "2D"}, {1, "Rotation"}, {2, "Scale"}, {3, "3D"}, {4, "Transform value"}};
constexpr Variant kTransformTypes[] = {
    {1, NodeType::rotationTransform}, {2, NodeType::scaleTransform}, {3, NodeType::transform3d},
    {4, NodeType::transformValue}, {kAnyOther, NodeType::transform2d},
};
constexpr Row kTransform[] = {
    {.kind = selector, .label = "Type", .value = 1264, .init = 4, .missing = 0, .choices = kTransforms},
    {.kind = special, .label = "R.X", .value = 1266, .init = 0.0, .missing = 1.0, .back = 4},
    {.kind = special, .label = "R.Y", .value = 1267, .init = 0.0, .missing = 1.0, .back = 5},
    {.kind = special, .label = "R.Z", .value = 1268, .init = 0.0, .missing = 1.0, .back = 6},
    {.kind = special, .label = "S.X", .value = 1269, .init = 1.0, .box = 1, .back = 1},
    {.kind = special, .label = "S.Y", .value = 1270, .init = 1.0, .box = 2, .back = 2},
    {.kind = special, .label = "S.Z", .value = 1271, .init = 1.0, .box = 3, .back = 3},
    {.kind = special, .label = "T.X", .value = 1272, .init = 0.0, .missing = 1.0, .back = 7},
    {.kind = special, .label = "T.Y", .value = 1273, .init = 0.0, .missing = 1.0, .back = 8},
    {.kind = special, .label = "T.Z", .value = 1274, .init = 0.0, .missing = 1.0, .back = 9},
    {.kind = special, .label = "Lock proportions", .value = 1275, .init = true, .back = 11},
    {.kind = special, .value = 1276, .init = 1.0, .back = 12},
    {.kind = special, .value = 1277, .init = 1.0, .back = 13},
    {.kind = value, .label = "Rotation order", .value = 1265, .pin = Pin::rotationOrder, .init = 0, .flags = ifPin, .back = 10},
    {.kind = stored, .value = 1260, .init = kBlack},
    {.kind = stored, .value = 1261, .init = kWhite},
    {.kind = stored, .value = 1262, .init = kBlack},
    {.kind = stored, .value = 1263, .init = kBlack},
    {.kind = stored, .value = 999, .init = false},
    {.kind = group, .label = "Rotation", .element = 1279},
    {.kind = group, .label = "Scale", .element = 1280},
    {.kind = group, .label = "Translation", .element = 1281},
    {.kind = button, .label = "Reset", .add = {1282}},
};

constexpr Row kUvwTransform[] = {
    {.kind = link, .label = "Texture", .link = 1264, .pin = Pin::texture, .flags = noneKeeps, .box = 1, .back = 1},
    {.kind = transform, .label = "Transform", .link = 1265, .pin = Pin::transform, .element = 1266, .add = {1266}, .box = 2, .back = 2},
    {.kind = stored, .value = 1260, .init = kBlack},
    {.kind = stored, .value = 1261, .init = kWhite},
    {.kind = stored, .value = 1262, .init = kBlack},
    {.kind = stored, .value = 1263, .init = kBlack},
    {.kind = stored, .value = 999, .init = false},
};

constexpr Mapping kSpaceTypes[] = {{0, 1}, {1, 3}};
constexpr Choice kSpaces[] = {{0, "World"}, {1, "Object"}};
constexpr Row kTriplanarTexture[] = {
    {.kind = value, .label = "Blend", .value = 1130, .pin = Pin::blend, .init = 5.0, .back = 1},
    {.kind = link, .label = "X+", .link = 1131, .pin = Pin::textureXPositive, .flags = noneKeeps, .box = 1, .back = 2},
    {.kind = special, .label = "Single texture", .value = 1139, .init = true, .missing = false, .back = 8},
    {.kind = link, .label = "X-", .link = 1132, .pin = Pin::textureXNegative, .flags = noneKeeps, .box = 2, .back = 3},
    {.kind = link, .label = "Y+", .link = 1133, .pin = Pin::textureYPositive, .flags = noneKeeps, .box = 3, .back = 4},
    {.kind = link, .label = "Y-", .link = 1134, .pin = Pin::textureYNegative, .flags = noneKeeps, .box = 4, .back = 5},
    {.kind = link, .label = "Z+", .link = 1135, .pin = Pin::textureZPositive, .flags = noneKeeps, .box = 5, .back = 6},
    {.kind = link, .label = "Z-", .link = 1136, .pin = Pin::textureZNegative, .flags = noneKeeps, .box = 6, .back = 7},
    {.kind = choice, .label = "Coordinate space", .value = 1138, .pin = Pin::coordinateSpace, .init = 1, .conversion = onlyMapped, .mapping = kSpaceTypes, .choices = kSpaces},
    {.kind = transform, .label = "Transform", .link = 1137, .pin = Pin::transform, .element = 1142, .add = {1142}, .box = 7},
    {.kind = group, .label = "Faces", .element = 1140},
};

constexpr Node kNodes[] = {
    {.host = shaderType::Transform, .className = "Transform", .nameString = 10054, .catalogueName = "Transform",
     .helpButton = 1284, .variants = kTransformTypes, .preview = kWhite, .category = 0x8, .icon = iconId::icon1056201,
     .textId = 10313, .rows = kTransform},
    {.host = shaderType::UvwTransform, .className = "UvwTransform", .nameString = 10055,
     .catalogueName = "Uvw transform", .helpButton = 1267, .type = NodeType::uvwTransform, .trace = " UWM_TRANSFORM",
     .preview = kWhite, .channelLink = 1264, .boxHeight = 120, .boxFlags = preview, .category = 0x4,
     .icon = iconId::icon1055075, .rows = kUvwTransform},
    {.host = shaderType::TriplanarTexture, .className = "TriplanarTexture", .nameString = 10077,
     .catalogueName = "Triplanar", .helpButton = 1143, .type = NodeType::triplanarTexture, .passLink = 1131,
     .passPin = Pin::textureXNegative, .trace = " TRIPLANAR ", .preview = kWhite, .channelLink = 1131,
     .boxFlags = changingRows, .category = 0x4, .icon = iconId::icon1055075, .rows = kTriplanarTexture},
};

// clang-format on

constinit const std::span<const Node> family::transforms = kNodes;

} // namespace nodes
