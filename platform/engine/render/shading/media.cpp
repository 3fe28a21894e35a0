#include "render/shading/media.h"

#include <utility>

namespace Lumora::Render {

namespace {

constexpr int kMaxSteps = 10000;
constexpr float kLeast = 1e-4F; // of light that is followed

// On a way without an end, light that has met nothing for long will meet nothing any more.
class Calm {
public:
    explicit Calm(float to) : isEndless(to > kFar / 2) {} // rays to lamps end a little before them
    bool lasts(Vec3 before, Vec3 now) {                   // after each step
        constexpr int kLong = 100;
        steps = maximum(before - now) < kLeast ? steps + 1 : 0;
        return isEndless && steps > kLong;
    }

private:
    bool isEndless;
    int steps = 0;
};

// The part of a ray within a box from 0 to `size`.
bool crosses(Vec3 origin, Vec3 direction, Vec3 size, float& from, float& to) {
    for (int axis = 0; axis < 3; ++axis) {
        if (direction[axis] == 0) {
            if (origin[axis] < 0 || origin[axis] > size[axis]) return false;
            continue;
        }
        const float a = -origin[axis] / direction[axis], b = (size[axis] - origin[axis]) / direction[axis];
        from = std::max(from, std::min(a, b));
        to = std::min(to, std::max(a, b));
    }
    return from < to;
}

// The same for the cone that stands in the box of a beam: its point is in the middle of the side at 0.
bool crossesCone(Vec3 origin, Vec3 way, float& from, float& to) {
    const Vec3 o = origin - Vec3{1, 1, 0};
    const float a = way.x * way.x + way.y * way.y - way.z * way.z, b = o.x * way.x + o.y * way.y - o.z * way.z,
                c = o.x * o.x + o.y * o.y - o.z * o.z, square = b * b - a * c;
    if (square <= 0 || a == 0) return a < 0;
    const float root = std::sqrt(square), near = std::min((-b - root) / a, (-b + root) / a),
                far = std::max((-b - root) / a, (-b + root) / a);
    if (a > 0) {
        from = std::max(from, near);
        to = std::min(to, far);
    } else if (way.z > 0) { // on its way into the open side
        from = std::max(from, far);
    } else {
        to = std::min(to, near);
    }
    return from < to;
}

} // namespace

Media::Media(const World& world, const Medium* inside, const Ray& ray, float far, std::uint8_t visibility) : ray(ray) {
    if (inside)
        add(inside, nullptr, {}, ray.near, far, 1);
    else if (const float end = std::min(far, world.airDepth); world.air && ray.near < end)
        add(world.air.get(), nullptr, {}, ray.near, end, 1);
    for (const Volume& v : world.volumes) {
        if (!(v.visibility & visibility)) continue;
        float a = ray.near, b = far;
        const Affine toObject = v.objectSpace(ray.time);
        const Vec3 origin = toObject.point(ray.origin), way = toObject.vector(ray.direction);
        const Vec3 reach = v.flow ? v.flow->reach : Vec3{};
        if (!crosses(origin + reach, way, v.resolution + reach * 2, a, b) ||
            (v.isBeam && !crossesCone(origin, way, a, b)))
            continue;
        for (float end = b; a < b && world.findUncut(ray, visibility, a, end); a = behind(end), end = b)
            add(v.medium.get(), &v, toObject, a, end, v.most);
    }
}

void Media::add(const Medium* medium, const Volume* volume, const Affine& toObject, float a, float b, float most) {
    constexpr float kLooks = 2; // at a glow, on each ray
    const float density = maximum(medium->absorption + medium->scattering) * most;
    const bool glows = maximum(medium->emission) > 0;
    if (segments == kMost || (density <= 0 && !glows)) return;
    anyGlows |= glows;
    list[segments++] = {medium, volume, toObject, a, b, std::max(density, glows ? kLooks / (b - a) : 0), {}};
    from = std::min(from, a);
    to = std::max(to, b);
}

Media::Stop Media::stopAfter(float distance, float depth) const {
    while (distance < to) {
        float end = to, majorant = 0;
        for (int i = 0; i < segments; ++i) {
            const Segment& s = list[i];
            if (distance >= s.to) continue;
            const bool within = distance >= s.from;
            end = std::min(end, within ? s.to : s.from);
            if (within) majorant += s.majorant;
        }
        if (depth < majorant * (end - distance)) return {distance + depth / majorant, majorant};
        depth -= majorant * (end - distance);
        distance = end;
    }
    return {to, 0};
}

const Medium* Media::evenFilling() const {
    return segments == 1 && !list[0].volume && list[0].medium->even() ? list[0].medium : nullptr;
}

const Media::Reading& Media::read(const Segment& segment, float distance) const {
    const Medium& m = *segment.medium;
    Reading& r = segment.reading;
    if ((distance >= r.from && distance < r.to) || (m.even() && m.displacement.always(0))) return r;
    Point p;
    p.position = p.object = ray.origin + ray.direction * distance;
    p.direction = ray.direction;
    r.from = r.to = distance;
    if (const Volume* v = segment.volume) {
        p.uvw = segment.toObject.point(p.position) / v->resolution;
        r.to += 0.5F / length(segment.toObject.vector(ray.direction));
        r.place = m.displace(p);
        p.uvw += segment.toObject.vector(r.place) / v->resolution;
    } else {
        m.displace(p);
    }
    r.absorption = m.absorptionShare(p);
    r.scattering = m.scatteringShare(p);
    return r;
}

Media::Coefficients Media::at(float distance, Vec3 share, Glow* glow) const {
    Coefficients sum;
    for (int i = 0; i < segments; ++i)
        if (distance >= list[i].from && distance <= list[i].to) add(list[i], distance, share, glow, sum);
    return sum;
}

void Media::add(const Segment& s, float distance, Vec3 share, Glow* glow, Coefficients& sum) const {
    const Medium& m = *s.medium;
    const Reading& reading = read(s, distance);
    float absorbing = 1, scattering = 1, glowing = 1;
    if (s.volume) {
        Vec3 cell = s.toObject.point(ray.origin + ray.direction * distance + reading.place);
        if (!s.volume->follow(cell, ray.time)) return;
        if (m.blocky) cell = each(cell, [](float v) { return std::floor(v) + 0.5F; });
        absorbing = std::max(0.F, s.volume->value(0, cell));
        scattering = std::max(0.F, s.volume->value(1, cell));
        glowing = s.volume->glow(cell);
    }
    const auto ramped = [](Vec3 v, const std::function<Vec3(float)>& ramp, float value) {
        return ramp ? v * ramp(value) * value : v * value;
    };
    sum.absorption += ramped(m.absorption * reading.absorption, m.absorptionRamp, absorbing);
    sum.scattering += ramped(m.scattering * reading.scattering, m.scatteringRamp, scattering);
    if (glow) (*glow)[m.lightPass - 1] += share * ramped(m.emission, m.emissionRamp, glowing);
    sum.anisotropy = m.anisotropy;
    sum.volume = s.volume;
}

std::vector<std::pair<float, const Volume*>> Media::seen() const {
    constexpr int kLooks = 500;
    constexpr float kHidden = 1.4F, kBright = 1; // three quarters, and white
    std::vector<std::pair<float, const Volume*>> found;
    for (int i = 0; i < segments; ++i) {
        const Segment& s = list[i];
        if (!s.volume || s.volume->isBeam) continue;
        const float step = (s.to - s.from) / kLooks;
        float hidden = 0, light = 0;
        for (int look = 0; look < kLooks && hidden < kHidden && light < kBright; ++look) {
            const float distance = s.from + (float(look) + 0.5F) * step;
            Coefficients here;
            Glow glow;
            add(s, distance, Vec3{1}, &glow, here);
            hidden += maximum(here.absorption + here.scattering) * step;
            for (const Vec3& part : glow) light += maximum(part) * step;
            if (hidden >= kHidden || light >= kBright) found.emplace_back(distance, s.volume);
        }
    }
    std::ranges::sort(found);
    return found;
}

std::pair<float, float> Media::extent() const {
    constexpr int kLooks = 200, kHalvings = 4;
    float first = kFar, last = 0;
    for (int i = 0; i < segments; ++i) {
        const Segment& s = list[i];
        const auto isThere = [&](float distance) {
            Coefficients here;
            Glow glow;
            add(s, distance, Vec3{1}, &glow, here);
            return maximum(here.absorption + here.scattering) > 0 ||
                   std::ranges::any_of(glow, [](const Vec3& light) { return maximum(light) > 0; });
        };
        // From one end of the segment to the other, and back from where something is to its edge.
        const auto edge = [&](float begin, float end) {
            float step = (end - begin) / kLooks;
            for (int look = 0; look < kLooks; ++look) {
                float distance = begin + (float(look) + 0.5F) * step;
                if (!isThere(distance)) continue;
                for (int k = 0; k < kHalvings; ++k) {
                    step /= 2;
                    distance += isThere(distance - step) ? -step : 0;
                }
                return distance;
            }
            return end;
        };
        const float start = s.volume ? edge(s.from, s.to) : s.from;
        if (start >= s.to) continue;
        first = std::min(first, start);
        last = std::max(last, s.volume ? edge(s.to, s.from) : s.to);
    }
    return {std::min(first, last), last};
}

// Steps as through matter that is everywhere as dense as the densest place. At each stop the light is scattered, or
// goes on because nothing was there; the weights put right what the choice got wrong for a colour. What only absorbs
// needs no steps.
bool Media::scatter(Sampler& sampler, Vec3& weight, Glow& glow, Event& event) const {
    if (const Medium* m = evenFilling(); m && maximum(m->scattering) <= 0 && maximum(m->emission) <= 0) {
        weight *= transmittance(sampler);
        return false;
    }
    Calm calm(anyGlows ? 0 : to);
    float t = from;
    for (int step = 0; step < kMaxSteps; ++step) {
        const Vec2 u = sampler.next2();
        const auto [stop, majorant] = stopAfter(t, -std::log(1 - u.x));
        if (stop >= to) return false;
        t = stop;
        const Coefficients c = at(t, weight / majorant, &glow);
        const Vec3 nothing =
            each(Vec3{majorant} - c.absorption - c.scattering, [](float v) { return std::max(0.F, v); });
        const float scattered = maximum(weight * c.scattering), passed = maximum(weight * nothing);
        if (scattered + passed <= 0) {
            weight = {};
            return false;
        }
        const float chance = scattered / (scattered + passed);
        if (u.y < chance) {
            weight *= c.scattering / (majorant * chance);
            event = {t, c.anisotropy, c.volume};
            return true;
        }
        const Vec3 before = std::exchange(weight, weight * nothing / (majorant * (1 - chance)));
        if (calm.lasts(before, weight)) return false;
    }
    return false;
}

Vec3 Media::transmittance(Sampler& sampler) const {
    Vec3 passed{1};
    if (const Medium* m = evenFilling())
        return each(m->absorption + m->scattering, [&](float v) { return std::exp(-v * (to - from)); });
    Calm calm(to);
    float t = from;
    for (int step = 0; step < kMaxSteps && maximum(passed) > kLeast; ++step) {
        const auto [stop, majorant] = stopAfter(t, -std::log(1 - sampler.next()));
        if (stop >= to) return passed;
        t = stop;
        const Coefficients c = at(t);
        const Vec3 before =
            std::exchange(passed, passed * (Vec3{1} - saturate((c.absorption + c.scattering) / majorant)));
        if (calm.lasts(before, passed)) return passed;
    }
    return {};
}

Vec3 Media::roughTransmittance() const {
    constexpr int kSteps = 3;
    const float step = (to - from) / kSteps;
    Vec3 thickness;
    for (int k = 0; k < kSteps; ++k) {
        const Coefficients c = at(from + (float(k) + 0.5F) * step);
        thickness += (c.absorption + c.scattering) * step;
    }
    return each(thickness, [](float v) { return std::exp(-v); });
}

// Each colour goes another distance: one is asked, and weighed against what the others would have said.
bool walk(const Flesh& flesh, float far, Sampler& sampler, Ray& ray, Vec3& throughput) {
    const auto [pick, u, x, y] = sampler.next4();
    const Vec3 all = flesh.absorption + flesh.scattering,
               shares = throughput / std::max(1e-30F, throughput.x + throughput.y + throughput.z);
    const int asked = pick < shares.x ? 0 : pick < shares.x + shares.y ? 1 : 2;
    const float distance = -std::log(1 - u) / all[asked];
    const bool turns = distance < far;
    const Vec3 passed = each(all, [&](float v) { return std::exp(-v * std::min(distance, far)); });
    throughput *= passed * (turns ? flesh.scattering : Vec3{1}) / dot(shares, turns ? passed * all : passed);
    if (turns)
        ray = {ray.origin + ray.direction * distance, samplePhase(ray.direction, flesh.anisotropy, {x, y}), 0, kFar,
               ray.time};
    return turns;
}

float phase(float cosine, float g) {
    const float d = 1 + g * g - 2 * g * cosine;
    return (1 - g * g) / (4 * kPi * d * std::sqrt(std::max(1e-12F, d)));
}

Vec3 samplePhase(Vec3 direction, float g, Vec2 u) {
    float cosine = 1 - 2 * u.x;
    if (std::abs(g) > 1e-3F) {
        const float s = (1 - g * g) / (1 - g + 2 * g * u.x);
        cosine = (1 + g * g - s * s) / (2 * g);
    }
    const float sine = std::sqrt(std::max(0.F, 1 - cosine * cosine)), turn = 2 * kPi * u.y;
    return Frame(direction).toWorld({sine * std::cos(turn), sine * std::sin(turn), std::clamp(cosine, -1.F, 1.F)});
}

} // namespace Lumora::Render
