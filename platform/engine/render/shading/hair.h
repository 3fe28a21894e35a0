// How a strand of hair scatters light: off its scales, through it, and back from its far wall.
#pragma once

#include "render/sampling.h"

namespace Lumora::Render {

// Light that has crossed the strand so many times. The frame's x runs along the strand, its z to the side of the eye.
struct HairLobe {
    static constexpr std::size_t kOrders = 4; // the last stands for all that stays longer

    int order = 0;
    Vec2 roughness; // along the strand and around it, 0 to 1
    float tilt = 0; // of the scales

    float density(Vec3 eye, Vec3 to) const;
    Vec3 sample(Vec3 eye, float pick, Vec2 u) const;

private:
    float width() const;          // variance along the strand
    Vec2 leaning(Vec3 eye) const; // sine and cosine of the eye's angle to the strand, as the scales turn it
};

// What each order gives back. `color` is that of a lock: light crosses many strands on its way through one.
std::array<Vec3, HairLobe::kOrders> hairShares(Vec3 color, Vec3 specular, float ior, float cosine);

} // namespace Lumora::Render
