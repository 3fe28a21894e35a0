// The engine's image on its way into host bitmaps.
#include "viewer/images/imageTransfer.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/nodes/parameter.h"
#include "core/objects/document.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "res/description/VPrenderer.h"
#include "scene/engineScene.h"
#include "scene/imageObject.h"
#include "settings/colorManagement.h"
#include "settings/settings.h"
#include "viewer/imageSize.h"
#include "viewer/images/backdrop.h"
#include "viewer/images/enginePixels.h"
#include "viewer/images/imageManager.h"
#include "viewer/region.h"

#include <algorithm>
#include <array>
#include <cmath>

using Lumora::ApiOutputColorSpaceInfo, Lumora::ApiRenderEngine, Lumora::ApiRenderImage;

Kept<ShownPass> shownPass;
std::atomic<ExternalCallback> imageCallback = nullptr;

namespace {

using Rgba = std::array<UInt8, 4>;

// ---- One image, for as long as it is read

class GrabbedImage {
public:
    GrabbedImage() : grabbed(ApiRenderEngine::grabRenderResult(images)) {}
    ~GrabbedImage() {
        if (!grabbed) return;
        ApiRenderEngine::releaseRenderResult();
        ApiRenderEngine::freeRenderImages(images);
    }
    GrabbedImage(const GrabbedImage&) = delete;
    GrabbedImage& operator=(const GrabbedImage&) = delete;

    const ApiRenderImage* get() const {
        return grabbed && images.count && images[0].pixels && images[0].width && images[0].height ? &images[0]
                                                                                                  : nullptr;
    }

private:
    Lumora::ApiRenderImages images;
    Bool grabbed;
};

// ---- Pixels

UInt8 toByte(Float32 value) {
    return UInt8(std::clamp(value * 255, 0.0F, 255.0F));
}

// Reads one row after the other.
class PixelReader {
public:
    PixelReader(const ApiRenderImage& image, const PixelLayout& layout)
        : image(image), layout(layout), isOpaque(layout.isFloat && holdsFacts(image.passId)) {}
    void readRow(Int32 y, Int32 from, Int32 to, Rgba* row) const {
        const Int32 components = layout.components;
        if (layout.isFloat) {
            const auto* pixels = pixelRow<Float32>(image, components, y);
            for (Int32 x = from; x < to; ++x) {
                const std::array<Float32, 4> pixel = readPixel(pixels + x * components, components);
                std::ranges::transform(pixel, row[x].begin(), toByte);
            }
        } else {
            const auto* pixels = pixelRow<UInt8>(image, components, y);
            for (Int32 x = from; x < to; ++x) row[x] = readPixel(pixels + x * components, components);
        }
        if (isOpaque)
            for (Int32 x = from; x < to; ++x) row[x][3] = 255;
    }

private:
    const ApiRenderImage& image;
    const PixelLayout& layout;
    Bool isOpaque;
};

template <class Color>
void blend(Rgba& pixel, const Color& other, Float part) { // the part of the other one
    for (std::size_t i = 0; i < 3; ++i) pixel[i] = UInt8(pixel[i] * (1 - part) + other[i] * part);
}

void showTransparency(Rgba* row, Int32 y, Int32 from, Int32 to) {
    constexpr Int32 kCell = 12, kDark = 140, kLight = 159;
    for (Int32 x = from; x < to; ++x) {
        const Int32 grey = (x / kCell + y / kCell) % 2 == 0 ? kDark : kLight;
        blend(row[x], std::array{grey, grey, grey}, 1 - row[x][3] / 255.0);
    }
}

void writeRow(BaseBitmap& bitmap, const Rgba* row, Int32 y, Int32 from, Int32 to) {
    if (to > from) bitmap.SetPixelCnt(from, y, to - from, row + from, 4, colorMode::RGB8);
}

// ---- Background and foreground

// A picture of the scene that covers the image between its bars. A stored image may have another size than the one that
// the picture was drawn for.
struct Cover {
    const BaseBitmap* bitmap = nullptr; // null: there is none
    Int32 top = 0, width = 0, height = 0;

    Bool isAt(Int32 y) const { return bitmap && y >= top && y < top + height; }
    Int32 column(Int32 x) const { return Int32(Int64(x) * bitmap->GetBw() / width); }
    Int32 line(Int32 y) const { return Int32(Int64(y - top) * bitmap->GetBh() / height); }
};

void layUnder(const Cover& picture, const PictureForm& form, Rgba* row, Int32 y, Int32 from, Int32 to) {
    if (!picture.isAt(y)) return;
    const Int32 line = picture.line(y);
    const auto read = [&](const auto& bytes) {
        return ColorPixel{bytes[0] / 255.0F, bytes[1] / 255.0F, bytes[2] / 255.0F, 1};
    };
    for (Int32 x = from; x < to; ++x) {
        if (row[x][3] == 255) continue;
        std::array<Int32, 3> color{};
        picture.bitmap->GetPixel(picture.column(x), line, color[0], color[1], color[2]);
        ColorPixel pixel = read(row[x]);
        pixel[3] = Float32(row[x][3]) / 255;
        layOnBackdrop(pixel, read(color), form);
        std::ranges::transform(pixel, row[x].begin(), toByte);
    }
}

void layOver(const Cover& picture, Rgba* row, Int32 y, Int32 from, Int32 to) {
    if (!picture.isAt(y)) return;
    const Int32 line = picture.line(y);
    const BaseBitmap* alpha = picture.bitmap->GetFirstAlpha();
    for (Int32 x = from; x < to; ++x) {
        std::array<Int32, 3> color{};
        Int32 opacity = 255;
        const Int32 column = picture.column(x);
        picture.bitmap->GetPixel(column, line, color[0], color[1], color[2]);
        if (alpha) picture.bitmap->GetAlphaPixel(alpha, column, line, opacity);
        const Float part = opacity / 255.0;
        blend(row[x], color, part);
        row[x][3] = UInt8(row[x][3] * (1 - part) + 255 * part);
    }
}

// ---- What the engine is asked for

void setTonemapping(const RenderBuffer::Request& form) {
    const ApiOutputColorSpaceInfo* info = form.colorSpace.info;
    const Bool hasSpace =
        info ? ApiOutputColorSpaceInfo::equals(ApiRenderEngine::asyncTonemapOutputColorSpaceInfo(), info)
             : ApiRenderEngine::asyncTonemapColorSpace() == form.colorSpace.named;
    if (!hasSpace || ApiRenderEngine::asyncTonemapBufferType() != form.bufferType ||
        ApiRenderEngine::asyncTonemapPremultipliedAlphaType() != form.alphaType)
        ApiRenderEngine::setAsyncTonemapParams(form.bufferType, true, form.colorSpace, form.alphaType);
}

// While the claim lasts, final frames wait: what is drawn here is theirs afterwards.
Bool canShow(const EngineClaim& claim) {
    return engineStarted && (claim.isOutermost() || getEngineOwner() == EngineOwner::exportJob) &&
           ApiRenderEngine::getRenderImageChangeLevel() >= liveController->expectedLevel;
}

// What is laid under and over an image of the engine, and how its see-through parts look.
class Presentation {
public:
    Presentation(Int32 passId, Int32 width, Int32 height, Bool isPresent)
        : showsAlpha(shownPass->asAlpha), isCheckered(!showsAlpha && (passId >= 1000 || showsTransparency())) {
        const Int32 bars = regions->frameBarsHeight;
        if (passId != Lumora::renderPass::beauty || showsAlpha) return;
        const auto find = [&](ImageObject& object) -> Cover {
            if (!object.hasPicture()) return {};
            if (isPresent) {
                object.targetWidth = width;
                object.targetHeight = height - bars;
                if (object.isUpdated(getRenderedDocument())) pendingUpdateFlags |= updateOfLights;
            }
            return {object.getBitmap(), bars / 2, width, height - bars};
        };
        background = find(*backgroundImage);
        foreground = find(*foregroundImage);
    }
    void apply(Rgba* row, Int32 y, Int32 from, Int32 to) const {
        layUnder(background, form, row, y, from, to);
        layOver(foreground, row, y, from, to);
        if (showsAlpha)
            for (Int32 x = from; x < to; ++x) row[x].fill(row[x][3]);
        if (isCheckered) showTransparency(row, y, from, to);
    }

private:
    Bool showsAlpha, isCheckered;
    const PictureForm form = describePicture(getViewerForm().colorSpace.named, getViewerForm().alphaType);
    Cover background, foreground;
};

} // namespace

Int32 getPremultipliedAlphaType() {
    return getPrmInt(findRenderVideoPost(getRenderedDocument()), videoPostParam::premultipliedAlpha, 1);
}

RenderBuffer::Request getViewerForm() {
    RenderBuffer::Request form{.bufferType = liveSettings->bufferType,
                               .colorSpace = liveSettings->colorSpace,
                               .alphaType = getPremultipliedAlphaType()};
    if (form.colorSpace.named != Lumora::namedColorSpace::ocio) return form;
    if (liveColors->getOutputSpace())
        form.colorSpace = liveColors->getOutputSpace();
    else
        form.bufferType = form.colorSpace.named = Lumora::namedColorSpace::sRgb;
    return form;
}

Bool showsTransparency() {
    return liveSettings->Ci.kernelAlphaChannel && pluginPrefs->alphaChannel != 0;
}

void setDisplayPass(Int32 passId, Lumora::Pin pin) {
    if (isEngineLent()) return void(shownPass->next.emplace(passId, pin));
    shownPass->id = passId;
    shownPass->pin = pin;
    applyDisplayPass();
}

std::pair<Int32, Lumora::Pin> getDisplayPass() {
    if (getEngineOwner() == EngineOwner::finalFrames) return {Lumora::renderPass::beauty, Lumora::Pin::none};
    return {shownPass->id, shownPass->pin};
}

void applyDisplayPass() {
    Int32 passId = getDisplayPass().first;
    Lumora::ApiRenderPasses passes;
    ApiRenderEngine::asyncTonemapRenderPasses(passes);
    const Bool isShown = std::find(passes.begin(), passes.end(), passId) != passes.end();
    ApiRenderEngine::freeTonemapPasses(passes);
    if (!isShown) ApiRenderEngine::setAsyncTonemapRenderPasses({&passId, 1});
}

Bool copyRenderToBitmap(BaseBitmap* target, const ImagePart& part) {
    if (!target) return false;
    if (imageCallback) {
        target->Clear(0, 0, 0);
        sendImageToCallback();
        return true;
    }
    const EngineClaim claim(EngineOwner::liveRender);
    if (!canShow(claim) || !engineContent->document) return false;
    setTonemapping(getViewerForm());
    const GrabbedImage grabbed;
    const ApiRenderImage* image = grabbed.get();
    const PixelLayout* layout = image ? findPixelLayout(*image) : nullptr;
    if (!layout || layout->isFloat != (ApiRenderEngine::asyncTonemapBufferType() != 0)) return false;

    const Int32 width = Int32(image->width), height = Int32(image->height);
    const Bool isNew = target->GetBw() != width || target->GetBh() != height;
    if (isNew) {
        target->Flush();
        if (target->Init(width, height, 32) != imageResult::IMAGERESULT_OK) return false;
    }
    const Int32 x0 = isNew ? 0 : std::max(part.fromX, 0), x1 = isNew ? width : std::min(part.toX, width),
                y0 = isNew ? 0 : std::max(part.fromY, 0), y1 = isNew ? height : std::min(part.toY, height);

    const Presentation presentation(image->passId, width, height, true);
    const PixelReader reader(*image, *layout);
    ParallelFor(y0, y1 - 1, [&](Int32 y) {
        std::vector<Rgba> row(std::size_t(width), Rgba{});
        reader.readRow(y, x0, x1, row.data());
        presentation.apply(row.data(), y, x0, x1);
        if (y < part.borderRows || y >= height - part.borderRows)
            for (Int32 x = x0; x < x1; ++x)
                for (std::size_t i = 0; i < 3; ++i)
                    row[std::size_t(x)][i] = UInt8(row[std::size_t(x)][i] * part.borderLight);
        writeRow(*target, row.data(), y, x0, x1);
    });
    return true;
}

Bool copyRenderToViewport(BaseBitmap* target) {
    const EngineClaim claim(EngineOwner::liveRender);
    if (!target || !canShow(claim)) return false;
    const GrabbedImage grabbed;
    const ApiRenderImage* image = grabbed.get();
    const PixelLayout* layout = image ? findPixelLayout(*image) : nullptr;
    if (!layout) return false;
    const Int32 width = std::min(Int32(image->width), target->GetBw()),
                height = std::min(Int32(image->height), target->GetBh());
    const PixelReader reader(*image, *layout);
    const Bool checkered = !shownPass->asAlpha && showsTransparency();
    std::vector<Rgba> row(std::size_t(width), Rgba{});
    for (Int32 y = 0; y < height; ++y) {
        reader.readRow(y, 0, width, row.data());
        if (shownPass->asAlpha)
            for (Rgba& pixel : row) pixel.fill(pixel[3]);
        if (checkered) showTransparency(row.data(), y, 0, width);
        writeRow(*target, row.data(), y, 0, width);
    }
    return true;
}

// Floats, with the opacity first.
Bool sendImageToCallback() {
    constexpr Int32 kNewImage = 1, kBitmap = 1, kKeepValues = 1 << 30;
    const EngineClaim claim(EngineOwner::liveRender);
    if (!canShow(claim) || !engineContent->document) return false;
    if (ApiRenderEngine::asyncTonemapBufferType() != 1 || ApiRenderEngine::asyncTonemapColorSpace() != 1)
        ApiRenderEngine::setAsyncTonemapParams(1, false, 1, 0);
    const GrabbedImage grabbed;
    const ApiRenderImage* image = grabbed.get();
    if (!image || image->type != Lumora::imageType::rgbaFloats) return false;
    const Int32 width = Int32(image->width), height = Int32(image->height);
    const AutoFree<MultipassBitmap> bitmap(MultipassBitmap::Alloc(width, height, colorMode::ARGBFloat));
    if (!bitmap) return false;
    std::vector<std::array<Float32, 4>> row(std::size_t(width), std::array<Float32, 4>{});
    for (Int32 y = 0; y < height; ++y) {
        const Float32* pixel = static_cast<const Float32*>(image->pixels) + std::size_t(y) * image->pitch * 4;
        for (auto& argb : row) {
            argb = {pixel[3], pixel[0], pixel[1], pixel[2]};
            pixel += 4;
        }
        bitmap->SetPixelCnt(0, y, width, row.data(), 16, colorMode::ARGBFloat, kKeepValues);
    }
    if (const ExternalCallback callback = imageCallback) {
        BaseContainer data;
        data.SetPointer(kBitmap, bitmap.get());
        callback(kNewImage, &data);
    }
    return true;
}

Bool showStoredImage(const RenderBuffer& buffer, Int32 passId, BaseBitmap* target) {
    const BaseBitmap* layer = buffer.findPassLayer(passId);
    if (!layer) layer = buffer.findPassLayer(passId = Lumora::renderPass::beauty);
    if (!layer) return false;
    const Int32 width = layer->GetBw(), height = layer->GetBh();
    if (target->Init(width, height, 32) != imageResult::IMAGERESULT_OK) return false;
    const Presentation presentation(passId, width, height, false);
    std::vector<std::array<Float32, 4>> pixels(std::size_t(width), std::array<Float32, 4>{});
    std::vector<Rgba> row(std::size_t(width), Rgba{});
    for (Int32 y = 0; y < height; ++y) {
        layer->GetPixelCnt(0, y, width, pixels.data(), sizeof(pixels[0]), colorMode::ARGBFloat);
        std::ranges::transform(pixels, row.begin(), [&](const std::array<Float32, 4>& argb) {
            return Rgba{toByte(argb[1]), toByte(argb[2]), toByte(argb[3]),
                        holdsFacts(passId) ? UInt8(255) : toByte(argb[0])};
        });
        presentation.apply(row.data(), y, 0, width);
        writeRow(*target, row.data(), y, 0, width);
    }
    return true;
}
