#include "render/aovs/outputAov.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "lumora.h"
#include "plugins/nodeHooks.h"
#include "plugins/nodeParameters.h"
#include "render/aovs/aovMenus.h"
#include "settings/settings.h"

#include <algorithm>

using namespace nodes::aovNode;

namespace {

enum Element : Int32 {
    mainGroup = 5000,
    buttonGroup,
    layersGroup = 5003,
    passGroup = 5006,
    addLayerInput = 5011,
    addLayerMask,
    addInput,
    removeInput = 5015,
    choosePass = 5017,
    chooseKind,
};
constexpr Int32 kMostInputs = 255;

const RenderPassEntry* findPass(Int32 id) {
    const auto found = std::ranges::find(liveSettings->passes, id, &RenderPassEntry::renderPassId);
    return found == liveSettings->passes.end() ? nullptr : &*found;
}

void nameByKind(BaseList2D* node) {
    const Int32 kind = getPrmInt(node, outputKind, 0);
    String name = getOutputName(kind);
    if (kind == aovOutput::renderPass) {
        const Int32 id = getPrmInt(node, passId, 0);
        const RenderPassEntry* pass = findPass(id);
        if (id != 0 && !pass) return;
        name += "[" + (id == 0 ? String("Main") : pass->name) + "]";
    }
    if (!name.IsEmpty()) node->SetName(name);
}

void setPass(BaseList2D* node, Int32 id) {
    const RenderPassEntry* pass = findPass(id);
    if (id != 0 && !pass) return;
    const String name = id == 0 ? String("Beauty") : pass->name;
    setPrmInt(node, passId, id);
    node->SetParameter(passName, name);
    node->SetName("Render output AOV[" + name + "]");
}

void fillLink(BaseList2D* node, Int32 link) {
    const std::optional<ChosenOutput> chosen = showOutputMenu(false, false);
    if (!chosen) return;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    if (BaseShader* output = addAovOutputNode(node, link, chosen->kind, chosen->passId, false)) nameByKind(output);
}

// A render pass among the inputs of a group or composite gets a layer around it.
void pressAddInput(BaseList2D* node) {
    const Int32 kind = getPrmInt(node, outputKind, 0), count = getPrmInt(node, inputCount, 0);
    if ((kind != aovOutput::outputGroup && kind != aovOutput::composite) || count >= kMostInputs) return;
    const std::optional<ChosenOutput> chosen = showOutputMenu(false, true);
    if (!chosen) return;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    if (chosen->kind == aovOutput::renderPass)
        addCompositeAovLayer(node, count, chosen->passId, 0, false, true, 1);
    else if (BaseShader* output = addAovOutputNode(node, firstInput + count, chosen->kind, 0, true))
        nameByKind(output);
}

void pressChooseKind(BaseList2D* node) {
    const Int32 kind = showOutputKindMenu();
    if (kind == 0) return;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    setPrmInt(node, outputKind, kind);
    nameByKind(node);
}

void pressChoosePass(BaseList2D* node) {
    const std::optional<ChosenOutput> chosen = showOutputMenu(true, false);
    if (!chosen) return;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    setPass(node, chosen->passId);
}

Bool press(BaseList2D* node, Int32 button) {
    switch (button) {
    case passId:
    case choosePass:
        pressChoosePass(node);
        break;
    case addLayerInput:
        fillLink(node, layerInput);
        break;
    case addLayerMask:
        fillLink(node, layerMask);
        break;
    case addInput:
        pressAddInput(node);
        break;
    case removeInput:
        removeLastInput(node, inputCount, firstInput);
        break;
    case chooseKind:
        pressChooseKind(node);
        break;
    default:
        return false;
    }
    EventAdd();
    return true;
}

// The highest layer lies on top and comes first.
void describeInputs(BaseList2D* node, DynamicGui& gui, Bool layers) {
    BaseContainer accepted;
    accepted.SetString(pluginId::AOVNode, "Layer");
    gui.addButton(addInput, buttonGroup, layers ? "Add layer" : "Add input", "Adds one of the type that you choose.");
    gui.addButton(removeInput, buttonGroup, layers ? "Remove layer" : "Remove input", "Takes the last one away.");
    const Int32 count = std::min(getPrmInt(node, inputCount, 0), kMostInputs);
    for (Int32 i = 1; i <= count; ++i) {
        const Int32 number = layers ? count + 1 - i : i;
        gui.addLink(firstInput + number - 1, layers ? layersGroup : mainGroup,
                    (layers ? "Layer" : "Input") + numberText(number), accepted, false);
    }
}

void describe(BaseList2D* node, Description* description, const DescID* singleId) {
    DynamicGui gui(description, singleId);
    const Int32 kind = getPrmInt(node, outputKind, 0);
    if (kind == aovOutput::outputGroup || kind == aovOutput::composite) {
        describeInputs(node, gui, kind == aovOutput::composite);
    } else if (kind == aovOutput::renderPass) {
        BaseContainer shown;
        shown.SetString(getPrmInt(node, passId, 0), getPrmString(node, passName)); // none until the user picks a pass
        gui.addCycleButton(passId, passGroup, "Input", shown, true);
    }
}

void changed(BaseList2D* node, Int32 parameter) {
    if (parameter == outputKind) nameByKind(node);
}

constexpr NodeHooks kHooks[] = {
    {.type = pluginId::AOVNode, .describe = describe, .press = press, .changed = changed},
};

} // namespace

constinit const std::span<const NodeHooks> outputAovHooks = kHooks;

String getOutputName(Int32 kind) {
    using namespace aovOutput;
    switch (kind) {
    case outputGroup:
        return "AOV output group";
    case composite:
        return "Composite AOV output";
    case renderPass:
        return "Render AOV output";
    case image:
        return "Image AOV output";
    case color:
        return "Color AOV output";
    case compositeLayer:
        return "Composite AOV output layer";
    case lightMixer:
        return "Light mixer";
    default:
        return {};
    }
}

BaseShader* addAovOutputNode(BaseList2D* owner, Int32 linkId, Int32 kind, Int32 pass, Bool countsUp) {
    BaseShader* output = addShaderToLink(owner, linkId, pluginId::AOVNode);
    if (!output) return nullptr;
    String name = getOutputName(kind);
    if (kind == aovOutput::renderPass) {
        setPrmInt(output, passId, pass);
        name += ":[" + String(Lumora::ApiInfo::renderPassName(pass)) + "]";
    }
    if (!name.IsEmpty()) output->SetName(name);
    setPrmInt(output, outputKind, kind);
    if (countsUp) setPrmInt(owner, inputCount, getPrmInt(owner, inputCount, 0) + 1);
    return output;
}

BaseShader* addCompositeAovLayer(BaseList2D* owner, Int32 place, Int32 pass, Int32 blendMode, Bool invert,
                                 Bool countsUp, Float scale) {
    if (!owner) return nullptr;
    BaseShader* layer = addAovOutputNode(owner, firstInput + place, aovOutput::compositeLayer, 0, false);
    if (!layer) return nullptr;
    setPrmFloat(layer, layerScale, scale);
    layer->SetParameter(layerInvert, invert);
    setPrmInt(layer, layerBlendMode, blendMode);
    BaseShader* output = addAovOutputNode(layer, layerInput, aovOutput::renderPass, pass, false);
    if (!output) return nullptr;
    const String name = Lumora::ApiInfo::renderPassInfo(pass).name;
    output->SetParameter(passName, "Pass:" + name);
    output->SetName("Render output AOV:[" + name + "]");
    const Int32 kind = getPrmInt(owner, outputKind, 0);
    if (countsUp &&
        (kind == aovOutput::outputGroup || kind == aovOutput::composite || owner->GetType() == pluginId::VPrenderer))
        setPrmInt(owner, inputCount, getPrmInt(owner, inputCount, 0) + 1);
    return output;
}
