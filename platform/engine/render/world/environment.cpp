#include "render/world/environment.h"

#include "render/world/world.h"

namespace Lumora::Render {

Point infinitePoint(Vec3 direction) {
    Point p;
    p.object = p.position = {direction.x, direction.y, -direction.z}; // seen from inside
    p.direction = direction;
    p.normal = p.smoothNormal = p.geometricNormal = -direction;
    p.uvw = {std::atan2(p.object.x, p.object.z) / (2 * kPi) + 0.5F,
             std::asin(std::clamp(direction.y, -1.F, 1.F)) / kPi + 0.5F, 0};
    p.distance = kFar;
    return p;
}

namespace {

// ---- the sky

constexpr float kSkyScale = 0.033F; // makes a sunlit white wall about as bright as the picture's white
constexpr float kSunRadius = 0.2665F * kPi / 180;
constexpr float kSunIlluminance = 95;

// Brightness and colour of a clear sky by the angles to zenith and sun, after Preetham.
class ClearSky {
public:
    ClearSky(Vec3 sun, float turbidity) : sun(sun) {
        const float t = std::clamp(turbidity, 1.7F, 10.F), s = std::acos(std::clamp(sun.y, 0.F, 1.F));
        constexpr float kSlope[3][5] = {{0.1787F, -0.3554F, -0.0227F, 0.1206F, -0.0670F},
                                        {-0.0193F, -0.0665F, -0.0004F, -0.0641F, -0.0033F},
                                        {-0.0167F, -0.0950F, -0.0079F, -0.0441F, -0.0109F}};
        constexpr float kBase[3][5] = {{-1.4630F, 0.4275F, 5.3251F, -2.5771F, 0.3703F},
                                       {-0.2592F, 0.0008F, 0.2125F, -0.8989F, 0.0452F},
                                       {-0.2608F, 0.0092F, 0.2102F, -1.6537F, 0.0529F}};
        for (int i = 0; i < 3; ++i)
            for (int k = 0; k < 5; ++k) perez[i][k] = kSlope[i][k] * t + kBase[i][k];
        const float chi = (4 / 9.F - t / 120) * (kPi - 2 * s), s2 = s * s, s3 = s2 * s;
        zenith[0] = std::max(0.1F, (4.0453F * t - 4.9710F) * std::tan(chi) - 0.2155F * t + 2.4192F);
        zenith[1] = t * t * (0.00166F * s3 - 0.00375F * s2 + 0.00209F * s) +
                    t * (-0.02903F * s3 + 0.06377F * s2 - 0.03202F * s + 0.00394F) +
                    (0.11693F * s3 - 0.21196F * s2 + 0.06052F * s + 0.25886F);
        zenith[2] = t * t * (0.00275F * s3 - 0.00610F * s2 + 0.00317F * s) +
                    t * (-0.04214F * s3 + 0.08970F * s2 - 0.04153F * s + 0.00516F) +
                    (0.15346F * s3 - 0.26756F * s2 + 0.06670F * s + 0.26688F);
        for (int i = 0; i < 3; ++i) zenith[i] /= shape(i, 1, std::cos(s), s);
        fade = smoothStep(-0.1F, 0.05F, sun.y); // nothing is left when the sun is well down
    }

    Vec3 operator()(Vec3 direction) const {
        const float up = std::max(0.05F, direction.y), toSun = std::clamp(dot(direction, sun), -1.F, 1.F);
        float v[3];
        for (int i = 0; i < 3; ++i) v[i] = zenith[i] * shape(i, up, toSun, std::acos(toSun));
        const float Y = v[0] * fade, X = v[1] / v[2] * Y, Z = (1 - v[1] - v[2]) / v[2] * Y;
        const Vec3 rgb{3.2406F * X - 1.5372F * Y - 0.4986F * Z, -0.9689F * X + 1.8758F * Y + 0.0415F * Z,
                       0.0557F * X - 0.2040F * Y + 1.0570F * Z};
        return each(rgb, [](float c) { return std::max(0.F, c) * kSkyScale; });
    }

private:
    float shape(int i, float up, float cosSun, float toSun) const {
        const float* p = perez[i];
        return (1 + p[0] * std::exp(p[1] / up)) * (1 + p[2] * std::exp(p[3] * toSun) + p[4] * cosSun * cosSun);
    }

    Vec3 sun;
    float perez[3][5], zenith[3], fade;
};

// The sun's colour after its way through the air.
Vec3 sunlight(float height, float turbidity) {
    const float air =
        1 / (std::max(0.F, height) + 0.15F * std::pow(3.885F + std::asin(saturate(height)) * 180 / kPi, -1.253F));
    const Vec3 lost = Vec3{0.045F, 0.1F, 0.22F} + Vec3{0.03F, 0.04F, 0.055F} * (turbidity - 1);
    return each(lost * std::min(air, 40.F), [](float v) { return std::exp(-v); }) * smoothStep(-0.02F, 0.03F, height);
}

// A planet from above: what lies below the horizon.
class Planet {
public:
    Planet(TextureCompiler& textures, const NodeState& n, Vec3 sun)
        : sun(sun), latitude(number(n, Pin::latitude)), longitude(number(n, Pin::longitude)),
          height(std::max(2.F, number(n, Pin::altitude))), albedo(textures.on(n, Pin::groundAlbedo)),
          reflection(textures.on(n, Pin::planetaryReflection)), glossiness(textures.on(n, Pin::planetaryGlossiness)),
          lights(textures.on(n, Pin::planetaryEmission)), elevation(textures.on(n, Pin::planetaryElevation)) {
        if (n.input(Pin::planetaryNormalMap)) normals = textures.on(n, Pin::planetaryNormalMap);
        constexpr float kThickness = 8000; // of the air
        air = std::exp(-height / kThickness);
        horizon = -std::sqrt(1 - std::pow(kRadius / (kRadius + height), 2.F));
    }

    Vec3 light(Vec3 direction, Vec3 sunshine) const {
        const float far = std::min(height / std::max(1e-4F, -direction.y), 0.25F * kPi * kRadius) / kRadius;
        const auto at = [&](float east, float north) {
            Point p = infinitePoint(direction);
            p.uvw = {(longitude / 180 + (direction.x * far + east) / kPi) / 2 + 0.5F,
                     latitude / 180 + (-direction.z * far + north) / kPi + 0.5F, 0};
            return p;
        };
        const Point p = at(0, 0);
        Vec3 normal{0, 1, 0};
        if (const Vec3 map = normals(p); map != Vec3{0.5F})
            normal = normalize({2 * map.x - 1, 2 * map.z - 1, 1 - 2 * map.y});
        if (!elevation.constant()) {
            constexpr float kStep = 1e-3F, kSteepness = 0.01F;
            const float here = luminance(elevation(p));
            normal = normalize(
                normal - Vec3{luminance(elevation(at(kStep, 0))) - here, 0, here - luminance(elevation(at(0, kStep)))} *
                             (kSteepness / kStep));
        }
        const float day = std::max(0.F, dot(normal, sun)), gloss = saturate(luminance(glossiness(p)));
        const Vec3 mirrored = direction - normal * (2 * dot(direction, normal));
        const float glint = gloss * std::pow(std::max(0.F, dot(mirrored, sun)), 1 + 200 * gloss);
        return (albedo(p) + reflection(p) * (1 + 4 * glint)) * (sunshine * day + Vec3{0.3F * std::max(0.F, sun.y)}) +
               lights(p) * (1 - smoothStep(0, 0.2F, sun.y));
    }

    float air = 1, horizon = 0; // how much of the sky's light is left; sine of the angle

private:
    static constexpr float kRadius = 6.371e6F;
    Vec3 sun;
    float latitude, longitude, height; // degrees, metres
    Texture albedo, reflection, glossiness, lights, elevation, normals{0.5F};
};

Sky daylight(TextureCompiler& textures, SharedNode n) {
    enum { ownModel = 1 };
    const float north = number(n, Pin::northOffset) * 2 * kPi, c = std::cos(north), s = std::sin(north); // in turns
    const Vec3 given = normalize(triple(n, Pin::direction)),
               sun{c * given.x + s * given.z, given.y, c * given.z - s * given.x};
    const float power = number(n, Pin::power), turbidity = std::clamp(number(n, Pin::skyTurbidity), 1.F, 15.F),
                sunPower = number(n, Pin::sunIntensity), sunSize = std::max(0.05F, number(n, Pin::sunSize));
    const bool planet = n.type == NodeType::planetaryEnvironment,
               own = !planet && integer(n, Pin::daylightModel) == ownModel;
    const Vec3 skyColor = triple(n, Pin::skyColor), sunsetColor = triple(n, Pin::sunsetColor);
    const Vec3 groundColor = triple(n, Pin::groundColor);
    const bool hasGround = planet || groundColor != Vec3{}; // else the horizon's haze goes on below
    const std::shared_ptr<const Planet> earthOf = planet ? std::make_shared<const Planet>(textures, n, sun) : nullptr;
    const Texture behind = textures.on(n, planet ? Pin::starfield : Pin::texture);
    const float groundStart = std::cos(number(n, Pin::groundStartAngle) * kPi / 180),
                groundBlend = std::max(0.01F, number(n, Pin::groundBlendAngle) * kPi / 180);
    const Vec3 sunColor = sunlight(sun.y, turbidity);
    // The model's own tint: the sky's colour by day, the sunset's near a low sun.
    const auto tint = [=](Vec3 v, Vec3 direction) {
        v = lerp(v, Vec3{0.88F, 0.99F, 1.15F} * luminance(v),
                 std::exp(-8 * std::max(0.F, direction.y)) * smoothStep(0.05F, 0.4F, sun.y)); // haze
        const float low = 1 - smoothStep(0, 0.3F, sun.y), near = saturate(dot(direction, sun) * 0.5F + 0.5F);
        const Vec3 c = lerp(skyColor, sunsetColor, low * near * near);
        return lerp(v, c * (luminance(v) / std::max(1e-4F, luminance(c))), lerp(0.15F, 0.5F, low * near));
    };
    Sky result;
    result.environment = std::make_shared<Environment>(
        [=, sky = ClearSky(sun, turbidity)](Vec3 d) {
            const Point p = infinitePoint(d);
            Vec3 v = sky(d);
            if (own) v = tint(v, d);
            const Vec3 sunshine = sunColor * (kSunIlluminance * kSkyScale / kPi * sunPower);
            if (planet) {
                v *= earthOf->air;
                const float above = smoothStep(earthOf->horizon - 0.01F, earthOf->horizon, d.y);
                return (above < 1 ? lerp(earthOf->light(d, sunshine), v, above) + behind(p) * above : v + behind(p)) *
                       power;
            }
            const float above = hasGround ? smoothStep(groundStart - groundBlend, groundStart, d.y) : 1;
            const Vec3 earth = groundColor * ((sunshine + Vec3{0.3F}) * std::max(0.F, sun.y));
            return (lerp(earth, v, above) + behind(p)) * power;
        },
        false);
    Light light;
    light.kind = Light::Kind::sun;
    light.group = kSunGroup;
    light.direction = sun;
    light.radius = std::min(0.3F, kSunRadius * sunSize);
    light.cosOuter = std::cos(light.radius);
    const Vec3 illuminance = sunColor * (kSunIlluminance * kSkyScale * power * sunPower);
    light.radiance = illuminance * conePdf(light.cosOuter);
    light.power = luminance(illuminance);
    if (light.power > 0) result.lights.push_back(light);
    return result;
}

} // namespace

Sky compileEnvironment(TextureCompiler& textures, const NodeState& n) {
    Sky sky;
    if (n.type == NodeType::daylightEnvironment || n.type == NodeType::planetaryEnvironment) {
        sky = daylight(textures, n);
    } else {
        const Texture texture = textures.on(n, Pin::texture);
        const float power = number(n, Pin::power);
        sky.environment = std::make_shared<Environment>(
            [=](Vec3 d) { return each(texture(infinitePoint(d)) * power, [](float v) { return std::max(0.F, v); }); },
            texture.constant());
    }
    sky.environment->toCamera = flag(n, Pin::backplate);
    sky.environment->toReflections = flag(n, Pin::reflections);
    sky.environment->toRefractions = flag(n, Pin::refractions);
    return sky;
}

// ---- environment

// Cells of equal size on the sphere: turns around the axis by equal heights.
Environment::Environment(Function radiance, bool evenly) : function(std::move(radiance)) {
    if (evenly) {
        color = function({0, 1, 0});
        average = luminance(color);
        return;
    }
    std::vector<float> cells;
    for (int row = 0; row < kRows; ++row)
        for (int column = 0; column < kColumns; ++column) {
            const float y = (float(row) + 0.5F) / kRows * 2 - 1, a = (float(column) + 0.5F) / kColumns * 2 * kPi,
                        r = std::sqrt(1 - y * y);
            const float v = maximum(function({r * std::cos(a), y, r * std::sin(a)}));
            cells.push_back(std::isfinite(v) ? std::max(0.F, v) : 0);
            average += cells.back() / (kRows * kColumns);
        }
    // A part goes everywhere, for what the coarse grid misses.
    for (float& cell : cells) cell += 0.1F * average + 1e-12F;
    float sum = 0;
    for (int row = 0; row < kRows; ++row) {
        float inRow = 0;
        for (int column = 0; column < kColumns; ++column) columnSums.push_back(inRow += cells[row * kColumns + column]);
        rowSums.push_back(sum += inRow);
    }
}

Vec3 Environment::sample(Vec2 u, float& pdf) const {
    if (even()) {
        pdf = 1 / (4 * kPi);
        return sampleSphere(u);
    }
    const auto pick = [](const float* sums, int size, float& u) {
        const float target = u * sums[size - 1];
        const int i = std::min(int(std::upper_bound(sums, sums + size, target) - sums), size - 1);
        const float low = i ? sums[i - 1] : 0;
        u = saturate((target - low) / (sums[i] - low));
        return i;
    };
    const int row = pick(rowSums.data(), kRows, u.y), column = pick(&columnSums[row * kColumns], kColumns, u.x);
    const float y = std::clamp((float(row) + u.y) / kRows * 2 - 1, -1.F, 1.F),
                a = (float(column) + u.x) / kColumns * 2 * kPi, r = std::sqrt(1 - y * y);
    const Vec3 d{r * std::cos(a), y, r * std::sin(a)};
    pdf = this->pdf(d);
    return d;
}

float Environment::pdf(Vec3 d) const {
    if (even()) return 1 / (4 * kPi);
    const int row = std::clamp(int((d.y * 0.5F + 0.5F) * kRows), 0, kRows - 1);
    const float turn = std::atan2(d.z, d.x) / (2 * kPi);
    const int column = std::clamp(int((turn < 0 ? turn + 1 : turn) * kColumns), 0, kColumns - 1);
    const float* sums = &columnSums[row * kColumns];
    return (sums[column] - (column ? sums[column - 1] : 0)) / rowSums.back() * (kRows * kColumns) / (4 * kPi);
}

// ---- choosing and sampling lights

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

} // namespace

namespace {

// Of an omni light its picture lies all around, of a distant one it is thrown like a slide, a metre wide.
Point lampPoint(const Light& light, Vec3 from, Vec3 toLight) {
    const bool distant = light.distant();
    Point p = lampPoint(distant ? from : light.position, toLight, -toLight);
    const Vec3 way = distant ? from : -toLight;
    const float x = dot(way, light.across), y = dot(way, light.up), z = dot(way, cross(light.across, light.up));
    p.uvw = distant ? Vec3{x + 0.5F, y + 0.5F, 0}
                    : Vec3{std::atan2(x, z) / (2 * kPi) + 0.5F, std::asin(std::clamp(y, -1.F, 1.F)) / kPi + 0.5F, 0};
    return p;
}

// The share of a spot's light that its cone and its doors let pass.
float passed(const Light& light, Vec3 way) {
    const float along = dot(light.direction, way), cone = smoothStep(light.cosOuter, light.cosInner, along);
    if (!light.doors || cone <= 0) return cone;
    const float half =
                    std::sqrt(std::max(1e-6F, 1 - light.cosOuter * light.cosOuter)) / std::max(1e-3F, light.cosOuter),
                x = dot(way, light.across) / along / half, y = dot(way, light.up) / along / half;
    const float sides[] = {x, -x, y, -y}, soft = std::max(1e-3F, light.doors->hardness) / 2;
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
    if (light.emission) {
        s.castsShadow = light.emission->castsShadow;
        s.toDiffuse = light.emission->visibleInDiffuse;
        s.toSpecular = light.emission->visibleInSpecular;
    }
    switch (light.kind) {
    case Light::Kind::point:
    case Light::Kind::spot: {
        Vec3 way = light.position - from;
        if (light.radius > 0) { // a round opening
            const Vec2 d = sampleDisk(u);
            way += (light.across * d.x + light.up * d.y) * light.radius;
        }
        const float square = std::max(1e-8F, dot(way, way));
        s.distance = std::sqrt(square);
        s.direction = way / s.distance;
        s.pdf = probability;
        s.point = true;
        // A power of 1 shows white in front of a lamp at a distance of 1.
        s.radiance = light.emission->radiance(lampPoint(light, from, s.direction), light.area) * (kPi / square);
        if (light.kind == Light::Kind::spot) s.radiance *= passed(light, -s.direction);
        break;
    }
    case Light::Kind::directional:
        s.direction = light.direction;
        s.pdf = probability;
        s.point = true;
        s.radiance = light.emission->radiance(lampPoint(light, from, s.direction), 0) * kPi;
        break;
    case Light::Kind::sun:
        s.direction = Frame(light.direction).toWorld(sampleCone(u, light.cosOuter));
        s.pdf = probability * conePdf(light.cosOuter);
        s.radiance = light.radiance;
        break;
    case Light::Kind::environment:
        s.direction = world.environment->sample(u, s.pdf);
        s.pdf *= probability;
        s.surroundings = true;
        s.radiance = world.environment->radiance(s.direction);
        break;
    case Light::Kind::sphere: {
        const float cosine = sphereCosine(from, light.position, light.radius);
        s.direction = Frame(normalize(light.position - from)).toWorld(sampleCone(u, cosine));
        s.pdf = probability * conePdf(cosine);
        s.distance = toSphere(from, s.direction, light.position, light.radius);
        const Vec3 at = from + s.direction * s.distance, normal = (at - light.position) / light.radius;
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
        const std::uint32_t triangle = shape.sampleTriangle(pick);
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
        s.pdf = probability * shape.triangleProbability(triangle) / area * square / cosine;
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
        const Interaction there = world.interaction({from, s.direction, 0, kFar, time}, hit, RayKind::shadow, 0.5F);
        if (!there.material->emission) return {};
        const Emission& e = *there.material->emission;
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
        return probability * conePdf(sphereCosine(from, light.position, light.radius));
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
    return area > 0 && cosine > 0
               ? probability * look.shape->triangleProbability(hit.primitive) / area * dot(way, way) / cosine
               : 0;
}

} // namespace Lumora::Render
