#include "render/shading/noise.h"

namespace Lumora::Render {

namespace {

std::int32_t cellIndex(float v) {
    return static_cast<std::int32_t>(std::clamp(v, -1e9F, 1e9F));
}

std::uint32_t hash(std::int32_t x, std::int32_t y, std::int32_t z) {
    return mixBits(std::uint32_t(x) * 0x8da6b343U ^ std::uint32_t(y) * 0xd8163841U ^ std::uint32_t(z) * 0xcb1ab31fU);
}

// One of the twelve directions to a cube's edges.
float gradient(std::uint32_t h, Vec3 d) {
    const float a = h & 8 ? d.y : d.x, b = h & 4 ? d.z : (h & 8 ? d.x : d.y);
    return (h & 1 ? -a : a) + (h & 2 ? -b : b);
}

Vec3 floored(Vec3 p) {
    return each(p, [](float v) { return std::floor(v); });
}

} // namespace

std::uint32_t hashCell(Vec3 p) {
    return hash(cellIndex(p.x), cellIndex(p.y), cellIndex(p.z));
}
float cellValue(Vec3 p) {
    return toUnit(hashCell(floored(p)));
}

float noise(Vec3 p) {
    const Vec3 cell = floored(p), f = p - cell;
    const Vec3 s = each(f, [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); });
    float sum = 0;
    for (int i = 0; i < 8; ++i) {
        const Vec3 corner{float(i & 1), float((i >> 1) & 1), float(i >> 2)};
        const Vec3 w = s * corner + (Vec3{1} - s) * (Vec3{1} - corner);
        sum += w.x * w.y * w.z * gradient(hashCell(cell + corner), f - corner);
    }
    return sum;
}

float fractalNoise(Vec3 p, int octaves, float lacunarity, float gain, bool turbulence) {
    float sum = 0, weight = 1, total = 0;
    for (int i = 0; i < std::clamp(octaves, 1, 16); ++i, p *= lacunarity, weight *= gain) {
        const float n = noise(p + Vec3{i * 17.3F});
        sum += weight * (turbulence ? std::abs(n) : n);
        total += weight;
    }
    return total > 0 ? sum / total : 0;
}

float ridgedNoise(Vec3 p, int octaves, float lacunarity, float gain) {
    float sum = 0, weight = 1, total = 0;
    for (int i = 0; i < std::clamp(octaves, 1, 16); ++i, p *= lacunarity, weight *= gain) {
        const float ridge = 1 - std::abs(noise(p + Vec3{i * 11.7F}));
        sum += weight * ridge * ridge;
        total += weight;
    }
    return total > 0 ? sum / total : 0;
}

Vec2 cellNoise(Vec3 p) {
    const Vec3 cell = floored(p);
    Vec2 nearest{4, 0};
    for (int i = 0; i < 27; ++i) {
        const Vec3 c = cell + Vec3{float(i % 3 - 1), float(i / 3 % 3 - 1), float(i / 9 - 1)};
        const std::uint32_t h = hashCell(c);
        const Vec3 d = c + Vec3{toUnit(h), toUnit(mixBits(h, 1)), toUnit(mixBits(h, 2))} - p;
        if (const float square = dot(d, d); square < nearest.x) nearest = {square, toUnit(mixBits(h, 3))};
    }
    return {std::min(1.F, std::sqrt(nearest.x)), nearest.y};
}

} // namespace Lumora::Render
