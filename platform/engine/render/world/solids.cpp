#include "render/world/solids.h"

#include "render/shading/script.h"
#include "render/world/distanceField.h"
#include "render/world/nodeBuilder.h"

namespace Lumora::Render {

namespace {

constexpr int kMaxDepth = 64; // of shapes within shapes

bool isOperator(NodeType type) {
    return type == NodeType::sdfUnion || type == NodeType::sdfSubtract ||
           (type >= NodeType::sdfOperator308 && type <= NodeType::sdfOffset);
}

struct Solid {
    Distance distance; // none: nothing there
    Bounds box;
};

// From the two distances of an axis and what surrounds it.
float joined(float across, float along) {
    return std::min(std::max(across, along), 0.F) + std::hypot(std::max(across, 0.F), std::max(along, 0.F));
}
float toBox(Vec3 p, Vec3 half) {
    const Vec3 d = each(p, [](float v) { return std::abs(v); }) - half;
    return std::min(std::max({d.x, d.y, d.z}), 0.F) + length(each(d, [](float v) { return std::max(v, 0.F); }));
}

// To a rectangle or a regular polygon with round corners, around the origin.
float toRectangle(float x, float z, float halfX, float halfZ, float corner) {
    const float a = std::abs(x) - halfX + corner, b = std::abs(z) - halfZ + corner;
    return joined(a, b) - corner;
}
float toPolygon(float x, float z, int sides, float inner, float corner) {
    const float side = 2 * kPi / float(sides), angle = std::remainder(std::atan2(z, x) - side / 2, side),
                away = std::hypot(x, z), out = away * std::cos(angle) - inner + corner,
                past = std::abs(away * std::sin(angle)) - (inner - corner) * std::tan(side / 2);
    return (out > 0 && past > 0 ? std::hypot(out, past) : out) - corner;
}

// How far up a shape is there, as a share of its height; 1 when nobody said.
float filled(SharedNode n) {
    const float percent = number(n, Pin::fill);
    return percent > 0 && percent < 100 ? percent / 100 : 1;
}

// The smaller one; where both are near, a round seam as wide as the radius.
float smoothMinimum(float a, float b, float radius) {
    const float near = radius > 0 ? std::max(0.F, radius - std::abs(a - b)) / radius : 0;
    return std::min(a, b) - near * near * radius / 4;
}

// Around the origin; y is the axis of what has one.
Solid wholePrimitive(SharedNode n) {
    const float corner = std::max(0.F, number(n, Pin::roundBase)), round = std::max(0.F, number(n, Pin::roundRadius)),
                height = std::abs(number(n, Pin::height)) / 2, radius = std::abs(number(n, Pin::radius)),
                r1 = std::abs(number(n, Pin::radius1)), r2 = std::abs(number(n, Pin::radius2));
    const Vec3 half{std::abs(number(n, Pin::width)) / 2, height, std::abs(number(n, Pin::depth)) / 2};
    const auto within = [](Distance distance, Vec3 size) { return Solid{std::move(distance), {-size, size}}; };
    switch (n.type) {
    // Shapes with a base are as high as it is drawn out; its corners and their upper and lower edges can be round.
    case NodeType::sdfBox: {
        const float edge = std::min({round, half.x, half.y, half.z}), base = std::min({corner, half.x, half.z});
        if (base <= edge) return within([=](Vec3 p) { return toBox(p, half - Vec3{edge}) - edge; }, half);
        return within(
            [=](Vec3 p) {
                return joined(toRectangle(p.x, p.z, half.x, half.z, base) + edge, std::abs(p.y) - half.y + edge) - edge;
            },
            half);
    }
    case NodeType::sdfTube: { // a box that is open along its axis
        const float wall = std::min(half.x, half.z) / 5, edge = std::min({round, wall / 2, half.y}),
                    base = std::min({corner, half.x, half.z}), inner = std::max(0.F, base - wall);
        return within(
            [=](Vec3 p) {
                const float ring = std::max(toRectangle(p.x, p.z, half.x, half.z, base),
                                            -toRectangle(p.x, p.z, half.x - wall, half.z - wall, inner));
                return joined(ring + edge, std::abs(p.y) - half.y + edge) - edge;
            },
            half);
    }
    case NodeType::sdfCapsule: { // between two balls, the first one above
        const float most = std::max(r1, r2), top = std::max(0.F, height - r1), bottom = std::min(0.F, r2 - height);
        return within(
            [=](Vec3 p) {
                const float t = top > bottom ? saturate((top - p.y) / (top - bottom)) : 0;
                return length(p - Vec3{0, lerp(top, bottom, t), 0}) - lerp(r1, r2, t);
            },
            {most, std::max(height, most), most});
    }
    case NodeType::sdfCylinder: {
        const float edge = std::min({round, radius, height});
        return within(
            [=](Vec3 p) { return joined(std::hypot(p.x, p.z) - radius + edge, std::abs(p.y) - height + edge) - edge; },
            {radius, height, radius});
    }
    case NodeType::sdfPrism: {
        const int sides = std::max(3, integer(n, Pin::sides));
        const float inner = radius * std::cos(kPi / float(sides)), edge = std::min({round, inner, height}),
                    base = std::min(corner, inner);
        return within(
            [=](Vec3 p) {
                return joined(toPolygon(p.x, p.z, sides, inner, base) + edge, std::abs(p.y) - height + edge) - edge;
            },
            {radius, height, radius});
    }
    case NodeType::sdfTorus:
        return within([=](Vec3 p) { return std::hypot(std::hypot(p.x, p.z) - r1, p.y) - r2; }, {r1 + r2, r2, r1 + r2});
    case NodeType::sdfSphere:
        return within([=](Vec3 p) { return length(p) - radius; }, Vec3{radius});
    default:
        return {};
    }
}

Solid primitive(const NodeState& n) {
    Solid whole = wholePrimitive(n);
    const float share = filled(n);
    if (!whole.distance || share == 1) return whole;
    const float top = lerp(whole.box.low.y, whole.box.high.y, share);
    whole.box.high.y = top;
    return {[distance = std::move(whole.distance), top](Vec3 p) { return std::max(distance(p), p.y - top); },
            whole.box};
}

Solid moved(Solid solid, const Affine& place) {
    const float size = std::cbrt(std::abs(place.determinant()));
    if (!solid.distance || !(size > 0)) return {};
    return {[distance = std::move(solid.distance), inverse = place.inverse(), size](Vec3 p) {
                return distance(inverse.point(p)) * size;
            },
            solid.box.transformed(place)};
}

Solid solidOf(TextureCompiler& textures, const NodeState* node, int depth);

Solid joinedParts(TextureCompiler& textures, const NodeState& n, int depth) {
    Solid a = solidOf(textures, n.input(Pin::operand1), depth + 1),
          b = solidOf(textures, n.input(Pin::operand2), depth + 1);
    const float radius = std::max(0.F, number(n, Pin::radius));
    const auto both = [&](auto join, const Bounds& box) {
        return Solid{[a = a.distance, b = b.distance, radius, join](Vec3 p) { return join(a(p), b(p), radius); }, box};
    };
    switch (n.type) {
    case NodeType::sdfSubtract:
    case NodeType::sdfClip:
        if (!a.distance || !b.distance) return a;
        return both([](float x, float y, float r) { return -smoothMinimum(-x, y, r); }, a.box);
    case NodeType::sdfIntersect:
        if (!a.distance || !b.distance) return {};
        return both([](float x, float y, float r) { return -smoothMinimum(-x, -y, r); }, a.box);
    case NodeType::sdfOffset:
        if (!a.distance) return {};
        return {[a = a.distance, radius](Vec3 p) { return a(p) - radius; },
                {a.box.low - Vec3{radius}, a.box.high + Vec3{radius}}};
    default: // united
        if (!a.distance || !b.distance) return a.distance ? a : b;
        a.box.add(b.box);
        return both(smoothMinimum, {a.box.low - Vec3{radius}, a.box.high + Vec3{radius}});
    }
}

// What leaves the bounds of an operator is cut off.
Solid combined(TextureCompiler& textures, const NodeState& n, int depth) {
    Solid all = joinedParts(textures, n, depth);
    const Vec3 half = each(triple(n, Pin::size), [](float v) { return std::abs(v) / 2; });
    if (!all.distance || !n.input(Pin::size) || half == Vec3{}) return all;
    for (int i = 0; i < 3; ++i) {
        all.box.low[i] = std::max(all.box.low[i], -half[i]);
        all.box.high[i] = std::min(all.box.high[i], half[i]);
    }
    return {[distance = std::move(all.distance), half](Vec3 p) { return std::max(distance(p), toBox(p, half)); },
            all.box};
}

Solid solidOf(TextureCompiler& textures, const NodeState* node, int depth) {
    if (!node || depth > kMaxDepth) return {};
    if (isOperator(node->type)) return combined(textures, *node, depth);
    switch (node->type) {
    case NodeType::oslGeometry: {
        const Vec3 half = each(triple(*node, Pin::size), [](float v) { return std::abs(v) / 2; });
        return {scriptDistance(textures, *node), {-half, half}};
    }
    case NodeType::placement: {
        const auto rows = array<float>(*node, Attribute::transforms);
        return moved(solidOf(textures, node->input(Pin::geometry), depth + 1),
                     rows.size() >= 12 ? Affine::fromRows(rows.data()) : Affine());
    }
    case NodeType::objectLayerMap:
        return solidOf(textures, node->input(Pin::geometry), depth + 1);
    default:
        return moved(primitive(*node), transformOf(node->input(Pin::transform)));
    }
}

} // namespace

bool isSolid(NodeType type) {
    return (type >= NodeType::sdfBox && type <= NodeType::sdfTube) || type == NodeType::oslGeometry || isOperator(type);
}

bool isPlain(const NodeState& n) {
    if (filled(n) < 1) return false;
    return n.type == NodeType::sdfSphere ||
           (n.type == NodeType::sdfBox && number(n, Pin::roundRadius) <= 0 && number(n, Pin::roundBase) <= 0);
}

NodeRef solidMesh(TextureCompiler& textures, const NodeState& node) {
    const Solid solid = solidOf(textures, &node, 0);
    NodeRef mesh;
    if (solid.distance) {
        Vec3 size;
        for (int i = 0; i < 3; ++i) size[i] = 2 * std::max(std::abs(solid.box.low[i]), std::abs(solid.box.high[i]));
        mesh = meshOf(solid.distance, size);
    }
    return mesh ? mesh : NodeRef(NodeBuilder(NodeType::mesh));
}

} // namespace Lumora::Render
