// What the node of a render AOV does beside its table: it is named after what it gives, and folds its options.
#include "catalogues/choices.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"
#include "core/liveRender.h"
#include "core/nodes/description.h"
#include "core/nodes/dynamicGui.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "plugins/nodeHooks.h"
#include "render/aovs/aov.h"
#include "render/aovs/aovMenus.h"
#include "render/aovs/aovTable.h"

#include <algorithm>

using Lumora::NodeType;
namespace param = nodes::renderAovParam;

namespace {

constexpr Int32 kOptions[] = {param::includeEnvironment,
                              param::index,
                              param::visibleAfter,
                              param::zDepthMax,
                              param::uvMax,
                              param::maxSpeed,
                              param::aoDistance,
                              param::alphaShadows,
                              param::environmentDepth,
                              param::enableShading,
                              param::bump,
                              param::backfaces,
                              param::texture,
                              param::alphaTexture};

NodeType getType(const BaseList2D* node) {
    return NodeType(getPrmInt(node, param::type, 0));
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

void nameByType(BaseList2D* node) {
    if (liveController) node->SetName(findAovInfo(getType(node)).name);
}

// A name that the user typed stays until one of these changes.
void changed(BaseList2D* node, Int32 parameter) {
    const NodeType type = getType(node);
    if (parameter == param::type)
        nameByType(node);
    else if ((parameter == param::lightId && isLight(type)) ||
             (parameter == param::cryptomatteType && type == NodeType::cryptomatteAov))
        node->SetName(getIndexName(type, getPrmInt(node, parameter, 0)));
}

void describe(BaseList2D* node, Description* description, const DescID* singleId) {
    BaseContainer types;
    for (const AovInfo& aov : aovTables->infos) types.SetString(Int32(aov.aovType), aov.name);
    DynamicGui(description, singleId).addCycle(param::type, nodes::kNoGroup, "Type", types, false);
    const Bool folds = hasOptions(getType(node));
    hideDescElement(description, singleId, param::optionsButton, !folds);
    if (folds && !getPrmBool(node, param::showOptions, false))
        for (const Int32 option : kOptions) hideDescElement(description, singleId, option, true);
}

void pressChooseType(BaseList2D* node) {
    const NodeType type = showAovMenu();
    if (type == NodeType::anyType) return;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    const String name = findAovInfo(type).name;
    node->SetParameter(param::typeName, name);
    node->SetName(name);
    setPrmInt(node, param::type, Int32(type));
    EventAdd();
}

Bool press(BaseList2D* node, Int32 button) {
    if (button == param::typeButton)
        pressChooseType(node);
    else if (button == param::optionsButton)
        node->SetParameter(param::showOptions, !getPrmBool(node, param::showOptions, false));
    else
        return false;
    return true;
}

constexpr NodeHooks::Picture kPictures[] = {{param::optionsButton, "prms1.png", param::showOptions, "prms2.png"}};
constexpr NodeHooks kHooks[] = {{.type = pluginId::RenderPassAOV,
                                 .init = nameByType,
                                 .describe = describe,
                                 .press = press,
                                 .changed = changed,
                                 .pictures = kPictures}};

} // namespace

constinit const std::span<const NodeHooks> renderPassAovHooks = kHooks;

String getIndexName(NodeType type, Int32 index) {
    if (type == NodeType::cryptomatteAov) return choices::getLabel(choices::kCryptomatteTypes, index);
    if (!isLight(type)) return {};
    return index == 0 ? String("Sunlight") : index == 1 ? String("Ambient light") : "Light " + numberText(index - 1);
}
