// Small calculations with numbers. Those of whole numbers cut off what comes behind the point.
#include "render/shading/textures/drawing.h"

namespace Lumora::Render {

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

bool isWhole(NodeType type) {
    return type == NodeType::intIf || type == NodeType::intComponentMerger || type == NodeType::intComponentPicker ||
           type == NodeType::intRelationalOperator;
}

Texture input(Compiler& c, Node node, Pin pin) {
    const Texture value = c.on(node, pin);
    return isWhole(node.type) ? unary(value, [](Vec3 v) { return each(v, [](float x) { return std::trunc(x); }); })
                              : value;
}

Texture picked(Compiler& c, Node node) {
    return unary(input(c, node, Pin::texture), [which = integer(node, Pin::operation)](Vec3 v) {
        const float most = std::max({v.x, v.y, v.z}), least = std::min({v.x, v.y, v.z});
        const float choices[] = {v.x, v.y, v.z, most, v.x + v.y + v.z - most - least, least};
        return Vec3{choices[std::clamp(which, 0, 5)]};
    });
}

Texture merged(Compiler& c, Node node) {
    const Texture x = input(c, node, Pin::texture1), y = input(c, node, Pin::texture2),
                  z = input(c, node, Pin::texture3);
    return Texture::Function([=](const Point& p) { return Vec3{x(p).x, y(p).x, z(p).x}; });
}

Texture chosen(Compiler& c, Node node) {
    const Texture condition = c.on(node, Pin::texture), yes = input(c, node, Pin::texture1),
                  no = input(c, node, Pin::texture2);
    return Texture::Function([=](const Point& p) { return (condition(p).x != 0 ? yes : no)(p); });
}

Texture rounded(Compiler& c, Node node) {
    using F = float (*)(float);
    constexpr F kWays[] = {[](float x) { return std::round(x); }, [](float x) { return std::floor(x); },
                           [](float x) { return std::ceil(x); }, [](float x) { return std::trunc(x); }};
    return unary(c.on(node, Pin::texture),
                 [way = kWays[std::clamp(integer(node, Pin::operation), 0, 3)]](Vec3 v) { return each(v, way); });
}

Texture compared(Compiler& c, Node node) {
    return binary(input(c, node, Pin::texture1), input(c, node, Pin::texture2),
                  [how = integer(node, Pin::operation)](Vec3 a, Vec3 b) {
                      const bool answers[] = {a.x<b.x, a.x> b.x, a.x == b.x, a.x != b.x, a.x <= b.x, a.x >= b.x};
                      return Vec3{answers[std::clamp(how, 0, 5)] ? 1.F : 0.F};
                  });
}

// Around an axis, by an angle in radians.
Texture turned(Compiler& c, Node node) {
    const Texture vector = c.on(node, Pin::texture1), axis = c.on(node, Pin::texture2), by = c.on(node, Pin::texture3);
    return Texture::Function([=](const Point& p) {
        const Vec3 v = vector(p), given = axis(p);
        if (dot(given, given) == 0) return v;
        const Vec3 n = normalize(given);
        const float angle = by(p).x, c = std::cos(angle);
        return v * c + cross(n, v) * std::sin(angle) + n * (dot(n, v) * (1 - c));
    });
}

constexpr Drawing kDrawings[] = {
    {NodeType::floatComponentPicker, picked},
    {NodeType::intComponentPicker, picked},
    {NodeType::floatComponentMerger, merged},
    {NodeType::intComponentMerger, merged},
    {NodeType::floatIf, chosen},
    {NodeType::intIf, chosen},
    {NodeType::floatToInt, rounded},
    {NodeType::floatRelationalOperator, compared},
    {NodeType::intRelationalOperator, compared},
    {NodeType::rotate, turned},
};

} // namespace

constinit const std::span<const Drawing> drawings::values = kDrawings;

} // namespace Lumora::Render
