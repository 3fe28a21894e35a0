// Noise over one to four dimensions: smooth, in cells, with periods.

#include "platform/noise.h"
#include "osl/builtIns.h"

namespace Lumora::Osl {
namespace {

using namespace patterns;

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
