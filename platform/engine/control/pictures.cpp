#include "control/pictures.h"

#include "control/engine.h"
#include "render/film/passes.h"

#include <tbb/parallel_for.h>

#include <algorithm>
#include <cmath>
#include <unordered_map>

namespace Lumora {
namespace {

void forRows(std::size_t width, std::size_t height,
             const std::function<void(std::size_t first, std::size_t count)>& run) {
    tbb::parallel_for(tbb::blocked_range<std::size_t>(0, height, 16), [&](const tbb::blocked_range<std::size_t>& rows) {
        run(rows.begin() * width, rows.size() * width);
    });
}

} // namespace

PictureForm::PictureForm(std::int32_t bufferType, const OutputColorSpace& space, std::int32_t premultipliedAlpha)
    : bufferType(bufferType == bufferType::bytes ? bufferType::bytes : bufferType::floats),
      premultipliedAlpha(premultipliedAlpha) {
    info.reset(ColorOutput::copy(space.info));
    if (info)
        colorSpace = namedColorSpace::ocio;
    else if (space.named >= namedColorSpace::nonColor && space.named <= namedColorSpace::acesCg)
        colorSpace = space.named;
    else if (const Engine* engine = space.named == namedColorSpace::ocio ? Engine::get() : nullptr) {
        const PictureForm present = engine->tonemap.form(); // 1000 without an object: the one in force
        if (present.info) {
            colorSpace = present.colorSpace;
            info = present.info;
        }
    }
}

PictureForm AsyncTonemap::form() const {
    std::lock_guard guard(mutex);
    return current;
}
void AsyncTonemap::setForm(PictureForm form) {
    std::lock_guard guard(mutex);
    if (form.info) {
        const auto found = std::find_if(known.begin(), known.end(), [&](const auto& info) {
            return ApiOutputColorSpaceInfo::equals(info.get(), form.info.get());
        });
        if (found == known.end())
            known.push_back(form.info);
        else
            form.info = *found;
    }
    current = std::move(form);
}
std::vector<std::int32_t> AsyncTonemap::passes() const {
    std::lock_guard guard(mutex);
    return wanted;
}
void AsyncTonemap::setPasses(std::vector<std::int32_t> passes) {
    std::lock_guard guard(mutex);
    wanted = std::move(passes);
}

std::optional<FloatPicture> renderedPicture(const Render::Renderer& renderer, std::int32_t pass,
                                            const PictureForm& form, bool forScreen) {
    const ColorOutput output = ColorOutput::make(form.space());
    // Neither screens nor bytes hold distances.
    const bool mapped = Render::isData(pass) ? forScreen || form.bufferType == bufferType::bytes : output.toneMapped;
    const std::shared_ptr<Render::Picture> source = renderer.picture(pass, mapped           ? Render::Encoding::mapped
                                                                           : output.exposed ? Render::Encoding::exposed
                                                                                            : Render::Encoding::linear);
    if (!source || source->width <= 0 || source->height <= 0) return {};
    FloatPicture picture{std::uint32_t(source->width), std::uint32_t(source->height), std::move(source->pixels)};
    if (Render::isData(pass)) return picture;
    forRows(picture.width, picture.height, [&](std::size_t first, std::size_t count) {
        float* const pixels = picture.pixels.data() + 4 * first;
        const auto scale = [&](const auto& factor) {
            for (float* p = pixels; p != pixels + 4 * count; p += 4) {
                const float f = factor(p[3]);
                for (int i = 0; i < 3; i++) p[i] *= f;
            }
        };
        // The source is premultiplied; colours convert right only when they are not, unless that is what is asked for.
        const bool linearized = form.premultipliedAlpha == premultipliedAlpha::linearized;
        if (!linearized) scale([](float a) { return a > 0 && a < 1 ? 1 / a : 1.0F; });
        if (output.convert) output.convert(pixels, count);
        if (form.premultipliedAlpha == premultipliedAlpha::encoded) scale([](float a) { return a; });
    });
    return picture;
}

// ---- images for callers

namespace {

// What callers look at, by its first number, until they give it back.
std::mutex lentMutex;
std::unordered_map<const void*, std::vector<float>> lent;

ApiRenderImage toImage(FloatPicture picture, std::int32_t pass, std::int32_t type) {
    ApiRenderImage image;
    image.width = image.pitch = picture.width;
    image.height = picture.height;
    image.passId = pass;
    if (type == bufferType::floats) {
        image.type = imageType::rgbaFloats;
        image.pixels = picture.pixels.data();
        const std::lock_guard guard(lentMutex);
        lent[image.pixels] = std::move(picture.pixels);
    } else {
        image.type = imageType::rgbaBytes;
        auto* pixels = new std::uint8_t[picture.pixels.size()];
        forRows(4 * std::size_t(picture.width), picture.height, [&](std::size_t first, std::size_t count) {
            for (std::size_t i = first; i < first + count; i++) {
                const float v = picture.pixels[i];
                pixels[i] = std::uint8_t(v >= 1 ? 255 : v > 0 ? v * 255 + 0.5F : 0); // no number counts as 0
            }
        });
        image.pixels = pixels;
    }
    return image;
}

bool makeImages(const std::vector<std::int32_t>& passes, const PictureForm& form, bool forScreen,
                ApiRenderImages& images) {
    images = {};
    const Engine* engine = Engine::get();
    if (!engine) return false;
    std::vector<ApiRenderImage> made;
    for (const std::int32_t pass : passes) {
        std::optional<FloatPicture> picture = renderedPicture(engine->renderer, pass, form, forScreen);
        if (!picture && forScreen) picture = renderedPicture(engine->renderer, renderPass::beauty, form);
        if (picture) made.push_back(toImage(std::move(*picture), pass, form.bufferType));
    }
    if (made.empty()) return false;
    images.items = new ApiRenderImage[made.size()];
    images.count = std::uint32_t(made.size());
    std::copy(made.begin(), made.end(), images.items);
    return true;
}

} // namespace

bool ApiRenderEngine::grabRenderResult(ApiRenderImages& images) {
    const Engine* engine = Engine::get();
    images = {};
    return engine && makeImages(engine->tonemap.passes(), engine->tonemap.form(), true, images);
}

void ApiRenderEngine::releaseRenderResult() {} // a grab copies

void ApiRenderEngine::freeRenderImages(ApiRenderImages& images) {
    for (const ApiRenderImage& image : images) {
        if (image.type != imageType::rgbaFloats) {
            delete[] static_cast<const std::uint8_t*>(image.pixels);
            continue;
        }
        std::vector<float> pixels; // frees them without the lock
        const std::lock_guard guard(lentMutex);
        if (const auto found = lent.find(image.pixels); found != lent.end()) {
            pixels = std::move(found->second);
            lent.erase(found);
        }
    }
    delete[] images.items;
    images = {};
}

void ApiRenderEngine::setAsyncTonemapParams(std::int32_t type, bool, OutputColorSpace colorSpace,
                                            std::int32_t premultipliedAlpha) {
    Engine* engine = Engine::get();
    if (!engine) return;
    engine->tonemap.setForm(PictureForm(type, colorSpace, premultipliedAlpha));
    engine->announceImage();
}

namespace {
PictureForm formInForce() {
    const Engine* engine = Engine::get();
    return engine ? engine->tonemap.form() : PictureForm();
}
} // namespace

std::int32_t ApiRenderEngine::asyncTonemapBufferType() {
    return formInForce().bufferType;
}
std::int32_t ApiRenderEngine::asyncTonemapColorSpace() {
    return formInForce().colorSpace;
}
std::int32_t ApiRenderEngine::asyncTonemapPremultipliedAlphaType() {
    return formInForce().premultipliedAlpha;
}

const ApiOutputColorSpaceInfo* ApiRenderEngine::asyncTonemapOutputColorSpaceInfo() {
    return formInForce().info.get();
}

void ApiRenderEngine::asyncTonemapRenderPasses(ApiRenderPasses& passes) {
    passes = {};
    const Engine* engine = Engine::get();
    if (!engine) return;
    const std::vector<std::int32_t> list = engine->tonemap.passes();
    passes.items = new std::int32_t[list.size()];
    passes.count = std::uint32_t(list.size());
    std::copy(list.begin(), list.end(), passes.items);
}

void ApiRenderEngine::freeTonemapPasses(ApiRenderPasses& passes) {
    delete[] passes.items;
    passes = {};
}

void ApiRenderEngine::setAsyncTonemapRenderPasses(const ApiRenderPasses& passes) {
    Engine* engine = Engine::get();
    if (!engine) return;
    engine->tonemap.setPasses({passes.begin(), passes.end()});
    engine->announceImage();
}

bool ApiRenderEngine::synchronousTonemap(const std::int32_t* passes, std::uint32_t count, std::int32_t type, bool,
                                         OutputColorSpace colorSpace, std::int32_t premultipliedAlpha,
                                         ApiRenderImages& images) {
    images = {};
    if (!passes) return false;
    return makeImages({passes, passes + count}, PictureForm(type, colorSpace, premultipliedAlpha), false, images);
}

bool ApiRenderEngine::previewMaterial(ApiNode* node, UInt2 size, const std::array<float, 4>&, std::int32_t samples,
                                      float objectSize, std::int32_t type, std::int32_t, std::int32_t colorSpace,
                                      float* buffer) {
    constexpr std::uint32_t kMaxSize = 16384;
    if (!buffer || size.x == 0 || size.y == 0 || size.x > kMaxSize || size.y > kMaxSize) return false;
    const std::size_t pixels = std::size_t(size.x) * size.y;
    std::fill_n(buffer, 4 * pixels, 0.5F);
    NodeRef state;
    {
        Lock lock;
        if (NodeRecord* record = Store::node(node)) state = lock->state(*record);
    }
    if (!state || !Engine::get()) return false;
    const bool done = Render::renderPreview(state, int(size.x), int(size.y), samples, objectSize, type, buffer);
    const ColorOutput output = ColorOutput::make(colorSpace);
    if (done && output.convert) output.convert(buffer, pixels);
    return done;
}

} // namespace Lumora
