#include "scene/particles/particleMotion.h"

#include "catalogues/pluginIds.h"
#include "core/objects/xParticles.h"
#include "scene/geometry/objectGroup.h"
#include "scene/motion/motionProcessor.h"
#include "scene/motion/shutterSettings.h"

#include <algorithm>

namespace {

// Samples of a particle's whole life may be missing; the present one is always there.
MotionData& followParticle(const ObjectSettings& system, const XpParticle* particle, const ShutterSamples& shutter) {
    MotionData& motion = motionProcessor->getOfParticle(system, xpGetParticleId(particle));
    motion.follow(xpGetParticleMatrix(particle), shutter.present);
    return motion;
}

// A particle that is born or dies while the shutter is open grows or shrinks where it was seen last.
void sampleParticle(const MotionData& motion, const XpParticle* particle, const ShutterSamples& shutter,
                    EngineMatrix* samples) {
    constexpr Int32 kForward = 3;
    const Bool forward = shutterSettings->alignment == kForward;
    const Float radius = xpGetParticleRadius(particle);
    const std::size_t count = shutter.frames.size();
    Matrix last = xpGetParticleMatrix(particle);
    for (std::size_t step = 0; step < count; ++step) {
        const std::size_t frame = forward ? step : count - 1 - step;
        const Bool isKnown = motion.getMatrixAt(last, shutter.frames[frame]);
        const Float left = Float(count - step - std::size_t(!forward)) / Float(count);
        samples[frame] = toEnginePlace(resize(last, isKnown ? radius : radius * left));
    }
}

// Place after place, each with all its moments.
std::vector<EngineMatrix> sampleParticles(const ObjectSettings& system, const ParticlePlaces& places,
                                          const ShutterSamples& shutter) {
    const std::size_t count = shutter.frames.size();
    std::vector<EngineMatrix> samples(places.matrices.size() * count);
    for (std::size_t i = 0; i < places.matrices.size(); ++i) {
        EngineMatrix* const first = &samples[i * count];
        if (const XpParticle* particle = xpGetParticle(system.object, places.sampleIds[i]))
            sampleParticle(followParticle(system, particle, shutter), particle, shutter, first);
        else
            std::fill_n(first, count, toEnginePlace(places.matrices[i]));
    }
    return samples;
}

// The same for what is scattered. It cannot be followed when there is more or less of it at times.
std::vector<EngineMatrix> sampleScattered(const ObjectSettings& source, const std::vector<ParticlePlaces>& all,
                                          std::size_t copied, const ShutterSamples& shutter) {
    MotionData* motion = motionProcessor->find(source);
    std::vector<std::size_t> first{0}; // of the places of each object, among all
    for (const ParticlePlaces& places : all) first.push_back(first.back() + places.matrices.size());
    if (motion) motion->followCopies(all[copied].matrices, first[copied], shutter.present);
    std::vector<const std::vector<ClonePlace>*> states;
    for (const Float64 frame : shutter.frames) {
        const std::vector<ClonePlace>* places = motion ? motion->getCopiesAt(frame) : nullptr;
        if (!places || places->size() != first.back()) return {};
        states.push_back(places);
    }
    if (std::ranges::all_of(states, [&](const auto* places) { return *places == *states.front(); })) return {};
    std::vector<EngineMatrix> samples;
    samples.reserve((first[copied + 1] - first[copied]) * states.size());
    for (std::size_t i = first[copied]; i < first[copied + 1]; ++i)
        for (const std::vector<ClonePlace>* places : states) samples.push_back(toEnginePlace((*places)[i]));
    return samples;
}

} // namespace

std::vector<EngineMatrix> sampleCopies(const ObjectSettings& source, const std::vector<ParticlePlaces>& places,
                                       std::size_t copied, const ShutterSamples& shutter) {
    if (!shutter.isOn() || source.motionBlurMode == 0) return {};
    switch (source.object->GetType()) {
    case objectType::xParticles:
        return sampleParticles(source, places[copied], shutter);
    case pluginId::ScatterObject:
        return sampleScattered(source, places, copied, shutter);
    default:
        return {};
    }
}
