#include "render/colorMath.h"

#include "render/sampling.h"

namespace Lumora::Render {

namespace {

float divided(float a, float b) {
    return b != 0 ? a / b : 0;
}

// How a layer changes what lies below it, `a`, by its own colour, `b`.
float burned(float a, float b) {
    return a >= 1 ? 1 : b > 0 ? 1 - std::min(1.F, (1 - a) / b) : 0;
}
float dodged(float a, float b) {
    return a <= 0 ? 0 : b < 1 ? std::min(1.F, a / (1 - b)) : 1;
}
float reflected(float a, float b) {
    return b < 1 ? std::min(1.F, a * a / (1 - b)) : 1;
}
float crossed(float a, float b) { // multiplied where b is dark, screened where it is bright
    return b < 0.5F ? 2 * a * b : 1 - 2 * (1 - a) * (1 - b);
}

// Of each channel for itself.
float blended(int mode, float a, float b) {
    switch (mode) {
    case 0: // add
        return a + b;
    case 1: // average
        return (a + b) / 2;
    case 2: // color burn
        return burned(a, b);
    case 3: // color dodge
        return dodged(a, b);
    case 4: // darken
        return std::min(a, b);
    case 5: // difference
        return std::abs(a - b);
    case 6: // exclude
        return a + b - 2 * a * b;
    case 7: // glow
        return reflected(b, a);
    case 8: // hard light
        return crossed(a, b);
    case 9: // hard mix
        return a + b < 1 ? 0 : 1;
    case 10: // lighten
        return std::max(a, b);
    case 11: // linear burn
        return std::max(0.F, a + b - 1);
    case 12: // linear dodge
        return std::min(1.F, a + b);
    case 13: // linear light
        return saturate(a + 2 * b - 1);
    case 14: // multiply
        return a * b;
    case 15: // negate
        return 1 - std::abs(1 - a - b);
    case 17: // overlay
        return crossed(b, a);
    case 18: // phoenix
        return 1 - std::abs(a - b);
    case 19: // pin light
        return b < 0.5F ? std::min(a, 2 * b) : std::max(a, 2 * b - 1);
    case 20: // reflect
        return reflected(a, b);
    case 21: // screen
        return 1 - (1 - a) * (1 - b);
    case 22: // soft light
        return (1 - 2 * b) * a * a + 2 * b * a;
    case 23: // subtract
        return std::max(0.F, a - b);
    case 24: // vivid light
        return b < 0.5F ? burned(a, 2 * b) : dodged(a, 2 * b - 1);
    case 25: // geometric
        return std::sqrt(std::max(0.F, a * b));
    case 26: // hypotenuse
        return std::hypot(a, b);
    case 27: // spotlight
        return 2 * a * b;
    case 28: // spotlight blend
        return a + a * b;
    case 29: // inverse subtract
        return std::max(0.F, b - a);
    case 30: // divide
        return divided(a, b);
    case 31: // inverse divide
        return divided(b, a);
    case 45: // freeze
        return b > 0 ? 1 - std::min(1.F, (1 - a) * (1 - a) / b) : 0;
    case 52: // ratio
        return a == b ? 1 : divided(std::min(a, b), std::max(a, b));
    default: // normal, and what is not known
        return b;
    }
}

float minimum(Vec3 v) {
    return std::min({v.x, v.y, v.z});
}
float range(Vec3 v) {
    return maximum(v) - minimum(v);
}

// The colour with another luminance. Where a channel would leave the range, the colour pales.
Vec3 relit(Vec3 v, float light) {
    v += Vec3{light - luminance(v)};
    if (const float least = minimum(v); least < 0) v = Vec3{light} + (v - Vec3{light}) * (light / (light - least));
    if (const float most = maximum(v); most > 1 && light < 1)
        v = Vec3{light} + (v - Vec3{light}) * ((1 - light) / (most - light));
    return v;
}

// With another distance between its channels, from black on.
Vec3 stretched(Vec3 v, float saturation) {
    const float width = range(v);
    return width > 0 ? (v - Vec3{minimum(v)}) * (saturation / width) : Vec3{};
}

// Maps of normals on top of each other: the upper one's bumps stand on the lower one's slopes.
Vec3 reoriented(Vec3 a, Vec3 b) {
    const Vec3 ground = a * 2 - Vec3{1, 1, 0}, bump = Vec3{1, 1, -1} - b * Vec3{2, 2, -2};
    return normalize(ground * dot(ground, bump) - bump * ground.z) * 0.5F + Vec3{0.5F};
}

} // namespace

Vec3 blend(int mode, Vec3 below, Vec3 above) {
    const float light = luminance(below);
    const auto sum = [](Vec3 v) { return v.x + v.y + v.z; };
    switch (mode) {
    case 32: // hue
        return relit(stretched(above, range(below)), light);
    case 33: // saturation
        return relit(stretched(below, range(above)), light);
    case 34: // color
        return relit(above, light);
    case 35: // luminosity
        return relit(below, luminance(above));
    case 36: // darker color
        return sum(above) < sum(below) ? above : below;
    case 37: // lighter color
        return sum(above) > sum(below) ? above : below;
    case 38: // darker luminance
        return luminance(above) < light ? above : below;
    case 39: // lighter luminance
        return luminance(above) > light ? above : below;
    case 40: // value
        return maximum(below) > 0 ? below * (maximum(above) / maximum(below)) : Vec3{maximum(above)};
    case 41: // chromaticity
        return luminance(above) > 0 ? above * (light / luminance(above)) : Vec3{light};
    case 42: // red
        return {above.x, below.y, below.z};
    case 43: // green
        return {below.x, above.y, below.z};
    case 44: // blue
        return {below.x, below.y, above.z};
    case 51: // reoriented normal
        return reoriented(below, above);
    default:
        break;
    }
    return {blended(mode, below.x, above.x), blended(mode, below.y, above.y), blended(mode, below.z, above.z)};
}

Vec3 binaryMath(int operation, Vec3 a, Vec3 b) {
    if (operation == 2) return cross(a, b);
    if (operation == 4) return Vec3{dot(a, b)};
    const auto f = [operation](float x, float y) {
        switch (operation) {
        case 1:
            return std::atan2(x, y);
        case 3:
            return divided(x, y);
        case 5:
            return y != 0 ? std::fmod(x, y) : 0;
        case 6:
            return x > 0 && y > 0 && y != 1 ? std::log(x) / std::log(y) : 0;
        case 7:
            return std::max(x, y);
        case 8:
            return std::min(x, y);
        case 9:
            return y != 0 ? x - y * std::floor(x / y) : 0;
        case 10:
            return x * y;
        case 11:
            return std::pow(x, y);
        case 12:
            return x - y;
        default:
            return x + y;
        }
    };
    const Vec3 result{f(a.x, b.x), f(a.y, b.y), f(a.z, b.z)};
    return finite(result) ? result : Vec3{};
}

Vec3 unaryMath(int operation, Vec3 a) {
    using F = float (*)(float);
    static constexpr F kOperations[] = {
        [](float x) { return std::abs(x); },
        [](float x) { return std::acos(x); },
        [](float x) { return std::asin(x); },
        [](float x) { return std::atan(x); },
        [](float x) { return std::ceil(x); },
        [](float x) { return std::cos(x); },
        [](float x) { return std::cosh(x); },
        [](float x) { return x * 180 / kPi; },
        [](float x) { return std::exp(x); },
        [](float x) { return std::exp2(x); },
        [](float x) { return std::expm1(x); },
        [](float x) { return std::floor(x); },
        [](float x) { return x - std::floor(x); },
        [](float x) { return 1 / std::sqrt(x); },
        [](float x) { return 1 - x; },
        [](float x) { return std::log(x); },
        [](float x) { return std::log2(x); },
        [](float x) { return std::log10(x); },
        [](float x) { return std::logb(x); },
        [](float x) { return -x; },
        [](float x) { return x * kPi / 180; },
        [](float x) { return 1 / x; },
        [](float x) { return std::round(x); },
        [](float x) { return float((x > 0) - (x < 0)); },
        [](float x) { return std::sin(x); },
        [](float x) { return std::sinh(x); },
        [](float x) { return std::sqrt(x); },
        [](float x) { return std::tan(x); },
        [](float x) { return std::tanh(x); },
        [](float x) { return std::trunc(x); },
    };
    const Vec3 result = operation >= 0 && operation < int(std::size(kOperations)) ? each(a, kOperations[operation]) : a;
    return finite(result) ? result : Vec3{};
}

// A turn around the grey axis.
Vec3 shiftHue(Vec3 color, float turns) {
    if (turns == 0) return color;
    const Vec3 grey = normalize(Vec3{1});
    const float c = std::cos(2 * kPi * turns), s = std::sin(2 * kPi * turns);
    return color * c + cross(grey, color) * s + grey * (dot(grey, color) * (1 - c));
}

Vec3 randomColor(std::uint32_t seed) {
    return {toUnit(mixBits(seed, 1)), toUnit(mixBits(seed, 2)), toUnit(mixBits(seed, 3))};
}

float eased(int interpolation, float share) {
    enum { constant = 1, linear, smooth };
    if (interpolation <= constant) return share < 1 ? 0 : 1;
    return interpolation == smooth ? smoothStep(0, 1, share) : share;
}

Vec3 spectralColor(float wavelength) {
    const auto near = [&](float middle) { return std::max(0.F, 1 - std::abs(wavelength - middle) / 0.1F) * 3; };
    return {near(0.6F), near(0.55F), near(0.5F)};
}

float dispersedIndex(float ior, float dispersion, float wavelength) {
    constexpr float kYellow = 0.589F; // for which the index is given
    return std::max(1.0001F, ior + dispersion * (1 / (wavelength * wavelength) - 1 / (kYellow * kYellow)));
}

// Planck's law at one wavelength for each primary, beside daylight.
static Vec3 heatLight(float kelvin) {
    constexpr float kDaylight = 6500;
    kelvin = std::clamp(kelvin, 500.F, 40000.F);
    return each(Vec3{0.61F, 0.55F, 0.465F}, [&](float micrometres) {
        const auto exponent = [&](float temperature) { return std::expm1(14387.8F / (micrometres * temperature)); };
        return exponent(kDaylight) / exponent(kelvin);
    });
}

Vec3 blackBody(float kelvin) {
    const Vec3 c = heatLight(kelvin);
    return c / std::max(1e-30F, luminance(c));
}

float heatBrightness(float kelvin) {
    constexpr float kSun = 5772;
    return luminance(heatLight(kelvin)) / luminance(heatLight(kSun));
}

} // namespace Lumora::Render
