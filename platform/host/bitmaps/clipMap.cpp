/*
 * Draws rectangles, lines, single pixels and text into a bitmap that is either made here or lent
 * by the caller. An `Init` has to attach the bitmap first; until then drawing does nothing. Each
 * shape is cut to the image and broken into pixels, which all end in `ClipMapData::put`, where
 * colour and internal alpha are mixed. Colour, mode, opacity and font size stay in force until
 * they are set again.
 */
#include "c4d/clipMap.h"

#include "platform/host/bitmaps/bitmapData.h"
#include "platform/host/bitmaps/fonts.h"

#include <algorithm>
#include <cstdlib>

struct ClipMapData {
    AutoFree<BaseBitmap> own;
    // A caller's bitmap is not owned and must live as long as the map draws into it.
    BaseBitmap* bitmap = nullptr; // the own one or the caller's
    Int32 mode = 0, opacity = 255;
    Int32 color[4] = {255, 255, 255, 255};
    Float fontSize = kHostFontSize;

    Bool attach(BaseBitmap* target) {
        bitmap = target;
        if (!target || !target->GetBw()) return false;
        // A depth of 32 asks for alpha. New channels start opaque, so this one is cleared to begin
        // transparent; an existing one keeps its content.
        if (target->GetDepth() == 32 && !target->GetInternalChannel())
            if (BaseBitmap* alpha = target->AddChannel(true, true)) alpha->Clear(0, 0, 0);
        return true;
    }

    // `coverage`: the part of the pixel that the shape takes, 0 to 1.
    void put(Int32 x, Int32 y, const Int32 (&rgba)[4], Float32 coverage, Bool blend) {
        BitmapData& data = BitmapAccess::data(*bitmap);
        if (!data.holds(x, y)) return;
        // When blending, alpha 128 at full opacity and half coverage gives about 0.25. Otherwise
        // only the coverage counts and the colour replaces what was there.
        const Float32 weight = coverage * (blend ? rgba[3] * opacity / (255.0f * 255.0f) : 1.0f);
        const std::size_t at = data.offset(x, y);
        for (Int32 i = 0; i < data.components; ++i) {
            const Float32 below = data.component(at + i);
            data.setComponent(at + i, below + (rgba[i] / 255.0f - below) * weight);
        }
        if (!data.internal) return;
        BitmapData& alpha = BitmapAccess::data(*data.internal);
        const std::size_t alphaAt = alpha.offset(x, y);
        // Blending moves alpha towards opaque: 0.5 with weight 0.5 becomes 0.75. Without it alpha
        // moves towards that of the colour, so drawing with alpha 0 makes pixels transparent.
        const Float32 below = alpha.component(alphaAt), drawn = blend ? 1.0f : rgba[3] / 255.0f;
        alpha.setComponent(alphaAt, below + (drawn - below) * weight);
    }
    void put(Int32 x, Int32 y, Float32 coverage = 1) { put(x, y, color, coverage, mode == 1); }
};

GeClipMap::GeClipMap() : data(std::make_unique<ClipMapData>()) {}
GeClipMap::~GeClipMap() = default;

GeClipMap* GeClipMap::Alloc() {
    return new GeClipMap;
}
void GeClipMap::Free(GeClipMap*& map) {
    delete std::exchange(map, nullptr);
}

Int32 GeClipMap::Init(Int32 width, Int32 height, Int32 depth) {
    // Frees the previous own bitmap, so pointers to it from `GetBitmap` end here.
    data->own.reset(BaseBitmap::Alloc());
    const Int32 result = data->own->Init(width, height, depth);
    data->attach(data->own.get());
    return result;
}

Int32 GeClipMap::Init(BaseBitmap* bitmap) {
    return data->attach(bitmap) ? imageResult::IMAGERESULT_OK : imageResult::failed;
}

void GeClipMap::BeginDraw() {}
void GeClipMap::EndDraw() {}

BaseBitmap* GeClipMap::GetBitmap() const {
    return data->bitmap;
}
Int32 GeClipMap::GetBw() const {
    return data->bitmap ? data->bitmap->GetBw() : 0;
}
Int32 GeClipMap::GetBh() const {
    return data->bitmap ? data->bitmap->GetBh() : 0;
}

void GeClipMap::SetDrawMode(Int32 mode, Int32 opacity) {
    data->mode = mode;
    data->opacity = std::clamp(opacity, 0, 255);
}

void GeClipMap::SetColor(Int32 red, Int32 green, Int32 blue, Int32 alpha) {
    const Int32 rgba[] = {red, green, blue, alpha};
    for (Int32 i = 0; i < 4; ++i) data->color[i] = std::clamp(rgba[i], 0, 255);
}

void GeClipMap::FillRect(Int32 x1, Int32 y1, Int32 x2, Int32 y2) {
    if (x1 > x2) std::swap(x1, x2);
    if (y1 > y2) std::swap(y1, y2);
    x1 = std::max(x1, 0), y1 = std::max(y1, 0);
    // Both corners belong to the area. Without a bitmap the size is 0 and the ends become -1, so
    // the loops never reach `put`, which needs a bitmap.
    x2 = std::min(x2, GetBw() - 1), y2 = std::min(y2, GetBh() - 1);
    for (Int32 y = y1; y <= y2; ++y)
        for (Int32 x = x1; x <= x2; ++x) data->put(x, y);
}

void GeClipMap::Rect(Int32 x1, Int32 y1, Int32 x2, Int32 y2) {
    if (x1 > x2) std::swap(x1, x2);
    if (y1 > y2) std::swap(y1, y2);
    FillRect(x1, y1, x2, y1);
    if (y2 > y1) FillRect(x1, y2, x2, y2);
    if (y2 - y1 < 2) return;
    // The sides leave out the corners, which the rows above have drawn; when blending, a pixel
    // drawn twice would come out stronger.
    FillRect(x1, y1 + 1, x1, y2 - 1);
    if (x2 > x1) FillRect(x2, y1 + 1, x2, y2 - 1);
}

void GeClipMap::Line(Int32 x1, Int32 y1, Int32 x2, Int32 y2) {
    // Also keeps the divisions by `delta` below from dividing by zero.
    if (x1 == x2 || y1 == y2) return FillRect(x1, y1, x2, y2);
    if (!data->bitmap) return;
    // Cut to the image first, so that far ends cost nothing.
    const Float dx = Float(x2) - x1, dy = Float(y2) - y1;
    Float from = 0, to = 1;
    auto cut = [&](Float delta, Float start, Float size) {
        // The shares of the way at which the line crosses -1 and `size`, one pixel outside so that
        // rounding loses nothing at the edge. From x -100 to 300 in a width of 100 they are 0.2475
        // and 0.5, so about steps 99 to 200 of 400 remain. A line that misses the image ends with
        // `from` above `to` and draws nothing.
        const Float a = (-1 - start) / delta, b = (size - start) / delta;
        from = std::max(from, std::min(a, b));
        to = std::min(to, std::max(a, b));
    };
    cut(dx, x1, GetBw());
    cut(dy, y1, GetBh());
    // One step for each pixel of the longer direction, so the line has no gaps.
    const Float steps = std::max(std::abs(dx), std::abs(dy));
    for (Int64 i = Int64(std::ceil(from * steps)); i <= to * steps; ++i)
        data->put(Int32(std::lround(x1 + dx * i / steps)), Int32(std::lround(y1 + dy * i / steps)));
}

void GeClipMap::SetPixel(Int32 x, Int32 y, Int32 red, Int32 green, Int32 blue, Int32 alpha) {
    // Blends whatever the draw mode is, and the opacity from `SetDrawMode` still counts.
    if (data->bitmap) data->put(x, y, {red, green, blue, alpha}, 1, true);
}

Bool GeClipMap::GetDefaultFont(BaseContainer& font) {
    font.SetString(0, "Noto Sans");
    return true;
}

Bool GeClipMap::SetFont(const BaseContainer*, Float size) {
    if (size > 0) data->fontSize = size;
    return size > 0;
}

void GeClipMap::TextAt(Int32 x, Int32 y, const String& text) {
    if (!data->bitmap || text.IsEmpty()) return;
    // Only what can be seen is drawn; letters may lean out of their cell by a pixel or two.
    const Int32 margin = 2, left = std::max(x - margin, 0), top = std::max(y - margin, 0);
    // At x -10 with a text 50 wide, `left` is 0 and 42 columns remain; the text then starts at -10
    // within the mask.
    const Int32 width = std::min(x + GetTextWidth(text) + margin, GetBw()) - left;
    const Int32 height = std::min(y + GetTextHeight() + margin, GetBh()) - top;
    if (width <= 0 || height <= 0) return;
    cairo_surface_t* mask = cairo_image_surface_create(CAIRO_FORMAT_A8, width, height);
    cairo_t* context = cairo_create(mask);
    drawText(context, text, x - left, y - top, data->fontSize);
    cairo_destroy(context);
    // Cairo needs this before its pixels are read directly.
    cairo_surface_flush(mask);
    const UInt8* pixels = cairo_image_surface_get_data(mask);
    // Rows may be padded, so they lie a stride apart and not a width.
    const Int32 stride = cairo_image_surface_get_stride(mask);
    for (Int32 row = 0; pixels && row < height; ++row)
        for (Int32 column = 0; column < width; ++column)
            if (UInt8 coverage = pixels[row * stride + column]) data->put(left + column, top + row, coverage / 255.0f);
    cairo_surface_destroy(mask);
}

Int32 GeClipMap::GetTextWidth(const String& text) const {
    return Int32(std::ceil(textWidth(text, data->fontSize)));
}
Int32 GeClipMap::GetTextHeight() const {
    return Int32(std::ceil(textHeight(data->fontSize)));
}
