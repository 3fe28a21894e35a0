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

enum Channels { all, colors, alpha };

// Each number of the channels that are meant.
template <class F>
Pixels eachOf(int channels, Pixels pixels, F f) {
    for (std::size_t i = 0; i < pixels.size(); ++i)
        if (channels == all || (i % 4 == 3) == (channels == alpha)) pixels[i] = f(pixels[i]);
    return pixels;
}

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

struct Composer {
    int width, height;
    const Source& source;
    const std::function<bool(int)>& shines;

    std::size_t count() const { return std::size_t(width) * std::size_t(height); }
    Pixels compose(const NodeState* node, int depth) const;
    Pixels mixedLights(const NodeState& mixer) const;
    Pixels image(const NodeState& node) const;
    void lay(const NodeState& layer, Pixels& below, int depth) const;
};

Pixels Composer::compose(const NodeState* node, int depth) const {
    if (!node || depth > kMaxDepth) return Pixels(4 * count());
    const NodeState& n = *node;
    const auto input = [&] { return compose(n.input(Pin::input), depth + 1); };
    switch (n.type) {
    case NodeType::renderAovOutput:
        return source(integer(n, Pin::input));
    case NodeType::imageAovOutput:
        return image(n);
    case NodeType::colorAovOutput:
        return filled(count(), triple(valueOn(n, 0)));
    case NodeType::lightMixer:
        return mixedLights(n);
    case NodeType::aovColorCorrection: {
        const float gain = number(n, Pin::gain) * std::exp2(number(n, Pin::exposure)),
                    contrast = number(n, Pin::contrast), saturation = number(n, Pin::saturation),
                    turns = number(n, Pin::hue) / 2, share = saturate(number(n, Pin::mask));
        const bool invert = flag(n, Pin::invert);
        return changed(input(), [&](Vec3 original) {
            Vec3 v = shiftHue(invert ? Vec3{1} - original : original, turns);
            v = lerp(Vec3{luminance(v)}, v, saturation) * gain;
            return lerp(original, (v - Vec3{0.5F}) * (1 + contrast) + Vec3{0.5F}, share);
        });
    }
    case NodeType::aovClamp: {
        const float low = number(n, Pin::minimum), high = std::max(low, number(n, Pin::maximum));
        return eachOf(integer(n, Pin::colorChannels), input(), [&](float v) { return std::clamp(v, low, high); });
    }
    case NodeType::aovMapRange: {
        const float a = number(n, Pin::inputMinimum), b = number(n, Pin::inputMaximum),
                    c = number(n, Pin::outputMinimum), d = number(n, Pin::outputMaximum);
        return eachOf(integer(n, Pin::colorChannels), input(), [&, clamp = flag(n, Pin::clamp)](float v) {
            const float share = a == b ? 0 : (v - a) / (b - a);
            return lerp(c, d, clamp ? saturate(share) : share);
        });
    }
    case NodeType::compositeAovOutput: { // two switches, then the layers, the lowest last
        Pixels sum(4 * count());
        for (std::size_t i = n.inputs.size(); i-- > n.staticInputs();)
            if (const NodeState* layer = n.inputAt(i); layer && flag(SharedNode(*layer), Pin::enabled))
                lay(*layer, sum, depth);
        return sum;
    }
    default: // passes on its first input
        for (std::size_t i = 0; i < n.inputs.size(); ++i)
            if (n.inputAt(i) && !isValueNode(n.inputAt(i)->type)) return compose(n.inputAt(i), depth + 1);
        return Pixels(4 * count());
    }
}

Pixels Composer::mixedLights(const NodeState& n) const {
    Pixels sum(4 * count());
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

// A file, as large as the film.
Pixels Composer::image(const NodeState& n) const {
    constexpr Image::Curve kCurves[] = {Image::Curve::none, Image::Curve::sRgb, Image::Curve::none,
                                        Image::Curve::aces20651, Image::Curve::acesCg};
    const int space = integer(n, Pin::colorSpace);
    static ImageCache images; // read once, not for each new picture
    const auto file =
        images.get(n, space >= 0 && space < int(std::size(kCurves)) ? kCurves[space] : Image::Curve::automatic, 1);
    Pixels result(4 * count());
    if (!file) return result;
    const bool premultiplied = flag(n, Pin::premultipliedAlpha); // its colours hold their opacity already
    float* out = result.data();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x, out += 4) {
            const Texel t =
                file->at((float(x) + 0.5F) / float(width), 1 - (float(y) + 0.5F) / float(height), Repeat::clamp);
            for (int c = 0; c < 3; ++c) out[c] = t.color[c] * (premultiplied ? 1 : t.alpha);
            out[3] = t.alpha;
        }
    return result;
}

// What becomes of the alpha, whatever happens to the colours.
float coverage(int operation, float below, float above) {
    enum { background = 2, foreground, one, zero };
    switch (operation) {
    case background:
        return below;
    case foreground:
        return above;
    case one:
        return 1;
    case zero:
        return 0;
    default:
        return below + above * (1 - below);
    }
}

Vec3 each(Vec3 v, float (*f)(float)) {
    return {f(v.x), f(v.y), f(v.z)};
}

void Composer::lay(const NodeState& layer, Pixels& below, int depth) const {
    const bool full = layer.type == NodeType::compositeAovOutputLayer; // else a picture without options
    const NodeState* picture = full ? layer.input(Pin::input) : &layer;
    const Pixels above = compose(picture, depth + 1);
    const NodeState* mask = full ? layer.input(Pin::mask) : nullptr;
    const Pixels masks = mask ? compose(mask, depth + 1) : Pixels{};
    const float opacity = full ? number(layer, Pin::opacity) : 1;
    const int mode = full ? integer(layer, Pin::blendMode) : kNormalBlend,
              channel = full ? std::clamp(integer(layer, Pin::maskChannel), 0, 7) : 0;
    const int alphaOperation = full ? integer(layer, Pin::alphaOperation) : 0;
    const bool invert = full && flag(layer, Pin::invert), perceptual = full && flag(layer, Pin::blendColorSpace);
    const Vec3 tint = full ? triple(layer, Pin::outputLayerColor) * number(layer, Pin::scale) : Vec3{1};
    std::vector<int> passes;
    if (picture) collectPasses(*picture, passes);
    const bool isLight = (mode == kNormalBlend || mode == kAddition) && std::ranges::all_of(passes, shines);
    // Colours hold their opacity already. Where nothing lies below, there is nothing to blend with.
    const auto colorOf = [](const Pixels& pixels, std::size_t p) {
        const float alpha = saturate(pixels[p + 3]);
        return Vec3{pixels[p], pixels[p + 1], pixels[p + 2]} * (alpha > 0 ? 1 / alpha : 1);
    };
    for (std::size_t p = 0; p + 3 < below.size(); p += 4) {
        const float cover = saturate(above[p + 3]);
        float share = opacity;
        if (!masks.empty()) {
            const float m = saturate(masks[p + std::size_t(channel % 4)]);
            share *= channel < 4 ? m : 1 - m;
        }
        if (cover == 0 && isLight) // it hides nothing, as that of fire and glow
            for (int c = 0; c < 3; ++c) below[p + std::size_t(c)] += above[p + std::size_t(c)] * tint[c] * share;
        share *= cover;
        const float ground = saturate(below[p + 3]);
        const Vec3 color = (invert ? Vec3{1} - colorOf(above, p) : colorOf(above, p)) * tint;
        const auto blended = [&](Vec3 before, Vec3 own) { return lerp(own, blend(mode, before, own), ground); };
        const float sum = ground + share * (1 - ground);
        Vec3 result{below[p], below[p + 1], below[p + 2]};
        if (perceptual && sum > 0) {
            const Vec3 before = each(colorOf(below, p), linearToSRgb), own = each(color, linearToSRgb);
            result = each(lerp(before, blended(before, own), share / sum), sRgbToLinear) * sum;
        } else {
            result = lerp(result, blended(colorOf(below, p), color), share);
        }
        for (int c = 0; c < 3; ++c) below[p + std::size_t(c)] = result[c];
        below[p + 3] = coverage(alphaOperation, ground, share);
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

std::vector<float> composeOutput(const NodeState& output, int width, int height, const Source& pass,
                                 const std::function<bool(int)>& shines) {
    return Composer{width, height, pass, shines}.compose(&output, 0);
}
void collectPasses(const NodeState& output, std::vector<int>& passes) {
    collect(&output, passes, 0);
}
bool needSamePasses(const NodeState& group, const NodeState& otherGroup) {
    if (group.inputs.size() != otherGroup.inputs.size()) return false;
    for (std::size_t i = group.staticInputs(); i < group.inputs.size(); ++i) {
        const NodeState *output = group.inputAt(i), *other = otherGroup.inputAt(i);
        std::vector<int> passes, others;
        collect(output, passes, 0);
        collect(other, others, 0);
        if (!output != !other || passes != others) return false;
    }
    return true;
}

} // namespace Lumora::Render
