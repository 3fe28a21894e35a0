// Renders into the picture viewer, driven through video posts.
#include "tests/support/host.h"

#include <mutex>

namespace {

constexpr Int32 testPost = 1900004;

// Writes down its calls, and draws into the buffers as a render engine does.
class EnginePost : public VideoPostData {
public:
    // Guards calls, which the render threads fill while the test may be reading it on the main
    // thread.
    static inline std::mutex mutex;
    static inline std::vector<std::string> calls;
    // At 0 nothing is refused, since the stages seen here are 1, 2 and 5.
    static inline Int32 refusedType = 0; // this opening is refused
    // With skips the post draws the picture itself, and without it the host renders. With waits it
    // stays in the inner stage until the render is broken off.
    static inline Bool skips = true, waits = false;
    // Set on a render thread and polled by the test, hence atomic.
    static inline std::atomic<Bool> waiting = false;

    static void note(const std::string& call) {
        std::lock_guard lock(mutex);
        calls.push_back(call);
    }
    // Hands over the log and leaves an empty one in a single locked step, so no entry is lost or
    // read twice.
    static std::vector<std::string> takeCalls() {
        std::lock_guard lock(mutex);
        return std::exchange(calls, {});
    }

    Bool Init(BaseList2D*) override {
        note("Init");
        return true;
    }
    void AllocateBuffers(BaseVideoPost*, Render* render, BaseDocument*) override {
        note("AllocateBuffers");
        // The number given here is the one way to find the "Depth" buffer again in Execute, so it
        // is kept in the instance.
        passId = render->AllocateBufferFX(renderBuffer::postEffect, "Depth", 32, true);
    }
    Int32 Execute(BaseVideoPost* post, VideoPostStruct* call) override {
        // Time comes as a fraction of a second. For 3/25 at 25 frames a second, 3 * 25 / 25 gives
        // frame 3.
        const Int32 frame = Int32(std::floor(call->numerator * call->frameRate / call->denominator));
        note((call->open ? "open " : "close ") + std::to_string(call->type) + " at " + std::to_string(frame));
        // The refusal comes after the note, so a refused opening still shows in the log.
        if (call->open && call->type == refusedType) return renderResult::userBreak;
        // All that follows happens once per frame, at the opening of the inner stage.
        if (call->type != videoPostCall::inner || !call->open) return renderResult::ok;
        // The render works on a copy of the document, so edits in the active one cannot disturb
        // it. The post must belong to that copy too.
        EXPECT_NE(call->document, GetActiveDocument());
        EXPECT_EQ(post->GetDocument(), call->document);
        EXPECT_FALSE(IsMainThread());
        // Tells the host that this post supplies the picture, so the host does not render its own.
        if (skips) call->volumeData->SkipRenderProcess();
        call->volumeData->StatusSetText("Frame " + String::IntToString(frame));
        call->volumeData->StatusSetBar(0.5);
        VPBuffer* rgba = call->render->GetBuffer(renderBuffer::rgba, 0);
        EXPECT_EQ(rgba->GetInfo(bufferInfo::channels), 4);
        std::vector<Float32> line(rgba->GetInfo(bufferInfo::width) * 4);
        // Four floats make one pixel. Red is 1 and alpha 0.5, while green and blue keep the 0 from
        // the vector's construction.
        for (std::size_t i = 0; i < line.size(); i += 4) line[i] = 1, line[i + 3] = 0.5f;
        // Without skips no row is written, which leaves the picture to the host. SetLine counts
        // pixels, so the 128 floats of a row 32 wide are passed as 32.
        for (Int32 y = 0; skips && y < rgba->GetInfo(bufferInfo::height); ++y)
            rgba->SetLine(0, y, Int32(line.size() / 4), line.data(), 32, false);
        call->render->GetBuffer(renderBuffer::postEffect, passId)->Clear(0, 0, 255);
        // Stays here until someone asks the thread to stop. The flag is set inside the loop, so a
        // test that sees it knows the stage is open.
        while (waits && !call->thread->TestBreak()) {
            waiting = true;
            GeSleep(1);
        }
        return renderResult::ok;
    }

private:
    Int32 passId = -1;
};

// Prepares an active document of 32 by 16 pixels at 25 frames a second with one EnginePost in its
// render settings. Tests adjust the settings, call render() and compare the log, the status and
// the pictures of the viewer.
class RenderThreadsTest : public HostTest {
protected:
    void SetUp() override {
        auto allocate = +[]() -> NodeData* { return new EnginePost; };
        const Int32 info = pluginFlag::multipass | pluginFlag::renderEngine;
        ASSERT_TRUE(RegisterVideoPostPlugin(testPost, "Engine", info, allocate, "", 0, 0));
        document = BaseDocument::Alloc();
        document->SetName("shot.scene");
        InsertDocument(document);
        SetActiveDocument(document);
        renderData = RenderData::Alloc();
        document->InsertRenderData(renderData);
        // This is the container inside the render data and not a copy, so later changes by a test
        // take effect without being written back.
        settings = renderData->GetDataInstance();
        settings->SetFloat(renderDataParam::width, 32);
        settings->SetFloat(renderDataParam::height, 16);
        settings->SetFloat(renderDataParam::frameRate, 25);
        renderData->InsertVideoPost(BaseVideoPost::Alloc(testPost));
        // Drops the Init of the post just made. An Init in a test's list therefore comes from the
        // copy made for rendering.
        EnginePost::takeCalls();
    }
    // Pictures stay in the viewer after a render, so they are removed before the next test counts
    // its own.
    void TearDown() override { clearPictureViewer(); }
    // Starts a render and waits for its end. A failed check leaves just this helper and not the
    // test that called it.
    void render() {
        String error;
        ASSERT_TRUE(startPictureViewerRender(document, &error)) << error.ToUtf8();
        ASSERT_TRUE(bench::waitUntil([] { return !pictureViewerBusy(); }));
    }
    // Both ends are included. The 25 matches the frame rate set above, so the numbers given here
    // are the frames rendered.
    void useFrames(Int32 from, Int32 to) {
        settings->SetInt32(renderDataParam::frameMode, frameMode::fromTo);
        settings->SetTime(renderDataParam::from, BaseTime(from, 25));
        settings->SetTime(renderDataParam::to, BaseTime(to, 25));
    }
    BaseDocument* document = nullptr;
    RenderData* renderData = nullptr;
    BaseContainer* settings = nullptr;
};
using Calls = std::vector<std::string>;

} // namespace

TEST_F(RenderThreadsTest, FramesRunThroughAllStages) {
    useFrames(3, 4);
    render();
    // Stage 1 encloses the whole sequence and opens at 0 although the range starts at 3. Stages 2
    // and 5 open and close once for each frame.
    EXPECT_EQ(EnginePost::takeCalls(),
              (Calls{"Init", "AllocateBuffers", "open 1 at 0", "open 2 at 3", "open 5 at 3", "close 5 at 3",
                     "close 2 at 3", "open 2 at 4", "open 5 at 4", "close 5 at 4", "close 2 at 4", "close 1 at 4"}));
    // The text and the bar keep what the last frame reported.
    const ViewerStatus status = viewerStatus();
    EXPECT_EQ(status.result, renderResult::ok);
    EXPECT_EQ(status.frames, 2);
    EXPECT_EQ(status.text, String("Frame 4"));
    EXPECT_EQ(status.bar, 0.5);

    const std::vector<ViewerPicture> pictures = viewerPictures();
    ASSERT_EQ(pictures.size(), 2u);
    const MultipassBitmap& image = *pictures[1].image;
    EXPECT_EQ(pictures[1].frame, 4);
    EXPECT_EQ(image.GetBw(), 32);
    EXPECT_EQ(image.GetBh(), 16);
    Int32 red, green, blue, alpha;
    image.GetPixel(31, 15, red, green, blue);
    image.GetAlphaPixel(image.GetFirstAlpha(), 31, 15, alpha);
    // The last pixel of the last row shows that the rows were filled to the end. An alpha of 0.5
    // becomes 0.5 * 255 = 127.5, rounded to 128.
    EXPECT_EQ(std::vector<Int32>({red, green, blue, alpha}), std::vector<Int32>({255, 0, 0, 128}));
    ASSERT_EQ(image.GetLayerCount(), 2);
    GeData name;
    image.GetLayerNum(1)->GetParameter(layerParam::MPBTYPE_NAME, name);
    EXPECT_EQ(name.GetString(), String("Depth"));
    image.GetLayerNum(1)->GetPixel(0, 0, red, green, blue);
    EXPECT_EQ(blue, 255);
}

TEST_F(RenderThreadsTest, RefusedOpeningsAreNotClosed) {
    // A stage that refuses to open gets no close, but those already open around it do. If stage 2
    // refuses, the log reads open 1, open 2, close 1.
    const struct {
        Int32 refused;
        Calls calls;
    } cases[] = {
        {videoPostCall::frameSequence, {"open 1 at 0"}},
        {videoPostCall::frame, {"open 1 at 0", "open 2 at 0", "close 1 at 0"}},
        {videoPostCall::inner, {"open 1 at 0", "open 2 at 0", "open 5 at 0", "close 2 at 0", "close 1 at 0"}},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.refused);
        EnginePost::refusedType = one.refused;
        render();
        Calls calls = EnginePost::takeCalls();
        calls.erase(calls.begin(), calls.begin() + 2); // Init, AllocateBuffers
        EXPECT_EQ(calls, one.calls);
        EXPECT_EQ(viewerStatus().result, renderResult::userBreak);
        EXPECT_TRUE(viewerPictures().empty());
    }
}

TEST_F(RenderThreadsTest, UserStopsTheRenderThreads) {
    useFrames(0, 100);
    EnginePost::waits = true;
    ASSERT_TRUE(startPictureViewerRender(document));
    // Breaking off must wait until the post is inside its loop. An earlier break could end the
    // render before the stage under test was open.
    ASSERT_TRUE(bench::waitUntil([] { return EnginePost::waiting.load(); }));
    EXPECT_TRUE(pictureViewerBusy());
    breakPictureViewerRender();
    ASSERT_TRUE(bench::waitUntil([] { return !pictureViewerBusy(); }));
    EXPECT_EQ(viewerStatus().result, renderResult::userBreak);
    const Calls calls = EnginePost::takeCalls();
    // Even a stopped render closes its outer stage. The frame 0 shows that none of the other 100
    // frames was begun.
    EXPECT_EQ(calls.back(), "close 1 at 0");
}

TEST_F(RenderThreadsTest, HostRendersWhatNobodyTakesOver) {
    EnginePost::skips = false;
    document->InsertMaterial(BaseMaterial::Alloc(materialType::standardMaterial));
    render();
    ASSERT_EQ(viewerPictures().size(), 1u);
    Int32 red, green, blue;
    viewerPictures()[0].image->GetPixel(16, 8, red, green, blue);
    // The post's own drawing has no green in it, so green in the middle of the picture can come
    // just from the host.
    EXPECT_GT(green, 60);
}

TEST_F(RenderThreadsTest, AnEditWithoutAKeyShowsInItsFrameAndInNoFilm) {
    EnginePost::skips = false;
    BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
    document->InsertMaterial(material);
    animationTrack(material, standardParam::color).SetKey(BaseTime(0, 25), Vector(0, 1, 0));
    // Lets the green key take effect first. The red set afterwards is then an edit that no key
    // holds.
    bench::settle();
    material->SetParameter(standardParam::color, Vector(1, 0, 0));
    // Empties the viewer before rendering, so that the first picture belongs to this render and
    // not to the one before.
    const auto isGreen = [&] {
        clearPictureViewer();
        render();
        Int32 red = 0, green = 0, blue = 0;
        viewerPictures().front().image->GetPixel(16, 8, red, green, blue);
        return green > red;
    };
    // Rendering the current frame keeps the edit and gives red. Rendering a range evaluates the
    // track for each frame, so the key's green returns.
    EXPECT_FALSE(isGreen());
    useFrames(0, 1);
    EXPECT_TRUE(isGreen());
}

TEST_F(RenderThreadsTest, FramesAreSavedWhereTheSettingsSay) {
    useFrames(1, 2);
    settings->SetBool(renderDataParam::saveImage, true);
    settings->SetFilename(renderDataParam::outputPath, Filename(home.path + "/out/picture.tif"));
    render();
    // The frame number goes in front of the ending, filled up to four digits: picture.tif becomes
    // picture0001.tif for frame 1.
    EXPECT_TRUE(GeFExist(Filename(home.path + "/out/picture0001.tif")));
    EXPECT_TRUE(GeFExist(Filename(home.path + "/out/picture0002.tif")));
    // For the document "shot.scene", $project gives "shot" without its ending, $width gives 32 and
    // $frame gives 0002. No ending is named, so the file becomes a PNG.
    settings->SetFilename(renderDataParam::outputPath, Filename(home.path + "/$project/$width_$frame"));
    render();
    EXPECT_TRUE(GeFExist(Filename(home.path + "/shot/32_0002.png")));
    // No folder can be made below /dev/null, so saving must fail. The render still ends, and
    // reports the failure in its status.
    settings->SetFilename(renderDataParam::outputPath, Filename("/dev/null/x.png"));
    render();
    EXPECT_EQ(viewerStatus().result, renderResult::assetMissing);
    EXPECT_TRUE(viewerStatus().text.StartsWith("Cannot save"));
}

TEST_F(RenderThreadsTest, DocumentWithoutSettingsIsRefused) {
    AutoFree<BaseDocument> empty(BaseDocument::Alloc());
    String error;
    EXPECT_FALSE(startPictureViewerRender(empty.get(), &error));
    EXPECT_EQ(error, String("the document has no render settings"));
    EXPECT_FALSE(startPictureViewerRender(nullptr, &error));
}

TEST_F(RenderThreadsTest, RenderDataOwnsPostsAndPasses) {
    MultipassObject* entry = MultipassObject::Alloc();
    ASSERT_TRUE(entry);
    renderData->InsertMultipass(entry);
    MultipassObject* first = MultipassObject::Alloc();
    first->GetDataInstance()->SetInt32(multipassObject::type, 12);
    // New passes go in at the front, so the one inserted last is the first of the list and the
    // earlier one follows it.
    renderData->InsertMultipass(first);
    EXPECT_EQ(renderData->GetFirstMultipass(), first);
    EXPECT_EQ(first->GetNext(), entry);
    // Cloning the render data also copies its passes and video posts. The copy belongs to no
    // document, so AutoFree releases it.
    AutoFree<RenderData> copy(dynamic_cast<RenderData*>(renderData->GetClone()));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->GetFirstMultipass()->GetDataInstance()->GetInt32(multipassObject::type), 12);
    ASSERT_TRUE(copy->GetFirstVideoPost());
    EXPECT_TRUE(copy->GetFirstVideoPost()->IsInstanceOf(baseType::videoPost));

    // A document has its main take from the start, without the test making one.
    ASSERT_TRUE(document->GetTakeData());
    ASSERT_TRUE(document->GetTakeData()->GetCurrentTake());
    EXPECT_TRUE(document->GetTakeData()->GetCurrentTake()->IsMain());
}
