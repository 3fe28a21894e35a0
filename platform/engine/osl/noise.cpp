// Noise over one to four dimensions: smooth, in cells, with periods.

#include "platform/noise.h"
#include "osl/builtIns.h"

namespace Lumora::Osl {
namespace {

using namespace patterns;

// Corners of triangles, pyramids and so on instead of cubes.
template <int D, int N>
void simplex(const float* p, float* to) {
    // `skew` stretches space along its diagonal until the simplices fit into cubes, where floor
    // finds the cell; `back` undoes it. For D = 3 they are 1/3 and 1/6.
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
    // Until here `way` was measured from the skewed corner; this makes it the true distance from
    // the cell's first corner.
    for (int i = 0; i < D; i++) way[i] += offset * back;
    for (int n = 0; n < N; n++) to[n] = 0;
    bool taken[D] = {};
    for (int corner = 0; corner <= D; corner++) {
        // A corner counts up to a squared distance of 0.5, and its weight is the fourth power of
        // what is left, so it fades out without an edge.
        float near = 0.5F;
        for (int i = 0; i < D; i++) near -= way[i] * way[i];
        if (near > 0) {
            near *= near;
            const std::uint32_t h = hashOf(cell, D);
            constexpr float scale = D == 1 ? 8 : D == 2 ? 48 : D == 3 ? 48 : 42;
            // The first number uses the hash as it is, so a triple begins with the same value as
            // the single noise.
            for (int n = 0; n < N; n++)
                to[n] += scale * near * near * slope<D>(n ? mixBits(h, std::uint32_t(n)) : h, way);
        }
        // The next corner lies one step along the axis with the longest way left.
        int axis = -1;
        for (int i = 0; i < D; i++)
            if (!taken[i] && (axis < 0 || way[i] > way[axis])) axis = i;
        // After D moves all axes are taken, and the last of the D + 1 corners has been added.
        if (axis < 0) break;
        taken[axis] = true;
        cell[axis]++;
        // One step along an axis of the skewed grid is 1 - back on that axis and -back on the
        // others. The untaken axes shift alike, so their order by size stays valid.
        for (int i = 0; i < D; i++) way[i] += back - (i == axis);
    }
    for (int n = 0; n < N; n++) to[n] = std::isfinite(to[n]) ? std::clamp(to[n], -1.F, 1.F) : 0;
}

// Short waves at random places: in one direction (anisotropic 1), in all directions of a plane (2) or of space.
template <int N>
void gabor(Vec3 p, const NoiseOptions& options, float* to) {
    // The lower bound keeps this above 1; at 1 `narrow` would be 0 and `reach` infinite.
    const float bandwidth = std::exp2(std::clamp(options.bandwidth, 0.1F, 8.F));
    const float narrow = 2.129F * (bandwidth - 1) / (bandwidth + 1); // of the bell around each wave
    const float reach = 1.1F / narrow;                               // where a fortieth is left of it
    const float perCell = std::clamp(options.impulses, 1.F, 32.F) / 4.19F;
    const float scale = 1 / std::sqrt(perCell / (reach * reach * reach) / (17 * narrow * narrow * narrow)) / 3;
    const Vec3 way = length(options.direction) > 0 ? normalize(options.direction) : Vec3{1, 0, 0};
    for (int n = 0; n < N; n++) to[n] = 0;
    // Cells are as wide as a wave reaches, so the 27 cells around the point hold all that can
    // touch it.
    const Vec3 q = p / reach;
    const std::int32_t middle[3] = {whole(std::floor(q.x)), whole(std::floor(q.y)), whole(std::floor(q.z))};
    for (int neighbour = 0; neighbour < 27; neighbour++) {
        // Reads the index as three digits of base 3: 5 gives (1, 0, -1), and 13 is the middle
        // cell.
        const std::int32_t steps[3] = {neighbour % 3 - 1, neighbour / 3 % 3 - 1, neighbour / 9 - 1};
        std::int32_t cell[3];
        Vec3 from = q;
        for (int i = 0; i < 3; i++) {
            cell[i] = middle[i] + steps[i];
            from[i] -= float(middle[i]) + float(steps[i]);
        }
        // The seed depends on the cell alone, so neighbouring points find the same waves in it.
        std::uint32_t state = hashOf(cell, 3);
        const auto next = [&] {
            state = mixBits(state, 0x9e3779b9U);
            return toUnit(state);
        };
        // The random part makes up for the fraction: at 7.6 a cell gets 7 or 8 waves, 7.6 on
        // average.
        const int count = int(perCell + next());
        for (int i = 0; i < count; i++) {
            Vec3 away = from;
            for (int k = 0; k < 3; k++) away[k] -= next();
            const float turn = 2 * Render::kPi * next(), height = options.anisotropic == 2 ? 0 : 2 * next() - 1;
            const float phase = 2 * Render::kPi * next();
            const float flat = std::sqrt(1 - height * height);
            const Vec3 along =
                options.anisotropic == 1 ? way : Vec3{flat * std::cos(turn), flat * std::sin(turn), height};
            const float distance = dot(away, away);
            float weights[N];
            for (float& weight : weights) weight = 2 * next() - 1;
            // Skip only after all numbers of this wave are drawn; otherwise the following waves
            // would change with the point's distance.
            if (distance >= 1) continue;
            // `away` is in units of `reach`; multiplying by it again gives one oscillation per
            // unit of p.
            const float wave = std::exp(-Render::kPi * 1.21F * distance) *
                               std::cos(2 * Render::kPi * reach * dot(away, along) + phase);
            for (int n = 0; n < N; n++) to[n] += scale * wave * weights[n];
        }
    }
    for (int n = 0; n < N; n++) to[n] = std::isfinite(to[n]) ? std::clamp(to[n], -1.F, 1.F) : 0;
}

// One step of the machine: from[0] is the position, from[1] the second coordinate or the time,
// from[2] the periods or gabor's options, from[3] the kind. The result is written last, so it may
// overwrite an argument.
template <NoiseForm F, int N>
const Code* run(Run& run, const Code* code) {
    constexpr int D = F == NoiseForm::x ? 1 : F == NoiseForm::xy ? 2 : F == NoiseForm::p ? 3 : 4;
    float p[4];
    std::memcpy(p, run.at(code->from[0]), sizeof(float) * (F == NoiseForm::x || F == NoiseForm::xy ? 1 : 3));
    if (F == NoiseForm::xy) p[1] = run.get<float>(code->from[1]);
    if (F == NoiseForm::pt) p[3] = run.get<float>(code->from[1]);
    const float* periods = reinterpret_cast<const float*>(run.at(code->from[2]));
    std::int32_t period[4];
    // 0 stands for no period, also for negative input; 2.7 becomes 2 and 0.5 becomes 1. Only cell
    // and Perlin noise receive the periods.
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
        // Cell noise is constant between whole numbers, while hash takes the bits of the float, so
        // the slightest change gives another value.
        for (int i = 0; i < D; i++)
            if (kind == NoiseKind::cell)
                cell[i] = wrapped(whole(std::floor(p[i])), period[i]);
            else
                std::memcpy(&cell[i], &p[i], sizeof p[i]);
        values<N>(cell, D, result.data());
        break;
    }
    case NoiseKind::gabor:
        // Gabor noise has three dimensions: a missing y or z is 0, and a fourth coordinate takes
        // no part.
        gabor<N>({p[0], D > 1 ? p[1] : 0, D > 2 ? p[2] : 0}, run.get<NoiseOptions>(code->from[2]), result.data());
        break;
    case NoiseKind::none:
    case NoiseKind::half:
        result.fill(kind == NoiseKind::half ? 0.5F : 0);
        break;
    default:
        perlin<D, N>(p, period, result.data());
    }
    // Brings -1..1 to 0..1, so -0.5 becomes 0.25. Kind `half` needs none of this, as it is filled
    // with 0.5 directly.
    if (kind == NoiseKind::unsignedPerlin || kind == NoiseKind::unsignedSimplex)
        for (float& v : result) v = 0.5F + 0.5F * v;
    run.put(code->to, result);
    return code + 1;
}

} // namespace

// Form and width are fixed when the step is chosen, so a running shader branches on the kind
// alone.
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

// Names must match exactly, and several may share a kind: "noise" is the unsigned form, "snoise"
// the signed one. An unknown name gives nullopt.
std::optional<NoiseKind> noiseKind(std::string_view name) {
    static const std::map<std::string_view, NoiseKind> kinds{{"perlin", NoiseKind::perlin},
                                                             {"snoise", NoiseKind::perlin},
                                                             {"noise", NoiseKind::unsignedPerlin},
                                                             {"uperlin", NoiseKind::unsignedPerlin},
                                                             {"simplex", NoiseKind::simplex},
                                                             {"usimplex", NoiseKind::unsignedSimplex},
                                                             {"cell", NoiseKind::cell},
                                                             {"hash", NoiseKind::hash},
                                                             {"gabor", NoiseKind::gabor},
                                                             {"null", NoiseKind::none},
                                                             {"unull", NoiseKind::half}};
    const auto found = kinds.find(name);
    return found == kinds.end() ? std::nullopt : std::optional(found->second);
}

} // namespace Lumora::Osl
