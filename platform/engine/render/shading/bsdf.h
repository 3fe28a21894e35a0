// How a surface scatters light: one layered model that gives back all the light that it does not absorb.
//
// Every lobe is defined by the density with which its directions are sampled. The usual microfacet model loses the
// light that bounces between the facets; here it leaves with the rest, so a white surface stays white at any roughness.
#pragma once

#include "render/sampling.h"

#include <functional>
#include <vector>

namespace Lumora::Render {

enum class Lobe : std::uint8_t { none, diffuse, reflection, refraction, transmission };

constexpr std::size_t kMostCovers = 4; // more do not show

// What a layer's facets are like.
struct Facets {
    float roughness = 0;
    float stretch = 0;    // of the highlights: 1 along the tangent, -1 across
    float halo = 0;       // share of the light that goes far beyond the highlight; below 0: that keeps to its middle
    Vec3 normal, tangent; // of the layer alone; 0: those of the surface
};

// A layer over the rest: it gives back a part of the light and lets the other part through.
struct Cover {
    Lobe lobe = Lobe::reflection; // or diffuse
    bool grazing = false;         // a soft sheen that only shows from the side
    float share = 1;              // of the surface that it covers
    float ior = 0;                // 0: a metal, which lets nothing through
    Facets facets;
    Vec3 color{1}, edgeTint{1};
    Vec3 transmitted; // light that a diffuse layer lets through, without direction
    Vec3 filter{1};   // colour of what goes on to the layers below
};

using Steps = std::function<Vec3(float)>; // how bright a cartoon's surface is, by the cosine of the light's direction

// What a material says about one point. Layers from the top: covers, coating, sheen, then metal, glass or the opaque
// base.
struct Surface {
    std::vector<Cover> covers; // the uppermost first
    Vec3 diffuse, transmitted; // base: reflected and let through, without direction
    Vec3 sheen;                // at grazing angles
    Vec3 specular{1};          // colour of the reflection on base and glass
    Vec3 metalColor{1}, edgeTint{1};
    Vec3 glassColor{1}, coatColor{1};
    Vec3 glow;                            // of what looks the same in any light
    float metal = 0, glass = 0, coat = 0; // shares, 0 to 1
    float matteRoughness = 0;             // 1: as flat as the moon
    float frost = 0;                      // roughness of what goes through glass, beyond that of the facets
    Facets facets, coatFacets, sheenFacets;
    float ior = 1.5F, coatIor = 1.5F;
    bool thin = false; // glass without inside: light goes straight on
    bool hair = false; // a strand along the facets' tangent: their stretch is the tilt of its scales, the roughness of
                       // what is matte that around the strand
    bool toon = false; // highlights lie on its tone, and take nothing from it
    const Steps *steps = nullptr, *highlightSteps = nullptr; // the second by the share of the highlight's brightness
};

class Bsdf {
public:
    // `toEye` points away from the surface; normals are on its side.
    Bsdf(const Surface& surface, const Vec3& toEye, const Vec3& geometricNormal, const Vec3& shadingNormal,
         bool fromInside);

    struct Sample {
        Vec3 direction;
        Vec3 weight; // of the light from there: value / pdf
        float pdf = 0;
        Lobe lobe = Lobe::none;
        bool blurred = false; // the highlight is wider than that of a mirror
    };
    Sample sample(float pick, Vec2 u) const; // no lobe: the light is absorbed
    // With the cosine, and the density of sample(); of one lobe, or of all for none.
    Vec3 evaluate(const Vec3& direction, float& pdf, Lobe only = Lobe::none) const;
    // The same, but matte lobes are lit as if the surface were as smooth as its normals say.
    Vec3 lit(const Vec3& direction, float& pdf, Lobe only = Lobe::none) const;
    Vec3 albedo(Lobe lobe) const; // share of the light that a lobe gives back, about

private:
    // Directions as a layer sees them.
    struct View {
        Frame frame; // around its shading normal
        Vec3 eye;    // in the frame
    };
    struct Layer {
        Lobe lobe = Lobe::none; // refraction stands for glass, which also reflects
        Vec3 weight;
        Vec3 f0, f90; // reflectance along and across the facets' normal; of glass: colours of reflection, refraction
        Vec3 albedo;  // expected from here
        std::uint8_t view = 0;
        enum Kind : std::uint8_t { usual, clear, hair } kind = usual; // clear: glass that reflects nothing
        std::uint8_t order = 0;                                       // of hair: see HairLobe
        float roughness = 0;                                          // of matte ones
        Vec2 alpha{1, 1}, steep;           // width of the highlight along the view's axes, and 1 / it
        float probability = 0, facets = 0; // facets: see facetShare()
    };
    std::uint8_t addView(const Facets& facets); // 0 when it is that of the surface
    Layer* add(const Layer& layer) {            // its place; none when it is black
        if (maximum(layer.albedo) <= 0) return nullptr;
        layers[count] = layer;
        return &layers[count++];
    }
    void addGlossy(const Layer& layer, const Facets& facets, float alpha);
    void addGlass(const Surface& surface, Vec3 share, float alpha);
    void addHair(const Surface& surface, Vec3 rest);
    void cover(const Cover& cover, Vec3& rest);
    void shareOut(); // the samples among the layers

    const View& seenBy(std::uint8_t own) const { return own ? others[own - 1] : view; }
    bool bends() const { return !thin && std::abs(eta - 1) > 1e-3F; }
    float mirrored(const Layer& glass, float cosine) const;                    // share of what meets its facets
    Vec3 matte(const Layer& layer, const Vec3& direction, float cosine) const; // what it sends back into a direction
    // How rough surfaces and cartoons differ there from an even one.
    Vec3 shaded(const Layer& layer, const Vec3& direction, float cosine) const;
    Vec3 stepped(float density, float brightest) const;
    void density(const Vec3& direction, bool reflected, bool withMatte, Vec3& value, float& pdf, Lobe only) const;
    Vec3 evaluate(const Vec3& direction, bool withMatte, float& pdf, Lobe only) const;

    Vec3 normal, toEye; // the first that of the real surface
    View view;
    float eta; // index of refraction behind the surface over that in front
    bool thin;
    bool flat = false; // nothing is sent through the real surface
    const Steps *steps, *highlightSteps;
    int count = 0, otherCount = 0;
    union { // none is made before it is needed: this happens at each hit
        std::array<Layer, 12 + 2 * kMostCovers> layers;
    };
    union {
        std::array<View, 2 + kMostCovers> others; // of layers with a normal or tangent of their own
    };
};

constexpr float kMirrorIndex = 1e6F; // of what reflects alike from all sides
// Reflectance at the border of two clear materials; eta is the index behind over the one in front.
float fresnel(float cosine, float eta);
constexpr float normalReflectance(float ior) {
    return (ior - 1) * (ior - 1) / ((ior + 1) * (ior + 1));
}

} // namespace Lumora::Render
