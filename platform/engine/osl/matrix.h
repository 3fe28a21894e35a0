// Matrices of shaders: a point stands before the matrix, so the last row moves it.
#pragma once

#include "render/vector.h"

#include <utility>

namespace Lumora::Osl {

using Render::Vec3;

struct Matrix {
    float m[4][4];
    bool operator==(const Matrix&) const = default;
};

// The corner gets s too, so scaling(2) doubles vectors but leaves points in place: pointThrough
// divides by w = 2 again.
constexpr Matrix scaling(float s) {
    return {{{s, 0, 0, 0}, {0, s, 0, 0}, {0, 0, s, 0}, {0, 0, 0, s}}};
}

// As points stand in front, the result applies `a` first and `b` second.
constexpr Matrix times(const Matrix& a, const Matrix& b) {
    Matrix c{};
    for (int row = 0; row < 4; row++)
        for (int column = 0; column < 4; column++)
            for (int i = 0; i < 4; i++) c.m[row][column] += a.m[row][i] * b.m[i][column];
    return c;
}

// Rows are added to each other until nothing is left below the diagonal; `other` goes the same way.
inline float reduce(Matrix& a, Matrix& other) {
    float product = 1;
    for (int i = 0; i < 4; i++) {
        int best = i;
        // The largest entry becomes the divisor, which keeps rounding errors small and avoids a
        // zero while another row has something.
        for (int row = i + 1; row < 4; row++)
            if (std::abs(a.m[row][i]) > std::abs(a.m[best][i])) best = row;
        // Both matrices are left half reduced here, so a caller must not use them after a 0.
        if (a.m[best][i] == 0) return 0;
        if (best != i) {
            std::swap(a.m[best], a.m[i]);
            std::swap(other.m[best], other.m[i]);
            // Swapping two rows turns the sign of a determinant.
            product = -product;
        }
        product *= a.m[i][i];
        // Rows above the diagonal are cleared as well; `inverse` relies on it when it merely
        // divides each row by its diagonal entry.
        for (int row = 0; row < 4; row++) {
            if (row == i) continue;
            const float f = a.m[row][i] / a.m[i][i];
            for (int column = 0; column < 4; column++) {
                a.m[row][column] -= f * a.m[i][column];
                other.m[row][column] -= f * other.m[i][column];
            }
        }
    }
    return product;
}

inline float determinant(Matrix a) {
    Matrix unused = scaling(1);
    return reduce(a, unused);
}

// The identity for a flat one.
inline Matrix inverse(Matrix a) {
    Matrix result = scaling(1);
    if (reduce(a, result) == 0) return scaling(1);
    for (int row = 0; row < 4; row++)
        for (int column = 0; column < 4; column++) result.m[row][column] /= a.m[row][row];
    return result;
}

inline Vec3 vectorThrough(const Matrix& m, Vec3 v) {
    const auto column = [&](int i) { return v.x * m.m[0][i] + v.y * m.m[1][i] + v.z * m.m[2][i]; };
    return {column(0), column(1), column(2)};
}
inline Vec3 pointThrough(const Matrix& m, Vec3 p) {
    const float w = p.x * m.m[0][3] + p.y * m.m[1][3] + p.z * m.m[2][3] + m.m[3][3];
    const Vec3 moved = vectorThrough(m, p) + Vec3{m.m[3][0], m.m[3][1], m.m[3][2]};
    // A w of 0 would give infinite numbers, so such a point stays undivided.
    return w == 1 || w == 0 ? moved : moved / w;
}
// Multiplies by the transposed inverse, so normals stay perpendicular: with x stretched by 2, (1,
// 1, 0) becomes (0.5, 1, 0). The length is not restored.
inline Vec3 normalThrough(const Matrix& m, Vec3 n) {
    const Matrix back = inverse(m);
    const auto row = [&](int i) { return n.x * back.m[i][0] + n.y * back.m[i][1] + n.z * back.m[i][2]; };
    return {row(0), row(1), row(2)};
}

} // namespace Lumora::Osl
