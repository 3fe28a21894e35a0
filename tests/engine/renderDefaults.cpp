// What nobody wrote reads as it renders: callers write only what differs from what they read.
#include "startedEngine.h"
#include "tests/support/enginePicture.h"

#include <cmath>

namespace Lumora {
namespace {

class Defaults : public StartedEngine {
protected:
    Defaults() {
        target = make(NodeType::renderTarget);
        target->connectedNode(Pin::filmSettings)->setPinValue(Pin::resolution, Int2{16, 16});
        target->connectedNode(Pin::camera)->setPinValue(Pin::position, Float3{0, 0, 4});
        target->createInternal(Pin::kernel, NodeType::pathTracingKernel)->setPinValue(Pin::maxSamples, 16);
        target->createInternal(Pin::environment, NodeType::textureEnvironment)->setPinValue(Pin::texture, 0.5F);
        ball = target->createInternal(Pin::mainGeometry, NodeType::sphereLight);
    }
    std::vector<Float3> look() {
        return renderPicture(target, [](const auto& done) { return waitFor(done); }).pixels;
    }

    ApiNode *target = nullptr, *ball = nullptr;
};

TEST_F(Defaults, ReadAsTheyRender) {
    const struct {
        NodeType type;
        Pin pin;
        Pin on = Pin::material; // where the node hangs: on the ball, or on a material that shines
    } cases[] = {
        {NodeType::diffuseMaterial, Pin::diffuse},
        {NodeType::diffuseMaterial, Pin::opacity},
        {NodeType::glossyMaterial, Pin::specular},
        {NodeType::specularMaterial, Pin::reflection},
        {NodeType::metallicMaterial, Pin::specular},
        {NodeType::universalMaterial, Pin::albedo},
        {NodeType::universalMaterial, Pin::specular},
        {NodeType::standardSurface, Pin::baseColor},
        {NodeType::standardSurface, Pin::baseWeight},
        {NodeType::hairMaterial, Pin::albedo},
        {NodeType::textureEmission, Pin::power, Pin::emission},
        {NodeType::textureEmission, Pin::emissionTexture, Pin::emission},
        {NodeType::blackBodyEmission, Pin::emissionTexture, Pin::emission},
    };
    for (const auto& [type, pin, on] : cases) {
        SCOPED_TRACE(std::to_string(std::int32_t(type)) + ", pin " + std::to_string(std::int32_t(pin)));
        ApiNode* holder = on == Pin::material ? ball : ball->createInternal(Pin::material, NodeType::diffuseMaterial);
        ApiNode* node = holder->createInternal(on, type);
        const auto fresh = look();
        const Float3 read = node->getPinFloat3(pin);
        EXPECT_NE(read, Float3{});
        node->setPinValue(pin, read);
        EXPECT_EQ(look(), fresh);
        node->setPinValue(pin, Float3{});
        EXPECT_EQ(node->getPinFloat3(pin), Float3{});
        EXPECT_NE(look(), fresh);
    }
}

// A picture of one grey, 128 of 255, on a lamp.
TEST_F(Defaults, OfAnImageAreThoseOfAScreen) {
    ApiNode* image = ball->createInternal(Pin::material, NodeType::diffuseMaterial)
                         ->createInternal(Pin::emission, NodeType::textureEmission)
                         ->createInternal(Pin::emissionTexture, NodeType::imageTexture);
    ball->connectedNode(Pin::material)->setPinValue(Pin::diffuse, 0.F);
    ball->connectedNode(Pin::material)->connectedNode(Pin::emission)->setPinValue(Pin::surfaceBrightness, true);
    const std::vector<std::uint8_t> pixel{128, 128, 128, 255};
    image->set(Attribute::pixelSize, Int2{1, 1}, false);
    image->set(Attribute::pixelData, pixel, true);
    ApiNode* space = image->connectedNode(Pin::colorSpace);
    ASSERT_NE(space, nullptr);
    const auto middle = [&] { return look()[8 * 16 + 8].x; };
    constexpr float kGrey = 128 / 255.F;

    EXPECT_EQ(space->getInt(Attribute::colorSpace), 2);
    EXPECT_FLOAT_EQ(image->getPinFloat(Pin::gamma), 2.2F);
    EXPECT_NEAR(middle(), std::pow(kGrey, 2.2F), 0.003);
    image->setPinValue(Pin::gamma, 1.F);
    EXPECT_NEAR(middle(), kGrey, 0.003);
    image->setPinValue(Pin::gamma, 2.2F);
    space->set(Attribute::colorSpace, 0, true); // no colours: the numbers as they are
    EXPECT_NEAR(middle(), kGrey, 0.003);
    space->set(Attribute::colorSpace, 1, true);
    EXPECT_NEAR(middle(), 0.2159F, 0.003);
}

} // namespace
} // namespace Lumora
