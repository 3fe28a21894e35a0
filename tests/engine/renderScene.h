// Small scenes made without a node store, and what their pictures show.
#pragma once

#include "platform/engine/render/rendering.h"
#include "platform/engine/render/world/nodeBuilder.h"

namespace Lumora::Render {

using Node = NodeBuilder;

inline NodeRef material(NodeType type, Vec3 diffuse) {
    return Node(type).set(Pin::diffuse, Node::color(diffuse));
}

// A rectangle around the origin that faces +z; texture coordinates run from its lower left corner.
inline NodeRef wall(float width, float height, NodeRef material, std::string name = "wall", float tiles = 1) {
    const float x = width / 2, y = height / 2;
    return Node(NodeType::mesh, std::move(name))
        .set(Attribute::points, attributeData<float>({-x, -y, 0, x, -y, 0, x, y, 0, -x, y, 0}, 3))
        .set(Attribute::verticesPerPolygon, attributeData<std::int32_t>({4}))
        .set(Attribute::pointIndices, attributeData<std::int32_t>({0, 1, 2, 3}))
        .set(Attribute::uvws, attributeData<float>({0, 0, 0, tiles, 0, 0, tiles, tiles, 0, 0, tiles, 0}, 3))
        .set(Attribute::uvwIndices, attributeData<std::int32_t>({3, 2, 1, 0}))
        .add(std::move(material));
}

// Placed by matrices of three rows with four numbers.
inline NodeRef placed(NodeRef geometry, std::vector<float> matrices, std::vector<float> times = {}) {
    return Node(NodeType::placement)
        .set(Pin::geometry, std::move(geometry))
        .set(Attribute::transforms, attributeData(std::move(matrices), 12, std::move(times)));
}
inline std::vector<float> at(Vec3 p, float size = 1) {
    return {size, 0, 0, p.x, 0, size, 0, p.y, 0, 0, size, p.z};
}

inline NodeRef glowing(float power, Vec3 color = Vec3{1}) {
    return Node(NodeType::diffuseMaterial)
        .set(Pin::diffuse, Node::color(Vec3{0}))
        .set(Pin::emission, Node(NodeType::textureEmission)
                                .set(Pin::power, power)
                                .set(Pin::emissionTexture, Node::color(color))
                                .set(Pin::surfaceBrightness, 1.F));
}
inline NodeRef ball(float radius, NodeRef material) {
    return Node(NodeType::sphereLight, "ball").set(Pin::radius, radius).set(Pin::material, std::move(material));
}

// One cell of a grid, from 0 to 1 along each axis.
inline Node cell(NodeRef medium) {
    return Node(NodeType::volume)
        .set(Attribute::gridValues, attributeData<float>({1}))
        .set(Attribute::gridResolution, attributeData<float>({1, 1, 1}, 3))
        .set(Pin::medium, std::move(medium));
}

// A mesh with so many faces around, half as many from pole to pole, and smooth normals.
inline NodeRef facetedBall(int around, NodeRef material) {
    const int up = around / 2;
    std::vector<float> points;
    std::vector<std::int32_t> corners, normals, sizes;
    for (int j = 0; j <= up; ++j)
        for (int i = 0; i < around; ++i) {
            const float a = 2 * kPi * float(i) / float(around), b = kPi * (float(j) / float(up) - 0.5F);
            points.insert(points.end(), {std::cos(a) * std::cos(b), std::sin(b), -std::sin(a) * std::cos(b)});
            if (j == up) continue;
            const int low = j * around, next = (i + 1) % around,
                      quad[] = {low + i, low + next, low + around + next, low + around + i};
            corners.insert(corners.end(), std::begin(quad), std::end(quad));
            normals.insert(normals.end(), std::rbegin(quad), std::rend(quad));
            sizes.push_back(4);
        }
    return Node(NodeType::mesh)
        .set(Attribute::points, attributeData(points, 3))
        .set(Attribute::normals, attributeData(points, 3))
        .set(Attribute::pointIndices, attributeData(corners))
        .set(Attribute::normalIndices, attributeData(normals))
        .set(Attribute::verticesPerPolygon, attributeData(sizes))
        .add(std::move(material));
}

// A render target with a camera at `eye` that looks at `look`.
struct Scene {
    Vec3 eye{0, 0, 5}, look{0, 0, 0};
    int width = 16, height = 16, samples = 64;
    float fieldOfView = 30;
    Vec3 surroundings{0};
    Rendering::Options options;
    std::vector<NodeRef> objects;
    std::vector<std::pair<Pin, NodeRef>> more; // on the render target, in place of what this puts there
    Node kernel{NodeType::pathTracingKernel}, camera{NodeType::thinLensCamera}, passes{NodeType::renderPasses},
        imager{NodeType::cameraImager};

    NodeRef target() {
        Node group(NodeType::geometryGroup);
        for (const NodeRef& object : objects) group.add(object);
        camera.set(Pin::position, eye).set(Pin::target, look).set(Pin::fieldOfView, fieldOfView);
        kernel.set(Pin::maxSamples, float(samples)).set(Pin::filterSize, 1.F);
        Node target(NodeType::renderTarget);
        target.identity(this)
            .set(Pin::mainGeometry, group)
            .set(Pin::environment, Node(NodeType::textureEnvironment).set(Pin::texture, Node::color(surroundings)))
            .set(Pin::camera, camera)
            .set(Pin::kernel, kernel)
            .set(Pin::renderPasses, passes)
            .set(Pin::imager, imager)
            .set(Pin::filmSettings,
                 Node(NodeType::filmSettings).set(Pin::resolution, Vec3{float(width), float(height), 0}));
        for (const auto& [pin, node] : more) target.set(pin, node);
        return target;
    }

    std::shared_ptr<Rendering> render() {
        Workers workers(2);
        const auto never = [] { return false; };
        const auto rendering = Rendering::begin(builder, target(), options, nullptr, never);
        while (!rendering->finished()) rendering->step(workers, never);
        rendering->refine(workers, 0);
        return rendering;
    }
    PictureRef picture(int pass = renderPass::beauty) { return render()->picture(pass, Encoding::linear); }

    WorldBuilder builder;
};

inline Vec3 pixel(const Picture& p, int x, int y) {
    const float* v = &p.pixels[4 * (std::size_t(y) * p.width + x)];
    return {v[0], v[1], v[2]};
}
inline Vec3 mean(const Picture& p) {
    Vec3 sum;
    for (int y = 0; y < p.height; ++y)
        for (int x = 0; x < p.width; ++x) sum += pixel(p, x, y);
    return sum / float(p.width * p.height);
}
// The middle of all light in the picture, in pixels from the upper left corner.
inline Vec2 center(const Picture& p) {
    Vec2 sum;
    float weight = 0;
    for (int y = 0; y < p.height; ++y)
        for (int x = 0; x < p.width; ++x) {
            const float l = luminance(pixel(p, x, y));
            sum = {sum.x + l * (float(x) + 0.5F), sum.y + l * (float(y) + 0.5F)};
            weight += l;
        }
    return {sum.x / weight, sum.y / weight};
}

} // namespace Lumora::Render
