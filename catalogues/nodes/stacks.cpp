// Nodes with as many inputs as the user wants. The rows of the single layers are made by hand.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr auto kCompositeTexture = rows({
    {.kind = value, .label = "Clamp", .value = compositeTexture::clamp, .init = true, .missing = false,
     .pin = input(0)},
    {.kind = group, .label = "Layers", .element = compositeTexture::layersGroup, .open = true},
    {.kind = group, .element = 3001, .columns = 2, .open = true, .group = compositeTexture::layersGroup},
    {.kind = button,
     .add = {{compositeTexture::addButton, {}, "Add layer"}, {compositeTexture::removeButton, {}, "Remove layer"}},
     .help = "Adds a layer above the others, or takes the last one away."},
});
constexpr Start kCompositeTextureStarts[] = {{compositeTexture::count, 0}, {1901, 0}};

constexpr auto kDisplacementMixer = rows({
    {.kind = value, .label = "Layers", .value = displacementMixer::count, .init = 2, .missing = 0,
     .range = {1, displacementMixer::most, 1, 1, 8}},
    {.kind = group, .label = "Layers", .element = displacementMixer::layersGroup, .open = true},
    {.kind = special, .label = "Displacement", .link = displacementMixer::firstLink,
     .when = byReader(kNever, kNever, {}),
     .accepts = Accepts::displacement, .box = 1, .repeat = 4},
    {.kind = special, .label = "Blend weight", .value = displacementMixer::firstWeight,
     .link = displacementMixer::firstWeightLink, .missing = 0.0, .when = byReader(kNever, kNever, {}),
     .accepts = Accepts::any, .look = freeRange, .box = 2, .repeat = 4},
});
constexpr Start kDisplacementMixerStarts[] = {{2001, 2}};

constexpr Node kNodes[] = {
    {.host = pluginId::CompositeTexture, .className = "CompositeTexture", .nameString = 10088, .helpButton = 3006,
     .type = NodeType::compositeTexture, .preview = kBlack, .needsData = true, .wholeOnly = true, .boxWidth = 130,
     .boxHeight = 120, .boxFlags = changingRows | wireRecheck | keepHeight, .category = NODECAT_UTILITY,
     .icon = iconId::utility, .rows = kCompositeTexture, .starts = kCompositeTextureStarts},
    {.host = pluginId::DisplacementMixer, .className = "DisplacementMixer", .nameString = 10081,
     .catalogueName = "Vertex displacement mixer", .type = NodeType::displacementMixer, .preview = kBlack,
     .needsData = true, .boxWidth = 130, .boxHeight = 120, .boxFlags = changingRows | keepHeight,
     .boxType = NodeType::textureDisplacement, .category = NODECAT_DISPLACEMENT, .icon = iconId::displacement,
     .rows = kDisplacementMixer, .starts = kDisplacementMixerStarts},
};

// clang-format on

constinit const std::span<const Node> family::stacks = kNodes;

} // namespace nodes
