// Scripts on their way into the engine, and their inputs as parameters of the host's node.
#include "materials/osl/osl.h"
#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "materials/materialPreview.h"
#include "materials/osl/glsl.h"
#include "tests/materials/scene.h"

#include <filesystem>
#include <fstream>

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType;

namespace {

class OslScripts : public MaterialTest {
protected:
    void SetUp() override {
        MaterialTest::SetUp();
        shader = addShader(pluginId::OslTexture);
        ASSERT_TRUE(shader);
    }

    ApiNode* compile(const String& code) {
        set(shader, 1901, code);
        return translate(shader);
    }
    String messages() const { return getPrmString(shader, 1903); }
    // What the engine holds for an input of the script.
    static const ApiNode* input(const ApiNode* node, const char* name) {
        for (Int32 i = 0; i < node->pinCount(); ++i)
            if (node->pinNameIx(i) == name) return node->connectedNodeIx(i);
        return nullptr;
    }
    static Vector look(ApiNode* node) {
        const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
        picture->Init(16, 16, 32);
        EXPECT_TRUE(MakePreview(node, picture.get(), Lumora::previewType::texture, 8, 0, PreviewBadge::None));
        Int32 red = 0, green = 0, blue = 0;
        picture->GetPixel(8, 8, red, green, blue);
        return Vector(red, green, blue) / 255.0;
    }

    BaseShader* shader = nullptr;
};

} // namespace

TEST_F(OslScripts, InputsBecomeParameters) {
    const ApiNode* node = compile(R"(shader s(
        int flag = 1 [[string widget = "boolean"]], float size = 2 [[float min = 0, float max = 10]],
        int count = -3, int mode = 7 [[string widget = "mapper", string options = "Soft:3|Hard:7"]],
        string label = "x", string picture = "a.png" [[string widget = "filename"]], color tint = color(0.1, 0.2, 0.3),
        point where = point(u, v, 0), vector offset = vector(1, 2, 3), string heading = "-- Colors --" [[string widget = "null"]],
        output color out = 0) { out = tint; })");
    const struct {
        Int32 id;
        const char *kind, *name;
    } kInputs[] = {
        {3100, "Bool", "flag"},       {3300, "Float", "size"},       {3200, "Int", "count"},
        {3201, "Enum", "mode"},       {3500, "String", "label"},     {3600, "File", "picture"},
        {2000, "ShaderLink", "tint"}, {3700, "Projection", "where"}, {3400, "Float3", "offset"},
    };
    const BaseContainer inputs = shader->GetDataInstance()->GetContainer(1902);
    ASSERT_EQ(inputs.GetCount(), Int32(std::size(kInputs))) << messages().ToUtf8();
    for (const auto& [id, kind, name] : kInputs) {
        EXPECT_EQ(inputs.GetContainer(id).GetString(0), String(kind));
        EXPECT_EQ(inputs.GetContainer(id).GetString(1), String(name));
    }
    EXPECT_EQ(getPrmFloat(shader, 3300, 0), 2);
    EXPECT_EQ(getPrmInt(shader, 3200, 0), -3);
    EXPECT_EQ(getPrmInt(shader, 3201, 0), 7);
    EXPECT_EQ(inputs.GetContainer(3201).GetContainer(2).GetString(3), String("Soft"));
    EXPECT_EQ(inputs.GetContainer(3300).GetFloat(6), 10);

    set(shader, 3300, 4.5);
    translate(shader);
    EXPECT_EQ(input(node, "size")->getFloat(Attribute::value), 4.5F);
    EXPECT_EQ(countChanges([&] { translate(shader); }), 0U);
}

// The host's z axis points the other way.
TEST_F(OslScripts, VectorsShowWhatTheScriptSaysAndTurnTheirZ) {
    const ApiNode* node = compile("shader s(vector offset = vector(1, 2, 3), vector size = 2, vector none = 0, "
                                  "output color out = 0) { out = offset * size + none; }");
    const struct {
        const char* name;
        Int32 id;
        Vector shown;
        Lumora::Float3 sent;
    } kInputs[] = {
        {"offset", 3400, Vector(1, 2, 3), {1, 2, -3}},
        {"size", 3401, Vector(2, 2, 2), {2, 2, -2}},
        {"none", 3402, Vector(), {0, 0, 0}},
    };
    for (const auto& [name, id, shown, sent] : kInputs) {
        EXPECT_EQ(getPrmVector(shader, id, Vector(9)), shown) << name;
        EXPECT_EQ(input(node, name)->getFloat3(Attribute::value), sent) << name;
        set(shader, id, Vector(4, 5, 6));
        translate(shader);
        EXPECT_EQ(input(node, name)->getFloat3(Attribute::value), (Lumora::Float3{4, 5, -6})) << name;
    }
}

TEST_F(OslScripts, EditsKeepTheValuesAndLinksOfWhatRemains) {
    compile("shader s(float size = 1, float gain = 2, color tint = 0.5, output color out = 0) { out = tint; }");
    set(shader, 3300, 5.0);
    set(shader, 3301, 6.0);
    BaseShader* number = linkNumber(shader, 2000);
    const ApiNode* node = compile("shader s(float first = 9, color base = 0.2, float gain = 2, int size = 3, "
                                  "color tint = 0.5, output color out = 0) { out = tint * gain; }");
    EXPECT_EQ(getPrmFloat(shader, 3300, 0), 9);
    EXPECT_EQ(getPrmFloat(shader, 3301, 0), 6);
    EXPECT_EQ(getPrmInt(shader, 3200, 0), 3); // of another type now
    EXPECT_EQ(getPrmLink(shader, 2000), nullptr);
    EXPECT_EQ(getPrmLink(shader, 2001), number);
    EXPECT_EQ(input(node, "gain")->getFloat(Attribute::value), 6);
    EXPECT_EQ(input(node, "tint")->type(), NodeType::floatTexture);

    set(shader, 2001, static_cast<BaseShader*>(nullptr));
    translate(shader);
    EXPECT_EQ(input(node, "tint")->getFloat3(Attribute::value), (Lumora::Float3{0.5F, 0.5F, 0.5F}));

    set(shader, 1906, true);
    compile("shader s(float gain = 2, output color out = 0) { out = gain; }");
    EXPECT_EQ(getPrmFloat(shader, 3300, 0), 2);
    EXPECT_FALSE(getPrmBool(shader, 1906, true));
}

TEST_F(OslScripts, EditsKeepTheKeysOfWhatRemains) {
    compile("shader s(float size = 1, float gain = 2, output color out = 0) { out = gain; }");
    for (const Int32 id : {3300, 3301}) animationTrack(shader, id).SetKey(BaseTime(1), Float(id));
    compile("shader s(float first = 9, float second = 8, float gain = 2, output color out = 0) { out = gain; }");
    ASSERT_TRUE(getAnimation(shader));
    const std::vector<AnimationTrack>& tracks = getAnimation(shader)->tracks;
    ASSERT_EQ(tracks.size(), 1U);
    EXPECT_EQ(tracks[0].parameter, 3302);
    EXPECT_EQ(tracks[0].GetValue(BaseTime(1)).GetFloat(), 3301);
}

// Their inputs may have no names.
TEST_F(OslScripts, OfOlderDocumentsKeepTheirValues) {
    const String code = "shader s(float size = 1, color tint = 0.5, output color out = 0) { out = tint * size; }";
    compile(code);
    BaseContainer& values = *shader->GetDataInstance();
    for (const Int32 id : {3300, 2000}) {
        BaseContainer* input = values.GetContainerInstance(1902)->GetContainerInstance(id);
        const String kind = input->GetString(0);
        *input = {};
        input->SetString(0, kind);
    }
    set(shader, 3300, 0.25);
    BaseShader* number = linkNumber(shader, 2000);
    const ApiNode* node = compile(code + " ");
    EXPECT_EQ(input(node, "size")->getFloat(Attribute::value), 0.25F);
    EXPECT_EQ(getPrmLink(shader, 2000), number);
}

TEST_F(OslScripts, WhatFollowsTheSurfaceStaysEmptyUntilItIsSet) {
    const ApiNode* node = compile("shader s(normal UVW = normal(u, v, 0), color tint = color(u, v, 0), point at = P, "
                                  "output color out = 0) { out = tint; }");
    for (const char* name : {"UVW", "tint", "at"}) EXPECT_EQ(input(node, name), nullptr) << name;
    set(shader, 3400, Vector(1, 0, 0));
    set(shader, 2200, Vector(0, 0.5, 0));
    translate(shader);
    EXPECT_EQ(input(node, "UVW")->getFloat3(Attribute::value), (Lumora::Float3{1, 0, 0}));
    EXPECT_EQ(input(node, "tint")->getFloat3(Attribute::value), (Lumora::Float3{0, 0.5F, 0}));
    set(shader, 3400, Vector());
    set(shader, 2200, Vector());
    linkNumber(shader, 2000);
    translate(shader);
    EXPECT_EQ(input(node, "UVW"), nullptr);
    EXPECT_EQ(input(node, "tint")->type(), NodeType::floatTexture);
    set(shader, 2000, static_cast<BaseShader*>(nullptr));
    translate(shader);
    EXPECT_EQ(input(node, "tint"), nullptr);
    EXPECT_EQ(countChanges([&] { translate(shader); }), 0U);
}

TEST_F(OslScripts, ValuesThatNobodyChangedFollowTheScript) {
    compile("shader s(float size = 1, float gain = 2, color tint = 0.5, output color out = 0) { out = tint; }");
    set(shader, 3301, 6.0);
    const ApiNode* node = compile(R"(shader s(float size = 3, float gain = 4, color tint = 0.25,
        string edge = "b" [[string widget = "popup", string options = "a|b|c"]], output color out = 0) { out = tint; })");
    EXPECT_EQ(input(node, "size")->getFloat(Attribute::value), 3);
    EXPECT_EQ(input(node, "gain")->getFloat(Attribute::value), 6);
    EXPECT_EQ(input(node, "tint")->getFloat3(Attribute::value), (Lumora::Float3{0.25F, 0.25F, 0.25F}));
    EXPECT_EQ(getPrmString(shader, 3500), String("b"));
    set(shader, 3500, String("c"));
    translate(shader);
    EXPECT_EQ(String(input(node, "edge")->getString(Attribute::value)), String("c"));
}

TEST_F(OslScripts, ABrokenScriptKeepsTheLastGoodPicture) {
    ApiNode* node = compile("shader s(color tint = color(0, 1, 0), float gain = 1, output color out = 0)\n"
                            "{ out = tint * gain; }");
    const Vector before = look(node);
    EXPECT_GT(before.y, before.x + 0.2);
    set(shader, 3300, 0.5);
    EXPECT_EQ(compile("shader s(float other = 1, output color out = 0)\n{\n    out = nobody;\n}"), node);
    EXPECT_TRUE(messages().Contains(":3: error: 'nobody'")) << messages().ToUtf8();
    EXPECT_TRUE(messages().Contains("Compilation failed"));
    EXPECT_EQ(getPrmFloat(shader, 3300, 0), 0.5);
    EXPECT_EQ(shader->GetDataInstance()->GetContainer(1902).GetCount(), 2);
    translate(shader);
    EXPECT_EQ(input(node, "gain")->getFloat(Attribute::value), 0.5F);
    const Vector after = look(node);
    EXPECT_GT(after.y, after.x + 0.1);
    EXPECT_LT(after.y, before.y);

    // In another graph too, such as that of a final frame.
    set(shader, 1900, true);
    MatManager others;
    MatRecord otherRecord;
    EXPECT_EQ(look(convertLumoraNodes(others, nullptr, Lumora::Pin::none, shader, &otherRecord)), after);
}

TEST_F(OslScripts, AMissingFileIsMissingWhateverLiesWhereTheHostWasStarted) {
    std::filesystem::current_path(home.path);
    std::ofstream("wood.osl") << "shader s(output color out = 1) {}";
    document->SetDocumentPath(Filename(home.path) + "scene");
    set(shader, 1899, true);
    set(shader, 1907, Filename("wood.osl"));
    translate(shader);
    EXPECT_TRUE(messages().Contains("wood.osl: error: cannot read the file")) << messages().ToUtf8();
}

TEST_F(OslScripts, OnlyTheSceneServesARequest) {
    set(shader, 1905, false); // compiles on request only
    compile("shader s(output color out = color(1, 0, 0)) { out = color(1, 0, 0); }");
    EXPECT_FALSE(getPrmBool(shader, 1900, true));
    const String other = "shader s(output color out = 0) { out = color(0, 0, 1); }";
    EXPECT_NE(compile(other)->getString(Attribute::sourceText), other.ToUtf8());

    set(shader, 1900, true);
    {
        MatManager previews;
        previews.isPreviewManager = true;
        MatRecord ownRecord;
        convertLumoraNodes(previews, nullptr, Lumora::Pin::none, shader, &ownRecord);
    }
    EXPECT_TRUE(getPrmBool(shader, 1900, false));
    EXPECT_EQ(translate(shader)->getString(Attribute::sourceText), other.ToUtf8());
    EXPECT_FALSE(getPrmBool(shader, 1900, true));
}

TEST_F(OslScripts, ProjectionsRunThemToo) {
    BaseShader* projection = addShader(pluginId::TextureProjection);
    set(projection, 1360, 7);
    set(projection, 1901, "shader s(float turns = 3, output point uvw = 0) { uvw = point(u * turns, v, 0); }");
    const ApiNode* node = translate(projection);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->type(), NodeType::oslProjection);
    EXPECT_EQ(getPrmFloat(projection, 3300, 0), 3);
    set(projection, 3300, 4.0);
    translate(projection);
    EXPECT_EQ(input(node, "turns")->getFloat(Attribute::value), 4);
}

TEST_F(OslScripts, InputsWithoutRoomLeaveOtherParametersAlone) {
    String code = "shader s(";
    for (Int32 i = 0; i < 9; ++i) code += "point p" + String::IntToString(i) + " = point(u, v, 0), ";
    set(shader, 3707, 12.0);
    compile(code + "output color out = 0) { out = 1; }");
    EXPECT_EQ(shader->GetDataInstance()->GetContainer(1902).GetCount(), 7);
    EXPECT_EQ(getPrmFloat(shader, 3707, 0), 12);
    EXPECT_TRUE(messages().Contains("p7, p8")) << messages().ToUtf8();

    code = "shader s(";
    for (Int32 i = 0; i < 30; ++i) code += "int n" + String::IntToString(i) + " = 1, ";
    compile(code + "output color out = 0) { out = 1; }");
    EXPECT_EQ(shader->GetDataInstance()->GetContainer(1902).GetCount(), 30);
    auto* tag = BaseTag::Alloc(pluginId::LumoraCameraTag); // which has another parameter among them
    set(tag, 3225, 12000007);
    set(tag, 1901,
        code + "output point pos = 0, output vector dir = 0, output float tMax = 1) { dir = vector(0, 0, 1); }");
    set(tag, 1900, true);
    learnOslInputs(tag);
    EXPECT_EQ(tag->GetDataInstance()->GetContainer(1902).GetCount(), 25) << getPrmString(tag, 1903).ToUtf8();
    EXPECT_EQ(getPrmInt(tag, 3225, 0), 12000007);
    BaseTag::Free(tag);
}

TEST_F(OslScripts, ConvertedCodeCompiles) {
    const String code = convertGlslToOsl("uniform float gain; slider[0,0.25,2]\n"
                                         "uniform int my_count; slider[1,3,9]\n"
                                         "uniform vec3 tint; color[(0,0,0),(0.1,0.2,0.3),(1,1,1)]\n"
                                         "uniform vec2 lost; slider[(0,0),(1,1),(2,2)]\n"
                                         "float half(float x) { return x * 0.5; } // uniform\n"
                                         "vec3 color(vec3 pos) {\n  out = half(gain) * length(pos) * fract(1.5);\n}",
                                         false);
    const ApiNode* node = compile(code);
    EXPECT_TRUE(messages().Contains("Compilation OK")) << messages().ToUtf8() << code.ToUtf8();
    EXPECT_EQ(getPrmFloat(shader, 3300, 0), 0.25);
    EXPECT_EQ(getPrmInt(shader, 3200, 0), 3);
    EXPECT_TRUE(input(node, "my_count"));
    EXPECT_TRUE(input(node, "tint"));
    EXPECT_EQ(shader->GetDataInstance()->GetContainer(1902).GetCount(), 3);

    const String shape = convertGlslToOsl("uniform float r; slider[0,1,2]\nfloat DE(vec3 pos) {\n"
                                          "  out.dist = length(pos) - r;\n}",
                                          true);
    EXPECT_TRUE(shape.Contains("shader OslGeometry(\nfloat r = 1 [[float min=0, float max=2]],\n"
                               "output _sdf out = _SDFDEF)\n {\n    vec3 pos = toVec3(P);\n"))
        << shape.ToUtf8();
    EXPECT_TRUE(compile(shape));
    EXPECT_TRUE(messages().Contains("Compilation OK")) << messages().ToUtf8();

    // Functions of that notation return their result.
    for (const Bool geometry : {false, true}) {
        const String returning =
            convertGlslToOsl(geometry ? "float DE(vec3 p) { return length(p) - 1; }"
                                      : "vec3 half(vec3 c) { return 0.5 * c; }\nvec3 color(vec3 p) {\n  // return red\n"
                                        "  if (p.x > 1e9) return vec3(0, 0, 0);\n  return half(vec3(0, 2, 0));\n}",
                             geometry);
        ApiNode* green = compile(returning);
        EXPECT_TRUE(messages().Contains("Compilation OK")) << messages().ToUtf8() << returning.ToUtf8();
        if (geometry) continue;
        const Vector color = look(green);
        EXPECT_GT(color.y, color.x + 0.2);
    }

    // Some read the inputs.
    const String reading = convertGlslToOsl("uniform float Size; slider[1,4,10]\n"
                                            "uniform vec3 Tint; color[(0,0,0),(0,1,0),(1,1,1)]\n"
                                            "float wave(vec2 p) { return 1.0 + 0.0 * sin(p.x * Size) * Tint.y; }\n"
                                            "vec3 color(vec3 p) { return Tint * wave(vec2(p.x, p.y)); }",
                                            false);
    ApiNode* tinted = compile(reading);
    EXPECT_TRUE(messages().Contains("Compilation OK")) << messages().ToUtf8() << reading.ToUtf8();
    EXPECT_GT(look(tinted).y, look(tinted).x + 0.2);
}

TEST_F(OslScripts, ColorsOfAnotherNotationTintTheTexture) {
    for (const char* body : {"return Tint;", "return Tint * 0.5;", "vec3 c = Tint; return c * vec3(0.5);",
                             "if (pos.x > 1e9) { return vec3(1.0); } return vec3(0.5 * (1.0 + 1.0)) * Tint;",
                             "return vec3(vec3(1)) * vec3(Tint) * vec2(1).x;",
                             "return vec3(Tint.z, Tint.x, Tint.y) * mat3(0, 1, 0, 0, 0, 1, 1, 0, 0);"}) {
        const String code = convertGlslToOsl(
            "uniform vec3 Tint color[(0,0,0),(0.8,0.4,0.2),(1,1,1)]\nvec3 color(vec3 pos) {\n  " + String(body) + "\n}",
            false);
        ApiNode* node = compile(code);
        ASSERT_TRUE(messages().Contains("Compilation OK")) << messages().ToUtf8() << code.ToUtf8();
        const Vector color = look(node);
        EXPECT_GT(color.y, 0.1) << body;
        constexpr Float kTwice = 1.37; // as the display shows it
        EXPECT_NEAR(color.x / color.y, kTwice, 0.03) << body;
        EXPECT_NEAR(color.y / color.z, kTwice, 0.03) << body;
    }
}

TEST(Glsl, ReplacesWordsUntilOneGoesOn) {
    EXPECT_EQ(replaceWholeWords("a.x + b.xy + c.x", ".x", "[0]"), String("a[0] + b.xy + c.x"));
    EXPECT_EQ(replaceWholeWords("vec3 a; vec3(1)", "vec3", "vector"), String("vector a; vector(1)"));
}
