// The forty types of the host's noise: for the host's shader, and for the engine's texture that stands for it. The
// script res/Cinema4Dnoises.osl draws the same.
#pragma once

#include "platform/noise.h"

#include <array>
#include <numbers>

namespace patterns {

struct HostNoise {
    using Place = std::array<float, 3>;

    // Hills, folded hills, distance to scattered points, walls between them, hills drawn along each other.
    enum Family : std::uint8_t { smooth, turbulent, cells, edges, waves };
    static constexpr Family kFamilies[] = {
        smooth,    cells,     turbulent, waves,  cells,     edges, smooth, turbulent, smooth, waves,
        smooth,    smooth,    waves,     smooth, turbulent, cells, waves,  cells,     smooth, turbulent,
        turbulent, turbulent, waves,     cells,  edges,     cells, cells,  cells,     edges,  edges,
        waves,     turbulent, edges,     smooth, cells,     waves, smooth, turbulent, edges,  smooth};
    static constexpr int kTypes = int(std::size(kFamilies));

    Family family;
    int member = 0; // of the family: each is toned or drawn out in a way of its own

    constexpr explicit HostNoise(int type) : family(kFamilies[std::clamp(type, 0, kTypes - 1)]) {
        for (int i = 0; i < std::clamp(type, 0, kTypes - 1); i++) member += kFamilies[i] == family;
    }

    // Octaves, each `lacunarity` times finer and `gain` times as strong. The last one counts by what is left of the
    // number. A time that repeats after `cycles` ends as it began. From 0 to 1.
    struct Octaves {
        float count = 5, lacunarity = 2, gain = 0.5F;
    };
    float value(Place p, const Octaves& octaves, float time, float cycles = 0) const {
        constexpr float kMost = 20;
        float sum = 0, all = 0, weight = 1;
        for (float left = std::clamp(octaves.count, 1.F, kMost); left > 0; left--, weight *= octaves.gain) {
            const float part = weight * std::min(left, 1.F);
            sum += part * layer(p, time, cycles);
            all += part;
            for (float& axis : p) axis = octaves.lacunarity * axis + 17.3F;
        }
        return all != 0 ? sum / all : 0;
    }

private:
    enum Tone { plain, hard, rings, hollow, kTones };

    float layer(Place p, float time, float cycles) const {
        if (const int drawn = member / kTones; drawn > 0) p[std::size_t(drawn - 1)] *= 0.3F;
        const float v = std::clamp(plainLayer(p, time, cycles), 0.F, 1.F);
        switch (member % kTones) {
        case hard:
            return ease(std::clamp(2.5F * v - 0.75F, 0.F, 1.F));
        case rings:
            return 0.5F - 0.5F * std::cos(4 * std::numbers::pi_v<float> * v);
        case hollow:
            return 1 - v * v;
        default:
            return v;
        }
    }

    float plainLayer(const Place& p, float time, float cycles) const {
        if (family == cells || family == edges) {
            const auto [first, second] = nearest(p, cycles > 0 ? time / cycles : time);
            return family == cells ? first : 2 * (second - first);
        }
        float at[] = {p[0], p[1], p[2], time};
        if (family == waves)
            for (int axis = 0; axis < 3; ++axis) at[axis] += 0.6F * std::sin(3 * p[std::size_t(axis + 1) % 3]);
        constexpr std::int32_t kFar = 65536;
        const std::int32_t around[] = {kFar, kFar, kFar, whole(std::floor(cycles))}, never[4] = {};
        float value;
        perlin<4, 1>(at, cycles > 0 ? around : never, &value);
        return family == turbulent ? std::abs(value) * 1.6F : 0.5F + 0.5F * value;
    }

    // Distances to the two nearest of scattered points.
    static std::pair<float, float> nearest(const Place& p, float time) {
        float first = 10, second = 10;
        for (int i = 0; i < 27; ++i) {
            const Place there = {std::floor(p[0]) + float(i / 9 - 1), std::floor(p[1]) + float(i / 3 % 3 - 1),
                                 std::floor(p[2]) + float(i % 3 - 1)};
            const std::int32_t cell[] = {whole(there[0]), whole(there[1]), whole(there[2])};
            float place[3];
            values<3>(cell, 3, place);
            // Each point circles around its place.
            const float turn = 2 * std::numbers::pi_v<float> * (place[0] + time);
            const float around[] = {std::sin(turn), std::cos(turn), 0};
            float square = 0;
            for (std::size_t axis = 0; axis < 3; ++axis) {
                const float way = there[axis] + place[axis] + 0.25F * around[axis] - p[axis];
                square += way * way;
            }
            second = std::min(second, std::max(first, square));
            first = std::min(first, square);
        }
        return {std::sqrt(first), std::sqrt(second)};
    }
};

} // namespace patterns
