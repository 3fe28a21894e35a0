// Gradients, waves, checks and fields.
#include "render/colorMath.h"
#include "render/shading/textures/drawing.h"

namespace Lumora::Render {

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

// Colours at positions from 0 to 1: start, knots, end.
Texture gradient(Compiler& c, Node node) {
    struct Knot {
        float position;
        Texture color;
    };
    std::vector<Knot> knots{{0, c.on(node, Pin::minimum)}};
    for (std::size_t i = node.staticInputs(); i + 1 < node.inputs.size(); i += 2)
        if (const Texture position = c.onInput(node, i); position.constant() && position({}).x >= 0)
            knots.push_back({position({}).x, c.onInput(node, i + 1)});
    knots.push_back({1, c.on(node, Pin::maximum)});
    std::stable_sort(knots.begin() + 1, knots.end() - 1,
                     [](const Knot& a, const Knot& b) { return a.position < b.position; });
    const int interpolation = integer(node, Pin::rampInterpolation);
    const bool hasInput = SharedNode(node).input(Pin::input) != nullptr;
    const Texture input = hasInput ? c.on(node, Pin::input) : Texture();
    return Texture::Function([=](const Point& p) {
        const float x = saturate(hasInput ? luminance(input(p)) : p.uvw.x);
        std::size_t i = 1;
        while (i + 1 < knots.size() && knots[i].position < x) ++i;
        const Knot &a = knots[i - 1], &b = knots[i];
        const float width = b.position - a.position;
        return lerp(a.color(p), b.color(p), eased(interpolation, width > 0 ? saturate((x - a.position) / width) : 1));
    });
}

Texture gradientGenerator(Compiler& c, Node node) {
    enum Kind { linear, radial, angular, polygonal, spiral };
    const int kind = integer(node, Pin::gradientType), sides = std::max(3, integer(node, Pin::sides));
    const float repetition = number(node, Pin::repetition);
    const Repeat repeat = Repeat(integer(node, Pin::repetitionMode));
    return over(c, node, [=](Vec3 uvw) {
        const float x = uvw.x - 0.5F, y = uvw.y - 0.5F, r = 2 * std::hypot(x, y),
                    a = std::atan2(y, x) / (2 * kPi) + 0.5F;
        const float step = 1.F / float(sides), inSide = (a - (std::floor(a / step) + 0.5F) * step) * 2 * kPi;
        float t = kind == radial      ? r
                  : kind == angular   ? a
                  : kind == polygonal ? r * std::cos(inSide) / std::cos(kPi * step)
                  : kind == spiral    ? r + a
                                      : uvw.x;
        t *= repetition;
        switch (repeat) {
        case Repeat::black:
            return t >= 0 && t <= 1 ? t : 0;
        case Repeat::white:
            return t >= 0 && t <= 1 ? t : 1;
        case Repeat::clamp:
            return saturate(t);
        case Repeat::mirror:
            return std::abs(std::remainder(t, 2.F));
        default:
            return t == 1 ? 1 : t - std::floor(t);
        }
    });
}

enum class Wave { saw, triangle, sine };
template <Wave kind>
Texture wave(Compiler& c, Node node) {
    return over(c, node, [offset = c.on(node, Pin::offset)](Vec3 at, const Point& p) {
        const float t = fraction(at.x + offset(p).x);
        return kind == Wave::saw        ? t
               : kind == Wave::triangle ? 1 - std::abs(2 * t - 1)
                                        : 0.5F + 0.5F * std::sin(2 * kPi * t);
    });
}

Texture checks(Compiler& c, Node node) {
    return over(c, node, [](Vec3 at) {
        const Vec3 cell = each(at * 2, [](float v) { return std::floor(v + 1e-4F); });
        return std::fmod(std::abs(cell.x + cell.y + cell.z), 2.F);
    });
}

// ---- fields: white inside, black far away. Their unit is half the texture's, around its middle, so that a projection
// from space shows them in their size.

template <class F>
Texture field(Compiler& c, Node node, F value) {
    return over(c, node, [=](Vec3 at) { return saturate(value({2 * at.x - 1, 2 * at.y - 1, at.z})); });
}
float faded(float distance, float width) { // from 1 at 0
    return distance <= 0 ? 1 : 1 - distance / std::max(1e-6F, width);
}

Texture angularField(Compiler& c, Node node) {
    const Vec3 open = triple(node, Pin::angles); // to the left and to the right of the axis
    return field(c, node, [=, soft = number(node, Pin::falloffAngle)](Vec3 p) {
        const float angle = std::atan2(p.y, p.x) * 180 / kPi;
        return faded(std::abs(angle) - (angle > 0 ? open.x : open.y), soft);
    });
}
Texture planarField(Compiler& c, Node node) {
    return field(c, node, [soft = number(node, Pin::fieldFalloff)](Vec3 p) { return faded(p.y, soft); });
}
Texture boxField(Compiler& c, Node node) {
    const float offset = number(node, Pin::offset);
    return field(c, node, [=, soft = number(node, Pin::fieldFalloff)](Vec3 p) {
        constexpr float kSize = 0.5F;
        const Vec3 away = each(p, [](float v) { return std::max(0.F, std::abs(v) - kSize); });
        return faded(length(away) - offset, soft);
    });
}
// Full within the second radius, gone at the first.
Texture sphericalField(Compiler& c, Node node) {
    const float outer = number(node, Pin::radius1), inner = number(node, Pin::radius2);
    return field(c, node, [=](Vec3 p) { return faded(length(p) - inner, outer - inner); });
}

constexpr Drawing kDrawings[] = {
    {NodeType::gradientTexture, gradient},
    {NodeType::toonRampTexture, gradient},
    {NodeType::gradientGenerator, gradientGenerator},
    {NodeType::sawWaveTexture, wave<Wave::saw>},
    {NodeType::triangleWaveTexture, wave<Wave::triangle>},
    {NodeType::sineWaveTexture, wave<Wave::sine>},
    {NodeType::checksMixTexture, checks},
    {NodeType::angularField, angularField},
    {NodeType::planarField, planarField},
    {NodeType::shapeField, boxField},
    {NodeType::sphericalField, sphericalField},
};

} // namespace

constinit const std::span<const Drawing> drawings::gradients = kDrawings;

} // namespace Lumora::Render
