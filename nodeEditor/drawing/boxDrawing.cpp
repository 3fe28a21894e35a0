// How a box looks. The controls are placed here too, in pixels from the corner of the box: where they were drawn last,
// the mouse finds them.
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "gui/canvas/checkBox.h"
#include "gui/canvas/colorSwatch.h"
#include "gui/canvas/comboBox.h"
#include "gui/canvas/slider.h"
#include "gui/sharedIcons.h"
#include "nodeEditor/drawing/colors.h"

#include <algorithm>
#include <numbers>

namespace {

// Lengths at zoom 1. Painter multiplies them by the zoom as it draws, while measureNames takes
// them as they are, so a changed margin or inset moves both the drawn row and the width that is
// asked for it.
constexpr Float kRounding = 8, kMargin = 14, kSectionInset = 6, kPin = 3.2;
constexpr Float kBesideTitle = 16; // for the output
constexpr Float kNameGap = 2;      // to its control, at least
// Body, title bar, frame and pins are still drawn below it; drawRows and drawTitle leave out the
// words.
constexpr Float kReadable = 0.25;  // the zoom below which texts are no more than dots

const BLRgba32 kSelected(244, 170, 24), kSelectedHover(255, 180, 32), kIdle(55, 55, 55), kIdleHover(80, 80, 80),
    kNoEngineNode(197, 44, 0), kSolo(0, 222, 24), kConnected(248, 169, 0);
const BLRgba kPinEdge(0.7f, 0.7f, 0.7f), kPinEdgeHover(0.97f, 0.66f, 0), kPinFree(0.4f, 0.4f, 0.4f),
    kPinHover(0.84f, 0.47f, 0), kGuide(0.5f, 0.5f, 0.5f, 0.3f);

// What a control needs to show its value, in the size of the canvas's font.
Float getValueWidth(GuiWidget& widget, blHelper& canvas, Float zoom) {
    // The zoom must be the one the font was made for: the slider and the list's label are measured
    // with that font, the fixed parts are scaled by the zoom. Painter passes the view's zoom,
    // measureNames a font of plain size and zoom 1. A kind without a case needs no width.
    switch (widget.kind) {
    case GuiWidget::checkBox:
        return 9.6 * zoom;
    case GuiWidget::slider:
        return static_cast<GuiSlider&>(widget).textWidthBL(canvas);
    case GuiWidget::dropDown: {
        const auto& list = static_cast<GuiComboBox&>(widget);
        // At zoom 1 a label 30 wide gives max(48, 38) = 48, one 60 wide gives 68. Only the chosen
        // item counts, so the width changes with the choice.
        return std::max(48 * zoom, canvas.textWidth(list.getItemLabel(list.getSelectedId())) + 8 * zoom);
    }
    case GuiWidget::colorSwatch:
        return 20 * zoom;
    }
    return 0;
}

// One box while it is drawn; `at` and `size` are pixels.
struct Painter {
    // Not const, because placeWidget stores the controls' rectangles in the box while it is drawn.
    GuiBox& box;
    blHelper& canvas;
    const CanvasView& view;
    BLContext& context = canvas.context;
    // Members are initialised in the order they are declared, and `at` and `size` read the view,
    // the box and this zoom. They must stay below them.
    const Float zoom = view.zoom;
    const BLPoint at = view.toScreen({box.x, box.y});
    const BLPoint size{box.w * zoom, box.h* zoom};

    BLPoint centreOf(const BoxPin& pin) const { return view.toScreen(box.pinPosition(pin)); }
    // Rows of a section are indented: at zoom 1 their label starts 14 + 6 = 20 from the box's
    // edge, that of other rows at 14.
    Float labelX(const BoxPin& row) const {
        return at.x + (row.sectionIndex >= 0 ? kMargin + kSectionInset : kMargin) * zoom;
    }
    // The corner is moved and scaled by the view, the lengths are scaled alone.
    BLRect toScreen(const BLRect& rect) const {
        const BLPoint corner = view.toScreen({rect.x, rect.y});
        return {corner.x, corner.y, rect.w * zoom, rect.h * zoom};
    }

    void drawBody() {
        context.set_fill_style(toBL(pluginPrefs->nodeFillColor));
        context.fill_round_rect(at.x, at.y, size.x, size.y, kRounding * zoom);
    }

    // ---- Rows

    // The part of the row that is left for its label, from the left edge of the box.
    Float placeWidget(const BoxPin& row, GuiWidget& widget) {
        const BLFontMetrics& metrics = canvas.font.metrics();
        // Everything here is counted from the corner of the box, not of the canvas; drawWidget
        // moves the context there before it draws. The margin is taken off on both sides.
        const Float rowHeight = box.getRowHeight() * zoom, left = kMargin * zoom, width = size.x - 2 * left;
        const Float textHeight = std::min<Float>(metrics.ascent + metrics.descent, 0.9 * rowHeight);
        // relPos is a fraction of the box's size, so a relPos.y of 0.5 in a box 200 pixels high
        // gives 100.
        const Float centre = row.relPos.y * size.y;
        Float height = textHeight;
        // A check box and a swatch follow the zoom, but stay within their row if the rows are low.
        if (widget.kind == GuiWidget::checkBox) height = std::min(0.8 * rowHeight, 9.6 * zoom);
        if (widget.kind == GuiWidget::colorSwatch) height = std::min(11 * zoom, 0.9 * rowHeight);
        // The check box is square: if the row made it lower, it gets narrower too.
        const Float value = widget.kind == GuiWidget::checkBox ? height : getValueWidth(widget, canvas, zoom);
        // In a box 150 wide at zoom 1 the row has 150 - 28 = 122. A value of 60 leaves 62 for the
        // label, and 14 + 62 = 76 is returned. If the value needs more than the row has, the label
        // gets 0 and not a negative width.
        const Float label = std::max(width - value, 0.0);
        widget.setRect(left, centre - height / 2, label, width, height);
        return label + left;
    }

    // Needs the rectangle that placeWidget has just set. Since that is relative to the box, the
    // origin is moved to the box's corner for the drawing and put back by restore, or whatever
    // follows would be shifted.
    void drawWidget(GuiWidget& widget) {
        const Float radius = 2 * zoom;
        const WidgetColors colors = getWidgetColors();
        context.save();
        context.translate(at.x, at.y);
        switch (widget.kind) {
        case GuiWidget::checkBox:
            static_cast<GuiCheckBox&>(widget).drawBL(canvas, radius);
            break;
        case GuiWidget::slider:
            // Slider and list take their colours from a field of their own, which has to be filled
            // before drawBL. The other two kinds are given none.
            static_cast<GuiSlider&>(widget).colors = colors;
            static_cast<GuiSlider&>(widget).drawBL(canvas, radius);
            break;
        case GuiWidget::dropDown:
            static_cast<GuiComboBox&>(widget).colors = colors;
            static_cast<GuiComboBox&>(widget).drawBL(canvas, radius);
            break;
        case GuiWidget::colorSwatch:
            static_cast<GuiColorSwatch&>(widget).drawBL(canvas, radius);
            break;
        }
        context.restore();
    }

    // `right` is counted in pixels from the left edge of the box, as placeWidget returns it. The
    // clip ends a little before it, so a long label is cut there instead of running into the
    // value; restore lifts the clip for the next row.
    void drawLabel(const BoxPin& row, Float right) {
        // The components are cast without scaling, so this colour counts to 255, unlike those that
        // go through toBL.
        const Vector shown = getNameColor(row);
        const BLFontMetrics& metrics = canvas.font.metrics();
        const Float x = labelX(row), centre = row.relPos.y * size.y + at.y;
        context.save();
        context.clip_to_rect(at.x, at.y, std::max(0.0, right - kNameGap * zoom), size.y);
        context.set_fill_style(BLRgba32(UInt32(shown.x), UInt32(shown.y), UInt32(shown.z)));
        // Text is placed by its baseline. With an ascent of 10 and a descent of 3 that lies 3.5
        // below the centre, and the letters reach 6.5 up and 6.5 down.
        context.fill_utf8_text(BLPoint{x, centre + (metrics.ascent - metrics.descent) / 2}, canvas.font,
                               row.label.ToUtf8().c_str());
        context.restore();
    }

    void drawRows() {
        for (BoxPin& row : box.rows) {
            if (!box.isVisible(row)) continue;
            // Without a control the label may use the row up to the margin.
            Float right = size.x - kMargin * zoom;
            // A connected row shows its label alone. A control that is not drawn is not placed
            // either and keeps its last rectangle, so code that looks for the mouse has to test
            // the same conditions.
            if (row.widget && box.showControls && view.showsDetails() && !row.isConnected()) {
                right = placeWidget(row, *row.widget);
                drawWidget(*row.widget);
            }
            if (zoom >= kReadable) drawLabel(row, right);
        }
    }

    // ---- Title and frame

    void drawTitle() {
        const Float height = GuiBox::kTitleHeight * zoom;
        context.set_fill_style(toBL(getCategoryColor(box.category)));
        // All four corners are round. The lower ones show the body, which therefore has to be
        // filled before.
        context.fill_round_rect(at.x, at.y, size.x, height, kRounding * zoom);
        if (zoom < kReadable) return;
        // At zoom 1 the text of a box 150 wide starts at 16. With the buttons it may take 150 - 16
        // - 44 = 90, without them 118.
        const Float left = kMargin * zoom + 2, buttons = view.showsDetails() && box.headerButtons ? 28 : 0;
        const String shown = canvas.fitText(box.getShownTitle(), size.x - left - (buttons + kBesideTitle) * zoom);
        context.set_fill_style(BLRgba(0.8f, 0.8f, 0.8f));
        context.fill_utf8_text(BLPoint{at.x + left, at.y + 13.3 * zoom}, canvas.font, shown.ToUtf8().c_str());
    }

    void drawFrame(Bool solo) {
        // The later test wins: solo before selected, selected before a missing engine node, and
        // that before plain hovering. A selected box without an engine node thus shows the
        // selection colour.
        BLRgba32 color = box.hovered ? kIdleHover : kIdle;
        if (!box.hasEngineNode) color = kNoEngineNode;
        if (box.selected) color = box.hovered ? kSelectedHover : kSelected;
        context.set_stroke_width(2 * zoom);
        if (solo) {
            color = kSolo;
            context.set_fill_style(kSolo);
            canvas.drawTextSized("SOLO MODE", at.x, at.y - 12 * zoom, 16 * zoom);
            context.set_stroke_style(kSolo);
            // A second outline just inside the edge; the usual one follows outside it in the same
            // colour.
            context.stroke_round_rect(at.x + 1, at.y + 1, size.x - 2, size.y - 2, kRounding * zoom);
        }
        context.set_stroke_style(color);
        // The line is 2 units wide and its middle lies 1 unit outside, so its inner side runs
        // along the edge of the box. The radius grows by the same unit, from 8 to 9, to keep the
        // corners parallel.
        context.stroke_round_rect(at.x - zoom, at.y - zoom, size.x + 2 * zoom, size.y + 2 * zoom, 9 * zoom);
    }

    void drawPreview() {
        if (!box.hasPreview()) return;
        const BLRect rect = toScreen(box.getPreview());
        context.set_fill_style(BLRgba(0.3f, 0.3f, 0.3f));
        // The grey plate is drawn even while there is no image, so the place of the preview can be
        // seen.
        context.fill_round_rect({rect.x, rect.y, rect.w, rect.h, 2});
        if (!box.previewImage.is_empty()) context.blit_image(rect, box.previewImage);
    }

    // ---- Pins

    void drawSectionMark(const BoxPin& header) {
        const BLPoint centre = centreOf(header);
        const Float a = 0.7 * kPin * zoom;
        // Folded, the triangle points right; open, it points down. Both are 2a long at the base, a
        // high and centred on the header's pin position.
        const BLTriangle folded{centre.x - a / 2, centre.y - a,     centre.x + a / 2,
                                centre.y,         centre.x - a / 2, centre.y + a};
        const BLTriangle open{centre.x - a,     centre.y - a / 2, centre.x + a,
                              centre.y - a / 2, centre.x,         centre.y + a / 2};
        context.set_stroke_style(kPinEdge);
        context.stroke_triangle(header.collapsed ? folded : open);
    }

    void drawPin(const BoxPin& pin) {
        const BLPoint centre = centreOf(pin);
        // An output counts as connected whether a wire leaves it or not, so it does not turn grey.
        // Hovering goes before both.
        const Bool connected = pin.kind == BoxPin::output || pin.isConnected();
        if (pin.hover)
            context.set_fill_style(kPinHover);
        else if (connected)
            context.set_fill_style(kConnected);
        else
            context.set_fill_style(kPinFree);
        context.set_stroke_style(pin.hover ? kPinEdgeHover : kPinEdge);
        context.fill_circle(centre.x, centre.y, kPin * zoom);
        // The width of this line comes from drawPins, so a call from elsewhere must set it first.
        context.stroke_circle(centre.x, centre.y, kPin * zoom);
    }

    // A line along the rows of each open section.
    void drawGuides() {
        context.set_stroke_style(kGuide);
        for (std::size_t i = 0; i < box.rows.size(); ++i) {
            const BoxPin& header = box.rows[i];
            // A folded or hidden header has no guide.
            if (header.kind != BoxPin::section || header.collapsed || !box.isVisible(header)) continue;
            const BoxPin* last = nullptr;
            for (const BoxPin& row : box.rows) {
                // sectionIndex is the index of the header within box.rows, so inserting or sorting
                // rows must renumber it.
                if (row.sectionIndex != Int32(i) || !box.isVisible(row)) continue;
                last = &row;
                // A short tick leads from the guide to the label: from 17 to 20 at zoom 1.
                context.stroke_line(labelX(row) - 3 * zoom, centreOf(row).y, labelX(row), centreOf(row).y);
            }
            // An open section may have no visible row; then there is no end for the line.
            if (!last) continue;
            const Float x = labelX(*last) - 3 * zoom;
            context.stroke_line(x, centreOf(header).y + 5 * zoom, x, centreOf(*last).y + 4 * zoom);
        }
    }

    void drawPins() {
        // Set once for pins, section marks and guides, as drawFrame left a wider one.
        context.set_stroke_width(1.5 * zoom);
        for (const BoxPin& output : box.outputs) drawPin(output);
        // In the smaller modes the rows are not drawn, so they have no pins, while outputs are
        // drawn in every mode.
        if (box.getMode() != GuiBox::full) return;
        drawGuides();
        for (const BoxPin& row : box.rows) {
            if (!box.isVisible(row)) continue;
            if (row.kind == BoxPin::section) drawSectionMark(row);
            if (row.kind == BoxPin::input) drawPin(row);
        }
    }

    void drawDetails() {
        if (!view.showsDetails()) return;
        const auto& images = sharedIcons->boxImages;
        const auto draw = [&](const BLRect& rect, SharedIcons::BoxImage image) {
            // An icon that is not loaded is left out, and the rest of the box is drawn as usual.
            if (!images[image].is_empty()) context.blit_image(toScreen(rect), images[image]);
        };
        draw(box.getModeButton(), box.getMode() == GuiBox::titleOnly ? SharedIcons::boxState2 : SharedIcons::boxState1);
        // The mode button above does not depend on this switch; the two toggles do.
        if (!box.headerButtons) return;
        draw(box.getToggle(GuiBox::controlsToggle),
             box.showControls ? SharedIcons::boxGuiMode2 : SharedIcons::boxGuiMode1);
        draw(box.getToggle(GuiBox::enableToggle), box.nodeDisabled ? SharedIcons::boxDisable : SharedIcons::boxEnable);
    }
};

} // namespace

String GuiBox::getShownTitle() const {
    constexpr Int32 kByOption = 0, kScript = 2, kHostNoise = 3;
    String shown = title;
    // The additions are for the selected box. measureNames measures the plain title, so they do
    // not widen the box, and drawTitle fits the longer text into the room there is.
    if (!selected) return shown;
    if (shaderKind == kHostNoise) shown += "(C4D)";
    if (shaderKind == kScript) shown += "(OSL)";
    if (shaderKind == kByOption && pluginPrefs->oslHostShaders) shown += "(OSL)[S]";
    // Above 0 the size is shown, 0 reads as baked, and a negative value adds nothing.
    if (bakeSize > 0) shown += "(" + numberText(bakeSize) + "px)";
    if (bakeSize == 0) shown += "(baked)";
    return shown;
}

// In canvas units, from a ruler with the font at plain size. Every row counts, also hidden and
// connected ones, so the result does not depend on what is folded. A row in a section with a label
// of 70 and a list of 48 needs 28 + 6 + 70 + 6 + 48 = 158; a grid of 10 would make that 160.
Float GuiBox::measureNames(const BLFontFace& face) const {
    constexpr Float kWidest = 170; // a title may have any length
    blHelper ruler;
    ruler.face = face;
    ruler.font.create_from_face(face, Float32(kFontSize));
    // The limit holds for the title; labels in the rows may still ask for more.
    Float needed = std::min(kMargin + 2 + ruler.textWidth(title) + kBesideTitle + 2 * kNameGap, kWidest);
    for (const BoxPin& row : rows) {
        const Float inset = row.sectionIndex >= 0 ? kSectionInset : 0;
        const Float value = row.widget ? 3 * kNameGap + getValueWidth(*row.widget, ruler, 1) : 0;
        needed = std::max(needed, 2 * kMargin + inset + ruler.textWidth(row.label) + value);
    }
    return std::ceil(needed / kGrid) * kGrid; // else the grid would cut it
}

// Widens but does not narrow, so a width that was larger before is kept. The layout is updated
// after the width, which it may depend on.
void GuiBox::fitNames(const BLFontFace& face) {
    w = std::max(w, measureNames(face));
    updateLayout(Height::keep);
}

// Paints from back to front: rows need the body under them, and pins and icons lie over title and
// frame. The context is shared by the boxes, so the opacity of a disabled one must be set back to
// 1 at the end. Comment frames leave before it is set and handle their own.
void GuiBox::drawBL(blHelper& canvas, const CanvasView& view, Bool solo) {
    if (!visible) return;
    if (comment) return drawComment(canvas, view);
    Painter painter{*this, canvas, view};
    const Float opacity = nodeDisabled ? 0.3 : 1;
    canvas.context.set_fill_alpha(opacity);
    canvas.context.set_stroke_alpha(opacity);
    painter.drawBody();
    if (mode == full) painter.drawRows();
    painter.drawTitle();
    painter.drawFrame(solo);
    painter.drawPreview();
    painter.drawPins();
    painter.drawDetails();
    canvas.context.set_fill_alpha(1);
    canvas.context.set_stroke_alpha(1);
}

// ---- Comment frames

void GuiBox::drawComment(blHelper& canvas, const CanvasView& view) {
    const CommentBoxData& data = *comment;
    // The frame's line is centred on the edge, so half of it reaches inward. With a frame of 6 at
    // zoom 1 the text starts 4 + 3 = 7 from the edge.
    const Float zoom = view.zoom, line = data.frameWidth * zoom, inset = 4 * zoom + line / 2;
    const BLPoint at = view.toScreen({x, y}), size{w * zoom, h * zoom};
    BLContext& context = canvas.context;
    const Float radius = data.cornerRadius * zoom;
    if (data.fillOpacity > 0) {
        context.set_fill_alpha(data.fillOpacity);
        context.set_fill_style(toBL(data.fillColor));
        context.fill_round_rect(at.x, at.y, size.x, size.y, radius);
        context.set_fill_alpha(1);
    }
    if (data.showFrame && line > 0) {
        context.set_stroke_style(toBL(data.frameColor));
        context.set_stroke_width(line);
        context.stroke_round_rect(at.x, at.y, size.x, size.y, radius);
    }
    if (selected) {
        // Puts the selection right around the frame: with a frame of 6 at zoom 1 its middle is 4
        // outside and it covers 3 to 5, where the frame ends at 3.
        const Float out = line / 2 + zoom;
        context.set_stroke_style(kSelected);
        context.set_stroke_width(2 * zoom);
        context.stroke_round_rect(at.x - out, at.y - out, size.x + 2 * out, size.y + 2 * out, radius + 2 * zoom);
    }
    context.set_fill_style(toBL(data.titleColor));
    canvas.drawTextSized(data.title, at.x + 4 * zoom, at.y - 0.45 * data.titleSize * zoom, data.titleSize * zoom);

    if (hovered) { // where it can be taken
        // No edge is held: the strip along the top is shown, and all four marks below.
        if (edgeFlags == 0) {
            context.set_fill_alpha(0.2);
            context.set_fill_style(toBL(data.frameColor));
            context.fill_rect(at.x, at.y, size.x, 20 * zoom);
            context.set_fill_alpha(1);
        }
        // The marks keep clear of the frame, and by one unit more if the selection is drawn there.
        const Float m = 10 * zoom, d = line / 2 + (selected ? 5 : 4) * zoom;
        const Float cx = at.x + size.x / 2, cy = at.y + size.y / 2, ex = at.x + size.x + d, ey = at.y + size.y + d;
        // Each triangle has a base of 20 units along its side and points 10 outward.
        const std::pair<Edge, BLTriangle> marks[] = {
            {left, {at.x - d, cy - m, at.x - d - m, cy, at.x - d, cy + m}},
            {right, {ex, cy - m, ex + m, cy, ex, cy + m}},
            {top, {cx - m, at.y - d, cx, at.y - d - m, cx + m, at.y - d}},
            {bottom, {cx - m, ey, cx, ey + m, cx + m, ey}},
        };
        context.set_stroke_style(kSelected);
        context.set_stroke_width(2 * zoom);
        // The flags are bits: if two are set, as at a corner, two marks are drawn.
        for (const auto& [side, mark] : marks)
            if (edgeFlags == 0 || edgeFlags & side) context.stroke_triangle(mark);
    }

    context.set_fill_style(toBL(data.textColor));
    Float baseline = at.y + inset;
    // A negative `end` means no further line break: the rest is drawn and the loop stops. For
    // "ab\ncd" the first piece runs from 0 to 2, the next starts at 3 and is the last. An empty
    // text passes once and draws nothing visible.
    for (Int32 start = 0, end = 0; end >= 0; start = end + 1) {
        end = data.text.FindFirst("\n", start);
        // Moved before drawing, since text stands on its baseline. Nothing is clipped here, so
        // long lines and many lines run out of the frame.
        baseline += 1.45 * data.textSize * zoom;
        canvas.drawTextSized(data.text.SubStr(start, end < 0 ? INT32_MAX : end - start), at.x + inset, baseline,
                             data.textSize * zoom);
    }
}
