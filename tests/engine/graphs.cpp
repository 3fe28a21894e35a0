// Graphs, copies, and change levels.

#include "startedEngine.h"

#include <unordered_set>

namespace Lumora {
namespace {

// Checks graphs as containers: what they own and in which order, how nodes are searched, how trees
// are copied, and how writes lead to a new change level. Nodes come either from the graph, which
// then owns them, or from a pin, which makes them internal, and the tests keep checking that
// difference. Writes take effect on the level when the change manager updates, which is why the
// level is read through a helper that updates first.
class Graphs : public StartedEngine {
protected:
    // Reading the level without the update would give the old number, as pending writes do not
    // move it.
    static std::uint64_t levelAfterUpdate() {
        ApiChangeManager::update();
        return ApiRenderEngine::getCurrentChangeLevel();
    }
};

TEST_F(Graphs, ListsHoldWhatLivesInOrder) {
    ApiNodeGraph* graph = ApiNodeGraph::create(graphType::standard, root);
    std::vector<ApiItem*> expected;
    // Nodes 0 to 499 and a nested graph at 500. Items whose index divides by 4 survive, so 126
    // remain, and the nested graph is one of them.
    for (int i = 0; i < 500; i++) expected.push_back(ApiNode::create(NodeType::checksMixTexture, graph, true));
    expected.push_back(ApiNodeGraph::create(graphType::standard, graph));
    for (std::size_t i = 0; i < expected.size(); i++)
        if (i % 4) expected[i]->destroy();
    // Runs from the back so that an erase does not shift the indexes still to be visited.
    for (std::size_t i = expected.size(); i-- > 0;)
        if (i % 4) expected.erase(expected.begin() + std::ptrdiff_t(i));

    ApiItemArray items;
    graph->getOwnedItems(items);
    EXPECT_EQ(std::vector<ApiItem*>(items.begin(), items.end()), expected);
    EXPECT_EQ(items.get(3), expected[3]);
    // An index past the end gives null, and an item that is not in the list has index -1.
    EXPECT_FALSE(items.get(100000));
    EXPECT_EQ(items.indexOf(root), -1);

    graph->destroy();
    // Pointers to destroyed items may still be asked; they answer that they are neither node nor
    // graph. The nested graph goes along with its owner.
    for (ApiItem* item : expected) EXPECT_FALSE(item->toNode() || item->isGraph());
    ApiNodeArray nodes;
    root->findNodes(NodeType::anyType, nodes, true);
    EXPECT_EQ(nodes.size(), 0U);
}

// The three places a search has to tell apart are the graph itself, a graph inside it, and a pin
// that holds an internal node.
TEST_F(Graphs, SearchesFindNodesByTypeNameAndOutput) {
    ApiNodeGraph* inner = ApiNodeGraph::create(graphType::standard, root);
    ApiNode* deep = ApiNode::create(NodeType::diffuseMaterial, inner, true);
    ApiNode* target = make(NodeType::renderTarget);
    ApiNode* kernel = target->createInternal(Pin::kernel, NodeType::pathTracingKernel);
    ApiNode* output = make(NodeType::materialOutput);
    deep->setName("steel");
    output->setName("steel");

    ApiNodeArray nodes;
    root->findNodes(NodeType::diffuseMaterial, nodes, false);
    EXPECT_EQ(nodes.size(), 0U);
    root->findNodes(NodeType::diffuseMaterial, nodes, true);
    ASSERT_EQ(nodes.size(), 1U);
    EXPECT_EQ(nodes.get(0), deep);
    // The kernel is owned by a pin of the target and not by the graph, yet this search finds it.
    EXPECT_EQ(root->findFirstNode(NodeType::pathTracingKernel), kernel);
    EXPECT_EQ(root->findFirstOutputNode(PinType::material), output);
    // An output node exists, but for materials, so asking for geometry gives null.
    EXPECT_FALSE(root->findFirstOutputNode(PinType::geometry));
    ApiItemArray items;
    root->findItemsByName("steel", items, false);
    EXPECT_EQ(items.size(), 1U);
    // The array is filled anew: added to the one hit of the previous search, the two hits would
    // make three.
    root->findItemsByName("steel", items, true);
    EXPECT_EQ(items.size(), 2U);
}

// Copies a diamond, one noise node on two pins of a mix, into another root graph. A copier that
// follows pins without remembering what it has copied would make two noise nodes.
TEST_F(Graphs, CopiesCarryEverythingButThePluginValue) {
    ApiNodeGraph* graph = ApiNodeGraph::create(graphType::standard, root);
    ApiNode* shared = ApiNode::create(NodeType::noiseTexture, graph, true);
    ApiNode* mix = ApiNode::create(NodeType::mixTexture, graph, true);
    mix->connectTo(Pin::texture1, shared);
    mix->connectTo(Pin::texture2, shared);
    mix->setPinValue(Pin::amount, 0.25F);
    shared->setPinValue(Pin::octaves, 7);
    shared->setName("noise");
    // The number and the string are set together because they part ways: the string is copied,
    // while the number is 0 in the copy.
    shared->setPluginData(5);
    shared->setPluginDataStr("box 1 2 3");

    ApiRootNodeGraph* other = ApiRootNodeGraph::create(kVersion);
    ApiNode* copy = other->copyItemTree(mix)->toNode();
    ASSERT_TRUE(copy);
    ApiNode* noise = copy->connectedNode(Pin::texture1);
    EXPECT_NE(noise, shared);
    EXPECT_EQ(noise, copy->connectedNode(Pin::texture2)); // still one node
    EXPECT_EQ(noise->graphOwner(), other);
    EXPECT_EQ(copy->getPinFloat(Pin::amount), 0.25F);
    // The amount came from a value on a pin, so its node is internal, and it has to stay internal
    // in the copy.
    EXPECT_FALSE(copy->connectedNode(Pin::amount)->graphOwned());
    EXPECT_EQ(noise->getPinInt(Pin::octaves), 7);
    EXPECT_EQ(noise->name(), "noise");
    EXPECT_EQ(noise->pluginDataStr(), "box 1 2 3");
    EXPECT_EQ(noise->pluginData(), 0U);

    ApiNodeGraph* whole = other->copyItemTree(graph)->toGraph();
    ASSERT_TRUE(whole);
    ApiItemArray items;
    whole->getOwnedItems(items);
    // The two textures alone are counted; the node behind the amount belongs to its pin. They come
    // in the order of creation, with the noise first.
    ASSERT_EQ(items.size(), 2U);
    EXPECT_EQ(items.get(0)->toNode()->type(), NodeType::noiseTexture);

    // An internal node's copy is a node of the graph; a copy outlives its source.
    EXPECT_TRUE(other->copyItemTree(mix->connectedNode(Pin::amount))->graphOwned());
    // The source goes while the copy lives on, so the copy must not share nodes with it.
    graph->destroy();
    EXPECT_EQ(noise->getPinInt(Pin::octaves), 7);

    ApiProjectManager::resetProject();
    EXPECT_EQ(copy->type(), NodeType::mixTexture); // graphs outside the project live on
    other->destroy();
    // Destroying the other root takes the nodes copied into it along.
    EXPECT_FALSE(copy->toNode());
}

// Builds two loops, mix with shared and mix with circle, so a collector that does not mark visited
// items would not come to an end.
TEST_F(Graphs, TreesHoldEachItemOnce) {
    ApiNode* shared = make(NodeType::floatTexture);
    ApiNode* mix = make(NodeType::mixTexture);
    mix->connectTo(Pin::texture1, shared);
    mix->connectTo(Pin::texture2, shared);
    shared->connectTo(Pin::texture1, mix);
    ApiNode* circle = make(NodeType::addTexture);
    circle->connectTo(Pin::texture1, mix);
    mix->connectTo(Pin::amount, circle);
    ApiItemArray items;
    mix->collectItemTree(items);
    // A set drops duplicates, so equal sizes prove that no item was listed twice.
    EXPECT_EQ(std::unordered_set<ApiItem*>(items.begin(), items.end()).size(), items.size());
    EXPECT_EQ(items.get(0), mix);
    EXPECT_TRUE(items.contains(shared) && items.contains(circle));

    ApiNode* free = make(NodeType::checksMixTexture);
    ApiNode* target = make(NodeType::renderTarget);
    // The lone texture goes. The render target stays although nothing is connected to it, and so
    // does the mix, which hangs in the loops.
    root->deleteUnconnectedItems();
    EXPECT_FALSE(free->toNode());
    EXPECT_TRUE(target->toNode() && mix->toNode());
}

TEST_F(Graphs, OnlyChangesRaiseTheLevel) {
    ApiNode* target = make(NodeType::renderTarget);
    ApiNode* mesh = make(NodeType::mesh);
    ApiNode* texture = make(NodeType::checksMixTexture);
    const std::vector<Float3> points(1000, Float3{1, 2, 3});
    const std::vector<std::int32_t> indices(3000, 7);
    // The same writes are run twice, first as real changes and then as repeats. It has to stay
    // free of values that differ between the calls.
    const auto writeAll = [&] {
        mesh->set(Attribute::points, points, false);
        mesh->set(Attribute::pointIndices, indices, false);
        mesh->set(Attribute::materialNames, std::vector<std::string>{"a", "b"}, false);
        // The names were set without evaluating, so the pins for a and b do not exist before this.
        // Connecting to index 1 relies on it.
        mesh->evaluate();
        mesh->connectToIx(1, texture);
        mesh->setName("mesh");
        target->connectTo(Pin::mainGeometry, mesh);
        target->connectedNode(Pin::filmSettings)->setPinValue(Pin::resolution, Int2{64, 32});
        target->connectedNode(Pin::camera)->setPinValue(Pin::position, Float3{1, 2, 3});
    };
    const std::uint64_t before = levelAfterUpdate();
    writeAll();
    // The level does not move until the next update, however many writes are waiting.
    EXPECT_EQ(ApiRenderEngine::getCurrentChangeLevel(), before);
    const std::uint64_t after = levelAfterUpdate();
    EXPECT_GT(after, before);
    // All values are the same as before, including the large arrays, so the following update must
    // leave the level alone. Otherwise unchanged scenes would be rendered again.
    writeAll();
    EXPECT_EQ(levelAfterUpdate(), after);
    // A single component differs, 4 instead of 3, and that is enough.
    target->connectedNode(Pin::camera)->setPinValue(Pin::position, Float3{1, 2, 4});
    EXPECT_GT(levelAfterUpdate(), after);
    // Rendering runs beside this thread, so the image reaches the new level some time later and
    // has to be waited for.
    EXPECT_TRUE(waitFor(
        [] { return ApiRenderEngine::getRenderImageChangeLevel() >= ApiRenderEngine::getCurrentChangeLevel(); }));
}

TEST_F(Graphs, RenderTargetsAreCheckedAndForgotten) {
    ApiNode* target = make(NodeType::renderTarget);
    // A node of another type is refused. Null is accepted and means that there is no target.
    EXPECT_FALSE(ApiRenderEngine::setRenderTargetNode(make(NodeType::mesh)));
    EXPECT_TRUE(ApiRenderEngine::setRenderTargetNode(target));
    EXPECT_EQ(ApiRenderEngine::getRenderTargetNode(), target);
    target->destroy();
    // The engine must drop a destroyed target on its own; nobody told it to let go.
    EXPECT_FALSE(ApiRenderEngine::getRenderTargetNode());
    EXPECT_TRUE(ApiRenderEngine::setRenderTargetNode(nullptr));
}

TEST_F(Graphs, WritesAreRecorded) {
    ApiNode* node = make(NodeType::diffuseMaterial);
    Testing::recordWrites(true);
    // The counters may already hold earlier writes, so the checks use differences.
    const auto before = Testing::writeCounts();
    node->setPinValue(Pin::smooth, true);
    node->setPinValue(Pin::smooth, true);
    node->connectTo(Pin::diffuse, nullptr);
    node->createInternal(Pin::diffuse, NodeType::rgbSpectrum)->set(Attribute::value, Float3{1, 1, 1}, true);
    node->evaluate();
    const auto after = Testing::writeCounts();
    EXPECT_EQ(after.setPinValue - before.setPinValue, 2U);
    // Two pin values, one connect, one internal node, one attribute and one evaluate make six. The
    // attribute write evaluates as well but counts once.
    EXPECT_EQ(after.all() - before.all(), 6U);
    const std::vector<Testing::Write> writes = Testing::recordedWrites();
    ASSERT_EQ(writes.size(), 6U);
    EXPECT_EQ(writes[1].id, std::int32_t(Pin::smooth));
    // Repeating a value and connecting nothing to an empty pin are recorded, but not as changes.
    // Entries 3 and 4 are the new internal node and its value.
    EXPECT_FALSE(writes[1].changed || writes[2].changed);
    EXPECT_TRUE(writes[3].changed && writes[4].changed);
}

} // namespace
} // namespace Lumora
