// Many callers at once.

#include "startedEngine.h"

#include <atomic>
#include <random>

namespace Lumora {
namespace {

// Renders a tiny scene while tests edit it from ten threads, swap the image callback or change the
// tone mapping. SetUp builds the scene, and its callback raises images for each picture, which
// tests compare before and after a change. Edits reach the renderer through
// ApiChangeManager::update; caughtUp then tells whether the pictures reflect them.
class EngineThreads : public StartedEngine {
protected:
    // Static because the callback is a plain function without captures, and atomic because tests
    // poll it while the callback raises it.
    static std::atomic<int> images;
    void SetUp() override {
        images = 0;
        // A triangle before the camera, so that a picture is made.
        ApiNode* mesh = make(NodeType::mesh);
        // Only the last of these sets asks for evaluation, so the mesh is evaluated once with its
        // data complete. It must come before connectToIx: input 0 exists because there is one
        // material name.
        mesh->set(Attribute::points, std::vector<Float3>{{-5, -5, -3}, {5, -5, -3}, {0, 5, -3}}, false);
        mesh->set(Attribute::pointIndices, std::vector<std::int32_t>{0, 1, 2}, false);
        mesh->set(Attribute::verticesPerPolygon, std::vector<std::int32_t>{3}, false);
        mesh->set(Attribute::materialIndices, std::vector<std::int32_t>{0}, false);
        mesh->set(Attribute::materialNames, std::vector<std::string>{"m"}, true);
        material = make(NodeType::diffuseMaterial);
        mesh->connectToIx(0, material);
        target = make(NodeType::renderTarget);
        target->connectTo(Pin::mainGeometry, mesh);
        target->connectedNode(Pin::filmSettings)->setPinValue(Pin::resolution, Int2{32, 16});
        target->createInternal(Pin::kernel, NodeType::directLightingKernel)->setPinValue(Pin::maxSamples, 8);
        // Registered before the target is set and the changes are sent, so that the first picture
        // is counted too.
        ApiRenderEngine::setOnNewImageCallback([](const ApiRenderImages&, void*) { images++; }, nullptr);
        ApiRenderEngine::setRenderTargetNode(target);
        ApiChangeManager::update();
    }
    // Compares the change level of the newest picture with that of the scene; a picture of an
    // older scene has a lower level.
    static bool caughtUp() {
        return ApiRenderEngine::getRenderImageChangeLevel() >= ApiRenderEngine::getCurrentChangeLevel();
    }

    ApiNode *target = nullptr, *material = nullptr;
};
std::atomic<int> EngineThreads::images;

TEST_F(EngineThreads, TenWorkersEditWhileTheSceneRenders) {
    std::atomic<bool> stop = false;
    std::atomic<std::uint64_t> edits = 0;
    ApiNode *shared = make(NodeType::noiseTexture), *mesh = make(NodeType::mesh);
    // Each worker has its own seed, graph and list of nodes. The workers meet in root, material,
    // shared and mesh, which they all edit without a lock of their own.
    const auto work = [&](unsigned seed) {
        std::mt19937 random(seed);
        ApiNodeGraph* graph = ApiNodeGraph::create(graphType::standard, root);
        std::vector<ApiNode*> nodes;
        const auto any = [&] { return nodes[random() % nodes.size()]; };
        while (!stop) {
            edits++;
            // Keeps the list at 20 nodes whenever the switch is reached, so any() never takes a
            // remainder by zero. A removal leaves 19, and the next turn fills the gap.
            if (nodes.size() < 20) {
                // About one node in four goes into root instead of the worker's graph, and about
                // half are made without being configured.
                nodes.push_back(ApiNode::create(NodeType::mixTexture, random() % 4 ? graph : root, random() % 2));
                continue;
            }
            switch (random() % 10) {
            case 0:
                // Both calls may pick the same node, and repeated connections may close a loop, so
                // the engine has to cope with cycles here.
                any()->connectTo(Pin::texture1, any());
                break;
            case 1:
                any()->connectTo(Pin::texture2, random() % 3 ? shared : nullptr);
                break;
            case 2:
                any()->createInternal(Pin::amount, NodeType::floatTexture);
                break;
            case 3:
                any()->setPinValue(Pin::amount, float(random() % 100));
                break;
            case 4:
                // All workers compete for this one pin. Whichever node wins is destroyed in the
                // end, which must leave the pin empty.
                material->connectTo(Pin::diffuse, any());
                break;
            case 5: {
                ApiItemArray items;
                any()->collectItemTree(items);
                // Mixes feed one another, so a tree can become large; the limit of 50 items bounds
                // the work of one copy.
                if (items.size() < 50) graph->copyItemTree(items.get(0))->destroy();
                break;
            }
            case 6: {
                ApiItemArray items;
                graph->getOwnedItems(items);
                for (ApiItem* item : items) item->setName("busy");
                break;
            }
            case 7: // inputs come and go with the names
                mesh->set(Attribute::materialNames, std::vector<std::string>(random() % 5, "m"), random() % 2);
                // The index may lie past the last input: with two names and an offset of 4 there
                // is no such input. Another worker may also change the names between the two
                // calls.
                mesh->connectToIx(mesh->staticPinCount() + std::int32_t(random() % 5), any());
                break;
            // Takes 8 and 9, so about two turns in ten destroy a node. The pointer must leave the
            // list as well, or any() would hand out a destroyed node.
            default: {
                const std::size_t i = random() % nodes.size();
                nodes[i]->destroy();
                nodes.erase(nodes.begin() + std::ptrdiff_t(i));
            }
            }
        }
        graph->destroy();
        // Needed for the nodes made in root, which do not go with the graph.
        for (ApiNode* node : nodes) node->destroy();
    };
    std::vector<std::thread> workers;
    for (unsigned i = 0; i < 10; i++) workers.emplace_back(work, i);
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(1500);
    // Ends only when both conditions are met: at least 1000 edits and 1.5 seconds. A slow machine
    // therefore runs longer rather than testing less.
    while (edits < 1000 || std::chrono::steady_clock::now() < end) {
        ApiChangeManager::update();
        ApiRenderEngine::getRenderResultStatistics();
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    stop = true;
    for (std::thread& worker : workers) worker.join();

    // What is left is what was there before.
    ApiNodeArray nodes;
    root->findNodes(NodeType::anyType, nodes, true);
    // Three nodes from SetUp, plus shared and the mesh of this test. Nodes inside the target, such
    // as its kernel, are not among them.
    EXPECT_EQ(nodes.size(), 5U);
    EXPECT_FALSE(material->connectedNode(Pin::diffuse));
    ApiChangeManager::update();
    // Must come before the wait for finished, which could otherwise be answered by the render of
    // an earlier scene.
    EXPECT_TRUE(waitFor(caughtUp));
    EXPECT_TRUE(waitFor([] { return ApiRenderEngine::getRenderResultStatistics().state == resultState::finished; }));
    EXPECT_GT(images, 0);
}

// Removing the callback must wait for a call in progress. If it returned earlier, that call could
// read registered as false and raise late.
TEST_F(EngineThreads, NoCallbackComesAfterItsRemoval) {
    for (int i = 0; i < 50; i++) {
        static std::atomic<bool> registered;
        static std::atomic<int> late;
        late = 0;
        registered = true;
        ApiRenderEngine::setOnNewImageCallback(
            [](const ApiRenderImages&, void*) {
                ApiRenderEngine::getRenderResultStatistics(); // the module asks from inside
                ApiRenderEngine::getDeviceCount();
                late += !registered;
            },
            nullptr);
        // New tone mapping brings a new picture, so a callback is likely to be under way when the
        // next line removes it.
        ApiRenderEngine::setAsyncTonemapParams(bufferType::floats, false, namedColorSpace::sRgb, 0);
        ApiRenderEngine::setOnNewImageCallback(nullptr, nullptr);
        registered = false;
        EXPECT_EQ(late, 0);
    }
}

TEST_F(EngineThreads, ToneMappingTakesEffectWithoutRendering) {
    // Once the render has finished, a further picture can only come from the change of tone
    // mapping.
    ASSERT_TRUE(waitFor([] { return ApiRenderEngine::getRenderResultStatistics().state == resultState::finished; }));
    for (const std::int32_t type : {bufferType::floats, bufferType::bytes}) {
        // Read before the change; read after it, a quick picture would already be counted and the
        // wait would fail.
        const int before = images;
        ApiRenderEngine::setAsyncTonemapParams(type, false, namedColorSpace::sRgb, premultipliedAlpha::none);
        EXPECT_EQ(ApiRenderEngine::asyncTonemapBufferType(), type);
        EXPECT_TRUE(waitFor([&] { return images > before; }));
        ApiRenderImages result;
        ASSERT_TRUE(ApiRenderEngine::grabRenderResult(result));
        EXPECT_EQ(result[0].type, type == bufferType::floats ? imageType::rgbaFloats : imageType::rgbaBytes);
        EXPECT_EQ(result[0].width, 32U);
        EXPECT_TRUE(result[0].pixels);
        ApiRenderEngine::releaseRenderResult();
        ApiRenderEngine::freeRenderImages(result);
        EXPECT_EQ(result.count, 0U);
    }
    for (const auto& [format, name] : {std::pair{saveFormat::png8, "a.png"}, {saveFormat::exr16, "b.exr"}})
        EXPECT_TRUE(ApiRenderEngine::saveImage(renderPass::beauty, file(name).c_str(), format, namedColorSpace::sRgb, 0,
                                               exrCompression::dwaa, 45));
    // The same pass twice under two names. The dot matters because OpenEXR uses it to part layer
    // names from channel names.
    const RenderPassExport passes[] = {{renderPass::beauty, "Beauty"}, {renderPass::beauty, "Copy.2"}};
    EXPECT_TRUE(ApiRenderEngine::saveRenderPassesMultiExr(file("c.exr").c_str(), passes, 2, true,
                                                          namedColorSpace::linearSRgb, false, exrCompression::zip, 45));
    ImageInfo info;
    EXPECT_TRUE(info.initFromFile(file("c.exr").c_str()));
    // A pass that does not exist must be refused without leaving a file behind.
    EXPECT_FALSE(
        ApiRenderEngine::saveImage(12345, file("d.png").c_str(), saveFormat::png8, namedColorSpace::sRgb, 0, 4, 0));
    EXPECT_FALSE(std::filesystem::exists(file("d.png")));
}

} // namespace
} // namespace Lumora
