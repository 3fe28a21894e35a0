#include "render/aovs/aovTable.h"

#include "settings/renderPass.h"

#include <algorithm>
#include <initializer_list>

using Lumora::NodeType;

Kept<AovTables> aovTables;

namespace {

// Each type of AOV once, as the render passes name it.
std::vector<AovInfo> makeAovTable() {
    constexpr AovCategory kOrder[] = {aovAuxiliary, aovBeautySurfaces, aovBeautyVolumes, aovCustom,
                                      aovDenoised,  aovInfo,           aovLight,         aovRenderLayer};
    std::vector<AovInfo> table;
    for (const RenderPassEntry& pass : makeRenderPassTable()) {
        const Int32 category = pass.category == aovCryptomatte ? Int32(aovAuxiliary) : pass.category;
        if (pass.aovNodeType != NodeType::anyType && !std::ranges::count(table, pass.aovNodeType, &AovInfo::aovType))
            table.push_back({category, pass.aovNodeType, 0, pass.aovName});
    }
    const auto place = [&](const AovInfo& aov) {
        return std::pair(std::ranges::find(kOrder, aov.category) - kOrder, aov.name.ToUtf8());
    };
    std::ranges::sort(table, {}, place);
    return table;
}

// ---- AOV presets

std::vector<AovPreset> makePresets() {
    const auto copies = [&](std::initializer_list<NodeType> types) {
        std::vector<AovInfo> infos;
        for (const NodeType type : types)
            infos.push_back(*std::ranges::find(aovTables->infos, type, &AovInfo::aovType));
        return infos;
    };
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
    for (Int32 light = 0; light <= 10; ++light)
        presets[1].infos.push_back({aovLight, NodeType::lightAov, light, "Light"});
    return presets;
}

} // namespace

void buildAovTables() {
    aovTables->infos = makeAovTable();
    if (!readAovPresets()) aovTables->presets = makePresets();
}
