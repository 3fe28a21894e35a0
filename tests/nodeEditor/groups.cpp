// Boxes of the node editor that are folded into one.
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"

#include "tests/nodeEditor/canvas.h"

namespace {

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

TEST_F(NodeGroups, KeepTheirInsideWhenAFrameAroundThemMoves) {
    BaseShader* comment = add(pluginId::CustomNode, "Comment");
    EventAdd();
    bench::settle();
    GuiBox& frame = box(comment);
    const GuiBox &inside = box(mix), &beside = *group();
    const Float x = inside.x, groupX = beside.x;
    frame.setPosition(std::min(x, groupX) - 50, std::min(inside.y, beside.y) - 50);
    frame.w = frame.h = 1500;
    drag(pixel({frame.x + 30, frame.y + 20}), pixel({frame.x + 90, frame.y + 20}));
    EXPECT_NEAR(beside.x, groupX + 60, 2);
    EXPECT_EQ(inside.x, x);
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

    g_nodeEditorDialog->showObjectGraph(nullptr, true);
    g_nodeEditorDialog->showObjectGraph(material, true);
    EXPECT_EQ(shown(), "Stone Group ");

    // A copy of the material brings the same numbers; its boxes belong to its own group.
    BaseMaterial* twin = static_cast<BaseMaterial*>(material->GetClone());
    document->InsertMaterial(twin);
    canvas->createGuiBox(twin, twin->GetType(), {900, 100});
    g_nodeEditorDialog->showObjectGraph(material, false);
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

TEST_F(NodeGroups, ANewGroupHidesNothing) {
    add(pluginId::NodeGraphTexture, "New"); // by a script
    g_nodeEditorDialog->showObjectGraph(material, true);
    EXPECT_EQ(shown(), "Stone Group Group ");
}

} // namespace
