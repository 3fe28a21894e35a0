#include "core/numberText.h"

#include <cstdio>

String getFrameText(Int32 frame) {
    char text[16];
    std::snprintf(text, sizeof text, "%04d", frame);
    return text;
}

String formatCount(Int32 count) {
    if (count >= 1000000) return String::FloatToString(count / 1e6) + "m";
    if (count >= 1000) return numberText(count / 1000) + "k";
    return numberText(count);
}

String formatBytes(UInt64 bytes) {
    constexpr UInt64 kKilo = 1 << 10, kMega = 1 << 20, kGiga = 1 << 30;
    if (bytes >= kGiga) return String::FloatToString(Float64(bytes) / kGiga) + "Gb";
    if (bytes >= kMega) return numberText(bytes / kMega) + "Mb";
    return numberText(bytes / kKilo) + "Kb";
}

String vectorToString(const Vector& vector) {
    return "(" + String::FloatToString(vector.x) + ", " + String::FloatToString(vector.y) + ", " +
           String::FloatToString(vector.z) + ")";
}

String timeToString(const DateTime& time) {
    return time.GetTimeText();
}

String secondsToClock(Float64 seconds) {
    const Int64 whole = Int64(seconds);
    return timeToString({.year = 2000,
                         .month = 1,
                         .day = 1,
                         .hour = Int32(whole / 3600),
                         .minute = Int32(whole / 60 % 60),
                         .second = Int32(whole % 60)});
}
