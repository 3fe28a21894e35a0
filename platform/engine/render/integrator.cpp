#include "render/integrator.h"

#include "render/colorMath.h"

#include <cstring>

namespace Lumora::Render {

namespace {

constexpr int kMaxSteps = 512;  // surfaces that one path may meet
constexpr int kSureBounces = 2; // then faint paths end at random
constexpr float kSampleClamp = 1e5F;
constexpr float kCausticClamp = 20; // light that a matte surface finds through a shiny one: rare and glaring

bool isSharp(Lobe lobe) {
    return lobe == Lobe::reflection || lobe == Lobe::refraction;
}

RayKind rayKind(Lobe lobe) {
    switch (lobe) {
    case Lobe::reflection:
        return RayKind::reflection;
    case Lobe::refraction:
        return RayKind::refraction;
    default:
        return RayKind::diffuse;
    }
}

// A tent as wide as the filter, around the pixel's middle.
float filtered(float u, float size) {
    const float t = u < 0.5F ? std::sqrt(2 * u) - 1 : 1 - std::sqrt(2 - 2 * u);
    return 0.5F + t * size / 2;
}

} // namespace

Kernel::Kernel(const NodeState* node) {
    if (!node) return;
    const SharedNode n = *node;
    maxSamples = std::max(1, integer(n, Pin::maxSamples));
    filterSize = std::clamp(number(n, Pin::filterSize), 0.F, 16.F);
    diffuseDepth = integer(n, Pin::diffuseDepth);
    glossyDepth = integer(n, Pin::glossyDepth);
    scatterDepth = integer(n, Pin::scatterDepth);
    clamp = number(n, Pin::giClamp);
    causticBlur = saturate(number(n, Pin::causticBlur));
    alphaChannel = flag(n, Pin::alphaChannel);
    keepEnvironment = flag(n, Pin::keepEnvironment);
    deepImage = flag(n, Pin::deepImage);
    deepRenderPasses = flag(n, Pin::deepRenderPasses);
    alphaShadows = flag(n, Pin::alphaShadows);
    irradianceMode = flag(n, Pin::irradianceMode);
    staticNoise = flag(n, Pin::staticNoise);
    nestedDielectrics = flag(n, Pin::nestedDielectrics);
    toonShadowAmbient = triple(n, Pin::toonShadowAmbient);
    if (integer(n, Pin::whiteLightSpectrum) == 0) white = {1.2F, 0.95F, 0.91F}; // an even spectrum beside daylight
    const auto mask = std::uint32_t(integer(n, Pin::lightIdMask));
    const bool disable = integer(n, Pin::lightIdsAction) != 0;
    groups = disable ? ~mask : mask;
    if (n.type == NodeType::directLightingKernel) {
        enum { none = 0, ambientOcclusion = 3, diffuse = 4 };
        const int mode = integer(n, Pin::giMode);
        diffuseDepth = mode == diffuse ? integer(n, Pin::directDiffuseDepth) : 0;
        glossyDepth = integer(n, Pin::directSpecularDepth);
        blurredDepth = integer(n, Pin::directGlossyDepth);
        if (mode == ambientOcclusion) reach = std::max(1e-4F, number(n, Pin::aoDistance));
    } else if (n.type == NodeType::infoChannelKernel) {
        infoChannel = Render::infoChannel(n);
        infoOpacity = number(n, Pin::opacity);
        sampling = integer(n, Pin::samplingMode);
    }
}

namespace {

// The bodies of glass that a path is in. Where they overlap, the one with the highest priority is there.
class Bodies {
public:
    // Null in the open; the body whose surface the path is at does not count.
    const Material* filling(const Interaction* surface = nullptr) const {
        const int own = surface ? findLeft(*surface) : -1;
        const Material* found = nullptr;
        for (int i = 0; i < count; ++i) {
            const Material* material = list[i].material;
            if (i == own || (surface && material == surface->material)) continue;
            if (!found || material->priority >= found->priority) found = material;
        }
        return found;
    }
    void cross(const Interaction& surface) {
        if (const int left = findLeft(surface); left >= 0)
            std::move(list.begin() + left + 1, list.begin() + count, list.begin() + left), --count;
        else if (!surface.point.backSide && count < int(list.size()))
            list[count++] = {surface.material, surface.look};
    }

private:
    struct Body {
        const Material* material;
        const Look* look;
    };
    // -1: the path enters, or was never inside. Where it came in, the mesh may show another material, such as a label.
    int findLeft(const Interaction& surface) const {
        if (!surface.point.backSide) return -1;
        int found = -1;
        for (int i = 0; i < count; ++i) {
            if (list[i].material == surface.material) return i;
            if (list[i].look == surface.look) found = i;
        }
        return found;
    }

    std::array<Body, 8> list{};
    int count = 0;
};

} // namespace

struct Integrator::Path {
    Path(Sampler sampler, float* values, const LightChoice& lights)
        : sampler(sampler), values(values), lights(&lights) {}

    Sampler sampler;
    float* values;                      // of the passes
    const LightChoice* lights;          // by which the ray could have been found too
    const LightChoice* asked = nullptr; // at the surface that it is at
    LightGuide::Notes* notes = nullptr;
    Ray ray;
    Vec3 throughput{1};
    Route route;
    // Of the surface that sent the ray; panes that lamps shine through do not count.
    Vec3 origin;
    float pdf = 0; // with which the ray's direction was found; 0: it was the only way
    Lobe last = Lobe::none;
    const Medium* inside = nullptr;
    const Medium* entered = nullptr; // the same, as long as it is that of the first surface
    Flesh flesh;                     // of what is inside, where it walks
    Bodies bodies;                   // only with priorities
    int diffuse = 0, glossy = 0, blurred = 0, scattered = 0;
    int ways = 0;         // bits of FactOptions::after: it was reflected, refracted; 4: sent elsewhere
    float wavelength = 0; // micrometres; 0: it carries all
    float clear = 1;      // share that met nothing yet: one minus the alpha
    float glow = 0;       // distance of the first volume that shines at the camera
    float mediaEnd = 0;   // of those that the camera has looked through, piece by piece
    Vec3 throughMedia{1}; // what they have let pass
    Vec3 unshadowed{1};
    bool beauty = true, info = true, factsDone = false;
    Vec3 throughFog{1};         // what the fog before the first surface lets through, for the denoiser
    bool clearSoFar = true;     // it went only through glass that leaves the alpha to what lies behind
    bool sharpCaustics = false; // the last surface lets them be
    bool onlyLamps = false;     // of a cartoon's highlight, which shows nothing else

    const ObjectLayer* from = nullptr; // of the surface that sent the ray

    bool first() const { return route.bounces == 0; }
    bool takes(int lightGroup) const { return !from || from->takes(lightGroup); }
};

Integrator::Integrator(const World& world, const LightGuide& guide, const Camera& camera, const Kernel& kernel,
                       const std::vector<Pass>& passes)
    : world(world), guide(guide), camera(camera), kernel(kernel), passes(passes), shadow(indexOf(renderPass::shadow)),
      layerShadows(indexOf(renderPass::layerShadows)), layerReflections(indexOf(renderPass::layerReflections)),
      shadowOpacity(indexOf(renderPass::layerBlackShadows)), irradiance(indexOf(renderPass::irradiance)),
      lightDirection(indexOf(renderPass::lightDirection)), volumeMask(indexOf(renderPass::volumeMask)),
      volumeFront(indexOf(renderPass::volumeZDepthFront)), volumeBack(indexOf(renderPass::volumeZDepthBack)),
      distance(indexOf(kDeepPass)), sky(indexOf(kSky)), surfaceColor(indexOf(kSurfaceColor)),
      surfaceNormal(indexOf(kSurfaceNormal)) {
    if (const Camera::Shot shot = camera.shoot({camera.size().x / 2, camera.size().y / 2}, {0, 0}, 0.5F); shot.valid)
        aroundCamera = world.filledBodiesAround(shot.ray.origin, shot.ray.time);
    for (int i = 0; i < int(passes.size()); ++i) {
        if (passes[i].kind == Pass::Kind::light) lightPasses.push_back(i);
        if (passes[i].kind == Pass::Kind::fact || passes[i].kind == Pass::Kind::info ||
            passes[i].kind == Pass::Kind::matte)
            factPasses.push_back(i);
        if (passes[i].options.after) mirroredPasses.push_back(i);
    }
    splitLobes = !lightPasses.empty();
    showsMeanLight = shadow >= 0 || shadowOpacity >= 0 || lightDirection >= 0 || irradiance >= 0;
}

int Integrator::indexOf(int pass) const {
    for (int i = 0; i < int(passes.size()); ++i)
        if (passes[i].id == pass) return i;
    return -1;
}

namespace {

// The same place on a lamp, seen from a point that lies beside the one it was chosen for.
LightSample seenFrom(Vec3 aside, LightSample light) {
    if (light.distance >= kFar) return light;
    const Vec3 way = light.direction * light.distance - aside;
    light.distance = length(way);
    light.direction = way / light.distance;
    return light;
}

Surface whiteSurface() {
    Surface s;
    s.specular = {};
    s.diffuse = Vec3{1};
    return s;
}

// Bumps that turn away from a lamp would end its light at a hard line: it fades out before.
float fadeOut(const Vec3& bumped, const Vec3& real, const Vec3& direction) {
    const auto steepness = [](float cosine) { return 1 / std::max(1e-4F, cosine * cosine) - 1; };
    const float spread = std::min(1.F, steepness(dot(bumped, real)) / 8);
    return 2 / (1 + std::sqrt(1 + spread * steepness(dot(direction, real))));
}

bool isMatte(const Bsdf& bsdf) {
    return maximum(bsdf.albedo(Lobe::diffuse) + bsdf.albedo(Lobe::transmission)) > 0;
}

void put(float* values, int pass, const Vec3& v) {
    if (pass < 0) return;
    float* out = values + 4 * pass;
    out[0] += v.x;
    out[1] += v.y;
    out[2] += v.z;
}

} // namespace

void Integrator::add(Path& path, const Vec3& light, const Route& route) const {
    if (!path.beauty) return;
    Vec3 radiance = path.throughput * light;
    const bool caustic = path.diffuse + path.scattered > 0 && isSharp(path.last) &&
                         route.bounces == path.route.bounces && !path.sharpCaustics;
    const float most = maximum(radiance), limit = std::min(caustic ? kCausticClamp : kSampleClamp,
                                                           route.bounces > 1 ? kernel.clamp : kSampleClamp);
    if (!(most > 0) || !std::isfinite(most)) return;
    if (most > limit) radiance *= limit / most;
    put(path.values, 0, radiance);
    for (const int i : lightPasses)
        if (takes(passes[i].id, route)) put(path.values, i, radiance);
}

void Integrator::sample(int x, int y, std::uint32_t index, bool beauty, bool info, float* values,
                        LightGuide::Notes* notes) const {
    std::memset(values, 0, passes.size() * 4 * sizeof(float));
    Path path(Sampler(mixBits(std::uint32_t(x), std::uint32_t(y)) ^ kernel.noise, index), values, world.lightChoice);
    path.notes = notes;
    path.beauty = beauty && !kernel.infoChannel;
    path.info = info;
    const auto [right, down, lensX, lensY] = path.sampler.next4();
    const int sampling = beauty ? kernel.sampling : kernel.infoSampling;
    const float width = sampling == Kernel::centered ? 0 : kernel.filterSize, time = path.sampler.next();
    const Vec2 pixel{float(x) + filtered(right, width), float(y) + filtered(down, width)};
    const Camera::Shot shot =
        sampling == Kernel::spread ? camera.shoot(pixel, {lensX, lensY}, time) : camera.shoot(pixel, {0, 0}, 0.5F);
    if (!shot.valid) return;
    path.ray = shot.ray;
    path.throughput = shot.weight * kernel.white;
    for (const Interaction& wall : aroundCamera) goThrough(path, wall, Lobe::refraction);
    if (path.beauty && (layerShadows >= 0 || layerReflections >= 0)) addToOtherLayers(path);
    follow(path, x, y);
    if (!path.factsDone) addFacts(path, nullptr, nullptr, 0);
    put(path.values, shadow, path.unshadowed);
    for (std::size_t p = 0; p < passes.size(); ++p) {
        if (passes[p].kind == Pass::Kind::matte) continue;
        // Facts always tell where nothing is. The sky is part of the picture, and so of the passes that add up to it.
        const bool isPicture = passes[p].kind == Pass::Kind::beauty || passes[p].kind == Pass::Kind::light;
        values[4 * p + 3] = isPicture && !kernel.alphaChannel ? 1 : 1 - path.clear;
    }
    for (const int p : {layerShadows, layerReflections}) // lie on what is hidden
        if (p >= 0) values[4 * p + 3] = 1;
}

// The other layers are hidden, but not what the active one does to them: its shadow and its mirror image.
void Integrator::addToOtherLayers(Path& path) const {
    const auto own = [&](const Ray& ray) {
        RTCRayHit hit;
        return world.intersect(ray, kToCamera, hit);
    };
    RTCRayHit hit;
    if (!world.intersect(path.ray, kToOthers, hit)) return;
    const Interaction i = world.interaction(path.ray, hit, RayKind::camera, path.sampler.next());
    if (i.look->layer.visibility & kToCamera) return;
    const float pick = path.sampler.next();
    const LightSample light =
        sampleLight(world, world.lightChoice, i.point.position, path.ray.time, pick, path.sampler.next2());
    if (light.pdf > 0 && dot(light.direction, i.facing()) > 0 &&
        own({lifted(i.point, i.facing(), light.direction), light.direction, 0, light.distance * (1 - 1e-4F),
             path.ray.time}))
        put(path.values, layerShadows, Vec3{1});
    if (layerReflections < 0) return;
    const Bsdf bsdf(i.material->surface(i.point), i.toEye(), i.facing(),
                    i.point.backSide ? -i.point.normal : i.point.normal, i.point.backSide);
    const float which = path.sampler.next();
    const Bsdf::Sample next = bsdf.sample(which, path.sampler.next2());
    const Ray away{lifted(i.point, i.facing(), next.direction), next.direction, 0, kFar, path.ray.time};
    if (next.lobe != Lobe::reflection || !own(away)) return;
    std::vector<float> values(passes.size() * 4);
    Path mirrored(path.sampler, values.data(), world.lightChoice);
    mirrored.ray = away;
    mirrored.throughput = path.throughput * next.weight;
    mirrored.route.bounces = 1;
    mirrored.last = next.lobe;
    mirrored.factsDone = true;
    mirrored.clearSoFar = false;
    follow(mirrored, 0, 0);
    put(path.values, layerReflections, {values[0], values[1], values[2]});
}

void Integrator::follow(Path& path, int x, int y) const {
    for (int step = 0; step < kMaxSteps; ++step) {
        RTCRayHit hit;
        const std::uint8_t visibility = path.first() ? kToCamera : kToOthers;
        const bool found = world.intersect(path.ray, visibility, hit);
        const Ray ray = path.ray;
        const float next = found ? hit.ray.tfar : ray.far;
        float start = ray.near, end = next; // a clipping body ends what the path is in without a surface
        const bool leavesByCut = path.inside && world.findUncut(ray, visibility, start, end) && end < next;
        if ((path.inside || world.air || !world.volumes.empty()) && path.beauty &&
            scatterInMedia(path, leavesByCut ? end : next)) {
            if (!path.factsDone) addFactsBehindFog(path, ray, found ? &hit : nullptr, x, y);
            if (path.scattered > kernel.scatterDepth) break;
            continue;
        }
        if (leavesByCut) {
            path.inside = nullptr;
            path.bodies = {};
            path.ray.near = behind(end);
            continue;
        }
        if (!found) {
            addSurroundings(path);
            break;
        }
        Interaction i = world.interaction(path.ray, hit, path.first() ? RayKind::camera : rayKind(path.last),
                                          world.mixes ? path.sampler.next() : 0,
                                          !path.factsDone || !mirroredPasses.empty(), camera.seen(x, y, hit.ray.tfar));

        // What is partly there is met by a part of the samples.
        float opacity = saturate(luminance(i.material->opacity(i.point))) * i.look->layer.opacity;
        if (!path.beauty && kernel.infoOpacity < 1) opacity = opacity >= kernel.infoOpacity ? 1.F : 0.F;
        const bool hiddenLamp = i.look->isLamp && !(i.look->layer.visibility & kToCamera);
        if (hiddenLamp || (opacity < 1 && path.sampler.next() >= opacity)) {
            const bool glows = !path.first() || (i.material->emission && i.material->emission->transparent);
            if (world.instances[i.instance].light >= 0 && glows) addEmission(path, i);
            path.ray.near = behind(hit.ray.tfar);
            continue;
        }
        if (i.material->shadowCatcher) {
            if (path.first() && !path.factsDone) addCustomFacts(path, i);
            if (!catchShadow(path, i)) {
                if (path.first()) put(path.values, distance, Vec3{i.point.distance});
                break;
            }
            path.ray.near = behind(hit.ray.tfar);
            continue;
        }
        if (i.material->holdout && path.first()) {
            if (!path.factsDone) addFacts(path, nullptr, nullptr, 0);
            break;
        }
        if (path.clearSoFar) path.clear = 0;
        addEmission(path, i);
        if (path.onlyLamps) break;

        i.point.belowSkin = path.inside && path.inside->walks;
        Surface surface = i.material->surface(i.point);
        if (kernel.nestedDielectrics && surface.glass > 0 && !surface.thin && isWithinAnother(path, i, surface)) {
            path.ray.near = behind(hit.ray.tfar);
            continue;
        }
        if (path.diffuse > 0 && !i.material->sharpCaustics)
            surface.facets.roughness = std::max(surface.facets.roughness, std::sqrt(kernel.causticBlur));
        if (surface.glass > 0 && i.material->dispersion > 0) disperse(path, *i.material, surface);
        if (maximum(surface.glow) > 0) add(path, surface.glow, path.route);
        if (kernel.irradianceMode && path.first()) surface = whiteSurface();
        const Vec3 shading = i.point.backSide ? -i.point.normal : i.point.normal;
        const Bsdf bsdf(surface, i.toEye(), i.hair ? i.point.geometricNormal : i.facing(), shading, i.point.backSide);
        if (path.first()) put(path.values, distance, Vec3{i.point.distance});
        if (path.factsDone) {
            addMirroredFacts(path, i, bsdf);
        } else {
            addFacts(path, &i, &bsdf, opacity);
            if (path.beauty && surfaceColor >= 0) addFactsBehindGlass(path, i, surface);
        }
        if (!path.beauty || path.diffuse > kernel.diffuseDepth || path.glossy > kernel.glossyDepth ||
            path.blurred > std::max(0, kernel.blurredDepth))
            break;
        // What the camera sees has most of its noise from the choice of a lamp.
        const int lamps = path.first() && !showsMeanLight && world.lampChoice.count() > 1 ? 2 : 1;
        for (int k = 0; k < lamps; ++k) addLight(path, i, bsdf, k, lamps);
        if (!bounce(path, i, bsdf)) break;
    }
}

// Where bodies of glass overlap, the surface of the lesser one is not there. The other one's surface lies between the
// two, not between itself and air.
bool Integrator::isWithinAnother(Path& path, const Interaction& i, Surface& surface) const {
    const Material* other = path.bodies.filling(&i);
    if (!other) return false;
    if (other->priority > i.material->priority) {
        path.bodies.cross(i);
        return true;
    }
    surface.ior /= other->ior(i.point).x;
    return false;
}

// From here on the path carries light of one wavelength.
void Integrator::disperse(Path& path, const Material& glass, Surface& surface) const {
    if (path.wavelength == 0) {
        path.wavelength = lerp(0.4F, 0.7F, path.sampler.next());
        path.throughput *= spectralColor(path.wavelength);
    }
    surface.ior = dispersedIndex(surface.ior, glass.dispersion, path.wavelength);
}

void Integrator::addSurroundings(Path& path) const {
    const Vec3 direction = path.ray.direction;
    const bool seen = path.first();
    if (path.clearSoFar) path.clear = std::min(1.F, luminance(path.throughMedia)); // dark smoke dims a photograph
    if (seen) put(path.values, distance, Vec3{path.glow});
    Route route = path.route;
    route.source = Route::surroundings;
    const bool hidden = path.clearSoFar && kernel.alphaChannel && !kernel.keepEnvironment;
    if (hidden && sky < 0) return;
    const auto give = [&](Vec3 light) {
        if (!hidden)
            add(path, light, route);
        else if (const Vec3 arriving = path.throughput * light; finite(arriving))
            put(path.values, sky, arriving);
    };
    const auto weight = [&](int light, float lightPdf) {
        return path.pdf > 0 && !kernel.ambient ? misWeight(path.pdf, path.lights->probability(light) * lightPdf) : 1;
    };
    const Environment* visible = world.visibleEnvironment.get();
    const bool other =
        visible && (seen                            ? visible->toCamera
                    : path.last == Lobe::reflection ? visible->toReflections
                                                    : path.last == Lobe::refraction && visible->toRefractions);
    if (const Environment* environment = other ? visible : world.environment.get();
        environment && !path.onlyLamps && shines(kAmbientGroup) && path.takes(kAmbientGroup)) {
        route.group = kAmbientGroup;
        const bool open = kernel.ambient && (path.last == Lobe::diffuse || path.last == Lobe::transmission);
        const auto asked = [&] { return world.portals.pdf(path.origin, direction, world.environment->pdf(direction)); };
        give((open ? *kernel.ambient : *environment).radiance(direction) *
             (other ? 1 : weight(world.environmentLight, asked())));
    }
    for (const int index : world.suns) {
        const Light& sun = world.lights[index];
        if (dot(direction, sun.direction) < sun.cosOuter || !shines(kSunGroup) || !path.takes(kSunGroup)) continue;
        if (path.last == Lobe::diffuse && path.ray.far < kFar) continue; // left to the lamps' own samples
        route.group = kSunGroup;
        give(sun.radiance * weight(index, conePdf(sun.cosOuter)));
    }
}

void Integrator::addEmission(Path& path, const Interaction& i) const {
    const Emission* e = i.material->emission.get();
    if (!e || !path.beauty || (i.point.backSide && !e->doubleSided)) return;
    if (path.last != Lobe::none && !(isSharp(path.last) ? e->visibleInSpecular : e->visibleInDiffuse)) return;
    const int light = world.instances[i.instance].light, group = kAmbientGroup + e->lightPass;
    if (!shines(group) || !path.takes(group)) return;
    Route route = path.route;
    route.source = Route::emitter;
    route.group = group;
    const float weight = light >= 0 && path.pdf > 0
                             ? misWeight(path.pdf, lightPdf(world, *path.lights, light, path.origin, i.point))
                             : 1;
    add(path, e->radiance(i.point, light >= 0 ? world.lights[light].area : 0) * weight, route);
}

void Integrator::addFacts(Path& path, const Interaction* i, const Bsdf* bsdf, float opacity) const {
    path.factsDone = true;
    const float depth = i ? dot(i->point.position - path.ray.origin, camera.forward()) : 0;
    const FirstHit hit{world, path.ray, i, camera, bsdf, depth, opacity};
    if (const auto& channel = kernel.infoChannel)
        put(path.values, 0, fact(*channel, hit, path.sampler) / channel->shownRange() + Vec3{channel->shownZero()});
    for (const int p : factPasses) {
        if (passes[p].isInfo() ? !path.info : !path.beauty) continue;
        if (passes[p].kind == Pass::Kind::matte) {
            const std::uint32_t id = matteId(passes[p].id, hit);
            std::memcpy(path.values + 4 * p, &id, sizeof(id));
        } else {
            if (isCustom(passes[p].id) && isThere(path, p)) continue;
            const Vec3 value = fact(passes[p], hit, path.sampler);
            put(path.values, p, p == surfaceColor ? lerp(Vec3{1}, value, path.throughFog) : value);
        }
    }
}

// Facts are those of the first surface, whether light from there arrives or not.
void Integrator::addFactsBehindFog(Path& path, const Ray& ray, const RTCRayHit* hit, int x, int y) const {
    const Ray scattered = std::exchange(path.ray, ray);
    if (hit) {
        Interaction i = world.interaction(ray, *hit, RayKind::camera, world.mixes ? path.sampler.next() : 0, true,
                                          camera.seen(x, y, hit->ray.tfar));
        const Bsdf bsdf(i.material->surface(i.point), i.toEye(), i.facing(),
                        i.point.backSide ? -i.point.normal : i.point.normal, i.point.backSide);
        addFacts(path, &i, &bsdf, saturate(luminance(i.material->opacity(i.point))) * i.look->layer.opacity);
    } else {
        addFacts(path, nullptr, nullptr, 0);
    }
    path.ray = scattered;
}

// The denoiser keeps the colours and edges of what smooth glass shows, too.
void Integrator::addFactsBehindGlass(Path& path, Interaction i, Surface surface) const {
    constexpr int kMostSurfaces = 8;
    constexpr float kSmooth = 0.05F, kClear = 0.5F;
    const auto isClear = [&] {
        return surface.glass > kClear && std::max(surface.facets.roughness, surface.frost) < kSmooth;
    };
    if (!isClear()) return;
    Ray ray = path.ray;
    for (int passed = 0; isClear(); ++passed) {
        const Vec3 normal = i.shading();
        const float eta = surface.thin       ? 1
                          : i.point.backSide ? surface.ior
                                             : 1 / surface.ior,
                    cosine = -dot(ray.direction, normal), rest = 1 - eta * eta * (1 - cosine * cosine);
        if (passed == kMostSurfaces || rest <= 0) return;
        const Vec3 way = normalize(ray.direction * eta + normal * (eta * cosine - std::sqrt(rest)));
        ray = {lifted(i.point, i.facing(), way), way, 0, kFar, ray.time};
        RTCRayHit hit;
        if (!world.intersect(ray, kToOthers, hit)) return;
        i = world.interaction(ray, hit, RayKind::refraction, 0, true);
        surface = i.material->surface(i.point);
    }
    const Bsdf bsdf(surface, i.toEye(), i.facing(), i.point.backSide ? -i.point.normal : i.point.normal,
                    i.point.backSide);
    const FirstHit hit{world, ray, &i, camera, &bsdf, 0, 1};
    float* color = path.values + 4 * surfaceColor;
    const Vec3 behind = fact(passes[surfaceColor], hit, path.sampler);
    color[0] *= behind.x;
    color[1] *= behind.y;
    color[2] *= behind.z;
    put(path.values, surfaceNormal, fact(passes[surfaceNormal], hit, path.sampler));
}

// A pixel has each mask once, though its thing may mirror itself, or stand behind a shadow catcher of the same mask.
bool Integrator::isThere(const Path& path, int pass) const {
    const float* value = path.values + std::ptrdiff_t(4) * pass;
    return value[0] + value[1] + value[2] != 0;
}

// Of what mirrors and panes show.
void Integrator::addMirroredFacts(Path& path, const Interaction& i, const Bsdf& bsdf) const {
    for (const int p : mirroredPasses)
        if ((path.ways & ~passes[p].options.after) == 0 && path.scattered == 0 && !isThere(path, p))
            put(path.values, p, fact(passes[p], {world, path.ray, &i, camera, &bsdf, 0, 1}, path.sampler));
}

// All that is known about a shadow catcher.
void Integrator::addCustomFacts(Path& path, const Interaction& i) const {
    for (const int p : factPasses)
        if (isCustom(passes[p].id) && !isThere(path, p))
            put(path.values, p, fact(passes[p], {world, path.ray, &i, camera, nullptr, 0, 1}, path.sampler));
}

// What reaches a point from a light that was chosen for it. The ray starts beside it, and ends before the lamp's own
// body.
Vec3 Integrator::visible(Path& path, const Vec3& point, const Vec3& from, const LightSample& chosen,
                         const Medium* inside) const {
    constexpr float kRounding = 1e-6F; // of places, by their distance from the origin
    const LightSample light = seenFrom(from - point, chosen);
    Vec3 passed{1};
    const float size = maximum({std::abs(from.x), std::abs(from.y), std::abs(from.z)}),
                far = std::max(0.F, light.distance * (1 - 1e-4F) - kRounding * size);
    const Ray ray{from, light.direction, 0, std::min(far, light.surroundings ? kernel.reach : far), path.ray.time};
    float end = ray.far; // of what is inside
    if (light.castsShadow)
        passed = world.transmittance(ray, path.sampler, kernel.alphaShadows, inside ? &end : nullptr);
    if (float start = 0; inside) world.findUncut(ray, kToShadows, start, end);
    const auto dim = [&](const Medium* filling, float near, float far) {
        const Ray part{ray.origin, ray.direction, near, far, ray.time};
        if (const Media media(world, filling, part, far, kToShadows); !media.empty())
            passed *= media.transmittance(path.sampler);
    };
    if (maximum(passed) > 0 && (inside || world.air || !world.volumes.empty())) {
        dim(inside, ray.near, end);
        if (end < ray.far) dim(nullptr, end, ray.far);
    }
    return passed;
}

void Integrator::addLight(Path& path, const Interaction& i, const Bsdf& bsdf, int part, int parts) const {
    const float share = 1 / float(parts);
    // What only mirrors gets light from few directions, and much of it: what is learned there would mislead the rest.
    LightGuide::Notes* notes = isMatte(bsdf) ? path.notes : nullptr;
    path.asked = path.first() && showsMeanLight ? &world.lightChoice
                 : isMatte(bsdf)                ? &guide.at(i.point.position, i.facing())
                                                : &world.lampChoice;
    const auto [choice, x, y, spare] = path.sampler.next4();
    const float pick = (float(part) + choice) * share;
    LightSample light = sampleLight(world, *path.asked, i.point.position, path.ray.time, pick, {x, y});
    if (i.material->toon && light.surroundings && light.group == kAmbientGroup) light.toSpecular = false;
    if (notes && light.light >= 0) notes->push_back({i.point.position, i.facing(), light.light});
    if (!(light.pdf > 0) || maximum(light.radiance) <= 0 || !shines(light.group) || !i.look->layer.takes(light.group))
        return;
    if (light.surroundings && kernel.ambient) return; // another light from there, which only bounces find
    // The ray itself goes on to the lamps behind a pane; from within thick glass none lies straight ahead.
    if ((dot(light.direction, i.facing()) < 0 || (i.point.backSide && !i.material->thin)) &&
        i.material->isPane(i.point))
        return;
    // A lamp shows the facets of a mesh, so its light falls on the smooth surface above them.
    const bool smooth = !light.surroundings && !i.hair && i.point.lift != Vec3{};
    const float fading =
        i.material->softTerminator ? fadeOut(i.point.normal, i.point.geometricNormal, light.direction) : 1;
    const auto scattered = [&](Lobe lobe, float& pdf) {
        return (smooth ? bsdf.lit(light.direction, pdf, lobe) : bsdf.evaluate(light.direction, pdf, lobe)) * fading;
    };
    float pdf, unused;
    Vec3 value = scattered(Lobe::none, pdf);
    if (!light.surroundings && light.distance > kernel.reach) { // where no diffuse bounce arrives
        float diffuse;
        bsdf.evaluate(light.direction, diffuse, Lobe::diffuse);
        pdf = std::max(0.F, pdf - diffuse);
    } else if (aims(bsdf)) {
        pdf = world.fires.pdf(i.point.position, light.direction, pdf);
    }
    const auto shinesOn = [&](Lobe lobe) { return isSharp(lobe) ? light.toSpecular : light.toDiffuse; };
    if (!light.toDiffuse || !light.toSpecular) {
        value = {};
        for (const Lobe lobe : {Lobe::diffuse, Lobe::transmission, Lobe::reflection, Lobe::refraction})
            if (shinesOn(lobe)) value += scattered(lobe, unused);
    }
    const bool first = path.first();
    if (maximum(value) <= 0 && !(first && lightDirection >= 0)) return;
    const Vec3 from = smooth ? i.point.lift + lifted(i.point, i.point.smoothNormal, light.direction)
                             : lifted(i.point, i.facing(), light.direction);
    const bool outwards = i.point.backSide && dot(light.direction, i.facing()) < 0;
    Vec3 passed = visible(path, i.point.position, from, light, outwards ? nullptr : path.inside);
    if (i.material->toon) passed = lerp(kernel.toonShadowAmbient, Vec3{1}, passed);
    const Vec3 arriving = light.radiance / light.pdf * (light.point ? 1 : misWeight(light.pdf, pdf));
    if (first) {
        path.unshadowed = passed;
        put(path.values, shadowOpacity, Vec3{1} - passed);
        put(path.values, lightDirection, light.direction * 0.5F + Vec3{0.5F});
        put(path.values, irradiance,
            light.radiance / light.pdf * passed * (share * std::max(0.F, dot(light.direction, i.facing()))));
    }
    if (maximum(passed) <= 0) return;
    if (notes)
        notes->back().strength =
            std::min(kSampleClamp, luminance(value * arriving * passed)) * path.asked->probability(light.light);
    Route route = path.route;
    ++route.bounces;
    route.group = light.group;
    route.source = light.group <= kAmbientGroup ? Route::surroundings : Route::emitter;
    if (!first || !splitLobes) {
        add(path, value * arriving * passed * share, route);
        return;
    }
    // At the first surface each lobe's share goes to its own passes.
    for (const Lobe lobe : {Lobe::diffuse, Lobe::reflection, Lobe::refraction, Lobe::transmission}) {
        if (!shinesOn(lobe)) continue;
        route.lobe = lobe;
        add(path, scattered(lobe, unused) * arriving * passed * share, route);
    }
}

// Where the catcher would be lit, the background stays; its shadow covers it.
bool Integrator::catchShadow(Path& path, const Interaction& i) const {
    // One of several lights is asked, each as often as its share in what arrives: a low sun less than a high one.
    constexpr int kLights = 8;
    LightSample light;
    float sum = 0;
    const float first = path.sampler.next();
    for (int k = 0; k < kLights; ++k) {
        const float pick = (float(k) + first) / kLights;
        const LightSample one =
            sampleLight(world, world.lightChoice, i.point.position, path.ray.time, pick, path.sampler.next2());
        const float cosine = dot(one.direction, i.facing());
        if (!(one.pdf > 0) || cosine <= 0) continue;
        const float share = luminance(one.radiance) * cosine / one.pdf;
        sum += share;
        if (path.sampler.next() * sum < share) light = one;
    }
    if (!(light.pdf > 0)) return true;
    const float lit =
        luminance(visible(path, i.point.position, lifted(i.point, i.facing(), light.direction), light, path.inside));
    if (path.sampler.next() < lit) return true;
    if (path.clearSoFar) path.clear = 0;
    return false;
}

void Integrator::addGlow(Path& path, const Media::Glow& glow) const {
    Route route = path.route;
    route.source = Route::glow;
    for (int i = 0; i < kLightPasses; ++i) {
        route.group = kAmbientGroup + 1 + i;
        if (maximum(glow[i]) > 0 && shines(route.group) && path.takes(route.group)) add(path, glow[i], route);
    }
}

bool Integrator::scatterInMedia(Path& path, float far) const {
    if (path.inside && path.inside->walks) { // where no lamp shines
        if (!walk(path.flesh, far, path.sampler, path.ray, path.throughput)) return false;
        if (path.entered) path.route.within = Route::body;
        return true;
    }
    const Media media(world, path.inside, path.ray, far, path.first() ? kToCamera : kToOthers);
    if (media.empty()) return false;
    if (!path.factsDone && surfaceColor >= 0) path.throughFog *= media.roughTransmittance();
    Vec3 weight{1};
    Media::Glow glow;
    Media::Event event;
    const bool met = media.scatter(path.sampler, weight, glow, event);
    if (path.first()) {
        const Vec3 passed = weight * (met ? 0.F : 1.F);
        put(path.values, volumeMask, path.throughMedia * (Vec3{1} - passed));
        path.throughMedia *= passed;
        if (volumeFront >= 0 || volumeBack >= 0)
            if (const auto [from, to] = media.extent(); from < to) {
                put(path.values, volumeFront, Vec3{path.mediaEnd > 0 ? 0 : from});
                put(path.values, volumeBack, Vec3{to - path.mediaEnd});
                path.mediaEnd = to;
            }
        const bool glows = std::ranges::any_of(glow, [](const Vec3& light) { return maximum(light) > 0; });
        if (glows && path.glow == 0) path.glow = std::max(media.front(), 1e-4F);
    }
    addGlow(path, glow);
    path.throughput *= weight;
    if (!met) return false;

    const Vec3 at = path.ray.origin + path.ray.direction * event.distance;
    ++path.scattered;
    if (path.clearSoFar) path.clear = 0;
    path.clearSoFar = false;
    if (path.first()) {
        path.route.within = Route::volume;
        put(path.values, distance, Vec3{event.distance});
    } else if (path.entered) {
        path.route.within = Route::body;
    }
    path.from = event.volume ? &event.volume->layer : nullptr;
    const float pick = path.sampler.next();
    const LightSample light = sampleLight(world, world.lightChoice, at, path.ray.time, pick, path.sampler.next2());
    ++path.route.bounces;
    if (light.pdf > 0 && shines(light.group) && path.takes(light.group)) {
        const float p = phase(dot(path.ray.direction, light.direction), event.anisotropy);
        Route route = path.route;
        route.group = light.group;
        route.source = Route::emitter;
        add(path,
            light.radiance * visible(path, at, at, light, path.inside) *
                (p / light.pdf * (light.point ? 1 : misWeight(light.pdf, p))),
            route);
    }
    const Vec3 direction = samplePhase(path.ray.direction, event.anisotropy, path.sampler.next2());
    path.pdf = phase(dot(path.ray.direction, direction), event.anisotropy);
    path.ray = {at, direction, 0, kFar, path.ray.time};
    path.origin = at;
    path.last = Lobe::diffuse;
    path.lights = &world.lightChoice;
    return maximum(path.throughput) > 0;
}

// Whether some of the bounces go where volumes glow.
bool Integrator::aims(const Bsdf& bsdf) const {
    return !world.fires.empty() && isMatte(bsdf);
}

// Into a body, or out of it.
void Integrator::goThrough(Path& path, const Interaction& i, Lobe by) const {
    const Material* filling = i.point.backSide ? nullptr : i.material;
    if (kernel.nestedDielectrics && !i.material->thin) {
        path.bodies.cross(i);
        filling = path.bodies.filling();
    }
    const bool isSkin = filling == i.material && filling->skin && by == Lobe::transmission;
    path.inside = !filling ? nullptr : isSkin ? filling->skin.get() : filling->medium.get();
    if (path.inside && path.inside->walks) path.flesh = path.inside->flesh(i.point);
}

bool Integrator::bounce(Path& path, const Interaction& i, const Bsdf& bsdf) const {
    path.sampler.turnTo(2 * std::uint32_t(path.route.bounces) + 1);
    const auto [choice, x, y, end] = path.sampler.next4();
    float pick = choice;
    const Vec2 u{x, y};
    Bsdf::Sample next;
    if (aims(bsdf) && world.fires.aim(i.point.position, pick, u, next.direction)) {
        const Vec3 value = bsdf.evaluate(next.direction, next.pdf);
        next.weight = value / next.pdf;
        next.lobe = dot(next.direction, i.facing()) > 0 ? Lobe::diffuse : Lobe::transmission;
    } else {
        next = bsdf.sample(pick, u);
    }
    if (next.lobe == Lobe::none || !(next.pdf > 0)) return false;
    if (aims(bsdf)) {
        const float pdf = world.fires.pdf(i.point.position, next.direction, next.pdf);
        next.weight *= next.pdf / pdf;
        next.pdf = pdf;
    }
    path.throughput *= next.weight;
    if (path.route.bounces >= kSureBounces) {
        const float stay = std::clamp(std::sqrt(maximum(path.throughput)), 0.05F, 1.F);
        if (end >= stay) return false;
        path.throughput *= 1 / stay;
    }
    if (!(maximum(path.throughput) > 0)) return false;
    if (path.first()) path.route.lobe = next.lobe;
    ++path.route.bounces;
    path.sampler.turnTo(2 * std::uint32_t(path.route.bounces));
    const bool blurred = next.blurred && next.lobe == Lobe::reflection && kernel.blurredDepth >= 0;
    ++(blurred ? path.blurred : isSharp(next.lobe) ? path.glossy : path.diffuse);
    path.ways |= next.lobe == Lobe::reflection ? 1 : next.lobe == Lobe::refraction ? 2 : 4;
    if (dot(next.direction, i.facing()) < 0) {
        goThrough(path, i, next.lobe);
        if (path.route.bounces > 1 && path.inside != path.entered) path.entered = nullptr;
        if (path.route.bounces == 1) path.entered = path.inside;
    }
    path.sharpCaustics = i.material->sharpCaustics;
    path.onlyLamps = i.material->toon && next.lobe == Lobe::reflection;
    path.clearSoFar = path.clearSoFar && i.material->affectsAlpha && next.lobe == Lobe::refraction;
    if (next.lobe == Lobe::refraction && i.material->isPane(i.point)) {
        if (path.last == Lobe::none) path.last = next.lobe;
    } else {
        path.pdf = next.pdf;
        path.last = next.lobe;
        path.from = &i.look->layer;
        path.lights = path.asked;
        path.origin = i.point.position;
    }
    path.ray = {lifted(i.point, i.facing(), next.direction), next.direction, 0,
                next.lobe == Lobe::diffuse ? kernel.reach : kFar, path.ray.time};
    return true;
}

} // namespace Lumora::Render
