// The small arithmetic of the renderer: vectors (colours too), transforms, and directions around a normal.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>

namespace Lumora::Render {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kFar = 1e30F;

struct Vec3 {
    float x = 0, y = 0, z = 0;

    constexpr Vec3() = default;
    constexpr explicit Vec3(float v) : x(v), y(v), z(v) {}
    constexpr Vec3(float x, float y, float z) : x(x), y(y), z(z) {}

    float& operator[](int i) { return (&x)[i]; }
    float operator[](int i) const { return (&x)[i]; }
    constexpr bool operator==(const Vec3&) const = default;

    constexpr Vec3 operator-() const { return {-x, -y, -z}; }
    constexpr Vec3 operator+(Vec3 b) const { return {x + b.x, y + b.y, z + b.z}; }
    constexpr Vec3 operator-(Vec3 b) const { return {x - b.x, y - b.y, z - b.z}; }
    constexpr Vec3 operator*(Vec3 b) const { return {x * b.x, y * b.y, z * b.z}; }
    constexpr Vec3 operator/(Vec3 b) const { return {x / b.x, y / b.y, z / b.z}; }
    constexpr Vec3 operator*(float s) const { return {x * s, y * s, z * s}; }
    constexpr Vec3 operator/(float s) const { return *this * (1 / s); }
    constexpr Vec3& operator+=(Vec3 b) { return *this = *this + b; }
    constexpr Vec3& operator*=(Vec3 b) { return *this = *this * b; }
    constexpr Vec3& operator*=(float s) { return *this = *this * s; }
};
constexpr Vec3 operator*(float s, Vec3 v) {
    return v * s;
}

constexpr float dot(Vec3 a, Vec3 b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
constexpr Vec3 cross(Vec3 a, Vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline float length(Vec3 v) {
    return std::sqrt(dot(v, v));
}
inline Vec3 normalize(Vec3 v) {
    const float l = length(v);
    return l > 0 ? v / l : Vec3{0, 0, 1};
}
constexpr float lerp(float a, float b, float t) {
    return a + (b - a) * t;
}
constexpr Vec3 lerp(Vec3 a, Vec3 b, float t) {
    return a + (b - a) * t;
}
constexpr Vec3 lerp(Vec3 a, Vec3 b, Vec3 t) {
    return a + (b - a) * t;
}
constexpr float saturate(float v) {
    return std::max(0.F, std::min(v, 1.F)); // without a branch
}
constexpr Vec3 saturate(Vec3 v) {
    return {saturate(v.x), saturate(v.y), saturate(v.z)};
}
constexpr float smoothStep(float a, float b, float v) {
    const float t = saturate((v - a) / (b - a));
    return t * t * (3 - 2 * t);
}
constexpr float maximum(Vec3 v) {
    return std::max(std::max(v.x, v.y), v.z);
}
constexpr float luminance(Vec3 v) {
    return 0.2126F * v.x + 0.7152F * v.y + 0.0722F * v.z;
}
template <class F>
Vec3 each(Vec3 v, F f) {
    return {f(v.x), f(v.y), f(v.z)};
}
inline bool finite(Vec3 v) {
    return std::isfinite(v.x + v.y + v.z);
}

// A transform: the columns are the axes and the offset.
struct Affine {
    Vec3 x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, offset;

    static constexpr Affine fromRows(const float* m) {
        return {{m[0], m[4], m[8]}, {m[1], m[5], m[9]}, {m[2], m[6], m[10]}, {m[3], m[7], m[11]}};
    }
    constexpr bool operator==(const Affine&) const = default;
    constexpr Vec3 vector(Vec3 v) const { return x * v.x + y * v.y + z * v.z; }
    constexpr Vec3 point(Vec3 p) const { return vector(p) + offset; }
    // With the inverse transform, the way normals go.
    constexpr Vec3 transposed(Vec3 n) const { return {dot(x, n), dot(y, n), dot(z, n)}; }
    constexpr Affine operator*(const Affine& b) const {
        return {vector(b.x), vector(b.y), vector(b.z), point(b.offset)};
    }
    constexpr float determinant() const { return dot(x, cross(y, z)); }
    // Null when the transform is flat: what it places is invisible.
    constexpr Affine inverse() const {
        const float d = determinant();
        if (d == 0) return {{}, {}, {}, {}};
        const Vec3 r0 = cross(y, z) / d, r1 = cross(z, x) / d, r2 = cross(x, y) / d;
        Affine i{{r0.x, r1.x, r2.x}, {r0.y, r1.y, r2.y}, {r0.z, r1.z, r2.z}, {}};
        i.offset = -i.vector(offset);
        return i;
    }
};
constexpr Affine lerp(const Affine& a, const Affine& b, float t) {
    return {lerp(a.x, b.x, t), lerp(a.y, b.y, t), lerp(a.z, b.z, t), lerp(a.offset, b.offset, t)};
}

// Axes around a normal, which is their z.
struct Frame {
    Vec3 x, y, z;

    explicit Frame(const Vec3& normal) : z(normal) {
        const float sign = std::copysign(1.F, z.z), a = -1 / (sign + z.z), b = z.x * z.y * a;
        x = {1 + sign * z.x * z.x * a, sign * b, -sign * z.x};
        y = {b, sign + z.y * z.y * a, -z.y};
    }
    Frame(const Vec3& normal, const Vec3& tangent) : z(normal) {
        const Vec3 t = tangent - normal * dot(normal, tangent);
        if (dot(t, t) < 1e-12F) {
            *this = Frame(normal);
        } else {
            x = normalize(t);
            y = cross(z, x);
        }
    }
    Vec3 toWorld(Vec3 v) const { return x * v.x + y * v.y + z * v.z; }
    Vec3 toLocal(Vec3 v) const { return {dot(x, v), dot(y, v), dot(z, v)}; }
};

struct Bounds {
    Vec3 low{kFar}, high{-kFar};

    void add(Vec3 p) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
    void add(const Bounds& b) {
        if (b.empty()) return;
        add(b.low);
        add(b.high);
    }
    bool empty() const { return low.x > high.x; }
    bool meets(const Bounds& b) const {
        return low.x <= b.high.x && low.y <= b.high.y && low.z <= b.high.z && high.x >= b.low.x && high.y >= b.low.y &&
               high.z >= b.low.z;
    }
    bool holds(const Bounds& b) const {
        return low.x < b.low.x && low.y < b.low.y && low.z < b.low.z && high.x > b.high.x && high.y > b.high.y &&
               high.z > b.high.z;
    }
    Bounds transformed(const Affine& m) const {
        Bounds b;
        if (!empty())
            for (int i = 0; i < 8; ++i)
                b.add(m.point({i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z}));
        return b;
    }
};

} // namespace Lumora::Render
