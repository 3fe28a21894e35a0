// The buttons of the video post in the render settings.
#include "catalogues/pluginIds.h"
#include "core/engine/engineOwner.h"
#include "core/liveRender.h"
#include "core/messages.h"
#include "core/nodes/description.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "gui/popupMenu.h"
#include "render/aovs/aov.h"
#include "render/aovs/aovList.h"
#include "render/aovs/aovMenus.h"
#include "render/aovs/outputAov.h"
#include "render/packageExport.h"
#include "render/videoPost.h"
#include "res/description/VPrenderer.h"
#include "settings/colorManagement.h"
#include "settings/settings.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/region.h"

#include <algorithm>
#include <optional>
#include <span>

using namespace videoPostParam;

namespace {

// One undo step; the live render follows it.
template <class Edit>
void change(BaseVideoPost* videoPost, const Edit& edit) {
    {
        const UndoStep step(videoPost->GetDocument());
        recordChange(videoPost);
        edit();
    }
    noteAovChange(videoPost);
}

// ---- AOV outputs

struct Layer {
    Int32 place, passId, blendMode;
    Bool invert = false;
    Float scale = 1;
};
enum BlendMode : Int32 { add = 0, multiply = 14, normal = 16 };

// clang-format off
constexpr Layer kLightPasses[] = {
    {0, Lumora::renderPass::ambientLight, normal}, {1, Lumora::renderPass::sunLight, add},
    {2, Lumora::renderPass::lightPass1, add}, {3, Lumora::renderPass::lightPass1 + 1, add},
    {4, Lumora::renderPass::lightPass1 + 2, add}, {5, Lumora::renderPass::lightPass1 + 3, add},
    {6, Lumora::renderPass::lightPass1 + 4, add}, {7, Lumora::renderPass::lightPass1 + 5, add},
    {8, Lumora::renderPass::lightPass1 + 6, add}, {9, Lumora::renderPass::lightPass1 + 7, add},
};
constexpr Layer kPostShadowOcclusion[] = {
    {0, Lumora::renderPass::beauty, normal}, {1, Lumora::renderPass::ambientOcclusion, multiply},
    {2, Lumora::renderPass::shadow, multiply}, {3, Lumora::renderPass::postProcessing, add},
};
constexpr Layer kWireframe[] = {
    {1, Lumora::renderPass::wireframe, multiply, true}, {0, Lumora::renderPass::beauty, normal},
};
constexpr Layer kRenderLayer[] = {
    {0, Lumora::renderPass::layerReflections, multiply, true}, {1, Lumora::renderPass::layerShadows, multiply, true},
    {2, Lumora::renderPass::beauty, normal, false, 0.8}, {3, Lumora::renderPass::postProcessing, add, false, 2},
};
// clang-format on

struct Template {
    Int32 choice, kind;
    std::span<const Layer> layers;
};
constexpr Template kTemplates[] = {
    {lightPassesTemplate, aovOutput::composite, kLightPasses},
    {lightMixTemplate, aovOutput::lightMixer, {}},
    {postShadowOcclusionTemplate, aovOutput::composite, kPostShadowOcclusion},
    {wireframeTemplate, aovOutput::composite, kWireframe},
    {renderLayerTemplate, aovOutput::composite, kRenderLayer},
};

// The place for a new output; none when the user chooses none.
std::optional<Int32> chooseOutput(const BaseVideoPost* videoPost) {
    constexpr Int32 kFirstEntry = 10;
    const Int32 count = std::min(getPrmInt(videoPost, aovInputCount, 0), Int32(mostAovInputs));
    if (count <= 0) return 0;
    BaseContainer menu;
    for (Int32 i = 0; i < std::min(count + 1, Int32(mostAovInputs)); ++i) {
        const char* text = i == count                                 ? "Add to slot"
                           : getPrmLink(videoPost, firstAovInput + i) ? "Replace slot"
                                                                      : "Create in slot";
        menu.SetString(kFirstEntry + i, text + numberText(i + 1));
    }
    const Int32 chosen = showMenuAtMouse(menu);
    return chosen < kFirstEntry ? std::nullopt : std::optional(chosen - kFirstEntry);
}

void applyTemplate(BaseVideoPost* videoPost) {
    const auto* wanted = std::ranges::find(kTemplates, getPrmInt(videoPost, outputTemplate, 0), &Template::choice);
    if (wanted == std::end(kTemplates)) return;
    const std::optional<Int32> place = chooseOutput(videoPost);
    if (!place) return;
    change(videoPost, [&] {
        const Bool isFurther = *place >= getPrmInt(videoPost, aovInputCount, 0);
        BaseShader* output = addAovOutputNode(videoPost, firstAovInput + *place, wanted->kind, 0, isFurther);
        for (const Layer& layer : wanted->layers)
            addCompositeAovLayer(output, layer.place, layer.passId, layer.blendMode, layer.invert, true, layer.scale);
    });
}

void addOutput(BaseVideoPost* videoPost) {
    Int32 place = 0;
    while (place < mostAovInputs && getPrmLink(videoPost, firstAovInput + place)) ++place;
    if (place == mostAovInputs) return;
    change(videoPost, [&] {
        const Int32 count = getPrmInt(videoPost, aovInputCount, 0);
        addAovOutputNode(videoPost, firstAovInput + place, aovOutput::composite, 0, count < mostAovInputs);
    });
}

void removeOutput(BaseVideoPost* videoPost) {
    Int32 last = std::min(getPrmInt(videoPost, aovInputCount, 0), Int32(mostAovInputs)) - 1;
    while (last >= 0 && !getPrmLink(videoPost, firstAovInput + last)) --last;
    if (last < 0) return;
    change(videoPost, [&] {
        replaceShader(videoPost, firstAovInput + last, nullptr);
        setPrmInt(videoPost, aovInputCount, last);
    });
}

void showOutput() {
    constexpr Int32 kPass = Lumora::renderPass::aovOutput0;
    SpecialEventAdd(privateMessage::showPass, kPass, 1);
    setDisplayPass(kPass, Lumora::Pin::none);
    if (!isEngineLent()) liveSettings->applyRenderPasses(true);
}

// ---- Render AOVs

void addAov(BaseVideoPost* videoPost) {
    const Lumora::NodeType type = showAovMenu();
    if (type != Lumora::NodeType::anyType) change(videoPost, [&] { addRenderAov(videoPost, type); });
}

void removeLastAov(BaseVideoPost* videoPost) {
    const BaseList2D* last = nullptr;
    if (getAovCount(videoPost) == 0) return;
    for (Int32 i = 0; i < getAovCount(videoPost); ++i)
        if (const BaseList2D* aov = getAov(videoPost, i)) last = aov;
    change(videoPost, [&] { last ? removeRenderAov(videoPost, last) : clearRenderAovs(videoPost); });
}

// The switches of older documents, for beauty and light passes. They count once they are converted.
void switchOldPasses(BaseVideoPost* videoPost, Bool on) {
    changeValues(videoPost, [&](BaseContainer& values) {
        for (const RenderPassEntry& pass : liveSettings->passes) {
            const Int32 id = pass.renderPassId;
            if (id <= Lumora::renderPass::postProcessing ||
                (id >= Lumora::renderPass::shadow && id <= Lumora::renderPass::volumeZDepthBack))
                values.SetBool(pass.containerId, on);
        }
    });
    noteAovChange(videoPost);
}

void convertOldPasses(BaseVideoPost* videoPost) {
    if (QuestionDialog("It will convert the old render passes(if available in old scenes) to the new render AOVs, and "
                       "delete the current Render AOVS. You can undo this if desired. Proceed?"))
        convertOldRenderPasses(videoPost);
}

// ---- Picture and package

void takeViewerRegion(BaseVideoPost* videoPost) {
    const auto& borders = regions->borders;
    const std::pair<Int32, Float> values[] = {{leftBorder, borders.left},
                                              {topBorder, borders.top},
                                              {rightBorder, borders.right},
                                              {bottomBorder, borders.bottom}};
    changeValues(videoPost, [&](BaseContainer& changed) {
        for (const auto& [id, value] : values)
            if (value >= 0 && value <= 1) changed.SetFloat(id, value);
    });
    noteAovChange(videoPost);
}

void chooseOcioSpace(BaseVideoPost* videoPost) {
    String label;
    const String name = liveColors->showColorSpaceMenu(label);
    if (name.IsEmpty()) return;
    changeValues(videoPost, [&](BaseContainer& values) {
        values.SetString(ocioSpace, name);
        values.SetString(ocioLabel, label);
    });
    noteAovChange(videoPost);
}

// A package without pictures has none to save.
Bool exportPackage(const BaseVideoPost* videoPost) {
    if (!getPrmBool(videoPost, packageOn, false)) return false;
    const BaseDocument* document = videoPost->GetDocument();
    RenderData* renderData = document ? document->GetActiveRenderData() : nullptr;
    if (!renderData) return true;
    if (getPrmBool(videoPost, packageOnly, false)) {
        renderData->SetParameter(renderDataParam::saveImage, false);
        EventAdd();
    }
    CallCommand(hostCommand::renderToPictureViewer);
    return true;
}

void openNetPreferences(const BaseVideoPost* videoPost) {
    Lumora::ApiNetRenderManager::enable(getPrmBool(videoPost, netRendering, false));
    Lumora::ApiNetRenderManager::openLumoraPreferences();
    Lumora::ApiNetRenderManager::saveConfiguration();
}

Bool press(BaseVideoPost* videoPost, Int32 button) {
    const auto node = UInt64(reinterpret_cast<std::uintptr_t>(videoPost));
    switch (button) {
    case regionButton:
        takeViewerRegion(videoPost);
        break;
    case netButton:
        openNetPreferences(videoPost);
        break;
    case helpButton:
        SpecialEventAdd(privateMessage::helpById, pluginId::VPrenderer);
        break;
    case outputHelpButton:
        SpecialEventAdd(privateMessage::helpById, helpTopic::aovOutputs);
        break;
    case passHelpButton:
        SpecialEventAdd(privateMessage::helpById, helpTopic::renderPasses);
        break;
    case textureListButton:
        SpecialEventAdd(privateMessage::openTextureList);
        break;
    case oldPassesOffButton:
    case oldPassesOnButton:
        switchOldPasses(videoPost, button == oldPassesOnButton);
        break;
    case ocioSpaceButton:
        chooseOcioSpace(videoPost);
        break;
    case exportButton:
        return exportPackage(videoPost);
    case templateButton:
        applyTemplate(videoPost);
        break;
    case addOutputButton:
        addOutput(videoPost);
        break;
    case removeOutputButton:
        removeOutput(videoPost);
        break;
    case outputGraphButton:
    case aovGraphButton:
        SpecialEventAdd(privateMessage::showGraph, node);
        break;
    case showOutputButton:
        showOutput();
        break;
    case addAovButton:
        addAov(videoPost);
        break;
    case removeAovButton:
        removeLastAov(videoPost);
        break;
    case aovManagerButton:
        SpecialEventAdd(privateMessage::openAovManager, node);
        break;
    case convertPassesButton:
        convertOldPasses(videoPost);
        break;
    case loadAovsButton:
        loadRenderAovs(videoPost);
        break;
    case saveAovsButton:
        saveRenderAovs(videoPost);
        break;
    }
    return true;
}

} // namespace

LumoraVpRenderer::LumoraVpRenderer()
    : WithPictureButtons(
          {{helpButton, kHelp, kLarge}, {outputHelpButton, kHelp, kSmall}, {passHelpButton, kHelp, kSmall}}) {}

Bool LumoraVpRenderer::Message(BaseList2D* node, Int32 type, void* data) {
    if (!node || !liveController) return false;
    pictures.answerMessage(type, data);
    if (type != nodeMessage::MSG_DESCRIPTION_COMMAND || !data) return true;
    return press(static_cast<BaseVideoPost*>(node), getDescCommandId(data));
}
