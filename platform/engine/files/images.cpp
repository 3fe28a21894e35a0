// Image files: what a file offers, and render results saved as PNG and EXR.

#include "control/engine.h"
#include "lumora/files.h"

#include <OpenImageIO/deepdata.h>
#include <OpenImageIO/imageio.h>

#include <filesystem>
#include <set>

namespace Lumora {
namespace {

const char* exrCompressionName(std::int32_t compression) {
    constexpr const char* names[] = {"zip",   "none", "rle",  "zips", "zip", "piz",
                                     "pxr24", "b44",  "b44a", "dwaa", "dwab"};
    return compression > 0 && compression < std::int32_t(std::size(names)) ? names[compression] : names[0];
}

void setCompression(OIIO::ImageSpec& spec, std::int32_t compression, float level) {
    std::string name = exrCompressionName(compression);
    if (name.starts_with("dwa") && level > 0) name += ":" + std::to_string(int(level));
    spec.attribute("compression", name);
}

// Writes through a second file: the old one stays until the new one is whole.
template <class Write>
bool writeImage(const char* path, const OIIO::ImageSpec& spec, const Write& write) {
    if (!path || !*path) return false;
    const std::filesystem::path target(path);
    std::filesystem::path partial = target;
    partial.replace_filename(".part-" + target.filename().string());
    std::error_code error;
    bool done = false;
    try {
        const std::unique_ptr<OIIO::ImageOutput> out = OIIO::ImageOutput::create(partial.string());
        done = out && out->open(partial.string(), spec) && write(*out);
        if (out) done = out->close() && done;
    } catch (const std::exception& failure) {
        logLine(std::string("Saving failed: ") + failure.what());
        done = false;
    }
    if (done) std::filesystem::rename(partial, target, error);
    if (done && !error) return true;
    std::filesystem::remove(partial, error);
    return false;
}

std::string withSuffix(const char* path, const char* suffix) {
    const std::string name = path ? path : "";
    return name.empty() || !std::filesystem::path(name).extension().empty() ? name : name + suffix;
}

// Layers of an EXR file: the beauty has the plain channels, others have theirs behind their name.
struct Layers {
    std::vector<std::string> channels;
    std::vector<FloatPicture> pictures;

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
            for (const char* channel : {"R", "G", "B", "A"}) channels.push_back(plain ? channel : name + "." + channel);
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

    OIIO::ImageSpec spec(deep->width, deep->height, 6, OIIO::TypeFloat);
    spec.channelnames = {"R", "G", "B", "A", "Z", "ZBack"};
    // The other passes have no depth: all samples of a pixel share their value.
    std::vector<RenderPassExport> others;
    for (const RenderPassExport& pass : std::span(passes, passes ? count : 0))
        if (pass.passId != renderPass::beauty) others.push_back(pass);
    const Layers layers(others.data(), std::uint32_t(others.size()),
                        PictureForm(bufferType::floats, colorSpace, premultipliedAlpha::linearized));
    const bool fits =
        !layers.pictures.empty() && int(layers.width()) == deep->width && int(layers.height()) == deep->height;
    if (fits) spec.channelnames.insert(spec.channelnames.end(), layers.channels.begin(), layers.channels.end());
    spec.nchannels = int(spec.channelnames.size());
    spec.alpha_channel = 3;
    spec.z_channel = 4;
    spec.deep = true;
    spec.attribute("compression", compression == exrCompression::rle    ? "rle"
                                  : compression == exrCompression::none ? "none"
                                                                        : "zips");

    OIIO::DeepData data;
    data.init(std::int64_t(deep->pixels.size()), spec.nchannels, OIIO::TypeDesc(OIIO::TypeDesc::FLOAT),
              spec.channelnames);
    for (std::size_t i = 0; i < deep->pixels.size(); i++)
        data.set_samples(std::int64_t(i), int(deep->pixels[i].size()));
    for (std::size_t i = 0; i < deep->pixels.size(); i++)
        for (std::size_t s = 0; s < deep->pixels[i].size(); s++) {
            const Render::DeepSample& sample = deep->pixels[i][s];
            std::array<float, 4> color = sample.color;
            if (output.convert) output.convert(color.data(), 1);
            const auto put = [&](int channel, float value) {
                data.set_deep_value(std::int64_t(i), channel, int(s), value);
            };
            for (int c = 0; c < 4; c++) put(c, color[std::size_t(c)]);
            put(4, sample.front);
            put(5, sample.back);
            if (fits)
                for (std::size_t l = 0; l < layers.pictures.size(); l++)
                    for (std::size_t c = 0; c < 4; c++) put(int(6 + 4 * l + c), layers.pictures[l].pixels[4 * i + c]);
        }
    return writeImage(withSuffix(path, ".exr").c_str(), spec,
                      [&](OIIO::ImageOutput& out) { return out.write_deep_image(data); });
}

} // namespace

bool ApiRenderEngine::saveImage(std::int32_t pass, const char* path, std::int32_t format, OutputColorSpace colorSpace,
                                std::int32_t premultipliedAlpha, std::int32_t compression, float level, bool) {
    const Engine* engine = Engine::get();
    if (!engine || format < saveFormat::png8 || format > saveFormat::exr32) return false;
    const auto picture =
        renderedPicture(engine->renderer, pass, PictureForm(bufferType::floats, colorSpace, premultipliedAlpha));
    if (!picture) return false;
    constexpr OIIO::TypeDesc::BASETYPE types[] = {OIIO::TypeDesc::UINT8, OIIO::TypeDesc::UINT16, OIIO::TypeDesc::HALF,
                                                  OIIO::TypeDesc::FLOAT};
    OIIO::ImageSpec spec(int(picture->width), int(picture->height), 4, OIIO::TypeDesc(types[format]));
    const bool exr = format >= saveFormat::exr16;
    if (exr)
        setCompression(spec, compression, level);
    else
        spec.attribute("oiio:UnassociatedAlpha", 1); // alpha is as the caller wants it: the writer leaves it alone
    return writeImage(withSuffix(path, exr ? ".exr" : ".png").c_str(), spec,
                      [&](OIIO::ImageOutput& out) { return out.write_image(OIIO::TypeFloat, picture->pixels.data()); });
}

bool ApiRenderEngine::saveRenderPassesMultiExr(const char* path, const RenderPassExport* passes, std::uint32_t count,
                                               bool halfFloats, OutputColorSpace colorSpace, bool,
                                               std::int32_t compression, float level, const void*, bool) {
    const Layers layers(passes, count, PictureForm(bufferType::floats, colorSpace, premultipliedAlpha::linearized));
    if (layers.pictures.empty()) return false;
    OIIO::ImageSpec spec(int(layers.width()), int(layers.height()), int(layers.channels.size()),
                         OIIO::TypeDesc(halfFloats ? OIIO::TypeDesc::HALF : OIIO::TypeDesc::FLOAT));
    spec.channelnames = layers.channels;
    spec.alpha_channel = 3;
    setCompression(spec, compression, level);
    return writeImage(withSuffix(path, ".exr").c_str(), spec, [&](OIIO::ImageOutput& out) {
        std::vector<float> row(std::size_t(spec.width) * layers.channels.size());
        for (int y = 0; y < spec.height; y++) {
            float* to = row.data();
            for (std::size_t x = 0; x < layers.width(); x++)
                for (const FloatPicture& picture : layers.pictures)
                    to = std::copy_n(&picture.pixels[4 * (std::size_t(y) * picture.width + x)], 4, to);
            if (!out.write_scanline(y, 0, OIIO::TypeFloat, row.data())) return false;
        }
        return true;
    });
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
    if (!path) return false;
    // Type codes of block compression: 9 BC1, 10 BC3, 14 BC6, 15 BC7.
    try {
        const auto in = OIIO::ImageInput::open(path);
        if (!in) return false;
        for (int part = 0; in->seek_subimage(part, 0); part++) {
            const OIIO::ImageSpec& spec = in->spec();
            LayerInfo& layer = layers.emplace_back();
            if (spec.format.is_floating_point()) {
                layer.compressNames = {"BC6"};
                layer.compressTypes = {14};
            } else {
                layer.compressNames = {"BC1", "BC3", "BC7"};
                layer.compressTypes = {9, 10, 15};
            }
        }
    } catch (const std::exception&) {
        layers.clear();
    }
    return !layers.empty();
}

} // namespace Lumora
