// What stands in the scene lands where it should in the picture, and costs no more than it must.

#include "renderScene.h"

#include <gtest/gtest.h>

#include <fstream>
#include <unistd.h>

using namespace Lumora;
using namespace Lumora::Render;

namespace {

// A small lamp at `point`, seen on a film of 64 by 32 pixels by a camera at the origin that looks along -z.
struct View {
    const char* name;
    Node camera;
    float fieldOfView; // degrees, or the width of what is seen
    Vec3 point;
    Vec2 pixel;
};

TEST(Cameras, ShowAPointOnItsPixel) {
    const View kCases[] = {
        View{"PerspectiveMiddle", Node(NodeType::thinLensCamera), 90, {0, 0, -4}, {32, 16}},
        // The horizontal angle is 90 degrees: at distance 4 the film is 8 wide and 4 high.
        View{"PerspectiveCorner", Node(NodeType::thinLensCamera), 90, {3, 1.5F, -4}, {56, 4}},
        View{"LensShift",
             Node(NodeType::thinLensCamera).set(Pin::lensShift, Vec3{0.25F, 0.25F, 0}),
             90,
             {2, 1, -4},
             {32, 16}},
        View{"Orthographic", Node(NodeType::thinLensCamera).set(Pin::orthographic, 1.F), 16, {4, -2, -7}, {48, 24}},
        View{
            "SphericalRight",
            Node(NodeType::panoramicCamera).set(Pin::horizontalFieldOfView, 360.F).set(Pin::verticalFieldOfView, 180.F),
            0,
            {4, 0, 0},
            {48, 16}},
        View{
            "SphericalUp",
            Node(NodeType::panoramicCamera).set(Pin::horizontalFieldOfView, 360.F).set(Pin::verticalFieldOfView, 180.F),
            0,
            {0, 4, -4},
            {32, 8}},
        View{"UniversalFisheye",
             Node(NodeType::universalCamera)
                 .set(Pin::mode, 3.F)
                 .set(Pin::fisheyeAngle, 180.F)
                 .set(Pin::fisheyeProjection, 2.F),
             0,
             {4, 0, -4},
             {48, 16}}};
    for (const View& view : kCases) {
        SCOPED_TRACE(view.name);
        Scene scene;
        scene.eye = {0, 0, 0};
        scene.look = {0, 0, -1};
        scene.width = 64;
        scene.height = 32;
        scene.samples = 64;
        scene.camera = view.camera;
        scene.fieldOfView = view.fieldOfView;
        scene.objects = {placed(ball(0.05F * length(view.point), glowing(1)), at(view.point))};
        const Vec2 found = center(*scene.picture());
        EXPECT_NEAR(found.x, view.pixel.x, 0.5);
        EXPECT_NEAR(found.y, view.pixel.y, 0.5);
    }
}

TEST(Cameras, SeeNoSpecksFromAfar) {
    Scene scene;
    scene.eye = {100, 200, 900};
    scene.fieldOfView = 0.03F;
    scene.surroundings = Vec3{1};
    scene.samples = 16;
    scene.objects = {wall(1, 1, material(NodeType::diffuseMaterial, Vec3{1}))};
    const PictureRef picture = scene.picture();
    for (int y = 0; y < picture->height; ++y)
        for (int x = 0; x < picture->width; ++x) EXPECT_GT(pixel(*picture, x, y).x, 0.9);
}

// Looking up, the edges of a house lean towards each other, unless the perspective is corrected.
TEST(Cameras, KeepVerticalsUprightWhenAsked) {
    const auto column = [](float height, float corrected) {
        Scene scene;
        scene.eye = {0, 0, 0};
        scene.look = {0, 0.5F, -1};
        scene.width = 64;
        scene.height = 32;
        scene.fieldOfView = 90;
        scene.camera.set(Pin::perspectiveCorrection, corrected);
        scene.objects = {placed(ball(0.1F, glowing(1)), at({2, height, -4}))};
        return center(*scene.picture()).x;
    };
    EXPECT_GT(column(1, 0), column(3, 0) + 1);
    EXPECT_NEAR(column(1, 1), column(3, 1), 0.3);
}

// A wall with a lamp before its upper left corner, baked: wherever it stands, the light lies there in the picture.
TEST(Cameras, BakeTheLightOnASurface) {
    const auto bake = [](float group, Vec3 corner = {}, float size = 1, float tiles = 1) {
        const Vec3 place{5, 6, 7};
        Scene scene;
        scene.width = scene.height = 16;
        scene.samples = 1024;
        scene.camera = Node(NodeType::bakingCamera)
                           .set(Pin::bakingGroupId, group)
                           .set(Pin::paddingSize, 0.F)
                           .set(Pin::lowestCorner, corner)
                           .set(Pin::regionSize, Vec3{size, size, 0});
        scene.objects = {
            placed(Node(NodeType::objectLayerMap)
                       .set(Pin::geometry, wall(4, 4, material(NodeType::diffuseMaterial, Vec3{0.8F}), "wall", tiles))
                       .set(Pin::objectLayer, Node(NodeType::objectLayer).set(Pin::bakingGroupId, 2.F)),
                   at(place)),
            placed(ball(0.2F, glowing(20)), at(place + Vec3{-1, 1, 0.5F}))};
        return scene.picture();
    };
    const Vec2 light = center(*bake(2));
    EXPECT_NEAR(light.x, 4.5, 1);
    EXPECT_NEAR(light.y, 4.5, 1);
    const Vec2 inQuarter = center(*bake(2, {0, 0.5F, 0}, 0.5F)); // the lamp is in its middle
    EXPECT_NEAR(inQuarter.x, 8, 1);
    EXPECT_NEAR(inQuarter.y, 8, 1);
    EXPECT_EQ(maximum(mean(*bake(3))), 0);           // nothing is in this group
    const Vec2 onTiles = center(*bake(2, {}, 1, 4)); // all of them show
    EXPECT_NEAR(onTiles.x, 4.5, 1);
    EXPECT_NEAR(onTiles.y, 4.5, 1);
}

// What lies around the surface is white, and would show as a seam.
TEST(Cameras, PadWhatTheyBakeWithItsOwnColors) {
    constexpr int kWidth = 32, kPadding = 4;
    Scene scene;
    scene.width = scene.height = kWidth;
    scene.samples = 16;
    scene.surroundings = Vec3{1};
    scene.camera = Node(NodeType::bakingCamera)
                       .set(Pin::tolerance, 0.F)
                       .set(Pin::paddingSize, float(kPadding))
                       .set(Pin::lowestCorner, Vec3{-0.5F, -0.5F, 0})
                       .set(Pin::regionSize, Vec3{2, 2, 0});
    scene.objects = {placed(wall(1, 1, material(NodeType::diffuseMaterial, Vec3{0.5F})),
                            {0.8F, -0.6F, 0, 5, 0.6F, 0.8F, 0, 5, 0, 0, 1, 5})}; // turned
    const PictureRef picture = scene.picture();
    constexpr int kFirst = kWidth / 4 - kPadding, kMiddle = kWidth / 2;
    EXPECT_EQ(pixel(*picture, kFirst - 1, kMiddle).x, 0);
    for (int i = kFirst; i < kWidth - kFirst; ++i) {
        EXPECT_NEAR(pixel(*picture, i, kMiddle).x, 0.5, 0.02) << i;
        EXPECT_NEAR(pixel(*picture, kMiddle, i).x, 0.5, 0.02) << i;
    }
}

// A ball sits on the left edge of a wall, another one in its middle: only the first one's dark spot is an accident.
TEST(Cameras, CleanTheEdgesOfWhatTheyBake) {
    const auto bake = [](float tolerance) {
        Scene scene;
        scene.width = scene.height = 17;
        scene.samples = 16;
        scene.surroundings = Vec3{1};
        scene.camera = Node(NodeType::bakingCamera).set(Pin::bakingGroupId, 2.F).set(Pin::tolerance, tolerance);
        const NodeRef dark = ball(0.15F, material(NodeType::diffuseMaterial, Vec3{}));
        scene.objects = {Node(NodeType::objectLayerMap)
                             .set(Pin::geometry, wall(4, 4, material(NodeType::diffuseMaterial, Vec3{0.8F})))
                             .set(Pin::objectLayer, Node(NodeType::objectLayer).set(Pin::bakingGroupId, 2.F)),
                         placed(dark, at({-1.9F, 0, 0})), placed(dark, at({}))};
        return scene.picture();
    };
    const PictureRef noisy = bake(0), clean = bake(0.5F);
    EXPECT_LT(pixel(*noisy, 0, 8).x, 0.2);
    EXPECT_GT(pixel(*clean, 0, 8).x, 0.5);
    EXPECT_LT(pixel(*clean, 8, 8).x, 0.2);
}

TEST(Cameras, BlurWhatIsOutOfFocus) {
    const auto spread = [](float focus) {
        Scene scene;
        scene.width = scene.height = 32;
        scene.camera.set(Pin::aperture, 25.F).set(Pin::focalDepth, focus).set(Pin::autoFocus, 0.F);
        scene.objects = {placed(ball(0.05F, glowing(1)), at({0, 0, 0}))};
        const PictureRef picture = scene.picture();
        int lit = 0;
        for (int i = 0; i < 32 * 32; ++i) lit += picture->pixels[std::size_t(4 * i)] > 0.01F;
        return lit;
    };
    EXPECT_GT(spread(2.5F), 3 * spread(5));
}

// Small lamps far out of focus, one in the middle and one on the right.
TEST(Cameras, HaveLensesWithFaults) {
    const auto seen = [](const std::vector<std::pair<Pin, float>>& pins, float x) {
        Scene scene;
        scene.width = scene.height = 48;
        scene.samples = 96;
        scene.camera = Node(NodeType::universalCamera)
                           .set(Pin::aperture, 30.F)
                           .set(Pin::focalDepth, 2.F)
                           .set(Pin::apertureShape, 1.F)
                           .set(Pin::apertureEdge, 1.F);
        for (const auto& [pin, value] : pins) scene.camera.set(pin, value);
        scene.objects = {placed(ball(0.1F, glowing(1)), at({x, 0, 0}))};
        return scene.picture();
    };
    const auto lit = [](const Picture& p) {
        int count = 0;
        for (int i = 0; i < 48 * 48; ++i) count += p.pixels[std::size_t(4 * i)] > 0;
        return count;
    };
    constexpr float kAside = 0.8F;
    const PictureRef middle = seen({}, 0), right = seen({}, kAside);
    const int spot = lit(*middle);
    EXPECT_LT(lit(*seen({{Pin::aperture, 0.F}}, 0)), spot / 10);
    EXPECT_LT(lit(*seen({{Pin::centralObstruction, 0.9F}}, 0)), spot * 9 / 10);
    EXPECT_LT(lit(*seen({{Pin::apertureShape, 2.F}, {Pin::bladeCount, 3.F}, {Pin::apertureRoundedness, 0.F}}, 0)),
              spot * 3 / 4);
    EXPECT_LT(lit(*seen({{Pin::sphericalAberration, -0.5F}}, 0)), spot * 3 / 4);
    EXPECT_NEAR(lit(*seen({{Pin::vignettingDistance, 0.5F}, {Pin::vignettingScale, 1.F}}, 0)), spot, spot / 10);
    EXPECT_LT(lit(*seen({{Pin::vignettingDistance, 0.5F}, {Pin::vignettingScale, 1.F}}, kAside)), lit(*right) * 9 / 10);
    EXPECT_GT(lit(*seen({{Pin::fieldCurvature, 1.F}}, kAside)), lit(*right));
    EXPECT_LT(lit(*seen({{Pin::splitFocusDiopter, 1.F}, {Pin::diopterFocalDepth, 5.F}}, kAside)), lit(*right) / 4);
    EXPECT_NEAR(lit(*seen({{Pin::splitFocusDiopter, 1.F}, {Pin::diopterFocalDepth, 5.F}}, -kAside)), lit(*right),
                lit(*right) / 5);
    EXPECT_LT(center(*seen({{Pin::aperture, 0.F}, {Pin::barrelDistortion, 0.5F}}, kAside)).x,
              center(*seen({{Pin::aperture, 0.F}}, kAside)).x - 1);
}

std::size_t residentBytes() {
    std::ifstream file("/proc/self/statm");
    std::size_t total = 0, resident = 0;
    file >> total >> resident;
    return resident * std::size_t(sysconf(_SC_PAGESIZE));
}

TEST(Instances, CostNoSecondMesh) {
    constexpr int kAcross = 317; // about 100,000
    Scene scene;
    const NodeRef mesh = wall(0.5F, 0.5F, material(NodeType::diffuseMaterial, Vec3{0.5F}));
    scene.objects = {placed(mesh, at({0, 0, 0})), placed(mesh, at({1, 0, 0}))};
    const auto two = scene.render();
    EXPECT_EQ(two->world->statistics.meshes, 1);
    EXPECT_EQ(two->world->statistics.triangles, 2);
    EXPECT_EQ(two->world->statistics.instances, 2);

    std::vector<float> matrices;
    for (int i = 0; i < kAcross * kAcross; ++i) {
        const auto m = at({float(i % kAcross), float(i / kAcross), 0});
        matrices.insert(matrices.end(), m.begin(), m.end());
    }
    scene.objects = {placed(mesh, std::move(matrices))};
    const NodeRef target = scene.target();
    const auto never = [] { return false; };
    const std::size_t before = residentBytes();
    const auto many = scene.builder.build(target, {}, never);
    EXPECT_EQ(many->statistics.instances, kAcross * kAcross);
    EXPECT_LT(double(residentBytes() - before) / (kAcross * kAcross), 600);
}

// Copies keep their colours when they are copied together. One that stands alone takes the number of its copy.
TEST(Instances, KeepTheirNumbersWithinOthers) {
    const auto copies = [](NodeRef geometry, std::vector<std::int32_t> numbers) -> NodeRef {
        std::vector<float> places;
        for (const std::int32_t number : numbers) {
            const auto m = at({float(number), 0, 0});
            places.insert(places.end(), m.begin(), m.end());
        }
        return Node(NodeType::placement)
            .set(Pin::geometry, std::move(geometry))
            .set(Attribute::transforms, attributeData(std::move(places), 12))
            .set(Attribute::instanceIds, attributeData(std::move(numbers)));
    };
    const auto numbersOf = [](NodeRef object) {
        Scene scene;
        scene.objects = {std::move(object)};
        std::vector<std::int32_t> numbers;
        const auto rendering = scene.render();
        for (const Instance& instance : rendering->world->instances) numbers.push_back(instance.id);
        return numbers;
    };
    const NodeRef mesh = wall(0.5F, 0.5F, material(NodeType::diffuseMaterial, Vec3{0.5F}));
    EXPECT_EQ(numbersOf(copies(copies(mesh, {5, 6}), {1, 2})), (std::vector{5, 6, 5, 6}));
    EXPECT_EQ(numbersOf(copies(copies(mesh, {5}), {1, 2})), (std::vector{1, 2}));
    const auto together = [](std::initializer_list<NodeRef> objects) {
        Node group(NodeType::geometryGroup);
        for (const NodeRef& object : objects) group.add(object);
        return NodeRef(group);
    };
    const NodeRef five = copies(mesh, {5}), six = copies(mesh, {6});
    EXPECT_EQ(numbersOf(copies(together({five, six}), {1, 2})), (std::vector{5, 6, 5, 6}));
    EXPECT_EQ(numbersOf(copies(together({five, five, mesh}), {1, 2})), (std::vector{1, 1, 1, 2, 2, 2}));
}

TEST(Scenes, BuildAgainOnlyWhatChanged) {
    Scene scene;
    const NodeRef mesh = wall(1, 1, material(NodeType::diffuseMaterial, Vec3{0.5F}));
    scene.objects = {placed(mesh, at({0, 0, 0})), wall(2, 2, nullptr)};
    scene.render();
    EXPECT_EQ(scene.builder.shapesBuilt, 2);
    scene.objects[0] = placed(mesh, at({1, 0, 0})); // moved
    scene.render();
    auto painted = std::make_shared<NodeState>(*mesh); // another material on the same points
    painted->inputs.back() = material(NodeType::glossyMaterial, Vec3{0.1F});
    scene.objects[0] = placed(painted, at({1, 0, 0}));
    scene.render();
    EXPECT_EQ(scene.builder.shapesBuilt, 2);
    scene.objects[1] = wall(3, 2, nullptr);
    scene.render();
    EXPECT_EQ(scene.builder.shapesBuilt, 3);
}

TEST(Scenes, SurviveDamagedMeshes) {
    const auto good = [] {
        return Node(NodeType::mesh).set(Attribute::points, attributeData<float>({0, 0, 0, 1, 0, 0, 0, 1, 0}, 3));
    };
    const auto ints = [](std::vector<std::int32_t> v) { return attributeData(std::move(v)); };
    Scene scene;
    scene.surroundings = Vec3{1};
    scene.samples = 4;
    scene.objects = {good()
                         .set(Attribute::verticesPerPolygon, ints({3, 4, -7}))
                         .set(Attribute::pointIndices, ints({0, 1, 9, -1, 2, 1, 0})),
                     good()
                         .set(Attribute::verticesPerPolygon, ints({3}))
                         .set(Attribute::pointIndices, ints({0, 1, 2}))
                         .set(Attribute::uvws, attributeData<float>({0}, 3))
                         .set(Attribute::uvwIndices, ints({5, -5, 1000000}))
                         .set(Attribute::normals, attributeData<float>({NAN, 0, 0}, 3))
                         .set(Attribute::normalIndices, ints({0, 0, 0}))
                         .set(Attribute::materialIndices, ints({77})),
                     Node(NodeType::mesh)
                         .set(Attribute::hairPoints, attributeData<float>({0, 0}, 3))
                         .set(Attribute::strandPointCounts, ints({9, 1})),
                     placed(wall(1, 1, nullptr), {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}),
                     placed(wall(1, 1, nullptr), {1, 2, 3})};
    const Vec3 seen = mean(*scene.picture());
    EXPECT_TRUE(finite(seen));
}

TEST(Hair, IsSeenAndPicked) {
    Scene scene;
    scene.samples = 4;
    scene.objects = {Node(NodeType::mesh)
                         .set(Attribute::hairPoints, attributeData<float>({0, -1, 0, 0, 0, 0, 0, 1, 0}, 3))
                         .set(Attribute::strandPointCounts, attributeData<std::int32_t>({3}))
                         .set(Attribute::hairWidths, attributeData<float>({0.5F, 0.5F, 0.5F}))
                         .add(glowing(1))};
    const auto rendering = scene.render();
    EXPECT_EQ(rendering->world->statistics.hairs, 1);
    EXPECT_GT(pixel(*rendering->picture(renderPass::beauty, Encoding::linear), 8, 8).x, 0.9F);
    const auto hits = rendering->pick(8, 8, 4, true);
    ASSERT_FALSE(hits.empty());
    EXPECT_EQ(hits[0].kind, hitKind::hair);
    EXPECT_NEAR(hits[0].distance, 4.75, 0.02);
}

// It fills the picture.
NodeRef thickStrand(NodeRef material) {
    return Node(NodeType::mesh)
        .set(Attribute::hairPoints, attributeData<float>({0, -2, 0, 0, 2, 0}, 3))
        .set(Attribute::strandPointCounts, attributeData<std::int32_t>({2}))
        .set(Attribute::hairWidths, attributeData<float>({3, 3}))
        .add(std::move(material));
}

TEST(Hair, BearsMaterialLayers) {
    const auto seen = [](float opacity) {
        const NodeRef frost =
            Node(NodeType::diffuseLayer).set(Pin::diffuse, Node::color(Vec3{0, 0, 0.8F})).set(Pin::opacity, opacity);
        Scene scene;
        scene.samples = 64;
        scene.surroundings = Vec3{1};
        scene.objects = {thickStrand(Node(NodeType::hairMaterial)
                                         .set(Pin::albedo, Node::color(Vec3{0.8F, 0, 0}))
                                         .set(Pin::materialLayer, frost))};
        return pixel(*scene.picture(), 8, 8);
    };
    const Vec3 bare = seen(0), half = seen(0.5F), covered = seen(1);
    EXPECT_GT(bare.x, 2 * bare.z);
    EXPECT_NEAR(half.x, bare.x / 2, 0.1);
    EXPECT_NEAR(covered.x, 0, 0.01);
    EXPECT_NEAR(covered.z, 0.8, 0.05);
}

// A texture for a pigment counts by its first colour alone, as for every other number.
TEST(Hair, PigmentsAreNumbers) {
    const auto picture = [](Pin pin, const NodeRef& amount) {
        Scene scene;
        scene.samples = 16;
        scene.surroundings = Vec3{1};
        scene.objects = {thickStrand(Node(NodeType::hairMaterial).set(Pin::pigmentMode, 1.F).set(pin, amount))};
        return mean(*scene.picture());
    };
    for (const Pin pin : {Pin::melanin, Pin::pheomelanin}) {
        const Vec3 dyed = picture(pin, Node::color({0.5F, 0, 1}));
        EXPECT_EQ(maximum(dyed - picture(pin, Node::color(Vec3{0.5F}))), 0);
        EXPECT_GT(dyed.x, 1.05F * dyed.z);
    }
}

// Two strands of two points; the second goes to the side while the shutter is open.
TEST(Hair, MovesAndHasTheColorsOfItsPoints) {
    const auto color =
        Node(NodeType::colorAttribute)
            .set(Pin::attributeName,
                 Node(NodeType::stringValue).set(Attribute::value, attributeData(std::vector<std::string>{"dye"})));
    const auto picture = [](bool moves, const NodeRef& color) {
        Scene scene;
        scene.width = 32;
        scene.samples = 256;
        std::vector<float> points;
        for (const Vec3 p : {Vec3{-1, -2, 0}, Vec3{-1, 2, 0}, Vec3{0, -2, 0}, Vec3{0, 2, 0}})
            for (int step = 0; step < (moves ? 2 : 1); ++step)
                points.insert(points.end(), {p.x + (p.x == 0 ? float(step) : 0), p.y, p.z});
        const auto glow =
            Node(NodeType::diffuseMaterial)
                .set(Pin::diffuse, Node::color(Vec3{0}))
                .set(Pin::emission,
                     Node(NodeType::textureEmission).set(Pin::surfaceBrightness, 1.F).set(Pin::emissionTexture, color));
        scene.objects = {Node(NodeType::mesh)
                             .set(Attribute::hairPoints,
                                  attributeData(points, 3, moves ? std::vector{0.F, 1.F} : std::vector<float>()))
                             .set(Attribute::strandPointCounts, attributeData<std::int32_t>({2, 2}))
                             .set(Attribute::hairWidths, attributeData<float>({0.2F, 0.2F, 0.2F, 0.2F}))
                             .set(Attribute::colorAttribute1Name, attributeData(std::vector<std::string>{"dye"}))
                             .set(Attribute::hairColors, attributeData<float>({1, 0, 0, 1, 0, 0, 0, 0, 1, 0, 1, 0}, 3))
                             .add(glow)};
        scene.more = {{Pin::animationSettings,
                       Node(NodeType::animationSettings).set(Pin::shutterTime, 24.F).set(Pin::shutterAlignment, 3.F)}};
        return scene.picture();
    };
    const PictureRef still = picture(false, color), moving = picture(true, color);
    const auto sum = [](const Picture& p, int from, int to, int channel) {
        float all = 0;
        for (int x = from; x < to; ++x) all += pixel(p, x, 8)[channel];
        return all;
    };
    EXPECT_GT(sum(*still, 0, 14, 0), 0.5F); // red on the left
    EXPECT_LT(sum(*still, 0, 14, 1), 0.01F);
    EXPECT_GT(sum(*still, 14, 18, 1), 0.5F); // green in the middle
    EXPECT_NEAR(sum(*moving, 0, 14, 0), sum(*still, 0, 14, 0), 0.1F);
    EXPECT_GT(sum(*moving, 18, 32, 1), 0.3F); // and on its way to the right
    EXPECT_LT(sum(*still, 18, 32, 1), 0.01F);
    const Vec3 high = pixel(*still, 16, 2), low = pixel(*still, 16, 14); // from blue at the root to green
    EXPECT_GT(high.y, 1.3F * high.z);
    EXPECT_GT(low.z, 1.3F * low.y);
    const PictureRef along = picture(false, Node(NodeType::wCoordinate)); // from 0 at the root to 1
    EXPECT_GT(pixel(*along, 16, 2).x, 1.3F * pixel(*along, 16, 14).x);
}

TEST(Picking, FindsWhatLiesBehindEachOther) {
    int front = 0, back = 0; // stand for nodes
    const auto named = [](const NodeRef& mesh, const void* identity) {
        auto node = std::make_shared<NodeState>(*mesh);
        node->node = static_cast<const ApiNode*>(identity);
        return node;
    };
    Scene scene;
    scene.samples = 1;
    scene.objects = {placed(named(wall(2, 2, nullptr), &back), at({0, 0, -1})),
                     placed(named(wall(1, 1, nullptr), &front), at({0, 0, 1}))};
    const auto rendering = scene.render();
    const auto hits = rendering->pick(8, 8, 32, false);
    ASSERT_EQ(hits.size(), 2);
    EXPECT_EQ(static_cast<const void*>(hits[0].node), &front);
    EXPECT_EQ(static_cast<const void*>(hits[1].node), &back);
    EXPECT_NEAR(hits[0].distance, 4, 0.01);
    EXPECT_NEAR(hits[0].position.z, 1, 0.01);
    EXPECT_EQ(rendering->pick(8, 8, 1, false).size(), 1);
    EXPECT_TRUE(rendering->pick(-1, 8, 32, false).empty());
    EXPECT_TRUE(rendering->pick(0, 0, 32, false).empty());
}

// What one would say to see there: thin fog lets through, dense smoke and fire do not.
TEST(Picking, FindsSmokeAndFire) {
    const auto firstOf = [](float density, float glow) {
        Scene scene;
        scene.samples = 1;
        const auto medium = Node(NodeType::scatteringMedium)
                                .set(Pin::absorption, Node::color(Vec3{0}))
                                .set(Pin::scattering, Node::color(Vec3{1}))
                                .set(Pin::invertAbsorption, 0.F)
                                .set(Pin::scale, density)
                                .set(Pin::emission, Node(NodeType::textureEmission)
                                                        .set(Pin::power, glow)
                                                        .set(Pin::emissionTexture, Node::color(Vec3{1})));
        scene.objects = {placed(wall(4, 4, nullptr), at({0, 0, -2})), placed(cell(medium), at({-0.5F, -0.5F, 0}))};
        const auto rendering = scene.render();
        EXPECT_EQ(rendering->pick(8, 8, 1, true).size(), 1);
        return rendering->pick(8, 8, 32, false);
    };
    const auto smoke = firstOf(10, 0), fire = firstOf(0.1F, 100), fog = firstOf(0.5F, 0);
    ASSERT_EQ(smoke.size(), 2);
    ASSERT_EQ(fire.size(), 2);
    ASSERT_EQ(fog.size(), 1);
    EXPECT_EQ(smoke[0].kind, hitKind::volume);
    EXPECT_NEAR(smoke[0].position.z, 0.82, 0.05); // a little below its front
    EXPECT_EQ(fire[0].kind, hitKind::volume);
    EXPECT_EQ(fog[0].kind, hitKind::geometry);
    EXPECT_EQ(smoke[1].kind, hitKind::geometry);
}

// Nobody waits for hours, nor runs out of memory.
TEST(Scenes, ThatMultiplyThemselvesAreRefused) {
    const NodeRef thing = wall(1, 1, material(NodeType::diffuseMaterial, Vec3{0.5F}));
    const auto twice = [](const NodeRef& inner) { return Node(NodeType::geometryGroup).add(inner).add(inner); };
    const auto cloned = [](const NodeRef& inner) {
        std::vector<float> places;
        for (int i = 0; i < 1000; ++i) places.insert(places.end(), {1, 0, 0, float(i), 0, 1, 0, 0, 0, 0, 1, 0});
        return placed(inner, places);
    };
    NodeRef groups = thing, nothing = Node(NodeType::geometryGroup);
    for (int i = 0; i < 60; ++i) groups = twice(groups), nothing = twice(nothing);
    for (const NodeRef& object : {groups, nothing, cloned(cloned(cloned(thing)))}) {
        Scene scene;
        scene.objects = {object};
        EXPECT_THROW(scene.render(), std::length_error);
    }
}

} // namespace
