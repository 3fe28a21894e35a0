// The patterns of the host's noise and gradient shaders, over texture coordinates.
#pragma once

#include "c4d/container.h"

#include <array>

class NoisePattern {
public:
    NoisePattern(const BaseContainer& parameters, Float seconds);
    Float at(const Vector& uv) const; // 0 to 1: from the first colour to the second

private:
    using Point = std::array<float, 3>;
    Float layer(const Point& p) const;
    static Point nearest(const Point& p, float time); // distances to the two nearest of scattered points

    Int32 family, seed;
    Bool absolute;
    Vector frequency, offset;
    Float octaves, lowClip, highClip, brightness, contrast;
    float time, cycles;
};

class GradientPattern {
public:
    explicit GradientPattern(const BaseContainer& parameters);
    Float at(const Vector& uv) const; // 0 at the gradient's beginning, 1 at its end

private:
    Int32 type;
    Bool cycle;
    Float angle;
};
