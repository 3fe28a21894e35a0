#include "settings/renderPass.h"
#include "core/numberText.h"

#include <span>

using Lumora::NodeType, Lumora::Pin;
namespace renderPass = Lumora::renderPass;

namespace {

struct Row {
    Int32 parameterId, containerId;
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
    {13605, 3451, aovBeautySurfaces, 0, NodeType::diffuseAov, Pin::passDiffuse, renderPass::diffuse, "Diffuse"},
    {13607, 3303, aovBeautySurfaces, 0, NodeType::diffuseDirectAov, Pin::passDiffuseDirect, renderPass::diffuseDirect, "Diffuse direct"},
    {13606, 3452, aovBeautySurfaces, 0, NodeType::diffuseFilterAov, Pin::passDiffuseFilterBeauty, renderPass::diffuseFilter, "Diffuse filter(beauty)", "Diffuse filter"},
    {13608, 3304, aovBeautySurfaces, 0, NodeType::diffuseIndirectAov, Pin::passDiffuseIndirect, renderPass::diffuseIndirect, "Diffuse indirect"},
    {13595, 3301, aovBeautySurfaces, 0, NodeType::emittersAov, Pin::passEmitters, renderPass::emitters, "Emitters"},
    {13596, 3302, aovBeautySurfaces, 0, NodeType::environmentAov, Pin::passEnvironment, renderPass::environment, "Environment"},
    {13609, 3453, aovBeautySurfaces, 0, NodeType::reflectionAov, Pin::passReflection, renderPass::reflection, "Reflection"},
    {13610, 3305, aovBeautySurfaces, 0, NodeType::reflectionDirectAov, Pin::passReflectionDirect, renderPass::reflectionDirect, "Reflection direct"},
    {13612, 3454, aovBeautySurfaces, 0, NodeType::reflectionFilterAov, Pin::passReflectionFilterBeauty, renderPass::reflectionFilter, "Reflection filter(beauty)", "Reflection filter"},
    {13611, 3306, aovBeautySurfaces, 0, NodeType::reflectionIndirectAov, Pin::passReflectionIndirect, renderPass::reflectionIndirect, "Reflection indirect"},
    {13613, 3307, aovBeautySurfaces, 0, NodeType::refractionAov, Pin::passRefraction, renderPass::refraction, "Refraction"},
    {13614, 3455, aovBeautySurfaces, 0, NodeType::refractionFilterAov, Pin::passRefractionFilterBeauty, renderPass::refractionFilter, "Refraction filter(beauty)", "Refraction filter"},
    {13617, 3309, aovBeautySurfaces, 0, NodeType::subsurfaceScatteringAov, Pin::passSubsurfaceScattering, renderPass::subsurfaceScattering, "Subsurface scattering"},
    {13615, 3308, aovBeautySurfaces, 0, NodeType::transmissionAov, Pin::passTransmission, renderPass::transmission, "Transmission"},
    {13616, 3456, aovBeautySurfaces, 0, NodeType::transmissionFilterAov, Pin::passTransmissionFilterBeauty, renderPass::transmissionFilter, "Transmission filter(beauty)", "Transmission filter"},
};
constexpr Row kMain[] = {
    {13598, 3371, aovAuxiliary, 0, NodeType::irradianceAov, Pin::passIrradiance, renderPass::irradiance, "Irradiance"},
    {13598, 3372, aovAuxiliary, 0, NodeType::lightDirectionAov, Pin::passLightDirection, renderPass::lightDirection, "Light direction"},
    {13620, 3326, aovAuxiliary, 0, NodeType::noiseAov, Pin::passNoise, renderPass::noise, "Noise"},
    {13619, 3310, aovAuxiliary, 0, NodeType::postProcessingAov, Pin::passPostProcessing, renderPass::postProcessing, "Post processing"},
    {13597, 3311, aovAuxiliary, 0, NodeType::shadowAov, Pin::passShadow, renderPass::shadow, "Shadow"},
    {13600, 3373, aovBeautyVolumes, 0, NodeType::volumeAov, Pin::passVolume, renderPass::volume, "Volume"},
    {13602, 3375, aovBeautyVolumes, 0, NodeType::volumeEmissionAov, Pin::passVolumeEmission, renderPass::volumeEmission, "Volume emission"},
    {13601, 3374, aovBeautyVolumes, 0, NodeType::volumeMaskAov, Pin::passVolumeMask, renderPass::volumeMask, "Volume mask", "Volume Mask"},
    {13603, 3376, aovBeautyVolumes, 0, NodeType::volumeZDepthFrontAov, Pin::passVolumeZDepthFront, renderPass::volumeZDepthFront, "Volume z-depth front"},
    {13604, 3377, aovBeautyVolumes, 0, NodeType::volumeZDepthBackAov, Pin::passVolumeZDepthBack, renderPass::volumeZDepthBack, "Volume z-depth back"},
    {13621, 3380, aovDenoised, 0, noNode, Pin::denoise, renderPass::denoisedBeauty, "Denoised beauty"},
    {13622, 3381, aovDenoised, 0, NodeType::denoiserDiffuseDirectAov, Pin::passDenoisedDiffuseDirect, renderPass::denoisedDiffuseDirect, "Denoised diffuse direct", "Denoiser diffuse direct"},
    {13623, 3382, aovDenoised, 0, NodeType::denoiserDiffuseIndirectAov, Pin::passDenoisedDiffuseIndirect, renderPass::denoisedDiffuseIndirect, "Denoised diffuse indirect", "Denoiser diffuse indirect"},
    {13628, 3387, aovDenoised, 0, NodeType::denoiserEmissionAov, Pin::passDenoisedEmission, renderPass::denoisedEmission, "Denoised emission", "Denoiser emission"},
    {13624, 3383, aovDenoised, 0, NodeType::denoiserReflectionDirectAov, Pin::passDenoisedReflectionDirect, renderPass::denoisedReflectionDirect, "Denoised reflection direct", "Denoiser reflection direct"},
    {13625, 3384, aovDenoised, 0, NodeType::denoiserReflectionIndirectAov, Pin::passDenoisedReflectionIndirect, renderPass::denoisedReflectionIndirect, "Denoised reflection indirect", "Denoiser reflection indirect"},
    {13627, 3386, aovDenoised, 0, NodeType::denoiserRemainderAov, Pin::passDenoisedRemainder, renderPass::denoisedRemainder, "Denoised remainder", "Denoiser remainder"},
    {13630, 3388, aovDenoised, 0, NodeType::denoiserVolumeAov, Pin::passDenoisedVolume, renderPass::denoisedVolume, "Denoised volume", "Denoiser volume"},
    {13629, 3389, aovDenoised, 0, NodeType::denoiserVolumeEmissionAov, Pin::passDenoisedVolumeEmission, renderPass::denoisedVolumeEmission, "Denoised volume emission", "Denoiser volume emission"},
    {13633, 3312, aovRenderLayer, 0, NodeType::layerBlackShadowsAov, Pin::passBlackLayerShadows, renderPass::layerBlackShadows, "Black layer shadows", "Layer black shadows"},
    {13635, 3314, aovRenderLayer, 0, NodeType::layerReflectionsAov, Pin::passLayerReflections, renderPass::layerReflections, "Layer reflections"},
    {13632, 3460, aovRenderLayer, 0, NodeType::layerShadowsAov, Pin::passLayerShadows, renderPass::layerShadows, "Layer shadows"},
    {13697, 3315, aovLight, 1, NodeType::lightAov, Pin::passAmbientLight, renderPass::ambientLight, "Ambient light", "Light"},
    {13707, 3480, aovLight, 1, NodeType::lightDirectAov, Pin::passAmbientLightDirect, renderPass::ambientLightDirect, "Ambient light direct", "Light direct"},
    {13717, 3490, aovLight, 1, NodeType::lightIndirectAov, Pin::passAmbientLightIndirect, renderPass::ambientLightIndirect, "Ambient light indirect", "Light indirect"},
    {13698, 3316, aovLight, 0, NodeType::lightAov, Pin::passSunLight, renderPass::sunLight, "Sun light"},
    {13708, 3481, aovLight, 0, NodeType::lightDirectAov, Pin::passSunLightDirect, renderPass::sunLightDirect, "Sun light direct"},
    {13718, 3491, aovLight, 0, NodeType::lightIndirectAov, Pin::passSunLightIndirect, renderPass::sunLightIndirect, "Sun light indirect"},
};
constexpr Row kIds[] = {
    {13641, 3471, aovCryptomatte, 6, NodeType::cryptomatteAov, Pin::passCryptoInstance, renderPass::cryptoInstance, "CryptoInstance", "Cryptomatte"},
    {13642, 3472, aovCryptomatte, 1, NodeType::cryptomatteAov, Pin::passCryptoMaterialNodeName, renderPass::cryptoMaterialNodeName, "CryptoMaterialNodeName"},
    {13643, 3477, aovCryptomatte, 0, NodeType::cryptomatteAov, Pin::passCryptoMaterialNode, renderPass::cryptoMaterialNode, "CryptoMaterialNode"},
    {13644, 3473, aovCryptomatte, 2, NodeType::cryptomatteAov, Pin::passCryptoMaterialPinName, renderPass::cryptoMaterialPinName, "CryptoMaterialPinName"},
    {13645, 3474, aovCryptomatte, 4, NodeType::cryptomatteAov, Pin::passCryptoObjectNodeName, renderPass::cryptoObjectNodeName, "CryptoObjectNodeName"},
    {13646, 3478, aovCryptomatte, 3, NodeType::cryptomatteAov, Pin::passCryptoObjectNode, renderPass::cryptoObjectNode, "CryptoObjectNode"},
    {13647, 3475, aovCryptomatte, 5, NodeType::cryptomatteAov, Pin::passCryptoObjectPinName, renderPass::cryptoObjectPinName, "CryptoObjectPinName"},
    {13648, 3467, aovCryptomatte, 7, NodeType::cryptomatteAov, Pin::none, renderPass::cryptoGeometryNodeName, "CryptoGeometryNodeName"},
    {13649, 3469, aovCryptomatte, 9, NodeType::cryptomatteAov, Pin::none, renderPass::cryptoUserInstanceId, "CryptoUserInstanceID"},
    {13650, 3468, aovCryptomatte, 8, NodeType::cryptomatteAov, Pin::none, renderPass::cryptoRenderLayer, "CryptoRenderLayer"},
    {13672, 3343, aovInfo, 0, NodeType::aoAov, Pin::passAmbientOcclusion, renderPass::ambientOcclusion, "Ambient Occlusion", "AO"},
    {13671, 3370, aovInfo, 0, NodeType::bakingGroupIdAov, Pin::passBakingGroupId, renderPass::bakingGroupId, "Baking group ID"},
    {13676, 3363, aovInfo, 0, NodeType::diffuseFilterInfoAov, Pin::passDiffuseFilterInfo, renderPass::diffuseFilterInfo, "Diffuse filter (info)"},
    {13678, 3366, aovInfo, 0, NodeType::indexOfRefractionAov, Pin::passIndexOfRefraction, renderPass::indexOfRefraction, "Index of refraction"},
    {13669, 3348, aovInfo, 0, NodeType::lightPassIdAov, Pin::passLightPassId, renderPass::lightPassId, "Light pass ID"},
    {13660, 3337, aovInfo, 0, NodeType::materialIdAov, Pin::passMaterialId, renderPass::materialId, "Material ID"},
    {13673, 3344, aovInfo, 0, NodeType::motionVectorAov, Pin::passMotionVector, renderPass::motionVector, "Motion vector"},
    {13653, 3331, aovInfo, 0, NodeType::normalGeometricAov, Pin::passNormalGeometric, renderPass::normalGeometric, "Normal (geometric)"},
    {13654, 3332, aovInfo, 0, NodeType::normalShadingAov, Pin::passNormalShading, renderPass::normalShading, "Normal (shading)"},
    {13655, 3333, aovInfo, 0, NodeType::normalSmoothAov, Pin::passNormalSmooth, renderPass::normalSmooth, "Normal (smooth)"},
    {13665, 3340, aovInfo, 0, NodeType::normalTangentAov, Pin::passNormalTangent, renderPass::normalTangent, "Normal (tangent)"},
    {13668, 3342, aovInfo, 0, NodeType::objectIdAov, Pin::passObjectId, renderPass::objectId, "Object ID"},
    {13670, 3349, aovInfo, 0, NodeType::objectLayerColorAov, Pin::passObjectLayerColor, renderPass::objectLayerColor, "Object layer color"},
    {13675, 3458, aovInfo, 0, NodeType::opacityAov, Pin::passOpacity, renderPass::opacity, "Opacity"},
    {13656, 3334, aovInfo, 0, NodeType::positionAov, Pin::passPosition, renderPass::position, "Position"},
    {13679, 3364, aovInfo, 0, NodeType::reflectionFilterInfoAov, Pin::passReflectionFilterInfo, renderPass::reflectionFilterInfo, "Reflection filter (info)"},
    {13680, 3365, aovInfo, 0, NodeType::refractionFilterInfoAov, Pin::passRefractionFilterInfo, renderPass::refractionFilterInfo, "Refraction filter (info)"},
    {13682, 3345, aovInfo, 0, NodeType::renderLayerIdAov, Pin::passRenderLayerId, renderPass::renderLayerId, "Render layer ID"},
    {13683, 3346, aovInfo, 0, NodeType::renderLayerMaskAov, Pin::passRenderLayerMask, renderPass::renderLayerMask, "Render layer mask"},
    {13677, 3362, aovInfo, 0, NodeType::roughnessAov, Pin::passRoughness, renderPass::roughness, "Roughness"},
    {13665, 3457, aovInfo, 0, NodeType::textureTangentAov, Pin::passTextureTangent, renderPass::textureTangent, "Texture Tangent", "Texture tangent"},
    {13681, 3367, aovInfo, 0, NodeType::transmissionFilterInfoAov, Pin::passTransmissionFilterInfo, renderPass::transmissionFilterInfo, "Transmission filter (info)"},
    {13661, 3338, aovInfo, 0, NodeType::uvCoordinatesAov, Pin::passUvCoordinates, renderPass::uvCoordinates, "UV coordinates"},
    {13667, 3341, aovInfo, 0, NodeType::wireframeAov, Pin::passWireframe, renderPass::wireframe, "Wireframe"},
    {13658, 3335, aovInfo, 0, NodeType::zDepthAov, Pin::passZDepth, renderPass::zDepth, "Z-Depth", "Z-depth"},
};
// clang-format on

void add(std::vector<RenderPassEntry>& table, const Row& row, const String& name) {
    RenderPassEntry entry;
    entry.parameterId = row.parameterId;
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
    if (row.parameterId) row.parameterId += step, row.containerId += step, row.pin = Pin(Int32(row.pin) + step);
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
        addNumbered(table,
                    {0, 0, aovCustom, 0, NodeType::customAov, Pin::passDiffuse, renderPass::customAov1, "Custom AOV ",
                     "Custom"},
                    k);
    for (Int32 k = 1; k <= kTextureAovs; ++k)
        addNumbered(table,
                    {0, 0, aovCustom, 0, NodeType::globalTextureAov, Pin::passDiffuse, renderPass::globalTexture1,
                     "Global texture AOV ", "Global texture"},
                    k);
    add(table, kMain);
    for (Int32 k = 1; k <= kLightPasses; ++k) {
        addNumbered(
            table,
            {13699, 3317, aovLight, 2, NodeType::lightAov, Pin::passLightPass1, renderPass::lightPass1, "Light pass "},
            k);
        addNumbered(table,
                    {13709, 3482, aovLight, 2, NodeType::lightDirectAov, Pin::passLightPass1Direct,
                     renderPass::lightPass1Direct, "Light pass "},
                    k, " direct");
        addNumbered(table,
                    {13719, 3492, aovLight, 2, NodeType::lightIndirectAov, Pin::passLightPass1Indirect,
                     renderPass::lightPass1Indirect, "Light pass "},
                    k, " indirect");
    }
    add(table, kIds);
    return table;
}
