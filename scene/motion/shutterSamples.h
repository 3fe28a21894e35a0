// The frames at which moving things are sampled for one image.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <vector>

struct ShutterSamples {
    Float64 fps = 25;
    Float64 present = 0;         // frame of the document
    std::vector<Float64> frames; // empty: nothing is blurred
    Bool isNew = true;           // false: the engine has samples of these frames

    ShutterSamples(const BaseDocument* document, Bool motionBlur);
    Bool isOn() const { return !frames.empty(); }
    Lumora::ApiTimeSampling getSampling() const { return getSampling(frames); }
    Lumora::ApiTimeSampling getSampling(const std::vector<Float64>& sampled) const; // of some of them
};
