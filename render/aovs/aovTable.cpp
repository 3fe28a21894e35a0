#include "render/aovs/aovTable.h"

#include "core/lumoraLive.h"
#include "render/aovs/aov.h"
#include "settings/renderPass.h"

#include <algorithm>
#include <initializer_list>

using Lumora::NodeType;

namespace {

struct AovRow {
    AovCategory category;
    NodeType type;
    const char* name;
};

// clang-format off
constexpr AovRow kAovs[] = {
    {aovAuxiliary, NodeType::cryptomatteAov, "Cryptomatte"},
    {aovAuxiliary, NodeType::irradianceAov, "Irradiance"},
    {aovAuxiliary, NodeType::lightDirectionAov, "Light direction"},
    {aovAuxiliary, NodeType::noiseAov, "Noise"},
    {aovAuxiliary, NodeType::postProcessingAov, "Post processing"},
    {aovAuxiliary, NodeType::shadowAov, "Shadow"},
    {aovBeautySurfaces, NodeType::diffuseAov, "Diffuse"},
    {aovBeautySurfaces, NodeType::diffuseDirectAov, "Diffuse direct"},
    {aovBeautySurfaces, NodeType::diffuseIndirectAov, "Diffuse indirect"},
    {aovBeautySurfaces, NodeType::diffuseFilterAov, "Diffuse filter"},
    {aovBeautySurfaces, NodeType::emittersAov, "Emitters"},
    {aovBeautySurfaces, NodeType::environmentAov, "Environment"},
    {aovBeautySurfaces, NodeType::reflectionAov, "Reflection"},
    {aovBeautySurfaces, NodeType::reflectionFilterAov, "Reflection filter"},
    {aovBeautySurfaces, NodeType::reflectionDirectAov, "Reflection direct"},
    {aovBeautySurfaces, NodeType::reflectionIndirectAov, "Reflection indirect"},
    {aovBeautySurfaces, NodeType::refractionAov, "Refraction"},
    {aovBeautySurfaces, NodeType::refractionFilterAov, "Refraction filter"},
    {aovBeautySurfaces, NodeType::subsurfaceScatteringAov, "Subsurface scattering"},
    {aovBeautySurfaces, NodeType::transmissionAov, "Transmission"},
    {aovBeautySurfaces, NodeType::transmissionFilterAov, "Transmission filter"},
    {aovBeautyVolumes, NodeType::volumeAov, "Volume"},
    {aovBeautyVolumes, NodeType::volumeEmissionAov, "Volume emission"},
    {aovBeautyVolumes, NodeType::volumeMaskAov, "Volume Mask"},
    {aovBeautyVolumes, NodeType::volumeZDepthFrontAov, "Volume z-depth front"},
    {aovBeautyVolumes, NodeType::volumeZDepthBackAov, "Volume z-depth back"},
    {aovCustom, NodeType::customAov, "Custom"},
    {aovCustom, NodeType::globalTextureAov, "Global texture"},
    {aovDenoised, NodeType::denoiserRemainderAov, "Denoiser remainder"},
    {aovDenoised, NodeType::denoiserDiffuseDirectAov, "Denoiser diffuse direct"},
    {aovDenoised, NodeType::denoiserDiffuseIndirectAov, "Denoiser diffuse indirect"},
    {aovDenoised, NodeType::denoiserReflectionDirectAov, "Denoiser reflection direct"},
    {aovDenoised, NodeType::denoiserReflectionIndirectAov, "Denoiser reflection indirect"},
    {aovDenoised, NodeType::denoiserEmissionAov, "Denoiser emission"},
    {aovDenoised, NodeType::denoiserVolumeAov, "Denoiser volume"},
    {aovDenoised, NodeType::denoiserVolumeEmissionAov, "Denoiser volume emission"},
    {aovInfo, NodeType::aoAov, "AO"},
    {aovInfo, NodeType::bakingGroupIdAov, "Baking group ID"},
    {aovInfo, NodeType::diffuseFilterInfoAov, "Diffuse filter (info)"},
    {aovInfo, NodeType::indexOfRefractionAov, "Index of refraction"},
    {aovInfo, NodeType::lightPassIdAov, "Light pass ID"},
    {aovInfo, NodeType::materialIdAov, "Material ID"},
    {aovInfo, NodeType::motionVectorAov, "Motion vector"},
    {aovInfo, NodeType::normalGeometricAov, "Normal (geometric)"},
    {aovInfo, NodeType::normalShadingAov, "Normal (shading)"},
    {aovInfo, NodeType::normalSmoothAov, "Normal (smooth)"},
    {aovInfo, NodeType::normalTangentAov, "Normal (tangent)"},
    {aovInfo, NodeType::objectIdAov, "Object ID"},
    {aovInfo, NodeType::objectLayerColorAov, "Object layer color"},
    {aovInfo, NodeType::opacityAov, "Opacity"},
    {aovInfo, NodeType::positionAov, "Position"},
    {aovInfo, NodeType::reflectionFilterInfoAov, "Reflection filter (info)"},
    {aovInfo, NodeType::refractionFilterInfoAov, "Refraction filter (info)"},
    {aovInfo, NodeType::renderLayerIdAov, "Render layer ID"},
    {aovInfo, NodeType::renderLayerMaskAov, "Render layer mask"},
    {aovInfo, NodeType::roughnessAov, "Roughness"},
    {aovInfo, NodeType::textureTangentAov, "Texture tangent"},
    {aovInfo, NodeType::transmissionFilterInfoAov, "Transmission filter (info)"},
    {aovInfo, NodeType::uvCoordinatesAov, "UV coordinates"},
    {aovInfo, NodeType::wireframeAov, "Wireframe"},
    {aovInfo, NodeType::zDepthAov, "Z-depth"},
    {aovLight, NodeType::lightAov, "Light"},
    {aovLight, NodeType::lightDirectAov, "Light direct"},
    {aovLight, NodeType::lightIndirectAov, "Light indirect"},
    {aovRenderLayer, NodeType::layerShadowsAov, "Layer shadows"},
    {aovRenderLayer, NodeType::layerReflectionsAov, "Layer reflections"},
    {aovRenderLayer, NodeType::layerBlackShadowsAov, "Layer black shadows"},
};
// clang-format on

// ---- AOV presets

void readPresets(lumoraLive& live) {
    for (Int32 i = 0; i < live.aovPresetContainer.GetCount(); ++i)
        if (const BaseContainer* stored = live.aovPresetContainer.GetIndexData(i)->GetContainer())
            live.aovPresets.emplace_back().fromContainer(*stored);
}

void makePresets(lumoraLive& live) {
    const auto copies = [&](std::initializer_list<NodeType> types) {
        std::vector<AovInfo> infos;
        for (const NodeType type : types) infos.push_back(*std::ranges::find(live.aovTable, type, &AovInfo::aovType));
        return infos;
    };
    live.aovPresets = {
        {"Beauty surface", false,
         copies({NodeType::diffuseAov, NodeType::emittersAov, NodeType::environmentAov, NodeType::reflectionAov,
                 NodeType::refractionAov, NodeType::subsurfaceScatteringAov, NodeType::transmissionAov})},
        {"Light passes", false, {}},
        {"Denoised passes", false,
         copies({NodeType::denoiserDiffuseDirectAov, NodeType::denoiserDiffuseIndirectAov,
                 NodeType::denoiserReflectionDirectAov, NodeType::denoiserReflectionIndirectAov,
                 NodeType::denoiserRemainderAov, NodeType::denoiserEmissionAov, NodeType::denoiserVolumeAov,
                 NodeType::denoiserVolumeEmissionAov})},
    };
    for (Int32 light = 0; light <= 10; ++light)
        live.aovPresets[1].infos.push_back({aovLight, NodeType::lightAov, light, "Light"});

    live.aovPresetContainer.Clear();
    for (std::size_t i = 0; i < live.aovPresets.size(); ++i)
        live.aovPresetContainer.SetContainer(Int32(i), live.aovPresets[i].toContainer());
}

} // namespace

void buildAovTables(lumoraLive& live) {
    live.aovTable.clear();
    for (const AovRow& row : kAovs) live.aovTable.push_back({row.category, row.type, 0, row.name});
    live.aovPresets.clear();
    if (live.readAovPresets())
        readPresets(live);
    else
        makePresets(live);
}
