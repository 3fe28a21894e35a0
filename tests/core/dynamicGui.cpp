/*
 * Checks the descriptions that DynamicGui and its helper functions build for the host's parameter
 * panels. Most tests go through the fixture's added(), which runs one adder on an empty
 * description and hands back the settings of the last element. The number of elements stays behind
 * in count, which is valid until the next call. The remaining tests work on a description of their
 * own, to look at the help button and at the hiding of elements.
 */
#include "core/nodes/dynamicGui.h"

#include "core/nodes/description.h"

#include "tests/support/host.h"

namespace {

// Keys and data types as documents and resources know them.
enum Key : Int32 {
    kTag = 0,
    kName = 1,
    kMin = 5,
    kMax = 6,
    kStep = 9,
    kAnimate = 10,
    kUnit = 12,
    kChoices = 14,
    kHide = 15,
    kDefault = 16,
    kAccept = 17,
    kLine = 18,
    kGui = 21,
    kColumns = 22,
    kFloat = 24,
    kOpen = 25,
    kSliderMin = 27,
    kSliderMax = 28,
    kScale = 30,
    kFit = 33,
    kLink = 50,
    kLog = 1000
};

class DynamicGuiTest : public HostTest {
protected:
    // Settings of the only element, after the adder has run.
    template <class Add>
    BaseContainer added(const Add& add, Int32 dataType, const DescID* single = nullptr) {
        // A new description for each call, so that count holds only what this adder made.
        const AutoFree<Description> fresh(Description::Alloc());
        // A null single asks for no element in particular, so each one is added; otherwise it
        // names the one that is wanted.
        DynamicGui gui(fresh.get(), single);
        add(gui);
        // Set before the early return, so that a test can also expect that nothing was added. The
        // data type is not looked at in that case, which is why such tests pass 0.
        count = Int32(fresh->GetElements().size());
        if (count == 0) return {};
        // Adders passed in here must use the number 1240 and the parent 7, or these two checks
        // fail.
        EXPECT_EQ(fresh->GetElements().back().id[0], (DescLevel{1240, dataType, 0}));
        EXPECT_EQ(fresh->GetElements().back().parent.GetId(), 7);
        return fresh->GetElements().back().settings;
    }

    Int32 count = 0;
};

BaseContainer makeList() {
    BaseContainer list;
    list.SetString(3, "Three");
    list.SetString(1, "One");
    return list;
}

TEST_F(DynamicGuiTest, ElementsCarryTheirSettings) {
    const BaseContainer list = makeList();
    // addReal is given no unit and has to set the plain one itself, while the slider and the
    // float3 row are handed the metre and must keep it.
    const Int32 plain = 1718773089, metre = 1718445428;
    // The settings name only the keys that matter for a case; other keys in the element are not
    // compared.
    struct Case {
        const char* name;
        std::function<void(DynamicGui&)> add;
        Int32 dataType;
        std::vector<std::pair<Int32, GeData>> settings;
    };
    // Limits and slider ends are separate settings: the "int" row passes 1, 9, 2, 3, 4 and expects
    // limits 1 and 9, step 2 and a slider from 3 to 4.
    const Case cases[] = {
        {"group",
         [](DynamicGui& g) { g.addGroup(1240, 7, "N", 2, true); },
         1,
         {{kName, "N"}, {kColumns, 2}, {kScale, 1}, {kDefault, false}, {kOpen, true}}},
        {"button", [](DynamicGui& g) { g.addButton(1240, 7, "N"); }, 8, {{kName, "N"}, {kGui, 8}, {kLink, true}}},
        {"separator", [](DynamicGui& g) { g.addSeparator(1240, 7); }, 11, {{kGui, 11}, {kLine, true}}},
        {"shader",
         [](DynamicGui& g) { g.addShaderLink(1240, 7, "N"); },
         133,
         {{kGui, 1001066}, {kLink, true}, {kAnimate, 0}}},
        {"accept",
         [&](DynamicGui& g) { g.addShaderLinkAccept(1240, 7, "N", list); },
         133,
         {{kGui, 1001066}, {kAccept, list}}},
        {"link",
         [&](DynamicGui& g) { g.addLink(1240, 7, "N", list, true); },
         133,
         {{kGui, 1009415}, {kAnimate, 1}, {kOpen, 1}, {kAccept, list}}},
        {"input",
         [&](DynamicGui& g) { g.addInputLink(1240, 7, "N", list); },
         133,
         {{kGui, 300001044}, {kOpen, 1}, {kAccept, list}}},
        {"real",
         [=](DynamicGui& g) { g.addReal(1240, 7, "N", -1, 2, 0.5); },
         19,
         {{kGui, 1030680},
          {kMin, -1.0},
          {kMax, 2.0},
          {kStep, 0.5},
          {kUnit, plain},
          {kAnimate, 1},
          {kScale, true},
          {kFloat, true}}},
        {"slider",
         [=](DynamicGui& g) { g.addRealSlider(1240, 7, "N", true, metre, 0, 9, 0.1, 1, 3, 19); },
         19,
         {{kGui, 19}, {kUnit, metre}, {kSliderMin, 1.0}, {kSliderMax, 3.0}, {kLog, 1.0}, {kMax, 9.0}, {kAnimate, 1}}},
        {"cycle",
         [&](DynamicGui& g) { g.addCycle(1240, 7, "N", list, true); },
         15,
         {{kGui, 200000180}, {kScale, false}, {kFit, true}, {kAnimate, 1}, {kChoices, list}}},
        {"buttons",
         [&](DynamicGui& g) { g.addCycleButton(1240, 7, "N", list, false); },
         15,
         {{kGui, 200000255}, {kAnimate, 0}}},
        {"bool",
         [](DynamicGui& g) { g.addBool(1240, 7, "N", 1); },
         400006001,
         {{kGui, 400006001}, {kScale, true}, {kAnimate, 1}}},
        {"color", [](DynamicGui& g) { g.addColor(1240, 7, "N"); }, 3, {{kGui, 1029945}, {kOpen, 0}, {kScale, true}}},
        {"float3",
         [=](DynamicGui& g) { g.addFloat3(1240, 7, "N", metre, 0.01); },
         3,
         {{kTag, "Float3"}, {kUnit, metre}, {kStep, Vector(0.01)}, {kScale, true}}},
        {"int",
         [](DynamicGui& g) { g.addIntSlider(1240, 7, "N", 1, 9, 2, 3, 4); },
         15,
         {{kGui, 1000490}, {kMin, 1}, {kMax, 9}, {kStep, 2}, {kSliderMin, 3}, {kSliderMax, 4}}},
        {"text", [](DynamicGui& g) { g.addString(1240, 7, "N"); }, 130, {{kName, "N"}}},
        {"file", [](DynamicGui& g) { g.addFilename(1240, 7, "N"); }, 131, {{kName, "N"}}},
    };
    for (const Case& row : cases) {
        const BaseContainer settings = added(row.add, row.dataType);
        // Guards against an adder that makes a second element, since the settings below come from
        // the last one only.
        EXPECT_EQ(count, 1) << row.name;
        for (const auto& [key, value] : row.settings)
            EXPECT_TRUE(settings.GetData(key) == value) << row.name << " " << key;
    }
    // These leave the choice of the control to the host.
    EXPECT_EQ(added([](DynamicGui& g) { g.addColorPlain(1240, 7, "N"); }, 3).GetInt32(kGui, -1),
              GetCustomDataTypeDefault(3).GetInt32(kGui, -1));
}

TEST_F(DynamicGuiTest, OnlyTheElementAskedForIsAdded) {
    const auto slider = [](DynamicGui& g) { g.addReal(1240, 7, "N", 0, 1, 0.1); };
    // The slider makes element 1240 of type 19. A wanted type of 0 fits any type, while another
    // type or another number shuts the element out. The last case asks for a part below the
    // element, and its first level alone has to decide.
    const struct {
        DescID wanted;
        Int32 count;
    } cases[] = {
        {{1240, 19}, 1}, {{1240, 0}, 1}, {{1240, 23}, 0}, {{1241, 19}, 0}, {{{1240, 19, 0}, {1000, 19, 0}}, 1}};
    for (const auto& row : cases) {
        added(slider, 19, &row.wanted);
        EXPECT_EQ(count, row.count) << row.wanted.GetId() << " " << row.wanted[0].dtype;
    }
    // The same number with another type, for the float3 row below, which makes an element of type
    // 3 and not 23.
    const DescID other(1240, 19), vector(1240, 23);
    // Neither the separator with number 0 nor the group is the wanted element. The group must stay
    // out although 7 is the parent that elements in these tests use.
    added([](DynamicGui& g) { g.addSeparator(0, 7), g.addGroup(7, 0, "G", 1, true); }, 0, &other);
    EXPECT_EQ(count, 0);
    added([](DynamicGui& g) { g.addFloat3(1240, 7, "N", 0, 1); }, 0, &vector); // its element is a colour
    EXPECT_EQ(count, 0);
}

// Follows one help button through its three steps: the element is added, its picture is delivered
// on request, and a press is traced back to its number.
TEST_F(DynamicGuiTest, HelpButtonsHaveAPicture) {
    const AutoFree<Description> description(Description::Alloc());
    EXPECT_TRUE(addDescBitmapButton(1240, description.get(), 24));
    const DescriptionElement& button = *std::prev(description->GetElements().end());
    EXPECT_EQ(button.id[0], (DescLevel{1240, 1001053, 0}));
    // The parent is not passed in, so 802 has to come from the function itself.
    EXPECT_EQ(button.parent.GetId(), 802);
    EXPECT_EQ(button.settings.GetInt32(fourCC("size")), 24);

    const DescID pressed(1240, 1001053);
    DescriptionBitmap request{pressed};
    // Another button's number here, and 18 instead of 27 in the next call: neither may fill the
    // request. Both leave it untouched, so one check after them is enough.
    setDescriptionBitmap(1241, "helpWCmd.png", 27, &request);
    setDescriptionBitmap(1240, "helpWCmd.png", 18, &request);
    EXPECT_EQ(request.bitmap, nullptr);
    setDescriptionBitmap(1240, "helpWCmd.png", 27, &request);
    ASSERT_TRUE(request.bitmap);
    // The request does not free its picture, so the test has to do it.
    BaseBitmap::Free(request.bitmap);
    const DescriptionCommand command{pressed};
    EXPECT_EQ(getDescCommandId(&command), 1240);
}

TEST_F(DynamicGuiTest, AValueGivesWayToItsLinkedShader) {
    const AutoFree<BaseDocument> document(BaseDocument::Alloc());
    BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
    // From here on the document owns the material, and the material its shader once that is
    // inserted. Only the document is freed at the end.
    document->InsertMaterial(material);
    BaseShader* shader = BaseShader::Alloc(shaderType::colorShader);
    material->InsertShader(shader);

    const AutoFree<Description> description(Description::Alloc());
    DynamicGui gui(description.get(), nullptr);
    gui.addReal(100, 0, "Value", 0, 1, 0.1);
    gui.addShaderLink(101, 0, "Link");
    // Reads the description anew at each call, so it shows the state after the latest change.
    const auto hidden = [&](Int32 id) { return description->GetParameterI(id)->GetBool(kHide); };
    // Nothing linked, a shader, and an object that is no shader. Only the shader may take the
    // place of the value; the material must count like an empty link.
    for (const BaseList2D* linked : std::initializer_list<const BaseList2D*>{nullptr, shader, material}) {
        // The link has to be set first, because showValueOrLink decides by what the parameter
        // holds at that moment.
        material->SetParameter(101, BaseLink(linked));
        showValueOrLink(material, description.get(), nullptr, 100, 101);
        // Together with the next check this means that exactly one of the two rows is visible in
        // each round.
        EXPECT_EQ(hidden(100), linked == shader);
        EXPECT_EQ(hidden(101), linked != shader);
    }
    // The last round linked the material and so left 100 visible. With only 101 asked for, the
    // call to hide 100 must change nothing.
    const DescID single(101, 0);
    hideDescElement(description.get(), &single, 100, true); // another element is asked for
    EXPECT_FALSE(hidden(100));
}

} // namespace
