/*
 * Paints a push button in one of three styles and tells whether the mouse is on it. Both painters
 * first work out the button's corners on the canvas from zoom and offset, and the hit test uses
 * these corners, so it answers for the place of the last drawing. The host version renders into a
 * bitmap at the pixel density of the screen and copies that into the user area; the Blend2D
 * version draws directly. Opacity is applied to the colours as they are used, and hover must be
 * set by the owner beforehand.
 */
#include "gui/canvas/pushButton.h"

#include "gui/sharedIcons.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

const BLRgba32 kProgress{177, 222, 200};
constexpr Float kBarHeight = 2;

void setColor(GeClipMap& map, const BLRgba32& color) {
    map.SetColor(Int32(color.r()), Int32(color.g()), Int32(color.b()), Int32(color.a()));
}
BLRgba32 withAlpha(const BLRgba32& color, Float alpha) {
    return {color.r(), color.g(), color.b(), UInt32(alpha)};
}

} // namespace

BLRgba32 cButton::fade(const BLRgba32& color, Float brightness) const {
    // The limit keeps a brightened part within its byte: 220 * 1.2 = 264 becomes 255. Opacity
    // scales the alpha alone, so an alpha of 76 at half opacity gives 38.
    const auto part = [&](UInt32 value) { return UInt32(std::min(255.0, value * brightness)); };
    return {part(color.r()), part(color.g()), part(color.b()), UInt32(color.a() * opacity)};
}

// Brighter under the mouse.
BLRgba32 cButton::getFace() const {
    return fade(active ? activeColor : fillColor, hover ? 1.2 : 1);
}

void cButton::place(Float zoom, Float offsetX, Float offsetY) {
    // The far corners are computed from the truncated near ones. With x 10, w 25, zoom 1.5 and
    // offset 0.4, left is 15 and right is trunc(52.5) = 52.
    left = std::trunc(x * zoom + offsetX);
    top = std::trunc(y * zoom + offsetY);
    right = std::trunc(left + w * zoom);
    bottom = std::trunc(top + h * zoom);
}

void cButton::draw(GeUserArea& area, Float zoom, Float offsetX, Float offsetY) {
    const BLRgba32 kPressed{255, 170, 24}, kHovered{222, 160, 20}, kEdge{62, 62, 62, 76};
    const BLRgba32 kOnBright{20, 20, 20};
    constexpr Int32 kStripe = 9, kTextAfterStripe = 11, kArrow = 8, kArrowPlace = 10;
    // Comes before the test for visibility, so that the corners are up to date for hidden buttons
    // too.
    place(zoom, offsetX, offsetY);
    if (!visible) return;
    const Float ratio = area.GetPixelRatio();
    const AutoFree<GeClipMap> map(GeClipMap::Alloc());
    // The bitmap is larger than its place on the canvas by the pixel ratio, which keeps the text
    // sharp on dense screens; DrawBitmap below brings it to w * zoom by h * zoom.
    const Int32 width = Int32(w * zoom * ratio), height = Int32(h * zoom * ratio);
    if (width <= 0 || height <= 0 || map->Init(width, height) != imageResult::IMAGERESULT_OK) return;

    map->BeginDraw();
    map->SetDrawMode(1, Int32(opacity * 255));
    BaseContainer font;
    GeClipMap::GetDefaultFont(font);
    map->SetFont(&font, sizeFromHeight ? 0.6 * ratio * h : ratio * textSize);
    // An active or hovered button gets a bright face and needs dark text. The highlight style
    // keeps its own colours and is left out.
    const Bool isBright = style != highlight && (active || hover);
    setColor(*map, style == highlight ? getFace() : active ? kPressed : hover ? kHovered : fade(fillColor));
    map->FillRect(0, 0, width - 1, height - 1);
    if (stripe) {
        setColor(*map, fade(activeColor));
        map->FillRect(0, 0, kStripe - 1, height - 1);
    }
    setColor(*map, fade(kEdge));
    map->Line(0, height - 1, width - 1, height - 1);
    if (style == progressBar && progress != 0) {
        // The bar fades as it grows: at a progress of 0.5 it covers half the width with alpha 191,
        // at 1 the whole width with 127.
        setColor(*map, withAlpha(kProgress, (1 - 0.5 * progress) * 255));
        map->FillRect(0, height - Int32(kBarHeight), Int32(progress * width), height - 1);
    }
    setColor(*map, fade(isBright ? kOnBright : textColor));
    const Int32 start = stripe ? Int32(kTextAfterStripe * ratio) : 0;
    // Centres the label in what the stripe leaves free: a width of 100, a start of 11 and a text
    // of 49 give 11 + 20 = 31. A label that is too wide begins right at the start instead of left
    // of it.
    map->TextAt(start + (centered ? std::max(0, (width - start - map->GetTextWidth(label)) / 2) : 0),
                (height - map->GetTextHeight()) / 2, label);
    map->EndDraw();

    area.DrawBitmap(map->GetBitmap(), Int32(left), Int32(top), Int32(w * zoom), Int32(h * zoom), 0, 0, width, height,
                    blit::blitAlpha);
    if (style != dropArrow) return;
    const SharedIcons& icons = *sharedIcons;
    // The arrow goes straight into the user area and therefore has to follow the bitmap, which
    // would cover it.
    if (BaseBitmap* arrow = (active ? icons.openButtonIcon1 : icons.openButtonIcon2).get())
        area.DrawBitmap(arrow, Int32(w * zoom + left - kArrowPlace), Int32(0.5 * h * zoom + top - kArrow / 2), kArrow,
                        kArrow, 0, 0, arrow->GetBw(), arrow->GetBh(), blit::blitAlpha);
}

void cButton::drawBL(blHelper& canvas, Float zoom, Float offsetX, Float offsetY) {
    constexpr Float kRadius = 4, kStripe = 10, kWide = 30;
    place(zoom, offsetX, offsetY);
    if (!visible) return;
    const Float width = w * zoom, height = h * zoom;
    BLContext& context = canvas.context;
    context.save();
    // From here on the origin is the button's corner; the closing restore ends both this shift and
    // the clip.
    context.translate(left, top);
    Float textStart = right > kWide ? kStripe + 2 : 0;
    if (style == highlight) {
        context.set_fill_style(getFace());
        context.fill_round_rect(0, 0, width, height, kRadius / 2);
        textStart = 2;
    } else {
        context.set_fill_style(fade(fillColor));
        context.fill_round_rect(0, 0, width, height, kRadius);
        context.set_fill_style(fade(activeColor));
        context.fill_round_rect(0, 0, kStripe, height, kRadius);
        // The mouse shows as a thin white layer over face and stripe together, as this branch
        // doesn't brighten the colours themselves.
        if (hover) {
            context.set_fill_style(BLRgba32(255, 255, 255, 32));
            context.fill_round_rect(0, 0, width, height, kRadius);
        }
    }
    if (style == progressBar && progress != 0) {
        context.set_fill_style(withAlpha(kProgress, (1 - 0.5 * progress) * 255));
        context.fill_rect(0, height - kBarHeight, progress * width, kBarHeight);
    }
    if (style == dropArrow) {
        BLPath arrow;
        // Drawn around the origin with its tip to the right, so that the quarter turn of an active
        // button happens in place and points it down.
        arrow.move_to(-2, -4);
        arrow.line_to(2, 0);
        arrow.line_to(-2, 4);
        // An inner save, or the label would be shifted and turned along with the arrow.
        context.save();
        context.translate(width - 6, height / 2);
        if (active) context.rotate(std::numbers::pi / 2);
        context.set_stroke_width(1.5);
        context.set_stroke_style(fade(textColor));
        context.stroke_path(arrow);
        context.restore();
    }
    context.clip_to_rect(0, 0, width - 4, height);
    context.set_fill_style(fade(textColor));
    context.fill_utf8_text(BLPoint(textStart, canvas.font.metrics().ascent), canvas.font, label.ToUtf8().c_str());
    context.restore();
}

Bool cButton::hitTest(const MouseState& state, Float margin) {
    if (!visible) return false;
    // The position is stored on a miss as well; a hidden button keeps its old one.
    mouse = state.position;
    return mouse.x >= std::trunc(left - margin) && mouse.x <= std::trunc(right + margin) &&
           mouse.y >= std::trunc(top - margin) && mouse.y <= std::trunc(bottom + margin);
}
