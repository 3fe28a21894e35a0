/*
 * Vector, matrix, colour and random number helpers. Matrices hold the images of the three axes in
 * v1, v2 and v3 and the offset in off, and a product applies its right factor first. The rotation
 * builders and the functions that read angles back share one left-handed sign convention, so a
 * sign changed in one has to change in the others. Degenerate input, such as a zero axis, gives a
 * default value instead of NaN.
 */
#include "c4d/vector.h"

#include "c4d/ids.h"

#include <algorithm>

namespace {

// Negative values take the straight part, so pow never sees a negative base. toLinear switches at
// the image of the same point, 0.0031308 * 12.92, which keeps the two inverse to each other.
Float toSrgb(Float v) {
    return v <= 0.0031308 ? v * 12.92 : 1.055 * std::pow(v, 1 / 2.4) - 0.055;
}

Float toLinear(Float v) {
    return v <= 0.0031308 * 12.92 ? v / 12.92 : std::pow((v + 0.055) / 1.055, 2.4);
}

} // namespace

Vector Vector::GetNormalized() const {
    const Float length = GetLength();
    return length > 0 ? *this / length : Vector();
}

Matrix Matrix::GetInverse() const {
    const Vector row1 = Cross(v2, v3), row2 = Cross(v3, v1), row3 = Cross(v1, v2);
    const Float determinant = Dot(v1, row1);
    // The second test catches determinants so small that their reciprocal overflows. Flattened
    // matrices thus give a default Matrix, which the caller can't tell from a real result.
    if (determinant == 0 || !std::isfinite(1 / determinant)) return {};
    const Float f = 1 / determinant;
    Matrix inverse({}, Vector(row1.x, row2.x, row3.x) * f, Vector(row1.y, row2.y, row3.y) * f,
                   Vector(row1.z, row2.z, row3.z) * f);
    // Needs the inverted axes in place. For a scale of 2 with offset (4, 0, 0) the axes become 0.5
    // and the offset -2, so x = 4 goes back to 0.
    inverse.off = -inverse.TransformVector(off);
    return inverse;
}

void Matrix::Scale(const Vector& factors) {
    v1 *= factors.x;
    v2 *= factors.y;
    v3 *= factors.z;
}

// Sets the lengths of the axes to one but not the angles between them, so a sheared matrix stays
// sheared.
void Matrix::Normalize() {
    v1.Normalize();
    v2.Normalize();
    v3.Normalize();
}

Matrix MatrixScale(const Vector& factors) {
    return {{}, {factors.x, 0, 0}, {0, factors.y, 0}, {0, 0, factors.z}};
}

Matrix MatrixMove(const Vector& offset) {
    Matrix matrix;
    matrix.off = offset;
    return matrix;
}

// Left-handed space: a positive angle turns Z towards Y, Z towards -X, and X towards -Y.
Matrix MatrixRotX(Float angle) {
    const Float s = std::sin(angle), c = std::cos(angle);
    return {{}, {1, 0, 0}, {0, c, -s}, {0, s, c}};
}

Matrix MatrixRotY(Float angle) {
    const Float s = std::sin(angle), c = std::cos(angle);
    return {{}, {c, 0, s}, {0, 1, 0}, {-s, 0, c}};
}

Matrix MatrixRotZ(Float angle) {
    const Float s = std::sin(angle), c = std::cos(angle);
    return {{}, {c, -s, 0}, {s, c, 0}, {0, 0, 1}};
}

Matrix RotAxisToMatrix(const Vector& axis, Float angle) {
    const Vector n = axis.GetNormalized();
    if (n == Vector()) return {};
    const Float s = std::sin(angle), c = std::cos(angle);
    // Turns a vector about n. The order Cross(v, n) gives the left-handed sense: about X, a
    // quarter turn takes Z to Y, as MatrixRotX does.
    const auto turn = [&](const Vector& v) { return v * c + Cross(v, n) * s + n * (Dot(n, v) * (1 - c)); };
    return {{}, turn({1, 0, 0}), turn({0, 1, 0}), turn({0, 0, 1})};
}

Vector VectorToHPB(const Vector& direction) {
    const Vector d = direction.GetNormalized();
    if (d == Vector()) return {};
    // Straight up or down has no heading, and rounding noise in x and z would yield a random one,
    // so it is set to 0.
    const Bool vertical = std::abs(d.x) < 1e-12 && std::abs(d.z) < 1e-12;
    return {vertical ? 0 : std::atan2(-d.x, d.z), std::asin(std::clamp(d.y, -1.0, 1.0)), 0};
}

// `orderHpb`: bank, then pitch, then heading. Others turn about x, then y, then z.
Matrix HPBToMatrix(const Vector& angles, Int32 order) {
    if (order != rotationOrder::orderHpb) return MatrixRotZ(angles.z) * MatrixRotY(angles.y) * MatrixRotX(angles.x);
    return MatrixRotY(angles.x) * MatrixRotX(angles.y) * MatrixRotZ(angles.z);
}

Vector MatrixToHPB(const Matrix& matrix, Int32 order) {
    // Scale has to go first, since the sines and cosines are read straight from the axes.
    Matrix m = matrix;
    m.Normalize();
    const auto isQuarter = [](Float sine) { return std::abs(sine) > 1 - 1e-12; }; // the other two share an axis
    if (order != rotationOrder::orderHpb) {
        const Float aboutY = std::asin(std::clamp(m.v1.z, -1.0, 1.0));
        if (isQuarter(m.v1.z)) return {std::atan2(m.v3.y, m.v2.y), aboutY, 0};
        return {std::atan2(-m.v2.z, m.v3.z), aboutY, std::atan2(-m.v1.y, m.v1.x)};
    }
    const Float pitch = std::asin(std::clamp(m.v3.y, -1.0, 1.0));
    // With the pitch at a quarter turn, heading and bank turn about the same axis and only their
    // combination is known. It all goes into the heading, with the bank at 0.
    if (isQuarter(m.v3.y)) return {std::atan2(m.v1.z, m.v1.x), pitch, 0};
    return {std::atan2(-m.v3.x, m.v3.z), pitch, std::atan2(-m.v1.y, m.v2.y)};
}

Vector TransformColor(const Vector& color, Int32 mode) {
    switch (mode) {
    case colorCode::linearToSrgb:
        return {toSrgb(color.x), toSrgb(color.y), toSrgb(color.z)};
    case colorCode::srgbToLinear:
        return {toLinear(color.x), toLinear(color.y), toLinear(color.z)};
    default:
        return color;
    }
}

Vector RGBToHSV(const Vector& rgb) {
    const Float high = std::max({rgb.x, rgb.y, rgb.z}), range = high - std::min({rgb.x, rgb.y, rgb.z});
    // Greys have no hue; leaving here also avoids dividing by a zero range.
    if (range <= 0) return {0, 0, high};
    // Counts the hue in sixths of the circle: pure blue gives 4, stored as 4 / 6. (1, 0, 0.5)
    // gives -0.5, which the next step wraps to 5.5.
    Float hue = high == rgb.x   ? (rgb.y - rgb.z) / range
                : high == rgb.y ? 2 + (rgb.z - rgb.x) / range
                                : 4 + (rgb.x - rgb.y) / range;
    if (hue < 0) hue += 6;
    return {hue / 6, range / high, high};
}

Vector HSVToRGB(const Vector& hsv) {
    const auto channel = [&](Float offset) {
        // k is the channel's place on the circle of six. For hue 2/3 at full saturation and value,
        // red gets k = 3, green 1 and blue 5, which gives (0, 0, 1).
        const Float k = std::fmod(offset + hsv.x * 6, 6.0);
        return hsv.z - hsv.z * hsv.y * std::clamp(std::min(k, 4 - k), 0.0, 1.0);
    };
    return {channel(5), channel(3), channel(1)};
}

// Equal seeds give equal sequences. The first number is dropped.
void Random::Init(UInt32 seed, UInt32 second) {
    state_ = UInt64(seed) << 32 | second;
    Next();
}

UInt64 Random::Next() {
    UInt64 z = state_ += 0x9e3779b97f4a7c15;
    z = (z ^ z >> 30) * 0xbf58476d1ce4e5b9;
    z = (z ^ z >> 27) * 0x94d049bb133111eb;
    return z ^ z >> 31;
}

Float Random::Get01() {
    // Keeps the top 53 bits, as many as a double holds exactly, so the result can be 0 but never
    // 1.
    return Float(Next() >> 11) * 0x1p-53;
}

void Random::Get(Float& first, Float& second) {
    // Two statements fix which number goes where, so sequences repeat.
    first = Get01();
    second = Get01();
}
