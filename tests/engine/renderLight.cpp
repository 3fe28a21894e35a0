// Light against formulas: nothing is lost on white surfaces, and lamps light what they should.

#include "renderScene.h"

#include <gtest/gtest.h>

using namespace Lumora;
using namespace Lumora::Render;

namespace {

constexpr Vec3 kWhite{1};

struct Finish {
    const char* name;
    Node material;
};

// Within surroundings of brightness 1, what reflects or lets through all light cannot be seen.

TEST(Furnace, HidesWhiteThings) {
    const Finish kCases[] = {
        Finish{"Matte", Node(NodeType::diffuseMaterial).set(Pin::diffuse, Node::color(kWhite))},
        Finish{"HalfTranslucent", Node(NodeType::diffuseMaterial)
                                      .set(Pin::diffuse, Node::color(Vec3{0.5F}))
                                      .set(Pin::transmission, Node::color(Vec3{0.5F}))},
        Finish{"RoughPlastic",
               Node(NodeType::glossyMaterial).set(Pin::diffuse, Node::color(kWhite)).set(Pin::roughness, 0.8F)},
        Finish{"Mirror", Node(NodeType::metallicMaterial)},
        Finish{"MirrorWithoutIndex", Node(NodeType::glossyMaterial)
                                         .set(Pin::diffuse, Node::color({}))
                                         .set(Pin::roughness, 0.3F)
                                         .set(Pin::indexOfRefraction, 1.F)},
        Finish{"MirroringLayer",
               Node(NodeType::diffuseMaterial)
                   .set(Pin::diffuse, Node::color({}))
                   .set(Pin::materialLayer, Node(NodeType::specularLayer).set(Pin::indexOfRefraction, 1.F))},
        Finish{"RoughMetal", Node(NodeType::metallicMaterial).set(Pin::roughness, 1.F)},
        Finish{"Glass", Node(NodeType::specularMaterial)
                            .set(Pin::transmission, Node::color(kWhite))
                            .set(Pin::indexOfRefraction, 1.5F)},
        Finish{"FrostedGlass", Node(NodeType::specularMaterial)
                                   .set(Pin::transmission, Node::color(kWhite))
                                   .set(Pin::indexOfRefraction, 1.5F)
                                   .set(Pin::roughness, 0.7F)},
        Finish{"CoatedUniversal", Node(NodeType::universalMaterial)
                                      .set(Pin::albedo, Node::color(kWhite))
                                      .set(Pin::metallic, 0.5F)
                                      .set(Pin::roughness, 0.5F)
                                      .set(Pin::coating, 1.F)
                                      .set(Pin::coatingRoughness, 0.3F)},
        Finish{"StandardSurface",
               Node(NodeType::standardSurface).set(Pin::baseColor, Node::color(kWhite)).set(Pin::roughness, 0.6F)}};
    for (const Finish& finish : kCases) {
        SCOPED_TRACE(finish.name);
        Scene scene;
        scene.surroundings = kWhite;
        scene.samples = 256;
        scene.kernel.set(Pin::diffuseDepth, 500.F).set(Pin::glossyDepth, 500.F).set(Pin::causticBlur, 0.F);
        scene.fieldOfView = 20; // the ball fills the picture
        scene.objects = {ball(1.5F, finish.material)};
        const Vec3 brightness = mean(*scene.picture());
        for (int c = 0; c < 3; ++c) EXPECT_NEAR(brightness[c], 1, 0.01);
    }
}

// A lamp above a matte floor; the camera looks at the origin from the side.
struct Lamp {
    const char* name;
    NodeRef light;
    double irradiance; // at the origin, on a surface that faces up
};

// Shines down in a cone of 60 degrees.
NodeRef spot(float power, NodeRef texture = Node::color(kWhite)) {
    const auto cone = Node(NodeType::spotlightDistribution).set(Pin::outerAngle, 60.F);
    const auto emission = Node(NodeType::textureEmission)
                              .set(Pin::power, power)
                              .set(Pin::distribution, cone)
                              .set(Pin::surfaceBrightness, 1.F)
                              .set(Pin::emissionTexture, texture);
    return Node(NodeType::spotLight)
        .set(Pin::innerAngleRatio, 0.75F)
        .set(Pin::spotMaterial, Node(NodeType::diffuseMaterial).set(Pin::emission, emission));
}

// Facing down at a height.
std::vector<float> facingDown(float height) {
    return {1, 0, 0, 0, 0, 0, -1, height, 0, 1, 0, 0};
}

TEST(Lamps, LightAFloorByTheirFormula) {
    const Lamp kCases[] = {
        Lamp{"SphereAbove", placed(ball(1, glowing(3)), at({0, 4, 0})), kPi * 3 / 16},
        // Seen from the floor at 45 degrees.
        Lamp{"SphereAside", placed(ball(0.5F, glowing(10)), at({3, 3, 0})), kPi * 10 * 0.25 / 18 * std::sqrt(0.5)},
        Lamp{"LargeSphereByScale", placed(ball(0.5F, glowing(3)), at({0, 4, 0}, 2)), kPi * 3 / 16},
        // A square of 2 by 2 at height 2, by the view factor of four squares that meet above the point.
        Lamp{"Quad",
             placed(Node(NodeType::quadLight).set(Pin::size, Vec3{2, 2, 0}).set(Pin::material, glowing(5)),
                    facingDown(2)),
             kPi * 5 * 4 * (1 / kPi) * (0.5 / std::sqrt(1.25)) * std::atan(0.5 / std::sqrt(1.25))},
        Lamp{"GlowingMesh", placed(wall(2, 2, glowing(5)), facingDown(2)),
             kPi * 5 * 4 * (1 / kPi) * (0.5 / std::sqrt(1.25)) * std::atan(0.5 / std::sqrt(1.25))},
        Lamp{"Omni",
             placed(Node(NodeType::omniLight).set(Pin::power, 8.F).set(Pin::emissionTexture, Node::color(kWhite)),
                    at({0, 2, 0})),
             kPi * 8 / 4},
        Lamp{"Spot", placed(spot(8), at({0, 2, 0})), kPi * 8 / 4},
        Lamp{"SpotAside", placed(spot(8), at({3, 2, 0})), 0}, // beyond its cone
        Lamp{"Directional",
             Node(NodeType::directionalLight)
                 .set(Pin::power, 2.F)
                 .set(Pin::direction, Vec3{1, 1, 0})
                 .set(Pin::emissionTexture, Node::color(kWhite)),
             kPi * 2 * std::sqrt(0.5)}};
    for (const Lamp& lamp : kCases) {
        SCOPED_TRACE(lamp.name);
        constexpr double kAlbedo = 0.5;
        Scene scene;
        scene.eye = {0, 2, 4};
        scene.fieldOfView = 0.5F; // one point
        scene.width = scene.height = 4;
        scene.samples = 1024;
        const std::vector<float> flat{1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0};
        scene.objects = {placed(wall(20, 20, material(NodeType::diffuseMaterial, Vec3{float(kAlbedo)})), flat),
                         lamp.light};
        const double expected = kAlbedo * lamp.irradiance / kPi;
        EXPECT_NEAR(mean(*scene.picture()).y, expected, 0.02 * expected);
    }
}

// Wherever the scene lies, and however far the camera is.
TEST(Lamps, LightWhatIsCloseToThem) {
    const auto brightness = [](Vec3 place, float distance) {
        const auto moved = [&](std::vector<float> matrix) {
            for (std::size_t axis = 0; axis < 3; ++axis) matrix[4 * axis + 3] += place[int(axis)];
            return matrix;
        };
        Scene scene;
        scene.eye = place + Vec3{0, distance / 2, distance};
        scene.look = place;
        scene.fieldOfView = 1 / distance;
        scene.width = scene.height = 4;
        scene.objects = {
            placed(wall(20, 20, material(NodeType::diffuseMaterial, Vec3{0.5F})),
                   moved({1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0})),
            placed(Node(NodeType::quadLight).set(Pin::size, Vec3{0.2F, 0.2F, 0}).set(Pin::material, glowing(5)),
                   moved(facingDown(0.2F)))};
        return mean(*scene.picture()).y;
    };
    const float expected = brightness({}, 1);
    EXPECT_GT(expected, 0.1F);
    EXPECT_NEAR(brightness({}, 20), expected, 0.05F * expected);
    EXPECT_NEAR(brightness({3, 0, 0}, 1), expected, 0.05F * expected);
    EXPECT_NEAR(brightness({0, 0, 1000}, 1), expected, 0.05F * expected);
}

// A lamp of twice its size, seen from the front.
TEST(Lamps, GlowAsTheirSwitchesSay) {
    const auto seen = [](NodeType type, Pin pin, bool on, float opacity = 1) {
        Scene scene;
        scene.fieldOfView = 1;
        const auto glow = Node(type)
                              .set(Pin::power, 10.F)
                              .set(Pin::surfaceBrightness, 0.F)
                              .set(Pin::temperature, 3000.F)
                              .set(Pin::emissionTexture, 1.F)
                              .set(pin, on);
        scene.objects = {
            placed(wall(1, 1, Node(NodeType::diffuseMaterial).set(Pin::opacity, opacity).set(Pin::emission, glow)),
                   at({}, 2))};
        return luminance(mean(*scene.picture()));
    };
    using enum NodeType;
    const auto share = [&](NodeType type, Pin pin) { return seen(type, pin, true) / seen(type, pin, false); };
    EXPECT_NEAR(share(textureEmission, Pin::keepInstancePower), 0.25, 0.01);
    EXPECT_GT(share(blackBodyEmission, Pin::normalize), 5); // one of 3000 K is dark beside the sun
    EXPECT_EQ(seen(textureEmission, Pin::transparentEmission, false, 0), 0);
    EXPECT_GT(seen(textureEmission, Pin::transparentEmission, true, 0), 0);
}

// Ambient occlusion ends its bounces near the surface; a lamp further away shines as in path tracing.
TEST(Lamps, ShineFromBeyondTheReachOfAmbientOcclusion) {
    const auto brightness = [](Node kernel) {
        Scene scene;
        scene.kernel = kernel.set(Pin::diffuseDepth, 1.F);
        scene.fieldOfView = 10;
        scene.samples = 256;
        scene.objects = {wall(2, 2, material(NodeType::diffuseMaterial, Vec3{0.5F})),
                         placed(ball(1.4F, glowing(1)), at({2, 0, 1.5F})),
                         placed(ball(1.4F, glowing(1)), at({-2, 0, 1.5F}))};
        return mean(*scene.picture()).x;
    };
    const float traced = brightness(Node(NodeType::pathTracingKernel));
    EXPECT_GT(traced, 0.01F);
    EXPECT_NEAR(brightness(Node(NodeType::directLightingKernel).set(Pin::giMode, 3.F).set(Pin::aoDistance, 0.1F)),
                traced, 0.02F * traced);
}

TEST(Lamps, AddNoNoiseWhereTheyDoNotReach) {
    const std::vector<float> flat{1, 0, 0, 0, 0, 0, 1, 0, 0, -1, 0, 0};
    const NodeRef grey = material(NodeType::diffuseMaterial, Vec3{0.5F});
    const auto picture = [&](int samples, bool lampAboveTheCeiling) {
        Scene scene;
        scene.eye = {0, 3, 8};
        scene.samples = samples;
        scene.objects = {placed(wall(20, 20, grey), flat), placed(ball(0.5F, glowing(10)), at({1, 3, 0})),
                         placed(wall(60, 60, grey), facingDown(8))};
        if (lampAboveTheCeiling) scene.objects.push_back(placed(ball(0.5F, glowing(80)), at({0, 10, 0})));
        return scene.picture();
    };
    const PictureRef truth = picture(4096, false), alone = picture(512, false), both = picture(512, true);
    const auto error = [&](const Picture& p) {
        double squares = 0;
        for (int y = 0; y < p.height; ++y)
            for (int x = 0; x < p.width; ++x) squares += std::pow(pixel(p, x, y).y - pixel(*truth, x, y).y, 2);
        return std::sqrt(squares);
    };
    EXPECT_NEAR(mean(*both).y, mean(*truth).y, 0.005 * mean(*truth).y);
    EXPECT_LT(error(*both), 3 * error(*alone)); // five times as much when lamps are chosen by their power
}

TEST(Sky, ShinesFromWhereTheSunStands) {
    Scene scene;
    scene.fieldOfView = 60;
    scene.objects = {ball(1, material(NodeType::diffuseMaterial, Vec3{0.8F}))};
    const auto sunlit = [&](Vec3 sun) {
        scene.more = {
            {Pin::environment, Node(NodeType::daylightEnvironment).set(Pin::direction, sun).set(Pin::power, 1.F)}};
        return scene.picture();
    };
    const PictureRef right = sunlit({1, 0.5F, 0.3F}), left = sunlit({-1, 0.5F, 0.3F});
    const auto side = [](const Picture& p, int x) { return luminance(pixel(p, x, 8)); };
    EXPECT_GT(side(*right, 10), 2 * side(*right, 5));
    EXPECT_GT(side(*left, 5), 2 * side(*left, 10));
}

TEST(Sky, IsThatOfTheNorthOnAllSidesOfThePole) {
    constexpr int kRows = 32;
    std::vector<std::uint8_t> rows;
    for (int i = 0; i < kRows; ++i) {
        const std::uint8_t red = i < kRows / 2 ? 255 : 0, green = 255 - red;
        rows.insert(rows.end(), {red, green, 0, 255});
    }
    const NodeRef map = Node(NodeType::imageTexture) // the south is red, the north green
                            .set(Attribute::pixelData, attributeData<std::uint8_t>(rows))
                            .set(Attribute::pixelSize, attributeData<std::int32_t>({1, kRows}));
    for (const float north : {-1.F, 1.F}) {
        Scene scene;
        scene.eye = {0, 0, 0};
        scene.look = {0, -2, -north};
        scene.more = {{Pin::environment, Node(NodeType::planetaryEnvironment)
                                             .set(Pin::latitude, 89.F)
                                             .set(Pin::altitude, 1e6F)
                                             .set(Pin::direction, Vec3{0, 1, 0})
                                             .set(Pin::groundAlbedo, map)}};
        const Vec3 seen = mean(*scene.picture());
        EXPECT_GT(seen.y, 3 * seen.x) << north;
    }
}

TEST(Sky, ShinesThroughTenKilometresOfAir) {
    const auto seen = [](bool air) {
        Scene scene;
        scene.samples = 256;
        scene.objects = {wall(8, 8, material(NodeType::diffuseMaterial, Vec3{0.8F}))};
        Node sky = Node(NodeType::daylightEnvironment).set(Pin::direction, Vec3{0, 0.5F, 1}).set(Pin::power, 1.F);
        if (air)
            sky.set(Pin::mediumThickness, 10000.F)
                .set(Pin::medium, Node(NodeType::scatteringMedium)
                                      .set(Pin::absorption, Node::color(kWhite))
                                      .set(Pin::scattering, Node::color(kWhite))
                                      .set(Pin::scale, 0.000827F));
        scene.more = {{Pin::environment, sky}};
        return luminance(mean(*scene.picture()));
    };
    const float clear = seen(false);
    EXPECT_NEAR(seen(true), clear, 0.2F * clear);
}

// What is left of white light behind two cells, with these values in each row of two.
Vec3 lightBehind(NodeType type, std::vector<float> values, const NodeRef& absorption = Node::color({1, 0.5F, 0}),
                 const NodeRef& other = nullptr) {
    Scene scene;
    scene.surroundings = kWhite;
    scene.width = scene.height = 4;
    scene.fieldOfView = 1;
    scene.samples = 2048;
    for (int row = 1; row < 4; ++row) values.insert(values.end(), {values[0], values[1]});
    scene.objects = {placed(Node(type)
                                .set(Attribute::gridValues, attributeData(std::move(values)))
                                .set(Attribute::gridResolution, attributeData<float>({2, 2, 2}, 3))
                                .set(Pin::medium, Node(NodeType::absorptionMedium)
                                                      .set(Pin::absorption, absorption)
                                                      .set(Pin::scale, 1.F)
                                                      .set(Pin::invertAbsorption, 0.F)),
                            at({-1, -1, -1}))};
    if (other) scene.objects.push_back(other);
    return mean(*scene.picture());
}

// A room with a small skylight, and the portal in it.
TEST(Sky, FindsItsWayThroughPortals) {
    constexpr float kSmall = 0.2F;
    std::vector<float> points;
    for (const float size : {1.F, kSmall})
        for (const float y : {-1.F, 1.F})
            points.insert(points.end(), {-size, y, -size, size, y, -size, size, y, size, -size, y, size});
    const auto mesh = [&](std::vector<std::int32_t> corners, NodeRef material) -> NodeRef {
        return Node(NodeType::mesh)
            .set(Attribute::points, attributeData(points, 3))
            .set(Attribute::verticesPerPolygon, attributeData(std::vector<std::int32_t>(corners.size() / 4, 4)))
            .set(Attribute::pointIndices, attributeData(std::move(corners)))
            .add(std::move(material));
    };
    const NodeRef room = mesh({0, 1, 2,  3,  0, 1, 5,  4,  1, 2, 6,  5,  2, 3, 7,  6, 3, 0, 4, 7, // floor and walls
                               4, 5, 13, 12, 5, 6, 14, 13, 6, 7, 15, 14, 7, 4, 12, 15},           // ceiling
                              material(NodeType::diffuseMaterial, Vec3{0.5F}));
    const NodeRef portal = mesh({12, 13, 14, 15}, Node(NodeType::portalMaterial).set(Pin::enabled, 1.F));
    const NodeRef uneven = Node(NodeType::textureEnvironment).set(Pin::texture, Node(NodeType::checksMixTexture));
    for (const bool even : {true, false}) {
        SCOPED_TRACE(even ? "even" : "uneven");
        Vec3 light[2];
        float noise[2];
        for (const bool open : {false, true}) {
            Scene scene;
            scene.eye = {0, 0, 0.9F};
            scene.samples = 256;
            scene.surroundings = Vec3{20};
            if (!even) scene.more = {{Pin::environment, uneven}};
            scene.objects = {room};
            if (open) scene.objects.push_back(portal);
            const PictureRef picture = scene.picture();
            light[open] = mean(*picture);
            noise[open] = 0;
            for (int i = 1; i < 16 * 16; ++i)
                noise[open] +=
                    std::abs(luminance(pixel(*picture, i % 16, i / 16) - pixel(*picture, (i - 1) % 16, (i - 1) / 16)));
        }
        EXPECT_GT(light[0].y, 0);
        EXPECT_NEAR(light[1].y / light[0].y, 1, 0.05);
        EXPECT_LT(noise[1], noise[0] / 2);
    }
}

TEST(Volume, AbsorbsByItsThickness) {
    const Vec3 seen = lightBehind(NodeType::volume, {0.5F, 0.5F});
    EXPECT_NEAR(seen.x, std::exp(-1), 0.02);
    EXPECT_NEAR(seen.y, std::exp(-0.5), 0.02);
    EXPECT_NEAR(seen.z, 1, 0.01);
}

TEST(Volume, ATextureSaysWhereItAbsorbs) {
    const Vec3 seen = lightBehind(NodeType::volume, {1, 1}, Node(NodeType::position));
    EXPECT_NEAR(seen.x, 1, 0.04);
    EXPECT_NEAR(seen.z, std::exp(-0.5), 0.1); // only where z is above 0
}

TEST(Volume, ADistanceFieldIsFullInsideItsSurface) {
    EXPECT_NEAR(lightBehind(NodeType::sdfVolume, {-0.1F, 0}).x, std::exp(-2), 0.02); // 0: too far inside to be known
    EXPECT_NEAR(lightBehind(NodeType::sdfVolume, {0.1F, 0}).x, 1, 0.01);
    EXPECT_NEAR(lightBehind(NodeType::sdfVolume, {-0.3F, 0.7F}).x, std::exp(-0.6), 0.02); // 0.2 outside, in between
}

// A ball whose surface goes right through the middle of some cells, and one that misses them by a hair.
TEST(Volume, ADistanceFieldHasNoHolesWhereItsSurfaceMeetsACell) {
    const auto ball = [](float radius) {
        constexpr int kCells = 11;
        std::vector<float> distances;
        for (int i = 0; i < kCells * kCells * kCells; ++i)
            distances.push_back(length(Vec3{float(i % kCells), float(i / kCells % kCells), float(i / kCells / kCells)} -
                                       Vec3{kCells / 2}) -
                                radius);
        Scene scene;
        scene.eye = {0, 0, 50};
        scene.fieldOfView = 8;
        scene.surroundings = kWhite;
        scene.objects = {placed(Node(NodeType::sdfVolume)
                                    .set(Attribute::gridValues, attributeData(std::move(distances)))
                                    .set(Attribute::gridResolution, attributeData<float>({kCells, kCells, kCells}, 3))
                                    .set(Pin::medium, Node(NodeType::absorptionMedium)
                                                          .set(Pin::absorption, Node::color(kWhite))
                                                          .set(Pin::scale, 0.3F)
                                                          .set(Pin::invertAbsorption, 0.F)),
                                at(Vec3{-0.5F * kCells}))};
        return scene.picture();
    };
    const PictureRef through = ball(3), beside = ball(3.0001F);
    for (int y = 0; y < 16; ++y)
        for (int x = 0; x < 16; ++x)
            EXPECT_NEAR(pixel(*through, x, y).x, pixel(*beside, x, y).x, 0.01) << x << ", " << y;
}

// A black wall of smoke in the third of nine rows of cells. What it does not hide any more, it hides on its way.
TEST(Volume, FlowsAsItsFileSays) {
    const auto picture = [](float speed, float scale) {
        constexpr int kCells = 9;
        Scene scene;
        scene.surroundings = kWhite;
        scene.eye = {4.5F, 4.5F, 500};
        scene.look = {4.5F, 4.5F, 0};
        scene.width = scene.height = kCells;
        scene.fieldOfView = 2 * std::atan(4.5F / 499.5F) * 180 / kPi;
        scene.samples = 1024;
        scene.more = {{Pin::animationSettings, Node(NodeType::animationSettings)
                                                   .set(Pin::shutterTime, 24.F) // a second
                                                   .set(Pin::shutterAlignment, 3.F)}};
        std::vector<float> values;
        for (int i = 0; i < kCells * kCells; ++i)
            values.insert(values.end(), {i % kCells == 2 ? 1.F : 0.F, i % kCells == 2 ? speed : 0.F, 0.F});
        const auto number = [](int value) { return attributeData<std::int32_t>({value}); };
        scene.objects = {Node(NodeType::volume)
                             .set(Attribute::fileName, attributeData(std::vector<std::string>{"smoke.vdb"}))
                             .set(Attribute::importUnit, number(4))
                             .set(Attribute::transforms, attributeData(at({}), 12))
                             .set(Attribute::gridValues, attributeData(std::move(values)))
                             .set(Attribute::gridResolution, attributeData<float>({kCells, kCells, 1}, 3))
                             .set(Attribute::velocityGridsOn, number(1))
                             .set(Attribute::velocityScale, attributeData<float>({scale}))
                             .set(Attribute::velocityXChannel, number(1))
                             .set(Attribute::velocityYChannel, number(2))
                             .set(Attribute::velocityZChannel, number(2))
                             .set(Pin::medium, Node(NodeType::absorptionMedium)
                                                   .set(Pin::absorption, Node::color(kWhite))
                                                   .set(Pin::scale, 10.F)
                                                   .set(Pin::invertAbsorption, 0.F))};
        return scene.picture();
    };
    const PictureRef still = picture(0, 1), flowing = picture(2, 2);
    EXPECT_LT(pixel(*still, 2, 4).x, 0.3F);
    EXPECT_GT(pixel(*flowing, 2, 4).x, 0.7F);
    for (const int x : {3, 4, 5}) {
        EXPECT_GT(pixel(*still, x + 1, 4).x, 0.95F) << x;
        EXPECT_LT(pixel(*flowing, x, 4).x, 0.85F) << x;
    }
    EXPECT_GT(pixel(*flowing, 8, 4).x, 0.95F);
}

TEST(Volume, HasNothingWhereAClippingBodyIs) {
    const auto seenWithCut = [](float height, float depth) {
        const NodeRef cut = placed(Node(NodeType::sdfBox)
                                       .set(Pin::width, 4.F)
                                       .set(Pin::height, 4.F)
                                       .set(Pin::depth, depth)
                                       .set(Pin::material, Node(NodeType::clippingMaterial)),
                                   at({0, 0, height}));
        return lightBehind(NodeType::volume, {1, 1}, Node::color(kWhite), cut).x;
    };
    EXPECT_NEAR(seenWithCut(1, 2), std::exp(-1), 0.02);      // its near half is gone
    EXPECT_NEAR(seenWithCut(0, 0.8F), std::exp(-1.2), 0.02); // a slice out of its middle
    EXPECT_NEAR(seenWithCut(0, 3), 1, 0.01);                 // all of it
    EXPECT_NEAR(seenWithCut(3, 1), std::exp(-2), 0.02);      // beside it
}

// A glowing fog as its object's layer shows it.
TEST(Volume, IsSeenAsItsLayerSays) {
    const auto glow = [](Pin pin, float value) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.samples = 512;
        const auto medium =
            Node(NodeType::volumeMedium)
                .set(Pin::absorption, Node::color(kWhite))
                .set(Pin::scale, 100.F)
                .set(Pin::emission,
                     Node(NodeType::textureEmission).set(Pin::emissionTexture, 1.F).set(Pin::power, 1.F));
        scene.objects = {
            Node(NodeType::volume)
                .set(Attribute::gridValues, attributeData(std::vector<float>(64, 0.2F)))
                .set(Attribute::gridResolution, attributeData<float>({4, 4, 4}, 3))
                .set(Attribute::transforms, attributeData<float>({1, 0, 0, -2, 0, 1, 0, -2, 0, 0, 1, -2}, 12))
                .set(Pin::objectLayer, Node(NodeType::objectLayer).set(pin, value))
                .set(Pin::medium, medium)};
        return mean(*scene.picture()).x;
    };
    const float whole = glow(Pin::cameraVisibility, 1);
    EXPECT_GT(whole, 0.1F);
    EXPECT_EQ(glow(Pin::cameraVisibility, 0), 0);
    EXPECT_LT(glow(Pin::generalVisibility, 0.3F), 0.6F * whole);
}

TEST(Volume, IsLitAsItsLayerSays) {
    const auto lit = [](float mask) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.objects = {placed(cell(Node(NodeType::scatteringMedium)
                                         .set(Pin::absorption, Node::color(kWhite))
                                         .set(Pin::scattering, Node::color(kWhite))
                                         .set(Pin::scale, 0.5F))
                                    .set(Pin::objectLayer, Node(NodeType::objectLayer).set(Pin::lightPassMask, mask)),
                                at({-0.5F, -0.5F, -0.5F})),
                         placed(ball(0.5F, glowing(10)), at({0, 4, 0}))};
        return mean(*scene.picture()).x;
    };
    EXPECT_GT(lit(4), 0.01F);
    EXPECT_EQ(lit(2), 0);
}

NodeRef fire(float radiance, float density) {
    return cell(Node(NodeType::scatteringMedium)
                    .set(Pin::absorption, Node::color(kWhite))
                    .set(Pin::scattering, Node::color(Vec3{0}))
                    .set(Pin::emission, Node(NodeType::textureEmission)
                                            .set(Pin::power, radiance)
                                            .set(Pin::emissionTexture, Node::color(kWhite)))
                    .set(Pin::scale, density)
                    .set(Pin::invertAbsorption, 0.F));
}

// A glowing cube beside the middle of a white wall.
std::vector<NodeRef> wallWithFire(float size, float radiance) {
    return {wall(8, 8, material(NodeType::diffuseMaterial, Vec3{0.8F})),
            placed(fire(radiance, 100), at({2 - size / 2, -size / 2, 1 - size / 2}, size))};
}

TEST(Volume, CountsOnceBeforeWhatLetsLightThrough) {
    const auto seen = [](int pass, float wallWidth) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.samples = 256;
        const NodeRef clear =
            Node(NodeType::diffuseMaterial).set(Pin::opacity, Node::floats(NodeType::floatTexture, {0}));
        scene.objects = {placed(fire(1, 0.5F), at({-0.5F, -0.5F, 1})), wall(wallWidth, 4, clear)};
        scene.passes.set(Pin::passVolumeMask, 1.F)
            .set(Pin::passVolumeZDepthFront, 1.F)
            .set(Pin::passVolumeZDepthBack, 1.F);
        return mean(*scene.picture(pass)).x;
    };
    for (const int pass :
         {renderPass::beauty, renderPass::volumeMask, renderPass::volumeZDepthFront, renderPass::volumeZDepthBack}) {
        const float alone = seen(pass, 0);
        EXPECT_GT(alone, 0.01F);
        EXPECT_NEAR(seen(pass, 4), alone, 0.05F * alone) << pass;
    }
}

// Thick smoke, lit by a sky that is left out of the picture.
TEST(Volume, HidesAPhotographBehindIt) {
    const auto seen = [](bool photograph) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{1};
        scene.kernel.set(Pin::alphaChannel, float(photograph)).set(Pin::keepEnvironment, float(!photograph));
        scene.objects = {placed(cell(Node(NodeType::scatteringMedium)
                                         .set(Pin::absorption, Node::color(kWhite))
                                         .set(Pin::scattering, Node::color(kWhite))),
                                {4, 0, 0, -2, 0, 4, 0, -2, 0, 0, 4, -4})};
        return scene.picture();
    };
    const PictureRef smoke = seen(true);
    float alpha = 0;
    for (std::size_t i = 3; i < smoke->pixels.size(); i += 4) alpha += smoke->pixels[i] / (16 * 16);
    EXPECT_GT(alpha, 0.95F);
    const float before = mean(*seen(false)).x;
    EXPECT_GT(before, 0.3F);
    EXPECT_NEAR(mean(*smoke).x, before, 0.05F);
}

TEST(Volume, DimsAPhotographByWhatItAbsorbs) {
    Scene scene;
    scene.fieldOfView = 5;
    scene.samples = 1024;
    scene.kernel.set(Pin::alphaChannel, 1.F).set(Pin::keepEnvironment, 0.F);
    scene.objects = {placed(
        cell(
            Node(NodeType::absorptionMedium).set(Pin::absorption, Node::color(kWhite)).set(Pin::invertAbsorption, 0.F)),
        {4, 0, 0, -2, 0, 4, 0, -2, 0, 0, 1, 0})};
    const PictureRef smoke = scene.picture();
    float alpha = 0;
    for (std::size_t i = 3; i < smoke->pixels.size(); i += 4) alpha += smoke->pixels[i] / (16 * 16);
    EXPECT_NEAR(alpha, 1 - std::exp(-1), 0.02);
}

// A sheet of smoke in the middle of an empty grid, which fades out over a cell on both sides.
TEST(Volume, DepthsAreThoseOfTheSmoke) {
    for (const auto& [pass, depth] : {std::pair(renderPass::volumeZDepthFront, 4), {renderPass::volumeZDepthBack, 6}}) {
        Scene scene;
        scene.fieldOfView = 1;
        scene.objects = {placed(Node(NodeType::volume)
                                    .set(Attribute::gridValues, attributeData<float>({0, 0, 0, 1, 0, 0, 0}))
                                    .set(Attribute::gridResolution, attributeData<float>({1, 1, 7}, 3))
                                    .set(Pin::medium, Node(NodeType::absorptionMedium)
                                                          .set(Pin::absorption, Node::color(kWhite))
                                                          .set(Pin::scale, 1.F)
                                                          .set(Pin::invertAbsorption, 0.F)),
                                at({-0.5F, -0.5F, -3.5F}))};
        scene.passes.set(Pin::passVolumeZDepthFront, 1.F).set(Pin::passVolumeZDepthBack, 1.F);
        EXPECT_NEAR(mean(*scene.picture(pass)).x, float(depth), 0.02);
    }
}

TEST(Volume, ASmallFireLightsAWallWithoutSparks) {
    constexpr float kSize = 0.2F, kRadiance = 100;
    Scene scene;
    scene.fieldOfView = 5;
    scene.objects = wallWithFire(kSize, kRadiance);
    const PictureRef seen = scene.picture();
    // A cube as seen from the middle of the wall: its outline, over the square of the distance, and the slant.
    const float square = 5, outline = kSize * kSize * 3 / std::sqrt(square),
                expected = 0.8F / kPi * kRadiance * outline / square / std::sqrt(square);
    EXPECT_NEAR(mean(*seen).y, expected, 0.05F * expected);
    double squares = 0;
    for (int y = 0; y < seen->height; ++y)
        for (int x = 0; x < seen->width; ++x) squares += std::pow(pixel(*seen, x, y).y / expected - 1, 2);
    EXPECT_LT(std::sqrt(squares / (seen->width * seen->height)), 0.6); // 3 when it is found by chance alone
}

TEST(Volume, AFireAsSmallAsAGrainAddsNothing) {
    Scene scene;
    scene.surroundings = kWhite;
    scene.samples = 256;
    scene.objects = wallWithFire(0.0005F, 1);
    EXPECT_NEAR(mean(*scene.picture()).y, 0.8, 0.01);
}

TEST(MotionBlur, ShowsAThingForItsShareOfTheTime) {
    const NodeRef smoke =
        cell(Node(NodeType::absorptionMedium)
                 .set(Pin::absorption, Node::color(Vec3{1}))
                 .set(Pin::scale, 100.F)
                 .set(Pin::invertAbsorption, 0.F))
            .set(Attribute::transforms, attributeData<float>({2, 0, 0, -1, 0, 2, 0, -1, 0, 0, 2, -1}, 12));
    // It leaves the view after a quarter of the shutter.
    std::vector<float> path = at({0, 0, 0});
    const std::vector<float> end = at({4, 0, 0});
    path.insert(path.end(), end.begin(), end.end());
    const auto seen = [&](const NodeRef& thing, Vec3 surroundings) {
        Scene scene;
        scene.surroundings = surroundings;
        scene.width = scene.height = 4;
        scene.fieldOfView = 1;
        scene.samples = 1024;
        scene.objects = {placed(thing, path, {0, 1})};
        scene.more = {{Pin::animationSettings,
                       Node(NodeType::animationSettings).set(Pin::shutterAlignment, 3.F).set(Pin::shutterTime, 25.F)}};
        return mean(*scene.picture()).x;
    };
    EXPECT_NEAR(seen(wall(2, 2, glowing(1)), Vec3{0}), 0.25, 0.02);
    EXPECT_NEAR(seen(smoke, kWhite), 0.75, 0.02);
}

// It leaves the view and comes back, or stands still for one that looks at the ends alone.
TEST(MotionBlur, FollowsTheWayBetweenTheEnds) {
    Scene scene;
    scene.width = scene.height = 4;
    scene.fieldOfView = 1;
    scene.samples = 1024;
    std::vector<float> path;
    for (const float x : {0.F, 4.F, 0.F}) std::ranges::copy(at({x, 0, 0}), std::back_inserter(path));
    scene.objects = {placed(wall(2, 2, glowing(1)), path, {0, 0.5, 1})};
    scene.more = {{Pin::animationSettings,
                   Node(NodeType::animationSettings).set(Pin::shutterAlignment, 3.F).set(Pin::shutterTime, 25.F)}};
    EXPECT_NEAR(mean(*scene.picture()).x, 0.25, 0.02);
}

// Before a wall, from the left to the right.
TEST(MotionBlur, LightComesFromWhereLampsAre) {
    const std::vector<float> path{1, 0, 0, -2, 0, 0, -1, 0, 0, 1, 0, 1, 1, 0, 0, 2, 0, 0, -1, 0, 0, 1, 0, 1};
    const NodeRef lamps[] = {Node(NodeType::omniLight), spot(8), ball(0.1F, glowing(20))};
    for (const NodeRef& lamp : lamps) {
        SCOPED_TRACE(int(lamp->type));
        Scene scene;
        scene.fieldOfView = 60;
        scene.samples = 256;
        scene.objects = {wall(8, 8, material(NodeType::diffuseMaterial, kWhite)), placed(lamp, path, {0, 1})};
        scene.more = {{Pin::animationSettings,
                       Node(NodeType::animationSettings).set(Pin::shutterAlignment, 3.F).set(Pin::shutterTime, 25.F)}};
        const PictureRef picture = scene.picture();
        EXPECT_GT(mean(*picture).x, 0.01F);
        EXPECT_NEAR(center(*picture).x, 8, 0.2);
    }
}

// A square that fills the view while it turns by 160 degrees. What went straight from corner to corner would shrink.
TEST(MotionBlur, WhatTurnsKeepsItsSize) {
    constexpr float kAngle = 160 * kPi / 180;
    const float c = std::cos(kAngle), s = std::sin(kAngle);
    Scene scene;
    scene.width = scene.height = 4;
    scene.fieldOfView = 14;
    scene.samples = 256;
    std::vector<float> path = at({0, 0, 0});
    const float end[] = {c, -s, 0, 0, s, c, 0, 0, 0, 0, 1, 0};
    path.insert(path.end(), std::begin(end), std::end(end));
    scene.objects = {placed(wall(2, 2, glowing(1)), path, {0, 1})};
    scene.more = {{Pin::animationSettings,
                   Node(NodeType::animationSettings).set(Pin::shutterAlignment, 3.F).set(Pin::shutterTime, 25.F)}};
    EXPECT_NEAR(mean(*scene.picture()).x, 1, 0.001);
}

// A spot above a floor, seen from above: its light stands in a circle of 12 pixels around the middle.
TEST(Lamps, SpotsHaveDoorsAndARoundOpening) {
    const auto seen = [](const std::vector<std::pair<Pin, float>>& pins) {
        auto lamp = std::make_shared<NodeState>(*spot(8));
        for (const auto& [pin, value] : pins)
            lamp->inputs[std::size_t(staticInputIndex(lamp->type, pin))] = Node::floats(NodeType::floatValue, {value});
        Scene scene;
        scene.width = scene.height = 32;
        scene.samples = 256;
        scene.objects = {wall(10, 10, material(NodeType::diffuseMaterial, Vec3{0.8F})),
                         placed(lamp, {1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 1.2F})}; // down becomes -z
        return scene.picture();
    };
    const auto lit = [](const Picture& p) {
        int count = 0;
        for (int i = 0; i < 32 * 32; ++i) count += p.pixels[std::size_t(4 * i)] > 0.05F;
        return count;
    };
    const PictureRef open = seen({});
    EXPECT_NEAR(center(*open).x, 16, 0.3);
    EXPECT_LT(center(*seen({{Pin::rightDoor, 0.F}})).x, 14);
    EXPECT_GT(center(*seen({{Pin::leftDoor, 0.F}})).x, 18);
    EXPECT_NEAR(center(*seen({{Pin::leftDoor, 0.F}, {Pin::barnDoors, 0.F}})).x, 16, 0.3);
    EXPECT_GT(std::abs(center(*seen({{Pin::upperDoor, 0.F}})).y - 16), 2);
    EXPECT_GT(lit(*seen({{Pin::spotRadius, 0.3F}})), lit(*open) + 50);
    // A soft edge lies on both sides of its door.
    const auto light = [&](float hardness) {
        return mean(*seen({{Pin::leftDoor, 0.375F}, {Pin::doorHardness, hardness}})).x;
    };
    EXPECT_NEAR(light(0.6F) / light(0), 1, 0.06);
}

TEST(Lamps, SpotsThrowTheirPictureLikeASlide) {
    const auto seen = [](const NodeRef& texture) {
        Scene scene;
        scene.width = scene.height = 32;
        scene.objects = {wall(10, 10, material(NodeType::diffuseMaterial, Vec3{0.8F})),
                         placed(spot(8, texture), {1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 1.2F})}; // down becomes -z
        return scene.picture();
    };
    const PictureRef white = seen(Node::color(kWhite)), slide = seen(Node(NodeType::uvCoordinate));
    const auto across = [&](int x) { return pixel(*slide, x, 16).x / pixel(*white, x, 16).x; };
    EXPECT_NEAR(across(12), 0.3, 0.1);
    EXPECT_NEAR(across(16), 0.5, 0.1);
    EXPECT_NEAR(across(20), 0.7, 0.1);
}

// What a mirror gets from a lamp says nothing about the walls beside it.
TEST(Lamps, AreLearnedFromMattThingsAlone) {
    for (const bool mirrors : {false, true}) {
        Scene scene;
        scene.objects = {wall(9, 9,
                              mirrors
                                  ? NodeRef(Node(NodeType::metallicMaterial).set(Pin::specular, Node::color(kWhite)))
                                  : material(NodeType::diffuseMaterial, kWhite)),
                         placed(ball(0.5F, glowing(1)), at({0, 3, 3}))};
        const NodeRef target = scene.target();
        const auto world = scene.render()->world;
        TextureCompiler textures(scene.builder.images, 0);
        const Camera camera(target->input(Pin::camera), textures, scene.width, scene.height, 0, 0);
        const Kernel kernel(target->input(Pin::kernel));
        const std::vector<Pass> passes = requestedPasses(target, textures);
        const LightGuide guide(*world);
        std::vector<float> values(4 * passes.size());
        LightGuide::Notes notes;
        Integrator(*world, guide, camera, kernel, passes).sample(8, 8, 0, true, false, values.data(), &notes);
        EXPECT_EQ(notes.empty(), mirrors);
    }
}

// Nothing stands in the way of the light, and its fog is seen from the side.
TEST(Lamps, SpotsShineThroughTheirFog) {
    const auto brightness = [](float density, float end, std::vector<NodeRef> others = {}) {
        auto lamp = std::make_shared<NodeState>(*spot(8));
        const auto put = [&](Pin pin, NodeRef node) {
            lamp->inputs[std::size_t(staticInputIndex(lamp->type, pin))] = std::move(node);
        };
        put(Pin::medium, Node(NodeType::scatteringMedium)
                             .set(Pin::scattering, Node::color(kWhite))
                             .set(Pin::absorption, Node::color(kWhite))
                             .set(Pin::scale, density));
        put(Pin::coneRadius, Node::floats(NodeType::floatValue, {end}));
        Scene scene;
        scene.objects = std::move(others);
        scene.objects.push_back(placed(lamp, at({0, 2, 0})));
        return mean(*scene.picture()).x;
    };
    EXPECT_EQ(brightness(0, 0), 0);
    EXPECT_GT(brightness(0.2F, 0), 0.01F);
    EXPECT_EQ(brightness(0.2F, 0.2F), 0); // it ends above the picture

    // Through the empty part of a small box with thick smoke it looks the same.
    const NodeRef smoke = placed(
        Node(NodeType::volume)
            .set(Attribute::gridValues, attributeData<float>({1, 0, 0, 0, 0}))
            .set(Attribute::gridResolution, attributeData<float>({5, 1, 1}, 3))
            .set(Pin::medium,
                 Node(NodeType::scatteringMedium).set(Pin::scattering, Node::color(kWhite)).set(Pin::scale, 1e6F)),
        {4, 0, 0, -10, 0, 4, 0, -2, 0, 0, 0.01F, 4});
    EXPECT_NEAR(brightness(0.2F, 0, {smoke}) / brightness(0.2F, 0), 1, 0.1);
}

TEST(Lamps, ShowTheirPictures) {
    const NodeRef halves = Node(NodeType::mixTexture) // red on one side of the lamp, blue on the other
                               .set(Pin::amount, Node(NodeType::checksMixTexture))
                               .set(Pin::texture1, Node::color({1, 0, 0}))
                               .set(Pin::texture2, Node::color({0, 0, 1}));
    for (const NodeType type : {NodeType::omniLight, NodeType::directionalLight}) {
        Scene scene;
        scene.width = scene.height = 32;
        scene.objects = {
            wall(10, 10, material(NodeType::diffuseMaterial, Vec3{0.8F})),
            placed(Node(type).set(Pin::emissionTexture, halves).set(Pin::direction, Vec3{0, 0, -1}), at({0, 0, 1}))};
        const PictureRef picture = scene.picture();
        int red = 0, blue = 0;
        for (int i = 0; i < 32 * 32; ++i) {
            red += picture->pixels[std::size_t(4 * i)] > 0.01F;
            blue += picture->pixels[std::size_t(4 * i + 2)] > 0.01F;
        }
        EXPECT_GT(red, 100) << int(type);
        EXPECT_GT(blue, 100) << int(type);
    }
}

} // namespace
