#include "render/shading/bsdf.h"

#include "render/shading/hair.h"

#include <vector>

namespace Lumora::Render {

namespace {

constexpr float kSharpAlpha = 4e-3F; // a roughness of 0.06
constexpr float kMinAlpha = 1e-4F;   // a mirror is a very narrow lobe: light sources find it too
constexpr float kMinCosine = 1e-4F;

float alphaOf(float roughness) {
    return std::max(kMinAlpha, roughness * roughness);
}
// The rougher, the further it reaches from the rim.
float sheenShare(float cosine, float roughness) {
    return 0.6F * std::pow(1 - cosine, lerp(4, 1, roughness));
}
float fifth(float v) {
    return v * v * v * v * v;
}
Vec3 flipped(Vec3 v, Vec3 normal) {
    return v - normal * (2 * dot(v, normal));
}

// Facets that the eye sees, by the area that they show: half of a disk, the other half squeezed by the horizon.
Vec3 sampleFacet(const Vec3& eye, Vec2 alpha, Vec2 u) {
    const Frame frame(normalize({alpha.x * eye.x, alpha.y * eye.y, eye.z}), {0, 0, 1});
    const Vec2 disk = sampleDisk(u);
    const float up = lerp(std::sqrt(std::max(0.F, 1 - disk.y * disk.y)), disk.x, (1 + frame.z.z) / 2);
    const Vec3 n = frame.toWorld({up, disk.y, std::sqrt(std::max(0.F, 1 - up * up - disk.y * disk.y))});
    return normalize({alpha.x * n.x, alpha.y * n.y, std::max(1e-7F, n.z)});
}

// The part of their density that does not depend on the facet.
float facetShare(const Vec3& eye, Vec2 alpha) {
    const float x = alpha.x * eye.x, y = alpha.y * eye.y;
    const float shadowed = 2 / (eye.z + std::sqrt(eye.z * eye.z + x * x + y * y)); // G1 / o.z
    return shadowed / (kPi * alpha.x * alpha.y);
}

// The square of how far a facet leans, measured in the width of the highlight. `steep`: 1 / alpha.
float lean(Vec3 h, Vec2 steep) {
    const float x = h.x * steep.x, y = h.y * steep.y;
    return x * x + y * y;
}

// Density with which sampleFacet finds a facet.
float facetDensity(const Vec3& eye, const Vec3& h, Vec2 steep, float share) {
    const float cosine = dot(eye, h);
    if (h.z <= 0 || cosine <= 0) return 0;
    const float s = lean(h, steep) + h.z * h.z;
    return share * cosine / (s * s);
}

// Density of directions mirrored by those facets, and the cosine at the facet that does it. The facet's normal lies
// halfway between the two directions, so their sum tells both.
float reflectionDensity(const Vec3& eye, const Vec3& to, Vec2 steep, float share, float& cosine) {
    const Vec3 sum = eye + to;
    const float square = dot(sum, sum);
    cosine = std::sqrt(square) / 2;
    if (sum.z <= 0 || cosine <= 1e-6F) return 0;
    const float s = (lean(sum, steep) + sum.z * sum.z) / square;
    return share / (4 * s * s);
}

// Mean of (1 - cosine to the facet)^5: what the facets reflect beyond their normal reflectance.
float grazingShare(float cosine, float alpha) {
    constexpr int kSize = 32, kSamples = 256;
    static const std::vector<float> table = [] {
        std::vector<float> t(kSize * kSize);
        for (int a = 0; a < kSize; ++a)
            for (int c = 0; c < kSize; ++c) {
                const float z = std::max(kMinCosine, float(c) / (kSize - 1)), alpha = float(a) / (kSize - 1);
                const Vec3 eye{std::sqrt(1 - z * z), 0, z};
                double sum = 0;
                for (std::uint32_t i = 0; i < kSamples; ++i) {
                    Sampler sampler(7, i);
                    const float wide = std::max(kMinAlpha, alpha * alpha);
                    sum += fifth(1 - saturate(dot(eye, sampleFacet(eye, {wide, wide}, sampler.next2()))));
                }
                t[a * kSize + c] = float(sum / kSamples);
            }
        return t;
    }();
    const float x = saturate(cosine) * (kSize - 1), y = std::sqrt(saturate(alpha)) * (kSize - 1);
    const int c = std::min(int(x), kSize - 2), a = std::min(int(y), kSize - 2);
    const float* t = &table[a * kSize + c];
    return lerp(lerp(t[0], t[1], x - float(c)), lerp(t[kSize], t[kSize + 1], x - float(c)), y - float(a));
}

} // namespace

float fresnel(float cosine, float eta) {
    const float square = 1 - (1 - cosine * cosine) / (eta * eta);
    if (square <= 0) return 1;
    const float behind = std::sqrt(square);
    const float parallel = (eta * cosine - behind) / (eta * cosine + behind),
                across = (cosine - eta * behind) / (cosine + eta * behind);
    return (parallel * parallel + across * across) / 2;
}

namespace {

// A shading normal that looks away from the eye is bent back to its horizon.
Frame frameOf(const Vec3& shading, const Vec3& tangent, const Vec3& toEye) {
    const float cosine = dot(shading, toEye);
    const Vec3 normal = cosine > 0.01F ? shading : normalize(shading + toEye * (0.01F - cosine));
    return tangent == Vec3{} ? Frame(normal) : Frame(normal, tangent);
}
Vec3 seenIn(const Frame& frame, Vec3 toEye) {
    const Vec3 eye = frame.toLocal(toEye);
    return {eye.x, eye.y, std::max(eye.z, kMinCosine)};
}

} // namespace

Bsdf::Bsdf(const Surface& s, const Vec3& toEye, const Vec3& geometricNormal, const Vec3& shadingNormal, bool fromInside)
    : normal(geometricNormal), toEye(toEye), view{frameOf(shadingNormal, s.facets.tangent, toEye), {}},
      eta(fromInside && !s.thin ? 1 / s.ior : s.ior), thin(s.thin), steps(s.steps), highlightSteps(s.highlightSteps) {
    view.eye = seenIn(view.frame, toEye);
    Vec3 rest{1};
    for (const Cover& each : s.covers) cover(each, rest);
    if (s.hair) {
        addHair(s, rest);
        return;
    }
    const float alpha = alphaOf(s.facets.roughness), cosine = view.eye.z;
    const bool reflects = s.ior > 1 && maximum(s.specular) > 0;
    const float grazing = reflects || s.metal > 0 ? grazingShare(cosine, alpha) : 0;
    if (s.coat > 0) {
        const std::uint8_t own = addView(s.coatFacets);
        const float coatAlpha = alphaOf(s.coatFacets.roughness), f0 = normalReflectance(s.coatIor);
        const float reflected = s.coat * lerp(f0, 1, grazingShare(seenBy(own).eye.z, coatAlpha));
        addGlossy({Lobe::reflection, rest * s.coat, Vec3{f0}, Vec3{1}, rest * reflected, own}, s.coatFacets, coatAlpha);
        rest *= lerp(Vec3{1}, s.coatColor, s.coat) * (1 - reflected);
    }
    if (maximum(s.sheen) > 0) {
        const std::uint8_t own = addView(s.sheenFacets);
        const Vec3 soft = s.sheen * sheenShare(seenBy(own).eye.z, s.sheenFacets.roughness);
        add({Lobe::diffuse, rest * soft, {}, {}, rest * soft, own});
        rest *= 1 - maximum(soft);
    }
    if (s.metal > 0) {
        const Vec3 share = rest * s.metal;
        addGlossy({Lobe::reflection, share, s.metalColor, s.edgeTint, share * lerp(s.metalColor, s.edgeTint, grazing)},
                  s.facets, alpha);
    }
    rest *= 1 - s.metal;
    if (s.glass > 0) addGlass(s, rest * s.glass, alpha);
    rest *= 1 - s.glass;
    if (reflects) {
        const float f0 = normalReflectance(s.ior), reflected = lerp(f0, 1, grazing);
        const Vec3 share = rest * s.specular;
        addGlossy({Lobe::reflection, share, Vec3{f0}, Vec3{1}, share * reflected}, s.facets, alpha);
        if (!s.toon) rest *= 1 - reflected * maximum(s.specular);
    }
    add({.lobe = Lobe::diffuse, .weight = rest * s.diffuse, .albedo = rest * s.diffuse, .roughness = s.matteRoughness});
    if (maximum(s.transmitted) > 0) add({Lobe::transmission, rest * s.transmitted, {}, {}, rest * s.transmitted});
    shareOut();
    flat = otherCount == 0 && dot(view.frame.z, normal) > 0.999999F &&
           std::all_of(layers.data(), layers.data() + count, [](const Layer& layer) { return layer.facets == 0; });
}

// Faint reflections may show bright lamps: they get more than their share.
void Bsdf::shareOut() {
    float sum = 0;
    for (int i = 0; i < count; ++i) sum += layers[i].probability = std::sqrt(maximum(layers[i].albedo));
    for (int i = 0; i < count; ++i) layers[i].probability *= 1 / sum;
}

std::uint8_t Bsdf::addView(const Facets& f) {
    if (f.normal == Vec3{} && f.tangent == Vec3{}) return 0;
    const Frame frame = frameOf(f.normal == Vec3{} ? view.frame.z : f.normal, f.tangent, toEye);
    others[otherCount++] = {frame, seenIn(frame, toEye)};
    return std::uint8_t(otherCount);
}

void Bsdf::cover(const Cover& c, Vec3& rest) {
    const std::uint8_t own = addView(c.facets);
    const float cosine = seenBy(own).eye.z;
    if (c.lobe == Lobe::diffuse) {
        const float share = c.grazing ? c.share * sheenShare(cosine, c.facets.roughness) : c.share;
        const Vec3 color = rest * c.color * share, through = rest * c.transmitted * share;
        add({.lobe = Lobe::diffuse,
             .weight = color,
             .albedo = color,
             .view = own,
             .roughness = c.grazing ? 0 : c.facets.roughness});
        add({Lobe::transmission, through, {}, {}, through, own});
        rest *= 1 - share * (c.grazing ? maximum(c.color) : 1);
        return;
    }
    const float alpha = alphaOf(c.facets.roughness), grazing = grazingShare(cosine, alpha);
    const bool metal = c.ior <= 0;
    const Vec3 weight = rest * c.share * (metal ? Vec3{1} : c.color),
               f0 = metal ? c.color : Vec3{normalReflectance(c.ior)}, f90 = metal ? c.edgeTint : Vec3{1};
    addGlossy({Lobe::reflection, weight, f0, f90, weight * lerp(f0, f90, grazing), own}, c.facets, alpha);
    rest *= lerp(Vec3{1}, c.filter, c.share) * (1 - c.share * (metal ? 1 : maximum(c.color) * lerp(f0.x, 1, grazing)));
}

void Bsdf::addGlass(const Surface& s, Vec3 share, float alpha) {
    const float mirrored = fresnel(view.eye.z, eta);
    Layer layer{Lobe::refraction, share, s.specular, s.glassColor, share * lerp(s.glassColor, s.specular, mirrored)};
    if (s.frost > 0 && mirrored < 1) { // what is mirrored stays sharp
        const Vec3 sharp = share * s.specular * mirrored;
        addGlossy({Lobe::reflection, sharp, Vec3{1}, Vec3{1}, sharp}, s.facets, alpha);
        layer.kind = Layer::clear;
        layer.weight *= 1 - mirrored;
        layer.albedo = layer.weight * s.glassColor;
        alpha = alphaOf(std::min(1.F, s.facets.roughness + s.frost));
    }
    addGlossy(layer, s.facets, alpha);
}

void Bsdf::addHair(const Surface& s, Vec3 rest) {
    const std::array<Vec3, HairLobe::kOrders> shares = hairShares(s.diffuse, s.specular, s.ior, view.eye.z);
    for (std::uint8_t order = 0; order < HairLobe::kOrders; ++order) {
        const Vec3 share = rest * shares[order];
        Layer layer{order ? Lobe::diffuse : Lobe::reflection, share, {}, {}, share, 0, Layer::hair, order};
        layer.alpha = {s.facets.roughness, s.matteRoughness};
        layer.facets = s.facets.stretch;
        add(layer);
    }
    shareOut();
    flat = true;
}

void Bsdf::addGlossy(const Layer& layer, const Facets& f, float alpha) {
    Layer* main = add(layer);
    if (!main) return;
    const float narrow = std::sqrt(1 - 0.9F * std::abs(f.stretch)), along = f.stretch < 0 ? narrow : 1 / narrow;
    const auto widen = [&](Layer& l, float by) {
        l.alpha = {std::clamp(alpha * along * by, kMinAlpha, 1.F), std::clamp(alpha / along * by, kMinAlpha, 1.F)};
        l.steep = {1 / l.alpha.x, 1 / l.alpha.y};
        l.facets = facetShare(seenBy(l.view).eye, l.alpha);
    };
    widen(*main, 1);
    if (f.halo == 0) return;
    constexpr float kFar = 4, kNear = 0.5F;
    const float aside = std::abs(f.halo);
    Layer* other = add(layer);
    widen(*other, f.halo > 0 ? kFar : kNear);
    for (const auto& [part, share] : {std::pair(main, 1 - aside), std::pair(other, aside)}) {
        part->weight *= share;
        part->albedo *= share;
    }
}

float Bsdf::mirrored(const Layer& glass, float cosine) const {
    const float share = fresnel(cosine, eta);
    return glass.kind == Layer::clear && share < 1 ? 0 : share;
}

// Rough matte surfaces send more of the light back to where it comes from, and none is lost.
static float flattened(float roughness, float cosine, float eye, float between) {
    const float s = between - cosine * eye, rim = 1 - eye;
    const float all = rim * (0.0571F + rim * (0.4919F + rim * (-0.3322F + rim * 0.0714F)));
    return (1 + roughness * (s > 0 ? s / std::max(cosine, eye) : s)) / (1 + roughness * all);
}

Vec3 Bsdf::matte(const Layer& layer, const Vec3& direction, float cosine) const {
    if (cosine <= 0) return {};
    const Vec3 value = layer.weight * (cosine / kPi);
    const bool even = layer.lobe != Lobe::diffuse || (!steps && layer.roughness <= 0);
    return even ? value : value * shaded(layer, direction, cosine);
}

Vec3 Bsdf::shaded(const Layer& layer, const Vec3& direction, float cosine) const {
    const float flat =
        layer.roughness <= 0 ? 1 : flattened(layer.roughness, cosine, seenBy(layer.view).eye.z, dot(direction, toEye));
    return (steps ? (*steps)(cosine) / std::max(cosine, kMinCosine) : Vec3{1}) * std::max(0.F, flat);
}

// Towards a direction, before the real surface sorts it: reflected or let through.
void Bsdf::density(const Vec3& direction, bool reflected, bool withMatte, Vec3& value, float& pdf, Lobe only) const {
    for (int i = 0; i < count; ++i) {
        const Layer& l = layers[i];
        const auto& [frame, eye] = seenBy(l.view);
        if (l.kind != Layer::hair && (l.lobe == Lobe::diffuse || l.lobe == Lobe::transmission)) {
            if (reflected != (l.lobe == Lobe::diffuse) || (only != Lobe::none && only != l.lobe)) continue;
            const float up = dot(direction, frame.z), cosine = reflected ? up : -up;
            if (withMatte) value += matte(l, direction, cosine);
            pdf += l.probability * std::max(0.F, cosine) / kPi;
            continue;
        }
        const Vec3 to = frame.toLocal(direction);
        float p = 0, cosine = 0;
        Vec3 weight = l.weight;
        Lobe lobe = l.lobe;
        if (l.kind == Layer::hair) {
            p = HairLobe{l.order, l.alpha, l.facets}.density(eye, to);
        } else if (l.lobe == Lobe::reflection) {
            if (!reflected) continue;
            p = reflectionDensity(eye, to, l.steep, l.facets, cosine);
            weight *= lerp(l.f0, l.f90, fifth(1 - saturate(cosine)));
            if (highlightSteps) weight *= stepped(p, l.facets / 4);
        } else if (l.lobe == Lobe::refraction) {
            weight *= reflected ? l.f0 : l.f90;
            if (reflected) {
                lobe = Lobe::reflection;
                p = reflectionDensity(eye, to, l.steep, l.facets, cosine) * mirrored(l, cosine);
            } else if (bends()) {
                Vec3 h = normalize(eye + to * eta);
                if (h.z < 0) h = -h;
                const float in = dot(eye, h), out = -dot(to, h), d = in - eta * out;
                if (in > 0 && out > 0)
                    p = facetDensity(eye, h, l.steep, l.facets) * (1 - mirrored(l, in)) * eta * eta * out / (d * d);
            } else {
                p = reflectionDensity(eye, {to.x, to.y, -to.z}, l.steep, l.facets, cosine) * (1 - mirrored(l, cosine));
            }
        }
        if (only != Lobe::none && only != lobe) continue;
        value += weight * p;
        pdf += l.probability * p;
    }
}

// A cartoon's highlight: its brightness goes by steps.
Vec3 Bsdf::stepped(float density, float brightest) const {
    const float share = density / brightest;
    return share > 0.02F ? (*highlightSteps)(std::min(1.F, share)) / share : Vec3{};
}

// Smooth normals and rough facets may send light through the real surface. Such light is mirrored at its plane, so each
// direction also stands for its mirror image, and none is lost.
Vec3 Bsdf::evaluate(const Vec3& direction, bool withMatte, float& pdf, Lobe only) const {
    const bool reflected = dot(direction, normal) > 0;
    Vec3 value;
    pdf = 0;
    density(direction, reflected, withMatte, value, pdf, only);
    if (!flat) density(flipped(direction, normal), reflected, withMatte, value, pdf, only);
    return value;
}

Vec3 Bsdf::evaluate(const Vec3& direction, float& pdf, Lobe only) const {
    return evaluate(direction, true, pdf, only);
}

// Highlights stay with the real surface: where its own rays cannot go, they would be sparks.
Vec3 Bsdf::lit(const Vec3& direction, float& pdf, Lobe only) const {
    Vec3 value = evaluate(direction, false, pdf, only);
    for (int i = 0; i < count; ++i)
        if (const Lobe lobe = layers[i].lobe; only == Lobe::none || only == lobe) {
            const float cosine = dot(direction, seenBy(layers[i].view).frame.z);
            if (lobe == Lobe::diffuse) value += matte(layers[i], direction, cosine);
            if (lobe == Lobe::transmission) value += matte(layers[i], direction, -cosine);
        }
    return value;
}

Bsdf::Sample Bsdf::sample(float pick, Vec2 u) const {
    if (count == 0) return {};
    int i = 0;
    while (i + 1 < count && pick >= layers[i].probability) pick -= layers[i++].probability;
    const Layer& l = layers[i];
    const auto& [frame, eye] = seenBy(l.view);
    Lobe lobe = l.lobe;
    Vec3 to;
    if (l.kind == Layer::hair) {
        to = HairLobe{l.order, l.alpha, l.facets}.sample(eye, saturate(pick / l.probability), u);
    } else if (lobe == Lobe::diffuse || lobe == Lobe::transmission) {
        to = sampleCosine(u);
        if (lobe == Lobe::transmission) to.z = -to.z;
    } else {
        const Vec3 h = sampleFacet(eye, l.alpha, u);
        const float cosine = dot(eye, h);
        to = h * (2 * cosine) - eye;
        if (lobe == Lobe::refraction) {
            // What is left of the number decides between the two ways.
            if (pick < l.probability * mirrored(l, cosine))
                lobe = Lobe::reflection;
            else if (bends())
                to = h * (cosine / eta - std::sqrt(std::max(0.F, 1 - (1 - cosine * cosine) / (eta * eta)))) - eye / eta;
            else
                to.z = -to.z;
        }
    }
    const bool reflected = lobe == Lobe::diffuse || lobe == Lobe::reflection;
    const bool blurred = l.kind != Layer::hair && std::max(l.alpha.x, l.alpha.y) > kSharpAlpha;
    Sample s{normalize(frame.toWorld(to)), {}, 0, lobe, blurred};
    if (l.kind != Layer::hair && (dot(s.direction, normal) > 0) != reflected)
        s.direction = flipped(s.direction, normal);
    const Vec3 value = evaluate(s.direction, s.pdf);
    if (!(s.pdf > 0) || !std::isfinite(s.pdf)) return {};
    s.weight = value / s.pdf;
    return s;
}

Vec3 Bsdf::albedo(Lobe lobe) const {
    Vec3 sum;
    for (int i = 0; i < count; ++i)
        if (layers[i].lobe == lobe) sum += layers[i].albedo;
    return sum;
}

} // namespace Lumora::Render
