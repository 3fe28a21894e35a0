// Random numbers: a scrambled low-discrepancy sequence for each pixel, and the shapes that samples are warped to.
#pragma once

#include "platform/noise.h"
#include "vector.h"

#include <array>
#include <bit>
#ifdef __SSSE3__
#include <tmmintrin.h>
#endif

namespace Lumora::Render {

using patterns::mixBits, patterns::toUnit;

struct Vec2 {
    float x = 0, y = 0;

    bool operator==(const Vec2&) const = default;
};

using Four = std::uint32_t __attribute__((vector_size(16)));

// The first four dimensions of the Sobol sequence. All numbers have their bits reversed, the index too.
class SobolSequence {
public:
    constexpr SobolSequence() {
        std::array<std::uint32_t, 4> v[32] = {{1, 1, 1, 1}, {2, 3, 3, 3}, {4, 5, 6, 4}}; // what each bit adds
        for (int i = 3; i < 32; ++i) {
            const auto &a = v[i - 1], &b = v[i - 2], &c = v[i - 3];
            v[i] = {a[0] << 1, a[1] ^ (a[1] << 1), a[2] ^ b[2] ^ (b[2] << 2), b[3] ^ c[3] ^ (c[3] << 3)};
        }
        for (int bit = 0; bit < 32; ++bit)
            for (int some = 0; some < 16; ++some)
                if (some >> (bit % 4) & 1)
                    for (int d = 0; d < 4; ++d) sums[bit / 4][some][d] ^= v[31 - bit][d];
    }
    Four operator[](std::uint32_t index) const {
        const auto part = [&](int i) { return std::bit_cast<Four>(sums[i][index >> (4 * i) & 15]); };
        return part(0) ^ part(1) ^ part(2) ^ part(3) ^ part(4) ^ part(5) ^ part(6) ^ part(7); // faster than a loop
    }

private:
    alignas(16) std::array<std::uint32_t, 4> sums[8][16] = {}; // for four bits of the index at a time
};
inline constexpr SobolSequence kSobol;

// Each call takes the next dimensions: over the samples of a pixel, its points are spread evenly.
class Sampler {
public:
    Sampler(std::uint32_t pixel, std::uint32_t sample) : pixel(pixel), sample(reverse(sample)) {}

    std::array<float, 4> next4() {
        const std::uint32_t seed = mixBits(pixel, ++dimension);
        const Four v = reverse(shuffled(kSobol[shuffled(sample, seed)], seed * kSeeds));
        return {toUnit(v[0]), toUnit(v[1]), toUnit(v[2]), toUnit(v[3])};
    }
    Vec2 next2() {
        const auto v = next4();
        return {v[0], v[1]};
    }
    float next() {
        const std::uint32_t seed = mixBits(pixel, ++dimension);
        return toUnit(reverse(shuffled(reverse(shuffled(sample, seed)), seed * kSeeds[0])));
    }
    // The steps of a path begin with the same dimensions, however many the earlier ones took: so they too are spread
    // evenly over the samples.
    void turnTo(std::uint32_t step) { dimension = step << 16; }

private:
    static constexpr Four kSeeds = {0x85ebca6bU, 0xc2b2ae35U, 0x27d4eb2fU, 0x165667b1U}; // make others of one

    template <class T>
    static constexpr T reverse(T v) {
        v = ((v & 0x55555555U) << 1) | ((v >> 1) & 0x55555555U);
        v = ((v & 0x33333333U) << 2) | ((v >> 2) & 0x33333333U);
        v = ((v & 0x0f0f0f0fU) << 4) | ((v >> 4) & 0x0f0f0f0fU);
        v = ((v & 0x00ff00ffU) << 8) | ((v >> 8) & 0x00ff00ffU);
        return (v << 16) | (v >> 16);
    }
#ifdef __SSSE3__ // has tables for half a byte
    static Four reverse(Four v) {
        const __m128i order = _mm_setr_epi8(3, 2, 1, 0, 7, 6, 5, 4, 11, 10, 9, 8, 15, 14, 13, 12),
                      halves = _mm_setr_epi8(0, 8, 4, 12, 2, 10, 6, 14, 1, 9, 5, 13, 3, 11, 7, 15),
                      low = _mm_set1_epi8(15), bytes = _mm_shuffle_epi8(__m128i(v), order);
        const auto reversed = [&](__m128i half) { return Four(_mm_shuffle_epi8(halves, _mm_and_si128(half, low))); };
        return reversed(bytes) << 4 | reversed(_mm_srli_epi32(bytes, 4));
    }
    static std::uint32_t reverse(std::uint32_t v) {
        return reverse(Four{v})[0];
    }
#endif
    // Of a number with its bits reversed: swaps the halves of every binary interval at random, which keeps the even
    // spread and removes the pattern.
    template <class T>
    static constexpr T shuffled(T v, T seed) {
        v += seed;
        v ^= v * 0x6c50b47cU;
        v ^= v * 0xb82f1e52U;
        return v;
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
