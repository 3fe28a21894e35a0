// Meshes that textures move, that are rounded, and whose points have a speed.

#include "renderScene.h"

#include <gtest/gtest.h>

using namespace Lumora;
using namespace Lumora::Render;

namespace {

std::shared_ptr<const World> worldOf(Scene& scene, const WorldBuilder::Frame& frame = {}) {
    return scene.builder.build(scene.target(), frame, [] { return false; });
}
// How far a ray gets; -1: nothing is there.
float reach(const World& world, Vec3 from, Vec3 way, float time = 0) {
    RTCRayHit hit;
    return world.intersect({from, normalize(way), 0, kFar, time}, kToAll, hit) ? hit.ray.tfar : -1;
}

NodeRef displaced(const NodeRef& displacement, Vec3 color = Vec3{0.5F}) {
    return Node(NodeType::diffuseMaterial).set(Pin::diffuse, Node::color(color)).set(Pin::displacement, displacement);
}
Node byTexture(const NodeRef& texture, float amount) {
    return Node(NodeType::textureDisplacement)
        .set(Pin::texture, texture)
        .set(Pin::amount, amount)
        .set(Pin::levelOfDetail, 5.F);
}
// Around the origin, as wide as 2; points are not shared at the corners of the unit square.
Node cube(const NodeRef& look) {
    std::vector<float> points;
    for (int i = 0; i < 8; ++i)
        points.insert(points.end(), {i & 1 ? 1.F : -1.F, i & 2 ? 1.F : -1.F, i & 4 ? 1.F : -1.F});
    std::vector<std::int32_t> uvs;
    for (int i = 0; i < 24; ++i) uvs.push_back(3 - i % 4);
    return Node(NodeType::mesh)
        .set(Attribute::points, attributeData(points, 3))
        .set(Attribute::pointIndices,
             attributeData<std::int32_t>({0, 2, 3, 1, 4, 5, 7, 6, 0, 1, 5, 4, 2, 6, 7, 3, 1, 3, 7, 5, 0, 4, 6, 2}))
        .set(Attribute::verticesPerPolygon, attributeData(std::vector<std::int32_t>(6, 4)))
        .set(Attribute::uvws, attributeData<float>({0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, 3))
        .set(Attribute::uvwIndices, attributeData(uvs))
        .add(look);
}

// A wall at z = 0, met by a ray from above its middle.
TEST(Displacement, MovesTheSurface) {
    const NodeRef white = Node::color(Vec3{1}), red = Node::color({0.5F, 0, 0});
    const auto byVertex = [](const NodeRef& texture, float map) {
        return Node(NodeType::vertexDisplacement)
            .set(Pin::texture, texture)
            .set(Pin::amount, 0.5F)
            .set(Pin::mapType, map);
    };
    const struct {
        const char* name;
        NodeRef displacement;
        float height, aside; // along x
    } cases[] = {
        {"height", byTexture(white, 0.5F), 0.5F, 0},
        {"mid level", byTexture(white, 0.5F).set(Pin::midLevel, 0.25F), 0.375F, 0},
        {"inwards", byTexture(white, -0.5F), -0.5F, 0},
        {"filtered", byTexture(white, 0.5F).set(Pin::filterType, 2.F).set(Pin::filterSize, 4.F), 0.5F, 0},
        {"height of points", byVertex(white, 1), 0.5F, 0},
        {"vector in the object's axes", byVertex(red, 2), 0, 0.25F},
        {"vector on the surface", byVertex(Node::color({0, 0, 0.5F}), 2).set(Pin::vectorSpace, 1.F), 0.25F, 0},
        {"mixed",
         Node(NodeType::displacementMixer)
             .add(byTexture(white, 0.5F))
             .add(Node::floats(NodeType::floatValue, {0.5F}))
             .add(byVertex(white, 1))
             .add(Node::floats(NodeType::floatValue, {0.25F})),
         0.375F, 0},
    };
    for (const auto& [name, displacement, height, aside] : cases) {
        SCOPED_TRACE(name);
        Scene scene;
        scene.objects = {wall(2, 2, displaced(displacement))};
        const auto world = worldOf(scene);
        EXPECT_NEAR(5 - reach(*world, {0, 0, 5}, {0, 0, -1}), height, 1e-4);
        EXPECT_NEAR(world->bounds.high.x, 1 + aside, 1e-3);
    }
}

// Each part of a material moves the surface as far as it shows, unless the whole has a displacement of its own.
TEST(Displacement, ReachesThroughMaterialsMadeOfOthers) {
    const NodeRef high = displaced(byTexture(Node::color(Vec3{1}), 0.5F)), flat = displaced(nullptr),
                  own = byTexture(Node::color(Vec3{1}), 0.2F);
    const auto mix = [](const NodeRef& first, const NodeRef& second, float amount) {
        return Node(NodeType::mixMaterial)
            .set(Pin::material, first)
            .set(Pin::secondMaterial, second)
            .set(Pin::amount, amount);
    };
    const auto composite = [](const NodeRef& lower, const NodeRef& upper, float amount) {
        return Node(NodeType::compositeMaterial)
            .add(lower)
            .add(Node::floats(NodeType::floatTexture, {1}))
            .add(upper)
            .add(Node::floats(NodeType::floatTexture, {amount}));
    };
    const struct {
        const char* name;
        NodeRef material;
        float height;
    } cases[] = {{"first of a mix", mix(high, flat, 1), 0.5F},
                 {"second of a mix", mix(flat, high, 0), 0.5F},
                 {"a quarter of a mix", mix(high, flat, 0.25F), 0.125F},
                 {"hidden in a mix", mix(high, flat, 0), 0},
                 {"mix of mixes", mix(mix(high, flat, 0.5F), mix(flat, high, 0.5F), 0.3F), 0.25F},
                 {"own one of a mix", mix(high, high, 0.5F).set(Pin::displacement, own), 0.2F},
                 {"below layers", Node(NodeType::layeredMaterial).set(Pin::material, high), 0.5F},
                 {"lower part", composite(high, flat, 0.25F), 0.375F},
                 {"upper part", composite(flat, high, 0.25F), 0.125F}};
    for (const auto& [name, material, height] : cases) {
        SCOPED_TRACE(name);
        Scene scene;
        scene.objects = {wall(2, 2, material)};
        EXPECT_NEAR(5 - reach(*worldOf(scene), {0, 0, 5}, {0, 0, -1}), height, 1e-4);
    }
}

// Places stand in for texture coordinates.
TEST(Displacement, NeedsNoTextureCoordinates) {
    auto bare = std::make_shared<NodeState>(*wall(2, 2, displaced(byTexture(Node(NodeType::uvCoordinate), 1))));
    std::erase_if(bare->attributes, [](const auto& a) { return a.first == Attribute::uvws; });
    Scene scene;
    scene.objects = {bare};
    const auto world = worldOf(scene);
    EXPECT_NEAR(reach(*world, {-0.5F, 0, 5}, {0, 0, -1}) - reach(*world, {0.5F, 0, 5}, {0, 0, -1}), 0.2126, 0.01);
}

// The texture jumps at every edge of the cube, and its faces go apart.
TEST(Displacement, LeavesNoGaps) {
    for (const float direction : {1.F, 2.F, 3.F}) {
        Scene scene;
        scene.objects = {
            cube(displaced(byTexture(Node(NodeType::uvCoordinate), 0.4F).set(Pin::displacementDirection, direction)))};
        const auto world = worldOf(scene);
        for (int i = 0; i < 20000; ++i) {
            const Vec3 way = sampleSphere({toUnit(mixBits(i)), toUnit(mixBits(i, 1))});
            ASSERT_GT(reach(*world, {}, way), 0) << way.x << " " << way.y << " " << way.z;
        }
    }
}

// A cube of 2 shrinks by 0.2, and nothing of its faces stays beyond the edges.
TEST(Displacement, MovesFacesWithTheirEdges) {
    Scene scene;
    scene.objects = {cube(displaced(byTexture(Node(NodeType::noiseTexture), 0.001F).set(Pin::midLevel, 200.F)))};
    const auto world = worldOf(scene);
    EXPECT_NEAR(reach(*world, {0, 0, 5}, {0, 0, -1}), 4.2, 0.01);
    for (const float beyond : {0.9F, 0.95F, 0.99F}) EXPECT_LT(reach(*world, {beyond, 0, 5}, {0, 0, -1}), 0) << beyond;
}

TEST(Displacement, IsMadeAnewOnlyWhenItChanged) {
    Scene scene;
    const NodeRef displacement = byTexture(Node(NodeType::noiseTexture), 0.2F), mesh = cube(displaced(displacement));
    const auto painted = [&](const NodeRef& look) {
        auto other = std::make_shared<NodeState>(*mesh);
        other->inputs.back() = look;
        return NodeRef(other);
    };
    scene.objects = {mesh};
    worldOf(scene);
    scene.objects = {painted(displaced(displacement, {1, 0, 0}))};
    worldOf(scene);
    EXPECT_EQ(scene.builder.shapesBuilt, 1);
    scene.objects = {painted(displaced(byTexture(Node(NodeType::noiseTexture), 0.3F)))};
    worldOf(scene);
    EXPECT_EQ(scene.builder.shapesBuilt, 2);
}

// Alone it is as fine as its texture asks for; beside many others it leaves them room.
TEST(Displacement, SharesTheMemory) {
    const NodeRef mesh = cube(displaced(byTexture(Node(NodeType::noiseTexture), 0.2F)));
    ImageCache images;
    TextureCompiler textures(images);
    Refinement refinement = refinementOf(*mesh, 10);
    const auto count = [&] { return refinedMesh(textures, *mesh, refinement, {})->triangleCount(); };
    EXPECT_GT(count(), 12 * 32 * 32);
    refinement.halvings = 10;
    EXPECT_LE(count(), 1024);
}

// Many pebbles become coarser, and the ground below them stays as it is.
TEST(Displacement, StaysFineOnWhatIsLarge) {
    const auto relief = [](float detail) {
        return displaced(byTexture(Node(NodeType::noiseTexture), 0.2F).set(Pin::levelOfDetail, detail));
    };
    Scene scene;
    scene.objects = {wall(50, 50, relief(8))};
    const auto groundTriangles = [&] { return worldOf(scene)->looks.front().shape->triangleCount(); };
    const std::size_t alone = groundTriangles();
    const NodeRef rough = relief(1);
    for (int i = 0; i < 300; ++i) scene.objects.push_back(cube(rough));
    EXPECT_EQ(groundTriangles(), alone);
}

// A cube of 2 on a wall. Its upper side turns outwards near its edge, the wall turns away from the cube.
TEST(RoundEdges, TurnNormalsNearEdges) {
    const struct {
        float mode;
        bool convex, concave;
    } cases[] = {{0, false, false}, {1, true, true}, {2, true, true}, {3, true, false}, {4, false, true}};
    for (const auto& [mode, convex, concave] : cases) {
        SCOPED_TRACE(mode);
        const auto look = Node(NodeType::glossyMaterial)
                              .set(Pin::roundEdges, Node(NodeType::roundEdges)
                                                        .set(Pin::roundEdgesMode, mode)
                                                        .set(Pin::roundRadius, 0.2F)
                                                        .set(Pin::roundness, 1.F)
                                                        .set(Pin::considerOthers, 1.F)
                                                        .set(Pin::samples, 16.F));
        Scene scene;
        scene.objects = {cube(look), placed(wall(8, 8, look), at({0, 0, -1}))};
        const auto world = worldOf(scene);
        const auto turned = [&](float x) { // how far the mean normal there points to +x
            float sum = 0;
            for (int i = 0; i < 32; ++i) {
                const Ray ray{{x, 0, 5}, {0, 0, -1}};
                RTCRayHit hit;
                EXPECT_TRUE(world->intersect(ray, kToAll, hit));
                sum += world->interaction(ray, hit, RayKind::camera, (float(i) + 0.5F) / 32).point.normal.x / 32;
            }
            return sum;
        };
        EXPECT_EQ(turned(0.95F) > 0.15F, convex);
        EXPECT_EQ(turned(1.05F) > 0.15F, concave);
        EXPECT_NEAR(turned(0.5F), 0, 0.01);
    }
}

TEST(Subdivision, RoundsMeshes) {
    const struct {
        const char* name;
        std::int32_t levels;
        float sharpness;
        int most; // for all meshes
        float corner, face;
    } cases[] = {
        {"none", 0, 0, 10, std::sqrt(3.F), 1},   {"round", 4, 0, 10, 0.866F, 0.88F},
        {"limited", 4, 0, 0, std::sqrt(3.F), 1}, {"sharp", 4, 5, 10, std::sqrt(3.F), 1},
        {"rather sharp", 4, 1, 10, 1.3F, 0.97F},
    };
    for (const auto& [name, levels, sharpness, most, corner, face] : cases) {
        SCOPED_TRACE(name);
        Scene scene;
        scene.objects = {cube(nullptr)
                             .set(kSubdivisionLevels, attributeData<std::int32_t>({levels}))
                             .set(kSubdivisionSharpness, attributeData<float>({sharpness}))};
        WorldBuilder::Frame frame;
        frame.mostSubdivisions = most;
        const auto world = worldOf(scene, frame);
        EXPECT_NEAR(reach(*world, {}, {1, 1, 1.003F}), corner, 0.05);
        EXPECT_NEAR(reach(*world, {}, {0, 0, 1}), face, 0.05);
    }
}

TEST(Subdivision, KeepsBoundariesAsAsked) {
    const float kCorners[] = {0.5F, 0.5F, 1, 1}; // 2: corners stay; 3: edges too
    for (std::int32_t boundary = 0; boundary < 4; ++boundary) {
        Scene scene;
        auto sheet = std::make_shared<NodeState>(*wall(2, 2, nullptr));
        sheet->attributes.emplace_back(kSubdivisionLevels, attributeData<std::int32_t>({3}));
        sheet->attributes.emplace_back(kSubdivisionBoundary, attributeData<std::int32_t>({boundary}));
        scene.objects = {sheet};
        const float inCorner = reach(*worldOf(scene), {0.95F, 0.95F, 5}, {0, 0, -1});
        EXPECT_EQ(inCorner > 0, kCorners[boundary] > 0.9F) << boundary;
    }
}

// Points with a speed go on with it while the shutter is open, displaced ones too.
TEST(Meshes, MoveByTheSpeedOfTheirPoints) {
    for (const bool moved : {false, true}) {
        std::vector<float> speeds;
        for (int i = 0; i < 8; ++i) speeds.insert(speeds.end(), {0, 0, 2});
        Scene scene;
        scene.objects = {cube(moved ? displaced(byTexture(Node::color(Vec3{1}), 0.F)) : nullptr)
                             .set(Attribute::velocities, attributeData(speeds, 3))};
        const auto world = worldOf(scene, {.shutterOpen = 1, .shutterClose = 2, .time = 1});
        EXPECT_NEAR(5 - reach(*world, {0, 0, 5}, {0, 0, -1}, 0), 1, 1e-3);
        EXPECT_NEAR(5 - reach(*world, {0, 0, 5}, {0, 0, -1}, 0.5F), 2, 1e-3);
    }
}

} // namespace
