#include "render/world/portals.h"

#include <algorithm>

namespace Lumora::Render {

namespace {

constexpr float kAiming = 0.5F;   // share of the samples
constexpr std::size_t kMost = 64; // each one costs time for every sample

} // namespace

void Portals::add(const Vec3 corners[3]) {
    Triangle t{corners[0], corners[1] - corners[0], corners[2] - corners[0]};
    t.normal = cross(t.across, t.up);
    const float area = length(t.normal) / 2;
    if (list.size() == kMost || !(area > 0)) return;
    t.areas = area + (list.empty() ? 0 : list.back().areas);
    list.push_back(t);
}

bool Portals::aim(Vec3 from, float pick, Vec2 u, Vec3& direction) const {
    if (list.empty() || pick >= kAiming) return false;
    const float target = pick / kAiming * list.back().areas;
    const auto found = std::find_if(list.begin(), list.end() - 1, [&](const Triangle& t) { return target < t.areas; });
    const float root = std::sqrt(u.x);
    const Vec3 way = found->corner + found->across * (1 - root) + found->up * (u.y * root) - from;
    if (dot(way, way) <= 0) return false;
    direction = normalize(way);
    return true;
}

float Portals::pdf(Vec3 from, Vec3 direction, float other) const {
    if (list.empty()) return other;
    float sum = 0;
    for (const Triangle& t : list) {
        const float facing = dot(t.normal, direction);
        if (facing == 0) continue;
        const Vec3 way = t.corner - from, side = cross(way, direction);
        const float distance = dot(t.normal, way) / facing, x = dot(t.up, side) / facing,
                    y = -dot(t.across, side) / facing;
        if (distance > 0 && x >= 0 && y >= 0 && x + y <= 1)
            sum += distance * distance * length(t.normal) / std::abs(facing);
    }
    return lerp(other, sum / list.back().areas, kAiming);
}

} // namespace Lumora::Render
