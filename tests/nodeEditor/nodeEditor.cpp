// The node editor: what its canvas shows is what the document says, before and after each edit.
#include "catalogues/nodes/instanceColor.h"
#include "catalogues/pluginIds.h"
#include "core/engine/boxLayout.h"
#include "core/engine/engineGraph.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/pluginPrefs.h"
#include "gui/nodeChoice.h"
#include "materials/matManager.h"
#include "nodeEditor/menus/insertNode.h"
#include "plugins/materials/materialFactory.h"
#include "scene/sceneSend.h"
#include "settings/settings.h"

#include "platform/engine/testing.h"
#include "tests/nodeEditor/canvas.h"

namespace {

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

TEST_F(NodeEditorTest, NewBoxesHideNoOthers) {
    constexpr Int32 kBump = 2539, kNormal = 2542;
    for (const Int32 input : {kBump, kNormal, kRoughnessLink}) link(material, input, add(pluginId::MarbleTexture, ""));
    EventAdd();
    bench::settle();
    answerPopup(10251); // a copy of the material becomes a layer
    bench::click(*canvas, title(material), {.button = mouseChannel::mouseRight});
    EventAdd();
    bench::settle();
    ASSERT_EQ(canvas->boxes.size(), 13u);
    for (const auto& a : canvas->boxes)
        for (const auto& b : canvas->boxes)
            EXPECT_TRUE(a == b || a->x >= b->x + b->w || b->x >= a->x + a->w || a->y >= b->y + b->h ||
                        b->y >= a->y + a->h)
                << a->title.ToUtf8() << " and " << b->title.ToUtf8();
}

TEST_F(NodeEditorTest, ALoopOfLinksIsShown) {
    link(noise, kPowerLink, mix);
    EventAdd();
    bench::settle();
    EXPECT_EQ(wires(), "Mix>Noise.Power Mix>Stone.Diffuse Noise>Mix.Texture1");
}

class Controls : public NodeEditorTest {
protected:
    // Near the right end of the material's roughness.
    bench::Point showRoughness() {
        GuiBox& shown = box(material);
        shown.showControls = true;
        shown.updateLayout(GuiBox::Height::fromRows);
        canvas->view.zoom = 1;
        canvas->Redraw();
        const GuiWidget& control = *std::ranges::find(shown.rows, kRoughness, &BoxPin::valueParamId)->widget;
        const BLPoint corner = canvas->view.toScreen({shown.x, shown.y});
        return {Int32(corner.x + control.x + control.w - 6), Int32(corner.y + control.y + control.h / 2)};
    }
};

TEST_F(Controls, WriteTheirParameter) {
    const bench::Point at = showRoughness();
    const Float before = getPrmFloat(material, kRoughness, -1);
    bench::drag(*canvas, {at, {at.x + 5, at.y}, {at.x + 20, at.y}});
    bench::settle();
    EXPECT_GT(getPrmFloat(material, kRoughness, -1), before);
    undo();
    EXPECT_EQ(getPrmFloat(material, kRoughness, -1), before);
}

TEST_F(Controls, KeepToTheLimitsOfTheirParameter) {
    const bench::Point at = showRoughness();
    bench::drag(*canvas, {at, {at.x - 50, at.y}, {at.x - 400, at.y}});
    bench::settle();
    EXPECT_EQ(getPrmFloat(material, kRoughness, -1), 0);
    const auto press = [&](std::initializer_list<Int32> keys) {
        for (const Int32 each : keys) bench::pressKey(*g_nodeEditorDialog, each);
        bench::settle();
        return getPrmFloat(material, kRoughness, -1);
    };
    bench::click(*canvas, at);
    EXPECT_EQ(press({'1', '2', key::keyEnter}), 1);
}

TEST_F(Controls, ListsReachOutOfTheirBox) {
    constexpr Int32 kType = 1900;
    canvas->view.zoom = 1;
    const GuiBox& aov = *canvas->createGuiBox(nullptr, pluginId::AOVNode, {200, 400});
    const auto click = [&](Float height) {
        canvas->Redraw();
        bench::settle();
        bench::click(*canvas, pixel({aov.x + aov.w - 20, height}));
        bench::settle();
        return getPrmInt(aov.getObject(), kType, 0);
    };
    const Int32 before = click(aov.pinPosition(aov.rows[0]).y);
    EXPECT_NE(click(aov.y + aov.h + 20), before);
}

TEST_F(Controls, GetEveryKeyOnceClicked) {
    const bench::Point at = showRoughness();
    const auto press = [&](std::initializer_list<Int32> keys) {
        for (const Int32 each : keys) bench::pressKey(*g_nodeEditorDialog, each);
        bench::settle();
        return getPrmFloat(material, kRoughness, -1);
    };
    bench::click(*canvas, at);
    EXPECT_NEAR(press({'.', '5', key::keyEnter}), 0.5, 1e-6);
    EXPECT_NEAR(press({key::keyBackspace, '.', '6', key::keyEnter}), 0.6, 1e-6);
    EXPECT_NEAR(press({key::keyUp}), 0.61, 1e-6);
    EXPECT_NEAR(press({'.', '9', key::keyEscape}), 0.61, 1e-6); // discarded
    EXPECT_TRUE(canvas->findBox(material));
    press({key::keyDelete}); // now it is for the box
    EXPECT_FALSE(canvas->findBox(material));
    undo();
    EXPECT_TRUE(canvas->findBox(material));
}

TEST_F(Controls, SayWhatTheirParameterDoes) {
    bench::hover(*canvas, showRoughness());
    const BaseContainer answer = bench::pointerAnswer(*g_nodeEditorDialog);
    const String help = answer.GetString(cursorAnswer::RESULT_BUBBLEHELP);
    EXPECT_TRUE(help.StartsWith("Roughness ID:2533/2532 gui:2 lmrPID:0 []\nBlurs the reflections")) << help.ToUtf8();
    EXPECT_EQ(answer.GetString(cursorAnswer::RESULT_BUBBLEHELP_TITLE), "Stone [Lumora material]");
}

TEST_F(NodeEditorTest, RowsFollowTheKindOfTheNode) {
    const auto labels = [&] {
        std::string text;
        for (const BoxPin& row : box(material).rows)
            if (box(material).isVisible(row)) text += row.label.ToUtf8() + ",";
        return text;
    };
    EXPECT_EQ(labels().find("Albedo"), std::string::npos);
    canvas->writeBoxValuesToC4D();
    const Float preview = box(material).previewSize;
    material->SetParameter(kKind, 2516); // universal
    EventAdd();
    bench::settle();
    EXPECT_NEAR(box(material).previewSize, preview, 2); // more rows make the box higher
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

// Also one that this material holds, but does not use.
TEST_F(NodeEditorTest, DeletedBoxesLeaveWhatOtherMaterialsUse) {
    BaseShader* loose = add(pluginId::RgbSpectrum, "Loose");
    auto* other = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMaterial));
    document->InsertMaterial(other);
    for (BaseShader* shared : {mix, loose}) {
        link(other, kAlbedoLink, shared);
        EventAdd();
        bench::settle();
        canvas->deleteBoxes({&box(shared)});
        bench::settle();
        EXPECT_EQ(getPrmLink(other, kAlbedoLink), shared);
        EXPECT_FALSE(canvas->findBox(shared));
        undo();
        EXPECT_TRUE(canvas->findBox(shared));
    }

    link(other, kAlbedoLink, mix); // from the other side too
    document->SetActiveMaterial(other);
    EventAdd();
    bench::settle();
    ASSERT_FALSE(canvas->findBox(material));
    canvas->deleteBoxes({&box(noise), &box(mix)});
    bench::settle();
    EXPECT_FALSE(canvas->findBox(mix));
    EXPECT_FALSE(getPrmLink(other, kAlbedoLink));
    EXPECT_EQ(getPrmLink(material, kAlbedoLink), mix);
    EXPECT_EQ(getPrmLink(mix, 1131), noise);
}

TEST_F(NodeEditorTest, DeletedMaterialsLeaveTheDocument) {
    BaseShader* part = add(pluginId::LumoraSubMaterial, "Part");
    EventAdd();
    bench::settle();
    bench::click(*canvas, title(part));
    bench::pressKey(*g_nodeEditorDialog, key::keyDelete);
    bench::settle();
    EXPECT_FALSE(canvas->findBox(part));

    bench::click(*canvas, title(material));
    bench::pressKey(*g_nodeEditorDialog, key::keyDelete);
    bench::settle();
    EXPECT_FALSE(document->GetFirstMaterial());
    EXPECT_TRUE(canvas->boxes.empty());
    undo();
    EXPECT_EQ(document->GetFirstMaterial(), material);
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
    undo();
    EXPECT_TRUE(canvas->findBox(part));
}

TEST_F(NodeEditorTest, ArrangedBoxesAvoidOthers) {
    canvas->autoArrange(&box(material));
    const BLRect place = box(mix).getRect();
    BaseShader* loose = add(pluginId::RgbSpectrum, "Loose");
    EventAdd();
    bench::settle();
    box(loose).setPosition(place.x + 5, place.y + 5);
    canvas->autoArrange(&box(material));
    EXPECT_GE(box(mix).y, box(loose).y + box(loose).h);
    EXPECT_EQ(box(loose).x, place.x + 5);
}

TEST_F(NodeEditorTest, WideBoxesAreArrangedBesideWhatTheyFeed) {
    auto* both = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMixMaterial));
    document->InsertMaterial(both);
    auto* amount = static_cast<BaseShader*>(BaseList2D::Alloc(pluginId::FloatTexture));
    insertShader(both, amount);
    link(both, 1270, amount);
    link(both, 1271, material);
    g_nodeEditorDialog->showObjectGraph(both, true);
    canvas->autoArrange(&box(both));
    EXPECT_GT(box(material).w, box(amount).w);
    EXPECT_LT(box(material).x + box(material).w, box(both).x);
}

TEST_F(NodeEditorTest, CopiesKeepTheirKeysAndWhatTheyTakeFromObjects) {
    BaseObject* cloner = BaseObject::Alloc(objectType::cloner);
    document->InsertObject(cloner);
    BaseShader* colors = add(pluginId::InstanceColor, "Colors");
    colors->SetParameter(nodes::instanceColor::sourceLink, BaseLink(cloner));
    animationTrack(colors, kPower).SetKey(BaseTime(1), 0.5);
    EventAdd();
    bench::settle();
    canvas->selectOnly(&box(colors));
    canvas->copySelBoxes();
    canvas->pasteTempBoxes();
    const BaseList2D* copy = canvas->firstSelectedBox()->getObject();
    ASSERT_NE(copy, colors);
    EXPECT_EQ(getPrmLink(copy, nodes::instanceColor::sourceLink), cloner);
    ASSERT_TRUE(getAnimation(copy));
    EXPECT_EQ(*getAnimation(copy), *getAnimation(colors));
}

TEST_F(NodeEditorTest, CopiesAreNewNodesWiredAsBefore) {
    link(mix, 1132, add(pluginId::RgbSpectrum, "Red"));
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
    ASSERT_LT(canvas->view.zoom, 1);
    const Float beside = 10 / canvas->view.zoom; // ten pixels, lest it hides the original
    for (const GuiBox* copy : copies) {
        const BaseShader* original = copy->title == "Mix" ? mix : noise;
        EXPECT_NE(copy->getObject(), original);
        EXPECT_NEAR(copy->x, box(original).x + beside, 0.01);
        EXPECT_NEAR(copy->y, box(original).y + beside, 0.01);
        EXPECT_EQ(getPrmFloat(copy->getObject(), kPower, 0), getPrmFloat(original, kPower, 0));
    }
    undo();
    EXPECT_EQ(wires(), before);
    EXPECT_EQ(canvas->boxes.size(), 4u);

    // However far the pointer was when they were copied, they come to it, and into view.
    canvas->selectOnly(&box(noise));
    bench::hover(*canvas, {1000, 10});
    press('C');
    const bench::Point corner{Int32(canvas->view.size.x) - 5, Int32(canvas->view.size.y) - 5};
    for (const bench::Point at : {bench::Point{300, 500}, corner}) {
        bench::hover(*canvas, at);
        press('V');
        const GuiBox* copy = canvas->firstSelectedBox();
        ASSERT_TRUE(copy && copy->getObject() != noise);
        const BLPoint from = canvas->view.toScreen({copy->x, copy->y}),
                      to = canvas->view.toScreen({copy->x + copy->w, copy->y + copy->h});
        EXPECT_TRUE(from.x >= 0 && from.x <= at.x + 1 && to.x >= at.x - 1 && to.x <= canvas->view.size.x + 1);
        EXPECT_TRUE(from.y >= 0 && from.y <= at.y + 1 && to.y >= at.y - 1 && to.y <= canvas->view.size.y + 1);
        undo();
    }

    // A material comes along with all that feeds it, and again when the originals have gone.
    press('A');
    press('C');
    canvas->deleteBoxes(canvas->collectSelectedBoxes());
    EXPECT_FALSE(document->GetFirstMaterial());
    press('V');
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1 Red>Mix.Texture2");
    press('A');
    press('C');
    press('V');
    EXPECT_TRUE(findMaterialByName("Stone1"));
    press('C');
    press('V');
    EXPECT_TRUE(findMaterialByName("Stone2"));
    for (Int32 i = 0; i < 3; ++i) undo();
    EXPECT_TRUE(canvas->boxes.empty());
    undo();
    EXPECT_EQ(wires(), before);
}

TEST_F(NodeEditorTest, AlignedBoxesStandInAColumnOrARow) {
    box(noise).w = 180;
    const Float x = (box(mix).x + box(noise).x) / 2, width = (box(mix).w + 180) / 2, before = box(mix).x;
    bench::click(*canvas, title(mix));
    bench::click(*canvas, title(noise), {.qualifier = qualifier::qualifierShift});
    constexpr Int32 kHorizontal = 10417;
    answerPopup(kHorizontal);
    bench::click(*canvas, title(mix), {.button = mouseChannel::mouseRight});
    bench::settle();
    const auto expectColumn = [&] {
        bench::runFor(300);
        for (const BaseList2D* node : {mix, noise}) {
            EXPECT_NEAR(box(node).x, x, 0.01);
            EXPECT_NEAR(box(node).w, width, 0.01);
        }
        const GuiBox &upper = box(box(mix).y < box(noise).y ? mix : noise),
                     &lower = box(&upper == &box(mix) ? noise : mix);
        EXPECT_GT(lower.y, upper.y + upper.h); // both are seen
    };
    expectColumn();
    undo();
    EXPECT_NEAR(box(mix).x, before, 0.01);
    document->DoRedo();
    EventAdd();
    bench::settle();
    expectColumn();
    undo();

    box(mix).setPosition(before + 100, box(noise).y + 50);
    const Float y = box(noise).y + 25;
    canvas->alignSelBoxes(true);
    bench::runFor(300);
    for (const BaseList2D* node : {mix, noise}) EXPECT_NEAR(box(node).y, y, 0.01);
    EXPECT_NEAR(box(mix).x, before + 100, 0.01);

    box(mix).setPosition(box(noise).x + 5, y);
    canvas->alignSelBoxes(true);
    bench::runFor(300);
    EXPECT_GT(box(mix).x, box(noise).x + box(noise).w);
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
    BaseShader* part = add(pluginId::LumoraSubMaterial, "Part");
    canvas->createGuiBox(part, pluginId::LumoraSubMaterial, {0, 600});
    const auto hasPicture = [&](const BaseList2D* node) { return !box(node).previewImage.is_empty(); };
    const auto hasPictures = [&] { return hasPicture(material) && hasPicture(noise) && hasPicture(part); };
    ASSERT_TRUE(bench::waitUntil(hasPictures));
    BLImageData data;
    ASSERT_EQ(box(noise).previewImage.get_data(&data), BL_SUCCESS);
    const auto* first = static_cast<const UInt32*>(data.pixel_data);
    EXPECT_TRUE(std::any_of(first, first + data.size.w, [&](UInt32 pixel) { return pixel != *first; }));

    const Float height = box(material).h;
    for (const Bool on : {false, true}) { // for all boxes at once
        pluginPrefs->nodePreviews = on;
        g_nodeEditorDialog->applySettings();
        EXPECT_EQ(box(material).hasPreview(), on);
        EXPECT_EQ(box(material).h >= height, on);
    }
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
    EXPECT_EQ(read("<GuiBox=1 2 120 80 1 64 1 0>").GetVector(701), Vector(120, 80, 0));
    EXPECT_EQ(read("<GuiBox=1 2").GetCount(), 0);

    // One that was minimised there gets its whole size here.
    GuiBox& shown = box(noise);
    const Float height = shown.h;
    read("<GuiBox=1 2 120 18 2 64 1 0>");
    ASSERT_TRUE(shown.readLayout());
    EXPECT_EQ(shown.h, 18);
    shown.setMode(GuiBox::full);
    EXPECT_EQ(shown.h, height);
}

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
    ASSERT_TRUE(field && field->hostPluginId == pluginId::FieldTexture);
    EXPECT_EQ(field->title, "Spherical field");
    const BLPoint corner = canvas->view.toScreen({field->x, field->y});
    EXPECT_GT(corner.x, pluginPrefs->buttonSize); // not below the list of node types
    EXPECT_GT(corner.y, 0);
    EXPECT_LT(corner.y + field->h * canvas->view.zoom, canvas->view.size.y);
    undo();
    EXPECT_EQ(canvas->boxes.size(), 3u);

    auto* other = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMaterial));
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

TEST_F(NodeEditorTest, ToolsAreHiddenAsInTheViewersToolbar) {
    constexpr Int32 kSnapToGrid = 10639, kSnapToNodes = 10640, kGridEntry = 10243;
    ASSERT_TRUE(bench::closeWindow(*g_nodeEditorDialog));
    bench::settle();
    pluginPrefs->toolbarButtons = 1 << 1;
    openWindow(nodeEditorWindow);
    bench::settle();
    EXPECT_FALSE(bench::look(*g_nodeEditorDialog, kSnapToGrid).shown);
    EXPECT_TRUE(bench::look(*g_nodeEditorDialog, kSnapToNodes).shown);
    EXPECT_TRUE(bench::chooseMenu(*g_nodeEditorDialog, kGridEntry));
    EXPECT_TRUE(bench::findMenuEntry(*g_nodeEditorDialog, kGridEntry).checked);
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
    const auto* gone = reinterpret_cast<const BaseList2D*>(0x10);
    send(privateMessage::selectBox, gone);
    EXPECT_TRUE(canvas->getSelectedObjects().empty());
    send(privateMessage::showGraph, gone);
    EXPECT_EQ(canvas->getShownNode(), material);
}

TEST_F(NodeEditorTest, TheButtonOfAMaterialLeavesBoxesWhereTheyLie) {
    constexpr Int32 kNodeEditorButton = 2697;
    box(mix).setPosition(-700, 900);
    DescriptionCommand command{.id = DescID(kNodeEditorButton)};
    material->Message(nodeMessage::MSG_DESCRIPTION_COMMAND, &command);
    bench::settle();
    EXPECT_EQ(canvas->getShownNode(), material);
    EXPECT_EQ(box(mix).x, -700);
    EXPECT_EQ(box(mix).y, 900);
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

TEST_F(NodeEditorTest, ASmallerWindowShowsTheMiddleOfTheGraph) {
    const auto findMiddle = [&] {
        const CanvasView& view = canvas->view;
        return view.toCanvas({view.size.x / 2, view.size.y / 2});
    };
    const BLPoint before = findMiddle();
    const Float width = canvas->view.size.x;
    EXPECT_TRUE(bench::closeWindow(*g_nodeEditorDialog));
    bench::settle();
    openWindow(nodeEditorWindow);
    bench::settle();
    canvas = g_nodeEditorDialog->canvas.get();
    ASSERT_LT(canvas->view.size.x, width);
    EXPECT_NEAR(findMiddle().x, before.x, 0.01);
    EXPECT_NEAR(findMiddle().y, before.y, 0.01);
}

// On its way to show all of one graph, it leaves the next one alone.
TEST_F(NodeEditorTest, AMovingViewStaysWithItsGraph) {
    auto* other = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMaterial));
    document->InsertMaterial(other);
    const auto look = [&](BaseMaterial* shown) {
        document->SetActiveMaterial(shown);
        EventAdd();
        bench::settle();
        return canvas->view.offset;
    };
    const BLPoint before = look(other);
    look(material);
    canvas->frameBoxes(false);
    look(other);
    bench::runFor(1000);
    EXPECT_EQ(canvas->view.zoom, 1);
    EXPECT_EQ(canvas->view.offset.x, before.x);
    EXPECT_EQ(canvas->view.offset.y, before.y);

    canvas->view.offset.x += 5000; // to have room for a second material beside it
    look(material);
    look(other);
    canvas->Redraw();
    bench::settle();
    EXPECT_LT(canvas->view.toScreen({box(other).x, 0}).x, canvas->view.size.x);
}

// Where it lay beside another material says nothing about its own canvas.
TEST_F(NodeEditorTest, AMaterialThatWasAGuestElsewhereIsSeenAsAWhole) {
    auto* guest = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMaterial));
    document->InsertMaterial(guest);
    const BLPoint edge = canvas->view.size;
    canvas->addGraph(guest, canvas->view.toCanvas({edge.x - 20, edge.y - 20}));
    document->SetActiveMaterial(guest);
    EventAdd();
    bench::settle();
    ASSERT_EQ(canvas->getShownNode(), guest);
    const GuiBox& shown = box(guest);
    const BLPoint end = canvas->view.toScreen({shown.x + shown.w, shown.y + shown.h});
    EXPECT_LE(end.x, edge.x);
    EXPECT_LE(end.y, edge.y);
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

TEST_F(NodeEditorTest, ItBelongsToTheDocumentInWhichTheUserWorks) {
    for (const Bool closes : {false, true}) {
        BaseDocument* empty = BaseDocument::Alloc();
        InsertDocument(empty);
        SetActiveDocument(empty);
        if (closes) CloseDocument(document);
        EventAdd();
        bench::settle();
        EXPECT_EQ(canvas->boxes.size(), 0u);
        EXPECT_EQ(canvas->getOpenDocument(), empty);
        if (closes) break;
        SetActiveDocument(document);
        EventAdd();
        bench::settle();
        EXPECT_EQ(canvas->boxes.size(), 3u);
    }
}

// None of the materials needs to be the active one, and no node to feed any.
TEST_F(NodeEditorTest, EachDocumentIsSeenAgainAsItWasLeft) {
    BaseDocument* other = BaseDocument::Alloc();
    InsertDocument(other);
    const auto show = [](BaseDocument* next) {
        SetActiveDocument(next);
        EventAdd();
        bench::settle();
    };
    const auto look = [&] {
        std::string all;
        for (const auto& each : canvas->boxes)
            all += each->title.ToUtf8() + " " +
                   std::to_string(Int32(each->x * canvas->view.zoom + canvas->view.offset.x)) + "\n";
        return all;
    };
    show(other);
    canvas->createGuiBox(nullptr, pluginId::MarbleTexture, {300, 100});
    bench::drag(*canvas, {{700, 500}, {650, 500}}, {.button = mouseChannel::mouseMiddle});
    bench::settle();
    const std::string loose = look();
    show(document);
    canvas->createGuiBox(nullptr, pluginId::StandardSurface, {300, 100});
    bench::settle();
    const std::string both = look();
    show(other);
    EXPECT_EQ(look(), loose);
    show(document);
    EXPECT_EQ(look(), both);

    // A material that is made elsewhere joins the loose nodes.
    show(other);
    const auto countEdited = [] {
        AtomArray nodes;
        g_nodeEditorDialog->FindCustomGui<DescriptionGui>(1151, customGui::CUSTOMGUI_DESCRIPTION)->GetShown(nodes);
        return nodes.GetCount();
    };
    for (const char* kind : {"glossy", "metal"}) {
        const BaseMaterial* made = createMaterialByType(kind);
        EventAdd();
        bench::settle();
        EXPECT_TRUE(canvas->findBox(made));
        EXPECT_EQ(canvas->boxes.size(), 2u);
        EXPECT_EQ(countEdited(), 1);
    }
    other->DoUndo();
    EventAdd();
    bench::settle();
    EXPECT_EQ(countEdited(), 0);
}

TEST_F(NodeEditorTest, ACopiedMaterialLiesBesideItsOriginal) {
    canvas->writeBoxValuesToC4D();
    auto* both = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMixMaterial));
    auto* twin = static_cast<BaseMaterial*>(material->GetClone());
    document->InsertMaterial(both);
    document->InsertMaterial(twin);
    link(both, 1271, material);
    g_nodeEditorDialog->showObjectGraph(both, true);
    canvas->writeBoxValuesToC4D();
    link(both, 1272, twin);
    EventAdd();
    bench::settle();
    ASSERT_EQ(canvas->boxes.size(), 7u);
    for (const auto& a : canvas->boxes)
        for (const auto& b : canvas->boxes)
            EXPECT_TRUE(a == b || a->x != b->x || a->y != b->y) << a->title.ToUtf8() << " " << b->title.ToUtf8();
}

TEST_F(NodeEditorTest, OnlyWhatHasALookHasAPicture) {
    BaseObject* cube = BaseObject::Alloc(objectType::cube);
    document->InsertObject(cube);
    EXPECT_TRUE(box(material).hasPreview());
    g_nodeEditorDialog->showObjectGraph(cube, true);
    EXPECT_FALSE(box(cube).hasPreview());
}

TEST_F(NodeEditorTest, ANewScriptCanBeStartedFrom) {
    const auto entry = std::ranges::find(*nodeCatalog, String("OSL texture"), &NodeCatalogEntry::name);
    const GuiBox* made = insertNode(*canvas, *entry, {0, 0});
    ASSERT_TRUE(made);
    EXPECT_EQ(made->rows.size(), 2u); // the two colours that it adds
}

TEST_F(NodeEditorTest, AScriptsBoxGrowsWithItsInputs) {
    BaseShader* script = add(pluginId::OslTexture, "Script");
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
    matMngr->setDocument(document);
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

TEST_F(NodeEditorTest, AMixBroughtBackFromTheEngineKeepsItsParts) {
    enum : Int32 { update = 10237, first = 1271, second = 1272, amount = 1277 };
    BaseMaterial* mix = BaseMaterial::Alloc(pluginId::LumoraMixMaterial);
    BaseMaterial* other = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    for (BaseMaterial* each : {mix, other}) document->InsertMaterial(each);
    link(mix, first, material);
    link(mix, second, other);
    ASSERT_TRUE(Lumora::apiMode_Shared_start());
    g_nodeEditorDialog->showObjectGraph(mix, true, false);
    bench::settle();
    createMaterials(document); // those that no object bears are kept only for a while
    Lumora::ApiNode* sentAmount = matMngr->getApiMat(mix)->connectedNode(Lumora::Pin::amount);
    ASSERT_TRUE(sentAmount);
    sentAmount->set(Lumora::Attribute::value, 0.125F, true);
    g_nodeEditorDialog->Command(update, {});
    EXPECT_EQ(getPrmFloat(mix, amount, 0), 0.125);
    EXPECT_EQ(getPrmLink(mix, first), material);
    EXPECT_EQ(getPrmLink(mix, second), other);
    Int32 count = 0;
    for (const BaseMaterial* each = document->GetFirstMaterial(); each; each = each->GetNext()) ++count;
    EXPECT_EQ(count, 3);
}

TEST_F(NodeEditorTest, OnlyWhatTheImageLacksIsMarked) {
    constexpr Int32 kReferenceLink = 1400;
    BaseShader* reference = add(pluginId::RefShader, "Reference");
    BaseShader* unused = add(pluginId::MarbleTexture, "Unused");
    link(reference, kReferenceLink, noise);
    link(material, kRoughnessLink, reference);
    EventAdd();
    bench::settle();
    ASSERT_TRUE(Lumora::apiMode_Shared_start());
    matMngr->setDocument(document);
    matMngr->convertMat(material, *matMngr->addMaterial(material));
    canvas->bindBoxesToMaterials();
    EXPECT_TRUE(box(noise).hasEngineNode);
    EXPECT_TRUE(box(reference).hasEngineNode);
    EXPECT_FALSE(box(unused).hasEngineNode);

    constexpr Int32 kSkyTexture = 1150;
    BaseObject* sky = BaseObject::Alloc(objectType::sky);
    document->InsertObject(sky);
    BaseTag* tag = sky->MakeTag(pluginId::LumoraEnvironmentTag);
    link(tag, kSkyTexture, unused);
    insertShader(tag, unused);
    g_nodeEditorDialog->showObjectGraph(tag, true, false);
    EXPECT_TRUE(box(unused).hasEngineNode);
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

TEST_F(NodeEditorTest, SelectedMaterialsAreSavedAsAPreset) {
    document->InsertMaterial(BaseMaterial::Alloc(pluginId::LumoraMaterial)); // another one
    document->InsertObject(BaseObject::Alloc(objectType::cube));
    const auto save = [&](const BaseList2D* node) {
        answerPopup(10386);
        bench::click(*canvas, title(node), {.button = mouseChannel::mouseRight});
        bench::settle();
    };
    BaseTag* tag = document->GetFirstObject()->MakeTag(pluginId::LumoraLightTag);
    g_nodeEditorDialog->showObjectGraph(tag, true);
    save(tag);
    EXPECT_TRUE(askedQuestions().back().text.StartsWith("Only materials"));
    g_nodeEditorDialog->showObjectGraph(material, true);
    const Filename file(home.path + "/preset.c4d");
    answerFile(file);
    save(material);
    const AutoFree<BaseDocument> preset(LoadDocument(file));
    ASSERT_TRUE(preset && preset->GetFirstMaterial());
    EXPECT_EQ(preset->GetFirstMaterial()->GetName(), "Stone");
    EXPECT_EQ(preset->GetFirstMaterial()->GetNext(), nullptr);
    EXPECT_EQ(preset->GetFirstObject(), nullptr);
}

TEST_F(NodeEditorTest, StoredBoxesGetRoomForTheirNamesUnlessTheUserSizedThem) {
    const auto reopenWithWidth = [&](Float width) {
        constexpr Int32 kLayout = 99000, kRowCount = 713; // that older files lack
        box(material).w = width;
        canvas->writeBoxValuesToC4D();
        material->GetDataInstance()->GetContainerInstance(kLayout)->RemoveData(kRowCount);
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

    const GuiBox frame(pluginId::CustomNode, 100, 0, {0, 0, 400, 300});
    EXPECT_EQ(frame.hitTest(200, 150, 0), GuiBox::miss);
    EXPECT_EQ(frame.hitTest(200, 30, 0), GuiBox::body);
    EXPECT_EQ(frame.hitTest(397, 297, 0), GuiBox::edge + 1 + 4);
}

} // namespace
