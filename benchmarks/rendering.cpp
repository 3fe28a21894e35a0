// The engine by itself: how well it uses the cores, and how soon it follows an edit.
#include "platform/engine/render/rendering.h"
#include "benchmarks/figures.h"
#include "platform/engine/osl/compiler.h"
#include "platform/engine/render/world/nodeBuilder.h"

using namespace Lumora;
using namespace Lumora::Render;

namespace {

// Balls of all kinds on a floor under a lamp: paths of many lengths.
NodeRef scene() {
    using Node = NodeBuilder;
    const auto ball = [](NodeType type, Vec3 at) {
        return Node(NodeType::placement)
            .set(Pin::geometry,
                 Node(NodeType::sphereLight)
                     .set(Pin::material, Node(type).set(Pin::transmission, 1.F).set(Pin::roughness, 0.2F)))
            .set(Attribute::transforms, attributeData<float>({1, 0, 0, at.x, 0, 1, 0, at.y, 0, 0, 1, at.z}, 12));
    };
    const auto lamp = Node(NodeType::omniLight).set(Pin::power, 30.F);
    return Node(NodeType::renderTarget)
        .set(Pin::mainGeometry,
             Node(NodeType::geometryGroup)
                 .add(Node(NodeType::floorPlane).set(Pin::material, nullptr))
                 .add(ball(NodeType::diffuseMaterial, {-2.5F, 1, 0}))
                 .add(ball(NodeType::glossyMaterial, {0, 1, 0}))
                 .add(ball(NodeType::specularMaterial, {2.5F, 1, 0}))
                 .add(Node(NodeType::placement)
                          .set(Pin::geometry, lamp)
                          .set(Attribute::transforms, attributeData<float>({1, 0, 0, 0, 0, 1, 0, 5, 0, 0, 1, 3}, 12))))
        .set(Pin::environment, Node(NodeType::textureEnvironment).set(Pin::texture, Node::color(Vec3{0.3F})))
        .set(Pin::camera, Node(NodeType::thinLensCamera)
                              .set(Pin::position, Vec3{0, 2, 9})
                              .set(Pin::target, Vec3{0, 1, 0})
                              .set(Pin::fieldOfView, 45.F))
        .set(Pin::kernel, Node(NodeType::pathTracingKernel).set(Pin::maxSamples, 1e9F))
        .set(Pin::filmSettings, Node(NodeType::filmSettings).set(Pin::resolution, Vec3{640, 360, 0}));
}

// How much faster more threads are; the job says how much it did, since quick steps do more at once.
double gain(const std::function<double(Workers&)>& job) {
    Workers one(1), all;
    const auto pace = [&](Workers& workers) {
        double best = 0;
        for (int run = 0; run < 5; ++run) {
            double done = 0;
            const double time = timeOf([&] { done = job(workers); }, 1);
            best = std::max(best, done / time);
        }
        return best;
    };
    pace(one); // a first run fills the caches
    return pace(all) / pace(one);
}

void measureThreads() {
    const auto never = [] { return false; };
    WorldBuilder builder;
    const auto image = Rendering::begin(builder, scene(), {}, nullptr, never);
    const double rendering = gain([&](Workers& workers) {
        const double before = image->samples;
        for (int i = 0; i < 4; ++i) image->step(workers, never);
        return double(image->samples) - before;
    });
    const double arithmetic = gain([](Workers& workers) {
        workers.run(256, [](int piece) {
            float v = float(piece);
            for (int i = 0; i < 200000; ++i) v = v * 0.999F + 1;
            [[maybe_unused]] volatile float kept = v;
        });
        return 1.0;
    });
    print("Rendering on all cores: gain, as a share of that of plain arithmetic", 100 * rendering / arithmetic, "%");
}

void measureEdit() {
    constexpr int kInstances = 100000;
    std::vector<float> matrices;
    for (int i = 0; i < kInstances; ++i) {
        const float m[] = {0.1F, 0, 0, float(i % 316) - 158, 0, 0.1F, 0, 0, 0, 0, 0.1F, float(i / 316) - 158};
        matrices.insert(matrices.end(), std::begin(m), std::end(m));
    }
    const AttributeRef transforms = attributeData(std::move(matrices), 12);
    const NodeRef ball = NodeBuilder(NodeType::sphereLight).set(Pin::radius, 1.F);
    const NodeRef many =
        NodeBuilder(NodeType::placement).set(Pin::geometry, ball).set(Attribute::transforms, transforms);
    const auto never = [] { return false; };
    WorldBuilder builder;
    float x = 0;
    const double time = timeOf([&] {
        const NodeRef one =
            NodeBuilder(NodeType::placement)
                .set(Pin::geometry, ball)
                .set(Attribute::transforms, attributeData<float>({1, 0, 0, ++x, 0, 1, 0, 2, 0, 0, 1, 0}, 12));
        builder.build(NodeBuilder(NodeType::renderTarget)
                          .set(Pin::mainGeometry, NodeBuilder(NodeType::geometryGroup).add(many).add(one)),
                      {}, never);
    });
    print("Moving one object among 100 000: until the new scene can be rendered", time * 1000, "ms");
}

// A marbled wall, from the engine's own texture and from a script.
void measureScript() {
    OslSource source;
    source.text = R"(shader marble(int octaves = 6, float omega = 0.5, output color c = 0) {
        float sum = 0, weight = 1;
        point p = point(u, v, 0) * 4;
        for (int i = 0; i < octaves; i++, weight *= omega, p *= 2) sum += weight * abs((float)snoise(p));
        c = 0.5 + 0.5 * sin(p[0] + 10 * sum);
    })";
    NodeState script = *NodeRef(NodeBuilder(NodeType::oslTexture));
    script.script = compileOsl(source).script;
    for (const PinDescription& pin : script.script->pins) script.inputs.push_back(pin.defaultState);
    const auto render = [](const NodeRef& texture) {
        const auto wall = NodeBuilder(NodeType::floorPlane)
                              .set(Pin::material, NodeBuilder(NodeType::diffuseMaterial).set(Pin::diffuse, texture));
        const NodeRef target =
            NodeBuilder(NodeType::renderTarget)
                .set(Pin::mainGeometry, NodeBuilder(NodeType::geometryGroup).add(wall))
                .set(Pin::environment,
                     NodeBuilder(NodeType::textureEnvironment).set(Pin::texture, NodeBuilder::color(Vec3{1})))
                .set(Pin::camera, NodeBuilder(NodeType::thinLensCamera)
                                      .set(Pin::position, Vec3{0, 5, 0.01F})
                                      .set(Pin::target, Vec3{}))
                .set(Pin::kernel, NodeBuilder(NodeType::pathTracingKernel).set(Pin::maxSamples, 1e9F))
                .set(Pin::filmSettings, NodeBuilder(NodeType::filmSettings).set(Pin::resolution, Vec3{320, 320, 0}));
        const auto never = [] { return false; };
        WorldBuilder builder;
        Workers workers;
        const auto image = Rendering::begin(builder, target, {}, nullptr, never);
        return timeOf([&] {
            for (int i = 0; i < 8; ++i) image->step(workers, never);
        });
    };
    const double own = render(NodeBuilder(NodeType::marbleTexture).set(Pin::octaves, 6.F));
    print("A texture from a script, as a share of the time with the engine's own",
          100 * render(std::make_shared<const NodeState>(script)) / own, "%");
}

} // namespace

void measureRendering() {
    measureThreads();
    measureEdit();
    measureScript();
}
