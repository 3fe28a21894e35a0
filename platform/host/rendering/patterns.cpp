#include "platform/host/rendering/patterns.h"

#include "c4d/ids.h"
#include "platform/noise.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// ---- Noise

namespace {

enum Family : Int32 { smooth, turbulent, cells, edges, waves };

// Every type belongs to one of five families.
constexpr Int32 kFamilies[] = {smooth, cells,  turbulent, waves,     cells,     edges,     smooth,    turbulent,
                               smooth, waves,  smooth,    smooth,    waves,     smooth,    turbulent, cells,
                               waves,  cells,  smooth,    turbulent, turbulent, turbulent, waves,     cells,
                               edges,  cells,  cells,     cells,     edges,     edges,     waves,     turbulent,
                               edges,  smooth, cells,     waves,     smooth,    turbulent, edges,     smooth};

Float divided(Float a, Float b) {
    return b != 0 ? a / b : 0;
}

float cellValue(std::initializer_list<float> at) {
    std::int32_t cell[4] = {};
    std::transform(at.begin(), at.end(), cell, [](float v) { return patterns::whole(std::floor(v)); });
    float value;
    patterns::values<1>(cell, Int32(at.size()), &value);
    return value;
}

} // namespace

NoisePattern::NoisePattern(const BaseContainer& parameters, Float seconds) {
    using namespace noiseShaderParam;
    constexpr Float kRepeats[] = {12.8, 10, 10, 10, 10, 0.2};
    const Int32 kind = parameters.GetInt32(type, firstType) - firstType;
    const Int32 place = parameters.GetInt32(space, firstSpace) - firstSpace;
    family = kFamilies[std::clamp(kind, 0, Int32(std::size(kFamilies)) - 1)];
    seed = parameters.GetInt32(noiseShaderParam::seed);
    absolute = parameters.GetBool(noiseShaderParam::absolute);
    const Vector size = parameters.GetVector(scale, Vector(1)) * parameters.GetFloat(globalScale, 1);
    const Float repeat = place >= 0 && place < std::ssize(kRepeats) ? kRepeats[place] : 10;
    frequency = {divided(repeat, size.x), divided(repeat, size.y), -divided(repeat, size.z)};
    const Vector way = parameters.GetVector(movement) * (seconds * parameters.GetFloat(movementSpeed) * 10);
    offset = {divided(way.x, size.x), divided(way.y, size.y), -divided(way.z, size.z)};
    octaves = std::max(parameters.GetFloat(noiseShaderParam::octaves), 1.0);
    lowClip = parameters.GetFloat(noiseShaderParam::lowClip);
    highClip = parameters.GetFloat(noiseShaderParam::highClip, 1);
    brightness = parameters.GetFloat(noiseShaderParam::brightness);
    contrast = parameters.GetFloat(noiseShaderParam::contrast);
    cycles = float(2 * parameters.GetFloat(noiseShaderParam::cycles));
    time = float(seconds * parameters.GetFloat(speed) / 3);
}

NoisePattern::Point NoisePattern::nearest(const Point& p, float time) {
    float first = 10, second = 10;
    for (int i = 0; i < 27; ++i) {
        const Point there = {std::floor(p[0]) + float(i / 9 - 1), std::floor(p[1]) + float(i / 3 % 3 - 1),
                             std::floor(p[2]) + float(i % 3 - 1)};
        const std::int32_t cell[] = {patterns::whole(there[0]), patterns::whole(there[1]), patterns::whole(there[2])};
        float place[3];
        patterns::values<3>(cell, 3, place);
        // Each point circles around its place.
        const float turn = 2 * std::numbers::pi_v<float> * (place[0] + time);
        const float around[] = {std::sin(turn), std::cos(turn), 0};
        float square = 0;
        for (int axis = 0; axis < 3; ++axis) {
            const float way = there[axis] + place[axis] + 0.25F * around[axis] - p[axis];
            square += way * way;
        }
        second = std::min(second, std::max(first, square));
        first = std::min(first, square);
    }
    return {std::sqrt(first), std::sqrt(second), 0};
}

Float NoisePattern::layer(const Point& p) const {
    if (family == cells || family == edges) {
        const Point found = nearest(p, cycles > 0 ? time / cycles : time);
        return std::clamp(family == cells ? found[0] : 2 * (found[1] - found[0]), 0.F, 1.F);
    }
    float at[] = {p[0], p[1], p[2], time};
    if (family == waves)
        for (int axis = 0; axis < 3; ++axis) at[axis] += 0.6F * std::sin(3 * p[std::size_t(axis + 1) % 3]);
    constexpr std::int32_t kFar = 65536;
    const std::int32_t around[] = {kFar, kFar, kFar, patterns::whole(std::floor(cycles))}, never[4] = {};
    float value;
    patterns::perlin<4, 1>(at, cycles > 0 ? around : never, &value);
    return family == turbulent ? std::abs(value) * 1.6F : 0.5F + 0.5F * value;
}

Float NoisePattern::at(const Vector& uv) const {
    const auto number = float(seed);
    const Float start[] = {cellValue({number}), cellValue({number + 0.5F, 1}), cellValue({number, 2})};
    const Float place[] = {uv.x * frequency.x + offset.x, (1 - uv.y) * frequency.y + offset.y,
                           uv.z * frequency.z + offset.z};
    Point p;
    for (std::size_t i = 0; i < p.size(); ++i) p[i] = float(place[i] + 100 * start[i]);
    Float sum = 0, all = 0, weight = 1;
    for (Float left = octaves; left > 0; --left, weight /= 2) {
        const Float part = weight * std::min(left, 1.0); // the last octave counts by what is left of the number
        sum += part * layer(p);
        all += part;
        for (float& axis : p) axis = 2 * axis + 17.3F;
    }
    Float value = sum / all;
    if (absolute) value = std::abs(2 * value - 1);
    value = highClip > lowClip ? std::clamp((value - lowClip) / (highClip - lowClip), 0.0, 1.0) : value >= highClip;
    return std::clamp((value - 0.5) * (1 + contrast) + 0.5 + brightness, 0.0, 1.0);
}

// ---- Gradients

GradientPattern::GradientPattern(const BaseContainer& parameters)
    : type(parameters.GetInt32(gradientShaderParam::type, gradientShaderParam::firstType) -
           gradientShaderParam::firstType),
      cycle(parameters.GetBool(gradientShaderParam::cycle)), angle(parameters.GetFloat(gradientShaderParam::angle)) {}

Float GradientPattern::at(const Vector& uv) const {
    enum Type : Int32 { alongU, alongV, diagonal, radial, circular, box, star, corners };
    // Around the middle, with v upwards.
    const Float u = uv.x - std::floor(uv.x) - 0.5, v = 0.5 - (uv.y - std::floor(uv.y));
    const Float x = u * std::cos(angle) + v * std::sin(angle), y = v * std::cos(angle) - u * std::sin(angle);
    const auto place = [&]() -> Float {
        switch (type) {
        case alongV:
            return y + 0.5;
        case diagonal:
            return (x + y) / 2 + 0.5;
        case radial: {
            const Float turn = std::atan2(y, x) / (2 * std::numbers::pi);
            return turn - std::floor(turn);
        }
        case circular:
            return 2 * std::hypot(x, y);
        case box:
            return 2 * std::max(std::abs(x), std::abs(y));
        case star:
            return 2 * std::sqrt(std::abs(x * y)) + std::abs(std::abs(x) - std::abs(y));
        case corners:
            return (x + 0.5) * (y + 0.5);
        default: // those in space too: a texture has no depth
            return x + 0.5;
        }
    }();
    return cycle ? place - std::floor(place) : std::clamp(place, 0.0, 1.0);
}
