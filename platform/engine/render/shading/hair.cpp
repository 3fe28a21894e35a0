#include "render/shading/hair.h"

#include "render/shading/bsdf.h"

namespace Lumora::Render {

namespace {

// The modified Bessel function of order 0, as its logarithm.
float logBessel(float x) {
    if (x > 12) return x - std::log(2 * kPi * x) / 2 + 1 / (8 * x);
    float sum = 1, term = 1;
    for (int i = 1; i < 16; ++i) sum += term *= x * x / float(4 * i * i);
    return std::log(sum);
}

// A bell around 0 that ends at half a turn, from its running sum.
struct Bell {
    explicit Bell(float roughness) : width(0.08F + 0.8F * roughness), least(sum(-kPi)), whole(sum(kPi) - least) {}
    float sum(float x) const { return 1 / (1 + std::exp(-x / width)); }
    float density(float x) const {
        const float e = std::exp(-std::abs(x) / width);
        return e / (width * (1 + e) * (1 + e) * whole);
    }
    float sample(float u) const {
        return std::clamp(-width * std::log(1 / (least + std::clamp(u, 1e-5F, 1 - 1e-5F) * whole) - 1), -kPi, kPi);
    }
    float width, least, whole;
};

} // namespace

float HairLobe::width() const {
    const float v = std::max(0.002F, roughness.x * roughness.x);
    return order == 0 ? v : order == 1 ? v / 4 : 4 * v;
}

Vec2 HairLobe::leaning(Vec3 eye) const {
    constexpr float kSteepest = 0.2F; // radians
    const float turn = tilt * kSteepest * (order == 0 ? 2.F : order == 1 ? -1.F : -4.F);
    const float sine = std::clamp(eye.x, -1.F, 1.F), cosine = std::sqrt(1 - sine * sine);
    return {sine * std::cos(turn) + cosine * std::sin(turn), std::abs(cosine * std::cos(turn) - sine * std::sin(turn))};
}

float HairLobe::density(Vec3 eye, Vec3 to) const {
    const float v = width(), sine = std::clamp(to.x, -1.F, 1.F), cosine = std::sqrt(1 - sine * sine);
    const Vec2 from = leaning(eye);
    // Along the strand: a lobe on the sphere around the mirrored direction, gathered from all sides.
    const float along =
        std::exp(logBessel(cosine * from.y / v) - sine * from.x / v - 1 / v) / (v * (1 - std::exp(-2 / v)));
    const float turn = std::atan2(to.y, to.z) - std::atan2(eye.y, eye.z), phi = std::remainder(turn, 2 * kPi);
    switch (order) {
    case 0:
        return along * std::cos(phi / 2) / 4;
    case 1:
        return along * Bell(roughness.y).density(kPi - std::abs(phi));
    case 2:
        return along * Bell(roughness.y).density(phi);
    default:
        return along / (2 * kPi);
    }
}

Vec3 HairLobe::sample(Vec3 eye, float pick, Vec2 u) const {
    const float v = width(), height = 1 + v * std::log(std::max(1e-30F, u.x + (1 - u.x) * std::exp(-2 / v)));
    const Vec2 from = leaning(eye);
    const float sine = std::clamp(-height * from.x +
                                      std::sqrt(std::max(0.F, 1 - height * height)) * std::cos(2 * kPi * u.y) * from.y,
                                  -1.F, 1.F),
                cosine = std::sqrt(1 - sine * sine);
    const float phi = std::atan2(eye.y, eye.z) + (order == 0   ? 2 * std::asin(std::clamp(2 * pick - 1, -1.F, 1.F))
                                                  : order == 1 ? kPi + Bell(roughness.y).sample(pick)
                                                  : order == 2 ? Bell(roughness.y).sample(pick)
                                                               : 2 * kPi * pick);
    return {sine, cosine * std::sin(phi), cosine * std::cos(phi)};
}

std::array<Vec3, HairLobe::kOrders> hairShares(Vec3 color, Vec3 specular, float ior, float cosine) {
    const float mirrored = fresnel(std::max(0.1F, cosine), ior), in = 1 - mirrored;
    const Vec3 passed = each(color, [](float c) {
        const float absorbed = std::log(std::clamp(c, 1e-3F, 1.F)) / 6; // found by trying it on thick locks
        return std::exp(-1.6F * absorbed * absorbed);
    });
    const Vec3 through = passed * (in * in), back = specular * through * passed * mirrored;
    return {specular * mirrored, through, back, back * passed * mirrored / (1 - mirrored)};
}

} // namespace Lumora::Render
