// Boxes of the node editor that are folded into one.
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"

#include "tests/nodeEditor/canvas.h"

namespace {

class NodeGroups : public NodeEditorTest {
protected:
    enum Entry : Int32 {
        kContent = 10404,
        kClose,
        kGroup = 10384,
        kUnGroup,
        kAddOutput = 10410,
        kDeleteOutput,
        kAddInput = 10413,
        kRenameInput = 10415
    };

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
    // As older files have it: numbers say which group a box is in. 709 has that of the group's own 710.
    static constexpr Int32 kGroupNumber = 709, kNumber = 710;
    static BaseContainer* layoutOf(BaseList2D* node) {
        return node->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout);
    }
    BaseShader* storeAsBefore() {
        constexpr Int32 kGroupLink = 715;
        auto* folded = static_cast<BaseShader*>(group()->getObject());
        g_nodeEditorDialog->showObjectGraph(nullptr, true);
        for (BaseList2D* node : {mix, noise}) {
            layoutOf(node)->RemoveData(kGroupLink);
            layoutOf(node)->SetInt32(kGroupNumber, 105);
        }
        layoutOf(folded)->SetInt32(kNumber, 105);
        return folded;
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
    drag(input(mix, 1131), {Int32(port.x), Int32(port.y)}); // the end of a wire comes there, too
    EXPECT_EQ(wires(), "Noise>Stone.Diffuse");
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

// Also where no box is selected; then there is nothing to do.
TEST_F(NodeGroups, HaveTheirMenuOnTheirEmptyCanvas) {
    constexpr Int32 kRenameOutput = 10412, kDeleteInput = 10414;
    constexpr bench::Point kEmpty{500, 850};
    choose(groupTitle(), kContent);
    bench::click(*canvas, kEmpty);
    for (const Int32 entry : {Int32(kAddOutput), kRenameOutput, Int32(kAddInput), kDeleteInput}) {
        choose(kEmpty, entry);
        EXPECT_EQ(askedQuestions().back().chosen, entry);
    }
    EXPECT_EQ(group()->outputs.size(), 1u);
    EXPECT_TRUE(group()->rows.empty());

    bench::click(*canvas, title(noise));
    choose(kEmpty, kClose);
    const std::vector<MenuEntry> entries = bench::openPopup(askedQuestions().back()).menu.entries;
    ASSERT_GT(entries.size(), 5u);
    EXPECT_EQ(entries[0].text, "Close group");
    EXPECT_EQ(entries[1].text, "Outputs");
    EXPECT_EQ(entries[2].text, "Inputs");
    EXPECT_EQ(entries[3].text, "Materials"); // the first section of the catalogue
    EXPECT_EQ(entries.back().text, "Help (ctrl+F1)");
}

TEST_F(NodeGroups, AreFedThroughInputsOfTheirOwn) {
    BaseShader* other = add(pluginId::ChecksMixTexture, "Checks");
    EventAdd();
    bench::settle();
    const auto chooseInput = [&](Int32 entry, const char* input) {
        answerPopup(entry);
        answerPopup(String(input));
        bench::click(*canvas, title(noise), {.button = mouseChannel::mouseRight});
        bench::settle();
    };
    choose(groupTitle(), kContent);
    chooseInput(kAddInput, "Power");
    answerRename("Strength");
    chooseInput(kRenameInput, "Power");
    choose({500, 850}, kClose);
    ASSERT_EQ(group()->rows.size(), 1u);
    EXPECT_EQ(group()->rows[0].label, "Strength");

    drag(output(other), pixel(group()->pinPosition(0, false)));
    EXPECT_EQ(getPrmLink(noise, kPowerLink), other);
    drag(pixel(group()->pinPosition(0, false)), {60, 850}); // taken up, and dropped where nothing is
    EXPECT_EQ(getPrmLink(noise, kPowerLink), nullptr);
    for (Int32 i = 0; i < 3; ++i) undo();
    EXPECT_EQ(group()->rows[0].label, "Power");
    undo();
    EXPECT_TRUE(group()->rows.empty());
}

TEST_F(NodeGroups, KeepTheirInnerWiresWhenDetached) {
    constexpr Int32 kDetach = 10368;
    choose(groupTitle(), kDetach);
    EXPECT_EQ(wires(), "Noise>Mix.Texture1");
}

TEST_F(NodeGroups, AreSeenAloneInTheMaterialsThatTheyFeed) {
    const auto count = [&] { return getPrmInt(material, nodeEntry::changeCounter, 0); }; // it is translated anew
    const Int32 before = count();
    bench::click(*canvas, groupTitle());
    bench::pressKey(*g_nodeEditorDialog, 'D');
    EXPECT_GT(count(), before);
}

TEST_F(NodeGroups, LetNodesIntoTheirWiresWhereTheseAreSeen) {
    BaseShader *checks = add(pluginId::ChecksMixTexture, "Checks"), *invert = add(pluginId::InvertTexture, "Invert");
    link(noise, kPowerLink, checks);
    EventAdd();
    bench::settle();
    canvas->selectHierarchy(group());
    EXPECT_TRUE(box(checks).selected);
    box(noise).setPosition(-5000, -5000); // inside the group
    canvas->Redraw();
    const auto wire = std::ranges::find(canvas->lines, box(checks).boxId, &BoxConnection::fromBoxId);
    const BLPoint at = canvas->view.toCanvas(WireCurve(wire->start, wire->end).at(0.5));
    ASSERT_TRUE(canvas->dropBoxOnTarget(box(invert), at.x, at.y));
    EXPECT_EQ(getPrmLink(noise, kPowerLink), invert);
    EXPECT_NEAR(box(invert).x + box(invert).w, group()->x - 20, 100);
}

TEST_F(NodeGroups, KeepTheirInsideWhenAFrameAroundThemMoves) {
    BaseShader* comment = add(pluginId::CustomNode, "Comment");
    EventAdd();
    bench::settle();
    GuiBox& frame = box(comment);
    const GuiBox &inside = box(mix), &beside = *group();
    const Float x = inside.x, groupX = beside.x;
    frame.setPosition(std::min(x, groupX) - 50, std::min(inside.y, beside.y) - 50);
    frame.w = frame.h = 1500;
    EXPECT_FALSE(beside.hovered);
    bench::hover(*canvas, pixel({frame.x + 30, frame.y + 20}));
    EXPECT_TRUE(beside.hovered); // what would come along lights up
    drag(pixel({frame.x + 30, frame.y + 20}), pixel({frame.x + 90, frame.y + 20}));
    EXPECT_NEAR(beside.x, groupX + 60, 2);
    EXPECT_EQ(inside.x, x);
}

TEST_F(NodeGroups, AreSavedWithTheDocument) {
    const Filename file(home.path + "/scene.c4d");
    ASSERT_TRUE(SaveDocument(document, file));
    BaseDocument* opened = LoadDocument(file);
    ASSERT_TRUE(opened);
    InsertDocument(opened);
    g_nodeEditorDialog->showObjectGraph(opened->GetFirstMaterial(), true);
    EXPECT_EQ(shown(), "Stone Group ");
    EXPECT_EQ(group()->outputs.size(), 1u);
}

TEST_F(NodeGroups, OfOlderFilesKeepTheirBoxes) {
    storeAsBefore();
    document->StartUndo();
    document->AddUndo(undo::UNDOTYPE_CHANGE_SMALL, noise); // before the editor has read them
    noise->SetName("Grain");
    document->EndUndo();
    for (const Bool isUndone : {false, true}) {
        if (isUndone) undo();
        g_nodeEditorDialog->showObjectGraph(material, true);
        EXPECT_EQ(shown(), "Stone Group ");
    }
}

// They know boxes by numbers, and so the wires that leave a group.
TEST_F(NodeGroups, AreSeenByOlderVersionsToo) {
    constexpr Int32 kWires = 711;
    BaseList2D* folded = group()->getObject();
    const auto numberOf = [](BaseList2D* node) { return Int64(layoutOf(node)->GetInt32(kNumber)); };
    EXPECT_GE(numberOf(folded), 100);
    EXPECT_EQ(layoutOf(mix)->GetInt32(kGroupNumber), numberOf(folded));
    EXPECT_EQ(layoutOf(material)->GetInt32(kGroupNumber, -1), 0);
    const BaseContainer wires = layoutOf(folded)->GetContainer(kWires);
    ASSERT_EQ(wires.GetCount(), 1);
    ASSERT_EQ(wires.GetContainer(0).GetCount(), 1);
    const auto& rows = box(material).rows;
    const Int64 row = std::ranges::find(rows, kAlbedoLink, &BoxPin::linkParamId) - rows.begin();
    EXPECT_EQ(wires.GetContainer(0).GetInt64(0), numberOf(mix) << 48 | numberOf(material) << 16 | row);
}

// Wires led to the group's own node, which came into the first material on the canvas.
TEST_F(NodeGroups, OfOlderFilesStayWiredWhenTheyLieInAnotherMaterial) {
    BaseShader* folded = storeAsBefore();
    BaseMaterial* other = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    document->InsertMaterial(other);
    insertShader(other, folded);
    link(material, kAlbedoLink, folded);
    g_nodeEditorDialog->showObjectGraph(material, true);
    g_nodeEditorDialog->showObjectGraph(other, true); // a look changes nothing
    EXPECT_EQ(getPrmLink(material, kAlbedoLink), folded);
    EXPECT_EQ(getPrmLink(folded, groupLink::firstOutput), mix);

    g_nodeEditorDialog->showObjectGraph(material, true);
    EXPECT_EQ(shown(), "Stone Group ");
    choose(groupTitle(), kUnGroup);
    EXPECT_EQ(getPrmLink(material, kAlbedoLink), mix);
}

TEST_F(NodeGroups, OfACopiedMaterialHoldItsOwnBoxes) {
    BaseMaterial* twin = static_cast<BaseMaterial*>(material->GetClone());
    document->InsertMaterial(twin);
    canvas->addGraph(twin, {900, 100});
    EXPECT_EQ(canvas->boxes.size(), 8u);
    EXPECT_EQ(shown(), "Stone Group Stone Group ");
}

// The mix shows the boxes of its parts too, and others that lie in the same places.
TEST_F(NodeGroups, AndPlacesStayWhenAnotherMaterialIsLookedAt) {
    auto* other = static_cast<BaseMaterial*>(material->GetClone());
    other->SetName("Moss");
    document->InsertMaterial(other);
    auto* both = static_cast<BaseMaterial*>(BaseList2D::Alloc(pluginId::LumoraMixMaterial));
    both->SetName("Both");
    document->InsertMaterial(both);
    link(both, 1271, material);
    link(both, 1272, other);
    const auto look = [&](BaseMaterial* next) {
        document->SetActiveMaterial(next);
        EventAdd();
        bench::settle();
        canvas->Redraw();
        bench::settle();
        std::string text = shown();
        for (const auto& each : canvas->boxes) {
            const bench::Point at = pixel({each->x, each->y});
            text += std::to_string(at.x) + "," + std::to_string(at.y) + " ";
        }
        return text;
    };
    const std::string stone = look(material), moss = look(other), all = look(both);
    EXPECT_EQ(all.substr(0, all.find_first_of("0123456789-")), "Both Stone Moss Group Group ");
    for (const auto& a : canvas->boxes)
        for (const auto& b : canvas->boxes)
            EXPECT_TRUE(a == b || !a->visible || !b->visible || a->x >= b->x + b->w || b->x >= a->x + a->w ||
                        a->y >= b->y + b->h || b->y >= a->y + a->h);
    EXPECT_EQ(look(material), stone);
    EXPECT_EQ(look(other), moss);
    EXPECT_EQ(look(both), all);

    // Undo of what was done on the canvas of a part reaches the right boxes on that of the mix.
    look(material);
    drag(groupTitle(), {groupTitle().x + 30, groupTitle().y + 200});
    const std::string moved = look(both);
    EXPECT_NE(moved, all);
    undo();
    EXPECT_EQ(look(both), all);
    EXPECT_EQ(wires(), "Mix>Moss.Diffuse Mix>Stone.Diffuse Moss>Both.Material2 Noise>Mix.Texture1 "
                       "Noise>Mix.Texture1 Stone>Both.Material1");
}

TEST_F(NodeGroups, LeaveCopiesOutside) {
    constexpr Int32 kConvert = 10251;
    choose(title(material), kConvert); // a layer with copied textures
    const BaseList2D* folded = group()->getObject();
    std::size_t members = 0;
    for (const auto& each : canvas->boxes) members += each->groupId == box(folded).boxId;
    EXPECT_EQ(members, 2u);
}

TEST_F(NodeGroups, AreCopiedAndDeletedWhole) {
    bench::click(*canvas, groupTitle());
    bench::pressKey(*g_nodeEditorDialog, 'C', qualifier::qualifierCtrl);
    bench::pressKey(*g_nodeEditorDialog, 'V', qualifier::qualifierCtrl);
    bench::settle();
    EXPECT_EQ(canvas->boxes.size(), 7u);
    EXPECT_EQ(shown(), "Stone Group Group ");
    const GuiBox* copy = canvas->firstSelectedBox();
    ASSERT_TRUE(copy && copy->isGroup() && copy->outputs.size() == 1);
    drag(pixel(copy->pinPosition(0, true)), input(material, kRoughnessLink));
    const BaseList2D* fed = getPrmLink(material, kRoughnessLink);
    EXPECT_TRUE(fed && fed != mix && fed->GetType() == mix->GetType());
    undo();
    undo();
    bench::click(*canvas, groupTitle());
    bench::pressKey(*g_nodeEditorDialog, key::keyDelete);
    bench::settle();
    EXPECT_EQ(canvas->boxes.size(), 1u);
    undo();
    EXPECT_EQ(shown(), "Stone Group ");
    EXPECT_EQ(wires(), "Mix>Stone.Diffuse Noise>Mix.Texture1");
}

TEST_F(NodeGroups, InsideOthersLeadOutsideToo) {
    bench::click(*canvas, groupTitle());
    bench::pressKey(*g_nodeEditorDialog, 'C', qualifier::qualifierCtrl);
    choose(groupTitle(), kContent);
    bench::pressKey(*g_nodeEditorDialog, 'V', qualifier::qualifierCtrl);
    bench::settle();
    const GuiBox* inner = canvas->firstSelectedBox();
    ASSERT_TRUE(inner && inner->isGroup() && inner != group());
    const BLPoint port = canvas->getPortPlace(0);
    drag(pixel(inner->pinPosition(0, true)), {Int32(port.x), Int32(port.y)});
    const BaseList2D* fed = getPrmLink(material, kAlbedoLink);
    EXPECT_TRUE(fed && fed != mix && fed->GetType() == mix->GetType());
    ASSERT_EQ(group()->outputs.size(), 1u);
    EXPECT_EQ(group()->outputs[0].sourceBoxId, box(fed).boxId);
}

TEST_F(NodeGroups, ANewGroupHidesNothing) {
    add(pluginId::NodeGraphTexture, "New"); // by a script
    g_nodeEditorDialog->showObjectGraph(material, true);
    EXPECT_EQ(shown(), "Stone Group Group ");
}

} // namespace
