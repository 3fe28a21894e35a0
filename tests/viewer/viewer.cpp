// The live viewer, used as an artist does: buttons, fields, edits of the scene, and closing.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineOwner.h"
#include "core/exportWish.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/objects/objectWalk.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "gui/dialogGadget.h"
#include "materials/materialMaintenance.h"
#include "platform/host/program/clock.h"
#include "plugins/materials/materialFactory.h"
#include "render/aovs/aovList.h"
#include "tests/support/background.h"
#include "tests/support/module.h"
#include "tests/viewer/liveViewer.h"
#include "viewer/exportStatus.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageManager.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/picking.h"
#include "viewer/region.h"
#include "viewer/toolbarButtons.h"
#include "viewer/viewerState.h"

#include <fstream>
#include <span>
#include <thread>

static Bool isPressed(Int32 button) {
    return renderDlg->FindCustomGui<BitmapButtonGui>(button, customGui::CUSTOMGUI_BITMAPBUTTON)->GetToggle();
}

TEST_F(LiveViewerTest, SendsTheSceneAndFinishes) {
    liveSettings->setByName("DL", "maxsamples", false, 4);
    sendScene();
    EXPECT_TRUE(bench::waitUntil([] { return liveController->renderState == stateFinished; }));
    EXPECT_EQ(renderDlg->view.displayBitmap->GetBw(), imageSize->getWidth());
}

TEST_F(LiveViewerTest, FollowsEditsAndTheirUndo) {
    sendScene();
    ASSERT_TRUE(waitForLevel());
    const UInt64 before = ApiRenderEngine::getCurrentChangeLevel();
    document->StartUndo();
    document->AddUndo(undo::UNDOTYPE_CHANGE, cube);
    cube->SetRelPos({100, 0, 0});
    document->EndUndo();
    EventAdd();
    ASSERT_TRUE(bench::waitUntil([&] { return ApiRenderEngine::getCurrentChangeLevel() > before; }));
    ASSERT_TRUE(waitForLevel());
    const UInt64 moved = ApiRenderEngine::getCurrentChangeLevel();
    EventAdd(); // nothing changed
    bench::runFor(1000);
    EXPECT_EQ(ApiRenderEngine::getCurrentChangeLevel(), moved);
    document->DoUndo();
    EventAdd();
    EXPECT_TRUE(bench::waitUntil([&] { return ApiRenderEngine::getCurrentChangeLevel() > moved; }));
}

TEST_F(LiveViewerTest, ClosingEndsTheRender) {
    sendScene();
    ASSERT_TRUE(bench::closeWindow(*renderDlg));
    bench::settle();
    EXPECT_EQ(renderDlg, nullptr);
    EXPECT_EQ(liveController->renderState, stateClosed);

    ASSERT_TRUE(openRenderDialog()); // again, and nothing renders
    EXPECT_EQ(bench::look(*renderDlg, RenderDialog::stateText).text, " [IDLE] ");
    EXPECT_EQ(renderDlg->displayArea.selected, liveSettings->colorSpace);
    bench::resizeWindow(*renderDlg, 300, 200);
    bench::runFor(1000);
    EXPECT_EQ(renderDlg->view.displayBitmap->GetBw(), 0);
    sendScene();
    EXPECT_TRUE(waitForLevel());
}

TEST_F(LiveViewerTest, RestartBeginsAnewWhenTheSceneHasGone) {
    liveSettings->setByName("DL", "maxsamples", false, 4);
    const std::pair<const char*, std::function<Bool()>> cases[] = {
        {"nothing was sent", [] { return true; }},
        {"a reset", [] { return bench::press(*renderDlg, viewerCommand::stopReset); }},
        {"a package", [] {
             noGui = true;
             exportWish->firstFrame = exportWish->lastFrame = 0;
             return exportAnimatedIVEX((GeGetC4DPath(hostFolder::preferencesFolder) + "scene.ivex").GetString());
         }}};
    for (const auto& [name, lose] : cases) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(lose());
        bench::settle();
        EXPECT_EQ(renderDlg->view.displayBitmap->GetBw(), 0); // what can no longer be saved does not show
        ASSERT_TRUE(bench::press(*renderDlg, viewerCommand::restart));
        bench::settle();
        EXPECT_TRUE(bench::waitUntil([] { return liveController->renderState == stateFinished; }));
    }
}

// Each edit names what was sent again, and the engine's nodes hold it.
TEST_F(LiveViewerTest, AnEditSendsOnlyWhatChanged) {
    BaseObject* light = BaseObject::Alloc(objectType::light);
    light->SetParameter(lightParam::type, GeData(lightType::area), 0);
    BaseObject* camera = BaseObject::Alloc(objectType::camera);
    document->InsertObject(light);
    document->InsertObject(camera);
    document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
    BaseMaterial* material = createMaterialByType("diffuse");
    auto* mix = addShaderToLink(material, nodes::universalMaterial::albedoLink, pluginId::InvertTexture);
    auto* color = addShaderToLink(mix, 1110, pluginId::RgbSpectrum);
    assignMaterialToObject(document, cube, nullptr, material);
    sendScene();
    ASSERT_TRUE(waitForLevel());
    bench::settle();

    const struct {
        const char* edit;
        std::function<void()> make;
        Int32 flags;
    } cases[] = {
        {"object",
         [&] {
             cube->SetRelPos({70, 0, 0});
         },
         objectsChanged},
        {"camera",
         [&] {
             camera->SetRelPos({0, 0, -900});
         },
         cameraMoved},
        {"light",
         [&] {
             light->SetRelPos({0, 500, 0});
         },
         lightsChanged},
        {"color", [&] { color->SetParameter(nodes::rgbSpectrum::color, GeData(Vector(0.1, 0.2, 0.3)), 0); },
         materialsConverted},
    };
    for (const auto& [edit, make, flags] : cases) {
        SCOPED_TRACE(edit);
        const UInt64 before = ApiRenderEngine::getCurrentChangeLevel();
        make();
        EventAdd();
        ASSERT_TRUE(bench::waitUntil([&] { return ApiRenderEngine::getCurrentChangeLevel() > before; }));
        EXPECT_EQ(exportFlags, flags);
        ASSERT_TRUE(waitForLevel());
        bench::settle();
    }
}

// ---- Commands

TEST_F(LiveViewerTest, ButtonsSwitchWhatTheySay) {
    const struct {
        Int32 command;
        const Bool* value;
    } cases[] = {{viewerCommand::checkCamera, &viewerState.updateCheckCamera},
                 {viewerCommand::checkLights, &viewerState.updateCheckLights},
                 {viewerCommand::checkMaterials, &viewerState.updateCheckMaterials},
                 {viewerCommand::lockResolution, &liveSettings->lockRes}};
    for (const auto& [command, value] : cases) {
        const Bool before = *value;
        EXPECT_TRUE(bench::press(*renderDlg, command));
        EXPECT_NE(*value, before) << command;
        EXPECT_TRUE(bench::press(*renderDlg, command));
        EXPECT_EQ(*value, before) << command;
    }
    for (const Int32 mode : {1, 2, 0}) {
        EXPECT_TRUE(bench::press(*renderDlg, viewerCommand::clayModes));
        EXPECT_EQ(clayMode, mode);
    }
}

TEST_F(LiveViewerTest, BothToolbarsShowTheClayMode) {
    ASSERT_TRUE(openToolbarDialog());
    const auto look = [&] {
        bench::settle();
        EXPECT_TRUE(bench::savePicture(*toolbarDlg, home.path + "/toolbar.png"));
        return readFile(home.path + "/toolbar.png");
    };
    ASSERT_TRUE(bench::press(*renderDlg, viewerCommand::clayModes));
    const std::string first = look();
    for (Int32 i = 0; i < 3; ++i) ASSERT_TRUE(bench::press(*toolbarDlg, viewerCommand::clayModes));
    EXPECT_EQ(look(), first);
}

TEST_F(LiveViewerTest, EveryButtonHasItsIcons) {
    for (const std::span<const ToolButtonDef> buttons : {std::span<const ToolButtonDef>(kMainButtons), {kCheckButtons}})
        for (const ToolButtonDef& button : buttons)
            for (const char* name : {button.offIcon, button.onIcon})
                if (name) {
                    EXPECT_TRUE(GeFExist(getToolIcon(name))) << name;
                }
}

TEST_F(LiveViewerTest, DropDownsChooseBufferAndColorSpace) {
    const std::pair<Int32, Int32> choices[] = {{0, 1}, {1, 1}, {1, 2}, {1, 3}, {1, 4}, {1, 1000}};
    DropDownArea& area = renderDlg->displayArea;
    area.selected = 0;
    for (Int32 i = 1; i < 6; ++i) {
        bench::wheel(area, {5, 5}, -1);
        bench::settle();
        EXPECT_EQ(std::pair(liveSettings->bufferType, liveSettings->colorSpace), choices[i]);
        EXPECT_EQ(area.selected, i);
    }
    bench::wheel(area, {5, 5}, -1); // no further entry
    EXPECT_EQ(area.selected, 5);
}

TEST_F(LiveViewerTest, WhileAFinalFrameRendersOnlySwitchesWork) {
    EngineClaim claim(EngineOwner::finalFrames);
    const BaseContainer message;
    EXPECT_FALSE(renderDlg->commandDispatch(viewerCommand::sendScene, message));
    EXPECT_FALSE(renderDlg->commandDispatch(viewerCommand::copyToClipboard, message));
    EXPECT_TRUE(renderDlg->commandDispatch(viewerCommand::holdUpdates, message));
    EXPECT_TRUE(liveController->holdUpdates);
    for (const Int32 refused : {viewerCommand::clayModes, viewerCommand::pickFocus, viewerCommand::pause}) {
        bench::press(*renderDlg, refused);
        EXPECT_FALSE(isPressed(refused)) << refused;
    }
    claim = {};
    claim = EngineClaim(EngineOwner::exportJob);
    EXPECT_FALSE(renderDlg->commandDispatch(viewerCommand::stopReset, message));
}

TEST_F(LiveViewerTest, ARegionDrawnWhileAFinalFrameRendersHoldsForTheNextLiveRender) {
    sendScene();
    ASSERT_TRUE(waitForLevel());
    const auto isRegionOn = [] {
        Bool isOn = false;
        Lumora::UInt2 from, to;
        std::uint32_t feather = 0;
        ApiRenderEngine::getRenderRegion(isOn, from, to, feather);
        return isOn;
    };
    RenderView& view = renderDlg->view;
    const Int32 x = view.GetWidth() / 2, y = view.GetHeight() / 2;
    {
        const EngineClaim frames(EngineOwner::finalFrames);
        ASSERT_TRUE(bench::press(*renderDlg, viewerCommand::renderRegion));
        EXPECT_TRUE(bench::drag(view, {{x - 20, y - 10}, {x, y}, {x + 20, y + 10}}));
        EXPECT_TRUE(bench::wheel(view, {x, y}, 3));
        EXPECT_GT(liveSettings->viewZoom, 1);
        EXPECT_FALSE(isRegionOn());
    }
    sendScene();
    EXPECT_TRUE(isRegionOn());
}

TEST_F(LiveViewerTest, AfterASlowLookAtTheSceneTheNextEditShowsSoon) {
    constexpr Int32 kSlowShader = 1099999;
    struct SlowShader : ShaderData {
        Vector Output(BaseShader*, ChannelData*) override {
            static std::atomic<Bool> isSlow = true;
            if (getEngineOwner() == EngineOwner::liveRender && isSlow.exchange(false)) advanceClock(60000);
            return Vector(1, 0, 0);
        }
    };
    ASSERT_TRUE(RegisterShaderPlugin(
        kSlowShader, "Slow", 0, []() -> NodeData* { return new SlowShader; }, "", 0));
    BaseMaterial* material = createMaterialByType("diffuse", document);
    static_cast<TextureTag*>(cube->MakeTag(tagType::texture))->SetMaterial(material);
    sendScene();
    ASSERT_TRUE(waitForLevel());
    const Float64 start = GeGetMilliSeconds();
    ASSERT_TRUE(addShaderToLink(material, nodes::universalMaterial::albedoLink, kSlowShader));
    EventAdd();
    ASSERT_TRUE(bench::waitUntil([&] { return GeGetMilliSeconds() > start + 60000; }));
    ASSERT_TRUE(waitForLevel());
    const UInt64 before = ApiRenderEngine::getCurrentChangeLevel();
    cube->SetRelPos({100, 0, 0});
    EventAdd();
    EXPECT_TRUE(bench::waitUntil([&] { return ApiRenderEngine::getCurrentChangeLevel() > before; }, 20000));
}

TEST_F(LiveViewerTest, HeldUpdatesAreServedTogether) {
    sendScene();
    ASSERT_TRUE(waitForLevel());
    liveController->holdUpdates = true;
    const UInt64 before = ApiRenderEngine::getCurrentChangeLevel();
    cube->SetRelPos({0, 50, 0});
    EventAdd();
    bench::runFor(500);
    EXPECT_EQ(ApiRenderEngine::getCurrentChangeLevel(), before);
    liveController->holdUpdates = false;
    EventAdd();
    EXPECT_TRUE(bench::waitUntil([&] { return ApiRenderEngine::getCurrentChangeLevel() > before; }));
}

TEST_F(LiveViewerTest, StoredImagesAreComparedAndRemoved) {
    sendScene();
    ASSERT_TRUE(waitForLevel());
    const BaseContainer message;
    for (Int32 i = 0; i < 3; ++i) renderDlg->commandDispatch(viewerCommand::storeBuffer, message);
    EXPECT_EQ(imageManager->count(), 3);
    EXPECT_EQ(viewerState.selectedBufferIndex, 2);
    EXPECT_TRUE(viewerState.abCompareOn);
    renderDlg->commandDispatch(viewerCommand::removeBuffer, message);
    EXPECT_EQ(viewerState.selectedBufferIndex, 1);
    bench::closeWindow(*renderDlg);
    bench::settle();
    CallCommand(1029499);
    EXPECT_EQ(viewerState.selectedBufferIndex, 1); // they outlive the viewer
    renderDlg->commandDispatch(viewerCommand::removeAllBuffers, message);
    EXPECT_EQ(imageManager->count(), 0);
    EXPECT_EQ(viewerState.selectedBufferIndex, -1);
}

static Int32 measureBrightness(RenderView& view, const std::string& file, Int32 x, Int32 y) {
    AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    Int32 red = 0, green = 0, blue = 0;
    EXPECT_TRUE(bench::savePicture(view, file) && picture->Init(Filename(file)) == imageResult::IMAGERESULT_OK);
    picture->GetPixel(x, y, red, green, blue);
    return red + green + blue;
}

// The stored image lies right of the split, at every zoom and size.
TEST_F(LiveViewerTest, AStoredImageLiesBesideThePresentOne) {
    cube->SetRelScale({4, 4, 4}); // it fills the image
    EventAdd();
    liveSettings->setByName("DL", "maxsamples", false, 64);
    sendScene();
    ASSERT_TRUE(bench::waitUntil([] { return liveController->renderState == stateFinished; }));
    RenderView& view = renderDlg->view;
    const Int32 x = view.GetWidth() / 2, y = view.GetHeight() / 2;
    const auto brightness = [&](Int32 at) { return measureBrightness(view, home.path + "/view.png", at, y); };
    renderDlg->commandDispatch(viewerCommand::storeBuffer, BaseContainer());
    const Int32 stored = brightness(x + 8);
    cube->SetRelPos({10000, 0, 0});
    EventAdd();
    ASSERT_TRUE(bench::waitUntil([&] { return std::abs(brightness(x - 8) - stored) > 60; }));
    for (const Int32 steps : {0, 3}) {
        bench::wheel(view, {x, y}, steps);
        EXPECT_GT(std::abs(brightness(x - 8) - stored), 60) << steps;
        EXPECT_LT(std::abs(brightness(x + 8) - stored), 60) << steps;
    }
    BaseContainer& settings = *document->GetActiveRenderData()->GetDataInstance(); // an image twice as large
    settings.SetFloat(renderDataParam::width, 160);
    settings.SetFloat(renderDataParam::height, 120);
    ASSERT_TRUE(bench::waitUntil([&] { return view.displayBitmap->GetBw() == 160; }));
    EXPECT_GT(std::abs(brightness(x - 8) - stored), 60);
    EXPECT_LT(std::abs(brightness(x + 8) - stored), 60);
}

TEST_F(LiveViewerTest, AStoredImageShowsItsOpacityWhenThePresentOneDoes) {
    constexpr Int32 kColor = 4, kAlpha = 5, kWhite = 3 * 255;
    cube->SetRelScale({4, 4, 4}); // it fills the image
    EventAdd();
    sendScene();
    ASSERT_TRUE(waitForLevel());
    renderDlg->commandDispatch(viewerCommand::storeBuffer, BaseContainer());
    const auto brightness = [&] {
        RenderView& view = renderDlg->view;
        return measureBrightness(view, home.path + "/view.png", view.GetWidth() / 2 + 8, view.GetHeight() / 2);
    };
    const Int32 color = brightness();
    ASSERT_LT(color, kWhite);
    const auto becomes = [&](Int32 wanted) { return bench::waitUntil([&] { return brightness() == wanted; }); };
    SpecialEventAdd(privateMessage::renderMode, kAlpha);
    EXPECT_TRUE(becomes(kWhite));
    SpecialEventAdd(privateMessage::renderMode, kColor);
    EXPECT_TRUE(becomes(color));
}

// Views answer to bright light themselves: the response is theirs, and the exposure stays the artist's.
TEST_F(LiveViewerTest, AViewOfTheColorConfigurationFollowsTheExposure) {
    setenv("OCIO", writeOcioConfig(home.path).c_str(), true);
    liveSettings->colorSpace = Lumora::namedColorSpace::ocio;
    liveSettings->setOcioViewLook("Screen: Film", {}, false);
    cube->SetRelScale({4, 4, 4}); // it fills the image
    EventAdd();
    liveSettings->setByName("DL", "maxsamples", false, 4);
    sendScene();
    ASSERT_TRUE(bench::waitUntil([] { return liveController->renderState == stateFinished; }));
    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    const auto brightness = [&] {
        Int32 color[3] = {};
        EXPECT_TRUE(copyRenderToBitmap(image.get()));
        image->GetPixel(40, 30, color[0], color[1], color[2]);
        return color[1];
    };
    const Int32 before = brightness();
    ASSERT_GT(before, 40);
    liveSettings->setByName("Ci", "response", true, 400);
    liveSettings->setByName("Ci", "exposure", true, 0.5);
    ApiUpdate("test");
    ASSERT_TRUE(waitForLevel());
    EXPECT_NEAR(brightness(), before / 2, 1);
}

// The fourth number of a mask is no opacity.
TEST_F(LiveViewerTest, AStoredMaskLooksAsThePresentOne) {
    constexpr Int32 kRenderPasses = 3280;
    BaseVideoPost* videoPost = BaseVideoPost::Alloc(pluginId::VPrenderer);
    document->GetActiveRenderData()->InsertVideoPost(videoPost);
    videoPost->SetParameter(kRenderPasses, true);
    addRenderAov(videoPost, Lumora::NodeType::cryptomatteAov);
    sendScene();
    setDisplayPass(Lumora::renderPass::cryptoMaterialNode, Lumora::Pin::none);
    const AutoFree<BaseBitmap> present(BaseBitmap::Alloc()), stored(BaseBitmap::Alloc());
    ASSERT_TRUE(waitForLevel() && copyRenderToBitmap(present.get()));
    renderDlg->commandDispatch(viewerCommand::storeBuffer, BaseContainer());
    ASSERT_TRUE(showStoredImage(*imageManager->get(0), Lumora::renderPass::cryptoMaterialNode, stored.get()));
    for (Int32 x = 0; x < present->GetBw(); ++x) {
        Int32 here[3], there[3];
        present->GetPixel(x, 30, here[0], here[1], here[2]);
        stored->GetPixel(x, 30, there[0], there[1], there[2]);
        EXPECT_TRUE(std::ranges::equal(here, there)) << x << ": " << here[0] << " " << there[0];
    }
}

TEST_F(LiveViewerTest, AStoredImageOfAnotherSizeHasTheWholeBackgroundBehindIt) {
    addGreenBackground(*document);
    liveSettings->setByName("DL", "alphachan", true, 1);
    sendScene();
    ASSERT_TRUE(waitForLevel());
    renderDlg->commandDispatch(viewerCommand::storeBuffer, BaseContainer());
    BaseContainer& settings = *document->GetActiveRenderData()->GetDataInstance();
    settings.SetFloat(renderDataParam::width, 40);
    settings.SetFloat(renderDataParam::height, 30);
    EventAdd();
    ASSERT_TRUE(bench::waitUntil([] { return renderDlg->view.displayBitmap->GetBw() == 40; }));
    bench::settle();
    const AutoFree<BaseBitmap> stored(BaseBitmap::Alloc());
    ASSERT_TRUE(showStoredImage(*imageManager->get(0), Lumora::renderPass::beauty, stored.get()));
    for (const auto& [x, y] : {std::pair{2, 2}, {77, 2}, {77, 57}}) {
        Int32 red = 0, green = 0, blue = 0;
        stored->GetPixel(x, y, red, green, blue);
        EXPECT_GT(green, 200) << x << "," << y;
    }
}

TEST_F(LiveViewerTest, ARegionIsDrawnWithTheMouse) {
    sendScene();
    ASSERT_TRUE(waitForLevel());
    ASSERT_TRUE(bench::press(*renderDlg, viewerCommand::renderRegion));
    RenderView& view = renderDlg->view;
    const Int32 x = view.GetWidth() / 2, y = view.GetHeight() / 2;
    EXPECT_TRUE(bench::drag(view, {{x + 20, y + 10}, {x, y}, {x - 20, y - 10}}));
    Bool isOn = false;
    Lumora::UInt2 from, to;
    std::uint32_t feather = 0;
    ApiRenderEngine::getRenderRegion(isOn, from, to, feather);
    EXPECT_TRUE(isOn);
    const BLPoint start = view.viewToImage(x - 20, y - 10);
    EXPECT_EQ((std::array{from.x, from.y, to.x - from.x, to.y - from.y}),
              (std::array{UInt32(start.x), UInt32(start.y), 40u, 20u}));
    // For final frames that are set up later.
    EXPECT_DOUBLE_EQ(regions->borders.left, Float(from.x) / imageSize->getWidth());

    // It stays on what it was drawn on.
    BaseContainer& settings = *document->GetActiveRenderData()->GetDataInstance();
    settings.SetFloat(renderDataParam::width, 160);
    settings.SetFloat(renderDataParam::height, 140);
    ASSERT_TRUE(bench::waitUntil([] { return imageSize->getHeight() == 140; }));
    ApiRenderEngine::getRenderRegion(isOn, from, to, feather);
    EXPECT_TRUE(isOn);
    EXPECT_EQ((std::array{from.x, from.y, to.x, to.y}),
              (std::array{2 * UInt32(start.x), 2 * UInt32(start.y) + 10, 2 * UInt32(start.x) + 80,
                          2 * UInt32(start.y) + 50}));

    sendScene();
    EXPECT_TRUE(isPressed(viewerCommand::renderRegion));
    BaseDocument* other = BaseDocument::Alloc(); // the former one would show around the region
    InsertDocument(other);
    SetActiveDocument(other);
    sendScene();
    EXPECT_FALSE(isPressed(viewerCommand::renderRegion));
    ApiRenderEngine::getRenderRegion(isOn, from, to, feather);
    EXPECT_FALSE(isOn);
}

TEST_F(LiveViewerTest, AFinishedImageSaysThatItIsOfAnotherDocument) {
    liveSettings->setByCode({}, fourCC("LCKR"), false, 0); // as in the other one: the toolbar stays as it is
    liveSettings->setByName("DL", "maxsamples", false, 1);
    pluginPrefs->renderStats = false; // measured times would stand there too
    sendScene();
    ASSERT_TRUE(
        bench::waitUntil([] { return liveController->renderState == stateFinished && !renderDlg->redrawPending; }));
    const auto look = [&] {
        bench::settle();
        const std::string file = home.path + "/view.png";
        const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
        EXPECT_TRUE(bench::savePicture(renderDlg->view, file));
        EXPECT_EQ(picture->Init(Filename(file)), imageResult::IMAGERESULT_OK);
        constexpr Int32 kLineHeight = 16;
        std::vector<Int32> corner;
        for (Int32 x = picture->GetBw() / 2; x < picture->GetBw(); ++x)
            for (Int32 y = 0; y < kLineHeight; ++y) {
                Int32 red = 0, green = 0, blue = 0;
                picture->GetPixel(x, y, red, green, blue);
                corner.push_back(red + green + blue);
            }
        return corner;
    };
    const std::vector<Int32> own = look();
    BaseDocument* other = BaseDocument::Alloc();
    InsertDocument(other);
    SetActiveDocument(other);
    EXPECT_NE(look(), own);
    SetActiveDocument(document);
    EXPECT_EQ(look(), own);
}

TEST_F(LiveViewerTest, ImagesDroppedOnMaterialsOfTheHostShow) {
    using namespace standardParam;
    BaseMaterial* plain = BaseMaterial::Alloc(materialType::standardMaterial);
    document->InsertMaterial(plain);
    static_cast<TextureTag*>(cube->MakeTag(tagType::texture))->SetMaterial(plain);
    sendScene();
    ASSERT_TRUE(waitForLevel());
    constexpr Int32 kAssignDiffuse = 900011, kAssignOpacity = 900012;
    for (const auto& [choice, channel, link] : {std::tuple(kAssignDiffuse, materialChannel::color, colorLink),
                                                {kAssignOpacity, materialChannel::alpha, alphaLink}}) {
        plain->SetChannelState(channel, false);
        RenderView& view = renderDlg->view;
        answerPopup(choice);
        ASSERT_TRUE(bench::dropFile(view, {view.GetWidth() / 2, view.GetHeight() / 2}, Filename("image.png")));
        EXPECT_TRUE(getPrmLink(plain, link) && plain->GetChannelState(channel)) << choice;
        ASSERT_TRUE(document->DoUndo());
        EXPECT_FALSE(getPrmLink(plain, link) || plain->GetChannelState(channel)) << choice;
    }
}

TEST_F(LiveViewerTest, ImagesDroppedOnAStandardSurfaceLeaveItsColor) {
    using namespace nodes::standardSurface;
    BaseMaterial* surface = BaseMaterial::Alloc(pluginId::StandardSurface);
    document->InsertMaterial(surface);
    static_cast<TextureTag*>(cube->MakeTag(tagType::texture))->SetMaterial(surface);
    sendScene();
    ASSERT_TRUE(waitForLevel());
    const Vector color = getPrmVector(surface, baseColor, {});
    constexpr Int32 kAssignDiffuse = 900011;
    RenderView& view = renderDlg->view;
    answerPopup(kAssignDiffuse);
    ASSERT_TRUE(bench::dropFile(view, {view.GetWidth() / 2, view.GetHeight() / 2}, Filename("image.png")));
    EXPECT_TRUE(getPrmLink(surface, baseColorLink));
    EXPECT_EQ(getPrmVector(surface, baseColor, {}), color);
}

TEST_F(LiveViewerTest, ImagesAreDroppedOnWhatTheViewerShows) {
    sendScene();
    ASSERT_TRUE(waitForLevel());
    RenderView& view = renderDlg->view;
    const auto middle = [&] { return bench::Point{view.GetWidth() / 2, view.GetHeight() / 2}; }; // texts may move it
    const auto drop = [&](Int32 choice, const char* file) {
        answerPopup(choice);
        return bench::dropFile(view, middle(), Filename(file));
    };
    const auto textureOf = [](BaseList2D* owner, Int32 link) {
        const BaseList2D* image = owner ? getPrmLink(owner, link) : nullptr;
        return image ? getPrmString(image, nodes::imageTexture::fileText) : String();
    };

    ASSERT_TRUE(drop(900010, "first.png")); // a new material
    const auto* tag = static_cast<const TextureTag*>(cube->GetTag(tagType::texture));
    ASSERT_TRUE(tag && tag->GetMaterial());
    EXPECT_EQ(textureOf(tag->GetMaterial(), nodes::universalMaterial::albedoLink), String("first.png"));

    ASSERT_TRUE(bench::waitUntil([&] {
        const BLPoint shown = view.viewToImage(middle().x, middle().y);
        return pickMaterial(2, shown.x, shown.y) == tag->GetMaterial();
    }));
    document->SetDocumentPath(Filename(home.path));
    ASSERT_TRUE(GeFCreateDir(Filename(home.path) + "tex"));
    const std::string besideScene = home.path + "/tex/third.png", elsewhere = "/elsewhere/second.png";
    std::ofstream(besideScene) << "an image";
    for (const auto& [file, stored] :
         {std::pair(elsewhere, elsewhere), std::pair(besideScene, std::string("third.png"))}) {
        ASSERT_TRUE(drop(900012, file.c_str())); // its opacity
        EXPECT_EQ(textureOf(tag->GetMaterial(), nodes::universalMaterial::opacityLink), String(stored));
    }
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(textureOf(tag->GetMaterial(), nodes::universalMaterial::opacityLink), String(elsewhere));
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(textureOf(tag->GetMaterial(), nodes::universalMaterial::opacityLink), String());

    ASSERT_TRUE(drop(900007, "sky.exr")); // the light around the scene
    BaseObject* sky = findObjectOfType(objectType::sky);
    ASSERT_TRUE(sky);
    EXPECT_EQ(textureOf(sky->GetTag(pluginId::LumoraEnvironmentTag), nodes::environmentTagParam::texture),
              String("sky.exr"));

    auto* other = BaseDocument::Alloc(); // the user looks at it, the viewer goes on showing the first
    InsertDocument(other);
    SetActiveDocument(other);
    EventAdd();
    bench::settle();
    ASSERT_TRUE(bench::dropFile(view, middle(), Filename("smoke.vdb")));
    EXPECT_TRUE(findObjectOfType(pluginId::VolumeObject, document));
    EXPECT_EQ(other->GetFirstObject(), nullptr);
}

TEST_F(LiveViewerTest, TheImageIsSavedFromTimeToTime) {
    pluginPrefs->autoBackup = true;
    pluginPrefs->backupSeconds = 60;
    liveSettings->setByName("DL", "maxsamples", false, 1'000'000); // it renders all the time
    sendScene();
    ASSERT_TRUE(waitForLevel());
    renderDlg->redrawView(); // the clock starts with the first image that is shown
    const std::filesystem::path saved = std::filesystem::path(home.path) / "backup.png";
    const auto lookAfter = [&](Float64 milliseconds) {
        advanceClock(milliseconds);
        renderDlg->redrawView();
    };
    lookAfter(61000); // never saved, the document has no folder
    EXPECT_TRUE(std::ranges::any_of(statusTexts(),
                                    [](const String& text) { return text.Contains("backup.png has been failed"); }));
    document->SetDocumentPath(Filename(home.path));
    lookAfter(30000);
    EXPECT_FALSE(exists(saved));
    lookAfter(31000);
    EXPECT_TRUE(exists(saved));
    remove(saved);
    pluginPrefs->autoBackup = false;
    lookAfter(61000);
    EXPECT_FALSE(exists(saved));
}

TEST_F(LiveViewerTest, MenusAndToolbarTellTheSameWhoeverSwitches) {
    constexpr Int32 kHoldUpdates = 1056716; // a command of the host's menus
    CallCommand(kHoldUpdates);
    bench::settle();
    EXPECT_TRUE(bench::findMenuEntry(*renderDlg, viewerCommand::holdUpdates).checked);
    EXPECT_FALSE(bench::findMenuEntry(*renderDlg, viewerCommand::optionCheckCamera).enabled);
    EXPECT_FALSE(isPressed(viewerCommand::checkCamera));
    CallCommand(kHoldUpdates);
    bench::settle();
    EXPECT_TRUE(isPressed(viewerCommand::checkCamera));

    ASSERT_TRUE(bench::chooseMenu(*renderDlg, viewerCommand::showIcons));
    const Int32 whole = renderDlg->view.GetHeight();
    ASSERT_TRUE(bench::chooseMenu(*renderDlg, viewerCommand::showIcons));
    EXPECT_LT(renderDlg->view.GetHeight(), whole); // the toolbar is there again
    ASSERT_TRUE(bench::chooseMenu(*renderDlg, viewerCommand::showMenu));
    EXPECT_FALSE(bench::chooseMenu(*renderDlg, viewerCommand::saveImage));
    ASSERT_TRUE(bench::chooseMenu(*renderDlg, viewerCommand::showMenu));
    EXPECT_TRUE(bench::findMenuEntry(*renderDlg, viewerCommand::saveImage).exists);
}

TEST_F(LiveViewerTest, AllOfTheToolbarIsInReachInANarrowWindow) {
    constexpr Int32 kAll[] = {viewerCommand::sendScene,      viewerCommand::pickMaterial,   viewerCommand::display,
                              viewerCommand::kernel,         viewerCommand::viewScale,      viewerCommand::buffers,
                              viewerCommand::checkMaterials, viewerCommand::resolutionScale};
    ASSERT_TRUE(openToolbarDialog());
    for (GeDialog* window : {static_cast<GeDialog*>(renderDlg.get()), static_cast<GeDialog*>(toolbarDlg.get())})
        for (const Int32 width : {640, 300, 1600}) {
            ASSERT_TRUE(bench::resizeWindow(*window, width, 400));
            bench::settle();
            ASSERT_TRUE(bench::press(*renderDlg, viewerCommand::lockResolution)); // brings or takes a field
            bench::settle();
            for (const Int32 gadget : kAll) EXPECT_LT(window->GetGadgetLeft(gadget), width - 30) << gadget;
            for (const DropDownArea* area : {&renderDlg->displayArea, &renderDlg->kernelArea})
                EXPECT_GE(area->GetHeight(), 20);
        }
    const Int32 wide = renderDlg->view.GetHeight();
    bench::resizeWindow(*renderDlg, 640, 400);
    bench::settle();
    EXPECT_LT(renderDlg->view.GetHeight(), wide); // below two lines instead of one
}

TEST_F(LiveViewerTest, FieldsOfTheToolbarComeAndGo) {
    using namespace viewerCommand;
    const Int32 height = renderDlg->view.GetHeight();
    const auto expectFields = [&](Bool resolution, Bool zoom, Bool images) {
        bench::settle();
        EXPECT_EQ(bench::look(*renderDlg, resolutionScaleGroup).shown, resolution);
        EXPECT_EQ(bench::look(*renderDlg, viewScaleGroup).shown, zoom);
        EXPECT_EQ(bench::look(*renderDlg, buffers).shown, images);
    };
    updateViewerToolbar(renderDlg.get());
    expectFields(true, true, false);
    for (const auto& [typed, zoom] : {std::pair(6.0, 4.0), {0.01, 0.02}, {1.5, 1.5}}) {
        ASSERT_TRUE(bench::enter(*renderDlg, viewScale, typed));
        EXPECT_FLOAT_EQ(liveSettings->viewZoom, Float32(zoom));
    }
    ASSERT_TRUE(bench::press(*renderDlg, lockResolution));
    expectFields(false, true, false);
    ASSERT_TRUE(bench::enter(*renderDlg, viewScale, 1.0));
    expectFields(false, false, false);
    EXPECT_EQ(renderDlg->view.GetHeight(), height); // else the image would begin anew
    sendScene();
    ASSERT_TRUE(waitForLevel());
    ASSERT_TRUE(bench::chooseMenu(*renderDlg, storeBuffer));
    expectFields(false, false, true);
    EXPECT_EQ(renderDlg->view.GetHeight(), height);
}

TEST_F(LiveViewerTest, TheWholeScreenShowsTheImageAndLeadsBack) {
    ASSERT_TRUE(bench::chooseMenu(*renderDlg, viewerCommand::fullScreen));
    bench::settle();
    ASSERT_TRUE(openRenderDialog());
    Int32 left = 0, top = 0, right = 0, bottom = 0;
    GetScreenSize(left, top, right, bottom);
    EXPECT_GT(renderDlg->view.GetHeight(), bottom - top - 20);
    EXPECT_GT(renderDlg->view.GetWidth(), right - left - 20);
    ASSERT_TRUE(toolbarDlg && toolbarDlg->IsOpen());
    ASSERT_TRUE(bench::chooseMenu(*toolbarDlg, viewerCommand::fullScreen));
    bench::settle();
    ASSERT_TRUE(openRenderDialog());
    EXPECT_TRUE(bench::findMenuEntry(*renderDlg, viewerCommand::fullScreen).exists);
}

TEST_F(LiveViewerTest, TheHostsViewShowsTheRenderAndWhatChanged) {
    sendScene();
    ASSERT_TRUE(waitForLevel());
    ASSERT_TRUE(bench::chooseMenu(*renderDlg, viewerCommand::viewportRendering));
    cube->SetRelPos({30, 0, 0});
    EventAdd();
    const auto isTold = [&](const char* text) {
        logMask |= LOG_GEO; // with it the view tells what an update changed
        DrawViews(drawFlag::redrawAll);
        return std::ranges::any_of(drawnCalls(document),
                                   [&](const DrawnCall& call) { return call.text.Contains(text); });
    };
    EXPECT_TRUE(bench::waitUntil([&] { return isTold("Update[G]:"); }));
    EXPECT_TRUE(isTold("Spp/maxspp:"));
    const ViewFrame frame = document->GetActiveBaseDraw()->GetSafeFrame();
    EXPECT_TRUE(bench::waitUntil([&] {
        DrawViews(drawFlag::redrawAll);
        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        return copyRenderToBitmap(image.get()) && image->GetBw() == frame.right - frame.left;
    }));

    liveSettings->setByCode({}, fourCC("LCKR"), false, 0);
    ASSERT_TRUE(bench::chooseMenu(*renderDlg, viewerCommand::viewportRendering));
    const RenderView& image = renderDlg->view;
    EXPECT_EQ(std::pair(imageSize->getWidth(), imageSize->getHeight()), std::pair(image.GetWidth(), image.GetHeight()));
}

// Sends may run on other threads.
TEST_F(LiveViewerTest, AnyThreadTellsHowFarItIs) {
    RenderDialog viewer;
    std::thread([&] {
        viewer.setExportProgress("Creating geometry....", true);
        viewer.setStatusText("Convert mat:Oak");
    }).join();
    EXPECT_EQ(viewer.view.progress.getLine(), String("Creating geometry....  Convert mat:Oak"));
    EXPECT_TRUE(viewer.view.progress.isBusy());
}

// Of the toolbar, or of a viewer that a script opens anew.
TEST_F(LiveViewerTest, OneThatOpensDuringARenderShowsItsEnd) {
    liveSettings->setByName("DL", "maxsamples", false, 200);
    sendScene();
    ASSERT_EQ(liveController->renderState, stateRendering);
    renderDlg->Close();
    SpecialEventAdd(privateMessage::viewerClosed);
    CallCommand(kWindowPlugin);
    EXPECT_TRUE(bench::waitUntil([] { return liveController->renderState == stateFinished; }));
}

TEST_F(LiveViewerTest, LayoutsBringTheWindowsBack) {
    bench::closeWindow(*renderDlg);
    bench::settle();
    EXPECT_TRUE(bench::restoreWindow(1029499, {.subId = 11999, .x = 10, .y = 10, .width = 300, .height = 200}));
    ASSERT_TRUE(renderDlg && renderDlg->IsOpen());
    EXPECT_LE(renderDlg->view.GetWidth(), 300);
    EXPECT_TRUE(bench::restoreWindow(1029499, {.subId = 11992}));
    EXPECT_TRUE(toolbarDlg && toolbarDlg->IsOpen());

    bench::closeWindow(*renderDlg); // beside the toolbar it shows the same
    bench::settle();
    EXPECT_TRUE(bench::restoreWindow(1029499, {.subId = 11999}));
    ASSERT_TRUE(renderDlg && renderDlg->IsOpen());
    EXPECT_TRUE(isPressed(viewerCommand::checkCamera));

    liveSettings->setByName("DL", "maxsamples", false, 1'000'000);
    sendScene();
    const auto samples = [] { return ApiRenderEngine::getRenderResultStatistics().beautySamples; };
    EXPECT_TRUE(bench::restoreWindow(1029499, {.subId = 11992})); // again, while the viewer renders
    const auto before = samples();
    EXPECT_TRUE(bench::waitUntil([&] { return samples() > before + 2; }));
}
