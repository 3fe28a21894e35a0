// Scripts in the picture: as textures, projections, cameras, shapes and in media.

#include "renderScene.h"

#include "platform/engine/osl/compiler.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <unistd.h>

using namespace Lumora;
using namespace Lumora::Render;

namespace {

// With its inputs as they are on a new node, but for those given.
NodeRef scripted(NodeType type, const std::string& text, std::map<std::string, NodeRef> inputs = {}) {
    OslSource source;
    source.text = text;
    const OslResult result = compileOsl(source);
    EXPECT_TRUE(result.ok) << result.messages;
    NodeState node = *NodeRef(Node(type, "script"));
    node.script = result.script;
    if (result.ok)
        for (const PinDescription& pin : result.script->pins) node.inputs.push_back(inputs[pin.name]);
    return std::make_shared<const NodeState>(node);
}

NodeRef showing(NodeRef texture) {
    return Node(NodeType::diffuseMaterial)
        .set(Pin::diffuse, Node::color(Vec3{0}))
        .set(Pin::emission, Node(NodeType::textureEmission)
                                .set(Pin::power, 1.F)
                                .set(Pin::emissionTexture, std::move(texture))
                                .set(Pin::surfaceBrightness, 1.F));
}

// A wall that fills the picture and shows the texture as it is.
PictureRef shown(NodeRef texture, int size = 16, int samples = 16) {
    Scene scene;
    scene.width = scene.height = size;
    scene.samples = samples;
    scene.fieldOfView = 2;
    scene.camera.set(Pin::orthographic, 1.F);
    scene.objects = {wall(2, 2, showing(std::move(texture)))};
    return scene.picture();
}

void expectColor(Vec3 found, Vec3 wanted, float error = 0.01F) {
    for (int i = 0; i < 3; i++) EXPECT_NEAR(found[i], wanted[i], error) << i;
}

TEST(OslRender, TexturesShowWhatTheScriptCalculates) {
    const NodeRef tint =
        scripted(NodeType::oslTexture, "shader inner(output color c = 0) { c = color(1, u > 0.5, 0); }");
    const PictureRef p = shown(scripted(NodeType::oslTexture, R"(
        shader s(color tint = 0, float strength = 1, int swap = 0 [[string widget = "boolean"]], output color c = 0) {
            if (!isconnected(tint) || isconnected(swap) || backfacing() || !raytype("camera")) return;
            c = v > 0.5 ? tint * strength : color(0, 0, P.x > 0);
            if (swap) c = color(c[2], c[1], c[0]);
        })",
                                        {{"tint", tint}, {"strength", Node::floats(NodeType::floatValue, {0.5F})}}));
    expectColor(pixel(*p, 3, 3), {0.5F, 0, 0});
    expectColor(pixel(*p, 12, 3), {0.5F, 0.5F, 0});
    expectColor(pixel(*p, 3, 12), {0, 0, 0});
    expectColor(pixel(*p, 12, 12), {0, 0, 1});
}

TEST(OslRender, DefaultsFollowThePlaceUntilTheyAreSet) {
    const std::string text = R"(shader s(normal UVW = normal(u, v, 0), float t = UVW[0], color tint = color(t, v, 0.25),
        point middle = point(0.25, 0, 0), output color c = 0) { c = tint + color(0, 0, middle[0]); })";
    const PictureRef own = shown(scripted(NodeType::oslTexture, text));
    expectColor(pixel(*own, 3, 12), {3.5F / 16, 3.5F / 16, 0.5F}, 0.03F);
    expectColor(pixel(*own, 12, 3), {12.5F / 16, 12.5F / 16, 0.5F}, 0.03F);
    // What follows from an input that is set is still calculated.
    const PictureRef set =
        shown(scripted(NodeType::oslTexture, text, {{"UVW", Node::floats(NodeType::floatValue, {0.75F, 0, 0})}}));
    expectColor(pixel(*set, 3, 12), {0.75F, 3.5F / 16, 0.5F}, 0.03F);
    const PictureRef linked = shown(scripted(NodeType::oslTexture, text, {{"tint", Node::color({0, 1, 0})}}));
    expectColor(pixel(*linked, 12, 3), {0, 1, 0.25F});
}

// The picture of another time comes from the same nodes, in a scene that keeps what it made of them.
TEST(OslRender, TimeIsThatOfTheFrame) {
    Scene scene;
    scene.width = scene.height = 16;
    scene.objects = {
        wall(9, 9, showing(scripted(NodeType::oslTexture, "shader s(output color c = 0) { c = time / 4; }")))};
    for (const float seconds : {1.F, 1.F, 2.F, 0.F}) {
        scene.options.time = seconds;
        expectColor(pixel(*scene.picture(), 8, 8), Vec3{seconds / 4});
    }
}

TEST(OslRender, EachObjectAndCloneHasNumbersOfItsOwn) {
    Scene scene;
    const NodeRef look = showing(scripted(NodeType::oslTexture, R"(shader s(output color c = 0) {
        int id; float r; point at;
        if (getattribute("object:index", id) && getattribute("object:random", r) && getattribute("object:location", at))
            c = color(cellnoise(id), r, 0.5 + at[0] / 4);
    })"));
    scene.fieldOfView = 30;
    std::vector<float> places = at({-1, 0, 0}), second = at({1, 0, 0});
    places.insert(places.end(), second.begin(), second.end());
    const NodeRef clones = Node(NodeType::placement)
                               .set(Pin::geometry, wall(1, 1, look))
                               .set(Attribute::transforms, attributeData(std::move(places), 12))
                               .set(Attribute::instanceIds, attributeData<std::int32_t>({1, 2}));
    const std::vector<NodeRef> objects = {placed(wall(1, 1, look, "a"), at({-1, 0, 0})),
                                          placed(wall(1, 1, look, "b"), at({1, 0, 0}))};
    for (const std::vector<NodeRef>& all : {objects, std::vector{clones}}) {
        scene.objects = all;
        const PictureRef p = scene.picture();
        const Vec3 left = pixel(*p, 2, 8), right = pixel(*p, 13, 8);
        EXPECT_GT(std::abs(left.x - right.x), 0.01F);
        EXPECT_GT(std::abs(left.y - right.y), 0.001F);
        EXPECT_NEAR(left.z, 0.25F, 0.01F);
        EXPECT_NEAR(right.z, 0.75F, 0.01F);
    }
}

// It looks from the right: forward is the third axis.
TEST(OslRender, TheCameraHasASpace) {
    Scene scene;
    scene.eye = {4, 0, 0};
    scene.objects = {Node(NodeType::sphereLight)
                         .set(Pin::radius, 1.F)
                         .set(Pin::material, showing(scripted(NodeType::oslTexture, R"(shader s(output color c = 0) {
        point p = transform("camera", P);
        c = color(p[2] / 4, p[0] + 0.5, -transform("camera", N)[2]);
    })")))};
    expectColor(pixel(*scene.picture(), 8, 8), {0.75F, 0.55F, 1}, 0.02F);
}

TEST(OslRender, DisplacementsShowHowFarTheyGo) {
    const PictureRef p = shown(scripted(NodeType::oslTexture, "displacement d(float h = 0.5) { P += h * u * N; }"));
    expectColor(pixel(*p, 12, 3), Vec3{0.39F}, 0.03F);
}

// A slope of one half over the wall, which is two units wide.
TEST(OslRender, ScriptsKnowHowValuesChange) {
    const PictureRef p = shown(scripted(NodeType::oslTexture, R"(shader s(output color c = 0) {
        vector n = calculatenormal(P + u * N);
        float steep = length(Dx(P)) > 0 ? Dx(u * 3) / length(Dx(P)) : 0;
        c = color(-n[0], n[2], filterwidth(v) > 0 && filterwidth(v) < 0.1 ? steep / 3 : 0);
    })"));
    expectColor(pixel(*p, 5, 9), {0.447F, 0.894F, 0.5F});
}

TEST(OslRender, LoopsWithoutAnEndLeaveTheOtherPointsAlone) {
    static std::atomic<int> lines;
    const auto callback = [](std::int32_t, const char* text) {
        lines += std::string(text).find("in line 2") != std::string::npos;
    };
    ApiLogManager::registerLogCallbackProc(callback);
    const PictureRef p = shown(
        scripted(NodeType::oslTexture, "shader s(output color c = 0) {\nwhile (u > 0.5);\nc = color(1, 0.5, 0); }"));
    ApiLogManager::unregisterLogCallbackProc(callback);
    expectColor(pixel(*p, 3, 3), {1, 0.5F, 0});
    expectColor(pixel(*p, 12, 3), Vec3{0});
    EXPECT_EQ(lines, 1);
}

TEST(OslRender, ImagesAndPixelsAreThere) {
    const std::string path =
        (std::filesystem::temp_directory_path() / ("osl-" + std::to_string(getpid()) + ".ppm")).string();
    std::ofstream(path, std::ios::binary) << "P6 2 2 255\n" // the upper row first
                                          << std::string("\0\0\xff\xff\xff\xff\xff\0\0\0\xff\0", 12);
    const PictureRef image =
        shown(scripted(NodeType::oslTexture,
                       "shader s(string file = \"\" [[string widget = \"filename\"]], output color c = 0) { c = "
                       "texture(file, u, v); }",
                       {{"file", Node(NodeType::fileValue).set(Attribute::value, attributeData(std::vector{path}))}}));
    expectColor(pixel(*image, 1, 1), {0, 0, 1}, 0.05F);
    expectColor(pixel(*image, 1, 14), {1, 0, 0}, 0.05F);
    expectColor(pixel(*image, 14, 14), {0, 1, 0}, 0.05F);
    std::filesystem::remove(path);

    const PictureRef pixels = shown(scripted(NodeType::oslTexture, R"(shader s(output color c = 0) {
        int size[2], at[2];
        getattribute("camera:resolution", size);
        getattribute("pixel:pos", at);
        c = color(at[0], at[1], size[0]) / 16;
    })"));
    expectColor(pixel(*pixels, 4, 9), {4 / 16.F, 9 / 16.F, 1});
}

TEST(OslRender, ProjectionsPlaceTextures) {
    const NodeRef flipped =
        scripted(NodeType::oslProjection, "shader s(output point uvw = 0) { uvw = point(v, u, 0); }");
    const PictureRef p = shown(Node(NodeType::uvCoordinate).set(Pin::projection, flipped));
    expectColor(pixel(*p, 12, 12), {(16 - 12.5F) / 16, 12.5F / 16, 0}, 0.03F);
    for (const char* type : {"point", "vector"}) { // scripts write either where a pattern lies
        const std::string text = std::string("shader s(") + type + " at = P, output color c = 0) { c = color(at); }";
        const PictureRef own = shown(scripted(NodeType::oslTexture, text, {{"at", flipped}}));
        expectColor(pixel(*own, 12, 12), {(16 - 12.5F) / 16, 12.5F / 16, 0}, 0.03F);
    }

    // P counts from the transform's place, in its size.
    NodeState placed = *scripted(NodeType::oslProjection, "shader s(output point uvw = 0) { uvw = P; }");
    placed.inputs[std::size_t(staticInputIndex(placed.type, Pin::transform))] =
        Node(NodeType::transform3d).set(Pin::translation, Vec3{-1, -1, 0}).set(Pin::scale, Vec3{2});
    const NodeRef projection = std::make_shared<const NodeState>(placed);
    const PictureRef q = shown(Node(NodeType::uvCoordinate).set(Pin::projection, projection));
    expectColor(pixel(*q, 12, 4), {12.5F / 16, (16 - 4.5F) / 16, 0}, 0.03F);
}

TEST(OslRender, CamerasSendTheirRays) {
    Scene scene;
    scene.eye = {0, 0, 5};
    scene.objects = {
        wall(2, 2, showing(scripted(NodeType::oslTexture, "shader s(output color c = 0) { c = color(u, v, 0); }")))};
    // Looks at the wall flatly, and past its place: the middle of the picture shows the upper right corner.
    const NodeRef lens = scripted(NodeType::oslCamera, R"(
        shader lens(vector shift = vector(0, 0, 0), output point pos = 0, output vector dir = 0, output float tMax = 1.0 / 0.0) {
            vector right = cross(I, N);
            pos = P + right * (2 * u - 1) + N * (2 * v - 1) + shift;
            dir = I;
        })",
                                  {{"shift", Node::floats(NodeType::floatValue, {1, 1, 0})}});
    NodeState camera = *lens;
    camera.inputs[std::size_t(staticInputIndex(NodeType::oslCamera, Pin::position))] =
        Node::floats(NodeType::floatValue, {0, 0, 5});
    camera.inputs[std::size_t(staticInputIndex(NodeType::oslCamera, Pin::target))] =
        Node::floats(NodeType::floatValue, {0, 0, 0});
    scene.more = {{Pin::camera, std::make_shared<const NodeState>(camera)}};
    const PictureRef p = scene.picture();
    expectColor(pixel(*p, 4, 12), {0.5F + 4.5F / 16, 0.5F + 3.5F / 16, 0}, 0.03F);
    expectColor(pixel(*p, 12, 12), {0, 0, 0});
}

// A ball with a piece cut off, and a script that gives it another size.
TEST(OslRender, ShapesFollowTheirDistances) {
    const auto covered = [](float radius, Vec3 size) {
        const NodeRef shape = scripted(NodeType::oslGeometry, R"(#include <lumora-oslintrin.h>
            shader ball(float radius = 1, output _sdf out = _SDFDEF) {
                out.dist = max(distance(P, point(0)) - radius, P[0] - 0.5 * radius);
            })",
                                       {{"radius", Node::floats(NodeType::floatValue, {radius})}});
        NodeState node = *shape;
        node.inputs[std::size_t(staticInputIndex(node.type, Pin::size))] =
            Node::floats(NodeType::floatValue, {size.x, size.y, size.z});
        node.inputs[std::size_t(staticInputIndex(node.type, Pin::material))] = glowing(1);
        Scene scene;
        scene.width = scene.height = 64;
        scene.samples = 16;
        scene.fieldOfView = 4;
        scene.camera.set(Pin::orthographic, 1.F);
        scene.objects = {std::make_shared<const NodeState>(node)};
        const PictureRef p = scene.picture();
        return std::pair{mean(*p).x * 16, center(*p)}; // in square units
    };
    constexpr float segment = kPi / 3 - 0.4330127F; // of a disc of radius 1, cut at half its radius
    EXPECT_NEAR(covered(1, Vec3{4}).first, kPi - segment, 0.03F);
    EXPECT_LT(covered(1, Vec3{4}).second.x, 31);
    EXPECT_NEAR(covered(0.5F, Vec3{4}).first, (kPi - segment) / 4, 0.02F);
    EXPECT_NEAR(covered(3, Vec3{2}).first, 4, 0.05F); // no further than its size
}

// A row of two cells, of which the right one is full: read one cell further on, the left one looks full.
TEST(OslRender, MediaReadTheirGridWhereTheScriptSays) {
    const auto passed = [](const char* shift) {
        const NodeRef moved =
            scripted(NodeType::oslTexture, std::string("shader s(output vector by = 0) { by = ") + shift + "; }");
        Scene scene;
        scene.width = scene.height = 16;
        scene.fieldOfView = 2;
        scene.camera.set(Pin::orthographic, 1.F);
        scene.surroundings = Vec3{1};
        scene.objects = {placed(Node(NodeType::volume)
                                    .set(Pin::medium, Node(NodeType::volumeMedium)
                                                          .set(Pin::invertAbsorption, false)
                                                          .set(Pin::absorption, Node::color(Vec3{20}))
                                                          .set(Pin::scale, 100.F)
                                                          .set(Pin::displacement, moved))
                                    .set(Attribute::gridResolution, attributeData(std::vector<float>{2, 1, 1}, 3))
                                    .set(Attribute::gridValues, attributeData(std::vector<float>{0, 1})),
                                at({-1, -0.5F, 0}))};
        const PictureRef p = scene.picture();
        return std::pair{pixel(*p, 1, 8).x, pixel(*p, 14, 8).x};
    };
    const auto still = passed("vector(0)"), right = passed("vector(P[0] < 0, 0, 0)");
    EXPECT_GT(still.first, 0.9F);
    EXPECT_LT(still.second, 0.1F);
    EXPECT_LT(right.first, 0.1F);
    EXPECT_LT(right.second, 0.1F);
}

} // namespace
