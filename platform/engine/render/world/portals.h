// Openings that let daylight into rooms. Samples of the surroundings go through them too: few of the others would find
// the way out.
#pragma once

#include "render/sampling.h"

#include <vector>

namespace Lumora::Render {

class Portals {
public:
    void add(const Vec3 corners[3]); // a triangle

    bool empty() const { return list.empty(); }

    // True for the share of the samples that go through a portal.
    bool aim(Vec3 from, float pick, Vec2 u, Vec3& direction) const;
    // With which a sample goes in a direction, when those that do not aim do so with `other`.
    float pdf(Vec3 from, Vec3 direction, float other) const;

private:
    struct Triangle {
        Vec3 corner, across, up, normal; // the latter is as long as twice the area
        float areas = 0;                 // of this one and those before it
    };
    std::vector<Triangle> list;
};

} // namespace Lumora::Render
