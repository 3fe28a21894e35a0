// Light on its way through fog, smoke and the insides of things.
#pragma once

#include "render/world/world.h"

namespace Lumora::Render {

// The media along a piece of a ray.
class Media {
public:
    // `inside`: the medium of the object that the ray is in, or null.
    Media(const World& world, const Medium* inside, const Ray& ray, float far, std::uint8_t visibility);
    bool empty() const { return segments == 0; }

    // Where the light is next scattered; false when it passes. `weight` is what is left of it, `glow` what it gains, by
    // light pass.
    using Glow = std::array<Vec3, kLightPasses>;
    struct Event {
        float distance = 0, anisotropy = 0;
        const Volume* volume = nullptr; // null: no grid
    };
    bool scatter(Sampler& sampler, Vec3& weight, Glow& glow, Event& event) const;
    Vec3 transmittance(Sampler& sampler) const;
    Vec3 roughTransmittance() const; // without noise
    // The volumes that one would say to see along the ray, and where they begin to hide what lies behind.
    std::vector<std::pair<float, const Volume*>> seen() const;
    float front() const { return from; }
    // The first and the last place on the ray where there is something, to half a thousandth of the way; the same twice
    // when there is nothing.
    std::pair<float, float> extent() const;

private:
    struct Coefficients {
        Vec3 absorption, scattering;
        float anisotropy = 0;
        const Volume* volume = nullptr;
    };
    // What the textures of a medium say. They are slow, and asked again after half a cell.
    struct Reading {
        float from = 0, to = -1;
        Vec3 place, absorption{1}, scattering{1}; // the first: how far away the grid is read
    };
    struct Segment {
        const Medium* medium;
        const Volume* volume; // null: no grid
        Affine toObject;      // of the grid, as it stands at the ray's time
        float from, to, majorant;
        mutable Reading reading;
    };
    // Where to look next: after so much matter, were all as dense as the majorant says. Each stretch has its own, so
    // that a small thick cloud in a long thin beam needs no more steps than alone.
    struct Stop {
        float distance, majorant;
    };
    Stop stopAfter(float distance, float depth) const;
    const Medium* evenFilling() const; // when it is all there is, the same everywhere
    const Reading& read(const Segment& segment, float distance) const;
    void add(const Medium* medium, const Volume* volume, const Affine& toObject, float from, float to, float most);
    Coefficients at(float distance, Vec3 share = {}, Glow* glow = nullptr) const; // adds that share of its glow
    void add(const Segment& segment, float distance, Vec3 share, Glow* glow, Coefficients& sum) const;

    static constexpr int kMost = 8; // that overlap
    Segment list[kMost];
    int segments = 0;
    const Ray& ray;
    float from = kFar, to = 0;
    bool anyGlows = false;
};

// Light below a skin: on to its next turn, or up to the surface, which is `far` away. False there.
bool walk(const Flesh& flesh, float far, Sampler& sampler, Ray& ray, Vec3& throughput);

// Scattering in a medium: the density of directions, the same for choosing them.
float phase(float cosine, float anisotropy);
Vec3 samplePhase(Vec3 direction, float anisotropy, Vec2 u);

} // namespace Lumora::Render
