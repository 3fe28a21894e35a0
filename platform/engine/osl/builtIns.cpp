#include "osl/types.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace Lumora::Osl {
namespace {

// Results: i integer, f float, t text, c color, p point, v vector, n normal, m matrix, x closure, - nothing;
// = as the first argument, w the widest argument, ? what the place wants.
// clang-format off
constexpr BuiltIn kFunctions[] = {
    {"Dx", 1, 1, '=', false}, {"Dy", 1, 1, '=', false}, {"Dz", 1, 1, '=', false},
    {"abs", 1, 1, '=', false}, {"acos", 1, 1, '=', false}, {"area", 1, 1, 'f', false}, {"arraylength", 1, 1, 'i', false},
    {"asin", 1, 1, '=', false}, {"atan", 1, 2, '=', false}, {"atan2", 2, 2, '=', false}, {"backfacing", 0, 0, 'i', false},
    {"background", 0, -1, 'x', false}, {"blackbody", 1, 1, 'c', false}, {"bump", 1, -1, '-', true}, {"calculatenormal", 1, 1, 'v', false},
    {"cbrt", 1, 1, '=', false}, {"ceil", 1, 1, '=', false}, {"cellnoise", 1, 4, '?', false}, {"clamp", 3, 3, '=', false},
    {"concat", 1, -1, 't', false}, {"cos", 1, 1, '=', false}, {"cosh", 1, 1, '=', false}, {"cross", 2, 2, 'v', false},
    {"debug", 0, -1, 'x', false}, {"degrees", 1, 1, '=', false}, {"determinant", 1, 1, 'f', false}, {"dict_find", 2, 2, 'i', false},
    {"dict_next", 1, 1, 'i', false}, {"dict_value", 3, 3, 'i', true}, {"diffuse", 1, -1, 'x', false}, {"displace", 1, 2, '-', false},
    {"distance", 2, 3, 'f', false}, {"dot", 2, 2, 'f', false}, {"emission", 0, -1, 'x', false}, {"endswith", 2, 2, 'i', false},
    {"erf", 1, 1, 'f', false}, {"erfc", 1, 1, 'f', false}, {"error", 1, -1, '-', false}, {"exit", 0, 0, '-', false},
    {"exp", 1, 1, '=', false}, {"exp2", 1, 1, '=', false}, {"expm1", 1, 1, '=', false}, {"fabs", 1, 1, '=', false},
    {"faceforward", 2, 3, 'v', false}, {"filterwidth", 1, 1, '=', false}, {"floor", 1, 1, '=', false}, {"fmod", 2, 2, '=', false},
    {"format", 1, -1, 't', false}, {"fprintf", 2, -1, '-', false}, {"fresnel", 3, 7, '-', true}, {"getattribute", 2, 4, 'i', true},
    {"getchar", 2, 2, 'i', false}, {"getmatrix", 3, 3, 'i', true}, {"getmessage", 2, 3, 'i', true}, {"gettextureinfo", 3, 5, 'i', true},
    {"hash", 1, 4, 'i', false}, {"hashnoise", 1, 4, '?', false}, {"holdout", 0, -1, 'x', false}, {"hypot", 2, 3, 'f', false},
    {"inversesqrt", 1, 1, '=', false}, {"isconnected", 1, 1, 'i', false}, {"isconstant", 1, 1, 'i', false}, {"isfinite", 1, 1, 'i', false},
    {"isinf", 1, 1, 'i', false}, {"isnan", 1, 1, 'i', false}, {"length", 1, 1, 'f', false}, {"linearstep", 3, 3, 'w', false},
    {"log", 1, 2, '=', false}, {"log10", 1, 1, '=', false}, {"log2", 1, 1, '=', false}, {"logb", 1, 1, '=', false},
    {"luminance", 1, 1, 'f', false}, {"max", 2, 2, 'w', false}, {"microfacet", 1, -1, 'x', false}, {"min", 2, 2, 'w', false},
    {"mix", 3, 3, 'w', false}, {"mod", 2, 2, '=', false}, {"noise", 1, -1, '?', false}, {"normalize", 1, 1, '=', false},
    {"oren_nayar", 1, -1, 'x', false}, {"phong", 1, -1, 'x', false}, {"pnoise", 2, -1, '?', false}, {"pointcloud_get", 5, 5, 'i', true},
    {"pointcloud_search", 4, -1, 'i', true}, {"pointcloud_write", 2, -1, 'i', false}, {"pow", 2, 2, '=', false}, {"printf", 1, -1, '-', false},
    {"psnoise", 2, -1, '?', false}, {"radians", 1, 1, '=', false}, {"raytype", 1, 1, 'i', false}, {"reflect", 2, 2, 'v', false},
    {"reflection", 1, -1, 'x', false}, {"refract", 3, 3, 'v', false}, {"refraction", 1, -1, 'x', false}, {"regex_match", 2, 3, 'i', true},
    {"regex_search", 2, 3, 'i', true}, {"rotate", 3, 4, 'p', false}, {"round", 1, 1, '=', false}, {"select", 3, 3, 'w', false},
    {"setmessage", 2, 2, '-', false}, {"sign", 1, 1, '=', false}, {"sin", 1, 1, '=', false}, {"sincos", 3, 3, '-', true},
    {"sinh", 1, 1, '=', false}, {"smooth_linearstep", 4, 4, 'w', false}, {"smoothstep", 3, 3, 'w', false}, {"snoise", 1, -1, '?', false},
    {"spline", 3, -1, '?', false}, {"splineinverse", 3, -1, 'f', false}, {"split", 2, 4, 'i', true}, {"sqrt", 1, 1, '=', false},
    {"startswith", 2, 2, 'i', false}, {"step", 2, 2, 'w', false}, {"stof", 1, 1, 'f', false}, {"stoi", 1, 1, 'i', false},
    {"strlen", 1, 1, 'i', false}, {"substr", 2, 3, 't', false}, {"subsurface", 0, -1, 'x', false}, {"surfacearea", 0, 0, 'f', false},
    {"tan", 1, 1, '=', false}, {"tanh", 1, 1, '=', false}, {"texture", 3, -1, '?', true}, {"texture3d", 2, -1, '?', true},
    {"trace", 2, -1, 'i', false}, {"transform", 2, 3, '?', false}, {"transformc", 2, 3, 'c', false}, {"transformu", 2, 3, 'f', false},
    {"translucent", 1, -1, 'x', false}, {"transparent", 0, -1, 'x', false}, {"transpose", 1, 1, 'm', false}, {"trunc", 1, 1, '=', false},
    {"ward", 1, -1, 'x', false}, {"warning", 1, -1, '-', false}, {"wavelength_color", 1, 1, 'c', false}, {"environment", 2, -1, '?', true},
};
// clang-format on

} // namespace

std::string Type::name() const {
    static constexpr const char* names[] = {"unknown", "void",   "int",    "float",  "string",       "color",
                                            "point",   "vector", "normal", "matrix", "closure color"};
    std::string text = base == structure ? "struct " + fields->name : names[base];
    if (array >= 0) text += "[" + (array > 0 ? std::to_string(array) : "") + "]";
    return text;
}

Fit fit(const Type& from, const Type& to) {
    if (from.base == Type::unknown || to.base == Type::unknown) return Fit::converted;
    if (from == to) return Fit::exact;
    if (from.array >= 0 || to.array >= 0) {
        const bool lengths =
            from.array >= 0 && to.array >= 0 && (from.array == 0 || to.array == 0 || from.array >= to.array);
        return lengths && from.element() == to.element() ? Fit::converted : Fit::none;
    }
    const bool widens = from.isNumber() && (to.base == Type::real || to.isTriple() || to.base == Type::matrix);
    const bool empty = from.base == Type::integer && to.base == Type::closure; // 0 is the empty closure
    return widens || empty || (from.isTriple() && to.isTriple()) ? Fit::converted : Fit::none;
}

const BuiltIn* findBuiltIn(std::string_view name) {
    const auto found =
        std::find_if(std::begin(kFunctions), std::end(kFunctions), [&](const BuiltIn& f) { return f.name == name; });
    return found == std::end(kFunctions) ? nullptr : found;
}

Type resultOf(const BuiltIn& function, const std::vector<Type>& arguments) {
    switch (function.result) {
    case 'i':
        return {Type::integer};
    case 'f':
        return {Type::real};
    case 't':
        return {Type::text};
    case 'c':
        return {Type::color};
    case 'p':
        return {Type::point};
    case 'v':
        return {Type::vector};
    case 'n':
        return {Type::normal};
    case 'm':
        return {Type::matrix};
    case 'x':
        return {Type::closure};
    case '-':
        return {Type::nothing};
    case '=':
    case 'w': {
        const std::size_t count = function.result == '=' ? 1 : arguments.size();
        Type result{Type::real};
        for (std::size_t i = 0; i < count && i < arguments.size(); i++) {
            if (arguments[i].base == Type::unknown) return {};
            if (!result.isTriple() && arguments[i].base != Type::integer) result = arguments[i];
        }
        const bool whole = function.name == "abs" || function.name == "max" || function.name == "min" ||
                           function.name == "clamp" || function.name == "mod" || function.name == "select";
        const bool allWhole =
            std::all_of(arguments.begin(), arguments.end(), [](const Type& t) { return t.base == Type::integer; });
        return whole && allWhole ? Type{Type::integer} : result;
    }
    default:
        return {};
    }
}

const std::vector<GlobalVariable>& globalVariables() {
    using namespace std::numbers;
    static const std::vector<GlobalVariable> list = {
        {"P", {Type::point}, {}},
        {"I", {Type::vector}, {}},
        {"N", {Type::normal}, {}},
        {"Ng", {Type::normal}, {}},
        {"u", {Type::real}, {}},
        {"v", {Type::real}, {}},
        {"dPdu", {Type::vector}, {}},
        {"dPdv", {Type::vector}, {}},
        {"Ps", {Type::point}, {}},
        {"time", {Type::real}, {}},
        {"dtime", {Type::real}, {}},
        {"dPdtime", {Type::vector}, {}},
        {"Ci", {Type::closure}, {}},
        {"M_PI", {Type::real}, pi},
        {"M_PI_2", {Type::real}, pi / 2},
        {"M_PI_4", {Type::real}, pi / 4},
        {"M_2_PI", {Type::real}, 2 / pi},
        {"M_2PI", {Type::real}, 2 * pi},
        {"M_4PI", {Type::real}, 4 * pi},
        {"M_2_SQRTPI", {Type::real}, 2 * inv_sqrtpi},
        {"M_E", {Type::real}, e},
        {"M_LN2", {Type::real}, ln2},
        {"M_LN10", {Type::real}, ln10},
        {"M_LOG2E", {Type::real}, log2e},
        {"M_LOG10E", {Type::real}, log10e},
        {"M_SQRT2", {Type::real}, sqrt2},
        {"M_SQRT1_2", {Type::real}, 1 / sqrt2},
    };
    return list;
}

} // namespace Lumora::Osl
