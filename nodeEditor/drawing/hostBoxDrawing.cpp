// A box in the host's own style: flat, and painted into a bitmap of its own that the host copies into the canvas.
#include "core/pluginPrefs.h"
#include "gui/bitmapTools.h"
#include "gui/canvas/checkBox.h"
#include "gui/canvas/colorSwatch.h"
#include "gui/canvas/comboBox.h"
#include "gui/canvas/slider.h"
#include "gui/sharedIcons.h"
#include "nodeEditor/drawing/colors.h"

#include <algorithm>

namespace {

constexpr Float kMargin = 14, kAroundNumber = 6;
const Vector kTitle(220);
const Vector kSelected(244, 170, 24), kIdle(55), kNoEngineNode(197, 44, 0), kSolo(0, 222, 24);

void setColor(GeClipMap& map, const Vector& color) {
    map.SetColor(Int32(color.x + 0.5), Int32(color.y + 0.5), Int32(color.z + 0.5));
}

struct Painter {
    GuiBox& box;
    GeClipMap& map;
    const Float zoom, ratio;
    const Float width = box.w * zoom, height = box.h * zoom, rowHeight = box.getRowHeight() * zoom;

    Int32 pixel(Float place) const { return Int32(place * ratio); }

    // Answers what it leaves for the label.
    Float placeWidget(GuiWidget& widget, Float centre) {
        const Float left = kMargin * zoom, room = width - 2 * left;
        Float size = rowHeight, label = 0;
        switch (widget.kind) {
        case GuiWidget::checkBox:
            size = std::min(rowHeight, 11 * zoom);
            label = room - size;
            break;
        case GuiWidget::slider:
            label = room - std::max(32.0, static_cast<GuiSlider&>(widget).textWidth(map) / ratio + kAroundNumber);
            break;
        case GuiWidget::dropDown:
            size = std::min(rowHeight, 13 * zoom);
            label = room - 48 * zoom;
            break;
        case GuiWidget::colorSwatch:
            size = std::min(rowHeight, 13 * zoom);
            label = room - 24 * zoom;
            break;
        }
        widget.scale = ratio;
        widget.setRect(left, centre - size / 2, label, room, size);
        return label;
    }

    void drawWidget(GuiWidget& widget) {
        switch (widget.kind) {
        case GuiWidget::checkBox:
            return static_cast<GuiCheckBox&>(widget).draw(map);
        case GuiWidget::slider:
            static_cast<GuiSlider&>(widget).colors = getWidgetColors();
            return static_cast<GuiSlider&>(widget).draw(map);
        case GuiWidget::dropDown:
            static_cast<GuiComboBox&>(widget).colors = getWidgetColors();
            return static_cast<GuiComboBox&>(widget).draw(map);
        case GuiWidget::colorSwatch:
            return static_cast<GuiColorSwatch&>(widget).draw(map);
        }
    }

    void drawRows() {
        Bool isDark = false;
        for (BoxPin& row : box.rows) {
            if (!box.isVisible(row)) continue;
            const Float centre = row.relPos.y * height, inset = (row.sectionIndex >= 0 ? kMargin + 7 : kMargin) * zoom;
            if (row.kind == BoxPin::input) {
                setColor(map, toByte(pluginPrefs->nodeFillColor) * (isDark ? 0.8 : 0.9));
                map.FillRect(pixel(kMargin * zoom), pixel(centre - rowHeight / 2), pixel(width - kMargin * zoom),
                             pixel(centre + rowHeight / 2));
            }
            isDark = !isDark;
            Float room = width - 3 * kMargin * zoom;
            if (row.widget && box.showControls && !row.isConnected()) {
                room = placeWidget(*row.widget, centre);
                drawWidget(*row.widget);
            }
            setColor(map, getNameColor(row));
            map.TextAt(pixel(inset), pixel(centre) - map.GetTextHeight() / 2 - 1,
                       fitTextWidth(&map, pixel(room), row.label));
        }
    }

    void draw(Bool solo) {
        const Int32 right = map.GetBw() - 1, bottom = map.GetBh() - 1;
        map.SetDrawMode(1);
        setColor(map, toByte(pluginPrefs->nodeFillColor));
        map.FillRect(0, 0, right, bottom);
        if (box.getMode() == GuiBox::full) drawRows();
        setColor(map, toByte(getCategoryColor(box.category)));
        map.FillRect(0, 0, right, pixel(GuiBox::kTitleHeight * zoom));
        setColor(map, kTitle);
        map.TextAt(
            pixel(kMargin * zoom) + 2, pixel(GuiBox::kTitleHeight * zoom / 2) - map.GetTextHeight() / 2,
            fitTextWidth(&map, pixel(width - (box.headerButtons ? 4 : 2) * kMargin * zoom), box.getShownTitle()));
        if (solo) {
            setColor(map, kSolo);
            map.Rect(1, 1, right - 1, bottom - 1);
        }
        setColor(map, solo ? kSolo : box.selected ? kSelected : box.hasEngineNode ? kIdle : kNoEngineNode);
        map.Rect(0, 0, right, bottom);
    }
};

AutoFree<GeClipMap> makeMap(Float width, Float height, Float fontSize) {
    AutoFree<GeClipMap> map(GeClipMap::Alloc());
    if (map->Init(std::max(1, Int32(width)), std::max(1, Int32(height))) != imageResult::IMAGERESULT_OK)
        return AutoFree<GeClipMap>();
    map->BeginDraw();
    BaseContainer font;
    GeClipMap::GetDefaultFont(font);
    map->SetFont(&font, fontSize);
    return map;
}

void drawText(GeUserArea& area, const String& text, Float x, Float y, Float size, const Vector& color) {
    constexpr Float kHeight = 1.5;
    if (text.IsEmpty() || size < 1) return;
    const AutoFree<GeClipMap> ruler = makeMap(1, 1, size);
    const AutoFree<GeClipMap> map = makeMap(ruler ? ruler->GetTextWidth(text) + 2 : 0, kHeight * size, size);
    if (!map) return;
    map->SetColor(0, 0, 0, 0);
    map->FillRect(0, 0, map->GetBw() - 1, map->GetBh() - 1);
    map->SetDrawMode(1);
    setColor(*map, toByte(color));
    map->TextAt(0, 0, text);
    map->EndDraw();
    area.DrawBitmap(map->GetBitmap(), Int32(x), Int32(y), map->GetBw(), map->GetBh(), 0, 0, map->GetBw(), map->GetBh(),
                    blit::blitAlpha);
}

} // namespace

void GuiBox::draw(GeUserArea& area, const CanvasView& view, Bool solo) {
    if (!visible) return;
    if (comment) return drawComment(area, view);
    const Float zoom = view.zoom, ratio = area.GetPixelRatio();
    const BLPoint at = view.toScreen({x, y});
    const AutoFree<GeClipMap> map = makeMap(w * zoom * ratio, h * zoom * ratio, kHostFontSize * zoom * ratio);
    if (!map) return;
    Painter{*this, *map, zoom, ratio}.draw(solo);
    map->EndDraw();
    const Int32 mode = nodeDisabled ? blit::blitDimmed : ratio != 1 ? blit::blitScaled : blit::blitPlain;
    area.DrawBitmap(map->GetBitmap(), Int32(at.x), Int32(at.y), Int32(w * zoom), Int32(h * zoom), 0, 0, map->GetBw(),
                    map->GetBh(), mode);

    const auto drawImage = [&](BaseBitmap* image, const BLRect& rect, Int32 flags) {
        const BLPoint corner = view.toScreen({rect.x, rect.y});
        if (image)
            area.DrawBitmap(image, Int32(corner.x), Int32(corner.y), Int32(rect.w * zoom), Int32(rect.h * zoom), 0, 0,
                            image->GetBw(), image->GetBh(), flags);
    };
    if (hasPreview() && !previewImage.is_empty()) {
        const AutoFree<BaseBitmap> preview(BaseBitmap::Alloc());
        blHelper::toBitmap(previewImage, *preview);
        drawImage(preview.get(), getPreview(), mode);
    }

    const SharedIcons& icons = *sharedIcons;
    const auto drawPin = [&](const BoxPin& pin, BaseBitmap* icon) {
        constexpr Float kSize = 8;
        const BLPoint centre = pinPosition(pin);
        drawImage(icon, {centre.x - kSize / 2, centre.y - kSize / 2, kSize, kSize}, mode | blit::blitAlpha);
    };
    for (const BoxPin& output : outputs) drawPin(output, icons.connectedPinIcon.get());
    for (const BoxPin& row : rows) {
        if (getMode() != full || !isVisible(row) || row.kind == BoxPin::control) continue;
        const SharedIcons::Icon& icon = row.kind == BoxPin::section
                                            ? row.collapsed ? icons.groupPinIcon1 : icons.groupPinIcon2
                                        : row.isConnected() || row.hover ? icons.connectedPinIcon
                                                                         : icons.emptyPinIcon;
        drawPin(row, icon.get());
    }
    if (!view.showsDetails()) return;
    drawImage((getMode() == titleOnly ? icons.nodeStateIcon2 : icons.nodeStateIcon1).get(), getModeButton(),
              blit::blitAlpha);
    if (getMode() == full) drawImage(icons.resizeIcon.get(), {x + w - 10, y + h - 10, 8, 8}, blit::blitAlpha);
    if (!headerButtons) return;
    drawImage((showControls ? icons.guiModeIcon2 : icons.guiModeIcon1).get(), getToggle(controlsToggle),
              blit::blitAlpha);
    drawImage((nodeDisabled ? icons.disableIcon : icons.enableIcon).get(), getToggle(enableToggle), blit::blitAlpha);
}

void GuiBox::drawComment(GeUserArea& area, const CanvasView& view) const {
    const CommentBoxData& data = *comment;
    const Float zoom = view.zoom, line = data.frameWidth * zoom, inset = 4 * zoom + line / 2;
    const BLPoint at = view.toScreen({x, y}), end = view.toScreen({x + w, y + h});
    const auto drawFrame = [&](Float out, Float width, Int32 style) {
        area.DrawFrame(Int32(at.x - out), Int32(at.y - out), Int32(end.x + out), Int32(end.y + out), width, style);
    };
    if (data.fillOpacity > 0) {
        area.SetPen(data.fillColor);
        area.SetOpacity(data.fillOpacity);
        area.FillRect(Int32(at.x), Int32(at.y), Int32(end.x), Int32(end.y));
        area.SetOpacity(1);
    }
    area.SetPen(data.frameColor);
    if (data.showFrame && line > 0) drawFrame(line / 2, line, data.frameStyle);
    if (hovered && edgeFlags == 0) { // where it can be taken
        area.SetOpacity(0.2);
        area.FillRect(Int32(at.x), Int32(at.y), Int32(end.x), Int32(at.y + 20 * zoom));
        area.SetOpacity(1);
    }
    if (edgeFlags & bottom) area.DrawLine(at.x, end.y, end.x, end.y);
    if (edgeFlags & left) area.DrawLine(at.x, at.y, at.x, end.y);
    if (edgeFlags & right) area.DrawLine(end.x, at.y, end.x, end.y);
    if (selected) {
        area.SetPen(Vector(0.6, 0.6, 0.1));
        drawFrame(line / 2 + 2, 1, lineStyle::lineSecond);
    }
    drawText(area, data.title, at.x + 4 * zoom, at.y - 1.45 * data.titleSize * zoom, data.titleSize * zoom,
             data.titleColor);
    Float top = at.y + inset;
    for (Int32 start = 0, stop = 0; stop >= 0; start = stop + 1, top += 1.45 * data.textSize * zoom) {
        stop = data.text.FindFirst("\n", start);
        drawText(area, data.text.SubStr(start, stop < 0 ? INT32_MAX : stop - start), at.x + inset, top,
                 data.textSize * zoom, data.textColor);
    }
}
