#include "render/image.h"

#include <OpenImageIO/imageio.h>

namespace Lumora::Render {

float sRgbToLinear(float v) {
    return v <= 0.04045F ? v / 12.92F : std::pow((v + 0.055F) / 1.055F, 2.4F);
}
float linearToSRgb(float v) {
    return v <= 0.0031308F ? v * 12.92F : 1.055F * std::pow(v, 1 / 2.4F) - 0.055F;
}

namespace {

constexpr Attribute kSource[] = {Attribute::pixelData, Attribute::pixelSize, Attribute::pixelFormat,
                                 Attribute::fileName, Attribute::reload};
constexpr int kFloatPixels = 2;

float decode(float v, Image::Curve curve, float gamma) {
    switch (curve) {
    case Image::Curve::sRgb:
        return sRgbToLinear(v);
    case Image::Curve::gamma:
        return v > 0 ? std::pow(v, gamma) : v;
    case Image::Curve::none:
        break;
    }
    return v;
}

int wrapped(int i, int size, Repeat repeat) {
    if (repeat == Repeat::clamp) return std::clamp(i, 0, size - 1);
    const int period = repeat == Repeat::mirror ? 2 * size : size;
    i = ((i % period) + period) % period;
    return i < size ? i : period - 1 - i;
}

} // namespace

std::shared_ptr<const Image> Image::load(const NodeState& node, Curve curve, float gamma) {
    auto image = std::make_shared<Image>();
    image->curve = curve;
    image->gamma = gamma;
    const auto pixels = array<std::uint8_t>(node, Attribute::pixelData);
    const auto size = array<std::int32_t>(node, Attribute::pixelSize);
    if (!pixels.empty() && size.size() >= 2 && size[0] > 0 && size[1] > 0) {
        const std::size_t values = std::size_t(size[0]) * size[1] * 4;
        const bool floats = integer(node, Attribute::pixelFormat, 0) == kFloatPixels;
        if (pixels.size() < values * (floats ? sizeof(float) : 1)) return nullptr;
        image->columns = size[0];
        image->rows = size[1];
        if (floats) {
            image->large.resize(values);
            std::copy_n(pixels.data(), values * sizeof(float), reinterpret_cast<std::uint8_t*>(image->large.data()));
        } else {
            image->small.assign(pixels.begin(), pixels.begin() + std::ptrdiff_t(values));
        }
    } else if (const std::string path{text(node, Attribute::fileName)}; path.empty() || !image->read(path)) {
        return nullptr;
    }
    for (int i = 0; i < 256; ++i) image->linear[i] = decode(static_cast<float>(i) / 255, curve, gamma);
    for (float& v : image->large) v = std::isfinite(v) ? v : 0;
    return image;
}

bool Image::read(const std::string& path) {
    try {
        const auto input = OIIO::ImageInput::open(path);
        if (!input) {
            OIIO::geterror(); // else it is kept for the thread's next caller
            return false;
        }
        const OIIO::ImageSpec& spec = input->spec();
        if (spec.width <= 0 || spec.height <= 0 || spec.nchannels <= 0 || spec.depth > 1) return false;
        columns = spec.width;
        rows = spec.height;
        channels = std::min(spec.nchannels, 4);
        topFirst = true;
        const std::size_t values = std::size_t(columns) * rows * channels;
        const bool floats = spec.format != OIIO::TypeDesc::UINT8;
        if (floats)
            large.resize(values);
        else
            small.resize(values);
        return floats ? input->read_image(0, 0, 0, channels, OIIO::TypeDesc::FLOAT, large.data())
                      : input->read_image(0, 0, 0, channels, OIIO::TypeDesc::UINT8, small.data());
    } catch (const std::exception&) {
        return false;
    }
}

Texel Image::pixel(int column, int row) const {
    const std::size_t index = (std::size_t(topFirst ? rows - 1 - row : row) * columns + column) * channels;
    const auto value = [&](int c) {
        return small.empty() ? decode(large[index + c], curve, gamma) : linear[small[index + c]];
    };
    const auto alpha = [&](int c) {
        return small.empty() ? large[index + c] : static_cast<float>(small[index + c]) / 255;
    };
    if (channels < 3) return {Vec3{value(0)}, channels == 2 ? alpha(1) : 1};
    return {{value(0), value(1), value(2)}, channels == 4 ? alpha(3) : 1};
}

Texel Image::at(float u, float v, Repeat repeat) const {
    if ((repeat == Repeat::black || repeat == Repeat::white) && (u < 0 || u > 1 || v < 0 || v > 1))
        return {Vec3{repeat == Repeat::white ? 1.F : 0.F}, 0};
    if (!std::isfinite(u + v) || std::abs(u) > 1e6F || std::abs(v) > 1e6F) u = v = 0;
    const float x = u * static_cast<float>(columns) - 0.5F, y = v * static_cast<float>(rows) - 0.5F;
    const float x0 = std::floor(x), y0 = std::floor(y);
    Texel result{{}, 0};
    for (int i = 0; i < 4; ++i) {
        const int dx = i & 1, dy = i >> 1;
        const float weight = (dx ? x - x0 : 1 - x + x0) * (dy ? y - y0 : 1 - y + y0);
        if (weight == 0) continue;
        const Texel t = pixel(wrapped(static_cast<int>(x0) + dx, columns, repeat),
                              wrapped(static_cast<int>(y0) + dy, rows, repeat));
        result.color += t.color * weight;
        result.alpha += t.alpha * weight;
    }
    return result;
}

std::shared_ptr<const Image> ImageCache::get(const NodeState& node, Image::Curve curve, float gamma) {
    std::vector<AttributeRef> source;
    for (const Attribute id : kSource) source.push_back(node.attributeRef(id));
    const std::lock_guard lock(mutex);
    for (const Entry& entry : entries)
        if (entry.source == source && entry.curve == curve && entry.gamma == gamma) return entry.image;
    entries.push_back({std::move(source), curve, gamma, Image::load(node, curve, gamma)});
    return entries.back().image;
}

void ImageCache::dropUnused() {
    const std::lock_guard lock(mutex);
    std::erase_if(entries, [](const Entry& entry) { return entry.image && entry.image.use_count() == 1; });
}

std::array<std::uint32_t, 4> ImageCache::countByFormat() const {
    const std::lock_guard lock(mutex);
    std::array<std::uint32_t, 4> counts{};
    for (const Entry& entry : entries)
        if (entry.image) ++counts[(entry.image->isGrey() ? 2 : 0) + (entry.image->isFloat() ? 1 : 0)];
    return counts;
}

std::size_t ImageCache::bytes() const {
    const std::lock_guard lock(mutex);
    std::size_t sum = 0;
    for (const Entry& entry : entries)
        if (entry.image) sum += entry.image->bytes();
    return sum;
}

} // namespace Lumora::Render
