// Drawn patterns: tiles, stripes, rings, stars and the like.
#include "render/colorMath.h"
#include "render/shading/noise.h"
#include "render/shading/textures/cells.h"

#include <complex>

namespace Lumora::Render {

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

constexpr float kAcross = 8;   // repetitions over the unit of the texture coordinates
constexpr float kOther = 1000; // a second random number

// ---- Tiles

Tile bricks(Vec2 p) {
    const float row = std::floor(p.y), x = p.x / 2 + row / 2, in = fraction(x), up = fraction(p.y);
    return {std::min(2 * std::min(in, 1 - in), std::min(up, 1 - up)), {std::floor(x), row}};
}

// Eight-sided ones with small squares between them.
Tile fancyTiles(Vec2 p) {
    const Vec2 cell = cellOf(p);
    const float x = std::abs(p.x - cell.x - 0.5F), y = std::abs(p.y - cell.y - 0.5F), cut = (0.75F - x - y) * 0.7F;
    if (cut < 0) return {-cut, {std::round(p.x) + 0.5F, std::round(p.y) + 0.5F}};
    return {std::min(cut, 0.5F - std::max(x, y)), cell};
}

Tile hexagons(Vec2 p) {
    constexpr float kUp = 1.7320508F;
    const auto from = [&](float shift) {
        return Vec2{fraction(p.x - shift) - 0.5F, (fraction(p.y / kUp - shift) - 0.5F) * kUp};
    };
    const Vec2 a = from(0), b = from(0.5F), way = std::hypot(a.x, a.y) < std::hypot(b.x, b.y) ? a : b;
    const float x = std::abs(way.x), y = std::abs(way.y);
    return {0.5F - std::max(x, x / 2 + y * kUp / 2), {std::round(2 * (p.x - way.x)), std::round(2 * (p.y - way.y))}};
}

// Each row lies over the one behind it.
Tile scales(Vec2 p) {
    for (int i = -1;; ++i) {
        const float row = std::floor(2 * p.y) + float(i), shift = fraction(row / 2), place = std::floor(p.x - shift);
        const float away = std::hypot(p.x - shift - place - 0.5F, p.y - row / 2 - 0.5F);
        if (away < 0.5F || i > 0) return {std::abs(0.5F - away), {place, row}};
    }
}

Tile triangles(Vec2 p) {
    const Vec2 q{p.x - p.y * 0.57735F, p.y * 1.1547F}, cell = cellOf(q);
    const float x = q.x - cell.x, y = q.y - cell.y;
    if (x + y < 1) return {std::min({x, y, 1 - x - y}), cell};
    return {std::min({1 - x, 1 - y, x + y - 1}), {cell.x + 0.5F, cell.y}};
}

Texture tiles(Compiler& c, Node node) {
    constexpr Tile (*kKinds[])(Vec2) = {bricks, fancyTiles, hexagons,
                                        scales, triangles,  [](Vec2 p) { return voronoi(p); }};
    const auto kind = kKinds[std::clamp(integer(node, Pin::operation), 0, 5)];
    const Texture a = c.on(node, Pin::texture1), b = c.on(node, Pin::texture2), line = c.on(node, Pin::texture3);
    return over(c, node, [=, width = number(node, Pin::lineWidth)](Vec3 at, const Point& p) {
        const Tile tile = kind({at.x * kAcross, at.y * kAcross});
        return tile.edge < width * kAcross / 4 ? line(p)
                                               : lerp(a(p), b(p), cellValue({tile.cell.x * 2, tile.cell.y, 1}));
    });
}

Texture contours(Compiler& c, Node node) {
    const float frequency = number(node, Pin::frequency), time = number(node, Pin::time);
    return over(c, node, [=, glossy = flag(node, Pin::glossy)](Vec3 at) {
        const float height = saturate(2 * voronoi({at.x * kAcross, at.y * kAcross}, time).edge);
        const float wave = frequency > 0 ? 0.5F - 0.5F * std::cos(2 * kPi * frequency * height) : height;
        return Vec3{glossy ? wave + std::pow(wave, 16.F) : wave};
    });
}

Texture flakes(Compiler& c, Node node) {
    const float size = std::max(0.01F, number(node, Pin::size)), variance = number(node, Pin::variance),
                weight = number(node, Pin::blendFactor);
    return over(c, node, [=, base = c.on(node, Pin::texture)](Vec3 at, const Point& p) {
        const float across = 4 * kAcross / size;
        const Tile flake = voronoi({at.x * across, at.y * across});
        const float small = variance * randomOf(flake.cell, 3) / 2;
        return base(p) * (flake.edge < small ? 1 - weight : lerp(1.F, randomOf(flake.cell, 4), weight));
    });
}

// ---- Lines and rings

Texture stripes(Compiler& c, Node node) {
    const Texture base = c.on(node, Pin::texture1), first = c.on(node, Pin::texture2),
                  second = c.on(node, Pin::texture3);
    const float blur = std::max(1e-4F, number(node, Pin::blur)),
                widths[] = {number(node, Pin::thickness1), number(node, Pin::thickness2)};
    return over(c, node, [=](Vec3 at, const Point& p) {
        const float x = at.x * kAcross;
        const bool odd = fraction(x / 2) >= 0.5F;
        const float inside = widths[odd] / 2 - std::abs(fraction(x) - 0.5F);
        return lerp(base(p), (odd ? second : first)(p), smoothStep(-blur, blur, inside));
    });
}

Texture chainmail(Compiler& c, Node node) {
    const float radius = number(node, Pin::radius), width = std::max(1e-4F, number(node, Pin::lineWidth));
    return over(c, node, [=](Vec3 at) {
        float most = 0;
        for (const float shift : {0.F, 0.5F}) // rings that hold each other
            visitAround({at.x * kAcross + shift, at.y * kAcross + shift}, [&](Vec2, Vec2 from) {
                const float side = (std::hypot(from.x, from.y) - radius) / width;
                if (std::abs(side) < 1) most = std::max(most, std::sqrt(1 - side * side) * (0.75F + from.x * from.y));
            });
        return Vec3{most};
    });
}

Texture glowingCircles(Compiler& c, Node node) {
    const float radius = number(node, Pin::radius), width = number(node, Pin::lineWidth);
    return over(c, node, [=](Vec3 at) {
        const Vec2 p{at.x * kAcross / 4, at.y * kAcross / 4}, cell = cellOf(p);
        const float away = std::abs(std::hypot(p.x - cell.x - 0.5F, p.y - cell.y - 0.5F) - radius);
        return colorOf(cell) * std::min(1.F, width / std::max(1e-4F, 4 * away));
    });
}

Texture scratches(Compiler& c, Node node) {
    const Vec3 frequency = triple(node, Pin::frequency), steps = triple(node, Pin::steps);
    const int layers = std::clamp(integer(node, Pin::layerCount), 1, 10);
    const float curl = number(node, Pin::curl), turn = number(node, Pin::rotation) * kPi / 180,
                seed = float(integer(node, Pin::seed) % 1000);
    return over(c, node, [=, color = c.on(node, Pin::texture)](Vec3 at, const Point& p) {
        float most = 0;
        for (int layer = 0; layer < layers; ++layer) {
            const float kind = seed + float(layer);
            const Vec2 q = turned({at.x, at.y}, turn + 2 * kPi * cellValue({kind, 5, 0}));
            const Vec3 often = kAcross * (frequency + steps * float(layer)); // each layer is finer by a step
            visitAround({q.x * often.x, q.y * often.y}, [&](Vec2 cell, Vec2 from) {
                const float shift = randomOf(cell, kind) - 0.5F, along = from.x / 0.9F,
                            side = from.y - shift - curl * along * along;
                if (std::abs(along) < 1)
                    most = std::max(most, saturate(1 - std::abs(side) * 60) * (1 - along * along) *
                                              randomOf(cell, kind + kOther));
            });
        }
        return color(p) * most;
    });
}

Texture fanSpiral(Compiler& c, Node node) {
    const float time = number(node, Pin::time), spin = number(node, Pin::spin),
                arcs = float(integer(node, Pin::arcCount));
    return over(c, node, [=](Vec3 at) {
        const float x = at.x - 0.5F, y = at.y - 0.5F, r = std::max(1e-4F, std::hypot(x, y));
        return Vec3{fraction(arcs * std::atan2(y, x) / (2 * kPi) + spin * std::log(r) + time)};
    });
}

Texture circleSpiral(Compiler& c, Node node) {
    constexpr float kGolden = 2.3999632F; // the angle between seeds of a sunflower
    const Texture a = c.on(node, Pin::texture1), b = c.on(node, Pin::texture2);
    const int count = std::clamp(integer(node, Pin::circleCount), 1, 1000);
    const float outer = std::max(1e-4F, number(node, Pin::radius1)), radius = number(node, Pin::radius2),
                turn = 2 * kPi * number(node, Pin::time);
    return over(c, node, [=](Vec3 at, const Point& p) -> Vec3 {
        const float x = at.x - 0.5F, y = at.y - 0.5F, r = std::hypot(x, y);
        const auto place = [&](float away) { return saturate(away * away / outer / outer) * float(count); };
        for (int i = int(place(std::max(0.F, r - radius))); i < std::min(count, int(place(r + radius)) + 1); ++i) {
            const float share = float(i) / float(count), far = outer * std::sqrt(share),
                        angle = kGolden * float(i) + turn;
            if (std::hypot(x - far * std::cos(angle), y - far * std::sin(angle)) < radius)
                return lerp(a(p), b(p), share);
        }
        return {};
    });
}

// ---- Scattered things

Texture starField(Compiler& c, Node node) {
    const float density = number(node, Pin::density), falloff = number(node, Pin::falloff);
    return over(c, node, [=, spectral = flag(node, Pin::spectral)](Vec3 at) {
        constexpr float kFine = 90;
        Vec3 sum;
        visitAround({at.x * kFine, at.y * kFine}, [&](Vec2 cell, Vec2 from) {
            if (randomOf(cell, 6) > density * 10) return;
            const float size = 0.5F * randomOf(cell, 7) + 0.1F, away = std::hypot(from.x, from.y) / size;
            sum += (spectral ? colorOf(cell, 8) : Vec3{1}) * std::pow(saturate(1 - away), 1 + 4 * falloff);
        });
        return sum;
    });
}

Texture snow(Compiler& c, Node node) {
    const float time = number(node, Pin::time), radius = number(node, Pin::radius), storm = number(node, Pin::strength);
    const int flakes = std::clamp(integer(node, Pin::density), 1, 2000);
    return over(c, node, [=](Vec3 at) {
        constexpr int kLayers = 4;
        const float across = std::sqrt(float(flakes) / kLayers);
        float most = 0;
        for (int layer = 0; layer < kLayers; ++layer) {
            const float speed = 1 + 0.3F * float(layer), size = radius * across / speed;
            const float wind = storm * (time * speed + std::sin(5 * at.y + float(layer)));
            visitAround({(at.x + wind) * across, (at.y - time * speed) * across}, [&](Vec2 cell, Vec2 from) {
                const float x = from.x - 0.8F * (randomOf(cell, float(layer)) - 0.5F),
                            y = from.y - 0.8F * (randomOf(cell, float(layer) + kOther) - 0.5F);
                most = std::max(most, saturate(1.5F - 1.5F * std::hypot(x, y) / std::max(1e-4F, size)));
            });
        }
        return Vec3{most};
    });
}

Texture rain(Compiler& c, Node node) {
    const float time = number(node, Pin::time), rings = float(std::max(1, integer(node, Pin::ringCount))),
                size = std::max(0.1F, number(node, Pin::ringSize)) / 8,
                density = std::max(1.F, number(node, Pin::density)), strength = number(node, Pin::strength),
                sharpness = std::max(0.1F, number(node, Pin::sharpness)), seed = float(integer(node, Pin::seed) % 1000);
    return over(c, node, [=](Vec3 at) {
        float height = 0;
        visitAround({at.x * density, at.y * density}, [&](Vec2 cell, Vec2 from) {
            const float age = fraction(time + randomOf(cell, seed)), away = std::hypot(from.x, from.y) / size;
            const float inRing = saturate(1 - std::abs(away - 2 * age) * sharpness / 6);
            height += inRing * (1 - age) * std::sin(2 * kPi * rings * (away - 2 * age));
        });
        return Vec3{saturate(0.5F + strength * height)};
    });
}

Texture sprinkles(Compiler& c, Node node) {
    const Texture mask = node.input(Pin::texture) ? c.on(node, Pin::texture) : Texture(1.F);
    const float radius = number(node, Pin::radius), half = number(node, Pin::size) / 2,
                seed = float(integer(node, Pin::seed) % 1000);
    return over(c, node, [=, layers = std::clamp(integer(node, Pin::density), 1, 7)](Vec3 at, const Point& p) {
        Vec3 color;
        for (int layer = 0; layer < layers; ++layer) {
            const float kind = seed + float(layer), shift = cellValue({kind, 9, 0});
            visitAround({at.x * kAcross + shift, at.y * kAcross + shift}, [&](Vec2 cell, Vec2 from) {
                const Vec2 place{from.x + randomOf(cell, kind + kOther) - 0.5F,
                                 from.y + randomOf(cell, kind + 2 * kOther) - 0.5F},
                    q = turned(place, 2 * kPi * randomOf(cell, kind));
                const float side =
                    std::hypot(std::max(0.F, std::abs(q.x) - half * 0.5F), q.y) / std::max(1e-4F, radius);
                if (side < 1) color = colorOf(cell, kind) * (0.5F + 0.5F * std::sqrt(1 - side * side));
            });
        }
        return color * mask(p);
    });
}

Texture colorSquares(Compiler& c, Node node) {
    return over(c, node, [](Vec3 at) { return colorOf(cellOf({at.x * kAcross, at.y * kAcross})); });
}

// ---- Numbers: seven segments for each digit, the sign and the point as segments of their own

Texture digits(Compiler& c, Node node) {
    constexpr int kLit[] = {0x3F, 0x06, 0x5B, 0x4F, 0x66, 0x6D, 0x7D, 0x07, 0x7F, 0x6F}, kMinus = 0x40;
    const int count = std::clamp(integer(node, Pin::digits), 1, 8),
              decimals = std::clamp(integer(node, Pin::decimals), 0, 7);
    constexpr double kMost = 1e15;
    const double value = number(node, Pin::number);
    std::int64_t left = std::llround(std::min(kMost, std::abs(value) * std::pow(10.0, decimals)));
    std::vector<int> lit;
    for (int i = 0; i < std::max(count, decimals + 1) || left > 0; ++i, left /= 10)
        lit.insert(lit.begin(), kLit[left % 10]);
    if (value < 0) lit.insert(lit.begin(), kMinus);
    const Texture back = c.on(node, Pin::texture), on = c.on(node, Pin::onColor), off = c.on(node, Pin::offColor);
    return over(c, node, [=, showsOff = flag(node, Pin::useOffColor)](Vec3 at, const Point& p) {
        const float x = fraction(at.x) * float(lit.size()), in = fraction(x), up = fraction(at.y);
        const std::size_t place = std::min(std::size_t(x), lit.size() - 1);
        if (decimals > 0 && place + 1 + std::size_t(decimals) == lit.size() &&
            std::hypot(in - 0.95F, 2 * up - 0.2F) < 0.08F)
            return on(p);
        // Clockwise from the top; the last is the bar in the middle.
        constexpr float kBars[][4] = {{0.5F, 0.9F, 0.2F, 0}, {0.8F, 0.7F, 0, 0.15F}, {0.8F, 0.3F, 0, 0.15F},
                                      {0.5F, 0.1F, 0.2F, 0}, {0.2F, 0.3F, 0, 0.15F}, {0.2F, 0.7F, 0, 0.15F},
                                      {0.5F, 0.5F, 0.2F, 0}};
        for (int i = 0; i < 7; ++i) {
            const float away =
                std::max(std::abs(in - kBars[i][0]) - kBars[i][2], 2 * (std::abs(up - kBars[i][1]) - kBars[i][3]));
            if (away < 0.05F && (lit[place] >> i & 1 || showsOff)) return (lit[place] >> i & 1 ? on : off)(p);
        }
        return back(p);
    });
}

// ---- Waves and fractals

Texture iridescent(Compiler& c, Node node) {
    const Texture base = c.on(node, Pin::texture), thickness = c.on(node, Pin::thickness),
                  colors[] = {c.on(node, Pin::texture1), c.on(node, Pin::texture2), c.on(node, Pin::texture3)};
    const float scale = number(node, Pin::thicknessScale), exponent = number(node, Pin::iridescenceExponent),
                frequency = number(node, Pin::frequency), fine = number(node, Pin::noiseFrequency),
                rough = number(node, Pin::noiseScale), offset = number(node, Pin::offset),
                weight = number(node, Pin::blendFactor);
    return over(c, node, [=](Vec3 at, const Point& p) {
        const float slant = std::pow(1 - saturate(std::abs(dot(p.normal, p.direction))), std::max(0.01F, exponent));
        const float place =
            3 * fraction(offset + frequency * (slant + thickness(p).x * scale + rough * noise(at * fine)));
        const int i = std::min(int(place), 2);
        return lerp(base(p), lerp(colors[i](p), colors[(i + 1) % 3](p), place - float(i)), weight);
    });
}

Texture moire(Compiler& c, Node node) {
    enum { rectangle, circle, ring, frame };
    const int shape = integer(node, Pin::shape), iterations = std::clamp(integer(node, Pin::iterations), 1, 4);
    const float size = number(node, Pin::size) / 2, corner = number(node, Pin::radius) / 2,
                blur = std::max(1e-3F, number(node, Pin::blur)), shift = number(node, Pin::shift),
                time = number(node, Pin::time);
    const Vec3 spacing = triple(node, Pin::ringSpacing);
    return over(c, node, [=](Vec3 at) {
        float value = 0;
        for (int i = 0; i < iterations; ++i) {
            const Vec2 q = turned({at.x - 0.5F, at.y - 0.5F}, float(i) * time * kPi / 2);
            const float x = fraction(q.x * spacing.x + shift * float(i)) - 0.5F,
                        y = fraction(q.y * spacing.y + shift * float(i)) - 0.5F;
            const bool round = shape == circle || shape == ring;
            float away = round ? std::hypot(x, y) - size
                               : std::hypot(std::max(0.F, std::abs(x) - size + corner),
                                            std::max(0.F, std::abs(y) - size + corner)) -
                                     corner;
            if (shape == ring || shape == frame) away = std::abs(away) - size / 4;
            const float in = 1 - smoothStep(-blur / 4, blur / 4, away);
            value = value * (1 - in) + in * (1 - value); // where two lie over each other there is none
        }
        return Vec3{value};
    });
}

Texture tripper(Compiler& c, Node node) {
    const Texture colors[] = {c.on(node, Pin::texture1), c.on(node, Pin::texture2), c.on(node, Pin::texture3)};
    return over(c, node, [=, time = number(node, Pin::time)](Vec3 at, const Point& p) {
        Vec2 q{at.x * 6, at.y * 6};
        for (int i = 1; i < 5; ++i)
            q = {q.x + std::sin(float(i) * q.y + time) / float(i), q.y + std::cos(float(i) * q.x + time) / float(i)};
        Vec3 sum;
        for (int i = 0; i < 3; ++i) sum += colors[i](p) * (0.5F + 0.5F * std::sin(q.x + q.y + 2 * kPi * float(i) / 3));
        return sum;
    });
}

Texture fractal(Compiler& c, Node node) {
    return over(c, node, [](Vec3 at) { return escape({}, {3 * at.x - 2.2F, 3 * at.y - 1.5F}); });
}

Texture rotFractal(Compiler& c, Node node) {
    const float time = number(node, Pin::time);
    return over(c, node, [=, iterations = std::clamp(integer(node, Pin::iterations), 0, 16)](Vec3 at) {
        Vec2 q{2 * at.x - 1, 2 * at.y - 1};
        for (int i = 0; i < iterations; ++i) {
            q = turned({std::abs(q.x) - 0.35F, std::abs(q.y) - 0.35F}, time);
            q = {q.x * 1.3F, q.y * 1.3F};
        }
        return saturate(shiftHue({1, 0.5F, 0.2F}, std::hypot(q.x, q.y) / 4)) * (0.5F + 0.5F * std::cos(3 * q.x));
    });
}

constexpr Drawing kDrawings[] = {
    {NodeType::tilePatterns, tiles},
    {NodeType::voronoiSmoothContours, contours},
    {NodeType::flakes, flakes},
    {NodeType::stripes, stripes},
    {NodeType::chainmail, chainmail},
    {NodeType::glowingCircle, glowingCircles},
    {NodeType::scratches, scratches},
    {NodeType::fanSpiral, fanSpiral},
    {NodeType::circleSpiral, circleSpiral},
    {NodeType::starField, starField},
    {NodeType::snowEffect, snow},
    {NodeType::rainBump, rain},
    {NodeType::hagelslag, sprinkles},
    {NodeType::colorSquares, colorSquares},
    {NodeType::digits, digits},
    {NodeType::iridescent, iridescent},
    {NodeType::moireMosaic, moire},
    {NodeType::tripper, tripper},
    {NodeType::fractal, fractal},
    {NodeType::rotFractal, rotFractal},
};

} // namespace

constinit const std::span<const Drawing> drawings::patterns = kDrawings;

} // namespace Lumora::Render
