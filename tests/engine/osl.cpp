// The OSL front end: which texts compile, and what inputs a node gets from them.

#include "startedEngine.h"

#include "lumora/scripts.h"

#include <fstream>

namespace Lumora {
namespace {

class Osl : public StartedEngine {
protected:
    // As the module does it.
    std::int32_t compile(ApiNode* node, const std::string& text) {
        node->set(Attribute::sourceText, text, false);
        node->set(Attribute::compileResult, compileResult::requested, false);
        node->evaluate();
        return node->getInt(Attribute::compileResult);
    }
    std::string messages(const ApiNode* node) { return node->getString(Attribute::compilerMessages); }
};

const char* const kSphere = "#include <lumora-oslintrin.h> \n    shader Geodex(\n   float radius = 1 "
                            "[[float min = 0, float slidermax = 1e4, float sliderexponent = 4]],\n"
                            "   vector translate = 0,\n   output _sdf out = _SDFDEF)\n{\n"
                            "   out.dist = distance(P, translate) - radius;\n}\n";

// What converted notations begin with, shortened to one of each sort.
const char* const kPrelude = R"(#include "lumora-oslintrin.h"
#define mat4 matrix
#define inout output
struct vec2{ float x, y; };
struct vec3{ float x, y, z; };
struct vec4{ float x, y, z, w; };
struct mat3{ float m00, m01, m02, m10, m11, m12, m20, m21, m22; };
vector xyz(vec4 v) { return vector(v.x, v.y, v.z); }
vec2 xy(vec2 a) { return vec2(a.x, a.y); }
vec2 __operator__add__(vec2 a, vec2 b)  { return vec2(a.x+b.x, a.y+b.y); }
vec3 __operator__mul__(float a, vec3 b) { return vec3(a*b.x, a*b.y, a*b.z); }
vec3 __operator__div__(vec3 a, float b) { return vec3(a.x/b, a.y/b, a.z/b); }
vec3 __operator__add__(vec3 a, vector b) { return vec3(a.x+b[0], a.y+b[1], a.z+b[2]); }
vector __operator__mul__(vector v, mat3 m) { return vector(v[0]*m.m00 + v[1]*m.m10, v[0]*m.m01, v[0]*m.m02); }
mat3  rotationMatrix3(vec3 v, float angle) { float c = cos(radians(angle)); float s = sin(radians(angle));
  return mat3(c+(1.0-c)*v.x*v.x, (1.0-c)*v.x*v.y-s*v.z, (1.0-c)*v.x*v.z+s*v.y, 0, 1, 0, 0, 0, 1); }
matrix toMatrix(mat3 m) { return matrix(m.m00,m.m01,m.m02,0, m.m10,m.m11,m.m12,0, m.m20,m.m21,m.m22,0, 0,0,0,1); }
vec3 toVec3(vector v) { return vec3(v[0], v[1], v[2]); }
vec2 abs(vec2 v) { return vec2(abs(v.x), abs(v.y)); }
float length(vec3 v) { return length(vector(v.x,v.y,v.z)); }
vec3 normalize(vec3 a) { return a/length(a); }
float fract(float v) {	return v-floor(v);	}
vector opU( vector d1, vector d2 ){ return (d1[0]<d2[0]) ? d1 : d2; }
vector opRep( vector p, vector c ){ return mod(p,c)-0.5*c; }
)";

TEST_F(Osl, TextsCompileOrSayWhereTheyFail) {
    const struct {
        std::string text;
        std::string message; // part of it; empty: the text compiles
    } cases[] = {
        {kSphere, ""},
        {"shader Add(\n    color a = 0,\n    color b = 0,\n    output color c = 0)\n{    \nc = a + b;\n}", ""},
        {"shader osl(output point uvw=0){float pa;int xy[2],res[2];getattribute(\"camera:resolution\",res);"
         "getattribute(\"camera:pixelaspect\", pa);getattribute(\"pixel:pos\",xy);"
         "uvw=point((float)xy[0]/res[0],-(float)xy[1]/res[1],0);}",
         ""},
        {std::string(kPrelude) +
             "shader OslGeometry(\nfloat size = 1 [[float min=0, float max=10]],\nvector c = vector(( 1, 2, 3 "
             ")[0]) [[vector min=(( -1, -1, -1 )), vector max=(( 1, 1, 1 ))]],\noutput _sdf out = _SDFDEF)\n"
             "{ vec3 p = toVec3(P); vec3 q = 2.0 * p + c; out.dist = length(normalize(q)) - size; }",
         ""},
        {"shader camera(output point pos = 0, output vector dir = 0, output float tMax = 1.0/0.0) {"
         " pos = P; dir = vector(u, v, 1); if (dir.z > 0) dir[0] += 1; else tMax = M_PI; }",
         ""},
        {"#define TWICE(x) ((x) + (x))\n#define JOIN(a, b) a##b\n#if TWICE(1) == 2 && !defined(OFF)\n"
         "shader s(output color JOIN(o, ut) = 0) { for (int i = 0; i < TWICE(2); i++) { out += noise(P * i); continue; "
         "} }\n"
         "#else\n#error never\n#endif",
         ""},
        {"float f(float x, output float y) { y = x; return x * x; }\n"
         "shader s(string file = \"a\" \"b\", output color out = 0) { float t; float a[3] = {1, 2, 3};\n"
         "do { t = f(a[1], a[2]); } while (t < 1); out = texture(file, u, v, \"alpha\", t) + mix(color(1, 0, 0), "
         "color(t), 0.5); }",
         ""},

        {"shader s(output color out = 0) {\n  out = nobody;\n}", "shader:2: error: 'nobody' is not declared"},
        {"shader s(output color out = 0) {\n\n  out = nobody(1);\n}", "shader:3: error: there is no function 'nobody'"},
        {"shader s(output color out = 0) {\n  out = 1\n}", "shader:3: error: expected ';' before '}'"},
        {"shader s(output color out = 0) {\n  out = \"red\";\n}", "shader:2: error: the variable is color, not string"},
        {"shader s(output color out = 0) { out.q = 1; }", "has no field 'q'"},
        {"shader s(output color out = 0) { int i = 1.5; }", "is int, not float"},
        {"shader s(output color out = 0) { sin(1, 2); }", "'sin' does not take (int, int)"},
        {"shader s(output color out = 0) { color out2 = \"a\" * 2; }", "'*' does not go with string and int"},
        {"shader s(float a, output color out = 0) { }", "'a' needs a default"},
        {"shader s(output color out = 0) { int a; int a; }", "'a' is declared twice"},
        {"shader s(output color out = 0) { break; }", "outside a loop"},
        {"shader s(output color out = 0) { ", "expected '}' before the end"},
        {"#include \"missing.h\"\nshader s(output color out = 0) { out = missing(); }",
         "shader:1: warning: cannot find the file \"missing.h\"\nshader:2: error: there is no function"},
        {"float f() { return 1; }", "there is no shader"},
        {"#if 1\nshader s(output color out = 0) { }", "lacks its #endif"},
        {"#define X X X\n#define Y(a) a a a a\nshader s(output color out = 0) { out = X; Y(", "not closed"},
        {"shader s(output color out = " + std::string(100000, '('), "nested too deeply"},
        {std::string("\x01\xff\0garbage", 10), "error"},
    };
    for (const auto& [text, message] : cases) {
        ApiNode* node = make(NodeType::oslTexture);
        const std::int32_t result = compile(node, text);
        EXPECT_EQ(result, message.empty() ? compileResult::compiled : compileResult::failed)
            << text.substr(0, 300) << '\n'
            << messages(node);
        EXPECT_NE(messages(node).find(message), std::string::npos) << messages(node);
    }
}

TEST_F(Osl, InputsFollowTheDeclarations) {
    ApiNode* node = make(NodeType::oslTexture);
    const std::string text = R"(shader s(
        int flag = 1 [[string widget = "boolean"]], float size = 2 [[float min = 0, float max = 10, float step = 0.5]],
        int count = -3 [[int min = -5, int max = 5]], int mode = 7 [[string widget = "mapper", string options = "Soft:3|Hard:7"]],
        string label = "x", string picture = "a.png" [[string widget = "filename"]], color tint = color(0.1, 0.2, 0.3),
        point where = point(u, v, 0), vector offset = vector(1, 2, 3), point middle = 0.5, float twice = size * 2,
        string edge = "hard" [[string widget = "popup", string options = "soft|hard", string label = "Edge", string help = "How it ends"]], float list[2] = {1, 2}, output color out = 0) { out = tint; })";
    ASSERT_EQ(compile(node, text), compileResult::compiled) << messages(node);
    EXPECT_NE(messages(node).find("'list' cannot be an input"), std::string::npos);
    const struct {
        const char* name;
        PinType type;
        std::int32_t components;
        double value;
        NodeType holder;
    } cases[] = {
        {"flag", PinType::boolean, 1, 1, NodeType::boolValue},
        {"size", PinType::real, 1, 2, NodeType::floatValue},
        {"count", PinType::integer, 1, -3, NodeType::intValue},
        {"mode", PinType::choice, 1, 7, NodeType::enumValue},
        {"label", PinType::text, 1, 0, NodeType::stringValue},
        {"picture", PinType::text, 1, 0, NodeType::fileValue},
        {"tint", PinType::texture, 1, 0.1F, NodeType::rgbSpectrum},
        {"where", PinType::projection, 1, 0, NodeType::anyType}, // it stays empty: the script calculates it
        {"offset", PinType::real, 3, 1, NodeType::floatValue},
        {"middle", PinType::real, 3, 0.5, NodeType::floatValue},
        {"twice", PinType::real, 1, 4, NodeType::anyType},
        {"edge", PinType::text, 1, 0, NodeType::stringValue},
    };
    ASSERT_EQ(node->dynPinCount(), std::int32_t(std::size(cases)));
    for (std::int32_t i = 0; i < node->dynPinCount(); i++) {
        const auto& expected = cases[i];
        const std::int32_t index = node->staticPinCount() + i;
        const PinInfo info = node->pinInfoIx(index);
        EXPECT_EQ(node->pinNameIx(index), expected.name);
        EXPECT_EQ(info.type, expected.type) << expected.name;
        EXPECT_EQ(info.components, expected.components) << expected.name;
        const ApiNode* holder = node->connectedNodeIx(index);
        EXPECT_EQ(scriptInput(*node, index).calculated, !holder) << expected.name;
        EXPECT_EQ(holder ? holder->type() : NodeType::anyType, expected.holder) << expected.name;
        EXPECT_EQ(info.defaultValue[0], expected.value) << expected.name;
        if (!holder) continue;
        EXPECT_EQ(node->getPinFloat(expected.name), float(expected.value)) << expected.name;
    }
    const PinInfo size = node->pinInfoIx(node->findPin("size"));
    EXPECT_EQ(size.maximum, 10);
    EXPECT_EQ(size.sliderMaximum, 10);
    EXPECT_EQ(size.step, 0.5);
    EXPECT_EQ(node->pinInfoIx(node->findPin("mode")).choices[1].label, "Hard");
    const ScriptInput edge = scriptInput(*node, node->findPin("edge"));
    EXPECT_EQ(edge.label + ", " + edge.help, "Edge, How it ends");
    EXPECT_EQ(node->pinInfoIx(node->findPin("edge")).choices.at(1).label, "hard");
    EXPECT_EQ(node->getPinString("picture"), "a.png");
    EXPECT_EQ(node->getPinFloat3("offset"), (Float3{1, 2, 3}));
    EXPECT_EQ(node->getPinFloat3("tint"), (Float3{0.1F, 0.2F, 0.3F}));

    // Inputs that stay keep what they hold, a failure changes nothing.
    node->setPinValue("size", 5.0F);
    ApiNode* texture = make(NodeType::checksMixTexture);
    node->connectToIx(node->findPin("tint"), texture);
    EXPECT_EQ(compile(node, "shader s("), compileResult::failed);
    EXPECT_EQ(node->getPinFloat("size"), 5);
    EXPECT_EQ(compile(node, "shader s(color tint = 0, int count = 4, float size = 1, output color out = 0) { }"),
              compileResult::compiled);
    EXPECT_EQ(node->dynPinCount(), 3);
    EXPECT_EQ(node->getPinFloat("size"), 5);
    EXPECT_EQ(node->connectedNodeIx(0), texture);
    EXPECT_EQ(root->copyItemTree(node)->toNode()->getPinFloat("size"), 5);
}

TEST_F(Osl, FilesAndIncludeFoldersAreRead) {
    std::filesystem::create_directories(folder / "include");
    std::ofstream(file("include/common.h")) << "float twice(float x) { return 2 * x; }\n";
    std::ofstream(file("shader.osl"))
        << "#include <common.h>\nshader s(float a = 1, output color out = 0) { out = twice(a); }";
    ApiNode* node = make(NodeType::oslTexture);
    node->set(Attribute::fileName, file("shader.osl"), false);
    EXPECT_EQ(compile(node, ""), compileResult::failed);
    ApiItem* preferences = ApiProjectManager::applicationPreferences();
    preferences->set(Attribute::oslIncludeDirectories, std::vector<std::string>{file("include")}, true);
    EXPECT_EQ(compile(node, ""), compileResult::compiled) << messages(node);
    EXPECT_EQ(node->dynPinCount(), 1);
    std::ofstream(file("endless.osl")).close();
    std::filesystem::resize_file(file("endless.osl"), std::uintmax_t(1) << 40); // takes no room on the disk
    for (const char* name : {"missing.osl", "endless.osl"}) {
        node->set(Attribute::fileName, file(name), false);
        EXPECT_EQ(compile(node, ""), compileResult::failed);
        EXPECT_NE(messages(node).find("cannot read the file"), std::string::npos) << name;
    }
}

} // namespace
} // namespace Lumora
