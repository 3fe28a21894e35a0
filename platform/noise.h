// Noise over one to four dimensions: smooth, in cells, with periods. The host's own shaders and the engine's scripts
// that stand for them show the same patterns.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace patterns {

constexpr std::uint32_t mixBits(std::uint32_t v) {
    v = (v ^ (v >> 16)) * 0x7feb352dU;
    v = (v ^ (v >> 15)) * 0x846ca68bU;
    return v ^ (v >> 16);
}
constexpr std::uint32_t mixBits(std::uint32_t a, std::uint32_t b) {
    return mixBits(a ^ (mixBits(b) + 0x9e3779b9U));
}
constexpr float toUnit(std::uint32_t v) {
    return static_cast<float>(v >> 8) * 0x1p-24F;
}

inline std::int32_t whole(float v) {
    return std::int32_t(std::clamp(v, -1e9F, 1e9F)); // also what is no number becomes one
}

inline std::uint32_t hashOf(const std::int32_t* cell, int dimensions) {
    constexpr std::uint32_t kFactors[] = {0x8da6b343U, 0xd8163841U, 0xcb1ab31fU, 0x165667b1U};
    std::uint32_t h = std::uint32_t(dimensions) * 0x9e3779b9U;
    for (int i = 0; i < dimensions; i++) h ^= std::uint32_t(cell[i]) * kFactors[i];
    return mixBits(h);
}

// How much the value rises towards a point, from a corner where it is 0.
template <int D>
float slope(std::uint32_t h, const float* way) {
    if constexpr (D == 1) {
        return way[0] * (float(h & 15) / 7.5F - 1) * 2;
    } else if constexpr (D == 2) {
        const float a = h & 4 ? way[1] : way[0], b = h & 4 ? way[0] : way[1];
        return (h & 1 ? -a : a) + (h & 2 ? -2 * b : 2 * b) * 0.5F;
    } else {
        // Towards the middles of a cube's edges; in four dimensions of its cousin's.
        const std::uint32_t left = D == 3 ? h % 3 : h & 3;
        float sum = 0;
        for (std::uint32_t i = 0, bit = 4; i < D; i++, bit <<= 1)
            if (i != left) sum += h & bit ? -way[i] : way[i];
        return sum;
    }
}

template <int D>
constexpr float kScale = D == 1   ? 1
                         : D == 2 ? 1
                         : D == 3 ? 0.97F
                                  : 0.83F; // about -1 to 1

inline float ease(float t) {
    return t * t * t * (t * (t * 6 - 15) + 10);
}

inline std::int32_t wrapped(std::int32_t cell, std::int32_t period) {
    return period > 0 ? (cell % period + period) % period : cell;
}

// `N` values at once.
template <int D, int N>
void perlin(const float* p, const std::int32_t* period, float* to) {
    std::int32_t cells[D][2];
    float way[D][2], weight[D][2];
    for (int i = 0; i < D; i++) {
        const float low = std::floor(p[i]);
        const std::int32_t cell = whole(low);
        cells[i][0] = wrapped(cell, period[i]);
        cells[i][1] = wrapped(cell + 1, period[i]);
        way[i][0] = std::isfinite(p[i]) ? p[i] - low : 0;
        way[i][1] = way[i][0] - 1;
        weight[i][1] = ease(way[i][0]);
        weight[i][0] = 1 - weight[i][1];
    }
    for (int n = 0; n < N; n++) to[n] = 0;
    for (int corner = 0; corner < 1 << D; corner++) {
        std::int32_t cell[D];
        float from[D], share = kScale<D>;
        for (int i = 0; i < D; i++) {
            const int side = corner >> i & 1;
            cell[i] = cells[i][side];
            from[i] = way[i][side];
            share *= weight[i][side];
        }
        if (share == 0) continue; // as for half of them when the time stands still
        const std::uint32_t h = hashOf(cell, D);
        for (int n = 0; n < N; n++) to[n] += share * slope<D>(n ? mixBits(h, std::uint32_t(n)) : h, from);
    }
}

template <int N>
void values(const std::int32_t* cell, int dimensions, float* to) {
    const std::uint32_t h = hashOf(cell, dimensions);
    for (int n = 0; n < N; n++) to[n] = toUnit(n ? mixBits(h, std::uint32_t(n)) : h);
}

} // namespace patterns
