#include "render/rendering.h"
#include "render/world/nodeBuilder.h"

namespace Lumora::Render {

namespace {

using Node = NodeBuilder;

NodeRef at(NodeRef geometry, const Affine& m) {
    std::vector<float> rows;
    for (int row = 0; row < 3; ++row) rows.insert(rows.end(), {m.x[row], m.y[row], m.z[row], m.offset[row]});
    return Node(NodeType::placement)
        .set(Pin::geometry, std::move(geometry))
        .set(Attribute::transforms, attributeData(std::move(rows), 12));
}

NodeRef glow(Vec3 color) {
    return Node(NodeType::diffuseMaterial)
        .set(Pin::diffuse, Node::color(Vec3{0}))
        .set(Pin::emission, Node(NodeType::textureEmission)
                                .set(Pin::power, 1.F)
                                .set(Pin::surfaceBrightness, 1.F)
                                .set(Pin::emissionTexture, Node::color(color)));
}

NodeRef quad(float width, float height, NodeRef material) {
    return Node(NodeType::quadLight).set(Pin::size, Vec3{width, height, 0}).set(Pin::material, std::move(material));
}

// A lamp that looks at the middle.
NodeRef lamp(Vec3 from, float size, Vec3 color) {
    const Frame f(normalize(-from));
    return at(quad(size, size, glow(color)), {f.x, f.y, f.z, from});
}

// A ball on a chequered ground, lit as in a studio.
void studio(Node& target, const NodeRef& material, float size) {
    const auto checks = Node(NodeType::checksMixTexture)
                            .set(Pin::transform, Node(NodeType::scaleTransform).set(Pin::scale, Vec3{0.04F, 0.04F, 1}));
    const auto ground = Node(NodeType::mixTexture)
                            .set(Pin::amount, checks)
                            .set(Pin::texture1, Node::color(Vec3{0.18F}))
                            .set(Pin::texture2, Node::color(Vec3{0.36F}));
    const float r = size / 2;
    const Affine floor{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {0, -r, 0}};
    target
        .set(Pin::mainGeometry,
             Node(NodeType::geometryGroup)
                 .add(Node(NodeType::sphereLight).set(Pin::radius, r).set(Pin::material, material))
                 .add(at(quad(30 * r, 30 * r, Node(NodeType::diffuseMaterial).set(Pin::diffuse, ground)), floor))
                 .add(lamp(Vec3{-3, 4, 3} * r, 2.5F * r, Vec3{9}))
                 .add(lamp(Vec3{4, 2, 1.5F} * r, 2 * r, Vec3{2, 2.2F, 2.6F})))
        .set(Pin::environment, Node(NodeType::textureEnvironment).set(Pin::texture, Node::color(Vec3{0.25F})))
        .set(Pin::camera, Node(NodeType::thinLensCamera)
                              .set(Pin::position, Vec3{0, 1.2F, 6} * r)
                              .set(Pin::target, Vec3{0, -0.05F * r, 0})
                              .set(Pin::fieldOfView, 22.F));
}

// On a plane that the texture coordinates span once.
Point onPlane(float x, float y, int width, int height, float size) {
    Point p;
    p.screen = {x / float(width), 1 - y / float(height)};
    p.film = {float(width), float(height)};
    p.uvw = {p.screen.x, p.screen.y, 0};
    p.object = p.position = (p.uvw - Vec3{0.5F, 0.5F, 0}) * size;
    return p;
}

// A texture's colors as they are, each pixel from up to 4 x 4 points.
void canvas(const NodeState& node, int width, int height, int samples, float size, float* pixels) {
    const int steps = std::clamp(int(std::sqrt(float(samples))), 1, 4);
    ImageCache images;
    TextureCompiler textures(images);
    const Texture texture = textures.compile(node);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x, pixels += 4) {
            Vec3 sum;
            for (int i = 0; i < steps * steps; ++i) {
                const float right = (float(i % steps) + 0.5F) / float(steps),
                            down = (float(i / steps) + 0.5F) / float(steps);
                sum += texture(onPlane(float(x) + right, float(y) + down, width, height, size)) / float(steps * steps);
            }
            for (int c = 0; c < 3; ++c) pixels[c] = sum[c];
            pixels[3] = 1;
        }
}

// A material's color without light, spread over the picture.
void swatch(const NodeState& node, int width, int height, bool withAlpha, float* pixels) {
    constexpr int kSamples = 16; // of mixed materials
    ImageCache images;
    TextureCompiler textures(images);
    const auto material = compileMaterial(textures, &node);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x, pixels += 4) {
            const Point p = onPlane(float(x) + 0.5F, float(y) + 0.5F, width, height, 2);
            Vec3 sum;
            float opacity = 0;
            for (int i = 0; i < kSamples; ++i) {
                const Material& part = material->at(p, (float(i) + 0.5F) / kSamples);
                sum += part.mainColor(p) / kSamples;
                opacity += saturate(luminance(part.opacity(p))) / kSamples;
            }
            for (int c = 0; c < 3; ++c) pixels[c] = sum[c];
            pixels[3] = withAlpha ? opacity : 1;
        }
}

const NodeState* behindLinks(const NodeState* node) {
    while (node && isLinkNode(node->type)) node = node->inputAt(0);
    return node;
}

// Light falls on it as on a body in a small studio.
void render(const NodeRef& node, int width, int height, int samples, float extent, float* pixels) {
    static std::mutex oneAtATime;
    const std::lock_guard lock(oneAtATime);
    Node target(NodeType::renderTarget);
    studio(target, node, extent);
    target
        .set(Pin::kernel, Node(NodeType::pathTracingKernel)
                              .set(Pin::maxSamples, float(std::clamp(samples, 1, 4096)))
                              .set(Pin::diffuseDepth, 4.F)
                              .set(Pin::glossyDepth, 8.F))
        .set(Pin::filmSettings,
             Node(NodeType::filmSettings).set(Pin::resolution, Vec3{float(width), float(height), 0}));
    const auto never = [] { return false; };
    WorldBuilder builder;
    Workers workers(std::max(1U, std::thread::hardware_concurrency() / 2)); // the rest is for the main render
    const auto rendering = Rendering::begin(builder, target, {}, nullptr, never);
    while (!rendering->finished()) rendering->step(workers, never);
    const PictureRef picture = rendering->picture(renderPass::beauty, Encoding::mapped);
    std::copy_n(picture->pixels.begin(), std::size_t(width) * height * 4, pixels);
}

} // namespace

bool renderPreview(const NodeRef& node, int width, int height, int samples, float size, int type, float* pixels) {
    if (!pixels || width <= 0 || height <= 0) return false;
    const std::size_t count = std::size_t(width) * height * 4;
    std::fill_n(pixels, count, 0.5F);
    if (!node) return false;
    const bool texture = type == previewType::texture;
    constexpr int kWithAlpha = 3;
    const float extent = std::isfinite(size) && size > 0 ? size : 1;
    const NodeState* shown = behindLinks(node.get());
    try {
        if (shown && isMaterial(shown->type) && (texture || type == kWithAlpha))
            swatch(*shown, width, height, type == kWithAlpha, pixels);
        else if (shown && texture)
            canvas(*shown, width, height, samples, extent, pixels);
        else
            render(node, width, height, samples, extent, pixels);
        return true;
    } catch (const std::exception&) {
        std::fill_n(pixels, count, 0.5F);
        return false;
    }
}

} // namespace Lumora::Render
