/*
 * Steps a box through its states on a press and paints it, either into a clip map of the host or
 * with Blend2D. Without items the state toggles between 0 and 1; with items it is an index into
 * them that wraps after the last. The clip map version shows the picture of the present state, the
 * Blend2D version only whether the state is 0.
 */
#include "gui/canvas/checkBox.h"

#include "gui/bitmapTools.h"
#include "gui/sharedIcons.h"

BaseBitmap* GuiCheckBox::getIcon() const {
    // The state is a public field, so an index past the last item gives null here instead of
    // reading beyond the vector.
    if (!states.empty()) return state < Int32(states.size()) ? states[std::size_t(state)].icon : nullptr;
    return state ? sharedIcons->checkMark.get() : nullptr;
}

Bool GuiCheckBox::mouseInput(const MouseState& mouse, Float mouseX, Float mouseY) {
    if (!mouse.left.pressed) return false;
    hover = hitTest({mouseX, mouseY}, 0);
    if (!hover) return false;
    const Int32 count = states.empty() ? 2 : Int32(states.size());
    // Three items give 0, 1, 2, 0. A state set beyond the end also returns to 0.
    state = state < count - 1 ? state + 1 : 0;
    return true;
}

// The brightness of the picture is its alpha.
void GuiCheckBox::draw(GeClipMap& map) const {
    const Int32 left = Int32((x + labelWidth) * scale), top = Int32(y * scale);
    const Int32 right = Int32((x + w) * scale), bottom = Int32((y + h) * scale);
    map.SetColor(128, 128, 128);
    map.Rect(left, top, right, bottom - 2);
    if (active) map.Rect(left - 1, top - 1, right + 1, bottom - 1);
    BaseBitmap* image = getIcon();
    if (!image || image->GetBw() == 0 || right <= left || bottom <= top) return;
    const AutoFree<BaseBitmap> mark(BaseBitmap::Alloc());
    // The copy has the size of the box in pixels, so its pixels go one to one into the map below.
    if (mark->Init(right - left, bottom - top) != imageResult::IMAGERESULT_OK) return;
    scaleBitmap(image, mark.get());
    for (Int32 row = 0; row < mark->GetBh(); ++row)
        for (Int32 column = 0; column < mark->GetBw(); ++column) {
            Int32 red = 0, green = 0, blue = 0;
            mark->GetPixel(column, row, red, green, blue);
            // Pixels whose mean rounds down to 0, such as (0, 0, 2), are skipped and leave the
            // background as it is.
            if (const Int32 brightness = (red + green + blue) / 3)
                map.SetPixel(left + column, top + row, red, green, blue, brightness);
        }
}

void GuiCheckBox::drawBL(blHelper& canvas, Float r) const {
    BLContext& context = canvas.context;
    const Float left = (x + labelWidth) * scale, top = y * scale, width = (w - labelWidth) * scale, height = h * scale;
    context.set_stroke_style(BLRgba(0.4F, 0.4F, 0.4F));
    context.set_stroke_width(r);
    context.stroke_round_rect(left, top, width, height, 3 * r);
    if (state == 0) return;
    context.set_fill_style(BLRgba(0.6F, 0.6F, 0.6F));
    // The mark is inset by 1.5 r on each side, hence 3 r less in width and height.
    context.fill_round_rect(left + 1.5 * r, top + 1.5 * r, width - 3 * r, height - 3 * r, 1.8 * r);
}
