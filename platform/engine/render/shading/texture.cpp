#include "render/shading/texture.h"

#include "render/colorMath.h"
#include "render/shading/noise.h"
#include "render/shading/patterns.h"
#include "render/shading/script.h"
#include "render/shading/surroundings.h"
#include "render/world/shape.h"

#include <map>

namespace Lumora::Render {

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

// ---- building blocks

// The corrections that many textures have at their end: power, gamma, inversion.
Texture finished(Compiler& c, Node node, Texture texture) {
    const Texture power = c.on(node, Pin::power);
    const float gamma = number(node, Pin::gamma);
    const bool invert = flag(node, Pin::invert);
    if (power.always(1) && gamma == 1 && !invert) return texture;
    return Texture::Function([=](const Point& p) {
        Vec3 v = texture(p) * power(p);
        if (gamma != 1) v = each(v, [&](float x) { return x > 0 ? std::pow(x, gamma) : x; });
        return invert ? Vec3{1} - v : v;
    });
}

// A number over the texture's coordinates.
template <class F>
Texture pattern(Compiler& c, Node node, F value) {
    return finished(c, node, Texture::Function([uvw = c.projectionOf(node), value](const Point& p) {
                        return Vec3{value(uvw(p))};
                    }));
}

template <class F>
Texture unary(Texture a, F f) {
    if (a.constant()) return f(a({}));
    return Texture::Function([=](const Point& p) { return f(a(p)); });
}
template <class F>
Texture binary(Texture a, Texture b, F f) {
    if (a.constant() && b.constant()) return f(a({}), b({}));
    return Texture::Function([=](const Point& p) { return f(a(p), b(p)); });
}
template <class F>
Texture binaryPins(Compiler& c, Node node, F f) {
    return binary(c.on(node, Pin::texture1), c.on(node, Pin::texture2), f);
}

// ---- images

std::shared_ptr<const Image> pixelsOf(Compiler& c, Node node, std::size_t file = 0) {
    constexpr Image::Curve kSpaces[] = {Image::Curve::none, Image::Curve::sRgb, Image::Curve::gamma,
                                        Image::Curve::aces20651, Image::Curve::acesCg};
    const NodeState* on = node.input(Pin::colorSpace);
    const int space = on ? integer(*on, Attribute::colorSpace) : namedColorSpace::linearSRgb;
    const Image::Curve curve = space >= 0 && space < int(std::size(kSpaces)) ? kSpaces[space] : Image::Curve::automatic;
    return c.images.get(node, curve, curve == Image::Curve::gamma ? number(node, Pin::gamma) : 1, file);
}

// Where a lamp's measured light is looked up: by the angle to its axis.
Vec3 fromAxis(const Point& p) {
    const Vec3 away = Frame(p.geometricNormal).toLocal(-p.direction);
    return {std::atan2(away.y, away.x) / (2 * kPi) + 0.5F, 1 - std::acos(std::clamp(away.z, -1.F, 1.F)) / kPi, 0};
}

// What an image node makes of its pixels.
template <class Look>
Texture shown(Compiler& c, Node node, Look look) {
    const Texture power = c.on(node, Pin::power);
    const bool invert = flag(node, Pin::invert);
    return Texture::Function([=, type = node.type](const Point& p) {
        const Texel t = look(p);
        const Vec3 v = type == NodeType::alphaImageTexture       ? Vec3{t.alpha}
                       : type == NodeType::greyscaleImageTexture ? Vec3{luminance(t.color)}
                                                                 : t.color;
        return power(p) * (invert ? Vec3{1} - v : v);
    });
}

Texture image(Compiler& c, Node node) {
    const auto pixels = pixelsOf(c, node);
    if (!pixels) return Vec3{};
    if (pixels->isPhotometric())
        return shown(c, node, [=](const Point& p) {
            const Vec3 at = fromAxis(p);
            return pixels->at(at.x, at.y, Repeat::clamp);
        });
    const Repeat repeat = Repeat(std::clamp(integer(node, Pin::borderU), 0, 4));
    return shown(c, node, [=, uvw = c.projectionOf(node)](const Point& p) {
        const Vec3 at = uvw(p);
        return pixels->at(at.x, at.y, repeat);
    });
}

// Each tile fills one unit of the texture coordinates, row after row.
Texture imageTiles(Compiler& c, Node node) {
    const auto size = array<std::int32_t>(node, Attribute::tileGridSize);
    const int across = size.size() > 1 ? std::clamp(size[0], 1, 1000) : 1,
              up = size.size() > 1 ? std::clamp(size[1], 1, 1000) : 1;
    std::vector<std::shared_ptr<const Image>> tiles;
    for (std::size_t i = 0; i < array<std::string>(node, Attribute::fileName).size(); ++i)
        tiles.push_back(pixelsOf(c, node, i));
    const Vec3 empty = triple(node, Pin::emptyTileColor);
    return shown(c, node, [=, uvw = c.projectionOf(node)](const Point& p) {
        const Vec3 at = uvw(p), cell = each(at, [](float v) { return std::floor(std::clamp(v, -1e6F, 1e6F)); });
        const bool inside = cell.x >= 0 && cell.y >= 0 && cell.x < float(across) && cell.y < float(up);
        const std::size_t i = inside ? std::size_t(cell.y) * across + std::size_t(cell.x) : tiles.size();
        return i < tiles.size() && tiles[i] ? tiles[i]->at(at.x - cell.x, at.y - cell.y, Repeat::clamp)
                                            : Texel{empty, 0};
    });
}

// One pixel for each instance, by its id. Clones that were merged into one mesh name their place in an image that is
// 100 pixels wide; in other images only the first hundred find theirs.
Texture instanceColor(Compiler& c, Node node) {
    constexpr int kMergedWidth = 100;
    const auto pixels = pixelsOf(c, node);
    if (!pixels) return Vec3{1};
    return finished(c, node, Texture::Function([=](const Point& p) {
                        const int width = pixels->width(), height = pixels->height();
                        int i = p.instanceId;
                        if (p.cloneUv.x > 0) {
                            const int row = width == kMergedWidth ? int(p.cloneUv.y * float(height)) : 0;
                            i = row * kMergedWidth + int(p.cloneUv.x * kMergedWidth);
                        }
                        i = std::clamp(i, 0, width * height - 1);
                        return pixels->pixel(i % width, i / width).color;
                    }));
}

// ---- gradients

// Colours at positions from 0 to 1: start, knots, end.
Texture gradient(Compiler& c, Node node) {
    struct Knot {
        float position;
        Texture color;
    };
    std::vector<Knot> knots{{0, c.on(node, Pin::minimum)}};
    for (std::size_t i = node.staticInputs(); i + 1 < node.inputs.size(); i += 2)
        if (const Texture position = c.onInput(node, i); position.constant() && position({}).x >= 0)
            knots.push_back({position({}).x, c.onInput(node, i + 1)});
    knots.push_back({1, c.on(node, Pin::maximum)});
    std::stable_sort(knots.begin() + 1, knots.end() - 1,
                     [](const Knot& a, const Knot& b) { return a.position < b.position; });
    enum { constant = 1, linear, cubic };
    const int interpolation = integer(node, Pin::rampInterpolation);
    const bool hasInput = node.input(Pin::input) != nullptr;
    const Texture input = c.on(node, Pin::input);
    return Texture::Function([=](const Point& p) {
        const float x = saturate(hasInput ? luminance(input(p)) : p.uvw.x);
        std::size_t i = 1;
        while (i + 1 < knots.size() && knots[i].position < x) ++i;
        const Knot &a = knots[i - 1], &b = knots[i];
        const float width = b.position - a.position;
        float t = width > 0 ? saturate((x - a.position) / width) : 1;
        if (interpolation == constant) t = t < 1 ? 0 : 1;
        if (interpolation == cubic) t = smoothStep(0, 1, t);
        return lerp(a.color(p), b.color(p), t);
    });
}

Texture gradientGenerator(Compiler& c, Node node) {
    enum Kind { linear, radial, angular, polygonal, spiral };
    const int kind = integer(node, Pin::gradientType), sides = std::max(3, integer(node, Pin::sides));
    const float repetition = number(node, Pin::repetition);
    const Repeat repeat = Repeat(integer(node, Pin::repetitionMode));
    return pattern(c, node, [=](Vec3 uvw) {
        const float x = uvw.x - 0.5F, y = uvw.y - 0.5F, r = 2 * std::hypot(x, y),
                    a = std::atan2(y, x) / (2 * kPi) + 0.5F;
        const float step = 1.F / float(sides), inSide = (a - (std::floor(a / step) + 0.5F) * step) * 2 * kPi;
        float t = kind == radial      ? r
                  : kind == angular   ? a
                  : kind == polygonal ? r * std::cos(inSide) / std::cos(kPi * step)
                  : kind == spiral    ? r + a
                                      : uvw.x;
        t *= repetition;
        switch (repeat) {
        case Repeat::black:
            return t >= 0 && t <= 1 ? t : 0;
        case Repeat::white:
            return t >= 0 && t <= 1 ? t : 1;
        case Repeat::clamp:
            return saturate(t);
        case Repeat::mirror:
            return std::abs(std::remainder(t, 2.F));
        default:
            return t == 1 ? 1 : t - std::floor(t);
        }
    });
}

// ---- noise

Texture noiseTexture(Compiler& c, Node node) {
    enum { perlin, turbulence, circular, chips };
    const int type = integer(node, Pin::noiseType), octaves = integer(node, Pin::octaves);
    const float gain = number(node, Pin::omega), contrast = number(node, Pin::contrast);
    return pattern(c, node, [=](Vec3 p) {
        float v = type == turbulence ? 2 * fractalNoise(p, octaves, 2, gain, true)
                  : type == circular ? cellNoise(p).x
                  : type == chips    ? cellNoise(p).y
                                     : 0.5F + fractalNoise(p, octaves, 2, gain);
        return saturate((v - 0.5F) * (1 + contrast) + 0.5F);
    });
}

// Two colours (or black and white) blended by noise.
Texture fractalTexture(Compiler& c, Node node) {
    const bool colored = staticInputIndex(node.type, Pin::texture2) >= 0;
    const Texture a = c.on(node, Pin::texture1), b = colored ? c.on(node, Pin::texture2) : Texture(1.F);
    const int octaves = integer(node, Pin::octaves);
    const float lacunarity = number(node, Pin::lacunarity), gain = number(node, Pin::gain),
                time = number(node, Pin::time);
    const std::uint32_t seed = mixBits(std::uint32_t(integer(node, Pin::seed)));
    return finished(c, node, Texture::Function([=, uvw = c.projectionOf(node)](const Point& p) {
                        const Vec3 at = uvw(p) + Vec3{float(seed % 997), float(seed % 491), time};
                        return lerp(a(p), b(p), saturate(0.5F + fractalNoise(at, octaves, lacunarity, gain)));
                    }));
}

// ---- colour

Texture colorCorrection(Compiler& c, Node node) {
    const Texture input = c.on(node, node.type == NodeType::colorCorrectionTexture ? Pin::texture : Pin::input);
    const Texture brightness = c.on(node, Pin::brightness), mask = c.on(node, Pin::mask);
    const float hue = number(node, Pin::hue) + number(node, Pin::hueShift) / 360,
                saturation = number(node, Pin::saturation), gamma = number(node, Pin::gamma),
                // The image adjustment counts its contrast from 1.
        contrast = number(node, Pin::contrast) - (node.type == NodeType::imageAdjustment ? 1.F : 0.F),
                gain = number(node, Pin::gain), exposure = std::exp2(number(node, Pin::exposure));
    const bool invert = flag(node, Pin::invert);
    return Texture::Function([=](const Point& p) {
        const Vec3 original = input(p);
        Vec3 v = invert ? Vec3{1} - original : original;
        v = shiftHue(v * brightness(p), hue);
        v = lerp(Vec3{luminance(v)}, v, saturation) * (gain * exposure);
        v = (v - Vec3{0.5F}) * (1 + contrast) + Vec3{0.5F};
        v = each(v, [&](float x) { return std::pow(std::max(0.F, x), 1 / std::max(0.01F, gamma)); });
        return lerp(original, v, mask(p));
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

// Layers from the first, the lowest, on the last input.
Texture composite(Compiler& c, Node node) {
    Texture result = Vec3{0};
    for (std::size_t i = node.inputs.size(); i-- > 1;) {
        const NodeState* layer = node.inputAt(i);
        if (!layer) continue;
        const Texture below = result, color = c.on(*layer, Pin::input), opacity = c.on(*layer, Pin::opacity);
        const int mode = integer(*layer, Pin::blendMode);
        result = Texture::Function([=](const Point& p) {
            const Vec3 b = below(p);
            return lerp(b, blend(mode, b, color(p)), opacity(p));
        });
    }
    return result;
}

Texture merge(Texture r, Texture g, Texture b) {
    return Texture::Function([=](const Point& p) { return Vec3{r(p).x, g(p).x, b(p).x}; });
}

Texture channelMap(Compiler& c, Node node) {
    const int from[] = {integer(node, Pin::indexOfRefraction), integer(node, Pin::indexOfRefractionGreen),
                        integer(node, Pin::indexOfRefractionBlue)};
    return unary(c.on(node, Pin::texture), [=](Vec3 v) {
        return Vec3{v[std::clamp(from[0], 0, 2)], v[std::clamp(from[1], 0, 2)], v[std::clamp(from[2], 0, 2)]};
    });
}

// ---- the surface and its surroundings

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

Texture raySwitch(Compiler& c, Node node) {
    const Texture byKind[] = {c.on(node, Pin::texture),  c.on(node, Pin::texture1), c.on(node, Pin::texture2),
                              c.on(node, Pin::texture3), c.on(node, Pin::texture4), c.on(node, Pin::aoRay)};
    return Texture::Function([=](const Point& p) { return byKind[int(p.ray)](p); });
}

Texture attribute(Compiler&, Node node) {
    const NodeState* name = node.input(Pin::attributeName);
    const std::size_t hash = std::hash<std::string_view>{}(name ? text(*name, Attribute::value) : std::string_view{});
    return Texture::Function([=](const Point& p) { return p.shape ? p.shape->attribute(hash, p) : Vec3{}; });
}

Texture triplanar(Compiler& c, Node node) {
    const Texture sides[] = {c.on(node, Pin::textureXPositive), c.on(node, Pin::textureXNegative),
                             c.on(node, Pin::textureYPositive), c.on(node, Pin::textureYNegative),
                             c.on(node, Pin::textureZPositive), c.on(node, Pin::textureZNegative)};
    const float sharpness = std::max(1.F, 100 / std::max(1.F, number(node, Pin::blend)));
    return Texture::Function([=](const Point& p) {
        const Vec3 n = normalize(p.toObject.vector(p.normal));
        const float most = std::max({std::abs(n.x), std::abs(n.y), std::abs(n.z)});
        const Vec3 w = each(n, [&](float v) { return std::pow(std::abs(v) / most, sharpness); });
        Vec3 sum;
        for (int axis = 0; axis < 3; ++axis)
            if (w[axis] > 1e-4F) sum += sides[2 * axis + (n[axis] < 0)](p) * w[axis];
        return sum / (w.x + w.y + w.z);
    });
}

Texture spotDistribution(Compiler&, Node node) {
    const float outer = std::cos(number(node, Pin::outerAngle) * kPi / 360);
    const float inner = std::cos(number(node, Pin::outerAngle) * number(node, Pin::innerAngleRatio) * kPi / 360);
    const Vec3 axis = normalize(triple(node, Pin::target));
    return Texture::Function([=](const Point& p) {
        return Vec3{smoothStep(outer, std::max(inner, outer + 1e-4F), dot(-p.direction, axis))};
    });
}

// Another point of view on the same texture.
template <class Change>
Texture shifted(Texture texture, Change change) {
    return Texture::Function([=](const Point& p) {
        Point moved = p;
        change(moved);
        return texture(moved);
    });
}

float fraction(float v) {
    return v - std::floor(v);
}

// ---- the table

using Make = Texture (*)(Compiler&, Node);

// Types that are missing here pass their first input on.
const std::map<NodeType, Make>& makers() {
    static const std::map<NodeType, Make> table{
        // values
        {NodeType::gaussianSpectrum,
         [](Compiler& c, Node n) {
             const Texture width = c.on(n, Pin::width), power = c.on(n, Pin::power);
             return binary(c.on(n, Pin::wavelength), width, [power](Vec3 at, Vec3 spread) {
                 const Vec3 d = (Vec3{at.x} - Vec3{0.75F, 0.5F, 0.2F}) / (0.15F + spread.x);
                 return each(d, [](float v) { return std::exp(-v * v); }) * power({});
             });
         }},
        {NodeType::randomColor,
         [](Compiler&, Node n) -> Texture {
             return Texture::Function([seed = std::uint32_t(integer(n, Pin::seed))](const Point& p) {
                 return randomColor(mixBits(seed, std::uint32_t(p.instanceId)));
             });
         }},
        {NodeType::instanceRange,
         [](Compiler&, Node n) -> Texture {
             return Texture::Function(
                 [count = float(std::max(1, integer(n, Pin::maximum))), invert = flag(n, Pin::invert)](const Point& p) {
                     const float t = saturate(float(p.instanceId) / count);
                     return Vec3{invert ? 1 - t : t};
                 });
         }},
        {NodeType::instanceHighlight,
         [](Compiler& c, Node n) {
             const Texture on = c.on(n, Pin::operand1), off = c.on(n, Pin::operand2);
             return Texture(
                 Texture::Function([=, id = integer(n, Pin::instanceId), swap = flag(n, Pin::swapColors)](
                                       const Point& p) { return ((p.instanceId == id) != swap ? on : off)(p); }));
         }},
        {NodeType::instanceColor, instanceColor},
        // images
        {NodeType::imageTexture, image},
        {NodeType::alphaImageTexture, image},
        {NodeType::greyscaleImageTexture, image},
        {NodeType::imageTiles, imageTiles},
        // combinations
        {NodeType::mixTexture,
         [](Compiler& c, Node n) {
             const Texture amount = c.on(n, Pin::amount), a = c.on(n, Pin::texture1), b = c.on(n, Pin::texture2);
             return Texture(Texture::Function([=](const Point& p) { return lerp(a(p), b(p), amount(p)); }));
         }},
        {NodeType::cosineMixTexture,
         [](Compiler& c, Node n) {
             const Texture amount = c.on(n, Pin::amount), a = c.on(n, Pin::texture1), b = c.on(n, Pin::texture2);
             return Texture(Texture::Function([=](const Point& p) {
                 return lerp(a(p), b(p), each(amount(p), [](float t) { return (1 - std::cos(t * kPi)) / 2; }));
             }));
         }},
        {NodeType::multiplyTexture,
         [](Compiler& c, Node n) { return binaryPins(c, n, [](Vec3 a, Vec3 b) { return a * b; }); }},
        {NodeType::addTexture,
         [](Compiler& c, Node n) { return binaryPins(c, n, [](Vec3 a, Vec3 b) { return a + b; }); }},
        {NodeType::subtractTexture,
         [](Compiler& c, Node n) { return binaryPins(c, n, [](Vec3 a, Vec3 b) { return a - b; }); }},
        {NodeType::compareTexture,
         [](Compiler& c, Node n) {
             const Texture a = c.on(n, Pin::texture1), b = c.on(n, Pin::texture2), less = c.on(n, Pin::texture3),
                           other = c.on(n, Pin::texture4);
             return Texture(Texture::Function(
                 [=](const Point& p) { return (luminance(a(p)) < luminance(b(p)) ? less : other)(p); }));
         }},
        {NodeType::mathBinary,
         [](Compiler& c, Node n) {
             return binaryPins(c, n,
                               [op = integer(n, Pin::operation)](Vec3 a, Vec3 b) { return binaryMath(op, a, b); });
         }},
        {NodeType::mathUnary,
         [](Compiler& c, Node n) {
             return unary(c.on(n, Pin::texture),
                          [op = integer(n, Pin::operation)](Vec3 a) { return unaryMath(op, a); });
         }},
        {NodeType::compositeTexture, composite},
        {NodeType::triplanarTexture, triplanar},
        {NodeType::raySwitch, raySwitch},
        // colours
        {NodeType::invertTexture,
         [](Compiler& c, Node n) { return unary(c.on(n, Pin::texture), [](Vec3 v) { return Vec3{1} - v; }); }},
        {NodeType::clampTexture,
         [](Compiler& c, Node n) {
             const Texture low = c.on(n, Pin::minimum), high = c.on(n, Pin::maximum), v = c.on(n, Pin::input);
             return Texture(Texture::Function([=](const Point& p) {
                 const Vec3 x = v(p), a = low(p), b = high(p);
                 return Vec3{std::max(a.x, std::min(b.x, x.x)), std::max(a.y, std::min(b.y, x.y)),
                             std::max(a.z, std::min(b.z, x.z))};
             }));
         }},
        {NodeType::colorCorrectionTexture, colorCorrection},
        {NodeType::imageAdjustment, colorCorrection},
        {NodeType::range, mapRange},
        {NodeType::gradientTexture, gradient},
        {NodeType::toonRampTexture, gradient},
        {NodeType::gradientGenerator, gradientGenerator},
        {NodeType::channelPick,
         [](Compiler& c, Node n) {
             return unary(c.on(n, Pin::texture),
                          [i = std::clamp(integer(n, Pin::pickedChannel), 0, 2)](Vec3 v) { return Vec3{v[i]}; });
         }},
        {NodeType::channelMerge,
         [](Compiler& c, Node n) {
             return merge(c.on(n, Pin::texture1), c.on(n, Pin::texture2), c.on(n, Pin::texture3));
         }},
        {NodeType::floatsToColor,
         [](Compiler& c, Node n) {
             return merge(c.on(n, Pin::operand1), c.on(n, Pin::operand2), c.on(n, Pin::operand3));
         }},
        {NodeType::channelMap, channelMap},
        {NodeType::channelInvert,
         [](Compiler& c, Node n) {
             const bool r = flag(n, Pin::invert), g = flag(n, Pin::invertSecondChannel),
                        b = flag(n, Pin::invertThirdChannel);
             return unary(c.on(n, Pin::texture), [=](Vec3 v) {
                 return Vec3{r ? 1 - v.x : v.x, g ? 1 - v.y : v.y, b ? 1 - v.z : v.z};
             });
         }},
        // patterns
        {NodeType::checksMixTexture,
         [](Compiler& c, Node n) {
             return pattern(c, n, [](Vec3 p) {
                 const Vec3 cell = each(p * 2, [](float v) { return std::floor(v + 1e-4F); });
                 return std::fmod(std::abs(cell.x + cell.y + cell.z), 2.F);
             });
         }},
        {NodeType::sawWaveTexture,
         [](Compiler& c, Node n) {
             return pattern(c, n, [o = number(n, Pin::offset)](Vec3 p) { return fraction(p.x + o); });
         }},
        {NodeType::triangleWaveTexture,
         [](Compiler& c, Node n) {
             return pattern(c, n,
                            [o = number(n, Pin::offset)](Vec3 p) { return 1 - std::abs(2 * fraction(p.x + o) - 1); });
         }},
        {NodeType::sineWaveTexture,
         [](Compiler& c, Node n) {
             return pattern(
                 c, n, [o = number(n, Pin::offset)](Vec3 p) { return 0.5F + 0.5F * std::sin(2 * kPi * (p.x + o)); });
         }},
        {NodeType::noiseTexture, noiseTexture},
        {NodeType::turbulenceTexture,
         [](Compiler& c, Node n) {
             return pattern(c, n, [octaves = integer(n, Pin::octaves), gain = number(n, Pin::omega)](Vec3 p) {
                 return saturate(2 * fractalNoise(p, octaves, 2, gain, true));
             });
         }},
        {NodeType::marbleTexture,
         [](Compiler& c, Node n) {
             return pattern(c, n, [octaves = integer(n, Pin::octaves), gain = number(n, Pin::omega)](Vec3 p) {
                 return 0.5F + 0.5F * std::sin(2 * kPi * (p.x + 2 * fractalNoise(p, octaves, 2, gain)));
             });
         }},
        {NodeType::ridgedFractal,
         [](Compiler& c, Node n) {
             return pattern(c, n,
                            [octaves = integer(n, Pin::octaves), lacunarity = number(n, Pin::lacunarity)](Vec3 p) {
                                return ridgedNoise(p, octaves, lacunarity, 0.5F);
                            });
         }},
        {NodeType::hostNoiseTexture, fractalTexture},
        {NodeType::fractalNoise, fractalTexture},
        {NodeType::fractalFlowNoise, fractalTexture},
        {NodeType::randomMap,
         [](Compiler& c, Node n) {
             return unary(c.on(n, Pin::input),
                          [scale = float(integer(n, Pin::inputScale))](Vec3 v) { return Vec3{cellValue(v * scale)}; });
         }},
        // the surface
        {NodeType::falloffMap, falloff},
        {NodeType::polygonSide,
         [](Compiler&, Node n) -> Texture {
             return Texture::Function(
                 [i = flag(n, Pin::invert)](const Point& p) { return Vec3{p.backSide != i ? 0.F : 1.F}; });
         }},
        {NodeType::wCoordinate,
         [](Compiler&, Node) -> Texture { return Texture::Function([](const Point& p) { return Vec3{p.uvw.z}; }); }},
        {NodeType::uvCoordinate,
         [](Compiler& c, Node n) -> Texture {
             return Texture::Function([uvw = c.projectionOf(n)](const Point& p) { return uvw(p); });
         }},
        {NodeType::normal,
         [](Compiler&, Node n) -> Texture {
             return Texture::Function([system = integer(n, Pin::coordinateSystem), type = integer(n, Pin::normalType),
                                       unit = flag(n, Pin::normalize)](const Point& p) {
                 const Vec3 v = inCoordinates(system,
                                              type == 0   ? p.geometricNormal
                                              : type == 1 ? p.smoothNormal
                                                          : p.normal,
                                              p);
                 return unit ? v * 0.5F + Vec3{0.5F} : v;
             });
         }},
        {NodeType::rayDirection,
         [](Compiler&, Node n) -> Texture {
             return Texture::Function([system = integer(n, Pin::coordinateSystem)](const Point& p) {
                 return inCoordinates(system, p.direction, p);
             });
         }},
        {NodeType::position,
         [](Compiler&, Node n) -> Texture {
             return Texture::Function([system = integer(n, Pin::coordinateSystem)](const Point& p) {
                 return system == object ? p.object : p.position;
             });
         }},
        {NodeType::surfaceTangentDpdu,
         [](Compiler&, Node) -> Texture { return Texture::Function([](const Point& p) { return p.tangentU; }); }},
        {NodeType::surfaceTangentDpdv,
         [](Compiler&, Node) -> Texture { return Texture::Function([](const Point& p) { return p.tangentV; }); }},
        {NodeType::samplePosition,
         [](Compiler&, Node) -> Texture {
             return Texture::Function([](const Point& p) { return Vec3{p.screen.x, p.screen.y, 0}; });
         }},
        {NodeType::zDepth,
         [](Compiler&, Node n) -> Texture {
             return Texture::Function([measured = measuredBy(n)](const Point& p) { return measured(p.distance); });
         }},
        {NodeType::relativeDistance, relativeDistance},
        {NodeType::objectLayerColor,
         [](Compiler&, Node) -> Texture { return Texture::Function([](const Point& p) { return p.layerColor; }); }},
        {NodeType::colorAttribute, attribute},
        {NodeType::floatAttribute, attribute},
        {NodeType::spotlightDistribution, spotDistribution},
        {NodeType::uvwTransform,
         [](Compiler& c, Node n) {
             return shifted(c.on(n, Pin::texture), [inverse = transformOf(n.input(Pin::transform)).inverse()](
                                                       Point& p) { p.uvw = inverse.point(p.uvw); });
         }},
        {NodeType::oslTexture, scriptTexture},
        {NodeType::dirtTexture, dirt},
        {NodeType::curvatureTexture, curvature},
    };
    return table;
}

constexpr int kMaxDepth = 200; // of a tree; deeper ones are cut

} // namespace

Texture TextureCompiler::compile(const NodeState& node) {
    if (isValueNode(node.type)) return triple(node.attribute(Attribute::value));
    if (const auto known = compiled.find(&node); known != compiled.end()) return known->second;
    Texture result;
    if (depth >= kMaxDepth) return result;
    ++depth;
    if (const auto maker = makers().find(node.type); maker != makers().end()) {
        result = maker->second(*this, node);
    } else if (const MakeTexture draw = findPattern(node.type)) {
        result = draw(*this, node);
    } else {
        for (std::size_t i = 0; i < node.inputs.size(); ++i)
            if (node.inputAt(i)) {
                result = onInput(node, i);
                break;
            }
    }
    --depth;
    compiled.emplace(&node, result);
    return result;
}

Texture TextureCompiler::on(const NodeState& node, Pin pin) {
    const int input = staticInputIndex(node.type, pin);
    return input < 0 ? triple(defaultOf(node.type, pin)) : onInput(node, std::size_t(input));
}
Texture TextureCompiler::onInput(const NodeState& node, std::size_t input) {
    const NodeState* on = node.inputAt(input);
    return on ? compile(*on) : triple(defaultOf(node.type, input));
}

} // namespace Lumora::Render
