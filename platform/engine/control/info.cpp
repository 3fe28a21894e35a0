// Names and descriptions: the engine itself, node types, pins, render passes.

#include "control/config.h"
#include "store/package.h"
#include "store/store.h"
#include "store/values.h"

#include <algorithm>
#include <string_view>

namespace Lumora {
namespace {

// The passes in the order in which lists show them. `sub` is the AOV node's pin `subIndex`, -1 where it has none.
struct PassRow {
    std::int32_t pass;
    NodeType aov; // anyType: no node makes it
    std::int32_t sub;
    const char* name;
    const char* description;
};

// clang-format off
constexpr PassRow kPasses[] = {
    {renderPass::beauty, NodeType::anyType, -1, "Beauty", "The finished image"},
    {renderPass::emitters, NodeType::emittersAov, -1, "Emitters", "Light that emitters send straight to the camera"},
    {renderPass::environment, NodeType::environmentAov, -1, "Environment", "The environment as the camera sees it"},
    {renderPass::diffuse, NodeType::diffuseAov, -1, "Diffuse", "All light from diffuse reflection"},
    {renderPass::diffuseDirect, NodeType::diffuseDirectAov, -1, "Diffuse direct", "Direct light on diffuse surfaces"},
    {renderPass::diffuseIndirect, NodeType::diffuseIndirectAov, -1, "Diffuse indirect", "Indirect light on diffuse surfaces"},
    {renderPass::diffuseFilter, NodeType::diffuseFilterAov, -1, "Diffuse filter", "The diffuse color of surfaces"},
    {renderPass::reflection, NodeType::reflectionAov, -1, "Reflection", "All light from reflections"},
    {renderPass::reflectionDirect, NodeType::reflectionDirectAov, -1, "Reflection direct", "Direct light in reflections"},
    {renderPass::reflectionIndirect, NodeType::reflectionIndirectAov, -1, "Reflection indirect", "Indirect light in reflections"},
    {renderPass::reflectionFilter, NodeType::reflectionFilterAov, -1, "Reflection filter", "The reflection color of surfaces"},
    {renderPass::refraction, NodeType::refractionAov, -1, "Refraction", "Light that was refracted"},
    {renderPass::refractionFilter, NodeType::refractionFilterAov, -1, "Refraction filter", "The refraction color of surfaces"},
    {renderPass::transmission, NodeType::transmissionAov, -1, "Transmission", "Light that passed through diffuse surfaces"},
    {renderPass::transmissionFilter, NodeType::transmissionFilterAov, -1, "Transmission filter", "The transmission color of surfaces"},
    {renderPass::subsurfaceScattering, NodeType::subsurfaceScatteringAov, -1, "Subsurface scattering", "Light scattered in volumes"},
    {renderPass::postProcessing, NodeType::postProcessingAov, -1, "Post processing", "Bloom and glare"},
    {renderPass::layerShadows, NodeType::layerShadowsAov, -1, "Layer shadows", "Shadows between the active layer and the others"},
    {renderPass::layerBlackShadows, NodeType::layerBlackShadowsAov, -1, "Layer black shadows", "The same as an opacity"},
    {renderPass::layerReflections, NodeType::layerReflectionsAov, -1, "Layer reflections", "Reflections of the active layer"},
    {renderPass::noise, NodeType::noiseAov, -1, "Noise", "The noise left in the image"},
    {renderPass::shadow, NodeType::shadowAov, -1, "Shadow", "Direct light that is not blocked"},
    {renderPass::irradiance, NodeType::irradianceAov, -1, "Irradiance", "Light that reaches surfaces"},
    {renderPass::lightDirection, NodeType::lightDirectionAov, -1, "Light direction", "Where the strongest light comes from"},
    {renderPass::volume, NodeType::volumeAov, -1, "Volume", "Light scattered in volumes"},
    {renderPass::volumeMask, NodeType::volumeMaskAov, -1, "Volume mask", "The color of volumes"},
    {renderPass::volumeEmission, NodeType::volumeEmissionAov, -1, "Volume emission", "Light that volumes emit"},
    {renderPass::volumeZDepthFront, NodeType::volumeZDepthFrontAov, -1, "Volume z-depth front", "Distance to the front of volumes"},
    {renderPass::volumeZDepthBack, NodeType::volumeZDepthBackAov, -1, "Volume z-depth back", "Distance to the back of volumes"},
    {renderPass::ambientLight, NodeType::lightAov, 1, "Ambient light", "Light of the environment"},
    {renderPass::ambientLightDirect, NodeType::lightDirectAov, 1, "Ambient light direct", "Direct light of the environment"},
    {renderPass::ambientLightIndirect, NodeType::lightIndirectAov, 1, "Ambient light indirect", "Indirect light of the environment"},
    {renderPass::sunLight, NodeType::lightAov, 0, "Sun light", "Light of the sun"},
    {renderPass::sunLightDirect, NodeType::lightDirectAov, 0, "Sun light direct", "Direct light of the sun"},
    {renderPass::sunLightIndirect, NodeType::lightIndirectAov, 0, "Sun light indirect", "Indirect light of the sun"},
    {renderPass::denoisedBeauty, NodeType::anyType, -1, "Denoised beauty", "The beauty without noise"},
    {renderPass::denoisedDiffuseDirect, NodeType::denoiserDiffuseDirectAov, -1, "Denoised diffuse direct", "Diffuse direct without noise"},
    {renderPass::denoisedDiffuseIndirect, NodeType::denoiserDiffuseIndirectAov, -1, "Denoised diffuse indirect", "Diffuse indirect without noise"},
    {renderPass::denoisedReflectionDirect, NodeType::denoiserReflectionDirectAov, -1, "Denoised reflection direct", "Reflection direct without noise"},
    {renderPass::denoisedReflectionIndirect, NodeType::denoiserReflectionIndirectAov, -1, "Denoised reflection indirect", "Reflection indirect without noise"},
    {renderPass::denoisedEmission, NodeType::denoiserEmissionAov, -1, "Denoised emission", "Emission without noise"},
    {renderPass::denoisedRemainder, NodeType::denoiserRemainderAov, -1, "Denoised remainder", "What the other denoised passes leave"},
    {renderPass::denoisedVolume, NodeType::denoiserVolumeAov, -1, "Denoised volume", "Volume without noise"},
    {renderPass::denoisedVolumeEmission, NodeType::denoiserVolumeEmissionAov, -1, "Denoised volume emission", "Volume emission without noise"},
    {renderPass::normalGeometric, NodeType::normalGeometricAov, -1, "Normal (geometric)", "Normals of the polygons"},
    {renderPass::normalSmooth, NodeType::normalSmoothAov, -1, "Normal (smooth)", "Interpolated normals"},
    {renderPass::normalShading, NodeType::normalShadingAov, -1, "Normal (shading)", "Normals with bump and normal maps"},
    {renderPass::normalTangent, NodeType::normalTangentAov, -1, "Normal (tangent)", "Normals in tangent space"},
    {renderPass::zDepth, NodeType::zDepthAov, -1, "Z-depth", "Distance from the camera"},
    {renderPass::position, NodeType::positionAov, -1, "Position", "Positions in the world"},
    {renderPass::uvCoordinates, NodeType::uvCoordinatesAov, -1, "UV coordinates", "Texture coordinates"},
    {renderPass::textureTangent, NodeType::textureTangentAov, -1, "Texture tangent", "Direction of the first texture coordinate"},
    {renderPass::motionVector, NodeType::motionVectorAov, -1, "Motion vector", "Motion on the image"},
    {renderPass::materialId, NodeType::materialIdAov, -1, "Material ID", "One color for each material"},
    {renderPass::objectId, NodeType::objectIdAov, -1, "Object ID", "One color for each object"},
    {renderPass::objectLayerColor, NodeType::objectLayerColorAov, -1, "Object layer color", "The color of the object layer"},
    {renderPass::bakingGroupId, NodeType::bakingGroupIdAov, -1, "Baking group ID", "One color for each baking group"},
    {renderPass::lightPassId, NodeType::lightPassIdAov, -1, "Light pass ID", "One color for each light pass"},
    {renderPass::renderLayerId, NodeType::renderLayerIdAov, -1, "Render layer ID", "One color for each render layer"},
    {renderPass::renderLayerMask, NodeType::renderLayerMaskAov, -1, "Render layer mask", "Where the active layer is seen"},
    {renderPass::wireframe, NodeType::wireframeAov, -1, "Wireframe", "Edges of the polygons"},
    {renderPass::ambientOcclusion, NodeType::aoAov, -1, "Ambient occlusion", "How open the surroundings are"},
    {renderPass::opacity, NodeType::opacityAov, -1, "Opacity", "Opacity of the surfaces"},
    {renderPass::roughness, NodeType::roughnessAov, -1, "Roughness", "Roughness of the surfaces"},
    {renderPass::indexOfRefraction, NodeType::indexOfRefractionAov, -1, "Index of refraction", "Index of refraction of the surfaces"},
    {renderPass::diffuseFilterInfo, NodeType::diffuseFilterInfoAov, -1, "Diffuse filter (info)", "Diffuse color without noise"},
    {renderPass::reflectionFilterInfo, NodeType::reflectionFilterInfoAov, -1, "Reflection filter (info)", "Reflection color without noise"},
    {renderPass::refractionFilterInfo, NodeType::refractionFilterInfoAov, -1, "Refraction filter (info)", "Refraction color without noise"},
    {renderPass::transmissionFilterInfo, NodeType::transmissionFilterInfoAov, -1, "Transmission filter (info)", "Transmission color without noise"},
    {renderPass::cryptoMaterialNodeName, NodeType::cryptomatteAov, 1, "Cryptomatte material node name", "Mattes by the names of material nodes"},
    {renderPass::cryptoMaterialNode, NodeType::cryptomatteAov, 0, "Cryptomatte material node", "Mattes by material nodes"},
    {renderPass::cryptoMaterialPinName, NodeType::cryptomatteAov, 2, "Cryptomatte material pin name", "Mattes by the names of material pins"},
    {renderPass::cryptoObjectNodeName, NodeType::cryptomatteAov, 4, "Cryptomatte object node name", "Mattes by the names of object layers"},
    {renderPass::cryptoObjectNode, NodeType::cryptomatteAov, 3, "Cryptomatte object node", "Mattes by object layers"},
    {renderPass::cryptoObjectPinName, NodeType::cryptomatteAov, 5, "Cryptomatte object pin name", "Mattes by the names of object pins"},
    {renderPass::cryptoInstance, NodeType::cryptomatteAov, 6, "Cryptomatte instance ID", "Mattes by instances"},
    {renderPass::cryptoGeometryNodeName, NodeType::cryptomatteAov, 7, "Cryptomatte geometry node name", "Mattes by the names of geometry nodes"},
    {renderPass::cryptoRenderLayer, NodeType::cryptomatteAov, 8, "Cryptomatte render layer", "Mattes by render layers"},
    {renderPass::cryptoUserInstanceId, NodeType::cryptomatteAov, 9, "Cryptomatte user instance ID", "Mattes by the ids given to instances"},
};

// Passes that come in numbers, from 1 on; an AOV node's `subIndex` is the number plus `subOffset`.
struct PassSeries {
    std::int32_t first, count;
    NodeType aov;
    std::int32_t subOffset;
    const char* name;
    const char* description;
};
constexpr PassSeries kSeries[] = {
    {renderPass::lightPass1, 8, NodeType::lightAov, 1, "Light pass ", "Light of the emitters with this light id"},
    {renderPass::lightPass1Direct, 8, NodeType::lightDirectAov, 1, "Light direct pass ", "Direct light of the emitters with this light id"},
    {renderPass::lightPass1Indirect, 8, NodeType::lightIndirectAov, 1, "Light indirect pass ", "Indirect light of the emitters with this light id"},
    {renderPass::customAov1, 20, NodeType::customAov, -1, "Custom AOV ", "The materials and objects that write to this AOV"},
    {renderPass::globalTexture1, 20, NodeType::globalTextureAov, -1, "Global texture AOV ", "A texture on the whole scene"},
    {renderPass::aovOutput0, 10000, NodeType::anyType, 0, "Output AOV ", "An input of the AOV output group"},
};
// clang-format on

} // namespace

const char* ApiInfo::lumoraName() {
    return "Lumora";
}
std::int32_t ApiInfo::lumoraVersion() {
    return kVersion;
}

const char* ApiInfo::getNodeTypeName(NodeType type) {
    const NodeDescription* node = describe(type);
    return node ? node->name : "";
}

std::string ApiInfo::getPinIdName(Pin pin) {
    return pinName(pin);
}

RenderPassInfo ApiInfo::renderPassInfo(std::int32_t pass) {
    for (const PassRow& row : kPasses)
        if (row.pass == pass) return {row.name, row.description};
    for (const PassSeries& series : kSeries)
        if (pass >= series.first && pass < series.first + series.count)
            return {series.name + std::to_string(pass - series.first + 1), series.description};
    return {"Pass " + std::to_string(pass), ""};
}

std::string ApiInfo::renderPassName(std::int32_t pass) {
    return renderPassInfo(pass).name;
}

std::string ApiInfo::renderPassShortName(std::int32_t pass) {
    std::string name;
    for (const char c : renderPassName(pass)) {
        if (std::isalnum(static_cast<unsigned char>(c)))
            name += c;
        else if (!name.empty() && name.back() != '_')
            name += '_';
    }
    while (name.ends_with('_')) name.pop_back();
    return name;
}

std::int32_t renderPassOf(NodeType aov, std::int32_t subIndex) {
    if (aov == NodeType::anyType) return -1;
    for (const PassRow& row : kPasses)
        if (row.aov == aov && (row.sub < 0 || row.sub == subIndex)) return row.pass;
    for (const PassSeries& series : kSeries) {
        const std::int32_t number = subIndex - series.subOffset; // from 1
        if (series.aov == aov && number >= 1 && number <= series.count) return series.first + number - 1;
    }
    return -1;
}

std::int32_t ApiInfo::getRenderPassIdFromRenderAovNode(const ApiNode* aovNode) {
    return aovNode ? std::max(0, renderPassOf(aovNode->type(), aovNode->getPinInt(Pin::subIndex))) : renderPass::beauty;
}

std::string ApiInfo::texCacheFolder() {
    return (configFolder() / "texcache").string(); // nothing is kept there so far
}

std::string ApiInfo::unpackedFolder() {
    return Lumora::unpackedFolder().string();
}

} // namespace Lumora
