/*
 * Holds the items of a choice, turns mouse events into a selection and paints the box and its open
 * list. Drawing and input depend on each other: drawing the list computes its place and row
 * height, and the hit tests use what was computed last. A press opens the list or picks an item,
 * and the matching release decides whether the list closes. Box and list are drawn by separate
 * calls, so that the owner can put the list over everything else; the box comes first, because
 * drawing it inactive closes the list.
 */
#include "gui/canvas/comboBox.h"

#include "gui/bitmapTools.h"

#include <algorithm>
#include <cmath>

// ---- Items

String GuiComboBox::getItemLabel(Int32 id) const {
    const auto found = std::ranges::find(items, id, &Item::id);
    return found == items.end() ? String() : found->label;
}

void GuiComboBox::setSelectedId(Int32 id) {
    // The first item with the id counts, here as in getItemLabel.
    if (std::ranges::find(items, id, &Item::id) != items.end()) selectedId = id;
}

// ---- Mouse

Bool GuiComboBox::hitTestList(const BLPoint& point, Float margin) const {
    return open && point.x >= list.x0 - margin && point.x <= list.x1 + margin && point.y >= list.y0 - margin &&
           point.y <= list.y1 + margin;
}

Bool GuiComboBox::hitTest(const BLPoint& point, Float margin) {
    // Stores the result in hover as well, which the drawing reads. The base method is not virtual,
    // so a call through a GuiWidget pointer tests the box alone and leaves hover untouched.
    return hover = hitTestList(point, margin) || GuiWidget::hitTest(point, margin);
}

Int32 GuiComboBox::itemAt(Float mouseY) const {
    // The row height is 0 until the list has been drawn once; there is nothing to divide by before
    // that.
    if (listRow <= 0) return -1;
    // With the list at 100, padding 4 and rows of 20, a mouse at 130 gives floor(1.3) = 1. At 102
    // it gives floor(-0.1) = -1, no item, where truncation would pick the first one.
    const Float row = std::floor((mouseY - list.y0 - listPadding) / listRow);
    return row >= 0 && row < Float(items.size()) ? Int32(row) : -1;
}

Bool GuiComboBox::mouseInput(const MouseState& state, Float mouseX, Float mouseY) {
    const BLPoint mouse{mouseX, mouseY};
    const Bool inList = hitTestList(mouse, 0), inBox = GuiWidget::hitTest(mouse, 0);
    if (inList) highlighted = itemAt(mouseY);
    if (state.left.pressed) {
        hover = inList || inBox;
        // The list goes first where it overlaps the box. A press on its padding selects nothing,
        // but it is still taken and its release closes the list.
        if (inList) {
            if (highlighted >= 0) selectedId = items[std::size_t(highlighted)].id;
        } else if (inBox) {
            // The highlight is cleared so that a newly opened list doesn't show the row of its
            // last use.
            open = !open;
            highlighted = -1;
        } else {
            return false;
        }
        active = pending = true;
        return true;
    }
    if (state.left.dragging && active) return true;
    if (!state.left.released) return false;
    // A release over the box alone keeps the list open, so a click on the box opens it for a
    // second click on an item. A release over the list or elsewhere closes it.
    const Bool closes = open && !(inBox && !inList);
    if (closes) open = false;
    // The release that belongs to a taken press is taken too, even if nothing closes. The exchange
    // stands first so that pending is cleared in either case.
    return std::exchange(pending, false) || closes;
}

// ---- Drawing

void GuiComboBox::placeList(Float rowHeight, Float padding, Float widest) {
    listRow = rowHeight;
    listPadding = padding;
    // The right edge stays at that of the box and long texts widen the list to the left. With x 0,
    // a label of 60, w 100, padding 4 and a widest text of 70, the left edge is min(60, 22) = 22.
    list = {std::min(x + labelWidth, x + w - widest - 2 * padding), y + h, x + w,
            y + h + Float(items.size()) * rowHeight + 2 * padding};
}

void GuiComboBox::draw(GeClipMap& map) {
    constexpr Int32 kInset = 2;
    const auto setColor = [&](const Vector& color, Int32 alpha) {
        map.SetColor(Int32(color.x), Int32(color.y), Int32(color.z), alpha);
    };
    const Int32 left = Int32((x + labelWidth) * scale), top = Int32(y * scale);
    const Int32 right = Int32((x + w) * scale), bottom = Int32((y + h) * scale);
    setColor(Vector(64), 255);
    map.FillRect(left, top, right, bottom);
    // Laid over the opaque grey above, so the alpha decides how much of the background colour
    // shows: more under the mouse.
    setColor(colors.background, hover ? 102 : 22);
    map.FillRect(left, top, right, bottom);
    if (active) {
        setColor(Vector(128), 255);
        map.Rect(left, top, right, bottom);
    } else {
        // A box that has lost its active state closes its list at the next drawing, whichever
        // input took the state away.
        open = false;
    }
    setColor(colors.text, 255);
    map.TextAt(left + kInset, top + (bottom - top - map.GetTextHeight()) / 2,
               fitTextWidth(&map, right - left - 2 * kInset, getItemLabel(selectedId)));
}

void GuiComboBox::drawBL(blHelper& canvas, Float r) {
    BLContext& context = canvas.context;
    // This path draws in the owner's coordinates, without the scale of the clip map version.
    scale = 1;
    const Float left = x + labelWidth, width = w - labelWidth;
    context.set_fill_style(BLRgba(0.25F, 0.25F, 0.25F, hover ? 0.8F : 0.3F));
    context.fill_round_rect(left, y, width, h, 2 * r);
    if (active)
        context.stroke_round_rect(left, y, width, h, 2 * r);
    else
        open = false;
    const Float32 grey = active ? 0.7F : kRestingGrey;
    const String label = getItemLabel(selectedId);
    context.save();
    context.clip_to_rect(left, y, width, h);
    context.set_fill_style(BLRgba(grey, grey, grey));
    context.fill_utf8_text(
        BLPoint(std::max(left, x + w - canvas.textWidth(label) - 2 * r), y + h / 2 + canvas.font.metrics().descent),
        canvas.font, label.ToUtf8().c_str());
    context.restore();
}

void GuiComboBox::drawList(GeUserArea& area, Float offsetX, Float offsetY, const Vector& background, Float size) {
    constexpr Float kRowOfText = 1.4, kPaddingOfText = 0.36;
    if (!open) return;
    const AutoFree<GeClipMap> map(GeClipMap::Alloc());
    // Used twice, as texts can be measured only in a map that has its font, while the final size
    // depends on the measured texts.
    const auto begin = [&](Int32 width, Int32 height) {
        if (map->Init(width, height) != imageResult::IMAGERESULT_OK) return false;
        BaseContainer font;
        map->BeginDraw();
        GeClipMap::GetDefaultFont(font);
        return map->SetFont(&font, size * scale);
    };
    if (!begin(1, 1)) return; // to measure
    Int32 widest = 0;
    for (const Item& item : items) widest = std::max(widest, map->GetTextWidth(item.label) + 1);
    map->EndDraw();
    // The widths were measured in pixels, whereas the list is kept in the owner's coordinates, so
    // they are divided by the scale.
    placeList(size * kRowOfText, size * kPaddingOfText, widest / scale);
    const Int32 width = Int32((list.x1 - list.x0) * scale) + 1, height = Int32((list.y1 - list.y0) * scale) + 1;
    if (!begin(width, height)) return;
    map->SetColor(Int32(background.x), Int32(background.y), Int32(background.z));
    map->FillRect(0, 0, width - 1, height - 1);
    const Int32 padding = Int32(listPadding * scale);
    for (std::size_t i = 0; i < items.size(); ++i) {
        // Each top is computed from the row number, so that rounding doesn't add up. Size 11 at
        // scale 1 has rows of 15.4 and padding 3.96, which puts the tops at 3, 19, 34 and 50.
        const Int32 top = Int32((listPadding + Float(i) * listRow) * scale);
        if (Int32(i) == highlighted) {
            map->SetColor(85, 125, 192);
            map->FillRect(1, top, width - 2, top + Int32(listRow * scale) - 1);
        }
        map->SetColor(220, 220, 220);
        map->TextAt(padding, top, fitTextWidth(map.get(), width - 2 * padding, items[i].label));
    }
    map->SetColor(140, 140, 140);
    map->Rect(0, 0, width - 1, height - 1);
    map->EndDraw();
    area.DrawBitmap(map->GetBitmap(), Int32(list.x0 * scale + offsetX), Int32(list.y0 * scale + offsetY), width, height,
                    0, 0, width, height, blit::blitPlain);
}

void GuiComboBox::drawListBL(blHelper& canvas, Float offsetX, Float offsetY, Float r) {
    constexpr Float kPadding = 4;
    if (!open) return;
    BLContext& context = canvas.context;
    const BLFontMetrics metrics = canvas.font.metrics();
    Float32 widest = 0;
    for (const Item& item : items) widest = std::max(widest, canvas.textWidth(item.label));
    placeList(metrics.ascent + metrics.descent, kPadding * r, widest);
    const Float width = list.x1 - list.x0, height = list.y1 - list.y0;
    context.save();
    // The offset moves the drawing only. The list itself stays in the owner's coordinates, in
    // which the mouse is tested.
    context.translate(offsetX, offsetY);
    context.clip_to_rect(list.x0, list.y0, width, height);
    context.set_fill_style(BLRgba(0.25F, 0.25F, 0.25F));
    context.fill_rect(list.x0, list.y0, width, height);
    for (std::size_t i = 0; i < items.size(); ++i) {
        const Float top = list.y0 + listPadding + Float(i) * listRow;
        if (Int32(i) == highlighted) {
            context.set_fill_style(BLRgba(0.3F, 0.5F, 0.7F));
            context.fill_rect(list.x0, top, width, listRow);
        }
        context.set_fill_style(BLRgba(0.7F, 0.7F, 0.7F));
        context.fill_utf8_text(BLPoint(list.x0 + listPadding, top + metrics.ascent), canvas.font,
                               items[i].label.ToUtf8().c_str());
    }
    context.set_stroke_style(BLRgba(0.5F, 0.5F, 0.5F, hover ? 0.8F : 0.3F));
    context.stroke_rect(list.x0, list.y0, width, height);
    context.restore();
}
