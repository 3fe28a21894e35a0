#include "render/shading/bsdf.h"

#include <vector>

namespace Lumora::Render {

namespace {

constexpr float kMinAlpha = 1e-3F; // a mirror is a very narrow lobe: light sources find it too
constexpr float kMinCosine = 1e-4F;

float alphaOf(float roughness) {
    return std::max(kMinAlpha, roughness * roughness);
}
float sheenShare(float cosine) {
    return 0.6F * (1 - cosine) * (1 - cosine) * (1 - cosine);
}
float fifth(float v) {
    return v * v * v * v * v;
}
Vec3 mirrored(Vec3 v, Vec3 normal) {
    return v - normal * (2 * dot(v, normal));
}

// Facets that the eye sees, by the area that they show: half of a disk, the other half squeezed by the horizon.
Vec3 sampleFacet(Vec3 eye, float alpha, Vec2 u) {
    const Frame frame(normalize({alpha * eye.x, alpha * eye.y, eye.z}), {0, 0, 1});
    const Vec2 disk = sampleDisk(u);
    const float up = lerp(std::sqrt(std::max(0.F, 1 - disk.y * disk.y)), disk.x, (1 + frame.z.z) / 2);
    const Vec3 n = frame.toWorld({up, disk.y, std::sqrt(std::max(0.F, 1 - up * up - disk.y * disk.y))});
    return normalize({alpha * n.x, alpha * n.y, std::max(1e-7F, n.z)});
}

// The part of their density that does not depend on the facet.
float facetShare(Vec3 eye, float alpha) {
    const float a2 = alpha * alpha;
    const float shadowed = 2 / (eye.z + std::sqrt(eye.z * eye.z + a2 * (1 - eye.z * eye.z))); // G1 / o.z
    return shadowed / (kPi * a2);
}

// Density with which sampleFacet finds a facet.
float facetDensity(Vec3 eye, Vec3 h, float alpha, float share) {
    const float cosine = dot(eye, h);
    if (h.z <= 0 || cosine <= 0) return 0;
    const float s = (h.x * h.x + h.y * h.y) / (alpha * alpha) + h.z * h.z;
    return share * cosine / (s * s);
}

// Density of directions mirrored by those facets, and the cosine at the facet that does it. The facet's normal lies
// halfway between the two directions, so their sum tells both.
float reflectionDensity(Vec3 eye, Vec3 to, float alpha, float share, float& cosine) {
    const Vec3 sum = eye + to;
    const float square = dot(sum, sum);
    cosine = std::sqrt(square) / 2;
    if (sum.z <= 0 || cosine <= 1e-6F) return 0;
    const float s = ((sum.x * sum.x + sum.y * sum.y) / (alpha * alpha) + sum.z * sum.z) / square;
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
                    sum += fifth(
                        1 - saturate(dot(eye, sampleFacet(eye, std::max(kMinAlpha, alpha * alpha), sampler.next2()))));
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

Bsdf::Bsdf(const Surface& s, Vec3 toEye, Vec3 geometricNormal, Vec3 shadingNormal, bool fromInside)
    : normal(geometricNormal),
      // A shading normal that looks away from the eye is bent back to its horizon.
      frame(dot(shadingNormal, toEye) > 0.01F ? shadingNormal
                                              : normalize(shadingNormal + toEye * (0.01F - dot(shadingNormal, toEye)))),
      eye(frame.toLocal(toEye)), eta(fromInside && !s.thin ? 1 / s.ior : s.ior), thin(s.thin), steps(s.steps) {
    eye.z = std::max(eye.z, kMinCosine);
    const float alpha = alphaOf(s.roughness);
    const bool reflects = s.ior > 1 && maximum(s.specular) > 0;
    const float grazing = reflects || s.metal > 0 ? grazingShare(eye.z, alpha) : 0;
    Vec3 rest{1};
    for (const Cover& each : s.covers) cover(each, rest);
    if (s.coat > 0) {
        const float coatAlpha = alphaOf(s.coatRoughness), f0 = normalReflectance(s.coatIor);
        const float reflected = s.coat * lerp(f0, 1, grazingShare(eye.z, coatAlpha));
        add({Lobe::reflection, coatAlpha, rest * s.coat, Vec3{f0}, Vec3{1}, rest * reflected});
        rest *= lerp(Vec3{1}, s.coatColor, s.coat) * (1 - reflected);
    }
    if (s.metal > 0) {
        const Vec3 share = rest * s.metal;
        add({Lobe::reflection, alpha, share, s.metalColor, s.edgeTint,
             share * lerp(s.metalColor, s.edgeTint, grazing)});
    }
    rest *= 1 - s.metal;
    if (s.glass > 0) {
        const Vec3 share = rest * s.glass;
        add({Lobe::refraction, alpha, share, s.specular, s.glassColor,
             share * lerp(s.glassColor, s.specular, fresnel(eye.z, eta))});
    }
    rest *= 1 - s.glass;
    if (reflects) {
        const float f0 = normalReflectance(s.ior), reflected = lerp(f0, 1, grazing);
        add({Lobe::reflection, alpha, rest * s.specular, Vec3{f0}, Vec3{1}, rest * s.specular * reflected});
        rest *= 1 - reflected * maximum(s.specular);
    }
    const Vec3 sheen = s.sheen * sheenShare(eye.z);
    const Vec3 diffuse = rest * (sheen + s.diffuse * (1 - maximum(sheen)));
    add({Lobe::diffuse, 1, diffuse, {}, {}, diffuse});
    add({Lobe::transmission, 1, rest * s.transmitted, {}, {}, rest * s.transmitted});

    // Faint reflections may show bright lamps: they get more than their share.
    float sum = 0;
    for (int i = 0; i < count; ++i) sum += layers[i].probability = std::sqrt(maximum(layers[i].albedo));
    for (int i = 0; i < count; ++i) layers[i].probability *= 1 / sum;
    flat = dot(frame.z, normal) > 0.999999F &&
           std::all_of(layers.data(), layers.data() + count, [](const Layer& layer) { return layer.facets == 0; });
}

void Bsdf::cover(const Cover& c, Vec3& rest) {
    if (c.lobe == Lobe::diffuse) {
        const float share = c.grazing ? c.share * sheenShare(eye.z) : c.share;
        const Vec3 color = rest * c.color * share;
        add({Lobe::diffuse, 1, color, {}, {}, color});
        rest *= 1 - share * (c.grazing ? maximum(c.color) : 1);
        return;
    }
    const float alpha = alphaOf(c.roughness), grazing = grazingShare(eye.z, alpha);
    const bool metal = c.ior <= 0;
    const Vec3 weight = rest * c.share * (metal ? Vec3{1} : c.color),
               f0 = metal ? c.color : Vec3{normalReflectance(c.ior)}, f90 = metal ? c.edgeTint : Vec3{1};
    add({Lobe::reflection, alpha, weight, f0, f90, weight * lerp(f0, f90, grazing)});
    rest *= 1 - c.share * (metal ? 1 : maximum(c.color) * lerp(f0.x, 1, grazing));
}

void Bsdf::add(const Layer& layer) {
    if (maximum(layer.albedo) <= 0) return;
    layers[count] = layer;
    if (layer.lobe == Lobe::reflection || layer.lobe == Lobe::refraction)
        layers[count].facets = facetShare(eye, layer.alpha);
    ++count;
}

Vec3 Bsdf::matte(const Layer& layer, float cosine) const {
    if (cosine <= 0) return {};
    const bool stepped = steps && layer.lobe == Lobe::diffuse;
    return layer.weight * (stepped ? (*steps)(cosine) * (cosine / std::max(cosine, kMinCosine)) : Vec3{cosine}) / kPi;
}

// Towards a direction in the frame, before the real surface sorts it: reflected or let through.
void Bsdf::density(Vec3 to, bool reflected, bool withMatte, Vec3& value, float& pdf, Lobe only) const {
    for (int i = 0; i < count; ++i) {
        const Layer& l = layers[i];
        float p = 0, cosine = 0;
        Vec3 weight = l.weight;
        Lobe lobe = l.lobe;
        switch (l.lobe) {
        case Lobe::diffuse:
        case Lobe::transmission:
            if (reflected != (l.lobe == Lobe::diffuse) || (only != Lobe::none && only != lobe)) continue;
            cosine = reflected ? to.z : -to.z;
            if (withMatte) value += matte(l, cosine);
            pdf += l.probability * std::max(0.F, cosine) / kPi;
            continue;
        case Lobe::reflection:
            if (!reflected) continue;
            p = reflectionDensity(eye, to, l.alpha, l.facets, cosine);
            weight *= lerp(l.f0, l.f90, fifth(1 - saturate(cosine)));
            break;
        case Lobe::refraction:
            weight *= reflected ? l.f0 : l.f90;
            if (reflected) {
                lobe = Lobe::reflection;
                p = reflectionDensity(eye, to, l.alpha, l.facets, cosine) * fresnel(cosine, eta);
            } else if (bends()) {
                Vec3 h = normalize(eye + to * eta);
                if (h.z < 0) h = -h;
                const float in = dot(eye, h), out = -dot(to, h), d = in - eta * out;
                if (in > 0 && out > 0)
                    p = facetDensity(eye, h, l.alpha, l.facets) * (1 - fresnel(in, eta)) * eta * eta * out / (d * d);
            } else {
                p = reflectionDensity(eye, {to.x, to.y, -to.z}, l.alpha, l.facets, cosine) * (1 - fresnel(cosine, eta));
            }
            break;
        case Lobe::none:
            break;
        }
        if (only != Lobe::none && only != lobe) continue;
        value += weight * p;
        pdf += l.probability * p;
    }
}

// Smooth normals and rough facets may send light through the real surface. Such light is mirrored at its plane, so each
// direction also stands for its mirror image, and none is lost.
Vec3 Bsdf::evaluate(Vec3 direction, bool withMatte, float& pdf, Lobe only) const {
    const bool reflected = dot(direction, normal) > 0;
    Vec3 value;
    pdf = 0;
    density(frame.toLocal(direction), reflected, withMatte, value, pdf, only);
    if (!flat) density(frame.toLocal(mirrored(direction, normal)), reflected, withMatte, value, pdf, only);
    return value;
}

Vec3 Bsdf::evaluate(Vec3 direction, float& pdf, Lobe only) const {
    return evaluate(direction, true, pdf, only);
}

// Highlights stay with the real surface: where its own rays cannot go, they would be sparks.
Vec3 Bsdf::lit(Vec3 direction, float& pdf, Lobe only) const {
    Vec3 value = evaluate(direction, false, pdf, only);
    const float cosine = dot(direction, frame.z);
    for (int i = 0; i < count; ++i)
        if (const Lobe lobe = layers[i].lobe; only == Lobe::none || only == lobe) {
            if (lobe == Lobe::diffuse) value += matte(layers[i], cosine);
            if (lobe == Lobe::transmission) value += matte(layers[i], -cosine);
        }
    return value;
}

Bsdf::Sample Bsdf::sample(float pick, Vec2 u) const {
    if (count == 0) return {};
    int i = 0;
    while (i + 1 < count && pick >= layers[i].probability) pick -= layers[i++].probability;
    const Layer& l = layers[i];
    Lobe lobe = l.lobe;
    Vec3 to;
    if (lobe == Lobe::diffuse || lobe == Lobe::transmission) {
        to = sampleCosine(u);
        if (lobe == Lobe::transmission) to.z = -to.z;
    } else {
        const Vec3 h = sampleFacet(eye, l.alpha, u);
        const float cosine = dot(eye, h);
        to = h * (2 * cosine) - eye;
        if (lobe == Lobe::refraction) {
            // What is left of the number decides between the two ways.
            if (pick < l.probability * fresnel(cosine, eta))
                lobe = Lobe::reflection;
            else if (bends())
                to = h * (cosine / eta - std::sqrt(std::max(0.F, 1 - (1 - cosine * cosine) / (eta * eta)))) - eye / eta;
            else
                to.z = -to.z;
        }
    }
    const bool reflected = lobe == Lobe::diffuse || lobe == Lobe::reflection;
    Sample s{normalize(frame.toWorld(to)), {}, 0, lobe};
    if ((dot(s.direction, normal) > 0) != reflected) s.direction = mirrored(s.direction, normal);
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
