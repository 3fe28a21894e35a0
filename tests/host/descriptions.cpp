// Description resources, descriptions extended in code, and the attribute view.
#include "tests/support/host.h"

#include <fstream>

namespace {

constexpr Int32 testShader = 1900001;

class DescribedShader : public ShaderData {
public:
    static inline std::vector<std::string> calls;
    static inline Bool fromCode = false;

    Bool GetDDescription(BaseList2D* node, Description* description, Int32& flags) override {
        if (!fromCode) return ShaderData::GetDDescription(node, description, flags);
        if (!description->LoadDescription(node->GetType())) return false;
        BaseContainer settings = GetCustomDataTypeDefault(dataType::typeFloat);
        settings.SetString(descKey::name, "Added");
        const DescID id(3000, dataType::typeFloat);
        if (const DescID* single = description->GetSingleDescID(); !single || id.IsPartOf(*single))
            description->SetParameter(id, settings, DescID(100));
        flags |= parameterFlag::DESCFLAGS_DESC_LOADED;
        return true;
    }
    Bool GetDParameter(BaseList2D* node, const DescID& id, GeData& value, Int32& flags) override {
        calls.push_back("get " + std::to_string(id.GetId()));
        return ShaderData::GetDParameter(node, id, value, flags);
    }
    Bool SetDParameter(BaseList2D* node, const DescID& id, const GeData& value, Int32& flags) override {
        calls.push_back("set " + std::to_string(id.GetId()));
        return ShaderData::SetDParameter(node, id, value, flags);
    }
    Bool Message(BaseList2D*, Int32 type, void* data) override {
        std::string call = "message " + std::to_string(type);
        if (type == nodeMessage::parameterSet || type == nodeMessage::MSG_DESCRIPTION_COMMAND)
            call += " of " + std::to_string(static_cast<DescriptionCommand*>(data)->id.GetId());
        if (type == nodeMessage::MSG_DESCRIPTION_GETBITMAP) {
            BaseBitmap* bitmap = BaseBitmap::Alloc();
            bitmap->Init(16, 16);
            static_cast<DescriptionBitmap*>(data)->bitmap = bitmap;
        }
        calls.push_back(call);
        return true;
    }
};

class DescriptionTest : public HostTest {
protected:
    void SetUp() override {
        folder = home.path + "/description";
        std::filesystem::create_directories(folder);
        addDescriptionFolder(folder);
    }
    void write(const std::string& name, const std::string& text) { std::ofstream(folder + "/" + name) << text; }
    void registerShader(const char* description) {
        auto allocate = +[]() -> NodeData* { return new DescribedShader; };
        ASSERT_TRUE(RegisterShaderPlugin(testShader, "Described", 0, allocate, description, 0));
    }
    void writeSample() {
        write("Sample.h", R"(#pragma once
            // Ids of the sample.
            namespace sample { enum : std::int32_t { mainGroup = 100, power = 1000, kind, soft = 0, hard, tint = kind + 9 }; }
            enum class Other { soft = 7, /* two names alike */ code = fourCC("abcd") };)");
        write("Sample.str", "kind \"Kind of edge\"\nhard \"Hard\" # shown last\n");
        write("Sample.res", R"(# A sample.
            group mainGroup "Main" open columns=2 {
                float power "Power" default=1.5 minimum=0, maximum=10 unit=length
                int32 kind default=hard choices={ sample::soft "Soft",
                                                  hard }
                color tint default=(1, 0.5, 0) customGui=inputLink animate=off
                separator 0 line
                group 200 "More" { 
                    bool 2000 "On" default
                }
            }
            link 2001 "Texture" accept={ 5707 }
        )");
    }
    std::string folder;
};

Int32 depthFirst(const Description& description, Int32 group, std::vector<Int32>& ids) {
    for (const DescriptionElement* element : description.GetMembers(group)) {
        ids.push_back(element->id.GetId());
        if (element->id[0].dtype == dataType::typeGroup) depthFirst(description, element->id.GetId(), ids);
    }
    return Int32(ids.size());
}

} // namespace

TEST_F(DescriptionTest, ResourceSaysElementsDefaultsAndTexts) {
    writeSample();
    AutoFree<Description> description(Description::Alloc());
    EXPECT_FALSE(description->LoadDescription("Missing"));
    ASSERT_TRUE(description->LoadDescription("Sample"))
        << (consoleLines().empty() ? "" : consoleLines().back().ToUtf8());
    std::vector<Int32> ids;
    depthFirst(*description, 0, ids);
    EXPECT_EQ(ids, (std::vector<Int32>{802, 100, 1000, 1001, 1010, 0, 200, 2000, 2001}));

    const BaseContainer& power = *description->GetParameterI(1000);
    EXPECT_EQ(power.GetString(descKey::name), String("Power"));
    EXPECT_EQ(power.GetFloat(descKey::maximum), 10);
    EXPECT_EQ(power.GetInt32(descKey::unit), unit::unitLength);
    const BaseContainer& kind = *description->GetParameterI(1001);
    EXPECT_EQ(kind.GetString(descKey::name), String("Kind of edge"));
    const BaseContainer choices = kind.GetContainer(descKey::choices);
    EXPECT_EQ(choices.GetIndexId(1), 1);
    EXPECT_EQ(choices.GetString(1), String("Hard"));
    EXPECT_EQ(description->GetParameterI(1010)->GetInt32(descKey::customGui), customGui::inputLink);
    EXPECT_EQ(description->GetParameterI(2001)->GetContainer(descKey::accept).GetIndexId(0), baseType::shader);

    // A new node holds the stated defaults and nothing else.
    registerShader("Sample");
    AutoFree<BaseShader> shader(BaseShader::Alloc(testShader));
    const BaseContainer& data = *shader->GetDataInstance();
    EXPECT_EQ(data.GetFloat(1000), 1.5);
    EXPECT_EQ(data.GetInt32(1001), 1);
    EXPECT_EQ(data.GetVector(1010), Vector(1, 0.5, 0));
    EXPECT_TRUE(data.GetBool(2000));
    EXPECT_FALSE(data.Has(2001));
}

TEST_F(DescriptionTest, IncludesAndRedefinitions) {
    writeSample();
    write("Wider.res", "include Sample\nfloat power \"Strength\"\nstring 5 \"Text\" default=\"a \\\"b\\\"\"\n");
    AutoFree<Description> description(Description::Alloc());
    ASSERT_TRUE(description->LoadDescription("Wider"));
    std::vector<Int32> ids;
    depthFirst(*description, 0, ids);
    EXPECT_EQ(std::count(ids.begin(), ids.end(), 802), 1);
    EXPECT_EQ(description->GetParameterI(1000)->GetString(descKey::name), String("Strength"));
    EXPECT_EQ(description->GetParameterI(5)->GetString(descKey::defaultValue), String("a \"b\""));
}

TEST_F(DescriptionTest, DamagedResourceNamesTheLine) {
    const struct {
        const char* text;
        const char* reason;
    } cases[] = {
        {"float 1 \"A\"\nflaot 2\n", ":2: unknown kind flaot"},
        {"float power", ":1: unknown id power"},
        {"\nint32 1 \"A", ":2: a text without its closing quote"},
        {"group 1 {\nfloat 2\n", "a group without its closing brace"},
        {"float 1 }\n", ":1: expected the end of the line"},
        {"float 1 bright=3", ":1: unknown setting bright"},
        {"bool 1 default=maybe", ":1: expected on or off, not maybe"},
        {"include Damaged0", "cannot include Damaged0"},
    };
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        SCOPED_TRACE(cases[i].text);
        const std::string name = "Damaged" + std::to_string(i);
        write(name + ".res", cases[i].text);
        clearConsole();
        AutoFree<Description> description(Description::Alloc());
        EXPECT_FALSE(description->LoadDescription(name));
        EXPECT_FALSE(description->LoadDescription(name));
        ASSERT_EQ(consoleLines().size(), 1u);
        EXPECT_TRUE(consoleLines()[0].Contains(name + ".res")) << consoleLines()[0].ToUtf8();
        EXPECT_TRUE(consoleLines()[0].Contains(cases[i].reason)) << consoleLines()[0].ToUtf8();
    }
}

TEST_F(DescriptionTest, CodeAddsAndRedefines) {
    writeSample();
    AutoFree<Description> description(Description::Alloc());
    ASSERT_TRUE(description->LoadDescription("Sample"));
    BaseContainer settings;
    auto set = [&](Int32 id, Int32 type, Int32 parent) {
        description->SetParameter(DescID(id, type), settings, DescID(parent));
    };
    auto order = [&](Int32 group) {
        std::vector<Int32> ids;
        for (const DescriptionElement* element : description->GetMembers(group)) ids.push_back(element->id.GetId());
        return ids;
    };
    set(1000, dataType::typeFloat, 0); // keeps its place
    EXPECT_EQ(order(100), (std::vector<Int32>{1000, 1001, 1010, 0, 200}));
    set(1000, dataType::typeFloat, 200); // moves
    EXPECT_EQ(order(200), (std::vector<Int32>{2000, 1000}));
    set(200, dataType::typeGroup, 0); // keeps its members
    EXPECT_EQ(order(200), (std::vector<Int32>{2000, 1000}));
    set(0, dataType::typeSeparator, 200);
    set(0, dataType::typeSeparator, 200);
    set(1250, dataType::typeButton, 200);
    set(1250, dataType::typeButton, 200);
    EXPECT_EQ(order(200), (std::vector<Int32>{2000, 1000, 0, 0, 1250, 1250}));
    set(1300, dataType::typeFloat, 999); // no such group: top level
    EXPECT_EQ(order(0).back(), 1300);

    settings.SetString(descKey::name, "Mine");
    set(1001, dataType::typeInt32, 0);
    ASSERT_TRUE(description->LoadDescription("Sample")); // adds only what is missing
    EXPECT_EQ(description->GetParameterI(1001)->GetString(descKey::name), String("Mine"));
    EXPECT_EQ(order(200).size(), 6u);
}

TEST_F(DescriptionTest, ClassIsAskedFirst) {
    writeSample();
    registerShader("Sample");
    AutoFree<BaseShader> shader(BaseShader::Alloc(testShader));
    AutoFree<Description> description(Description::Alloc());
    ASSERT_TRUE(describeNode(shader.get(), *description));
    EXPECT_EQ(description->GetParameterI(3000), nullptr);

    DescribedShader::fromCode = true;
    const DescID other(1000, dataType::typeFloat), wanted(3000, 0);
    for (const DescID* single : {static_cast<const DescID*>(nullptr), &wanted, &other}) {
        description.reset(Description::Alloc());
        ASSERT_TRUE(describeNode(shader.get(), *description, single));
        EXPECT_EQ(description->GetParameterI(3000) != nullptr, single != &other);
    }
}

TEST_F(DescriptionTest, EditAndButtonReachTheClassInOrder) {
    writeSample();
    registerShader("Sample");
    BaseDocument* document = BaseDocument::Alloc();
    InsertDocument(document);
    BaseMaterial* material = BaseMaterial::Alloc(materialType::standardMaterial);
    BaseShader* shader = BaseShader::Alloc(testShader);
    document->InsertMaterial(material);
    material->InsertShader(shader);
    const Int32 above = material->GetDirty(dirty::dirtyData);

    AttributeView view({shader});
    view.describe();
    DescribedShader::calls.clear();
    EXPECT_TRUE(view.edit(DescID(1000, dataType::typeFloat), GeData(3.0)));
    EXPECT_EQ(DescribedShader::calls,
              (std::vector<std::string>{"set 1000", "get 1000", "message 5", "message 19 of 1000", "message 7"}));
    EXPECT_EQ(view.read(1000).GetFloat(), 3);
    EXPECT_NE(material->GetDirty(dirty::dirtyData), above);
    ASSERT_TRUE(document->DoUndo());
    EXPECT_EQ(shader->GetDataInstance()->GetFloat(1000), 1.5);

    DescribedShader::calls.clear();
    view.press(DescID(1250, dataType::typeButton));
    EXPECT_EQ(DescribedShader::calls, std::vector<std::string>{"message 18 of 1250"});
    AutoFree<BaseBitmap> picture = view.picture(DescID(1251, dataType::CUSTOMDATATYPE_BITMAPBUTTON));
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->GetBw(), 16);
}
