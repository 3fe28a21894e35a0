// Random numbers: a scrambled low-discrepancy sequence for each pixel, and the shapes that samples are warped to.
#pragma once

#include "platform/noise.h"
#include "vector.h"

#include <array>

namespace Lumora::Render {

using patterns::mixBits, patterns::toUnit;

struct Vec2 {
    float x = 0, y = 0;
};

// Each call takes the next pair of dimensions: within a pair, and over the samples of a pixel, points are spread
// evenly.
class Sampler {
public:
    Sampler(std::uint32_t pixel, std::uint32_t sample) : pixel(pixel), sample(reverse(sample)) {}

    Vec2 next2() {
        const std::uint32_t seed = mixBits(pixel, ++dimension), index = reverse(shuffled(sample, seed));
        return {value(index, seed * kFirst), value(second(index), seed * kSecond)};
    }
    // The steps of a path begin with the same dimensions, however many the earlier ones took: so they too are spread
    // evenly over the samples.
    void turnTo(std::uint32_t step) { dimension = step << 16; }
    float next() {
        const std::uint32_t seed = mixBits(pixel, ++dimension);
        return value(reverse(shuffled(sample, seed)), seed * kFirst);
    }

private:
    static constexpr std::uint32_t kFirst = 0x85ebca6bU, kSecond = 0xc2b2ae35U; // make other seeds of one
    static constexpr std::uint32_t reverse(std::uint32_t v) {
        v = ((v & 0x55555555U) << 1) | ((v >> 1) & 0x55555555U);
        v = ((v & 0x33333333U) << 2) | ((v >> 2) & 0x33333333U);
        v = ((v & 0x0f0f0f0fU) << 4) | ((v >> 4) & 0x0f0f0f0fU);
        return __builtin_bswap32(v);
    }
    // The second dimension of the sequence: the index times Pascal's triangle modulo two.
    static constexpr std::uint32_t second(std::uint32_t v) {
        v ^= (v >> 1) & 0x55555555U;
        v ^= (v >> 2) & 0x33333333U;
        v ^= (v >> 4) & 0x0f0f0f0fU;
        v ^= (v >> 8) & 0x00ff00ffU;
        return v ^ (v >> 16);
    }
    // Of a number with its bits reversed: swaps the halves of every binary interval at random, which keeps the even
    // spread and removes the pattern.
    static constexpr std::uint32_t shuffled(std::uint32_t v, std::uint32_t seed) {
        v += seed;
        v ^= v * 0x6c50b47cU;
        v ^= v * 0xb82f1e52U;
        v ^= v * 0xc7afe638U;
        v ^= v * 0x8d22f6e6U;
        return v;
    }
    static constexpr float value(std::uint32_t reversed, std::uint32_t seed) {
        return toUnit(reverse(shuffled(reversed, seed)));
    }

    std::uint32_t pixel, sample, dimension = 0; // the sample with its bits reversed
};

inline Vec2 sampleDisk(Vec2 u) {
    const float r = std::sqrt(u.x), phi = 2 * kPi * u.y;
    return {r * std::cos(phi), r * std::sin(phi)};
}
inline Vec3 sampleCosine(Vec2 u) {
    const Vec2 d = sampleDisk(u);
    return {d.x, d.y, std::sqrt(std::max(0.F, 1 - u.x))};
}
// Around z, up to the angle with the given cosine.
inline Vec3 sampleCone(Vec2 u, float cosMaximum) {
    const float z = 1 - u.x * (1 - cosMaximum), r = std::sqrt(std::max(0.F, 1 - z * z)), phi = 2 * kPi * u.y;
    return {r * std::cos(phi), r * std::sin(phi), z};
}
constexpr float conePdf(float cosMaximum) {
    return 1 / (2 * kPi * (1 - cosMaximum));
}
inline Vec3 sampleSphere(Vec2 u) {
    return sampleCone(u, -1);
}

// Weight of a sample when a second way could have found the same light.
constexpr float misWeight(float pdf, float other) {
    return pdf * pdf / (pdf * pdf + other * other);
}

} // namespace Lumora::Render
