// What a surface is and where: its place, normal, side, attributes and instance.
#include "render/colorMath.h"
#include "render/shading/textures/drawing.h"
#include "render/world/shape.h"

namespace Lumora::Render {

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

enum Coordinates { world, camera, object, tangent };
Vec3 inCoordinates(int system, Vec3 v, const Point& p) {
    switch (system) {
    case camera:
        return Frame(-p.direction).toLocal(v);
    case object:
        return p.toObject.vector(v);
    case tangent:
        return Frame(p.normal, p.tangentU).toLocal(v);
    default:
        return v;
    }
}

// Lengths as they are, or as shares of a range.
std::function<Vec3(float)> measuredBy(Node node) {
    const Vec3 range = triple(node, Pin::normalizationRange);
    if (!flag(node, Pin::normalize)) return [](float v) { return Vec3{v}; };
    return [low = range.x, width = range.y - range.x](float v) { return Vec3{saturate((v - low) / width)}; };
}

Texture relativeDistance(Compiler&, Node node) {
    const Affine place = transformOf(node.input(Pin::transform)), toPlace = place.inverse();
    return Texture::Function([=, measured = measuredBy(node), mode = std::clamp(integer(node, Pin::distanceMode), 0, 3),
                              full = flag(node, Pin::useFullTransform)](const Point& p) {
        const Vec3 way = full ? toPlace.point(p.position) : p.position - place.offset;
        return measured(mode == 0 ? length(way) : way[mode - 1]);
    });
}

Texture falloff(Compiler&, Node node) {
    enum { eyeRay, vector90, vector180 };
    const int mode = integer(node, Pin::mode);
    const float low = number(node, Pin::normal), high = number(node, Pin::falloffMaximum),
                skew = number(node, Pin::skewFactor);
    const Vec3 axis = normalize(triple(node, Pin::falloffVector));
    return Texture::Function([=](const Point& p) {
        const float c = dot(p.normal, mode == eyeRay ? -p.direction : axis);
        const float t = mode == vector180 ? (1 - c) / 2 : 1 - saturate(std::abs(c));
        return Vec3{lerp(low, high, std::pow(t, std::max(0.01F, skew)))};
    });
}

Texture attribute(Compiler&, Node node) {
    const NodeState* name = node.input(Pin::attributeName);
    const std::size_t hash = std::hash<std::string_view>{}(name ? text(*name, Attribute::value) : std::string_view{});
    return Texture::Function([=](const Point& p) { return p.shape ? p.shape->attribute(hash, p) : Vec3{}; });
}

Texture spotDistribution(Compiler&, Node node) {
    const float outer = std::cos(number(node, Pin::outerAngle) * kPi / 360);
    const float inner = std::cos(number(node, Pin::outerAngle) * number(node, Pin::innerAngleRatio) * kPi / 360);
    constexpr int kObjectSpace = 3;
    const bool turns = integer(node, Pin::orientation) == kObjectSpace; // with the lamp
    return Texture::Function([=, target = triple(node, Pin::target)](const Point& p) {
        const Vec3 axis = normalize(turns ? p.toObject.inverse().vector(target) : target);
        return Vec3{smoothStep(outer, std::max(inner, outer + 1e-4F), dot(-p.direction, axis))};
    });
}

// Directions as colours, when that is asked for.
Vec3 shownAs(bool color, Vec3 direction) {
    return color ? direction * 0.5F + Vec3{0.5F} : direction;
}

Texture normal(Compiler&, Node node) {
    enum { geometric, smooth };
    return Texture::Function([system = integer(node, Pin::coordinateSystem), type = integer(node, Pin::normalType),
                              color = flag(node, Pin::normalize)](const Point& p) {
        const Vec3 normal = type == geometric ? p.geometricNormal : type == smooth ? p.smoothNormal : p.normal;
        return shownAs(color, inCoordinates(system, normal, p));
    });
}

Texture rayDirection(Compiler&, Node node) {
    return Texture::Function([system = integer(node, Pin::coordinateSystem), color = flag(node, Pin::normalize),
                              fromEye = flag(node, Pin::viewDirection)](const Point& p) {
        return shownAs(color, inCoordinates(system, fromEye ? p.direction : -p.direction, p));
    });
}

Texture position(Compiler&, Node node) {
    return Texture::Function([system = integer(node, Pin::coordinateSystem)](const Point& p) {
        return system == camera    ? p.direction * p.distance // from the eye
               : system == object  ? p.object
               : system == tangent ? inCoordinates(tangent, p.position, p)
                                   : p.position;
    });
}

// ---- instances

Texture instanceRange(Compiler&, Node node) {
    return Texture::Function(
        [count = float(std::max(1, integer(node, Pin::maximum))), invert = flag(node, Pin::invert)](const Point& p) {
            const float t = saturate(float(p.instanceId) / count);
            return Vec3{invert ? 1 - t : t};
        });
}

Texture instanceHighlight(Compiler& c, Node node) {
    return Texture::Function(
        [on = c.on(node, Pin::operand1), off = c.on(node, Pin::operand2), id = integer(node, Pin::instanceId),
         swap = flag(node, Pin::swapColors)](const Point& p) { return ((p.instanceId == id) != swap ? on : off)(p); });
}

// A texture that reads one thing of the point.
template <class F>
Texture of(F value) {
    return Texture::Function([value](const Point& p) { return Vec3{value(p)}; });
}

constexpr Drawing kDrawings[] = {
    {NodeType::falloffMap, falloff},
    {NodeType::polygonSide,
     [](Compiler&, Node n) {
         return of([i = flag(n, Pin::invert)](const Point& p) { return p.backSide != i ? 0.F : 1.F; });
     }},
    {NodeType::wCoordinate, [](Compiler&, Node) { return of([](const Point& p) { return p.uvw.z; }); }},
    {NodeType::uvCoordinate,
     [](Compiler& c, Node n) {
         return of([uvw = c.projectionOf(n), most = std::max(1e-5F, number(n, Pin::uvMax))](const Point& p) {
             return uvw(p) / most;
         });
     }},
    {NodeType::normal, normal},
    {NodeType::rayDirection, rayDirection},
    {NodeType::position, position},
    {NodeType::surfaceTangentDpdu, [](Compiler&, Node) { return of([](const Point& p) { return p.tangentU; }); }},
    {NodeType::surfaceTangentDpdv, [](Compiler&, Node) { return of([](const Point& p) { return p.tangentV; }); }},
    {NodeType::samplePosition,
     [](Compiler&, Node) { return of([](const Point& p) {
                               return Vec3{p.screen.x, p.screen.y, 0};
                           }); }},
    {NodeType::zDepth,
     [](Compiler&, Node n) { return of([measured = measuredBy(n)](const Point& p) { return measured(p.distance); }); }},
    {NodeType::relativeDistance, relativeDistance},
    {NodeType::objectLayerColor, [](Compiler&, Node) { return of([](const Point& p) { return p.layerColor; }); }},
    {NodeType::colorAttribute, attribute},
    {NodeType::floatAttribute, attribute},
    {NodeType::spotlightDistribution, spotDistribution},
    {NodeType::randomColor,
     [](Compiler&, Node n) {
         return of([seed = std::uint32_t(integer(n, Pin::seed))](const Point& p) {
             return randomColor(mixBits(seed, std::uint32_t(p.instanceId)));
         });
     }},
    {NodeType::instanceRange, instanceRange},
    {NodeType::instanceHighlight, instanceHighlight},
};

} // namespace

constinit const std::span<const Drawing> drawings::surface = kDrawings;

} // namespace Lumora::Render
