#include "render/shading/material.h"

#include <cstring>

namespace Lumora::Render {

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

constexpr float kDefaultTemperature = 6500;
constexpr int kMaxMaterialDepth = 32; // of mixed materials

// The index that reflects as much as measured values of a metal do.
float metalReflectance(Vec3 measured) {
    const float n = measured.x, k = measured.y;
    return ((n - 1) * (n - 1) + k * k) / ((n + 1) * (n + 1) + k * k);
}

Texture times(Texture a, Texture b) {
    if (a.always(1)) return b;
    if (b.always(1)) return a;
    return Texture::Function([=](const Point& p) { return a(p) * b(p); });
}
Texture largest(Texture t) {
    return t.constant() ? Texture(maximum(t({})))
                        : Texture(Texture::Function([=](const Point& p) { return Vec3{maximum(t(p))}; }));
}

// Pins that most materials have.
void common(Compiler& c, Node n, Material& m) {
    m.opacity = c.on(n, Pin::opacity);
    m.roughness = c.on(n, Pin::roughness);
    m.hasBump = n.input(Pin::bump) != nullptr;
    m.bump = c.on(n, Pin::bump);
    m.hasNormalMap = n.input(Pin::normal) != nullptr;
    m.normalMap = c.on(n, Pin::normal);
    m.smooth = flag(n, Pin::smooth);
    m.sheen = c.on(n, Pin::sheen);
    m.emission = compileEmission(c, n.input(Pin::emission));
    m.medium = compileMedium(c, n.input(Pin::medium));
    m.ior = std::max(1.F, number(n, Pin::indexOfRefraction));
    m.dispersion = number(n, Pin::dispersion);
    m.filmWidth = c.on(n, Pin::filmWidth);
    m.filmIor = std::max(1.F, number(n, Pin::filmIor));
    if (const NodeState* e = n.input(Pin::roundEdges); e && integer(*e, Pin::roundEdgesMode) != Material::Edges::off)
        m.edges = {number(*e, Pin::roundRadius), saturate(number(*e, Pin::roundness)), integer(*e, Pin::roundEdgesMode),
                   std::clamp(integer(*e, Pin::samples), 4, 16), flag(*e, Pin::considerOthers)};
}

void metallic(Compiler& c, Node n, Material& m) {
    enum { artistic, measuredAndColor, measured };
    const int mode = integer(n, Pin::metallicReflectionMode);
    const Texture color = c.on(n, Pin::specular), map = c.on(n, Pin::specularMap);
    m.metalColor = map.constant() ? color : times(color, map);
    m.edgeTint = c.on(n, Pin::edgeTint);
    if (mode == artistic) return;
    const float r = metalReflectance(triple(n, Pin::indexOfRefraction));
    const Vec3 f0 = mode == measuredAndColor ? Vec3{r}
                                             : Vec3{r, metalReflectance(triple(n, Pin::indexOfRefractionGreen)),
                                                    metalReflectance(triple(n, Pin::indexOfRefractionBlue))};
    m.metalColor = mode == measured ? Texture(f0) : times(m.metalColor, f0);
}

void coating(Compiler& c, Node n, Material& m) {
    m.coat = c.on(n, Pin::coating);
    m.coatRoughness = c.on(n, Pin::coatingRoughness);
    m.coatColor = c.on(n, Pin::coatingColor);
    m.coatIor = std::max(1.F, number(n, Pin::coatingIor));
}

// A colour that says both how much light passes and how it is tinted.
void transmission(Texture color, Material& m) {
    m.glass = largest(color);
    m.glassColor = color.constant() && maximum(color({})) > 0 ? Texture(color({}) / maximum(color({})))
                                                              : Texture(Texture::Function([=](const Point& p) {
                                                                    const Vec3 v = color(p);
                                                                    return v / std::max(1e-6F, maximum(v));
                                                                }));
}

void universal(Compiler& c, Node n, Material& m) {
    m.diffuse = c.on(n, Pin::albedo);
    m.specular = c.on(n, Pin::specular);
    m.metal = c.on(n, Pin::metallic);
    metallic(c, n, m);
    // Metal takes its colour from the albedo, as its specular value is a weight.
    m.metalColor = times(m.diffuse, m.specular);
    coating(c, n, m);
    transmission(c.on(n, Pin::transmission), m);
    m.ior = std::max(1.F, number(n, Pin::dielectricIor));
}

void standardSurface(Compiler& c, Node n, Material& m) {
    const Texture base = times(c.on(n, Pin::baseWeight), c.on(n, Pin::baseColor)),
                  subsurface = c.on(n, Pin::subsurfaceWeight), below = c.on(n, Pin::subsurfaceColor);
    m.diffuse = subsurface.always(0) ? base : Texture(Texture::Function([=](const Point& p) {
        return lerp(base(p), below(p), subsurface(p));
    }));
    m.metal = c.on(n, Pin::metallic);
    m.metalColor = base;
    m.edgeTint = c.on(n, Pin::specularColor);
    m.specular = times(c.on(n, Pin::specular), c.on(n, Pin::specularColor));
    m.glass = largest(c.on(n, Pin::transmission));
    m.glassColor = c.on(n, Pin::transmissionColor);
    m.sheen = times(c.on(n, Pin::sheen), c.on(n, Pin::sheenColor));
    m.ior = std::max(1.F, number(n, Pin::iorMap));
    m.thin = flag(n, Pin::thinWall);
    coating(c, n, m);
    const Texture glow = times(c.on(n, Pin::emissionWeight), c.on(n, Pin::emissionColor));
    if (!m.emission && !glow.always(0)) m.emission = std::make_shared<Emission>(Emission{glow, 1.F});
}

void hair(Compiler& c, Node n, Material& m) {
    m.diffuse = c.on(n, Pin::albedo);
    if (integer(n, Pin::pigmentMode) == 1) {
        const Texture brown = c.on(n, Pin::melanin), red = c.on(n, Pin::pheomelanin);
        m.diffuse = Texture::Function([=](const Point& p) {
            const Vec3 absorbed = Vec3{0.419F, 0.697F, 1.37F} * brown(p) + Vec3{0.187F, 0.4F, 1.05F} * red(p);
            return each(absorbed, [](float v) { return std::exp(-4 * v); });
        });
    }
    m.specular = c.on(n, Pin::specular);
}

// A layer, or a group of them: later ones lie above.
void addLayers(Compiler& c, const NodeState* node, Material& m, int depth) {
    if (!node || depth > kMaxMaterialDepth) return;
    Node n = *node;
    Material::Layer layer{n.type, c.on(n, Pin::opacity), 1.F, c.on(n, Pin::edgeTint), c.on(n, Pin::roughness), 0};
    switch (n.type) {
    case NodeType::layerGroup:
    case NodeType::layeredMaterial:
        for (std::size_t i = n.inputs.size(); i-- > n.staticInputs();) addLayers(c, n.inputAt(i), m, depth + 1);
        return;
    case NodeType::diffuseLayer:
        layer.color = c.on(n, Pin::diffuse);
        break;
    case NodeType::sheenLayer:
        layer.color = c.on(n, Pin::sheen);
        break;
    case NodeType::specularLayer:
        layer.ior = std::max(1.F, number(n, Pin::indexOfRefraction));
        [[fallthrough]];
    case NodeType::metallicLayer:
        layer.color = c.on(n, Pin::specular);
        break;
    default:
        return;
    }
    m.layers.push_back(std::move(layer));
}

std::shared_ptr<Material> compile(Compiler& c, const NodeState* node, int depth) {
    auto m = std::make_shared<Material>();
    if (!node || depth > kMaxMaterialDepth) {
        m->diffuse = 0.7F;
        m->specular = 0.F;
        return m;
    }
    Node n = *node;
    m->node = n.node;
    m->name = n.name;
    m->id = hashName(n.name);
    m->customAov = integer(n, Pin::customAov);
    const auto part = [&](const NodeState* of, Texture share) {
        m->parts.push_back({compile(c, of, depth + 1), std::move(share)});
    };
    addLayers(c, n.input(Pin::materialLayer), *m, depth);
    switch (n.type) {
    case NodeType::diffuseMaterial:
    case NodeType::diffuseLayer:
        common(c, n, *m);
        m->diffuse = c.on(n, Pin::diffuse);
        m->transmitted = c.on(n, Pin::transmission);
        break;
    case NodeType::glossyMaterial:
    case NodeType::toonMaterial:
        common(c, n, *m);
        m->diffuse = c.on(n, Pin::diffuse);
        m->specular = c.on(n, Pin::specular);
        if (n.type == NodeType::toonMaterial && n.input(Pin::diffuseRamp))
            m->steps = [ramp = c.on(n, Pin::diffuseRamp)](float cosine) {
                Point place;
                place.uvw.x = cosine;
                return ramp(place);
            };
        break;
    case NodeType::specularMaterial:
    case NodeType::specularLayer:
        common(c, n, *m);
        m->specular = c.on(n, n.type == NodeType::specularMaterial ? Pin::reflection : Pin::specular);
        transmission(c.on(n, Pin::transmission), *m);
        m->thin = flag(n, Pin::thinWall) || flag(n, Pin::thinLayer);
        break;
    case NodeType::metallicMaterial:
    case NodeType::metallicLayer:
        common(c, n, *m);
        m->metal = 1.F;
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
        break;
    case NodeType::clippingMaterial: {
        auto cuts = std::make_shared<Material>(*compile(c, n.input(Pin::clippingMaterial), depth + 1));
        cuts->clips = flag(n, Pin::enabled);
        return cuts;
    }
    case NodeType::mixMaterial:
        part(n.input(Pin::material), largest(c.on(n, Pin::amount)));
        part(n.input(Pin::secondMaterial), 1.F);
        break;
    case NodeType::layeredMaterial: {
        auto base = std::make_shared<Material>(*compile(c, n.input(Pin::material), depth + 1));
        base->node = n.node;
        base->customAov = m->customAov;
        std::vector<Material::Layer> below = std::move(base->layers);
        base->layers.clear();
        addLayers(c, node, *base, depth);
        base->layers.insert(base->layers.end(), below.begin(), below.end());
        return base;
    }
    case NodeType::compositeMaterial: // displacement, then pairs of material and weight
        for (std::size_t i = n.inputs.size() - 2; i >= 3 && i < n.inputs.size(); i -= 2)
            if (n.inputAt(i)) part(n.inputAt(i), largest(c.onInput(n, i + 1)));
        break;
    default: // without a look of its own
        for (std::size_t i = 0; i < n.inputs.size(); ++i)
            if (n.inputAt(i)) {
                auto passed = std::make_shared<Material>(*compile(c, n.inputAt(i), depth + 1));
                passed->node = n.node;
                return passed;
            }
        m->diffuse = 0.7F;
    }
    if (n.type == NodeType::compositeMaterial && m->parts.empty()) m->diffuse = 0.7F;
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
    return [knots, most = std::max(1e-6F, number(*node, Pin::maxValue))](float value) {
        const float x = saturate(value / most);
        std::size_t i = 1;
        while (i + 1 < knots.size() && knots[i].first < x) ++i;
        const float width = knots[i].first - knots[i - 1].first;
        return lerp(knots[i - 1].second, knots[i].second, width > 0 ? saturate((x - knots[i - 1].first) / width) : 1);
    };
}

} // namespace

std::shared_ptr<const Material> compileMaterial(Compiler& textures, const NodeState* node) {
    const auto material = compile(textures, node, 0);
    if (material->even()) material->everywhere = std::make_shared<const Surface>(material->surface({}));
    return material;
}

std::shared_ptr<const Emission> compileEmission(Compiler& c, const NodeState* node) {
    if (!node) return nullptr;
    Node n = *node;
    auto e = std::make_shared<Emission>();
    e->color = c.on(n, Pin::emissionTexture);
    e->distribution = c.on(n, Pin::distribution);
    e->power = number(n, Pin::power);
    if (n.type == NodeType::blackBodyEmission) {
        const float kelvin = number(n, Pin::temperature);
        e->color = times(e->color, blackBody(kelvin));
        if (!flag(n, Pin::normalize)) e->power *= heatBrightness(kelvin);
    }
    e->keepsPower = flag(n, Pin::keepInstancePower);
    e->transparent = flag(n, Pin::transparentEmission);
    e->fixedBrightness = staticInputIndex(n.type, Pin::surfaceBrightness) < 0 || flag(n, Pin::surfaceBrightness);
    e->doubleSided = flag(n, Pin::doubleSided);
    e->visibleInDiffuse = flag(n, Pin::visibleInDiffuse);
    e->visibleInSpecular = flag(n, Pin::visibleInSpecular);
    e->castsShadow = flag(n, Pin::castShadow);
    e->lightPass = std::clamp(integer(n, Pin::lightPassId), 1, 8);
    return e;
}

std::shared_ptr<const Medium> compileMedium(Compiler& c, const NodeState* node) {
    if (!node) return nullptr;
    Node n = *node;
    auto m = std::make_shared<Medium>();
    const auto constant = [&](Pin pin) { return c.on(n, pin)({}); };
    const float density = number(n, Pin::scale);
    m->displacement = c.on(n, Pin::displacement);
    if (n.type == NodeType::standardVolume) {
        m->scattering = constant(Pin::scatterColor) * constant(Pin::scatterWeight);
        m->absorption = Vec3{1} - saturate(constant(Pin::transparentWeight));
        m->emission = constant(Pin::emissionColor) * constant(Pin::emissionWeight);
        return m;
    }
    if (n.type == NodeType::randomWalkMedium) {
        const Vec3 albedo = saturate(constant(Pin::albedo)),
                   reach = each(constant(Pin::radius), [](float r) { return 1 / std::max(1e-4F, r); }) * density;
        m->scattering = albedo * reach;
        m->absorption = reach - m->scattering;
        return m;
    }
    Texture absorption = c.on(n, Pin::absorption), scattering = c.on(n, Pin::scattering);
    if (flag(n, Pin::invertAbsorption)) // the colour is what passes instead of what is lost
        absorption = absorption.constant()
                         ? Texture(Vec3{1} - saturate(absorption({})))
                         : Texture([absorption](const Point& p) { return Vec3{1} - saturate(absorption(p)); });
    const auto greatest = [&](const Texture& color, Texture& share) {
        if (color.constant()) return color({}) * density;
        share = Texture([color](const Point& p) { return saturate(color(p)); });
        return Vec3{density};
    };
    m->absorption = greatest(absorption, m->absorptionShare);
    m->scattering = greatest(scattering, m->scatteringShare);
    if (const NodeState* phase = n.input(Pin::phase))
        m->anisotropy = std::clamp(number(*phase, Pin::phaseValue), -0.98F, 0.98F);
    if (const auto e = compileEmission(c, n.input(Pin::emission))) m->emission = e->color({}) * e->power * density;
    m->absorptionRamp = ramp(n.input(Pin::absorptionRamp));
    m->scatteringRamp = ramp(n.input(Pin::scatteringRamp));
    m->emissionRamp = ramp(n.input(Pin::emissionRamp));
    return m;
}

Vec3 Emission::radiance(const Point& point, float area) const {
    const Vec3 v = color(point) * distribution(point) * power;
    return fixedBrightness || area <= 0 ? v : v / (kPi * area);
}

float Emission::estimate(float area) const {
    const auto mean = [](const Texture& t) { return t.constant() ? maximum(t({})) : 0.5F; };
    const float radiance = mean(color) * mean(distribution) * power;
    return fixedBrightness ? radiance * area * kPi : radiance;
}

const Material& Material::at(const Point& point, float random) const {
    if (parts.empty()) return *this;
    for (std::size_t i = 0; i + 1 < parts.size(); ++i) {
        const float share = saturate(parts[i].share(point).x);
        if (random < share) return parts[i].material->at(point, std::min(random / share, 0.9999999F));
        random = std::min((random - share) / (1 - share), 0.9999999F); // what is left is random again
    }
    return parts.back().material->at(point, random);
}

Vec3 Material::mainColor(const Point& p) const {
    const Surface s = surface(p);
    const bool hasBase = maximum(s.diffuse + s.transmitted) > 0;
    return lerp(lerp(hasBase ? s.diffuse + s.transmitted : s.specular * (1 - s.glass), s.glassColor, s.glass),
                s.metalColor, s.metal);
}

Surface Material::surface(const Point& p) const {
    if (everywhere) return *everywhere;
    Surface s;
    for (const Layer& layer : layers) {
        if (s.covers.size() == kMostCovers) break;
        Cover& cover = s.covers.emplace_back();
        cover.lobe = layer.type == NodeType::diffuseLayer || layer.type == NodeType::sheenLayer ? Lobe::diffuse
                                                                                                : Lobe::reflection;
        cover.grazing = layer.type == NodeType::sheenLayer;
        cover.share = saturate(layer.opacity(p).x);
        cover.color = saturate(layer.color(p));
        cover.edgeTint = saturate(layer.edgeTint(p));
        cover.roughness = saturate(layer.roughness(p).x);
        cover.ior = layer.ior;
    }
    s.diffuse = saturate(diffuse(p));
    s.transmitted = saturate(transmitted(p));
    // What is both reflected and let through cannot be more than there was.
    if (const float sum = maximum(s.diffuse + s.transmitted); sum > 1) {
        s.diffuse *= 1 / sum;
        s.transmitted *= 1 / sum;
    }
    s.sheen = saturate(sheen(p));
    s.specular = saturate(specular(p));
    s.metal = saturate(metal(p).x);
    if (s.metal > 0) {
        s.metalColor = saturate(metalColor(p));
        s.edgeTint = saturate(edgeTint(p));
    }
    if (const float width = filmWidth(p).x; width > 0) { // light from its two sides meets, and some colours are lost
        const float across = dot(p.normal, p.direction),
                    inside = std::sqrt(1 - (1 - across * across) / (filmIor * filmIor));
        const Vec3 left = each(Vec3{0.61F, 0.55F, 0.465F}, [&](float wavelength) {
            return 0.5F - 0.5F * std::cos(4 * kPi * filmIor * width * inside / wavelength);
        });
        for (Vec3* color : {&s.specular, &s.metalColor, &s.edgeTint}) *color *= left;
    }
    s.glass = saturate(glass(p).x);
    if (s.glass > 0) s.glassColor = saturate(glassColor(p));
    s.coat = saturate(maximum(coat(p)));
    if (s.coat > 0) {
        s.coatColor = saturate(coatColor(p));
        s.coatRoughness = saturate(coatRoughness(p).x);
    }
    s.roughness = saturate(roughness(p).x);
    s.ior = ior;
    s.coatIor = coatIor;
    s.thin = thin;
    s.steps = steps ? &steps : nullptr;
    return s;
}

bool Material::even() const {
    if (!parts.empty() || !layers.empty() || hasBump || hasNormalMap || (emission && !emission->even())) return false;
    const Texture* textures[] = {&diffuse,    &transmitted,   &specular, &metalColor, &edgeTint,
                                 &glassColor, &roughness,     &metal,    &glass,      &coat,
                                 &coatColor,  &coatRoughness, &sheen,    &opacity};
    return std::all_of(std::begin(textures), std::end(textures), [](const Texture* t) { return t->constant(); });
}

bool Material::opaque() const {
    for (const Part& part : parts)
        if (!part.material->opaque()) return false;
    // Light bends on its way through thick glass, so none comes straight from a lamp.
    return parts.empty() ? opacity.always(1) && (!thin || glass.always(0)) : true;
}

std::shared_ptr<const Emission> Material::anyEmission() const {
    for (const Part& part : parts)
        if (auto e = part.material->anyEmission()) return e;
    return emission;
}

bool isMaterial(NodeType type) {
    switch (type) {
    case NodeType::diffuseMaterial:
    case NodeType::glossyMaterial:
    case NodeType::toonMaterial:
    case NodeType::specularMaterial:
    case NodeType::metallicMaterial:
    case NodeType::universalMaterial:
    case NodeType::standardSurface:
    case NodeType::hairMaterial:
    case NodeType::portalMaterial:
    case NodeType::shadowCatcherMaterial:
    case NodeType::clippingMaterial:
    case NodeType::mixMaterial:
    case NodeType::compositeMaterial:
    case NodeType::layeredMaterial:
        return true;
    default:
        return false;
    }
}

// 32-bit MurmurHash3, seed 0: the id that compositing programs compute from a name.
std::uint32_t hashName(std::string_view name) {
    const auto rotated = [](std::uint32_t v, int by) { return (v << by) | (v >> (32 - by)); };
    const auto scrambled = [&](std::uint32_t k) { return rotated(k * 0xcc9e2d51U, 15) * 0x1b873593U; };
    std::uint32_t h = 0;
    std::size_t i = 0;
    for (; i + 4 <= name.size(); i += 4) {
        std::uint32_t k;
        std::memcpy(&k, name.data() + i, 4);
        h = rotated(h ^ scrambled(k), 13) * 5 + 0xe6546b64U;
    }
    std::uint32_t tail = 0;
    for (std::size_t j = name.size(); j > i; --j) tail = tail << 8 | std::uint8_t(name[j - 1]);
    h ^= scrambled(tail) ^ std::uint32_t(name.size());
    h = (h ^ (h >> 16)) * 0x85ebca6bU;
    h = (h ^ (h >> 13)) * 0xc2b2ae35U;
    return h ^ (h >> 16);
}

// Planck's law at one wavelength for each primary, beside daylight.
static Vec3 heatLight(float kelvin) {
    kelvin = std::clamp(kelvin, 500.F, 40000.F);
    return each(Vec3{0.61F, 0.55F, 0.465F}, [&](float micrometres) {
        const auto exponent = [&](float temperature) { return std::expm1(14387.8F / (micrometres * temperature)); };
        return exponent(kDefaultTemperature) / exponent(kelvin);
    });
}

Vec3 blackBody(float kelvin) {
    const Vec3 c = heatLight(kelvin);
    return c / std::max(1e-30F, luminance(c));
}

float heatBrightness(float kelvin) {
    return luminance(heatLight(kelvin));
}

} // namespace Lumora::Render
