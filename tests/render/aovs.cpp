// Render AOVs of a video post: adding, ordering and removing them, and the nodes that put passes together.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/pluginPrefs.h"
#include "render/aovs/aov.h"
#include "render/aovs/aovList.h"
#include "render/aovs/aovTable.h"
#include "render/aovs/outputAov.h"
#include "res/description/VPrenderer.h"
#include "settings/settings.h"
#include "tests/support/host.h"
#include "tests/support/renderData.h"

#include <filesystem>

using Lumora::NodeType;

namespace {

class AovTest : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        document = BaseDocument::Alloc();
        videoPost = addRenderer(document);
        InsertDocument(document);
        SetActiveDocument(document);
    }
    std::string names() const { // of all places, "-" for an empty one
        std::string text;
        for (Int32 i = 0; i < getAovCount(videoPost); ++i) {
            const BaseList2D* aov = getAov(videoPost, i);
            text += (i ? "," : "") + (aov ? aov->GetName().ToUtf8() : "-");
        }
        return text;
    }
    void press(BaseList2D* node, Int32 button) {
        DescriptionCommand command{.id = DescID(button)};
        node->Message(nodeMessage::MSG_DESCRIPTION_COMMAND, &command);
        bench::settle();
    }

    BaseDocument* document = nullptr;
    BaseVideoPost* videoPost = nullptr;
};

} // namespace

// All that the settings list, by the names and numbers of the engine.
TEST_F(AovTest, AreKnownToTheEngine) {
    ASSERT_TRUE(Lumora::apiMode_Shared_start());
    Lumora::ApiProjectManager::resetProject();
    Lumora::ApiNodeGraph* graph = Lumora::ApiProjectManager::rootNodeGraph();
    for (const RenderPassEntry& pass : makeRenderPassTable()) {
        SCOPED_TRACE(pass.name.ToUtf8());
        EXPECT_NE(Lumora::ApiInfo::renderPassInfo(pass.renderPassId).description, "");
        if (pass.aovNodeType == NodeType::anyType) continue;
        Lumora::ApiNode* node = Lumora::ApiNode::create(pass.aovNodeType, graph, true);
        ASSERT_TRUE(node);
        node->setPinValue(Lumora::Pin::subIndex, pass.subIndex);
        EXPECT_EQ(Lumora::ApiInfo::getRenderPassIdFromRenderAovNode(node), pass.renderPassId);
        node->destroy();
    }
}

TEST_F(AovTest, AreAddedOrderedAndRemovedWithUndo) {
    const auto step = [&](auto&& change) {
        const UndoStep undo(document);
        change();
    };
    step([&] { addRenderAov(videoPost, NodeType::diffuseAov), addRenderAov(videoPost, NodeType::normalShadingAov); });
    EXPECT_EQ(names(), "Diffuse,Normal (shading)");
    step([&] { addRenderAov(videoPost, NodeType::zDepthAov, 0); });
    EXPECT_EQ(names(), "Z-depth,Diffuse,Normal (shading)");
    step([&] { removeRenderAov(videoPost, getAov(videoPost, 1)); });
    EXPECT_EQ(names(), "Z-depth,Normal (shading)");
    document->DoUndo();
    EXPECT_EQ(names(), "Z-depth,Diffuse,Normal (shading)");
    document->DoUndo();
    document->DoUndo();
    EXPECT_EQ(names(), "");
    document->DoRedo();
    EXPECT_EQ(names(), "Diffuse,Normal (shading)");
    const AutoFree<BaseList2D> other(BaseList2D::Alloc(pluginId::RenderPassAOV)); // made by the host
    EXPECT_EQ(other->GetName(), "Diffuse");
}

TEST_F(AovTest, KeepTheirOptionsInPresets) {
    AovInfo wireframe = findAovInfo(NodeType::wireframeAov);
    wireframe.option1 = wireframe.option3 = 1;
    const AovPreset preset{"Mine", true, {wireframe, findAovInfo(NodeType::uvCoordinatesAov)}};
    AovPreset read;
    read.fromContainer(preset.toContainer());
    ASSERT_EQ(read.infos.size(), 2u);
    const BaseShader* aov = addRenderAovFromInfo(videoPost, read.infos[0]);
    EXPECT_EQ(aov->GetName(), "Wireframe");
    EXPECT_TRUE(getPrmBool(aov, 3398, false));
    EXPECT_FALSE(getPrmBool(aov, 3399, true));
    EXPECT_TRUE(getPrmBool(aov, 3400, false));

    aovTables->presets.push_back(preset);
    ASSERT_TRUE(writeAovPresets());
    aovTables->presets.clear();
    ASSERT_TRUE(readAovPresets());
    ASSERT_EQ(aovTables->presets.size(), 4u);
    EXPECT_EQ(aovTables->presets[3].name, "Mine");
}

// The user's names stay; those that come along say which light it is.
TEST_F(AovTest, OfPresetsAreCalledAsTheyWere) {
    const UndoStep undo(document);
    AovInfo light = findAovInfo(NodeType::lightAov), matte = findAovInfo(NodeType::cryptomatteAov);
    light.subValue = 3;
    addRenderAovFromInfo(videoPost, light);
    light.name = "Key light";
    addRenderAovFromInfo(videoPost, light);
    matte.name = "Hero";
    matte.subValue = 4;
    addRenderAovFromInfo(videoPost, matte);
    EXPECT_EQ(names(), "Light 2,Key light,Hero");
}

TEST_F(AovTest, OldPassesBecomeAovsInOneStep) {
    BaseContainer& options = *videoPost->GetDataInstance();
    addRenderAov(videoPost, NodeType::shadowAov);
    for (const Int32 pass : {3451, 3335, 3380}) options.SetBool(pass, true); // diffuse, depth, denoised beauty
    options.SetFloat(3352, 250);
    convertOldRenderPasses(videoPost);
    EXPECT_EQ(names(), "Diffuse,Z-depth");
    EXPECT_EQ(getPrmFloat(getAov(videoPost, 1), 3392, 0), 250);
    EXPECT_EQ(getPrmFloat(getAov(videoPost, 1), 3397, 0), 5); // as in a new one
    EXPECT_TRUE(options.GetBool(3391));
    document->DoUndo();
    EXPECT_EQ(names(), "Shadow");
}

TEST_F(AovTest, OutputsGrowByTheirButtons) {
    enum : Int32 { addInput = 5013, removeInput = 5015, firstInput = 1904, layerInput = 1821, passes = 900010 };
    BaseShader* group = addAovOutputNode(videoPost, 1904, aovOutput::outputGroup, 0, true);
    answerPopup(passes + Int32(Lumora::renderPass::diffuse));
    press(group, addInput);
    const BaseList2D* layer = getPrmLink(group, firstInput);
    ASSERT_TRUE(layer);
    EXPECT_EQ(getPrmInt(layer, 1900, 0), aovOutput::compositeLayer);
    EXPECT_EQ(getPrmInt(getPrmLink(layer, layerInput), 1808, -1), Lumora::renderPass::diffuse);
    press(group, addInput); // the menu is dismissed
    EXPECT_EQ(getPrmInt(group, 1800, 0), 1);
    press(group, removeInput);
    EXPECT_EQ(getPrmInt(group, 1800, 1), 0);
    document->DoUndo();
    EXPECT_EQ(getPrmLink(group, firstInput), layer);
}

TEST_F(AovTest, SwitchAPassOnWhenOneOfThemIsOn) {
    for (Int32 i = 0; i < 3; ++i) addRenderAov(videoPost, NodeType::diffuseAov);
    const auto isOn = [&](Int32 aov) { // that one alone; -1: none
        for (Int32 i = 0; i < 3; ++i) getAov(videoPost, i)->SetParameter(nodes::renderAovParam::enabled, i == aov);
        Settings settings;
        settings.setDoc(document, false);
        settings.readPrmsFrScn(true);
        const RenderPassEntry* pass = settings.findPass(Lumora::renderPass::diffuse);
        return pass->enabled && (aov < 0 || pass->shader == getAov(videoPost, aov));
    };
    for (Int32 aov = 0; aov < 3; ++aov) EXPECT_TRUE(isOn(aov)) << aov;
    EXPECT_FALSE(isOn(-1));
}

TEST_F(AovTest, OutputsAskForNoPassesOnceTheVideoPostIsGone) {
    ASSERT_TRUE(Lumora::apiMode_Shared_start());
    Lumora::ApiProjectManager::resetProject();
    Lumora::ApiNode* target =
        Lumora::ApiNode::create(NodeType::renderTarget, Lumora::ApiProjectManager::rootNodeGraph(), true);
    addAovOutputNode(videoPost, videoPostParam::firstAovInput, aovOutput::renderPass, Lumora::renderPass::shadow, true);
    Settings settings;
    settings.setDoc(document, true);
    settings.applyAll(*pluginPrefs);
    EXPECT_TRUE(settings.findPass(Lumora::renderPass::shadow)->forced);
    EXPECT_TRUE(target->inputNode(Lumora::Pin::renderPasses));

    videoPost->Remove();
    settings.applyAll(*pluginPrefs);
    EXPECT_FALSE(settings.findPass(Lumora::renderPass::shadow)->forced);
    EXPECT_FALSE(target->inputNode(Lumora::Pin::renderPasses));
    document->GetActiveRenderData()->InsertVideoPost(videoPost);
}

TEST_F(AovTest, StayWhenTheVideoPostTakesOverTheSettings) {
    constexpr Int32 kPathTracingSamples = 3063, kToVideoPost = 18074;
    {
        const UndoStep undo(document);
        for (const NodeType type : {NodeType::diffuseAov, NodeType::normalShadingAov}) addRenderAov(videoPost, type);
        getAov(videoPost, 0)->SetParameter(nodes::renderAovParam::enabled, false);
    }
    videoPost->GetDataInstance()->SetBool(videoPostParam::passesOn, true);
    CallCommand(1029499); // the live viewer
    bench::settle();
    noteAovChange(videoPost);
    bench::settle();
    BaseContainer* settings = liveSettings->getContainer();
    ASSERT_TRUE(settings);
    settings->SetInt32(kPathTracingSamples, 77);
    settings->SetInt32(videoPostParam::aovCount, 1); // there: the passes that are on
    SpecialEventAdd(kToVideoPost);
    bench::settle();
    EXPECT_EQ(names(), "Diffuse,Normal (shading)");
    EXPECT_TRUE(getPrmBool(videoPost, videoPostParam::passesOn, false));
    EXPECT_EQ(getPrmInt(videoPost, kPathTracingSamples, 0), 77);

    videoPost->Remove();
    SpecialEventAdd(kToVideoPost);
    bench::settle();
    ASSERT_FALSE(askedQuestions().empty());
    EXPECT_TRUE(askedQuestions().back().text.Contains("no Lumora video post"));
    document->GetActiveRenderData()->InsertVideoPost(videoPost);
}

// ---- The buttons of the video post

TEST_F(AovTest, TemplatesFillTheOutputs) {
    using namespace videoPostParam;
    enum : Int32 { kindOf = 1900, layers = 1800, firstLayer = 1904, invert = 1824 };
    const auto apply = [&](Int32 choice, Int32 place) { // 0: the menu is dismissed
        setPrmInt(videoPost, outputTemplate, choice);
        if (place) answerPopup(9 + place);
        press(videoPost, templateButton);
    };
    const auto output = [&](Int32 place) { return getPrmLink(videoPost, firstAovInput + place - 1); };
    const auto count = [&] { return getPrmInt(videoPost, aovInputCount, -1); };
    apply(wireframeTemplate, 0); // the first one asks for no place
    ASSERT_TRUE(output(1));
    EXPECT_EQ(count(), 1);
    EXPECT_EQ(getPrmInt(output(1), layers, 0), 2);
    EXPECT_TRUE(getPrmBool(getPrmLink(output(1), firstLayer + 1), invert, false));

    apply(lightMixTemplate, 0);
    EXPECT_EQ(count(), 1);
    apply(lightMixTemplate, 2);
    EXPECT_EQ(count(), 2);
    EXPECT_EQ(getPrmInt(output(2), kindOf, 0), aovOutput::lightMixer);
    apply(postShadowOcclusionTemplate, 1);
    EXPECT_EQ(count(), 2);
    EXPECT_EQ(getPrmInt(output(1), layers, 0), 4);
    document->DoUndo();
    EXPECT_EQ(getPrmInt(output(1), layers, 0), 2);

    for (Int32 i = 0; i < 20; ++i) press(videoPost, addOutputButton);
    EXPECT_EQ(count(), mostAovInputs);
    for (Int32 i = 0; i < 15; ++i) press(videoPost, removeOutputButton);
    EXPECT_EQ(count(), 1);
    EXPECT_TRUE(output(1));
    EXPECT_FALSE(output(2));
}

TEST_F(AovTest, TheLastListsAreKeptInAFile) {
    using namespace videoPostParam;
    enum : Int32 { maxSpeed = 3394, newest = 1001, older };
    const auto add = [&](NodeType type) {
        answerPopup(Int32(type));
        press(videoPost, addAovButton);
    };
    const auto load = [&](Int32 preset) {
        answerPopup(preset);
        press(videoPost, loadAovsButton);
    };
    add(NodeType::motionVectorAov);
    getAov(videoPost, 0)->SetParameter(maxSpeed, 7.0);
    getAov(videoPost, 0)->SetParameter(nodes::renderAovParam::enabled, false);
    press(videoPost, saveAovsButton);
    add(NodeType::diffuseAov);
    press(videoPost, saveAovsButton);

    press(videoPost, removeAovButton);
    press(videoPost, removeAovButton);
    EXPECT_EQ(names(), "");
    press(videoPost, loadAovsButton); // the menu is dismissed
    EXPECT_EQ(names(), "");
    load(newest);
    EXPECT_EQ(names(), "Motion vector,Diffuse");
    EXPECT_EQ(getPrmFloat(getAov(videoPost, 0), maxSpeed, 0), 7);
    EXPECT_FALSE(getPrmBool(getAov(videoPost, 0), nodes::renderAovParam::enabled, true));
    load(older);
    EXPECT_EQ(names(), "Motion vector");
    document->DoUndo();
    EXPECT_EQ(names(), "Motion vector,Diffuse");

    const std::filesystem::path file =
        (GeGetC4DPath(hostFolder::preferencesFolder) + "renderAovPresets.dat").GetString().ToUtf8();
    std::filesystem::resize_file(file, std::filesystem::file_size(file) / 4);
    load(newest);
    EXPECT_EQ(names(), "Motion vector,Diffuse"); // a damaged file changes nothing
}

TEST_F(AovTest, ManagerSaysWhyItCannotAdd) {
    constexpr Int32 kPresets = 13107, kLoad = 13108;
    addRenderData(document); // with the host's own renderer
    openWindow(aovManagerWindow);
    bench::settle();
    GeDialog* manager = bench::findWindow(aovManagerWindow);
    ASSERT_TRUE(manager && bench::choose(*manager, kPresets, 0) && bench::press(*manager, kLoad));
    ASSERT_FALSE(askedQuestions().empty());
    EXPECT_TRUE(askedQuestions().back().text.Contains("Choose Lumora as the renderer"));
}

TEST_F(AovTest, HostsSideBySideKeepEachOthersPresets) {
    enum : Int32 { presetBox = 13107, save = 13109, remove, rename, selectAll = 18113, newest = 4 };
    openWindow(aovManagerWindow);
    bench::settle();
    GeDialog* manager = bench::findWindow(aovManagerWindow);
    ASSERT_TRUE(manager && bench::activateRow(*manager, 13077, Int32(NodeType::diffuseAov)));
    bench::settle();
    SpecialEventAdd(selectAll, 1);
    bench::settle();
    const auto saveAs = [&](const char* name) {
        answerRename(name);
        return bench::press(*manager, save);
    };
    const auto saveElsewhere = [](const char* name) { // the list in this host's memory stays as it is
        const std::vector<AovPreset> own = aovTables->presets;
        aovTables->presets.push_back({name, true, {}});
        ASSERT_TRUE(writeAovPresets());
        aovTables->presets = own;
    };
    const auto names = [] {
        std::string all;
        for (const AovPreset& each : aovTables->presets)
            if (each.userPreset) all += each.name.ToUtf8() + " ";
        return all;
    };
    ASSERT_TRUE(saveAs("first"));
    saveElsewhere("second");
    ASSERT_TRUE(saveAs("third"));
    EXPECT_EQ(names(), "first second third ");
    saveElsewhere("fourth");
    ASSERT_TRUE(bench::choose(*manager, presetBox, newest)); // the second
    answerRename("other");
    ASSERT_TRUE(bench::press(*manager, rename));
    EXPECT_EQ(names(), "first other third fourth ");
    saveElsewhere("fifth");
    answerYesNo(true);
    ASSERT_TRUE(bench::press(*manager, remove));
    EXPECT_EQ(names(), "first third fourth fifth ");
}

TEST_F(AovTest, ManagerAddsOrdersCopiesAndDeletes) {
    enum : Int32 { window = 11982, list = 13077, searchField = 13083, toggleSearch = 13085, parameters = 13099 };
    enum : Int32 { presets = 13107, load };
    enum : Int32 { copy = 18110, paste, remove, selectAll, move };
    SpecialEventAdd(18041);
    bench::settle();
    GeDialog* manager = bench::findWindow(window);
    ASSERT_TRUE(manager);
    const auto send = [](Int32 message, UInt64 value = 0) {
        SpecialEventAdd(message, value);
        bench::settle();
    };
    const auto countEdited = [&] {
        bench::runFor(2000);
        AtomArray nodes;
        manager->FindCustomGui<DescriptionGui>(parameters, customGui::CUSTOMGUI_DESCRIPTION)->GetShown(nodes);
        return nodes.GetCount();
    };

    ASSERT_TRUE(bench::press(*manager, toggleSearch));
    ASSERT_TRUE(bench::type(*manager, searchField, "NORM"));
    for (const NodeType type : {NodeType::normalShadingAov, NodeType::normalSmoothAov})
        ASSERT_TRUE(bench::activateRow(*manager, list, Int32(type)));
    bench::settle();
    EXPECT_EQ(names(), "Normal (shading),Normal (smooth)");
    EXPECT_FALSE(bench::activateRow(*manager, list, Int32(NodeType::normalSmoothAov))); // once is enough
    EXPECT_FALSE(bench::activateRow(*manager, list, Int32(NodeType::diffuseAov)));      // does not match
    ASSERT_TRUE(bench::press(*manager, toggleSearch));
    EXPECT_TRUE(bench::selectRow(*manager, list, Int32(NodeType::diffuseAov))); // what cannot be seen leaves none out

    ASSERT_TRUE(bench::choose(*manager, presets, 0) && bench::press(*manager, load));
    bench::settle();
    EXPECT_EQ(getAovCount(videoPost), 9);
    document->DoUndo(); // a preset is one step
    bench::settle();
    EXPECT_EQ(getAovCount(videoPost), 2);

    send(selectAll, 1);
    send(copy);
    send(paste, 2); // onto the second one
    EXPECT_EQ(names(), "Normal (shading),Normal (shading),Normal (smooth),Normal (smooth)");
    send(move, 3); // the pasted ones are selected
    EXPECT_EQ(names(), "Normal (shading),Normal (smooth),Normal (shading),Normal (smooth)");
    EXPECT_EQ(countEdited(), 2);
    send(move, 0);
    EXPECT_EQ(names(), "Normal (shading),Normal (smooth),Normal (shading),Normal (smooth)");
    send(remove);
    EXPECT_EQ(names(), "Normal (shading),Normal (smooth)");
    EXPECT_EQ(countEdited(), 0);
    document->DoUndo();
    EXPECT_EQ(getAovCount(videoPost), 4);

    CloseDocument(document); // the window stays, and shows nothing
    bench::settle();
    send(remove);
    EXPECT_TRUE(bench::closeWindow(*manager));
}
