/*
 * Keeps pieces of shader source as text in two constant tables, one for headers and one for
 * functions, and hands them out by exact name. Both public lookups share one search, which returns
 * a pointer to a string literal, so the text lives as long as the program and nobody frees it.
 * Nothing here changes at run time, so calls need no order.
 */
#include "osl/library.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Lumora::Osl {
namespace {

using Text = std::pair<std::string_view, const char*>;

// An empty text keeps a header known: asking for oslutil.h succeeds and adds nothing, where a
// missing row would give null. The matrix33 functions hand on the plain matrix in `m`, so they
// reach the forms for that type and not themselves.
constexpr Text kHeaders[] = {
    {"lumora-oslintrin.h", "struct _sdf { float dist; };\n#define _SDFDEF { 1e30 }\n"},
    {"stdosl.h", ""}, // what it defines is built in
    {"oslutil.h", ""},
    // Operators and functions of single numbers go through the fields of a structure one by one.
    {"vector2.h", R"(
struct vector2 { float x, y; };
float dot(vector2 a, vector2 b) { return a.x * b.x + a.y * b.y; }
float length(vector2 a) { return hypot(a.x, a.y); }
float distance(vector2 a, vector2 b) { return length(a - b); }
vector2 normalize(vector2 a) { return a / length(a); }
)"},
    {"vector4.h", R"(
struct vector4 { float x, y, z, w; };
float dot(vector4 a, vector4 b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
float length(vector4 a) { return sqrt(dot(a, a)); }
float distance(vector4 a, vector4 b) { return length(a - b); }
vector4 normalize(vector4 a) { return a / length(a); }
)"},
    {"matrix33.h", R"(
struct matrix33 { matrix m; };
vector transform(matrix33 a, vector b) { return transform(a.m, b); }
float determinant(matrix33 a) { return determinant(a.m); }
)"},
    {"color2.h", "struct color2 { float r, a; };\n"},
    {"color4.h", "struct color4 { color rgb; float a; };\n"},
};

// A lookup returns one row, so all forms of a function must stand in it. In fresnel, k <= 0 lets
// nothing pass and `mirrored` stays 1; c = 1 and eta = 0.5 give k = 1, a = -1/3, b = 1/3, thus 1/9
// mirrored and 8/9 passed. In transformu the names stand in pairs, so i / 2 finds their size: 5
// from cm to mm becomes 5 / 0.001 * 0.01 = 50. An unknown unit counts as metres.
constexpr Text kFunctions[] = {
    {"fresnel", R"(
void fresnel(vector way, normal n, float eta, output float mirrored, output float passed, output vector back,
             output vector through) {
    vector i = normalize(way);
    float c = abs(dot(i, n)), k = 1 - eta * eta * (1 - c * c);
    back = reflect(i, n);
    through = refract(i, n, eta);
    mirrored = 1;
    if (k > 0) {
        float t = sqrt(k), a = (eta * c - t) / (eta * c + t), b = (c - eta * t) / (c + eta * t);
        mirrored = (a * a + b * b) / 2;
    }
    passed = 1 - mirrored;
}
void fresnel(vector way, normal n, float eta, output float mirrored, output float passed) {
    vector back, through;
    fresnel(way, n, eta, mirrored, passed, back, through);
})"},
    {"displace", R"(
void displace(vector way) { P += way; }
void displace(float way) { P += way * normalize(N); }
void displace(string space, vector way) { displace(way); }
void displace(string space, float way) { displace(way); })"},
    {"bump", R"(
void bump(vector way) {}
void bump(string space, vector way) {})"},
    {"calculatenormal", R"(
vector calculatenormal(point p) {
    vector n = cross(Dx(p), Dy(p));
    if (n == vector(0)) return N;
    return dot(n, N) < 0 ? -normalize(n) : normalize(n);
})"},
    {"aastep", R"(
float aastep(float edge, float x, float wide) { return linearstep(edge - abs(wide) / 2, edge + abs(wide) / 2, x); }
float aastep(float edge, float x, float wide, float high) { return aastep(edge, x, abs(wide) + abs(high)); }
float aastep(string shape, float edge, float x) { return aastep(edge, x); }
float aastep(string shape, float edge, float x, float wide) { return aastep(edge, x, wide); }
float aastep(string shape, float edge, float x, float wide, float high) { return aastep(edge, x, wide, high); })"},
    {"area", "float area(point p) { return length(cross(Dx(p), Dy(p))); }"},
    {"transformu", R"(
float transformu(string from, string to, float x) {
    string names[14] = {"m", "meters", "mm", "millimeters", "cm", "centimeters", "km", "kilometers",
                        "in", "inches", "ft", "feet", "mi", "miles"};
    float metres[7] = {1, 0.001, 0.01, 1000, 0.0254, 0.3048, 1609.344};
    float size = x;
    for (int i = 0; i < 14; i++) {
        if (from == names[i]) size *= metres[i / 2];
        if (to == names[i]) size /= metres[i / 2];
    }
    return size;
}
float transformu(string to, float x) { return transformu("m", to, x); })"},
};

template <std::size_t N>
const char* find(const Text (&texts)[N], std::string_view name) {
    // Compares characters, with case, from the front; of two rows with the same name the first
    // would win.
    const auto found = std::ranges::find(texts, name, &Text::first);
    return found == std::end(texts) ? nullptr : found->second;
}

} // namespace

const char* headerText(std::string_view name) {
    return find(kHeaders, name);
}
const char* functionText(std::string_view name) {
    return find(kFunctions, name);
}

} // namespace Lumora::Osl
