// Vectors, matrices, rotations, colours, polygons and the host's random generator.
#pragma once

#include "c4d/types.h"

#include <cmath>

struct Vector {
    Float x = 0, y = 0, z = 0;

    constexpr Vector() = default;
    constexpr explicit Vector(Float all) : x(all), y(all), z(all) {}
    constexpr Vector(Float x, Float y, Float z) : x(x), y(y), z(z) {}

    Float& operator[](Int32 i) { return i == 0 ? x : i == 1 ? y : z; }
    const Float& operator[](Int32 i) const { return i == 0 ? x : i == 1 ? y : z; }

    constexpr Vector operator-() const { return {-x, -y, -z}; }
    constexpr Vector& operator+=(const Vector& v) { return x += v.x, y += v.y, z += v.z, *this; }
    constexpr Vector& operator-=(const Vector& v) { return x -= v.x, y -= v.y, z -= v.z, *this; }
    constexpr Vector& operator*=(Float f) { return x *= f, y *= f, z *= f, *this; }
    constexpr Vector& operator/=(Float f) { return x /= f, y /= f, z /= f, *this; }

    friend constexpr Vector operator+(Vector a, const Vector& b) { return a += b; }
    friend constexpr Vector operator-(Vector a, const Vector& b) { return a -= b; }
    friend constexpr Vector operator*(Vector a, Float f) { return a *= f; }
    friend constexpr Vector operator*(Float f, Vector a) { return a *= f; }
    friend constexpr Vector operator/(Vector a, Float f) { return a /= f; }
    // Component by component.
    friend constexpr Vector operator*(const Vector& a, const Vector& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
    friend constexpr Vector operator/(const Vector& a, const Vector& b) { return {a.x / b.x, a.y / b.y, a.z / b.z}; }
    friend constexpr Bool operator==(const Vector& a, const Vector& b) = default;

    Float GetLength() const { return std::sqrt(x * x + y * y + z * z); }
    Vector GetNormalized() const; // a zero vector stays zero
    void Normalize() { *this = GetNormalized(); }
};

constexpr Float Dot(const Vector& a, const Vector& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
constexpr Vector Cross(const Vector& a, const Vector& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// Offset and three axes: twelve Floats in a row. A * B applies B first.
struct Matrix {
    Vector off, v1{1, 0, 0}, v2{0, 1, 0}, v3{0, 0, 1};

    constexpr Matrix() = default;
    constexpr Matrix(const Vector& off, const Vector& v1, const Vector& v2, const Vector& v3)
        : off(off), v1(v1), v2(v2), v3(v3) {}

    constexpr Vector TransformVector(const Vector& v) const { return v1 * v.x + v2 * v.y + v3 * v.z; } // no offset
    friend constexpr Vector operator*(const Matrix& m, const Vector& point) { return m.off + m.TransformVector(point); }
    friend constexpr Matrix operator*(const Matrix& a, const Matrix& b) {
        return {a * b.off, a.TransformVector(b.v1), a.TransformVector(b.v2), a.TransformVector(b.v3)};
    }
    friend constexpr Bool operator==(const Matrix& a, const Matrix& b) = default;

    Matrix GetInverse() const; // the identity for a singular matrix
    Vector GetScale() const { return {v1.GetLength(), v2.GetLength(), v3.GetLength()}; }
    void Scale(const Vector& factors); // lengthens the axes
    void Normalize();                  // axes of length 1
};

Matrix MatrixScale(const Vector& factors);
Matrix MatrixMove(const Vector& offset);
Matrix MatrixRotX(Float angle);
Matrix MatrixRotY(Float angle);
Matrix MatrixRotZ(Float angle);
Matrix RotAxisToMatrix(const Vector& axis, Float angle);

// Angles in radians: heading, pitch, bank for `orderHpb`; about x, y, z for any other order.
Vector VectorToHPB(const Vector& direction);
Matrix HPBToMatrix(const Vector& angles, Int32 order = 6);
Vector MatrixToHPB(const Matrix& matrix, Int32 order = 6);

// The corners of a polygon as point indices; a triangle has c == d.
struct Polygon {
    Int32 a = 0, b = 0, c = 0, d = 0;

    constexpr Polygon() = default;
    constexpr Polygon(Int32 a, Int32 b, Int32 c) : a(a), b(b), c(c), d(c) {}
    constexpr Polygon(Int32 a, Int32 b, Int32 c, Int32 d) : a(a), b(b), c(c), d(d) {}

    constexpr Bool IsTriangle() const { return c == d; }
    constexpr Int32 operator[](Int32 i) const { return i == 0 ? a : i == 1 ? b : i == 2 ? c : d; }
    friend constexpr Bool operator==(const Polygon&, const Polygon&) = default;
};

Vector TransformColor(const Vector& color, Int32 mode); // colorCode
Vector RGBToHSV(const Vector& rgb);                     // all values 0 to 1
Vector HSVToRGB(const Vector& hsv);

// The same seeds give the same sequence in every run.
class Random {
public:
    static Random* Alloc() { return new Random; }
    static void Free(Random*& random) { delete std::exchange(random, nullptr); }

    void Init(UInt32 seed, UInt32 second = 0);
    void Get(Float& first, Float& second); // two numbers from 0 to below 1
    Float Get01();

private:
    UInt64 state_ = 0;
    UInt64 Next();
};
