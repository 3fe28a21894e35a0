#include "render/aovs/aovTable.h"

#include "core/lumoraLive.h"
#include "render/aovs/aov.h"
#include "settings/renderPass.h"

#include <algorithm>
#include <initializer_list>

using Lumora::NodeType;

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
    live.aovTable = makeAovTable();
    if (!readAovPresetList(live)) makePresets(live);
}

Bool readAovPresetList(lumoraLive& live) {
    if (!live.readAovPresets()) return false;
    live.aovPresets.clear();
    for (Int32 i = 0; i < live.aovPresetContainer.GetCount(); ++i)
        if (const BaseContainer* stored = live.aovPresetContainer.GetIndexData(i)->GetContainer())
            live.aovPresets.emplace_back().fromContainer(*stored);
    return true;
}
