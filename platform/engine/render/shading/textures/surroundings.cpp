// Textures that show what lies near a point: they send short rays from it.
#include "render/shading/textures/drawing.h"
#include "render/world/world.h"

namespace Lumora::Render {

namespace {

enum Objects { all, self, others };
enum Space { worldSpace = 1, objectSpace = 3 }; // else that of the normal
constexpr int kRays = 4;                        // for each look at the texture

// The nearest of the chosen objects on a ray's way.
bool meets(const Point& p, Ray ray, std::uint8_t visibility, int objects, RTCRayHit& hit) {
    for (; p.world->intersect(ray, visibility, hit); ray.near = behind(hit.ray.tfar))
        if (objects == all || (hit.hit.instID[0] == p.instance) == (objects == self)) return true;
    return false;
}

// How far the surface that was hit lies above a place, along a normal. Where a coarse mesh stands for a smooth surface,
// its normals tell that better than its facets do.
float heightOf(const World& world, const Ray& ray, const RTCRayHit& hit, Vec3 place, Vec3 normal) {
    const Instance& instance = world.instances[hit.hit.instID[0]];
    Point there;
    world.looks[instance.look].shape->complete(hit.hit, false, there);
    const Vec3 way = ray.origin + ray.direction * hit.ray.tfar - place;
    const float height = dot(way, normal);
    if (there.lift == Vec3{}) return height;
    const Vec3 along = way - normal * height,
               smooth = normalize(world.toWorld(instance, ray.time).inverse().transposed(there.smoothNormal));
    const float most = length(along), slope = -dot(smooth, along) / std::max(0.1F, std::abs(dot(smooth, normal)));
    return std::clamp(slope / 2, -most, most); // from none at the place itself
}

// White where nothing is near.
Texture dirt(TextureCompiler& c, const NodeState& n) {
    const Texture map = c.on(n, Pin::radiusMap);
    const Vec3 bias = triple(n, Pin::offset);
    const float radius = number(n, Pin::radius), strength = number(n, Pin::strength),
                gather = 1 / std::max(0.01F, number(n, Pin::distribution)), tolerance = number(n, Pin::tolerance);
    const float spread = saturate(number(n, Pin::spread)), details = number(n, Pin::details);
    const bool inside = flag(n, Pin::invertNormal);
    return Texture::Function(
        [=, objects = integer(n, Pin::includeObjectMode), space = integer(n, Pin::biasSpace)](const Point& p) {
            const float reach = radius * map(p).x;
            if (!p.world || reach <= 0) return Vec3{1};
            const Vec3 normal = p.backSide != inside ? -p.geometricNormal : p.geometricNormal;
            const Frame frame(normal);
            const Vec3 aside = space == worldSpace    ? bias
                               : space == objectSpace ? p.toObject.inverse().vector(bias)
                                                      : frame.toWorld(bias);
            // The longer the way to a place, the further it may lie beside its surface.
            const float beside = 2e-5F * std::max(1.F, p.distance);
            const Vec3 above = p.position + normal * std::max(reach * 1e-3F, std::min(reach * 0.1F, beside));
            float open = 0;
            for (int i = 0; i < kRays; ++i) {
                const Vec2 u = randomPair(p, i);
                const Vec3 local = sampleCosine({std::pow(u.x, gather), u.y}) * Vec3{spread, spread, 1},
                           way = normalize(frame.toWorld(local) + aside);
                const Ray ray{above, way, 0, reach, p.time};
                RTCRayHit hit;
                const float far = meets(p, ray, kToDirt, objects, hit) ? hit.ray.tfar / reach : 1;
                // Details are what lies within the first tenth.
                open += (far - details * (1 - saturate(10 * far))) / kRays;
            }
            return Vec3{saturate(1 - strength * std::max(0.F, 1 - open - tolerance))};
        });
}

// The surface around is felt from above: lower than the point's own plane is convex, higher is concave.
Texture curvature(TextureCompiler& c, const NodeState& n) {
    enum { concave = 1, convex };
    const Texture map = c.on(n, Pin::radiusMap);
    const float radius = number(n, Pin::radius), strength = number(n, Pin::strength), offset = number(n, Pin::offset),
                tolerance = number(n, Pin::tolerance), spread = saturate(number(n, Pin::spread));
    const int mode = integer(n, Pin::curvatureMode), objects = integer(n, Pin::includeObjectMode);
    return Texture::Function([=, inside = flag(n, Pin::invertNormal)](const Point& p) {
        const float reach = radius * map(p).x;
        if (!p.world || reach <= 0) return Vec3{};
        const Vec3 normal = p.backSide != inside ? -p.smoothNormal : p.smoothNormal;
        const Frame frame(normal);
        float height = 0;
        for (int i = 0; i < kRays; ++i) {
            const Vec2 d = sampleDisk(randomPair(p, i));
            const Vec3 above = p.position + ((frame.x * d.x + frame.y * d.y) * spread + normal) * reach;
            const Ray ray{above, -normal, 0, 2 * reach, p.time};
            RTCRayHit hit;
            const bool found = meets(p, ray, kToCurvature, objects, hit);
            height += (found ? heightOf(*p.world, ray, hit, p.position, normal) / reach : -1) / kRays;
        }
        const float bent = mode == concave ? height : mode == convex ? -height : std::abs(height);
        return Vec3{saturate(strength * std::max(0.F, bent - tolerance) + offset)};
    });
}

constexpr Drawing kDrawings[] = {{NodeType::dirtTexture, dirt}, {NodeType::curvatureTexture, curvature}};

} // namespace

constinit const std::span<const Drawing> drawings::surroundings = kDrawings;

} // namespace Lumora::Render
