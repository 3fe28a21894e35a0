// Images, and what treats other textures as one.
#include "files/colors.h"
#include "render/shading/textures/drawing.h"
#include "render/world/world.h"

namespace Lumora::Render {

namespace {

using Compiler = TextureCompiler;
using Node = const NodeState&;

// Only for a space of the colour configuration.
auto spaceOf(Node node) {
    const NodeState* on = node.input(Pin::colorSpace);
    const bool isOwn = on && integer(*on, Attribute::colorSpace) == namedColorSpace::ocio;
    return convertFromSpace(isOwn ? std::string(text(*on, Attribute::ocioColorSpaceName)) : std::string());
}

std::shared_ptr<const Image> pixelsOf(Compiler& c, Node node, std::size_t file = 0) {
    const NodeState* on = node.input(Pin::colorSpace);
    const Image::Curve curve = spaceOf(node)
                                   ? Image::Curve::none
                                   : curveOf(on ? integer(*on, Attribute::colorSpace) : namedColorSpace::linearSRgb);
    const bool hasGamma = curve == Image::Curve::gamma && !c.readsNormals;
    return c.images.get(node, curve, hasGamma ? number(node, Pin::gamma) : 1, file);
}

// Where a lamp's measured light is looked up: by the angle to its axis.
Vec3 fromAxis(const Point& p) {
    const Frame lamp(p.geometricNormal, p.toObject.transposed({1, 0, 0})); // turns with it
    const Vec3 away = lamp.toLocal(-p.direction);
    return {std::atan2(away.y, away.x) / (2 * kPi) + 0.5F, 1 - std::acos(std::clamp(away.z, -1.F, 1.F)) / kPi, 0};
}

// What an image node makes of its pixels.
template <class Look>
Texture shown(Compiler& c, Node node, Look look, bool hasAlpha = true) {
    const Texture power = c.on(node, Pin::power);
    const bool invert = flag(node, Pin::invert);
    const Vec3 none = c.readsNormals && node.type == NodeType::imageTexture ? Vec3{0.5F, 0.5F, 1} : Vec3{};
    // Without an alpha channel the brightness stands for it.
    const bool isGrey = node.type == NodeType::alphaImageTexture && !hasAlpha;
    return Texture::Function(
        [=, type = isGrey ? NodeType::greyscaleImageTexture : node.type, toLinear = spaceOf(node)](const Point& p) {
            Texel t = look(p);
            if (toLinear) {
                float pixel[] = {t.color.x, t.color.y, t.color.z, 1};
                toLinear(pixel, 1);
                t.color = {pixel[0], pixel[1], pixel[2]};
            }
            const Vec3 v = type == NodeType::alphaImageTexture       ? Vec3{t.alpha}
                           : type == NodeType::greyscaleImageTexture ? Vec3{luminance(t.color)}
                                                                     : t.color;
            return lerp(none, invert ? Vec3{1} - v : v, power(p));
        });
}

Borders bordersOf(Node node) {
    const int all = integer(node, Pin::repetitionMode);
    const auto border = [&](Pin pin) { return Repeat(std::clamp(all ? all : integer(node, pin), 0, 4)); };
    return {border(Pin::borderU), border(Pin::borderV)};
}

Texture image(Compiler& c, Node node) {
    const auto pixels = pixelsOf(c, node);
    if (!pixels) return Vec3{};
    if (pixels->isPhotometric())
        return shown(c, node, [=](const Point& p) {
            const Vec3 at = fromAxis(p);
            return pixels->at(at.x, at.y, Repeat::clamp);
        });
    const auto look = [=, borders = bordersOf(node), uvw = c.projectionOf(node)](const Point& p) {
        const Vec3 at = uvw(p);
        return pixels->at(at.x, at.y, borders);
    };
    return shown(c, node, look, pixels->hasAlpha());
}

} // namespace

Texture imageAlpha(TextureCompiler& c, const NodeState& node) {
    const auto pixels = pixelsOf(c, node);
    if (!pixels || pixels->isPhotometric()) return 1.F;
    return Texture::Function([=, borders = bordersOf(node), uvw = c.projectionOf(node)](const Point& p) {
        const Vec3 at = uvw(p);
        return Vec3{pixels->at(at.x, at.y, borders).alpha};
    });
}

namespace {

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
// 100 pixels wide; in other images only the first hundred of them find theirs.
Texture instanceColor(Compiler& c, Node node) {
    constexpr int kMergedWidth = 100;
    const auto pixels = pixelsOf(c, node);
    if (!pixels) return Vec3{1};
    return shown(c, node, [=](const Point& p) {
        const int width = pixels->width(), height = pixels->height();
        int i = p.instanceId;
        if (p.cloneUv.x > 0) {
            const int column = int(p.cloneUv.x * kMergedWidth);
            if (width == kMergedWidth)
                i = int(p.cloneUv.y * float(height)) * kMergedWidth + column;
            else if (i % kMergedWidth != column) // it is not the clone's own
                i = column;
        }
        i = std::clamp(i, 0, width * height - 1);
        return pixels->pixel(i % width, i / width);
    });
}

struct Grid {
    explicit Grid(Node node) {
        const Vec3 size = triple(node, Pin::resolution);
        columns = std::max(1, int(size.x));
        rows = std::max(1, int(size.y));
    }
    int columns, rows;
};

// Another texture as an image that was made of it. Only the pixels that are looked at are worked out, each time anew,
// at one of the points whose mean they hold.
Texture baked(Compiler& c, Node node) {
    const Texture source = c.on(node, Pin::texture);
    if (!flag(node, Pin::enabled)) return source;
    const float power = number(node, Pin::power), gamma = number(node, Pin::gamma) / kScreenGamma,
                points = float(std::max(1, integer(node, Pin::samplingRate)));
    return Texture::Function(
        [=, size = Grid(node), borders = bordersOf(node), uvw = c.projectionOf(node)](const Point& p) {
            const Vec3 at = uvw(p);
            Point place = p;
            const float i = std::floor(randomPair(p, 0).x * points); // the first one is the middle
            const Vec2 within{fraction(0.5F + i * 0.7548777F), fraction(0.5F + i * 0.5698403F)};
            const Texel found = between(at.x, at.y, size.columns, size.rows, borders, [&](int column, int row) {
                place.uvw = {(float(column) + within.x) / float(size.columns),
                             (float(row) + within.y) / float(size.rows), 0};
                return Texel{source(place)};
            });
            return power * each(found.color, [&](float v) { return v > 0 ? std::pow(v, gamma) : v; });
        });
}

// Patches of a texture around the corners of a grid of triangles, each moved, turned and scaled at random: no
// repetition is seen.
Texture chaos(Compiler& c, Node node) {
    const Texture source = c.on(node, Pin::texture);
    const float patch = std::max(0.01F, number(node, Pin::coverage)), scales = number(node, Pin::scaleVariation),
                exponent = std::max(0.F, number(node, Pin::blendingExponent)),
                turn = float(integer(node, Pin::maximumRotation)) * kPi / 180;
    const auto seed = std::uint32_t(integer(node, Pin::seed));
    const Affine inverse = transformOf(node.input(Pin::chaosTransform)).inverse();
    return Texture::Function([=, size = Grid(node)](const Point& p) {
        constexpr float kLean = 0.57735F, kUp = 1.1547F; // from squares to triangles
        const Vec3 at = inverse.point(p.uvw);
        const float x = (at.x - at.y * kLean) / patch, y = at.y * kUp / patch, i = std::floor(x), j = std::floor(y);
        const bool upper = x - i + y - j > 1;
        const struct {
            float x, y, weight;
        } corners[] = {{i + float(upper), j + float(upper), std::abs(1 - (x - i) - (y - j))},
                       {i + 1, j, upper ? 1 - (y - j) : x - i},
                       {i, j + 1, upper ? 1 - (x - i) : y - j}};
        Point place = p;
        Vec3 sum;
        float all = 0;
        for (const auto& corner : corners) {
            const std::uint32_t h = mixBits(patterns::whole(corner.x), mixBits(patterns::whole(corner.y), seed));
            const auto random = [h](std::uint32_t kind) { return toUnit(mixBits(h, kind)); };
            const Vec2 middle{(corner.x + corner.y / 2) * patch, corner.y * patch / kUp};
            const Vec2 way = turned({at.x - middle.x, at.y - middle.y}, turn * (random(1) - 0.5F));
            const float scale = std::exp2(scales * (2 * random(2) - 1));
            const auto snapped = [](float v, int pixels) {
                return (std::floor(v * float(pixels)) + 0.5F) / float(pixels);
            };
            place.uvw = {snapped(way.x * scale + random(3), size.columns),
                         snapped(way.y * scale + random(4), size.rows), at.z};
            const float weight = std::pow(std::max(1e-6F, corner.weight), exponent);
            sum += source(place) * weight;
            all += weight;
        }
        return sum / all;
    });
}

// The values of a volume's grid, which fills the unit of the texture coordinates.
Texture volume(Compiler& c, Node node) {
    constexpr Attribute kChannels[] = {Attribute::scatterChannel,   Attribute::absorptionChannel,
                                       Attribute::emissionChannel,  Attribute::velocityXChannel,
                                       Attribute::velocityYChannel, Attribute::velocityZChannel};
    const NodeState* file = node.input(Pin::geometry);
    const int grid = integer(node, Pin::gridId) - 1;
    if (!file || grid < 0 || grid >= int(std::size(kChannels))) return Vec3{};
    Volume v;
    v.resolution = triple(*file, Attribute::gridResolution);
    v.values = file->attributeRef(Attribute::gridValues);
    const float cells = v.resolution.x * v.resolution.y * v.resolution.z;
    const std::size_t values = array<float>(v.values.get()).size();
    if (cells < 1 || float(values) < cells) return Vec3{};
    v.channels = int(float(values) / cells);
    v.channel[0] = integer(*file, kChannels[grid]);
    return Texture::Function([=, uvw = c.projectionOf(node)](const Point& p) {
        const Vec3 at = uvw(p);
        const bool inside = saturate(at) == at;
        return Vec3{inside ? v.value(0, at * v.resolution) : 0};
    });
}

constexpr Drawing kDrawings[] = {
    {NodeType::imageTexture, image},          {NodeType::alphaImageTexture, image},
    {NodeType::greyscaleImageTexture, image}, {NodeType::imageTiles, imageTiles},
    {NodeType::instanceColor, instanceColor}, {NodeType::bakingTexture, baked},
    {NodeType::chaosTexture, chaos},          {NodeType::volumeToTexture, volume},
};

} // namespace

constinit const std::span<const Drawing> drawings::images = kDrawings;

} // namespace Lumora::Render
