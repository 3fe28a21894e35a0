// Materials over materials, layers and solids, as the picture shows them.
#include "renderScene.h"

#include <gtest/gtest.h>

using namespace Lumora;
using namespace Lumora::Render;

namespace {

constexpr Vec3 kRed{0.8F, 0, 0}, kBlue{0, 0, 0.8F}, kGreen{0, 0.8F, 0};

NodeRef matte(Vec3 color) {
    return material(NodeType::diffuseMaterial, color);
}
NodeRef composite(std::initializer_list<std::pair<Vec3, float>> slots) { // the lowest first
    Node node(NodeType::compositeMaterial);
    for (const auto& [color, mask] : slots) node.add(matte(color)).add(Node::floats(NodeType::floatTexture, {mask}));
    return node;
}
Vec3 shown(NodeRef look, std::initializer_list<NodeRef> more = {}) {
    Scene scene;
    scene.fieldOfView = 5;
    scene.surroundings = Vec3{1};
    scene.objects = {wall(10, 10, std::move(look))};
    scene.objects.insert(scene.objects.end(), more);
    return mean(*scene.picture());
}

TEST(Materials, EachSlotCoversThoseBelow) {
    const struct {
        NodeRef look;
        Vec3 color;
    } cases[] = {
        {composite({{kRed, 0}, {kBlue, 0.5F}}), {0.4F, 0, 0.4F}}, // the lowest is there whatever its mask says
        {composite({{kRed, 1}, {kBlue, 1}}), kBlue},
        {composite({{kRed, 1}, {kBlue, 0.5F}, {kGreen, 0.5F}}), {0.2F, 0.4F, 0.2F}},
        {Node(NodeType::mixMaterial)
             .set(Pin::amount, 0.25F)
             .set(Pin::material, matte(kRed))
             .set(Pin::secondMaterial, matte(kBlue)),
         {0.2F, 0, 0.6F}},
    };
    for (const auto& [look, color] : cases) {
        const Vec3 seen = shown(look);
        for (int c = 0; c < 3; ++c) EXPECT_NEAR(seen[c], color[c], 0.02) << c;
    }
}

// Seen from its side, a ball faces the eye there too.
TEST(Materials, MixesGoByTheAngleOfTheSurface) {
    const NodeRef rim = Node(NodeType::falloffMap).set(Pin::falloffMaximum, 1.F).set(Pin::skewFactor, 1.F);
    const NodeRef mix = Node(NodeType::mixMaterial)
                            .set(Pin::amount, rim)
                            .set(Pin::material, matte(kRed))
                            .set(Pin::secondMaterial, matte(kBlue));
    Scene scene;
    scene.eye = {5, 0, 0};
    scene.fieldOfView = 5;
    scene.surroundings = Vec3{1};
    scene.objects = {facetedBall(64, mix)};
    const Vec3 seen = mean(*scene.picture());
    EXPECT_LT(seen.x, 0.05F * seen.z);
}

TEST(Materials, LampsGiveTheirShareOfAMix) {
    const auto light = [](const NodeRef& lamp) {
        Scene scene;
        scene.objects = {wall(10, 10, matte(Vec3{0.8F})), placed(facetedBall(16, lamp), at({0, 0, 8}))};
        return mean(*scene.picture()).x;
    };
    const NodeRef mix = Node(NodeType::mixMaterial)
                            .set(Pin::amount, 0.3F)
                            .set(Pin::material, glowing(10))
                            .set(Pin::secondMaterial, matte(Vec3{0}));
    EXPECT_NEAR(light(mix) / light(glowing(3)), 1, 0.05);
}

// Of 2^30 ways to a surface as many are taken as show what it looks like.
TEST(Materials, MixesOfMixesAreFoundOnce) {
    std::array<NodeRef, 2> two{matte(kRed), matte(kBlue)};
    for (int level = 0; level < 30; ++level) {
        const auto mixed = [&] {
            return Node(NodeType::mixMaterial)
                .set(Pin::amount, 0.5F)
                .set(Pin::material, two[0])
                .set(Pin::secondMaterial, two[1]);
        };
        two = {mixed(), mixed()};
    }
    const Vec3 seen = shown(two[0]);
    for (int c = 0; c < 3; ++c) EXPECT_NEAR(seen[c], (Vec3{0.4F, 0, 0.4F})[c], 0.03) << c;
}

// A mirror of half the surface, and a coat of paint.
TEST(Materials, LayersLieOverTheBase) {
    const NodeRef mirror = Node(NodeType::metallicLayer).set(Pin::opacity, 0.5F),
                  paint = Node(NodeType::diffuseLayer).set(Pin::diffuse, Node::color(kGreen));
    EXPECT_NEAR(
        shown(Node(NodeType::diffuseMaterial).set(Pin::diffuse, Node::color(kRed)).set(Pin::materialLayer, mirror)).y,
        0.5, 0.02);
    const auto layered = [](std::initializer_list<NodeRef> layers) {
        Node node(NodeType::layeredMaterial);
        node.set(Pin::material, matte(kRed));
        for (const NodeRef& layer : layers) node.add(layer);
        return node;
    };
    const Vec3 below = shown(layered({paint, mirror})), above = shown(layered({mirror, paint}));
    EXPECT_NEAR(below.x, 0.5, 0.02);
    EXPECT_NEAR(below.y, 0.9, 0.02);
    EXPECT_NEAR(above.x, 0, 0.02);
    EXPECT_NEAR(above.y, 0.8, 0.02);
}

// Of a light that comes from the side, a cartoon shows as much as of one in front, and nothing beyond the step.
TEST(Materials, CartoonsAreLitInSteps) {
    const auto brightness = [](float x) {
        Node ramp(NodeType::toonRampTexture), toon(NodeType::toonMaterial);
        ramp.set(Pin::minimum, Node::color(Vec3{0}))
            .set(Pin::maximum, Node::color(Vec3{1}))
            .set(Pin::rampInterpolation, 1.F);
        ramp.add(Node::floats(NodeType::floatTexture, {0.5F})).add(Node::color(Vec3{1}));
        toon.set(Pin::diffuse, Node::color(Vec3{0.5F}))
            .set(Pin::specular, Node::color(Vec3{0}))
            .set(Pin::diffuseRamp, ramp);
        Scene scene;
        scene.fieldOfView = 2;
        const float distance = 20, z = distance * std::sqrt(1 - x * x);
        scene.objects = {wall(1, 1, toon), placed(ball(1, glowing(10)), at({distance * x, 0, z}))};
        return mean(*scene.picture()).x;
    };
    const float front = brightness(0.3F), side = brightness(0.8F), beyond = brightness(0.95F);
    EXPECT_GT(front, 0.005);
    EXPECT_NEAR(side / front, 1, 0.05);
    EXPECT_LT(beyond, front / 20);
}

// Only lamps make highlights on a cartoon: neither the sky nor things around it show.
TEST(Materials, CartoonsMirrorNothingButLamps) {
    const auto brightness = [](float sky, const NodeRef& behindEye) {
        Scene scene;
        scene.surroundings = Vec3{sky};
        scene.objects = {wall(4, 4, Node(NodeType::toonMaterial).set(Pin::diffuse, Node::color(Vec3{0}))),
                         placed(ball(3, behindEye), at({0, 0, 12}))};
        return mean(*scene.picture()).x;
    };
    const NodeRef white = matte(Vec3{0.9F});
    EXPECT_LT(brightness(1, white), 0.001F);
    EXPECT_GT(brightness(0, glowing(10)), 0.01F);
}

// What moves is not all line.
TEST(Materials, OutlinesOfCartoonsMoveWithThem) {
    const auto brightness = [](float way) {
        Scene scene;
        scene.fieldOfView = 60;
        scene.surroundings = Vec3{0.5F};
        scene.kernel.set(Pin::alphaChannel, 1.F).set(Pin::keepEnvironment, 0.F);
        std::vector<float> path = at({0, 0, 0});
        std::ranges::copy(at({0, way, 0}), std::back_inserter(path));
        scene.objects = {
            placed(ball(1, Node(NodeType::toonMaterial).set(Pin::diffuse, Node::color(Vec3{0.8F}))), path, {0, 1})};
        scene.more = {{Pin::animationSettings,
                       Node(NodeType::animationSettings).set(Pin::shutterAlignment, 3.F).set(Pin::shutterTime, 25.F)}};
        return mean(*scene.picture()).x;
    };
    const float still = brightness(0);
    EXPECT_GT(still, 0.01F);
    EXPECT_NEAR(brightness(1), still, 0.1F * still);
}

TEST(Materials, ColoredClayKeepsTheColorOfEachKind) {
    const auto metal = Node(NodeType::metallicMaterial).set(Pin::specular, Node::color(kBlue));
    const std::pair<NodeRef, Vec3> cases[] = {
        {matte(kRed), kRed},
        {metal, kBlue},
        {Node(NodeType::mixMaterial)
             .set(Pin::amount, 0.5F)
             .set(Pin::material, matte(kRed))
             .set(Pin::secondMaterial, metal),
         {0.4F, 0, 0.4F}},
    };
    for (const auto& [look, color] : cases) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{1};
        scene.options.clayMode = 2;
        scene.objects = {wall(10, 10, look)};
        const Vec3 seen = mean(*scene.picture());
        for (int c = 0; c < 3; ++c) EXPECT_NEAR(seen[c], color[c], 0.03) << c;
    }
}

// A tree on a card does not become a board.
TEST(Materials, ClayKeepsWhatIsCutOut) {
    const auto look = [](const NodeRef& material) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{1};
        scene.options.clayMode = 1;
        scene.objects = {wall(10, 10, material)};
        return mean(*scene.picture()).x;
    };
    EXPECT_NEAR(look(matte(kRed)), 0.6, 0.02);
    EXPECT_NEAR(look(Node(NodeType::diffuseMaterial).set(Pin::opacity, 0.F)), 1, 0.02);
    EXPECT_NEAR(look(Node(NodeType::shadowCatcherMaterial)), 1, 0.02);
}

// The near half of a ball is cut away: the cut is blue, as deep as the ball's middle, and the light reaches it. Where
// cuts are not closed, one looks into the ball.
TEST(Materials, ClippingOnesCutOthersOpen) {
    const auto look = [](bool on, int pass, bool closed = true, int clay = 0) {
        const NodeRef clip = Node(NodeType::clippingMaterial)
                                 .set(Pin::enabled, on)
                                 .set(Pin::closeCuts, closed)
                                 .set(Pin::clippingMaterial, matte(kBlue));
        Scene scene;
        scene.fieldOfView = 1;
        scene.surroundings = Vec3{1};
        scene.options.clayMode = clay;
        scene.passes.set(Pin::passZDepth, 1.F);
        scene.objects = {ball(1, matte(kRed)), placed(Node(NodeType::sdfBox)
                                                          .set(Pin::width, 4.F)
                                                          .set(Pin::height, 4.F)
                                                          .set(Pin::depth, 2.F)
                                                          .set(Pin::material, clip),
                                                      at({0, 0, 1}))};
        return mean(*scene.picture(pass));
    };
    EXPECT_NEAR(look(true, renderPass::zDepth).x, 5, 0.01);
    EXPECT_NEAR(look(true, renderPass::beauty).z, 0.8, 0.02);
    EXPECT_NEAR(look(false, renderPass::zDepth).x, 3, 0.01);
    EXPECT_NEAR(look(true, renderPass::zDepth, false).x, 6, 0.01);
    EXPECT_NEAR(look(true, renderPass::zDepth, true, 1).x, 5, 0.01); // of clay, too
}

// Blocks from one height to another, seen from 5 above 0: they overlap, touch or hold each other, and so do those that
// cut them.
TEST(Materials, ClippingOnesLeaveNoHolesWhereBodiesMeet) {
    struct Block {
        float low, high, width = 4;
    };
    const struct {
        const char* name;
        std::vector<Block> bodies, cuts;
        float height; // of what is seen
        bool isCut, closed = true;
    } cases[] = {
        {"overlapping", {{-1, 1}, {-2, -0.5F}}, {{0, 2}}, 0, true},
        {"cut from the top", {{-1, 1}}, {{0, 1}}, 0, true},
        {"wall on a floor, cut to its foot", {{0, 1}, {-1, 0}}, {{0, 2}}, 0, false},
        {"the same, open", {{0, 1}, {-1, 0}}, {{0, 2}}, 0, false, false},
        {"wall on a sheet", {{0, 1}, {0, 0}}, {{0, 2}}, 0, false},
        {"cuts overlap", {{-2, 1}}, {{0, 2}, {-1, 0.5F}}, -1, true},
        {"cuts touch", {{-2, 1}}, {{0, 2}, {-1, 0}}, -1, true},
        {"eye in the cut", {{-1, 1}, {-2, -0.5F}}, {{0, 9}}, 0, true},
        {"eye in cut and body", {{-1, 9}}, {{0, 10}}, 0, true},
        {"eye in the cut, sheet behind", {{-1, -1}}, {{0, 9}}, -1, false},
        {"in a room", {{-3, 20, 40}, {-1, 1}}, {{0, 2}}, 0, true},
        {"in a room, cut nothing", {{-3, 20, 40}}, {{0, 2}}, -3, false},
        {"room, cut to the floor", {{-3, 20, 40}}, {{-3, 2}}, -3, false},
        {"room, eye in the cut", {{-3, 20, 40}}, {{0, 10}}, -3, false},
    };
    for (const auto& c : cases) {
        const auto block = [](const Block& b, const NodeRef& material) {
            const NodeRef body = b.low == b.high ? wall(b.width, b.width, material)
                                                 : NodeRef(Node(NodeType::sdfBox)
                                                               .set(Pin::width, b.width)
                                                               .set(Pin::height, b.width)
                                                               .set(Pin::depth, b.high - b.low)
                                                               .set(Pin::material, material));
            return placed(body, at({0, 0, (b.low + b.high) / 2}, b.low == b.high ? -1 : 1)); // sheets show their backs
        };
        const NodeRef cut =
            Node(NodeType::clippingMaterial).set(Pin::closeCuts, c.closed).set(Pin::clippingMaterial, matte(kBlue));
        Scene scene;
        scene.fieldOfView = 1;
        scene.surroundings = Vec3{1};
        scene.passes.set(Pin::passZDepth, 1.F);
        for (const Block& b : c.bodies) scene.objects.push_back(block(b, matte(kRed)));
        for (const Block& b : c.cuts) scene.objects.push_back(block(b, cut));
        const auto rendering = scene.render();
        EXPECT_NEAR(mean(*rendering->picture(renderPass::zDepth, Encoding::linear)).x, 5 - c.height, 0.01) << c.name;
        EXPECT_EQ(mean(*rendering->picture(renderPass::beauty, Encoding::linear)).z > 0.5F, c.isCut) << c.name;
    }
}

// Two blocks that cut a third end at the same height.
// A block of dark liquid without its lower half, seen from above.
TEST(Materials, ClippingOnesEndWhatFillsABody) {
    const auto block = [](float depth, const NodeRef& material) {
        return Node(NodeType::sdfBox)
            .set(Pin::width, 4.F)
            .set(Pin::height, 4.F)
            .set(Pin::depth, depth)
            .set(Pin::material, material);
    };
    const NodeRef liquid = Node(NodeType::specularMaterial)
                               .set(Pin::transmission, Node::color(Vec3{1}))
                               .set(Pin::indexOfRefraction, 1.F)
                               .set(Pin::medium, Node(NodeType::absorptionMedium)
                                                     .set(Pin::absorption, Node::color(Vec3{1}))
                                                     .set(Pin::invertAbsorption, 0.F)
                                                     .set(Pin::scale, 1.F));
    Scene scene;
    scene.fieldOfView = 1;
    scene.surroundings = Vec3{1};
    scene.objects = {block(2, liquid), placed(block(4, Node(NodeType::clippingMaterial)), at({0, 0, -2}))};
    EXPECT_NEAR(mean(*scene.picture()).x, std::exp(-1), 0.02);
}

TEST(Materials, ClippingOnesWithTheHighestPriorityShowTheirFace) {
    const auto cut = [](float height, Vec3 color, int priority) {
        return placed(Node(NodeType::sdfBox)
                          .set(Pin::width, 4.F)
                          .set(Pin::height, 4.F)
                          .set(Pin::depth, height)
                          .set(Pin::material, Node(NodeType::clippingMaterial)
                                                  .set(Pin::priority, float(priority))
                                                  .set(Pin::clippingMaterial, matte(color))),
                      at({0, 0, height / 2}));
    };
    for (const int priority : {99, 101}) {
        Scene scene;
        scene.fieldOfView = 1;
        scene.surroundings = Vec3{1};
        scene.objects = {ball(1, matte({0, 0, 0})), cut(2, kRed, 100), cut(3, kBlue, priority)};
        const Vec3 seen = mean(*scene.picture());
        EXPECT_EQ(seen.z > seen.x, priority > 100);
        EXPECT_NEAR(seen.x + seen.z, 0.8, 0.02);
    }
}

// Where a surface faces three sides alike, it shows an even mix of them.
TEST(Materials, TriplanarTexturesHaveNoHoles) {
    Node sides(NodeType::triplanarTexture);
    sides.set(Pin::blend, 5.F)
        .set(Pin::textureXPositive, Node::color(Vec3{0.9F, 0, 0}))
        .set(Pin::textureYPositive, Node::color(Vec3{0, 0.9F, 0}))
        .set(Pin::textureZPositive, Node::color(Vec3{0, 0, 0.9F}));
    Scene scene;
    scene.eye = {5, 5, 5};
    scene.fieldOfView = 5;
    scene.surroundings = Vec3{1};
    scene.objects = {Node(NodeType::mesh, "corner")
                         .set(Attribute::points, attributeData<float>({9, 0, 0, 0, 9, 0, 0, 0, 9}, 3))
                         .set(Attribute::verticesPerPolygon, attributeData<std::int32_t>({3}))
                         .set(Attribute::pointIndices, attributeData<std::int32_t>({0, 1, 2}))
                         .add(Node(NodeType::diffuseMaterial).set(Pin::diffuse, sides))};
    const Vec3 seen = mean(*scene.picture());
    for (int c = 0; c < 3; ++c) EXPECT_NEAR(seen[c], 0.3, 0.02) << c;
}

// Through a long lens, the rim of a bright wall is still a line.
TEST(Materials, MirrorsAndClearPanesDoNotBlur) {
    const Node glass = Node(NodeType::specularMaterial).set(Pin::transmission, Node::color(Vec3{1}));
    const std::tuple<const char*, NodeRef, float> cases[] = {
        {"mirror", Node(NodeType::metallicMaterial).set(Pin::roughness, 0.F), 20},
        {"thin glass", Node(glass).set(Pin::thinWall, true).set(Pin::roughness, 0.F), -20},
        {"glass that does not bend", Node(glass).set(Pin::indexOfRefraction, 1.F).set(Pin::roughness, 0.F), -20},
    };
    for (const auto& [name, pane, distance] : cases) {
        Scene scene;
        const float side = distance > 0 ? -1.F : 1.F; // it faces the pane
        scene.fieldOfView = 2;
        scene.samples = 256;
        scene.objects = {wall(10, 10, pane),
                         placed(wall(20, 20, glowing(1)), {side, 0, 0, 10, 0, 1, 0, 0, 0, 0, side, distance})};
        const PictureRef picture = scene.picture();
        float dark = 0, bright = 0;
        for (int y = 0; y < 16; ++y)
            for (int x = 0; x < 6; ++x) {
                dark += pixel(*picture, x, y).y;
                bright += pixel(*picture, 15 - x, y).y;
            }
        EXPECT_GT(bright, 50) << name;
        EXPECT_LT(dark, 0.004F * bright) << name;
    }
}

// The camera looks at a mirror, and the catcher stands behind the camera.
TEST(Materials, ShadowCatchersDoNotShowInMirrors) {
    const auto mirrored = [](std::initializer_list<NodeRef> more) {
        Scene scene;
        scene.surroundings = Vec3{0.1F};
        scene.samples = 64;
        scene.objects = {wall(10, 10, Node(NodeType::metallicMaterial).set(Pin::roughness, 0.F)),
                         placed(ball(1, glowing(20)), Render::at({0, 12, 15}))};
        scene.objects.insert(scene.objects.end(), more);
        return luminance(mean(*scene.picture()));
    };
    const std::vector<float> behind = Render::at({0, 0, 20});
    const float alone = mirrored({});
    EXPECT_GT(mirrored({placed(wall(40, 40, matte({1, 1, 1})), behind)}), 1.5F * alone);
    EXPECT_NEAR(mirrored({placed(wall(40, 40, Node(NodeType::shadowCatcherMaterial)), behind)}), alone, 0.05F * alone);
}

TEST(Materials, ShadowCatchersLeaveTheGroundBelowThemBright) {
    const auto ground = [](bool covered) {
        Scene scene;
        scene.surroundings = Vec3{1};
        scene.fieldOfView = 5;
        scene.objects = {wall(40, 40, matte({0.5F, 0.5F, 0.5F}))};
        if (covered)
            scene.objects.push_back(
                placed(wall(4, 4, Node(NodeType::shadowCatcherMaterial)), Render::at({0, 0, 0.1F})));
        return luminance(mean(*scene.picture()));
    };
    EXPECT_NEAR(ground(true), ground(false), 0.02F);
}

// A bright rim where it stands would give away that there is no ground.
TEST(Materials, WhatStandsOnAShadowCatcherMirrorsItsShadow) {
    Scene scene;
    scene.surroundings = Vec3{1};
    scene.eye = {12, 0, 1};
    scene.look = {0.6F, 0, 0.2F}; // on the ball, close to the ground
    scene.fieldOfView = 0.5F;
    scene.objects = {wall(40, 40, Node(NodeType::shadowCatcherMaterial)),
                     placed(ball(1, Node(NodeType::metallicMaterial).set(Pin::roughness, 0.F)), Render::at({0, 0, 1}))};
    EXPECT_LT(luminance(mean(*scene.picture())), 0.5F);
}

// A low lamp gives the ground little light, so its shadow there is faint.
TEST(Materials, ShadowCatchersAreAsDarkAsTheGroundWouldBe) {
    const auto share = [](const NodeRef& ground) { // what is left in the shadow
        const auto brightness = [&](bool shadow) {
            Scene scene;
            scene.surroundings = Vec3{1};
            scene.fieldOfView = 5;
            scene.samples = 256;
            scene.objects = {wall(40, 40, ground), placed(ball(1, glowing(2000)), Render::at({29, 0, 6}))};
            if (shadow) scene.objects.push_back(placed(ball(1, matte({0, 0, 0})), Render::at({9.7F, 0, 2})));
            return luminance(mean(*scene.picture()));
        };
        return brightness(true) / brightness(false);
    };
    const float expected = share(matte({0.5F, 0.5F, 0.5F}));
    EXPECT_LT(expected, 0.8F);
    EXPECT_NEAR(share(Node(NodeType::shadowCatcherMaterial)), expected, 0.1F);
}

TEST(Materials, SwatchesShowTheirPlainColor) {
    constexpr int kSize = 4, kWithAlpha = 3;
    const struct {
        NodeRef look;
        Vec3 color;
    } cases[] = {
        {Node(NodeType::universalMaterial).set(Pin::albedo, Node::color(kRed)), kRed},
        {Node(NodeType::standardSurface).set(Pin::baseColor, Node::color(kRed)), kRed},
        {composite({{kRed, 1}, {kBlue, 0.5F}}), {0.4F, 0, 0.4F}},
    };
    for (const auto& [look, color] : cases) {
        std::vector<float> pixels(4 * kSize * kSize);
        ASSERT_TRUE(renderPreview(look, kSize, kSize, 1, 1, previewType::texture, pixels.data()));
        for (std::size_t c = 0; c < 3; ++c) EXPECT_NEAR(pixels[c], color[int(c)], 0.01);
        EXPECT_EQ(pixels[3], 1);
    }
    std::vector<float> pixels(4 * kSize * kSize);
    const NodeRef glassy = Node(NodeType::diffuseMaterial).set(Pin::opacity, 0.25F);
    ASSERT_TRUE(renderPreview(glassy, kSize, kSize, 1, 1, kWithAlpha, pixels.data()));
    EXPECT_NEAR(pixels[3], 0.25, 0.01);
}

TEST(Materials, StandardSurfacesGlowByThemselves) {
    Scene scene;
    scene.objects = {wall(9, 9,
                          Node(NodeType::standardSurface)
                              .set(Pin::baseWeight, 0.F)
                              .set(Pin::specular, 0.F)
                              .set(Pin::emissionWeight, 0.5F)
                              .set(Pin::emissionColor, Node::color(Vec3{2, 1, 0})))};
    const Vec3 seen = mean(*scene.picture());
    EXPECT_NEAR(seen.x, 1, 0.01);
    EXPECT_NEAR(seen.y, 0.5, 0.01);
    EXPECT_NEAR(seen.z, 0, 0.01);
}

// A sphere of triangles with smooth normals beside a true one, under small lamps: a point, and a plate.
TEST(Materials, SmoothMeshesShowNoFacets) {
    const NodeRef point = placed(Node(NodeType::omniLight).set(Pin::power, 16.F), at({4, 1, 2})),
                  plate = placed(wall(0.5F, 0.5F, glowing(200)), {-1, 0, 0, 3, 0, 1, 0, 1, 0, 0, -1, 2.5F});
    const auto picture = [](const NodeRef& body, const NodeRef& lamp) {
        Scene scene;
        scene.width = scene.height = 32;
        scene.fieldOfView = 22;
        scene.samples = 128;
        scene.objects = {body, lamp};
        return scene.picture();
    };
    const NodeRef mesh = facetedBall(24, matte(Vec3{0.8F}));
    for (const NodeRef& lamp : {point, plate}) {
        const PictureRef smooth = picture(mesh, lamp), round = picture(ball(1, matte(Vec3{0.8F})), lamp);
        float most = 0;
        for (int y = 6; y < 26; ++y)
            for (int x = 6; x < 26; ++x)
                most = std::max(most, std::abs(pixel(*smooth, x, y).y - pixel(*round, x, y).y));
        EXPECT_LT(most, 0.03F * maximum(pixel(*round, 22, 14)));
    }
}

// A ball is cut out of a box, two balls are joined, and so on: what the middle of the picture shows.
TEST(Solids, AreMadeOfOthers) {
    const auto sphere = [](float radius, Vec3 at = {}) {
        return NodeRef(Node(NodeType::sdfSphere)
                           .set(Pin::radius, radius)
                           .set(Pin::transform, Node(NodeType::transform3d).set(Pin::translation, at)));
    };
    const NodeRef box = Node(NodeType::sdfBox).set(Pin::width, 2.F).set(Pin::height, 2.F).set(Pin::depth, 2.F);
    const auto of = [](NodeType type, NodeRef a, NodeRef b) {
        return NodeRef(Node(type)
                           .set(Pin::operand1, std::move(a))
                           .set(Pin::operand2, std::move(b))
                           .set(Pin::material, matte(kRed)));
    };
    const struct {
        const char* name;
        NodeRef solid;
        float depth; // from the camera at 5 to the surface
    } cases[] = {
        {"union", of(NodeType::sdfUnion, box, sphere(0.5F, {0, 0, 1.5F})), 3},
        {"subtract", of(NodeType::sdfSubtract, box, sphere(0.5F, {0, 0, 1})), 4.5F},
        {"intersect", of(NodeType::sdfIntersect, box, sphere(0.5F)), 4.5F},
        {"apart", of(NodeType::sdfIntersect, box, sphere(0.5F, {4, 0, 0})), 1e6F},
        {"torus", Node(NodeType::sdfTorus).set(Pin::radius1, 1.F).set(Pin::radius2, 0.25F), 3.75F},
        {"capsule", Node(NodeType::sdfCapsule).set(Pin::radius1, 0.5F).set(Pin::radius2, 0.5F), 4.5F},
        {"capsule, wide below",
         Node(NodeType::sdfCapsule).set(Pin::radius1, 0.1F).set(Pin::radius2, 0.9F).set(Pin::height, 2.F), 4.18F},
        {"cylinder", Node(NodeType::sdfCylinder).set(Pin::radius, 0.5F), 4.5F},
    };
    for (const auto& [name, solid, depth] : cases) {
        SCOPED_TRACE(name);
        Scene scene;
        scene.fieldOfView = 1;
        scene.samples = 4;
        scene.passes.set(Pin::passZDepth, 1.F);
        scene.objects = {solid};
        EXPECT_NEAR(mean(*scene.picture(renderPass::zDepth)).x, depth, 0.03);
    }
}

TEST(Lamps, LeaveOutWhatTheirMaskSays) {
    const auto lit = [](float mask, float inverted = 0) {
        const NodeRef layer = Node(NodeType::objectLayer).set(Pin::lightPassMask, mask);
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{0.25F};
        scene.kernel.set(Pin::lightPassMask, inverted);
        scene.objects = {Node(NodeType::objectLayerMap)
                             .set(Pin::geometry, wall(10, 10, matte(Vec3{0.8F})))
                             .set(Pin::objectLayer, layer),
                         placed(ball(0.5F, glowing(10)), at({0, 4, 4}))};
        return mean(*scene.picture()).y;
    };
    const float all = lit(1023), ambient = lit(2), lamp = lit(4);
    EXPECT_NEAR(ambient, 0.2, 0.01);
    EXPECT_GT(lamp, 0.03);
    EXPECT_NEAR(all, ambient + lamp, 0.02);
    EXPECT_EQ(lit(0), 0);
    EXPECT_EQ(lit(2, 6), lamp); // only what leaves it out
}

// A lamp that the camera does not see leaves no dark patch on what lies behind it.
TEST(Lamps, ThatAreHiddenBlockNoLight) {
    const auto behind = [](bool lamp) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{1};
        scene.objects = {wall(10, 10, matte(Vec3{0.8F}))};
        if (lamp)
            scene.objects.push_back(
                placed(Node(NodeType::quadLight)
                           .set(Pin::size, Vec3{3, 3, 0})
                           .set(Pin::objectLayer, Node(NodeType::objectLayer).set(Pin::cameraVisibility, 0.F))
                           .set(Pin::material, glowing(1)),
                       at({0, 0, 0.2F})));
        return mean(*scene.picture()).y;
    };
    EXPECT_NEAR(behind(true), behind(false), 0.02);
}

TEST(Passes, ShadowsAreOneWhereNothingIsBlocked) {
    const auto unshadowed = [](std::initializer_list<NodeRef> objects) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.passes.set(Pin::passShadow, 1.F);
        scene.objects = {wall(10, 10, matte(Vec3{0.8F}))};
        scene.objects.insert(scene.objects.end(), objects);
        return mean(*scene.picture(renderPass::shadow)).x;
    };
    const NodeRef lamp = placed(Node(NodeType::omniLight), at({0, 4, 4}));
    EXPECT_NEAR(unshadowed({}), 1, 1e-4);
    EXPECT_NEAR(unshadowed({lamp}), 1, 1e-4);
    EXPECT_NEAR(unshadowed({lamp, placed(ball(1, matte(kRed)), at({0, 2, 2}))}), 0, 1e-4);
}

// A ball of the active layer before a wall of another one, which the camera does not see.
TEST(Passes, LayersShowWhatTheyDoToOthers) {
    const auto on = [](const NodeRef& geometry, float layer) {
        return NodeRef(Node(NodeType::objectLayerMap)
                           .set(Pin::geometry, geometry)
                           .set(Pin::objectLayer, Node(NodeType::objectLayer).set(Pin::renderLayerId, layer)));
    };
    Scene scene;
    scene.width = 32;
    scene.fieldOfView = 60;
    scene.passes.set(Pin::passLayerShadows, 1.F).set(Pin::passLayerReflections, 1.F);
    const NodeRef mirror = Node(NodeType::metallicMaterial);
    scene.objects = {on(wall(10, 10, mirror), 1), on(placed(ball(0.5F, glowing(1, kRed)), at({1.5F, 0, 1})), 2),
                     placed(Node(NodeType::omniLight), at({0, 0, 4}))};
    scene.more = {{Pin::renderLayer, Node(NodeType::renderLayer).set(Pin::enabled, 1.F).set(Pin::renderLayerId, 2.F)}};
    const auto rendering = scene.render();
    const PictureRef shadows = rendering->picture(renderPass::layerShadows, Encoding::linear),
                     mirrored = rendering->picture(renderPass::layerReflections, Encoding::linear);
    EXPECT_GT(center(*shadows).x, 18); // to the right, away from the lamp
    EXPECT_GT(mean(*shadows).x, 0.005F);
    EXPECT_LT(mean(*shadows).x, 0.2F);
    EXPECT_GT(mean(*mirrored).x, 0.005F);
    EXPECT_EQ(mean(*mirrored).y, 0);

    constexpr float kOthersMissing = 1;
    scene.more[0].second =
        Node(NodeType::renderLayer).set(Pin::enabled, 1.F).set(Pin::renderLayerId, 2.F).set(Pin::mode, kOthersMissing);
    EXPECT_EQ(mean(*scene.picture(renderPass::layerShadows)).x, 0);
}

} // namespace
