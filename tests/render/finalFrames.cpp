// Frames for the picture viewer, from the host's render thread through the video post into the engine.
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/commandIds.h"
#include "core/dialogs.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/engine/renderRegion.h"
#include "core/flags.h"
#include "core/objects/objectWalk.h"
#include "materials/matManager.h"
#include "render/pictureViewer.h"
#include "res/description/LumoraObjectTag.h"
#include "res/description/VPrenderer.h"
#include "scene/motion/pvAnalysis.h"
#include "settings/settings.h"
#include "tests/live/liveScene.h"
#include "tests/support/pictureViewer.h"
#include "viewer/imageSize.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerCommand.h"

#include <algorithm>

namespace {

class FinalFrameThreadsTest : public LiveScene {
protected:
    void SetUp() override {
        LiveScene::SetUp();
        renderData = RenderData::Alloc();
        BaseContainer& settings = *renderData->GetDataInstance();
        settings.SetFloat(renderDataParam::width, kFrameWidth);
        settings.SetFloat(renderDataParam::height, kFrameHeight);
        settings.SetFloat(renderDataParam::frameRate, kFps);
        document->SetFps(kFps);
        document->InsertRenderData(renderData);
        videoPost = BaseVideoPost::Alloc(pluginId::VPrenderer);
        renderData->InsertVideoPost(videoPost);
        setSamples(8);
    }
    // Normals as colours: they need no light.
    void setSamples(Int32 samples) const {
        constexpr Int32 kKernel = 3001, kInfoSamples = 3024;
        setRenderSetting(document, kKernel, kernelInfoChannels);
        setRenderSetting(document, kInfoSamples, samples);
    }
    void useFrames(Int32 from, Int32 to) const {
        BaseContainer& settings = *renderData->GetDataInstance();
        settings.SetInt32(renderDataParam::frameMode, frameMode::fromTo);
        settings.SetTime(renderDataParam::from, BaseTime(from, kFps));
        settings.SetTime(renderDataParam::to, BaseTime(to, kFps));
    }
    BaseContainer& options() const { return *videoPost->GetDataInstance(); }
    Int32 render() const { return renderFrames(document); }
    // Where the cube stands in each frame, in pixels from the left; -1: nowhere.
    static std::vector<Float> findCubes() {
        std::vector<Float> places;
        for (const ViewerPicture& picture : viewerPictures()) {
            EXPECT_FALSE(picture.byHost);
            const Vector background = colorAt(*picture.image, 0, 0);
            Float sum = 0, count = 0;
            for (Int32 y = 0; y < picture.image->GetBh(); ++y)
                for (Int32 x = 0; x < picture.image->GetBw(); ++x) {
                    if (colorAt(*picture.image, x, y) == background) continue;
                    sum += x;
                    ++count;
                }
            places.push_back(count > 0 ? sum / count : -1);
        }
        return places;
    }
    static Vector colorAt(const BaseBitmap& image, Int32 x, Int32 y) {
        Int32 red, green, blue;
        image.GetPixel(x, y, red, green, blue);
        return {Float(red), Float(green), Float(blue)};
    }
    static std::size_t countText(const String& text) {
        const std::vector<String> texts = statusTexts();
        return std::size_t(std::ranges::count_if(texts, [&](const String& line) { return line.Contains(text); }));
    }

    static constexpr Int32 kFrameWidth = 48, kFrameHeight = 32, kFps = 25;
    RenderData* renderData = nullptr;
    BaseVideoPost* videoPost = nullptr;
};

} // namespace

TEST_F(FinalFrameThreadsTest, AFrameIsRenderedAndTheLiveRenderComesBack) {
    startLive();
    EXPECT_EQ(render(), renderResult::ok);
    ASSERT_EQ(findCubes().size(), 1U);
    EXPECT_NEAR(findCubes()[0], kFrameWidth / 2, 4);
    EXPECT_EQ(viewerPictures()[0].image->GetBw(), kFrameWidth);
    EXPECT_EQ(live().renderState, stateClosed);
    EXPECT_TRUE(isEngineFree());
    EXPECT_EQ(engineContent->document, document);
    EXPECT_EQ(std::pair(imageSize->getWidth(), imageSize->getHeight()), std::pair(kWidth, kHeight));
    startLive();
}

TEST_F(FinalFrameThreadsTest, AFrameIsRenderedWholeDuringAPause) {
    startLive();
    inDragEnabled = false; // and the scene was slow to follow
    liveSettings->applySubSampleMode();
    live().PauseRender(true);
    EXPECT_EQ(render(), renderResult::ok);
    EXPECT_EQ(findCubes().size(), 1U);
    EXPECT_EQ(Lumora::ApiRenderEngine::getSubSampleMode(), 1);
    EXPECT_TRUE(Lumora::ApiRenderEngine::isRenderingPaused());
    startLive();
}

TEST_F(FinalFrameThreadsTest, DevicesThatAreSwitchedOffHelpForOneRenderOnly) {
    startLive();
    deviceManager->renderFlags = {}; // the user's choice
    deviceManager->restoreDeviceStates(live().renderState);
    options().SetBool(videoPostParam::allDevices, true);
    EXPECT_EQ(render(), renderResult::ok);
    EXPECT_EQ(findCubes().size(), 1U);
    EXPECT_FALSE(Lumora::ApiRenderEngine::isDeviceUsedForRendering(0));
}

TEST_F(FinalFrameThreadsTest, LaterFramesFollowTheAnimation) {
    animationTrack(cube, animatedMember::position).SetKey(BaseTime(0, kFps), Vector());
    animationTrack(cube, animatedMember::position).SetKey(BaseTime(2, kFps), Vector(90, 0, 90));
    useFrames(0, 2);
    const struct {
        Int32 sendMode, analysisMode;
    } cases[] = {{0, 0}, {videoPostParam::updateFrames, 1}, {videoPostParam::updateFrames, 2}};
    for (const auto& [sendMode, analysisMode] : cases) {
        SCOPED_TRACE(analysisMode);
        clearPictureViewer();
        options().SetInt32(videoPostParam::sendMode, sendMode);
        options().SetInt32(videoPostParam::analysisMode, analysisMode);
        EXPECT_EQ(render(), renderResult::ok);
        const std::vector<Float> places = findCubes();
        ASSERT_EQ(places.size(), 3U);
        EXPECT_GT((places[1] - places[0]) * (places[2] - places[1]), 1);
    }
}

class BlurredFilmThreadsTest : public FinalFrameThreadsTest {
protected:
    void SetUp() override {
        FinalFrameThreadsTest::SetUp();
        animationTrack(cube, animatedMember::position).SetKey(BaseTime(0, kFps), Vector(-200, 0, 0));
        animationTrack(cube, animatedMember::position).SetKey(BaseTime(8, kFps), Vector(200, 0, 0));
        cube->MakeTag(pluginId::LumoraObjectTag);
        lens = camera->MakeTag(pluginId::LumoraCameraTag);
        lens->SetParameter(nodes::cameraTagParam::shutter, 2.0 / kFps);
    }
    // A line through the middle of the last picture.
    std::vector<Float> lastOf(Int32 from, Int32 to) const {
        clearPictureViewer();
        useFrames(from, to);
        EXPECT_EQ(render(), renderResult::ok);
        std::vector<Float> reds;
        for (Int32 x = 0; x < kFrameWidth; ++x)
            reds.push_back(colorAt(*viewerPictures().back().image, x, kFrameHeight / 2).x);
        return reds;
    }
    BaseTag* lens = nullptr;
};

TEST_F(BlurredFilmThreadsTest, MayBlurFromItsMiddleOn) {
    const std::vector<Float> sharp = lastOf(3, 3);
    animationTrack(lens, nodes::cameraTagParam::blurOn).SetKey(BaseTime(1, kFps), false);
    animationTrack(lens, nodes::cameraTagParam::blurOn).SetKey(BaseTime(2, kFps), true);
    for (const Int32 frame : {2, 3}) EXPECT_EQ(lastOf(0, frame), lastOf(frame, frame)) << frame;
    EXPECT_NE(lastOf(3, 3), sharp);
}

TEST_F(BlurredFilmThreadsTest, MayHaveAFrameRateOfItsOwn) {
    lens->SetParameter(nodes::cameraTagParam::blurOn, true);
    renderData->GetDataInstance()->SetFloat(renderDataParam::frameRate, 2 * kFps);
    EXPECT_EQ(lastOf(4, 5), lastOf(5, 5));
}

TEST_F(FinalFrameThreadsTest, WhoStopsTheLiveRenderDoesNotStopThem) {
    options().SetInt32(videoPostParam::sendMode, videoPostParam::updateFrames);
    useFrames(0, 1);
    setSamples(1000);
    beginRender(document);
    ASSERT_TRUE(bench::waitUntil([] { return isEngineLent() && live().renderState == stateRendering; }));
    live().StopRender();
    EXPECT_EQ(finishRender(), renderResult::ok);
}

TEST_F(FinalFrameThreadsTest, LaterFramesSendOnlyWhatChanges) {
    animationTrack(cube, animatedMember::position).SetKey(BaseTime(0, kFps), Vector());
    animationTrack(cube, animatedMember::position).SetKey(BaseTime(4, kFps), Vector(90, 0, 90));
    document->InsertObject(BaseObject::Alloc(objectType::sphere));
    const auto countWrites = [&](Int32 frames) { // changed meshes, changed places
        useFrames(0, frames - 1);
        Lumora::Testing::recordWrites(true);
        EXPECT_EQ(render(), renderResult::ok);
        std::pair<Int32, Int32> counts;
        for (const Lumora::Testing::Write& write : Lumora::Testing::recordedWrites()) {
            if (write.call != Lumora::Testing::Call::set || !write.changed) continue;
            counts.first += write.type == Lumora::NodeType::mesh;
            counts.second += write.id == Int32(Lumora::Attribute::transforms);
        }
        return counts;
    };
    const auto [meshes, places] = countWrites(1);
    EXPECT_GT(meshes, 0);
    EXPECT_EQ(countWrites(4), std::pair(meshes, places + 3));
}

TEST_F(FinalFrameThreadsTest, FramesMayBringDocumentsOfTheirOwn) {
    constexpr Int32 kTurbidity = 1230;
    addMaterial("unused", {0, 0, 1}); // before the cube's, and without a record
    BaseObject* sun = BaseObject::Alloc(objectType::light);
    sun->SetParameter(lightParam::type, Int32(lightType::distant));
    sun->MakeTag(pluginId::LumoraDayLightTag);
    document->InsertObject(sun);
    options().SetBool(videoPostParam::leaveOutUnused, true);
    VideoPostStruct call;
    call.seqIndex = 2;
    Settings settings;
    AutoFree<BaseDocument> last;
    ASSERT_TRUE(initVpRender(document, &options(), kFrameWidth, kFrameHeight, 1));
    for (Int32 frame = 0; frame < 3; ++frame) {
        SCOPED_TRACE(frame);
        AutoFree<BaseDocument> copy(static_cast<BaseDocument*>(document->GetClone(copyFlag::copyDocument)));
        copy->GetFirstObject()->GetTag(pluginId::LumoraDayLightTag)->SetParameter(kTurbidity, 3.0 + frame);
        copy->ExecutePasses(nullptr, true, true, true, buildFlag::copyPasses);
        settings.setDoc(copy.get(), true);
        EXPECT_TRUE(startVpRender(copy.get(), &options(), &call, settings, 1, frame, 1, false));
        last = std::move(copy); // the one before goes
        ASSERT_EQ(matMngr->getCount(), 1);
        const BaseList2D* own = matMngr->getRecord(0)->baseLink.ForceGetLink();
        ASSERT_TRUE(own);
        EXPECT_EQ(own->GetDocument(), last.get());
        EXPECT_EQ(own->GetName(), String("red"));
        const Lumora::ApiNode* sky = engineContent->renderTarget->connectedNode(Lumora::Pin::environment);
        EXPECT_EQ(sky->connectedNode(Lumora::Pin::input)->getPinFloat(Lumora::Pin::skyTurbidity), 3 + frame);
    }
    VpRenderFinished();
}

TEST_F(FinalFrameThreadsTest, ObjectsThatComeAndGoLeaveTheMaterialsOfOthersAlone) {
    BaseMaterial* green = addMaterial("green", {0, 1, 0}); // before the cube's
    BaseObject* ball = BaseObject::Alloc(objectType::sphere);
    document->InsertObject(ball);
    static_cast<TextureTag*>(ball->MakeTag(tagType::texture))->SetMaterial(green);
    options().SetBool(videoPostParam::leaveOutUnused, true);
    options().SetInt32(videoPostParam::sendMode, videoPostParam::updateFrames);
    VideoPostStruct call;
    call.seqIndex = 2;
    for (const Bool checks : {true, false}) {
        options().SetBool(videoPostParam::checkMaterials, checks);
        Settings settings;
        AutoFree<BaseDocument> last;
        ASSERT_TRUE(initVpRender(document, &options(), kFrameWidth, kFrameHeight, 1));
        for (const Bool isShown : {false, true, false, true}) {
            ball->SetRenderMode(isShown ? BaseObject::renderOn : BaseObject::renderOff);
            AutoFree<BaseDocument> copy(static_cast<BaseDocument*>(document->GetClone(copyFlag::copyDocument)));
            copy->ExecutePasses(nullptr, true, true, true, buildFlag::copyPasses);
            settings.setDoc(copy.get(), true);
            EXPECT_TRUE(startVpRender(copy.get(), &options(), &call, settings, 1, 0, 1, false));
            last = std::move(copy);
            EXPECT_GE(matMngr->getCount(), isShown ? 2 : 1);
            for (Int32 i = 0; i < matMngr->getCount(); ++i) {
                const BaseList2D* own = matMngr->getRecord(i)->baseLink.ForceGetLink();
                ASSERT_TRUE(own);
                EXPECT_EQ(own->GetDocument(), last.get());
                EXPECT_EQ(own->GetName(), String(i == 0 ? "red" : "green"));
            }
        }
        VpRenderFinished();
    }
}

TEST_F(FinalFrameThreadsTest, SamplesComeInStepsUpToTheLimit) {
    startLive();
    Lumora::ApiNode* kernel = engineContent->renderTarget->connectedNode(Lumora::Pin::kernel);
    kernel->setPinValue(Lumora::Pin::maxSamples, 250);
    options().SetInt32(videoPostParam::sampleStep, 0);
    EXPECT_FALSE(stepVpSamples(&options(), *liveSettings, true));
    EXPECT_EQ(kernel->getPinInt(Lumora::Pin::maxSamples), 250);
    options().SetInt32(videoPostParam::sampleStep, 100);
    for (const Int32 expected : {100, 200, 250, 250}) {
        EXPECT_TRUE(stepVpSamples(&options(), *liveSettings, expected == 100));
        EXPECT_EQ(kernel->getPinInt(Lumora::Pin::maxSamples), expected);
    }
}

TEST_F(FinalFrameThreadsTest, TheEngineMayFinishWithFewerSamples) {
    options().SetInt32(videoPostParam::sampleStep, 2);
    startLive();
    Lumora::Testing::setSampleLimit(3); // as where little noise is left
    EXPECT_EQ(render(), renderResult::ok);
}

TEST_F(FinalFrameThreadsTest, AFailureEndsTheRenderOnceAndTheNextOneWorks) {
    EXPECT_EQ(render(), renderResult::ok);
    Lumora::Testing::failNextRender();
    EXPECT_EQ(render(), renderResult::userBreak);
    EXPECT_TRUE(renderErrorFlag);
    EXPECT_EQ(countText("Render Failure..."), 1U);
    EXPECT_TRUE(isEngineFree());

    EXPECT_EQ(render(), renderResult::ok);
    EXPECT_EQ(countText("Render Failure..."), 1U);
    startLive();
}

TEST_F(FinalFrameThreadsTest, AnEngineThatDoesNotStartLeavesNothingBehind) {
    activityEnded = true; // nothing starts any more
    EXPECT_EQ(render(), renderResult::userBreak);
    EXPECT_TRUE(isEngineFree());
    activityEnded = false;
    EXPECT_EQ(render(), renderResult::ok);
}

// Tenths of the time that a whole render takes until something happens.
class InterruptedFrameThreadsTest : public FinalFrameThreadsTest, public testing::WithParamInterface<Int32> {
protected:
    void SetUp() override {
        FinalFrameThreadsTest::SetUp();
        const Float64 start = GeGetMilliSeconds();
        render();
        moment = (GeGetMilliSeconds() - start) * GetParam() / 10;
        setSamples(100000);
        useFrames(0, 100);
        beginRender(document);
        const Float64 begun = GeGetMilliSeconds();
        bench::waitUntil([&] { return GeGetMilliSeconds() - begun >= moment; });
    }
    static constexpr Float64 kLongest = 5000; // some of it for a busy machine; every wait that runs out is longer
    Float64 moment = 0;
};

TEST_P(InterruptedFrameThreadsTest, TheUserStopsIt) {
    const Float64 start = GeGetMilliSeconds();
    breakPictureViewerRender();
    EXPECT_EQ(finishRender(), renderResult::userBreak);
    EXPECT_LT(GeGetMilliSeconds() - start, kLongest);
    EXPECT_TRUE(isEngineFree());
    setSamples(8);
    startLive();
}

TEST_P(InterruptedFrameThreadsTest, TheHostIsClosed) {
    const Float64 start = GeGetMilliSeconds();
    session.End();
    EXPECT_LT(GeGetMilliSeconds() - start, kLongest);
    EXPECT_EQ(lateThreads(), 0);
}

INSTANTIATE_TEST_SUITE_P(, InterruptedFrameThreadsTest, testing::Values(0, 2, 4, 6, 8, 12));

// ---- What changes over an animation

TEST_F(FinalFrameThreadsTest, TheAnalysisFindsWhatChanges) {
    struct Case {
        const char* name;
        Int32 type;
        void (*change)(BaseObject& object);
        Bool changes;
    };
    const Case cases[] = {
        {"still", objectType::cube, [](BaseObject&) {}, false},
        {"moved", objectType::cube,
         [](BaseObject& object) {
             AnimationTrack& track = animationTrack(&object, animatedMember::position);
             track.SetKey(BaseTime(1, kFps), Vector());
             track.SetKey(BaseTime(3, kFps), Vector(9, 0, 0));
         },
         true},
        {"label that slides", objectType::cube,
         [](BaseObject& object) {
             AnimationTrack& track = animationTrack(object.MakeTag(tagType::texture), textureTagParam::offsetX);
             track.SetKey(BaseTime(1, kFps), 0.0);
             track.SetKey(BaseTime(3, kFps), 0.5);
         },
         true},
        {"made round", objectType::cube,
         [](BaseObject& object) {
             AnimationTrack& track =
                 animationTrack(object.MakeTag(pluginId::LumoraObjectTag), objectTagParam::subdivisionLevels);
             track.SetKey(BaseTime(1, kFps), Int32(0));
             track.SetKey(BaseTime(3, kFps), Int32(3));
         },
         true},
        {"camera mapped", objectType::cube,
         [](BaseObject& object) {
             object.MakeTag(tagType::texture)
                 ->SetParameter(textureTagParam::projection, Int32(textureProjection::camera));
         },
         true},
        {"group", objectType::null, [](BaseObject&) {}, false},
    };
    std::vector<const BaseObject*> objects;
    for (const Case& one : cases) {
        BaseObject* object = BaseObject::Alloc(one.type);
        document->InsertObject(object);
        one.change(*object);
        objects.push_back(object);
    }
    useFrames(1, 4);
    VideoPostStruct call;
    call.frameRate = kFps;
    PvAnalysis analysis;
    preparePvAnalysis(analysis, document, call);
    analyzePvFrames(analysis, call, 60000);
    EXPECT_EQ(analysis.percentDone, 100);
    EXPECT_FALSE(analysis.docCopy);
    for (std::size_t i = 0; i < objects.size(); ++i) {
        const Case& one = cases[i];
        const std::string path = getObjectIndexPath(objects[i]).ToUtf8();
        Int32 parts = 0; // the object and its mesh
        for (const ObjectSettings& seen : analysis.tracked.records) {
            if (!seen.pathName.ToUtf8().starts_with(path)) continue;
            ++parts;
            EXPECT_EQ(seen.group != 0, one.changes) << one.name;
        }
        EXPECT_EQ(parts, one.type == objectType::null ? 0 : 2) << one.name;
    }
}

// ---- The live render beside it

TEST_F(FinalFrameThreadsTest, WhatTheLiveRenderIsAskedForWaitsForItsNextStart) {
    constexpr Int32 kCloseViewer = 107;
    CallCommand(kWindowPlugin);
    bench::settle();
    startLive();
    useFrames(0, 1);
    EXPECT_EQ(render(), renderResult::ok);
    const std::vector<Float> undisturbed = findCubes();
    const auto renderMeanwhile = [&](const std::function<void()>& act) {
        clearPictureViewer();
        beginRender(document);
        ASSERT_TRUE(bench::waitUntil([] { return isEngineLent() && live().renderState == stateRendering; }));
        act();
        EXPECT_EQ(finishRender(), renderResult::ok);
        EXPECT_EQ(findCubes(), undisturbed);
    };
    options().SetInt32(videoPostParam::sendMode, videoPostParam::updateFrames);
    setSamples(1000);
    RegionRecord corner;
    corner.width = corner.height = 5;
    corner.filmRegion = true;
    regions->list = {corner};
    renderMeanwhile([&] {
        renderDlg->commandDispatch(viewerCommand::filmRegion, {});
        imageSize->setResolution(70, 50);
        send(privateMessage::kernelChanged, kernelPathTracing, UInt64(-1));
        const String owner = describeEngineOwner();
        for (const Int32 command : {commandId::startRender, commandId::stopRender, commandId::resetRender}) {
            const std::size_t told = countText(owner);
            CallCommand(command);
            bench::settle();
            EXPECT_GT(countText(owner), told) << command;
        }
    });
    send(privateMessage::startRender, 0, 1);
    EXPECT_EQ(std::pair(imageSize->getWidth(), imageSize->getHeight()), std::pair(70, 50));
    const Lumora::ApiNode* target = engineContent->renderTarget;
    EXPECT_EQ(target->connectedNode(Lumora::Pin::kernel)->type(), Lumora::NodeType::pathTracingKernel);
    Bool isOn = false;
    Lumora::Int2 from, to;
    UInt32 feather = 0;
    getFilmRegion(isOn, from, to, feather);
    EXPECT_TRUE(isOn);

    setSamples(1000);
    matMngr->setSoloObject(document->GetFirstObject()); // final frames show all, and the viewer's choice stays
    renderMeanwhile([&] {
        BaseContainer message;
        message.SetInt32(11, kCloseViewer);
        live().processPrivateMessage(message);
        bench::settle();
        EXPECT_FALSE(renderDlg);
    });
    EXPECT_TRUE(matMngr->soloMode);
}

TEST_F(FinalFrameThreadsTest, TheLiveRenderFollowsTheButtons) {
    using namespace videoPostParam;
    CallCommand(1029499);
    bench::settle();
    startLive();
    AttributeView view({videoPost});
    const auto hasPasses = [](Int32 count) {
        return bench::waitUntil([&] {
            Lumora::ApiNode* target = liveSettings->getRenderTarget();
            const Lumora::ApiNode* passes = target ? target->inputNode(Lumora::Pin::renderPasses) : nullptr;
            return (passes ? passes->getInt(Lumora::Attribute::dynamicInputCount) : 0) == count;
        });
    };
    view.edit(DescID(passesOn), true);
    answerPopup(Int32(Lumora::NodeType::normalShadingAov));
    view.press(DescID(addAovButton));
    EXPECT_TRUE(hasPasses(1));
    view.edit(DescID(outputTemplate), wireframeTemplate);
    view.press(DescID(templateButton));
    EXPECT_TRUE(hasPasses(2)); // the output needs the lines
    view.press(DescID(removeOutputButton));
    view.press(DescID(removeAovButton));
    EXPECT_TRUE(hasPasses(0));
}
