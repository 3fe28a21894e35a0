// What a click into the live image leads to.
#include "viewer/picking.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/nodes/parameter.h"
#include "plugins/objects/volumeMedia.h"
#include "res/description/VolumeObject.h"
#include "scene/engineScene.h"
#include "tests/live/liveScene.h"
#include "viewer/imageSize.h"

using Lumora::ApiNode, Lumora::NodeType, Lumora::Pin;
using Hit = Lumora::ApiRenderEngine::PickIntersection;

namespace {

class Picking : public LiveScene {
protected:
    void SetUp() override {
        LiveScene::SetUp();
        startLive();
        answerPick({}); // the host's view shows nothing
    }
    static ApiNode* meshOf(const char* name) {
        Lumora::ApiNodeArray meshes;
        Lumora::ApiProjectManager::rootNodeGraph()->findNodes(NodeType::mesh, meshes, true);
        for (ApiNode* mesh : meshes)
            if (mesh->name().find(name) != std::string::npos) return mesh;
        return nullptr;
    }
    static constexpr Float64 kMiddleX = kWidth / 2, kMiddleY = kHeight / 2;
};

} // namespace

TEST_F(Picking, TheImageLeadsToObjectAndMaterial) {
    Hit hit;
    EXPECT_EQ(getPickIntersection(hit, kMiddleX, kMiddleY), 1);
    EXPECT_EQ(pickMaterial(2, kMiddleX, kMiddleY), material);
    EXPECT_EQ(document->GetActiveObject(), cube);
    std::vector<PickedItem> items;
    ASSERT_EQ(pickItems(items, 0xffff, false, kMiddleX, kMiddleY), 1);
    EXPECT_EQ(items[0].label, String("[Geo]"));
    EXPECT_EQ(items[0].materials, std::vector{material});

    cube->Remove(); // a paused picture still shows it
    Vector position;
    EXPECT_EQ(pickObject(true, position, kMiddleX, kMiddleY, 0, 0), nullptr);
    document->InsertObject(cube);

    Lumora::ApiProjectManager::rootNodeGraph()->clear();
    EXPECT_EQ(getPickIntersection(hit, kMiddleX, kMiddleY), 0);
    EXPECT_EQ(pickMaterial(2, kMiddleX, kMiddleY), nullptr);
}

TEST_F(Picking, SmokeIsInFrontOfWhatItHides) {
    BaseObject* smoke = BaseObject::Alloc(pluginId::VolumeObject);
    smoke->SetParameter(volumeObjectParam::size, Vector(200));
    smoke->SetParameter(volumeObjectParam::voxelSize, 20.0);
    smoke->SetRelPos({0, 0, -250});
    createDefaultMedium(*smoke, false);
    setPrmFloat(getShader(smoke, volumeObjectParam::medium), nodes::volumeMedium::density, 10000);
    document->InsertObject(smoke);
    EventAdd();
    Hit hit;
    ASSERT_TRUE(bench::waitUntil([&] { return getPickIntersection(hit, kMiddleX, kMiddleY) > 1; }));
    EXPECT_NEAR(hit.position.z, 3.4, 0.2); // metres towards the camera: where a turn goes around
    EXPECT_EQ(pickMaterial(10, kMiddleX, kMiddleY), nullptr);
    EXPECT_EQ(document->GetActiveObject(), smoke);
}

TEST_F(Picking, FiltersSayWhatIsTaken) {
    Lumora::ApiNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
    Hit near, far, hair, volume;
    near.node = far.node = hair.node = ApiNode::create(NodeType::mesh, root, true);
    volume.node = ApiNode::create(NodeType::volume, root, true);
    hair.kind = Lumora::hitKind::hair;
    volume.kind = Lumora::hitKind::volume;
    Lumora::Testing::setPickHits({volume, near, hair, far});
    const struct {
        Int32 filter;
        Bool firstOnly;
        const char* labels;
    } cases[] = {{0, false, "[Hair]"},
                 {1, false, "[Geo][Hair]"},
                 {8, false, "[Volume][Geo][Hair]"},
                 {0xffff, false, "[Volume][Geo][Hair]"},
                 {0xffff, true, "[Volume]"},
                 {2, false, "[Geo]"}};
    for (const auto& [filter, firstOnly, labels] : cases) {
        std::vector<PickedItem> items;
        pickItems(items, filter, firstOnly, 0, 0);
        String found;
        for (const PickedItem& item : items) found += item.label;
        EXPECT_EQ(found, String(labels)) << filter;
    }
}

TEST_F(Picking, OneOfSeveralIsChosenAndSelected) {
    Hit volume, box;
    volume.node = ApiNode::create(NodeType::volume, Lumora::ApiProjectManager::rootNodeGraph(), true);
    volume.kind = Lumora::hitKind::volume;
    box.node = meshOf("");
    box.distance = 1.25F;
    box.position = {1, 2, 3};
    Lumora::Testing::setPickHits({volume, box});
    Vector position;
    EXPECT_EQ(pickObject(true, position, 0, 0, 0, 0), nullptr); // dismissed
    EXPECT_EQ(document->GetActiveObject(), nullptr);

    answerPopup(101);
    EXPECT_EQ(pickObject(true, position, 0, 0, 0, 0), cube);
    EXPECT_EQ(position, Vector(1, 2, -3));
    EXPECT_EQ(document->GetActiveObject(), cube);
    EXPECT_TRUE(askedQuestions().back().entries.GetString(101).Contains("[Geo] distance:1.25"));

    BaseObject* seen = BaseObject::Alloc(objectType::null);
    document->InsertObject(seen);
    answerPick({seen});
    answerPopup(101);
    EXPECT_EQ(pickObject(false, position, 0, 0, 0, 0), seen);
    EXPECT_EQ(document->GetActiveObject(), cube);
}

TEST_F(Picking, ADroppedMaterialReplacesTheOneBelow) {
    BaseMaterial* blue = addMaterial("blue", {0, 0, 1});
    assignMaterialAtPoint(blue, kMiddleX, kMiddleY, 0, 0);
    auto* tag = static_cast<TextureTag*>(cube->GetTag(tagType::texture));
    EXPECT_EQ(tag->GetMaterial(), blue);
    EXPECT_EQ(cube->GetTag(tagType::texture, 1), nullptr);
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(static_cast<TextureTag*>(cube->GetTag(tagType::texture))->GetMaterial(), material);
}

// Also where other polygons of the object bear the same material.
TEST_F(Picking, ADroppedMaterialStaysOnThePartBelow) {
    cube->Remove();
    PolygonObject* halves = PolygonObject::Alloc(6, 2); // the upper one, and the lower one
    const Vector points[] = {{-200, 200, 0}, {200, 200, 0}, {200, 0, 0}, {-200, 0, 0}, {200, -200, 0}, {-200, -200, 0}};
    std::ranges::copy(points, halves->GetPointsW());
    halves->GetPolygonsW()[0] = {0, 1, 2, 3};
    halves->GetPolygonsW()[1] = {3, 2, 4, 5};
    document->InsertObject(halves);
    auto* lower = static_cast<SelectionTag*>(halves->MakeTag(tagType::polygonSelection));
    lower->SetName("Lower");
    lower->GetSelectionW().Select(1, 1);
    auto *below = static_cast<TextureTag*>(halves->MakeTag(tagType::texture, halves->GetLastTag())),
         *whole = static_cast<TextureTag*>(halves->MakeTag(tagType::texture, lower));
    whole->SetMaterial(material);
    below->SetMaterial(material);
    below->SetParameter(textureTagParam::selection, "Lower");
    EventAdd();
    ASSERT_TRUE(bench::waitUntil([&] { return pickMaterial(pickOne, kMiddleX, kMiddleY - 5) == material; }));
    BaseMaterial *blue = addMaterial("blue", {0, 0, 1}), *green = addMaterial("green", {0, 1, 0});
    assignMaterialAtPoint(blue, kMiddleX, kMiddleY - 5, 0, 0);
    EXPECT_EQ(whole->GetMaterial(), blue);
    EXPECT_EQ(below->GetMaterial(), material);
    assignMaterialAtPoint(green, kMiddleX, kMiddleY + 5, 0, 0);
    EXPECT_EQ(whole->GetMaterial(), blue);
    EXPECT_EQ(below->GetMaterial(), green);
}

TEST_F(Picking, AMaterialDroppedOnACloneGoesToWhatIsCloned) {
    BaseObject* cloner = BaseObject::Alloc(objectType::cloner);
    cloner->SetParameter(clonerParam::count, 1);
    document->InsertObject(cloner);
    cube->Remove();
    document->InsertObject(cube, cloner);
    EventAdd();
    Hit hit;
    ASSERT_TRUE(bench::waitUntil(
        [&] { return getPickIntersection(hit, kMiddleX, kMiddleY) && findPickedObject(hit.node) != cube; }));
    answerPick({cloner});
    BaseMaterial* blue = addMaterial("blue", {0, 0, 1});
    assignMaterialAtPoint(blue, kMiddleX, kMiddleY, 0, 0);
    EXPECT_EQ(static_cast<TextureTag*>(cube->GetTag(tagType::texture))->GetMaterial(), blue);
    EXPECT_EQ(cloner->GetTag(tagType::texture), nullptr);
}

// The user says which one is meant.
TEST_F(Picking, EachOfTheMaterialsUnderADecalCanBePicked) {
    BaseMaterial *label = addMaterial("label", {0, 1, 0}), *blue = addMaterial("blue", {0, 0, 1});
    label->SetParameter(nodes::universalMaterial::opacity, 0.5);
    static_cast<TextureTag*>(cube->MakeTag(tagType::texture, cube->GetLastTag()))->SetMaterial(label);
    EventAdd();
    ASSERT_TRUE(bench::waitUntil([&] { return pickMaterial(2, kMiddleX, kMiddleY) == label; }));
    for (const auto& [entry, expected] : {std::pair(100, label), {101, material}}) {
        answerPopup(entry);
        EXPECT_EQ(pickMaterial(2, kMiddleX, kMiddleY, true), expected);
    }
    assignMaterialAtPoint(blue, kMiddleX, kMiddleY, 0, 0); // dismissed
    EXPECT_EQ(static_cast<TextureTag*>(cube->GetTag(tagType::texture, 0))->GetMaterial(), material);
    answerPopup(101);
    assignMaterialAtPoint(blue, kMiddleX, kMiddleY, 0, 0);
    EXPECT_EQ(static_cast<TextureTag*>(cube->GetTag(tagType::texture, 0))->GetMaterial(), blue);
    EXPECT_EQ(static_cast<TextureTag*>(cube->GetTag(tagType::texture, 1))->GetMaterial(), label);
}

TEST_F(Picking, FocusGoesToTheCamerasOfEngineAndHost) {
    constexpr Int32 kFocalDepth = 1418;
    BaseTag* tag = camera->MakeTag(pluginId::LumoraCameraTag);
    Hit hit;
    hit.node = meshOf("");
    hit.distance = 2.5F;
    Lumora::Testing::setPickHits({hit});

    EXPECT_TRUE(pickFocus(0, 0));
    const ApiNode* lens = engineContent->renderTarget->connectedNode(Pin::camera);
    EXPECT_FALSE(lens->getPinBool(Pin::autoFocus));
    EXPECT_EQ(lens->getPinFloat(Pin::focalDepth), 2.5F);
    GeData value;
    ASSERT_TRUE(camera->GetParameter(cameraParam::focusDistance, value));
    EXPECT_NEAR(value.GetFloat(), 250, 0.01); // metres to centimetres
    EXPECT_NEAR(tag->GetDataInstance()->GetFloat(kFocalDepth), 250, 0.01);

    camera->SetRelPos({0, 0, -700}); // it stays there when the camera moves
    EventAdd();
    ASSERT_TRUE(bench::waitUntil([&] { return std::abs(lens->getPinFloat3(Pin::position).z - 7) < 0.01; }));
    EXPECT_FALSE(lens->getPinBool(Pin::autoFocus));
    EXPECT_EQ(lens->getPinFloat(Pin::focalDepth), 2.5F);
}

// The image goes on showing the first document while the user looks at another one.
TEST_F(Picking, WhatIsDoneInTheImageIsDoneInItsDocument) {
    BaseDocument* other = BaseDocument::Alloc();
    BaseObject* otherCamera = BaseObject::Alloc(objectType::camera);
    other->InsertObject(otherCamera);
    InsertDocument(other);
    setSceneCamera(other, otherCamera);
    BaseMaterial* blue = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    blue->SetName("blue");
    other->InsertMaterial(blue);
    SetActiveDocument(other);
    EventAdd();
    bench::settle();
    EXPECT_EQ(std::pair(imageSize->getWidth(), imageSize->getHeight()), std::pair(kWidth, kHeight));

    assignMaterialAtPoint(blue, kMiddleX, kMiddleY, 0, 0);
    const BaseMaterial* assigned = static_cast<TextureTag*>(cube->GetTag(tagType::texture))->GetMaterial();
    ASSERT_TRUE(assigned);
    EXPECT_EQ(assigned->GetName(), "blue");
    EXPECT_EQ(assigned->GetDocument(), document);
    ASSERT_TRUE(document->DoUndo()); // of copy and assignment
    EXPECT_EQ(static_cast<TextureTag*>(cube->GetTag(tagType::texture))->GetMaterial(), material);
    EXPECT_EQ(document->GetFirstMaterial()->GetNext(), nullptr);

    GeData before, after;
    otherCamera->GetParameter(cameraParam::focusDistance, before);
    EXPECT_TRUE(pickFocus(kMiddleX, kMiddleY));
    otherCamera->GetParameter(cameraParam::focusDistance, after);
    EXPECT_EQ(after.GetFloat(), before.GetFloat());
}
