// Textures made of others: mixed, calculated, layered.
#include "render/colorMath.h"
#include "render/shading/noise.h"
#include "render/shading/script.h"
#include "render/shading/textures/drawing.h"

namespace Lumora::Render {

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

template <class F>
Texture binaryPins(Compiler& c, Node node, F f) {
    return binary(c.on(node, Pin::texture1), c.on(node, Pin::texture2), f);
}

Texture mixed(Compiler& c, Node node) {
    const Texture amount = c.on(node, Pin::amount), a = c.on(node, Pin::texture1), b = c.on(node, Pin::texture2);
    const bool smooth = node.type == NodeType::cosineMixTexture;
    return Texture::Function([=](const Point& p) {
        const Vec3 t = amount(p);
        return lerp(a(p), b(p), smooth ? each(t, [](float v) { return (1 - std::cos(v * kPi)) / 2; }) : t);
    });
}

Texture calculated(Compiler& c, Node node) {
    return binaryPins(c, node, [op = integer(node, Pin::operation)](Vec3 a, Vec3 b) { return binaryMath(op, a, b); });
}
Texture calculatedFromOne(Compiler& c, Node node) {
    return unary(c.on(node, Pin::texture), [op = integer(node, Pin::operation)](Vec3 a) { return unaryMath(op, a); });
}

Texture compared(Compiler& c, Node node) {
    const Texture a = c.on(node, Pin::texture1), b = c.on(node, Pin::texture2), less = c.on(node, Pin::texture3),
                  other = c.on(node, Pin::texture4);
    return Texture::Function([=](const Point& p) { return (luminance(a(p)) < luminance(b(p)) ? less : other)(p); });
}

Texture clamped(Compiler& c, Node node) {
    const Texture low = c.on(node, Pin::minimum), high = c.on(node, Pin::maximum), v = c.on(node, Pin::input);
    return Texture::Function([=](const Point& p) {
        const Vec3 x = v(p), a = low(p), b = high(p);
        return Vec3{std::max(a.x, std::min(b.x, x.x)), std::max(a.y, std::min(b.y, x.y)),
                    std::max(a.z, std::min(b.z, x.z))};
    });
}

Texture mapRange(Compiler& c, Node node) {
    const Texture input = c.on(node, Pin::input), low = c.on(node, Pin::inputMinimum),
                  high = c.on(node, Pin::inputMaximum), outLow = c.on(node, Pin::outputMinimum),
                  outHigh = c.on(node, Pin::outputMaximum);
    enum { linear, steps, smooth, smoother, posterize };
    const int interpolation = integer(node, Pin::interpolation);
    const float levels = float(std::max(1, integer(node, Pin::levels)));
    const bool clamp = flag(node, Pin::clamp) || interpolation != linear;
    return Texture::Function([=](const Point& p) {
        const Vec3 a = low(p), width = high(p) - a;
        Vec3 t = (input(p) - a) / each(width, [](float w) { return w == 0 ? 1e-9F : w; });
        if (clamp) t = saturate(t);
        t = each(t, [&](float x) {
            switch (interpolation) {
            case steps:
                return std::min(std::floor(x * levels), levels - 1) / std::max(1.F, levels - 1);
            case smooth:
                return x * x * (3 - 2 * x);
            case smoother:
                return x * x * x * (x * (x * 6 - 15) + 10);
            case posterize:
                return std::round(x * levels) / levels;
            default:
                return x;
            }
        });
        return lerp(outLow(p), outHigh(p), t);
    });
}

struct Layers {
    Texture color, covered; // the colour over black
};
Layers layersOf(Compiler& c, Node node);

// How much a layer covers: images may have holes.
Texture alphaOf(Compiler& c, const NodeState* node) {
    if (!node) return 1.F;
    switch (node->type) {
    case NodeType::imageTexture:
    case NodeType::greyscaleImageTexture:
        return imageAlpha(c, *node);
    case NodeType::compositeTexture:
        return layersOf(c, *node).covered;
    case NodeType::captureAov:
    case NodeType::colorCorrectionTexture:
    case NodeType::jitteredColorCorrection:
    case NodeType::colorSpaceConversion:
        return alphaOf(c, node->input(Pin::texture));
    case NodeType::imageAdjustment:
        return alphaOf(c, node->input(Pin::input));
    default:
        return 1.F;
    }
}

// What stays of a layer and of what lies below it, by how much of the surface each covers.
struct Shares {
    float layer, below;
};
Shares sharesOf(int operation, float layer, float below, float random) {
    const float bare = 1 - layer, free = 1 - below; // of either
    switch (operation) {
    case 0: // source
        return {1, 0};
    case 2: // source conjoint over
        return {1, layer < below ? 1 - layer / below : 0};
    case 3: // source disjoint over
        return {1, bare < below ? bare / below : 1};
    case 4: // source in
        return {below, 0};
    case 5: // source out
        return {free, 0};
    case 6: // source atop
        return {below, bare};
    case 7: // destination
        return {0, 1};
    case 8: // destination over
        return {free, 1};
    case 9: // destination in
        return {0, layer};
    case 10: // destination out
        return {0, bare};
    case 11: // destination atop
        return {free, layer};
    case 12: // clear
        return {0, 0};
    case 13: // xor
        return {free, bare};
    case 14: // dissolve
        return random < layer ? Shares{1 / layer, 0} : Shares{0, 1};
    case 15: // plus
        return {1, 1};
    default: // source over, matte
        return {1, bare};
    }
}

// Blend modes from 1000 on are these operations; the others put the blended colour over what lies below.
constexpr int kFirstOperation = 1000, kOver = 1;

float coverage(int alphaOperation, int operation, int mode, float layer, float below, float random) {
    switch (alphaOperation) {
    case 0: // as the colour, with white in its place
        if (mode < kFirstOperation) return lerp(below, blend(mode, Vec3{below}, Vec3{1}).x, layer);
        operation = mode - kFirstOperation;
        break;
    case 2:
        return below;
    case 3:
        return layer;
    case 4:
        return 1;
    case 5:
        return 0;
    case 6:
        operation = kOver;
        break;
    default:
        break;
    }
    const Shares shares = sharesOf(operation, layer, below, random);
    return layer * shares.layer + below * shares.below;
}

// Layers from the first, the highest, to the last.
Layers layersOf(Compiler& c, Node node) {
    Layers result{Vec3{0}, 0.F};
    const auto limited = [clamp = flag(node, Pin::clamp)](Vec3 v) { return clamp ? saturate(v) : v; };
    for (std::size_t i = node.inputs.size(); i-- > node.staticInputs();) {
        const NodeState* layer = node.inputAt(i);
        if (!layer) continue;
        const NodeState* input = layer->input(Pin::input);
        const Texture opacity = c.on(*layer, Pin::opacity), alpha = alphaOf(c, input);
        Texture color = c.on(*layer, Pin::input);
        if (input && input->type == NodeType::compositeTexture)
            color = Texture::Function([=](const Point& p) { return color(p) / std::max(alpha(p).x, 1e-4F); });
        const int mode = integer(*layer, Pin::blendMode), operation = integer(*layer, Pin::layerInt637),
                  alphaOperation = integer(*layer, Pin::alphaOperation);
        const auto randomAt = [](const Point& p) { return cellValue(p.object * 1e4F); };
        const Layers below = result;
        result.color = Texture::Function([=](const Point& p) {
            const Vec3 b = below.color(p), part = opacity(p) * alpha(p), own = limited(color(p));
            if (mode < kFirstOperation) return lerp(b, limited(blend(mode, b, own)), part);
            const Shares shares = sharesOf(mode - kFirstOperation, part.x, below.covered(p).x, randomAt(p));
            return own * part * shares.layer + b * shares.below;
        });
        result.covered = Texture::Function([=](const Point& p) {
            const float part = (opacity(p) * alpha(p)).x;
            return saturate(Vec3{coverage(alphaOperation, operation, mode, part, below.covered(p).x, randomAt(p))});
        });
    }
    return result;
}
Texture composite(Compiler& c, Node node) {
    return layersOf(c, node).color;
}

Texture raySwitch(Compiler& c, Node node) {
    const Texture byKind[] = {c.on(node, Pin::texture),  c.on(node, Pin::texture1), c.on(node, Pin::texture2),
                              c.on(node, Pin::texture3), c.on(node, Pin::texture4), c.on(node, Pin::aoRay)};
    return Texture::Function([=](const Point& p) { return byKind[int(p.ray)](p); });
}

// One texture for each side, blended by where the surface faces.
Texture triplanar(Compiler& c, Node node) {
    constexpr int kWorld = 1;
    const Texture sides[] = {c.on(node, Pin::textureXPositive), c.on(node, Pin::textureXNegative),
                             c.on(node, Pin::textureYPositive), c.on(node, Pin::textureYNegative),
                             c.on(node, Pin::textureZPositive), c.on(node, Pin::textureZNegative)};
    const float sharpness = std::max(1.F, 100 / std::max(1.F, number(node, Pin::blend)));
    const bool inWorld = integer(node, Pin::coordinateSpace) == kWorld;
    const Affine place = transformOf(node.input(Pin::transform));
    return Texture::Function([=](const Point& p) {
        const Vec3 n = normalize(place.transposed(inWorld ? p.normal : p.toObject.vector(p.normal)));
        const float most = std::max({std::abs(n.x), std::abs(n.y), std::abs(n.z)});
        const Vec3 w = each(n, [&](float v) { return std::pow(std::abs(v) / most, sharpness); });
        Vec3 sum;
        for (int axis = 0; axis < 3; ++axis)
            if (w[axis] > 1e-4F) sum += sides[2 * axis + (n[axis] < 0)](p) * w[axis];
        return sum / (w.x + w.y + w.z);
    });
}

Texture merged(Texture r, Texture g, Texture b) {
    return Texture::Function([=](const Point& p) { return Vec3{r(p).x, g(p).x, b(p).x}; });
}

Texture channelMap(Compiler& c, Node node) {
    const int from[] = {integer(node, Pin::indexOfRefraction), integer(node, Pin::indexOfRefractionGreen),
                        integer(node, Pin::indexOfRefractionBlue)};
    return unary(c.on(node, Pin::texture), [=](Vec3 v) {
        return Vec3{v[std::clamp(from[0], 0, 2)], v[std::clamp(from[1], 0, 2)], v[std::clamp(from[2], 0, 2)]};
    });
}

Texture channelInvert(Compiler& c, Node node) {
    const bool r = flag(node, Pin::invert), g = flag(node, Pin::invertSecondChannel),
               b = flag(node, Pin::invertThirdChannel);
    return unary(c.on(node, Pin::texture), [=](Vec3 v) {
        return Vec3{r ? 1 - v.x : v.x, g ? 1 - v.y : v.y, b ? 1 - v.z : v.z};
    });
}

// Another place on the same texture.
Texture moved(Compiler& c, Node node) {
    return Texture::Function([texture = c.on(node, Pin::texture),
                              inverse = c.placeOf(node.input(Pin::transform)).inverse()](const Point& p) {
        Point there = p;
        there.uvw = inverse.point(p.uvw);
        return texture(there);
    });
}

constexpr Drawing kDrawings[] = {
    {NodeType::mixTexture, mixed},
    {NodeType::cosineMixTexture, mixed},
    {NodeType::multiplyTexture,
     [](Compiler& c, Node n) { return binaryPins(c, n, [](Vec3 a, Vec3 b) { return a * b; }); }},
    {NodeType::addTexture, [](Compiler& c, Node n) { return binaryPins(c, n, [](Vec3 a, Vec3 b) { return a + b; }); }},
    {NodeType::subtractTexture,
     [](Compiler& c, Node n) { return binaryPins(c, n, [](Vec3 a, Vec3 b) { return a - b; }); }},
    {NodeType::compareTexture, compared},
    {NodeType::mathBinary, calculated},
    {NodeType::binaryMathOperation, calculated},
    {NodeType::mathUnary, calculatedFromOne},
    {NodeType::unaryMathOperation, calculatedFromOne},
    {NodeType::invertTexture,
     [](Compiler& c, Node n) { return unary(c.on(n, Pin::texture), [](Vec3 v) { return Vec3{1} - v; }); }},
    {NodeType::clampTexture, clamped},
    {NodeType::range, mapRange},
    {NodeType::rangeValue, mapRange},
    {NodeType::compositeTexture, composite},
    {NodeType::compositeTextureLayer, passedOn},
    {NodeType::triplanarTexture, triplanar},
    {NodeType::raySwitch, raySwitch},
    {NodeType::uvwTransform, moved},
    // single channels
    {NodeType::channelPick,
     [](Compiler& c, Node n) {
         return unary(inSpace(n, c.on(n, Pin::texture)),
                      [i = std::clamp(integer(n, Pin::pickedChannel), 0, 2)](Vec3 v) { return Vec3{v[i]}; });
     }},
    {NodeType::channelMerge,
     [](Compiler& c, Node n) {
         return inSpace(n, merged(c.on(n, Pin::texture1), c.on(n, Pin::texture2), c.on(n, Pin::texture3)));
     }},
    {NodeType::channelMap, channelMap},
    {NodeType::channelInvert, channelInvert},
    {NodeType::floatsToColor,
     [](Compiler& c, Node n) {
         return merged(c.on(n, Pin::operand1), c.on(n, Pin::operand2), c.on(n, Pin::operand3));
     }},
    {NodeType::float3ToColor, passedOn},
    {NodeType::floatToGrey, passedOn},
    {NodeType::captureAov, passedOn},
    {NodeType::oslTexture, scriptTexture},
};

} // namespace

constinit const std::span<const Drawing> drawings::combinations = kDrawings;

} // namespace Lumora::Render
