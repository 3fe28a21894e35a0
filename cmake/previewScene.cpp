// Writes the scene on which the live viewer previews single materials: a ball on a floor under an even sky. The
// material comes in from outside, and the render target goes out.
#include "lumora.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

using namespace Lumora;

namespace {

ApiNode* makeMesh(ApiNodeGraph* graph, const char* name, const std::vector<Float3>& points,
                  const std::vector<Float3>& normals, const std::vector<Float3>& uvws,
                  const std::vector<std::int32_t>& corners, ApiNode* material) {
    ApiNode* mesh = ApiNode::create(NodeType::mesh, graph, true);
    mesh->setName(name);
    mesh->set(Attribute::points, points, false);
    mesh->set(Attribute::normals, normals, false);
    mesh->set(Attribute::uvws, uvws, false);
    mesh->set(Attribute::verticesPerPolygon, std::vector<std::int32_t>(corners.size() / 4, 4), false);
    std::vector<std::int32_t> reversed = corners; // texture and normal corners run against the points
    for (std::size_t i = 0; i < reversed.size(); i += 4) std::reverse(reversed.begin() + i, reversed.begin() + i + 4);
    mesh->set(Attribute::pointIndices, corners, false);
    for (const Attribute indices : {Attribute::normalIndices, Attribute::uvwIndices})
        mesh->set(indices, reversed, false);
    mesh->set(Attribute::materialNames, std::vector<std::string>{"material"}, true);
    mesh->connectToIx(0, material);
    return mesh;
}

ApiNode* makeBall(ApiNodeGraph* graph, ApiNode* material) {
    constexpr int kAround = 64, kRings = 32;
    const float pi = std::acos(-1.0F);
    std::vector<Float3> points, uvws;
    std::vector<std::int32_t> corners;
    for (int ring = 0; ring <= kRings; ++ring)
        for (int i = 0; i <= kAround; ++i) {
            const float up = pi * float(ring) / kRings, turn = pi * (2 * float(i) / kAround - 1); // the seam is behind
            points.push_back({std::sin(up) * std::sin(turn), std::cos(up), std::sin(up) * std::cos(turn)});
            uvws.push_back({float(i) / kAround, 1 - float(ring) / kRings, 0});
        }
    for (int ring = 0; ring < kRings; ++ring)
        for (int i = 0; i < kAround; ++i) {
            const int corner = ring * (kAround + 1) + i, below = corner + kAround + 1;
            corners.insert(corners.end(), {corner, below, below + 1, corner + 1});
        }
    return makeMesh(graph, "ball", points, points, uvws, corners, material);
}

ApiNode* makeFloor(ApiNodeGraph* graph) {
    ApiNode* grey = ApiNode::create(NodeType::diffuseMaterial, graph, true);
    return makeMesh(graph, "floor", {{-20, -1, 20}, {20, -1, 20}, {20, -1, -20}, {-20, -1, -20}},
                    std::vector<Float3>(4, {0, 1, 0}), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {0, 1, 2, 3},
                    grey);
}

} // namespace

int main(int count, char** arguments) {
    if (count != 2 || !apiMode_Shared_start()) return 1;
    ApiRootNodeGraph* scene = ApiRootNodeGraph::create(kVersion);
    ApiNode* slot = ApiNode::create(NodeType::materialInput, scene, true);
    slot->setName("Material");
    ApiNode* group = ApiNode::create(NodeType::geometryGroup, scene, true);
    group->set(Attribute::inputCount, 2, true);
    group->connectToIx(0, makeBall(scene, slot));
    group->connectToIx(1, makeFloor(scene));

    ApiNode* target = ApiNode::create(NodeType::renderTarget, scene, true);
    target->connectTo(Pin::mainGeometry, group);
    target->createInternal(Pin::kernel, NodeType::pathTracingKernel);
    ApiNode* sky = target->createInternal(Pin::environment, NodeType::textureEnvironment);
    sky->createInternal(Pin::texture, NodeType::floatTexture)->set(Attribute::value, 0.7F, true);
    ApiNode* camera = target->createInternal(Pin::camera, NodeType::thinLensCamera);
    camera->setPinValue(Pin::position, Float3{0, 1.2F, 5});
    camera->setPinValue(Pin::target, Float3{0, 0, 0});
    ApiNode* output = ApiNode::create(NodeType::renderTargetOutput, scene, true);
    output->setName("Render target");
    output->connectTo(Pin::input, target);

    const bool written = scene->exportToFile(arguments[1], true);
    if (!written) std::fprintf(stderr, "%s cannot be written.\n", arguments[1]);
    apiMode_Shared_exit();
    return written ? 0 : 1;
}
