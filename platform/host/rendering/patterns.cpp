/*
 * Turns the parameters of a noise or gradient shader into a value from 0 to 1 at a texture
 * coordinate. The constructors read the container once and at() works from the members alone, so
 * changed parameters need a new pattern. Noise scales and shifts the coordinate, asks HostNoise
 * and then applies clipping, contrast and brightness; a gradient turns the coordinate about the
 * middle of its tile and applies the formula of its type.
 */
#include "platform/host/rendering/patterns.h"

#include "c4d/ids.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// ---- Noise

namespace {

// A size of 0 gives frequency 0, which makes the pattern constant along that axis instead of
// infinite.
Float divided(Float a, Float b) {
    return b != 0 ? a / b : 0;
}

float cellValue(std::initializer_list<float> at) {
    // Takes up to four coordinates; those not given stay 0.
    std::int32_t cell[4] = {};
    std::transform(at.begin(), at.end(), cell, [](float v) { return patterns::whole(std::floor(v)); });
    float value;
    patterns::values<1>(cell, Int32(at.size()), &value);
    return value;
}

} // namespace

NoisePattern::NoisePattern(const BaseContainer& parameters, Float seconds)
    : noise(parameters.GetInt32(noiseShaderParam::type, noiseShaderParam::firstType) - noiseShaderParam::firstType) {
    using namespace noiseShaderParam;
    constexpr Float kRepeats[] = {12.8, 10, 10, 10, 10, 0.2};
    const Int32 place = parameters.GetInt32(space, firstSpace) - firstSpace;
    seed = parameters.GetInt32(noiseShaderParam::seed);
    absolute = parameters.GetBool(noiseShaderParam::absolute);
    const Vector size = parameters.GetVector(scale, Vector(1)) * parameters.GetFloat(globalScale, 1);
    // A space outside the table repeats 10 times. With size 2 that makes a frequency of 5.
    const Float repeat = place >= 0 && place < std::ssize(kRepeats) ? kRepeats[place] : 10;
    frequency = {divided(repeat, size.x), divided(repeat, size.y), -divided(repeat, size.z)};
    const Vector way = parameters.GetVector(movement) * (seconds * parameters.GetFloat(movementSpeed) * 10);
    offset = {divided(way.x, size.x), divided(way.y, size.y), -divided(way.z, size.z)};
    octaves = float(parameters.GetFloat(noiseShaderParam::octaves));
    lowClip = parameters.GetFloat(noiseShaderParam::lowClip);
    highClip = parameters.GetFloat(noiseShaderParam::highClip, 1);
    brightness = parameters.GetFloat(noiseShaderParam::brightness);
    contrast = parameters.GetFloat(noiseShaderParam::contrast);
    cycles = float(2 * parameters.GetFloat(noiseShaderParam::cycles));
    time = float(seconds * parameters.GetFloat(speed) / 3);
}

Float NoisePattern::at(const Vector& uv) const {
    const auto number = float(seed);
    // The seed alone decides these three shifts, so equal seeds give the same pattern.
    const Float start[] = {cellValue({number}), cellValue({number + 0.5F, 1}), cellValue({number, 2})};
    const Float place[] = {uv.x * frequency.x + offset.x, (1 - uv.y) * frequency.y + offset.y,
                           uv.z * frequency.z + offset.z};
    patterns::HostNoise::Place p;
    for (std::size_t i = 0; i < p.size(); ++i) p[i] = float(place[i] + 100 * start[i]);
    Float value = noise.value(p, {octaves}, time, cycles);
    // Folds the value about its middle: 0.25 and 0.75 both become 0.5.
    if (absolute) value = std::abs(2 * value - 1);
    // Clips of 0.2 and 0.7 turn 0.45 into 0.5. If the high clip isn't above the low one, a hard
    // step at the high clip avoids dividing by zero.
    value = highClip > lowClip ? std::clamp((value - lowClip) / (highClip - lowClip), 0.0, 1.0) : value >= highClip;
    // Contrast spreads values from the middle: with contrast 1, 0.7 becomes 0.9.
    return std::clamp((value - 0.5) * (1 + contrast) + 0.5 + brightness, 0.0, 1.0);
}

// ---- Gradients

GradientPattern::GradientPattern(const BaseContainer& parameters)
    : type(parameters.GetInt32(gradientShaderParam::type, gradientShaderParam::firstType) -
           gradientShaderParam::firstType),
      cycle(parameters.GetBool(gradientShaderParam::cycle)), angle(parameters.GetFloat(gradientShaderParam::angle)) {}

Float GradientPattern::at(const Vector& uv) const {
    // The order must match the shader's type ids counted from the first one.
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
            // Moves negative angles into the range from 0: a quarter turn backwards, -0.25,
            // becomes 0.75.
            return turn - std::floor(turn);
        }
        case circular:
            return 2 * std::hypot(x, y);
        case box:
            return 2 * std::max(std::abs(x), std::abs(y));
        case star:
            // Reaches 1 in the corners of the tile but only 0.5 at the middle of its edges.
            return 2 * std::sqrt(std::abs(x * y)) + std::abs(std::abs(x) - std::abs(y));
        case corners:
            return (x + 0.5) * (y + 0.5);
        default: // those in space too: a texture has no depth
            return x + 0.5;
        }
    }();
    // A place of 1.25 starts again at 0.25 when cycling and otherwise stays at 1.
    return cycle ? place - std::floor(place) : std::clamp(place, 0.0, 1.0);
}
