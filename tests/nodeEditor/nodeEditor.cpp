// The node editor as a user works in it: what the canvas shows is what the document says, before and after each edit.
#include "catalogues/nodes/ids.h"
#include "core/dialogs.h"
#include "core/engine/boxLayout.h"
#include "core/engine/engineGraph.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "settings/settings.h"

#include "platform/engine/testing.h"
#include "tests/support/document.h"

#include <cmath>

namespace {

constexpr Int32 kAlbedoLink = 2517, kRoughness = 2532, kRoughnessLink = 2533, kKind = 2509, kPower = 1131,
                kPowerLink = 1120;

class NodeEditorTest : public DocumentTest {
protected:
    void SetUp() override {
        DocumentTest::SetUp();
        material = static_cast<BaseMaterial*>(BaseList2D::Alloc(materialType::LumoraMaterial));
        material->SetName("Stone");
        material->SetParameter(kKind, 2511); // glossy
        document->InsertMaterial(material);
        document->SetActiveMaterial(material);
        mix = add(shaderType::MixTexture, "Mix");
        noise = add(shaderType::MarbleTexture, "Noise");
        link(material, kAlbedoLink, mix);
        link(mix, 1131, noise);
        bench::settle();
        openWindow(nodeEditorWindow);
        bench::settle();
        canvas = g_nodeEditorDialog->canvas.get();
        bench::resizeWindow(*g_nodeEditorDialog, 1400, 900);
        bench::settle();
    }

    BaseShader* add(Int32 type, const char* name) {
        auto* shader = static_cast<BaseShader*>(BaseList2D::Alloc(type));
        shader->SetName(name);
        insertShader(material, shader);
        return shader;
    }
    static void link(BaseList2D* node, Int32 parameter, BaseList2D* target) {
        node->SetParameter(parameter, GeData(BaseLink(target)));
    }

    GuiBox& box(const BaseList2D* node) {
        GuiBox* found = canvas->findBox(node);
        if (!found) throw std::runtime_error("no box");
        return *found;
    }
    bench::Point pixel(const BLPoint& point) const {
        const BLPoint at = canvas->view.toScreen(point);
        return {Int32(std::round(at.x)), Int32(std::round(at.y))};
    }
    bench::Point title(const BaseList2D* node) { return pixel({box(node).x + 40, box(node).y + 9}); }
    bench::Point output(const BaseList2D* node) { return pixel(box(node).pinPosition(0, true)); }
    bench::Point input(const BaseList2D* node, Int32 link) {
        for (const BoxPin& row : box(node).rows)
            if (row.linkParamId == link && row.available) return pixel(box(node).pinPosition(row));
        throw std::runtime_error("no row");
    }
    void drag(const bench::Point& from, const bench::Point& to) {
        bench::drag(*canvas, {from, to});
        bench::settle();
    }
    void undo() {
        document->DoUndo();
        EventAdd();
        bench::settle();
    }
    std::string wires() const {
        std::vector<std::string> all;
        for (const BoxConnection& line : canvas->lines) {
            const GuiBox *from = canvas->findBoxById(line.fromBoxId), *to = canvas->findBoxById(line.toBoxId);
            all.push_back((from->title + ">" + to->title + "." + to->rows[std::size_t(line.toPin)].label).ToUtf8());
        }
        std::ranges::sort(all);
        std::string text;
        for (const std::string& each : all) text += (text.empty() ? "" : " ") + each;
        return text;
    }

    BaseMaterial* material = nullptr;
    BaseShader *mix = nullptr, *noise = nullptr;
    NodeGraphArea* canvas = nullptr;
};

TEST_F(NodeEditorTest, CanvasFollowsTheDocument) {
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
    link(mix, 1132, noise);
    mix->SetName("Blend");
    EventAdd();
    bench::settle();
    EXPECT_EQ(wires(), "Blend>Stone.Diffuse Noise>Blend.Texture1 Noise>Blend.Texture2");

    noise->Remove();
    EventAdd();
    bench::settle();
    EXPECT_EQ(wires(), "Blend>Stone.Diffuse");
    EXPECT_EQ(canvas->boxes.size(), 2u);
}

TEST_F(NodeEditorTest, ALoopOfLinksIsShown) {
    link(noise, kPowerLink, mix);
    EventAdd();
    bench::settle();
    EXPECT_EQ(wires(), "Mix>Noise.Power Mix>Stone.Diffuse Noise>Mix.Texture1");
}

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

TEST_F(NodeEditorTest, AControlWritesItsParameter) {
    GuiBox& shown = box(material);
    shown.showControls = true;
    shown.updateLayout(GuiBox::Height::fromRows);
    canvas->view.zoom = 1;
    canvas->Redraw();
    const auto row = std::ranges::find(shown.rows, kRoughness, &BoxPin::valueParamId);
    ASSERT_TRUE(row != shown.rows.end() && row->widget);
    const BLPoint corner = canvas->view.toScreen({shown.x, shown.y});
    const bench::Point at{Int32(corner.x + row->widget->x + row->widget->w - 6),
                          Int32(corner.y + row->widget->y + row->widget->h / 2)};
    const Float before = getPrmFloat(material, kRoughness, -1);
    bench::drag(*canvas, {at, {at.x + 5, at.y}, {at.x + 20, at.y}});
    bench::settle();
    EXPECT_GT(getPrmFloat(material, kRoughness, -1), before);
    undo();
    EXPECT_EQ(getPrmFloat(material, kRoughness, -1), before);
}

TEST_F(NodeEditorTest, RowsFollowTheKindOfTheNode) {
    const auto labels = [&] {
        std::string text;
        for (const BoxPin& row : box(material).rows)
            if (box(material).isVisible(row)) text += row.label.ToUtf8() + ",";
        return text;
    };
    EXPECT_EQ(labels().find("Albedo"), std::string::npos);
    material->SetParameter(kKind, 2516); // universal
    EventAdd();
    bench::settle();
    EXPECT_NE(labels().find("Albedo,"), std::string::npos);
    EXPECT_NE(labels().find("Metallic,"), std::string::npos);
}

TEST_F(NodeEditorTest, DeletedBoxesTakeTheirShaderAlong) {
    bench::click(*canvas, title(mix));
    bench::pressKey(*g_nodeEditorDialog, key::keyDelete);
    bench::settle();
    EXPECT_FALSE(canvas->findBox(mix));
    EXPECT_EQ(wires(), "Noise>Stone.Diffuse"); // what fed it takes its place
    undo();
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
}

TEST_F(NodeEditorTest, ARightClickAddsANodeWhereThePointerIs) {
    const bench::Point place{500, 850};
    ASSERT_FALSE(canvas->boxAtPoint(canvas->view.toCanvas({500, 850}).x, canvas->view.toCanvas({500, 850}).y));
    answerPopup(shaderType::ChecksMixTexture);
    bench::click(*canvas, place, {.button = mouseChannel::mouseRight});
    bench::settle();
    const GuiBox* added = canvas->firstSelectedBox();
    ASSERT_TRUE(added && added->hostPluginId == shaderType::ChecksMixTexture);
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

    constexpr Int32 kCopy = 10365, kPaste = 10366, kSolo = 10359;
    const std::size_t before = canvas->boxes.size();
    choose(noise, kCopy);
    answerPopup(kPaste);
    bench::click(*canvas, {500, 850}, {.button = mouseChannel::mouseRight});
    bench::settle();
    EXPECT_EQ(canvas->boxes.size(), before + 1);
    undo();
    EXPECT_EQ(canvas->boxes.size(), before);
    choose(noise, kSolo);
    EXPECT_EQ(matMngr->getSoloObject(), noise);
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
        if (each->hostPluginId == materialType::LumoraBlendMaterial) composite = each->getObject();
    ASSERT_TRUE(composite);
    const auto countLayers = [&] {
        return std::ranges::count(canvas->lines, box(composite).boxId, &BoxConnection::toBoxId);
    };
    EXPECT_EQ(countLayers(), 3);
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
    EXPECT_EQ(found->GetType(), shaderType::ChecksMixTexture);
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

TEST_F(NodeEditorTest, CopiesAreNewNodesWiredAsBefore) {
    link(mix, 1132, add(shaderType::RgbSpectrum, "Red"));
    noise->SetParameter(kPower, 0.25);
    EventAdd();
    bench::settle();
    const std::string before = wires();
    const auto press = [&](Int32 key) {
        bench::pressKey(*g_nodeEditorDialog, key, qualifier::qualifierCtrl);
        bench::settle();
    };
    bench::click(*canvas, title(mix));
    bench::click(*canvas, title(noise), {.qualifier = qualifier::qualifierShift});
    press('C');
    press('V');
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1 Noise>Mix.Texture1 Red>Mix.Texture2");
    const std::vector<GuiBox*> copies = canvas->collectSelectedBoxes();
    ASSERT_EQ(copies.size(), 2u);
    for (const GuiBox* copy : copies) {
        const BaseShader* original = copy->title == "Mix" ? mix : noise;
        EXPECT_NE(copy->getObject(), original);
        EXPECT_NEAR(copy->x, box(original).x + 10, 0.01);
        EXPECT_NEAR(copy->y, box(original).y + 10, 0.01);
        EXPECT_EQ(getPrmFloat(copy->getObject(), kPower, 0), getPrmFloat(original, kPower, 0));
    }
    undo();
    EXPECT_EQ(wires(), before);
    EXPECT_EQ(canvas->boxes.size(), 4u);

    // A material comes along with all that feeds it, and again when the originals have gone.
    press('A');
    press('C');
    canvas->deleteBoxes(canvas->collectSelectedBoxes());
    press('V');
    EXPECT_EQ(wires(), "Mix>Stone1.Diffuse Noise>Mix.Texture1 Red>Mix.Texture2");
    undo();
    EXPECT_EQ(canvas->boxes.size(), 1u);
}

TEST_F(NodeEditorTest, ADraggedBoxIsPutIntoAWireAndPulledOut) {
    const BaseShader* invert = add(shaderType::InvertTexture, "Invert");
    EventAdd();
    bench::settle();
    const auto middle = [&] { // of the wire into the material
        canvas->Redraw();
        bench::settle();
        const auto wire = std::ranges::find(canvas->lines, box(material).boxId, &BoxConnection::toBoxId);
        const BLPoint at = WireCurve(wire->start, wire->end).at(0.5);
        return bench::Point{Int32(at.x), Int32(at.y)};
    };
    constexpr Int32 kAlt = qualifier::qualifierAlt;
    const auto look = [&] { EXPECT_EQ(canvas->previewLines.size(), 2u); };
    bench::dragSlowly(*canvas, {{title(invert)}, {middle(), kAlt, 50, look}}, {.qualifier = kAlt});
    bench::settle();
    EXPECT_EQ(wires(), "Invert>Stone.Diffuse Mix>Invert.Texture Noise>Mix.Texture1");
    bench::runFor(300); // boxes make room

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

TEST_F(NodeEditorTest, AMaterialIsDraggedOutToTheViewer) {
    constexpr Int32 kKeys = qualifier::qualifierCtrl + qualifier::qualifierAlt;
    const bench::Point from = title(material);
    bench::drag(*canvas, {from, {from.x, 850}}, {.qualifier = kKeys}); // dropped too early
    EXPECT_FALSE(liveController->pendingMaterial);
    bench::drag(*canvas, {from, {from.x, -200}}, {.qualifier = kKeys});
    EXPECT_EQ(liveController->pendingMaterial, material);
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
}

TEST_F(NodeEditorTest, AlignedBoxesStandInAColumnOrARow) {
    box(noise).w = 180;
    const Float x = (box(mix).x + box(noise).x) / 2, width = (box(mix).w + 180) / 2, before = box(mix).x;
    bench::click(*canvas, title(mix));
    bench::click(*canvas, title(noise), {.qualifier = qualifier::qualifierShift});
    canvas->alignSelBoxes(false);
    bench::runFor(300);
    for (const BaseList2D* node : {mix, noise}) {
        EXPECT_NEAR(box(node).x, x, 0.01);
        EXPECT_NEAR(box(node).w, width, 0.01);
    }
    undo();
    EXPECT_NEAR(box(mix).x, before, 0.01);

    box(mix).setPosition(before, box(noise).y + 50);
    const Float y = box(noise).y + 25;
    canvas->alignSelBoxes(true);
    bench::runFor(300);
    for (const BaseList2D* node : {mix, noise}) EXPECT_NEAR(box(node).y, y, 0.01);
    EXPECT_NEAR(box(mix).x, before, 0.01);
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
}

TEST_F(NodeEditorTest, OneShaderIsSeenAlone) {
    constexpr Int32 kTextureChannel = 20;
    ASSERT_TRUE(bench::waitUntil([&] { return liveSettings->docLive; }));
    SpecialEventAdd(privateMessage::kernelChanged, kernelPathTracing, UInt64(-1));
    bench::settle();
    const auto pressD = [&] {
        bench::pressKey(*g_nodeEditorDialog, 'D');
        bench::settle();
    };
    bench::click(*canvas, title(material));
    pressD();
    EXPECT_FALSE(matMngr->soloMode);
    bench::click(*canvas, title(noise));
    pressD();
    EXPECT_EQ(matMngr->soloLink.ForceGetLink(), noise);
    EXPECT_EQ(liveSettings->kernelType, kernelInfoChannels);
    EXPECT_EQ(liveSettings->Ic.infoChannelType, kTextureChannel);
    pressD();
    EXPECT_FALSE(matMngr->soloMode);
    EXPECT_EQ(liveSettings->kernelType, kernelPathTracing);

    pressD();
    canvas->deleteBoxes({&box(noise)}); // the rest is seen again
    bench::settle();
    EXPECT_FALSE(matMngr->soloMode);
    EXPECT_EQ(liveSettings->kernelType, kernelPathTracing);
}

TEST_F(NodeEditorTest, BoxesShowWhatTheirNodesLookLike) {
    const auto hasPictures = [&] { return !box(material).previewImage.empty() && !box(noise).previewImage.empty(); };
    ASSERT_TRUE(bench::waitUntil(hasPictures));
    BLImageData data;
    ASSERT_EQ(box(noise).previewImage.getData(&data), BL_SUCCESS);
    const auto* first = static_cast<const UInt32*>(data.pixelData);
    EXPECT_TRUE(std::any_of(first, first + data.size.w, [&](UInt32 pixel) { return pixel != *first; }));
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

TEST_F(NodeEditorTest, LayoutsTravelWithEngineNodes) {
    ASSERT_TRUE(Lumora::apiMode_Shared_start());
    Lumora::ApiNode* node =
        Lumora::ApiNode::create(Lumora::NodeType::rgbSpectrum, Lumora::ApiProjectManager::rootNodeGraph(), true);
    const auto read = [&](const char* text) {
        node->setPluginDataStr(text);
        noise->GetDataInstance()->RemoveData(99000);
        readBoxLayout(*node, *noise);
        return noise->GetDataInstance()->GetContainer(99000);
    };
    const BaseContainer layout = read("<single><GuiBox=1.500 2.500 120.000 80.000 1 64 1 0 105 0>");
    EXPECT_EQ(layout.GetVector(700), Vector(1.5, 2.5, 0));
    EXPECT_EQ(layout.GetVector(701), Vector(120, 80, 0));
    EXPECT_EQ(layout.GetInt32(702), 64);
    EXPECT_FALSE(layout.GetBool(705));
    EXPECT_TRUE(layout.GetBool(708));
    EXPECT_EQ(layout.GetInt32(710), 105);
    const BaseContainer older = read("<GuiBox=1 2 120 80 1 64 1 0>");
    EXPECT_EQ(older.GetVector(701), Vector(120, 80, 0));
    EXPECT_FALSE(older.Has(710));
    EXPECT_EQ(read("<GuiBox=1 2").GetCount(), 0);
}

TEST_F(NodeEditorTest, NodeTypesAreDraggedFromTheStrip) {
    const auto button = [&](const char* label) {
        for (const std::vector<cButton>* buttons : {&canvas->categoryButtons, &canvas->nodeButtons})
            for (const cButton& each : *buttons)
                if (each.visible && each.label == label)
                    return bench::Point{Int32(each.x + each.w / 2), Int32(each.y + each.h / 2)};
        return bench::Point{-1, -1};
    };
    bench::runFor(300); // it slides in
    drag(button("Checker"), input(material, kRoughnessLink));
    const BaseList2D* checks = getPrmLink(material, kRoughnessLink);
    ASSERT_TRUE(checks);
    EXPECT_EQ(checks->GetType(), shaderType::ChecksMixTexture);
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
    canvas->setSearchText("Mix");
    EXPECT_NE(button("Mix material").x, -1);
    EXPECT_EQ(button("Marble").x, -1);
}

TEST_F(NodeEditorTest, AClickOnAWireInsertsANode) {
    canvas->Redraw();
    const auto wire = std::ranges::find(canvas->lines, box(material).boxId, &BoxConnection::toBoxId);
    const BLPoint at = WireCurve(wire->start, wire->end).at(0.5);
    bench::click(*canvas, {Int32(at.x), Int32(at.y)});
    bench::runFor(400);
    GeDialog* search = bench::findWindow(nodeSearchWindow);
    ASSERT_TRUE(search);
    for (const char letter : {'I', 'N', 'V', 'E', 'R', 'T'}) bench::pressKey(*search, letter);
    bench::pressKey(*search, key::keyEnter);
    bench::settle();
    EXPECT_EQ(wires(), "Invert>Stone.Diffuse Mix>Invert.Texture Noise>Mix.Texture1");
    undo();
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
}

// ---- Groups

class NodeGroups : public NodeEditorTest {
protected:
    enum Entry : Int32 { kContent = 10404, kClose, kGroup = 10384, kUnGroup, kAddOutput = 10410, kDeleteOutput };

    void SetUp() override {
        NodeEditorTest::SetUp();
        bench::click(*canvas, title(mix));
        bench::click(*canvas, title(noise), {.qualifier = qualifier::qualifierShift});
        choose(title(noise), kGroup);
    }
    void choose(const bench::Point& at, Int32 entry) {
        answerPopup(entry);
        bench::click(*canvas, at, {.button = mouseChannel::mouseRight});
        bench::settle();
        canvas->Redraw();
    }
    GuiBox* group() const {
        for (const auto& each : canvas->boxes)
            if (each->isGroup()) return each.get();
        return nullptr;
    }
    bench::Point groupTitle() { return pixel({group()->x + 40, group()->y + 9}); }
    std::string shown() const {
        std::string text;
        for (const auto& each : canvas->boxes)
            if (each->visible) text += (each->isGroup() ? "Group" : each->title.ToUtf8()) + " ";
        return text;
    }
};

TEST_F(NodeGroups, FoldBoxesIntoOne) {
    ASSERT_TRUE(group());
    EXPECT_EQ(shown(), "Stone Group ");
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1"); // the material looks as before
    EXPECT_EQ(getPrmLink(material, kAlbedoLink), mix);
    ASSERT_EQ(group()->outputs.size(), 1u);

    // Its output feeds other inputs, too.
    drag(pixel(group()->pinPosition(0, true)), input(material, kRoughnessLink));
    EXPECT_EQ(getPrmLink(material, kRoughnessLink), mix);
    undo();

    group()->setPosition(2000, 2000);
    canvas->autoArrange(&box(material));
    EXPECT_LT(group()->x, box(material).x);
    canvas->selectAllBoxes(false);
    canvas->selectHierarchy(&box(material));
    EXPECT_TRUE(group()->selected && !box(mix).selected);
    canvas->selectAllBoxes(false);

    choose(groupTitle(), kContent);
    EXPECT_EQ(shown(), "Mix Noise ");
    const BLPoint port = canvas->getPortPlace(0);
    drag(output(noise), {Int32(port.x), Int32(port.y)}); // another member feeds what hung on the output
    EXPECT_EQ(wires(), "Noise>Mix.Texture1 Noise>Stone.Diffuse");
    undo();
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
    choose(title(noise), kAddOutput);
    EXPECT_EQ(group()->outputs.size(), 2u);
    choose(title(noise), kDeleteOutput);
    EXPECT_EQ(group()->outputs.size(), 1u);
    choose({500, 850}, kClose);
    EXPECT_EQ(shown(), "Stone Group ");

    choose(groupTitle(), kUnGroup);
    EXPECT_EQ(shown(), "Stone Mix Noise ");
    undo();
    EXPECT_EQ(shown(), "Stone Group ");
    for (Int32 i = 0; i < 10 && group(); ++i) undo();
    EXPECT_EQ(shown(), "Stone Mix Noise ");
    EXPECT_FALSE(group());
}

TEST_F(NodeGroups, AreSavedWithTheirWires) {
    const BaseContainer layout = group()->getObject()->GetDataInstance()->GetContainer(99000);
    const auto part = [&](Int32 shift) {
        return layout.GetContainer(711).GetContainer(0).GetInt64(0) >> shift & 0xFFFF;
    };
    EXPECT_EQ(part(48), box(mix).boxId);
    EXPECT_EQ(part(32), 0);
    EXPECT_EQ(part(16), box(material).boxId);
    EXPECT_EQ(box(material).rows[std::size_t(part(0))].linkParamId, kAlbedoLink);
    EXPECT_EQ(getPrmLink(group()->getObject(), 1100), mix);

    g_nodeEditorDialog->showObjectGraph(nullptr, true, false);
    g_nodeEditorDialog->showObjectGraph(material, true, false);
    EXPECT_EQ(shown(), "Stone Group ");

    // A copy of the material brings the same numbers; its boxes belong to its own group.
    BaseMaterial* twin = static_cast<BaseMaterial*>(material->GetClone());
    document->InsertMaterial(twin);
    canvas->createGuiBox(twin, twin->GetType(), {900, 100});
    g_nodeEditorDialog->showObjectGraph(material, false, false);
    EXPECT_EQ(canvas->boxes.size(), 8u);
    EXPECT_EQ(shown(), "Stone Group Stone Group ");
}

TEST_F(NodeGroups, AreCopiedAndDeletedWhole) {
    bench::click(*canvas, groupTitle());
    bench::pressKey(*g_nodeEditorDialog, 'C', qualifier::qualifierCtrl);
    bench::pressKey(*g_nodeEditorDialog, 'V', qualifier::qualifierCtrl);
    bench::settle();
    EXPECT_EQ(canvas->boxes.size(), 7u);
    EXPECT_EQ(shown(), "Stone Group Group ");
    undo();
    bench::click(*canvas, groupTitle());
    bench::pressKey(*g_nodeEditorDialog, key::keyDelete);
    bench::settle();
    EXPECT_EQ(canvas->boxes.size(), 1u);
    undo();
    EXPECT_EQ(shown(), "Stone Group ");
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
}

// ---- The window

TEST_F(NodeEditorTest, MenusWorkOnTheCanvas) {
    const std::function<const MenuEntry*(const MenuEntry&, const char*)> find =
        [&](const MenuEntry& menu, const char* text) -> const MenuEntry* {
        for (const MenuEntry& each : menu.entries) {
            if (each.text == text) return &each;
            if (const MenuEntry* found = find(each, text)) return found;
        }
        return nullptr;
    };
    const auto choose = [&](const char* text) {
        const MenuEntry menu = bench::menuBar(*g_nodeEditorDialog), *entry = find(menu, text);
        ASSERT_TRUE(entry) << text;
        EXPECT_TRUE(bench::chooseMenu(*g_nodeEditorDialog, entry->id));
        bench::settle();
    };
    choose("1.5");
    EXPECT_EQ(canvas->view.zoom, 1.5);
    canvas->selectOnly(&box(material));
    choose("Spherical field"); // one kind of a node
    const GuiBox* field = canvas->firstSelectedBox();
    ASSERT_TRUE(field && field->hostPluginId == shaderType::FieldTexture);
    EXPECT_EQ(field->title, "Spherical field");
    const BLPoint corner = canvas->view.toScreen({field->x, field->y});
    EXPECT_GT(corner.x, pluginPrefs->buttonSize); // not below the list of node types
    EXPECT_GT(corner.y, 0);
    EXPECT_LT(corner.y + field->h * canvas->view.zoom, canvas->areaSize.y);
    undo();
    EXPECT_EQ(canvas->boxes.size(), 3u);

    auto* other = static_cast<BaseMaterial*>(BaseList2D::Alloc(materialType::LumoraMaterial));
    document->InsertMaterial(other);
    choose("Auto Load Materials");
    document->SetActiveMaterial(other);
    EventAdd();
    bench::settle();
    EXPECT_EQ(canvas->getShownNode(), material);
    choose("Get C4D Material");
    EXPECT_EQ(canvas->getShownNode(), other);

    bench::press(*g_nodeEditorDialog, 10639);
    EXPECT_TRUE(canvas->snapToGridOn);
    EXPECT_TRUE(bench::findMenuEntry(*g_nodeEditorDialog, 10243).checked);
}

TEST_F(NodeEditorTest, TheHostDrawsTheCanvasWithoutTheNewStyle) {
    const auto colorAt = [&](const BLPoint& place) {
        const std::string file = home.path + "/canvas.png";
        bench::savePicture(*canvas, file);
        const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
        picture->Init(Filename(file));
        const bench::Point at = pixel(place);
        std::array<Int32, 3> color{};
        picture->GetPixel(at.x, at.y, color[0], color[1], color[2]);
        return color;
    };
    canvas->view.zoom = 1;
    const GuiBox& shown = box(mix);
    const BLPoint corner{shown.x + 1, shown.y + 1}, header{shown.x + shown.w / 2, shown.y + 2};
    const std::array<Int32, 3> round = colorAt(corner), title = colorAt(header);
    EXPECT_NE(round, title);
    ASSERT_TRUE(bench::chooseMenu(*g_nodeEditorDialog, 10242));
    EXPECT_EQ(colorAt(header), title);
    EXPECT_EQ(colorAt(corner), title); // boxes have sharp corners there
    bench::click(*canvas, this->title(mix));
    EXPECT_TRUE(shown.selected);
}

TEST_F(NodeEditorTest, OthersChooseWhatIsSelected) {
    const auto send = [&](Int32 id, const BaseList2D* node) {
        SpecialEventAdd(id, UInt64(reinterpret_cast<std::uintptr_t>(node)));
        bench::settle();
    };
    send(privateMessage::selectBox, noise);
    EXPECT_EQ(canvas->getSelectedObjects(), std::vector<BaseList2D*>{noise});
    box(mix).setPosition(3000, 3000);
    send(privateMessage::arrangeBox, material);
    EXPECT_LT(box(mix).x, box(material).x);
    send(privateMessage::selectBox, reinterpret_cast<BaseList2D*>(0x10)); // long gone
    EXPECT_TRUE(canvas->getSelectedObjects().empty());
}

TEST_F(NodeEditorTest, AClosedWindowListensNoLonger) {
    bench::click(*canvas, title(noise));
    bench::pressKey(*g_nodeEditorDialog, 'D');
    bench::settle();
    EXPECT_TRUE(matMngr->soloMode);
    EXPECT_TRUE(bench::closeWindow(*g_nodeEditorDialog));
    bench::settle();
    EXPECT_FALSE(g_nodeEditorDialog);
    EXPECT_FALSE(matMngr->soloMode);
    mix->SetName("Blend");
    EventAdd();
    bench::settle();
    openWindow(nodeEditorWindow);
    bench::settle();
    canvas = g_nodeEditorDialog->canvas.get();
    EXPECT_EQ(wires(), "Blend>Stone.Diffuse Noise>Blend.Texture1");
}

TEST_F(NodeEditorTest, AClosedDocumentLeavesAnEmptyCanvas) {
    const bench::Point at = title(mix);
    bench::click(*canvas, at);
    CloseDocument(document);
    bench::click(*canvas, at); // before the window was told
    bench::settle();
    bench::drag(*canvas, {at, {at.x + 50, at.y}});
    bench::pressKey(*g_nodeEditorDialog, key::keyDelete);
    bench::settle();
    EXPECT_EQ(canvas->boxes.size(), 0u);
}

TEST_F(NodeEditorTest, ACopiedMaterialLiesBesideItsOriginal) {
    canvas->writeBoxValuesToC4D();
    auto* both = static_cast<BaseMaterial*>(BaseList2D::Alloc(materialType::LumoraMixMaterial));
    auto* twin = static_cast<BaseMaterial*>(material->GetClone());
    document->InsertMaterial(both);
    document->InsertMaterial(twin);
    link(both, 1271, material);
    g_nodeEditorDialog->showObjectGraph(both, true, false);
    canvas->writeBoxValuesToC4D();
    link(both, 1272, twin);
    EventAdd();
    bench::settle();
    ASSERT_EQ(canvas->boxes.size(), 7u);
    for (const auto& a : canvas->boxes)
        for (const auto& b : canvas->boxes)
            EXPECT_TRUE(a == b || a->x != b->x || a->y != b->y) << a->title.ToUtf8() << " " << b->title.ToUtf8();
}

TEST_F(NodeEditorTest, WhatIsDroppedJoinsTheGraph) {
    constexpr Int32 kFile = 1100;
    const Filename first(home.path + "/first.png"), second(home.path + "/second.png");
    EXPECT_TRUE(bench::dropFile(*canvas, input(material, kRoughnessLink), first));
    bench::settle();
    const BaseList2D* image = getPrmLink(material, kRoughnessLink);
    ASSERT_TRUE(image && image->GetType() == shaderType::ImageTexture);
    EXPECT_EQ(getPrmString(image, kFile), first.GetString());
    EXPECT_TRUE(bench::dropFile(*canvas, title(image), second)); // onto an image: another file
    bench::settle();
    EXPECT_EQ(getPrmString(image, kFile), second.GetString());
    undo();
    undo();
    EXPECT_EQ(canvas->boxes.size(), 3u);

    auto* other = static_cast<BaseMaterial*>(BaseList2D::Alloc(materialType::LumoraMaterial));
    other->SetName("Other");
    document->InsertMaterial(other);
    EXPECT_TRUE(bench::dropNodes(*canvas, {600, 700}, {other}));
    bench::settle();
    EXPECT_EQ(pixel({box(other).x, box(other).y}).y, 700);
    EXPECT_TRUE(canvas->findBox(material));
}

TEST_F(NodeEditorTest, AScriptsBoxGrowsWithItsInputs) {
    BaseShader* script = add(shaderType::OslTexture, "Script");
    link(material, kRoughnessLink, script);
    EventAdd();
    bench::settle();
    const Float height = box(script).h;
    AttributeView view({script});
    view.edit(1901, "shader s(float a = 1, color b = 1, color c = 1, int d = 1, output color out = 0) { out = b; }");
    script->SetParameter(1900, true);
    view.describe(); // compiles it
    bench::settle();
    EXPECT_EQ(box(script).rows.size(), 4U);
    EXPECT_GT(box(script).h, height + 30);
    EXPECT_LT(box(script).h, height + 100);
}

TEST_F(NodeEditorTest, EditsInTheEngineComeBackIntoTheMaterial) {
    constexpr Int32 kUpdate = 10237;
    ASSERT_TRUE(Lumora::apiMode_Shared_start());
    matMngr->setDocument(document, document);
    MatRecord* record = matMngr->addMaterial(material);
    matMngr->convertMat(material, *record);
    ASSERT_TRUE(record->apiMat);
    Lumora::ApiNode* roughness = record->apiMat->connectedNode(Lumora::Pin::roughness);
    ASSERT_TRUE(roughness);
    roughness->set(Lumora::Attribute::value, 0.75F, true);
    g_nodeEditorDialog->Command(kUpdate, {});
    bench::settle();
    EXPECT_NEAR(getPrmFloat(material, kRoughness, 0), 0.75, 1e-6);
    EXPECT_EQ(canvas->boxes.size(), 3u);
    undo();
    EXPECT_NE(getPrmFloat(material, kRoughness, 0), 0.75);
}

TEST_F(NodeEditorTest, AMaterialIsSavedAsAPackage) {
    constexpr Int32 kSave = 10383, kNodeGraph = 10382;
    const Filename file(home.path + "/stone.ivex");
    answerFile(file);
    answerPopup(kSave);
    bench::click(*canvas, title(material), {.button = mouseChannel::mouseRight});
    bench::settle();
    Lumora::ApiRootNodeGraph* package = Lumora::ApiRootNodeGraph::create(Lumora::kVersion);
    EXPECT_TRUE(package->importFromFile(file.GetString().ToUtf8().c_str(), Lumora::kVersion));
    Lumora::ApiItemArray items;
    package->getOwnedItems(items);
    EXPECT_GT(itemArraySize(items), 0);
    package->destroy();
    answerPopup(kNodeGraph);
    bench::click(*canvas, title(material), {.button = mouseChannel::mouseRight});
    bench::settle();
    EXPECT_EQ(Lumora::Testing::openedWindows(), std::vector<std::string>{"showWindow"});
}

TEST_F(NodeEditorTest, StoredBoxesGetRoomForTheirNamesUnlessTheUserSizedThem) {
    const auto reopenWithWidth = [&](Float width) {
        box(material).w = width;
        canvas->writeBoxValuesToC4D();
        canvas->resetNodes();
        canvas->showGraph(material, true);
        return box(material).w;
    };
    EXPECT_GT(reopenWithWidth(130), 130); // as every box of this kind once was
    EXPECT_EQ(reopenWithWidth(100), 100);
}

// ---- A box alone

TEST_F(NodeEditorTest, BoxesMeasureThemselves) {
    GuiBox plain(0, 100, NODECAT_TEXTURE, {0, 0, 110, 100});
    plain.updateLayout(GuiBox::Height::fromRows);
    EXPECT_NEAR(plain.h, 43.2, 1e-9);

    GuiBox box(0, 100, NODECAT_TEXTURE, {23, 47, 155, 19});
    box.snapToGrid(10);
    EXPECT_EQ((std::array{box.x, box.y, box.w, box.h}), (std::array{20.0, 40.0, 150.0, 19.0}));

    const GuiBox frame(shaderType::CustomNode, 100, 0, {0, 0, 400, 300});
    EXPECT_EQ(frame.hitTest(200, 150, 0), GuiBox::miss);
    EXPECT_EQ(frame.hitTest(200, 30, 0), GuiBox::body);
    EXPECT_EQ(frame.hitTest(397, 297, 0), GuiBox::edge + 1 + 4);
}

} // namespace
