// The live render from its start to its end, as messages of windows and other plug-ins drive it.
#include "catalogues/pluginIds.h"
#include "core/commandIds.h"
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineContent.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/undo.h"
#include "lumora.h"
#include "platform/engine/testing.h"
#include "settings/settings.h"
#include "tests/support/background.h"
#include "tests/support/host.h"
#include "tests/support/renderData.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"

#include <functional>
#include <thread>

using Lumora::ApiNode, Lumora::ApiRenderEngine, Lumora::Pin;

namespace {

class LiveControlTest : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        document = BaseDocument::Alloc();
        BaseObject* cube = BaseObject::Alloc(objectType::cube);
        cube->SetName("cube");
        document->InsertObject(cube);
        InsertDocument(document);
        SetActiveDocument(document);
        bench::settle();
    }
    lumoraLive& live() const { return *liveController; }

    static void send(Int32 message, UInt64 first = 0, UInt64 second = 0) {
        SpecialEventAdd(message, first, second);
        bench::settle();
    }
    void start() {
        send(privateMessage::startEngine);
        ASSERT_TRUE(engineStarted);
        send(privateMessage::startRender, 1, 1);
        ASSERT_EQ(live().renderState, stateRendering);
        send(privateMessage::viewerSized, 40, 30);
    }
    // The engine's image once it has this size.
    AutoFree<BaseBitmap> waitForImage(Int32 width, Int32 height) {
        AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        EXPECT_TRUE(bench::waitUntil(
            [&] { return copyRenderToBitmap(image.get()) && image->GetBw() == width && image->GetBh() == height; }));
        return image;
    }
    static void broadcast(Int32 command, const GeData& first = {}, const GeData& second = {}) {
        BaseContainer message;
        message.SetInt32(11, command);
        message.SetData(12, first);
        message.SetData(13, second);
        liveController->processPrivateMessage(message);
        bench::settle();
    }

    BaseDocument* document = nullptr;
};

} // namespace

TEST_F(LiveControlTest, TheCommandStartsTheEngineToo) {
    const auto hasWarning = [&] { // in red
        const std::string file = home.path + "/view.png";
        const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
        EXPECT_TRUE(bench::savePicture(renderDlg->view, file));
        EXPECT_EQ(picture->Init(Filename(file)), imageResult::IMAGERESULT_OK);
        Int32 count = 0, red = 0, green = 0, blue = 0;
        for (Int32 y = 0; y < picture->GetBh(); ++y)
            for (Int32 x = 0; x < picture->GetBw(); ++x) {
                picture->GetPixel(x, y, red, green, blue);
                count += red > 230 && green < 120 && blue < 90;
            }
        return count > 100;
    };
    activityEnded = true; // so it does not start
    CallCommand(commandId::startRender);
    bench::settle();
    ASSERT_TRUE(renderDlg && renderDlg->IsOpen());
    EXPECT_TRUE(hasWarning());

    activityEnded = false;
    CallCommand(commandId::startRender);
    bench::settle();
    EXPECT_EQ(live().renderState, stateRendering);
    EXPECT_FALSE(hasWarning());
}

TEST_F(LiveControlTest, TheFirstViewerIsAsWideAsThePictureOfTheDocument) {
    addRenderData(document, 700, 350);
    CallCommand(commandId::startRender);
    bench::settle();
    ASSERT_TRUE(renderDlg && renderDlg->IsOpen());
    waitForImage(700, 350);
}

TEST_F(LiveControlTest, StartsPausesStopsAndEmptiesTheProject) {
    send(privateMessage::startEngine);
    for (const Bool pause : {true, false}) live().PauseRender(pause);
    EXPECT_EQ(live().getRenderState(), stateReady); // nothing to go on with
    start();
    waitForImage(40, 30);
    Lumora::ApiNodeArray meshes;
    Lumora::ApiProjectManager::rootNodeGraph()->findNodes(Lumora::NodeType::mesh, meshes, true);
    EXPECT_EQ(meshes.size(), 1u);

    live().PauseRender(true);
    EXPECT_EQ(live().renderState, stateIdle);
    live().PauseRender(false);
    EXPECT_EQ(live().renderState, stateRendering);
    live().StopRender();
    EXPECT_EQ(live().renderState, stateIdle);
    send(privateMessage::restartRender);
    EXPECT_EQ(live().renderState, stateRendering);

    live().StopAndResetRender();
    EXPECT_EQ(live().renderState, stateClosed);
    Lumora::ApiProjectManager::rootNodeGraph()->findNodes(Lumora::NodeType::mesh, meshes, true);
    EXPECT_EQ(meshes.size(), 0u);

    start(); // and begins anew
    waitForImage(40, 30);
}

TEST_F(LiveControlTest, OtherPluginsDriveTheRender) {
    static Int32 images, state;
    images = state = 0;
    const ExternalCallback callback = [](Int32 message, BaseContainer* data) {
        if (message == 2) state = data->GetInt32(1);
        if (message == 1) ++images;
    };
    const auto pointer = [&] {
        BaseContainer message;
        message.SetPointer(0, reinterpret_cast<void*>(callback));
        return message.GetData(0);
    }();
    start();
    broadcast(100, GeData(64), GeData(48));
    EXPECT_EQ(std::pair(imageSize->getWidth(), imageSize->getHeight()), std::pair(64, 48));
    broadcast(108, pointer);
    EXPECT_EQ(state, stateRendering);

    requestApiUpdate("test");
    waitForImage(64, 48);
    broadcast(104, pointer);
    EXPECT_TRUE(bench::waitUntil([&] { return sendImageToCallback() && images > 0; }));
    broadcast(104);
    broadcast(103);
    EXPECT_EQ(live().renderState, stateIdle);
    broadcast(102);
    EXPECT_EQ(live().renderState, stateRendering);

    CallCommand(1029499);
    bench::settle();
    ASSERT_TRUE(renderDlg);
    live().PauseRender(true);
    EXPECT_EQ(bench::look(*renderDlg, RenderDialog::stateText).text, " [IDLE] "); // at once
    live().PauseRender(false);
    broadcast(107);
    EXPECT_FALSE(renderDlg);
    EXPECT_EQ(live().renderState, stateClosed);
    EXPECT_EQ(ApiRenderEngine::getRenderTargetNode(), nullptr); // and nothing renders without a window
}

TEST_F(LiveControlTest, AFullLogMaskTracesTheRender) {
    start();
    clearConsole();
    logMask = 0xffff;
    document->FindSceneHook(1030798)->Message(nodeMessage::MSG_UPDATE, document);
    send(privateMessage::startRender, 1, 1);
    for (const char* trace : {"Start Render:", "Message type:"})
        EXPECT_TRUE(std::ranges::any_of(consoleLines(), [&](const String& line) { return line.StartsWith(trace); }))
            << trace;
}

TEST_F(LiveControlTest, AfterAnExportTheRenderGoesOn) {
    start();
    answerFile(GeGetC4DPath(hostFolder::preferencesFolder) + "room.ivex");
    exportStandaloneScene("ivex");
    EXPECT_EQ(live().renderState, stateRendering);
    EXPECT_TRUE(
        bench::waitUntil([] { return !Lumora::ApiRenderEngine::getRenderResultStatistics().passes.empty(); }, 20000));
    document->InsertObject(BaseObject::Alloc(objectType::sphere));
    EventAdd();
    EXPECT_TRUE(bench::waitUntil([] {
        Lumora::ApiNodeArray meshes;
        Lumora::ApiProjectManager::rootNodeGraph()->findNodes(Lumora::NodeType::mesh, meshes, true);
        return meshes.size() == 2;
    }));
}

TEST_F(LiveControlTest, SettingsFollowTheDocument) {
    start();
    liveSettings->setKernelType(2);
    liveSettings->writeToDoc(allParts);
    BaseDocument* other = BaseDocument::Alloc();
    InsertDocument(other);
    SetActiveDocument(other);
    bench::settle();
    EXPECT_EQ(liveSettings->getDoc(), other);
    EXPECT_NE(liveSettings->kernelType, 2);
    SetActiveDocument(document);
    bench::settle();
    EXPECT_EQ(liveSettings->getDoc(), document);
    EXPECT_EQ(liveSettings->kernelType, 2);
}

TEST_F(LiveControlTest, CopiedAndResetSettingsLeaveThePassesAsTheyAre) {
    constexpr Int32 kPassesOn = 3280, kSamples = 3003;
    BaseVideoPost* videoPost = addRenderer(document);
    start();
    send(privateMessage::copySettings);
    videoPost->SetParameter(kPassesOn, true);
    liveSettings->setByName("DL", "maxsamples", false, 77);
    send(privateMessage::settingsToVideoPost);
    EXPECT_EQ(videoPost->GetDataInstance()->GetInt32(kSamples), 77);
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(videoPost->GetDataInstance()->GetInt32(kSamples), 128);
    for (const Int32 message :
         {privateMessage::settingsToVideoPost, privateMessage::pasteSettings, privateMessage::resetSettings}) {
        send(message);
        EXPECT_TRUE(videoPost->GetDataInstance()->GetBool(kPassesOn)) << message;
        EXPECT_TRUE(bench::waitUntil([] { return liveSettings->pass.enabled; }, 9000)) << message;
        EXPECT_EQ(liveSettings->DL.maxSamples == 77, message == privateMessage::settingsToVideoPost);
    }
}

// Of a script: whether a viewer was ever open or not. It holds until the user decides.
TEST_F(LiveControlTest, ASizeThatAScriptAskedForShowsAtOnceAndStays) {
    constexpr Int32 kSetSize = 100, kStart = 101;
    addRenderData(document, 80, 60);
    send(privateMessage::startEngine);
    broadcast(kSetSize, 64, 36);
    broadcast(kStart);
    bench::settle();
    EXPECT_TRUE(waitForImage(64, 36));
    renderDlg->Close();
    send(privateMessage::viewerClosed);
    ASSERT_TRUE(openRenderDialog());
    for (const auto& [width, height] : {std::pair(400, 300), {90, 300}, {90, 0}, {300, 200}}) // before it has its place
        renderDlg->view.Sized(width, height);
    bench::settle();
    EXPECT_EQ(imageSize->getImageSize(), (Lumora::Int2{64, 36}));
    send(privateMessage::startRender, 0, 1);
    EXPECT_TRUE(waitForImage(64, 36));
    broadcast(kSetSize, 50, 20);
    EXPECT_TRUE(waitForImage(50, 20));

    liveSettings->setByCode({}, fourCC("LCKR"), false, true);
    send(privateMessage::resolutionLock);
    EXPECT_TRUE(waitForImage(80, 60));
    liveSettings->setByCode({}, fourCC("LCKR"), false, false); // as an undo does, which tells nobody
    const Int32 width = Int32(renderDlg->view.GetWidth() * renderDlg->GetPixelRatio());
    ASSERT_NE(width, 80);
    EXPECT_TRUE(bench::waitUntil([&] { return imageSize->getWidth() == width; }));

    broadcast(kSetSize, 50, 20);
    const Int32 height = renderDlg->view.GetHeight();
    ASSERT_TRUE(bench::resizeWindow(*renderDlg, 400, 500)); // by the user
    ASSERT_NE(renderDlg->view.GetHeight(), height);
    bench::settle();
    EXPECT_EQ(imageSize->getWidth(), Int32(renderDlg->view.GetWidth() * renderDlg->GetPixelRatio()));
}

TEST_F(LiveControlTest, AlphaShowsInPlaceOfThePictureBehindTheScene) {
    addGreenBackground(*document);
    start();
    liveSettings->setByName("DL", "alphachan", true, 1);
    send(privateMessage::engineUpdate);
    EXPECT_TRUE(liveSettings->DL.keepEnvironment); // gives way
    const auto waitForCorner = [&](Bool isGreen) {
        return bench::waitUntil([&] {
            Int32 r = 0, g = 0, b = 0;
            const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
            if (!copyRenderToBitmap(image.get()) || image->GetBw() != 40) return false;
            image->GetPixel(1, 1, r, g, b);
            return isGreen ? g > 200 && r < 50 : r < 10 && g < 10 && b < 10;
        });
    };
    EXPECT_TRUE(waitForCorner(true));
    constexpr UInt64 kColor = 4, kAlpha = 5;
    send(privateMessage::renderMode, kAlpha);
    EXPECT_TRUE(waitForCorner(false));
    send(privateMessage::renderMode, kColor);
    EXPECT_TRUE(waitForCorner(true));
}

TEST_F(LiveControlTest, ViewerListChoosesKernelAndChannel) {
    start();
    const struct {
        UInt64 index;
        Int32 kernel;
        Bool alpha;
    } cases[] = {{1, 2, false}, {7, 0, false}, {4, 2, false}, {5, 2, true}, {0, 1, false}};
    for (const auto& [index, kernel, alpha] : cases) {
        send(privateMessage::renderMode, index);
        EXPECT_EQ(liveSettings->kernelType, kernel) << index;
        EXPECT_EQ(shownPass->asAlpha, alpha) << index;
    }
    live().StopAndResetRender();
    send(privateMessage::renderMode, 1); // for the next send
    EXPECT_EQ(liveSettings->kernelType, 2);
}

// A fact in place of the picture, such as wires: the document and final frames keep their kernel.
TEST_F(LiveControlTest, WhatIsOnlyLookedAtChangesNoKernel) {
    enum : UInt64 { pathTracing = 1, color = 4, depth = 6, wires = 10 };
    constexpr Int32 kKernel = 3001, kBehind = 2999;
    start();
    const auto stored = [&](Int32 id) {
        return document->GetDataInstance()->GetContainer(documentParam::renderSettings).GetInt32(id);
    };
    const auto showsFact = [&] {
        return engineContent->renderTarget->inputNode(Lumora::Pin::kernel)->type() ==
               Lumora::NodeType::infoChannelKernel;
    };
    send(privateMessage::renderMode, pathTracing);
    send(privateMessage::renderMode, depth);
    send(privateMessage::renderMode, wires);
    BaseDocument* other = BaseDocument::Alloc();
    InsertDocument(other);
    const std::function<void()> meanwhile[] = {
        [] {},
        [] { send(privateMessage::refreshToolbars); },
        [] { send(privateMessage::openSettings); },
        [] { send(privateMessage::startRender, 1, 1); },
        [&] {
            for (BaseDocument* next : {other, document}) SetActiveDocument(next), bench::settle();
        },
    };
    for (const auto& happens : meanwhile) {
        happens();
        EXPECT_TRUE(showsFact());
        EXPECT_EQ(liveSettings->kernelType, kernelInfoChannels);
        EXPECT_EQ(stored(kKernel), kernelInfoChannels);
        EXPECT_EQ(stored(kBehind), kernelPathTracing);
    }
    Settings ofFrames;
    BaseDocument* copy = static_cast<BaseDocument*>(document->GetClone());
    ofFrames.setDoc(copy, false);
    ofFrames.readPrmsFrScn(true);
    EXPECT_EQ(ofFrames.kernelType, kernelPathTracing);
    BaseDocument::Free(copy);

    const std::function<void()> ends[] = {
        [] { send(privateMessage::renderMode, color); },
        [&] {
            answerFile(Filename(home.path + "/out.lms"));
            exportStandaloneScene("lms");
        },
    };
    for (const auto& end : ends) {
        send(privateMessage::renderMode, wires);
        ASSERT_TRUE(showsFact());
        end();
        EXPECT_FALSE(showsFact());
        EXPECT_EQ(stored(kKernel), kernelPathTracing);
        EXPECT_EQ(stored(kBehind), -1);
    }
    ASSERT_TRUE(document->DoUndo()); // of the kernel, the only edit
    bench::settle();
    EXPECT_EQ(liveSettings->kernelType, kernelDirectLight);
    EXPECT_FALSE(document->DoUndo());
}

TEST_F(LiveControlTest, AnUndoLeavesTheViewAsItIs) {
    constexpr Int32 kView[] = {3226, 3228, 3229, 3330, 3530, 3001, 2999, 3025};
    start();
    liveSettings->writeToDoc(allParts);
    recordDocument(document);
    liveSettings->setByName("DL", "gimod", true, 3);
    const Int32 edited = liveSettings->DL.giMode;
    const auto values = [&] {
        std::vector<GeData> view;
        const BaseContainer stored = document->GetDataInstance()->GetContainer(documentParam::renderSettings);
        for (const Int32 id : kView) view.push_back(stored.GetData(id));
        BaseContainer inRecord;
        liveSettings->writePrmsBC(inRecord, allParts);
        for (const Int32 id : kView) view.push_back(inRecord.GetData(id));
        return view;
    };
    const std::vector<GeData> before = values();
    for (const auto& [code, value] :
         {std::pair(fourCC("LCKR"), 1.0), std::pair(fourCC("SMPL"), 4.0), std::pair(fourCC("CSCL"), 2.0)})
        liveSettings->setByCode({}, code, false, value);
    liveSettings->bufferType = liveSettings->colorSpace = 0;
    send(privateMessage::renderMode, 10); // wires
    const std::vector<GeData> view = values();
    for (std::size_t i = 0; i < std::size(kView); ++i) EXPECT_NE(view[i], before[i]) << kView[i];
    for (const Bool undo : {true, false}) {
        ASSERT_TRUE(undo ? document->DoUndo() : document->DoRedo());
        bench::settle();
        EXPECT_EQ(liveSettings->DL.giMode == edited, !undo);
        EXPECT_EQ(values(), view);
    }
}

TEST_F(LiveControlTest, RegionsReachTheEngineWhicheverWayTheyWereDrawn) {
    start();
    regions->renderOn = regions->filmOn = true;
    RegionRecord region;
    region.x = 30, region.y = 20, region.width = -20, region.height = -10;
    regions->list = {region};
    EXPECT_TRUE(processRegions(1));
    EXPECT_FALSE(processRegions(1));
    Bool isOn = false;
    Lumora::UInt2 from, to;
    std::uint32_t feather = 0;
    ApiRenderEngine::getRenderRegion(isOn, from, to, feather);
    EXPECT_TRUE(isOn);
    EXPECT_EQ((std::array{from.x, from.y, to.x, to.y}), (std::array{10u, 10u, 30u, 20u}));
}

// Whichever way it goes on, edits and further sends show too.
TEST_F(LiveControlTest, AfterAFailureTheRenderCanGoOn) {
    start();
    const std::function<void()> ways[] = {[] { send(privateMessage::restartRender); },
                                          [&] { live().PauseRender(true), live().PauseRender(false); },
                                          [] { send(privateMessage::startRender, 1, 1); }};
    for (const auto& goOn : ways) {
        SCOPED_TRACE(&goOn - ways);
        waitForImage(imageSize->getWidth(), imageSize->getHeight());
        Lumora::Testing::failNextRender();
        ApiRenderEngine::restartRendering();
        ASSERT_TRUE(bench::waitUntil([&] { return live().renderState == stateIdle; }));
        goOn();
        EXPECT_EQ(live().renderState, stateRendering);
        document->InsertObject(BaseObject::Alloc(objectType::sphere));
        EventAdd();
        EXPECT_TRUE(bench::waitUntil([&] { return copyRenderToBitmap(AutoFree(BaseBitmap::Alloc()).get()); }));
    }
}

// Previews and final frames look at the devices while others switch them off and on.
TEST_F(LiveControlTest, TheChoiceOfDevicesOutlivesAllWhoUseThem) {
    constexpr Int32 kTurns = 200;
    start();
    DeviceManager& devices = *deviceManager;
    const DeviceManager::Flags chosen = devices.renderFlags;
    std::atomic<Bool> isOver = false;
    std::thread reader([&] {
        while (!isOver) devices.readDeviceSettings();
    });
    for (Int32 i = 0; i < kTurns; ++i) {
        devices.disableAllDevices();
        devices.restoreDeviceStates(stateRendering);
    }
    isOver = true;
    reader.join();
    EXPECT_EQ(devices.renderFlags, chosen);
}
