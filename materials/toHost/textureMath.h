// Sums with textures, made of the module's own shaders. What is made belongs to the owner; a missing input gives a
// missing result.
#pragma once

#include "c4d.h"

class TextureMath {
public:
    explicit TextureMath(BaseList2D& owner) : owner(owner) {}

    BaseShader* make(Int32 type) const;
    BaseShader* makeNumber(Float value) const;
    BaseShader* makeColor(const Vector& color) const;
    BaseShader* invert(BaseShader* input) const; // to 1 - input
    BaseShader* multiply(BaseShader* first, BaseShader* second) const;
    BaseShader* weaken(BaseShader* input, Float strength) const;
    BaseShader* divide(BaseShader* dividend, BaseShader* divisor) const;
    BaseShader* mixOver(const Vector& color, BaseShader* texture, Float strength) const;

    // What is added to the colour, subtracted from it or multiplied with it, or lies over it.
    BaseShader* combine(BaseShader* texture, const Vector& color, Int32 mode, Float strength) const;

protected:
    BaseList2D& owner;
};
