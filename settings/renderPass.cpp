#include "settings/renderPass.h"
#include "core/numberText.h"

#include <span>

using Lumora::NodeType, Lumora::Pin;
namespace renderPass = Lumora::renderPass;

namespace {

struct Row {
    Int32 containerId;
    AovCategory category;
    Int32 subIndex;
    NodeType node;
    Pin pin;
    Int32 renderPassId;
    const char* name;
    const char* aov = nullptr; // the name of all AOVs of this type, when it is another
};
constexpr NodeType noNode = NodeType::anyType;

// clang-format off
constexpr Row kSurfaces[] = {
    {3451, aovBeautySurfaces, 0, NodeType::diffuseAov, Pin::passDiffuse, renderPass::diffuse, "Diffuse"},
    {3303, aovBeautySurfaces, 0, NodeType::diffuseDirectAov, Pin::passDiffuseDirect, renderPass::diffuseDirect, "Diffuse direct"},
    {3452, aovBeautySurfaces, 0, NodeType::diffuseFilterAov, Pin::passDiffuseFilterBeauty, renderPass::diffuseFilter, "Diffuse filter(beauty)", "Diffuse filter"},
    {3304, aovBeautySurfaces, 0, NodeType::diffuseIndirectAov, Pin::passDiffuseIndirect, renderPass::diffuseIndirect, "Diffuse indirect"},
    {3301, aovBeautySurfaces, 0, NodeType::emittersAov, Pin::passEmitters, renderPass::emitters, "Emitters"},
    {3302, aovBeautySurfaces, 0, NodeType::environmentAov, Pin::passEnvironment, renderPass::environment, "Environment"},
    {3453, aovBeautySurfaces, 0, NodeType::reflectionAov, Pin::passReflection, renderPass::reflection, "Reflection"},
    {3305, aovBeautySurfaces, 0, NodeType::reflectionDirectAov, Pin::passReflectionDirect, renderPass::reflectionDirect, "Reflection direct"},
    {3454, aovBeautySurfaces, 0, NodeType::reflectionFilterAov, Pin::passReflectionFilterBeauty, renderPass::reflectionFilter, "Reflection filter(beauty)", "Reflection filter"},
    {3306, aovBeautySurfaces, 0, NodeType::reflectionIndirectAov, Pin::passReflectionIndirect, renderPass::reflectionIndirect, "Reflection indirect"},
    {3307, aovBeautySurfaces, 0, NodeType::refractionAov, Pin::passRefraction, renderPass::refraction, "Refraction"},
    {3455, aovBeautySurfaces, 0, NodeType::refractionFilterAov, Pin::passRefractionFilterBeauty, renderPass::refractionFilter, "Refraction filter(beauty)", "Refraction filter"},
    {3309, aovBeautySurfaces, 0, NodeType::subsurfaceScatteringAov, Pin::passSubsurfaceScattering, renderPass::subsurfaceScattering, "Subsurface scattering"},
    {3308, aovBeautySurfaces, 0, NodeType::transmissionAov, Pin::passTransmission, renderPass::transmission, "Transmission"},
    {3456, aovBeautySurfaces, 0, NodeType::transmissionFilterAov, Pin::passTransmissionFilterBeauty, renderPass::transmissionFilter, "Transmission filter(beauty)", "Transmission filter"},
};
constexpr Row kMain[] = {
    {3371, aovAuxiliary, 0, NodeType::irradianceAov, Pin::passIrradiance, renderPass::irradiance, "Irradiance"},
    {3372, aovAuxiliary, 0, NodeType::lightDirectionAov, Pin::passLightDirection, renderPass::lightDirection, "Light direction"},
    {3326, aovAuxiliary, 0, NodeType::noiseAov, Pin::passNoise, renderPass::noise, "Noise"},
    {3310, aovAuxiliary, 0, NodeType::postProcessingAov, Pin::passPostProcessing, renderPass::postProcessing, "Post processing"},
    {3311, aovAuxiliary, 0, NodeType::shadowAov, Pin::passShadow, renderPass::shadow, "Shadow"},
    {3373, aovBeautyVolumes, 0, NodeType::volumeAov, Pin::passVolume, renderPass::volume, "Volume"},
    {3375, aovBeautyVolumes, 0, NodeType::volumeEmissionAov, Pin::passVolumeEmission, renderPass::volumeEmission, "Volume emission"},
    {3374, aovBeautyVolumes, 0, NodeType::volumeMaskAov, Pin::passVolumeMask, renderPass::volumeMask, "Volume mask", "Volume Mask"},
    {3376, aovBeautyVolumes, 0, NodeType::volumeZDepthFrontAov, Pin::passVolumeZDepthFront, renderPass::volumeZDepthFront, "Volume z-depth front"},
    {3377, aovBeautyVolumes, 0, NodeType::volumeZDepthBackAov, Pin::passVolumeZDepthBack, renderPass::volumeZDepthBack, "Volume z-depth back"},
    {3380, aovDenoised, 0, noNode, Pin::denoise, renderPass::denoisedBeauty, "Denoised beauty"},
    {3381, aovDenoised, 0, NodeType::denoiserDiffuseDirectAov, Pin::passDenoisedDiffuseDirect, renderPass::denoisedDiffuseDirect, "Denoised diffuse direct", "Denoiser diffuse direct"},
    {3382, aovDenoised, 0, NodeType::denoiserDiffuseIndirectAov, Pin::passDenoisedDiffuseIndirect, renderPass::denoisedDiffuseIndirect, "Denoised diffuse indirect", "Denoiser diffuse indirect"},
    {3387, aovDenoised, 0, NodeType::denoiserEmissionAov, Pin::passDenoisedEmission, renderPass::denoisedEmission, "Denoised emission", "Denoiser emission"},
    {3383, aovDenoised, 0, NodeType::denoiserReflectionDirectAov, Pin::passDenoisedReflectionDirect, renderPass::denoisedReflectionDirect, "Denoised reflection direct", "Denoiser reflection direct"},
    {3384, aovDenoised, 0, NodeType::denoiserReflectionIndirectAov, Pin::passDenoisedReflectionIndirect, renderPass::denoisedReflectionIndirect, "Denoised reflection indirect", "Denoiser reflection indirect"},
    {3386, aovDenoised, 0, NodeType::denoiserRemainderAov, Pin::passDenoisedRemainder, renderPass::denoisedRemainder, "Denoised remainder", "Denoiser remainder"},
    {3388, aovDenoised, 0, NodeType::denoiserVolumeAov, Pin::passDenoisedVolume, renderPass::denoisedVolume, "Denoised volume", "Denoiser volume"},
    {3389, aovDenoised, 0, NodeType::denoiserVolumeEmissionAov, Pin::passDenoisedVolumeEmission, renderPass::denoisedVolumeEmission, "Denoised volume emission", "Denoiser volume emission"},
    {3312, aovRenderLayer, 0, NodeType::layerBlackShadowsAov, Pin::passBlackLayerShadows, renderPass::layerBlackShadows, "Black layer shadows", "Layer black shadows"},
    {3314, aovRenderLayer, 0, NodeType::layerReflectionsAov, Pin::passLayerReflections, renderPass::layerReflections, "Layer reflections"},
    {3460, aovRenderLayer, 0, NodeType::layerShadowsAov, Pin::passLayerShadows, renderPass::layerShadows, "Layer shadows"},
    {3315, aovLight, 1, NodeType::lightAov, Pin::passAmbientLight, renderPass::ambientLight, "Ambient light", "Light"},
    {3480, aovLight, 1, NodeType::lightDirectAov, Pin::passAmbientLightDirect, renderPass::ambientLightDirect, "Ambient light direct", "Light direct"},
    {3490, aovLight, 1, NodeType::lightIndirectAov, Pin::passAmbientLightIndirect, renderPass::ambientLightIndirect, "Ambient light indirect", "Light indirect"},
    {3316, aovLight, 0, NodeType::lightAov, Pin::passSunLight, renderPass::sunLight, "Sun light"},
    {3481, aovLight, 0, NodeType::lightDirectAov, Pin::passSunLightDirect, renderPass::sunLightDirect, "Sun light direct"},
    {3491, aovLight, 0, NodeType::lightIndirectAov, Pin::passSunLightIndirect, renderPass::sunLightIndirect, "Sun light indirect"},
};
constexpr Row kIds[] = {
    {3471, aovCryptomatte, 6, NodeType::cryptomatteAov, Pin::passCryptoInstance, renderPass::cryptoInstance, "CryptoInstance", "Cryptomatte"},
    {3472, aovCryptomatte, 1, NodeType::cryptomatteAov, Pin::passCryptoMaterialNodeName, renderPass::cryptoMaterialNodeName, "CryptoMaterialNodeName"},
    {3477, aovCryptomatte, 0, NodeType::cryptomatteAov, Pin::passCryptoMaterialNode, renderPass::cryptoMaterialNode, "CryptoMaterialNode"},
    {3473, aovCryptomatte, 2, NodeType::cryptomatteAov, Pin::passCryptoMaterialPinName, renderPass::cryptoMaterialPinName, "CryptoMaterialPinName"},
    {3474, aovCryptomatte, 4, NodeType::cryptomatteAov, Pin::passCryptoObjectNodeName, renderPass::cryptoObjectNodeName, "CryptoObjectNodeName"},
    {3478, aovCryptomatte, 3, NodeType::cryptomatteAov, Pin::passCryptoObjectNode, renderPass::cryptoObjectNode, "CryptoObjectNode"},
    {3475, aovCryptomatte, 5, NodeType::cryptomatteAov, Pin::passCryptoObjectPinName, renderPass::cryptoObjectPinName, "CryptoObjectPinName"},
    {3467, aovCryptomatte, 7, NodeType::cryptomatteAov, Pin::none, renderPass::cryptoGeometryNodeName, "CryptoGeometryNodeName"},
    {3469, aovCryptomatte, 9, NodeType::cryptomatteAov, Pin::none, renderPass::cryptoUserInstanceId, "CryptoUserInstanceID"},
    {3468, aovCryptomatte, 8, NodeType::cryptomatteAov, Pin::none, renderPass::cryptoRenderLayer, "CryptoRenderLayer"},
    {3343, aovInfo, 0, NodeType::aoAov, Pin::passAmbientOcclusion, renderPass::ambientOcclusion, "Ambient Occlusion", "AO"},
    {3370, aovInfo, 0, NodeType::bakingGroupIdAov, Pin::passBakingGroupId, renderPass::bakingGroupId, "Baking group ID"},
    {3363, aovInfo, 0, NodeType::diffuseFilterInfoAov, Pin::passDiffuseFilterInfo, renderPass::diffuseFilterInfo, "Diffuse filter (info)"},
    {3366, aovInfo, 0, NodeType::indexOfRefractionAov, Pin::passIndexOfRefraction, renderPass::indexOfRefraction, "Index of refraction"},
    {3348, aovInfo, 0, NodeType::lightPassIdAov, Pin::passLightPassId, renderPass::lightPassId, "Light pass ID"},
    {3337, aovInfo, 0, NodeType::materialIdAov, Pin::passMaterialId, renderPass::materialId, "Material ID"},
    {3344, aovInfo, 0, NodeType::motionVectorAov, Pin::passMotionVector, renderPass::motionVector, "Motion vector"},
    {3331, aovInfo, 0, NodeType::normalGeometricAov, Pin::passNormalGeometric, renderPass::normalGeometric, "Normal (geometric)"},
    {3332, aovInfo, 0, NodeType::normalShadingAov, Pin::passNormalShading, renderPass::normalShading, "Normal (shading)"},
    {3333, aovInfo, 0, NodeType::normalSmoothAov, Pin::passNormalSmooth, renderPass::normalSmooth, "Normal (smooth)"},
    {3340, aovInfo, 0, NodeType::normalTangentAov, Pin::passNormalTangent, renderPass::normalTangent, "Normal (tangent)"},
    {3342, aovInfo, 0, NodeType::objectIdAov, Pin::passObjectId, renderPass::objectId, "Object ID"},
    {3349, aovInfo, 0, NodeType::objectLayerColorAov, Pin::passObjectLayerColor, renderPass::objectLayerColor, "Object layer color"},
    {3458, aovInfo, 0, NodeType::opacityAov, Pin::passOpacity, renderPass::opacity, "Opacity"},
    {3334, aovInfo, 0, NodeType::positionAov, Pin::passPosition, renderPass::position, "Position"},
    {3364, aovInfo, 0, NodeType::reflectionFilterInfoAov, Pin::passReflectionFilterInfo, renderPass::reflectionFilterInfo, "Reflection filter (info)"},
    {3365, aovInfo, 0, NodeType::refractionFilterInfoAov, Pin::passRefractionFilterInfo, renderPass::refractionFilterInfo, "Refraction filter (info)"},
    {3345, aovInfo, 0, NodeType::renderLayerIdAov, Pin::passRenderLayerId, renderPass::renderLayerId, "Render layer ID"},
    {3346, aovInfo, 0, NodeType::renderLayerMaskAov, Pin::passRenderLayerMask, renderPass::renderLayerMask, "Render layer mask"},
    {3362, aovInfo, 0, NodeType::roughnessAov, Pin::passRoughness, renderPass::roughness, "Roughness"},
    {3457, aovInfo, 0, NodeType::textureTangentAov, Pin::passTextureTangent, renderPass::textureTangent, "Texture Tangent", "Texture tangent"},
    {3367, aovInfo, 0, NodeType::transmissionFilterInfoAov, Pin::passTransmissionFilterInfo, renderPass::transmissionFilterInfo, "Transmission filter (info)"},
    {3338, aovInfo, 0, NodeType::uvCoordinatesAov, Pin::passUvCoordinates, renderPass::uvCoordinates, "UV coordinates"},
    {3341, aovInfo, 0, NodeType::wireframeAov, Pin::passWireframe, renderPass::wireframe, "Wireframe"},
    {3335, aovInfo, 0, NodeType::zDepthAov, Pin::passZDepth, renderPass::zDepth, "Z-Depth", "Z-depth"},
};
// clang-format on

void add(std::vector<RenderPassEntry>& table, const Row& row, const String& name) {
    RenderPassEntry entry;
    entry.containerId = row.containerId;
    entry.category = row.category;
    entry.subIndex = row.subIndex;
    entry.aovNodeType = row.node;
    entry.legacyPin = row.pin;
    entry.renderPassId = row.renderPassId;
    entry.name = name;
    entry.aovName = row.aov ? String(row.aov) : name;
    entry.converter.dirtySum = -1;
    table.push_back(std::move(entry));
}

void add(std::vector<RenderPassEntry>& table, std::span<const Row> rows) {
    for (const Row& row : rows) add(table, row, row.name);
}

// Rows whose numbers rise by one for each of them.
void addNumbered(std::vector<RenderPassEntry>& table, Row row, Int32 number, const char* suffix = "") {
    const Int32 step = number - 1;
    if (row.containerId) row.containerId += step, row.pin = Pin(Int32(row.pin) + step);
    row.subIndex += step;
    row.renderPassId += step;
    add(table, row, row.name + numberText(number) + suffix);
}

} // namespace

std::vector<RenderPassEntry> makeRenderPassTable() {
    constexpr Int32 kTextureAovs = 20, kLightPasses = 8;
    std::vector<RenderPassEntry> table;
    table.reserve(142);
    add(table, kSurfaces);
    for (Int32 k = 1; k <= kTextureAovs; ++k)
        addNumbered(
            table,
            {0, aovCustom, 0, NodeType::customAov, Pin::passDiffuse, renderPass::customAov1, "Custom AOV ", "Custom"},
            k);
    for (Int32 k = 1; k <= kTextureAovs; ++k)
        addNumbered(table,
                    {0, aovCustom, 0, NodeType::globalTextureAov, Pin::passDiffuse, renderPass::globalTexture1,
                     "Global texture AOV ", "Global texture"},
                    k);
    add(table, kMain);
    for (Int32 k = 1; k <= kLightPasses; ++k) {
        addNumbered(table,
                    {3317, aovLight, 2, NodeType::lightAov, Pin::passLightPass1, renderPass::lightPass1, "Light pass "},
                    k);
        addNumbered(table,
                    {3482, aovLight, 2, NodeType::lightDirectAov, Pin::passLightPass1Direct,
                     renderPass::lightPass1Direct, "Light pass "},
                    k, " direct");
        addNumbered(table,
                    {3492, aovLight, 2, NodeType::lightIndirectAov, Pin::passLightPass1Indirect,
                     renderPass::lightPass1Indirect, "Light pass "},
                    k, " indirect");
    }
    add(table, kIds);
    return table;
}
