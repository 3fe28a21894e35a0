// Passes, textures and the way to the screen.

#include "platform/engine/render/colorMath.h"
#include "platform/engine/render/film/denoiser.h"
#include "platform/engine/render/film/outputs.h"
#include "platform/engine/render/nameHash.h"
#include "renderScene.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

using namespace Lumora;
using namespace Lumora::Render;

namespace {

float at(const Picture& p, int x, int y) {
    return luminance(pixel(p, x, y));
}

// A shiny ball on a wall, with two lamps of different light ids and surroundings.
struct LitScene : Scene {
    LitScene() {
        surroundings = Vec3{0.3F, 0.4F, 0.5F};
        samples = 32;
        const auto lamp = [](Vec3 place, Vec3 color, float id) {
            return placed(Node(NodeType::omniLight)
                              .set(Pin::power, 10.F)
                              .set(Pin::lightPassId, id)
                              .set(Pin::emissionTexture, Node::color(color)),
                          Render::at(place));
        };
        objects = {wall(4, 4, material(NodeType::diffuseMaterial, Vec3{0.6F})),
                   placed(ball(0.5F, Node(NodeType::glossyMaterial)
                                         .set(Pin::diffuse, Node::color({0.7F, 0.2F, 0.1F}))
                                         .set(Pin::roughness, 0.4F)),
                          Render::at({0, 0, 0.6F})),
                   lamp({2, 2, 3}, {1, 0.9F, 0.8F}, 1), lamp({-3, 0, 2}, {0.2F, 0.3F, 1}, 2)};
    }
};

// Each row of passes shows the same light in other parts.
TEST(Passes, SumUpToTheBeauty) {
    const std::vector<std::vector<Pin>> kParts{{Pin::passEmitters, Pin::passEnvironment, Pin::passDiffuse,
                                                Pin::passReflection, Pin::passRefraction, Pin::passTransmission},
                                               {Pin::passEmitters, Pin::passEnvironment, Pin::passDiffuseDirect,
                                                Pin::passDiffuseIndirect, Pin::passReflectionDirect,
                                                Pin::passReflectionIndirect},
                                               {Pin::passAmbientLight, Pin::passLightPass1, Pin::passLightPass2}};
    for (const auto& parts : kParts) {
        LitScene scene;
        for (const Pin pin : parts) scene.passes.set(pin, 1.F);
        const auto rendering = scene.render();
        const PictureRef beauty = rendering->picture(renderPass::beauty, Encoding::linear);
        std::vector<float> sum(beauty->pixels.size());
        int seen = 0;
        for (const Pass& pass : rendering->film.passes()) {
            if (pass.id == renderPass::beauty) continue;
            const PictureRef part = rendering->picture(pass.id, Encoding::linear);
            ASSERT_TRUE(part);
            ++seen;
            for (std::size_t i = 0; i < sum.size(); ++i) sum[i] += part->pixels[i];
        }
        EXPECT_EQ(seen, int(parts.size()));
        for (std::size_t i = 0; i < sum.size(); ++i)
            if (i % 4 < 3) {
                ASSERT_NEAR(sum[i], beauty->pixels[i], 0.001F + 0.001F * beauty->pixels[i]);
            }
    }
}

// A program that lays the passes over each other would lose the sky otherwise.
TEST(Passes, ShowTheSkyWhereThePictureDoes) {
    for (const bool alpha : {false, true}) {
        Scene scene;
        scene.kernel.set(Pin::alphaChannel, float(alpha));
        scene.passes.set(Pin::passEnvironment, 1.F).set(Pin::passPostProcessing, 1.F).set(Pin::passObjectId, 1.F);
        const auto rendering = scene.render();
        const auto opacity = [&](int pass) { return rendering->picture(pass, Encoding::linear)->pixels[3]; };
        EXPECT_EQ(opacity(renderPass::beauty), !alpha);
        EXPECT_EQ(opacity(renderPass::environment), !alpha);
        EXPECT_EQ(opacity(renderPass::postProcessing), !alpha);
        EXPECT_EQ(opacity(renderPass::objectId), 0);
    }
}

// A ball of wax and a cloud that glows before a wall, in thin fog.
TEST(Passes, OfVolumesAndSkinSumUpToo) {
    const auto fog = [](float density, float glow) {
        Node medium(NodeType::scatteringMedium);
        medium.set(Pin::absorption, Node::color(Vec3{0.1F}))
            .set(Pin::scattering, Node::color(Vec3{0.9F}))
            .set(Pin::invertAbsorption, 0.F)
            .set(Pin::scale, density);
        if (glow > 0)
            medium.set(Pin::emission, Node(NodeType::textureEmission)
                                          .set(Pin::power, glow)
                                          .set(Pin::emissionTexture, Node::color({1, 0.5F, 0.1F})));
        return medium;
    };
    const auto cloud = [&](Vec3 place, float size, const Node& medium) {
        return placed(cell(medium), Render::at(place, size));
    };
    const std::vector<Pin> kParts{Pin::passEmitters,   Pin::passEnvironment,          Pin::passDiffuse,
                                  Pin::passReflection, Pin::passRefraction,           Pin::passTransmission,
                                  Pin::passVolume,     Pin::passSubsurfaceScattering, Pin::passVolumeEmission};
    LitScene scene;
    const auto wax = [&](const Node& medium) {
        return placed(ball(0.4F, Node(NodeType::specularMaterial).set(Pin::transmission, 1.F).set(Pin::medium, medium)),
                      Render::at({-0.7F, 0, 1}));
    };
    scene.objects.push_back(wax(fog(20, 0)));
    scene.objects.push_back(cloud({0.4F, -0.4F, 1}, 0.8F, fog(1, 2)));
    scene.objects.push_back(cloud({-2, -2, 0.1F}, 4, fog(0.1F, 0)));
    for (const Pin pin : kParts) scene.passes.set(pin, 1.F);
    const auto rendering = scene.render();
    const auto meanOf = [&](int pass) { return mean(*rendering->picture(pass, Encoding::linear)); };
    Vec3 sum;
    for (const Pass& pass : rendering->film.passes())
        if (pass.id != renderPass::beauty) sum += meanOf(pass.id);
    const Vec3 whole = meanOf(renderPass::beauty);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(sum[i], whole[i], 0.001F * whole[i]);
    // Each shows its own thing.
    const auto at = [&](int pass, int x, int y) {
        return luminance(pixel(*rendering->picture(pass, Encoding::linear), x, y));
    };
    EXPECT_GT(at(renderPass::subsurfaceScattering, 3, 8), 10 * at(renderPass::refraction, 3, 8));
    EXPECT_EQ(at(renderPass::subsurfaceScattering, 13, 3), 0);
    EXPECT_GT(at(renderPass::volumeEmission, 12, 8), 0.1F);
    EXPECT_EQ(at(renderPass::volumeEmission, 12, 1), 0);
    EXPECT_GT(at(renderPass::volume, 12, 8), 0);
}

// Those that are made for it, not each of its own with the picture beside them.
TEST(Passes, DenoisedOnesSumUpToTheDenoisedPicture) {
    LitScene scene;
    scene.objects.push_back(
        placed(ball(0.4F, Node(NodeType::specularMaterial).set(Pin::transmission, 1.F)), Render::at({-0.7F, 0, 1})));
    for (int pin = int(Pin::passDenoisedDiffuseDirect); pin < int(Pin::passDenoisedDiffuseDirect) + 4; ++pin)
        scene.passes.set(Pin(pin), 1.F);
    for (const Pin pin : {Pin::passDenoisedRemainder, Pin::passDenoisedEmission}) scene.passes.set(pin, 1.F);
    scene.imager.set(Pin::denoise, 1.F);
    const auto rendering = scene.render();
    Vec3 sum;
    for (const Pass& pass : rendering->film.passes())
        if (pass.kind == Pass::Kind::denoised && pass.id != renderPass::denoisedBeauty)
            sum += mean(*rendering->picture(pass.id, Encoding::linear));
    const Vec3 whole = mean(*rendering->picture(renderPass::denoisedBeauty, Encoding::linear));
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(sum[i], whole[i], 0.02F * whole[i]);
}

TEST(Passes, TellFactsAboutTheFirstSurface) {
    LitScene scene;
    for (const Pin pin : {Pin::passZDepth, Pin::passNormalGeometric, Pin::passPosition, Pin::passDiffuseFilterInfo})
        scene.passes.set(pin, 1.F);
    scene.passes.set(Pin::infoPassMaxSamples, 8.F);
    const auto rendering = scene.render();
    EXPECT_EQ(rendering->infoSamples, 8);
    const auto middle = [&](int pass) { return pixel(*rendering->picture(pass, Encoding::linear), 8, 8); };
    EXPECT_NEAR(middle(renderPass::zDepth).x, 5 - 1.1, 0.05);
    EXPECT_NEAR(middle(renderPass::normalGeometric).z, 1, 0.05); // half and half: 0.5 would be sideways
    EXPECT_NEAR(middle(renderPass::position).z, 1.1, 0.05);
    EXPECT_GT(middle(renderPass::diffuseFilterInfo).x, 3 * middle(renderPass::diffuseFilterInfo).y);
    EXPECT_FALSE(rendering->picture(renderPass::opacity, Encoding::linear));
}

TEST(Passes, AreAllFilled) {
    constexpr NodeType kTypes[] = {
#define NODE(number, name, ...) NodeType::name,
#include "lumora/nodeTypes.def"
#undef NODE
    };
    LitScene scene;
    scene.samples = 1;
    std::size_t count = 1; // with the picture itself
    for (const NodeType type : kTypes)
        if (renderPassOf(type, 1) > 0) scene.passes.add(Node(type)), ++count;
    std::shared_ptr<Rendering> rendering;
    ASSERT_NO_THROW(rendering = scene.render());
    EXPECT_GE(rendering->film.passes().size(), count);
}

TEST(Passes, PlaceTheSkyAtTheDepthThatWasAskedFor) {
    Scene scene;
    scene.passes.add(Node(NodeType::zDepthAov).set(Pin::environmentDepth, 70.F));
    EXPECT_FLOAT_EQ(mean(*scene.picture(renderPass::zDepth)).x, 70);
}

// An edge is not pushed towards the sky: blur made from the pass would tear it off.
TEST(Passes, EdgesAreAsFarAsTheirObject) {
    Scene scene;
    scene.objects = {ball(1, material(NodeType::diffuseMaterial, Vec3{0.6F}))};
    scene.passes.set(Pin::passZDepth, 1.F);
    const PictureRef depth = scene.picture(renderPass::zDepth);
    int edges = 0;
    for (std::size_t i = 0; i < depth->pixels.size(); i += 4) {
        const float cover = depth->pixels[i + 3];
        if (cover == 0) continue;
        EXPECT_NEAR(depth->pixels[i], 5, 1.2);
        edges += cover < 1;
    }
    EXPECT_GT(edges, 0);
}

// Distances stay as they are for files, and a screen gets shares of the greatest one.
TEST(Passes, ShowDistancesOnAScreen) {
    for (const auto& [aov, pass, distance] : {std::tuple{NodeType::zDepthAov, renderPass::zDepth, 3.9F},
                                              {NodeType::volumeZDepthFrontAov, renderPass::volumeZDepthFront, 2.F}}) {
        LitScene scene;
        scene.passes.add(Node(aov).set(Pin::zDepthMax, 10.F));
        if (pass != renderPass::zDepth)
            scene.objects.push_back(
                placed(cell(Node(NodeType::scatteringMedium).set(Pin::absorption, Node::color(Vec3{0.5F}))),
                       Render::at({-1, -1, 1}, 2)));
        const auto rendering = scene.render();
        EXPECT_NEAR(pixel(*rendering->picture(pass, Encoding::linear), 8, 8).x, distance, 0.05);
        EXPECT_NEAR(pixel(*rendering->picture(pass, Encoding::mapped), 8, 8).x, distance / 10, 0.005);
    }
}

TEST(Passes, MasksAndFiltersDoNotFollowTheExposure) {
    Scene scene;
    scene.surroundings = Vec3{1};
    scene.imager.set(Pin::exposure, 0.3F);
    scene.objects = {wall(
        9, 9, Node(NodeType::diffuseMaterial).set(Pin::customAov, 0.F).set(Pin::diffuse, Node::color(Vec3{0.5F})))};
    scene.passes.add(Node(NodeType::customAov))
        .set(Pin::passShadow, 1.F)
        .set(Pin::passDiffuseFilterBeauty, 1.F)
        .set(Pin::passDiffuse, 1.F);
    const auto rendering = scene.render();
    const auto seen = [&](int pass, Encoding encoding) { return pixel(*rendering->picture(pass, encoding), 8, 8).x; };
    EXPECT_NEAR(seen(renderPass::customAov1, Encoding::mapped), 1, 1e-3);
    EXPECT_NEAR(seen(renderPass::shadow, Encoding::mapped), 1, 1e-3);
    EXPECT_NEAR(seen(renderPass::diffuseFilter, Encoding::mapped), 0.5, 1e-3);
    EXPECT_LT(seen(renderPass::diffuse, Encoding::mapped), 0.5F * seen(renderPass::diffuse, Encoding::linear));
}

// Grey where nothing moves, so that no direction is lost.
TEST(Passes, ShowMovementToAllSidesOnAScreen) {
    const auto seen = [](float way, Encoding encoding) {
        Scene scene;
        const float half = way / 2;
        scene.objects = {placed(wall(2, 2, material(NodeType::diffuseMaterial, Vec3{0.6F})),
                                {1, 0, 0, -half, 0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, half, 0, 1, 0, 0, 0, 0, 1, 0},
                                {0, 1})};
        scene.more = {{Pin::animationSettings,
                       Node(NodeType::animationSettings).set(Pin::shutterAlignment, 3.F).set(Pin::shutterTime, 100.F)}};
        scene.options.framesPerSecond = 1;
        scene.passes.add(Node(NodeType::motionVectorAov).set(Pin::maxSpeed, 8.F));
        return pixel(*scene.render()->picture(renderPass::motionVector, encoding), 8, 8).x;
    };
    const float speed = seen(0.5F, Encoding::linear);
    EXPECT_GT(speed, 2);
    EXPECT_NEAR(seen(-0.5F, Encoding::linear), -speed, 0.01);
    for (const float side : {-1.F, 0.F, 1.F})
        EXPECT_NEAR(seen(side / 2, Encoding::mapped), 0.5F + side * speed / 16, 0.01) << side;
}

// A wall goes from the left to the right while the shutter is open.
TEST(Passes, FactsWithoutBlurStandInItsMiddle) {
    for (const float sampling : {1.F, 2.F}) {
        Scene scene;
        scene.objects = {placed(wall(1, 1, material(NodeType::diffuseMaterial, Vec3{0.6F})),
                                {1, 0, 0, -0.8F, 0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 0.8F, 0, 1, 0, 0, 0, 0, 1, 0},
                                {0, 1})};
        scene.more = {{Pin::animationSettings,
                       Node(NodeType::animationSettings).set(Pin::shutterAlignment, 3.F).set(Pin::shutterTime, 25.F)}};
        scene.passes.set(Pin::samplingMode, sampling).add(Node(NodeType::opacityAov));
        EXPECT_NEAR(center(*scene.picture(renderPass::opacity)).x, 8, 0.1) << sampling;
    }
}

// Unless somebody asks for another threshold. A clear wall stands before a matt one.
TEST(Passes, FactsAreThoseOfWhatIsThere) {
    Scene scene;
    const NodeRef clear = Node(NodeType::diffuseMaterial).set(Pin::opacity, Node::floats(NodeType::floatTexture, {0}));
    scene.objects = {wall(8, 8, clear), placed(wall(8, 8, nullptr), Render::at({0, 0, -2}))};
    scene.passes.set(Pin::passZDepth, 1.F);
    EXPECT_NEAR(mean(*scene.picture(renderPass::zDepth)).x, 7, 0.01);
}

// Ids are those of the names, and nodes of the same name are told apart alike in each render.
TEST(Passes, MattesTellNodesApart) {
    const auto ids = [](const void* first, const void* second) {
        const auto named = [](const void* node, float x) {
            auto mesh = std::make_shared<NodeState>(*wall(2, 4, nullptr, "twin"));
            mesh->node = static_cast<const ApiNode*>(node);
            return placed(mesh, Render::at({x, 0, 0}));
        };
        Scene scene;
        scene.samples = 4;
        scene.passes.set(Pin::passCryptoObjectNode, 1.F);
        scene.objects = {named(first, -1), named(second, 1)};
        const PictureRef matte = scene.picture(renderPass::cryptoObjectNode);
        std::array<std::uint32_t, 2> found;
        for (const int side : {0, 1}) std::memcpy(&found[side], &matte->pixels[4 * (8 * 16 + 3 + 9 * side)], 4);
        return found;
    };
    int a = 0, b = 0; // stand for nodes
    const auto once = ids(&a, &b), again = ids(&b, &a);
    EXPECT_EQ(once[0], hashName("twin"));
    EXPECT_NE(once[0], once[1]);
    EXPECT_EQ(once, again);
}

// An animation's mattes stay on their things.
TEST(Passes, MattesOfInstancesStayWhenOthersCome) {
    const auto ids = [](bool isMore) {
        Scene scene;
        scene.samples = 4;
        scene.passes.set(Pin::passCryptoInstance, 1.F);
        if (isMore) scene.objects = {placed(wall(1, 1, nullptr, "new"), Render::at({9, 0, 0}))};
        std::vector<float> places = Render::at({-1, 0, 0});
        for (const float value : Render::at({1, 0, 0})) places.push_back(value);
        scene.objects.push_back(placed(wall(2, 4, nullptr), places));
        const PictureRef matte = scene.picture(renderPass::cryptoInstance);
        std::array<std::uint32_t, 2> found;
        for (const int side : {0, 1}) std::memcpy(&found[side], &matte->pixels[4 * (8 * 16 + 3 + 9 * side)], 4);
        return found;
    };
    const auto before = ids(false);
    EXPECT_NE(before[0], before[1]);
    EXPECT_EQ(before, ids(true));
}

// Whatever other materials their objects have, and in which order.
TEST(Passes, MaterialsHaveOneColorEverywhere) {
    const auto named = [](const char* name) { return Node(NodeType::diffuseMaterial, name); };
    auto both = std::make_shared<NodeState>(*wall(2, 4, named("other")));
    both->attributes.emplace_back(Attribute::materialIndices, attributeData<std::int32_t>({1}));
    both->inputs.push_back(named("shown"));
    Scene scene;
    scene.samples = 4;
    scene.passes.set(Pin::passMaterialId, 1.F);
    scene.objects = {placed(wall(2, 4, named("shown")), Render::at({-1, 0, 0})), placed(both, Render::at({1, 0, 0}))};
    const PictureRef ids = scene.picture(renderPass::materialId);
    EXPECT_GT(at(*ids, 3, 8), 0);
    EXPECT_EQ(at(*ids, 3, 8), at(*ids, 12, 8));
}

// Their parts are called alike in each of them.
TEST(Passes, MaterialsMadeOfOthersHaveIdsOfTheirOwn) {
    for (const NodeType type : {NodeType::layeredMaterial, NodeType::compositeMaterial}) {
        SCOPED_TRACE(int(type));
        const auto made = [&](const char* name) {
            const Node part(NodeType::diffuseMaterial, "part");
            Node whole(type, name);
            if (type == NodeType::layeredMaterial) return whole.set(Pin::material, part);
            return whole.add(part).add(Node::floats(NodeType::floatTexture, {1}));
        };
        Scene scene;
        scene.samples = 4;
        scene.passes.set(Pin::passCryptoMaterialNodeName, 1.F);
        scene.objects = {placed(wall(2, 4, made("left")), Render::at({-1, 0, 0})),
                         placed(wall(2, 4, made("right")), Render::at({1, 0, 0}))};
        const PictureRef matte = scene.picture(renderPass::cryptoMaterialNodeName);
        for (const auto& [x, name] : {std::pair{3, "left"}, {12, "right"}}) {
            std::uint32_t id = 0;
            std::memcpy(&id, &matte->pixels[std::size_t(4 * (8 * 16 + x))], sizeof id);
            EXPECT_EQ(id, hashName(name));
        }
    }
}

// Laid over each other, what the pixels hold is the picture.
void expectPictureOfDeepImage(const Rendering& rendering) {
    const auto deep = rendering.deepPicture();
    ASSERT_TRUE(deep);
    const PictureRef flat = rendering.picture(renderPass::beauty, Encoding::linear);
    for (std::size_t pixel = 0; pixel < deep->pixels.size(); ++pixel) {
        std::array<float, 4> sum{};
        for (const DeepSample& s : deep->pixels[pixel])
            for (const float left = 1 - sum[3]; const int c : {0, 1, 2, 3}) sum[c] += left * s.color[c];
        for (const int c : {0, 1, 2, 3}) ASSERT_NEAR(sum[c], flat->pixels[4 * pixel + c], 1e-3);
    }
}

// A veil before a wall, which covers the left half.
TEST(Passes, DeepImagesHoldWhatLiesBehind) {
    Scene scene;
    scene.samples = 64;
    scene.surroundings = Vec3{0.5F};
    scene.kernel.set(Pin::deepImage, 1.F).set(Pin::alphaChannel, 1.F).set(Pin::keepEnvironment, 0.F);
    const NodeRef veil = Node(NodeType::diffuseMaterial)
                             .set(Pin::diffuse, Node::color({0.8F, 0, 0}))
                             .set(Pin::opacity, Node::floats(NodeType::floatTexture, {0.5F}));
    scene.objects = {placed(wall(4, 8, material(NodeType::diffuseMaterial, {0, 0, 0.8F})), Render::at({-2, 0, -1})),
                     placed(wall(1.6F, 2, veil), Render::at({0, 0, 1}))};
    const auto rendering = scene.render();
    expectPictureOfDeepImage(*rendering);
    const auto deep = rendering->deepPicture();
    const auto& both = deep->pixels[8 * 16 + 5];
    ASSERT_EQ(both.size(), 2U);
    EXPECT_NEAR(both[0].front, 4, 0.1);
    EXPECT_NEAR(both[0].color[3], 0.5, 0.15);
    EXPECT_NEAR(both[1].front, 6, 0.2);
    EXPECT_EQ(deep->pixels[8 * 16 + 10].size(), 1U);
    EXPECT_TRUE(deep->pixels[8 * 16 + 15].empty());
}

// Neither is met by a ray that goes on to the sky.
TEST(Passes, DeepImagesHoldFireAndCaughtShadows) {
    Scene scene;
    scene.surroundings = Vec3{0.5F};
    scene.kernel.set(Pin::deepImage, 1.F).set(Pin::alphaChannel, 1.F).set(Pin::keepEnvironment, 0.F);
    const Node fire = Node(NodeType::scatteringMedium)
                          .set(Pin::absorption, Node::color(Vec3{0.2F}))
                          .set(Pin::scattering, Node::color(Vec3{0.2F}))
                          .set(Pin::emission, Node(NodeType::textureEmission).set(Pin::power, 3.F))
                          .set(Pin::invertAbsorption, 0.F);
    scene.objects = {wall(8, 8, Node(NodeType::shadowCatcherMaterial)),
                     placed(cell(fire), Render::at({-0.5F, -0.5F, 0.5F}))};
    const auto rendering = scene.render();
    const PictureRef flat = rendering->picture(renderPass::beauty, Encoding::linear);
    EXPECT_GT(pixel(*flat, 8, 8).x, 0.1);
    EXPECT_GT(flat->pixels[4 * (8 * 16 + 2) + 3], 0.01); // a shadow
    expectPictureOfDeepImage(*rendering);
}

// Half of the picture is covered by a named object: its id and share stand there, or those of its layer's name.
TEST(Passes, MattesHoldIdsAndCoverage) {
    const NodeRef object = wall(4, 4, nullptr, "left");
    const auto layered = [&](const char* name) {
        auto layer = std::make_shared<NodeState>(*NodeRef(Node(NodeType::objectLayer).set(Pin::renderLayerId, 2.F)));
        layer->name = name;
        return NodeRef(Node(NodeType::objectLayerMap).set(Pin::geometry, object).set(Pin::objectLayer, NodeRef(layer)));
    };
    for (const auto& [shown, name] : {std::pair{object, "left"}, {layered(""), "left"}, {layered("hero"), "hero"}}) {
        Scene scene;
        scene.samples = 16;
        scene.passes.set(Pin::passCryptoObjectNodeName, 1.F);
        scene.objects = {placed(shown, Render::at({-2, 0, 0}))};
        const PictureRef matte = scene.picture(renderPass::cryptoObjectNodeName);
        const float* left = &matte->pixels[4 * (8 * 16 + 2)];
        std::uint32_t id;
        std::memcpy(&id, left, sizeof(id));
        EXPECT_EQ(id, hashName(name));
        EXPECT_FLOAT_EQ(left[1], 1);
        EXPECT_FLOAT_EQ(matte->pixels[4 * (8 * 16 + 13) + 1], 0);
    }
}

TEST(Passes, WiresLieOnPolygonsAlone) {
    Scene scene;
    scene.passes.add(Node(NodeType::wireframeAov).set(Pin::enableShading, 0.F));
    scene.objects = {wall(2, 2, nullptr)};
    const float lines = mean(*scene.picture(renderPass::wireframe)).x;
    EXPECT_GT(lines, 0);
    scene.objects = {Node(NodeType::sdfSphere).set(Pin::radius, 1.F)};
    EXPECT_EQ(mean(*scene.picture(renderPass::wireframe)).x, 0);
}

TEST(Passes, NameHashesAreThoseOfCompositingPrograms) {
    EXPECT_EQ(hashName(""), 0U);
    EXPECT_EQ(hashName("test"), 0xba6bd213U);
    EXPECT_EQ(hashName("Hello, world!"), 0xc0363e43U);
}

// A picture before and after.
struct Denoised {
    explicit Denoised(Scene& scene) {
        scene.imager.set(Pin::denoise, 1.F);
        rendering = scene.render();
        noisy = rendering->picture(renderPass::beauty, Encoding::linear);
        clean = rendering->picture(renderPass::denoisedBeauty, Encoding::linear);
    }
    // The mean of all pixels that are so far from the left and right, and from the upper and lower edge.
    float difference(int fromSides, int fromEnds) const {
        const int width = noisy->width - 2 * fromSides, height = noisy->height - 2 * fromEnds;
        float sum = 0;
        for (int y = fromEnds; y < fromEnds + height; ++y)
            for (int x = fromSides; x < fromSides + width; ++x) sum += std::abs(at(*clean, x, y) - at(*noisy, x, y));
        return sum / float(width * height);
    }
    std::shared_ptr<Rendering> rendering;
    PictureRef noisy, clean;
};

TEST(Passes, DenoisedBeautyIsSmootherAndAsBright) {
    LitScene scene;
    scene.width = scene.height = 64;
    scene.samples = 4;
    const auto [rendering, noisy, clean] = Denoised(scene);
    const auto roughness = [](const Picture& p) { // on the plain wall
        float sum = 0;
        for (int y = 2; y < 10; ++y)
            for (int x = 2; x < 60; ++x) sum += std::abs(at(p, x, y) - at(p, x + 1, y));
        return sum;
    };
    EXPECT_LT(roughness(*clean), roughness(*noisy) / 3);
    EXPECT_NEAR(luminance(mean(*clean)), luminance(mean(*noisy)), 0.03F * luminance(mean(*noisy)));
    EXPECT_EQ(rendering->denoisedSamples, 4);
}

// What is half in front of the sky keeps its brightness, and a mirror's rim does not glow.
TEST(Passes, DenoisingKeepsEdgesAgainstTheSky) {
    const NodeRef mirror = Node(NodeType::metallicMaterial).set(Pin::roughness, 0.F);
    for (const NodeRef& look : {material(NodeType::diffuseMaterial, Vec3{0.1F}), mirror}) {
        Scene scene;
        scene.width = scene.height = 32;
        scene.samples = 64;
        scene.surroundings = Vec3{0.5F};
        scene.objects = {ball(1, look)};
        const Denoised pictures(scene);
        for (int y = 0; y < 32; ++y)
            for (int x = 0; x < 32; ++x)
                ASSERT_NEAR(at(*pictures.clean, x, y), at(*pictures.noisy, x, y), 0.1) << x << " " << y;
    }
}

// Sun that came by way of glass or a mirror makes single pixels bright, often some side by side.
TEST(Passes, DenoisingRemovesSparks) {
    constexpr int kSide = 16, kMiddle = 8 * kSide + 8;
    constexpr Vec3 kGround{0.5F, 0.4F, 0.3F}; // in warm light
    const auto all = [](Vec3 v) {
        std::vector<float> picture;
        for (int i = 0; i < kSide * kSide; ++i) picture.insert(picture.end(), {v.x, v.y, v.z, 1});
        return picture;
    };
    std::vector<float> picture = all(kGround), error = all(Vec3{0.001F});
    picture[4 * kMiddle] = 10; // of red light
    error[4 * kMiddle] = 2;
    for (int c = 0; c < 3; ++c) picture[4 * (kMiddle + 1) + c] *= 1.4F;
    error[4 * (kMiddle + 1)] = 0.2F;
    Workers workers(1);
    const std::vector<float> clean = denoise(picture, all(Vec3{1}), all({0, 0, 1}), error, kSide, kSide, workers);
    for (int i = 0; i < kSide * kSide; ++i) {
        ASSERT_NEAR(clean[4 * i], kGround.x, 0.05) << i;
        ASSERT_NEAR(clean[4 * i + 1], kGround.y, 0.05) << i;
        ASSERT_NEAR(clean[4 * i + 2], kGround.z, 0.05) << i;
    }
}

// By night too: a ball stays visible before a wall of its colour.
TEST(Passes, DenoisingKeepsEdgesWithinAColor) {
    LitScene scene;
    scene.width = scene.height = 32;
    scene.samples = 256;
    scene.surroundings = {};
    const NodeRef paint = material(NodeType::diffuseMaterial, Vec3{0.6F}),
                  lamp =
                      Node(NodeType::omniLight).set(Pin::power, 0.01F).set(Pin::emissionTexture, Node::color(Vec3{1}));
    scene.objects = {wall(4, 4, paint), placed(ball(0.5F, paint), Render::at({0, 0, 0.6F})),
                     placed(lamp, Render::at({-3, 0, 1}))};
    const Denoised pictures(scene);
    EXPECT_LT(pictures.difference(0, 0), 0.12F * luminance(mean(*pictures.noisy)));
}

// Posts behind a ball of glass stay apart.
TEST(Passes, DenoisingKeepsWhatGlassShows) {
    Scene scene;
    scene.width = scene.height = 64;
    scene.samples = 256;
    scene.surroundings = Vec3{0.5F};
    const NodeRef glass = Node(NodeType::specularMaterial).set(Pin::transmission, Node::color(Vec3{1}));
    scene.objects = {placed(ball(0.8F, glass), Render::at({0, 0, 1}))};
    for (const float x : {-0.8F, -0.4F, 0.F, 0.4F, 0.8F})
        scene.objects.push_back(
            placed(wall(0.1F, 4, material(NodeType::diffuseMaterial, Vec3{0.4F})), Render::at({x, 0, 0})));
    const Denoised pictures(scene);
    EXPECT_LT(pictures.difference(20, 20), 0.05F * luminance(mean(*pictures.noisy)));
}

// Fine shades that no surface explains, such as the sky in waves, stay once there is no noise.
TEST(Passes, DenoisingKeepsFineReflections) {
    Scene scene;
    scene.width = scene.height = 64;
    scene.samples = 256;
    scene.surroundings = Vec3{0.5F};
    scene.objects = {wall(4, 4, Node(NodeType::metallicMaterial).set(Pin::roughness, 0.F))};
    for (int i = -20; i <= 20; ++i)
        scene.objects.push_back(placed(wall(0.1F, 20, material(NodeType::diffuseMaterial, Vec3{0.7F})),
                                       Render::at({0.4F * float(i), 0, 12})));
    const Denoised pictures(scene);
    float contrast = 0;
    const float middle = luminance(mean(*pictures.noisy));
    for (int y = 20; y < 44; ++y)
        for (int x = 8; x < 56; ++x) contrast += std::abs(at(*pictures.noisy, x, y) - middle) / (24 * 48);
    EXPECT_GT(contrast, 0.01F);
    EXPECT_LT(pictures.difference(8, 20), 0.5F * contrast);
}

// The dark hands of a watch show on its dark face.
TEST(Passes, DenoisingKeepsDarkThingsBehindAPane) {
    const auto render = [](int samples, int pass) {
        Scene scene;
        scene.width = scene.height = 64;
        scene.samples = samples;
        scene.surroundings = Vec3{0.5F};
        scene.imager.set(Pin::denoise, 1.F);
        const NodeRef glass = Node(NodeType::specularMaterial)
                                  .set(Pin::transmission, Node::color(Vec3{1}))
                                  .set(Pin::thinWall, 1.F)
                                  .set(Pin::fakeShadows, 1.F);
        scene.objects = {placed(wall(4, 4, glass), Render::at({0, 0, 1})),
                         wall(4, 4, material(NodeType::diffuseMaterial, {0.02F, 0.04F, 0.2F}))};
        for (const float x : {-0.8F, -0.4F, 0.F, 0.4F, 0.8F})
            scene.objects.push_back(placed(wall(0.06F, 4, material(NodeType::diffuseMaterial, {0.02F, 0.02F, 0.02F})),
                                           Render::at({x, 0, 0.01F})));
        return scene.render()->picture(pass, Encoding::linear);
    };
    const PictureRef noisy = render(256, renderPass::beauty), clean = render(32, renderPass::denoisedBeauty);
    float difference = 0, contrast = 0;
    const float middle = mean(*noisy).z;
    for (std::size_t i = 2; i < noisy->pixels.size(); i += 4) {
        difference += std::abs(clean->pixels[i] - noisy->pixels[i]);
        contrast += std::abs(noisy->pixels[i] - middle);
    }
    EXPECT_LT(difference, 0.5F * contrast);
}

// They are in the alpha channel alone.
TEST(Passes, DenoisingCleansShadowsOnTheBackground) {
    Scene scene;
    scene.width = scene.height = 48;
    scene.samples = 16;
    scene.fieldOfView = 10;
    scene.surroundings = Vec3{1};
    scene.kernel.set(Pin::alphaChannel, 1.F).set(Pin::keepEnvironment, 0.F);
    scene.imager.set(Pin::denoise, 1.F);
    scene.objects = {wall(40, 40, Node(NodeType::shadowCatcherMaterial)),
                     placed(ball(1, material(NodeType::diffuseMaterial, Vec3{0})), Render::at({1.8F, 0, 1}))};
    const auto rendering = scene.render();
    const auto grain = [&](int pass) {
        const PictureRef picture = rendering->picture(pass, Encoding::linear);
        float sum = 0;
        for (std::size_t i = 7; i < picture->pixels.size(); i += 4)
            sum += std::abs(picture->pixels[i] - picture->pixels[i - 4]);
        return sum;
    };
    EXPECT_LT(grain(renderPass::denoisedBeauty), 0.5F * grain(renderPass::beauty));
}

// No rim of another brightness shows when it is laid over a picture.
TEST(Passes, DenoisingKeepsTheColorOfCutOutThingsUpToTheirEdge) {
    Scene scene;
    scene.width = scene.height = 48;
    scene.samples = 64;
    scene.surroundings = Vec3{1};
    scene.kernel.set(Pin::alphaChannel, 1.F).set(Pin::keepEnvironment, 0.F);
    scene.objects = {ball(1, material(NodeType::diffuseMaterial, Vec3{0.4F}))};
    const Denoised pictures(scene);
    int edges = 0;
    for (int y = 0; y < 48; ++y)
        for (int x = 0; x < 48; ++x) {
            const float alpha = pictures.clean->pixels[4 * (48 * y + x) + 3];
            ASSERT_NEAR(at(*pictures.clean, x, y), 0.4F * alpha, 0.01F) << x << " " << y;
            edges += alpha > 0.1F && alpha < 0.9F;
        }
    EXPECT_GT(edges, 20);
}

// Fog is as bright before dark trees as before snow: they have no bright rim.
TEST(Passes, DenoisingKeepsEdgesInFog) {
    Scene scene;
    scene.width = scene.height = 64;
    scene.surroundings = Vec3{0.5F};
    scene.imager.set(Pin::denoise, 1.F);
    const NodeRef fog = Node(NodeType::scatteringMedium)
                            .set(Pin::absorption, Node::color(Vec3{0}))
                            .set(Pin::scattering, Node::color(Vec3{1}))
                            .set(Pin::invertAbsorption, 0.F)
                            .set(Pin::scale, 0.4F);
    scene.objects = {wall(9, 9, material(NodeType::diffuseMaterial, Vec3{0.9F})),
                     placed(cell(fog), Render::at({-4, -4, 0.1F}, 8))};
    for (int i = 0; i < 9; ++i)
        scene.objects.push_back(placed(ball(0.3F, material(NodeType::diffuseMaterial, Vec3{0.02F})),
                                       Render::at({0.8F * float(i % 3 - 1), 0.8F * float(i / 3 - 1), 0.5F})));
    const PictureRef clean = scene.render()->picture(renderPass::denoisedBeauty, Encoding::linear);
    float brightest = 0;
    for (int y = 0; y < 64; ++y)
        for (int x = 0; x < 64; ++x) brightest = std::max(brightest, at(*clean, x, y));
    EXPECT_LT(brightest, 1.15F * at(*clean, 2, 2));
}

TEST(Passes, OutputsAreComposedOfPasses) {
    LitScene scene;
    const auto beauty = Node(NodeType::renderAovOutput).set(Pin::input, 0.F);
    const auto doubled =
        Node(NodeType::aovColorCorrection).set(Pin::input, beauty).set(Pin::gain, 2.F).set(Pin::saturation, 1.F);
    scene.more = {{Pin::aovOutputGroup, Node(NodeType::aovOutputGroup).add(doubled)}};
    const auto rendering = scene.render();
    const PictureRef output = rendering->picture(renderPass::aovOutput0, Encoding::linear);
    ASSERT_TRUE(output);
    EXPECT_NEAR(at(*output, 8, 8), 2 * at(*rendering->picture(renderPass::beauty, Encoding::linear), 8, 8), 0.01);
}

// As the picture does, whether they leave the glow to the end or have its pass among their layers.
TEST(Passes, OutputsGlowOnce) {
    for (const bool byLayer : {false, true}) {
        LitScene scene;
        const auto layer = [](int pass, int mode) {
            return Node(NodeType::compositeAovOutputLayer)
                .set(Pin::input, Node(NodeType::renderAovOutput).set(Pin::input, float(pass)))
                .set(Pin::blendMode, float(mode));
        };
        Node output(NodeType::compositeAovOutput);
        if (byLayer) output.add(layer(renderPass::postProcessing, kAddition));
        output.add(layer(renderPass::beauty, kNormalBlend));
        scene.more = {{Pin::aovOutputGroup, Node(NodeType::aovOutputGroup).add(output)},
                      {Pin::postProcessing,
                       Node(NodeType::postProcessing).set(Pin::postProcessingEnabled, 1.F).set(Pin::bloomPower, 50.F)}};
        const auto rendering = scene.render();
        const auto brightness = [&](int pass) { return luminance(mean(*rendering->picture(pass, Encoding::linear))); };
        EXPECT_NEAR(brightness(renderPass::aovOutput0), brightness(renderPass::beauty), 0.001) << byLayer;
    }
}

// One grey of 0.25, with what each option makes of it.
TEST(Passes, OutputsFollowTheirOptions) {
    const auto color = [](Vec3 v) {
        auto node = std::make_shared<NodeState>();
        node->type = NodeType::colorAovOutput;
        node->inputs = {Node::floats(NodeType::floatValue, {v.x, v.y, v.z})};
        return NodeRef(node);
    };
    const NodeRef grey = color(Vec3{0.25F});
    const auto layer = [&] { return Node(NodeType::compositeAovOutputLayer).set(Pin::input, grey); };
    const auto composed = [](const NodeRef& top) { return NodeRef(Node(NodeType::compositeAovOutput).add(top)); };
    const std::string file = testing::TempDir() + "/output.pfm";
    std::ofstream(file, std::ios::binary) << "PF\n1 1\n-1.0\n" << std::string("\0\0\x80\x3e\0\0\0\x3f\0\0\x80\x3f", 12);
    const struct {
        const char* name;
        NodeRef output;
        Vec3 color;
    } cases[] = {
        {"invert", composed(layer().set(Pin::invert, 1.F)), Vec3{0.75F}},
        {"scale and color",
         composed(layer().set(Pin::scale, 2.F).set(Pin::outputLayerColor, Vec3{1, 0.5F, 0})),
         {0.5F, 0.25F, 0}},
        {"mask", composed(layer().set(Pin::mask, color({1, 0.5F, 0})).set(Pin::maskChannel, 1.F)), Vec3{0.125F}},
        {"inverse mask", composed(layer().set(Pin::mask, color({1, 0.5F, 0})).set(Pin::maskChannel, 6.F)), Vec3{0.25F}},
        {"correction", Node(NodeType::aovColorCorrection).set(Pin::input, grey).set(Pin::invert, 1.F), Vec3{0.75F}},
        {"half of a correction",
         Node(NodeType::aovColorCorrection).set(Pin::input, grey).set(Pin::invert, 1.F).set(Pin::mask, 0.5F),
         Vec3{0.5F}},
        {"range",
         Node(NodeType::aovMapRange)
             .set(Pin::input, grey)
             .set(Pin::inputMaximum, 0.1F)
             .set(Pin::outputMaximum, 0.5F)
             .set(Pin::clamp, 1.F),
         Vec3{0.5F}},
        {"alpha only",
         Node(NodeType::aovClamp).set(Pin::input, grey).set(Pin::maximum, 0.1F).set(Pin::colorChannels, 2.F),
         Vec3{0.25F}},
        {"image",
         Node(NodeType::imageAovOutput).set(Attribute::fileName, attributeData(std::vector<std::string>{file})),
         {0.25F, 0.5F, 1}},
    };
    for (const auto& [name, output, wanted] : cases) {
        SCOPED_TRACE(name);
        const std::vector<float> pixels = composeOutput(*output, 2, 1, [](int) { return std::vector<float>(8); }, {});
        ASSERT_EQ(pixels.size(), 8U);
        for (int c = 0; c < 3; ++c) EXPECT_NEAR(pixels[std::size_t(4 + c)], wanted[c], 0.001) << c;
    }
}

// A white layer, half there, over black. Half of the way is darker where it is measured as eyes do.
TEST(Passes, LayersOfOutputsBlendAsTheyAreTold) {
    const auto lay = [](Pin pin, float value) {
        const auto source = [](int pass) { return std::vector{float(pass), float(pass), float(pass), 1.F}; };
        const auto picture = [](float pass) { return NodeRef(Node(NodeType::renderAovOutput).set(Pin::input, pass)); };
        const NodeRef layer = Node(NodeType::compositeAovOutputLayer)
                                  .set(Pin::input, picture(1))
                                  .set(Pin::blendMode, 16.F)
                                  .set(Pin::opacity, 0.5F)
                                  .set(pin, value);
        return composeOutput(*NodeRef(Node(NodeType::compositeAovOutput).add(layer).add(picture(0))), 1, 1, source,
                             [](int) { return true; });
    };
    EXPECT_NEAR(lay(Pin::blendColorSpace, 0)[0], 0.5, 1e-3);
    EXPECT_NEAR(lay(Pin::blendColorSpace, 1)[0], 0.214, 1e-3);
    constexpr float kAlphas[] = {1, 1, 1, 0.5F, 1, 0, 1}; // by operation
    for (int operation = 0; operation < 7; ++operation) {
        const std::vector<float> pixel = lay(Pin::alphaOperation, float(operation));
        EXPECT_NEAR(pixel[3], kAlphas[operation], 1e-3) << operation;
        EXPECT_NEAR(pixel[0], 0.5, 1e-3) << operation;
    }
}

// Seen before an empty picture: a file of one pixel, red and half there.
TEST(Passes, PicturesInOutputsAreLaidByTheirAlpha) {
    for (const bool premultiplied : {false, true}) {
        const auto file = Node(NodeType::imageAovOutput)
                              .set(Pin::premultipliedAlpha, premultiplied)
                              .set(Attribute::pixelSize, attributeData<std::int32_t>({1, 1}, 2))
                              .set(Attribute::pixelData, attributeData<std::uint8_t>({255, 0, 0, 128}));
        const std::vector<float> pixels = composeOutput(*NodeRef(file), 1, 1, {}, {});
        EXPECT_NEAR(pixels[0], premultiplied ? 1 : 0.5F, 0.01);
        EXPECT_NEAR(pixels[3], 0.5, 0.01);
    }
}

// The light of a fire or of glow, which has no alpha, before a photograph.
TEST(Passes, OutputsLayLightOverAPicture) {
    const NodeRef fire = Node(NodeType::renderAovOutput).set(Pin::input, 0.F),
                  photo = Node(NodeType::renderAovOutput).set(Pin::input, 1.F);
    const auto source = [](int pass) {
        return pass == 0 ? std::vector{0.5F, 0.2F, 0.1F, 0.F} : std::vector{0.25F, 0.25F, 0.25F, 1.F};
    };
    for (const float mode : {0.F, 16.F}) {
        const NodeRef layer = Node(NodeType::compositeAovOutputLayer).set(Pin::input, fire).set(Pin::blendMode, mode);
        const std::vector<float> pixels = composeOutput(
            *NodeRef(Node(NodeType::compositeAovOutput).add(layer).add(photo)), 1, 1, source, [](int) { return true; });
        for (const int c : {0, 1, 2}) EXPECT_NEAR(pixels[c], source(0)[c] + 0.25F, 1e-6) << mode;
    }
}

// A green photograph takes the place of a red sky that is kept in the colours, and of its depth.
TEST(Passes, OutputsLayNoSkyOverAPicture) {
    for (const int pass : {renderPass::beauty, renderPass::zDepth}) {
        Scene scene;
        scene.surroundings = {1, 0, 0};
        scene.kernel.set(Pin::alphaChannel, 1.F).set(Pin::keepEnvironment, 1.F);
        const NodeRef photo = Node(NodeType::imageAovOutput)
                                  .set(Attribute::pixelSize, attributeData<std::int32_t>({1, 1}, 2))
                                  .set(Attribute::pixelData, attributeData<std::uint8_t>({0, 255, 0, 255}));
        const Node picture = Node(NodeType::renderAovOutput).set(Pin::input, float(pass));
        scene.more = {{Pin::aovOutputGroup,
                       Node(NodeType::aovOutputGroup).add(Node(NodeType::compositeAovOutput).add(picture).add(photo))}};
        const Vec3 seen = mean(*scene.picture(renderPass::aovOutput0));
        EXPECT_EQ(seen.x, 0) << pass;
        EXPECT_NEAR(seen.y, 1, 1e-3) << pass;
    }
}

TEST(Passes, CustomOnesShowWhatTheArtistPutsThere) {
    const auto captured = [](Node capture) {
        return NodeRef(Node(NodeType::diffuseMaterial)
                           .set(Pin::diffuse, Node(NodeType::invertTexture).set(Pin::texture, std::move(capture))));
    };
    const auto capture = [] {
        return Node(NodeType::captureAov).set(Pin::customAov, 3.F).set(Pin::texture, Node::color({0.2F, 0.4F, 0.6F}));
    };
    const auto layered = [&](const NodeRef& below) {
        return Node(NodeType::layeredMaterial).set(Pin::material, below);
    };
    const struct {
        const char* name;
        NodeRef look;
        Vec3 color;
    } cases[] = {
        {"a texture", captured(capture()), {0.2F, 0.4F, 0.6F}},
        {"another one in its place",
         captured(capture().set(Pin::overrideTexture, Node::color({1, 0, 0.5F}))),
         {1, 0, 0.5F}},
        {"below layers", layered(captured(capture())), {0.2F, 0.4F, 0.6F}},
        {"a mix of others",
         Node(NodeType::mixMaterial).set(Pin::customAov, 3.F).set(Pin::material, Node(NodeType::diffuseMaterial)),
         Vec3{1}},
        {"a mix and its parts",
         Node(NodeType::mixMaterial)
             .set(Pin::customAov, 3.F)
             .set(Pin::material, Node(NodeType::diffuseMaterial).set(Pin::customAov, 3.F)),
         Vec3{1}},
        {"a shadow catcher", Node(NodeType::shadowCatcherMaterial).set(Pin::customAov, 3.F), Vec3{1}},
        {"in another pass", captured(capture().set(Pin::customAov, 4.F)), {}},
        {"the material", Node(NodeType::glossyMaterial).set(Pin::customAov, 3.F), Vec3{1}},
        {"the material in green",
         Node(NodeType::glossyMaterial).set(Pin::customAov, 3.F).set(Pin::customAovChannel, 2.F),
         {0, 1, 0}},
    };
    for (const auto& [name, look, color] : cases) {
        SCOPED_TRACE(name);
        Scene scene;
        scene.samples = 1;
        scene.fieldOfView = 5;
        scene.passes.add(Node(NodeType::customAov).set(Pin::subIndex, 3.F));
        scene.objects = {wall(9, 9, look)};
        scene.imager.set(Pin::exposure, 0.5F); // which says nothing about masks
        const Vec3 seen = mean(*scene.render()->picture(renderPass::customAov1 + 3, Encoding::mapped));
        for (int c = 0; c < 3; ++c) EXPECT_NEAR(seen[c], color[c], 0.001) << c;
    }
}

TEST(Passes, CustomOnesShowInMirrorsAndThroughGlassWhenAsked) {
    const NodeRef masked = wall(99, 99, Node(NodeType::diffuseMaterial).set(Pin::customAov, 0.F)),
                  behindCamera = placed(masked, Render::at({0, 0, 8})),
                  behindWall = placed(masked, Render::at({0, 0, -2}));
    const struct {
        NodeRef finish, mask;
        int bit;
    } cases[] = {
        {Node(NodeType::metallicMaterial), behindCamera, 1},
        {Node(NodeType::specularMaterial).set(Pin::transmission, Node::color(Vec3{1})), behindWall, 2},
    };
    for (const auto& [finish, mask, bit] : cases)
        for (int after = 0; after < 4; ++after) {
            SCOPED_TRACE(10 * bit + after);
            Scene scene;
            scene.samples = 8;
            scene.fieldOfView = 5;
            scene.passes.add(Node(NodeType::customAov).set(Pin::visibleAfter, float(after)));
            scene.objects = {wall(9, 9, finish), mask};
            const float seen = mean(*scene.picture(renderPass::customAov1)).x;
            EXPECT_NEAR(seen, after & bit ? 1 : 0, 0.15);
        }
}

TEST(Passes, EffectsAreThoseOfTheHiddenSkyTooWhenAsked) {
    for (const bool sky : {false, true}) {
        Scene scene;
        scene.surroundings = Vec3{50};
        scene.kernel.set(Pin::alphaChannel, 1.F).set(Pin::keepEnvironment, 0.F);
        scene.passes.add(Node(NodeType::postProcessingAov).set(Pin::postProcessingIncludeEnvironment, float(sky)));
        scene.more = {{Pin::postProcessing,
                       Node(NodeType::postProcessing).set(Pin::postProcessingEnabled, 1.F).set(Pin::bloomPower, 1.F)}};
        const auto rendering = scene.render();
        EXPECT_EQ(mean(*rendering->picture(renderPass::beauty, Encoding::linear)).x, 0);
        EXPECT_EQ(mean(*rendering->picture(renderPass::postProcessing, Encoding::linear)).x > 0, sky);
    }
}

// Two clouds behind each other, each with a light pass of its own.
TEST(Passes, VolumesGlowInTheirLightPass) {
    const auto cloud = [](Vec3 color, float pass, float z) {
        const auto glow = Node(NodeType::textureEmission)
                              .set(Pin::emissionTexture, Node::color(color))
                              .set(Pin::power, 1.F)
                              .set(Pin::lightPassId, pass);
        return placed(Node(NodeType::volume)
                          .set(Attribute::gridValues, attributeData<float>(std::vector<float>(8, 1.F)))
                          .set(Attribute::gridResolution, attributeData<float>({2, 2, 2}, 3))
                          .set(Pin::medium, Node(NodeType::volumeMedium)
                                                .set(Pin::absorption, Node::color(Vec3{0.5F}))
                                                .set(Pin::scale, 100.F)
                                                .set(Pin::emission, glow)),
                      Render::at({-1, -1, z}));
    };
    Scene scene;
    scene.fieldOfView = 5;
    scene.passes.set(Pin::passLightPass1, 1.F).set(Pin::passLightPass2, 1.F);
    scene.objects = {cloud({1, 0, 0}, 1, 0), cloud({0, 0, 1}, 2, -3)};
    const auto rendering = scene.render();
    const Vec3 first = mean(*rendering->picture(renderPass::lightPass1, Encoding::linear)),
               second = mean(*rendering->picture(renderPass::lightPass1 + 1, Encoding::linear));
    EXPECT_GT(first.x, 0.1F);
    EXPECT_EQ(first.z, 0);
    EXPECT_GT(second.z, 0.1F);
    EXPECT_EQ(second.x, 0);
}

// ---- to the screen

TEST(Imager, ExposesAndBendsLight) {
    const auto shown = [](Node imager, float light) {
        std::vector<float> picture{light, light, light, 1};
        Imager(NodeRef(imager).get(), nullptr).map(picture, 1, 1);
        return picture[0];
    };
    const auto plain = [] { return Node(NodeType::cameraImager); };
    EXPECT_NEAR(shown(plain(), 0.18F), 0.18, 0.001);
    EXPECT_NEAR(shown(plain().set(Pin::exposure, 2.F), 0.18F), 0.36, 0.001);
    EXPECT_NEAR(shown(plain(), 5), 1, 0.001);
    // A linear response leaves the screen to brighten nothing: what it shows is the encoded value's light.
    EXPECT_NEAR(shown(plain().set(Pin::cameraResponse, 400.F), 0.5F), 0.214, 0.002);
    // Settings that name no response.
    EXPECT_EQ(shown(plain().set(Pin::cameraResponse, 0.F), 0.18F),
              shown(plain().set(Pin::cameraResponse, 401.F), 0.18F));
    EXPECT_LT(shown(plain().set(Pin::highlightCompression, 1.F), 1), 0.9);
}

TEST(Imager, TakesItsStepsInTheChosenOrder) {
    const std::string file = testing::TempDir() + "/half.cube"; // halves every value
    std::ofstream(file) << "LUT_1D_SIZE 2\n0 0 0\n0.5 0.5 0.5\n";
    const NodeRef lut = Node(NodeType::lut).set(Attribute::fileName, attributeData(std::vector<std::string>{file}));
    const float kShown[] = {0.25F, 0.25F, 0.5F, 0.5F, 0.5F, 0.25F}; // with a gamma of 2, before or after the halving
    for (int order = 0; order < 6; ++order) {
        const auto imager = Node(NodeType::cameraImager)
                                .set(Pin::cameraResponse, 400.F)
                                .set(Pin::gamma, 2.F)
                                .set(Pin::customLut, lut)
                                .set(Pin::imagerOrder, float(order));
        std::vector<float> picture{0.25F, 0.25F, 0.25F, 1};
        Imager(NodeRef(imager).get(), nullptr).map(picture, 1, 1);
        const float encoded = kShown[order] == 0.5F ? std::sqrt(0.125F) : 0.25F;
        EXPECT_NEAR(picture[0], sRgbToLinear(encoded), 0.005) << order;
    }
}

TEST(Imager, GlowsAroundBrightThings) {
    constexpr int kSize = 33;
    std::vector<float> picture(kSize * kSize * 4);
    for (int c = 0; c < 3; ++c) picture[4 * (16 * kSize + 16) + c] = 50;
    const auto post = Node(NodeType::postProcessing).set(Pin::postProcessingEnabled, 1.F).set(Pin::bloomPower, 1.F);
    const auto glow = Imager(nullptr, NodeRef(post).get()).glow(picture, kSize, kSize);
    ASSERT_FALSE(glow.empty());
    EXPECT_GT(glow[4 * (16 * kSize + 17)], 0);
    const NodeRef higher = Node(post).set(Pin::cutoff, 0.5F);
    EXPECT_LT(Imager(nullptr, higher.get()).glow(picture, kSize, kSize)[4 * (16 * kSize + 17)],
              glow[4 * (16 * kSize + 17)]);
    EXPECT_TRUE(Imager(nullptr, nullptr).glow(picture, kSize, kSize).empty());
}

} // namespace
