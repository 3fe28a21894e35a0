// Textures by themselves: their colours at a place, and what their parameters do.
#include "renderScene.h"

#include "platform/engine/render/renderer.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace Lumora::Render {
namespace {

struct Pattern {
    const char* name;
    NodeRef texture;
    Vec3 uvw;
    Vec3 color;
};
Node image() { // lower left red, lower right green, upper left blue, upper right white
    return Node(NodeType::imageTexture)
        .set(Attribute::pixelData,
             attributeData<std::uint8_t>({255, 0, 0, 255, 0, 255, 0, 255, 0, 0, 255, 255, 255, 255, 255, 255}))
        .set(Attribute::pixelSize, attributeData<std::int32_t>({2, 2}));
}
NodeRef scaled(const NodeRef& texture, float scale) {
    auto node = std::make_shared<NodeState>(*texture);
    node->inputs[std::size_t(staticInputIndex(node->type, Pin::transform))] =
        Node(NodeType::transformValue).set(Attribute::scale, attributeData<float>({scale, scale, 1}, 3));
    return node;
}
NodeRef two(NodeType type, Vec3 a, Vec3 b) {
    return Node(type).set(Pin::texture1, Node::color(a)).set(Pin::texture2, Node::color(b));
}

const Vec3 kA{0.5F, 0.25F, 1}, kB{0.5F, 1, 0};
const Vec3 kSome{0.8F, 0.4F, 0.2F};
Node adjusted() {
    return Node(NodeType::imageAdjustment).set(Pin::input, Node::color(kSome));
}
Node jittered() {
    return Node(NodeType::jitteredColorCorrection).set(Pin::texture, Node::color(kSome));
}
Node keyed(Vec3 color) { // green becomes blue
    return Node(NodeType::colorKey).set(Pin::input, Node::color(color)).set(Pin::fillColor, Node::color({0, 0, 1}));
}

TEST(Textures, HaveTheirColorAtAPoint) {
    const Pattern kCases[] = {
        Pattern{"ImageLowerLeft", image(), {0.25F, 0.25F, 0}, {1, 0, 0}},
        Pattern{"ImageUpperLeft", image(), {0.25F, 0.75F, 0}, {0, 0, 1}},
        Pattern{"ImageRepeats", image(), {1.75F, 0.25F, 0}, {0, 1, 0}},
        // Half as large around the middle: twice as many.
        Pattern{"ImageScaled", scaled(image(), 0.5F), {0.375F, 0.375F, 0}, {1, 0, 0}},
        Pattern{"Multiply", two(NodeType::multiplyTexture, kA, kB), {}, {0.25F, 0.25F, 0}},
        Pattern{"Add", two(NodeType::addTexture, kA, kB), {}, {1, 1.25F, 1}},
        Pattern{"Subtract", two(NodeType::subtractTexture, kA, kB), {}, {0, -0.75F, 1}},
        Pattern{"Mix",
                Node(NodeType::mixTexture)
                    .set(Pin::amount, 0.25F)
                    .set(Pin::texture1, Node::color(kA))
                    .set(Pin::texture2, Node::color(kB)),
                {},
                {0.5F, 0.4375F, 0.75F}},
        Pattern{"PowerOfSpectrumFromImage",
                Node(NodeType::gaussianSpectrum).set(Pin::width, 1e6F).set(Pin::power, image()),
                {0.25F, 0.75F, 0},
                {0, 0, 1}},
        Pattern{"ChecksFirst", Node(NodeType::checksMixTexture), {0.25F, 0.25F, 0}, Vec3{0}},
        Pattern{"ChecksSecond", Node(NodeType::checksMixTexture), {0.75F, 0.25F, 0}, Vec3{1}},
        Pattern{"Gradient",
                Node(NodeType::gradientTexture)
                    .set(Pin::input, 0.25F)
                    .set(Pin::rampInterpolation, 2.F)
                    .set(Pin::minimum, Node::color({0, 0, 1}))
                    .set(Pin::maximum, Node::color({1, 0, 0})),
                {},
                {0.25F, 0, 0.75F}},
        Pattern{"Inverted", Node(NodeType::invertTexture).set(Pin::texture, Node::color(kA)), {}, {0.5F, 0.75F, 0}},
        Pattern{"GreyByCorrection",
                Node(NodeType::colorCorrectionTexture)
                    .set(Pin::texture, Node::color({1, 0, 0}))
                    .set(Pin::saturation, 0.F)
                    .set(Pin::brightness, 2.F),
                {},
                Vec3{0.4252F}},
        Pattern{"OppositeHue",
                Node(NodeType::colorCorrectionTexture).set(Pin::texture, Node::color({1, 0, 0})).set(Pin::hue, 1.F),
                {},
                {0, 2 / 3.F, 2 / 3.F}},
        // An adjustment that was just inserted changes nothing.
        Pattern{"AdjustmentAtFirst", adjusted(), {}, kSome},
        Pattern{"AdjustmentBypassed", adjusted().set(Pin::invert, 1.F).set(Pin::bypass, 1.F), {}, kSome},
        Pattern{"AdjustmentHalf", adjusted().set(Pin::invert, 1.F).set(Pin::strength, 0.5F), {}, Vec3{0.5F}},
        Pattern{"AdjustmentOff", adjusted().set(Pin::invert, 1.F).set(Pin::brightnessAdjustment, 0.F), {}, kSome},
        Pattern{
            "AdjustmentOfOtherHues",
            adjusted().set(Pin::invert, 1.F).set(Pin::hueRangeOn, 1.F).set(Pin::affectedHue, Node::color({0, 0, 1})),
            {},
            kSome},
        Pattern{"AdjustmentOfThisHue",
                adjusted().set(Pin::invert, 1.F).set(Pin::hueRangeOn, 1.F).set(Pin::affectedHue, Node::color(kSome)),
                {},
                Vec3{1} - kSome},
        Pattern{"Lifted", adjusted().set(Pin::lift, 0.5F), {}, {0.9F, 0.7F, 0.6F}},
        Pattern{"ContrastAroundPivot", adjusted().set(Pin::contrast, 0.5F).set(Pin::pivot, 0.F), {}, kSome * 0.5F},
        Pattern{
            "ChannelsMapped", adjusted().set(Pin::channelMapping, 1.F).set(Pin::redMapping, 9.F), {}, {1, 0.4F, 0.2F}},
        Pattern{"Toned",
                adjusted()
                    .set(Pin::outputTint, 1.F)
                    .set(Pin::midtoneLuminance, luminance(kSome))
                    .set(Pin::midtones, Node::color(kA)),
                {},
                kA},
        Pattern{"Clamped",
                adjusted().set(Pin::clamp, 1.F).set(Pin::clampLow, 0.3F).set(Pin::clampHigh, 0.5F),
                {},
                {0.5F, 0.4F, 0.3F}},
        Pattern{"CorrectedBelowZero",
                Node(NodeType::colorCorrectionTexture).set(Pin::texture, two(NodeType::subtractTexture, kA, kB)),
                {},
                {0, -0.75F, 1}},
        Pattern{"NothingIsInfinite",
                Node(NodeType::subtractTexture)
                    .set(Pin::texture1, adjusted().set(Pin::brightness, 9.F).set(Pin::gamma, 0.01F))
                    .set(Pin::texture2, adjusted().set(Pin::brightness, 9.F).set(Pin::gamma, 0.01F)),
                {},
                Vec3{0}},
        Pattern{"Jittered", jittered().set(Pin::brightnessRange, Vec3{0.5F, 0.5F, 0}), {}, kSome * 0.5F},
        Pattern{
            "JitterMasked", jittered().set(Pin::brightnessRange, Vec3{0.5F, 0.5F, 0}).set(Pin::mask, 0.F), {}, kSome},
        Pattern{"KeyKeepsOthers", keyed(kSome), {0.5F, 0.5F, 0}, kSome},
        Pattern{"KeyFillsItsColor", keyed({0, 0.9F, 0}), {0.5F, 0.5F, 0}, {0, 0, 1}},
        Pattern{"KeyFillsOutside", keyed(kSome), {1.5F, 0.5F, 0}, {0, 0, 1}},
        Pattern{"FieldInside",
                Node(NodeType::sphericalField).set(Pin::radius1, 1.F).set(Pin::radius2, 0.F),
                {0.5F, 0.5F, 0},
                Vec3{1}},
        Pattern{"FieldHalfWay",
                Node(NodeType::sphericalField).set(Pin::radius1, 1.F).set(Pin::radius2, 0.F),
                {0.75F, 0.5F, 0},
                Vec3{0.5F}},
        Pattern{"Baked",
                Node(NodeType::bakingTexture).set(Pin::texture, image()).set(Pin::resolution, Vec3{2, 2, 0}),
                {0.25F, 0.75F, 0},
                {0, 0, 1}},
        Pattern{"BordersOfTheirOwn", image().set(Pin::borderV, 2.F), {1.25F, 1.25F, 0}, Vec3{1}},
        Pattern{"DigitsStandUpright",
                Node(NodeType::digits)
                    .set(Pin::number, 7.F)
                    .set(Pin::digits, 1.F)
                    .set(Pin::texture, Node::color(kB))
                    .set(Pin::onColor, Node::color(kA))
                    .set(Pin::useOffColor, 0.F),
                {0.5F, 0.9F, 0},
                kA},
        Pattern{"PassedOn", Node(NodeType::captureAov).set(Pin::texture, Node::color(kA)), {}, kA}};
    for (const Pattern& pattern : kCases) {
        SCOPED_TRACE(pattern.name);
        ImageCache images;
        TextureCompiler compiler(images);
        Point point;
        point.uvw = pattern.uvw;
        const Vec3 color = compiler.compile(*pattern.texture)(point);
        for (int c = 0; c < 3; ++c) EXPECT_NEAR(color[c], pattern.color[c], 0.001);
    }
}

// Each pixel holds the mean of what lies in it.
TEST(Textures, AreBakedFromManyPoints) {
    const auto seen = [](float rate) {
        ImageCache images;
        TextureCompiler compiler(images);
        const auto bright = Node(NodeType::clampTexture)
                                .set(Pin::input, Node(NodeType::uvCoordinate))
                                .set(Pin::minimum, 0.5F)
                                .set(Pin::maximum, 1.F);
        const Texture baked = compiler.compile(*NodeRef(Node(NodeType::bakingTexture)
                                                            .set(Pin::texture, bright)
                                                            .set(Pin::resolution, Vec3{1, 1, 0})
                                                            .set(Pin::samplingRate, rate)));
        float sum = 0;
        constexpr int kLooks = 4096;
        for (int i = 0; i < kLooks; ++i) {
            Point point;
            point.uvw = {0.5F, 0.5F, 0};
            point.random = float(i) / kLooks;
            sum += baked(point).x / kLooks;
        }
        return sum;
    };
    EXPECT_NEAR(seen(1), 0.5, 0.001); // its middle
    EXPECT_NEAR(seen(64), 0.625, 0.01);
}

NodeRef layered(const std::vector<NodeRef>& layers) { // from the highest
    auto all = std::make_shared<NodeState>(*NodeRef(Node(NodeType::compositeTexture)));
    all->inputs.insert(all->inputs.end(), layers.begin(), layers.end());
    return all;
}

// As a paint program lays a sticker on a photograph.
TEST(Textures, InLayersShowWhatLiesBelowTheirHoles) {
    const NodeRef sticker = Node(NodeType::imageTexture)
                                .set(Attribute::pixelData, attributeData<std::uint8_t>({255, 0, 0, 255, 255, 0, 0, 0}))
                                .set(Attribute::pixelSize, attributeData<std::int32_t>({2, 1}));
    const NodeRef brighter = Node(NodeType::colorCorrectionTexture).set(Pin::texture, sticker);
    const NodeRef captured = Node(NodeType::captureAov).set(Pin::texture, sticker);
    const NodeRef inLayers = layered({Node(NodeType::compositeTextureLayer).set(Pin::input, sticker)});
    for (const NodeRef& top : {sticker, brighter, captured, inLayers}) {
        const NodeRef layers = layered({Node(NodeType::compositeTextureLayer).set(Pin::input, top),
                                        Node(NodeType::compositeTextureLayer).set(Pin::input, Node::color({0, 0, 1}))});
        ImageCache images;
        TextureCompiler compiler(images);
        const Texture texture = compiler.compile(*layers);
        Point point;
        point.uvw = {0.25F, 0.5F, 0};
        EXPECT_EQ(texture(point), (Vec3{1, 0, 0}));
        point.uvw.x = 0.75F;
        EXPECT_EQ(texture(point), (Vec3{0, 0, 1}));
    }
}

// Red on half of the surface, over green on a quarter of it.
TEST(Textures, InLayersAreCombinedByWhatTheyCover) {
    const struct {
        float mode;
        Vec3 color;
    } kCases[] = {
        {1001, {0.5F, 0.125F, 0}},   // source over
        {1004, {0.125F, 0, 0}},      // source in
        {1006, {0.125F, 0.125F, 0}}, // source atop
        {1008, {0.375F, 0.25F, 0}},  // destination over
        {1013, {0.375F, 0.125F, 0}}, // xor
        {1015, {0.5F, 0.25F, 0}},    // plus
    };
    for (const auto& [mode, color] : kCases) {
        const auto layer = [](Vec3 shown, float opacity, float how) {
            return Node(NodeType::compositeTextureLayer)
                .set(Pin::input, Node::color(shown))
                .set(Pin::opacity, opacity)
                .set(Pin::blendMode, how);
        };
        constexpr float kNormal = 16;
        const NodeRef layers = layered({layer({1, 0, 0}, 0.5F, mode), layer({0, 1, 0}, 0.25F, kNormal)});
        ImageCache images;
        TextureCompiler compiler(images);
        EXPECT_EQ(compiler.compile(*layers)({}), color) << mode;
    }
}

// What the button "Spherical ramp" of a gradient makes.
TEST(Textures, AroundAPlaceShowTheirDistance) {
    const Node turned = Node(NodeType::transformValue)
                            .set(Attribute::rotation, attributeData<float>({0, 90, 0}, 3))
                            .set(Attribute::scale, attributeData<float>({1, 1, 1}, 3));
    const NodeRef wave = Node(NodeType::sawWaveTexture)
                             .set(Pin::transform, turned)
                             .set(Pin::projection, Node(NodeType::sphericalProjection));
    ImageCache images;
    TextureCompiler compiler(images);
    const Texture texture = compiler.compile(*wave);
    for (const float distance : {0.1F, 0.4F, 0.9F})
        for (const Vec3 way : {Vec3{1, 0, 0}, Vec3{0, 0.6F, -0.8F}}) {
            Point point;
            point.position = point.object = way * distance;
            EXPECT_NEAR(texture(point).x, distance, 0.001);
        }
}

// Each shows the next one twice, so there are 2^60 ways to the image.
TEST(Textures, ThatShareOthersReadThemOnce) {
    NodeRef shared = image();
    for (int level = 0; level < 60; ++level)
        shared =
            Node(NodeType::mixTexture).set(Pin::amount, 0.5F).set(Pin::texture1, shared).set(Pin::texture2, shared);
    ImageCache images;
    const Texture texture = TextureCompiler(images).compile(*shared);
    Point point;
    for (const auto& [place, color] :
         {std::pair<Vec3, Vec3>{{0.25F, 0.25F, 0}, {1, 0, 0}}, {{0.25F, 0.75F, 0}, {0, 0, 1}}}) {
        point.uvw = place;
        EXPECT_EQ(texture(point), color);
    }
}

TEST(Textures, ReadALampsMeasuredLight) {
    // Other plug-ins may have set a language that writes 0,5.
    struct Comma : std::numpunct<char> {
        char do_decimal_point() const override { return ','; }
    };
    const std::locale usual = std::locale::global(std::locale(std::locale::classic(), new Comma));
    const std::string path = testing::TempDir() + "/lamp.ies";
    // Shines down only: all of it below, half at 45 degrees, none at the side.
    std::ofstream(path)
        << "IESNA:LM-63-1995\n[TEST] x\nTILT=NONE\n1 1000 1 3 1 1 2 0 0 0\n1 1 10\n0 45 90\n0\n200.5 100.25 0\n";
    const NodeRef texture =
        Node(NodeType::greyscaleImageTexture).set(Attribute::fileName, attributeData(std::vector<std::string>{path}));
    ImageCache images;
    TextureCompiler compiler(images);
    const Texture light = compiler.compile(*texture);
    std::locale::global(usual);
    const auto towards = [&](float degrees) {
        Point point;
        const float a = degrees * kPi / 180;
        point.direction = -Vec3{std::sin(a), 0, std::cos(a)}; // from there to the lamp
        return light(point).x;
    };
    EXPECT_NEAR(towards(0), 1, 0.03);
    EXPECT_NEAR(towards(45), 0.5, 0.03);
    EXPECT_NEAR(towards(120), 0, 0.001);
}

// A hundred labelled bottles need one label.
TEST(Textures, OfTheSameFileShareItsImage) {
    const std::string path = testing::TempDir() + "/shared" + std::to_string(getpid()) + ".ies";
    const auto write = [&](const char* angles) {
        std::ofstream(path) << "IESNA\nTILT=NONE\n1 1000 1 2 1 1 2 0 0 0\n1 1 10\n" << angles << "\n0\n200 100\n";
    };
    ImageCache images;
    AttributeRef name; // of the last one
    const auto read = [&] {
        name = attributeData(std::vector<std::string>{path});
        const NodeRef node = Node(NodeType::imageTexture).set(Attribute::fileName, name);
        return images.get(*node, Image::Curve::none, 1);
    };
    write("0 90");
    auto first = read(), second = read();
    ASSERT_TRUE(first);
    EXPECT_EQ(first, second);
    EXPECT_EQ(images.bytes(), first->bytes());
    read();
    images.dropUnused();
    EXPECT_EQ(name.use_count(), 1) << "what is gone is forgotten while others use the file";
    const auto date = std::filesystem::last_write_time(path);
    std::filesystem::rename(path, path + ".old");
    write("0 80"); // as long as before
    std::filesystem::last_write_time(path, date);
    EXPECT_NE(read(), first);
    first.reset();
    images.dropUnused();
    EXPECT_EQ(images.bytes(), second->bytes());
    second.reset();
    images.dropUnused();
    EXPECT_EQ(images.bytes(), 0U);
    std::filesystem::remove(path);
    EXPECT_FALSE(read());
    images.dropUnused();
    EXPECT_EQ(name.use_count(), 2) << "a missing file is remembered as long as somebody names it";
    const std::weak_ptr last = name;
    name.reset();
    images.dropUnused();
    EXPECT_TRUE(last.expired());
}

TEST(Textures, NormalMapsAreFlatterTheWeakerTheyAre) {
    ImageCache images;
    Point point;
    point.uvw = {0.25F, 0.25F, 0};
    const auto normalOf = [&](float power) {
        const NodeRef material = Node(NodeType::diffuseMaterial).set(Pin::normal, image().set(Pin::power, power));
        const Vec3 normal = TextureCompiler(images).normalsOn(*material, Pin::normal)(point);
        return std::vector{normal.x, normal.y, normal.z};
    };
    EXPECT_EQ(normalOf(0), (std::vector{0.5F, 0.5F, 1.F}));
    EXPECT_EQ(normalOf(0.5F), (std::vector{0.75F, 0.25F, 0.5F}));
    EXPECT_EQ(normalOf(1), (std::vector{1.F, 0.F, 0.F}));
}

// What hangs on a texture pin, with all its defaults.
TEST(Textures, AreAllDrawn) {
    using enum NodeType;
    constexpr NodeType kTextures[] = {turbulenceTexture,
                                      floatTexture,
                                      gaussianSpectrum,
                                      rgbSpectrum,
                                      imageTexture,
                                      alphaImageTexture,
                                      greyscaleImageTexture,
                                      mixTexture,
                                      multiplyTexture,
                                      cosineMixTexture,
                                      clampTexture,
                                      sawWaveTexture,
                                      triangleWaveTexture,
                                      sineWaveTexture,
                                      checksMixTexture,
                                      invertTexture,
                                      marbleTexture,
                                      ridgedFractal,
                                      gradientTexture,
                                      falloffMap,
                                      colorCorrectionTexture,
                                      dirtTexture,
                                      randomColor,
                                      noiseTexture,
                                      polygonSide,
                                      wCoordinate,
                                      addTexture,
                                      compareTexture,
                                      subtractTexture,
                                      triplanarTexture,
                                      instanceColor,
                                      instanceRange,
                                      bakingTexture,
                                      oslTexture,
                                      uvwTransform,
                                      toonRampTexture,
                                      imageTiles,
                                      colorAttribute,
                                      floatAttribute,
                                      spotlightDistribution,
                                      hostNoiseTexture,
                                      chaosTexture,
                                      channelPick,
                                      channelMerge,
                                      raySwitch,
                                      channelInvert,
                                      channelMap,
                                      compositeTexture,
                                      iridescent,
                                      volumeToTexture,
                                      voronoiSmoothContours,
                                      tilePatterns,
                                      proceduralEffects,
                                      chainmail,
                                      moireMosaic,
                                      colorSquares,
                                      stripes,
                                      flakes,
                                      fractal,
                                      hagelslag,
                                      glowingCircle,
                                      curvatureTexture,
                                      angularField,
                                      planarField,
                                      shapeField,
                                      sphericalField,
                                      rainBump,
                                      scratches,
                                      snowEffect,
                                      compositeTextureLayer,
                                      floatsToColor,
                                      float3ToColor,
                                      captureAov,
                                      floatToGrey,
                                      circleSpiral,
                                      rayDirection,
                                      normal,
                                      position,
                                      relativeDistance,
                                      uvCoordinate,
                                      zDepth,
                                      gradientGenerator,
                                      randomMap,
                                      range,
                                      surfaceTangentDpdu,
                                      surfaceTangentDpdv,
                                      samplePosition,
                                      mathBinary,
                                      mathUnary,
                                      fanSpiral,
                                      tripper,
                                      fractalFlowNoise,
                                      fractalNoise,
                                      rotFractal,
                                      colorKey,
                                      imageAdjustment,
                                      jitteredColorCorrection,
                                      objectLayerColor,
                                      colorSpaceConversion,
                                      instanceHighlight,
                                      starField,
                                      digits};
    ImageCache images;
    for (const NodeType type : kTextures) {
        SCOPED_TRACE(int(type));
        TextureCompiler compiler(images);
        const NodeRef node = Node(type);
        Texture texture;
        ASSERT_NO_THROW(texture = compiler.compile(*node));
        Point point;
        point.uvw = {0.3F, 0.6F, 0};
        EXPECT_TRUE(finite(texture(point)));
    }
    const NodeRef other = Node(diffuseMaterial);
    EXPECT_THROW(TextureCompiler(images).compile(*other), std::logic_error);
    // Where something else is wired to a colour, nothing is.
    const NodeRef bare = Node(diffuseMaterial), wired = Node(diffuseMaterial).set(Pin::diffuse, Node(textureEmission));
    ASSERT_TRUE(wired->input(Pin::diffuse));
    EXPECT_EQ(TextureCompiler(images).on(*wired, Pin::diffuse)({}),
              TextureCompiler(images).on(*bare, Pin::diffuse)({}));
}

NodeRef glowingWith(const NodeRef& texture) {
    return Node(NodeType::diffuseMaterial)
        .set(Pin::diffuse, 0.F)
        .set(Pin::emission, Node(NodeType::textureEmission)
                                .set(Pin::power, 1.F)
                                .set(Pin::surfaceBrightness, 1.F)
                                .set(Pin::emissionTexture, texture));
}

// ---- pictures of a texture

constexpr int kSize = 24;
std::vector<float> drawn(const NodeRef& look) {
    std::vector<float> pixels(std::size_t(kSize) * kSize * 4);
    EXPECT_TRUE(renderPreview(look, kSize, kSize, 4, 1, previewType::texture, pixels.data()));
    EXPECT_TRUE(std::ranges::all_of(pixels, [](float v) { return std::isfinite(v); }));
    return pixels;
}
float difference(const std::vector<float>& a, const std::vector<float>& b) {
    float sum = 0;
    for (std::size_t i = 0; i < a.size(); ++i) sum += std::min(1.F, std::abs(a[i] - b[i]));
    return sum / float(a.size());
}
NodeRef enlarged(float scale) {
    return Node(NodeType::transformValue).set(Attribute::scale, attributeData<float>({scale, scale, 1}, 3));
}

TEST(Textures, EachChoiceIsAPictureOfItsOwn) {
    using enum NodeType;
    const struct {
        NodeType type;
        Pin pin;
        int first, last;
    } cases[] = {{hostNoiseTexture, Pin::noiseType, -1, 30},   {proceduralEffects, Pin::operation, 0, 20},
                 {tilePatterns, Pin::operation, 0, 5},         {noiseTexture, Pin::noiseType, 0, 3},
                 {gradientGenerator, Pin::gradientType, 0, 4}, {moireMosaic, Pin::shape, 0, 3}};
    for (const auto& [type, pin, first, last] : cases) {
        std::vector<std::vector<float>> pictures;
        for (int choice = first; choice <= last; ++choice) {
            pictures.push_back(drawn(Node(type)
                                         .set(pin, float(choice))
                                         .set(Pin::time, 1.F)
                                         .set(Pin::octaves, 2.F)
                                         .set(Pin::size, 0.5F)
                                         .set(Pin::iterations, 1.F)
                                         .set(Pin::texture1, Node::color(Vec3{1}))
                                         .set(Pin::lineWidth, 0.03F)
                                         .set(Pin::transform, enlarged(type == hostNoiseTexture ? 0.2F : 1))));
            for (int other = first; other < choice; ++other)
                EXPECT_GT(difference(pictures.back(), pictures[std::size_t(other - first)]), 0.01F)
                    << int(type) << ": " << choice << " looks like " << other;
        }
    }
}

// A coarse sphere with smooth normals beside a box. What faces the camera shows its texture as light.
TEST(Textures, CurvatureFindsEdgesAndNoFacets) {
    const NodeRef look = glowingWith(
        Node(NodeType::curvatureTexture).set(Pin::radius, 0.4F).set(Pin::strength, 2.F).set(Pin::spread, 0.5F));
    const auto seen = [](const NodeRef& body, float width) {
        Scene scene;
        scene.fieldOfView = width;
        scene.objects = {body};
        const PictureRef picture = scene.picture();
        std::vector<float> light;
        for (int i = 0; i < scene.width * scene.height; ++i) light.push_back(picture->pixels[std::size_t(4 * i)]);
        return std::ranges::minmax(light);
    };
    const auto round = seen(facetedBall(12, look), 14);
    EXPECT_GT(round.min, 0.04F);
    EXPECT_LT(round.max - round.min, 0.06F);
    const auto flat = seen(wall(2, 2, look), 14), edge = seen(wall(2, 2, look), 21);
    EXPECT_LT(flat.max, 0.001F);
    EXPECT_GT(edge.max, 0.4F); // a quarter of what is felt lies beyond it
}

// A ball is clean, whether it stands or moves.
TEST(Textures, DirtLiesInNoPlaceOfTheSameThingAtAnotherTime) {
    const NodeRef look = glowingWith(Node(NodeType::dirtTexture).set(Pin::radius, 0.5F).set(Pin::strength, 1.F));
    const auto seen = [&](float way) {
        Scene scene;
        scene.fieldOfView = 60;
        std::vector<float> path = at({0, 0, 0});
        std::ranges::copy(at({0, way, 0}), std::back_inserter(path));
        scene.objects = {placed(facetedBall(24, look), path, {0, 1})};
        scene.more = {{Pin::animationSettings,
                       Node(NodeType::animationSettings).set(Pin::shutterAlignment, 3.F).set(Pin::shutterTime, 25.F)}};
        return mean(*scene.picture()).x;
    };
    const float still = seen(0);
    EXPECT_NEAR(seen(1), still, 0.05F * still);
}

TEST(Textures, NumbersEndAtTheGreatestThatIsShown) {
    const auto drawn = [](float number) {
        constexpr std::uint32_t kSize = 64;
        std::vector<float> pixels(std::size_t(kSize) * kSize * 4);
        const Node look = Node(NodeType::digits)
                              .set(Pin::number, number)
                              .set(Pin::decimals, 7.F)
                              .set(Pin::onColor, Node::color(Vec3{1}));
        EXPECT_TRUE(renderPreview(look, kSize, kSize, 1, 1, previewType::texture, pixels.data()));
        return pixels;
    };
    EXPECT_EQ(drawn(1e24F), drawn(1e8F));
    EXPECT_NE(drawn(1e24F), drawn(1));
}

} // namespace
} // namespace Lumora::Render
