// Render passes: which parts of the light, or which facts about the first surface, each of them collects.
#pragma once

#include "render/world/camera.h"

namespace Lumora::Render {

// How light came to the film.
struct Route {
    enum Source : std::uint8_t { emitter = 1, surroundings = 2, glow = 4 }; // glow: of a volume
    std::uint8_t source = emitter;
    Lobe lobe = Lobe::none; // at the first surface; none: seen directly
    // Where it was scattered first: in the open by a volume, or inside the body that the camera sees.
    enum Within : std::uint8_t { nothing, volume, body };
    Within within = nothing;
    int bounces = 0; // between light and camera
    int group = kAmbientGroup;
};

// Facts that only the denoiser asks for. It takes the colour out of the picture and puts it back: the share of light
// that the first surface returns, or its own light; white where nothing is hit. It keeps edges where surfaces turn.
constexpr int kSurfaceColor = -2;
constexpr int kSurfaceNormal = -6;
constexpr int kDeepPass = -3;  // the distance of what a sample met first
constexpr int kSky = -4;       // that the alpha channel leaves out of the picture
constexpr int kRemainder = -5; // light that no other denoised pass shows

// How some facts are to be told.
struct FactOptions {
    bool bump = false;         // by the normal that shades
    bool alphaShadows = false; // ambient occlusion: what is half there hides half
    bool backfaces = false;    // wireframe: red from behind
    bool shaded = false;       // wireframe: on a surface
    bool environment = false;  // global texture: also where nothing is hit
    int uvSet = 1;
    int after = 0; // custom passes: 1 also in reflections, 2 through refractions, 3 both
};

struct Pass {
    enum class Kind : std::uint8_t {
        beauty,
        light,    // a part of the light
        fact,     // about the first surface, with the beauty's samples
        info,     // the same, with samples of its own
        matte,    // coverage by ids
        denoised, // made from another pass
        output,   // composed from others
        noise,
        deep,    // the picture by distance
        effects, // what post-processing adds
    };
    int id = 0;
    Kind kind = Kind::beauty;
    float scale = 1;      // greatest value that a screen shows; of ambient occlusion, how far it looks
    float empty = 0;      // depth where nothing is hit; edges keep that of what is there
    int source = 0;       // denoised: the pass it is made from
    Texture texture{0.F}; // global texture passes
    FactOptions options;
    // Deep: things closer than this share of their distance are one, and a pixel holds no more than so many.
    float tolerance = 0;
    std::size_t mostThings = 1;
    bool hidden = false; // only kept for other passes
    bool collects() const { return kind != Kind::denoised && kind != Kind::output && kind != Kind::effects; }
    bool isInfo() const { return kind == Kind::info; }
    bool isLight() const; // which the imager exposes; a mask stays one
    // A screen shows value / range + zero: distances as shares of the greatest, and no movement as grey.
    float shownRange() const;
    float shownZero() const;
};

bool takes(int pass, const Route& route); // light passes
bool isCustom(int pass);                  // one that artists fill
// Normals, ids, distances and masks are not colours: they come as they are.
bool isData(int pass);

// What facts are taken from.
struct FirstHit {
    const World& world;
    const Ray& ray;
    const Interaction* surface; // null: nothing was hit
    const Camera& camera;
    const Bsdf* bsdf;
    float depth;   // along the camera's axis
    float opacity; // of everything up to there
};
Vec3 fact(const Pass& pass, const FirstHit& hit, Sampler& sampler);
std::uint32_t matteId(int pass, const FirstHit& hit);

// All passes that a render target asks for, beauty first.
std::vector<Pass> requestedPasses(const NodeRef& target, TextureCompiler& textures);
Pass deepPass(const NodeState& kernel);
Pass infoChannel(const NodeState& kernel); // that takes the place of the beauty

} // namespace Lumora::Render
