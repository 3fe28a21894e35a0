// The engine's picture on its way into the host's render buffer: over the background picture, under the foreground
// picture, and with the stamp.
#include "core/engine/renderStats.h"
#include "core/log.h"
#include "core/numberText.h"
#include "render/infoStamp.h"
#include "render/videoPost.h"
#include "res/description/VPrenderer.h"
#include "scene/imageObject.h"
#include "viewer/images/backdrop.h"
#include "viewer/images/enginePixels.h"

#include <algorithm>
#include <array>

using Lumora::ApiRenderEngine;

namespace {

using Pixel = ColorPixel;

template <class Component>
void readRow(const Lumora::ApiRenderImage& image, Int32 components, Int32 y, std::vector<Pixel>& row) {
    constexpr Float32 kWhole = std::is_same_v<Component, UInt8> ? 255 : 1;
    const Component* source = pixelRow<Component>(image, components, y);
    for (Pixel& pixel : row) {
        const std::array<Component, 4> read = readPixel(source, components);
        std::ranges::transform(read, pixel.begin(), [](Component value) { return Float32(value) / kWhole; });
        source += components;
    }
}

Pixel readHostPixel(const BaseBitmap& bitmap, Int32 x, Int32 y, Bool isLinear) {
    Int32 red, green, blue, opacity = 255;
    bitmap.GetPixel(x, y, red, green, blue);
    if (const BaseBitmap* alpha = bitmap.GetFirstAlpha()) bitmap.GetAlphaPixel(alpha, x, y, opacity);
    Vector color = Vector(red, green, blue) / 255.0;
    if (isLinear) color = TransformColor(color, colorCode::srgbToLinear);
    return {Float32(color.x), Float32(color.y), Float32(color.z), Float32(opacity) / 255};
}

// Bytes are meant for screens; a host that keeps its pictures linear shows them as if they were, too.
Bool needsLinearBytes(const VPBuffer& buffer) {
    const ColorProfile* profile = buffer.GetColorProfile();
    return profile && profile->GetInfo(0) == "Linear Color Space";
}
void makeLinear(std::vector<Pixel>& row) {
    for (Pixel& pixel : row) {
        const Vector color = TransformColor(Vector(pixel[0], pixel[1], pixel[2]), colorCode::srgbToLinear);
        pixel = {Float32(color.x), Float32(color.y), Float32(color.z), pixel[3]};
    }
}

void layUnder(const ImageObject& image, const PictureForm& form, Int32 y, std::vector<Pixel>& row) {
    const BaseBitmap* bitmap = image.getBitmap();
    if (y >= bitmap->GetBh()) return;
    for (Int32 x = 0; x < std::min(Int32(row.size()), bitmap->GetBw()); ++x)
        if (Pixel& pixel = row[std::size_t(x)]; pixel[3] < 1)
            layOnBackdrop(pixel, readHostPixel(*bitmap, x, y, form.isLinear()), form);
}

void layOver(const ImageObject& image, Bool isLinear, Int32 y, std::vector<Pixel>& row) {
    const BaseBitmap* bitmap = image.getBitmap();
    if (y >= bitmap->GetBh()) return;
    for (Int32 x = 0; x < std::min(Int32(row.size()), bitmap->GetBw()); ++x) {
        Pixel& pixel = row[std::size_t(x)];
        const Pixel over = readHostPixel(*bitmap, x, y, isLinear);
        for (std::size_t i = 0; i < 3; ++i) pixel[i] = over[i] * over[3] + pixel[i] * (1 - over[3]);
        pixel[3] = over[3] + pixel[3] * (1 - over[3]);
    }
}

// At the bottom of the picture, one band over the other.
class Stamp {
public:
    Stamp(Int32 width, Int32 height, Bool ofFloats) : height(height) {
        const Float mostOfHeight = ofFloats ? 0.15 : 0.2;
        Float32 progress = 0;
        getPassProgress(Lumora::renderPass::beauty, progress);
        bands[0] = drawRenderInfo(width, height, mostOfHeight, progress);
        if (bands[0]) bands[1] = drawNetRenderInfo(width, bands[0]->GetBh());
    }
    void apply(Int32 y, Bool isLinear, std::vector<Pixel>& row) const {
        Int32 bottom = height;
        for (const AutoFree<GeClipMap>& band : bands) {
            if (!band) return;
            const Int32 top = bottom - band->GetBh();
            const auto width = std::min(row.size(), std::size_t(band->GetBw()));
            for (std::size_t x = 0; y >= top && y < bottom && x < width; ++x) {
                row[x] = readHostPixel(*band->GetBitmap(), Int32(x), y - top, isLinear);
                row[x][3] = 1;
            }
            bottom = top;
        }
    }

private:
    Int32 height;
    std::array<AutoFree<GeClipMap>, 2> bands;
};

} // namespace

// What picture and buffer have in common; the rest of the buffer stays.
void LumoraVpRenderer::copyImage(const BaseContainer& options, Int32 passId, Bool stamp) const {
    const Int32 alphaType = options.GetInt32(videoPostParam::premultipliedAlpha);
    const Int32 bufferType = options.GetInt32(videoPostParam::bufferType);
    const Bool toneMapping = bufferType == Lumora::bufferType::bytes || options.GetBool(videoPostParam::tonemapFlag);
    const Float64 start = GeGetMilliSeconds();
    Lumora::ApiRenderImages images;
    if (!ApiRenderEngine::synchronousTonemap(&passId, 1, bufferType, toneMapping, getColorSpace(), alphaType, images))
        return;
    const Lumora::ApiRenderImage* image = images.count && images[0].pixels ? &images[0] : nullptr;
    if (const PixelLayout* layout = image ? findPixelLayout(*image) : nullptr) {
        const PictureForm form = describePicture(colorSpace, alphaType);
        const Int32 width = std::min(Int32(image->width), rgbaBuffer->GetInfo(bufferInfo::width));
        const Int32 height = std::min(Int32(image->height), rgbaBuffer->GetInfo(bufferInfo::height));
        const std::unique_ptr<const Stamp> info =
            stamp ? std::make_unique<Stamp>(width, height, layout->isFloat) : nullptr;
        const Bool toLinear = !layout->isFloat && needsLinearBytes(*rgbaBuffer);
        const auto channels = std::size_t(std::clamp(rgbaBuffer->GetInfo(bufferInfo::channels), 3, 4));
        std::vector<Pixel> row(std::size_t(width), Pixel{});
        std::vector<Float32> line(row.size() * channels);
        for (Int32 y = 0; y < height; ++y) {
            layout->isFloat ? readRow<Float32>(*image, layout->components, y, row)
                            : readRow<UInt8>(*image, layout->components, y, row);
            if (backgroundImage->hasPicture()) layUnder(*backgroundImage, form, y, row);
            if (foregroundImage->hasPicture()) layOver(*foregroundImage, form.isLinear(), y, row);
            if (toLinear) makeLinear(row);
            if (info) info->apply(y, form.isLinear(), row);
            auto to = line.begin();
            for (const Pixel& pixel : row) to = std::copy_n(pixel.begin(), channels, to);
            rgbaBuffer->SetLine(0, y, width, line.data(), 32, false);
        }
    }
    ApiRenderEngine::freeRenderImages(images);
    writeLog(LOG_RENDER, true,
             "copyBuffer oldBufType:" + numberText(options.GetInt32(videoPostParam::outputType)) +
                 " cc:0 isRP:0 tm:" + String::FloatToString((GeGetMilliSeconds() - start) / 1000) + "sec. \n");
}
