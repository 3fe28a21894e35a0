// Each slider of the materials moves the picture in the direction that an artist expects.
#include "renderScene.h"

#include <gtest/gtest.h>

using namespace Lumora;
using namespace Lumora::Render;

namespace {

using enum NodeType;

NodeRef color(float r, float g, float b) {
    return Node::color({r, g, b});
}
NodeRef grey(float v) {
    return color(v, v, v);
}

// What the pins of a material add to it.
struct Look {
    NodeType type;
    std::vector<std::pair<Pin, NodeRef>> pins;

    NodeRef with(Pin pin, NodeRef value) const {
        Node node(type);
        for (const auto& [known, set] : pins) node.set(known, set);
        return node.set(pin, std::move(value));
    }
};
NodeRef number(float v) {
    return Node::floats(floatValue, {v});
}
NodeRef pair(float a, float b) {
    return Node::floats(floatValue, {a, b});
}
// A slope that leans a surface to the right.
NodeRef leaning() {
    return Node(multiplyTexture).set(Pin::texture1, Node(uvCoordinate)).set(Pin::texture2, color(60, 0, 0));
}

// Black everywhere, which only shows once it is asked.
NodeRef nowhere() {
    return Node(multiplyTexture).set(Pin::texture1, Node(noiseTexture)).set(Pin::texture2, grey(0));
}

using Measure = float (*)(const Picture&);
float place(const Picture& p) { // from the left
    return center(p).x;
}
float green(const Picture& p) {
    return mean(p).y;
}
float all(const Picture& p) {
    return luminance(mean(p));
}
float redness(const Picture& p) {
    return mean(p).x / mean(p).z;
}
float brightest(const Picture& p) {
    return *std::max_element(p.pixels.begin(), p.pixels.end() - 3, [](float a, float b) { return a < b; });
}
// How much further light is spread across than upwards.
float width(const Picture& p) {
    const Vec2 c = center(p);
    float across = 0, upwards = 0;
    for (int y = 0; y < p.height; ++y)
        for (int x = 0; x < p.width; ++x) {
            const float l = luminance(pixel(p, x, y));
            across += l * std::abs(float(x) + 0.5F - c.x);
            upwards += l * std::abs(float(y) + 0.5F - c.y);
        }
    return across / upwards;
}
float haze(const Picture& p) { // far from a highlight
    return luminance(pixel(p, 0, 0)) / brightest(p);
}
float spread(const Picture& p) {
    return all(p) / brightest(p);
}

// A ball under an even sky, or a wall before a small lamp.
enum class Place { sky, lamp };

float seen(const NodeRef& look, Place place, Measure measure) {
    Scene scene;
    scene.samples = 256;
    if (place == Place::sky) {
        scene.fieldOfView = 21;
        scene.surroundings = Vec3{1};
        scene.objects = {ball(1, look)};
    } else {
        scene.fieldOfView = 25;
        scene.objects = {wall(4, 4, look), placed(ball(0.1F, glowing(100)), at({0, 0, 6}))};
    }
    return measure(*scene.picture());
}

TEST(Effects, FollowTheirSliders) {
    const Look glossy{glossyMaterial, {{Pin::diffuse, grey(0.2F)}}},
        mirror{metallicMaterial, {{Pin::roughness, number(0.5F)}}},
        polished{metallicMaterial, {{Pin::roughness, number(0.25F)}}},
        metal{universalMaterial, {{Pin::metallic, number(1)}, {Pin::metallicReflectionMode, number(2)}}},
        coated{universalMaterial, {{Pin::albedo, grey(0)}, {Pin::specular, grey(0)}, {Pin::coating, grey(1)}}},
        glass{standardSurface,
              {{Pin::transmission, grey(1)},
               {Pin::transmissionDepth, number(1)},
               {Pin::transmissionColor, color(1, 0.5F, 0.5F)}}},
        skin{standardSurface,
             {{Pin::specular, grey(0)},
              {Pin::subsurfaceWeight, number(1)},
              {Pin::subsurfaceColor, color(0.8F, 0.2F, 0.2F)}}},
        matte{diffuseMaterial, {{Pin::diffuse, grey(0.8F)}}}, toon{toonMaterial, {{Pin::specular, grey(0)}}};
    const struct {
        const char* name;
        Look look;
        Pin pin;
        NodeRef low, high;
        Place place;
        Measure measure;
        float least; // by which the measure grows
    } cases[] = {
        {"anisotropy", mirror, Pin::anisotropy, number(-0.8F), number(0.8F), Place::lamp, width, 1.5F},
        {"its rotation",
         {metallicMaterial, {{Pin::roughness, number(0.5F)}, {Pin::anisotropy, number(0.8F)}}},
         Pin::rotation,
         number(0.25F),
         number(0),
         Place::lamp,
         width,
         1.5F},
        {"bumps of a coating alone", coated, Pin::coatingBump, grey(0), leaning(), Place::lamp, place, 1.1F},
        {"a wide halo", polished, Pin::spread, number(0.5F), number(1), Place::lamp, haze, 1.1F},
        {"a narrow halo", polished, Pin::spread, number(0), number(0.5F), Place::lamp, haze, 1.1F},
        {"facets of another model", polished, Pin::brdfModel, number(3), number(0), Place::lamp, spread, 1.1F},
        {"gold by what was measured", metal, Pin::indexOfRefractionBlue, pair(0.18F, 3.4F), pair(1.4F, 1.8F),
         Place::sky, redness, 1.3F},
        {"sheen from the side", glossy, Pin::sheen, grey(0), grey(1), Place::sky, all, 1.03F},
        {"soft sheen",
         {glossyMaterial, {{Pin::diffuse, grey(0.2F)}, {Pin::sheen, grey(1)}}},
         Pin::sheenRoughness,
         number(0),
         number(1),
         Place::sky,
         all,
         1.2F},
        {"a short way through dyed glass", glass, Pin::transmissionDepth, number(0.5F), number(4), Place::sky, green,
         1.2F},
        {"light that goes far below the skin", skin, Pin::scale, number(1), number(50), Place::sky, green, 1.5F},
        {"light that does not go below the skin at all", skin, Pin::scale, number(0.1F), number(0), Place::sky, green,
         0.5F},
        {"a texture below the skin", skin, Pin::subsurfaceColor, grey(0.5F), Node(position), Place::sky, place, 1.05F},
        {"a texture on deep glass",
         {standardSurface,
          {{Pin::transmission, grey(1)}, {Pin::transmissionDepth, number(1)}, {Pin::iorMap, number(1.001F)}}},
         Pin::transmissionColor,
         grey(0.5F),
         Node(position),
         Place::sky,
         place,
         1.05F},
        {"the ground of a metal, where its map says that it does not shine",
         {metallicMaterial, {{Pin::specular, color(1, 0.2F, 0.2F)}, {Pin::diffuse, color(0, 1, 0)}}},
         Pin::specularMap,
         number(1),
         nowhere(),
         Place::sky,
         green,
         2},
        {"dust", matte, Pin::roughness, number(1), number(0), Place::lamp, spread, 0.9F},
        {"light from the eye", toon, Pin::lightingMode, number(0), number(1), Place::lamp, all, 1.5F},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const float low = seen(c.look.with(c.pin, c.low), c.place, c.measure),
                    high = seen(c.look.with(c.pin, c.high), c.place, c.measure);
        EXPECT_GT(high, low * c.least) << low;
    }
}

NodeRef glassOf(std::initializer_list<std::pair<Pin, float>> more) {
    Node glass(specularMaterial);
    glass.set(Pin::transmission, grey(1)).set(Pin::reflection, grey(0));
    for (const auto& [pin, value] : more) glass.set(pin, value);
    return glass;
}

// Light through a window counts once, whichever way it is found.
TEST(Effects, PanesLetLampsThrough) {
    const auto lit = [](const NodeRef& pane, const NodeRef& lamp) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.samples = 256;
        scene.objects = {wall(4, 4, material(diffuseMaterial, Vec3{0.8F})), lamp};
        if (pane) scene.objects.push_back(placed(wall(40, 40, pane), at({0, 0, 5.2F})));
        return all(*scene.picture());
    };
    for (const NodeRef& lamp :
         {placed(ball(0.5F, glowing(20)), at({3, 0, 6})), placed(Node(omniLight), at({3, 0, 6}))}) {
        const float open = lit(nullptr, lamp);
        EXPECT_NEAR(lit(glassOf({{Pin::thinWall, 1}}), lamp) / open, 0.96, 0.03);
        EXPECT_NEAR(lit(glassOf({{Pin::fakeShadows, 1}}), lamp) / open, 0.96, 0.03);
    }
}

// In front of a ball: a hole in the picture, and glass that leaves the alpha to what lies behind.
TEST(Effects, MaterialsDecideOnTheAlpha) {
    const auto alpha = [](const NodeRef& look) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{1};
        scene.kernel.set(Pin::alphaChannel, 1.F);
        scene.objects = {wall(9, 9, look)};
        return scene.picture()->pixels[3];
    };
    EXPECT_EQ(alpha(Node(diffuseMaterial)), 1);
    EXPECT_EQ(alpha(Node(diffuseMaterial).set(Pin::matte, 1.F)), 0);
    EXPECT_EQ(alpha(glassOf({{Pin::thinWall, 1}})), 1);
    EXPECT_LT(alpha(glassOf({{Pin::thinWall, 1}, {Pin::affectAlpha, 1}})), 0.1);
}

// Light goes straight through, and loses what the colour lacks.
Node dyedWater(const NodeRef& color, float density) {
    return Node(specularMaterial)
        .set(Pin::transmission, grey(1))
        .set(Pin::indexOfRefraction, 1.001F)
        .set(Pin::medium, Node(absorptionMedium)
                              .set(Pin::absorption, color)
                              .set(Pin::invertAbsorption, 1.F)
                              .set(Pin::scale, density));
}

// A drink that reaches into its glass: only where the glass has the higher priority does it stay clear.
TEST(Effects, OverlappingGlassHasPriorities) {
    const auto greenOf = [](float priority, bool nested) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{1};
        scene.kernel.set(Pin::nestedDielectrics, nested);
        scene.objects = {ball(1, dyedWater(color(1, 0, 0), 1)),
                         ball(2, glassOf({{Pin::indexOfRefraction, 1.001F}, {Pin::priority, priority}}))};
        return green(*scene.picture());
    };
    EXPECT_LT(greenOf(0, true), 0.3F);
    EXPECT_NEAR(greenOf(300, true), 1, 0.02);
    EXPECT_LT(greenOf(300, false), 0.3F);
}

// Such walls are as thick as they look: nobody stands in them.
TEST(Effects, RoomsOfWaxAreEmpty) {
    const auto lampIn = [](float density) {
        Scene scene;
        scene.fieldOfView = 2;
        scene.eye = {};
        scene.look = {0, 0, -1};
        const NodeRef wax = Node(diffuseMaterial)
                                .set(Pin::transmission, grey(0.5F))
                                .set(Pin::medium, Node(absorptionMedium)
                                                      .set(Pin::absorption, grey(0.5F))
                                                      .set(Pin::invertAbsorption, 1.F)
                                                      .set(Pin::scale, density));
        scene.objects = {placed(facetedBall(32, wax), at({}, 4)), placed(ball(0.5F, glowing(1)), at({0, 0, -2}))};
        return green(*scene.picture());
    };
    EXPECT_GT(lampIn(0), 0);
    EXPECT_NEAR(lampIn(10) / lampIn(0), 1, 0.01);
}

// The sun too lights what lies in a pool.
TEST(Effects, WaterDimsLampsOnlyAsFarAsItGoes) {
    const auto lit = [](float density) {
        const NodeRef water = dyedWater(grey(0.5F), density).set(Pin::fakeShadows, 1.F);
        Scene scene;
        scene.fieldOfView = 2;
        scene.objects = {wall(1, 1, material(diffuseMaterial, Vec3{0.8F})), placed(facetedBall(32, water), at({}, 2)),
                         placed(Node(omniLight), at({0, 0, 50}))};
        return all(*scene.picture());
    };
    const float clear = lit(0);
    EXPECT_GT(clear, 0);
    EXPECT_GT(lit(0.1F) / clear, 0.6F);
}

// Below the sea all has its colour. An open sheet behind the camera fills nothing.
TEST(Effects, CamerasStandInWhatFillsABody) {
    const auto greenFrom = [](Vec3 eye, bool nested, bool isOpen = false) {
        const NodeRef water = dyedWater(color(1, 0.5F, 1), 0.5F);
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{1};
        scene.eye = eye;
        scene.look = eye - Vec3{0, 0, 1};
        scene.kernel.set(Pin::nestedDielectrics, nested);
        scene.objects = {isOpen ? placed(wall(9, 9, water), {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -1, 2})
                                : placed(facetedBall(32, water), at({}, 2))};
        return green(*scene.picture());
    };
    for (const bool nested : {false, true}) {
        const float throughAll = greenFrom({0, 0, 5}, nested);
        EXPECT_LT(throughAll, 0.9F);
        EXPECT_NEAR(greenFrom({}, nested), std::sqrt(throughAll), 0.02);
        EXPECT_NEAR(greenFrom({0, 0, -5}, nested), 1, 0.01);
        EXPECT_NEAR(greenFrom({}, nested, true), 1, 0.01);
    }
}

// Such as below a label: the light leaves the glass all the same.
TEST(Effects, GlassMayShowAnotherMaterialWhereItEnds) {
    const auto greenOf = [](std::int32_t behind) {
        const auto glass = [] { return dyedWater(color(1, 0.5F, 1), 0.2F); };
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{1};
        scene.kernel.set(Pin::nestedDielectrics, true);
        scene.objects = {Node(mesh)
                             .set(Attribute::points, attributeData<float>({-9, -9, 1,  9, -9, 1,  9, 9, 1,  -9, 9, 1,
                                                                           -9, -9, -1, 9, -9, -1, 9, 9, -1, -9, 9, -1},
                                                                          3))
                             .set(Attribute::verticesPerPolygon, attributeData<std::int32_t>({4, 4}))
                             .set(Attribute::pointIndices, attributeData<std::int32_t>({0, 1, 2, 3, 7, 6, 5, 4}))
                             .set(Attribute::materialIndices, attributeData<std::int32_t>({0, behind}))
                             .add(glass())
                             .add(glass())};
        return green(*scene.picture());
    };
    EXPECT_NEAR(greenOf(1), greenOf(0), 0.01);
    EXPECT_GT(greenOf(0), 0.5F);
}

// Light that glass refracts does not wander below its skin, here one that a texture takes away everywhere.
TEST(Effects, ColoredGlassMayHaveASkin) {
    const Look glass{standardSurface,
                     {{Pin::transmission, grey(1)},
                      {Pin::transmissionDepth, number(1)},
                      {Pin::transmissionColor, color(1, 0.5F, 0.5F)}}};
    const auto rednessWith = [&](const NodeRef& subsurface) {
        return seen(glass.with(Pin::subsurfaceWeight, subsurface), Place::sky, redness);
    };
    EXPECT_NEAR(rednessWith(nowhere()) / rednessWith(number(0)), 1, 0.01);
}

// However few samples there are: nothing on the way is left to chance, nor does it take the longer the farther it goes.
TEST(Effects, DrinksThatOnlyAbsorbHaveNoNoise) {
    Scene scene;
    scene.fieldOfView = 1;
    scene.samples = 1;
    scene.surroundings = Vec3{1};
    scene.objects = {ball(1, Node(specularMaterial)
                                 .set(Pin::transmission, grey(1))
                                 .set(Pin::indexOfRefraction, 1.001F)
                                 .set(Pin::medium, Node(absorptionMedium)
                                                       .set(Pin::absorption, color(1, 0.5F, 0))
                                                       .set(Pin::invertAbsorption, 0.F)
                                                       .set(Pin::scale, 1.F)))};
    const PictureRef picture = scene.picture();
    for (int x = 0; x < scene.width; ++x) {
        const Vec3 seen = pixel(*picture, x, x);
        EXPECT_NEAR(seen.x, std::exp(-2), 0.005) << x;
        EXPECT_NEAR(seen.y, std::exp(-1), 0.005) << x;
        EXPECT_NEAR(seen.z, 1, 0.005) << x;
    }
}

// Behind a pane without a back, water has no end: the sun comes through in the colour that nothing drinks.
TEST(Effects, WaterWithoutAnEndLetsItsColorThrough) {
    Scene scene;
    scene.fieldOfView = 1;
    scene.width = scene.height = 4;
    scene.samples = 16;
    scene.more = {
        {Pin::environment, Node(daylightEnvironment).set(Pin::direction, Vec3{1, 0.5F, 1}).set(Pin::power, 1.F)}};
    const auto blueBehind = [&](const NodeRef& absorption) {
        scene.objects = {wall(0.2F, 0.2F,
                              Node(specularMaterial)
                                  .set(Pin::transmission, grey(1))
                                  .set(Pin::medium, Node(absorptionMedium)
                                                        .set(Pin::absorption, absorption)
                                                        .set(Pin::invertAbsorption, 0.F)
                                                        .set(Pin::scale, 1.F))),
                         placed(wall(4, 4, material(diffuseMaterial, Vec3{1})), at({0, 0, -1}))};
        return mean(*scene.picture()).z;
    };
    const float clear = blueBehind(grey(0));
    EXPECT_GT(clear, 0);
    EXPECT_NEAR(
        blueBehind(Node(multiplyTexture).set(Pin::texture1, Node(noiseTexture)).set(Pin::texture2, color(1, 1, 0))) /
            clear,
        1, 0.1);
}

// On the right the texture takes all light away, on the left none: its displacement says what of it is in the ball.
TEST(Effects, TexturesInsideThingsCanBeMoved) {
    const auto greenWith = [](float displacement) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{1};
        scene.objects = {ball(1, Node(specularMaterial)
                                     .set(Pin::transmission, grey(1))
                                     .set(Pin::indexOfRefraction, 1.001F)
                                     .set(Pin::medium, Node(absorptionMedium)
                                                           .set(Pin::absorption, Node(position))
                                                           .set(Pin::invertAbsorption, 0.F)
                                                           .set(Pin::scale, 2.F)
                                                           .set(Pin::displacement, grey(displacement))))};
        return green(*scene.picture());
    };
    EXPECT_GT(greenWith(-9), 0.95F);
    EXPECT_LT(greenWith(9), 0.1F);
}

// Only volumes count the density of their smoke on a longer way.
TEST(Effects, DrinksOfSmokeAreAsDenseAsOthers) {
    const auto greenThrough = [](NodeType medium) {
        Scene scene;
        scene.fieldOfView = 5;
        scene.surroundings = Vec3{1};
        scene.objects = {ball(1, Node(specularMaterial)
                                     .set(Pin::transmission, grey(1))
                                     .set(Pin::indexOfRefraction, 1.001F)
                                     .set(Pin::medium, Node(medium)
                                                           .set(Pin::absorption, color(1, 0, 0))
                                                           .set(Pin::invertAbsorption, 1.F)
                                                           .set(Pin::scale, 1.F)))};
        return green(*scene.picture());
    };
    EXPECT_LT(greenThrough(volumeMedium), 0.3F);
    EXPECT_NEAR(greenThrough(volumeMedium), greenThrough(absorptionMedium), 0.01);
}

// Of two lamps of which one lights the wall, that one is better asked more often.
TEST(Effects, LampsAreAskedByTheirSamplingRate) {
    const auto noiseWith = [](float rate) {
        const auto lamp = [](float rate) {
            return Node(diffuseMaterial)
                .set(Pin::emission, Node(textureEmission).set(Pin::power, 5.F).set(Pin::samplingRate, rate));
        };
        Scene scene;
        scene.fieldOfView = 5;
        scene.samples = 8;
        scene.objects = {wall(4, 4, material(diffuseMaterial, Vec3{0.8F})),
                         placed(ball(0.1F, lamp(rate)), at({2, 0, 2})), placed(ball(0.1F, lamp(1)), at({0, 0, -2}))};
        const PictureRef picture = scene.picture();
        const float usual = all(*picture);
        float sum = 0;
        for (int y = 0; y < scene.height; ++y)
            for (int x = 0; x < scene.width; ++x) sum += std::abs(luminance(pixel(*picture, x, y)) / usual - 1);
        return sum;
    };
    EXPECT_LT(noiseWith(20), 0.7F * noiseWith(0.2F));
}

// What the kernel changes about a floor in the shadow of a half-clear roof.
TEST(Effects, OfTheKernel) {
    const auto floor = [](Pin pin, NodeRef value) {
        const NodeRef roof = Node(diffuseMaterial).set(Pin::opacity, 0.5F).set(Pin::diffuse, grey(0));
        Scene scene;
        scene.fieldOfView = 5;
        scene.objects = {
            wall(4, 4, Node(toonMaterial).set(Pin::diffuse, color(0.8F, 0.4F, 0.4F)).set(Pin::specular, grey(0))),
            placed(wall(9, 9, roof), at({0, 0, 5.5F})), placed(Node(omniLight), at({0, 0, 6}))};
        if (value) scene.kernel.set(pin, std::move(value));
        return mean(*scene.picture());
    };
    const Vec3 usual = floor(Pin::alphaShadows, nullptr);
    EXPECT_GT(usual.y, 0.001F);
    EXPECT_LT(floor(Pin::alphaShadows, number(0)).y, usual.y / 100);
    EXPECT_NEAR(floor(Pin::toonShadowAmbient, Node::floats(floatValue, {1, 1, 1})).y / usual.y, 2, 0.1);
    EXPECT_NEAR(floor(Pin::irradianceMode, number(1)).y / usual.y, 2.5F, 0.1);
    const Vec3 even = floor(Pin::whiteLightSpectrum, number(0));
    EXPECT_GT(even.x / even.z, 1.2F * usual.x / usual.z);
}

// A metal room with a lamp behind the camera.
TEST(Effects, DirectLightCountsBlurredReflectionsApart) {
    const auto room = [](float roughness, float sharp, float blurred) {
        Scene scene;
        scene.fieldOfView = 60;
        scene.objects = {ball(8, Node(metallicMaterial).set(Pin::specular, grey(0.9F)).set(Pin::roughness, roughness)),
                         placed(ball(0.5F, glowing(1)), at({0, 1, 7}))};
        scene.kernel = Node(directLightingKernel);
        scene.kernel.set(Pin::directSpecularDepth, sharp).set(Pin::directGlossyDepth, blurred);
        return mean(*scene.picture()).y;
    };
    EXPECT_GT(room(0, 9, 0), 1.5F * room(0, 0, 9));
    EXPECT_GT(room(0.5F, 0, 9), 1.5F * room(0.5F, 9, 0));
}

TEST(Effects, EachFrameHasItsOwnNoiseUnlessItShallStay) {
    const auto frame = [](float seconds, float stays) {
        Scene scene;
        scene.samples = 1;
        scene.objects = {wall(4, 4, Node(diffuseMaterial)), placed(ball(0.5F, glowing(9)), at({0, 0, 2}))};
        scene.options.time = seconds;
        scene.kernel.set(Pin::staticNoise, stays);
        return scene.picture()->pixels;
    };
    EXPECT_NE(frame(1, 0), frame(2, 0));
    EXPECT_EQ(frame(2, 0), frame(2, 0));
    EXPECT_EQ(frame(1, 1), frame(2, 1));
}

} // namespace
