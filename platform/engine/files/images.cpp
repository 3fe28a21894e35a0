// Image files: what a file offers, and render results saved as PNG and EXR.

#include "control/engine.h"
#include "files/codec.h"
#include "files/mattes.h"
#include "lumora/files.h"
#include "render/vector.h"

#include <algorithm>
#include <filesystem>
#include <set>

namespace Lumora {
namespace {

std::string compressionName(std::int32_t compression, float level) {
    constexpr const char* names[] = {"zip",   "none", "rle",  "zips", "zip", "piz",
                                     "pxr24", "b44",  "b44a", "dwaa", "dwab"};
    std::string name = compression > 0 && compression < std::int32_t(std::size(names)) ? names[compression] : names[0];
    if (name.starts_with("dwa") && level > 0) name += ":" + std::to_string(int(level));
    return name;
}

// Writes a second file first: the old one stays until the new one is whole.
bool save(const std::string& path, const ImageFile& image) {
    if (path.empty()) return false;
    const std::filesystem::path target(path);
    std::filesystem::path partial = target;
    partial.replace_filename(".part-" + target.filename().string());
    std::error_code error;
    const std::string failure = imageCodec().write(partial.c_str(), image);
    if (failure.empty()) std::filesystem::rename(partial, target, error);
    if (failure.empty() && !error) return true;
    logLine("Saving " + path + " failed: " + (failure.empty() ? error.message() : failure));
    std::filesystem::remove(partial, error);
    return false;
}

std::string withSuffix(const char* path, const char* suffix) {
    const std::string name = path ? path : "";
    return name.empty() || !std::filesystem::path(name).extension().empty() ? name : name + suffix;
}

// The bits of its numbers are ids: fewer of them name nothing.
bool holdsIds(std::int32_t pass) {
    return pass >= renderPass::cryptoMaterialNodeName && pass <= renderPass::cryptoUserInstanceId;
}

// Ids lose their meaning with a single bit.
bool keepsFloats(const std::string& compression) {
    return compression != "pxr24" && !compression.starts_with("dwa");
}

// Layers of an EXR file: the beauty has the plain channels, others have theirs behind their name.
struct Layers {
    std::vector<std::string> channels;
    std::vector<bool> exact; // channels of ids
    std::vector<FloatPicture> pictures;
    std::vector<std::pair<std::string, std::string>> entries;

    Layers(const RenderPassExport* passes, std::uint32_t count, const PictureForm& form) {
        const Engine* engine = Engine::get();
        if (!engine || !passes) return;
        std::set<std::string> names;
        for (const RenderPassExport& pass : std::span(passes, count)) {
            auto picture = renderedPicture(engine->renderer, pass.passId, form);
            if (!picture || (!pictures.empty() && (picture->width != width() || picture->height != height()))) continue;
            std::string name = pass.name && *pass.name ? pass.name : ApiInfo::renderPassName(pass.passId);
            for (char& c : name)
                if (c == '.') c = '_'; // separates the layer from its channel
            const bool plain = pass.passId == renderPass::beauty && names.insert("").second;
            if (!plain)
                for (std::string base = name + " "; !names.insert(name).second;)
                    name = base + std::to_string(names.size());
            if (holdsIds(pass.passId)) {
                std::replace(name.begin(), name.end(), ' ', '_');
                const auto more = describeMatte(name, picture->pixels);
                entries.insert(entries.end(), more.begin(), more.end());
                name += "00"; // the ids that cover most
            }
            for (const char* channel : {"R", "G", "B", "A"}) channels.push_back(plain ? channel : name + "." + channel);
            exact.resize(channels.size(), holdsIds(pass.passId));
            pictures.push_back(std::move(*picture));
        }
    }
    std::uint32_t width() const { return pictures.front().width; }
    std::uint32_t height() const { return pictures.front().height; }
};

bool saveDeep(const char* path, const RenderPassExport* passes, std::uint32_t count, const OutputColorSpace& colorSpace,
              std::int32_t compression) {
    const Engine* engine = Engine::get();
    const auto deep = engine ? engine->renderer.deepPicture() : nullptr;
    if (!deep || deep->width <= 0 || deep->height <= 0) return false;
    const ColorOutput output = ColorOutput::make(colorSpace);

    // The other passes have no depth: the first sample of a pixel has the whole value, so that they add up to it.
    std::vector<RenderPassExport> others;
    for (const RenderPassExport& pass : std::span(passes, passes ? count : 0))
        if (pass.passId != renderPass::beauty) others.push_back(pass);
    if (!passes)
        for (const int pass : deep->passes) others.push_back({pass, nullptr});
    Layers layers(others.data(), std::uint32_t(others.size()),
                  PictureForm(bufferType::floats, colorSpace, premultipliedAlpha::linearized));
    if (!layers.pictures.empty() && (int(layers.width()) != deep->width || int(layers.height()) != deep->height))
        layers = Layers(nullptr, 0, PictureForm());

    ImageFile image;
    image.width = deep->width;
    image.height = deep->height;
    image.depth = ImageFile::floats;
    image.channels = {"R", "G", "B", "A", "Z", "ZBack"};
    image.channels.insert(image.channels.end(), layers.channels.begin(), layers.channels.end());
    image.entries = layers.entries;
    // Deep files know these three compressions only.
    image.compression = compression == exrCompression::none || compression == exrCompression::rle
                            ? compressionName(compression, 0)
                            : "zips";
    // Where nothing stands before the sky, a clear sample far away holds what they show of it.
    const std::vector<Render::DeepSample> clear(layers.pictures.empty() ? 0 : 1, {Render::kFar, Render::kFar});
    for (std::size_t i = 0; i < deep->pixels.size(); i++) {
        const std::vector<Render::DeepSample>& samples = deep->pixels[i].empty() ? clear : deep->pixels[i];
        image.samples.push_back(std::uint32_t(samples.size()));
        for (const Render::DeepSample& sample : samples) {
            std::array<float, 4> color = sample.color;
            if (output.convert) output.convert(color.data(), 1);
            image.large.insert(image.large.end(), color.begin(), color.end());
            image.large.insert(image.large.end(), {sample.front, sample.back});
            for (const FloatPicture& picture : layers.pictures)
                if (&sample == &samples.front())
                    image.large.insert(image.large.end(), &picture.pixels[4 * i], &picture.pixels[4 * i] + 4);
                else
                    image.large.insert(image.large.end(), 4, 0.0F);
        }
    }
    return save(withSuffix(path, ".exr"), image);
}

} // namespace

bool ApiRenderEngine::saveImage(std::int32_t pass, const char* path, std::int32_t format, OutputColorSpace colorSpace,
                                std::int32_t premultipliedAlpha, std::int32_t compression, float level, bool) {
    const Engine* engine = Engine::get();
    if (!engine || format < saveFormat::png8 || format > saveFormat::exr32) return false;
    const bool exr = format >= saveFormat::exr16;
    if (exr && holdsIds(pass)) {
        const RenderPassExport only{pass, nullptr};
        return saveRenderPassesMultiExr(path, &only, 1, false, colorSpace, false, compression, level);
    }
    auto picture =
        renderedPicture(engine->renderer, pass, PictureForm(bufferType::floats, colorSpace, premultipliedAlpha));
    if (!picture) return false;
    ImageFile image;
    image.width = int(picture->width);
    image.height = int(picture->height);
    image.depth = ImageFile::Depth(format); // the formats stand in the order of their depths
    image.channels = {"R", "G", "B", "A"};
    image.large = std::move(picture->pixels);
    if (exr) image.compression = compressionName(compression, level);
    return save(withSuffix(path, exr ? ".exr" : ".png"), image);
}

bool ApiRenderEngine::saveRenderPassesMultiExr(const char* path, const RenderPassExport* passes, std::uint32_t count,
                                               bool halfFloats, OutputColorSpace colorSpace, bool,
                                               std::int32_t compression, float level, const void*, bool) {
    const Layers layers(passes, count, PictureForm(bufferType::floats, colorSpace, premultipliedAlpha::linearized));
    if (layers.pictures.empty()) return false;
    ImageFile image;
    image.width = int(layers.width());
    image.height = int(layers.height());
    image.depth = halfFloats ? ImageFile::halves : ImageFile::floats;
    image.channels = layers.channels;
    image.exact = layers.exact;
    image.entries = layers.entries;
    image.compression = compressionName(compression, level);
    if (!image.entries.empty() && !keepsFloats(image.compression)) image.compression = "zip";
    const std::size_t pixels = std::size_t(layers.width()) * layers.height();
    image.large.reserve(pixels * layers.channels.size());
    for (std::size_t i = 0; i < pixels; i++)
        for (const FloatPicture& picture : layers.pictures)
            image.large.insert(image.large.end(), &picture.pixels[4 * i], &picture.pixels[4 * i] + 4);
    return save(withSuffix(path, ".exr"), image);
}

bool ApiRenderEngine::saveRenderPassesDeepExr(const char* path, const RenderPassExport* passes, std::uint32_t count,
                                              OutputColorSpace colorSpace, std::int32_t compression, const void*,
                                              bool) {
    return saveDeep(path, passes, count, colorSpace, compression);
}

bool ApiRenderEngine::saveDeepImage(const char* path, OutputColorSpace colorSpace, bool) {
    return saveDeep(path, nullptr, 0, colorSpace, exrCompression::zips);
}

bool ApiRenderEngine::canSaveDeepImage() {
    const Engine* engine = Engine::get();
    return engine && engine->renderer.deepPicture();
}

// ---- what a file offers

bool ImageInfo::initFromFile(const char* path) {
    layers.clear();
    // Type codes of block compression: 9 BC1, 10 BC3, 14 BC6, 15 BC7.
    for (const ImageFile& part : path ? imageCodec().layers(path) : std::vector<ImageFile>()) {
        LayerInfo& layer = layers.emplace_back();
        if (part.depth >= ImageFile::halves) {
            layer.compressNames = {"BC6"};
            layer.compressTypes = {14};
        } else {
            layer.compressNames = {"BC1", "BC3", "BC7"};
            layer.compressTypes = {9, 10, 15};
        }
    }
    return !layers.empty();
}

} // namespace Lumora
