// Noise over one to four dimensions: smooth, in cells, with periods.

#include "osl/builtIns.h"
#include "render/sampling.h"

#include <algorithm>
#include <cmath>

namespace Lumora::Osl {
namespace {

using Render::mixBits;
using Render::toUnit;

std::int32_t whole(float v) {
    return std::int32_t(std::clamp(v, -1e9F, 1e9F)); // also what is no number becomes one
}

std::uint32_t hashOf(const std::int32_t* cell, int dimensions) {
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

float ease(float t) {
    return t * t * t * (t * (t * 6 - 15) + 10);
}

std::int32_t wrapped(std::int32_t cell, std::int32_t period) {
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
        const std::uint32_t h = hashOf(cell, D);
        for (int n = 0; n < N; n++) to[n] += share * slope<D>(n ? mixBits(h, std::uint32_t(n)) : h, from);
    }
}

// Corners of triangles, pyramids and so on instead of cubes.
template <int D, int N>
void simplex(const float* p, float* to) {
    const float root = std::sqrt(float(D + 1)), skew = (root - 1) / D, back = (1 - 1 / root) / D;
    float sum = 0;
    for (int i = 0; i < D; i++) sum += p[i];
    std::int32_t cell[D];
    float way[D], offset = 0;
    for (int i = 0; i < D; i++) {
        const float low = std::floor(p[i] + sum * skew);
        cell[i] = whole(low);
        way[i] = p[i] - low;
        offset += low;
    }
    for (int i = 0; i < D; i++) way[i] += offset * back;
    for (int n = 0; n < N; n++) to[n] = 0;
    bool taken[D] = {};
    for (int corner = 0; corner <= D; corner++) {
        float near = 0.5F;
        for (int i = 0; i < D; i++) near -= way[i] * way[i];
        if (near > 0) {
            near *= near;
            const std::uint32_t h = hashOf(cell, D);
            constexpr float scale = D == 1 ? 8 : D == 2 ? 48 : D == 3 ? 48 : 42;
            for (int n = 0; n < N; n++)
                to[n] += scale * near * near * slope<D>(n ? mixBits(h, std::uint32_t(n)) : h, way);
        }
        // The next corner lies one step along the axis with the longest way left.
        int axis = -1;
        for (int i = 0; i < D; i++)
            if (!taken[i] && (axis < 0 || way[i] > way[axis])) axis = i;
        if (axis < 0) break;
        taken[axis] = true;
        cell[axis]++;
        for (int i = 0; i < D; i++) way[i] += back - (i == axis);
    }
    for (int n = 0; n < N; n++) to[n] = std::isfinite(to[n]) ? std::clamp(to[n], -1.F, 1.F) : 0;
}

template <int N>
void values(const std::int32_t* cell, int dimensions, float* to) {
    const std::uint32_t h = hashOf(cell, dimensions);
    for (int n = 0; n < N; n++) to[n] = toUnit(n ? mixBits(h, std::uint32_t(n)) : h);
}

template <NoiseForm F, int N>
const Code* run(Run& run, const Code* code) {
    constexpr int D = F == NoiseForm::x ? 1 : F == NoiseForm::xy ? 2 : F == NoiseForm::p ? 3 : 4;
    float p[4];
    std::memcpy(p, run.at(code->from[0]), sizeof(float) * (F == NoiseForm::x || F == NoiseForm::xy ? 1 : 3));
    if (F == NoiseForm::xy) p[1] = run.get<float>(code->from[1]);
    if (F == NoiseForm::pt) p[3] = run.get<float>(code->from[1]);
    const auto periods = run.get<std::array<float, 4>>(code->from[2]);
    std::int32_t period[4];
    for (int i = 0; i < D; i++) period[i] = periods[i] > 0 ? std::max(1, whole(std::floor(periods[i]))) : 0;
    const NoiseKind kind = run.get<NoiseKind>(code->from[3]);
    std::array<float, N> result;
    switch (kind) {
    case NoiseKind::simplex:
    case NoiseKind::unsignedSimplex:
        simplex<D, N>(p, result.data());
        break;
    case NoiseKind::cell:
    case NoiseKind::hash: {
        std::int32_t cell[D];
        for (int i = 0; i < D; i++)
            if (kind == NoiseKind::cell)
                cell[i] = wrapped(whole(std::floor(p[i])), period[i]);
            else
                std::memcpy(&cell[i], &p[i], sizeof p[i]);
        values<N>(cell, D, result.data());
        break;
    }
    default:
        perlin<D, N>(p, period, result.data());
    }
    if (kind == NoiseKind::unsignedPerlin || kind == NoiseKind::unsignedSimplex)
        for (float& v : result) v = 0.5F + 0.5F * v;
    run.put(code->to, result);
    return code + 1;
}

} // namespace

Step noiseStep(NoiseForm form, bool triple) {
    switch (form) {
    case NoiseForm::x:
        return triple ? run<NoiseForm::x, 3> : run<NoiseForm::x, 1>;
    case NoiseForm::xy:
        return triple ? run<NoiseForm::xy, 3> : run<NoiseForm::xy, 1>;
    case NoiseForm::p:
        return triple ? run<NoiseForm::p, 3> : run<NoiseForm::p, 1>;
    default:
        return triple ? run<NoiseForm::pt, 3> : run<NoiseForm::pt, 1>;
    }
}

NoiseKind noiseKind(std::string_view name) {
    static const std::map<std::string_view, NoiseKind> kinds{{"perlin", NoiseKind::perlin},
                                                             {"snoise", NoiseKind::perlin},
                                                             {"noise", NoiseKind::unsignedPerlin},
                                                             {"uperlin", NoiseKind::unsignedPerlin},
                                                             {"simplex", NoiseKind::simplex},
                                                             {"usimplex", NoiseKind::unsignedSimplex},
                                                             {"cell", NoiseKind::cell},
                                                             {"hash", NoiseKind::hash}};
    const auto found = kinds.find(name);
    return found == kinds.end() ? NoiseKind::perlin : found->second;
}

} // namespace Lumora::Osl
