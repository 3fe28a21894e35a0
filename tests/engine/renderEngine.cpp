// From nodes to a picture, the way callers of the engine go.

#include "startedEngine.h"
#include "tests/support/enginePicture.h"

using namespace Lumora;

namespace {

struct EngineImageThreads : StartedEngine {
    EngineImageThreads() {
        target = make(NodeType::renderTarget);
        ApiNode* film = target->inputNode(Pin::filmSettings);
        film->setPinValue(Pin::resolution, Int2{16, 16}, true);
        ApiNode* kernel = target->createInternal(Pin::kernel, NodeType::pathTracingKernel, true, true);
        kernel->setPinValue(Pin::maxSamples, 16, true);
        group = make(NodeType::geometryGroup);
        target->connectTo(Pin::mainGeometry, group);
        ApiNode* surroundings = make(NodeType::textureEnvironment);
        surroundings->createInternal(Pin::texture, NodeType::rgbSpectrum, true, true)
            ->set(Attribute::value, Float3{1, 1, 1}, true);
        target->connectTo(Pin::environment, surroundings);
        ApiNode* camera = target->inputNode(Pin::camera);
        camera->inputNode(Pin::position)->set(Attribute::value, Float3{0, 0, 5}, true);
        camera->inputNode(Pin::target)->set(Attribute::value, Float3{0, 0, 0}, true);
        camera->setPinValue(Pin::fieldOfView, 30.F, true);
    }

    // A square of one color that faces the camera, placed by a scatter node.
    void addSquare(Float3 color, float x) {
        ApiNode* mesh = make(NodeType::mesh);
        const std::vector<Float3> points{{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
        mesh->set(Attribute::points, points, false);
        mesh->set(Attribute::pointIndices, std::vector<std::int32_t>{0, 1, 2, 3}, false);
        mesh->set(Attribute::verticesPerPolygon, std::vector<std::int32_t>{4}, false);
        mesh->set(Attribute::materialNames, std::vector<std::string>{"slot"}, false);
        mesh->evaluate();
        ApiNode* material = make(NodeType::diffuseMaterial);
        material->createInternal(Pin::diffuse, NodeType::rgbSpectrum, true, true)->set(Attribute::value, color, true);
        mesh->connectToIx(mesh->staticPinCount(), material);
        ApiNode* placement = make(NodeType::placement);
        placement->connectTo(Pin::geometry, mesh);
        Matrix m;
        m[3] = x;
        placement->set(Attribute::transforms, std::vector<Matrix>{m}, true);
        group->set(Attribute::inputCount, ++squares, true);
        group->connectToIx(squares - 1, placement);
    }

    ApiNode *target = nullptr, *group = nullptr;
    std::int32_t squares = 0;
};

TEST_F(EngineImageThreads, ShowsWhatTheNodesSay) {
    addSquare({0.8F, 0.1F, 0.1F}, -1);
    addSquare({0.1F, 0.1F, 0.8F}, 1);
    const EnginePicture picture = renderPicture(target, [](const auto& done) { return waitFor(done); });
    const Float3 left = picture.at(3, 8), right = picture.at(12, 8);
    EXPECT_NEAR(left.x, 0.8, 0.02);
    EXPECT_NEAR(left.z, 0.1, 0.02);
    EXPECT_NEAR(right.x, 0.1, 0.02);
    EXPECT_NEAR(right.z, 0.8, 0.02);
    EXPECT_NEAR(picture.at(0, 0).x, 1, 0.01); // the surroundings
}

TEST_F(EngineImageThreads, KeepsNoImagesOfASceneThatAnotherReplaced) {
    for (const std::uint8_t grey : {50, 200}) {
        ApiNode* scene = make(NodeType::renderTarget);
        scene->inputNode(Pin::filmSettings)->setPinValue(Pin::resolution, Int2{16, 16}, true);
        scene->createInternal(Pin::kernel, NodeType::pathTracingKernel, true, true)
            ->setPinValue(Pin::maxSamples, 4, true);
        ApiNode* image = scene->createInternal(Pin::environment, NodeType::textureEnvironment, true, true)
                             ->createInternal(Pin::texture, NodeType::imageTexture, true, true);
        image->set(Attribute::pixelSize, Int2{1, 1}, false);
        image->set(Attribute::pixelData, std::vector<std::uint8_t>{grey, grey, grey, 255}, true);
        renderPicture(scene, [](const auto& done) { return waitFor(done); });
        EXPECT_EQ(ApiRenderEngine::getTexturesStatistics().rgb32, 1U);
    }
}

} // namespace
