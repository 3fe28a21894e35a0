// Where volumes glow. Bounces off matte surfaces aim there too: few would meet a small fire by chance, and each of
// those would leave a spark in the picture.
#pragma once

#include "render/sampling.h"

#include <vector>

namespace Lumora::Render {

struct Volume;

class Fires {
public:
    void add(const Volume& volume); // when it glows
    bool empty() const { return list.empty(); }

    // True for the share of the bounces that aim; else what is left of `pick` is random again.
    bool aim(Vec3 from, float& pick, Vec2 u, Vec3& direction) const;
    // With which a bounce goes in a direction, when those that do not aim do so with `other`.
    float pdf(Vec3 from, Vec3 direction, float other) const;

private:
    struct Ball {
        Vec3 center;
        float radius = 0;
        // Cosine of half the angle under which it appears; -1 from inside, where nobody aims.
        float cosine(Vec3 from) const;
    };
    std::vector<Ball> list;
};

} // namespace Lumora::Render
