/*
 * Calculates with times kept as fractions, so that frames at usual rates add up without rounding.
 * Times made from seconds share one denominator, which their sums and differences keep. Products,
 * quotients and mixed sums get new terms that are not reduced. Comparisons multiply crosswise
 * instead of dividing.
 */
#include "c4d/baseTime.h"

#include <algorithm>
#include <cmath>

namespace {

// Divides by every usual frame rate: part of a frame is a whole number of these.
constexpr Float kTicksPerSecond = 1512000;

// One side of a crosswise comparison: for 1/2 and 2/4 both sides give 4, so they are equal.
Float leftProduct(const BaseTime& a, const BaseTime& b) {
    return std::floor(a.GetNumerator() * b.GetDenominator());
}

BaseTime combine(const BaseTime& a, const BaseTime& b, Float sign) {
    if (a.GetDenominator() == b.GetDenominator())
        return BaseTime(a.GetNumerator() + sign * b.GetNumerator(), a.GetDenominator());
    return BaseTime(a.GetNumerator() * b.GetDenominator() + sign * b.GetNumerator() * a.GetDenominator(),
                    a.GetDenominator() * b.GetDenominator());
}

} // namespace

BaseTime::BaseTime(Float seconds) : num_(std::round(seconds * kTicksPerSecond)), den_(kTicksPerSecond) {}

// Half a second is 756000/1512000; at 25 frames per second this gives 12.5, cut to frame 12.
Int32 BaseTime::GetFrame(Float framesPerSecond) const {
    const Float den = std::floor(den_);
    if (den == 0) return 0;
    return Int32(std::clamp(std::floor(num_ * framesPerSecond) / den, Float(INT32_MIN), Float(INT32_MAX)));
}

BaseTime operator+(const BaseTime& a, const BaseTime& b) {
    return combine(a, b, 1);
}

BaseTime operator-(const BaseTime& a, const BaseTime& b) {
    return combine(a, b, -1);
}

BaseTime operator*(const BaseTime& a, const BaseTime& b) {
    return BaseTime(a.num_ * b.num_, a.den_ * b.den_);
}

BaseTime operator/(const BaseTime& a, const BaseTime& b) {
    return BaseTime(a.num_ * b.den_, a.den_ * b.num_);
}

Bool operator==(const BaseTime& a, const BaseTime& b) {
    return (a.num_ == b.num_ && a.den_ == b.den_) || leftProduct(a, b) == leftProduct(b, a);
}

Bool operator<(const BaseTime& a, const BaseTime& b) {
    return leftProduct(a, b) < leftProduct(b, a);
}
