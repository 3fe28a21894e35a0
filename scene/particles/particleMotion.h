// Copies that move while the shutter is open.
#pragma once

#include "core/engine/transform.h"
#include "scene/motion/shutterSamples.h"
#include "scene/particles/particlePlaces.h"

// The copies of one object of a source: place after place, each with all its moments. Empty: they stand still.
std::vector<EngineMatrix> sampleCopies(const ObjectSettings& source, const std::vector<ParticlePlaces>& places,
                                       std::size_t copied, const ShutterSamples& shutter);
