// Host meshes as the engine gets them: order, handedness, coordinates, material slots, vertex data.
#include "materials/matManager.h"
#include "scene/geometry/meshCollector.h"
#include "scene/geometry/meshData.h"
#include "tests/support/engine.h"

#include <cmath>

using Lumora::ApiNode, Lumora::Attribute, Lumora::Float3;

namespace {

class Meshes : public EngineTest {
protected:
    void SetUp() override {
        EngineTest::SetUp();
        document = BaseDocument::Alloc();
    }
    void TearDown() override { BaseDocument::Free(document); }

    // A quad and a triangle that share an edge, in the plane z = 1.
    PolygonObject* addMesh() {
        PolygonObject* mesh = PolygonObject::Alloc(5, 2);
        const Vector points[] = {{0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}, {2, 0, 1}};
        std::copy(std::begin(points), std::end(points), mesh->GetPointsW());
        mesh->GetPolygonsW()[0] = {0, 1, 2, 3};
        mesh->GetPolygonsW()[1] = {1, 4, 2};
        document->InsertObject(mesh);
        return mesh;
    }

    static ObjectSettings recordOf(BaseObject* object) {
        ObjectSettings record;
        record.object = object;
        record.globalMatrix = object->GetMg();
        readObjectTagSettings(object, record);
        return record;
    }

    static ApiNode* build(BaseObject* object, Float32 scale = 1) {
        const ObjectSettings record = recordOf(object);
        MeshCollector collector;
        ApiNode* node = collector.createMeshNode(record, false, scale);
        if (node) collector.setNodeAttributes(record);
        return node;
    }

    BaseDocument* document = nullptr;
};

using Ints = std::vector<Int32>;

} // namespace

TEST_F(Meshes, CornersPointsAndNormalsHaveTheEnginesOrder) {
    const ApiNode* node = build(addMesh(), 0.01F);
    ASSERT_NE(node, nullptr);
    EXPECT_EQ(node->getIntArray(Attribute::verticesPerPolygon), (Ints{4, 3}));
    EXPECT_EQ(node->getIntArray(Attribute::pointIndices), (Ints{3, 2, 1, 0, 2, 4, 1}));
    EXPECT_EQ(node->getIntArray(Attribute::normalIndices), (Ints{0, 1, 2, 3, 4, 5, 6}));
    EXPECT_EQ(node->getIntArray(Attribute::uvwIndices), (Ints{3, 2, 1, 0, 6, 5, 4}));
    EXPECT_EQ(node->getFloat3Array(Attribute::points)[4], (Float3{0.02F, 0, -0.01F}));
    for (const Float3& normal : node->getFloat3Array(Attribute::normals)) EXPECT_NEAR(std::abs(normal.z), 1, 1e-6);
}

TEST_F(Meshes, TextureTagsGiveSlotsAndCoordinates) {
    PolygonObject* mesh = addMesh();
    auto* uvw = UVWTag::Alloc(2);
    uvw->Set(0, {{0, 0.25, 0}, {1, 0.75, 0}, {1, 1, 0}, {0, 1, 0}});
    mesh->InsertTag(uvw);
    auto* selection = SelectionTag::Alloc();
    selection->SetName("part");
    selection->GetSelectionW().Select(1, 1);
    mesh->InsertTag(selection);

    const auto texture = [&](const char* selected) {
        BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
        document->InsertMaterial(material);
        auto* tag = static_cast<TextureTag*>(mesh->MakeTag(tagType::texture, mesh->GetLastTag()));
        tag->SetMaterial(material);
        tag->SetParameter(textureTagParam::projection, Int32(textureProjection::uvw), 0);
        tag->SetParameter(textureTagParam::selection, String(selected), 0);
        return tag;
    };
    BaseTag* whole = texture("");
    texture("part");
    whole->SetParameter(textureTagParam::tilesY, 2.0, 0);
    whole->SetParameter(textureTagParam::offsetY, 0.25, 0);

    const ApiNode* node = build(mesh);
    ASSERT_NE(node, nullptr);
    EXPECT_EQ(node->getIntArray(Attribute::materialIndices), (Ints{1, 2}));
    EXPECT_EQ(node->getStringArray(Attribute::materialNames), (std::vector<std::string>{"default", "mat0", "mat1"}));
    const std::vector<Float3> uvws = node->getFloat3Array(Attribute::uvws);
    EXPECT_FLOAT_EQ(uvws[3].y, 1); // v 0.25 of corner a, which comes last
    EXPECT_FLOAT_EQ(uvws[2].y, 0);
}

TEST_F(Meshes, VertexMapsBecomeCornerValues) {
    PolygonObject* mesh = addMesh();
    for (Int32 i = 0; i < 5; ++i) {
        auto* map = VertexMapTag::Alloc(5);
        map->SetName("weight");
        map->GetDataW()[4] = Float32(i + 1);
        mesh->InsertTag(map, mesh->GetLastTag());
    }
    const ApiNode* node = build(mesh);
    ASSERT_NE(node, nullptr);
    EXPECT_EQ(node->getString(Attribute::floatAttribute1Name), "weight");
    EXPECT_EQ(node->getString(Attribute::floatAttribute4Name), "weight_3");
    EXPECT_EQ(node->getFloatArray(Attribute::floatAttribute2Values), (std::vector<Float32>{0, 0, 0, 0, 0, 2, 0}));
}

TEST_F(Meshes, BrokenObjectsAreLeftOutAndSoundOnesStay) {
    const AutoFree<BaseObject> group(BaseObject::Alloc(objectType::null));
    EXPECT_EQ(build(group.get()), nullptr);
    PolygonObject* flat = addMesh();
    std::fill_n(flat->GetPointsW(), 5, Vector(3));
    EXPECT_EQ(build(flat), nullptr);
    for (const Float value : {NAN, INFINITY}) {
        PolygonObject* broken = addMesh();
        broken->GetPointsW()[2].x = value;
        EXPECT_EQ(build(broken), nullptr) << value;
    }
    PolygonObject* wild = addMesh();
    wild->GetPolygonsW()[0].c = 77;
    const ApiNode* node = build(wild);
    ASSERT_NE(node, nullptr);
    for (const Int32 point : node->getIntArray(Attribute::pointIndices)) EXPECT_LT(point, 5);
}

TEST_F(Meshes, AGroupIsMergedInWorldSpace) {
    std::vector<ObjectSettings> group;
    for (const Float x : {0.0, 10.0, 20.0}) {
        BaseObject* object = addMesh();
        Matrix place = MatrixMove({x, 0, 0}) * MatrixScale({-1, 2, 1}); // mirrored and stretched
        object->SetMl(place);
        group.push_back(recordOf(object));
    }
    group[1].visible = false;
    MeshCollector collector;
    const ApiNode* node = collector.collectSingleMesh(group, 1);
    ASSERT_NE(node, nullptr);
    collector.connectMaterials();
    EXPECT_EQ(node->getFloat3Array(Attribute::points).size(), 10U);
    EXPECT_EQ(node->getFloat3Array(Attribute::points)[7], (Float3{19, 2, -1}));
    EXPECT_EQ(node->getIntArray(Attribute::objectIndices), (Ints{0, 0, 2, 2}));
    EXPECT_EQ(node->getIntArray(Attribute::pointIndices)[7], 5); // mirrored twice: the points keep their order
    EXPECT_EQ(node->getStringArray(Attribute::objectNames).size(), 3U);
    EXPECT_EQ(MeshCollector().collectSingleMesh({}, 1), nullptr);
}

TEST_F(Meshes, TheSignatureFollowsTheMeshAndItsTags) {
    PolygonObject* mesh = addMesh();
    const UInt64 before = MeshCollector::meshSignature(recordOf(mesh));
    EXPECT_EQ(MeshCollector::meshSignature(recordOf(mesh)), before);
    mesh->GetPointsW()[1].y = 0.5;
    const UInt64 moved = MeshCollector::meshSignature(recordOf(mesh));
    EXPECT_NE(moved, before);
    mesh->MakeTag(tagType::texture)->SetParameter(textureTagParam::tilesX, 3.0, 0);
    EXPECT_NE(MeshCollector::meshSignature(recordOf(mesh)), moved);
}

TEST_F(Meshes, UnitShapesOfLightsAreBuiltFromPrimitives) {
    struct Case {
        Int32 type;
        Float extent;
    };
    for (const Case& test : {Case{objectType::cube, 0.5}, Case{objectType::sphere, 0.5}, Case{objectType::plane, 0.5},
                             Case{objectType::disc, 0.5}, Case{objectType::cylinder, 0.5}}) {
        SCOPED_TRACE(test.type);
        MeshData shape;
        ASSERT_TRUE(shape.fromPrimitive(test.type, 1));
        ApiNode* node = ApiNode::create(Lumora::NodeType::mesh, Lumora::ApiProjectManager::rootNodeGraph(), true);
        shape.setMeshAttributes(*node, nullptr);
        Float32 extent = 0;
        for (const Float3& p : node->getFloat3Array(Attribute::points)) extent = std::max(extent, std::abs(p.x));
        EXPECT_NEAR(extent, test.extent, 1e-3);
    }
}
