// Reading and writing nodes: parameters, containers, tags, cameras, places in the scene.
#include "core/engine/transform.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/objects/camera.h"
#include "core/objects/document.h"
#include "core/objects/objectSettings.h"
#include "core/objects/objectWalk.h"
#include "core/objects/tag.h"

#include "tests/support/host.h"

namespace {

class NodesTest : public HostTest {
protected:
    void SetUp() override {
        InsertDocument(document);
        SetActiveDocument(document);
    }

    BaseObject* add(Int32 type, const char* name, BaseObject* parent = nullptr) {
        BaseObject* object = BaseObject::Alloc(type);
        object->SetName(name);
        if (parent) {
            object->InsertUnderLast(parent);
        } else {
            BaseObject* last = document->GetFirstObject();
            while (last && last->GetNext()) last = last->GetNext();
            document->InsertObject(object, nullptr, last);
        }
        return object;
    }

    TextureTag* texture(BaseObject* object, BaseMaterial* material, const char* selection = "") {
        auto* tag = static_cast<TextureTag*>(object->MakeTag(tagType::texture, object->GetLastTag()));
        tag->SetMaterial(material);
        tag->SetParameter(textureTagParam::selection, String(selection));
        return tag;
    }

    BaseMaterial* addMaterial() {
        BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
        document->InsertMaterial(material);
        return material;
    }

    BaseDocument* document = BaseDocument::Alloc();
};

TEST_F(NodesTest, ParametersOfAnotherTypeReadAsTheFallback) {
    BaseObject* node = add(objectType::null, "node");
    BaseMaterial* material = addMaterial();
    node->SetParameter(10, Int32(7));
    node->SetParameter(11, 2.5);
    node->SetParameter(12, Vector(1, 2, 3));
    node->SetParameter(13, "text");
    node->SetParameter(14, BaseLink(material));

    EXPECT_EQ(getPrmInt(node, 10, -1), 7);
    EXPECT_EQ(getPrmInt(node, 11, -1), -1);
    EXPECT_EQ(getPrmInt(node, 99, -1), -1);
    EXPECT_EQ(getPrmInt(nullptr, 10, -1), -1);
    EXPECT_EQ(getPrmFloat(node, 11, -1), 2.5);
    EXPECT_EQ(getPrmFloat(node, 10, -1), -1);
    EXPECT_EQ(getPrmVector(node, 12, {}), Vector(1, 2, 3));
    EXPECT_EQ(getPrmVector(node, 11, Vector(4)), Vector(4));
    EXPECT_TRUE(getPrmBool(node, 11, false)); // as the host reads the number
    EXPECT_FALSE(getPrmBool(node, 13, true));
    EXPECT_TRUE(getPrmBool(node, 99, true));
    EXPECT_EQ(getPrmString(node, 13), "text");
    EXPECT_EQ(getPrmLink(node, 14), material);
    EXPECT_EQ(getPrmLinkOfType(node, 14, 0), material);
    EXPECT_EQ(getPrmLinkOfType(node, 14, baseType::material), material);
    EXPECT_EQ(getPrmLinkOfType(node, 14, baseType::shader), nullptr);

    setPrmInt(node, 11, 3);
    setPrmFloat(node, 10, 1.5);
    EXPECT_EQ(getPrmInt(node, 11, -1), 3);
    EXPECT_EQ(getPrmFloat(node, 10, -1), 1.5);

    InExcludeData list;
    BaseObject *first = add(objectType::null, "a"), *second = add(objectType::null, "b");
    list.InsertObject(second);
    list.InsertObject(material, 0);
    list.InsertObject(first);
    node->SetParameter(15, list);
    EXPECT_EQ(getInExcludeObjects(document, node, 15), (std::vector<BaseList2D*>{second, first}));
}

TEST_F(NodesTest, DocumentSettings) {
    const struct { Int32 profile, linear, code; } codes[] = {{1, 0, 2}, {0, 0, 11}, {0, 1, 10}, {1, 1, 0}, {2, 0, 0}};
    for (const auto& row : codes) {
        document->SetParameter(documentParam::colorProfile, row.profile);
        document->SetParameter(documentParam::linearWorkflow, row.linear);
        EXPECT_EQ(getDocColorCode(document), row.code);
        EXPECT_EQ(getDocLinearWorkflow(document), row.linear);
    }
    EXPECT_EQ(getDocColorCode(nullptr), 0);

    UnitScaleData scale;
    scale.metres = 0.3048;
    document->SetParameter(documentParam::unitScale, scale);
    EXPECT_DOUBLE_EQ(getDocUnitScale(document), 0.3048);
    EXPECT_DOUBLE_EQ(getDocUnitScale(nullptr), 0.01);

    BaseDocument* other = BaseDocument::Alloc();
    EXPECT_FALSE(isDocumentOpen(other));
    InsertDocument(other);
    EXPECT_TRUE(isDocumentOpen(other));
    CloseDocument(other);
    EXPECT_FALSE(isDocumentOpen(other));
}

TEST_F(NodesTest, RangesOfAContainerAreCopied) {
    BaseContainer data;
    data.SetInt32(1, 5);
    data.SetFloat(2, 0.5);
    data.SetVector(3, {1, 2, 3});
    data.SetString(4, "abc");
    BaseContainer target;
    EXPECT_TRUE(copyContainerRange(&data, &target, 100, 99));
    EXPECT_EQ(target.GetCount(), 0);
    EXPECT_TRUE(copyContainerRange(&data, &target, 2, 4));
    EXPECT_EQ(target.GetCount(), 3);
    EXPECT_FALSE(copyContainerRange(&data, nullptr, 2, 4));

    BaseObject* node = add(objectType::null, "node");
    node->GetDataInstance()->SetLink(10, add(objectType::null, "other"));
    clearContainerLinks(node->GetDataInstance());
    EXPECT_EQ(node->GetDataInstance()->GetLink(10, document), nullptr);
    EXPECT_TRUE(node->GetDataInstance()->Has(10));
}

TEST_F(NodesTest, OneUndoStepForAll) {
    EXPECT_TRUE(startUndoOnce(document));
    EXPECT_FALSE(startUndoOnce(document));
    { const UndoStep inner(document); }
    EXPECT_TRUE(undoOpen);
    { const UndoStep last(document, true); }
    EXPECT_FALSE(undoOpen);
    { const UndoStep own(document); }
    EXPECT_FALSE(undoOpen);
    EXPECT_FALSE(startUndoOnce(nullptr));
}

TEST_F(NodesTest, TakesRecordWhatUndoKnows) {
    BaseObject *changed = add(objectType::null, "changed"), *other = add(objectType::null, "other");
    document->StartUndo();
    document->AddUndo(undo::UNDOTYPE_CHANGE_SMALL, changed);
    changed->SetParameter(1, 2);
    document->EndUndo();
    EXPECT_TRUE(autoTake(document, changed, undo::UNDOTYPE_CHANGE_SMALL));
    EXPECT_FALSE(autoTake(document, other, undo::UNDOTYPE_CHANGE_SMALL));
    EXPECT_FALSE(autoTake(nullptr, changed, undo::UNDOTYPE_CHANGE_SMALL));
}

TEST_F(NodesTest, TagsAreFoundByTypeAndName) {
    BaseObject* mesh = PolygonObject::Alloc(0, 0);
    document->InsertObject(mesh);
    auto* front = static_cast<SelectionTag*>(mesh->MakeTag(tagType::polygonSelection));
    front->SetName("front");
    BaseTag* other = mesh->MakeTag(tagType::uvw);
    other->SetName("front");
    EXPECT_EQ(findTag(mesh, tagType::uvw), other);
    EXPECT_EQ(findTag(mesh, tagType::phong), nullptr);
    EXPECT_EQ(findSelectionTag(mesh, "front"), &front->GetSelection());
    EXPECT_EQ(findSelectionTag(mesh, "back"), nullptr);
    EXPECT_EQ(findCacheTag(front, tagType::uvw), other);
    EXPECT_EQ(findCacheTag(front, tagType::phong), nullptr);
}

TEST_F(NodesTest, PlacesInTheScene) {
    add(objectType::null, "first");
    BaseObject* a = add(objectType::null, "a");
    BaseObject* cube = add(objectType::cube, "cube", a);
    BaseObject* below = add(objectType::sphere, "below", cube);
    EXPECT_EQ(getObjectIndexPath(a), "1.");
    EXPECT_EQ(getObjectIndexPath(cube), "1.0.");
    EXPECT_EQ(getObjectIndexPath(below), "1.0.0.");
    document->ExecutePasses(nullptr, true, true, true, 0);
    ASSERT_TRUE(cube->GetCache());
    EXPECT_EQ(getObjectIndexPath(cube->GetCache()), "1.0.0.");
    EXPECT_EQ(getObjectIndexPath(below), "1.0.1."); // behind the cache

    const auto namesOf = [&](Int32 type) {
        std::vector<ObjectSettings> list;
        collectObjectSettings(document, list, type);
        String names;
        for (const ObjectSettings& record : list) names += record.object->GetName() + " ";
        return names;
    };
    EXPECT_EQ(namesOf(-1), "first a cube below ");
    EXPECT_EQ(namesOf(objectType::sphere), "below ");
    EXPECT_EQ(findObjectOfType(objectType::cube), cube);
    EXPECT_EQ(findObjectOfType(objectType::camera), nullptr);

    below->SetParameter(primitiveParam::spherePerfect, 1);
    disablePerfectSpheres(document);
    EXPECT_EQ(getPrmInt(below, primitiveParam::spherePerfect, -1), 0);
}

TEST_F(NodesTest, TheOutermostObjectIdWins) {
    BaseObject* top = add(objectType::null, "top");
    BaseObject* middle = add(objectType::null, "middle", top);
    BaseObject* object = add(objectType::null, "object", middle);
    ObjectSettings record;
    record.object = object;
    record.objectId = 12;
    const auto read = [&](Int32 own, Int32 parent, Int32 grandparent) {
        object->GetDataInstance()->SetInt32(440000062, own);
        middle->GetDataInstance()->SetInt32(440000062, parent);
        top->GetDataInstance()->SetInt32(440000062, grandparent);
        record.objectId = 12;
        readInheritedObjectId(record);
        return record.objectId;
    };
    EXPECT_EQ(read(7, -1, 3), 3);
    EXPECT_EQ(read(7, -1, -1), 7);
    EXPECT_EQ(read(-1, -1, -1), 12);
}

TEST(CameraVectors, TargetAndUp) {
    EXPECT_EQ(getCameraUpVector(Matrix(), false), Vector(0, 1, 0));
    const Matrix down({}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
    EXPECT_EQ(getCameraUpVector(down, false), Vector(0, 0, 1));
    const Matrix banked = HPBToMatrix({0.3, 0.4, 0.5});
    const Vector up = getCameraUpVector(banked, false);
    EXPECT_NEAR(Dot(up, banked.v1), 0, 1e-9); // in the plane of the camera's other axes
    EXPECT_NEAR(up.GetLength(), 1, 1e-9);
    const Matrix upsideDown({}, {1, 0, 0}, {0, -1, 0}, {0, 0, -1});
    EXPECT_LT(getCameraUpVector(upsideDown, false).y, 0);
    EXPECT_EQ(getCameraUpVector(banked, true), banked.v2.GetNormalized());
}

TEST_F(NodesTest, CameraLooksAtItsFocus) {
    EXPECT_TRUE(getRenderCamera(document)); // of the editor
    EXPECT_EQ(getRenderCamera(nullptr), nullptr);
    BaseObject *camera = add(objectType::camera, "camera"), *data = add(objectType::null, "data");
    camera->SetMg(Matrix({1, 2, 3}, {1, 0, 0}, {0, 2, 0}, {0, 0, 1}));
    const auto target = [&](Float focus, const Float* tag) {
        camera->SetParameter(cameraParam::focusDistance, focus);
        if (tag) data->SetParameter(1418, *tag);
        Vector position, aim, up;
        calcCameraTarget(camera, tag ? data : nullptr, position, aim, up, 0.5);
        EXPECT_EQ(position, Vector(0.5, 1, 1.5));
        EXPECT_EQ(up, Vector(0, 1, 0));
        return aim.z / 0.5 - 3;
    };
    const Float none = 0, near = 8;
    EXPECT_EQ(target(200, nullptr), 200);
    EXPECT_EQ(target(200, &none), 200);
    EXPECT_EQ(target(200, &near), 8);
    EXPECT_EQ(target(0, nullptr), 1);
}

TEST(Transforms, TurnTheZAxis) {
    Matrix unit;
    EngineMatrix engine;
    toEngineMatrix(unit, {1, 1, 1}, engine, 1);
    EXPECT_EQ(engine, (EngineMatrix{{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -1, 0}}));
    Matrix matrix({10, 20, 30}, {1, 2, 3}, {4, 5, 6}, {7, 8, 9});
    toEngineMatrix(matrix, {2, 1, 1}, engine, 0.5F);
    EXPECT_EQ(engine, (EngineMatrix{{2, 4, 7, 5, 4, 5, 8, 10, -6, -6, -9, -15}}));
    EXPECT_EQ(matrix.v1, Vector(2, 4, 6));
    Matrix back;
    fromEngineMatrix(back, engine);
    EXPECT_EQ(back, Matrix({5, 10, 15}, {2, 4, 6}, {4, 5, 6}, {7, 8, 9}));
}

} // namespace
