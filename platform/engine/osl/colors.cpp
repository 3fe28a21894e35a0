/*
 * Converts colours between linear RGB and the systems that shaders name, and finds the colour of
 * one wavelength. toRgb and fromRgb test the name in turn, and a name that none of the tests know,
 * such as "rgb", gives the colour back unchanged. The hue systems go through pureHue and hueOf,
 * the others through the matrices or the sRGB curve. No state is kept.
 */
#include "osl/colors.h"

#include "render/shading/image.h"

namespace Lumora::Osl {
namespace {

using Render::each;
using Render::maximum;

float minimum(Vec3 v) {
    return std::min({v.x, v.y, v.z});
}

// Kept by rows, so the product is one dot product a row.
struct Rows {
    Vec3 x, y, z;
    Vec3 operator*(Vec3 v) const { return {dot(x, v), dot(y, v), dot(z, v)}; }
};
constexpr Rows kToXyz{
    {0.4124564F, 0.3575761F, 0.1804375F}, {0.2126729F, 0.7151522F, 0.0721750F}, {0.0193339F, 0.1191920F, 0.9503041F}},
    kFromXyz{{3.2404542F, -1.5371385F, -0.4985314F},
             {-0.9692660F, 1.8760108F, 0.0415560F},
             {0.0556434F, -0.2040259F, 1.0572252F}},
    kToYiq{{0.299F, 0.587F, 0.114F}, {0.596F, -0.275F, -0.321F}, {0.212F, -0.523F, 0.311F}},
    kFromYiq{{1, 0.956F, 0.620F}, {1, -0.272F, -0.647F}, {1, -1.108F, 1.705F}};

// Turns from red over green and blue; the full colour has 0 and 1 in it.
Vec3 pureHue(float hue) {
    // Only the fraction counts: -0.25 becomes 0.75, so h is 4.5 and the colour (0.5, 0, 1).
    const float h = (hue - std::floor(hue)) * 6;
    return saturate(Vec3{std::abs(h - 3) - 1, 2 - std::abs(h - 2), 2 - std::abs(h - 4)});
}
float hueOf(Vec3 c) {
    const float high = maximum(c), width = high - minimum(c);
    // A grey has no hue; 0 avoids dividing by 0.
    if (width <= 0) return 0;
    // The highest channel picks the third of the circle: (0.5, 0, 1) gives 4 + 0.5, which is hue
    // 0.75.
    const float h = c.x == high ? (c.y - c.z) / width : c.y == high ? 2 + (c.z - c.x) / width : 4 + (c.x - c.y) / width;
    return h < 0 ? h / 6 + 1 : h / 6;
}

} // namespace

Vec3 toRgb(std::string_view system, Vec3 c) {
    if (system == "hsv") return (Vec3{1} + (pureHue(c.x) - Vec3{1}) * c.y) * c.z;
    // The spread is widest at lightness 0.5 and vanishes at 0 and 1, which are black and white at
    // any hue.
    if (system == "hsl") return Vec3{c.z} + (pureHue(c.x) - Vec3{0.5F}) * (c.y * (1 - std::abs(2 * c.z - 1)));
    if (system == "YIQ") return kFromYiq * c;
    if (system == "XYZ") return kFromXyz * c;
    // Scaling by Y / y turns the middle number into Y; y of 0 gives black instead of a division by
    // 0.
    if (system == "xyY") return c.y == 0 ? Vec3{} : kFromXyz * (Vec3{c.x, c.y, 1 - c.x - c.y} * (c.z / c.y));
    if (system == "sRGB") return each(c, Render::sRgbToLinear);
    return c;
}

Vec3 fromRgb(std::string_view system, Vec3 c) {
    const float high = maximum(c), low = minimum(c), width = high - low;
    if (system == "hsv") return {hueOf(c), high > 0 ? width / high : 0, high};
    if (system == "hsl") {
        // The widest spread possible at this lightness: (1, 0.5, 0.5) has 0.5, so its saturation
        // is 1.
        const float around = 1 - std::abs(high + low - 1);
        return {hueOf(c), around > 0 ? width / around : 0, (high + low) / 2};
    }
    if (system == "YIQ") return kToYiq * c;
    if (system == "XYZ") return kToXyz * c;
    if (system == "xyY") {
        const Vec3 all = kToXyz * c;
        const float sum = all.x + all.y + all.z;
        return sum == 0 ? Vec3{} : Vec3{all.x / sum, all.y / sum, all.y};
    }
    if (system == "sRGB") return each(c, Render::linearToSRgb);
    return c;
}

// Bell curves that follow what the eye's cells take in.
Vec3 spectral(float nanometres) {
    // Each side has its own width; both halves meet at 1 in the middle.
    const auto bell = [&](float middle, float left, float right) {
        const float t = (nanometres - middle) / (nanometres < middle ? left : right);
        return std::exp(-0.5F * t * t);
    };
    const Vec3 xyz{1.056F * bell(599.8F, 37.9F, 31) + 0.362F * bell(442, 16, 26.7F) -
                       0.065F * bell(501.1F, 20.4F, 26.2F),
                   0.821F * bell(568.8F, 46.9F, 40.5F) + 0.286F * bell(530.9F, 16.3F, 31.1F),
                   1.217F * bell(437, 11.8F, 36) + 0.681F * bell(459, 26, 13.8F)};
    // Pure spectral light lies outside what RGB can show, so negative channels are cut to 0.
    return each(kFromXyz * xyz, [](float v) { return std::max(0.F, v); });
}

} // namespace Lumora::Osl
