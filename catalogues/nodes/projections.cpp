// How a texture is laid on a surface: fourteen engine nodes behind one class, with a transform of their own. One of
// them, and the OSL texture, run a script.
#include "catalogues/nodes/families.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/oslTexture.h"

namespace nodes {

// clang-format off

using namespace projectionNode;
using namespace projectionKind;

constexpr Variant kTypes[] = {
    {box, NodeType::boxProjection}, {cylindrical, NodeType::cylindricalProjection},
    {meshUv, NodeType::meshUvProjection}, {perspective, NodeType::perspectiveProjection},
    {spherical, NodeType::sphericalProjection}, {xyzToUvw, NodeType::xyzToUvwProjection},
    {triplanarUv, NodeType::triplanarProjection}, {oslProjection, NodeType::oslProjection},
    {oslDelayed, NodeType::oslDelayedUvProjection}, {colorToUvw, NodeType::colorToUvwProjection},
    {distortedUv, NodeType::distortedMeshUvProjection}, {matcap, NodeType::matcapProjection},
    {samplePosition, NodeType::samplePositionToUvProjection}, {instancePosition, NodeType::instancePositionProjection},
};
constexpr Mapping kSpaceTypes[] = {{0, 1}, {1, 3}, {2, 4}};
constexpr Choice kSpaces[] = {{0, "World"}, {1, "Object"}, {2, "Normal"}};
constexpr Text kScriptFile = "The script stands in a file. \"Compile\" reads it again after it was edited there.";
constexpr Choice kTransforms[] = {{0, "2D"}, {1, "Rotation"}, {2, "Scale"}, {3, "3D"}, {4, "Transform value"}};

constexpr Values kPlaced{box, cylindrical, perspective, spherical, xyzToUvw};
constexpr Values kReferenced{box, cylindrical, meshUv, perspective, spherical, xyzToUvw, instancePosition};
constexpr Values kPlacedOrInstance{box, cylindrical, perspective, spherical, xyzToUvw, instancePosition};

constexpr auto kTextureProjection = rows({
    {.kind = group, .element = mainGroup, .open = true},
    {.kind = selector, .label = "Texture projection", .value = projectionNode::kind, .init = meshUv,
     .choices = choices::kProjections},
    {.kind = group, .when = shownFor(kPlaced), .element = spaceGroup, .open = true},
    {.kind = choice, .label = "Coordinate space", .value = space, .init = 1, .missing = 0,
     .pin = Pin::coordinateSpace, .conversion = onlyMapped, .mapping = kSpaceTypes, .flags = ifPin,
     .choices = kSpaces},
    {.kind = group, .when = shownFor({meshUv, colorToUvw, samplePosition}), .element = extraGroup, .open = true},
    {.kind = value, .label = "UV set", .value = uvSet, .missing = 1, .when = byReader({}, {meshUv}, {}),
     .pin = Pin::uvSet, .flags = ifPin,
     .range = {1, 3, 1}},
    {.kind = link, .label = "Texture", .link = textureLink, .when = {colorToUvw}, .pin = Pin::texture, .box = 1},
    {.kind = choice, .label = "Compatibility mode", .value = compatibility, .init = 12000007, .when = {samplePosition},
     .pin = Attribute::compatibilityVersion,
     .choices = kCompatibilityModes},

    {.kind = group, .when = shownFor(kPlacedOrInstance), .element = kindGroup, .open = true},
    {.kind = special, .label = "Transform", .link = transformLink, .pin = Pin::transform},
    {.kind = group, .element = transformGroup, .open = true, .group = kNoGroup},
    {.kind = special, .label = "Transform type", .value = transformType, .init = 4, .choices = kTransforms},
    {.kind = special, .label = "Rotation order", .value = order, .init = 0, .choices = choices::kRotationOrders,
     .help = says(Pin::rotationOrder)},
    {.kind = group, .label = "Rotation", .element = rotationGroup, .open = true, .group = transformGroup},
    {.kind = special, .label = "R.X", .value = rotationX, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.1, -180, 180}},
    {.kind = special, .label = "R.Y", .value = rotationY, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.1, -180, 180}},
    {.kind = special, .label = "R.Z", .value = rotationZ, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.1, -180, 180}},
    {.kind = group, .label = "Scale", .element = scaleGroup, .open = true, .group = transformGroup},
    {.kind = special, .label = "S.X", .value = scaleX, .init = 1.0, .range = {-kAny, kAny, 0.01, 0, 10}},
    {.kind = special, .label = "S.Y", .value = scaleY, .init = 1.0, .range = {-kAny, kAny, 0.01, 0, 10}},
    {.kind = special, .label = "S.Z", .value = scaleZ, .init = 1.0, .range = {-kAny, kAny, 0.01, 0, 10}},
    {.kind = special, .label = "Uniform scale", .value = scaleLock, .missing = true},
    {.kind = group, .label = "Translation", .element = translationGroup, .open = true, .group = transformGroup},
    {.kind = special, .label = "T.X", .value = translationX, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.01, -1, 1}},
    {.kind = special, .label = "T.Y", .value = translationY, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.01, -1, 1}},
    {.kind = special, .label = "T.Z", .value = translationZ, .init = 0.0, .missing = 1.0,
     .range = {-kAny, kAny, 0.01, -1, 1}},
    {.kind = group, .label = "Reference", .when = kReferenced, .element = placementGroup, .open = true},
    {.kind = special, .link = reference, .when = sentFor(kEver)},
    {.kind = button, .label = "Reset", .add = {resetButton}, .group = kNoGroup},

    {.kind = group, .label = "Distortion", .when = {distortedUv}, .element = distortedGroup, .open = true},
    {.kind = floatPair, .label = "Rotation", .value = distorted, .link = distortedRotation, .init = 0.0,
     .when = {distortedUv},
     .pin = Pin::rotation,
     .range = {-360, 360, 0.01}, .look = linkOnly, .element = 1940, .add = {1941, Fill::What::shaderMenu}, .box = 2,
     .help = "Turns the texture."},
    {.kind = floatPair, .label = "Scale", .value = 1912, .link = distortedScale, .init = 0.0, .when = {distortedUv},
     .pin = Pin::scale,
     .range = {0, 1000, 0.001, 0, 10}, .look = linkOnly, .element = 1943, .add = {1944, Fill::What::shaderMenu},
     .box = 3},
    {.kind = floatPair, .label = "Translation", .value = 1915, .link = distortedTranslation, .init = 0.0,
     .when = {distortedUv},
     .pin = Pin::translation,
     .range = {-1000, 1000, 0.001, -1, 1}, .look = linkOnly, .element = 1946, .add = {1947, Fill::What::shaderMenu},
     .box = 4},
    {.kind = component, .label = "Rotation range X", .value = 1910, .init = 0.0,
     .pin = Pin::rotationRange, .conversion = x},
    {.kind = component, .label = "Rotation range Y", .value = 1911, .init = 0.0,
     .pin = Pin::rotationRange, .conversion = y},
    {.kind = component, .label = "Scale range X", .value = distortedScaleX, .init = 1.0, .missing = 0.0,
     .pin = Pin::scaleRange, .conversion = x},
    {.kind = component, .label = "Scale range Y", .value = distortedScaleY, .init = 1.0, .missing = 0.0,
     .pin = Pin::scaleRange, .conversion = y},
    {.kind = component, .label = "Translation range X", .value = 1916, .init = 0.0,
     .pin = Pin::translationRange, .conversion = x},
    {.kind = component, .label = "Translation range Y", .value = distortedEnd, .init = 0.0,
     .pin = Pin::translationRange, .conversion = y},

    {.kind = group, .label = "Script", .when = {oslProjection}, .element = scriptGroup, .open = true},
    {.kind = button, .label = "Edit code", .add = {editCode}},
    {.kind = button, .label = "Compile", .add = {projectionNode::compile}},
    {.kind = stored, .label = "Use a file", .value = 1899, .missing = false,
     .help = kScriptFile},
    {.kind = stored, .label = "File", .value = 1907, .missing = Val::emptyFile()},
    {.kind = stored, .label = "Compile when sent", .value = 1905, .missing = true},
    {.kind = stored, .label = "Messages", .value = 1903, .missing = ""},
    {.kind = group, .label = "Parameters", .when = {oslProjection}, .element = oslGroup, .open = true},
});
constexpr Start kTextureProjectionStarts[] = {
    {1898, Val::emptyFile()}, {1899, false}, {1900, true}, {1901, ""}, {1905, true}, {1906, false},
    {1907, Val::emptyFile()}, {scaleLock, false}, // older documents have none, and scale evenly
};

constexpr auto kOslTexture = rows({
    {.kind = group, .label = "Scripts", .element = oslTexture::scriptGroup, .open = true},
    {.kind = group, .label = "Code", .element = oslTexture::codeGroup, .open = true},
    {.kind = stored, .label = "Code", .value = 1901, .init = ""},
    {.kind = button, .label = "GLSL to OSL", .add = {oslTexture::convertGlsl},
     .help = "Makes a script of code whose function \"vec3 color(vec3 p)\" gives the colour of a point. Write p.xz and its "
             "like out before: vec2(p.x, p.z)."},
    {.kind = stored, .label = "Use a file", .value = 1899, .init = false, .group = kNoGroup,
     .help = kScriptFile},
    {.kind = stored, .label = "File", .value = 1907, .init = Val::emptyFile(), .group = kNoGroup},
    {.kind = button, .label = "Edit code", .add = {oslTexture::editCode}, .group = kNoGroup},
    {.kind = button, .label = "Compile", .add = {oslTexture::compile}, .group = kNoGroup},
    {.kind = button, .label = "Compile and reset", .add = {oslTexture::compileAndReset}, .group = kNoGroup},
    {.kind = stored, .label = "Compile when sent", .value = 1905, .init = true, .group = kNoGroup},
    {.kind = stored, .label = "Compiler", .value = oslTexture::result, .missing = "", .group = kNoGroup},
    {.kind = stored, .label = "Messages", .value = 1903, .missing = "", .group = kNoGroup},
    {.kind = group, .label = "Inputs", .element = oslTexture::inputGroup, .open = true},
});
constexpr Start kOslTextureStarts[] = {{1898, Val::emptyFile()}, {1900, true}, {1906, false}};

constexpr Node kNodes[] = {
    {.host = pluginId::TextureProjection, .className = "TextureProjection", .nameString = 10056,
     .catalogueName = "Projection", .helpButton = 1951, .variants = kTypes, .preview = kBlack, .boxWidth = 100,
     .boxHeight = 24, .boxFlags = changingRows, .category = NODECAT_PROJECTION, .icon = iconId::transform,
     .rows = kTextureProjection, .starts = kTextureProjectionStarts},
    {.host = pluginId::OslTexture, .className = "OslTexture", .nameString = 10048, .catalogueName = "OSL texture",
     .helpButton = oslTexture::help, .type = NodeType::oslTexture, .preview = kGrey, .boxWidth = 150, .boxHeight = 120,
     .boxFlags = changingRows, .category = NODECAT_OSL, .icon = iconId::script,
     .rows = kOslTexture, .starts = kOslTextureStarts},
};

// clang-format on

constinit const std::span<const Node> family::projections = kNodes;

} // namespace nodes
