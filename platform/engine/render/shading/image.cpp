#include "render/shading/image.h"

#include "control/log.h"
#include "files/codec.h"
#include "platform/regularFile.h"

#include <filesystem>
#include <sstream>
#include <sys/stat.h>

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
    default:
        return v;
    }
}

// From other primaries to ours.
Vec3 converted(Vec3 v, Image::Curve curve) {
    if (curve == Image::Curve::aces20651)
        return {2.5217F * v.x - 1.1341F * v.y - 0.3876F * v.z, -0.2765F * v.x + 1.3727F * v.y - 0.0962F * v.z,
                -0.0154F * v.x - 0.1530F * v.y + 1.1684F * v.z};
    if (curve == Image::Curve::acesCg)
        return {1.7051F * v.x - 0.6218F * v.y - 0.0833F * v.z, -0.1303F * v.x + 1.1408F * v.y - 0.0105F * v.z,
                -0.0240F * v.x - 0.1290F * v.y + 1.1530F * v.z};
    return v;
}

} // namespace

int wrapped(int i, int size, Repeat repeat) {
    if (repeat == Repeat::clamp) return std::clamp(i, 0, size - 1);
    const int period = repeat == Repeat::mirror ? 2 * size : size;
    i = ((i % period) + period) % period;
    return i < size ? i : period - 1 - i;
}

Image::Curve curveOf(int colorSpace) {
    constexpr Image::Curve kSpaces[] = {Image::Curve::none, Image::Curve::sRgb, Image::Curve::gamma,
                                        Image::Curve::aces20651, Image::Curve::acesCg};
    return colorSpace >= 0 && colorSpace < int(std::size(kSpaces)) ? kSpaces[colorSpace] : Image::Curve::automatic;
}

Vec3 decoded(Vec3 v, Image::Curve curve, float gamma) {
    return converted(each(v, [&](float x) { return decode(x, curve, gamma); }), curve);
}

std::shared_ptr<const Image> Image::load(const NodeState& node, Curve curve, float gamma, std::size_t file) {
    auto image = std::make_shared<Image>();
    image->curve = curve;
    image->gamma = gamma;
    const auto pixels = array<std::uint8_t>(node, Attribute::pixelData);
    const auto size = array<std::int32_t>(node, Attribute::pixelSize);
    if (!pixels.empty() && size.size() >= 2 && size[0] > 0 && size[1] > 0) {
        const std::size_t values = std::size_t(size[0]) * size[1] * 4;
        const bool floats = integer(node, Attribute::pixelFormat) == kFloatPixels;
        if (pixels.size() < values * (floats ? sizeof(float) : 1)) return nullptr;
        image->columns = size[0];
        image->rows = size[1];
        if (floats) {
            image->large.resize(values);
            std::copy_n(pixels.data(), values * sizeof(float), reinterpret_cast<std::uint8_t*>(image->large.data()));
        } else {
            image->small.assign(pixels.begin(), pixels.begin() + std::ptrdiff_t(values));
        }
    } else {
        const auto files = array<std::string>(node, Attribute::fileName);
        if (file >= files.size() || files[file].empty()) return nullptr;
        if (!image->readPhotometric(files[file]) && !image->read(files[file])) {
            if (std::filesystem::exists(files[file])) // else whoever sent its name has looked for it
                logWarning("The image cannot be read and stays black: " + files[file]);
            return nullptr;
        }
    }
    // Files with fractions hold light as it is.
    if (image->fractions && (curve == Curve::automatic || curve == Curve::gamma)) image->curve = Curve::none;
    if (image->curve == Curve::automatic) image->curve = Curve::sRgb;
    for (int i = 0; i < 256; ++i) image->linear[i] = decode(static_cast<float>(i) / 255, image->curve, gamma);
    for (float& v : image->large) v = std::isfinite(v) ? v : 0;
    return image;
}

// The text format of lamp makers: a header, a line with the tilt, then numbers.
bool Image::readPhotometric(const std::string& path) {
    std::ifstream file = openRegular(path, kLargestText);
    std::string line;
    if (!std::getline(file, line) || line.rfind("IES", 0) != 0) return false;
    while (std::getline(file, line) && line.rfind("TILT=", 0) != 0) {
    }
    if (line.rfind("TILT=NONE", 0) != 0) return false;
    std::string numbers{std::istreambuf_iterator<char>(file), {}};
    std::replace(numbers.begin(), numbers.end(), ',', ' ');
    std::istringstream in(numbers);
    in.imbue(std::locale::classic());
    constexpr std::size_t kMostAngles = 1000;
    float header[13]; // the fourth and fifth count the angles
    for (float& v : header) in >> v;
    if (!in || !(header[3] >= 1 && header[3] <= kMostAngles && header[4] >= 1 && header[4] <= kMostAngles))
        return false;
    std::vector<float> up(static_cast<std::size_t>(header[3])), around(static_cast<std::size_t>(header[4])),
        light(up.size() * around.size());
    for (auto* values : {&up, &around, &light})
        for (float& v : *values) in >> v;
    const float most = *std::max_element(light.begin(), light.end());
    if (!in || !(most > 0)) return false;

    constexpr int kColumns = 72, kRows = 90;
    columns = kColumns;
    rows = kRows;
    channels = 1;
    photometric = fractions = true;
    const auto find = [](const std::vector<float>& angles, float at, float& share) {
        std::size_t i = 1;
        while (i + 1 < angles.size() && angles[i] < at) ++i;
        if (angles.size() < 2) return share = 0, std::size_t(0);
        share = saturate((at - angles[i - 1]) / std::max(1e-6F, angles[i] - angles[i - 1]));
        return i - 1;
    };
    for (int row = 0; row < kRows; ++row)
        for (int column = 0; column < kColumns; ++column) {
            const float angle = 180 - (float(row) + 0.5F) * 180 / kRows;
            float turn = (float(column) + 0.5F) * 360 / kColumns, a = 0, b = 0;
            // Lamps that are alike on both sides give a half or a quarter.
            if (around.back() <= 180 && turn > 180) turn = 360 - turn;
            if (around.back() <= 90 && turn > 90) turn = 180 - turn;
            const std::size_t i = find(up, angle, a), j = find(around, turn, b);
            const auto at = [&](std::size_t x, std::size_t y) {
                return light[std::min(y, around.size() - 1) * up.size() + std::min(x, up.size() - 1)];
            };
            const bool lit = angle >= up.front() && angle <= up.back();
            large.push_back(
                lit ? lerp(lerp(at(i, j), at(i + 1, j), a), lerp(at(i, j + 1), at(i + 1, j + 1), a), b) / most : 0);
        }
    return true;
}

bool Image::read(const std::string& path) {
    ImageFile file;
    if (!imageCodec().read(path.c_str(), file)) return false;
    columns = file.width;
    rows = file.height;
    channels = int(file.channels.size());
    fractions = file.depth >= ImageFile::halves;
    topFirst = true;
    small = std::move(file.small);
    large = std::move(file.large);
    return true;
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
    return {converted({value(0), value(1), value(2)}, curve), channels == 4 ? alpha(3) : 1};
}

Texel Image::at(float u, float v, Borders borders) const {
    return between(u, v, columns, rows, borders, [this](int column, int row) { return pixel(column, row); });
}

ImageCache::FileState ImageCache::stateOf(const NodeState& node, std::size_t file) {
    const auto files = array<std::string>(node, Attribute::fileName);
    if (!array<std::uint8_t>(node, Attribute::pixelData).empty() || file >= files.size()) return {};
    struct stat found;
    if (stat(files[file].c_str(), &found) != 0) return {};
    return {files[file], found.st_ino, found.st_size, found.st_ctim.tv_sec, found.st_ctim.tv_nsec};
}

std::shared_ptr<const Image> ImageCache::get(const NodeState& node, Image::Curve curve, float gamma, std::size_t file) {
    std::vector<AttributeRef> source;
    for (const Attribute id : kSource) source.push_back(node.attributeRef(id));
    const std::lock_guard lock(mutex);
    for (const Entry& entry : entries)
        if (entry.source == source && entry.curve == curve && entry.gamma == gamma && entry.file == file)
            return entry.image;
    const FileState state = stateOf(node, file);
    const auto same = std::find_if(entries.begin(), entries.end(), [&](const Entry& entry) {
        return !state.path.empty() && entry.read == state && entry.curve == curve && entry.gamma == gamma;
    });
    std::shared_ptr<const Image> image;
    if (same == entries.end()) {
        image = Image::load(node, curve, gamma, file);
    } else { // with a count of its own, which tells when this entry is no longer used
        const auto shared = std::make_shared<const std::shared_ptr<const Image>>(same->image);
        image = {shared, shared->get()};
    }
    entries.push_back({std::move(source), curve, gamma, file, state, std::move(image)});
    return entries.back().image;
}

std::set<const Image*> ImageCache::distinct() const {
    std::set<const Image*> images;
    for (const Entry& entry : entries)
        if (entry.image) images.insert(entry.image.get());
    return images;
}

void ImageCache::dropUnused() {
    const std::lock_guard lock(mutex);
    // Who shares an image comes after the one that has read it.
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        // Without an image only the attributes tell: files that are missing are not looked for at each edit.
        const auto isGone = [](const AttributeRef& attribute) { return attribute && attribute.use_count() == 1; };
        const bool isUsed = entry->image ? entry->image.use_count() > 1 : std::ranges::none_of(entry->source, isGone);
        if (!isUsed) *entry = {};
    }
    std::erase_if(entries, [](const Entry& entry) { return entry.source.empty(); });
}

std::array<std::uint32_t, 4> ImageCache::countByFormat() const {
    const std::lock_guard lock(mutex);
    std::array<std::uint32_t, 4> counts{};
    for (const Image* image : distinct()) ++counts[(image->isGrey() ? 2 : 0) + (image->isFloat() ? 1 : 0)];
    return counts;
}

std::size_t ImageCache::bytes() const {
    const std::lock_guard lock(mutex);
    std::size_t sum = 0;
    for (const Image* image : distinct()) sum += image->bytes();
    return sum;
}

} // namespace Lumora::Render
