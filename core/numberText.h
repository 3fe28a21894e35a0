// Numbers as users read them.
#pragma once

#include "c4d.h"

#include <concepts>
String numberText(std::integral auto number) {
    return String::IntToString(Int64(number));
}
String getFrameText(Int32 frame); // in file names: with four digits
String formatCount(Int32 count);  // "999", "12k", "2.5m"
String formatBytes(UInt64 bytes); // "12Kb", "3Mb", "2.5Gb"
String vectorToString(const Vector& vector);
String timeToString(const DateTime& time); // the time of day, with seconds
String secondsToClock(Float64 seconds);    // hours:minutes:seconds; the hours may pass 24
