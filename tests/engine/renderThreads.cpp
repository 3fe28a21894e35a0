// The renderer in the background: when images begin, go on, end and fail, and what its callers can rely on.

#include "renderScene.h"

#include "platform/engine/render/renderer.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

using namespace Lumora;
using namespace Lumora::Render;

namespace {

struct RendererThreads : testing::Test {
    RendererThreads() {
        scene.samples = 8;
        scene.objects = {ball(1, material(NodeType::diffuseMaterial, Vec3{0.5F}))};
        scene.surroundings = Vec3{1};
    }

    void commit() { renderer.commit(scene.target(), ++level, 0, 25); }

    // Callers have only this to wait with.
    template <class Condition>
    static bool soon(Condition condition) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
        while (!condition())
            if (std::chrono::steady_clock::now() > end)
                return false;
            else
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return true;
    }
    bool finished() {
        return soon(
            [&] { return renderer.imageLevel() == level && renderer.statistics().state == resultState::finished; });
    }

    Scene scene;
    NodeRef base;
    std::uint64_t level = 0;
    std::atomic<int> images{0}, failures{0};
    Renderer renderer{{[this] { ++images; }, [this] { ++failures; }, {}}};
};

TEST_F(RendererThreads, FinishesEveryPassThatWasAskedFor) {
    scene.passes.set(Pin::passZDepth, 1.F).set(Pin::infoPassMaxSamples, 3.F);
    scene.imager.set(Pin::denoise, 1.F);
    EXPECT_FALSE(renderer.picture(renderPass::beauty, Encoding::linear));
    commit();
    ASSERT_TRUE(finished());
    const RenderResultStatistics s = renderer.statistics();
    std::vector<std::int32_t> ids;
    for (const RenderPassStatistics& pass : s.passes) {
        ids.push_back(pass.passId);
        EXPECT_EQ(pass.progress, 1);
        EXPECT_TRUE(renderer.picture(pass.passId, Encoding::mapped));
    }
    EXPECT_EQ(ids, (std::vector<std::int32_t>{renderPass::beauty, renderPass::denoisedBeauty, renderPass::zDepth}));
    EXPECT_EQ(s.samplesPerPixel(renderPass::beauty), 8U);
    EXPECT_EQ(s.samplesPerPixel(renderPass::zDepth), 3U);
    EXPECT_TRUE(soon([&] { return images > 0; }));
}

TEST_F(RendererThreads, BeginsAnewOnlyForEditsThatShow) {
    commit();
    ASSERT_TRUE(finished());
    const NodeRef same = scene.target();
    renderer.commit(same, ++level, 0, 25);
    ASSERT_TRUE(finished());
    renderer.commit(same, ++level, 0, 25); // something that hangs on nothing rendered
    EXPECT_EQ(renderer.imageLevel(), level);
    EXPECT_EQ(renderer.statistics().beautySamples, 8U);

    auto mapped = std::make_shared<NodeState>(*same); // another exposure
    mapped->inputs[std::size_t(staticInputIndex(NodeType::renderTarget, Pin::imager))] =
        Node(NodeType::cameraImager).set(Pin::exposure, 0.5F);
    const float before = renderer.picture(renderPass::beauty, Encoding::mapped)->pixels[0];
    renderer.commit(mapped, ++level, 0, 25);
    EXPECT_EQ(renderer.statistics().beautySamples, 8U);
    EXPECT_NEAR(renderer.picture(renderPass::beauty, Encoding::mapped)->pixels[0], before / 2, 0.01);

    scene.objects = {ball(0.5F, nullptr)};
    renderer.pause(); // so that nothing is rendered between the two lines
    commit();
    EXPECT_EQ(renderer.statistics().beautySamples, 0U);
    EXPECT_EQ(renderer.imageLevel(), level);
    renderer.proceed();
    EXPECT_TRUE(finished());
}

TEST_F(RendererThreads, ComposesOutputsAnewFromTheSameImage) {
    const auto shown = [this](const NodeRef& source, float gain) {
        const NodeRef output =
            Node(NodeType::aovColorCorrection).set(Pin::input, source).set(Pin::gain, gain).set(Pin::saturation, 1.F);
        auto target = std::make_shared<NodeState>(*base);
        target->inputs[std::size_t(staticInputIndex(NodeType::renderTarget, Pin::aovOutputGroup))] =
            Node(NodeType::aovOutputGroup).add(output);
        renderer.commit(target, ++level, 0, 25);
        const bool goesOn = renderer.statistics().beautySamples == 8;
        EXPECT_TRUE(finished());
        return std::pair(goesOn, renderer.picture(renderPass::aovOutput0, Encoding::linear)->pixels[0]);
    };
    base = scene.target();
    const NodeRef beauty = Node(NodeType::renderAovOutput).set(Pin::input, 0.F),
                  mixer = Node(NodeType::lightMixer).set(Pin::ambientLightOn, 1.F); // needs other passes
    const float once = shown(beauty, 1).second;
    EXPECT_EQ(shown(beauty, 2), std::pair(true, 2 * once));
    EXPECT_GT(shown(mixer, 1).second, 0);
}

TEST_F(RendererThreads, SampleLimitContinuesOrEndsTheSameImage) {
    const auto limited = [this](float samples) {
        auto target = std::make_shared<NodeState>(*base);
        NodeRef& kernel = target->inputs[std::size_t(staticInputIndex(NodeType::renderTarget, Pin::kernel))];
        auto changed = std::make_shared<NodeState>(*kernel);
        changed->inputs[std::size_t(staticInputIndex(kernel->type, Pin::maxSamples))] =
            Node::floats(NodeType::floatValue, {samples});
        kernel = changed;
        renderer.commit(target, ++level, 0, 25);
        base = target;
    };
    base = scene.target();
    renderer.commit(base, ++level, 0, 25);
    ASSERT_TRUE(finished());
    limited(20);
    EXPECT_GE(renderer.statistics().beautySamples, 8U);
    ASSERT_TRUE(finished());
    EXPECT_EQ(renderer.statistics().beautySamples, 20U);
    limited(1e6F);
    ASSERT_TRUE(soon([&] { return renderer.statistics().beautySamples > 25; }));
    limited(10);
    ASSERT_TRUE(finished());
    EXPECT_GT(renderer.statistics().beautySamples, 25U);
    EXPECT_EQ(renderer.statistics().progress(renderPass::beauty), 1);
}

TEST_F(RendererThreads, PausesStopsAndGoesOn) {
    scene.samples = 1000000;
    commit();
    ASSERT_TRUE(soon([&] { return renderer.statistics().beautySamples > 2; }));
    renderer.pause();
    EXPECT_TRUE(renderer.paused());
    std::uint32_t held = 0;
    ASSERT_TRUE(soon([&] {
        return std::exchange(held, renderer.statistics().beautySamples) == renderer.statistics().beautySamples;
    }));
    renderer.proceed();
    EXPECT_TRUE(soon([&] { return renderer.statistics().beautySamples > held + 2; }));
    renderer.stop();
    commit();
    EXPECT_EQ(renderer.imageLevel(), level); // nobody waits for a stopped image
    renderer.restart();
    EXPECT_TRUE(soon([&] { return renderer.statistics().beautySamples > 2; }));
    renderer.commit(nullptr, ++level, 0, 25);
    EXPECT_EQ(renderer.imageLevel(), level);
    EXPECT_EQ(renderer.statistics().state, resultState::idle);
}

TEST_F(RendererThreads, DenoisesBeforeTheEndUnlessToldOtherwise) {
    scene.samples = 1000000;
    scene.imager.set(Pin::denoise, 1.F).set(Pin::minDenoiserSamples, 2.F);
    commit();
    EXPECT_TRUE(soon([&] { return renderer.statistics().denoisedSamples > 0; }));
    scene.imager.set(Pin::denoiseOnCompletion, 1.F);
    commit();
    ASSERT_TRUE(soon([&] { return renderer.statistics().beautySamples > 20; }));
    EXPECT_EQ(renderer.statistics().denoisedSamples, 0U);
}

TEST_F(RendererThreads, FailsWithoutLeavingAnyoneWaiting) {
    renderer.failNext();
    commit();
    ASSERT_TRUE(finished());
    EXPECT_TRUE(soon([&] { return failures == 1; }));
    EXPECT_TRUE(renderer.statistics().passes.empty());
    commit(); // nothing renders until the failure is reset
    EXPECT_EQ(renderer.imageLevel(), level);
    scene.width = scene.height = 60000; // more than any memory
    commit();
    renderer.resetFailure();
    EXPECT_TRUE(soon([&] { return failures == 2; }));
    scene.width = scene.height = 16;
    commit();
    renderer.resetFailure();
    EXPECT_TRUE(soon([&] { return renderer.statistics().beautySamples == 8; }));
}

TEST_F(RendererThreads, TakesAFilmWithoutPixels) {
    scene.width = scene.height = 0;
    commit();
    EXPECT_TRUE(finished());
    EXPECT_FALSE(renderer.picture(renderPass::beauty, Encoding::linear));
    scene.width = scene.height = 8;
    commit();
    ASSERT_TRUE(finished());
    EXPECT_EQ(renderer.picture(renderPass::beauty, Encoding::linear)->width, 8);
}

TEST_F(RendererThreads, RegionRendersOnlyItsPixels) {
    scene.objects = {wall(20, 20, glowing(1))};
    commit();
    ASSERT_TRUE(finished());
    scene.objects = {wall(20, 20, glowing(0.25F))};
    renderer.setRegion({true, 4, 4, 12, 12});
    commit();
    ASSERT_TRUE(finished());
    const PictureRef picture = renderer.picture(renderPass::beauty, Encoding::linear);
    EXPECT_NEAR(pixel(*picture, 8, 8).x, 0.25, 0.001);
    EXPECT_NEAR(pixel(*picture, 1, 1).x, 1, 0.001); // as it was before

    scene.width = scene.height = 20; // then there is nothing to keep
    commit();
    ASSERT_TRUE(finished());
    EXPECT_NEAR(pixel(*renderer.picture(renderPass::beauty, Encoding::linear), 18, 18).x, 0.25, 0.001);
}

// Edits, pictures and questions at the same time.
TEST_F(RendererThreads, AnswersWhileItRenders) {
    scene.samples = 1000000;
    scene.passes.set(Pin::passNormalShading, 1.F);
    renderer.setSubSampling(4);
    std::atomic<bool> done{false};
    std::vector<std::thread> askers;
    for (int i = 0; i < 3; ++i)
        askers.emplace_back([&] {
            while (!done) {
                renderer.picture(renderPass::beauty, Encoding::mapped);
                renderer.picture(renderPass::normalShading, Encoding::linear);
                renderer.pick(8, 8, 4, true);
                renderer.geometryStatistics();
                renderer.memory();
            }
        });
    for (int i = 0; i < 30; ++i) {
        scene.eye = {0.01F * float(i), 0, 5};
        commit();
        ASSERT_TRUE(soon([&] { return renderer.imageLevel() == level; }));
    }
    done = true;
    for (std::thread& asker : askers) asker.join();
}

TEST(Preview, ShowsMaterialsAndTextures) {
    constexpr int kSize = 24;
    std::vector<float> pixels(kSize * kSize * 4);
    const auto middle = [&](int c) { return pixels[std::size_t(4 * (kSize / 2 * kSize + kSize / 2) + c)]; };
    ASSERT_TRUE(renderPreview(material(NodeType::diffuseMaterial, {0.8F, 0.05F, 0.05F}), kSize, kSize, 8, 1,
                              previewType::material, pixels.data()));
    EXPECT_GT(middle(0), 4 * middle(1));
    ASSERT_TRUE(
        renderPreview(Node::color({0.25F, 0.5F, 0.75F}), kSize, kSize, 1, 1, previewType::texture, pixels.data()));
    for (int c = 0; c < 3; ++c) EXPECT_NEAR(middle(c), 0.25F * float(c + 1), 0.01);
    EXPECT_FALSE(renderPreview(nullptr, kSize, kSize, 1, 1, previewType::material, pixels.data()));
    EXPECT_FLOAT_EQ(middle(0), 0.5F);
}

} // namespace
