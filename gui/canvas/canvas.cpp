#include "gui/canvas/canvas.h"

#include <algorithm>
#include <cmath>

// ---- Widgets

void GuiWidget::setRect(Float newX, Float newY, Float newLabelWidth, Float newWidth, Float newHeight) {
    x = newX, y = newY, labelWidth = newLabelWidth, w = newWidth, h = newHeight;
}

Bool GuiWidget::hitTest(const BLPoint& point, Float margin) const {
    return point.x >= x + labelWidth - margin && point.x <= x + w + margin && point.y >= y - margin &&
           point.y <= y + h + margin;
}

WidgetColors WidgetColors::ofHost() {
    const Vector active = GetGuiColor(hostColor::colorTextActive) * 255;
    return {GetGuiColor(hostColor::colorBackground) * 255, GetGuiColor(hostColor::colorText) * 255, active, active};
}

// ---- Drawing

static BLRgba opaque(const Vector& color) {
    return {Float32(color.x), Float32(color.y), Float32(color.z)};
}

void blHelper::setFillColor(const Vector& color) {
    if (area) area->SetPen(color);
    context.set_fill_style(opaque(color));
}
void blHelper::setStrokeColor(const Vector& color) {
    if (area) area->SetPen(color);
    context.set_stroke_style(opaque(color));
}
void blHelper::setTextColor(const Vector& color, const GuiColor& background) {
    if (area) return area->SetTextColor(color, background);
    context.set_fill_style(opaque(color));
    context.set_stroke_style(opaque(color));
}

void blHelper::fillRect(Float x1, Float y1, Float x2, Float y2) {
    if (area)
        area->FillRect(Int32(x1), Int32(y1), Int32(x2), Int32(y2));
    else
        context.fill_rect(x1, y1, x2 - x1, y2 - y1);
}
void blHelper::strokeRect(Int32 border, Float x1, Float y1, Float x2, Float y2) {
    if (area)
        area->DrawBorder(border, Int32(x1), Int32(y1), Int32(x2), Int32(y2));
    else
        context.stroke_rect(x1, y1, x2 - x1, y2 - y1);
}

void blHelper::drawTextSized(const String& text, Float x, Float y, Float size) {
    if (text.IsEmpty()) return;
    BLFont sized;
    sized.create_from_face(face, Float32(size));
    context.fill_utf8_text(BLPoint(x, y), sized, text.ToUtf8().c_str());
}
Float32 blHelper::textWidth(const String& text) {
    if (text.IsEmpty()) return 0;
    BLTextMetrics metrics;
    glyphs.set_utf8_text(text.ToUtf8().c_str());
    font.shape(glyphs);
    font.get_text_metrics(glyphs, metrics);
    return Float32(metrics.bounding_box.x1);
}

String blHelper::fitText(const String& text, Float width) {
    if (textWidth(text) <= width) return text;
    Int32 length = text.GetLength();
    while (length > 0 && textWidth(text.Left(length) + "…") > width) --length;
    return text.Left(length) + "…";
}

BLResult blHelper::loadImage(BLImage& image, const String& path) {
    return image.read_from_file(path.ToUtf8().c_str());
}

void blHelper::fromBitmap(const BaseBitmap& bitmap, BLImage& image) {
    const Int32 width = bitmap.GetBw(), height = bitmap.GetBh();
    BLImageData data;
    if (width == 0 || height == 0 || image.create(width, height, BL_FORMAT_PRGB32) != BL_SUCCESS ||
        image.make_mutable(&data) != BL_SUCCESS)
        return;
    std::vector<UInt8> row(std::size_t(width) * 3);
    for (Int32 y = 0; y < height; ++y) {
        bitmap.GetPixelCnt(0, y, width, row.data(), 3, colorMode::RGB8);
        auto* pixels = reinterpret_cast<UInt32*>(static_cast<UInt8*>(data.pixel_data) + y * data.stride);
        for (std::size_t x = 0; x < std::size_t(width); ++x)
            pixels[x] = BLRgba32(row[x * 3], row[x * 3 + 1], row[x * 3 + 2]).value;
    }
}

// Row by row, so that nothing as large as a canvas is made for each frame.
void blHelper::toBitmap(const BLImage& image, BaseBitmap& bitmap) {
    const Int32 width = image.width(), height = image.height();
    BLImageData data;
    if (image.get_data(&data) != BL_SUCCESS) return;
    if ((bitmap.GetBw() != width || bitmap.GetBh() != height) &&
        bitmap.Init(width, height) != imageResult::IMAGERESULT_OK)
        return;
    std::vector<UInt32> row(static_cast<std::size_t>(width));
    for (Int32 y = 0; y < height; ++y) {
        const auto* pixels =
            reinterpret_cast<const UInt32*>(static_cast<const UInt8*>(data.pixel_data) + y * data.stride);
        std::transform(pixels, pixels + width, row.begin(), [](UInt32 argb) { // the host begins with red
            return (argb & 0xFF00FF00) | (argb >> 16 & 0xFF) | (argb & 0xFF) << 16;
        });
        bitmap.SetPixelCnt(0, y, width, row.data(), 4, colorMode::RGB8);
    }
}

// ---- Mouse

void MouseState::clearButtons() {
    wheel = 0;
    left = right = middle = {};
    doubleClick = false;
}

void MouseState::followDrag() {
    constexpr Float kShortest = 0.1;
    drag = position;
    const Float now = GeGetMilliSeconds();
    if ((position.y != press.y && dragStart == 0) || position.y == previous.y) dragStart = now;
    if (const Float time = now - dragStart; time > kShortest)
        dragSpeed = std::max(dragSpeed, std::abs(drag.y - press.y) / time);
}

void MouseState::update(const BaseContainer& message, Float x, Float y) {
    using namespace inputEntry;
    using namespace mouseChannel;
    const Int32 channel = message.GetInt32(BFM_INPUT_CHANNEL), keys = message.GetInt32(BFM_INPUT_QUALIFIER);
    control = keys & qualifier::qualifierCtrl;
    alt = keys & qualifier::qualifierAlt;
    shift = keys & qualifier::qualifierShift;
    position = {x, y};
    previousButton = button;
    moved = !(x == last.x && y == last.y);
    last = position;

    if (channel == mouseLeft) button = mouseCodeLeft;
    if (channel == mouseRight) button = mouseCodeRight;
    if (channel == mouseMiddle) button = mouseCodeMiddle;
    if (button != 0) {
        clearButtons();
        Button& held = button == mouseCodeLeft ? left : button == mouseCodeRight ? right : middle;
        held.dragging = previousButton == button;
        held.pressed = previousButton == 0;
        if (&held == &left) doubleClick = message.GetBool(BFM_INPUT_DOUBLECLICK);
    }
    if (channel == mouseWheel) wheel = message.GetInt32(BFM_INPUT_VALUE);
    if (left.pressed) {
        press = position;
        dragSpeed = 0;
    }
    if (left.dragging) followDrag();
    previous = position;
}
