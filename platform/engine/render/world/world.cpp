#include "render/world/world.h"

#include <utility>

namespace Lumora::Render {

namespace {

constexpr int kMaxLayers = 64; // of see-through surfaces on the way to a light

Affine objectSpace(const World& world, const Instance& instance, float time) {
    if (instance.motion < 0) return instance.toObject;
    return world.toWorld(instance, time).inverse();
}

// The instances are one geometry of the ray library: some 200 bytes each, and a scene with a moved object needs no
// more than a new tree over them.
void boundsOf(const RTCBoundsFunctionArguments* args) {
    const World& world = *static_cast<const World*>(args->geometryUserPtr);
    const Instance& instance = world.instances[args->primID];
    const Bounds& box = world.looks[instance.look].shape->bounds();
    Bounds b;
    if (instance.motion < 0) {
        b = box.transformed(instance.toWorld);
    } else {
        for (const Affine& place : world.placesOf(world.motions[instance.motion])) b.add(box.transformed(place));
    }
    *args->bounds_o = {b.low.x, b.low.y, b.low.z, 0, b.high.x, b.high.y, b.high.z, 0};
}

// Both callbacks: the ray in object space. False when the instance cannot be seen by it.
bool enter(const World& world, unsigned primitive, const RTCRay& ray, RTCRay& local) {
    const Instance& instance = world.instances[primitive];
    if (!(instance.visibility & ray.mask)) return false;
    const Affine toObject = objectSpace(world, instance, ray.time);
    const Vec3 origin = toObject.point({ray.org_x, ray.org_y, ray.org_z}),
               direction = toObject.vector({ray.dir_x, ray.dir_y, ray.dir_z});
    local = ray;
    local.org_x = origin.x;
    local.org_y = origin.y;
    local.org_z = origin.z;
    local.dir_x = direction.x;
    local.dir_y = direction.y;
    local.dir_z = direction.z;
    local.mask = ~0U;
    return dot(direction, direction) > 0;
}

void intersectInstance(const RTCIntersectFunctionNArguments* args) {
    if (!args->valid[0]) return;
    const World& world = *static_cast<const World*>(args->geometryUserPtr);
    auto& rayHit = *reinterpret_cast<RTCRayHit*>(args->rayhit);
    RTCRayHit local;
    if (!enter(world, args->primID, rayHit.ray, local.ray)) return;
    local.hit.geomID = RTC_INVALID_GEOMETRY_ID;
    local.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    rtcIntersect1(world.instances[args->primID].scene, &context, &local);
    if (local.hit.geomID == RTC_INVALID_GEOMETRY_ID) return;
    rayHit.ray.tfar = local.ray.tfar;
    rayHit.hit = local.hit;
    rayHit.hit.instID[0] = args->primID;
}

void occludedInstance(const RTCOccludedFunctionNArguments* args) {
    if (!args->valid[0]) return;
    const World& world = *static_cast<const World*>(args->geometryUserPtr);
    auto& ray = *reinterpret_cast<RTCRay*>(args->ray);
    RTCRay local;
    if (!enter(world, args->primID, ray, local)) return;
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    rtcOccluded1(world.instances[args->primID].scene, &context, &local);
    if (local.tfar < 0) ray.tfar = -kFar;
}

// Beyond this the ray library ends the program.
bool isSound(const Ray& ray) {
    constexpr float kFarthest = 1.8e18F;
    const auto fits = [](const Vec3& v) { return std::abs(v.x) + std::abs(v.y) + std::abs(v.z) < kFarthest; };
    return fits(ray.origin) && fits(ray.direction);
}

RTCRay libraryRay(const Ray& ray, std::uint8_t visibility) {
    return {ray.origin.x,
            ray.origin.y,
            ray.origin.z,
            ray.near,
            ray.direction.x,
            ray.direction.y,
            ray.direction.z,
            ray.time,
            ray.far,
            visibility,
            0,
            0};
}

} // namespace

World::~World() {
    if (scene) rtcReleaseScene(scene);
}

void World::commit() {
    for (Instance& instance : instances) {
        instance.scene = looks[instance.look].shape->scene();
        instance.visibility = looks[instance.look].layer.visibility;
    }
    scene = rtcNewScene(rayDevice());
    const RTCGeometry geometry = rtcNewGeometry(rayDevice(), RTC_GEOMETRY_TYPE_USER);
    rtcSetGeometryUserPrimitiveCount(geometry, unsigned(instances.size()));
    rtcSetGeometryUserData(geometry, this);
    rtcSetGeometryBoundsFunction(geometry, boundsOf, nullptr);
    rtcSetGeometryIntersectFunction(geometry, intersectInstance);
    rtcSetGeometryOccludedFunction(geometry, occludedInstance);
    rtcCommitGeometry(geometry);
    rtcAttachGeometry(scene, geometry);
    rtcReleaseGeometry(geometry);
    rtcCommitScene(scene);
    RTCBounds b;
    rtcGetSceneBounds(scene, &b);
    if (b.lower_x <= b.upper_x) bounds = {{b.lower_x, b.lower_y, b.lower_z}, {b.upper_x, b.upper_y, b.upper_z}};
}

Affine World::toWorld(const Instance& instance, float time) const {
    return instance.motion < 0 ? instance.toWorld : placeAt(placesOf(motions[instance.motion]), time);
}

std::uint32_t World::numberOf(const ApiNode* node, std::uint32_t name) const {
    const auto found = twins.find(node);
    return found == twins.end() ? name : mixBits(name, found->second);
}

bool World::leaves(const Ray& ray, const RTCHit& hit) const {
    const Affine toObject = objectSpace(*this, instances[hit.instID[0]], ray.time);
    return dot({hit.Ng_x, hit.Ng_y, hit.Ng_z}, toObject.vector(ray.direction)) > 0;
}

namespace {

// The bodies that a ray has come into.
class Entered {
public:
    void add(std::uint32_t instance) {
        if (count < std::ssize(list)) list[std::size_t(count++)] = instance;
    }
    bool has(std::uint32_t instance) const {
        return std::find(list.begin(), list.begin() + count, instance) != list.begin() + count;
    }

private:
    std::array<std::uint32_t, 16> list{};
    std::ptrdiff_t count = 0;
};

} // namespace

// Whether a surface is cut away shows behind it, where the ray enters or leaves the next clipping body.
bool World::intersect(const Ray& ray, std::uint8_t visibility, RTCRayHit& hit) const {
    if (!clips) return nearest(ray, visibility, hit);
    constexpr int kMostSurfaces = 256;
    RTCRayHit next, cut;
    bool found = false; // `hit` holds a surface
    bool atCut = false; // the ray has just left, at `cut`, a clipping body that closes what it cuts
    bool metCut = false, beganWithin = false; // a clipping body
    Entered entered;
    Ray rest = ray;
    for (int i = 0; i < kMostSurfaces && nearest(rest, visibility, next); ++i) {
        rest.near = next.ray.tfar * (1 + 1e-5F) + 1e-5F;
        const bool out = leaves(ray, next.hit);
        const std::uint32_t instance = next.hit.instID[0];
        if (const Look& look = looks[instances[instance].look]; look.clips) {
            if (!std::exchange(metCut, true)) beganWithin = out;
            if (found && !out) return true;
            found = false;
            if ((atCut = out && look.closesCuts)) cut = next;
            continue;
        }
        if (!out) entered.add(instance);
        if (found) continue;
        // A body that is left here was cut where the clipping body ended. A room around both was not.
        const bool isCut = atCut && out && (beganWithin || entered.has(instance));
        hit = isCut ? cut : next;
        found = true;
        if (isCut) return true;
    }
    return found;
}

bool World::nearest(const Ray& ray, std::uint8_t visibility, RTCRayHit& hit) const {
    hit.ray = libraryRay(ray, visibility);
    hit.hit.geomID = RTC_INVALID_GEOMETRY_ID;
    hit.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    if (isSound(ray)) rtcIntersect1(scene, &context, &hit);
    return hit.hit.geomID != RTC_INVALID_GEOMETRY_ID;
}

// The mean normal of what lies around a point. Short rays along all three axes find it, also beyond an edge.
Vec3 World::rounded(const Ray& ray, const Interaction& i) const {
    const Point& p = i.point;
    const Material::Edges& e = i.material->edges;
    const Frame frame(p.geometricNormal);
    const Vec3 axes[] = {frame.x, frame.y, frame.z};
    Vec3 sum = p.smoothNormal * 1e-3F; // in case that none is found
    const int samples = e.mode == Material::Edges::fast ? (e.samples + 1) / 2 : e.samples;
    for (int k = 0; k < samples; ++k) {
        const Vec2 d = sampleDisk(randomPair(p, k));
        const Vec3 way = axes[k % 3], from = (axes[(k + 1) % 3] * d.x + axes[(k + 2) % 3] * d.y - way) * e.radius;
        Ray probe{p.position + from, way, 0, 2 * e.radius, ray.time};
        for (RTCRayHit hit; intersect(probe, kToOthers, hit); probe.near = hit.ray.tfar * (1 + 1e-5F) + 1e-6F) {
            if (hit.hit.instID[0] != i.instance && !e.withOthers) continue;
            const Affine toObject = objectSpace(*this, instances[hit.hit.instID[0]], ray.time);
            const Vec3 n = normalize(toObject.transposed({hit.hit.Ng_x, hit.hit.Ng_y, hit.hit.Ng_z})),
                       beside = from + way * hit.ray.tfar;
            const float bent = dot(beside, n - p.geometricNormal), // above 0: convex
                near = 1 - dot(beside, beside) / (e.radius * e.radius);
            if (near <= 0 || (e.mode == Material::Edges::convex && bent < -1e-6F) ||
                (e.mode == Material::Edges::concave && bent > 1e-6F))
                continue;
            // An axis finds a surface as often as it faces that axis.
            sum += n * near / (std::abs(dot(n, axes[0])) + std::abs(dot(n, axes[1])) + std::abs(dot(n, axes[2])));
        }
    }
    return normalize(lerp(p.smoothNormal, normalize(sum), e.roundness));
}

Interaction World::interaction(const Ray& ray, const RTCRayHit& hit, RayKind kind, float random, bool mapped) const {
    Interaction i;
    i.instance = hit.hit.instID[0];
    const Instance& instance = instances[i.instance];
    i.look = &looks[instance.look];
    Point& p = i.point;
    p.toObject = objectSpace(*this, instance, ray.time);
    p.distance = hit.ray.tfar;
    p.time = ray.time;
    p.direction = ray.direction;
    p.position = ray.origin + ray.direction * p.distance;
    p.object = p.toObject.point(p.position);
    p.ray = kind;
    p.instanceId = instance.id;
    p.layerColor = i.look->layer.color;
    p.world = this;
    p.instance = i.instance;
    // Others at each place, also where nothing asks for a random number.
    const auto bits = [](float v) { return std::bit_cast<std::uint32_t>(v); };
    p.random = toUnit(mixBits(mixBits(bits(hit.hit.u), bits(hit.hit.v)), bits(random)));
    mapped |= !i.look->even;
    i.slot = i.look->shape->complete(hit.hit, mapped, p);
    i.hair = i.look->shape->isHair(hit.hit);
    const Affine toWorld = this->toWorld(instance, ray.time);
    p.instancePosition = toWorld.offset;
    p.geometricNormal = normalize(p.toObject.transposed(p.geometricNormal));
    p.smoothNormal = normalize(p.toObject.transposed(p.smoothNormal));
    if (mapped || i.hair) {
        p.tangentU = toWorld.vector(p.tangentU);
        p.tangentV = toWorld.vector(p.tangentV);
    }
    p.backSide = !i.hair && dot(p.geometricNormal, ray.direction) > 0;
    const auto& materials = i.look->materials;
    i.material = &materials[std::clamp(i.slot, 0, int(materials.size()) - 1)]->at(p, random);
    if (!i.material->smooth) p.smoothNormal = p.geometricNormal;
    p.lift = p.backSide || !i.material->smooth ? Vec3{} : toWorld.vector(p.lift);
    // Behind a matte surface nobody sees it.
    const bool seen = kind != RayKind::shadow && kind != RayKind::diffuse;
    if (seen && i.material->edges.radius > 0 && !i.hair) p.smoothNormal = rounded(ray, i);
    p.normal = i.material->relief.normal(p);
    return i;
}

Vec3 World::transmittance(Ray ray, Sampler& sampler, bool alphaShadows) const {
    Vec3 passed{1};
    if (!seeThrough) {
        RTCRay r = libraryRay(ray, kToShadows);
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        if (isSound(ray)) rtcOccluded1(scene, &context, &r);
        return r.tfar < 0 ? Vec3{} : passed;
    }
    for (int layer = 0; layer < kMaxLayers; ++layer) {
        RTCRayHit hit;
        if (!intersect(ray, kToShadows, hit)) return passed;
        if (looks[instances[hit.hit.instID[0]].look].opaque) return {};
        const Interaction i = interaction(ray, hit, RayKind::shadow, sampler.next());
        float opacity = saturate(luminance(i.material->opacity(i.point))) * i.look->layer.opacity;
        if (!alphaShadows && opacity > 0) opacity = 1;
        const Vec3 glass = i.material->isPane(i.point) ? i.material->passed(i.point) : Vec3{};
        passed *= lerp(Vec3{1}, glass, opacity);
        if (maximum(passed) < 1e-4F) return {};
        ray.near = hit.ray.tfar * (1 + 1e-5F) + 1e-5F;
        if (ray.near >= ray.far) return passed;
    }
    return {};
}

float Volume::value(int kind, Vec3 at) const {
    if (channels == 0) return 1;
    if (channel[kind] < 0 || channel[kind] >= channels) return 0;
    const auto data = array<float>(values.get());
    // Cells have their value in the middle.
    const Vec3 p = at - Vec3{0.5F}, low = each(p, [](float v) { return std::floor(v); }), f = p - low;
    float sum = 0;
    for (int i = 0; i < 8; ++i) {
        const int dx = i & 1, dy = (i >> 1) & 1, dz = i >> 2;
        const int x = std::clamp(int(low.x) + dx, 0, int(resolution.x) - 1),
                  y = std::clamp(int(low.y) + dy, 0, int(resolution.y) - 1),
                  z = std::clamp(int(low.z) + dz, 0, int(resolution.z) - 1);
        const std::size_t index =
            ((std::size_t(z) * std::size_t(resolution.y) + y) * std::size_t(resolution.x) + x) * channels +
            channel[kind];
        sum += (dx ? f.x : 1 - f.x) * (dy ? f.y : 1 - f.y) * (dz ? f.z : 1 - f.z) * data[index];
    }
    return sum * scale[kind];
}

} // namespace Lumora::Render
