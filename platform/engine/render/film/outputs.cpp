#include "render/film/outputs.h"

#include "render/colorMath.h"
#include "render/shading/image.h"

namespace Lumora::Render {

namespace {

using Pixels = std::vector<float>;
using Source = std::function<Pixels(int)>;
constexpr int kMaxDepth = 64;

// On, colour and scale of each light follow the two general switches.
constexpr int kMixerPasses[] = {renderPass::sunLight,       renderPass::ambientLight,   renderPass::lightPass1,
                                renderPass::lightPass1 + 1, renderPass::lightPass1 + 2, renderPass::lightPass1 + 3,
                                renderPass::lightPass1 + 4, renderPass::lightPass1 + 5, renderPass::lightPass1 + 6,
                                renderPass::lightPass1 + 7};
constexpr std::size_t kMixerStart = 2, kMixerStep = 3;

template <class F>
Pixels changed(Pixels pixels, F f) {
    for (std::size_t i = 0; i + 3 < pixels.size(); i += 4) {
        const Vec3 v = f(Vec3{pixels[i], pixels[i + 1], pixels[i + 2]});
        pixels[i] = v.x;
        pixels[i + 1] = v.y;
        pixels[i + 2] = v.z;
    }
    return pixels;
}

Pixels filled(std::size_t count, Vec3 color) {
    return changed(Pixels(4 * count, 1.F), [&](Vec3) { return color; });
}

Pixels adjusted(Pixels pixels, const NodeState& layer) {
    const bool inverted = flag(layer, Pin::invert);
    const float scale = number(layer, Pin::scale);
    return changed(std::move(pixels), [&](Vec3 v) { return (inverted ? Vec3{1} - v : v) * scale; });
}

Pixels compose(const NodeState* node, std::size_t count, const Source& source, int depth) {
    if (!node || depth > kMaxDepth) return Pixels(4 * count);
    const NodeState& n = *node;
    const auto input = [&](Pin pin) { return compose(n.input(pin), count, source, depth + 1); };
    switch (n.type) {
    case NodeType::renderAovOutput:
        return source(integer(n, Pin::input));
    case NodeType::colorAovOutput:
        return filled(count, triple(valueOn(n, 0)));
    case NodeType::lightMixer: {
        Pixels sum(4 * count);
        for (std::size_t k = 0; k < std::size(kMixerPasses); ++k) {
            const std::size_t i = kMixerStart + kMixerStep * k;
            if (number(valueOn(n, i)) == 0) continue;
            const Vec3 color = triple(valueOn(n, i + 1)) * number(valueOn(n, i + 2));
            const Pixels light = source(kMixerPasses[k]);
            for (std::size_t p = 0; p < light.size(); ++p)
                sum[p] = p % 4 == 3 ? std::max(sum[p], light[p]) : sum[p] + light[p] * color[int(p % 4)];
        }
        return sum;
    }
    case NodeType::aovColorCorrection: {
        const float gain = number(n, Pin::gain) * std::exp2(number(n, Pin::exposure)),
                    contrast = number(n, Pin::contrast), saturation = number(n, Pin::saturation),
                    hue = number(n, Pin::hue);
        const bool inverted = flag(n, Pin::invert);
        return changed(input(Pin::input), [&](Vec3 v) {
            v = shiftHue(v, hue);
            v = lerp(Vec3{luminance(v)}, v, saturation) * gain;
            v = (v - Vec3{0.5F}) * (1 + contrast) + Vec3{0.5F};
            return inverted ? Vec3{1} - v : v;
        });
    }
    case NodeType::aovClamp: {
        const float low = number(n, Pin::minimum), high = std::max(low, number(n, Pin::maximum));
        return changed(input(Pin::input),
                       [&](Vec3 v) { return each(v, [&](float x) { return std::clamp(x, low, high); }); });
    }
    case NodeType::aovMapRange: {
        const float a = number(n, Pin::inputMinimum), b = number(n, Pin::inputMaximum),
                    c = number(n, Pin::outputMinimum), d = number(n, Pin::outputMaximum);
        return changed(input(Pin::input), [&](Vec3 v) {
            return each(v, [&](float x) { return a == b ? c : lerp(c, d, (x - a) / (b - a)); });
        });
    }
    case NodeType::compositeAovOutput: { // two switches, then the layers, the lowest last
        Pixels sum(4 * count);
        for (std::size_t i = n.inputs.size(); i-- > n.staticInputs();) {
            const NodeState* layer = n.inputAt(i);
            if (!layer || !flag(*layer, Pin::enabled)) continue;
            const Pixels above = layer->type == NodeType::compositeAovOutputLayer
                                     ? adjusted(compose(layer->input(Pin::input), count, source, depth + 1), *layer)
                                     : compose(layer, count, source, depth + 1);
            const float opacity = number(*layer, Pin::opacity);
            const int mode = integer(*layer, Pin::blendMode);
            const NodeState* mask = layer->input(Pin::mask);
            const Pixels masks = mask ? compose(mask, count, source, depth + 1) : Pixels{};
            for (std::size_t p = 0; p + 3 < sum.size(); p += 4) {
                const float w = opacity * (masks.empty() ? 1 : saturate(masks[p])) * saturate(above[p + 3]);
                const Vec3 below{sum[p], sum[p + 1], sum[p + 2]},
                    v = lerp(below, blend(mode, below, {above[p], above[p + 1], above[p + 2]}), w);
                sum[p] = v.x;
                sum[p + 1] = v.y;
                sum[p + 2] = v.z;
                sum[p + 3] = std::max(sum[p + 3], w);
            }
        }
        return sum;
    }
    default: // passes on its first input
        for (std::size_t i = 0; i < n.inputs.size(); ++i)
            if (n.inputAt(i) && !isValueNode(n.inputAt(i)->type))
                return compose(n.inputAt(i), count, source, depth + 1);
        return Pixels(4 * count);
    }
}

void collect(const NodeState* node, std::vector<int>& passes, int depth) {
    if (!node || depth > kMaxDepth) return;
    if (node->type == NodeType::renderAovOutput) passes.push_back(integer(*node, Pin::input));
    if (node->type == NodeType::lightMixer)
        passes.insert(passes.end(), std::begin(kMixerPasses), std::end(kMixerPasses));
    for (std::size_t i = 0; i < node->inputs.size(); ++i) collect(node->inputAt(i), passes, depth + 1);
}

} // namespace

std::vector<float> composeOutput(const NodeState& output, std::size_t pixels, const Source& pass) {
    return compose(&output, pixels, pass, 0);
}
void collectPasses(const NodeState& output, std::vector<int>& passes) {
    collect(&output, passes, 0);
}

} // namespace Lumora::Render
