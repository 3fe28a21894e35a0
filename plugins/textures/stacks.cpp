// Nodes with as many layers as the user wants.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "plugins/nodeHooks.h"
#include "plugins/nodeParameters.h"

#include <algorithm>

namespace {

String numbered(const char* text, Int32 number) {
    return text + numberText(number);
}

// ---- Composite texture: the topmost layer is the last

namespace composite = nodes::compositeTexture;

void describeComposite(BaseList2D* node, Description* description, const DescID* singleId) {
    DynamicGui gui(description, singleId);
    BaseContainer accepted;
    accepted.SetString(pluginId::CompositeTextureLayer, "Layer");
    constexpr Int32 kMost = 1000; // that a damaged scene can ask for
    for (Int32 layer = std::min(getPrmInt(node, composite::count, 0), kMost); layer > 0; --layer) {
        const Int32 group = composite::firstLayerGroup + layer - 1;
        gui.addGroup(group, composite::layersGroup, numbered("Layer", layer), 1, true);
        gui.addLink(composite::firstLayer + layer - 1, group, numbered("Layer", layer), accepted, false);
    }
}

void addTextureLayer(BaseList2D* node) {
    const Int32 count = std::max(getPrmInt(node, composite::count, 0), 0);
    {
        const UndoStep step(node->GetDocument());
        recordChange(node);
        setPrmInt(node, composite::count, count + 1);
        BaseShader* layer = addShaderToLink(node, composite::firstLayer + count, pluginId::CompositeTextureLayer);
        if (layer) layer->SetName(numbered("Layer", count + 1));
    }
    node->Message(nodeMessage::MSG_UPDATE);
    EventAdd();
}

Bool pressInComposite(BaseList2D* node, Int32 button) {
    if (button == composite::addButton)
        addTextureLayer(node);
    else if (button == composite::removeButton)
        removeLastInput(node, composite::count, composite::firstLayer, 1);
    else
        return false;
    return true;
}

// ---- Displacement mixer

namespace mixer = nodes::displacementMixer;

constexpr Int32 kPreparedLayers = 8;

void initMixer(BaseList2D* node) {
    for (Int32 i = 0; i < kPreparedLayers; ++i) node->GetDataInstance()->SetFloat(mixer::firstWeight + i, 1);
}

void describeMixer(BaseList2D* node, Description* description, const DescID* singleId) {
    DynamicGui gui(description, singleId);
    const Int32 count = std::min<Int32>(getPrmInt(node, mixer::count, 0), mixer::most);
    for (Int32 i = 0; i < count; ++i) {
        const Int32 group = mixer::firstGroup + i;
        const String weight = numbered("Blend weight", i + 1);
        gui.addGroup(group, mixer::layersGroup, {}, 1, true);
        if (!getPrmLinkOfType(node, mixer::firstLink + i, baseType::shader)) {
            gui.addButton(mixer::firstButton + i, group, "Add displacement", "Makes a displacement for this place.");
        } else {
            gui.addShaderLink(mixer::firstLink + i, group, numbered("Displacement", i + 1));
            if (getPrmLink(node, mixer::firstWeightLink + i))
                gui.addShaderLink(mixer::firstWeightLink + i, group, weight);
            else
                gui.addReal(mixer::firstWeight + i, group, weight, 0, 1, 0.0001);
        }
        gui.addSeparator(mixer::firstSeparator + i, mixer::layersGroup);
    }
}

Bool pressInMixer(BaseList2D* node, Int32 button) {
    const Int32 layer = button - mixer::firstButton;
    if (layer < 0 || layer >= mixer::most) return false;
    if (getPrmLink(node, mixer::firstLink + layer)) return true;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    addShaderToLink(node, mixer::firstLink + layer, pluginId::LumoraDisplacement);
    return true;
}

constexpr NodeHooks kHooks[] = {
    {.type = pluginId::CompositeTexture, .describe = describeComposite, .press = pressInComposite},
    {.type = pluginId::DisplacementMixer, .init = initMixer, .describe = describeMixer, .press = pressInMixer},
};

} // namespace

constinit const std::span<const NodeHooks> stackHooks = kHooks;
