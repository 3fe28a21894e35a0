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
    Int32 pass; // the switch in the render settings, 0 for none
};

// clang-format off
constexpr AovRow kAovs[] = {
    {aovAuxiliary, NodeType::cryptomatteAov, "Cryptomatte", 0},
    {aovAuxiliary, NodeType::irradianceAov, "Irradiance", 3371},
    {aovAuxiliary, NodeType::lightDirectionAov, "Light direction", 3372},
    {aovAuxiliary, NodeType::noiseAov, "Noise", 3326},
    {aovAuxiliary, NodeType::postProcessingAov, "Post processing", 3310},
    {aovAuxiliary, NodeType::shadowAov, "Shadow", 3311},
    {aovBeautySurfaces, NodeType::diffuseAov, "Diffuse", 3451},
    {aovBeautySurfaces, NodeType::diffuseDirectAov, "Diffuse direct", 3303},
    {aovBeautySurfaces, NodeType::diffuseIndirectAov, "Diffuse indirect", 3304},
    {aovBeautySurfaces, NodeType::diffuseFilterAov, "Diffuse filter", 3452},
    {aovBeautySurfaces, NodeType::emittersAov, "Emitters", 3301},
    {aovBeautySurfaces, NodeType::environmentAov, "Environment", 3302},
    {aovBeautySurfaces, NodeType::reflectionAov, "Reflection", 3453},
    {aovBeautySurfaces, NodeType::reflectionFilterAov, "Reflection filter", 3454},
    {aovBeautySurfaces, NodeType::reflectionDirectAov, "Reflection direct", 3305},
    {aovBeautySurfaces, NodeType::reflectionIndirectAov, "Reflection indirect", 3306},
    {aovBeautySurfaces, NodeType::refractionAov, "Refraction", 3307},
    {aovBeautySurfaces, NodeType::refractionFilterAov, "Refraction filter", 3455},
    {aovBeautySurfaces, NodeType::subsurfaceScatteringAov, "Subsurface scattering", 3309},
    {aovBeautySurfaces, NodeType::transmissionAov, "Transmission", 3308},
    {aovBeautySurfaces, NodeType::transmissionFilterAov, "Transmission filter", 3456},
    {aovBeautyVolumes, NodeType::volumeAov, "Volume", 3373},
    {aovBeautyVolumes, NodeType::volumeEmissionAov, "Volume emission", 3375},
    {aovBeautyVolumes, NodeType::volumeMaskAov, "Volume Mask", 3374},
    {aovBeautyVolumes, NodeType::volumeZDepthFrontAov, "Volume z-depth front", 3376},
    {aovBeautyVolumes, NodeType::volumeZDepthBackAov, "Volume z-depth back", 3377},
    {aovCustom, NodeType::customAov, "Custom", 0},
    {aovCustom, NodeType::globalTextureAov, "Global texture", 0},
    {aovDenoised, NodeType::denoiserRemainderAov, "Denoiser remainder", 3386},
    {aovDenoised, NodeType::denoiserDiffuseDirectAov, "Denoiser diffuse direct", 3381},
    {aovDenoised, NodeType::denoiserDiffuseIndirectAov, "Denoiser diffuse indirect", 3382},
    {aovDenoised, NodeType::denoiserReflectionDirectAov, "Denoiser reflection direct", 3383},
    {aovDenoised, NodeType::denoiserReflectionIndirectAov, "Denoiser reflection indirect", 3384},
    {aovDenoised, NodeType::denoiserEmissionAov, "Denoiser emission", 3387},
    {aovDenoised, NodeType::denoiserVolumeAov, "Denoiser volume", 3388},
    {aovDenoised, NodeType::denoiserVolumeEmissionAov, "Denoiser volume emission", 3389},
    {aovInfo, NodeType::aoAov, "AO", 3343},
    {aovInfo, NodeType::bakingGroupIdAov, "Baking group ID", 3370},
    {aovInfo, NodeType::diffuseFilterInfoAov, "Diffuse filter (info)", 3363},
    {aovInfo, NodeType::indexOfRefractionAov, "Index of refraction", 3366},
    {aovInfo, NodeType::lightPassIdAov, "Light pass ID", 3348},
    {aovInfo, NodeType::materialIdAov, "Material ID", 3337},
    {aovInfo, NodeType::motionVectorAov, "Motion vector", 3344},
    {aovInfo, NodeType::normalGeometricAov, "Normal (geometric)", 3331},
    {aovInfo, NodeType::normalShadingAov, "Normal (shading)", 3332},
    {aovInfo, NodeType::normalSmoothAov, "Normal (smooth)", 3333},
    {aovInfo, NodeType::normalTangentAov, "Normal (tangent)", 3340},
    {aovInfo, NodeType::objectIdAov, "Object ID", 3342},
    {aovInfo, NodeType::objectLayerColorAov, "Object layer color", 3349},
    {aovInfo, NodeType::opacityAov, "Opacity", 3458},
    {aovInfo, NodeType::positionAov, "Position", 3334},
    {aovInfo, NodeType::reflectionFilterInfoAov, "Reflection filter (info)", 3364},
    {aovInfo, NodeType::refractionFilterInfoAov, "Refraction filter (info)", 3365},
    {aovInfo, NodeType::renderLayerIdAov, "Render layer ID", 3345},
    {aovInfo, NodeType::renderLayerMaskAov, "Render layer mask", 3346},
    {aovInfo, NodeType::roughnessAov, "Roughness", 3362},
    {aovInfo, NodeType::textureTangentAov, "Texture tangent", 3457},
    {aovInfo, NodeType::transmissionFilterInfoAov, "Transmission filter (info)", 3367},
    {aovInfo, NodeType::uvCoordinatesAov, "UV coordinates", 3338},
    {aovInfo, NodeType::wireframeAov, "Wireframe", 3341},
    {aovInfo, NodeType::zDepthAov, "Z-depth", 3335},
    {aovLight, NodeType::lightAov, "Light", 0},
    {aovLight, NodeType::lightDirectAov, "Light direct", 0},
    {aovLight, NodeType::lightIndirectAov, "Light indirect", 0},
    {aovRenderLayer, NodeType::layerShadowsAov, "Layer shadows", 0},
    {aovRenderLayer, NodeType::layerReflectionsAov, "Layer reflections", 0},
    {aovRenderLayer, NodeType::layerBlackShadowsAov, "Layer black shadows", 0},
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
    AovInfo& transmission = live.aovPresets[0].infos.back();
    transmission.option1 = transmission.option2 = transmission.option3 = 1;
    for (Int32 light = 0; light <= 10; ++light)
        live.aovPresets[1].infos.push_back({aovLight, NodeType::lightAov, light, "Light"});

    live.aovPresetContainer.Clear();
    for (std::size_t i = 0; i < live.aovPresets.size(); ++i)
        live.aovPresetContainer.SetContainer(Int32(i), live.aovPresets[i].toContainer());
}

} // namespace

void buildAovTables(lumoraLive& live) {
    live.aovTable.clear();
    for (const AovRow& row : kAovs) live.aovTable.push_back({row.category, row.type, 0, row.name, row.pass});
    live.aovPresets.clear();
    if (live.readAovPresets())
        readPresets(live);
    else
        makePresets(live);
}
