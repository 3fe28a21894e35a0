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

Texture textureAround(TextureCompiler& textures, SharedNode n) {
    TextureCompiler around(textures.images, textures.time);
    around.turnsScene = true;
    const Texture texture = around.on(n, Pin::texture);
    textures.followsTime |= around.followsTime;
    return texture;
}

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
            // From the place below, so far to the east and north on the globe; the poles are its ends along y.
            const Vec2 way{direction.x * far + east, -direction.z * far + north};
            const float angle = std::hypot(way.x, way.y), side = angle > 0 ? std::sin(angle) / angle : 1,
                        place = latitude * kPi / 180, up = std::sin(place), out = std::cos(place);
            const Vec3 there{way.x * side, up * std::cos(angle) + out * way.y * side,
                             out * std::cos(angle) - up * way.y * side};
            p.uvw = {(longitude / 180 + std::atan2(there.x, there.z) / kPi) / 2 + 0.5F,
                     std::asin(std::clamp(there.y, -1.F, 1.F)) / kPi + 0.5F, 0};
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
    const Texture behind = planet ? textures.on(n, Pin::starfield) : textureAround(textures, n);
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
        const Texture texture = textureAround(textures, n);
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

} // namespace Lumora::Render
