#include "settings/oldExposure.h"

#include <cmath>

Bool hasOldExposure(Int32 version) {
    constexpr Int32 kFirstNewVersion = 2160000; // where the exposure is the engine's own
    return version < kFirstNewVersion;
}

Float32 convertOldExposure(Float32 exposure, Float32 fstop, Float32 iso) {
    // The last factors are as given; what they stand for is unknown.
    const Float32 converted = Float32(exposure / (fstop * fstop) * iso * 0.1 * 118 / 255);
    return std::isfinite(converted) ? converted : exposure;
}

Bool lacksVideoPost(Int32 version) {
    constexpr Int32 kLast = 2242002;
    return version <= kLast;
}
