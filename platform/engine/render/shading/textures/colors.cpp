// Colours, and corrections of them.
#include "render/colorMath.h"
#include "render/shading/textures/drawing.h"

namespace Lumora::Render {

Texture inSpace(const NodeState& node, Texture texture) {
    const Image::Curve curve = curveOf(integer(node, Pin::conversionColorSpace));
    if (curve == Image::Curve::none) return texture;
    return unary(std::move(texture), [=](Vec3 v) { return decoded(v, curve, 1); });
}

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

// Not without end: what is infinite would not get through scripts and mixes. Numbers below 0 stay, as in images.
Vec3 raised(Vec3 v, float exponent) {
    constexpr float kBrightest = 1e9F;
    return each(v, [=](float x) { return x > 0 ? std::min(std::pow(x, exponent), kBrightest) : x; });
}

// ---- color correction

struct Correction {
    bool invert = false;
    Vec3 brightness{1};
    float hue = 0 /* in half turns */, saturation = 1, gain = 1, exposure = 0, contrast = 0, gamma = 1;

    Vec3 operator()(const Vec3 original) const {
        Vec3 v = invert ? Vec3{1} - original : original;
        v = shiftHue(v * brightness, hue / 2);
        v = lerp(Vec3{luminance(v)}, v, saturation) * (gain * std::exp2(exposure));
        v = (v - Vec3{0.5F}) * (1 + contrast) + Vec3{0.5F};
        for (int i = 0; i < 3; ++i) v[i] = std::max(v[i], std::min(original[i], 0.F)); // none falls below 0
        return raised(v, 1 / std::max(0.01F, gamma));
    }
};

Texture corrected(Compiler& c, Node node) {
    const Correction correct{.invert = flag(node, Pin::invert),
                             .hue = number(node, Pin::hue),
                             .saturation = number(node, Pin::saturation),
                             .gain = number(node, Pin::gain),
                             .exposure = number(node, Pin::exposure),
                             .contrast = number(node, Pin::contrast),
                             .gamma = number(node, Pin::gamma)};
    return Texture::Function([=, input = c.on(node, Pin::texture), brightness = c.on(node, Pin::brightness),
                              mask = c.on(node, Pin::mask)](const Point& p) {
        const Vec3 original = input(p);
        Correction here = correct;
        here.brightness = brightness(p);
        return lerp(original, here(original), mask(p));
    });
}

// Every instance has its own correction, somewhere within the ranges.
Texture jittered(Compiler& c, Node node) {
    const auto range = [&](Pin pin) { return triple(node, pin); };
    return Texture::Function([invert = flag(node, Pin::invert), brightness = range(Pin::brightnessRange),
                              hue = range(Pin::hueRange), saturation = range(Pin::saturationRange),
                              gain = range(Pin::gainRange), exposure = range(Pin::exposureRange),
                              contrast = range(Pin::contrastRange), gamma = range(Pin::gammaRange),
                              seed = std::uint32_t(integer(node, Pin::seed)), input = c.on(node, Pin::texture),
                              mask = c.on(node, Pin::mask)](const Point& p) {
        std::uint32_t random = mixBits(seed, std::uint32_t(p.instanceId));
        const auto within = [&](Vec3 range) {
            random = mixBits(random, 1);
            return lerp(range.x, range.y, toUnit(random));
        };
        const Correction correct{invert,       Vec3{within(brightness)}, within(hue),      within(saturation),
                                 within(gain), within(exposure),         within(contrast), within(gamma)};
        const Vec3 original = input(p);
        return lerp(original, correct(original), mask(p));
    });
}

// ---- image adjustment: steps that are switched on one by one

// In turns; greys have none.
float hueOf(Vec3 v) {
    return std::atan2(1.7320508F * (v.y - v.z), 2 * v.x - v.y - v.z) / (2 * kPi);
}

// How much a colour is changed, by how near its hue is to the chosen one.
Texture affected(Compiler& c, Node node, const Texture& input) {
    if (!flag(node, Pin::hueRangeOn)) return 1.F;
    const float width = number(node, Pin::hueRangeWidth) / 360,
                soft = std::max(1e-4F, number(node, Pin::hueRangeSoftness) / 360);
    return binary(input, c.on(node, Pin::affectedHue), [=](Vec3 v, Vec3 chosen) {
        if (v.x == v.y && v.y == v.z) return Vec3{0};
        const float away = std::abs(std::remainder(hueOf(v) - hueOf(chosen), 1.F));
        return Vec3{1 - smoothStep(std::max(0.F, width - soft) / 2, (width + soft) / 2, away)};
    });
}

Texture channelsMapped(Node node, const Texture& texture) {
    if (!flag(node, Pin::channelMapping)) return texture;
    const int from[] = {integer(node, Pin::redMapping), integer(node, Pin::greenMapping),
                        integer(node, Pin::blueMapping)};
    return unary(texture, [=](Vec3 v) {
        const float light = luminance(v),
                    sources[] = {v.x, v.y, v.z, 1 - v.x, 1 - v.y, 1 - v.z, light, 1 - light, 0, 1};
        const auto source = [&](int i) { return sources[std::clamp(i, 0, int(std::size(sources)) - 1)]; };
        return Vec3{source(from[0]), source(from[1]), source(from[2])};
    });
}

Texture brightened(Node node, const Texture& texture) {
    if (!flag(node, Pin::brightnessAdjustment)) return texture;
    const bool invert = flag(node, Pin::invert);
    const float brightness = number(node, Pin::brightness), contrast = number(node, Pin::contrast),
                lift = number(node, Pin::lift), gamma = std::max(0.01F, number(node, Pin::gamma));
    return unary(texture, [=, pivot = Vec3{number(node, Pin::pivot)},
                           exponent = flag(node, Pin::inverseGamma) ? gamma : 1 / gamma](Vec3 v) {
        if (invert) v = Vec3{1} - v;
        v = (v * brightness - pivot) * contrast + pivot;
        v += (Vec3{1} - v) * lift; // the darks most
        return exponent == 1 ? v : raised(v, exponent);
    });
}

Texture colored(Compiler& c, Node node, const Texture& texture) {
    if (!flag(node, Pin::colorAdjustment)) return texture;
    return binary(texture, c.on(node, Pin::tintColor),
                  [hue = number(node, Pin::hueShift) / 360, saturation = number(node, Pin::saturation),
                   strength = number(node, Pin::tintStrength)](Vec3 v, Vec3 tint) {
                      v = shiftHue(v, hue);
                      const float light = luminance(v);
                      return lerp(lerp(Vec3{light}, v, saturation), tint * light, strength);
                  });
}

// Three colours in place of dark, middle and light.
Texture toned(Compiler& c, Node node, const Texture& texture) {
    if (!flag(node, Pin::outputTint)) return texture;
    return Texture::Function(
        [=, shadows = c.on(node, Pin::shadows), midtones = c.on(node, Pin::midtones),
         highlights = c.on(node, Pin::highlights),
         middle = std::clamp(number(node, Pin::midtoneLuminance), 0.001F, 0.999F)](const Point& p) {
            const float light = saturate(luminance(texture(p)));
            return light < middle ? lerp(shadows(p), midtones(p), light / middle)
                                  : lerp(midtones(p), highlights(p), (light - middle) / (1 - middle));
        });
}

Texture adjusted(Compiler& c, Node node) {
    const Texture input = c.on(node, Pin::input);
    if (flag(node, Pin::bypass)) return input;
    const Texture changed = toned(c, node, colored(c, node, brightened(node, channelsMapped(node, input)))),
                  share = affected(c, node, input);
    const bool clamp = flag(node, Pin::clamp);
    const float low = number(node, Pin::clampLow), high = number(node, Pin::clampHigh);
    return Texture::Function([=, strength = number(node, Pin::strength)](const Point& p) {
        const Vec3 original = input(p), v = lerp(original, changed(p), share(p) * strength);
        return clamp ? each(v, [&](float x) { return std::max(low, std::min(x, high)); }) : v;
    });
}

// ---- others

// What has the key's colour, lies outside of the frame or is masked becomes the fill colour.
Texture keyed(Compiler& c, Node node) {
    const float low = number(node, Pin::lowCutoff), high = std::max(low + 1e-4F, number(node, Pin::highCutoff)),
                gamma = std::max(0.01F, number(node, Pin::gamma));
    const Vec3 least{number(node, Pin::uCutoffLow), number(node, Pin::vCutoffLow), 0},
        most{number(node, Pin::uCutoffHigh), number(node, Pin::vCutoffHigh), 0};
    return Texture::Function([=, input = c.on(node, Pin::input), key = c.on(node, Pin::keyColor),
                              fill = c.on(node, Pin::fillColor), mask = c.on(node, Pin::mask),
                              uvw = c.projectionOf(node)](const Point& p) {
        const Vec3 v = input(p), at = uvw(p);
        const bool inFrame = at.x >= least.x && at.x <= most.x && at.y >= least.y && at.y <= most.y;
        const float away = length(raised(v, gamma) - raised(key(p), gamma));
        return lerp(fill(p), v, mask(p) * (inFrame ? smoothStep(low, high, away) : 0));
    });
}

Texture gaussian(Compiler& c, Node node) {
    const Texture colors = binary(c.on(node, Pin::wavelength), c.on(node, Pin::width), [](Vec3 at, Vec3 spread) {
        const Vec3 d = (Vec3{at.x} - Vec3{0.75F, 0.5F, 0.2F}) / (0.15F + spread.x);
        return each(d, [](float v) { return std::exp(-v * v); });
    });
    return binary(colors, c.on(node, Pin::power), [](Vec3 color, Vec3 power) { return color * power; });
}

constexpr Drawing kDrawings[] = {
    {NodeType::gaussianSpectrum, gaussian},
    {NodeType::colorCorrectionTexture, corrected},
    {NodeType::jitteredColorCorrection, jittered},
    {NodeType::imageAdjustment, adjusted},
    {NodeType::colorKey, keyed},
    {NodeType::colorSpaceConversion, [](Compiler& c, Node n) { return inSpace(n, c.on(n, Pin::texture)); }},
};

} // namespace

constinit const std::span<const Drawing> drawings::colors = kDrawings;

} // namespace Lumora::Render
