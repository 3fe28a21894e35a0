// What a material shows at a point: textures read, bumps applied, layers weighed.
#include "render/colorMath.h"
#include "render/shading/material.h"
#include "render/world/world.h"

namespace Lumora::Render {

Vec3 Emission::radiance(const Point& point, float area) const {
    const Vec3 v = color(point) * distribution(point) * power;
    return fixedBrightness || area <= 0 ? v : v / (kPi * area);
}

float Emission::estimate(float area) const {
    const auto mean = [](const Texture& t) { return t.constant() ? maximum(t({})) : 0.5F; };
    const float radiance = mean(color) * mean(distribution) * power;
    return sampling * (fixedBrightness ? radiance * area * kPi : radiance);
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

// A height field or a normal map changes the normal by which a point is shaded.
Vec3 Relief::bent(const Point& p) const {
    constexpr float kNothing = 1e-6F; // black, but for rounding: the map tells nothing
    Vec3 result = p.smoothNormal;
    if (hasNormalMap)
        if (const Vec3 map = normalMap(p); dot(map, map) > kNothing)
            result = normalize(Frame(p.smoothNormal, p.tangentU).toWorld(map * 2 - Vec3{1}));
    const float u = length(p.tangentU), v = length(p.tangentV);
    if (!hasBump || u <= 0 || v <= 0) return result;
    constexpr float kStep = 1e-3F; // in texture coordinates
    const auto height = [&](float du, float dv) {
        Point moved = p;
        const Vec3 way = p.tangentU * du + p.tangentV * dv;
        moved.position += way;
        moved.object += p.toObject.vector(way);
        moved.uvw += Vec3{du, dv, 0};
        return luminance(bump(moved));
    };
    const float here = height(0, 0);
    // A full step in the texture is as high as a hundredth of its width.
    constexpr float kHeight = 0.01F;
    const Vec3 slope = normalize(p.tangentU) * ((height(kStep, 0) - here) / kStep * kHeight) +
                       normalize(p.tangentV) * ((height(0, kStep) - here) / kStep * kHeight);
    return normalize(result - slope);
}

bool Finish::even() const {
    return relief.flat() && roughness.constant() && anisotropy.always(0) && filmWidth.always(0);
}

// The models of facets: how wide a highlight is, and what rough ones lose.
static const struct {
    float width = 1, lost = 0;
} kModels[] = {{}, {0.8F, 0.3F}, {1, 0.3F}, {0.65F, 0.4F}, {}, {}, {}, {0.9F, 0}}; // 1 Beckmann, 2 GGX, 3 Ward, 7 STD

Facets Finish::facets(const Point& p) const {
    Facets f;
    f.roughness = saturate(roughness(p).x);
    if (model > 0 && model < int(std::size(kModels))) f.roughness *= kModels[model].width;
    f.halo = halo;
    if (!relief.flat()) f.normal = p.backSide ? -relief.normal(p) : relief.normal(p);
    if (anisotropy.always(0)) return f;
    f.stretch = std::clamp(anisotropy(p).x, -1.F, 1.F);
    const float turn = 2 * kPi * rotation(p).x;
    const Frame frame(f.normal == Vec3{} ? p.normal : f.normal, p.tangentU);
    f.tangent = frame.x * std::cos(turn) + frame.y * std::sin(turn);
    return f;
}

// Light from the two sides of a film meets, and some colours are lost; the thinnest films are clear.
Vec3 Finish::film(const Point& p) const {
    const float width = filmWidth(p).x, across = dot(p.normal, p.direction),
                inside = std::sqrt(1 - (1 - across * across) / (filmIor * filmIor));
    return each(Vec3{0.61F, 0.55F, 0.465F}, [&](float wavelength) {
        return 0.5F + 0.5F * std::cos(4 * kPi * filmIor * width * inside / wavelength);
    });
}

// What the layer reflects, after its film and the losses between its facets.
static Vec3 reflectedBy(const Finish& f, const Point& p) {
    Vec3 share = f.filmWidth.always(0) ? Vec3{1} : f.film(p);
    if (f.model > 0 && f.model < int(std::size(kModels)))
        share *= 1 - kModels[f.model].lost * saturate(f.roughness(p).x);
    return share;
}

static Cover coverOf(const Material::Layer& layer, const Point& p) {
    Cover cover;
    cover.lobe =
        layer.type == NodeType::diffuseLayer || layer.type == NodeType::sheenLayer ? Lobe::diffuse : Lobe::reflection;
    cover.grazing = layer.type == NodeType::sheenLayer;
    cover.share = saturate(layer.opacity(p).x);
    cover.facets = layer.finish.facets(p);
    const Vec3 reflected = cover.lobe == Lobe::diffuse ? Vec3{1} : reflectedBy(layer.finish, p);
    cover.color = saturate(layer.color(p)) * reflected;
    cover.edgeTint = saturate(layer.edgeTint(p)) * reflected;
    cover.ior = layer.ior(p).x;
    cover.transmitted = saturate(layer.transmitted(p));
    cover.filter = saturate(layer.filter(p));
    return cover;
}

// A cartoon's outline: a little aside of the point, there is nothing near the surface, or something else behind it.
static bool isOutline(const Point& p, float width) {
    if (!p.world || p.ray != RayKind::camera) return false;
    constexpr float kWidth = 0.01F, kNear = 20; // of the picture; of the line's width
    const Frame eye(p.direction);
    const float aside = kWidth * width * p.seenWidth, near = kNear * aside;
    for (const Vec3 way : {eye.x, -eye.x, eye.y, -eye.y}) {
        const Ray ray{p.position + way * aside - p.direction * near, p.direction, 0, 2 * near, p.time};
        RTCRayHit hit;
        if (!p.world->intersect(ray, kToCamera, hit)) return true;
        if (hit.hit.instID[0] != p.instance && hit.ray.tfar > near) return true;
    }
    return false;
}

Surface Material::surface(const Point& p) const {
    if (everywhere) return *everywhere;
    Surface s;
    const bool isSkin = skin ? p.belowSkin || glass.always(0) : medium && medium->walks;
    if (isSkin && p.backSide) { // nothing keeps light below it
        s.specular = {};
        s.transmitted = Vec3{1};
        return s;
    }
    if (outlineWidth > 0 && isOutline(p, outlineWidth)) {
        s.specular = {};
        s.glow = outlineColor(p);
        return s;
    }
    for (const Layer& layer : layers)
        if (s.covers.size() < kMostCovers) s.covers.push_back(coverOf(layer, p));
    s.diffuse = saturate(diffuse(p));
    s.transmitted = saturate(transmitted(p));
    // What is both reflected and let through cannot be more than there was.
    if (const float sum = maximum(s.diffuse + s.transmitted); sum > 1) {
        s.diffuse *= 1 / sum;
        s.transmitted *= 1 / sum;
    }
    s.facets = finish.facets(p);
    s.matteRoughness = saturate(matteRoughness(p).x);
    s.specular = saturate(specular(p));
    s.metal = saturate(metal(p).x);
    if (s.metal > 0) {
        s.metalColor = saturate(metalColor(p));
        s.edgeTint = saturate(edgeTint(p));
    }
    if (finish.model != 0 || !finish.filmWidth.always(0)) {
        const Vec3 share = reflectedBy(finish, p);
        for (Vec3* color : {&s.specular, &s.metalColor, &s.edgeTint}) *color *= share;
    }
    s.glass = saturate(glass(p).x);
    if (s.glass > 0) {
        s.glassColor = saturate(glassColor(p));
        s.frost = saturate(frost(p).x);
    }
    s.coat = saturate(maximum(coat(p)));
    if (s.coat > 0) {
        s.coatColor = saturate(coatColor(p));
        s.coatFacets = coatFinish.facets(p);
        s.coatIor = coatIor(p).x;
    }
    s.sheen = saturate(sheen(p));
    if (maximum(s.sheen) > 0) s.sheenFacets = sheenFinish.facets(p);
    s.ior = ior(p).x;
    s.thin = thin;
    if (toon) {
        s.toon = true;
        s.steps = steps ? &steps : nullptr;
        s.highlightSteps = highlightSteps ? &highlightSteps : nullptr;
        if (litFromEye) {
            const float cosine = std::abs(dot(p.normal, p.direction));
            s.glow = s.diffuse * (steps ? steps(cosine) : Vec3{cosine});
            s.diffuse = {};
        }
    }
    if (hair && p.onHair) {
        s.hair = true;
        s.facets.tangent = p.tangentU;
    }
    if (unlit) {
        Surface flat;
        flat.specular = {};
        flat.glow = lerp(s.diffuse, s.metalColor, s.metal);
        return flat;
    }
    return s;
}

bool Material::even() const {
    if (!parts.empty() || !layers.empty() || !relief.flat() || (emission && !emission->even()) || toon || hair ||
        skin || (medium && medium->walks))
        return false;
    const Texture* textures[] = {&diffuse, &transmitted,    &specular, &metalColor, &edgeTint, &glassColor,
                                 &metal,   &glass,          &coat,     &coatColor,  &sheen,    &opacity,
                                 &frost,   &matteRoughness, &ior,      &coatIor};
    return finish.even() && coatFinish.even() && sheenFinish.even() &&
           std::all_of(std::begin(textures), std::end(textures), [](const Texture* t) { return t->constant(); });
}

bool Material::opaque() const {
    for (const Part& part : parts)
        if (!part.material->opaque()) return false;
    // Light bends on its way through thick glass, so none comes straight from a lamp.
    return parts.empty() ? opacity.always(1) && ((!thin && !fakeShadows) || glass.always(0)) : true;
}

bool Material::isPane(const Point& p) const {
    constexpr float kClear = 0.1F;
    return (thin || fakeShadows) && !glass.always(0) && finish.roughness(p).x + frost(p).x < kClear;
}

Vec3 Material::passed(const Point& p) const {
    return glassColor(p) * (glass(p).x * (1 - fresnel(std::abs(dot(p.normal, p.direction)), ior(p).x)));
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

} // namespace Lumora::Render
