// What the band below the live image tells and offers.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/network.h"
#include "core/pluginPrefs.h"
#include "platform/engine/testing.h"
#include "render/aovs/aovList.h"
#include "tests/viewer/liveViewer.h"
#include "viewer/images/imageTransfer.h"

#include <cstdlib>

namespace {

class InfoBarTest : public LiveViewerTest {
protected:
    static RenderView& view() { return renderDlg->view; }
    BaseShader* addPass(Lumora::NodeType type) const {
        BaseVideoPost* videoPost = BaseVideoPost::Alloc(pluginId::VPrenderer);
        document->GetActiveRenderData()->InsertVideoPost(videoPost);
        videoPost->SetParameter(3280, true); // render passes
        return addRenderAov(videoPost, type);
    }
    // Its height, over an empty view.
    Int32 measure() const {
        const std::string file = home.path + "/view.png";
        const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
        view().Redraw();
        EXPECT_TRUE(bench::savePicture(view(), file) && picture->Init(Filename(file)) == imageResult::IMAGERESULT_OK);
        constexpr Int32 kBelowTexts = 60, kColumn = 2;
        const auto brightness = [&](Int32 y) {
            Int32 red = 0, green = 0, blue = 0;
            picture->GetPixel(kColumn, y, red, green, blue);
            return red + green + blue;
        };
        Int32 y = kBelowTexts;
        while (y < picture->GetBh() && brightness(y) == brightness(kBelowTexts)) ++y;
        return picture->GetBh() - y;
    }
};

} // namespace

TEST_F(InfoBarTest, AnotherPassIsLookedAtWhileTheRenderGoesOn) {
    addPass(Lumora::NodeType::diffuseAov);
    liveSettings->setByName("DL", "maxsamples", false, 1'000'000);
    sendScene();
    ASSERT_TRUE(waitForLevel());
    view().Redraw();
    ASSERT_EQ(view().infoBar.passList.size(), 2u);
    const cButton& diffuse = view().infoBar.passList[1];
    const UInt64 before = ApiRenderEngine::getCurrentChangeLevel();
    EXPECT_TRUE(bench::click(view(), {Int32(diffuse.x) + 5, Int32(diffuse.y) + 5}));
    bench::runFor(500);
    EXPECT_EQ(shownPass->id, diffuse.command);
    EXPECT_TRUE(diffuse.active);
    EXPECT_EQ(ApiRenderEngine::getCurrentChangeLevel(), before);
}

TEST_F(InfoBarTest, TheNoisePassGoesWithItsSwitch) {
    BaseShader* noise = addPass(Lumora::NodeType::noiseAov);
    sendScene();
    ASSERT_TRUE(waitForLevel());
    view().Redraw();
    ASSERT_EQ(view().infoBar.passList.size(), 2U);
    noise->SetParameter(nodes::renderAovParam::enabled, false);
    EventAdd();
    EXPECT_TRUE(bench::waitUntil([] {
        view().Redraw();
        return view().infoBar.passList.empty();
    }));
}

TEST_F(InfoBarTest, ALowImageIsNotHidden) {
    ASSERT_TRUE(bench::resizeWindow(*renderDlg, 1000, 700));
    const Int32 whole = measure();
    ASSERT_TRUE(bench::resizeWindow(*renderDlg, 1000, 360));
    const Int32 line = measure();
    EXPECT_GT(line, 20);
    EXPECT_GT(whole, line + 40);
}

TEST_F(InfoBarTest, OtherMachinesAreCounted) {
    pluginPrefs->infoBarMode = 1;
    ASSERT_TRUE(bench::chooseMenu(*renderDlg, viewerCommand::netRendering));
    sendScene();
    ASSERT_TRUE(waitForLevel());
    Lumora::Testing::setSlaves({{1, "north", Lumora::slaveState::running}, {2, "south", Lumora::slaveState::free}});
    ASSERT_TRUE(bench::waitUntil([] {
        const Lumora::NetRenderStatus status = getNetStatus();
        return status.slaves == 1 && status.devicesTotal == 2;
    }));
    if (const char* folder = std::getenv("KEEP_PICTURES")) {
        view().Redraw();
        EXPECT_TRUE(bench::savePicture(view(), std::string(folder) + "/network.png"));
    }
}
