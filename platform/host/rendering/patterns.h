// The patterns of the host's noise and gradient shaders, over texture coordinates.
#pragma once

#include "c4d/container.h"
#include "platform/hostNoise.h"

class NoisePattern {
public:
    NoisePattern(const BaseContainer& parameters, Float seconds);
    Float at(const Vector& uv) const; // 0 to 1: from the first colour to the second

private:
    patterns::HostNoise noise;
    Int32 seed;
    Bool absolute;
    Vector frequency, offset;
    Float lowClip, highClip, brightness, contrast;
    float octaves, time, cycles;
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
