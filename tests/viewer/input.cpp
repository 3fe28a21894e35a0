// Mouse and keys in the live image.
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/messages.h"
#include "core/objects/camera.h"
#include "platform/engine/testing.h"
#include "tests/viewer/liveViewer.h"
#include "viewer/connectLibrary.h"
#include "viewer/picking.h"
#include "viewer/viewerState.h"

#include <numbers>

namespace {

class ViewerInput : public LiveViewerTest {
protected:
    void SetUp() override {
        LiveViewerTest::SetUp();
        camera = BaseObject::Alloc(objectType::camera);
        camera->SetRelPos({0, 0, -600});
        document->InsertObject(camera);
        setSceneCamera(document, camera);
        red = addMaterial(*cube, {1, 0, 0});
        second = BaseObject::Alloc(objectType::cube);
        second->SetRelPos({200, 0, 0});
        document->InsertObject(second);
        blue = addMaterial(*second, {0, 0, 1});
        answerPick({}); // the host's view shows nothing
        EventAdd();
        bench::settle();
        liveSettings->setByName("DL", "maxsamples", false, 8);
        sendScene();
        ASSERT_TRUE(waitForLevel());
        middle = {view().GetWidth() / 2, view().GetHeight() / 2};
        ASSERT_TRUE(bench::waitUntil([&] { return materialAt(middle) == red; }));
    }
    BaseMaterial* addMaterial(BaseObject& object, const Vector& color) const {
        constexpr Int32 kAlbedo = 2515;
        BaseMaterial* made = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        made->SetParameter(kAlbedo, color);
        document->InsertMaterial(made);
        static_cast<TextureTag*>(object.MakeTag(tagType::texture))->SetMaterial(made);
        return made;
    }
    static RenderView& view() { return renderDlg->view; }
    static BaseMaterial* materialAt(bench::Point at) {
        const BLPoint image = view().viewToImage(at.x, at.y);
        return pickMaterial(2, image.x, image.y);
    }
    static BaseMaterial* materialOf(BaseObject& object) {
        return static_cast<TextureTag*>(object.GetTag(tagType::texture))->GetMaterial();
    }

    BaseObject *camera = nullptr, *second = nullptr; // right of the first cube
    BaseMaterial *red = nullptr, *blue = nullptr;
    bench::Point middle;
};

} // namespace

TEST_F(ViewerInput, EachMoveOfTheCameraIsOneUndoStep) {
    const Matrix before = camera->GetMg();
    const auto drag = [&](Int32 button) {
        const std::vector<bench::Point> path = {middle, {middle.x + 5, middle.y}, {middle.x + 12, middle.y}};
        EXPECT_TRUE(bench::drag(view(), path, {.button = button, .qualifier = qualifier::qualifierAlt}));
        bench::settle();
        return camera->GetMg();
    };
    const auto takeBack = [&] {
        ASSERT_TRUE(document->DoUndo());
        EXPECT_EQ(camera->GetMg(), before);
    };
    const Matrix orbited = drag(mouseChannel::mouseLeft); // about the front of the cube, which turns with the mouse
    EXPECT_LT(orbited.off.x, -50);
    EXPECT_NEAR((orbited.off - Vector(0, 0, -100)).GetLength(), 500, 5);
    EXPECT_GT(orbited.v3.x, 0.1);
    takeBack();

    const Matrix panned = drag(mouseChannel::mouseMiddle); // the cube stays under the mouse
    EXPECT_NEAR(panned.off.x, -12.0 / 80 * 500, 2);
    EXPECT_EQ(panned.v3, before.v3);
    takeBack();

    const Matrix nearer = drag(mouseChannel::mouseRight);
    EXPECT_GT(nearer.off.z, -500);
    EXPECT_LT(nearer.off.z, -100);
    takeBack();
    EXPECT_FALSE(document->DoUndo());
}

TEST_F(ViewerInput, TheCameraOfAViewIsMovedWithoutAnEdit) {
    setSceneCamera(document, nullptr);
    EventAdd();
    bench::settle();
    ASSERT_TRUE(waitForLevel());
    const BaseObject* used = getRenderCamera(document);
    ASSERT_TRUE(used && used != camera);
    const Matrix before = used->GetMg();
    for (const Int32 button : {mouseChannel::mouseLeft, mouseChannel::mouseMiddle, mouseChannel::mouseRight}) {
        const Matrix last = used->GetMg();
        EXPECT_TRUE(bench::drag(view(), {middle, {middle.x + 5, middle.y}, {middle.x + 12, middle.y}},
                                {.button = button, .qualifier = qualifier::qualifierAlt}));
        bench::settle();
        EXPECT_NE(used->GetMg(), last) << button;
    }
    EXPECT_FALSE(document->DoUndo());
    EXPECT_NE(used->GetMg(), before);
}

// Its image is as wide at every distance.
TEST_F(ViewerInput, AnOrthographicCameraIsPannedAndMagnified) {
    camera->SetParameter(cameraParam::projection, 1);
    camera->SetParameter(cameraParam::zoom, 5.0);
    EventAdd();
    ASSERT_TRUE(bench::waitUntil([&] {
        const Lumora::ApiNode* lens = engineContent->renderTarget->connectedNode(Lumora::Pin::camera);
        return lens->getPinBool(Lumora::Pin::orthographic) && !isLagging();
    }));
    const Matrix before = camera->GetMg();
    const auto drag = [&](Int32 button) {
        EXPECT_TRUE(bench::drag(view(), {middle, {middle.x + 4, middle.y}, {middle.x + 8, middle.y}},
                                {.button = button, .qualifier = qualifier::qualifierAlt}));
        bench::settle();
    };
    drag(mouseChannel::mouseMiddle);
    EXPECT_NEAR(camera->GetMg().off.x, -8.0 / 80 * 2900 / 5, 2); // the scene stays under the mouse
    ASSERT_TRUE(document->DoUndo());
    drag(mouseChannel::mouseRight);
    EXPECT_EQ(camera->GetMg(), before);
    GeData zoom;
    camera->GetParameter(cameraParam::zoom, zoom);
    EXPECT_GT(zoom.GetFloat(), 6);
    ASSERT_TRUE(document->DoUndo());
    camera->GetParameter(cameraParam::zoom, zoom);
    EXPECT_EQ(zoom.GetFloat(), 5);
}

// No view of the host shows what these see.
TEST_F(ViewerInput, CamerasOfOtherKindsArePannedAndPickedThrough) {
    const struct {
        Int32 kind;
        Float heading, width; // of the image, at the cube
        bench::Point at;
    } cases[] = {
        {nodes::cameraKind::osl, 0, 2 * 500 / std::numbers::sqrt3, middle},
        {nodes::cameraKind::panoramic, 0, 2 * std::numbers::pi * 500, middle},
        {nodes::cameraKind::panoramic, std::numbers::pi, 2 * std::numbers::pi * 500, {middle.x - 40, middle.y}}};
    BaseTag* tag = camera->MakeTag(pluginId::LumoraCameraTag);
    answerPick({second});
    for (const auto& [kind, heading, width, at] : cases) {
        SCOPED_TRACE(heading);
        camera->SetRelRot({heading, 0, 0});
        tag->SetParameter(nodes::cameraTagParam::cameraType, kind);
        EventAdd();
        const Lumora::NodeType type = variantOf(nodes::tags::camera, kind).type;
        const BLPoint image = view().viewToImage(at.x, at.y);
        EXPECT_TRUE(bench::waitUntil([&, position = Vector()]() mutable {
            return engineContent->renderTarget->connectedNode(Lumora::Pin::camera)->type() == type && !isLagging() &&
                   pickObject(true, position, image.x, image.y, at.x, at.y) == cube;
        }));
        EXPECT_TRUE(bench::drag(view(), {at, {at.x + 4, at.y}, {at.x + 8, at.y}},
                                {.button = mouseChannel::mouseMiddle, .qualifier = qualifier::qualifierAlt}));
        bench::settle();
        EXPECT_NEAR(camera->GetMg().off.x, -8.0 / 80 * width, 5); // the cube stays under the mouse
        ASSERT_TRUE(document->DoUndo());
    }
}

TEST_F(ViewerInput, TheImageIsZoomedAboutTheMouseAndPanned) {
    const bench::Point corner = {middle.x + 20, middle.y + 10};
    liveSettings->setByCode({}, fourCC("CSCL"), false, 9);
    const BLPoint before = view().viewToImage(corner.x, corner.y);
    EXPECT_TRUE(bench::wheel(view(), corner, 1));
    EXPECT_FLOAT_EQ(liveSettings->viewZoom, 9.1);
    EXPECT_NEAR(view().viewToImage(corner.x, corner.y).x, before.x, 0.2);
    for (Int32 i = 0; i < 12; ++i) bench::wheel(view(), corner, 1);
    EXPECT_FLOAT_EQ(liveSettings->viewZoom, 10);

    const BLPoint held = view().viewToImage(middle.x, middle.y);
    EXPECT_TRUE(bench::drag(view(), {middle, {middle.x + 9, middle.y}, {middle.x + 30, middle.y - 20}},
                            {.button = mouseChannel::mouseMiddle}));
    const BLPoint moved = view().viewToImage(middle.x + 30, middle.y - 20);
    EXPECT_NEAR(moved.x, held.x, 0.2);
    EXPECT_NEAR(moved.y, held.y, 0.2);

    const auto expectWhole = [] {
        EXPECT_FLOAT_EQ(liveSettings->viewZoom, 1);
        EXPECT_EQ(std::pair(view().pan.x, view().pan.y), std::pair(0.0, 0.0));
    };
    ASSERT_TRUE(bench::enter(*renderDlg, viewerCommand::viewScale, 1.0));
    expectWhole();
    EXPECT_TRUE(bench::drag(view(), {middle, corner}, {.button = mouseChannel::mouseMiddle}));
    ASSERT_NE(view().pan.x, 0);
    SpecialEventAdd(privateMessage::resetSettings);
    bench::settle();
    expectWhole();
}

TEST_F(ViewerInput, AMaterialIsCopiedFromObjectToObject) {
    const bench::Point right = {middle.x + 28, middle.y};
    ASSERT_EQ(materialAt(right), blue);
    EXPECT_TRUE(bench::click(view(), middle, {.qualifier = qualifier::qualifierCtrl}));
    EXPECT_EQ(document->GetActiveMaterial(), red);
    EXPECT_TRUE(
        bench::click(view(), right, {.button = mouseChannel::mouseRight, .qualifier = qualifier::qualifierCtrl}));
    EXPECT_EQ(materialOf(*second), red);
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(materialOf(*second), blue);
}

TEST_F(ViewerInput, WhatLiesBehindTheInfoBarIsNotClicked) {
    cube->SetRelScale({9, 9, 1}); // fills the image, as the image does the window
    EventAdd();
    liveSettings->setByCode({}, fourCC("LCKR"), false, 0);
    ASSERT_TRUE(bench::resizeWindow(*renderDlg, 700, 500));
    bench::settle(); // the toolbar takes as many lines as it needs
    const bench::Point onBar = {view().GetWidth() / 2, view().GetHeight() - 10}, above = {onBar.x, onBar.y - 40};
    ASSERT_TRUE(bench::waitUntil([&] { return !isLagging() && materialAt(onBar) == red; }));
    for (const auto& [at, picked] : {std::pair(onBar, blue), std::pair(above, red)}) {
        document->SetActiveMaterial(blue);
        bench::click(view(), at, {.qualifier = qualifier::qualifierCtrl});
        EXPECT_EQ(document->GetActiveMaterial(), picked);
    }
    const auto material = [&] { return materialOf(*cube); };
    bench::dropNodes(view(), onBar, {blue});
    EXPECT_EQ(material(), red);
    bench::dropNodes(view(), above, {blue});
    EXPECT_EQ(material(), blue);
}

TEST_F(ViewerInput, AMaterialThatFindsNothingBelowSaysSo) {
    ASSERT_TRUE(bench::press(*renderDlg, viewerCommand::stopReset));
    bench::settle();
    bench::dropNodes(view(), middle, {blue});
    EXPECT_TRUE(statusTexts().back().Contains("no object at this place"));
    EXPECT_EQ(materialOf(*cube), red);
}

TEST_F(ViewerInput, AMaterialThatIsMadeInTheImageGoesInOneUndoStep) {
    constexpr Int32 kGlossy = 900016;
    answerPopup(kGlossy);
    EXPECT_TRUE(bench::click(view(), middle, {.button = mouseChannel::mouseRight}));
    EXPECT_NE(materialOf(*cube), red);
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(materialOf(*cube), red);
    EXPECT_EQ(document->GetFirstMaterial(), blue);
}

TEST_F(ViewerInput, AnObjectIsSelectedAndMoved) {
    const Vector before = cube->GetMg().off;
    EXPECT_TRUE(bench::drag(view(), {middle, {middle.x + 4, middle.y}, {middle.x + 8, middle.y}},
                            {.qualifier = qualifier::qualifierShift}));
    EXPECT_EQ(document->GetActiveObject(), cube);
    EXPECT_NEAR(cube->GetMg().off.x, 8.0 / 80 * 500, 2);
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(cube->GetMg().off, before);
}

TEST_F(ViewerInput, TheImageIsWorkedInWhileAnotherDocumentIsActive) {
    const auto getExposure = [] {
        return engineContent->renderTarget->connectedNode(Lumora::Pin::imager)->getPinFloat(Lumora::Pin::exposure);
    };
    const Float exposure = getExposure();
    view().zoomTo(2);
    BaseDocument* other = BaseDocument::Alloc();
    InsertDocument(other);
    SetActiveDocument(other);
    bench::settle();
    EXPECT_EQ(view().getZoom(), 2); // of the image, not of the document that the user looks at
    view().zoomTo(1);
    liveSettings->setByName("Ci", "exposure", false, 3 * exposure);
    ASSERT_TRUE(waitForLevel());

    constexpr Int32 kCreateGlossy = 900016, kCreateObjectTag = 900006;
    for (const Int32 entry : {kCreateGlossy, kCreateObjectTag}) {
        answerPopup(entry);
        EXPECT_TRUE(bench::click(view(), middle, {.button = mouseChannel::mouseRight}));
        bench::settle();
        EXPECT_EQ(getRenderedDocument(), document);
        EXPECT_TRUE(bench::waitUntil([&] { return materialAt(middle) == materialOf(*cube); }));
    }
    EXPECT_NE(materialOf(*cube), red);
    EXPECT_TRUE(cube->GetTag(pluginId::LumoraObjectTag));

    EXPECT_TRUE(bench::drag(view(), {middle, {middle.x + 15, middle.y}, {middle.x + 30, middle.y}},
                            {.qualifier = qualifier::qualifierShift}));
    EXPECT_TRUE(bench::waitUntil([&] { return materialAt(middle) != materialOf(*cube); }, 20000));
    EXPECT_TRUE(bench::drag(view(), {middle, {middle.x + 5, middle.y}}, {.qualifier = qualifier::qualifierAlt}));
    EXPECT_EQ(getExposure(), exposure);
}

TEST_F(ViewerInput, KeysSwitchWhatIsFollowed) {
    bench::click(view(), middle); // the keyboard goes to the image
    const std::pair<Int32, const Bool*> cases[] = {{'C', &viewerState.updateCheckCamera},
                                                   {'L', &viewerState.updateCheckLights},
                                                   {'M', &viewerState.updateCheckMaterials}};
    for (const auto& [key, value] : cases) {
        EXPECT_TRUE(bench::pressKey(*renderDlg, key));
        EXPECT_FALSE(*value);
    }
    EXPECT_FALSE(bench::findMenuEntry(*renderDlg, viewerCommand::optionCheckCamera).checked);
    EXPECT_TRUE(bench::pressKey(*renderDlg, 'D'));
    EXPECT_TRUE(liveController->holdUpdates);
}

TEST_F(ViewerInput, EscapeStopsASendAndNothingElse) {
    bench::click(view(), middle);
    bench::pressKey(*renderDlg, key::keyEscape);
    const UInt64 before = ApiRenderEngine::getCurrentChangeLevel();
    cube->SetRelPos({0, 30, 0});
    EventAdd();
    ASSERT_TRUE(bench::waitUntil([&] { return ApiRenderEngine::getCurrentChangeLevel() > before; }));

    bench::holdKey(key::keyEscape, true);
    bench::press(*renderDlg, viewerCommand::sendScene);
    bench::settle();
    EXPECT_EQ(liveController->renderState, stateFinished);
    EXPECT_TRUE(std::ranges::any_of(statusTexts(), [](const String& text) { return text.Contains("Breaked"); }));
    bench::holdKey(key::keyEscape, false);
    ASSERT_TRUE(bench::press(*renderDlg, viewerCommand::restart)); // with the whole scene
    bench::settle();
    ASSERT_TRUE(waitForLevel());
    EXPECT_EQ(materialAt(middle), red);
}

TEST_F(ViewerInput, TheMenuActsOnWhatWasClicked) {
    enum Entry : Int32 { copyMaterial = 900000, createTag = 900006, removeTag = 900008, metallic = 900018 };
    const auto choose = [&](Int32 entry) {
        answerPopup(entry);
        bench::click(view(), middle, {.button = mouseChannel::mouseRight});
        const Question asked = askedQuestions().back();
        bench::settle();
        ASSERT_TRUE(waitForLevel());
        EXPECT_EQ(asked.chosen, entry);
    };
    choose(createTag);
    EXPECT_TRUE(cube->GetTag(pluginId::LumoraObjectTag));
    choose(removeTag);
    EXPECT_FALSE(cube->GetTag(pluginId::LumoraObjectTag));
    choose(metallic);
    EXPECT_NE(materialOf(*cube), red);
    bench::click(view(), {2, 2}, {.button = mouseChannel::mouseRight});
    EXPECT_FALSE(askedQuestions().back().entries.Has(createTag));
}

TEST_F(ViewerInput, OtherPluginsPickInTheLiveImage) {
    const auto* table = static_cast<const ConnectLibrary*>(CheckLib(hostLibrary::connectLibrary));
    ASSERT_TRUE(table);
    EXPECT_EQ(std::pair(table->version, table->size), std::pair(12000007, 96));
    PickRecord record;
    EXPECT_EQ(table->pickIntersection(&record, middle.x, middle.y), 1);
    EXPECT_NEAR(record.distance, 5, 0.1); // metres
    EXPECT_EQ(record.geometricNormal[2], 1);
    EXPECT_EQ(table->pickMaterial(middle.x, middle.y), red);
    {
        const EngineClaim frames(EngineOwner::finalFrames); // whose scene it is then
        EXPECT_EQ(table->pickMaterial(middle.x, middle.y), nullptr);
        EXPECT_EQ(table->pickIntersection(&record, middle.x, middle.y), 0);
    }
    EXPECT_EQ(table->pickIntersection(&record, 0, 0), 0);
    Int32 x = middle.x, y = middle.y;
    table->viewToImage(x, y);
    EXPECT_EQ(std::pair(x, y), std::pair(40, 30));

    bench::closeWindow(*renderDlg);
    bench::settle();
    EXPECT_EQ(table->getRenderState(), 1);
    EXPECT_EQ(table->pickMaterial(middle.x, middle.y), nullptr);
}
