// Pictures that an artist saves from the live viewer.
#include "tests/viewer/liveViewer.h"
#include "viewer/imageSize.h"
#include "viewer/saveImageDialog.h"

#include <algorithm>
#include <csignal>
#include <fstream>
#include <sys/resource.h>

namespace {

class ViewerSaving : public LiveViewerTest {
protected:
    void SetUp() override {
        LiveViewerTest::SetUp();
        liveSettings->setByName("DL", "maxsamples", false, 4);
        sendScene();
        ASSERT_TRUE(bench::waitUntil([] { return liveController->renderState == stateFinished; }));
    }
    static Bool wasTold(const char* file) {
        const std::vector<Question> asked = askedQuestions();
        return std::ranges::any_of(
            asked, [&](const Question& each) { return each.kind == Question::message && each.text.Contains(file); });
    }
    std::string below(const char* name) const { return home.path + "/" + name; }
};

} // namespace

TEST_F(ViewerSaving, TheFileOfAllPassesHoldsTheEnginesNumbers) {
    answerFile(Filename(below("passes.exr")));
    EXPECT_TRUE(renderDlg->commandDispatch(viewerCommand::savePassesExr, {}));
    const AutoFree<BaseBitmap> saved(BaseBitmap::Alloc());
    ASSERT_EQ(saved->Init(Filename(below("passes.exr"))), imageResult::IMAGERESULT_OK);
    Lumora::ApiRenderImages images;
    const Int32 beauty = Lumora::renderPass::beauty;
    ASSERT_TRUE(ApiRenderEngine::synchronousTonemap(&beauty, 1, 1, false, Lumora::namedColorSpace::linearSRgb,
                                                    Lumora::premultipliedAlpha::linearized, images));
    const auto width = Int32(images[0].width), height = Int32(images[0].height);
    ASSERT_EQ(std::pair(saved->GetBw(), saved->GetBh()), std::pair(width, height));
    std::vector<std::array<Float32, 3>> row(std::size_t(width), std::array<Float32, 3>{});
    Float32 brightest = 0;
    for (Int32 y = 0; y < height; ++y) {
        saved->GetPixelCnt(0, y, width, row.data(), sizeof(row[0]), colorMode::RGBFloat);
        const auto* pixel = static_cast<const Float32*>(images[0].pixels) + std::size_t(y) * images[0].pitch * 4;
        for (const auto& color : row) {
            for (std::size_t i = 0; i < 3; ++i) ASSERT_EQ(color[i], pixel[i]);
            brightest = std::max(brightest, color[0]);
            pixel += 4;
        }
    }
    EXPECT_GT(brightest, 0);
    ApiRenderEngine::freeRenderImages(images);
}

// The engine has no image for a moment then.
TEST_F(ViewerSaving, RightAfterAnEditTheNextImageIsSaved) {
    liveSettings->setByName("DL", "maxsamples", false, 1'000'000);
    cube->SetRelPos({30, 0, 0});
    sendScene();
    answerFile(Filename(below("soon.exr")));
    renderDlg->commandDispatch(viewerCommand::savePassesExr, {});
    EXPECT_TRUE(bench::waitUntil([&] { return GeFExist(Filename(below("soon.exr"))); }));
}

TEST_F(ViewerSaving, WhatCannotBeWrittenIsTold) {
    for (const Int32 command : {viewerCommand::savePassesExr, viewerCommand::savePassesPsd}) {
        answerFile(Filename(below("gone/picture")));
        EXPECT_FALSE(renderDlg->commandDispatch(command, {})) << command;
        EXPECT_TRUE(wasTold("gone/picture")) << command;
    }
}

TEST_F(ViewerSaving, AFullDiskLeavesTheFormerFile) {
    const std::pair<Int32, const char*> cases[] = {{viewerCommand::savePassesExr, "all.exr"},
                                                   {viewerCommand::savePassesPsd, "all.psd"}};
    for (const auto& [command, name] : cases) {
        const auto save = [&] {
            answerFile(Filename(below(name)));
            return renderDlg->commandDispatch(command, {});
        };
        ASSERT_TRUE(save()) << name;
        const auto size = std::filesystem::file_size(below(name));
        std::signal(SIGXFSZ, SIG_IGN);
        rlimit limit{};
        getrlimit(RLIMIT_FSIZE, &limit);
        const rlimit full{size / 2, limit.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
        const Bool saved = save();
        setrlimit(RLIMIT_FSIZE, &limit);
        EXPECT_FALSE(saved) << name;
        EXPECT_TRUE(wasTold(name));
        EXPECT_EQ(std::filesystem::file_size(below(name)), size);
    }
}

TEST_F(ViewerSaving, TheSaveWindowWritesTheShownPassAsAsked) {
    enum Gadget : Int32 { fileType = 10225, bitDepth, colorSpace, compression = 10230, save = 10232 };
    ASSERT_TRUE(bench::chooseMenu(*renderDlg, viewerCommand::saveImage));
    GeDialog* window = bench::findWindow(kSaveImageWindow);
    ASSERT_TRUE(window);
    bench::choose(*window, bitDepth, 32);
    bench::choose(*window, fileType, 0);
    EXPECT_EQ(bench::look(*window, bitDepth).choices.size(), 2);
    EXPECT_FALSE(bench::look(*window, compression).enabled);
    answerFile(Filename(below("picture")));
    EXPECT_TRUE(bench::press(*window, save));
    const AutoFree<BaseBitmap> saved(BaseBitmap::Alloc());
    ASSERT_EQ(saved->Init(Filename(below("picture.png"))), imageResult::IMAGERESULT_OK);
    EXPECT_EQ(saved->GetBw(), imageSize->getWidth());
    bench::choose(*window, fileType, 1);
    EXPECT_EQ(bench::look(*window, bitDepth).value.GetInt32(), 32);
    answerFile(Filename(below("gone/picture")));
    bench::press(*window, save);
    EXPECT_TRUE(wasTold("gone/picture.exr"));
    EXPECT_TRUE(window->IsOpen());
}

TEST_F(ViewerSaving, ADeepImageIsSavedOnceItIsWhole) {
    constexpr Int32 kDeepImage = 3185;
    const auto render = [&](Int32 samples) {
        liveSettings->setByName("DL", "maxsamples", false, samples);
        liveSettings->getContainer()->SetBool(kDeepImage, true);
        sendScene();
    };
    render(1'000'000);
    ASSERT_TRUE(waitForLevel());
    EXPECT_FALSE(renderDlg->commandDispatch(viewerCommand::savePassesExr, {}));
    EXPECT_TRUE(wasTold("finished"));
    EXPECT_FALSE(std::filesystem::exists(below("deep.exr")));
    render(2);
    ASSERT_TRUE(bench::waitUntil([] { return ApiRenderEngine::canSaveDeepImage(); }));
    answerFile(Filename(below("deep.exr")));
    EXPECT_TRUE(renderDlg->commandDispatch(viewerCommand::savePassesExr, {}));
    std::ifstream file(below("deep.exr"), std::ios::binary);
    const std::string head(std::istreambuf_iterator<char>(file), {});
    EXPECT_TRUE(head.find("deep") != std::string::npos);
}

TEST_F(LiveViewerTest, WithoutAnImageNothingIsSavedAndTheUserIsTold) {
    for (const Int32 command :
         {viewerCommand::savePassesExr, viewerCommand::savePassesPsd, viewerCommand::copyToClipboard}) {
        const std::size_t before = askedQuestions().size();
        EXPECT_FALSE(renderDlg->commandDispatch(command, {})) << command;
        ASSERT_EQ(askedQuestions().size(), before + 1);
        EXPECT_EQ(askedQuestions().back().kind, Question::message) << command;
    }
}
