#include "render/shading/material.h"

#include "render/colorMath.h"
#include "render/nameHash.h"
#include "render/world/world.h"

#include <unordered_set>

namespace Lumora::Render {

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

constexpr int kMaxMaterialDepth = 32; // of mixed materials
constexpr int kMostWays = 1000;       // through one; what would make more is left out

// The index that reflects as much as measured values of a metal do.
float metalReflectance(Vec3 measured) {
    const float n = measured.x, k = measured.y;
    return ((n - 1) * (n - 1) + k * k) / ((n + 1) * (n + 1) + k * k);
}

// A number between 0 and 1 for each strand: neighbours are alike at a low frequency.
float strandNumber(const Point& p, float frequency, Vec3 offset) {
    const float place = float(p.shape ? p.shape->strandAt(p.primitive) : 0) * frequency + 100 * (offset.x + offset.y),
                low = std::floor(place);
    const auto number = [&](float at) { return toUnit(mixBits(std::uint32_t(std::int64_t(at)))); };
    return lerp(number(low), number(low + 1), place - low);
}

Texture times(Texture a, Texture b) {
    if (a.always(1)) return b;
    if (b.always(1)) return a;
    return Texture::Function([=](const Point& p) { return a(p) * b(p); });
}
// Another texture, by what one says.
template <class F>
Texture from(Texture t, F change) {
    return t.constant() ? Texture(Vec3(change(t({}))))
                        : Texture(Texture::Function([=](const Point& p) { return Vec3(change(t(p))); }));
}
Texture largest(Texture t) {
    return from(std::move(t), [](Vec3 v) { return Vec3{maximum(v)}; });
}

// An index of refraction: the number, or one over what the map for it says. On what only reflects, 1 makes a mirror.
Texture index(Compiler& c, SharedNode n, Pin pin) {
    const bool onlyReflects = n.type == NodeType::glossyMaterial || n.type == NodeType::specularLayer;
    if (n.type != NodeType::standardSurface && !c.on(n, Pin::iorMap).always(0))
        return from(c.on(n, Pin::iorMap), [](Vec3 v) { return Vec3{1 / std::clamp(v.x, 0.1F, 1.F)}; });
    return from(c.on(n, pin), [=](Vec3 v) {
        constexpr float kRounding = 1e-4F; // of textures
        return Vec3{onlyReflects && std::abs(v.x - 1) < kRounding ? kMirrorIndex : std::max(1.F, v.x)};
    });
}

Relief relief(Compiler& c, SharedNode n, Pin bump, Pin normal) {
    return {c.on(n, bump), c.normalsOn(n, normal), n.input(bump) != nullptr, n.input(normal) != nullptr};
}

// Most models have a halo of their own, which a spread of 0.5 leaves as it is.
float haloOf(SharedNode n) {
    constexpr int kWithoutHalo = 7; // STD
    constexpr float kMost = 0.7F;
    if (!n.has(Pin::spread)) return 0;
    const float spread = saturate(number(n, Pin::spread));
    return kMost * (integer(n, Pin::brdfModel) == kWithoutHalo ? spread : 2 * spread - 1);
}

Finish finish(Compiler& c, SharedNode n) {
    return {c.on(n, Pin::roughness),
            c.on(n, Pin::anisotropy),
            c.on(n, Pin::rotation),
            c.on(n, Pin::filmWidth),
            std::max(1.F, number(n, Pin::filmIor)),
            integer(n, Pin::brdfModel),
            haloOf(n),
            {}};
}

// Pins that most materials have.
void common(Compiler& c, SharedNode n, Material& m) {
    m.opacity = c.on(n, Pin::opacity);
    m.finish = finish(c, n);
    m.relief = relief(c, n, Pin::bump, Pin::normal);
    m.smooth = flag(n, Pin::smooth);
    m.softTerminator = flag(n, Pin::smoothShadowTerminator);
    m.sheen = c.on(n, Pin::sheen);
    m.sheenFinish.roughness = c.on(n, Pin::sheenRoughness);
    m.sheenFinish.relief = relief(c, n, Pin::sheenBump, Pin::sheenNormal);
    m.emission = compileEmission(c, n.input(Pin::emission));
    m.medium = compileMedium(c, n.input(Pin::medium));
    m.ior = index(c, n, Pin::indexOfRefraction);
    m.dispersion = number(n, Pin::dispersion);
    m.fakeShadows = flag(n, Pin::fakeShadows);
    m.affectsAlpha = flag(n, Pin::affectAlpha);
    m.holdout = flag(n, Pin::matte);
    m.sharpCaustics = flag(n, Pin::allowCaustics);
    m.priority = integer(n, Pin::priority);
    if (const NodeState* e = n.input(Pin::roundEdges); e && integer(*e, Pin::roundEdgesMode) != Material::Edges::off)
        m.edges = {number(*e, Pin::roundRadius), saturate(number(*e, Pin::roundness)), integer(*e, Pin::roundEdgesMode),
                   std::clamp(integer(*e, Pin::samples), 4, 16), flag(*e, Pin::considerOthers)};
}

// What a metal reflects: a colour, or what was measured at red, green and blue light.
Texture metalColor(SharedNode n, Texture color) {
    enum { artistic, measuredAndColor, measured };
    const int mode = integer(n, Pin::metallicReflectionMode);
    if (mode == artistic) return color;
    const float r = metalReflectance(triple(n, Pin::indexOfRefraction));
    if (mode == measuredAndColor) return times(color, Vec3{r});
    return Vec3{r, metalReflectance(triple(n, Pin::indexOfRefractionGreen)),
                metalReflectance(triple(n, Pin::indexOfRefractionBlue))};
}

void metallic(Compiler& c, SharedNode n, Material& m) {
    const Texture map = c.on(n, Pin::specularMap);
    m.metal = map.constant() ? 1.F : map; // the rest is matt
    m.diffuse = c.on(n, Pin::diffuse);
    m.metalColor = metalColor(n, c.on(n, Pin::specular));
    m.edgeTint = c.on(n, Pin::edgeTint);
}

void coating(Compiler& c, SharedNode n, Material& m) {
    m.coat = c.on(n, Pin::coating);
    m.coatFinish.roughness = c.on(n, Pin::coatingRoughness);
    m.coatFinish.relief = relief(c, n, Pin::coatingBump, Pin::coatingNormal);
    m.coatColor = c.on(n, Pin::coatingColor);
    m.coatIor = from(c.on(n, Pin::coatingIor), [](Vec3 v) { return Vec3{std::max(1.F, v.x)}; });
}

// A colour that says both how much light passes and how it is tinted.
void transmission(Texture color, Material& m) {
    m.glass = largest(color);
    m.glassColor = from(color, [](Vec3 v) { return maximum(v) > 0 ? v / maximum(v) : Vec3{1}; });
}

void toon(Compiler& c, Node n, Material& m) {
    const auto steps = [&](Pin pin) {
        if (!n.input(pin)) return Steps{};
        return Steps([ramp = c.on(n, pin)](float share) {
            Point place;
            place.uvw.x = share;
            return ramp(place);
        });
    };
    m.steps = steps(Pin::diffuseRamp);
    m.highlightSteps = steps(Pin::specularRamp);
    m.outlineColor = c.on(n, Pin::outlineColor);
    m.outlineWidth = number(n, Pin::width);
    m.litFromEye = integer(n, Pin::lightingMode) != 0;
    m.toon = true;
}

void universal(Compiler& c, Node n, Material& m) {
    m.diffuse = c.on(n, Pin::albedo);
    m.specular = c.on(n, Pin::specular);
    m.metal = c.on(n, Pin::metallic);
    // Metal takes its colour from the albedo, as its specular value is a weight.
    m.metalColor = metalColor(n, times(m.diffuse, m.specular));
    m.edgeTint = c.on(n, Pin::edgeTint);
    coating(c, n, m);
    enum { thinWall = 2, diffuse = 3 }; // others are glass
    const int type = integer(n, Pin::transmissionType);
    if (type == diffuse)
        m.transmitted = c.on(n, Pin::transmission);
    else
        transmission(c.on(n, Pin::transmission), m);
    m.thin = type == thinWall;
    m.ior = index(c, n, Pin::dielectricIor);
}

// Glass that colours light over a distance, and may be cloudy.
std::shared_ptr<const Medium> dyed(Vec3 color, Vec3 scattering, float depth, float anisotropy) {
    auto m = std::make_shared<Medium>();
    const Vec3 lost = each(color, [&](float v) { return -std::log(std::clamp(v, 1e-3F, 1.F)) / depth; });
    m->scattering = scattering / depth;
    m->absorption = each(lost - m->scattering, [](float v) { return std::max(0.F, v); });
    m->anisotropy = std::clamp(anisotropy, -0.98F, 0.98F);
    return m;
}

// Light that goes on below the skin until it finds its way out.
std::shared_ptr<Medium> flesh(Texture color, Texture radius, float anisotropy) {
    auto m = std::make_shared<Medium>();
    m->walks = true;
    m->anisotropy = std::clamp(anisotropy, -0.9F, 0.9F);
    m->fleshColor = std::move(color);
    m->fleshRadius = std::move(radius);
    const Flesh usual = m->flesh({});
    m->absorption = usual.absorption;
    m->scattering = usual.scattering;
    return m;
}

void standardSurface(Compiler& c, Node n, Material& m) {
    const Texture base = times(c.on(n, Pin::baseWeight), c.on(n, Pin::baseColor)),
                  below = c.on(n, Pin::subsurfaceWeight);
    m.diffuse = base;
    m.matteRoughness = c.on(n, Pin::baseDiffuseRoughness);
    m.metal = c.on(n, Pin::metallic);
    m.metalColor = base;
    m.edgeTint = c.on(n, Pin::specularColor);
    m.specular = times(c.on(n, Pin::specular), c.on(n, Pin::specularColor));
    m.finish.anisotropy = c.on(n, Pin::specularAnisotropy);
    m.glass = largest(c.on(n, Pin::transmission));
    m.glassColor = c.on(n, Pin::transmissionColor);
    m.frost = c.on(n, Pin::transmissionExtraRoughness);
    if (const float depth = c.on(n, Pin::transmissionDepth)({}).x; depth > 0) {
        const bool isPainted = !m.glassColor.constant(); // its texture only lies on the surface
        m.medium = dyed(isPainted ? Vec3{1} : m.glassColor({}), c.on(n, Pin::scattering)({}), depth,
                        number(n, Pin::scatterAnisotropy));
        if (!isPainted) m.glassColor = 1.F;
    }
    if (!below.always(0)) {
        m.diffuse = Texture::Function([=](const Point& p) { return base(p) * (1 - saturate(below(p).x)); });
        m.transmitted = from(below, [](Vec3 v) { return Vec3{saturate(v.x)}; });
        constexpr float kCentimetre = 0.01F;
        m.skin = flesh(
            c.on(n, Pin::subsurfaceColor),
            from(c.on(n, Pin::radius), [scale = kCentimetre * number(n, Pin::scale)](Vec3 v) { return v * scale; }),
            number(n, Pin::subsurfaceAnisotropy));
    }
    m.sheen = times(c.on(n, Pin::sheen), c.on(n, Pin::sheenColor));
    m.ior = index(c, n, Pin::iorMap);
    m.thin = flag(n, Pin::thinWall);
    coating(c, n, m);
    m.coatFinish.anisotropy = c.on(n, Pin::coatingAnisotropy);
    m.coatFinish.rotation = c.on(n, Pin::coatingRotation);
    const Texture glow = times(c.on(n, Pin::emissionWeight), c.on(n, Pin::emissionColor));
    if (!m.emission && !glow.always(0)) m.emission = std::make_shared<Emission>(Emission{glow, 1.F});
}

void hair(Compiler& c, Node n, Material& m) {
    m.hair = true;
    m.diffuse = c.on(n, Pin::albedo);
    if (integer(n, Pin::pigmentMode) == 1) {
        const Texture brown = c.on(n, Pin::melanin), red = c.on(n, Pin::pheomelanin);
        const auto density = [](Vec3 share) { // none at 0, black at 1
            return -std::log(std::max(1e-4F, 1 - share.x));
        };
        m.diffuse = Texture::Function([=](const Point& p) {
            const Vec3 absorbed =
                Vec3{0.419F, 0.697F, 1.37F} * density(brown(p)) + Vec3{0.187F, 0.4F, 1.05F} * density(red(p));
            return each(absorbed, [](float v) { return std::exp(-4 * v); });
        });
    }
    m.specular = c.on(n, Pin::specular);
    m.matteRoughness = c.on(n, Pin::azimuthalRoughness);
    m.finish.anisotropy = c.on(n, Pin::offset);
    // Strands differ: each is dyed by a number of its own, or neighbours alike when the frequency is low.
    const float intensity = number(n, Pin::randomnessIntensity), frequency = number(n, Pin::randomnessFrequency);
    if (intensity <= 0) return;
    const Vec3 offset = triple(n, Pin::randomnessOffset);
    m.diffuse = Texture::Function([=, own = m.diffuse, other = c.on(n, Pin::randomnessAlbedo)](const Point& p) {
        return lerp(own(p), other(p), intensity * strandNumber(p, frequency, offset));
    });
}

// How a glass bends red, green and blue light: its index at each, for a layer that only reflects.
Vec3 dispersed(float ior, float dispersion) {
    return each(Vec3{0.61F, 0.55F, 0.465F}, [&](float wavelength) {
        return normalReflectance(dispersedIndex(ior, dispersion, wavelength)) / std::max(1e-6F, normalReflectance(ior));
    });
}

// A layer, or a group of them: later ones lie above.
void addLayers(Compiler& c, const NodeState* node, Material& m, int depth) {
    if (!node || depth > kMaxMaterialDepth) return;
    Node n = *node;
    const SharedNode any = n;
    Material::Layer layer{n.type, finish(c, n), c.on(any, Pin::opacity), 1.F, c.on(any, Pin::edgeTint)};
    layer.finish.relief = relief(c, n, Pin::bump, Pin::normal);
    switch (n.type) {
    case NodeType::layerGroup:
    case NodeType::layeredMaterial:
        for (std::size_t i = n.inputs.size(); i-- > n.staticInputs();) addLayers(c, n.inputAt(i), m, depth + 1);
        return;
    case NodeType::diffuseLayer:
        layer.color = c.on(n, Pin::diffuse);
        layer.transmitted = c.on(n, Pin::transmission);
        if (integer(n, Pin::brdfModel) != 0) layer.finish.roughness = 0.F; // others stay even
        break;
    case NodeType::sheenLayer:
        layer.color = c.on(n, Pin::sheen);
        layer.finish.roughness = c.on(n, Pin::sheenRoughness);
        break;
    case NodeType::specularLayer:
        layer.ior = index(c, n, Pin::indexOfRefraction);
        layer.color = c.on(n, Pin::specular);
        if (const float dispersion = number(n, Pin::dispersion); dispersion > 0)
            layer.color = times(layer.color, dispersed(layer.ior({}).x, dispersion));
        if (const Texture filter = c.on(n, Pin::transmission); !filter.always(0))
            // The flatter light goes through a thick layer, the longer is its way.
            layer.filter = Texture::Function([=, thin = flag(n, Pin::thinLayer)](const Point& p) {
                const float across = std::abs(dot(p.normal, p.direction)), way = thin ? 1 : 1 / std::max(0.1F, across);
                return each(saturate(filter(p)), [&](float v) { return std::pow(v, way); });
            });
        break;
    case NodeType::metallicLayer:
        layer.color = metalColor(n, c.on(n, Pin::specular));
        break;
    default:
        return;
    }
    m.layers.push_back(std::move(layer));
}

// The textures below a node that custom passes show, each or what is to be shown in its place.
void findCaptures(Compiler& c, const NodeState* node, std::unordered_set<const NodeState*>& seen, Material& m) {
    if (!node || isMaterial(node->type) || !seen.insert(node).second) return;
    if (node->type == NodeType::captureAov)
        m.captures.push_back({integer(*node, Pin::customAov),
                              c.on(*node, node->input(Pin::overrideTexture) ? Pin::overrideTexture : Pin::texture)});
    for (std::size_t i = 0; i < node->inputs.size(); ++i) findCaptures(c, node->inputAt(i), seen, m);
}

using Captures = std::vector<Material::Capture>;
std::shared_ptr<Material> make(Compiler& c, const NodeState* node, int depth, Captures captures);

// `captures` are those of the materials that this one is a part of. Without them it is made once, since mixed materials
// may meet the same one again and again.
std::shared_ptr<Material> compile(Compiler& c, const NodeState* node, int depth, Captures captures = {}) {
    constexpr int kMostWithCaptures = 1000;
    if (!captures.empty() && ++c.materialsWithCaptures < kMostWithCaptures)
        return make(c, node, depth, std::move(captures));
    if (const auto known = c.materials.find(node); known != c.materials.end()) return known->second;
    return c.materials[node] = make(c, node, depth, {});
}

// To ids and mattes a composite or layered material is one, whatever its parts are called.
void countAs(const Material& whole, Material& part) {
    part.node = whole.node;
    part.id = whole.id;
}

std::shared_ptr<Material> make(Compiler& c, const NodeState* node, int depth, Captures captures) {
    auto m = std::make_shared<Material>();
    m->captures = std::move(captures);
    if (!node || depth > kMaxMaterialDepth) {
        m->diffuse = 0.7F;
        m->specular = 0.F;
        return m;
    }
    Node n = *node;
    m->node = n.node;
    m->id = hashName(n.name);
    const SharedNode any = n;
    constexpr int kCustomAovs = 20;
    if (const int aov = integer(any, Pin::customAov); aov < kCustomAovs)
        m->captures.push_back({aov, channelColor(integer(any, Pin::customAovChannel))});
    std::unordered_set<const NodeState*> seen;
    for (std::size_t i = 0; i < n.inputs.size(); ++i) findCaptures(c, n.inputAt(i), seen, *m);
    const auto part = [&](const NodeState* of, Texture share) {
        auto material = compile(c, of, depth + 1, m->captures);
        const int ways = m->ways + std::max(material->ways, 1);
        if (ways > kMostWays) return;
        m->ways = ways;
        m->parts.push_back({std::move(material), std::move(share)});
    };
    addLayers(c, any.input(Pin::materialLayer), *m, depth);
    switch (n.type) {
    case NodeType::diffuseMaterial:
    case NodeType::diffuseLayer:
        common(c, n, *m);
        m->diffuse = c.on(n, Pin::diffuse);
        m->transmitted = c.on(n, Pin::transmission);
        if (integer(n, Pin::brdfModel) == 0) m->matteRoughness = m->finish.roughness; // others stay even
        break;
    case NodeType::glossyMaterial:
    case NodeType::toonMaterial:
        common(c, n, *m);
        m->diffuse = c.on(n, Pin::diffuse);
        m->specular = c.on(n, Pin::specular);
        if (n.type == NodeType::toonMaterial) toon(c, n, *m);
        break;
    case NodeType::specularMaterial:
    case NodeType::specularLayer:
        common(c, n, *m);
        m->specular = c.on(n, n.type == NodeType::specularMaterial ? Pin::reflection : Pin::specular);
        transmission(c.on(n, Pin::transmission), *m);
        m->thin = flag(any, Pin::thinWall) || flag(any, Pin::thinLayer);
        break;
    case NodeType::metallicMaterial:
    case NodeType::metallicLayer:
        common(c, n, *m);
        metallic(c, n, *m);
        break;
    case NodeType::universalMaterial:
        common(c, n, *m);
        universal(c, n, *m);
        break;
    case NodeType::standardSurface:
        common(c, n, *m);
        standardSurface(c, n, *m);
        break;
    case NodeType::hairMaterial:
        common(c, n, *m);
        hair(c, n, *m);
        break;
    case NodeType::portalMaterial:
        m->portal = flag(n, Pin::enabled);
        m->opacity = 0.F;
        break;
    case NodeType::shadowCatcherMaterial:
        m->shadowCatcher = flag(n, Pin::enabled);
        m->diffuse = 1.F;
        if (m->shadowCatcher) // a photograph lets all light through; eyes and mirrors see the shadows on it
            m->opacity = Texture::Function([](const Point& p) {
                const bool isLight =
                    p.ray == RayKind::shadow || p.ray == RayKind::occlusion || p.ray == RayKind::diffuse;
                return Vec3{isLight ? 0.F : 1.F};
            });
        break;
    case NodeType::clippingMaterial: {
        auto cuts = std::make_shared<Material>(*compile(c, n.input(Pin::clippingMaterial), depth + 1, m->captures));
        cuts->clipping = {flag(n, Pin::enabled), flag(n, Pin::closeCuts), integer(n, Pin::priority)};
        cuts->unlit = !flag(n, Pin::enableShading);
        return cuts;
    }
    case NodeType::mixMaterial:
        if (n.input(Pin::material) != n.input(Pin::secondMaterial))
            part(n.input(Pin::material), largest(c.on(n, Pin::amount)));
        part(n.input(Pin::secondMaterial), 1.F);
        break;
    case NodeType::layeredMaterial: {
        auto base = std::make_shared<Material>(*compile(c, n.input(Pin::material), depth + 1, m->captures));
        countAs(*m, *base);
        std::vector<Material::Layer> below = std::move(base->layers);
        base->layers.clear();
        addLayers(c, node, *base, depth);
        base->layers.insert(base->layers.end(), below.begin(), below.end());
        return base;
    }
    case NodeType::compositeMaterial: // displacement, then pairs of material and weight
        for (std::size_t i = n.inputs.size() - 2; i >= 3 && i < n.inputs.size(); i -= 2)
            if (n.inputAt(i)) part(n.inputAt(i), largest(c.onInput(n, i + 1)));
        for (Material::Part& p : m->parts) {
            auto own = std::make_shared<Material>(*p.material);
            countAs(*m, *own);
            p.material = std::move(own);
        }
        break;
    default: // without a look of its own
        for (std::size_t i = 0; i < n.inputs.size(); ++i)
            if (n.inputAt(i)) {
                auto passed = std::make_shared<Material>(*compile(c, n.inputAt(i), depth + 1, m->captures));
                passed->node = n.node;
                return passed;
            }
        m->diffuse = 0.7F;
    }
    if (n.type == NodeType::compositeMaterial && m->parts.empty()) m->diffuse = 0.7F;
    return m;
}

// A colour that holds everywhere, or the share that it has at a place.
Vec3 greatest(const Texture& color, Texture& share) {
    if (color.constant()) return color({});
    share = Texture([color](const Point& p) { return saturate(color(p)); });
    return Vec3{1};
}

int lightPassOf(SharedNode n) {
    return std::clamp(integer(n, Pin::lightPassId), 1, kLightPasses);
}

std::shared_ptr<const Medium> standardVolume(Compiler& c, Node n) {
    enum { none, channel, density, blackBodies };
    auto m = std::make_shared<Medium>();
    const auto constant = [&](Pin pin) { return c.on(n, pin)({}); };
    const auto grid = [&](Pin pin) {
        const NodeState* text = n.input(pin);
        return text ? std::string(Render::text(*text, Attribute::value)) : std::string();
    };
    m->displacement = c.on(n, Pin::displacement);
    const Texture amount = c.on(n, Pin::density);
    const Vec3 most = amount.constant() ? amount({}) : Vec3{1};
    const float depth = std::max(1e-4F, constant(Pin::transparentDepth).x);
    m->scattering = most * greatest(times(c.on(n, Pin::scatterColor), c.on(n, Pin::scatterWeight)), m->scatteringShare);
    m->absorption = most * (Vec3{1} - saturate(constant(Pin::transparentWeight))) / depth;
    if (!amount.constant()) {
        m->scatteringShare = times(m->scatteringShare, amount);
        m->absorptionShare = amount;
    }
    m->anisotropy = std::clamp(constant(Pin::anisotropy).x, -0.98F, 0.98F);
    constexpr int kPosterize = 4;
    m->blocky = integer(n, Pin::interpolation) == kPosterize;
    m->grids = {grid(Pin::densityGrid), grid(Pin::densityGrid), grid(Pin::emissionGrid)};
    if (const std::string own = grid(Pin::scatterGrid); !own.empty()) m->grids[0] = own;
    if (const std::string own = grid(Pin::transparentGrid); !own.empty()) m->grids[1] = own;

    const int mode = integer(n, Pin::emissionMode);
    if (mode == none) return m;
    m->lightPass = lightPassOf(n);
    m->emission = constant(Pin::emissionColor) * constant(Pin::emissionWeight);
    if (mode == density) m->grids[2] = grid(Pin::densityGrid);
    if (mode < blackBodies) return m;
    // The grid holds temperatures, which are scaled: the hotter, the brighter.
    m->grids[2] = grid(Pin::temperatureGrid);
    m->emission *= number(n, Pin::blackbodyIntensity);
    m->emissionRamp = [kelvin = number(n, Pin::temperature) * constant(Pin::temperatureScale).x](float value) {
        constexpr float kWhite = 5000;
        const float heat = std::min(10.F, kelvin * value / kWhite);
        return blackBody(heat * kWhite) * (heat * heat);
    };
    return m;
}

// Colours over grid values.
std::function<Vec3(float)> ramp(const NodeState* node) {
    if (!node || node->type != NodeType::volumeGradient) return {};
    std::vector<std::pair<float, Vec3>> knots{{0, triple(*node, Pin::minimum)}};
    for (std::size_t i = node->staticInputs(); i + 1 < node->inputs.size(); i += 2)
        knots.emplace_back(number(valueOn(*node, i)), triple(valueOn(*node, i + 1)));
    knots.emplace_back(1, triple(*node, Pin::maximum));
    std::stable_sort(knots.begin(), knots.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    return [knots, most = std::max(1e-6F, number(*node, Pin::maxValue)),
            interpolation = integer(*node, Pin::rampInterpolation)](float value) {
        const float x = saturate(value / most);
        std::size_t i = 1;
        while (i + 1 < knots.size() && knots[i].first < x) ++i;
        const float width = knots[i].first - knots[i - 1].first;
        return lerp(knots[i - 1].second, knots[i].second,
                    eased(interpolation, width > 0 ? saturate((x - knots[i - 1].first) / width) : 1));
    };
}

} // namespace

Vec3 Medium::displace(Point& point) const {
    const Vec3 way = displacement(point);
    point.position += way;
    point.object += way;
    return way;
}

Flesh Medium::flesh(Point point) const {
    displace(point);
    constexpr float kLeast = 1e-4F; // on shorter ways light would miss the surface
    const Vec3 color = fleshColor(point), radius = fleshRadius(point);
    Flesh f{{}, {}, anisotropy};
    for (int i = 0; i < 3; ++i) { // fitted to what a deep body sends back
        const float a = saturate(color[i]), scattered = 1 - std::exp(a * (-5.09406F + a * (2.61188F - a * 4.31805F)));
        const float all = 1 / std::max(kLeast, radius[i] * (1.9F - a + 3.5F * (a - 0.8F) * (a - 0.8F)));
        f.scattering[i] = scattered * all / (1 - anisotropy);
        f.absorption[i] = (1 - scattered) * all;
    }
    return f;
}

Vec3 channelColor(int channel) {
    Vec3 color{channel > 0 ? 0.F : 1.F};
    if (channel > 0) color[std::min(channel, 3) - 1] = 1;
    return color;
}

std::shared_ptr<const Material> compileMaterial(Compiler& textures, const NodeState* node) {
    const auto material = compile(textures, node, 0);
    if (!material->even()) return material;
    auto even = std::make_shared<Material>(*material); // others may put layers on the first
    even->everywhere = std::make_shared<const Surface>(material->surface({}));
    return even;
}

std::shared_ptr<const Emission> compileEmission(Compiler& c, const NodeState* node) {
    if (!node) return nullptr;
    const SharedNode n = *node; // lamps have some of the pins, too
    auto e = std::make_shared<Emission>();
    e->color = c.on(n, Pin::emissionTexture);
    e->distribution = c.on(n, Pin::distribution);
    e->power = number(n, Pin::power);
    if (n.type == NodeType::blackBodyEmission) {
        const float kelvin = number(n, Pin::temperature);
        e->color = times(e->color, blackBody(kelvin));
        if (!flag(n, Pin::normalize)) e->power *= heatBrightness(kelvin);
    }
    if (const float rate = number(n, Pin::samplingRate); rate > 0) e->sampling = rate;
    e->keepsPower = flag(n, Pin::keepInstancePower);
    e->transparent = flag(n, Pin::transparentEmission);
    e->fixedBrightness = !n.has(Pin::surfaceBrightness) || flag(n, Pin::surfaceBrightness);
    e->doubleSided = flag(n, Pin::doubleSided);
    e->visibleInDiffuse = flag(n, Pin::visibleInDiffuse);
    e->visibleInSpecular = flag(n, Pin::visibleInSpecular);
    e->castsShadow = flag(n, Pin::castShadow);
    e->lightPass = lightPassOf(n);
    return e;
}

std::shared_ptr<const Medium> compileMedium(Compiler& c, const NodeState* node) {
    if (!node) return nullptr;
    const SharedNode n = *node;
    auto m = std::make_shared<Medium>();
    const float density = number(n, Pin::scale);
    if (n.type == NodeType::standardVolume) return standardVolume(c, n);
    if (n.type == NodeType::randomWalkMedium)
        m = flesh(c.on(n, Pin::albedo),
                  from(c.on(n, Pin::radius), [=](Vec3 v) { return v / std::max(1e-6F, density); }),
                  2 * number(n, Pin::bias) - 1);
    m->displacement = c.on(n, Pin::displacement);
    if (n.type == NodeType::randomWalkMedium) return m;
    Texture absorption = c.on(n, Pin::absorption), scattering = c.on(n, Pin::scattering);
    if (flag(n, Pin::invertAbsorption)) // the colour is what passes instead of what is lost
        absorption = absorption.constant()
                         ? Texture(Vec3{1} - saturate(absorption({})))
                         : Texture([absorption](const Point& p) { return Vec3{1} - saturate(absorption(p)); });
    m->absorption = greatest(absorption, m->absorptionShare) * density;
    m->scattering = greatest(scattering, m->scatteringShare) * density;
    if (const NodeState* phase = n.input(Pin::phase))
        m->anisotropy = std::clamp(number(*phase, Pin::phaseValue), -0.98F, 0.98F);
    if (const auto e = compileEmission(c, n.input(Pin::emission))) {
        m->emission = e->color({}) * e->power * density;
        m->lightPass = e->lightPass;
    }
    m->absorptionRamp = ramp(n.input(Pin::absorptionRamp));
    m->scatteringRamp = ramp(n.input(Pin::scatteringRamp));
    m->emissionRamp = ramp(n.input(Pin::emissionRamp));
    return m;
}

} // namespace Lumora::Render
