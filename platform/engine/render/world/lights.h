// Lamps and glowing surfaces: which one is sampled, and what arrives from it.
#pragma once

#include "render/shading/material.h"

namespace Lumora::Render {

class World;
struct GlowingPart;

enum LightGroup { kSunGroup = 0, kAmbientGroup = 1 }; // then the light passes 1 to 8, from 2

struct LightPlace {
    Vec3 position, direction{0, 0, -1}; // directional and sun: towards the light; others: away from it
    // Edges of a parallelogram, from the corner at `position`; its direction is as long as its area. Else the axes of
    // a lamp without a surface, for its picture.
    Vec3 across{1, 0, 0}, up{0, 1, 0};

    LightPlace carriedBy(const Affine& carrier) const; // of a lamp without a surface, or a sphere
};

struct Light : LightPlace {
    enum class Kind { point, spot, directional, sun, sphere, parallelogram, mesh, environment };
    Kind kind = Kind::point;
    std::vector<Affine> ways; // what carries it while the shutter is open, when such a light moves
    float radius = 0;
    float cosOuter = -1, cosInner = -1; // of a spot's cone or the sun's disk
    struct Doors {                      // how far they are open, as shares of the cone: right, left, upper, lower
        std::array<float, 4> open;
        float hardness = 0;
    };
    std::shared_ptr<const Doors> doors; // of a spot, may be null
    float area = 0;
    std::int32_t instance = -1;
    std::uint32_t look = 0;
    std::shared_ptr<const Emission> emission;
    std::shared_ptr<const GlowingPart> part; // of a mesh
    Vec3 radiance;                           // of the sun, and of a surface that glows alike everywhere; else 0
    int group = kAmbientGroup;
    float power = 0; // estimated

    LightPlace placeAt(float time) const;
    bool distant() const { return kind == Kind::directional || kind == Kind::sun || kind == Kind::environment; }
};

// Light that reaches a point from one direction.
struct LightSample {
    Vec3 direction;
    float distance = kFar;
    Vec3 radiance;
    float pdf = 0;      // over directions, with the choice of the light
    bool point = false; // only this way finds it
    bool castsShadow = true;
    bool surroundings = false; // from all sides: may be blocked nearby only
    bool toDiffuse = true, toSpecular = true;
    int group = kAmbientGroup;
    int light = -1; // its index
};

// Chooses lights at random.
class LightChoice {
public:
    // By their power: half of the samples for what is far away, half for what is near.
    void build(const std::vector<Light>& lights);
    void build(std::vector<float> probabilities); // sum up to one, or none shines
    int pick(float& random) const;                // -1 without lights; what is left of the number is random again
    int count() const { return candidates; }      // lights that are ever chosen
    float probability(int light) const { return light >= 0 && light < int(weights.size()) ? weights[light] : 0; }

private:
    std::vector<float> weights, sums;
    int candidates = 0;
};

// One lamp or glowing surface, chosen at random, as seen from a point.
LightSample sampleLight(const World& world, const LightChoice& choice, const Vec3& from, float time, float pick,
                        Vec2 u);
// How likely sampleLight() finds a point that a ray hit.
float lightPdf(const World& world, const LightChoice& choice, int light, Vec3 from, const Point& hit);

} // namespace Lumora::Render
