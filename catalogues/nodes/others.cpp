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
    {.kind = link, .label = "Medium", .link = 10024, .accepts = Accepts::anyMedium, .box = 2},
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

// The parts and masks of these two are the class's business.
constexpr auto kBlendMaterial = rows({
    {.kind = stored, .label = "Number of materials", .value = blendMaterial::count, .init = 2,
     .range = {1, blendMaterial::most, 1}},
    {.kind = group, .label = "Displacement", .value = blendMaterial::displacementOn, .init = true,
     .off = Off::keeps, .element = blendMaterial::displacementGroup},
    {.kind = link, .label = "Displacement", .link = blendMaterial::displacement,
     .accepts = Accepts::displacement, .element = blendMaterial::displacementButton,
     .add = {blendMaterial::displacementButton, pluginId::LumoraDisplacement, "Add displacement"}},
    {.kind = group, .label = "Custom AOV", .element = blendMaterial::aovGroup},
    {.kind = choice, .label = "Custom AOV", .value = blendMaterial::customAov, .init = 0,
     .choices = choices::kCustomAovs},
    {.kind = choice, .label = "Custom AOV channel", .value = blendMaterial::customAovChannel, .init = 0,
     .choices = choices::kColorChannels},
    {.kind = stored, .label = "Bake size", .value = 502, .init = 0, .choices = choices::kBakeSizes, .group = kNoGroup},
    {.kind = button, .label = "Node editor", .add = {blendMaterial::editorButton}, .group = kNoGroup},
});
constexpr Start kBlendMaterialStarts[] = {{blendMaterial::layered, 0}, {2300, true}, {2303, false}};

constexpr auto kComment = rows({
    {.kind = stored, .label = "Title", .value = 1111, .init = "Put your title"},
    {.kind = stored, .label = "Title size", .value = 1112, .init = 18, .range = {1, 200, 1}},
    {.kind = stored, .label = "Title color", .value = 1113, .init = Vector(224.0 / 255, 1.0, 110.0 / 255)},
    {.kind = stored, .label = "Text", .value = 1114, .init = "Add some comments/notes here.\nIt supports multilines."},
    {.kind = stored, .label = "Text size", .value = 1115, .init = 12, .range = {1, 200, 1}},
    {.kind = stored, .label = "Text color", .value = 1116, .init = kWhite},
    {.kind = stored, .label = "Background color", .value = 1117, .init = Vector(64.0 / 255, 0.4, 83.0 / 255)},
    {.kind = stored, .label = "Background opacity", .value = 1118, .init = 0.0, .range = kShare},
    {.kind = stored, .label = "Border", .value = 1119, .init = true},
    {.kind = stored, .label = "Border color", .value = 1120, .init = Vector(64.0 / 255, 0.4, 83.0 / 255)},
    {.kind = stored, .label = "Border width", .value = 1121, .init = 2, .range = {0, 50, 1}},
    {.kind = stored, .label = "Border style", .value = 1122, .init = 0, .range = {0, 10, 1}},
    {.kind = stored, .label = "Corner radius", .value = 1123, .init = 8, .range = {0, 100, 1}},
});

constexpr Node kNodes[] = {
    {.host = pluginId::LumoraBlendMaterial, .className = "LumoraBlendMaterial", .name = "Lumora Composite",
     .catalogueName = "Composite material", .helpButton = blendMaterial::helpButton, .help = Help::page,
     .helpPage = "BlendMaterial.html", .type = NodeType::compositeMaterial, .boxWidth = 130, .boxHeight = 226,
     .boxFlags = preview | keepHeight, .category = NODECAT_MATERIAL, .icon = iconId::material,
     .rows = kBlendMaterial, .starts = kBlendMaterialStarts},
    {.host = pluginId::LumoraLayeredMaterial, .className = "LumoraLayeredMaterial", .name = "Lumora Layered",
     .catalogueName = "Layered material", .helpButton = blendMaterial::helpButton, .help = Help::page,
     .helpPage = "LayeredMaterial.html", .type = NodeType::layeredMaterial, .boxWidth = 130, .boxHeight = 226,
     .boxFlags = preview | keepHeight, .category = NODECAT_MATERIAL, .icon = iconId::material,
     .rows = kBlendMaterial, .starts = kBlendMaterialStarts},
    {.host = pluginId::CustomNode, .className = "CustomNode", .name = "CustomNode", .catalogueName = "Comment",
     .hidden = true, .preview = kGrey, .needsData = true, .boxWidth = 300, .boxHeight = 120,
     .boxCategory = NODECAT_RENDERAOV, .category = NODECAT_TEXTURE, .icon = iconId::texture, .rows = kComment},

    {.host = pluginId::LumoraLightTag, .boxCategory = NODECAT_TAG, .rows = kLightTag},
    {.host = pluginId::VolumeObject, .boxCategory = NODECAT_OBJECT, .rows = kVolumeObject},
    {.host = pluginId::ScatterObject, .boxCategory = NODECAT_OBJECT, .rows = kScatterObject},
    {.host = pluginId::GeodexObject, .type = NodeType::oslGeometry, .boxWidth = 90, .boxHeight = 120,
     .boxFlags = changingRows, .boxCategory = NODECAT_OBJECT},
    {.host = pluginId::VPrenderer, .boxFlags = changingRows | wireRecheck | keepHeight,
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
