// A material made from nothing, with mouse and keys alone.
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/pluginPrefs.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "tests/nodeEditor/translated.h"
#include "tests/support/document.h"

namespace {

class BuildMaterial : public DocumentTest {
protected:
    void SetUp() override {
        DocumentTest::SetUp();
        ASSERT_TRUE(Lumora::apiMode_Shared_start());
        openWindow(nodeEditorWindow);
        bench::resizeWindow(*g_nodeEditorDialog, 1400, 900);
        bench::settle();
        canvas = g_nodeEditorDialog->canvas.get();
    }

    bench::Point pixel(const BLPoint& point) const {
        const BLPoint at = canvas->view.toScreen(point);
        return {Int32(at.x), Int32(at.y)};
    }
    void choose(const bench::Point& at, Int32 entry) const { // of the menu that a right click opens
        answerPopup(entry);
        bench::click(*canvas, at, {.button = mouseChannel::mouseRight});
        bench::settle();
    }
    void press(std::string_view letters) const {
        for (const char letter : letters) bench::pressKey(*g_nodeEditorDialog, letter);
        bench::pressKey(*g_nodeEditorDialog, key::keyEnter);
        bench::settle();
    }
    // Into the control of a row.
    void type(GuiBox& box, const char* label, std::string_view value) const {
        canvas->Redraw();
        const auto row = std::ranges::find(box.rows, String(label), &BoxPin::label);
        ASSERT_TRUE(row != box.rows.end() && row->widget);
        const BLPoint corner = canvas->view.toScreen({box.x, box.y});
        bench::click(*canvas, {Int32(corner.x + row->widget->x + row->widget->w - 6),
                               Int32(corner.y + row->widget->y + row->widget->h / 2)});
        press(value);
    }

    NodeGraphArea* canvas = nullptr;
};

TEST_F(BuildMaterial, TheOakFloorOfTheInterior) {
    constexpr Int32 kRename = 10356, kGlossy = 10394, kDiffuseLink = 2517;
    choose({700, 200}, pluginId::LumoraMaterial);
    GuiBox* material = canvas->firstSelectedBox();
    ASSERT_TRUE(material && material->getMaterial());
    const auto title = [&] { return pixel({material->x + 40, material->y + 9}); };
    answerRename("Oak");
    choose(title(), kRename);
    choose(title(), kGlossy);
    type(*material, "Roughness", "0.12");
    type(*material, "Specular", "0.6");

    pluginPrefs->openImageSelection = true; // a new image asks for its file
    answerFile(Filename(LUMORA_EXAMPLES "/tex/oak.jpg"));
    choose({400, 300}, pluginId::ImageTexture);
    const GuiBox* image = canvas->firstSelectedBox();
    ASSERT_TRUE(image && image != material);
    const auto input = std::ranges::find(material->rows, kDiffuseLink, &BoxPin::linkParamId);
    bench::drag(*canvas, {pixel(image->pinPosition(0, true)), pixel(material->pinPosition(*input))});
    bench::settle();

    const AutoFree<BaseDocument> interior(LoadDocument(Filename(LUMORA_EXAMPLES "/interior.c4d")));
    ASSERT_TRUE(interior);
    BaseMaterial* oak = interior->GetFirstMaterial();
    while (oak && oak->GetName() != "Oak") oak = static_cast<BaseMaterial*>(oak->GetNext());
    ASSERT_TRUE(oak);
    const std::string wanted = describeTranslated(oak);
    EXPECT_EQ(describeTranslated(material->getMaterial()), wanted);

    Int32 steps = 0;
    const auto follow = [] {
        EventAdd();
        bench::settle();
    };
    for (; document->DoUndo(); ++steps) follow();
    EXPECT_EQ(steps, 7); // one for each thing that was done
    EXPECT_TRUE(canvas->boxes.empty());
    EXPECT_FALSE(document->GetFirstMaterial());
    while (document->DoRedo()) follow();
    ASSERT_TRUE(document->GetFirstMaterial());
    EXPECT_EQ(describeTranslated(document->GetFirstMaterial()), wanted);
    EXPECT_EQ(canvas->boxes.size(), 2u);
    EXPECT_EQ(canvas->lines.size(), 1u);
}

TEST_F(BuildMaterial, ANewNameOfAFrameIsItsTitle) {
    constexpr Int32 kRename = 10356;
    choose({300, 200}, pluginId::CustomNode);
    const GuiBox* frame = canvas->firstSelectedBox();
    ASSERT_TRUE(frame && frame->comment);
    const String former = frame->comment->title;
    answerRename("Rust");
    choose(pixel({frame->x + 30, frame->y + 30}), kRename);
    EXPECT_EQ(frame->comment->title, "Rust");
    ASSERT_TRUE(document->DoUndo());
    EventAdd();
    bench::settle();
    EXPECT_EQ(frame->comment->title, former);
}

// Until then nothing holds the nodes but the editor itself.
TEST_F(BuildMaterial, AGroupThatWasThereBeforeItsMaterial) {
    constexpr Int32 kGroup = 10384, kDiffuseLink = 2517;
    choose({300, 200}, pluginId::MarbleTexture);
    const BaseList2D* marble = canvas->firstSelectedBox()->getObject();
    choose(pixel({canvas->findBox(marble)->x + 40, canvas->findBox(marble)->y + 9}), kGroup);
    const GuiBox* group = canvas->firstSelectedBox();
    ASSERT_TRUE(group && group->isGroup());
    choose({700, 200}, pluginId::LumoraMaterial);
    const GuiBox* material = canvas->firstSelectedBox();
    const auto input = std::ranges::find(material->rows, kDiffuseLink, &BoxPin::linkParamId);
    bench::drag(*canvas, {pixel(group->pinPosition(0, true)), pixel(material->pinPosition(*input))});
    bench::settle();

    const Filename file(home.path + "/scene.c4d");
    ASSERT_TRUE(SaveDocument(document, file));
    BaseDocument* opened = LoadDocument(file);
    ASSERT_TRUE(opened);
    InsertDocument(opened);
    opened->SetActiveMaterial(opened->GetFirstMaterial());
    SetActiveDocument(opened);
    EventAdd();
    bench::settle();
    std::string shown;
    for (const auto& box : canvas->boxes)
        if (box->visible) shown += box->title.ToUtf8() + ",";
    EXPECT_EQ(shown, "Lumora material1,Node graph,");
    EXPECT_EQ(canvas->boxes.size(), 3u);
}

} // namespace
