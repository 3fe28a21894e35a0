// From light to the colours of a screen: exposure, response curve, corrections, and the glow around bright things.
#pragma once

#include "render/renderer.h"
#include "render/shading/values.h"

#include <array>

namespace Lumora::Render {

class Imager {
public:
    explicit Imager(const NodeState* imager, const NodeState* postProcessing);

    // RGBA in place. The result is linear light again: what a screen shows once it is encoded. Without the curves
    // bright light stays as bright as it is.
    void map(std::vector<float>& picture, int width, int height, bool withCurves = true) const;
    // What post-processing adds to a linear picture; empty when it is off.
    std::vector<float> glow(const std::vector<float>& picture, int width, int height) const;
    bool glows() const { return bloom > 0 || glare > 0; }

private:
    // The steps to a screen, in the order of the artist's choice.
    enum class Step : std::uint8_t { response, gamma, lut };
    float toned(float v) const;            // between 0 and 1
    float after(Step step, float v) const; // of one value
    void applyLut(std::vector<float>& picture, int width, int height) const;
    void addRays(const std::vector<float>& bright, int width, int height, std::vector<float>& sum) const;
    void removeHotPixels(std::vector<float>& picture, int width, int height) const;

    float exposure = 1, gamma = 1, compression = 0, saturation = 1, toWhite = 0, vignetting = 0, hotPixels = 1;
    int response = 401;
    std::array<Step, 3> order{Step::response, Step::gamma, Step::lut};
    bool aces = false;
    bool neutral = false; // the curves change how bright a colour is, not its hue
    bool solid = false;   // what is partly there counts as all there
    Vec3 white{1};
    std::shared_ptr<const void> lut; // a processor of the colour library
    float lutStrength = 1;
    float bloom = 0, glare = 0, glareAngle = 0, glareBlur = 0, cutoff = 0;
    float rainbow = 0, rainbowShift = 0; // colours along the rays of the glare
    int glareRays = 3;
    static constexpr int kTable = 4096;
    std::vector<float> table; // the steps before a LUT over the square root of the value; linear again without one
};

} // namespace Lumora::Render
