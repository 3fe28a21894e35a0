// Moving pictures that are calculated: fire, smoke, tunnels, fractals.
#include "render/shading/textures/cells.h"

namespace Lumora::Render {

namespace {

// Each gives a colour for a place, from -1 to 1 around the middle, and a time in seconds.

constexpr Vec3 kWarm{1, 0.4F, 0.1F};

Vec3 hue(float turns) {
    return saturate(shiftHue(kWarm, turns));
}
// From black over red and yellow to white.
Vec3 heat(float v) {
    return saturate(Vec3{3 * v, 3 * v - 1, 3 * v - 2});
}
float clouds(Vec2 p, float time, int octaves = 5) { // 0 to 1
    return saturate(0.5F + 1.2F * fractalNoise({p.x, p.y, time}, octaves, 2, 0.5F));
}
float smoke(Vec2 p, float time) { // thin threads
    return saturate(3 * fractalNoise({p.x, p.y, time}, 5, 2, 0.5F, true));
}
float away(Vec2 p) {
    return std::hypot(p.x, p.y);
}
float turnOf(Vec2 p) {
    return std::atan2(p.y, p.x) / (2 * kPi);
}
float glow(float distance, float size) {
    return size / (size + distance * distance);
}

Vec3 combustibleVoronoi(Vec2 p, float t) {
    const Tile tile = voronoi({4 * p.x, 4 * p.y - t}, 0.2F * t);
    return heat(saturate(1.1F - 2.5F * tile.edge) * clouds({3 * p.x, 3 * p.y - t}, t));
}

Vec3 juliaSet(Vec2 p, float t) {
    return escape({1.5F * p.x, 1.5F * p.y}, std::polar(0.7885F, 2 + 0.3F * t));
}
Vec3 burningShip(Vec2 p, float t) {
    std::complex<float> z, step{1.6F * p.x - 0.4F, -1.6F * p.y - 0.5F};
    for (int i = 0; i < 40; ++i) {
        z = std::complex<float>(std::abs(z.real()), std::abs(z.imag()));
        z = z * z + step;
        if (std::norm(z) > 16) return heat(fraction(float(i) / 40 + 0.1F * t));
    }
    return {};
}
// A plane that is folded into its corner again and again; lines run where it was folded.
Vec3 foldedPlane(Vec2 p, float t) {
    float nearest = 8, scale = 1;
    for (int i = 0; i < 6; ++i) {
        p = turned({std::abs(p.x) - 0.45F, std::abs(p.y) - 0.3F}, 0.6F + 0.1F * t);
        p = {1.5F * p.x, 1.5F * p.y};
        scale *= 1.5F;
        nearest = std::min(nearest, std::abs(p.x) / scale);
    }
    return hue(0.5F + 0.2F * away(p)) * glow(nearest, 0.0002F);
}

Vec3 kaleidoscope(Vec2 p, float t) {
    constexpr float kSides = 8;
    const float angle = std::abs(fraction(turnOf(p) * kSides) - 0.5F) / kSides * 2 * kPi, r = away(p);
    const Vec2 q{4 * r * std::cos(angle) + t, 4 * r * std::sin(angle)};
    return colorOf(voronoi(q).cell) * (0.4F + 0.6F * clouds(q, t));
}

Vec3 neonStripes(Vec2 p, float t) {
    Vec3 sum;
    for (int i = 0; i < 5; ++i) {
        const float line = 0.4F * float(i - 2) + 0.15F * std::sin(3 * p.x + t + float(i));
        sum += hue(float(i) / 5) * glow(p.y - line, 0.0006F);
    }
    return sum;
}

// Colours that were stirred.
Vec3 stirred(Vec2 p, float t, int times) {
    for (int i = 1; i < times; ++i)
        p = {p.x + 0.6F / float(i) * std::sin(float(i) * 2 * p.y + t) + 0.3F,
             p.y + 0.6F / float(i) * std::sin(float(i) * 2 * p.x + t) + 0.3F};
    return {0.5F + 0.5F * std::sin(3 * p.x), 0.5F + 0.5F * std::sin(3 * p.y), std::abs(std::sin(p.x + p.y))};
}
Vec3 paint(Vec2 p, float t) {
    return stirred({1.5F * p.x, 1.5F * p.y}, t, 6);
}
// The same through many layers of fog.
Vec3 deepPaint(Vec2 p, float t) {
    constexpr int kLayers = 8;
    Vec3 sum;
    for (int i = 0; i < kLayers; ++i) {
        const float depth = 1 + 0.3F * float(i);
        const float fog = std::pow(clouds({3 * p.x * depth, 3 * p.y * depth}, t + depth, 3), 4.F);
        sum += stirred({p.x * depth, p.y * depth}, t + depth, 3) * fog;
    }
    return saturate(sum * (2.F / kLayers));
}

Vec3 particles(Vec2 p, float t) {
    Vec3 sum;
    for (int i = 0; i < 40; ++i) {
        const Vec2 id{float(i), 3};
        const float age = fraction(0.2F * t + randomOf(id)), turn = 2 * kPi * randomOf(id, 1);
        const Vec2 way{p.x - age * std::cos(turn), p.y - age * std::sin(turn)};
        sum += colorOf(id) * (glow(away(way), 0.0004F) * (1 - age));
    }
    return sum;
}

// Three layers of stars that pass by at their own speeds.
Vec3 starScroller(Vec2 p, float t) {
    float sum = 0;
    for (int layer = 1; layer <= 3; ++layer) {
        const float fine = 6 * float(layer);
        visitAround({fine * p.x + 4 * t / float(layer), fine * p.y}, [&](Vec2 cell, Vec2 from) {
            const Vec2 way{from.x - randomOf(cell) + 0.5F, from.y - randomOf(cell, 1) + 0.5F};
            sum += saturate(1 - away(way) * 8) / float(layer);
        });
    }
    return Vec3{saturate(sum)};
}

Vec3 waveyColors(Vec2 p, float t) {
    const float wave = std::sin(5 * p.x + t) + std::sin(4 * p.y + 1.3F * t) + std::sin(3 * (p.x + p.y) + 0.7F * t);
    return hue(wave / 6);
}

Vec3 fireEmitter(Vec2 p, float t) {
    const float up = p.y + 1;
    const float flame = clouds({4 * p.x, 2.5F * p.y - 2 * t}, t) * 1.6F - 0.6F * up - 1.5F * p.x * p.x;
    return heat(saturate(flame));
}
// A single steady drop of light over a dark foot.
Vec3 candleFlame(Vec2 p, float t) {
    const float up = (p.y + 0.7F) / 1.3F, sway = 0.08F * up * noise({0, 2 * p.y - 3 * t, t});
    if (up <= 0 || up >= 1) return {};
    const float width = 0.35F * std::sqrt(up) * (1 - up), in = saturate(1 - std::abs(p.x - sway) / width);
    return lerp(Vec3{0.1F, 0.2F, 1}, Vec3{1, 0.75F, 0.35F}, smoothStep(0, 0.3F, up)) * std::sqrt(in);
}

Vec3 mist(Vec2 p, float t) {
    return lerp(Vec3{0.35F, 0.4F, 0.5F}, Vec3{0.95F}, clouds({1.5F * p.x + 0.3F * t, 2.5F * p.y}, 0.2F * t));
}
Vec3 smokeFlow(Vec2 p, float t) {
    const float warp = noise({2 * p.x, 2 * p.y, t});
    return Vec3{0.8F, 0.85F, 1} * smoke({2 * p.x + warp, 2 * p.y - t + warp}, t);
}

Vec3 tunnel(Vec2 p, float t) {
    const float r = std::max(0.01F, away(p)), depth = 0.5F / r + t, wall = 12 * turnOf(p);
    const bool dark = (int(std::floor(2 * depth)) + int(std::floor(wall))) & 1;
    return hue(0.1F * std::floor(2 * depth)) * ((dark ? 0.25F : 1) * saturate(1.5F * r));
}

// The argument and size of a product of complex quotients that maps a disc onto itself.
Vec3 blaschkeProduct(Vec2 p, float t) {
    const std::complex<float> z(1.2F * p.x, 1.2F * p.y);
    std::complex<float> product = 1;
    for (int i = 0; i < 4; ++i) {
        const auto zero = std::polar(0.65F, 0.4F * t + 2 * kPi * float(i) / 4);
        product *= (z - zero) / (1.F - std::conj(zero) * z + 1e-6F);
    }
    const float size = fraction(std::log2(std::abs(product) + 1e-6F));
    return hue(std::arg(product) / (2 * kPi)) * (0.6F + 0.4F * size);
}

Vec3 rings(Vec2 p, float t) {
    const float r = away(p), wave = 0.5F + 0.5F * std::sin(20 * r - 4 * t + 6 * clouds({2 * p.x, 2 * p.y}, t));
    return hue(0.55F + 0.2F * r) * (wave * saturate(1.2F - r));
}

Vec3 sunSurface(Vec2 p, float t) {
    const float r = away(p), grain = clouds({6 * p.x, 6 * p.y}, 0.5F * t);
    if (r < 0.7F) return heat(0.45F + 0.5F * grain);
    return heat(0.8F * glow(r - 0.7F, 0.02F) * clouds({5 * turnOf(p), 3 * r - t}, t));
}

Vec3 spiral(Vec2 p, float t) {
    const float r = std::max(0.01F, away(p)), arm = std::cos(2 * kPi * (2 * turnOf(p) - std::log(r) + 0.2F * t));
    return lerp(Vec3{0.2F, 0.3F, 0.8F}, Vec3{1, 0.85F, 0.6F}, glow(r, 0.1F)) *
           (saturate(0.5F + 0.5F * arm) * clouds({5 * p.x, 5 * p.y}, t) * saturate(1.2F - r) + glow(r, 0.02F));
}

Vec3 portal(Vec2 p, float t) {
    const float r = away(p), rim = r - 0.6F - 0.1F * noise({6 * std::cos(turnOf(p) * 2 * kPi), 6 * p.y, 2 * t});
    const Vec3 inside = Vec3{0.1F, 0.15F, 0.4F} * smoke(turned({3 * p.x, 3 * p.y}, 2 * r + t), t);
    return Vec3{0.2F, 0.7F, 1} * glow(rim, 0.004F) + (rim < 0 ? inside : Vec3{});
}

Texture effect(TextureCompiler& c, const NodeState& node) {
    constexpr Vec3 (*kEffects[])(Vec2, float) = {
        combustibleVoronoi, juliaSet,    kaleidoscope, neonStripes, paint,           particles,   starScroller,
        waveyColors,        fireEmitter, mist,         tunnel,      blaschkeProduct, foldedPlane, rings,
        sunSurface,         deepPaint,   spiral,       smokeFlow,   burningShip,     portal,      candleFlame,
    };
    const auto draw = kEffects[std::clamp(integer(node, Pin::operation), 0, int(std::size(kEffects)) - 1)];
    return over(c, node, [=, time = number(node, Pin::time)](Vec3 at) {
        return draw({2 * fraction(at.x) - 1, 2 * fraction(at.y) - 1}, time);
    });
}

constexpr Drawing kDrawings[] = {{NodeType::proceduralEffects, effect}};

} // namespace

constinit const std::span<const Drawing> drawings::effects = kDrawings;

} // namespace Lumora::Render
