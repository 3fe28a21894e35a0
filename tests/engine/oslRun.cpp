// What scripts give: the language, and ordinary texture scripts, at known points.

#include "platform/engine/osl/compiler.h"
#include "platform/engine/osl/machine.h"
#include "platform/engine/osl/regex.h"

#include <gtest/gtest.h>

#include <ctime>
#include <random>

using namespace Lumora;
using Osl::Globals;
using Osl::Type;
using Osl::Vec3;

namespace {

// Compiles a script from its text alone. No other field of the source is set, and the messages
// expected further down then name the script "shader", as in "shader:3: error". A failed compile
// is handed back like any other, so callers check ok before they use the script.
OslResult compiled(const std::string& text) {
    OslSource source;
    source.text = text;
    return compileOsl(source);
}

// An image of four pixels: red and green below, blue and white above.
class Image : public Osl::Surroundings {
public:
    // Answers one name only, and only when exactly two numbers are asked for; otherwise the
    // numbers stay untouched. The case "Surroundings" leans on both: size becomes 640 and 360,
    // while the variable passed for "unknown" keeps its 5. The values are written as floats
    // although that script asks with an int array, so the conversion lies with the caller.
    bool attribute(std::string_view name, float* numbers, int count) const override {
        if (name != "camera:resolution" || count != 2) return false;
        numbers[0] = 640;
        numbers[1] = 360;
        return true;
    }
    // Only u is wrapped or cut off; v merely chooses the lower or the upper row. Under black wrap
    // a u outside 0 to 1 gives black with alpha 0, just as an unknown file does. The case "Decal"
    // shows its ground color there: u = 0.9 is doubled to 1.8, alpha comes back 0, and mix returns
    // 0.5.
    Texel texture(std::string_view file, float u, float v, Wrap wrap) const override {
        if (file != "four.png" || (wrap == Wrap::black && (u < 0 || u > 1))) return {{}, 0};
        // Taking off the floor repeats the picture in both directions: 1.25 becomes 0.25, the left
        // half, and -0.25 becomes 0.75, the right half. Black wrap has already returned for such
        // values.
        const bool right = u - std::floor(u) >= 0.5F;
        return v < 0.5F ? Texel{right ? Vec3{0, 1, 0} : Vec3{1, 0, 0}, 1}
                        : Texel{right ? Vec3{1} : Vec3{0, 0, 1}, 0.5F};
    }
    // The size is written even for an unknown file, so only the return value tells whether the
    // file exists. In the case "Alpha" the script adds both, 1 for the found file and 2 for the
    // height, and gets 3.
    bool textureSize(std::string_view file, int& width, int& height) const override {
        width = height = 2;
        return file == "four.png";
    }
    // Points are rows multiplied from the left, so the move stands in the last row: the point (1,
    // 1, 1) in "object" becomes (2 + 10, 2, 2) = (12, 2, 2). The expressions check this way, the
    // way back, and the constructor that takes the name of a space. Other names give an empty
    // result.
    std::optional<Osl::Matrix> space(std::string_view name) const override {
        if (name != "object") return {};
        return Osl::Matrix{{{2, 0, 0, 0}, {0, 2, 0, 0}, {0, 0, 2, 0}, {10, 0, 0, 1}}}; // twice as large, moved along x
    }
};

Globals at(Vec3 p) {
    Globals globals;
    globals.P = p;
    globals.u = p.x;
    globals.v = p.y;
    return globals;
}

// With its defaults.
Vec3 colorOf(const OslScript& script, const Globals& globals = {}) {
    // The run gets the address of the image, so the image is declared first and outlives it. Both
    // are new for each call, so no variable of a script carries over from one point to the next.
    const Image image;
    Osl::Run run(*script.program, &image);
    // The surroundings have to be in the memory of the run before it starts, because the script
    // reads P, u, v and N from there.
    run.put(Osl::kSurroundings, globals);
    EXPECT_TRUE(run.run(0));
    // Only the first output is read, and as three floats. Scripts tested through here therefore
    // declare a color as their first output, or are surfaces, where the value read is the color of
    // Ci.
    return run.get<Vec3>(script.program->outputs.front().at);
}
// Compiles and runs in one step. When compiling fails there may be no script to run, so the
// failure is reported with the text and its messages, and a color of -1 goes back in place of a
// result; the other cases of the same test still get their turn.
Vec3 colorOf(const std::string& text, const Globals& globals = {}) {
    const OslResult result = compiled(text);
    EXPECT_TRUE(result.ok) << text << '\n' << result.messages;
    return result.ok ? colorOf(*result.script, globals) : Vec3{-1};
}

// Compares the three components one by one with an absolute tolerance, so a failure names both the
// case and the component. The tolerance does not grow with the value, which matters when a case
// with large numbers is added.
void expectNear(Vec3 found, Vec3 wanted, const std::string& what, float error = 1e-5F) {
    for (int i = 0; i < 3; i++) EXPECT_NEAR(found[i], wanted[i], error) << what << ", " << i;
}

// P is (0.5, 2, -3), and so are u and v.
TEST(OslRun, ExpressionsGiveTheirValue) {
    // Each expression is assigned to a color, so a plain number has to appear in all three
    // components, which is what Vec3 with one argument stands for here. Whole numbers divide as
    // whole numbers: 7 / 2 is 3, while 7 / 2.0 is 3.5.
    const struct {
        // Expressions without a mathematical answer still have a fixed one. Dividing by zero and
        // the remainder by zero give 0, and so do sqrt(-1) and acos(2): the line with pow adds 8 +
        // 0 + 2 + 0 = 10. The two remainders differ below zero: mod(-1.25, 1) is 0.75 and
        // fmod(-1.25, 1) is -0.25, together 0.5.
        const char* expression;
        // The linear splines pass only through their inner knots; the first and last knot take up
        // a place. With 0, 0, 1, 3, 3 the curve runs 0, 1, 3, so 0.5 gives 1. In the color spline
        // 0.75 lies halfway between (1, 2, 3) and (3, 2, 1), which is (2, 2, 2). The inverse finds
        // 1.5 on the curve 0, 1, 2 at 0.75.
        Vec3 value;
    } cases[] = {
        {"1 + 2 * 3 - 4 / 2", Vec3{5}},
        {"7 / 2", Vec3{3}},
        {"7 / 2.0", Vec3{3.5F}},
        {"7 % 4 + (6 & 3) + (1 << 3) + (5 ^ 1) + ~0", Vec3{3 + 2 + 8 + 4 - 1}},
        {"u / 0 + 1 % 0", Vec3{0}},
        {"P * 2 - vector(1, 0, 0)", {0, 4, -6}},
        {"P[1] + P.z + P[0]", Vec3{-0.5F}},
        {"(u > 0.4 && v < 1) || !(v != 2)", Vec3{1}},
        {"u > 1 ? color(1, 0, 0) : 0.25", Vec3{0.25F}},
        {"(int)-1.7 + (float)3 / 2", Vec3{0.5F}},
        {"dot(P, vector(1, 2, 3))", Vec3{-4.5F}},
        {"cross(vector(1, 0, 0), vector(0, 1, 0))", {0, 0, 1}},
        {"length(vector(3, 4, 0)) + distance(point(0), point(0, 0, 2))", Vec3{7}},
        {"normalize(vector(0, 0, 5))", {0, 0, 1}},
        {"reflect(vector(1, -1, 0), vector(0, 1, 0))", {1, 1, 0}},
        {"rotate(point(1, 0, 0), M_PI / 2, point(0), point(0, 0, 1))", {0, 1, 0}},
        {"mix(color(0), color(1, 2, 4), 0.25)", {0.25F, 0.5F, 1}},
        {"smoothstep(0, 1, 0.25) + linearstep(1, 3, 2) + step(0.5, 0.5)", Vec3{0.15625F + 0.5F + 1}},
        {"clamp(P, 0, 1)", {0.5F, 1, 0}},
        {"max(P, 0) + min(P, 0.0)", {0.5F, 2, -3}},
        {"mod(-1.25, 1) + fmod(-1.25, 1)", Vec3{0.5F}},
        {"floor(P) + abs(P)", {0.5F, 4, 0}},
        {"pow(2, 3) + sqrt(-1) + log(exp(2)) + acos(2)", Vec3{10}},
        {"color(\"hsv\", 1.0 / 3, 1, 0.5)", {0, 0.5F, 0}},
        {"transformc(\"rgb\", \"hsv\", color(0, 0, 0.5))", {2 / 3.F, 1, 0.5F}},
        {"transformc(\"XYZ\", \"rgb\", transformc(\"rgb\", \"XYZ\", color(0.1, 0.5, 0.9)))", {0.1F, 0.5F, 0.9F}},
        {"luminance(color(1))", Vec3{1}},
        {"transform(matrix(1,0,0,0, 0,1,0,0, 0,0,1,0, 5,6,7,1), P)", {5.5F, 8, 4}},
        {"transform(matrix(1,0,0,0, 0,1,0,0, 0,0,1,0, 5,6,7,1), vector(1, 2, 3))", {1, 2, 3}},
        {"transform(1 / matrix(2), P) + determinant(matrix(2))", {16.5F, 18, 13}},
        {"transform(\"object\", \"common\", point(1, 1, 1))", {12, 2, 2}},
        {"transform(\"object\", point(12, 2, 2))", Vec3{1}},
        {"point(\"object\", 1, 1, 1)", {12, 2, 2}},
        {"strlen(concat(\"ab\", \"cde\", \"f\")) + getchar(\"a\", 0)", Vec3{6 + 97}},
        {"startswith(\"abc\", \"ab\") + endswith(\"abc\", \"bc\") * 2 + (substr(\"hello\", -3, 2) == \"ll\") * 4",
         Vec3{7}},
        {"stof(\" 2.5x\") + stoi(\"7\")", Vec3{9.5F}},
        {"strlen(format(\"%d-%03d %s %.2f|%%\", 7, 8, \"ab\", 1.0))", Vec3{15}},
        {"format(\"%s%d\", \"a\", 1) == \"a1\"", Vec3{1}},
        {"format(\"%.2-3d|%\", 7) == \"073d|\"", Vec3{1}},
        {"spline(\"linear\", 0.5, 0, 0, 1, 3, 3)", Vec3{1}},
        {"spline(\"linear\", 0.75, color(0), color(0), color(1, 2, 3), color(3, 2, 1), color(0))", {2, 2, 2}},
        {"spline(\"catmull-rom\", 0.5, 0, 1, 2, 3)", Vec3{1.5F}},
        {"spline(\"bezier\", 0.5, 0, 0, 1, 1)", Vec3{0.5F}},
        {"splineinverse(\"linear\", 1.5, 0, 0, 1, 2, 2)", Vec3{0.75F}},
        {"texture(\"four.png\", 0.25, 0.25)", {1, 0, 0}},
        {"texture(\"four.png\", 0.75, 0.25) * 0.5", {0, 0.5F, 0}},
        {"texture(\"four.png\", 1.25, 0.75)", Vec3{0}},
        {"texture(\"four.png\", 1.25, 0.75, \"wrap\", \"periodic\")", {0, 0, 1}},
        {"texture(\"none.png\", 0.5, 0.5)", Vec3{0}},
    };
    for (const auto& [expression, value] : cases) {
        // Here the expression is the whole shader, so one made of constants can be worked out
        // while compiling.
        const std::string text = std::string("shader s(output color result = 0) { result = ") + expression + "; }";
        expectNear(colorOf(text, at({0.5F, 2, -3})), value, expression, 2e-5F);
        // Once more with nothing known beforehand.
        const std::string late = std::string("shader s(output color result = 0) { color other = ") + expression +
                                 "; float one = v - u - 0.5; result = other * one; }";
        // At this point one is 2 - 0.5 - 0.5 = 1, so the product equals the expression itself.
        // Because the factor comes from u and v, the multiplication cannot be done before the run,
        // and both ways of getting a value have to agree. Another point would need another
        // constant in the text.
        expectNear(colorOf(late, at({0.5F, 2, -3})), value, expression, 2e-5F);
    }
}

// Whole scripts run at one point, where int(v) is 2 and so serves as an index that only the run
// knows. In "Loops" the sum takes 0, 1, 2, 4 and 5, which is 12, because 3 is skipped and 6 breaks
// off; the body of the do loop runs once although its condition is false.
TEST(OslRun, StatementsRunAsWritten) {
    const struct {
        // The name is what a failure prints, so it says which part of the language broke.
        const char* name;
        // Several texts fix what the compiler forgives or reads in its own way. In
        // "ConvertedNotation" the default vector((1, 0, 0)) has to mean three components: p.x ends
        // as 2 * 0.5 - 1 = 0, while a comma operator would leave 1. "OutsideTheShader" holds a
        // second shader with an unknown name, and it must not spoil the first. "WhatIsLeftOut" has
        // unbalanced quotes in a skipped block and still counts its lines, so __LINE__ is 4.
        std::string text;
        // In "Arrays" the write to a[18] lies outside four elements. The sum a[0] + a[3] is 8
        // whether it lands on the first or the last one, and a[2] must stay 13. In "CallsOfItself"
        // swap turns its two outputs around three times, so the innermost call adds 1 to the outer
        // b: 0 + 10 * 6 = 60.
        Vec3 value;
    } cases[] = {
        {"Loops",
         "shader s(output color result = 0) { for (int i = 0; i < 10; i++) { if (i == 3) continue; if (i > 5) "
         "break; result[0] += i; } int n = 4; while (n > 0) { n -= 1; result.g += 1; } do result.b++; while "
         "(result.b < 0); }",
         {12, 4, 1}},
        {"Arrays",
         "shader s(output color result = 0) { float a[4] = {1, 2, 3}; int i = int(v); a[i] += 10; a[i + 1]++; "
         "float b[4] = a; b[0] = 0; a[9 * i] = 7; result = color(a[0] + a[3], a[2], b[1] + arraylength(a)); }",
         {8, 13, 6}},
        {"TableInAFunction",
         "float pick(int n) { int table[5] = {5, 4, 3, 2, 1}; return table[n]; } "
         "shader s(output color result = 0) { result = color(pick(0), pick(int(v)), pick(4)); }",
         {5, 3, 1}},
        {"Structs",
         "struct Inner { float a[2]; color c; }; struct Outer { int n; Inner inner[2]; };"
         "Outer make(int n) { Outer o; o.n = n; o.inner[1].a[n] = 5; o.inner[1].c = color(n, 2, 3); return o; }"
         "shader s(output color result = 0) { Outer o = make(1); Outer p = o; p.inner[1].c.x = 9; "
         "result = color(o.inner[1].a[1], o.inner[int(v) - 1].c[0], p.inner[1].c.r + o.n); }",
         {5, 1, 10}},
        {"Functions",
         "void twice(output float x) { x *= 2; } float add(float a, float b) { return a + b; } "
         "int add(int a, int b) { return a + b + 100; } float sum(float a[]) { float s = 0; for (int i = 0; i "
         "< arraylength(a); i++) s += a[i]; return s; } shader s(output color result = 0) { float x = 1.5; "
         "twice(x); float a[3] = {1, 2, 3}; float b[2] = {4, 5}; twice(a[int(v)]); "
         "result = color(add(add(x, 1.0), 1.0), add(1, 2), sum(a) + sum(b)); }",
         {5, 103, 18}},
        {"Operators",
         "struct vec2 { float x, y; }; vec2 __operator__add__(vec2 a, vec2 b) { return vec2(a.x + b.x, a.y + "
         "b.y); } vec2 __operator__neg__(vec2 a) { return vec2(-a.x, -a.y); } float length(vec2 a) { return "
         "sqrt(a.x * a.x + a.y * a.y); } shader s(output color result = 0) { vec2 a = vec2(1, 2) + vec2(2, 2); "
         "a += a; a = -a; result = color(a.x, a.y, length(a)); }",
         {-6, -8, 10}},
        {"ConvertedNotation",
         R"(#include "lumora-oslintrin.h"
            #define inout output
            struct vec3{ float x, y, z; };
            struct mat3{ float m00, m01, m02, m10, m11, m12, m20, m21, m22; };
            vec3 __operator__mul__(float a, vec3 b) { return vec3(a*b.x, a*b.y, a*b.z); }
            vec3 __operator__sub__(vec3 a, vec3 b) { return vec3(a.x-b.x, a.y-b.y, a.z-b.z); }
            vec3 __operator__mul__(vec3 v, mat3 m) { return vec3(v.x*m.m00 + v.y*m.m10 + v.z*m.m20,
                v.x*m.m01 + v.y*m.m11 + v.z*m.m21, v.x*m.m02 + v.y*m.m12 + v.z*m.m22); }
            float length(vec3 v) { return length(vector(v.x,v.y,v.z)); }
            vec3 toVec3(vector v) { return vec3(v[0], v[1], v[2]); }
            vector opU( vector d1, vector d2 ){ return (d1[0]<d2[0]) ? d1 : d2; }
            void fold(inout vec3 p) { if (p.x < p.y) { float t = p.x; p.x = p.y; p.y = t; } }
            shader OslGeometry(
            int turns = 3 [[int min=0, int max=10]],
            vector middle = vector((1, 0, 0 )) [[vector min=((-1, -1, -1 )), vector max=((1, 1, 1 ))]],
            output color dist = 0)
            {
                vec3 p = toVec3(P);
                mat3 flip = mat3(0, 1, 0, 1, 0, 0, 0, 0, 1);
                for (int i = 0; i < turns; i++) { fold(p); p = p * flip; }
                p = 2.0 * p - toVec3(middle);
                dist = color(p.x, length(p - p), opU(vector(4, 0, 0), vector(3, 0, 0))[0]);
            })",
         {0, 0, 3}},
        {"EarlyEnd",
         "float f(float x) { if (x > 1) return 1; return 0; } shader s(output color result = 0) { result = "
         "color(f(v), f(u), 0); if (v > 1) return; result = 7; }",
         {1, 0, 0}},
        {"Counting",
         "shader s(output color result = 0) { int i = 5; int a = i++; int b = --i; result = color(a, b, i); }",
         {5, 5, 5}},
        {"OnlyOneSide",
         "int called(output int n) { n++; return 1; } shader s(output color result = 0) { int n = 0; if "
         "(v > 5 && called(n)) n = 9; if (v < 5 || called(n)) result[0] = 1; result[1] = n; }",
         {1, 0, 0}},
        {"Texts",
         "shader s(string mode = \"soft\", output color result = 0) { string parts[4]; int n = split(\"a,bc,d\", "
         "parts, \",\"); if (mode == \"soft\") result = color(n, strlen(parts[1]), parts[2] == \"d\"); }",
         {3, 2, 1}},
        {"Surroundings",
         "shader s(output color result = 0) { int size[2]; float other = 5; int yes = "
         "getattribute(\"camera:resolution\", size); int no = getattribute(\"unknown\", other); "
         "result = color(size[0], size[1] + yes, other + no); }",
         {640, 361, 5}},
        {"Alpha",
         "shader s(output color result = 0) { float a = 0; int size[2]; color c = texture(\"four.png\", 0.1, 0.9, "
         "\"alpha\", a); result = color(c.b, a, gettextureinfo(\"four.png\", \"resolution\", size) + size[1]); }",
         {1, 0.5F, 3}},
        {"Defaults",
         "shader s(float a = 2, float b = a * 3, color c = color(a, b, 0) / 2, output color result = c) { }",
         {1, 3, 0}},
        {"LayeredClosures",
         "surface s() { Ci = layer(dielectric_bsdf(N, dPdu, color(1), color(0), 0.1, 0.1, 1.5, \"ggx\"), "
         "oren_nayar_diffuse_bsdf(N, color(1, 0.5, 0), 0.2)) + 0.25 * ashikhmin_velvet(N, 0.3); }",
         {1.25F, 0.75F, 0.25F}},
        {"Closures",
         "surface s(color tint = color(1, 0.5, 0)) { closure color all = 0.5 * tint * diffuse(N) + 0.25 * "
         "microfacet(\"ggx\", N, 0.1, 1.5, 0); Ci = all + holdout(); }",
         {0.75F, 0.5F, 0.25F}},
        {"Patterns",
         "shader s(string name = \"wood_0042.png\", output color result = 0) { int at[6]; int found = "
         "regex_search(name, at, \"([a-z]+)_0*([1-9][0-9]*)\\\\.\"); string number = substr(name, at[4], at[5] - "
         "at[4]); "
         "result = color(found * stoi(number), at[3], regex_match(name, \"wood\") + 2 * regex_match(name, "
         "\"(stone|wood).*\")); }",
         {42, 4, 2}},
        {"InnerFunctions",
         "float f(float x) { return 100; } shader s(float gain = 2, output color result = 0) { float sum = 0; float "
         "add(float x) { sum += x * gain; return sum; } { float f(float x) { return x; } result[0] = f(add(1)); } "
         "add(2); "
         "result[1] = sum; result[2] = f(0); }",
         {2, 6, 100}},
        {"CallsOfItself",
         "int odd(int n); int even(int n) { return n == 0 ? 1 : odd(n - 1); } int odd(int n) { return n == 0 ? 0 : "
         "even(n "
         "- 1); } int fib(int n) { int a = n; if (n > 1) a = fib(n - 1) + fib(n - 2); return a; } void swap(int depth, "
         "output float a, output float b) { if (depth > 0) swap(depth - 1, b, a); else { a += 1; } } shader s(output "
         "color result = 0) { float a = 0, b = 5; swap(3, a, b); result = color(fib(10), even(7) + 2 * odd(7), a + 10 "
         "* "
         "b); }",
         {55, 2, 60}},
        {"OutsideTheShader",
         "float SIDE = 2 * 3; const color tints[] = {color(1, 0, 0), color(0, 0, SIDE)}; shader s(output color result "
         "= "
         "0) { result = tints[int(v) - 1]; } shader other(output color result = 0) { result = unknown; }",
         {0, 0, 6}},
        {"Comparisons",
         "struct A { int n; color c; }; shader s(output color result = 0) { A a = {1, {0.5}}, b = a; result[0] = a == "
         "b; b.c[2] = 0; result[1] = a == b; result[2] = (a != b) + (matrix(2) == 2) + (matrix(2) != 1); }",
         {1, 0, 3}},
        {"DefaultsThatNameThemselves",
         "shader s(point P = P * 2, output color result = 0) { float u = u + 1; result = color(P[0], u, noise(P)[0] > "
         "0); }",
         {1, 1.5F, 1}},
        {"WhatIsLeftOut",
         "#if OSL_VERSION_MAJOR < 1 || !defined(OSL_VERSION)\nan old \"version\" isn't \"known, and 2b\n#endif\nshader "
         "s(output color result = 0) { result = __LINE__; }",
         Vec3{4}},
        {"SoftSteps",
         "shader s(output color result = 0) { result = color(aastep(1, 1.1, 0.4), aastep(\"box\", 1, 1.1, 0.2, 0.2), "
         "(float)environment(\"a.hdr\", N)); }",
         {0.75F, 0.75F, 0}},
        {"FieldsOfStructures",
         "#include \"vector2.h\"\nshader s(output color result = 0) { vector2 a = vector2(3, -4) * 2 + vector2(0, 1); "
         "a = "
         "abs(a); result = color(a.x, a.y, length(vector2(3, 4))); }",
         {6, 7, 5}},
        {"SeveralResults",
         "shader s(output color result = 0) { float kr, kt; vector r, t; fresnel(vector(0, 0, -1), normal(0, 0, 1), "
         "1 / 1.5, kr, kt, r, t); result = color(kr, kr + kt, r[2]); }",
         {0.04F, 1, 1}},
        {"WhatATextureCannotKnow",
         "shader s(output color result = 0) { float d = 7; if (trace(P, N, \"maxdist\", 1.0) || getmessage(\"trace\", "
         "\"hitdist\", d) || dict_find(\"a\", \"b\")) d = 0; result = color(d) + environment(\"a.hdr\", N) + "
         "length(calculatenormal(P)) - 1; fprintf(\"a\", \"%f\", d); }",
         Vec3{7}},
        {"LenientText",
         "\xEF\xBB\xBFsurface surface(color a\xC2\xA0= color \"hsv\" (0, 0, 0.5),, const float displacement = 2, )\r{ "
         "Ci = "
         "a * displacement; // the end\r}",
         Vec3{1}},
        {"RowsOfInputs",
         "#define ROW(n, c) color C##n = c [[string label = \"No. \" #n]]\n#define EACH(f, ...) "
         "f(__VA_ARGS__)\n#define "
         "ADD(a, b) C##a + C##b\nshader s(ROW(1, color(1, 0, 0)), ROW(2, color(0, 2, 0)), output color result = 0) { "
         "result = EACH(ADD, 1, 2); }",
         {1, 2, 0}},
        {"Macros",
         "#define SQUARE(x) ((x) * (x))\n#include \"stdosl.h\"\nshader s(output color result = 0) {\n#ifdef "
         "SQUARE\nresult = SQUARE(3);\n#else\nresult = 1;\n#endif\n}",
         Vec3{9}},
    };
    // Results that are colors of closures come through the same path: in "Closures" the diffuse
    // part gives 0.5 * (1, 0.5, 0), the microfacet part adds 0.25 to each component, and holdout
    // adds nothing, so Ci reads (0.75, 0.5, 0.25). In "LayeredClosures" the expected sum is the
    // lower layer plus 0.25; the dielectric on top does not count.
    for (const auto& [name, text, value] : cases) expectNear(colorOf(text, at({0.5F, 2, -3})), value, name);
}

// Scripts as people write them, each with points where the answer is plain.
TEST(OslRun, TextureScriptsGiveTheRightColors) {
    // The inputs are never set from here, so every script is judged with the defaults it declares.
    // To test another setting, change the default in the text.
    const struct {
        const char* name;
        std::string text;
        // The points sit where the color can be worked out by hand. In "Bricks" u = 0.01 gives x =
        // 0.04, inside the gap of 0.1, so row 0 shows mortar; at v = 0.1875 row 1 is moved by 0.5,
        // x is 0.54, and the same u shows brick. In "Mandelbrot" u = 1 goes 0, 1, 2 and stops
        // after 2 steps, because 4 is no longer below 4.
        std::vector<std::pair<Vec3, Vec3>> points; // where, and the color there
    } cases[] = {
        {"Checker",
         "shader s(color a = 0, color b = 1, float size = 4, output color out = 0) { int cell = int(floor(u * "
         "size) + floor(v * size)); out = cell % 2 ? b : a; }",
         {{{0.1F, 0.1F, 0}, Vec3{0}}, {{0.3F, 0.1F, 0}, Vec3{1}}, {{0.3F, 0.3F, 0}, Vec3{0}}}},
        {"Bricks",
         R"(
            // Every second row is moved by half a brick.
            shader bricks(color brick = color(0.7, 0.3, 0.2), color mortar = 0.8, int columns = 4, int rows = 8,
                          float gap = 0.1 [[float min = 0, float max = 0.5]], output color out = 0) {
                float x = u * columns, y = v * rows;
                if (mod(floor(y), 2) == 1) x += 0.5;
                x -= floor(x);
                y -= floor(y);
                float inside = step(gap, x) * step(gap, y);
                out = mix(mortar, brick, inside);
            })",
         {{{0.125F, 0.0625F, 0}, {0.7F, 0.3F, 0.2F}},
          {{0.01F, 0.0625F, 0}, Vec3{0.8F}},
          {{0.01F, 0.1875F, 0}, {0.7F, 0.3F, 0.2F}},
          {{0.125F, 0.001F, 0}, Vec3{0.8F}}}},
        {"Voronoi",
         R"(
            struct Site { float distance; point at; };
            Site nearest(point p, float jitter) {
                Site best = { 1000, 0 };
                point cell = floor(p);
                for (int x = -1; x <= 1; x++) for (int y = -1; y <= 1; y++) for (int z = -1; z <= 1; z++) {
                    point c = cell + vector(x, y, z);
                    vector shift = cellnoise(c);
                    point site = c + 0.5 + jitter * (shift - 0.5);
                    float d = distance(site, p);
                    if (d < best.distance) { best.distance = d; best.at = site; }
                }
                return best;
            }
            shader voronoi(float jitter = 0, output color out = 0) {
                Site a = nearest(P, jitter), b = nearest(a.at, 1);
                out = color(a.distance, distance(P, a.at), b.distance <= 1.8);
            })",
         {{{0.5F, 0.5F, 0.5F}, {0, 0, 1}}, {{3.5F, 2.1F, 0.5F}, {0.4F, 0.4F, 1}}}},
        {"RadialGradient",
         "shader s(color inner = color(1, 0, 0), color outer = color(0, 0, 1), output color out = 0) { "
         "vector p = vector(u - 0.5, v - 0.5, 0); out = mix(inner, outer, clamp(2 * length(p), 0, 1)); }",
         {{{0.5F, 0.5F, 0}, {1, 0, 0}}, {{0.75F, 0.5F, 0}, {0.5F, 0, 0.5F}}, {{0, 0, 0}, {0, 0, 1}}}},
        {"Ramp",
         "shader s(color colors[5] = {color(0), color(0), color(1, 0, 0), color(1, 1, 0), color(1)}, string basis = "
         "\"linear\", output color out = 0) { out = spline(basis, u, colors); }",
         {{{0, 0, 0}, Vec3{0}}, {{0.5F, 0, 0}, {1, 0, 0}}, {{0.75F, 0, 0}, {1, 0.5F, 0}}}},
        {"Mandelbrot",
         "shader s(int most = 50, output color out = 0) { float x = 0, y = 0; int i = 0; for (; i < most && x "
         "* x + y * y < 4; i++) { float t = x * x - y * y + u; y = 2 * x * y + v; x = t; } out = i == most ? "
         "color(0) : color(i); }",
         {{{0, 0, 0}, Vec3{0}}, {{-1, 0, 0}, Vec3{0}}, {{1, 0, 0}, Vec3{2}}, {{3, 0, 0}, Vec3{1}}}},
        {"Dots",
         "float dot2(float x, float y) { return x * x + y * y; } shader s(float radius = 0.3, output color out = 0) { "
         "float x = u * 10 - floor(u * 10) - 0.5, y = v * 10 - floor(v * 10) - 0.5; out = dot2(x, y) < radius * "
         "radius; }",
         {{{0.25F, 0.35F, 0}, Vec3{1}}, {{0.2F, 0.3F, 0}, Vec3{0}}}},
        {"Waves",
         "shader s(string shape = \"saw\", output color out = 0) { float t = u - floor(u); if (shape == \"sine\") out "
         "= 0.5 + 0.5 * sin(M_2PI * t); else if (shape == \"saw\") out = t; else error(\"no such shape: %s\", "
         "shape); }",
         {{{2.25F, 0, 0}, Vec3{0.25F}}}},
        {"Decal",
         "shader s(string file = \"four.png\" [[string widget = \"filename\"]], color ground = 0.5, output color out "
         "= 0) { float a = 0; color c = texture(file, u * 2, v, \"alpha\", a); out = mix(ground, c, a); }",
         {{{0.1F, 0.1F, 0}, {1, 0, 0}}, {{0.1F, 0.9F, 0}, {0.25F, 0.25F, 0.75F}}, {{0.9F, 0.1F, 0}, Vec3{0.5F}}}},
        {"Hexagons",
         R"(
            #define ROOT3 1.7320508
            shader hexagons(output color out = 0) {
                vector cell = vector(1, ROOT3, 1), p = vector(u, v, 0);
                vector a = mod(p, cell) - cell / 2, b = mod(p - cell / 2, cell) - cell / 2;
                a[2] = b[2] = 0;
                vector near = dot(a, a) < dot(b, b) ? a : b;
                vector way = abs(near);
                out = max(way[0], dot(way, vector(0.5, ROOT3 / 2, 0)));
            })",
         {{{0.5F, 0.8660254F, 0}, Vec3{0}},
          {{1, 0, 0}, Vec3{0}},
          {{0.5F, 0, 0}, Vec3{0.5F}},
          {{0.75F, 0.8660254F, 0}, Vec3{0.25F}}}},
        {"FacingRatio",
         "shader s(output color out = 0) { out = 1 - abs(dot(normalize(N), normalize(I))); }",
         {{{0, 0, 0}, Vec3{0}}}},
        {"Fractal",
         "shader s(int octaves = 6, output color out = 0) { float sum = 0, weight = 1, all = 0; point p = P; while "
         "(octaves > 0) { sum += weight * noise(p); all += weight; p *= 2; weight /= 2; octaves--; } out = sum / "
         "all > 0 && sum / all < 1; }",
         {{{0.3F, 4.2F, -7}, Vec3{1}}, {{-3.3F, 0, 1.5F}, Vec3{1}}}},
    };
    for (const auto& [name, text, points] : cases) {
        // Each script is compiled once and then run for all its points, with a new run each time.
        const OslResult result = compiled(text);
        // A failure here leaves the whole test, because the loop below needs the script; the
        // scripts that follow are then not tried.
        ASSERT_TRUE(result.ok) << name << '\n' << result.messages;
        for (const auto& [where, color] : points) expectNear(colorOf(*result.script, at(where)), color, name);
    }
}

// Samples each kind of noise at many points and checks five things: equal input gives equal
// output, a small step gives a small change, the period holds, the range is kept and used, and a
// color gets components of its own.
TEST(OslRun, NoiseKeepsItsRangeIsSmoothAndRepeats) {
    const struct {
        const char* call;
        // The cell and hash noises jump from one value to another, so their limit is 1, the full
        // width of their range, and the check on change cannot fail for them while they stay
        // within it.
        float low, high, most; // change over a hundredth
        // Left at zero for noise that does not repeat, which skips that check. For psnoise(u, v,
        // 2, 3) it is (2, 3, 0), since at() takes u and v from x and y.
        Vec3 period;
    } cases[] = {
        {"noise(P)", 0, 1, 0.05F, {}},
        {"noise(P, u)", 0, 1, 0.06F, {}},
        {"noise(u, v)", 0, 1, 0.05F, {}},
        {"noise(u)", 0, 1, 0.05F, {}},
        {"snoise(P)", -1, 1, 0.08F, {}},
        {"noise(\"simplex\", P)", -1, 1, 0.12F, {}},
        {"noise(\"usimplex\", u, v)", 0, 1, 0.08F, {}},
        {"pnoise(P, point(3, 4, 5))", 0, 1, 0.05F, {3, 4, 5}},
        {"psnoise(u, v, 2, 3)", -1, 1, 0.08F, {2, 3, 0}},
        {"pnoise(\"cell\", P, point(2))", 0, 1, 1, Vec3{2}},
        {"cellnoise(P)", 0, 1, 1, {}},
        {"hashnoise(P)", 0, 1, 1, {}},
        {"noise(\"gabor\", P, \"anisotropic\", 1, \"direction\", vector(0, 1, 0), \"bandwidth\", 2.0)",
         -1,
         1,
         0.1F,
         {}},
    };
    for (const auto& [call, low, high, most, period] : cases) {
        SCOPED_TRACE(call);
        // The type of n decides which form of the noise is called. A float is then spread over all
        // three components of out, so they are equal; a color must get a separate value for each.
        for (const bool colored : {false, true}) {
            const OslResult result = compiled(std::string("shader s(output color out = 0) { ") +
                                              (colored ? "color" : "float") + " n = " + call + "; out = n; }");
            ASSERT_TRUE(result.ok) << result.messages;
            // The fixed seed makes a failure come back at the same points on the next run.
            std::mt19937 random(7);
            std::uniform_real_distribution<float> place(-50, 50);
            // The starting values lie outside both ranges, 0 to 1 and -1 to 1, so the first sample
            // replaces them.
            float least = 10, greatest = -10, sum = 0;
            bool differ = false;
            constexpr int count = 3000;
            for (int i = 0; i < count; i++) {
                // The braces fix the order of the three draws, x before y before z. Passed as
                // arguments of an ordinary call they could be drawn in any order.
                const Vec3 p{place(random), place(random), place(random)};
                const Vec3 v = colorOf(*result.script, at(p));
                // Compared exactly, without tolerance: two separate runs at one point have to give
                // the same bits' worth of value, so nothing may depend on what ran before.
                EXPECT_EQ(v, colorOf(*result.script, at(p)));
                // The step goes along x only, which also moves u, so noise of u alone is tested as
                // well. Smoothness along y and z is not measured.
                const Vec3 near = colorOf(*result.script, at(p + Vec3{0.01F, 0, 0}));
                ASSERT_LE(std::abs(v.y - near.y), most);
                // The tolerance is wider than usual because adding the period rounds the point
                // itself, and noise turns a slightly different place into a slightly different
                // value.
                if (period != Vec3{}) expectNear(colorOf(*result.script, at(p + period)), v, "period", 1e-3F);
                least = std::min({least, v.x, v.y, v.z});
                greatest = std::max({greatest, v.x, v.y, v.z});
                sum += v.x;
                // Once two components lie more than 0.1 apart anywhere, the noise counts as
                // colored. For a float they are equal everywhere, so it stays false.
                differ = differ || std::abs(v.x - v.y) > 0.1F;
            }
            EXPECT_GE(least, low);
            EXPECT_LE(greatest, high);
            // For a range of -1 to 1 this asks for a sample below -0.5, and the next line for one
            // above 0.5; for 0 to 1 the bounds are 0.25 and 0.75. Noise that is squeezed around
            // its middle would pass the two checks before, but not these.
            EXPECT_LT(least, low + 0.25F * (high - low)); // and makes use of its range
            EXPECT_GT(greatest, high - 0.25F * (high - low));
            // The mean may be off by a twentieth of the range: 0.45 to 0.55 for 0 to 1, and -0.1
            // to 0.1 for -1 to 1. Only the first component enters the sum.
            EXPECT_NEAR(sum / count, (low + high) / 2, 0.05F * (high - low));
            EXPECT_EQ(differ, colored);
        }
    }
}

// Runs each pattern twice over the same text, once to find a place anywhere in it and once to fit
// it from end to end.
TEST(OslRun, PatternsFindTheirPlace) {
    const struct {
        const char *pattern, *text;
        // Both lists hold pairs of start and end, first for the whole match and then for each
        // group; the end is one past the last character. An empty list means no match, and -1, -1
        // a group that took no part, as (x)? in "ab". For a|ab the search takes the first way that
        // fits, {0, 1}, but matching the whole text has to go on to the second, {0, 2}.
        std::vector<std::int32_t> found, whole;
    } cases[] = {
        {"b+", "abbbc", {1, 4}, {}},
        {"b+?", "abbbc", {1, 2}, {}},
        {"a|ab", "ab", {0, 1}, {0, 2}},
        {"(a*)*", "aab", {0, 2, 0, 2}, {}},
        {"^a.c$", "abc", {0, 3}, {0, 3}},
        {"^b", "ab", {}, {}},
        {"(x)?b", "ab", {1, 2, -1, -1}, {}},
        {"(?:ab){2,3}", "abababab", {0, 6}, {}},
        {"(ab){1,}", "abab", {0, 4, 2, 4}, {0, 4, 2, 4}},
        {"[^a-c\\-]+", "ab-xyz", {3, 6}, {}},
        {"\\bis\\b", "this is", {5, 7}, {}},
        {"\\d{3}|\\w\\s", "a b123", {0, 2}, {}},
        {"", "a", {0, 0}, {}},
    };
    for (const auto& [pattern, text, found, whole] : cases) {
        const Osl::Regex regex(pattern);
        EXPECT_EQ(regex.error(), "") << pattern;
        // Both searches add to this one count. It is not checked here, only for the costly pattern
        // at the end.
        std::int64_t work = 0;
        EXPECT_EQ(regex.search(text, false, work), found) << pattern;
        EXPECT_EQ(regex.search(text, true, work), whole) << pattern;
    }
    // Each of these has to leave an error text instead of a usable pattern. Besides open brackets
    // and reversed ranges there is one that is merely too large: three nested repeats of 99 stand
    // for 970299 copies of a.
    for (const char* broken : {"(", ")", "*a", "[a", "a{", "a{3,1}", "\\", "[z-a]", "((a{99}){99}){99}", "a\\y"})
        EXPECT_NE(Osl::Regex(broken).error(), "") << broken;
    // Trying one way after the other would take longer than the world is old.
    std::int64_t work = 0;
    // The text has no b, so no match exists and every way of sharing out the 5000 letters would
    // have to fail first. The limit below allows about 200 steps for each letter, which only a
    // search whose work grows with the length of the text can keep.
    EXPECT_TRUE(Osl::Regex("(a*)*(a|aa)*b").search(std::string(5000, 'a'), false, work).empty());
    EXPECT_LT(work, 1'000'000);
}

TEST(OslRun, LoopsThatEndOnlyInPlacesAreNamed) {
    const OslResult result =
        compiled("shader s(output color out = 0) {\n  out = 1;\n  while (u > 0.7) out += 1;\n  out = 2;\n}");
    ASSERT_TRUE(result.ok);
    // Compared as a whole, so the line number must be right and no second message may appear.
    EXPECT_EQ(result.messages,
              "shader:3: warning: this loop does not end at some points: the shader gives nothing there\n");
    expectNear(colorOf(*result.script, at({0.5F, 0, 0})), Vec3{2}, "where it ends");
}

TEST(OslRun, EndlessAndHugeScriptsEndInAMessage) {
    // Each function calls the one before it twice, so writing every call out in place would give 2
    // to the power of 299 copies of f0. The compiler has to give up long before that.
    std::string nested = "float f0(float x) { return x + 1; }\n";
    for (int i = 1; i < 300; i++)
        nested += "float f" + std::to_string(i) + "(float x) { return f" + std::to_string(i - 1) + "(x) + f" +
                  std::to_string(i - 1) + "(x); }\n";
    // A chain of 100000 additions nests as deeply as it is long, which would exhaust the stack of
    // a compiler that follows it by recursion without a limit.
    std::string sum = "1";
    for (int i = 0; i < 100000; i++) sum += "+1";
    const struct {
        // The message need only occur somewhere in the output. An empty one turns the case around:
        // the script has to compile. That is the last case, where a text of 10 letters is doubled
        // a thousand times, far beyond any memory if it were carried out in full.
        std::string text, message;
    } cases[] = {
        {"shader s(output color out = 0) {\n\n  while (1) { out += 1; }\n}", "shader:3: error: this loop does not end"},
        {"shader s(output color out = 0) {\n  for (;;) for (int i = 0; i < 10; i++) out = i;\n}",
         "shader:2: error: this loop does not end"},
        {"float f(float x) {\n return f(x - 1); }\nshader s(output color out = 0) { out = f(1); }",
         "shader:2: error: this loop does not end"},
        {"float f(float x);\nshader s(output color out = 0) {\n out = f(1); }",
         "shader:3: error: 'f' is announced, but nowhere written"},
        {"shader s(output color out = 0) { float a[1000000]; float b[1000000]; }", "too much memory"},
        {"struct A { float a[1000]; }; struct B { A a[1000]; }; struct C { B b[1000]; };\nshader s(output color out = "
         "0) { C c; }",
         "too much memory"},
        {nested + "shader s(output color out = 0) { out = f299(1); }", "too many functions call each other"},
        {"shader s(output color out = 0) { out = " + sum + "; }", "nested too deeply"},
        {"surface s() { closure c = 0; }", "shader:1: error: closures"},
        {"shader s(output color out = 0) {\n out = regex_search(\"a\", \"(a\"); }",
         "shader:2: error: the pattern makes no sense: '(' without ')'"},
        {"shader s(output color out = 0) { out = (color)\"red\"; }", "color is not made of string"},
        {"shader s(output color out = 0) { string s = \"aaaaaaaaaa\"; for (int i = 0; i < 1000; i++) s = concat(s, s); "
         "out = strlen(s); }",
         ""},
    };
    for (const auto& [text, message] : cases) {
        // The clock counts processor time of this process and not time on the wall, so other
        // programs do not use up the limit.
        const std::clock_t start = std::clock(); // also on a busy machine
        // The scripts are only compiled and not run, so endless loops and oversized arrays have to
        // be noticed here already.
        const OslResult result = compiled(text);
        EXPECT_EQ(result.ok, message.empty()) << text.substr(0, 200) << result.messages;
        // An empty message is found in any text, so this line says nothing about the case that
        // must succeed; the check of ok above covers it.
        EXPECT_NE(result.messages.find(message), std::string::npos) << message << "\n"
                                                                    << result.messages.substr(0, 500);
        EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC) << text.substr(0, 200);
    }
}

// Pieces of sound scripts in a wrong order, cut and doubled: they end in a message or run.
TEST(OslRun, DamagedScriptsNeverCrash) {
    // The two scripts together touch structures, operators, arrays, macros, matrices, texts,
    // patterns, noise and splines, so that damage reaches many parts of the compiler. A new
    // feature is best added to one of them.
    const std::vector<std::string> sound = {
        "struct vec2 { float x, y; }; vec2 __operator__add__(vec2 a, vec2 b) { return vec2(a.x + b.x, a.y + b.y); } "
        "float "
        "f(float a[], output int n) { n += 1; return a[n]; } shader s(float size = 1 [[float min = 0]], string mode = "
        "\"x\", output color out = 0) { vec2 v2 = vec2(u, v) + vec2(1, 2); int n = 0; float list[3] = {1, 2, 3}; for "
        "(int i = "
        "0; i < 3; i++) out[i] = f(list, n) * noise(\"perlin\", P * i) + (i > 1 ? v2.x : size); if (mode == \"x\" && "
        "n) "
        "out = spline(\"linear\", u, list) + texture(mode, u, v, \"alpha\", list[1]); }",
        "#define A(x) x * 2\n#include \"lumora-oslintrin.h\"\nshader g(vector at = vector((1, 2, 3)), output _sdf out "
        "= "
        "_SDFDEF) { matrix m = matrix(1); m[1][2] = A(3); point q = transform(m, P); do { q -= at; } while (q.x > 0); "
        "string t = format(\"%d %s %f\", 1, \"a\", 2.5); int r[2]; if (regex_search(t, r, \"a+.(2|3)\")) q[0] += r[1]; "
        "out.dist = length(q) - strlen(t) - M_PI; }",
    };
    std::vector<std::vector<std::string>> pieces;
    for (const std::string& text : sound) {
        std::vector<std::string>& words = pieces.emplace_back();
        // The originals have to be sound, or the damage would prove little: every round might then
        // fail for the same reason.
        ASSERT_TRUE(compiled(text).ok) << compiled(text).messages;
        for (std::size_t i = 0; i < text.size();) {
            std::size_t end = i + 1;
            // A run of letters and digits stays one piece, while any other character, spaces and
            // underscores included, is a piece by itself: M_PI gives M, _ and PI. No character is
            // dropped, so joining the pieces gives the text back. The casts are needed because
            // isalnum is undefined for negative values of char.
            while (std::isalnum(static_cast<unsigned char>(text[i])) && end < text.size() &&
                   std::isalnum(static_cast<unsigned char>(text[end])))
                end++;
            words.push_back(text.substr(i, end - i));
            i = end;
        }
    }
    // Only the raw numbers of the generator are used, and the standard fixes these for a given
    // seed, so every platform builds the same damaged scripts.
    std::mt19937 random(1);
    int ran = 0;
    for (int round = 0; round < 2000; round++) {
        // A copy, so that the damage of one round does not reach the next and the pieces borrowed
        // below stay whole.
        std::vector<std::string> damaged = pieces[std::size_t(round % 2)];
        // One to four changes for each script: few enough that some still compile, and far too few
        // to use up all pieces, so the remainder by the size below never divides by zero.
        for (std::uint32_t left = 1 + random() % 4; left > 0; left--) {
            // Borrowed pieces come from either script, so a word of one can turn up in the other,
            // where it is unknown or means something else.
            const std::vector<std::string>& words = pieces[random() % 2];
            const std::size_t to = random() % damaged.size();
            switch (random() % 3) {
            case 0:
                damaged[to] = words[random() % words.size()];
                break;
            case 1:
                damaged.erase(damaged.begin() + std::ptrdiff_t(to));
                break;
            default:
                // Placed in front of the chosen piece. The word belongs to the untouched lists and
                // not to the one being changed, so it stays valid while the elements move.
                damaged.insert(damaged.begin() + std::ptrdiff_t(to), words[random() % words.size()]);
            }
        }
        std::string text;
        for (const std::string& word : damaged) text += word;
        const OslResult result = compiled(text);
        // A script that is refused must come with an error in the usual form; failing without a
        // word counts as a fault as much as a crash does.
        EXPECT_TRUE(result.ok || result.messages.find(": error: ") != std::string::npos) << text;
        if (!result.ok) continue;
        const Image image;
        Osl::Run run(*result.script->program, &image);
        run.put(Osl::kSurroundings, at({0.5F, 2, -3}));
        // Unlike in colorOf the answer is not checked, since a damaged loop may not end at this
        // point. What counts is that the call comes back.
        run.run(0);
        ran++;
    }
    // More than 100 of the 2000 rounds have to get as far as running. Without this the test could
    // pass on refusals alone and never reach the machine.
    EXPECT_GT(ran, 100);
}

} // namespace
