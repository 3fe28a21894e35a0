// The controls that every number and colour of the module's parameters is edited with, as the attribute view shows
// them.
#include "catalogues/nodes/node.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/pluginPrefs.h"
#include "gui/canvas/colorSwatch.h"
#include "tests/support/host.h"

#include <algorithm>
#include <cstdlib>

namespace {

using CustomGuiTest = ModuleTest;

struct AttributeWindow : GeDialog {
    Bool CreateLayout() override {
        AddCustomGui(10, customGui::CUSTOMGUI_DESCRIPTION, {}, layoutFlag::fillBoth, 0, 0, {});
        return true;
    }
    void show(BaseList2D* node) {
        FindCustomGui<DescriptionGui>(10, customGui::CUSTOMGUI_DESCRIPTION)->ShowNode(node, nullptr);
    }
};

// A new material in the attribute view, with some groups unfolded.
class AttributeTest : public CustomGuiTest {
protected:
    void show(std::initializer_list<Int32> groups) {
        document = BaseDocument::Alloc();
        InsertDocument(document);
        SetActiveDocument(document);
        material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        document->InsertMaterial(material);
        ASSERT_TRUE(window.Open(dialogType::DLG_TYPE_ASYNC, -1, 0, 0, 420, 900));
        window.show(material);
        bench::settle();
        view = window.FindCustomGui<DescriptionGui>(10, customGui::CUSTOMGUI_DESCRIPTION);
        for (const Int32 group : groups) ASSERT_TRUE(bench::fold(*view, group, true));
        bench::settle();
    }
    iCustomGui* guiOf(Int32 id, Int32 kind) const { return view->FindCustomGui<iCustomGui>(id, kind); }
    GeData valueOf(Int32 id) const {
        GeData value;
        material->GetParameter(id, value);
        return value;
    }

    AttributeWindow window;
    DescriptionGui* view = nullptr;
    BaseDocument* document = nullptr;
    BaseMaterial* material = nullptr;
};

struct VectorWindow : GeDialog {
    std::vector<BaseContainer> actions;
    Bool CreateLayout() override {
        BaseContainer settings;
        settings.SetFloat(descKey::maximum, 1000); // which can be typed
        AddCustomGui(10, pluginId::LumoraFloat3Slider, "Size", layoutFlag::fillWidth, 0, 0, settings);
        return true;
    }
    Bool Command(Int32, const BaseContainer& message) override {
        actions.push_back(message);
        return true;
    }
};

} // namespace

TEST_F(CustomGuiTest, AVectorIsDraggedAlongOneAxis) {
    enum : Int32 { secondRow = 1002, sliderArea = 1002 };
    VectorWindow window;
    ASSERT_TRUE(window.Open(dialogType::DLG_TYPE_ASYNC, -1, 0, 0, 420, 120));
    auto* vector = window.FindCustomGui<iCustomGui>(10, pluginId::LumoraFloat3Slider);
    ASSERT_TRUE(vector);
    vector->SetData(GeData(Vector(1, 2, 3)));
    auto* row = vector->FindCustomGui<iCustomGui>(secondRow, pluginId::LumoraFloatSlider);
    ASSERT_TRUE(row);
    GeUserArea* area = bench::findArea(*row, sliderArea);
    ASSERT_TRUE(area);
    ASSERT_TRUE(bench::drag(*area, {{area->GetWidth() / 3, 5}, {area->GetWidth() / 2, 5}}));
    ASSERT_GE(window.actions.size(), 2u);
    EXPECT_TRUE(window.actions.front().GetBool(actionEntry::inDrag));
    EXPECT_FALSE(window.actions.back().GetBool(actionEntry::inDrag)); // the edit is whole
    const Vector dragged = window.actions.back().GetVector(actionEntry::BFM_ACTION_VALUE);
    EXPECT_EQ(dragged, Vector(1, dragged.y, 3));
    EXPECT_NEAR(dragged.y, 5, 0.2); // the middle of what a vector has without a range of its own
    EXPECT_EQ(vector->GetData().GetVector(), dragged);
    ASSERT_TRUE(bench::drag(*area, {{area->GetWidth() / 3, 5}, {area->GetWidth() + 200, 5}}));
    EXPECT_EQ(vector->GetData().GetVector().y, 10); // no further than the strip
    if (const char* folder = std::getenv("KEEP_PICTURES")) {
        ASSERT_TRUE(bench::savePicture(window, std::string(folder) + "/vector.png"));
    }
}

TEST_F(AttributeTest, EveryKindOfNodeShows) {
    show({});
    for (const nodes::Node* table : nodes::all()) {
        const AutoFree<BaseList2D> node(BaseList2D::Alloc(table->host));
        ASSERT_TRUE(node) << table->className;
        const auto selector = std::ranges::find(table->rows, nodes::Kind::selector, &nodes::Row::kind);
        std::vector<Int32> kinds{0};
        if (selector != table->rows.end())
            for (const nodes::Choice& choice : selector->choices) kinds.push_back(choice.id);
        for (const Int32 kind : kinds) {
            if (selector != table->rows.end()) node->SetParameter(DescID(selector->value), kind);
            EXPECT_NO_THROW(window.show(node.get())) << table->className << " " << kind;
        }
    }
    view->ShowNone();
}

TEST_F(AttributeTest, NumbersAndColorsAreDraggedAndTypedInOneUndoStepEach) {
    enum : Int32 { roughnessGroup = 2645, diffuseGroup = 2642, roughness = 2532, color = 2515 };
    enum : Int32 { numberField = 1001, sliderArea, greenArea = 1002 };
    show({roughnessGroup, diffuseGroup});

    iCustomGui* slider = guiOf(roughness, pluginId::LumoraFloatSlider);
    ASSERT_TRUE(slider);
    GeUserArea* area = bench::findArea(*slider, sliderArea);
    ASSERT_TRUE(area);
    const Int32 width = area->GetWidth();
    ASSERT_TRUE(bench::drag(*area, {{width / 8, 5}, {width / 4, 5}, {width / 2, 5}}));
    bench::settle();
    EXPECT_NEAR(valueOf(roughness).GetFloat(), 0.5, 0.05);
    slider = guiOf(roughness, pluginId::LumoraFloatSlider);
    ASSERT_TRUE(bench::enter(*slider, numberField, 0.25));
    bench::settle();
    EXPECT_EQ(valueOf(roughness).GetFloat(), 0.25);

    const Vector before = valueOf(color).GetVector();
    area = bench::findArea(*guiOf(color, pluginId::LumoraColorGui), greenArea);
    ASSERT_TRUE(area);
    ASSERT_TRUE(bench::drag(*area, {{area->GetWidth() / 2, 5}, {3, 5}}));
    bench::settle();
    EXPECT_NEAR(valueOf(color).GetVector().y, 0, 0.02);
    EXPECT_EQ(valueOf(color).GetVector().x, before.x);

    if (const char* folder = std::getenv("KEEP_PICTURES")) {
        ASSERT_TRUE(bench::savePicture(window, std::string(folder) + "/universal.png", true));
    }
    document->DoUndo();
    EXPECT_EQ(valueOf(color).GetVector(), before);
    EXPECT_EQ(valueOf(roughness).GetFloat(), 0.25);
    document->DoUndo();
    EXPECT_NEAR(valueOf(roughness).GetFloat(), 0.5, 0.05);
    document->DoUndo();
    EXPECT_EQ(valueOf(roughness).GetFloat(), 0);
}

TEST_F(AttributeTest, ColorsHaveTheHostsFieldAloneWhenAskedFor) {
    enum : Int32 { diffuseGroup = 2642, color = 2515, colorField = 1011, greenArea = 1002 };
    pluginPrefs->colorGuiType = 2;
    show({diffuseGroup});
    iCustomGui* gui = guiOf(color, pluginId::LumoraColorGui);
    ASSERT_TRUE(gui);
    EXPECT_FALSE(bench::findArea(*gui, greenArea));
    ASSERT_TRUE(bench::enter(*gui, colorField, Vector(0, 1, 0)));
    bench::settle();
    EXPECT_EQ(valueOf(color).GetVector(), Vector(0, 1, 0));
}

TEST_F(AttributeTest, ElementsBearTheNamesOfTheChosenType) {
    enum : Int32 { type = 2509, universal = 2516, diffuseGroup = 2642, mapGroup = 2644 };
    show({});
    EXPECT_EQ(bench::look(*view, diffuseGroup).text, "Diffuse");
    ASSERT_TRUE(bench::choose(*view, type, universal));
    bench::settle();
    EXPECT_EQ(bench::look(*view, diffuseGroup).text, "Albedo");
    EXPECT_EQ(bench::look(*view, mapGroup).text, "Metallic");
}

TEST_F(AttributeTest, ChosenColorsAreOneUndoStepUntilItIsTakenBack) {
    constexpr Int32 kAlbedo = 2515, kField = 1001;
    show({});
    const auto getColor = [&] { return getPrmVector(material, kAlbedo, Vector(-1)); };
    const Vector before = getColor();
    ColorInputDialog::show(material, kAlbedo, before);
    ColorInputDialog& chooser = *colorChooserDialog;
    Vector shown;
    Float brightness = 0;
    ASSERT_TRUE(chooser.GetColor(kField, shown, brightness));
    EXPECT_EQ(shown, before);
    const auto choose = [&](const Vector& color) {
        bench::enter(chooser, kField, GeData(color));
        bench::settle();
    };
    const auto undo = [&] {
        EXPECT_TRUE(document->DoUndo());
        bench::settle();
        return getColor();
    };
    choose({1, 0, 0});
    choose({0, 1, 0});
    EXPECT_EQ(undo(), before);
    choose({0, 0, 1}); // a new edit
    EXPECT_EQ(getColor(), Vector(0, 0, 1));
    EXPECT_EQ(undo(), before);
    choose({0, 0, 1});
    EXPECT_TRUE(bench::closeWindow(chooser));
    EXPECT_FALSE(undoOpen);
}
