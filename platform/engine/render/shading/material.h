// Materials, their emission and their media, made from the node store's records.
#pragma once

#include "render/shading/bsdf.h"
#include "render/shading/texture.h"

namespace Lumora::Render {

constexpr int kLightPasses = 8;

struct Emission {
    Texture color, distribution;   // tint and share by direction or place
    float power = 1, sampling = 1; // the second: how often it is asked, compared with others
    bool fixedBrightness = true;   // else the power is spread over the light's area
    bool doubleSided = false, visibleInDiffuse = true, visibleInSpecular = true, castsShadow = true;
    bool keepsPower = true;   // a larger instance is as bright as a whole, not in each place
    bool transparent = false; // glows for the camera also where its surface is not there
    int lightPass = 1;        // 1 to kLightPasses

    Vec3 radiance(const Point& point, float area) const;
    bool even() const { return color.constant() && distribution.constant(); }
    float estimate(float area) const; // of the mean brightness, to share out samples
};

// What bends the normals of a surface without moving it.
struct Relief {
    Texture bump, normalMap;
    bool hasBump = false, hasNormalMap = false;

    bool flat() const { return !hasBump && !hasNormalMap; }
    Vec3 normal(const Point& point) const { return flat() ? point.smoothNormal : bent(point); }

private:
    Vec3 bent(const Point& point) const;
};

// What a glossy layer is like besides its colours.
struct Finish {
    Texture roughness{0.F}, anisotropy{0.F}, rotation{0.F}; // the last in turns
    Texture filmWidth{0.F};                                 // micrometres
    float filmIor = 1.5F;
    int model = 0;  // of the facets: see finishOf()
    float halo = 0; // see Facets
    Relief relief;

    Facets facets(const Point& point) const;
    Vec3 film(const Point& point) const; // colours that a thin film leaves of what is reflected
    bool even() const;
};

// Of bodies that cut away what lies within them.
struct Clipping {
    bool on = false;
    bool closes = false; // else what it cuts is hollow
    int priority = 0;    // where several end at one place, the highest decides on the face of the cut
};

// What light meets below a skin.
struct Flesh {
    Vec3 absorption, scattering;
    float anisotropy = 0;
};

// What fills a volume. Coefficients are for one unit of length and a density of 1.
struct Medium {
    Vec3 absorption, scattering, emission;
    float anisotropy = 0; // -1 back, 1 forward
    int lightPass = 1;    // of its glow
    // Grids by their names, of scattering, absorption and emission; empty: those of the volume.
    std::array<std::string, 3> grids;
    bool blocky = false;             // cells show
    bool walks = false;              // light comes out only after many turns: lamps are not looked for inside
    Texture fleshColor, fleshRadius; // of what walks, by the place where light goes in: what comes back, and how far
    std::function<Vec3(float)> absorptionRamp, scatteringRamp, emissionRamp; // colour by grid value, may be empty
    Texture displacement{0.F};                                               // how far from a place it is read
    Texture absorptionShare{1.F}, scatteringShare{1.F};                      // of the above at a place

    Flesh flesh(Point point) const;
    Vec3 displace(Point& point) const; // the way that it went
    bool even() const { return absorptionShare.always(1) && scatteringShare.always(1); }
    bool clear() const { return maximum(absorption) <= 0 && maximum(scattering) <= 0 && maximum(emission) <= 0; }
};

struct Material {
    const ApiNode* node = nullptr;
    std::uint32_t id = 0; // by name, for id passes

    // One of several, the uppermost first: each covers a share of those below it, and the last all that is left.
    struct Part {
        std::shared_ptr<const Material> material;
        Texture share;
    };
    std::vector<Part> parts;
    int ways = 0; // to a surface, through parts and their parts

    // Layers over the rest, the uppermost first.
    struct Layer {
        NodeType type{};
        Finish finish;
        Texture opacity, color, edgeTint, transmitted{0.F}, filter{1.F};
        Texture ior{0.F}; // 0: a metal
    };
    std::vector<Layer> layers;

    Texture diffuse{0.F}, transmitted{0.F}, specular{0.F}, metalColor{1.F}, edgeTint{1.F}, glassColor{1.F};
    Texture metal{0.F}, glass{0.F}, coat{0.F}, coatColor{1.F}, sheen{0.F};
    Texture opacity{1.F}, matteRoughness{0.F}, frost{0.F}; // frost: roughness that only shows through glass
    Finish finish, coatFinish, sheenFinish;
    Relief relief;
    bool smooth = true, thin = false, hair = false, toon = false;
    bool softTerminator = false; // lamps fade out early where bumps turn away from them
    bool fakeShadows = false;    // lamps shine straight through, as if glass did not bend their light
    bool affectsAlpha = false;   // what lies behind the glass decides on the alpha
    bool holdout = false;        // cuts a hole into the picture
    bool sharpCaustics = false;  // neither bounded nor blurred
    int priority = 0;            // where bodies overlap the one with the highest is there
    bool shadowCatcher = false, portal = false;
    Clipping clipping;  // the rest of the material is that of the cuts
    bool unlit = false; // cuts show their plain colour
    Texture ior{1.5F}, coatIor{1.5F};
    float dispersion = 0;
    struct Capture {
        int customAov = -1; // 0 to 19
        Texture color;
    };
    std::vector<Capture> captures; // what it puts into such passes
    Steps steps, highlightSteps;   // may be empty
    Texture outlineColor{0.F};
    float outlineWidth = 0; // a line where the surface turns away from the eye: at smaller cosines
    bool litFromEye = false;
    std::shared_ptr<const Emission> emission;
    std::shared_ptr<const Medium> medium;
    std::shared_ptr<const Medium> skin;        // where light is not refracted but transmitted
    std::shared_ptr<const Surface> everywhere; // of an even material

    struct Edges {
        enum { off, fast, accurate, convex, concave };
        float radius = 0, roundness = 1;
        int mode = fast, samples = 8;
        bool withOthers = false;
    } edges; // that look rounded

    // The part that holds at a point.
    const Material& at(const Point& point, float random) const;
    Surface surface(const Point& point) const;
    Vec3 mainColor(const Point& point) const;            // without light
    bool even() const;                                   // the same everywhere
    bool opaque() const;                                 // no light goes straight through, anywhere
    bool isPane(const Point& point) const;               // lamps shine straight through its glass
    Vec3 passed(const Point& point) const;               // by the glass of a pane
    std::shared_ptr<const Emission> anyEmission() const; // its own or that of a part
};

Vec3 channelColor(int channel); // 0 all, 1 to 3 red, green and blue: what custom passes show of a thing
std::shared_ptr<const Material> compileMaterial(TextureCompiler& textures, const NodeState* node);
std::shared_ptr<const Emission> compileEmission(TextureCompiler& textures, const NodeState* node);
std::shared_ptr<const Medium> compileMedium(TextureCompiler& textures, const NodeState* node);

bool isMaterial(NodeType type);

} // namespace Lumora::Render
