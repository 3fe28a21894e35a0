// Small vectors and the transform, as the engine takes them: plain members without padding.
#pragma once

#include <cstdint>

namespace LumoraVec {

template <class T>
struct Vec2 {
    T x{}, y{};
    bool operator==(const Vec2&) const = default;
};

template <class T>
struct Vec3 {
    T x{}, y{}, z{};
    bool operator==(const Vec3&) const = default;
};

// Three rows of four; the columns are the x, y and z axis and the offset.
template <class T>
struct Matrix {
    T m[12] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0};
    T& operator[](int i) { return m[i]; }
    const T& operator[](int i) const { return m[i]; }
    bool operator==(const Matrix&) const = default;
};

} // namespace LumoraVec

namespace Lumora {

using Int2 = LumoraVec::Vec2<std::int32_t>;
using Int3 = LumoraVec::Vec3<std::int32_t>;
using UInt2 = LumoraVec::Vec2<std::uint32_t>;
using Float2 = LumoraVec::Vec2<float>;
using Float3 = LumoraVec::Vec3<float>;
using Matrix = LumoraVec::Matrix<float>;

} // namespace Lumora
