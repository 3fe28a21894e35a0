/*
 * Turns plain C++ lambdas into steps of the machine and keeps them by name in one table that
 * builtIns() fills once and then hands out unchanged. A step reads its arguments from the run at
 * the places its Code names, calls the lambda and puts the result at the Code's target. The
 * signature of the lambda also gives the types that Generator compares when it picks an overload,
 * so a new function needs one add or addEach. Splines stand apart from the table: their knots are
 * a run of values of varying length, so splineStep and splineInverseStep give out their steps
 * directly.
 */
#include "osl/builtIns.h"

#include "osl/colors.h"
#include "render/colorMath.h"
#include "render/shading/material.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <functional>
#include <limits>

namespace Lumora::Osl {
namespace {

// ---- steps from functions

// An argument that takes a result.
template <class T>
struct Out {
    // Points into the words of the run. The copy goes through memcpy because a Word is not a T,
    // and a triple or matrix covers several of them.
    Word* at;
    void operator=(const T& value) const { std::memcpy(at, &value, sizeof value); }
};

// Says how a parameter of a lambda is fetched: a plain one is copied out of the run before the
// lambda starts.
template <class T>
struct Argument {
    static constexpr bool written = false;
    static T read(Run& run, int at) { return run.get<T>(at); }
    using Value = T;
};
// An output is given the place itself instead of its value, and `written` tells Generator that the
// argument must be assignable.
template <class T>
struct Argument<Out<T>> {
    static constexpr bool written = true;
    static Out<T> read(Run& run, int at) { return {run.at(at)}; }
    using Value = T;
};
// The run holds a Text, and the lambda sees the string behind it without a copy.
template <>
struct Argument<const std::string&> {
    static constexpr bool written = false;
    static const std::string& read(Run& run, int at) { return run.text(run.get<Text>(at)); }
    using Value = Text;
};

// A Vec3 is given as `color`, which for a BuiltIn stands for any triple. A void result falls
// through to `nothing`.
template <class T>
constexpr Type::Base baseOf() {
    if constexpr (std::is_same_v<T, std::int32_t>) return Type::integer;
    if constexpr (std::is_same_v<T, float>) return Type::real;
    if constexpr (std::is_same_v<T, Vec3>) return Type::color;
    if constexpr (std::is_same_v<T, Matrix>) return Type::matrix;
    if constexpr (std::is_same_v<T, Text> || std::is_same_v<T, std::string>) return Type::text;
    return Type::nothing;
}

// F: a function without a state of its own, so that a step calls nothing.
template <class F, class Signature = decltype(+F())>
struct Made;
// Takes the signature apart through the function pointer that +F() gives. A lambda with a capture
// has no such pointer and does not compile here.
template <class F, class R, class... A>
struct Made<F, R (*)(A...)> {
    template <std::size_t... I>
    static const Code* run(Run& run, const Code* code, std::index_sequence<I...>) {
        // A void lambda has delivered through its Out arguments, so nothing is put. A string is
        // first added to the run, and what goes to the target is what run.add gives for it.
        if constexpr (std::is_void_v<R>)
            F()(Argument<A>::read(run, code->from[I])...);
        else if constexpr (std::is_same_v<R, std::string>)
            run.put(code->to, run.add(F()(Argument<A>::read(run, code->from[I])...)));
        else
            run.put(code->to, F()(Argument<A>::read(run, code->from[I])...));
        // Built-ins do not jump: the machine goes on with the next Code.
        return code + 1;
    }
    static const Code* step(Run& r, const Code* code) { return run(r, code, std::index_sequence_for<A...>()); }
    static BuiltIn builtIn() {
        return {step, baseOf<R>(), false, {{baseOf<typename Argument<A>::Value>(), Argument<A>::written}...}};
    }
    static constexpr std::size_t arguments = sizeof...(A);
};

using Table = std::multimap<std::string_view, BuiltIn>;

// `triple` is for functions whose result does not take the type of their arguments, as the cross
// product of two colors is still a vector. Several entries may share a name; where two fit equally
// well, Generator::builtInFor keeps the one added first, so the order of the calls matters.
template <class F>
void add(Table& table, std::string_view name, F, Type::Base triple = Type::unknown) {
    BuiltIn made = Made<F>::builtIn();
    if (triple != Type::unknown) {
        made.result = triple;
        made.ofItsOwn = true;
    }
    table.emplace(name, std::move(made));
}

// For numbers, and for the three of a triple one by one.
template <class F>
void addEach(Table& t, std::string_view name, F f) {
    // The wrappers below call F() afresh instead of `f`, because capturing it would leave them
    // without a function pointer for Made.
    add(t, name, f);
    if constexpr (Made<F>::arguments == 1) {
        add(t, name, [](Vec3 a) { return Vec3{F()(a.x), F()(a.y), F()(a.z)}; });
    } else if constexpr (Made<F>::arguments == 2) {
        add(t, name, [](Vec3 a, Vec3 b) { return Vec3{F()(a.x, b.x), F()(a.y, b.y), F()(a.z, b.z)}; });
        // A number beside a triple serves all three parts, so color * 0.5 needs no conversion of
        // the number.
        add(t, name, [](Vec3 a, float b) { return Vec3{F()(a.x, b), F()(a.y, b), F()(a.z, b)}; });
        add(t, name, [](float a, Vec3 b) { return Vec3{F()(a, b.x), F()(a, b.y), F()(a, b.z)}; });
    } else {
        add(t, name, [](Vec3 a, Vec3 b, Vec3 c) {
            return Vec3{F()(a.x, b.x, c.x), F()(a.y, b.y, c.y), F()(a.z, b.z, c.z)};
        });
        // The one mixed form of three arguments has its number last, as in mix(color, color, 0.5).
        add(t, name, [](Vec3 a, Vec3 b, float c) {
            return Vec3{F()(a.x, b.x, c), F()(a.y, b.y, c), F()(a.z, b.z, c)};
        });
    }
}

// ---- arithmetic that has an answer for everything

using Int = std::int32_t;
// Stands in for infinity where a result would overflow, so that later arithmetic starts from a
// finite number.
constexpr float kMost = std::numeric_limits<float>::max();

// Keeps the low 32 bits: 2147483647 + 1, computed in 64 bits, becomes -2147483648. Signed overflow
// in 32 bits would be undefined in C++.
constexpr Int wrap(std::int64_t v) {
    return Int(std::uint32_t(std::uint64_t(v)));
}
// A zero divisor gives 0, even for 0 / 0, which would otherwise be NaN.
float divide(float a, float b) {
    return b == 0 ? 0 : a / b;
}
// A negative base with a fractional exponent is NaN and gives 0, as does 0 to a negative power.
// Overflow keeps its sign: -10 to the power 39 gives -kMost.
float power(float a, float b) {
    const float p = std::pow(a, b);
    return std::isfinite(p) ? p : std::isnan(p) || a == 0 ? 0 : std::copysign(kMost, p);
}
// Zero, negative numbers and NaN all fail the comparison and give -kMost.
float logarithm(float a) {
    return a > 0 ? std::log(a) : -kMost;
}
// The result takes the sign of the divisor: modulo(-1, 3) is -1 - 3 * -1 = 2, where std::fmod
// gives -1.
float modulo(float a, float b) {
    return b == 0 ? 0 : a - b * std::floor(a / b);
}
// Equal edges make a hard step instead of 0 / 0. Edges in falling order work too: from 1 to 0, x =
// 0.25 gives -0.75 / -1 = 0.75.
float linearStep(float a, float b, float x) {
    return a == b ? float(x >= a) : Render::saturate((x - a) / (b - a));
}
// Flat at both ends: t = 0.25 gives 0.0625 * 2.5 = 0.15625, and t = 0.5 stays 0.5.
float smooth(float a, float b, float x) {
    const float t = linearStep(a, b, x);
    return t * t * (3 - 2 * t);
}
float rootOf(float a) {
    return a > 0 ? std::sqrt(a) : 0;
}

void addOperators(Table& t) {
    add(t, "+", [](Int a, Int b) { return wrap(std::int64_t(a) + b); });
    add(t, "-", [](Int a, Int b) { return wrap(std::int64_t(a) - b); });
    add(t, "*", [](Int a, Int b) { return wrap(std::int64_t(a) * b); });
    // The 64 bits matter for division as well: -2147483648 / -1 does not fit 32 bits and may stop
    // the program, while here it wraps back to -2147483648. A zero divisor gives 0.
    add(t, "/", [](Int a, Int b) { return b ? wrap(std::int64_t(a) / b) : 0; });
    add(t, "%", [](Int a, Int b) { return b ? wrap(std::int64_t(a) % b) : 0; });
    addEach(t, "+", [](float a, float b) { return a + b; });
    addEach(t, "-", [](float a, float b) { return a - b; });
    addEach(t, "*", [](float a, float b) { return a * b; });
    addEach(t, "/", [](float a, float b) { return divide(a, b); });
    // Shares its name with subtraction; the number of arguments tells them apart.
    add(t, "-", [](Int a) { return wrap(-std::int64_t(a)); });
    addEach(t, "-", [](float a) { return -a; });

    add(t, "&", [](Int a, Int b) { return a & b; });
    add(t, "|", [](Int a, Int b) { return a | b; });
    add(t, "^", [](Int a, Int b) { return a ^ b; });
    // The count is held to 0 to 31, since C++ leaves a shift by the full width or by a negative
    // count undefined. A count of 33 shifts by 1.
    add(t, "<<", [](Int a, Int b) { return wrap(std::int64_t(a) << (b & 31)); });
    // The sign is kept: -8 >> 1 is -4.
    add(t, ">>", [](Int a, Int b) { return a >> (b & 31); });
    add(t, "~", [](Int a) { return ~a; });

    // The argument only carries the type T. Triples get equality but no order, and != is built
    // from == so that a type needs to supply no more than that.
    const auto compare = [&]<class T>(T) {
        add(t, "==", [](T a, T b) { return Int(a == b); });
        add(t, "!=", [](T a, T b) { return Int(!(a == b)); });
        if constexpr (!std::is_same_v<T, Vec3>) {
            add(t, "<", [](T a, T b) { return Int(a < b); });
            add(t, ">", [](T a, T b) { return Int(a > b); });
            add(t, "<=", [](T a, T b) { return Int(a <= b); });
            add(t, ">=", [](T a, T b) { return Int(a >= b); });
        }
    };
    compare(Int());
    compare(float());
    compare(Vec3());
    // The lambdas get the strings behind the Texts, so it is the contents that are compared.
    add(t, "==", [](const std::string& a, const std::string& b) { return Int(a == b); });
    add(t, "!=", [](const std::string& a, const std::string& b) { return Int(a != b); });
}

void addNumbers(Table& t) {
    addEach(t, "sin", [](float a) { return std::sin(a); });
    addEach(t, "cos", [](float a) { return std::cos(a); });
    addEach(t, "tan", [](float a) { return std::tan(a); });
    // Rounding can leave a cosine slightly above 1, for which asin and acos would give NaN.
    addEach(t, "asin", [](float a) { return std::asin(std::clamp(a, -1.F, 1.F)); });
    addEach(t, "acos", [](float a) { return std::acos(std::clamp(a, -1.F, 1.F)); });
    addEach(t, "atan", [](float a) { return std::atan(a); });
    addEach(t, "atan", [](float a, float b) { return std::atan2(a, b); });
    addEach(t, "atan2", [](float a, float b) { return std::atan2(a, b); });
    addEach(t, "sinh", [](float a) { return std::sinh(a); });
    addEach(t, "cosh", [](float a) { return std::cosh(a); });
    addEach(t, "tanh", [](float a) { return std::tanh(a); });
    // The angle is copied before either output is written, so a call may name the same variable
    // for both.
    add(t, "sincos", [](float a, Out<float> s, Out<float> c) {
        s = std::sin(a);
        c = std::cos(a);
    });
    add(t, "sincos", [](Vec3 a, Out<Vec3> s, Out<Vec3> c) {
        s = {std::sin(a.x), std::sin(a.y), std::sin(a.z)};
        c = {std::cos(a.x), std::cos(a.y), std::cos(a.z)};
    });
    addEach(t, "degrees", [](float a) { return a * 180 / Render::kPi; });
    addEach(t, "radians", [](float a) { return a * Render::kPi / 180; });

    addEach(t, "pow", [](float a, float b) { return power(a, b); });
    // From about 89 on, the exponential exceeds a float and becomes infinite, which kMost
    // replaces.
    addEach(t, "exp", [](float a) { return std::min(std::exp(a), kMost); });
    addEach(t, "exp2", [](float a) { return std::min(std::exp2(a), kMost); });
    addEach(t, "expm1", [](float a) { return std::min(std::expm1(a), kMost); });
    addEach(t, "log", [](float a) { return logarithm(a); });
    // A base of 1 has the logarithm 0, and divide turns that into 0.
    addEach(t, "log", [](float a, float base) { return divide(logarithm(a), logarithm(base)); });
    addEach(t, "log2", [](float a) { return a > 0 ? std::log2(a) : -kMost; });
    addEach(t, "log10", [](float a) { return a > 0 ? std::log10(a) : -kMost; });
    addEach(t, "logb", [](float a) { return a == 0 ? -kMost : std::logb(a); });
    addEach(t, "sqrt", [](float a) { return rootOf(a); });
    addEach(t, "inversesqrt", [](float a) { return a > 0 ? 1 / std::sqrt(a) : 0; });
    addEach(t, "cbrt", [](float a) { return std::cbrt(a); });
    add(t, "hypot", [](float a, float b) { return std::hypot(a, b); });
    add(t, "hypot", [](float a, float b, float c) { return std::hypot(a, b, c); });
    add(t, "erf", [](float a) { return std::erf(a); });
    add(t, "erfc", [](float a) { return std::erfc(a); });

    // -2147483648 has no positive counterpart in 32 bits and stays as it is. The integer form of
    // fabs keeps the result an integer.
    add(t, "abs", [](Int a) { return a < 0 ? wrap(-std::int64_t(a)) : a; });
    add(t, "fabs", [](Int a) { return a < 0 ? wrap(-std::int64_t(a)) : a; });
    addEach(t, "abs", [](float a) { return std::abs(a); });
    addEach(t, "fabs", [](float a) { return std::abs(a); });
    // Each comparison counts as 0 or 1, so the result is -1, 0 or 1, and 0 for NaN.
    addEach(t, "sign", [](float a) { return float((a > 0) - (a < 0)); });
    addEach(t, "floor", [](float a) { return std::floor(a); });
    addEach(t, "ceil", [](float a) { return std::ceil(a); });
    addEach(t, "round", [](float a) { return std::round(a); });
    addEach(t, "trunc", [](float a) { return std::trunc(a); });
    // Adding b and taking the rest again gives the sign of the divisor, as modulo does: -1 mod 3
    // is (-1 + 3) % 3 = 2.
    add(t, "mod", [](Int a, Int b) { return b ? wrap((std::int64_t(a) % b + b) % b) : 0; });
    addEach(t, "mod", [](float a, float b) { return modulo(a, b); });
    // Unlike mod, keeps the sign of the dividend: fmod(-1, 3) is -1.
    addEach(t, "fmod", [](float a, float b) { return b == 0 ? 0 : std::fmod(a, b); });
    add(t, "min", [](Int a, Int b) { return std::min(a, b); });
    add(t, "max", [](Int a, Int b) { return std::max(a, b); });
    // A NaN in b fails the comparison and leaves a, while a NaN in a is passed on. The same holds
    // for max.
    addEach(t, "min", [](float a, float b) { return b < a ? b : a; });
    addEach(t, "max", [](float a, float b) { return b > a ? b : a; });
    // std::clamp is undefined when the bounds are crossed; here the lower one wins: clamp(5, 3, 1)
    // gives max(3, min(5, 1)) = 3.
    add(t, "clamp", [](Int x, Int a, Int b) { return std::max(a, std::min(x, b)); });
    addEach(t, "clamp", [](float x, float a, float b) { return std::max(a, std::min(x, b)); });
    // x is not held to 0 to 1: mix(0, 10, 1.5) gives 15.
    addEach(t, "mix", [](float a, float b, float x) { return a * (1 - x) + b * x; });
    // An integer chooses between whole values. The form with a number or triple as its third
    // argument follows below, and a triple there chooses part by part.
    add(t, "select", [](float a, float b, Int second) { return second ? b : a; });
    add(t, "select", [](Vec3 a, Vec3 b, Int second) { return second ? b : a; });
    addEach(t, "select", [](float a, float b, float second) { return second != 0 ? b : a; });
    addEach(t, "step", [](float edge, float x) { return float(x >= edge); });
    // Takes no width, so it has the same hard edge as step.
    addEach(t, "aastep", [](float edge, float x) { return float(x >= edge); });
    addEach(t, "linearstep", [](float a, float b, float x) { return linearStep(a, b, x); });
    addEach(t, "smoothstep", [](float a, float b, float x) { return smooth(a, b, x); });
    add(t, "smooth_linearstep", [](float a, float b, float x, float width) {
        // A straight rise with rounded ends.
        const float w = std::max(width, 1e-6F), full = b - a;
        // Zero below -w and v above w, with a parabola between that meets both: at v = w it is 4w
        // * w / 4w = w. The lower limit of the width keeps 4w from being zero.
        const auto ramp = [&](float v) { return v <= -w ? 0 : v >= w ? v : (v + w) * (v + w) / (4 * w); };
        // Starting a second ramp at b cancels the first from there on. With a = 0, b = 1 and a
        // width of 0.1, x = 0 gives 0.1 * 0.1 / 0.4 = 0.025. Equal edges leave a hard step.
        return full == 0 ? float(x >= a) : Render::saturate((ramp(x - a) - ramp(x - b)) / full);
    });
    add(t, "isnan", [](float a) { return Int(std::isnan(a)); });
    add(t, "isinf", [](float a) { return Int(std::isinf(a)); });
    add(t, "isfinite", [](float a) { return Int(std::isfinite(a)); });
}

void addVectors(Table& t) {
    add(t, "dot", [](Vec3 a, Vec3 b) { return dot(a, b); });
    // The result is a vector even when the arguments are points, normals or colors.
    add(
        t, "cross", [](Vec3 a, Vec3 b) { return cross(a, b); }, Type::vector);
    add(t, "length", [](Vec3 a) { return length(a); });
    add(t, "distance", [](Vec3 a, Vec3 b) { return length(a - b); });
    add(t, "distance", [](Vec3 a, Vec3 b, Vec3 p) { // to a line between two points
        const Vec3 way = b - a;
        // Projects p onto the way from a to b. For a = (0, 0, 0), b = (10, 0, 0) and p = (5, 3, 0)
        // the share is 50 / 100, the nearest point (5, 0, 0) and the distance 3. If a and b
        // coincide, divide gives 0 and the distance is that to a.
        return length(a + way * Render::saturate(divide(dot(p - a, way), dot(way, way))) - p);
    });
    // A vector without length stays zero instead of becoming NaN.
    add(t, "normalize", [](Vec3 a) {
        const float l = length(a);
        return l > 0 ? a / l : Vec3{};
    });
    // Turns n against i. Without a reference, n itself decides.
    add(t, "faceforward", [](Vec3 n, Vec3 i) { return dot(i, n) > 0 ? -n : n; });
    add(t, "faceforward", [](Vec3 n, Vec3 i, Vec3 reference) { return dot(i, reference) > 0 ? -n : n; });
    add(
        t, "reflect", [](Vec3 i, Vec3 n) { return i - n * (2 * dot(n, i)); }, Type::vector);
    // Takes i and n as unit vectors. A negative k means total reflection, with no refracted ray,
    // and gives zero. Head-on, with i = -n, c is -1 and k is 1, and the result is -n for any eta:
    // the ray goes straight through.
    add(
        t, "refract",
        [](Vec3 i, Vec3 n, float eta) {
            const float c = dot(i, n), k = 1 - eta * eta * (1 - c * c);
            return k < 0 ? Vec3{} : i * eta - n * (eta * c + std::sqrt(k));
        },
        Type::vector);
    // Rotates about the line from a to b: `way` is p seen from a, the turn is made there by
    // Rodrigues' formula, and a is added again at the end.
    add(t, "rotate", [](Vec3 p, float angle, Vec3 a, Vec3 b) {
        const Vec3 axis = normalize(b - a), way = p - a;
        const float c = std::cos(angle), s = std::sin(angle);
        return a + way * c + cross(axis, way) * s + axis * (dot(axis, way) * (1 - c));
    });
    // Here the axis runs through the origin. A quarter turn of (1, 0, 0) about z leaves the cross
    // product alone, which is (0, 1, 0).
    add(t, "rotate", [](Vec3 p, float angle, Vec3 axis) {
        const Vec3 n = normalize(axis);
        const float c = std::cos(angle), s = std::sin(angle);
        return p * c + cross(n, p) * s + n * (dot(n, p) * (1 - c));
    });

    add(t, "*", [](Matrix a, Matrix b) { return times(a, b); });
    // A number beside a matrix acts as a scaling, here and in the comparisons below, so a matrix
    // equals 1 when it equals scaling(1).
    add(t, "*", [](Matrix a, float b) { return times(a, scaling(b)); });
    add(t, "*", [](float a, Matrix b) { return times(scaling(a), b); });
    add(t, "/", [](Matrix a, Matrix b) { return times(a, inverse(b)); });
    add(t, "/", [](float a, Matrix b) { return times(scaling(a), inverse(b)); });
    // Through divide, a zero divisor scales by 0.
    add(t, "/", [](Matrix a, float b) { return times(a, scaling(divide(1, b))); });
    add(t, "-", [](Matrix a) { return times(a, scaling(-1)); });
    add(t, "==", [](Matrix a, Matrix b) { return Int(a == b); });
    add(t, "!=", [](Matrix a, Matrix b) { return Int(!(a == b)); });
    add(t, "==", [](Matrix a, float b) { return Int(a == scaling(b)); });
    add(t, "!=", [](Matrix a, float b) { return Int(!(a == scaling(b))); });
    add(t, "determinant", [](Matrix a) { return determinant(a); });
    add(t, "transpose", [](Matrix a) {
        Matrix b;
        // i runs over all sixteen places, row i / 4 and column i % 4: i = 6 puts a.m[2][1] into
        // b.m[1][2].
        for (int i = 0; i < 16; i++) b.m[i / 4][i % 4] = a.m[i % 4][i / 4];
        return b;
    });
}

void addColors(Table& t) {
    add(t, "luminance", [](Vec3 a) { return Render::luminance(a); });
    add(
        t, "blackbody", [](float kelvin) { return Render::blackBody(kelvin); }, Type::color);
    add(
        t, "wavelength_color", [](float nanometres) { return spectral(nanometres); }, Type::color);
    // RGB is the meeting point, so each space needs just a way to it and a way from it.
    add(
        t, "transformc",
        [](const std::string& from, const std::string& to, Vec3 c) { return fromRgb(to, toRgb(from, c)); },
        Type::color);
    add(
        t, "transformc", [](const std::string& to, Vec3 c) { return fromRgb(to, c); }, Type::color);
}

// from_chars takes neither leading blanks nor a plus sign, so they are skipped first. It stops at
// the first character that does not fit, so "12px" gives 12. Text without a number, or with one
// out of range, leaves the 0.
template <class T>
T parsed(const std::string& text) {
    const std::size_t start = std::min(text.find_first_not_of(" \t\n+"), text.size());
    T value = 0;
    std::from_chars(text.data() + start, text.data() + text.size(), value);
    return value;
}
// A negative start counts from the end: part("hello", -3, 2) starts at 2 and gives "ll". Start and
// length are then held to the text, so substr cannot throw.
std::string part(const std::string& text, Int start, Int length) {
    const Int size = Int(text.size()), from = std::clamp(start < 0 ? start + size : start, 0, size);
    return text.substr(std::size_t(from), std::size_t(std::clamp(length, 0, size - from)));
}

// Works on the bytes of the values, so T must have no padding, and 1 and 1.0 give different
// results. Each byte passes through the multiplication of those before it, which makes the order
// count.
template <class T>
Int hashOf(const T* values, std::size_t count) {
    std::uint32_t h = 2166136261U;
    for (const char c : std::string_view(reinterpret_cast<const char*>(values), count * sizeof(T)))
        h = (h ^ static_cast<unsigned char>(c)) * 16777619U;
    // Folds the upper bits into the lower ones and clears the sign bit, so the result is never
    // negative.
    return Int((h ^ h >> 15) & 0x7fffffffU);
}

void addTexts(Table& t) {
    add(t, "concat", [](const std::string& a, const std::string& b) { return a + b; });
    add(t, "strlen", [](const std::string& a) { return Int(a.size()); });
    add(t, "startswith", [](const std::string& a, const std::string& b) { return Int(a.starts_with(b)); });
    add(t, "endswith", [](const std::string& a, const std::string& b) { return Int(a.ends_with(b)); });
    add(t, "substr", [](const std::string& a, Int start, Int length) { return part(a, start, length); });
    // The whole size serves as the length; part cuts it to what is left after the start.
    add(t, "substr", [](const std::string& a, Int start) { return part(a, start, Int(a.size())); });
    // Outside the text the answer is 0. The cast keeps bytes above 127 from turning negative.
    add(t, "getchar", [](const std::string& a, Int i) {
        return i >= 0 && i < Int(a.size()) ? Int(static_cast<unsigned char>(a[std::size_t(i)])) : 0;
    });
    add(t, "stoi", [](const std::string& a) { return parsed<Int>(a); });
    add(t, "stof", [](const std::string& a) { return parsed<float>(a); });
    add(t, "hash", [](const std::string& a) { return hashOf(a.data(), a.size()); });
    add(t, "hash", [](Int a) { return hashOf(&a, 1); });
    add(t, "hash", [](float a) { return hashOf(&a, 1); });
    // The temporary array lives until the end of the full expression, so its data is still there
    // while hashOf reads it.
    add(t, "hash", [](float a, float b) { return hashOf(std::array{a, b}.data(), 2); });
    add(t, "hash", [](Vec3 a) { return hashOf(&a, 1); });
    add(t, "hash", [](Vec3 a, float b) { return hashOf(std::array{a.x, a.y, a.z, b}.data(), 4); });
}

// ---- curves

enum Basis { catmullRom, bezier, bspline, hermite, linear, constant };
Basis basisOf(const std::string& name) {
    static const std::map<std::string_view, Basis> names{{"catmull-rom", catmullRom}, {"bezier", bezier},
                                                         {"bspline", bspline},        {"hermite", hermite},
                                                         {"linear", linear},          {"constant", constant}};
    // An unknown name is no error: the curve is then linear.
    const auto found = names.find(name);
    return found == names.end() ? linear : found->second;
}

// The weights of four knots that follow each other, at t from 0 to 1.
std::array<float, 4> weights(Basis basis, float t) {
    const float u = 1 - t, t2 = t * t, t3 = t2 * t;
    switch (basis) {
    case catmullRom:
        // Passes through the two middle knots: t = 0 gives 0, 1, 0, 0, and t = 0.5 gives -0.0625,
        // 0.5625, 0.5625, -0.0625.
        return {(-t3 + 2 * t2 - t) / 2, (3 * t3 - 5 * t2 + 2) / 2, (-3 * t3 + 4 * t2 + t) / 2, (t3 - t2) / 2};
    case bezier:
        return {u * u * u, 3 * t * u * u, 3 * t2 * u, t3};
    case bspline:
        // Smooths without passing through the knots: t = 0 gives 1/6, 4/6, 1/6, 0.
        return {u * u * u / 6, (3 * t3 - 6 * t2 + 4) / 6, (-3 * t3 + 3 * t2 + 3 * t + 1) / 6, t3 / 6};
    case hermite: // value, slope, value, slope
        return {2 * t3 - 3 * t2 + 1, t3 - 2 * t2 + t, -2 * t3 + 3 * t2, t3 - t2};
    case linear:
        // Only the middle two knots count, as with constant below, so the first and last knot of a
        // linear curve merely pad it.
        return {0, u, t, 0};
    default:
        return {0, 1, 0, 0};
    }
}

template <class T>
T curve(Run& run, int knots, int count, Basis basis, float x) {
    // How many knots one piece lies behind the one before it. Bezier pieces share their end knot:
    // 7 knots make (7 - 4) / 3 + 1 = 2 pieces.
    const int stride = basis == bezier ? 3 : basis == hermite ? 2 : 1;
    constexpr int words = sizeof(T) / sizeof(Word);
    // Too few knots for one piece: the first serves everywhere, and without any the result is
    // zero.
    if (count < 4) return count > 0 ? run.get<T>(knots) : T{};
    const int pieces = (count - 4) / stride + 1;
    const float at = Render::saturate(std::isfinite(x) ? x : 0) * float(pieces);
    // x = 1 lands on `pieces` itself, one past the last piece. Held back to that piece, it is read
    // at t = 1.
    const int piece = std::min(int(at), pieces - 1);
    const auto w = weights(basis, at - float(piece));
    T sum{};
    // `knots` is a place in words, so a knot of a triple lies `words` further than the one before.
    for (int i = 0; i < 4; i++) sum += run.get<T>(knots + (piece * stride + i) * words) * w[std::size_t(i)];
    return sum;
}

template <class T>
const Code* spline(Run& run, const Code* c) {
    const Basis basis = basisOf(run.text(run.get<Text>(c->from[2])));
    // The count is computed while the shader runs, so it is held to c->number before curve reads
    // any knots.
    run.put(c->to, curve<T>(run, c->from[1], std::clamp(run.get<Int>(c->from[3]), 0, c->number), basis,
                            run.get<float>(c->from[0])));
    return c + 1;
}

// Where a rising or falling curve has a value.
const Code* splineInverse(Run& run, const Code* c) {
    const Basis basis = basisOf(run.text(run.get<Text>(c->from[2])));
    const int count = std::clamp(run.get<Int>(c->from[3]), 0, c->number);
    const auto at = [&](float x) { return curve<float>(run, c->from[1], count, basis, x); };
    const float wanted = run.get<float>(c->from[0]);
    // The two ends alone decide the direction, so a curve that turns in between may give any of
    // its matches. A flat curve counts as rising.
    const bool rises = at(1) >= at(0);
    float low = 0, high = 1;
    // Halves the range 32 times. On a curve falling from 1 to 0 with 0.75 wanted, the middle value
    // 0.5 is too small, which moves `high` down to 0.5. A value the curve does not reach ends
    // close to 0 or 1.
    for (int i = 0; i < 32; i++) {
        const float middle = (low + high) / 2;
        ((at(middle) < wanted) == rises ? low : high) = middle;
    }
    run.put(c->to, (low + high) / 2);
    return c + 1;
}

} // namespace

// The type of the knots is settled when the shader is compiled, so the step need not test it.
Step splineStep(bool triple) {
    return triple ? spline<Vec3> : spline<float>;
}
Step splineInverseStep() {
    return splineInverse;
}

const std::multimap<std::string_view, BuiltIn>& builtIns() {
    // Built on the first call, which C++ makes once even with several threads. The table never
    // changes afterwards, so the pointers that Generator keeps to its entries stay valid, and the
    // keys view string literals that last as long as the program.
    static const Table table = [] {
        Table t;
        addOperators(t);
        addNumbers(t);
        addVectors(t);
        addColors(t);
        addTexts(t);
        return t;
    }();
    return table;
}

} // namespace Lumora::Osl
