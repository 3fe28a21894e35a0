// The animation as a package and as pictures, from the command line and through the window.
#include "catalogues/nodes/tags.h"
#include "core/commandIds.h"
#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/exportWish.h"
#include "core/flags.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "settings/settings.h"
#include "tests/scene/sentScene.h"
#include "tests/support/renderData.h"
#include "tools/exportDialog.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageTransfer.h"

using Lumora::NodeType;

namespace {

class Exports : public SentScene {
protected:
    enum : Int32 { window = 11991, startButton = 1010, packageFile = 1013, imageFile = 1015, messageText = 1006 };

    void SetUp() override {
        SentScene::SetUp();
        camera = add(BaseObject::Alloc(objectType::camera), nullptr, "camera");
        document->GetDataInstance()->SetLink(viewParam::sceneCamera, camera);
        mover = addQuad(nullptr, "mover");
        constexpr Int32 kLast = 10;
        animationTrack(mover, animatedMember::position).SetKey(BaseTime(0, fps()), Vector());
        animationTrack(mover, animatedMember::position).SetKey(BaseTime(kLast, fps()), Vector(100 * kLast, 0, 0));
    }
    Int32 fps() const { return document->GetFps(); }
    static Filename fileNamed(const char* name) { return GeGetC4DPath(hostFolder::preferencesFolder) + name; }

    BaseObject* camera = nullptr;
    PolygonObject* mover = nullptr;
};

} // namespace

TEST_F(Exports, APackageHoldsEachFrame) {
    constexpr Int32 kLast = 3;
    noGui = true; // else the host ends afterwards
    exportWish->firstFrame = 0;
    exportWish->lastFrame = -1;
    document->SetMaxTime(BaseTime(kLast, fps()));
    RenderData* data = addRenderData(document, 32, 32); // of more frames, which the document says not to use
    data->GetDataInstance()->SetTime(renderDataParam::to, BaseTime(2 * kLast, fps()));
    data->GetDataInstance()->SetInt32(renderDataParam::frameRate, fps());
    Settings stored;
    stored.setDoc(document, false);
    stored.exportUseRenderSettings = false;
    stored.writeToDoc(noPart);
    ASSERT_FALSE(liveSettings->getDoc()); // nobody has looked at the document
    const Filename file = fileNamed("moving.ivex");
    Lumora::Testing::recordWrites(true);
    ASSERT_TRUE(exportAnimatedIVEX(file.GetString()));
    EXPECT_TRUE(isEngineFree() && !engineScene->exportMode);
    EXPECT_TRUE(std::ranges::any_of(Lumora::Testing::recordedWrites(), [](const Lumora::Testing::Write& write) {
        return write.call == Lumora::Testing::Call::setPinValue && write.id == Int32(Lumora::Pin::shutterTime);
    })) << "no shutter would be shut";

    Lumora::ApiRootNodeGraph* package = Lumora::ApiRootNodeGraph::create(Lumora::kVersion);
    ASSERT_TRUE(package->importFromFile(file.GetString().ToUtf8().c_str(), Lumora::kVersion));
    engineContent->renderTarget = package->findFirstNode(NodeType::renderTarget);
    for (const Int32 frame : {0, 1, 2, kLast, kLast + 2}) {
        package->updateTime(Float32(frame) / Float32(fps()));
        const Points points = shownPoints();
        ASSERT_EQ(points.size(), 4U) << frame;
        EXPECT_EQ(points.front()[0], std::min(frame, kLast) * 100 * 100) << frame; // hundredths
    }
    engineContent->renderTarget = nullptr;
}

TEST_F(Exports, APictureOfEachFrameIsSaved) {
    RenderData* data = addRenderData(document, 32, 32);
    data->GetDataInstance()->SetTime(renderDataParam::from, BaseTime(2, fps()));
    data->GetDataInstance()->SetTime(renderDataParam::to, BaseTime(4, fps()));
    data->GetDataInstance()->SetInt32(renderDataParam::frameRate, fps());
    liveSettings->setByName("DL", "maxsamples", false, 2);

    document->SetTime(BaseTime(1, fps()));
    ASSERT_TRUE(openImageSaverDialog());
    bench::settle();
    GeDialog* saver = bench::findWindow(window);
    ASSERT_TRUE(saver);
    ASSERT_TRUE(bench::type(*saver, imageFile, fileNamed("shot.png").GetString()));
    ASSERT_TRUE(bench::press(*saver, startButton));
    EXPECT_TRUE(isEngineLent());
    // Nobody else gets the engine meanwhile, and the pictures need no window.
    ASSERT_TRUE(bench::waitUntil([] { return liveController->renderState == stateRendering; }));
    for (const Int32 command :
         {commandId::startRender, commandId::stopRender, commandId::resetRender, commandId::pauseRender})
        CallCommand(command);
    EXPECT_TRUE(bench::closeWindow(*bench::findWindow(viewerWindow)));
    bench::settle();
    EXPECT_TRUE(isEngineLent());
    EXPECT_TRUE(bench::waitUntil([] { return isEngineFree(); }));
    for (const char* name : {"shot0002.png", "shot0003.png", "shot0004.png"})
        EXPECT_TRUE(GeFExist(fileNamed(name))) << name;
    EXPECT_FALSE(GeFExist(fileNamed("shot0005.png")));
    EXPECT_EQ(bench::look(*saver, messageText).text, "Export completed.");
    EXPECT_EQ(document->GetTime(), BaseTime(1, fps())); // where it was
    ASSERT_TRUE(bench::closeWindow(*saver));
    bench::settle();
    ASSERT_TRUE(openImageSaverDialog());
    saver = bench::findWindow(window);
    ASSERT_TRUE(saver);
    String shown;
    EXPECT_TRUE(saver->GetString(imageFile, shown));
    EXPECT_EQ(shown, "output.png"); // whatever it was last time

    ASSERT_TRUE(bench::type(*saver, imageFile, "/dev/null/shot.png"));
    ASSERT_TRUE(bench::press(*saver, startButton));
    EXPECT_TRUE(bench::waitUntil([] { return isEngineFree(); }));
    EXPECT_TRUE(bench::look(*saver, messageText).text.Contains("shot0004.png could'nt saved!!!!"));
    EXPECT_TRUE(bench::waitUntil([] { return liveController->renderState == stateFinished; })); // the viewer is new

    liveSettings->setByName("DL", "maxsamples", false, 1'000'000);
    const std::function<void()> ways[] = {[&] { bench::press(*saver, startButton); },
                                          [&] { bench::pressKey(*saver, key::keyEscape); }};
    for (const auto& callOff : ways) {
        ASSERT_TRUE(bench::press(*saver, startButton));
        EXPECT_TRUE(isEngineLent());
        ASSERT_TRUE(bench::waitUntil([] { return liveController->renderState == stateRendering; }));
        callOff();
        EXPECT_FALSE(isEngineLent());
        EXPECT_EQ(bench::look(*saver, messageText).text, "Export stopped.");
        EXPECT_TRUE(imageSize->fillsView()); // the live render goes on as it was
        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        EXPECT_TRUE(bench::waitUntil([&] {
            return copyRenderToBitmap(image.get()) && image->GetBw() == imageSize->getWidth() &&
                   image->GetBh() == imageSize->getHeight();
        }));
    }
}

TEST_F(Exports, WhatMovesBlursInThePicturesToo) {
    constexpr Int32 kSize = 32;
    RenderData* data = addRenderData(document, kSize, kSize);
    data->GetDataInstance()->SetTime(renderDataParam::from, BaseTime(2, fps()));
    data->GetDataInstance()->SetTime(renderDataParam::to, BaseTime(3, fps()));
    data->GetDataInstance()->SetInt32(renderDataParam::frameRate, fps());
    liveSettings->setByName("DL", "maxsamples", false, 16);
    for (Int32 i = 0; i < mover->GetPointCount(); ++i) mover->GetPointsW()[i] *= 20; // 60 x 40
    mover->MakeTag(pluginId::LumoraObjectTag);
    camera->SetRelPos(Vector(250, 20, -300));
    BaseTag* lens = camera->MakeTag(pluginId::LumoraCameraTag);
    lens->SetParameter(nodes::cameraTagParam::shutter, 1.0 / fps()); // it moves by 100 meanwhile

    const auto save = [&](const char* name, Bool blurs) {
        lens->SetParameter(nodes::cameraTagParam::blurOn, blurs);
        ASSERT_TRUE(openImageSaverDialog());
        bench::settle();
        GeDialog* saver = bench::findWindow(window);
        ASSERT_TRUE(bench::type(*saver, imageFile, fileNamed(name).GetString()));
        ASSERT_TRUE(bench::press(*saver, startButton));
        ASSERT_TRUE(bench::waitUntil([] { return isEngineFree(); }));
        ASSERT_TRUE(bench::closeWindow(*saver));
        bench::settle();
    };
    save("sharp.png", false);
    save("blurred.png", true);
    for (const std::string frame : {"0002.png", "0003.png"}) {
        const AutoFree<BaseBitmap> sharp(BaseBitmap::Alloc()), blurred(BaseBitmap::Alloc());
        ASSERT_EQ(sharp->Init(fileNamed(("sharp" + frame).c_str())), imageResult::IMAGERESULT_OK);
        ASSERT_EQ(blurred->Init(fileNamed(("blurred" + frame).c_str())), imageResult::IMAGERESULT_OK);
        Int32 others = 0;
        for (Int32 i = 0; i < kSize * kSize; ++i) {
            Int32 before = 0, now = 0, green = 0, blue = 0;
            sharp->GetPixel(i % kSize, i / kSize, before, green, blue);
            blurred->GetPixel(i % kSize, i / kSize, now, green, blue);
            others += std::abs(before - now) > 3;
        }
        EXPECT_GT(others, 30) << frame;
    }
}

TEST_F(Exports, AnExportEndsWithItsButtonItsWindowAndTheDocument) {
    const struct {
        const char* file;
        std::function<void()> callOff;
    } cases[] = {
        {"part.ivex",
         [&] {
             GeDialog& exporter = *bench::findWindow(window);
             ASSERT_TRUE(bench::press(exporter, startButton));
             EXPECT_EQ(bench::look(exporter, messageText).text, "Export stopped.");
         }},
        {"short.ivex", [&] { bench::closeWindow(*bench::findWindow(window)); }},
        {"gone.ivex", [&] { CloseDocument(document); }},
    };
    for (const auto& [name, callOff] : cases) {
        exportWish->firstFrame = 0;
        exportWish->lastFrame = 90;
        const Filename file = fileNamed(name);
        liveSettings->exportOpenStandalone = false;
        ASSERT_TRUE(openAnimatedIvexExport(file.GetString()));
        ASSERT_TRUE(isEngineLent());
        String shown;
        EXPECT_TRUE(bench::findWindow(window)->GetString(packageFile, shown));
        EXPECT_EQ(shown, file.GetString());
        bench::runFor(50);
        callOff();
        bench::settle();
        EXPECT_TRUE(bench::waitUntil([] { return isEngineFree(); }));
        EXPECT_TRUE(GeFExist(file));
    }
}

TEST_F(Exports, TheFirstWindowKeepsWhatIsSet) {
    constexpr Int32 kOpenInStandalone = 1008;
    ASSERT_FALSE(liveSettings->getDoc()); // the engine has just started, and no document was looked at
    ASSERT_TRUE(openAnimatedIvexExport({}));
    GeDialog* exporter = bench::findWindow(window);
    ASSERT_TRUE(exporter);
    ASSERT_TRUE(bench::type(*exporter, packageFile, "moving"));
    ASSERT_TRUE(bench::press(*exporter, kOpenInStandalone));
    EventAdd();
    bench::settle();
    String file;
    Bool opens = true;
    EXPECT_TRUE(exporter->GetString(packageFile, file) && exporter->GetBool(kOpenInStandalone, opens));
    EXPECT_EQ(file, "moving");
    EXPECT_FALSE(opens);
}

TEST_F(Exports, PackagesAreSentToTheCloud) {
    const struct {
        Bool succeeds;
        const char* message;
    } cases[] = {{true, "Uploading completed."}, {false, "Uploading failed: The account is full."}};
    BaseObject* ball = add(BaseObject::Alloc(objectType::sphere), nullptr, "ball");
    ball->SetParameter(primitiveParam::spherePerfect, 1);
    document->SetMaxTime(BaseTime(1, fps()));
    liveSettings->exportOpenStandalone = false;
    for (const auto& [succeeds, message] : cases) {
        Lumora::Testing::setUpload({.steps = {{"scene", 0.5F}}, .succeeds = succeeds, .text = "The account is full."});
        answerFile(fileNamed("cloud.ivex"));
        ASSERT_TRUE(openIvexExportDialog());
        GeDialog* exporter = bench::findWindow(window);
        ASSERT_TRUE(exporter);
        EXPECT_TRUE(bench::waitUntil([&] { return bench::look(*exporter, messageText).text == message; }))
            << bench::look(*exporter, messageText).text.ToUtf8();
        ASSERT_TRUE(bench::closeWindow(*exporter));
        bench::settle();
    }
    EXPECT_EQ(getPrmInt(ball, primitiveParam::spherePerfect, 1), 0); // packages hold meshes
}
