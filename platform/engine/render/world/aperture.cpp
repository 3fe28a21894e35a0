#include "render/world/aperture.h"

namespace Lumora::Render {

Aperture::Aperture(const NodeState& camera, TextureCompiler& textures) {
    const SharedNode n = camera;
    constexpr float kCentimetre = 0.01F;
    radius = std::max(0.F, number(n, Pin::aperture)) * kCentimetre;
    aspect = std::max(0.01F, number(n, Pin::apertureAspectRatio));
    turn = number(n, Pin::apertureRotation) * kPi / 180;
    roundness = saturate(number(n, Pin::apertureRoundedness));
    edge = std::max(0.F, number(n, Pin::apertureEdge));
    blades = integer(n, Pin::bladeCount);
    if (n.type != NodeType::universalCamera) return;
    shape = integer(n, Pin::apertureShape);
    obstruction = std::clamp(number(n, Pin::centralObstruction), 0.F, 0.99F);
    notch = number(n, Pin::notchPosition);
    notchDepth = saturate(number(n, Pin::notchScale));
    vignetteWay = number(n, Pin::vignettingDistance);
    if (const float size = number(n, Pin::vignettingScale); size > 0) vignetteSize = size;
    spherical = number(n, Pin::sphericalAberration);
    coma = number(n, Pin::coma);
    astigmatism = number(n, Pin::astigmatism);
    curvature = number(n, Pin::fieldCurvature);
    if (shape != custom || !n.input(Pin::apertureTexture)) return;
    const Texture picture = textures.on(n, Pin::apertureTexture);
    std::vector<float> shares;
    for (int i = 0; i < kCells * kCells; ++i) {
        Point p;
        p.uvw = {(float(i % kCells) + 0.5F) / kCells, (float(i / kCells) + 0.5F) / kCells, 0};
        shares.push_back(std::max(0.F, luminance(picture(p))));
    }
    float sum = 0;
    for (const float share : shares) sum += share;
    for (float& share : shares) share /= std::max(sum, 1e-20F);
    if (sum > 0) cells.build(std::move(shares));
}

// A point of a polygon, a disk, or between the two. The brighter its edge, the more light comes from there.
Vec2 Aperture::polygon(Vec2 u) const {
    const float inner = obstruction * obstruction, r = std::pow(lerp(inner, 1, u.x), 1 / (1 + edge)),
                angle = u.y * 2 * kPi;
    Vec2 p{r * std::cos(angle), r * std::sin(angle)};
    if (shape != circular && blades >= 3 && (roundness < 1 || shape == notched)) {
        const float step = 2 * kPi / float(blades), inSide = std::fmod(angle, step) - step / 2;
        float out = lerp(std::cos(step / 2) / std::cos(inSide), 1, roundness);
        if (shape == notched) // each blade has one
            out *= 1 - notchDepth * std::max(0.F, 1 - 3 * std::abs(std::remainder(2 * inSide / step - notch, 2.F)));
        p = {p.x * out, p.y * out};
    }
    return p;
}

Aperture::Passage Aperture::pass(Vec2 film, Vec2 u) const {
    Passage result;
    Vec2 p;
    if (cells.count() > 0) {
        const int cell = cells.pick(u.x);
        p = {(float(cell % kCells) + u.x) / kCells * 2 - 1, (float(cell / kCells) + u.y) / kCells * 2 - 1};
    } else {
        p = polygon(u);
    }
    if (vignetteWay != 0) {
        const float x = p.x - 2 * vignetteWay * film.x, y = p.y - 2 * vignetteWay * film.y;
        if (x * x + y * y > vignetteSize * vignetteSize) result.weight = 0;
    }
    const float c = std::cos(turn), s = std::sin(turn);
    p.x *= aspect;
    result.point = {(c * p.x - s * p.y) * radius, (s * p.x + c * p.y) * radius};
    return result;
}

Vec2 Aperture::bend(Vec2 film, Vec2 p, float focus) const {
    const float across = film.x * film.x + film.y * film.y,
                square = (p.x * p.x + p.y * p.y) / std::max(radius * radius, 1e-20F);
    const float power = (1 + spherical * square + curvature * across) / focus;
    Vec2 bent{p.x * power, p.y * power};
    if (across > 0 && (astigmatism != 0 || coma != 0)) { // both go by the direction from the middle of the film
        const float outwards = p.x * film.x + p.y * film.y;
        const float more = (astigmatism * outwards + coma * square * radius) / focus;
        bent = {bent.x + film.x * more, bent.y + film.y * more};
    }
    return bent;
}

Diopter::Diopter(const NodeState& camera) {
    const SharedNode n = camera;
    on = n.type == NodeType::universalCamera && flag(n, Pin::splitFocusDiopter);
    shown = flag(n, Pin::diopterShowGuide);
    focus = std::max(1e-4F, number(n, Pin::diopterFocalDepth));
    width = std::max(0.F, number(n, Pin::diopterBoundaryWidth));
    falloff = std::max(0.01F, number(n, Pin::diopterBoundaryFalloff));
    const float turn = number(n, Pin::diopterRotation) * kPi / 180;
    normal = {std::cos(turn), std::sin(turn)};
    const Vec3 moved = triple(n, Pin::diopterTranslation);
    middle = {moved.x, moved.y};
}

float Diopter::beyond(Vec2 film) const {
    return (film.x - middle.x) * normal.x + (film.y - middle.y) * normal.y;
}

float Diopter::focusAt(Vec2 film, float usual) const {
    if (!on) return usual;
    const float share = width > 0 ? saturate(0.5F + beyond(film) / width) : beyond(film) > 0 ? 1.F : 0.F;
    return 1 / lerp(1 / usual, 1 / focus, std::pow(share, falloff));
}

Vec3 Diopter::guide(Vec2 film) const {
    constexpr float kLine = 0.01F;
    return on && shown && std::abs(beyond(film)) < kLine ? Vec3{1, 0.2F, 0.1F} : Vec3{1};
}

} // namespace Lumora::Render
