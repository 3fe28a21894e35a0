// Follows light from the camera back to its sources.
#pragma once

#include "render/film/passes.h"
#include "render/lightGuide.h"
#include "render/shading/media.h"

#include <optional>

namespace Lumora::Render {

// What the kernel node asks for.
struct Kernel {
    explicit Kernel(const NodeState* node);

    int maxSamples = 128;
    float filterSize = 1.2F; // pixels
    int diffuseDepth = 16, glossyDepth = 16, scatterDepth = 8;
    int blurredDepth = -1; // of blurred reflections, where they have a limit of their own
    float reach = kFar;    // of light from the surroundings, for ambient occlusion
    float clamp = 1e6F, causticBlur = 0.02F;
    bool staticNoise = false;
    std::uint32_t noise = 0; // each number stands for another
    bool alphaChannel = false, keepEnvironment = true, deepImage = false, deepRenderPasses = false;
    std::optional<Pass> infoChannel; // that takes the place of the beauty
    float infoOpacity = 1;           // below 1: what is as opaque counts as all there, the rest as missing
    enum { spread, filtered, centered };
    int sampling = spread;     // of pixels: else time and lens stand still, and the place may
    int infoSampling = spread; // the same for the info passes beside the beauty
    bool sharesSamples() const { return infoChannel || (infoSampling == spread && infoOpacity >= 1); }
    bool alphaShadows = true;                   // what is partly there lets a part of the light pass
    bool irradianceMode = false;                // the first surface is white
    bool nestedDielectrics = false;             // bodies that overlap have priorities
    Vec3 toonShadowAmbient;                     // light in the shadows of cartoons
    Vec3 white{1};                              // colour of light without one
    std::shared_ptr<const Environment> ambient; // around ambient occlusion, may be null
    std::uint32_t groups = ~0U;                 // lights that shine, by their group
};

class Integrator {
public:
    Integrator(const World& world, const LightGuide& guide, const Camera& camera, const Kernel& kernel,
               const std::vector<Pass>& passes);

    // One sample of a pixel: four numbers for each pass; a matte's first is its id, bit by bit.
    // `notes` (or null) take what the path finds out about the lights.
    void sample(int x, int y, std::uint32_t index, bool beauty, bool info, float* values,
                LightGuide::Notes* notes) const;

private:
    struct Path; // what one sample knows on its way
    void follow(Path& path, int x, int y) const;
    void addToOtherLayers(Path& path) const;
    void add(Path& path, const Vec3& light, const Route& route) const;
    void addSurroundings(Path& path) const;
    void addEmission(Path& path, const Interaction& i) const;
    void addFacts(Path& path, const Interaction* i, const Bsdf* bsdf, float opacity) const;
    void addFactsBehindFog(Path& path, const Ray& ray, const RTCRayHit* hit, int x, int y) const;
    void addFactsBehindGlass(Path& path, Interaction i, Surface surface) const;
    void addMirroredFacts(Path& path, const Interaction& i, const Bsdf& bsdf) const;
    void addCustomFacts(Path& path, const Interaction& i) const;
    bool isThere(const Path& path, int pass) const;
    // From a lamp that is chosen for the place: one of so many samples, each with its own part of the lamps.
    void addLight(Path& path, const Interaction& i, const Bsdf& bsdf, int part, int parts) const;
    bool scatterInMedia(Path& path, float far) const;
    void addGlow(Path& path, const Media::Glow& glow) const;
    Vec3 visible(Path& path, const Vec3& point, const Vec3& from, const LightSample& chosen,
                 const Medium* inside) const;
    bool catchShadow(Path& path, const Interaction& i) const;
    bool isWithinAnother(Path& path, const Interaction& i, Surface& surface) const;
    void disperse(Path& path, const Material& glass, Surface& surface) const;
    bool aims(const Bsdf& bsdf) const;
    void goThrough(Path& path, const Interaction& i, Lobe by) const;
    bool bounce(Path& path, const Interaction& i, const Bsdf& bsdf) const;
    bool shines(int group) const { return kernel.groups >> group & 1; }
    int indexOf(int pass) const;

    const World& world;
    const LightGuide& guide;
    const Camera& camera;
    const Kernel& kernel;
    const std::vector<Pass>& passes;
    std::vector<Interaction> aroundCamera;                    // bodies that it stands in, such as the sea
    std::vector<int> lightPasses, factPasses, mirroredPasses; // their indices
    int shadow, layerShadows, layerReflections, shadowOpacity, irradiance, lightDirection, volumeMask, volumeFront,
        volumeBack, distance, sky, surfaceColor, surfaceNormal;
    bool splitLobes;
    bool showsMeanLight; // a pass shows the mean of all lights, by their power
};

// The point moved off its surface, towards where a ray goes. The longer the way to it, the less exact is its place.
inline Vec3 lifted(const Point& point, const Vec3& normal, const Vec3& direction) {
    const auto [x, y, z] = point.position;
    const float size = std::max(maximum({std::abs(x), std::abs(y), std::abs(z)}), std::max(point.distance, 0.1F));
    const float side = dot(normal, direction);
    const Vec3 surface = point.onHair && side < 0 ? point.position + point.lift : point.position;
    return surface + normal * std::copysign(size * 2e-5F, side);
}

} // namespace Lumora::Render
