// Nodes with as many inputs as the user wants. The rows of the single layers are made by hand.
#include "catalogues/nodes/families.h"

namespace nodes {

// clang-format off

constexpr auto kCompositeTexture = rows({
    {.kind = value, .label = "Clamp", .value = compositeTexture::clamp, .pin = input(0), .init = true, .missing = false},
    {.kind = group, .label = "Layers", .open = true, .element = compositeTexture::layersGroup},
    {.kind = group, .columns = 2, .open = true, .element = 3001, .group = compositeTexture::layersGroup},
    {.kind = button, .add = {{compositeTexture::addButton, {}, "Add layer"}, {compositeTexture::removeButton, {}, "Remove layer"}}},
    {.kind = stored, .value = compositeTexture::count, .init = 0},
    {.kind = stored, .value = 1901, .init = 0},
});

constexpr auto kDisplacementMixer = rows({
    {.kind = value, .label = "Layers", .value = displacementMixer::count, .init = 2, .missing = 0, .range = {1, displacementMixer::most, 1, 1, 8}},
    {.kind = group, .label = "Layers", .open = true, .element = displacementMixer::layersGroup},
    {.kind = stored, .value = 2001, .init = 2},
    {.kind = special, .label = "Displacement", .link = displacementMixer::firstLink, .accepts = Accepts::displacement, .when = byReader(kNever, kNever, {}), .box = 1, .repeat = 4},
    {.kind = special, .label = "Blend weight", .value = displacementMixer::firstWeight, .link = displacementMixer::firstWeightLink, .missing = 0.0, .flags = freeRange, .accepts = Accepts::any, .when = byReader(kNever, kNever, {}), .box = 2, .repeat = 4},
});

constexpr Node kNodes[] = {
    {.host = pluginId::CompositeTexture, .className = "CompositeTexture", .nameString = 10088, .helpButton = 3006,
     .type = NodeType::compositeTexture, .preview = kBlack, .needsData = true, .wholeOnly = true, .boxWidth = 130,
     .boxHeight = 120, .boxFlags = changingRows | wireRecheck | keepHeight, .category = NODECAT_UTILITY,
     .icon = iconId::utility, .rows = kCompositeTexture},
    {.host = pluginId::DisplacementMixer, .className = "DisplacementMixer", .nameString = 10081,
     .catalogueName = "Vertex displacement mixer", .type = NodeType::displacementMixer, .preview = kBlack,
     .needsData = true, .boxWidth = 130, .boxHeight = 120, .boxFlags = changingRows | keepHeight,
     .boxType = NodeType::textureDisplacement, .category = NODECAT_DISPLACEMENT, .icon = iconId::displacement,
     .rows = kDisplacementMixer},
};

// clang-format on

constinit const std::span<const Node> family::stacks = kNodes;

} // namespace nodes
