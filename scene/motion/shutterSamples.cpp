#include "scene/motion/shutterSamples.h"

#include "scene/motion/motionProcessor.h"
#include "scene/motion/shutterSettings.h"

#include <algorithm>

ShutterSamples::ShutterSamples(const BaseDocument* document, Bool motionBlur)
    : fps(std::max(document->GetFps(), 1)), present(document->GetTime().GetFrame(fps)) {
    if (!motionBlur) return;
    constexpr Float64 kSlack = 0.0001;
    constexpr std::size_t kMostSamples = 1000;
    const SampleRange range = MotionProcessor::getSampleRange(document, shutterSettings->alignment, present);
    const Float64 step = 1 / std::max(motionProcessor->samplesPerFrame, 0.001F);
    while (frames.size() < kMostSamples) {
        const Float64 frame = range.first + Float64(frames.size()) * step;
        if (frame > range.last + kSlack) break;
        frames.push_back(frame);
    }
}

Lumora::ApiTimeSampling ShutterSamples::getSampling(const std::vector<Float64>& sampled) const {
    constexpr Int32 kAnimated = 3;
    std::vector<Float32> times;
    for (const Float64 frame : sampled) times.push_back(Float32(frame / fps));
    return {times.data(), UInt32(times.size()), 0, Lumora::ApiTimeSampling::endTimeAuto(), kAnimated};
}
