/*
 * Derives the table of AOV types from the render passes and fills the presets, either from the
 * user's file or from a built-in set. The order of the two steps matters: the built-in presets
 * copy their entries out of the finished table. Both results live in the shared aovTables, which
 * menus, the AOV list and the preset file functions read.
 */
#include "render/aovs/aovTable.h"

#include "settings/renderPass.h"

#include <algorithm>
#include <array>
#include <initializer_list>

using Lumora::NodeType;

Kept<AovTables> aovTables;

namespace {

// As menus and lists show them: what belongs together stands side by side.
// clang-format off
constexpr auto kOrder = [] {
    using enum NodeType;
    // The position in this array is the sort key, so moving a name moves it in menus and lists. A
    // type missing here is still offered, after those named.
    return std::array{
        cryptomatteAov, irradianceAov, lightDirectionAov, noiseAov, postProcessingAov, shadowAov,
        diffuseAov, diffuseDirectAov, diffuseIndirectAov, diffuseFilterAov, emittersAov, environmentAov, reflectionAov,
        reflectionFilterAov, reflectionDirectAov, reflectionIndirectAov, refractionAov, refractionFilterAov,
        subsurfaceScatteringAov, transmissionAov, transmissionFilterAov,
        volumeAov, volumeEmissionAov, volumeMaskAov, volumeZDepthFrontAov, volumeZDepthBackAov,
        customAov, globalTextureAov,
        denoiserRemainderAov, denoiserDiffuseDirectAov, denoiserDiffuseIndirectAov, denoiserReflectionDirectAov,
        denoiserReflectionIndirectAov, denoiserEmissionAov, denoiserVolumeAov, denoiserVolumeEmissionAov,
        aoAov, bakingGroupIdAov, diffuseFilterInfoAov, indexOfRefractionAov, lightPassIdAov, materialIdAov,
        motionVectorAov, normalGeometricAov, normalShadingAov, normalSmoothAov, normalTangentAov, objectIdAov,
        objectLayerColorAov, opacityAov, positionAov, reflectionFilterInfoAov, refractionFilterInfoAov,
        renderLayerIdAov, renderLayerMaskAov, roughnessAov, textureTangentAov, transmissionFilterInfoAov,
        uvCoordinatesAov, wireframeAov, zDepthAov,
        lightAov, lightDirectAov, lightIndirectAov,
        layerShadowsAov, layerReflectionsAov, layerBlackShadowsAov,
    };
}();
// clang-format on

// Each type of AOV once, as the render passes name it; what has no place in the order comes last.
std::vector<AovInfo> makeAovTable() {
    std::vector<AovInfo> table;
    for (const RenderPassEntry& pass : makeRenderPassTable()) {
        // Menus have no section for cryptomatte, so its AOV is filed under the auxiliary ones.
        const Int32 category = pass.category == aovCryptomatte ? Int32(aovAuxiliary) : pass.category;
        // Several passes can name the same node type; the first one decides the category and the
        // name. Passes without a node type of their own are left out.
        if (pass.aovNodeType != NodeType::anyType && !std::ranges::count(table, pass.aovNodeType, &AovInfo::aovType))
            table.push_back({category, pass.aovNodeType, 0, pass.aovName});
    }
    // The key is an iterator into kOrder: cryptomatteAov gives position 0, irradianceAov position
    // 1, an unlisted type the end, which is greater than all others. Being stable, the sort keeps
    // unlisted types in the order of the render passes.
    std::ranges::stable_sort(table, {}, [](const AovInfo& aov) { return std::ranges::find(kOrder, aov.aovType); });
    return table;
}

// ---- AOV presets

std::vector<AovPreset> makePresets() {
    // Takes full entries from the table, so presets show the same names and categories. Each type
    // named below has to occur in the table, because the result of the search is dereferenced
    // directly.
    const auto copies = [&](std::initializer_list<NodeType> types) {
        std::vector<AovInfo> infos;
        for (const NodeType type : types)
            infos.push_back(*std::ranges::find(aovTables->infos, type, &AovInfo::aovType));
        return infos;
    };
    // The light preset starts empty and is filled by its index further down, so it must remain the
    // second one.
    std::vector<AovPreset> presets = {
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
    constexpr Int32 kLightPasses = 11; // sun, surroundings and nine ids of lamps
    // The eleven entries agree in type and name and differ only in the number 0 to 10. The same
    // type may therefore occur more than once in a preset, unlike in the table.
    for (Int32 light = 0; light < kLightPasses; ++light)
        presets[1].infos.push_back({aovLight, NodeType::lightAov, light, "Light"});
    return presets;
}

} // namespace

void buildAovTables() {
    aovTables->infos = makeAovTable();
    // A readable file without any presets counts as read, so a user who deleted them all does not
    // get the built-in ones back.
    if (!readAovPresets()) aovTables->presets = makePresets();
}
