// What the node of a render AOV does beside its table: it is named after what it gives, and folds its options.
#include "catalogues/choices.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"
#include "core/lumoraLive.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "plugins/nodeHooks.h"
#include "render/aovs/aov.h"

#include <algorithm>

using Lumora::NodeType;

namespace {

enum Parameter : Int32 { typeName = 1101, cryptomatteType = 1821, lightId = 1822 };
enum Button : Int32 { chooseType = 1823, foldOptions };

constexpr Int32 kOptions[] = {3325, 3390, 3391, 3392, 3393, 3394, 3395, 3396, 3397, 3398, 3399, 3400, 1812, 1816};

NodeType getType(const BaseList2D* node) {
    return NodeType(getPrmInt(node, nodes::renderAovParam::type, 0));
}
Bool isLight(NodeType type) {
    return type == NodeType::lightAov || type == NodeType::lightDirectAov || type == NodeType::lightIndirectAov;
}
Bool hasOptions(NodeType type) {
    using enum NodeType;
    constexpr NodeType kTypes[] = {aoAov,
                                   customAov,
                                   globalTextureAov,
                                   motionVectorAov,
                                   postProcessingAov,
                                   uvCoordinatesAov,
                                   volumeZDepthFrontAov,
                                   volumeZDepthBackAov,
                                   wireframeAov,
                                   zDepthAov};
    return std::ranges::find(kTypes, type) != std::end(kTypes);
}

String lightName(Int32 id) {
    return id == 0 ? String("Sunlight") : id == 1 ? String("Ambient light") : "Light " + String::IntToString(id - 1);
}

// A name that the user typed stays until one of these changes.
void changed(BaseList2D* node, Int32 parameter) {
    const NodeType type = getType(node);
    if (parameter == nodes::renderAovParam::type)
        node->SetName(liveController->findAovInfo(type).name);
    else if (parameter == lightId && isLight(type))
        node->SetName(lightName(getPrmInt(node, lightId, 0)));
    else if (parameter == cryptomatteType && type == NodeType::cryptomatteAov)
        node->SetName(liveController->cryptomatteChoices.GetString(getPrmInt(node, cryptomatteType, 0)));
}

void describe(BaseList2D* node, Description* description, const DescID* singleId) {
    BaseContainer types;
    for (const AovInfo& aov : liveController->aovTable) types.SetString(Int32(aov.aovType), aov.name);
    DynamicGui(description, singleId).addCycle(nodes::renderAovParam::type, nodes::kNoGroup, "Type", types, false);
    const Bool folds = hasOptions(getType(node));
    hideDescElement(description, singleId, foldOptions, !folds);
    if (folds && !getPrmBool(node, nodes::renderAovParam::showOptions, false))
        for (const Int32 option : kOptions) hideDescElement(description, singleId, option, true);
}

void pressChooseType(BaseList2D* node) {
    const NodeType type = liveController->showAovMenu();
    if (type == NodeType::anyType) return;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    const String name = liveController->findAovInfo(type).name;
    node->SetParameter(typeName, name);
    node->SetName(name);
    setPrmInt(node, nodes::renderAovParam::type, Int32(type));
    EventAdd();
}

Bool press(BaseList2D* node, Int32 button) {
    if (button == chooseType)
        pressChooseType(node);
    else if (button == foldOptions)
        node->SetParameter(nodes::renderAovParam::showOptions,
                           !getPrmBool(node, nodes::renderAovParam::showOptions, false));
    else
        return false;
    return true;
}

constexpr NodeHooks::Picture kPictures[] = {
    {foldOptions, "prms1.png", nodes::renderAovParam::showOptions, "prms2.png"}};
constexpr NodeHooks kHooks[] = {{.type = shaderType::RenderPassAOV,
                                 .describe = describe,
                                 .press = press,
                                 .changed = changed,
                                 .pictures = kPictures}};

} // namespace

constinit const std::span<const NodeHooks> renderPassAovHooks = kHooks;
