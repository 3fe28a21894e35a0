// What a person edits while the scene renders, and what the picture shows of it.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/bakeSettings.h"
#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/shaderOwner.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/osl/osl.h"
#include "render/aovs/aovList.h"
#include "res/description/LumoraObjectTag.h"
#include "res/description/ScatterObject.h"
#include "res/description/VPrenderer.h"
#include "scene/liveUpdates.h"
#include "scene/mainGroup.h"
#include "scene/statistics.h"
#include "settings/settings.h"
#include "tests/live/engineDescription.h"
#include "tests/live/liveScene.h"
#include "tests/support/film.h"
#include "tests/support/renderData.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerCommand.h"

namespace {

constexpr Vector kRed{1, 0, 0}, kGreen{0, 1, 0}, kBlue{0, 0, 1};
constexpr Int32 kAlbedo = 2515;

class EditsTest : public LiveScene {
protected:
    void startInViewer() {
        CallCommand(1029499);
        bench::settle();
        ASSERT_TRUE(renderDlg && renderDlg->IsOpen());
        startLive();
    }
    static void edited() {
        EventAdd();
        bench::settle();
    }
    void paint(const Vector& color) const {
        material->SetParameter(kAlbedo, color);
        edited();
    }
    void move(const Vector& place) const {
        cube->SetRelPos(place);
        edited();
    }
    static void press(Int32 command) { renderDlg->commandDispatch(command, BaseContainer()), bench::settle(); }

    static Int32 middleRed() {
        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        Int32 r = -1, g = 0, b = 0;
        if (copyRenderToBitmap(image.get())) image->GetPixel(image->GetBw() / 2, image->GetBh() / 2, r, g, b);
        return r;
    }
    // What stands in the middle of the picture: 'r', 'g' or 'b' for the colour of the cube, '-' for none.
    static char middle() {
        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        if (!copyRenderToBitmap(image.get())) return '?';
        Int32 r = 0, g = 0, b = 0;
        image->GetPixel(image->GetBw() / 2, image->GetBh() / 2, r, g, b);
        const auto leads = [](Int32 one, Int32 other, Int32 third) { return one > 2 * std::max(other, third) + 10; };
        return leads(r, g, b) ? 'r' : leads(g, r, b) ? 'g' : leads(b, r, g) ? 'b' : '-';
    }
    static Bool shows(char color) {
        return bench::waitUntil([=] { return middle() == color; }, 15000);
    }
    static Bool keepsShowing(char color) {
        bench::runFor(1500);
        return middle() == color;
    }
};

} // namespace

TEST_F(EditsTest, EditsMadeInAPauseShowWhenItEnds) {
    startInViewer();
    ASSERT_TRUE(shows('r'));
    for (const Bool sync : {true, false}) {
        SCOPED_TRACE(sync);
        pluginPrefs->syncGeometryUpdates = sync;
        live().PauseRender(true);
        paint(kGreen);
        live().PauseRender(false);
        EXPECT_TRUE(shows('g'));
        live().PauseRender(true);
        move({5000, 0, 0});
        live().PauseRender(false);
        EXPECT_TRUE(shows('-'));
        move({});
        paint(kRed);
        EXPECT_TRUE(shows('r'));
    }
}

TEST_F(EditsTest, AMoviePlaysWithTheTimeLine) {
    const std::string file = home.path + "/film.avi";
    writeFilm(file, "rgb");
    BaseShader* film = addImageTextureToLink(material, nodes::universalMaterial::albedoLink, file);
    film->SetParameter(nodes::imageTexture::lastFrame, 2);
    startInViewer();
    for (const Int32 frame : {0, 2, 1}) {
        document->SetTime(BaseTime(frame, document->GetFps()));
        edited();
        EXPECT_TRUE(shows("rgb"[frame])) << frame;
    }
}

TEST_F(EditsTest, EditsWaitForTheirSwitch) {
    startInViewer();
    ASSERT_TRUE(shows('r'));
    const struct {
        Int32 command;
        std::function<void()> edit;
        char after;
    } cases[] = {
        {viewerCommand::checkMaterials, [&] { paint(kGreen); }, 'g'},
        {viewerCommand::holdUpdates, [&] { paint(kBlue); }, 'b'},
        {viewerCommand::checkGeometry,
         [&] {
             move({5000, 0, 0});
         },
         '-'},
    };
    for (char before = 'r'; const auto& [command, edit, after] : cases) {
        SCOPED_TRACE(command);
        press(command);
        edit();
        EXPECT_TRUE(keepsShowing(before));
        press(command);
        EXPECT_TRUE(shows(after));
        before = after;
    }
}

// Static objects are one mesh of the last send: edits wait for the next one, but nothing is lost or shown twice.
TEST_F(EditsTest, StaticObjectsComeAndGo) {
    startInViewer();
    ASSERT_TRUE(shows('r'));
    press(viewerCommand::allMovable);
    bench::runFor(500);
    EXPECT_TRUE(shows('r'));
    move({5000, 0, 0});
    bench::runFor(500);
    EXPECT_TRUE(shows('r'));
    press(viewerCommand::allMovable);
    EXPECT_TRUE(shows('-'));
    press(viewerCommand::allMovable);
    BaseObject* added = BaseObject::Alloc(objectType::cube);
    static_cast<TextureTag*>(added->MakeTag(tagType::texture))->SetMaterial(addMaterial("green", kGreen));
    document->InsertObject(added);
    edited();
    EXPECT_TRUE(shows('g'));
    BaseObject::Free(added);
    edited();
    EXPECT_TRUE(shows('-'));
}

// Blur shows as after a new send, once the time line has come to rest.
TEST_F(EditsTest, MotionBlurFollowsShutterAndTime) {
    using namespace nodes::cameraTagParam;
    BaseTag* tag = camera->MakeTag(pluginId::LumoraCameraTag);
    tag->SetParameter(shutter, 0.04);
    for (const auto& [id, from, to] : {std::tuple(Int32(animatedMember::position), Vector(), Vector(600, 60, 0)),
                                       std::tuple(Int32(primitiveParam::cubeSize), Vector(10), Vector(50, 10, 10))}) {
        animationTrack(cube, id).SetKey(BaseTime(0, 30), from);
        animationTrack(cube, id).SetKey(BaseTime(60, 30), to);
    }
    BaseTag* objectTag = cube->MakeTag(pluginId::LumoraObjectTag);
    objectTag->SetParameter(objectTagParam::motionBlurMode, Int32(objectTagParam::blurByVertices));
    const auto goTo = [&](Int32 frame) { document->SetTime(BaseTime(frame, 30)); };
    goTo(10);
    startInViewer();

    const auto describe = [] { // while the shutter opens and closes
        Lumora::ApiRootNodeGraph& root = *Lumora::ApiProjectManager::rootNodeGraph();
        const Float32 present = root.time();
        std::string text;
        for (const Float32 seconds : {-0.09F, -0.03F}) {
            root.updateTime(present + seconds);
            text += EngineDescription().of(getMainGroup());
        }
        root.updateTime(present);
        return text;
    };
    const auto addMovingInstance = [&](Float height) {
        BaseObject* instance = BaseObject::Alloc(objectType::instance);
        instance->SetParameter(instanceParam::reference, GeData(BaseLink(cube)));
        AnimationTrack& track = animationTrack(instance, animatedMember::position);
        track.SetKey(BaseTime(0, 30), Vector(0, height, 0));
        track.SetKey(BaseTime(60, 30), Vector(600, height, 0));
        document->InsertObject(instance);
    };
    std::vector<BaseObject*> copies; // each moves in a direction of its own
    const auto addCopy = [&](const BaseObject* object, const Vector& to) {
        copies.push_back(static_cast<BaseObject*>(object->GetClone()));
        AnimationTrack& track = animationTrack(copies.back(), animatedMember::position);
        track.SetKey(BaseTime(0, 30), to * -1);
        track.SetKey(BaseTime(60, 30), to);
        document->InsertObject(copies.back());
    };
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"blur", [&] { tag->SetParameter(blurOn, true); }},
        {"longer", [&] { tag->SetParameter(shutter, 0.08); }},
        {"jump", [&] { goTo(15); }},
        {"play",
         [&] {
             for (Int32 frame = 16; frame < 20; ++frame) goTo(frame), edited();
         }},
        {"fewer frames a second", [&] { document->SetFps(15); }},
        {"as many as before", [&] { document->SetFps(30); }},
        {"no points", [&] { press(viewerCommand::vertexMotionBlur); }},
        {"points", [&] { press(viewerCommand::vertexMotionBlur); }},
        {"place alone", [&] { objectTag->SetParameter(objectTagParam::motionBlurMode, 1); }},
        {"no objects", [&] { press(viewerCommand::objectMotionBlur); }},
        {"objects", [&] { press(viewerCommand::objectMotionBlur); }},
        {"moved by hand",
         [&] {
             cube->SetRelPos({0, 90, 0});
         }}, // until the time changes
        {"shaped by hand", [&] { cube->SetParameter(primitiveParam::cubeSize, Vector(70)); }},
        {"moving instance", [&] { addMovingInstance(100); }},
        {"another one", [&] { addMovingInstance(200); }},
        {"copies",
         [&] {
             addCopy(cube, {0, 600, 0}), addCopy(cube, {0, 0, 600});
         }},
        {"one copy less", [&] { BaseObject::Free(copies.back()); }},
        {"copies of an instance",
         [&] {
             const BaseObject* instance = document->GetFirstObject()->GetNext();
             addCopy(instance, {0, 600, 0}), addCopy(instance, {0, 0, 600});
         }},
        {"one of these less", [&] { BaseObject::Free(copies.back()); }},
        {"still", [&] { tag->SetParameter(blurOn, false); }},
    };
    std::string before = describe();
    for (const auto& [name, edit] : edits) {
        SCOPED_TRACE(name);
        edit();
        edited();
        ASSERT_TRUE(bench::waitUntil([] { return pendingUpdateFlags == 0 && isEngineFree(); }));
        const std::string followed = describe();
        EXPECT_TRUE(followed != before);
        send(privateMessage::startRender, 0, 1);
        before = describe();
        EXPECT_EQ(followed, before);
    }
}

// Its points are as far from the object's middle as before.
TEST_F(EditsTest, AMirroredMeshShowsDespiteMotionBlur) {
    BaseTag* tag = camera->MakeTag(pluginId::LumoraCameraTag);
    tag->SetParameter(nodes::cameraTagParam::shutter, 0.04);
    tag->SetParameter(nodes::cameraTagParam::blurOn, true);
    cube->SetRelPos({5000, 0, 0});
    PolygonObject* mesh = PolygonObject::Alloc(4, 1);
    static_cast<TextureTag*>(mesh->MakeTag(tagType::texture))->SetMaterial(material);
    mesh->MakeTag(pluginId::LumoraObjectTag); // objects with one are blurred
    mesh->GetPolygonsW()[0] = {0, 1, 2, 3};
    mesh->SetRelPos({100, 0, 0});
    document->InsertObject(mesh);
    const auto shape = [&](Float side) {
        const Vector points[] = {{20, -90, 0}, {20, 90, 0}, {200, 90, 0}, {200, -90, 0}};
        for (Int32 i = 0; i < 4; ++i) mesh->GetPointsW()[i] = {points[i].x * side, points[i].y, 0};
        mesh->Message(nodeMessage::MSG_UPDATE);
    };
    shape(1);
    startInViewer();
    ASSERT_TRUE(shows('-'));
    shape(-1);
    edited();
    EXPECT_TRUE(shows('r'));
}

TEST_F(EditsTest, NewMaterialsWaitForTheirSwitch) {
    startInViewer();
    ASSERT_TRUE(shows('r'));
    press(viewerCommand::checkMaterials);
    static_cast<TextureTag*>(cube->GetTag(tagType::texture))->SetMaterial(addMaterial("new", kGreen));
    edited();
    ASSERT_TRUE(bench::waitUntil([] { return middle() != 'r'; }, 15000)); // its mesh is there, without the material
    press(viewerCommand::checkMaterials);
    EXPECT_TRUE(shows('g'));
}

// The cube stands aside; in the middle is an instance of it that shares its mesh.
TEST_F(EditsTest, ACopyKeepsTheLookOfItsGroupWhenTheObjectLeaves) {
    pluginPrefs->sharedMeshInstances = true;
    BaseObject* room = BaseObject::Alloc(objectType::null);
    document->InsertObject(room);
    static_cast<TextureTag*>(room->MakeTag(tagType::texture))->SetMaterial(material);
    BaseTag* own = cube->GetTag(tagType::texture);
    BaseTag::Free(own);
    BaseObject* instance = BaseObject::Alloc(objectType::instance);
    instance->SetParameter(instanceParam::reference, GeData(BaseLink(cube)));
    document->InsertObject(instance, room);
    document->InsertObject(cube, room);
    cube->SetRelPos({5000, 0, 0});
    startInViewer();
    ASSERT_TRUE(shows('r'));
    document->InsertObject(cube);
    edited();
    EXPECT_TRUE(keepsShowing('r'));
}

TEST_F(EditsTest, SettingsFollowScriptsAndUndo) {
    constexpr Int32 kExposure = 3041;
    startInViewer();
    const auto engineExposure = [] {
        return engineContent->renderTarget->connectedNode(Lumora::Pin::imager)->getPinFloat(Lumora::Pin::exposure);
    };
    document->StartUndo();
    document->AddUndo(undo::UNDOTYPE_CHANGE, document);
    BaseContainer settings = document->GetDataInstance()->GetContainer(documentParam::renderSettings);
    settings.SetFloat(kExposure, 3);
    document->GetDataInstance()->SetContainer(documentParam::renderSettings, settings);
    document->EndUndo();
    edited();
    EXPECT_EQ(engineExposure(), 3);
    liveSettings->setByName("Ci", "gamma", true, 1.5); // writes all
    EXPECT_EQ(document->GetDataInstance()->GetContainer(documentParam::renderSettings).GetFloat(kExposure), 3);
    document->DoUndo();
    bench::settle();
    EXPECT_EQ(engineExposure(), 1);
}

// Whenever an edit is made, the picture shows it, and its undo and redo.
TEST_F(EditsTest, EveryEditCanBeTakenBackAndMadeAgain) {
    // The front of the cube is a mesh of its own, whose polygon is selected by a tag.
    PolygonObject* front = PolygonObject::Alloc(4, 1);
    const Vector corners[] = {{-90, -90, -110}, {-90, 90, -110}, {90, 90, -110}, {90, -90, -110}};
    std::copy(std::begin(corners), std::end(corners), front->GetPointsW());
    front->GetPolygonsW()[0] = {0, 1, 2, 3};
    static_cast<TextureTag*>(front->MakeTag(tagType::texture))->SetMaterial(material);
    auto* selection = SelectionTag::Alloc();
    selection->SetName("front");
    selection->GetSelectionW().Select(0, 0);
    front->InsertTag(selection);
    document->InsertObject(front);
    BaseMaterial *other = addMaterial("other", kBlue), *shared = addMaterial("shared", kRed);
    BaseList2D* color = addShaderToLink(shared, nodes::universalMaterial::albedoLink, pluginId::RgbSpectrum);
    color->SetParameter(nodes::rgbSpectrum::color, kRed);
    startInViewer();
    ASSERT_TRUE(shows('r'));

    const auto change = [&](BaseList2D* node, Int32 parameter, const GeData& value) {
        document->AddUndo(undo::UNDOTYPE_CHANGE, node);
        node->SetParameter(parameter, value);
    };
    using Step = std::function<void()>;
    const auto atOnce = [&](const Step& step) { step(), edited(); };
    const auto inAPause = [&](const Step& step) {
        live().PauseRender(true);
        step();
        edited();
        live().PauseRender(false);
    };
    const auto afterAnotherDocument = [&](const Step& step) {
        BaseDocument* looked = BaseDocument::Alloc();
        InsertDocument(looked);
        SetActiveDocument(looked);
        bench::settle();
        SetActiveDocument(document);
        bench::settle();
        CloseDocument(looked);
        step();
        edited();
    };
    const auto blacken = [&] { change(material, kAlbedo, Vector()); };
    const struct {
        const char* name;
        std::function<void(const Step&)> when;
        Step edit;
        char shown;
    } edits[] = {
        {"black", atOnce, blacken, '-'},
        {"in a pause", inAPause, blacken, '-'},
        {"after a look at another document", afterAnotherDocument, blacken, '-'},
        {"a shader that two materials share", atOnce,
         [&] {
             change(material, nodes::universalMaterial::albedoLink, GeData(BaseLink(color)));
             change(color, nodes::rgbSpectrum::color, kGreen);
         },
         'g'},
        {"a material for some polygons", atOnce,
         [&] {
             auto* tag = static_cast<TextureTag*>(BaseTag::Alloc(tagType::texture));
             tag->SetMaterial(other);
             tag->SetParameter(textureTagParam::selection, String("front"));
             front->InsertTag(tag, front->GetTag(tagType::texture));
             document->AddUndo(undo::UNDOTYPE_NEW, tag);
         },
         'b'},
    };
    for (const auto& [name, when, edit, shown] : edits) {
        SCOPED_TRACE(name);
        when([&] {
            document->StartUndo();
            edit();
            document->EndUndo();
        });
        EXPECT_TRUE(shows(shown));
        when([&] { EXPECT_TRUE(document->DoUndo()); });
        EXPECT_TRUE(shows('r'));
        when([&] { EXPECT_TRUE(document->DoRedo()); });
        EXPECT_TRUE(shows(shown));
        when([&] { document->DoUndo(); });
    }
}

// Each of these takes longer than the window may stand still for all together.
TEST_F(EditsTest, ManyNewMaterialsArriveOneAfterTheOther) {
    startInViewer();
    ASSERT_TRUE(shows('r'));
    ASSERT_TRUE(bench::waitUntil([] { return pendingUpdateFlags == 0 && isEngineFree(); }));
    constexpr Int32 kMaterials = 4, kPixels = 1024;
    pluginPrefs->oslHostShaders = false;
    shdTextSize = kPixels;
    for (Int32 i = 0; i < kMaterials; ++i) {
        BaseMaterial* made = BaseMaterial::Alloc(materialType::standardMaterial);
        BaseShader* noise = BaseShader::Alloc(shaderType::noiseShader);
        for (const Int32 color : {noiseShaderParam::color1, noiseShaderParam::color2})
            noise->SetParameter(color, kGreen);
        made->InsertShader(noise);
        made->SetParameter(standardParam::colorLink, GeData(BaseLink(noise)));
        document->InsertMaterial(made);
        // The first one comes to stand behind the others.
        if (i == 0) static_cast<TextureTag*>(cube->GetTag(tagType::texture))->SetMaterial(made);
    }
    checkMaterialUpdates();
    EXPECT_NE(pendingUpdateFlags & updateOfMaterials, 0);
    edited();
    EXPECT_TRUE(shows('g'));
}

TEST_F(EditsTest, ASendOrARestartEndsThePause) {
    startInViewer();
    for (const auto& [message, color, shown] : {std::tuple(privateMessage::startRender, kGreen, 'g'),
                                                std::tuple(privateMessage::restartRender, kBlue, 'b')}) {
        live().PauseRender(true);
        paint(color);
        send(message, 0, 1);
        EXPECT_FALSE(Lumora::ApiRenderEngine::isRenderingPaused());
        EXPECT_TRUE(shows(shown)) << shown;
    }
}

TEST_F(EditsTest, ASlowSceneGetsItsSamplesBack) {
    startInViewer();
    ASSERT_TRUE(shows('r'));
    pluginPrefs->perfTimerMs = -1; // every check is too slow
    const auto slowed = [] {
        return std::ranges::count(statusTexts(), true,
                                  [](const String& text) { return text.Contains("disable indrag"); });
    };
    move({1, 0, 0});
    ASSERT_TRUE(bench::waitUntil([&] { return slowed() > 0; }));
    EXPECT_TRUE(bench::waitUntil([] { return Lumora::ApiRenderEngine::getSubSampleMode() == 1; }, 5000));
    EXPECT_TRUE(inDragEnabled);
}

TEST_F(EditsTest, TheFirstEditsAfterOpeningTheViewerShow) {
    startInViewer();
    for (const auto& [color, shown] : {std::pair(kGreen, 'g'), std::pair(kBlue, 'b'), std::pair(kRed, 'r')}) {
        paint(color);
        EXPECT_TRUE(shows(shown)) << shown;
    }
}

// The engine draws the patterns that say where clones stand, and does not run yet when a scene is opened.
TEST_F(EditsTest, ClonesOnAPatternShowFromTheFirstSend) {
    BaseObject* scatter = BaseObject::Alloc(pluginId::ScatterObject);
    document->InsertObject(scatter);
    cube->Remove();
    document->InsertObject(cube, scatter);
    PolygonObject* ground = PolygonObject::Alloc(4, 1);
    document->InsertObject(ground);
    const Vector corners[] = {{-200, -200, 0}, {-200, 200, 0}, {200, 200, 0}, {200, -200, 0}};
    std::ranges::copy(corners, ground->GetPointsW());
    ground->GetPolygonsW()[0] = {0, 1, 2, 3};
    UVWTag* uvws = UVWTag::Alloc(1);
    uvws->GetDataW()[0] = {{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}};
    ground->InsertTag(uvws);
    scatter->SetParameter(scatterParam::surface, BaseLink(ground));
    scatter->SetParameter(scatterParam::type, Int32(scatterParam::polygons));
    scatter->SetParameter(scatterParam::densityMinimum, 0.9);
    addShaderToLink(scatter, scatterParam::densityShader, pluginId::ChecksMixTexture);
    edited();
    startInViewer();
    EXPECT_TRUE(shows('r'));
}

// A tag asks in the midst of an edit, and messages come at any time.
TEST_F(EditsTest, WhoAsksBeforeTheHostHasEvaluatedAnEditLosesNothing) {
    startInViewer();
    ASSERT_TRUE(shows('r'));
    for (const Float size : {0.5, 2000.0, 200.0}) {
        SCOPED_TRACE(size);
        cube->SetParameter(primitiveParam::cubeSize, Vector(size));
        RequestUpdate(updateOfAll);
        edited();
        EXPECT_TRUE(shows(size < 1 ? '-' : 'r'));
    }
    cube->SetRelPos({5000, 0, 0});
    RequestUpdate(updateOfAll);
    edited();
    EXPECT_TRUE(shows('-'));
}

TEST_F(EditsTest, AShaderOfAStackedMaterialIsFollowedAtOnce) {
    BaseMaterial* top = addMaterial("top", kRed);
    BaseList2D* albedo = addShaderToLink(top, nodes::universalMaterial::albedoLink, pluginId::RgbSpectrum);
    albedo->SetParameter(nodes::rgbSpectrum::color, kRed);
    BaseList2D* opacity = addShaderToLink(top, nodes::universalMaterial::opacityLink, pluginId::FloatTexture);
    opacity->SetParameter(1080, 1.0);
    auto* tag = static_cast<TextureTag*>(BaseTag::Alloc(tagType::texture));
    tag->SetMaterial(top);
    cube->InsertTag(tag, cube->GetTag(tagType::texture));
    startInViewer();
    ASSERT_TRUE(shows('r'));
    for (const auto& [color, shown] : {std::pair(kGreen, 'g'), std::pair(kBlue, 'b'), std::pair(kRed, 'r')}) {
        albedo->SetParameter(nodes::rgbSpectrum::color, color);
        edited();
        EXPECT_TRUE(shows(shown)) << shown;
        edited();
    }
}

TEST_F(EditsTest, ThePictureFollowsTheCodeEditor) {
    BaseList2D* texture = addShaderToLink(material, nodes::universalMaterial::albedoLink, pluginId::OslTexture);
    texture->SetParameter(1901, "shader s(float green = 1, output color out = 0) { out = color(1, 0, 0); }");
    startInViewer();
    ASSERT_TRUE(shows('r'));
    editOslCode(texture);
    GeDialog* editor = bench::findWindow(oslEditorWindow);
    ASSERT_TRUE(editor);
    const auto replace = [&](const char* text, const char* with) {
        EXPECT_TRUE(bench::type(*editor, 1008, text) && bench::type(*editor, 1009, with));
        EXPECT_TRUE(bench::press(*editor, 1010) && bench::press(*editor, 1003));
        bench::settle();
    };
    replace("1, 0, 0", "0, green, 1 - green");
    EXPECT_TRUE(shows('g'));
    AttributeView({texture}).edit(3300, 0.0);
    EXPECT_TRUE(shows('b'));
    replace("0, green, 1", "0, nothing, 1");
    EXPECT_TRUE(keepsShowing('b'));
    EXPECT_TRUE(bench::look(*editor, 1005).value.GetString().Contains("'nothing'"));
    replace("0, nothing, 1 - green", "1 - green, 0, 0");
    EXPECT_TRUE(shows('r')); // the input has kept its value
}

TEST_F(EditsTest, APreviewEndsWithItsMaterial) {
    BaseMaterial* shown = addMaterial("shown", kGreen);
    startInViewer();
    ASSERT_TRUE(shows('r'));
    setMaterialPreviewMode(true, shown);
    EXPECT_TRUE(shows('g'));
    shown->Remove();
    BaseMaterial::Free(shown);
    edited();
    EXPECT_TRUE(shows('r'));
}

TEST_F(EditsTest, AnotherDocumentIsLookedAtWithoutHarm) {
    startInViewer();
    ASSERT_TRUE(shows('r'));
    BaseDocument* other = BaseDocument::Alloc();
    InsertDocument(other);
    SetActiveDocument(other);
    bench::settle();
    EXPECT_EQ(liveSettings->getDoc(), other);
    for (Int32 i = 0; i < 3; ++i) press(viewerCommand::clayModes);
    const auto engineExposure = [] {
        return engineContent->renderTarget->connectedNode(Lumora::Pin::imager)->getPinFloat(Lumora::Pin::exposure);
    };
    const Float32 exposure = engineExposure();
    liveSettings->setByName("Ci", "exposure", true, 7);
    EXPECT_EQ(engineExposure(), exposure);

    SetActiveDocument(document);
    bench::settle();
    paint(kGreen);
    EXPECT_TRUE(shows('g'));
    liveSettings->setByName("Ci", "exposure", true, 2);
    EXPECT_EQ(engineExposure(), 2);
    liveSettings->envClr = {}; // night
    liveSettings->writeToDoc(allParts);
    edited();
    EXPECT_TRUE(shows('-'));
}

TEST_F(EditsTest, TheHostsRenderSettingsChangeOnlyPasses) {
    BaseVideoPost* videoPost = addRenderer(document);
    startInViewer();
    liveSettings->setByCode({}, fourCC("LCKR"), false, 1);
    liveSettings->setByName("Ci", "exposure", true, 3);
    const Int32 space = liveSettings->colorSpace;
    videoPost->SetParameter(videoPostParam::timeLimit, 5.0);
    edited();
    liveSettings->setByName("Ci", "gamma", true, 1.5);
    liveSettings->readPrmsFrScn(false);
    EXPECT_TRUE(liveSettings->lockRes);
    EXPECT_EQ(liveSettings->Ci.exposure, 3);
    EXPECT_EQ(liveSettings->colorSpace, space);
}

TEST_F(EditsTest, NothingIsReadThatWasDeleted) {
    BaseVideoPost* videoPost = addRenderer(document);
    BaseShader* aov = BaseShader::Alloc(pluginId::RenderPassAOV);
    videoPost->InsertShader(aov);
    videoPost->SetParameter(videoPostParam::aovCount, 1);
    videoPost->SetParameter(videoPostParam::firstAov, GeData(BaseLink(aov)));
    BaseList2D* color = addShaderToLink(material, nodes::universalMaterial::albedoLink, pluginId::RgbSpectrum);
    startInViewer();
    BaseList2D* shaders[] = {aov, color};
    for (BaseList2D*& shader : shaders) BaseList2D::Free(shader);
    showSceneInfo();
    edited();
    paint(kGreen);
    EXPECT_TRUE(shows('g'));

    BaseDocument* next = BaseDocument::Alloc();
    InsertDocument(next);
    SetActiveDocument(next);
    CloseDocument(document);
    bench::settle();
    EXPECT_EQ(engineContent->document, nullptr);
    EXPECT_EQ(matMngr->getCount(), 0);
    EXPECT_EQ(live().renderState, stateClosed);
    send(privateMessage::kernelChanged, kernelPathTracing, UInt64(-1));
    press(viewerCommand::lockResolution);
    showSceneInfo();
    liveSettings->readPrmsFrScn(false);
    EXPECT_EQ(liveSettings->kernelType, kernelPathTracing);
}

TEST_F(EditsTest, EveryOldDocumentIsConvertedOnce) {
    constexpr Int32 kExposure = 3041, kVersion = 3225;
    startLive();
    for (Int32 i = 0; i < 2; ++i) {
        BaseDocument* old = BaseDocument::Alloc();
        BaseContainer settings;
        settings.SetInt32(kVersion, 2159999);
        settings.SetFloat(kExposure, 1);
        old->GetDataInstance()->SetContainer(documentParam::renderSettings, settings);
        InsertDocument(old);
        for (BaseDocument* shown : {old, document, old}) {
            SetActiveDocument(shown);
            bench::settle();
        }
        EXPECT_NEAR(liveSettings->Ci.exposure, 0.590236, 1e-5);
    }
}

// The host's colours are meant otherwise then.
TEST_F(EditsTest, TheLinearWorkflowOfTheDocumentCountsAtOnce) {
    BaseMaterial* plain = BaseMaterial::Alloc(materialType::standardMaterial);
    plain->SetParameter(standardParam::color, Vector(0.5));
    plain->SetChannelState(materialChannel::reflectance, false);
    document->InsertMaterial(plain);
    static_cast<TextureTag*>(cube->GetTag(tagType::texture))->SetMaterial(plain);
    startInViewer();
    const auto sent = [&] {
        const Lumora::ApiNode* node = matMngr->getApiMat(plain);
        const Lumora::ApiNode* color = node ? node->connectedNode(Lumora::Pin::diffuse) : nullptr;
        return color ? color->getFloat3(Lumora::Attribute::value).x : -1;
    };
    constexpr Float32 kLinear = 0.214F;
    for (const Bool isLinear : {true, false, true}) {
        document->SetParameter(documentParam::linearWorkflow, Int32(isLinear));
        edited();
        const Float32 expected = isLinear ? 0.5F : kLinear;
        EXPECT_TRUE(bench::waitUntil([&] { return std::abs(sent() - expected) < 0.01F; }, 5000)) << sent();
    }
}

// Nobody edits them then either.
TEST_F(EditsTest, OutputsFollowTheColorsAndTheTimeOfTheDocument) {
    enum : Int32 { image = 5, lightMixer = 11 };
    constexpr Int32 kKind = 1900, kSunColor = 1701, kFile = 1100, kLastFrame = 2001, kSunPin = 3;
    BaseVideoPost* const videoPost = addRenderer(document);
    videoPost->SetParameter(videoPostParam::aovInputCount, 2);
    for (const Int32 kind : {image, lightMixer}) {
        BaseShader* const output = BaseShader::Alloc(pluginId::AOVNode);
        videoPost->InsertShader(output);
        output->SetParameter(kKind, kind);
        output->SetParameter(kSunColor, Vector(0.5));
        output->SetParameter(kFile, String(home.path + "/sky_0.png"));
        output->SetParameter(kLastFrame, 3);
        videoPost->SetParameter(videoPostParam::firstAovInput + (kind == image ? 0 : 1), GeData(BaseLink(output)));
    }
    const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
    picture->Init(1, 1);
    for (const char* name : {"/sky_0.png", "/sky_2.png"})
        picture->Save(Filename(home.path + name), fileFormat::FILTER_PNG, nullptr, 0);
    startInViewer();
    const auto output = [](Int32 input) {
        const Lumora::ApiNode* all = engineContent->renderTarget->inputNode(Lumora::Pin::aovOutputGroup);
        return all ? all->connectedNodeIx(input) : nullptr;
    };
    ASSERT_TRUE(output(0) && output(1));
    for (const Int32 frame : {0, 2}) {
        document->SetTime(BaseTime(frame, document->GetFps()));
        edited();
        const String expected = home.path + "/sky_" + std::to_string(frame) + ".png";
        EXPECT_TRUE(bench::waitUntil(
            [&] { return String(output(0)->getString(Lumora::Attribute::fileName)) == expected; }, 3000))
            << output(0)->getString(Lumora::Attribute::fileName);
    }
    for (const Int32 isLinear : {1, 0}) {
        document->SetParameter(documentParam::linearWorkflow, isLinear);
        edited();
        const Float32 expected = isLinear ? 0.5F : 0.214F;
        EXPECT_TRUE(
            bench::waitUntil([&] { return std::abs(output(1)->getPinFloat3Ix(kSunPin).x - expected) < 0.01F; }, 3000))
            << isLinear;
    }
}

// Boxes of the node editor lie side by side below the video post.
TEST_F(EditsTest, OutputsFollowEditsOfTheirInputs) {
    enum : Int32 { color = 6, clamp = 8 };
    constexpr Int32 kKind = 1900, kColor = 1803, kInput = 1830;
    BaseVideoPost* const videoPost = addRenderer(document);
    BaseShader *const output = BaseShader::Alloc(pluginId::AOVNode), *const input =
                                                                         BaseShader::Alloc(pluginId::AOVNode);
    for (BaseShader* each : {output, input}) {
        insertShader(videoPost, each);
        each->SetParameter(kKind, each == output ? clamp : color);
    }
    videoPost->SetParameter(videoPostParam::aovInputCount, 1);
    connectShader(videoPost, videoPostParam::firstAovInput, output);
    connectShader(output, kInput, input);
    startInViewer();
    input->SetParameter(kColor, Vector(0.75));
    edited();
    EXPECT_TRUE(bench::waitUntil(
        [] {
            const Lumora::ApiNode* all = engineContent->renderTarget->inputNode(Lumora::Pin::aovOutputGroup);
            const Lumora::ApiNode* shown = all ? all->connectedNodeIx(0) : nullptr;
            const Lumora::ApiNode* below = shown ? shown->connectedNode(Lumora::Pin::input) : nullptr;
            return below && below->getPinFloat3Ix(0).x == 0.75F;
        },
        3000));
}

// The pass keeps its node then.
TEST_F(EditsTest, PassesFollowEditsOfTheirOptions) {
    constexpr Int32 kDepthMax = 3392, kTexture = 1812, kColor = 1200;
    BaseVideoPost* const videoPost = addRenderer(document);
    videoPost->SetParameter(videoPostParam::passesOn, true);
    BaseShader* const depth = addRenderAov(videoPost, Lumora::NodeType::zDepthAov);
    BaseShader* const global = addRenderAov(videoPost, Lumora::NodeType::globalTextureAov);
    BaseShader* const texture = BaseShader::Alloc(pluginId::RgbSpectrum);
    insertShader(videoPost, texture);
    connectShader(global, kTexture, texture);
    startInViewer();
    const auto showPass = [](Int32 pass) {
        setDisplayPass(pass, Lumora::Pin::none);
        liveSettings->applyRenderPasses(true);
    };
    showPass(Lumora::renderPass::globalTexture1);
    for (const auto& [color, letter] : {std::pair(kBlue, 'b'), {kGreen, 'g'}}) {
        texture->SetParameter(kColor, color);
        edited();
        EXPECT_TRUE(shows(letter)) << letter;
    }
    showPass(Lumora::renderPass::zDepth);
    for (const Float most : {10.0, 20.0}) { // metres; the cube is 5 away
        depth->SetParameter(kDepthMax, most);
        edited();
        EXPECT_TRUE(bench::waitUntil([&] { return std::abs(middleRed() - 255 * 5 / most) < 3; }, 15000)) << most;
    }
}

// The host counts none of these as a change of an object.
TEST_F(EditsTest, UnitAndHiddenObjectsAreFollowed) {
    startInViewer();
    ASSERT_TRUE(shows('r'));
    for (const Bool isHidden : {true, false}) {
        cube->ChangeNBit(nodeBit::renderHidden, isHidden);
        edited();
        EXPECT_TRUE(shows(isHidden ? '-' : 'r'));
    }
    UnitScaleData metres;
    metres.metres = 1;
    document->GetDataInstance()->SetCustomData(documentParam::unitScale, metres);
    edited();
    EXPECT_TRUE(bench::waitUntil([] { return sceneScale == 1 && live().renderState == stateRendering; }));
    EXPECT_TRUE(shows('r'));
}
