// The one way to wait for something that another thread brings about.
#pragma once

#include "core/flags.h"

#include <limits>

constexpr Float64 kAsLongAsItTakes = std::numeric_limits<Float64>::infinity();

// Looks again and again. False: it took more than `longest` milliseconds, or was called off.
template <class Condition, class Cancelled = Bool (*)()>
Bool waitUntil(const Condition& holds, Float64 longest = kAsLongAsItTakes, const Cancelled& isCalledOff = isCancelled) {
    constexpr Int32 kTurn = 5; // milliseconds
    const Float64 start = GeGetMilliSeconds();
    while (!holds()) {
        if (isCalledOff() || GeGetMilliSeconds() - start >= longest) return false;
        GeSleep(kTurn);
    }
    return true;
}

inline Bool isNeverCalledOff() {
    return false;
}
