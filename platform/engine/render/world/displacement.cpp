#include "render/world/displacement.h"

#include "render/world/nodeBuilder.h"

#include <map>
#include <tuple>

namespace Lumora::Render {

namespace {

using Height = std::function<float(const Point&)>;
constexpr std::size_t kMostTriangles = 1 << 20;

Height heightOf(TextureCompiler& textures, const NodeState* node) {
    if (!node) return {};
    if (node->type == NodeType::displacementMixer) {
        std::vector<std::pair<Height, float>> parts;
        for (std::size_t i = node->staticInputs(); i + 1 < node->inputs.size(); i += 2)
            if (Height part = heightOf(textures, node->inputAt(i)))
                parts.emplace_back(std::move(part), number(valueOn(*node, i + 1)));
        return [parts](const Point& p) {
            float sum = 0;
            for (const auto& [height, weight] : parts) sum += height(p) * weight;
            return sum;
        };
    }
    return [map = textures.on(*node, Pin::texture), amount = number(*node, Pin::amount),
            middle = number(*node, Pin::midLevel)](const Point& p) { return (luminance(map(p)) - middle) * amount; };
}

const NodeState* displacementOf(const NodeState* material) {
    return material ? material->input(Pin::displacement) : nullptr;
}

} // namespace

bool isDisplaced(const NodeState& mesh) {
    for (std::size_t i = mesh.staticInputs(); mesh.type == NodeType::mesh && i < mesh.inputs.size(); ++i)
        if (displacementOf(mesh.inputAt(i))) return true;
    return false;
}

NodeRef displacedMesh(TextureCompiler& textures, const NodeState& mesh) {
    const auto shape = Shape::mesh(mesh, {});
    std::vector<Height> heights; // by slot
    for (std::size_t i = mesh.staticInputs(); i < mesh.inputs.size(); ++i)
        heights.push_back(heightOf(textures, displacementOf(mesh.inputAt(i))));

    // Corners at the same place go the same way, so that edges stay closed.
    const auto key = [](Vec3 p) { return std::tuple(p.x, p.y, p.z); };
    std::map<std::tuple<float, float, float>, Vec3> ways;
    const auto count = std::uint32_t(shape->triangleCount());
    Vec3 corner[3];
    for (std::uint32_t t = 0; t < count; ++t) {
        shape->triangleCorners(t, corner);
        for (int i = 0; i < 3; ++i) {
            Point p;
            shape->complete(shape->hitOn(t, i == 1 ? 1 : 0, i == 2 ? 1 : 0), false, p);
            ways[key(corner[i])] += p.smoothNormal;
        }
    }
    const int steps = std::clamp(int(std::sqrt(float(kMostTriangles) / float(std::max(1U, count)))), 1, 256);
    std::vector<float> points, normals, uvws;
    std::vector<std::int32_t> indices, reversed, slots;
    for (std::uint32_t t = 0; t < count; ++t) {
        shape->triangleCorners(t, corner);
        const Vec3 way[] = {ways[key(corner[0])], ways[key(corner[1])], ways[key(corner[2])]};
        int slot = 0;
        Point p;
        const auto moved = [&](float u, float v) {
            p = {};
            p.object = p.position = corner[0] * (1 - u - v) + corner[1] * u + corner[2] * v;
            slot = std::clamp(shape->complete(shape->hitOn(t, u, v), true, p), 0, int(heights.size()) - 1);
            const Vec3 to = normalize(way[0] * (1 - u - v) + way[1] * u + way[2] * v);
            return heights[std::size_t(slot)] ? p.object + to * heights[std::size_t(slot)](p) : p.object;
        };
        const auto first = std::int32_t(points.size() / 3);
        for (int j = 0; j <= steps; ++j)
            for (int i = 0; i + j <= steps; ++i) {
                const float u = float(i) / float(steps), v = float(j) / float(steps), step = 0.25F / float(steps);
                const Vec3 beside = moved(u + step, v), above = moved(u, v + step), here = moved(u, v);
                // Turned from the smooth normal as the surface is from its triangle.
                const Vec3 normal =
                    normalize(p.smoothNormal + normalize(cross(beside - here, above - here)) - p.geometricNormal);
                points.insert(points.end(), {here.x, here.y, here.z});
                normals.insert(normals.end(), {normal.x, normal.y, normal.z});
                uvws.insert(uvws.end(), {p.uvw.x, p.uvw.y, p.uvw.z});
            }
        const auto at = [&](int i, int j) { return first + j * (steps + 1) - j * (j - 1) / 2 + i; };
        const auto add = [&](std::int32_t a, std::int32_t b, std::int32_t c) {
            indices.insert(indices.end(), {a, b, c});
            reversed.insert(reversed.end(), {c, b, a});
            slots.push_back(slot);
        };
        for (int j = 0; j < steps; ++j)
            for (int i = 0; i + j < steps; ++i) {
                add(at(i, j), at(i + 1, j), at(i, j + 1));
                if (i + j + 1 < steps) add(at(i + 1, j), at(i + 1, j + 1), at(i, j + 1));
            }
    }
    return NodeBuilder(NodeType::mesh)
        .set(Attribute::points, attributeData(std::move(points), 3))
        .set(Attribute::normals, attributeData(std::move(normals), 3))
        .set(Attribute::uvws, attributeData(std::move(uvws), 3))
        .set(Attribute::verticesPerPolygon, attributeData(std::vector<std::int32_t>(slots.size(), 3)))
        .set(Attribute::materialIndices, attributeData(std::move(slots)))
        .set(Attribute::pointIndices, attributeData(std::move(indices)))
        .set(Attribute::normalIndices, attributeData(reversed))
        .set(Attribute::uvwIndices, attributeData(reversed));
}

} // namespace Lumora::Render
