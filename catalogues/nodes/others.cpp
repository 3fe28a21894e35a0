// Nodes without a full table: classes that the module writes by hand, and those of the host. What the node editor's
// boxes and the catalogue have to know of them.
#include "catalogues/nodes/families.h"
#include "catalogues/nodes/tags.h"

namespace nodes {

// clang-format off

constexpr auto kStandardMaterial = rows({
    {.kind = link, .label = "Color", .link = 8000, .box = 1},
    {.kind = link, .label = "Diffusion", .link = 8001, .box = 2},
    {.kind = link, .label = "Luminance", .link = 8002, .box = 3},
    {.kind = link, .label = "Transparency", .link = 8003, .box = 4}, // the reflectance of the first layer follows
    {.kind = link, .label = "Environment", .link = 8005, .box = 5},
    {.kind = link, .label = "Bump", .link = 8006, .box = 6},
    {.kind = link, .label = "Normal", .link = 8012, .box = 7},
    {.kind = link, .label = "Alpha", .link = 8007, .box = 8},
    {.kind = link, .label = "Displacement", .link = 8009, .box = 9},
});
constexpr auto kFusionShader = rows({
    {.kind = link, .label = "Blend", .link = 1006, .box = 1},
    {.kind = link, .label = "Mask", .link = 1007, .box = 2},
    {.kind = link, .label = "Base", .link = 1008, .box = 3},
});
constexpr auto kOneTexture = rows({{.kind = link, .label = "Texture", .link = 1001, .box = 1}});
constexpr auto kColorizerShader = rows({{.kind = link, .label = "Texture", .link = 1002, .box = 1}});
constexpr auto kNoiseShader = rows({
    {.kind = transform, .label = "Transform", .link = 2211, .box = 1},
    {.kind = projection, .label = "Projection", .link = 2212, .box = 2},
});
constexpr auto kVolumeObject = rows({
    {.kind = link, .label = "Texture", .link = 10002, .box = 1},
    {.kind = link, .label = "Medium", .link = 10024, .accepts = Accepts::medium, .box = 2},
});
constexpr auto kScatterObject = rows({
    {.kind = link, .label = "Distribution", .link = 10007, .box = 1},
    {.kind = link, .label = "Position", .link = 10045, .box = 2},
    {.kind = link, .label = "Scale", .link = 10046, .box = 3},
    {.kind = link, .label = "Rotation", .link = 10047, .box = 4},
});

constexpr auto kLightTag = rows({ // of every kind of light
    {.kind = link, .label = "Texture", .link = lightTagParam::texture, .box = 1},
    {.kind = link, .label = "Distribution", .link = lightTagParam::distribution, .box = 2},
    {.kind = link, .label = "Medium", .link = lightTagParam::medium, .accepts = Accepts::medium, .box = 3},
    {.kind = link, .label = "Toon texture", .link = lightTagParam::pointTexture, .box = 4},
});

constexpr Node kNodes[] = {
    {.host = materialType::LumoraBlendMaterial, .className = "LumoraBlendMaterial",
     .catalogueName = "Composite material", .type = NodeType::compositeMaterial, .boxWidth = 130, .boxHeight = 226,
     .boxFlags = preview | keepHeight, .category = NODECAT_MATERIAL, .icon = iconId::icon1055061, .textId = 10263},
    {.host = materialType::LumoraLayeredMaterial, .className = "LumoraLayeredMaterial",
     .catalogueName = "Layered material", .type = NodeType::layeredMaterial, .boxWidth = 130, .boxHeight = 226,
     .boxFlags = preview | keepHeight, .category = NODECAT_MATERIAL, .icon = iconId::icon1055061, .textId = 10264},
    {.host = shaderType::OslTexture, .className = "OslTexture", .catalogueName = "OSL texture",
     .type = NodeType::oslTexture, .boxWidth = 90, .boxHeight = 120, .boxFlags = changingRows, .category = NODECAT_OSL,
     .icon = iconId::icon1055062, .textId = 10274},
    {.host = shaderType::CustomNode, .className = "CustomNode", .catalogueName = "Comment", .boxWidth = 300,
     .boxHeight = 120, .boxCategory = NODECAT_RENDERAOV, .category = NODECAT_TEXTURE, .icon = iconId::icon1055066},

    {.host = tagType::LumoraLightTag, .boxCategory = NODECAT_TAG, .rows = kLightTag},
    {.host = objectType::VolumeObject, .boxCategory = NODECAT_OBJECT, .rows = kVolumeObject},
    {.host = objectType::ScatterObject, .boxCategory = NODECAT_OBJECT, .rows = kScatterObject},
    {.host = objectType::GeodexObject, .type = NodeType::oslGeometry, .boxWidth = 90, .boxHeight = 120,
     .boxFlags = changingRows, .boxCategory = NODECAT_OBJECT},
    {.host = videoPostType::VPrenderer, .boxFlags = changingRows | wireRecheck | keepHeight,
     .boxCategory = NODECAT_AOV},

    {.host = materialType::standardMaterial, .type = NodeType::mixMaterial, .boxWidth = 130, .boxHeight = 150,
     .boxFlags = preview, .rows = kStandardMaterial},
    {.host = shaderType::fusionShader, .rows = kFusionShader},
    {.host = shaderType::textureShader1011111, .rows = kOneTexture},
    {.host = shaderType::filterShader, .rows = kOneTexture},
    {.host = shaderType::layerShader, .boxHeight = 120, .boxFlags = changingRows},
    {.host = shaderType::colorizerShader, .catalogueName = "Colorizer", .category = NODECAT_HOSTSHADER,
     .rows = kColorizerShader},
    {.host = shaderType::noiseShader, .catalogueName = "Noise", .boxHeight = 120, .boxFlags = preview,
     .category = NODECAT_HOSTSHADER, .rows = kNoiseShader},
    {.host = shaderType::moGraphColorShader, .catalogueName = "Mg color shader", .boxWidth = 100, .boxHeight = 24,
     .category = NODECAT_HOSTSHADER},
    {.host = shaderType::moGraphMultiShader, .catalogueName = "Mg multi shader", .boxWidth = 100, .boxHeight = 24,
     .category = NODECAT_HOSTSHADER},
    {.host = shaderType::vertexMapShader, .catalogueName = "Vertex map", .boxFlags = preview,
     .category = NODECAT_HOSTSHADER},
    {.host = shaderType::bitmapShader, .catalogueName = "Bitmap", .boxFlags = preview, .category = NODECAT_HOSTSHADER},
    {.host = shaderType::gradientShader, .catalogueName = "Gradient", .boxFlags = preview,
     .category = NODECAT_HOSTSHADER},
};

// clang-format on

constinit const std::span<const Node> family::others = kNodes;

} // namespace nodes
