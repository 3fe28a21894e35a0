// The engine sees what the host's camera sees.
#include "scene/camera.h"
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "scene/motion/motionProcessor.h"
#include "scene/motion/shutterSettings.h"
#include "tests/scene/renderedScene.h"

#include <fstream>
#include <numbers>

using Lumora::ApiNode, Lumora::Attribute, Lumora::Float2, Lumora::Float3, Lumora::NodeType, Lumora::Pin;

namespace {

class Cameras : public RenderedScene {
protected:
    void SetUp() override {
        RenderedScene::SetUp();
        send();
    }
    void update(Bool full = false) {
        evaluate();
        updateCamera(*liveSettings, full);
    }
    ApiNode& node() const { return *engineContent->renderTarget->connectedNode(Pin::camera); }
    BaseTag* addTag() { return camera->MakeTag(pluginId::LumoraCameraTag); }
    static void set(BaseList2D* node, Int32 id, const GeData& value) { node->SetParameter(id, value); }
};

void expectNear(const Float3& a, const Float3& b) {
    EXPECT_NEAR(a.x, b.x, 1e-4);
    EXPECT_NEAR(a.y, b.y, 1e-4);
    EXPECT_NEAR(a.z, b.z, 1e-4);
}

} // namespace

TEST_F(Cameras, FollowTheHostCameraWithoutATag) {
    Matrix matrix = MatrixRotY(std::numbers::pi / 2);
    matrix.off = {100, 200, 300};
    camera->SetMl(matrix);
    set(camera, cameraParam::focusDistance, 500.0);
    set(camera, cameraParam::focalLength, 18.0);
    set(camera, cameraParam::filmOffsetX, 0.25);
    set(camera, cameraParam::filmOffsetY, 0.5);
    update();
    EXPECT_EQ(node().type(), NodeType::thinLensCamera);
    expectNear(node().getPinFloat3(Pin::position), {1, 2, -3});
    const Vector target = (matrix.off + matrix.v3 * 500) * 0.01;
    expectNear(node().getPinFloat3(Pin::target), {Float32(target.x), Float32(target.y), Float32(-target.z)});
    expectNear(node().getPinFloat3(Pin::upVector), {0, 1, 0});
    EXPECT_NEAR(node().getPinFloat(Pin::fieldOfView), 90, 1e-4);
    EXPECT_NEAR(node().getPinFloat(Pin::focalDepth), 5, 1e-4);
    EXPECT_EQ(node().getPinFloat2(Pin::lensShift), (Float2{0.25F, -0.5F}));
    EXPECT_EQ(node().getPinFloat(Pin::aperture), 0);
    EXPECT_TRUE(node().getPinBool(Pin::autoFocus));

    BaseObject* focus = add(BaseObject::Alloc(objectType::null));
    focus->SetMl(MatrixMove(matrix.off + matrix.v3 * 70 + matrix.v1 * 30));
    set(camera, cameraParam::focusObject, BaseLink(focus));
    update();
    EXPECT_NEAR(node().getPinFloat(Pin::focalDepth), 0.7, 1e-4);
}

TEST_F(Cameras, HaveTheNodeOfTheirType) {
    BaseTag* tag = addTag();
    const struct {
        Int32 kind;
        NodeType type;
        Int32 parameter;
        Float value;
        Pin pin;
    } kCases[] = {
        {1, NodeType::panoramicCamera, 1441, 270, Pin::horizontalFieldOfView},
        {5, NodeType::universalCamera, 1508, 180, Pin::horizontalFieldOfView},
        {2, NodeType::bakingCamera, 1465, 0.25, Pin::tolerance},
        {0, NodeType::thinLensCamera, 1444, 2, Pin::apertureEdge},
    };
    for (const auto& each : kCases) {
        set(tag, 1439, each.kind);
        set(tag, each.parameter, each.value);
        update();
        ASSERT_EQ(node().type(), each.type);
        EXPECT_FLOAT_EQ(node().getPinFloat(each.pin), Float32(each.value));
        const ApiNode* kept = &node();
        Lumora::Testing::recordWrites(true);
        update();
        Lumora::Testing::recordWrites(false);
        EXPECT_EQ(&node(), kept);
        for (const auto& write : Lumora::Testing::recordedWrites()) EXPECT_FALSE(write.changed) << write.id;
    }
    EXPECT_EQ(nodesOf(NodeType::universalCamera).size(), 0U); // replaced nodes are gone
}

TEST_F(Cameras, BakeTheBoxOfTheirTag) {
    constexpr Int32 kBaking = 2;
    BaseTag* tag = addTag();
    set(tag, 1439, kBaking);
    const auto expectRegion = [&](const Float3& lowest, const Float3& size) {
        evaluate();
        if (checkCameraUpdates(document)) updateCamera(*liveSettings, false);
        expectNear(node().getPinFloat3(Pin::lowestCorner), lowest);
        expectNear(node().getPinFloat3(Pin::regionSize), size);
    };
    expectRegion({0, 0, 0}, {1, 1, 0});
    set(tag, 1532, Vector(2, 1, 0));
    expectRegion({0, 0, 0}, {2, 1, 0});
    set(tag, 1531, Vector(0.25, 0, 0.5));
    expectRegion({0.25, 0, -0.5}, {2, 1, 0});
}

TEST_F(Cameras, ClipAndShiftAsTheTagOrTheHostSays) {
    BaseTag* tag = addTag();
    set(tag, 1450, Vector(0.1, 0.2, 0));
    set(tag, 1473, 5000.0);
    set(camera, cameraParam::nearClipOn, true);
    set(camera, cameraParam::nearClip, 20.0);
    update(); // the host's far clipping has no distance
    EXPECT_EQ(node().getPinFloat2(Pin::lensShift), (Float2{0.1F, 0.2F}));
    EXPECT_NEAR(node().getPinFloat(Pin::nearClipDepth), 0.2, 1e-5);
    EXPECT_NEAR(node().getPinFloat(Pin::farClipDepth), 50, 1e-3);

    set(tag, 1420, 40.0);
    set(camera, cameraParam::farClip, 700.0);
    set(camera, cameraParam::filmOffsetX, 0.5);
    set(tag, 1445, true);
    set(camera, cameraParam::zoom, 0.0);
    update();
    EXPECT_EQ(node().getPinFloat2(Pin::lensShift), (Float2{0.5F, 0}));
    EXPECT_NEAR(node().getPinFloat(Pin::nearClipDepth), 0.4, 1e-5);
    EXPECT_NEAR(node().getPinFloat(Pin::farClipDepth), 7, 1e-4);
    EXPECT_TRUE(node().getPinBool(Pin::orthographic));
    EXPECT_FLOAT_EQ(node().getPinFloat(Pin::fieldOfView), 2.9e10F);
}

TEST_F(Cameras, BringTheirOwnImagerAndPostProcessing) {
    BaseTag* tag = addTag();
    set(tag, 1424, 3.0);
    set(tag, 1428, 5402);
    set(tag, 1521, 7.0);
    update();
    const ApiNode* imager = engineContent->renderTarget->connectedNode(Pin::imager);
    const ApiNode* post = engineContent->renderTarget->connectedNode(Pin::postProcessing);
    EXPECT_NE(imager->getPinFloat(Pin::exposure), 3);
    EXPECT_FALSE(post->getPinBool(Pin::postProcessingEnabled));

    set(tag, 1423, true);
    set(tag, 1520, true);
    update();
    EXPECT_EQ(imager->getPinFloat(Pin::exposure), 3);
    EXPECT_EQ(imager->getPinInt(Pin::cameraResponse), 402);
    EXPECT_EQ(post->getPinFloat(Pin::bloomPower), 7);
    EXPECT_TRUE(post->getPinBool(Pin::postProcessingEnabled));

    set(tag, 1423, false);
    set(tag, 1520, false);
    update();
    EXPECT_EQ(imager->getPinFloat(Pin::exposure), liveSettings->Ci.exposure);
    EXPECT_FALSE(post->getPinBool(Pin::postProcessingEnabled));
}

// Also when both are known by their names alone, as files beside the scene are.
TEST_F(Cameras, GiveTheLutOfTheDocumentBack) {
    document->SetDocumentPath(Filename(home.path));
    for (const char* name : {"/own.cube", "/camera.cube"})
        std::ofstream(home.path + name) << "LUT_1D_SIZE 2\n0 0 0\n1 1 0.5\n";
    liveSettings->lutFile = "own.cube";
    BaseTag* tag = addTag();
    set(tag, 1478, Filename("camera.cube"));
    for (const Bool ofCamera : {false, true, false}) {
        set(tag, 1423, ofCamera);
        update();
        const ApiNode* lut = engineContent->renderTarget->connectedNode(Pin::imager)->inputNode(Pin::customLut);
        ASSERT_TRUE(lut);
        EXPECT_EQ(lut->getString(Attribute::fileName), home.path + (ofCamera ? "/camera.cube" : "/own.cube"));
    }
}

TEST_F(Cameras, AreSentAgainAfterEachKindOfChange) {
    BaseTag* tag = addTag();
    update();
    BaseObject* parent = add(BaseObject::Alloc(objectType::null));
    BaseObject* room = add(BaseObject::Alloc(objectType::null));
    BaseObject* focus = add(BaseObject::Alloc(objectType::null), room);
    const std::function<void()> kEdits[] = {
        [&] {
            camera->SetRelPos({1, 2, 3});
        },
        [&] { set(camera, cameraParam::focalLength, 50.0); },
        [&] { set(tag, 1444, 2.0); },
        [&] { set(camera, cameraParam::focusObject, BaseLink(focus)); },
        [&] {
            focus->SetRelPos({0, 0, 9});
        },
        [&] {
            room->SetRelPos({0, 0, 4});
        },
        [&] {
            document->InsertObject(camera, parent), parent->SetRelPos({0, 5, 0});
        },
    };
    for (std::size_t i = 0; i < std::size(kEdits); ++i) {
        kEdits[i]();
        EXPECT_TRUE(checkCameraUpdates(document)) << i;
        update();
        EXPECT_FALSE(checkCameraUpdates(document)) << i;
    }
}

TEST_F(Cameras, SampleTheirWayThroughTheShutter) {
    pluginPrefs->cameraMotionBlur = true;
    BaseObject* parent = add(BaseObject::Alloc(objectType::null)); // moves the camera
    document->InsertObject(camera, parent);
    AnimationTrack& way = animationTrack(parent, animatedMember::position);
    way.SetKey(BaseTime(0, 25), Vector());
    way.SetKey(BaseTime(10, 25), Vector(1000, 0, 0));
    document->SetFps(25);
    document->SetTime(BaseTime(4, 25));
    BaseTag* tag = addTag();
    set(tag, 1448, true);
    set(tag, 1449, 2.0 / 25); // two frames
    set(tag, 1451, 3);        // from now on
    update();

    ApiNode* position = node().connectedNode(Pin::position);
    Lumora::ApiRootNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
    for (const Int32 frame : {4, 5, 6}) {
        root->updateTime(Float32(frame) / 25);
        EXPECT_NEAR(position->getFloat3(Attribute::value).x, frame, 1e-3);
    }
    const ApiNode* shutter = engineContent->renderTarget->connectedNode(Pin::animationSettings);
    ASSERT_NE(shutter, nullptr);
    EXPECT_NEAR(shutter->getPinFloat(Pin::shutterTime), 2, 1e-5);

    for (const Int32 alignment : {1, 3}) { // up to now, and back
        set(tag, 1451, alignment);
        update();
        const Int32 other = alignment == 1 ? 2 : 6;
        root->updateTime(Float32(other) / 25);
        EXPECT_NEAR(position->getFloat3(Attribute::value).x, other, 1e-3);
    }

    constexpr Int32 kStands = 1479;
    for (const Bool stands : {true, false}) { // and goes on as before
        set(tag, kStands, stands);
        update();
        root->updateTime(Float32(6) / 25);
        EXPECT_NEAR(position->getFloat3(Attribute::value).x, stands ? 4 : 6, 1e-3);
    }

    parent->SetRelPos({400, 900, 0}); // by hand, without a key: the whole way goes along
    updateCamera(*liveSettings, false);
    for (const Int32 frame : {4, 5, 6}) {
        root->updateTime(Float32(frame) / 25);
        EXPECT_NEAR(position->getFloat3(Attribute::value).x, frame, 1e-3);
        EXPECT_NEAR(position->getFloat3(Attribute::value).y, 9, 1e-3);
    }

    set(tag, 1448, false);
    update();
    for (const Int32 frame : {4, 6}) {
        root->updateTime(Float32(frame) / 25);
        EXPECT_NEAR(position->getFloat3(Attribute::value).x, 4, 1e-3);
    }
}

TEST_F(Cameras, SeeAsWideAsTheirKindAndProjectionSay) {
    set(camera, cameraParam::filmWidth, 36.0);
    set(camera, cameraParam::focalLength, 18.0);
    set(camera, cameraParam::projection, 1); // parallel
    BaseTag* tag = addTag();
    const struct {
        Int32 kind, mode;
        Float width;
    } kCases[] = {{0, 1, 29}, {5, 1, 90}, {5, 2, 29}};
    for (const auto& each : kCases) {
        set(tag, 1439, each.kind);
        set(tag, 1492, each.mode);
        update();
        EXPECT_NEAR(node().getPinFloat(Pin::fieldOfView), each.width, 1e-3) << each.kind << " " << each.mode;
    }
}

// A final frame has the samples of the whole scene.
TEST_F(Cameras, TakeTheirWayFromTheSceneInFinalFrames) {
    AnimationTrack& way = animationTrack(camera, animatedMember::position);
    way.SetKey(BaseTime(0, 25), Vector());
    way.SetKey(BaseTime(10, 25), Vector(1000, 0, 0));
    document->SetFps(25);
    document->SetTime(BaseTime(2, 25));
    BaseTag* tag = addTag();
    set(tag, 1448, true);
    set(tag, 1449, 4.0 / 25);
    set(tag, 1451, 3);
    EngineClaim frames(EngineOwner::finalFrames);
    readMotionBlurSettings(camera);
    MotionProcessor& processor = *motionProcessor;
    ASSERT_TRUE(processor.prepareDocument(document));
    ASSERT_TRUE(processor.calculate(3, 2, kScale));
    update(true);
    EXPECT_TRUE(shutterSettings->ofObjects);
    Lumora::ApiRootNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
    for (const Int32 frame : {2, 4, 6}) {
        root->updateTime(Float32(frame) / 25);
        EXPECT_NEAR(node().connectedNode(Pin::position)->getFloat3(Attribute::value).x, frame, 1e-3);
    }

    pvMotionBlurMode = 0;
    update(true);
    EXPECT_FALSE(shutterSettings->ofCamera);
    frames.giveBack();
}

TEST_F(Cameras, ShowTheSceneAsTheHostDoes) {
    // Boxes seen from a turned camera: left, right, above, and one far behind the middle that is hidden by a near one.
    const Matrix view = MatrixMove({50, -80, 30}) * MatrixRotY(2.1) * MatrixRotX(0.4);
    camera->SetMl(view);
    const struct {
        Vector at; // in the camera's axes
        Vector color;
    } kBoxes[] = {
        {{-60, 0, 400}, {0.8, 0, 0}}, {{60, 0, 400}, {0, 0.8, 0}},  {{0, 60, 400}, {0, 0, 0.8}},
        {{0, 0, 400}, {0.8, 0.8, 0}}, {{0, 0, 900}, {0.8, 0, 0.8}},
    };
    for (const auto& each : kBoxes) {
        BaseObject* box = add(BaseObject::Alloc(objectType::cube), nullptr, "box");
        box->SetParameter(primitiveParam::cubeSize, Vector(40));
        box->SetMl(view * MatrixMove(each.at));
        BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        material->SetParameter(nodes::universalMaterial::kind, nodes::materialKind::diffuse);
        material->SetParameter(nodes::universalMaterial::albedoColor, each.color);
        document->InsertMaterial(material);
        static_cast<TextureTag*>(box->MakeTag(tagType::texture))->SetMaterial(material);
    }
    send();
    ApiNode* surroundings =
        ApiNode::create(NodeType::textureEnvironment, Lumora::ApiProjectManager::rootNodeGraph(), true);
    surroundings->createInternal(Pin::texture, NodeType::rgbSpectrum)->set(Attribute::value, Float3{1, 1, 1}, true);
    engineContent->renderTarget->connectTo(Pin::environment, surroundings);

    const EnginePicture picture = render();
    // 60 units aside at a distance of 400 with an angle of 53 degrees: 0.3 of half the width.
    const Int32 middle = kSize / 2, aside = Int32(0.3 * kSize / 2);
    const auto shows = [&](Int32 x, Int32 y, const Vector& color) {
        const Float3& p = picture.at(x, y);
        const Float32 most = std::max({p.x, p.y, p.z});
        EXPECT_GT(most, 0.2) << x << " " << y;
        EXPECT_EQ(p.x > most / 2, color.x > 0) << x << " " << y;
        EXPECT_EQ(p.y > most / 2, color.y > 0) << x << " " << y;
        EXPECT_EQ(p.z > most / 2, color.z > 0) << x << " " << y;
    };
    shows(middle - aside, middle, kBoxes[0].color);
    shows(middle + aside, middle, kBoxes[1].color);
    shows(middle, middle - aside, kBoxes[2].color);
    shows(middle, middle, kBoxes[3].color);
    shows(2, 2, Vector(1));
}
