#include "render/world/lights.h"

#include "render/world/world.h"

namespace Lumora::Render {

LightPlace LightPlace::carriedBy(const Affine& carrier) const {
    const auto turned = [&](const Vec3& axis) { return normalize(carrier.vector(axis)); };
    return {carrier.point(position), turned(direction), turned(across), turned(up)};
}

LightPlace Light::placeAt(float time) const {
    if (ways.empty()) return *this;
    return carriedBy(Render::placeAt(ways, time));
}

void LightChoice::build(const std::vector<Light>& lights) {
    float far = 0, near = 0;
    for (const Light& light : lights) (light.distant() ? far : near) += light.power;
    const float share = far > 0 && near > 0 ? 0.5F : 1;
    std::vector<float> probabilities;
    for (const Light& light : lights)
        probabilities.push_back(light.power > 0 ? share * light.power / (light.distant() ? far : near) : 0);
    build(std::move(probabilities));
}

void LightChoice::build(std::vector<float> probabilities) {
    weights = std::move(probabilities);
    sums.clear();
    float sum = 0;
    for (const float weight : weights) sums.push_back(sum += weight);
    candidates = int(std::count_if(weights.begin(), weights.end(), [](float weight) { return weight > 0; }));
}

int LightChoice::pick(float& random) const {
    if (sums.empty() || sums.back() <= 0) return -1;
    const float target = random * sums.back();
    const auto i = std::min<std::ptrdiff_t>(std::upper_bound(sums.begin(), sums.end(), target) - sums.begin(),
                                            std::ptrdiff_t(sums.size()) - 1);
    random = weights[i] > 0 ? saturate((target - (sums[i] - weights[i])) / weights[i]) : 0.5F;
    return int(i);
}

namespace {

// Distance to a sphere along a direction that hits it.
float toSphere(Vec3 from, Vec3 direction, Vec3 center, float radius) {
    const Vec3 o = from - center;
    const float b = dot(o, direction), c = dot(o, o) - radius * radius, root = std::sqrt(std::max(0.F, b * b - c));
    return c > 0 ? -b - root : -b + root;
}

// Cosine of half the angle under which a sphere appears; -1 from inside.
float sphereCosine(Vec3 from, Vec3 center, float radius) {
    const Vec3 o = center - from;
    const float square = dot(o, o);
    return square > radius * radius ? std::sqrt(1 - radius * radius / square) : -1;
}

Point lampPoint(Vec3 position, Vec3 direction, Vec3 normal) {
    Point p;
    p.position = p.object = position;
    p.direction = direction;
    p.normal = p.smoothNormal = p.geometricNormal = normal;
    return p;
}

// Where a spot's light crosses its cone: from -1 to 1 to the right and up.
Vec2 placeInCone(const Light& light, const LightPlace& place, Vec3 way) {
    const float half =
                    std::sqrt(std::max(1e-6F, 1 - light.cosOuter * light.cosOuter)) / std::max(1e-3F, light.cosOuter),
                along = std::max(1e-3F, dot(way, place.direction));
    return {dot(way, place.across) / along / half, dot(way, place.up) / along / half};
}

// Of an omni light its picture lies all around. Others throw it like a slide: a spot as wide as its cone, a distant
// light a metre wide.
Point lampPoint(const Light& light, const LightPlace& place, Vec3 from, Vec3 toLight) {
    const bool distant = light.distant();
    Point p = lampPoint(distant ? from : place.position, toLight, -toLight);
    if (light.kind == Light::Kind::spot) {
        const Vec2 slide = placeInCone(light, place, -toLight);
        p.uvw = {(slide.x + 1) / 2, (slide.y + 1) / 2, 0};
        return p;
    }
    const Vec3 way = distant ? from : -toLight;
    const float x = dot(way, place.across), y = dot(way, place.up), z = dot(way, cross(place.across, place.up));
    p.uvw = distant ? Vec3{x + 0.5F, y + 0.5F, 0}
                    : Vec3{std::atan2(x, z) / (2 * kPi) + 0.5F, std::asin(std::clamp(y, -1.F, 1.F)) / kPi + 0.5F, 0};
    return p;
}

// The share of a spot's light that its cone and its doors let pass.
float passed(const Light& light, const LightPlace& place, Vec3 way) {
    const float cone = smoothStep(light.cosOuter, light.cosInner, dot(place.direction, way));
    if (!light.doors || cone <= 0) return cone;
    const Vec2 at = placeInCone(light, place, way);
    const float sides[] = {at.x, -at.x, at.y, -at.y}, soft = std::max(1e-3F, light.doors->hardness) / 2;
    float share = cone;
    for (int i = 0; i < 4; ++i)
        share *= 1 - smoothStep(light.doors->open[i] - soft, light.doors->open[i] + soft, sides[i]);
    return share;
}

} // namespace

LightSample sampleLight(const World& world, const LightChoice& choice, const Vec3& from, float time, float pick,
                        Vec2 u) {
    LightSample s;
    const int index = choice.pick(pick);
    if (index < 0) return s;
    const Light& light = world.lights[index];
    const float probability = choice.probability(index);
    s.group = light.group;
    s.light = index;
    const auto follow = [&](const Emission& e) {
        s.castsShadow = e.castsShadow;
        s.toDiffuse = e.visibleInDiffuse;
        s.toSpecular = e.visibleInSpecular;
    };
    if (light.emission) follow(*light.emission);
    switch (light.kind) {
    case Light::Kind::point:
    case Light::Kind::spot: {
        const LightPlace place = light.placeAt(time);
        Vec3 way = place.position - from;
        if (light.radius > 0) { // a round opening
            const Vec2 d = sampleDisk(u);
            way += (place.across * d.x + place.up * d.y) * light.radius;
        }
        const float square = std::max(1e-8F, dot(way, way));
        s.distance = std::sqrt(square);
        s.direction = way / s.distance;
        s.pdf = probability;
        s.point = true;
        // A power of 1 shows white in front of a lamp at a distance of 1.
        s.radiance = light.emission->radiance(lampPoint(light, place, from, s.direction), light.area) * (kPi / square);
        if (light.kind == Light::Kind::spot) s.radiance *= passed(light, place, -s.direction);
        break;
    }
    case Light::Kind::directional:
        s.direction = light.direction;
        s.pdf = probability;
        s.point = true;
        s.radiance = light.emission->radiance(lampPoint(light, light, from, s.direction), 0) * kPi;
        break;
    case Light::Kind::sun:
        s.direction = Frame(light.direction).toWorld(sampleCone(u, light.cosOuter));
        s.pdf = probability * conePdf(light.cosOuter);
        s.radiance = light.radiance;
        break;
    case Light::Kind::environment:
        if (world.portals.aim(from, pick, u, s.direction))
            s.pdf = world.environment->pdf(s.direction);
        else
            s.direction = world.environment->sample(u, s.pdf);
        s.pdf = probability * world.portals.pdf(from, s.direction, s.pdf);
        s.surroundings = true;
        s.radiance = world.environment->radiance(s.direction);
        break;
    case Light::Kind::sphere: {
        const Vec3 middle = light.placeAt(time).position;
        const float cosine = sphereCosine(from, middle, light.radius);
        s.direction = Frame(normalize(middle - from)).toWorld(sampleCone(u, cosine));
        s.pdf = probability * conePdf(cosine);
        s.distance = toSphere(from, s.direction, middle, light.radius);
        const Vec3 at = from + s.direction * s.distance, normal = (at - middle) / light.radius;
        if (dot(normal, s.direction) < 0 || light.emission->doubleSided)
            s.radiance = light.emission->radiance(lampPoint(at, s.direction, normal), light.area);
        break;
    }
    case Light::Kind::parallelogram: {
        const Vec3 way = light.position + light.across * u.x + light.up * u.y - from;
        const float square = dot(way, way);
        s.distance = std::sqrt(square);
        s.direction = way / s.distance;
        const float shown = -dot(light.direction, s.direction); // area that the point sees; from behind negative
        if (std::abs(shown) <= 1e-6F * length(light.direction)) return {};
        s.pdf = probability * square / std::abs(shown);
        if (shown > 0 || light.emission->doubleSided) s.radiance = light.radiance;
        break;
    }
    case Light::Kind::mesh: {
        const Shape& shape = *world.looks[light.look].shape;
        const std::uint32_t triangle = light.part->pick(pick);
        const Affine toWorld = world.toWorld(world.instances[light.instance], time);
        Vec3 c[3];
        shape.triangleCorners(triangle, c);
        const Vec3 e1 = toWorld.vector(c[1] - c[0]), e2 = toWorld.vector(c[2] - c[0]);
        const Vec3 normal = cross(e1, e2);
        const float root = std::sqrt(u.x), b1 = 1 - root, b2 = u.y * root, area = length(normal) / 2;
        const Vec3 way = toWorld.point(c[0]) + e1 * b1 + e2 * b2 - from;
        const float square = dot(way, way);
        if (square <= 0 || area <= 0) return {};
        s.distance = std::sqrt(square);
        s.direction = way / s.distance;
        const float cosine = std::abs(dot(normal, s.direction)) / (2 * area);
        if (cosine < 1e-6F) return {};
        s.pdf = probability * shape.triangleArea(triangle) / light.part->area() / area * square / cosine;
        if (maximum(light.radiance) > 0) {
            const bool mirrored = toWorld.determinant() < 0, backSide = (dot(normal, s.direction) > 0) != mirrored;
            if (!backSide || light.emission->doubleSided) s.radiance = light.radiance;
            break;
        }
        // The same look-up as for a ray that hits: textures and sides agree.
        RTCRayHit hit{};
        hit.ray.tfar = s.distance;
        hit.hit = shape.hitOn(triangle, b1, b2);
        hit.hit.instID[0] = unsigned(light.instance);
        const float part = toUnit(mixBits(std::bit_cast<std::uint32_t>(u.x), std::bit_cast<std::uint32_t>(u.y)));
        const Interaction there = world.interaction({from, s.direction, 0, kFar, time}, hit, RayKind::shadow, part);
        if (!there.material->emission) return {};
        const Emission& e = *there.material->emission;
        follow(e);
        s.group = kAmbientGroup + e.lightPass;
        if (!there.point.backSide || e.doubleSided) s.radiance = e.radiance(there.point, light.area);
        break;
    }
    }
    return s;
}

float lightPdf(const World& world, const LightChoice& choice, int index, Vec3 from, const Point& hit) {
    const Light& light = world.lights[index];
    const float probability = choice.probability(index);
    if (light.kind == Light::Kind::sphere)
        return probability * conePdf(sphereCosine(from, light.placeAt(hit.time).position, light.radius));
    const Vec3 way = hit.position - from;
    if (light.kind == Light::Kind::parallelogram) {
        const float shown = std::abs(dot(light.direction, hit.direction));
        return shown > 0 ? probability * dot(way, way) / shown : 0;
    }
    const Look& look = world.looks[light.look];
    Vec3 c[3];
    look.shape->triangleCorners(hit.primitive, c);
    const Instance& instance = world.instances[light.instance];
    const Affine toWorld = instance.motion < 0 ? instance.toWorld : hit.toObject.inverse();
    const float area = length(cross(toWorld.vector(c[1] - c[0]), toWorld.vector(c[2] - c[0]))) / 2,
                cosine = std::abs(dot(hit.geometricNormal, hit.direction));
    return area > 0 && cosine > 0 ? probability * look.shape->triangleArea(hit.primitive) / light.part->area() / area *
                                        dot(way, way) / cosine
                                  : 0;
}

} // namespace Lumora::Render
