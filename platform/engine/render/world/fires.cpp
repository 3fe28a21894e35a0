#include "render/world/fires.h"

#include "render/world/world.h"

namespace Lumora::Render {

namespace {

constexpr float kAiming = 0.3F; // share of the bounces
constexpr std::size_t kMost = 16;
constexpr float kLeastSine = 0.02F; // of half the angle; directions within less cannot be told apart surely

} // namespace

void Fires::add(const Volume& v) {
    constexpr int kLooks = 12; // along each axis
    const Medium& m = *v.medium;
    if (list.size() == kMost || maximum(m.emission) <= 0 || maximum(m.absorption + m.scattering) * v.most <= 0) return;
    const Affine toWorld = v.toObject.inverse();
    const Vec3 middle = toWorld.point(v.resolution / 2);
    float sum = 0, squares = 0;
    Vec3 mean;
    for (int i = 0; i < kLooks * kLooks * kLooks; ++i) {
        const Vec3 step{float(i % kLooks), float(i / kLooks % kLooks), float(i / kLooks / kLooks)};
        const Vec3 at = (step + Vec3{0.5F}) / kLooks * v.resolution, way = toWorld.point(at) - middle;
        const float glow = v.glow(at);
        sum += glow;
        mean += way * glow;
        squares += dot(way, way) * glow;
    }
    if (!(sum > 0) || !std::isfinite(squares)) return;
    mean *= 1 / sum;
    // Holds nearly all of what is spread like this around its middle.
    const float radius = 1.5F * std::sqrt(std::max(0.F, squares / sum - dot(mean, mean)));
    if (radius > 0) list.push_back({middle + mean, radius});
}

float Fires::Ball::cosine(Vec3 from) const {
    const Vec3 way = center - from;
    const float square = dot(way, way);
    if (square <= radius * radius) return -1;
    return std::sqrt(1 - std::max(radius * radius / square, kLeastSine * kLeastSine));
}

bool Fires::aim(Vec3 from, float& pick, Vec2 u, Vec3& direction) const {
    if (pick >= kAiming) {
        pick = (pick - kAiming) / (1 - kAiming);
        return false;
    }
    const float place = pick / kAiming * float(list.size());
    const std::size_t index = std::min(std::size_t(place), list.size() - 1);
    const float cosine = list[index].cosine(from);
    if (cosine < 0) {
        pick = std::min(place - float(index), 0.9999999F);
        return false;
    }
    direction = Frame(normalize(list[index].center - from)).toWorld(sampleCone(u, cosine));
    return true;
}

float Fires::pdf(Vec3 from, Vec3 direction, float other) const {
    const float each = kAiming / float(list.size());
    float sum = other;
    for (const Ball& ball : list) {
        const float cosine = ball.cosine(from);
        if (cosine < 0) continue;
        sum -= each * other;
        if (dot(normalize(ball.center - from), direction) > cosine) sum += each * conePdf(cosine);
    }
    return sum;
}

} // namespace Lumora::Render
