#include "render/world/world.h"

#include <utility>

namespace Lumora::Render {

namespace {

constexpr int kMaxLayers = 64; // of see-through surfaces on the way to a light

Affine objectSpace(const World& world, const Instance& instance, float time) {
    if (instance.motion < 0) return instance.toObject;
    return world.toWorld(instance, time).inverse();
}

Bounds inWorld(const World& world, const Instance& instance) {
    const Bounds& box = world.looks[instance.look].shape->bounds();
    if (instance.motion < 0) return box.transformed(instance.toWorld);
    Bounds b;
    for (const Affine& place : world.placesOf(world.motions[instance.motion])) b.add(box.transformed(place));
    return b;
}

template <bool clipping>
void boundsOf(const RTCBoundsFunctionArguments* args) {
    const World& world = *static_cast<const World*>(args->geometryUserPtr);
    const Instance& instance = world.instances[args->primID];
    const Bounds b = world.looks[instance.look].clipping.on == clipping ? inWorld(world, instance) : Bounds{};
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

// The nearest surface that the ray in `hit` meets.
bool trace(RTCScene scene, RTCRayHit& hit) {
    hit.hit.geomID = RTC_INVALID_GEOMETRY_ID;
    hit.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    rtcIntersect1(scene, &context, &hit);
    return hit.hit.geomID != RTC_INVALID_GEOMETRY_ID;
}

void intersectInstance(const RTCIntersectFunctionNArguments* args) {
    if (!args->valid[0]) return;
    const World& world = *static_cast<const World*>(args->geometryUserPtr);
    auto& rayHit = *reinterpret_cast<RTCRayHit*>(args->rayhit);
    RTCRayHit local;
    if (!enter(world, args->primID, rayHit.ray, local.ray)) return;
    if (!trace(world.instances[args->primID].scene, local)) return;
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

// The instances are one geometry of the ray library: some 200 bytes each, and a scene with a moved object needs no
// more than a new tree over them. What has no bounds is left out.
RTCScene treeOver(World& world, RTCBoundsFunction bounds) {
    const RTCScene tree = rtcNewScene(rayDevice());
    const RTCGeometry geometry = rtcNewGeometry(rayDevice(), RTC_GEOMETRY_TYPE_USER);
    rtcSetGeometryUserPrimitiveCount(geometry, unsigned(world.instances.size()));
    rtcSetGeometryUserData(geometry, &world);
    rtcSetGeometryBoundsFunction(geometry, bounds, nullptr);
    rtcSetGeometryIntersectFunction(geometry, intersectInstance);
    rtcSetGeometryOccludedFunction(geometry, occludedInstance);
    rtcCommitGeometry(geometry);
    rtcAttachGeometry(tree, geometry);
    rtcReleaseGeometry(geometry);
    rtcCommitScene(tree);
    return tree;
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

Ray partOf(const Ray& ray, float near, float far = kFar) {
    return {ray.origin, ray.direction, near, far, ray.time};
}

bool nearest(RTCScene tree, const Ray& ray, std::uint8_t visibility, RTCRayHit& hit) {
    hit.ray = libraryRay(ray, visibility);
    return isSound(ray) && trace(tree, hit);
}

// Where it has not met it yet.
float before(float distance) {
    return distance * (1 - 1e-5F) - 1e-5F;
}

// Calls for the number of each instance around a place on a ray, and perhaps for a few beside it.
template <class F>
void eachAround(RTCScene tree, const Ray& ray, float distance, F f) {
    const Vec3 p = ray.origin + ray.direction * distance;
    RTCPointQuery query{p.x, p.y, p.z, ray.time, 1e-4F * (1 + distance)};
    RTCPointQueryContext context;
    rtcInitPointQueryContext(&context);
    const auto call = [](RTCPointQueryFunctionArguments* args) {
        (*static_cast<F*>(args->userPtr))(args->primID);
        return false;
    };
    rtcPointQuery(tree, &query, &context, call, &f);
}

// What a body is to a place on a ray.
enum class Body { elsewhere, around, beginsHere };

// Asks one body alone: where faces of several coincide, a ray finds but one. `mayHoldStart`: the ray may have begun
// inside, else that would be a room. `face` is that of a body that begins here.
Body bodyAt(const World& world, std::uint32_t number, const RTCRay& ray, float distance, bool mayHoldStart,
            RTCRayHit& face) {
    const Instance& instance = world.instances[number];
    RTCRayHit next;
    if (!enter(world, number, ray, next.ray)) return Body::elsewhere;
    const Vec3 origin{next.ray.org_x, next.ray.org_y, next.ray.org_z},
        direction{next.ray.dir_x, next.ray.dir_y, next.ray.dir_z};
    Bounds here;
    here.add(origin + direction * before(distance));
    here.add(origin + direction * behind(distance));
    if (!here.meets(world.looks[instance.look].shape->bounds())) return Body::elsewhere;
    int entered = 0, left = 0; // how often, on the way here and from here on
    for (; trace(instance.scene, next); next.ray.tnear = behind(next.ray.tfar), next.ray.tfar = ray.tfar) {
        const bool leaves = dot({next.hit.Ng_x, next.hit.Ng_y, next.hit.Ng_z}, direction) > 0;
        if (next.ray.tfar < before(distance)) {
            entered += leaves ? -1 : 1;
        } else if (next.ray.tfar > behind(distance)) {
            if (entered + mayHoldStart <= 0) return Body::elsewhere;
            left += leaves ? 1 : -1;
            if (left > 0) return Body::around;
        } else if (entered <= 0 && !(mayHoldStart && leaves)) { // else it ends here
            face = next;
            face.hit.instID[0] = number;
            return Body::beginsHere;
        }
    }
    return Body::elsewhere;
}

} // namespace

World::~World() {
    if (scene) rtcReleaseScene(scene);
    if (clipping) rtcReleaseScene(clipping);
}

void World::commit() {
    for (Instance& instance : instances) {
        instance.scene = looks[instance.look].shape->scene();
        instance.visibility = looks[instance.look].layer.visibility;
    }
    scene = treeOver(*this, boundsOf<false>);
    if (clips) clipping = treeOver(*this, boundsOf<true>);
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

bool World::isCutAway(const Ray& ray, std::uint8_t visibility, float distance) const {
    const RTCRay rest = libraryRay(partOf(ray, distance), visibility);
    bool found = false;
    eachAround(clipping, ray, distance, [&](std::uint32_t number) {
        RTCRayHit face;
        found = found || bodyAt(*this, number, rest, distance, true, face) != Body::elsewhere;
    });
    return found;
}

bool World::findUncut(const Ray& ray, std::uint8_t visibility, float& from, float& to) const {
    RTCRayHit border;
    while (clips && isCutAway(ray, visibility, from)) {
        if (!nearest(clipping, partOf(ray, from, to), visibility, border)) return false;
        from = behind(border.ray.tfar);
    }
    if (clips && nearest(clipping, partOf(ray, from, to), visibility, border)) to = border.ray.tfar;
    return from < to;
}

// Where several clipping bodies end at one place, a ray may have found the face of any.
void World::chooseBorder(const Ray& ray, std::uint8_t visibility, RTCRayHit& border) const {
    const float at = border.ray.tfar;
    const RTCRay here = libraryRay(partOf(ray, before(at), behind(at)), visibility);
    const auto priorityOf = [&](std::uint32_t number) { return looks[instances[number].look].clipping.priority; };
    eachAround(clipping, ray, at, [&](std::uint32_t number) {
        RTCRayHit face;
        if (priorityOf(number) <= priorityOf(border.hit.instID[0]) || !enter(*this, number, here, face.ray) ||
            !trace(instances[number].scene, face))
            return;
        border = face;
        border.hit.instID[0] = number;
    });
}

// Where a ray leaves all clipping bodies through a `border`, it may be inside of what they cut, or meet what begins
// there. `beganCutAway`: it may have begun inside, too, but for a room around the hole.
bool World::findCut(const Ray& ray, std::uint8_t visibility, const RTCRayHit& border, bool beganCutAway,
                    RTCRayHit& hit) const {
    const Instance& cutter = instances[border.hit.instID[0]];
    const RTCRay whole = libraryRay(ray, visibility);
    bool closed = false, found = false;
    eachAround(scene, ray, border.ray.tfar, [&](std::uint32_t number) {
        const bool mayHoldStart = beganCutAway && !inWorld(*this, instances[number]).holds(inWorld(*this, cutter));
        const Body body = bodyAt(*this, number, whole, border.ray.tfar, mayHoldStart, hit);
        closed = closed || (body == Body::around && looks[cutter.look].clipping.closes);
        found = found || body == Body::beginsHere;
    });
    if (closed) hit = border;
    return closed || found;
}

// What lies within clipping bodies is not there.
bool World::intersect(const Ray& ray, std::uint8_t visibility, RTCRayHit& hit) const {
    if (!nearest(scene, ray, visibility, hit)) return false;
    RTCRayHit border;
    if (!clips || !nearest(clipping, partOf(ray, ray.near), visibility, border)) return true;
    const bool beganCutAway = isCutAway(ray, visibility, ray.near);
    bool cutAway = beganCutAway, passedUnseen = beganCutAway; // the latter: surfaces, perhaps into a body
    for (;;) {
        const float at = border.ray.tfar, next = behind(at);
        if (!cutAway && hit.ray.tfar < before(at)) return true;
        if (at > ray.far) return false;
        passedUnseen = passedUnseen || hit.ray.tfar <= next;
        cutAway = !cutAway || isCutAway(ray, visibility, next);
        if (passedUnseen && !cutAway) {
            chooseBorder(ray, visibility, border);
            if (findCut(ray, visibility, border, beganCutAway, hit)) return true;
        }
        if (hit.ray.tfar < next && !nearest(scene, partOf(ray, next, ray.far), visibility, hit)) return false;
        if (!nearest(clipping, partOf(ray, next), visibility, border)) return true;
    }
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

Interaction World::interaction(const Ray& ray, const RTCRayHit& hit, RayKind kind, float random, bool mapped,
                               const Point& view) const {
    Interaction i{.point = view};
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
    p.normal = p.smoothNormal; // until the relief is known: parts of mixes and bumps may go by it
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

std::vector<Interaction> World::filledBodiesAround(const Vec3& place, float time) const {
    constexpr int kMostWalls = 1000;
    constexpr Vec3 kWays[] = {{1, 0.1F, 0.2F},  {-1, 0.2F, 0.1F}, {0.1F, 1, 0.2F},
                              {0.2F, -1, 0.1F}, {0.1F, 0.2F, 1},  {0.2F, 0.1F, -1}};
    std::vector<Interaction> around;
    for (const Vec3& way : kWays) {     // each meets a closed body from within; an open sheet has another side
        std::vector<Interaction> walls; // the first of each body, the farthest at the front
        const auto wallOf = [&](const Interaction& body) {
            return std::ranges::find(walls, body.instance, &Interaction::instance);
        };
        Ray ray{place, normalize(way), 0, kFar, time};
        RTCRayHit hit;
        for (int i = 0; i < kMostWalls && intersect(ray, kToCamera, hit); ++i) {
            const Interaction wall = interaction(ray, hit, RayKind::camera, 0.5F);
            if (wallOf(wall) == walls.end()) walls.insert(walls.begin(), wall);
            ray.near = behind(hit.ray.tfar);
        }
        std::erase_if(walls, [](const Interaction& wall) { return !wall.point.backSide || wall.material->thin; });
        if (&way == kWays) around = walls;
        std::erase_if(around, [&](Interaction& body) {
            const auto wall = wallOf(body);
            if (wall == walls.end()) return true;
            if (!body.material->medium) body = *wall; // a mixed material has none in places, such as the foam of a sea
            return false;
        });
        if (around.empty()) return around;
    }
    std::erase_if(around, [](const Interaction& body) { // a room with walls of wax is empty
        return !body.material->medium || body.material->glass.always(0);
    });
    for (Interaction& body : around) body.point.backSide = false;
    return around;
}

Vec3 World::transmittance(Ray ray, Sampler& sampler, bool alphaShadows, float* leaves) const {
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
        const bool isPane = i.material->isPane(i.point);
        if (leaves && isPane && i.point.backSide && !i.material->thin) *std::exchange(leaves, nullptr) = hit.ray.tfar;
        const Vec3 glass = isPane ? i.material->passed(i.point) : Vec3{};
        passed *= lerp(Vec3{1}, glass, opacity);
        if (maximum(passed) < 1e-4F) return {};
        ray.near = behind(hit.ray.tfar);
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
    if (isField) sum = saturate(0.5F + (sum - 0.5F) * kFieldEdge); // only now, or the surface would have steps
    return sum * scale[kind];
}

bool Volume::follow(Vec3& at, float time) const {
    if (!flow) return true;
    std::size_t cell = 0;
    for (int axis = 2; axis >= 0; --axis)
        cell = cell * std::size_t(resolution[axis]) + std::size_t(std::clamp(at[axis], 0.F, resolution[axis] - 1));
    at = at - lerp(flow->open[cell], flow->close[cell], time);
    for (int axis = 0; axis < 3; ++axis)
        if (at[axis] < 0 || at[axis] > resolution[axis]) return false;
    return true;
}

} // namespace Lumora::Render
