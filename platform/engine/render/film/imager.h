// From light to the colours of a screen: exposure, response curve, corrections, and the glow around bright things.
#pragma once

#include "render/renderer.h"
#include "render/shading/values.h"

#include <array>

namespace Lumora::Render {

class Imager {
public:
    explicit Imager(const NodeState* imager, const NodeState* postProcessing);

    // RGBA in place. The result is linear light again: what a screen shows once it is encoded.
    void map(std::vector<float>& picture, int width, int height) const;
    // What post-processing adds to a linear picture; empty when it is off.
    std::vector<float> glow(const std::vector<float>& picture, int width, int height) const;
    bool glows() const { return bloom > 0 || glare > 0; }

private:
    float curve(float v) const;
    void removeHotPixels(std::vector<float>& picture, int width, int height) const;

    float exposure = 1, gamma = 1, compression = 0, saturation = 1, toWhite = 0, vignetting = 0, hotPixels = 1;
    int response = 401;
    bool aces = false;
    Vec3 white{1};
    std::shared_ptr<const void> lut; // a processor of the colour library
    float lutStrength = 1;
    float bloom = 0, glare = 0, glareAngle = 0, cutoff = 0;
    int glareRays = 3;
    static constexpr int kTable = 4096;
    std::vector<float> table; // the curve over the square root of the value, linear again unless a LUT follows
};

} // namespace Lumora::Render
