// Figures of a running render, and engine updates, on a scene of nothing but light.
#include "core/engine/apiUpdate.h"
#include "core/engine/renderStats.h"
#include "core/flags.h"
#include "tests/support/host.h"
#include "tests/support/module.h"

#include <regex>

using namespace Lumora;

namespace {

class RenderThreadsTest : public ModuleTest {
protected:
    void SetUp() override {
        ModuleTest::SetUp();
        ASSERT_TRUE(apiMode_Shared_start());
        engineStarted = true; // the module stops it
        target = ApiNode::create(NodeType::renderTarget, ApiProjectManager::rootNodeGraph(), true);
        target->inputNode(Pin::filmSettings)->setPinValue(Pin::resolution, Int2{16, 16}, true);
        target->createInternal(Pin::kernel, NodeType::pathTracingKernel, true, true)
            ->setPinValue(Pin::maxSamples, 16, true);
        target->connectTo(Pin::environment,
                          ApiNode::create(NodeType::textureEnvironment, ApiProjectManager::rootNodeGraph(), true));
    }

    static Bool finished() {
        return ApiRenderEngine::getRenderResultStatistics().state == resultState::finished && canApiUpdate();
    }

    ApiNode* target = nullptr;
};

} // namespace

TEST_F(RenderThreadsTest, StatusCountsSamples) {
    EXPECT_EQ(getRenderStatusText(0, 3).line, "");
    EXPECT_EQ(getRenderStatusText(0, 3).samples, "....");
    Float32 fraction = 1;
    EXPECT_FALSE(getPassProgress(0, fraction));
    EXPECT_EQ(fraction, 0);

    ApiRenderEngine::setRenderTargetNode(target);
    EXPECT_TRUE(ApiUpdate("test"));
    ASSERT_TRUE(bench::waitUntil(finished));

    const RenderStatusText text = getRenderStatusText(0, statusDetails | statusTextures, {400, 300});
    const char* line = R"( Rendering:%100 sps:[\d.]+ Render time:00:00:\d\dsec\. spp/maxspp:16/16 Mem:\d+/\d+/\d+Mb)"
                       R"( Tri:0/0 hair:0 Mesh:0 clevel:\d+ size:400\*300 Textures: grey8/16: 0/0  rgb32/64: 0/0)";
    EXPECT_TRUE(std::regex_match(text.line.ToUtf8(), std::regex(line))) << text.line.ToUtf8();
    EXPECT_EQ(text.percent, "100%");
    EXPECT_EQ(text.samples, "16/16");

    EXPECT_TRUE(getPassProgress(0, fraction));
    EXPECT_EQ(fraction, 1);
    EXPECT_FALSE(getPassProgress(1234, fraction)); // not rendered
    Float64 beauty = 0, info = 0, extra = 0;
    EXPECT_TRUE(getRenderProgress(beauty, info, extra));
    EXPECT_GE(beauty, 1);
    EXPECT_EQ(std::pair(info, extra), std::pair(-1.0, -1.0));

    target->connectedNode(Pin::kernel)->setPinValue(Pin::maxSamples, 4, true);
    EXPECT_TRUE(ApiUpdate("fewer"));
    const auto isFewer = [] { return getRenderStatusText(0, 0).samples == "16/4"; };
    ASSERT_TRUE(bench::waitUntil(isFewer));
    EXPECT_EQ(getRenderStatusText(0, 0).percent, "100%");
}

TEST_F(RenderThreadsTest, UpdateIsRefusedWhileOneRunsAndTheImageLags) {
    target->inputNode(Pin::filmSettings)->setPinValue(Pin::resolution, Int2{4000, 4000}, true); // takes its time
    ApiRenderEngine::setRenderTargetNode(target);
    newLog();
    EXPECT_TRUE(ApiUpdate("first"));
    EXPECT_TRUE(
        std::regex_search(newLog(), std::regex(R"(\[1\] ApiUpdate Wait:0 Caller:first tm:[\d.]+ms\.  \[OK\]\n)")));
    ASSERT_LT(ApiRenderEngine::getRenderImageChangeLevel(), ApiRenderEngine::getCurrentChangeLevel());
    EXPECT_TRUE(canApiUpdate());

    apiUpdateRunning = true;
    EXPECT_FALSE(canApiUpdate());
    EXPECT_FALSE(ApiUpdate("second", true));
    EXPECT_TRUE(newLog().ends_with("ApiUpdate Wait:1 Caller:second [FALSE]\n"));
    apiUpdateRunning = false;
}
