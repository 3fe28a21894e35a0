// Helpers around the engine's nodes.
#include "core/engine/engineGraph.h"
#include "core/engine/renderRegion.h"
#include "core/objects/objectSettings.h"
#include "scene/geometry/geometryNodes.h"
#include "scene/geometry/objectLayer.h"

#include "tests/support/host.h"

namespace {

using namespace Lumora;

class EngineHelpersTest : public HostTest {
protected:
    void SetUp() override { ASSERT_TRUE(apiMode_Shared_start()); }
    void TearDown() override { apiMode_Shared_exit(); }

    static ApiNodeGraph* root() { return ApiProjectManager::rootNodeGraph(); }
    static ApiNode* make(NodeType type, ApiNodeGraph* graph = root()) { return ApiNode::create(type, graph, true); }
};

TEST_F(EngineHelpersTest, ItemsAreFoundInTheirGraphs) {
    ApiNodeGraph* inner = ApiNodeGraph::create(graphType::standard, root());
    ApiNode *outside = make(NodeType::mesh), *inside = make(NodeType::objectLayer, inner);
    EXPECT_EQ(findFirstNodeOfType(root(), NodeType::mesh), outside);
    EXPECT_EQ(findFirstNodeOfType(root(), NodeType::objectLayer), nullptr);
    EXPECT_TRUE(isNodeOfTypeInGraph(nullptr, outside, NodeType::mesh));
    EXPECT_FALSE(isNodeOfTypeInGraph(nullptr, inside, NodeType::objectLayer));
    EXPECT_FALSE(isNodeOfTypeInGraph(nullptr, nullptr, NodeType::mesh));
    EXPECT_TRUE(isItemInGraph(nullptr, inside));
    EXPECT_FALSE(isItemInGraph(inner, outside));
    EXPECT_FALSE(isItemInGraph(nullptr, nullptr));

    ApiItemArray items;
    getRootGraphItems(items);
    getRootGraphItems(items); // replaces what the list held
    EXPECT_EQ(itemArraySize(items), 2);
    EXPECT_EQ(itemArrayFind(items, inside), nullptr);
    outside->destroy();
    EXPECT_FALSE(isItemInGraph(nullptr, outside));
}

TEST_F(EngineHelpersTest, GeometryTrees) {
    ApiNode *group = make(NodeType::geometryGroup), *map = make(NodeType::objectLayerMap),
            *placement = make(NodeType::placement);
    ApiNode *first = make(NodeType::mesh), *second = make(NodeType::mesh), *third = make(NodeType::mesh);
    group->set(Attribute::inputCount, 3, true);
    group->connectToIx(0, first);
    group->connectToIx(1, map);
    group->connectToIx(2, placement);
    map->connectTo(Pin::geometry, second);
    placement->connectTo(Pin::geometry, third);
    std::vector<ApiNode*> meshes;
    collectGeometryNodes(group, meshes);
    EXPECT_EQ(meshes, (std::vector<ApiNode*>{first, second, third}));

    destroyGeometryTree(group, true);
    ApiItemArray items;
    getRootGraphItems(items);
    ASSERT_EQ(itemArraySize(items), 1);
    EXPECT_EQ(items.get(0), map);
}

TEST_F(EngineHelpersTest, FilmRegion) {
    Bool on = true;
    Int2 start{5, 5}, end{6, 6};
    UInt32 value = 9;
    getFilmRegion(on, start, end, value); // no render target
    EXPECT_EQ(start, (Int2{5, 5}));

    ApiNode* target = make(NodeType::renderTarget);
    ApiRenderEngine::setRenderTargetNode(target);
    ApiNode* film = target->connectedNode(Pin::filmSettings);
    ASSERT_TRUE(film);
    setFilmRegion(true, {10, 20}, {110, 220}, 0);
    EXPECT_EQ(film->getPinInt2(Pin(312)), (Int2{10, 20}));
    EXPECT_EQ(film->getPinInt2(Pin(313)), (Int2{100, 200}));
    getFilmRegion(on, start, end, value);
    EXPECT_TRUE(on);
    EXPECT_EQ(end, (Int2{110, 220}));
    setFilmRegion(false, {10, 20}, {110, 220}, 0);
    getFilmRegion(on, start, end, value);
    EXPECT_FALSE(on);
    EXPECT_EQ(film->getPinInt2(Pin(313)), (Int2{65536, 65536}));
}

TEST_F(EngineHelpersTest, ObjectLayerFollowsTheSettings) {
    ObjectSettings settings;
    settings.visibility = 0.25;
    settings.shadowVisible = false;
    settings.customAov = 4096;
    settings.layerColor = {0.5, 1, 0};
    settings.lightPassMask = 5;
    ApiNode* map = make(NodeType::objectLayerMap);
    EXPECT_TRUE(updateObjectLayer(map, settings));
    const ApiNode* layer = map->connectedNodeIx(1);
    ASSERT_TRUE(layer);
    EXPECT_EQ(layer->getPinFloat(Pin(58)), 0.25F);
    EXPECT_TRUE(layer->getPinBool(Pin(21)));
    EXPECT_FALSE(layer->getPinBool(Pin(213)));
    EXPECT_EQ(layer->getPinInt(Pin(632)), 4096);
    EXPECT_EQ(layer->getPinInt(Pin(433)), 5);
    EXPECT_EQ(layer->connectedNode(Pin(297))->getFloat3(Attribute(185)), (Float3{127.5F, 255, 0}));
    EXPECT_FALSE(updateObjectLayer(map, settings)); // nothing differs
    EXPECT_FALSE(updateObjectLayer(make(NodeType::mesh), settings));
    EXPECT_FALSE(applyObjectLayerPins(nullptr, settings));
}

} // namespace
