// Textures made of noise.
#include "platform/hostNoise.h"
#include "render/shading/noise.h"
#include "render/shading/textures/drawing.h"

namespace Lumora::Render {

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

Texture noiseTexture(Compiler& c, Node node) {
    enum { perlin, turbulence, circular, chips };
    const int type = integer(node, Pin::noiseType), octaves = integer(node, Pin::octaves);
    const float gain = number(node, Pin::omega), contrast = number(node, Pin::contrast);
    return over(c, node, [=](Vec3 p) {
        const float v = type == turbulence ? 2 * fractalNoise(p, octaves, 2, gain, true)
                        : type == circular ? cellNoise(p).x
                        : type == chips    ? cellNoise(p).y
                                           : 0.5F + fractalNoise(p, octaves, 2, gain);
        return saturate((v - 0.5F) * (1 + contrast) + 0.5F);
    });
}

Texture turbulence(Compiler& c, Node node) {
    return over(c, node,
                [octaves = integer(node, Pin::octaves), folded = flag(node, Pin::turbulence),
                 gain = c.on(node, Pin::omega), offset = c.on(node, Pin::offset)](Vec3 at, const Point& p) {
                    const float v = fractalNoise(at + Vec3{offset(p).x, 0, 0}, octaves, 2, gain(p).x, folded);
                    return saturate(folded ? 2 * v : 0.5F + v);
                });
}

// Veins that noise bends, the more the greater the variance.
Texture marble(Compiler& c, Node node) {
    return over(c, node,
                [octaves = integer(node, Pin::octaves), gain = c.on(node, Pin::omega), offset = c.on(node, Pin::offset),
                 variance = c.on(node, Pin::variance)](Vec3 at, const Point& p) {
                    const float bent = (2 + 4 * variance(p).x) * fractalNoise(at, octaves, 2, gain(p).x);
                    return 0.5F + 0.5F * std::sin(2 * kPi * (at.x + offset(p).x + bent));
                });
}

Texture ridged(Compiler& c, Node node) {
    return over(c, node,
                [octaves = integer(node, Pin::octaves), lacunarity = c.on(node, Pin::lacunarity),
                 offset = c.on(node, Pin::offset)](Vec3 at, const Point& p) {
                    return ridgedNoise(at + Vec3{offset(p).x, 0, 0}, octaves, lacunarity(p).x, 0.5F);
                });
}

// The engine leaves out some of the host's types, and puts one in front.
constexpr int hostType(int type) {
    return type < 0 ? 17 : type <= 16 ? type : type <= 23 ? type + 1 : type + 2;
}

Texture hostNoise(Compiler& c, Node node) {
    const auto seed = std::uint32_t(integer(node, Pin::seed));
    const Vec3 start = Vec3{toUnit(mixBits(seed, 1)), toUnit(mixBits(seed, 2)), toUnit(mixBits(seed, 3))} * 100;
    const patterns::HostNoise::Octaves octaves{number(node, Pin::octaves), number(node, Pin::lacunarity),
                                               number(node, Pin::gain)};
    return over(c, node,
                [=, noise = patterns::HostNoise(hostType(integer(node, Pin::noiseType))),
                 time = flag(node, Pin::animated) ? number(node, Pin::time) : 0](Vec3 at) {
                    const Vec3 p = at + start;
                    return noise.value({p.x, p.y, p.z}, octaves, time);
                });
}

// Three numbers that have nothing to do with each other.
Vec3 noises(Vec3 p, int octaves, float lacunarity, float gain, bool folded) {
    const auto one = [&](float shift) { return fractalNoise(p + Vec3{shift}, octaves, lacunarity, gain, folded); };
    return {one(0), one(31.4F), one(62.8F)};
}

Texture fractal(Compiler& c, Node node) {
    const int octaves = integer(node, Pin::octaves);
    const float lacunarity = number(node, Pin::lacunarity), gain = number(node, Pin::gain),
                distortion = number(node, Pin::distortion);
    const bool vector = integer(node, Pin::mode) == 1, folded = flag(node, Pin::turbulent);
    return over(c, node,
                [=, a = c.on(node, Pin::texture1), b = c.on(node, Pin::texture2),
                 time = Vec3{0, 0, number(node, Pin::time)}](Vec3 at, const Point& p) {
                    Vec3 place = at + time;
                    if (distortion != 0) place += distortion * noises(place, 2, 2, 0.5F, false);
                    const Vec3 n = vector ? noises(place, octaves, lacunarity, gain, folded)
                                          : Vec3{fractalNoise(place, octaves, lacunarity, gain, folded)};
                    return lerp(a(p), b(p), saturate(folded ? 2 * n : n + Vec3{0.5F}));
                });
}

// Each octave turns around by the flow, faster the finer it is, and is carried along by the coarser ones.
Texture flowing(Compiler& c, Node node) {
    const int octaves = std::clamp(integer(node, Pin::octaves), 1, 16);
    const float lacunarity = number(node, Pin::lacunarity), gain = number(node, Pin::gain),
                flow = 2 * kPi * number(node, Pin::flow), rate = number(node, Pin::flowRate),
                attenuation = number(node, Pin::attenuation);
    const bool steps = flag(node, Pin::stepNoise);
    return over(c, node,
                [=, a = c.on(node, Pin::texture1), b = c.on(node, Pin::texture2),
                 advection = number(node, Pin::advection)](Vec3 at, const Point& p) {
                    float sum = 0, all = 0, weight = 1, carried = 0.3F * advection, turn = flow;
                    for (int i = 0; i < octaves; ++i, at *= lacunarity, weight *= gain, turn *= rate) {
                        const Vec3 place = at + Vec3{std::cos(turn), std::sin(turn), float(i) * 17.3F};
                        const float n = noise(place);
                        sum += weight * (steps ? std::copysign(0.5F, n) : n);
                        all += weight;
                        // At right angles to the slope, as a liquid flows.
                        constexpr float kNear = 0.01F;
                        at += carried *
                              Vec3{noise(place + Vec3{0, kNear, 0}) - n, n - noise(place + Vec3{kNear, 0, 0}), 0} /
                              kNear;
                        carried *= attenuation;
                    }
                    return lerp(a(p), b(p), saturate(0.5F + (all != 0 ? sum / all : 0)));
                });
}

Texture randomMap(Compiler& c, Node node) {
    enum { perlin, unsignedPerlin, cell, hash };
    return unary(c.on(node, Pin::input),
                 [type = integer(node, Pin::noiseType), scale = float(integer(node, Pin::inputScale))](Vec3 v) {
                     const Vec3 at = v * scale;
                     if (type == cell) return Vec3{cellValue(at)};
                     if (type == hash) {
                         std::uint32_t bits = 0;
                         for (int i = 0; i < 3; ++i) bits = mixBits(bits, std::bit_cast<std::uint32_t>(at[i] + 0.F));
                         return Vec3{toUnit(bits)};
                     }
                     const float n = noise(at + Vec3{0.31F, 0.57F, 0.73F}); // whole numbers would all give 0
                     return Vec3{type == unsignedPerlin ? 0.5F + 0.5F * n : n};
                 });
}

constexpr Drawing kDrawings[] = {
    {NodeType::noiseTexture, noiseTexture},  {NodeType::turbulenceTexture, turbulence},
    {NodeType::marbleTexture, marble},       {NodeType::ridgedFractal, ridged},
    {NodeType::hostNoiseTexture, hostNoise}, {NodeType::fractalNoise, fractal},
    {NodeType::fractalFlowNoise, flowing},   {NodeType::randomMap, randomMap},
};

} // namespace

constinit const std::span<const Drawing> drawings::noises = kDrawings;

} // namespace Lumora::Render
