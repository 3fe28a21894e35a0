// The mouse on the canvas of the node editor: wires, boxes and menus.
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"

#include "nodeEditor/nodeEditorDialog.h"
#include "tests/nodeEditor/canvas.h"

#include <fstream>

namespace {

TEST_F(NodeEditorTest, AWireIsALinkAndOneUndoStep) {
    drag(output(noise), input(material, kRoughnessLink));
    EXPECT_EQ(getPrmLink(material, kRoughnessLink), noise);
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1 Noise>Stone.Roughness");
    undo();
    EXPECT_EQ(getPrmLink(material, kRoughnessLink), nullptr);
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");

    // Taken up at its end and dropped on nothing, a wire goes.
    const bench::Point end = input(material, kAlbedoLink);
    drag(end, {end.x - 30, 880});
    EXPECT_EQ(getPrmLink(material, kAlbedoLink), nullptr);
    undo();
    EXPECT_EQ(getPrmLink(material, kAlbedoLink), mix);

    // No loops, and nothing that the row does not take.
    drag(output(mix), input(noise, kPowerLink));
    EXPECT_EQ(getPrmLink(noise, kPowerLink), nullptr);
}

TEST_F(NodeEditorTest, ABoxStaysWhereItWasPut) {
    const BLRect before = box(noise).getRect();
    const bench::Point from = title(noise);
    drag(from, {from.x + 60, from.y + 90});
    EXPECT_NEAR(box(noise).x, before.x + 60 / canvas->view.zoom, 1);
    const BLRect moved = box(noise).getRect();

    // Saved with the document.
    const Filename file(home.path + "/scene.c4d");
    ASSERT_TRUE(SaveDocument(document, file));
    const AutoFree<BaseDocument> loaded(LoadDocument(file));
    ASSERT_TRUE(loaded);
    GuiBox copy(noise->GetType(), 1, NODECAT_TEXTURE, {});
    copy.setObject(loaded->GetFirstMaterial()->GetFirstShader()->GetType() == noise->GetType()
                       ? loaded->GetFirstMaterial()->GetFirstShader()
                       : loaded->GetFirstMaterial()->GetFirstShader()->GetNext());
    ASSERT_TRUE(copy.readLayout());
    EXPECT_NEAR(copy.x, moved.x, 0.01);
    EXPECT_NEAR(copy.y, moved.y, 0.01);

    undo();
    EXPECT_NEAR(box(noise).x, before.x, 0.01);
    EXPECT_NEAR(box(noise).y, before.y, 0.01);
}

TEST_F(NodeEditorTest, ARightClickAddsANodeWhereThePointerIs) {
    const bench::Point place{500, 800};
    ASSERT_FALSE(canvas->boxAtPoint(canvas->view.toCanvas({500, 800}).x, canvas->view.toCanvas({500, 800}).y));
    answerPopup(pluginId::ChecksMixTexture);
    bench::click(*canvas, place, {.button = mouseChannel::mouseRight});
    bench::settle();
    const GuiBox* added = canvas->firstSelectedBox();
    ASSERT_TRUE(added && added->hostPluginId == pluginId::ChecksMixTexture);
    EXPECT_EQ(pixel({added->x, added->y}).x, place.x);
    EXPECT_EQ(pixel({added->x, added->y}).y, place.y);
    const BaseList2D* checks = added->getObject();
    drag(output(checks), input(material, kRoughnessLink));
    EXPECT_EQ(getPrmLink(material, kRoughnessLink), checks);
    undo();
    EXPECT_TRUE(canvas->findBox(checks));
    undo();
    EXPECT_EQ(canvas->boxes.size(), 3u);
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
}

TEST_F(NodeEditorTest, AHandThatShakesStillGetsTheMenu) {
    const bench::Point at = title(mix);
    bench::drag(*canvas, {at, {at.x + 2, at.y + 1}}, {.button = mouseChannel::mouseRight});
    bench::settle();
    EXPECT_EQ(askedQuestions().size(), 1u);
}

TEST_F(NodeEditorTest, ARightClickOnABoxActsOnTheSelectedOnes) {
    const auto choose = [&](const BaseList2D* node, Int32 entry) {
        answerPopup(entry);
        bench::click(*canvas, title(node), {.button = mouseChannel::mouseRight});
        bench::settle();
        EXPECT_EQ(askedQuestions().back().chosen, entry);
    };
    constexpr Int32 kDetach = 10368, kDisable = 10358, kMetallic = 10396, kHierarchy = 10381, kTransform = 10407;
    choose(mix, kDetach);
    EXPECT_EQ(wires(), "");
    undo();
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
    choose(mix, kDisable);
    EXPECT_TRUE(getPrmBool(mix, 991, false));
    choose(material, kMetallic);
    EXPECT_EQ(getPrmInt(material, kKind, 0), 2514);
    undo();
    EXPECT_EQ(getPrmInt(material, kKind, 0), 2511);
    choose(mix, kHierarchy);
    EXPECT_EQ(canvas->collectSelectedBoxes().size(), 2u);
    bench::click(*canvas, {500, 850}); // nothing is selected
    choose(noise, kTransform);
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1 Transform>Noise.Transform");

    constexpr Int32 kApply = 10361;
    BaseObject* cubes[] = {BaseObject::Alloc(objectType::cube), BaseObject::Alloc(objectType::cube)};
    for (BaseObject* cube : cubes) {
        document->InsertObject(cube);
        document->SetActiveObject(cube, BaseDocument::selectionAdd);
    }
    choose(material, kApply);
    for (BaseObject* cube : cubes) EXPECT_TRUE(cube->GetTag(tagType::texture));
    undo();
    for (BaseObject* cube : cubes) EXPECT_FALSE(cube->GetTag(tagType::texture));

    constexpr Int32 kCopy = 10365, kPaste = 10366, kSolo = 10359;
    const std::size_t before = canvas->boxes.size();
    choose(noise, kCopy);
    answerPopup(kPaste);
    bench::click(*canvas, {500, 850}, {.button = mouseChannel::mouseRight});
    bench::settle();
    EXPECT_EQ(canvas->boxes.size(), before + 1);
    canvas->pasteTempBoxes(); // the pointer has not moved, but nothing is hidden
    ASSERT_EQ(canvas->boxes.size(), before + 2);
    EXPECT_GT(canvas->boxes[before + 1]->x, canvas->boxes[before]->x);
    for (Int32 i = 0; i < 2; ++i) undo();
    EXPECT_EQ(canvas->boxes.size(), before);
    choose(noise, kSolo);
    EXPECT_EQ(matMngr->getSoloObject(), noise);
}

TEST_F(NodeEditorTest, AnImageBesideItsSceneIsPastedIntoAnother) {
    constexpr Int32 kFile = 1100;
    const std::string file = home.path + "/wood.png";
    std::ofstream(file) << "wood";
    document->SetDocumentPath(home.path);
    BaseShader* image = add(pluginId::ImageTexture, "Wood");
    image->SetParameter(kFile, String("wood.png"));
    link(material, kRoughnessLink, image);
    EventAdd();
    bench::settle();
    bench::click(*canvas, title(image));
    bench::pressKey(*g_nodeEditorDialog, 'C', qualifier::qualifierCtrl);

    BaseDocument* other = BaseDocument::Alloc();
    InsertDocument(other);
    SetActiveDocument(other);
    auto* target = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMaterial));
    other->InsertMaterial(target);
    other->SetActiveMaterial(target);
    EventAdd();
    bench::settle();
    bench::pressKey(*g_nodeEditorDialog, 'V', qualifier::qualifierCtrl);
    bench::settle();
    const GuiBox* pasted = canvas->firstSelectedBox();
    ASSERT_TRUE(pasted && pasted->getObject()->GetDocument() == other);
    EXPECT_EQ(getPrmString(pasted->getObject(), kFile), file);
}

TEST_F(NodeEditorTest, ACopyOfAnOlderProjectionScalesAsEvenly) {
    constexpr Int32 kUniformScale = 1389; // older ones lack it, and have it; new ones do not
    BaseShader* projection = add(pluginId::TextureProjection, "Projection");
    projection->GetDataInstance()->RemoveData(kUniformScale);
    BaseList2D* pasted = copyOf(projection);
    EXPECT_EQ(pasted->GetType(), pluginId::TextureProjection);
    EXPECT_TRUE(getPrmBool(pasted, kUniformScale, true));
}

TEST_F(NodeEditorTest, ACopyOfAnImageKeepsTheFileThatIsInUse) {
    constexpr Int32 kFile = 1100, kChosenFile = 1108;
    BaseShader* image = add(pluginId::ImageTexture, "Wood");
    image->SetParameter(kChosenFile, Filename("/elsewhere/wood.png"));
    AssetData assets;
    image->Message(nodeMessage::collectAssets, &assets); // the node takes the file
    image->Message(nodeMessage::dropFolders);            // and the host its folder away
    BaseList2D* pasted = copyOf(image);
    pasted->Message(nodeMessage::collectAssets, &assets);
    EXPECT_EQ(getPrmString(pasted, kFile), "wood.png");
}

TEST_F(NodeEditorTest, OnlyTexturesBecomeLayersOfATexture) {
    constexpr Int32 kComposite = 10409, kAll = 'A';
    bench::click(*canvas, title(mix));
    bench::pressKey(*g_nodeEditorDialog, kAll, qualifier::qualifierCtrl);
    answerPopup(kComposite);
    bench::click(*canvas, title(mix), {.button = mouseChannel::mouseRight});
    bench::settle();
    const GuiBox* composite = canvas->firstSelectedBox();
    ASSERT_TRUE(composite && composite->hostPluginId == pluginId::CompositeTexture);
    EXPECT_EQ(composite->rows.size(), 2u);
    EXPECT_TRUE(std::ranges::all_of(composite->rows, &BoxPin::isConnected));
}

TEST_F(NodeEditorTest, MaterialsBecomeLayersOfOneComposite) {
    constexpr Int32 kConvert = 10251;
    for (Int32 i = 0; i < 3; ++i) {
        answerPopup(kConvert);
        bench::click(*canvas, title(material), {.button = mouseChannel::mouseRight});
        bench::settle();
    }
    const BaseList2D* composite = nullptr;
    for (const auto& each : canvas->boxes)
        if (each->hostPluginId == pluginId::LumoraBlendMaterial) composite = each->getObject();
    ASSERT_TRUE(composite);
    const GuiBox& shown = box(composite);
    EXPECT_LE(canvas->view.toScreen({shown.x + shown.w, shown.y}).x, canvas->view.size.x);
    const auto countLayers = [&] {
        return std::ranges::count(canvas->lines, box(composite).boxId, &BoxConnection::toBoxId);
    };
    EXPECT_EQ(countLayers(), 3);
    for (const auto& each : canvas->boxes) // their textures are copies, each in a place of its own
        for (const auto& other : canvas->boxes)
            EXPECT_TRUE(each == other || each->x != other->x || each->y != other->y) << each->title.ToUtf8();
    for (const BoxConnection& line : canvas->lines) {
        const GuiBox &from = *canvas->findBoxById(line.fromBoxId), &to = *canvas->findBoxById(line.toBoxId);
        EXPECT_LT(from.x + from.w, to.x) << from.title.ToUtf8();
    }
    undo();
    EXPECT_EQ(countLayers(), 2);
}

TEST_F(NodeEditorTest, AWireDroppedOnTheCanvasSearchesForItsNode) {
    const bench::Point start = input(material, kRoughnessLink), end{start.x - 60, 850};
    drag(start, end);
    GeDialog* search = bench::findWindow(nodeSearchWindow);
    ASSERT_TRUE(search);
    for (const char letter : {'C', 'H', 'E', 'C', 'K'}) bench::pressKey(*search, letter);
    bench::pressKey(*search, key::keyEnter);
    bench::settle();
    EXPECT_FALSE(bench::findWindow(nodeSearchWindow));
    const BaseList2D* found = getPrmLink(material, kRoughnessLink);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->GetType(), pluginId::ChecksMixTexture);
    undo();
    EXPECT_EQ(getPrmLink(material, kRoughnessLink), nullptr);
    EXPECT_EQ(canvas->boxes.size(), 3u);

    bench::pressKey(*g_nodeEditorDialog, key::keyTab);
    bench::settle();
    ASSERT_TRUE(search = bench::findWindow(nodeSearchWindow));
    EXPECT_TRUE(canvas->insertPopup.shown);
    bench::pressKey(*search, key::keyEscape);
    bench::settle();
    EXPECT_FALSE(bench::findWindow(nodeSearchWindow) || canvas->insertPopup.shown);
}

TEST_F(NodeEditorTest, ADraggedBoxIsPutIntoAWireAndPulledOut) {
    const BaseShader* invert = add(pluginId::InvertTexture, "Invert");
    const BaseShader* loose = add(pluginId::InvertTexture, "Loose");
    EventAdd();
    bench::settle();
    const auto middle = [&] { // of the wire into the material
        canvas->Redraw();
        bench::settle();
        const auto wire = std::ranges::find(canvas->lines, box(material).boxId, &BoxConnection::toBoxId);
        const BLPoint at = WireCurve(wire->start, wire->end).at(0.5);
        return bench::Point{Int32(at.x), Int32(at.y)};
    };
    const bench::Point wire = middle();
    const BLPoint below = canvas->view.toCanvas({Float(wire.x), Float(wire.y + 15)});
    box(loose).setPosition(below.x - box(loose).w / 2, below.y);

    constexpr Int32 kAlt = qualifier::qualifierAlt;
    const auto look = [&] { EXPECT_EQ(canvas->previewLines.size(), 2u); };
    bench::dragSlowly(*canvas, {{title(invert)}, {middle(), kAlt, 50, look}}, {.qualifier = kAlt});
    bench::settle();
    EXPECT_EQ(wires(), "Invert>Stone.Diffuse Mix>Invert.Texture Noise>Mix.Texture1");
    bench::runFor(300); // boxes make room
    EXPECT_GE(box(invert).y, box(loose).y + box(loose).h);

    const bench::Point at = title(invert);
    bench::dragSlowly(*canvas, {{at}, {{at.x, at.y + 60}, kAlt, 50}}, {.qualifier = kAlt});
    bench::settle();
    EXPECT_FALSE(canvas->findBox(invert));
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
    undo();
    EXPECT_EQ(wires(), "Invert>Stone.Diffuse Mix>Invert.Texture Noise>Mix.Texture1");
    undo();
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
}

TEST_F(NodeEditorTest, WithShiftAllThatFeedsABoxComesAlong) {
    const BLPoint before[] = {{box(mix).x, box(mix).y}, {box(noise).x, box(noise).y}};
    const Float materialX = box(material).x;
    const bench::Point from = title(mix);
    bench::dragSlowly(*canvas,
                      {{from, qualifier::qualifierShift}, {{from.x + 40, from.y + 30}, qualifier::qualifierShift}});
    bench::settle();
    const Float step = 40 / canvas->view.zoom;
    EXPECT_NEAR(box(mix).x, before[0].x + step, 0.01);
    EXPECT_NEAR(box(noise).x, before[1].x + step, 0.01);
    EXPECT_EQ(box(material).x, materialX);
    EXPECT_TRUE(box(mix).selected);
    undo();
    EXPECT_NEAR(box(noise).x, before[1].x, 0.01);
    EXPECT_NEAR(box(noise).y, before[1].y, 0.01);
}

TEST_F(NodeEditorTest, WithCtrlABoxIsCopiedWhereItIsDropped) {
    const bench::Point from = title(noise), to{from.x + 30, from.y + 300};
    bench::drag(*canvas, {from, to}, {.qualifier = qualifier::qualifierCtrl});
    bench::settle();
    ASSERT_EQ(canvas->boxes.size(), 4u);
    const GuiBox* copy = canvas->firstSelectedBox();
    ASSERT_TRUE(copy && copy->title == box(noise).title && copy->getObject() != noise);
    EXPECT_GT(copy->y, box(noise).y + 200);
    undo();
    EXPECT_EQ(canvas->boxes.size(), 3u);
}

TEST_F(NodeEditorTest, ACopiedMaterialStaysWhereItIsDroppedEvenOverOthers) {
    const bench::Point from = title(material), to{title(noise).x + 60, title(noise).y + 30};
    bench::drag(*canvas, {from, to}, {.qualifier = qualifier::qualifierCtrl});
    bench::settle();
    ASSERT_TRUE(canvas->firstSelectedBox());
    BaseList2D* copy = canvas->firstSelectedBox()->getObject();
    ASSERT_TRUE(copy != material && copy->IsInstanceOf(baseType::material));
    const BLRect before = box(copy).getRect();
    canvas->returnToDocument(*document);
    EXPECT_EQ(box(copy).x, before.x);
    EXPECT_EQ(box(copy).y, before.y);
}

TEST_F(NodeEditorTest, AMaterialIsDraggedOutToTheViewer) {
    constexpr Int32 kKeys = qualifier::qualifierCtrl + qualifier::qualifierAlt;
    const bench::Point from = title(material);
    bench::drag(*canvas, {from, {from.x, 850}}, {.qualifier = kKeys}); // dropped too early
    EXPECT_FALSE(*pendingMaterial);
    bench::drag(*canvas, {from, {from.x, -200}}, {.qualifier = kKeys});
    EXPECT_EQ(*pendingMaterial, material);
    EXPECT_EQ(canvas->boxes.size(), 3u);
}

TEST_F(NodeEditorTest, AMinimisedBoxOpensForAWire) {
    GuiBox& shown = box(material);
    shown.setMode(GuiBox::titleOnly);
    const auto look = [&](GuiBox::Mode mode) { return [&shown, mode] { EXPECT_EQ(shown.getMode(), mode); }; };
    bench::dragSlowly(
        *canvas,
        {{output(noise)}, {title(material), 0, 50, look(GuiBox::full)}, {{500, 860}, 0, 50, look(GuiBox::titleOnly)}});
    bench::settle();
    drag(output(noise), title(material)); // dropped there, and it stays open
    bench::dragSlowly(*canvas, {{output(noise)}, {{500, 860}, 0, 50, look(GuiBox::full)}});
    bench::settle();
}

TEST_F(NodeEditorTest, DraggedBoxesSnapToTheirNeighbours) {
    canvas->snapToNodesOn = true;
    canvas->view.zoom = 1;
    box(mix).setPosition(box(noise).x + 7, 400); // its left edge and that of the noise are near
    box(mix).w = box(noise).w + 50;
    canvas->disconnectBoxes(box(mix).boxId, 0);
    box(noise).setPosition(box(noise).x, 100);
    const bench::Point from = title(noise);
    const auto look = [&] {
        EXPECT_EQ(box(noise).x, box(mix).x);
        EXPECT_GT(canvas->snapGuideX.intensity, 0);
    };
    bench::dragSlowly(*canvas, {{from}, {{from.x + 2, from.y - 30}, 0, 50}, {{from.x + 3, from.y - 30}, 0, 250, look}});
    bench::runFor(300);
    bench::settle();
    EXPECT_EQ(box(noise).x, box(mix).x);
    EXPECT_EQ(canvas->snapGuideX.intensity, 0);

    canvas->snapToNodesOn = false;
    canvas->snapToGridOn = true;
    box(noise).setPosition(103, 104);
    bench::click(*canvas, title(noise)); // only a drag moves it
    EXPECT_EQ(box(noise).x, 103);
    drag(title(noise), {title(noise).x + 10, title(noise).y});
    EXPECT_EQ(box(noise).x, 110);
}

TEST_F(NodeEditorTest, ANodeIsSwitchedOffInItsTitle) {
    canvas->view.zoom = 1;
    bench::click(*canvas, title(mix)); // the switch appears
    const BLRect toggle = box(mix).getToggle(GuiBox::enableToggle);
    bench::click(*canvas, pixel({toggle.x + toggle.w / 2, toggle.y + toggle.h / 2}));
    bench::settle();
    EXPECT_TRUE(getPrmBool(mix, 991, false));
    EXPECT_TRUE(box(mix).nodeDisabled);
    undo();
    EXPECT_FALSE(box(mix).nodeDisabled);
}

TEST_F(NodeEditorTest, SectionsUnfoldWhereTheyAreClicked) {
    GuiBox& shown = box(material);
    const auto header = std::ranges::find(shown.rows, String("Sheen layer"), &BoxPin::label);
    ASSERT_TRUE(header != shown.rows.end());
    const Int32 before = shown.countVisibleRows();
    bench::click(*canvas, pixel({shown.x + 50, shown.pinPosition(*header).y}));
    EXPECT_GT(shown.countVisibleRows(), before);
}

TEST_F(NodeEditorTest, NodeTypesAreDraggedFromTheStrip) {
    const auto button = [&](const char* label) {
        for (const std::vector<cButton>* buttons : {&canvas->toolStrip.categories, &canvas->toolStrip.nodes})
            for (const cButton& each : *buttons)
                if (each.visible && each.label == label)
                    return bench::Point{Int32(each.x + each.w / 2), Int32(each.y + each.h / 2)};
        return bench::Point{-1, -1};
    };
    bench::runFor(300); // it slides in
    drag(button("Checker"), input(material, kRoughnessLink));
    const BaseList2D* checks = getPrmLink(material, kRoughnessLink);
    ASSERT_TRUE(checks);
    EXPECT_EQ(checks->GetType(), pluginId::ChecksMixTexture);
    undo();
    EXPECT_EQ(canvas->boxes.size(), 3u);
    drag(button("Checker"), button("Marble")); // back onto the strip
    EXPECT_EQ(canvas->boxes.size(), 3u);

    bench::click(*canvas, button("Gen"));
    EXPECT_EQ(button("Checker").x, -1);
    EXPECT_NE(button("Image texture").x, -1);
    bench::click(*canvas, button("Gen"), {.button = mouseChannel::mouseRight}); // alone
    EXPECT_NE(button("Checker").x, -1);
    EXPECT_EQ(button("Image texture").x, -1);
    bench::click(*canvas, button("Gen"), {.button = mouseChannel::mouseRight});
    EXPECT_NE(button("Custom texture").x, -1);

    EXPECT_EQ(button("Angular field").x, -1);
    bench::click(*canvas, button("Field texture"));
    EXPECT_GT(button("Angular field").x, button("Field texture").x); // beside its group
    canvas->toolStrip.setSearchText("Mix");                          // as it is written
    EXPECT_NE(button("Mix material").x, -1);
    EXPECT_EQ(button("Cosine mix").x, -1);
    EXPECT_EQ(button("Marble").x, -1);
}

// Where it would hide the boxes, it comes when the pointer is near, and goes with a click beside it.
TEST_F(NodeEditorTest, TheStripLeavesRoomOnANarrowCanvas) {
    const auto resize = [](Int32 width) {
        bench::resizeWindow(*g_nodeEditorDialog, width, 500);
        bench::settle();
        bench::runFor(300);
    };
    resize(1400);
    EXPECT_TRUE(canvas->toolStrip.isShown());
    resize(300);
    EXPECT_FALSE(canvas->toolStrip.isShown());
    bench::hover(*canvas, {10, 200});
    bench::runFor(300);
    EXPECT_TRUE(canvas->toolStrip.isShown());
    for (const cButton& category : canvas->toolStrip.categories)
        EXPECT_LE(category.x + category.w, canvas->GetWidth()) << category.label.ToUtf8();
    bench::click(*canvas, {canvas->GetWidth() - 5, 300});
    bench::runFor(300);
    EXPECT_FALSE(canvas->toolStrip.isShown());
    resize(1400);
    EXPECT_TRUE(canvas->toolStrip.isShown());
}

// It is hidden again by a click on the canvas: boxes may stand where it was.
TEST_F(NodeEditorTest, OpensWithNoBoxBelowTheStrip) {
    canvas->view.offset.x += 30 - canvas->view.toScreen({box(noise).x, 0}).x;
    canvas->writeBoxValuesToC4D();
    g_nodeEditorDialog->showObjectGraph(material, true);
    canvas->Redraw();
    EXPECT_GT(canvas->view.toScreen({box(noise).x, 0}).x, pluginPrefs->buttonSize);
}

TEST_F(NodeEditorTest, AClickOnAWireInsertsANode) {
    constexpr std::pair<const char*, const char*> kCases[] = {
        {"INVERT", "Invert>Stone.Diffuse Mix>Invert.Texture Noise>Mix.Texture1"},
        {"COSINE", "Cosine mix>Stone.Diffuse Mix>Cosine mix.Texture1 Noise>Mix.Texture1"}, // not its amount
    };
    for (const auto& [word, expected] : kCases) {
        canvas->Redraw();
        const auto wire = std::ranges::find(canvas->lines, box(material).boxId, &BoxConnection::toBoxId);
        const BLPoint at = WireCurve(wire->start, wire->end).at(0.5);
        bench::click(*canvas, {Int32(at.x), Int32(at.y)});
        bench::runFor(400);
        GeDialog* search = bench::findWindow(nodeSearchWindow);
        ASSERT_TRUE(search);
        for (const char letter : std::string_view(word)) bench::pressKey(*search, letter);
        bench::pressKey(*search, key::keyEnter);
        bench::settle();
        EXPECT_EQ(wires(), expected);
        undo();
        EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
    }
}

// ---- Groups

TEST_F(NodeEditorTest, WhatIsDroppedJoinsTheGraph) {
    constexpr Int32 kFile = 1100;
    const Filename first(home.path + "/first.png"), second(home.path + "/second.png");
    EXPECT_TRUE(bench::dropFile(*canvas, input(material, kRoughnessLink), first));
    bench::settle();
    const BaseList2D* image = getPrmLink(material, kRoughnessLink);
    ASSERT_TRUE(image && image->GetType() == pluginId::ImageTexture);
    EXPECT_EQ(getPrmString(image, kFile), first.GetString());
    EXPECT_TRUE(bench::dropFile(*canvas, title(image), second)); // onto an image: another file
    bench::settle();
    EXPECT_EQ(getPrmString(image, kFile), second.GetString());
    EXPECT_EQ(box(image).title, "second.png");
    undo();
    undo();
    EXPECT_EQ(canvas->boxes.size(), 3u);
    const GuiBox& root = box(material);
    EXPECT_TRUE(bench::dropFile(*canvas, pixel({root.x - 100, root.y - 30}), first)); // so near, it would hide pins
    bench::settle();
    const GuiBox& near = *canvas->firstSelectedBox();
    EXPECT_TRUE(near.x + near.w + reach::kPin <= root.x || near.y >= root.y + root.h);
    undo();

    auto* other = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMaterial));
    other->SetName("Other");
    document->InsertMaterial(other);
    EXPECT_TRUE(bench::dropNodes(*canvas, {600, 700}, {other}));
    bench::settle();
    EXPECT_EQ(pixel({box(other).x, box(other).y}).y, 700);
    EXPECT_TRUE(canvas->findBox(material));

    BaseObject* lamp = BaseObject::Alloc(objectType::light);
    document->InsertObject(lamp);
    const BaseTag* tag = lamp->MakeTag(pluginId::LumoraLightTag);
    EXPECT_TRUE(bench::dropNodes(*canvas, {300, 700}, {lamp}));
    bench::settle();
    for (const BaseList2D* node : std::initializer_list<const BaseList2D*>{tag, material, other})
        EXPECT_TRUE(canvas->findBox(node));
}

} // namespace
