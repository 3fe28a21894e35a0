#include "render/shading/script.h"
#include "render/world/shape.h"

namespace Lumora::Render {

namespace {

enum class Space { world = 1, object = 3 };

Affine rotationAbout(int axis, float degrees) {
    const float a = degrees * kPi / 180, c = std::cos(a), s = std::sin(a);
    switch (axis) {
    case 0:
        return {{1, 0, 0}, {0, c, s}, {0, -s, c}, {}};
    case 1:
        return {{c, 0, -s}, {0, 1, 0}, {s, 0, c}, {}};
    default:
        return {{c, s, 0}, {-s, c, 0}, {0, 0, 1}, {}};
    }
}

// The axis that turns first comes first.
Affine rotation(Vec3 degrees, int order) {
    constexpr int kOrders[6][3] = {{0, 1, 2}, {0, 2, 1}, {1, 0, 2}, {1, 2, 0}, {2, 0, 1}, {2, 1, 0}};
    const auto& axes = kOrders[order >= 0 && order < 6 ? order : 0];
    return rotationAbout(axes[2], degrees[axes[2]]) * rotationAbout(axes[1], degrees[axes[1]]) *
           rotationAbout(axes[0], degrees[axes[0]]);
}

Affine compose(Vec3 translation, const Affine& rotation, Vec3 scale) {
    Affine m{rotation.x * scale.x, rotation.y * scale.y, rotation.z * scale.z, translation};
    return m;
}

// Turns and scales about the middle of the unit square.
Vec3 transformedUv(const Affine& inverse, Vec3 uvw) {
    constexpr Vec3 kMiddle{0.5F, 0.5F, 0};
    return inverse.point(uvw - kMiddle) + kMiddle;
}

Vec3 unitUv(float x, float y, float z = 0) {
    return {x / 2 + 0.5F, y / 2 + 0.5F, z};
}
float turn(float y, float x) {
    return std::atan2(y, x) / (2 * kPi) + 0.5F;
}

Vec3 boxUv(Vec3 p, Vec3 n) {
    const Vec3 a = each(n, [](float v) { return std::abs(v); });
    if (a.x >= a.y && a.x >= a.z) return unitUv(std::copysign(1.F, n.x) * -p.z, p.y);
    if (a.y >= a.z) return unitUv(p.x, std::copysign(1.F, n.y) * -p.z);
    return unitUv(std::copysign(1.F, n.z) * p.x, p.y);
}

// A projection that maps the point in the space of its own transform; `map` also gets the normal there.
template <class Map>
Projection spatial(const NodeState& node, Map map) {
    const Affine matrix = transformOf(node.input(Pin::transform)), inverse = matrix.inverse();
    const bool object = integer(node, Pin::coordinateSpace) != int(Space::world);
    return [=](const Point& p) {
        const Vec3 normal = object ? p.toObject.vector(p.geometricNormal) : p.geometricNormal;
        return map(inverse.point(object ? p.object : p.position), inverse.vector(normal));
    };
}

Projection meshUv(SharedNode node) {
    const bool clones = integer(node, Pin::uvSet) > 1;
    const Affine inverse = transformOf(node.input(Pin::transform)).inverse();
    return [=](const Point& p) { return transformedUv(inverse, clones ? p.cloneUv : p.uvw); };
}

// Coordinates that come from elsewhere, moved by the node's transform.
template <class F>
Projection placed(const NodeState& node, F uvw) {
    return [uvw, inverse = transformOf(node.input(Pin::transform)).inverse()](const Point& p) {
        return transformedUv(inverse, uvw(p));
    };
}

// Three textures say where between the ends of its range each part of the transform lies. A range without width is a
// start that they are added to.
Projection distorted(TextureCompiler& compiler, const NodeState& node) {
    struct Range {
        Texture share;
        Vec3 ends;
        float operator()(const Point& p) const {
            const float v = share(p).x;
            return ends.x == ends.y ? ends.x + v : lerp(ends.x, ends.y, v);
        }
    };
    const auto range = [&](Pin share, Pin ends) { return Range{compiler.on(node, share), triple(node, ends)}; };
    return
        [uv = meshUv(node), turn = range(Pin::rotation, Pin::rotationRange), size = range(Pin::scale, Pin::scaleRange),
         way = range(Pin::translation, Pin::translationRange)](const Point& p) {
            const float offset = way(p);
            const Affine m = compose({offset, offset, 0}, rotationAbout(2, turn(p)), Vec3{size(p)});
            return transformedUv(m.inverse(), uv(p));
        };
}

Projection compileProjection(TextureCompiler& compiler, const NodeState& node) {
    switch (node.type) {
    case NodeType::boxProjection:
    case NodeType::triplanarProjection:
        return spatial(node, boxUv);
    case NodeType::cylindricalProjection:
        return spatial(node, [](Vec3 p, Vec3) { return Vec3{turn(p.z, -p.x), p.y / 2 + 0.5F, 0}; });
    case NodeType::sphericalProjection:
        // The third one tells the distance: turned to the front, it makes rings around the middle.
        return spatial(node, [](Vec3 p, Vec3) {
            const float height = std::asin(std::clamp(normalize(p).y, -1.F, 1.F)) / kPi + 0.5F;
            return Vec3{turn(p.z, -p.x), height, 0.5F - length(p)};
        });
    case NodeType::perspectiveProjection:
        return spatial(node, [](Vec3 p, Vec3) {
            const float depth = std::abs(p.z) > 1e-6F ? std::abs(p.z) : 1e-6F;
            return Vec3{p.x / depth + 0.5F, p.y / depth + 0.5F, 0};
        });
    case NodeType::xyzToUvwProjection:
        return spatial(node, [](Vec3 p, Vec3) { return unitUv(p.x, p.y, p.z); });
    case NodeType::instancePositionProjection:
        return [inverse = transformOf(node.input(Pin::transform)).inverse()](const Point& p) {
            return inverse.point(p.instancePosition);
        };
    case NodeType::samplePositionToUvProjection:
        return placed(node, [](const Point& p) { return Vec3{p.screen.x, p.screen.y, 0}; });
    case NodeType::matcapProjection:
        return placed(node, [](const Point& p) {
            const Frame view(-p.direction, cross(Vec3{0, 1, 0}, -p.direction));
            const Vec3 n = view.toLocal(p.normal);
            return unitUv(n.x, n.y);
        });
    case NodeType::colorToUvwProjection:
        return placed(node, [t = compiler.on(node, Pin::texture)](const Point& p) { return t(p); });
    case NodeType::oslProjection:
    case NodeType::oslDelayedUvProjection:
        // The script sees the point in the space of the projection.
        return [script = scriptProjection(compiler, node),
                place = spatial(node, [](Vec3 p, Vec3) { return p; })](const Point& p) {
            Point moved = p;
            moved.position = place(p);
            return script(moved);
        };
    case NodeType::distortedMeshUvProjection:
        return distorted(compiler, node);
    default:
        return meshUv(node);
    }
}

} // namespace

Affine transformOf(const NodeState* node) {
    if (!node) return {};
    if (node->type == NodeType::transformValue) {
        Vec3 scale = triple(*node, Attribute::scale);
        if (scale.z == 0) scale.z = 1; // it may be given for the plane alone
        return compose(triple(*node, Attribute::translation),
                       rotation(triple(*node, Attribute::rotation), integer(*node, Attribute::rotationOrder)), scale);
    }
    const SharedNode any = *node;
    Vec3 degrees = triple(any, Pin::rotation), scale = triple(any, Pin::scale);
    if (node->type == NodeType::transform2d) {
        degrees = {0, 0, degrees.x};
        scale.z = 1;
    }
    return compose(triple(any, Pin::translation), rotation(degrees, integer(any, Pin::rotationOrder)), scale);
}

Affine TextureCompiler::placeOf(const NodeState* transform) const {
    Affine place = transformOf(transform);
    if (turnsScene) place.offset.x *= -1;
    return place;
}

Projection TextureCompiler::projection(const NodeState& node) {
    return compileProjection(*this, node);
}

Projection TextureCompiler::projectionOf(SharedNode node) {
    const NodeState* projection = node.input(Pin::projection);
    const Projection base =
        projection ? compileProjection(*this, *projection) : Projection([](const Point& p) { return p.uvw; });
    const NodeState* transform = node.input(Pin::transform);
    if (!transform) return base;
    return [base, inverse = placeOf(transform).inverse()](const Point& p) { return transformedUv(inverse, base(p)); };
}

} // namespace Lumora::Render
