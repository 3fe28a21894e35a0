// A time of the document, in seconds, as a fraction.
#pragma once

#include "c4d/types.h"

class BaseTime {
public:
    BaseTime() = default;
    explicit BaseTime(Float seconds);
    BaseTime(Float frame, Float framesPerSecond) : num_(frame), den_(framesPerSecond) {}

    Float GetNumerator() const { return num_; }
    Float GetDenominator() const { return den_; }

    Float Get() const { return den_ == 0 ? 0 : num_ / den_; } // seconds
    Int32 GetFrame(Float framesPerSecond) const;

    friend BaseTime operator+(const BaseTime& a, const BaseTime& b);
    friend BaseTime operator-(const BaseTime& a, const BaseTime& b);
    friend BaseTime operator*(const BaseTime& a, const BaseTime& b);
    friend BaseTime operator/(const BaseTime& a, const BaseTime& b);

    // Compared by whole products, so that fractions of different rates meet.
    friend Bool operator==(const BaseTime& a, const BaseTime& b);
    friend Bool operator<(const BaseTime& a, const BaseTime& b);
    friend Bool operator>(const BaseTime& a, const BaseTime& b) { return b < a; }
    friend Bool operator<=(const BaseTime& a, const BaseTime& b) { return !(b < a); }
    friend Bool operator>=(const BaseTime& a, const BaseTime& b) { return !(a < b); }

private:
    Float num_ = 0, den_ = 1;
};
