// A box keeps the picture of how it was drawn last. While it looks the same, a frame only copies that, so that moving
// the canvas and editing one node among hundreds cost little.
#include "core/pluginPrefs.h"
#include "gui/canvas/checkBox.h"
#include "gui/canvas/colorSwatch.h"
#include "gui/canvas/comboBox.h"
#include "gui/canvas/slider.h"
#include "nodeEditor/drawing/colors.h"

#include <bit>
#include <cmath>
#include <concepts>

namespace {

// Folds values into one number, in the order given. Enums are not std::integral, so callers cast
// them.
class Digest {
public:
    template <class... Values>
    explicit Digest(const Values&... values) {
        add(values...);
    }
    template <class... Values>
    void add(const Values&... values) {
        (addOne(values), ...);
    }
    // With a start of 0, leading zeros would leave no trace: 0 ^ 0 times anything stays 0.
    UInt64 value = 0xcbf29ce484222325;

private:
    void addOne(const String& text) { addOne(text.GetHash()); }
    void addOne(const Vector& color) { add(color.x, color.y, color.z); }
    // Compares bits, not values: 0.0 and -0.0 differ, which costs one more drawing.
    void addOne(Float number) { addOne(std::bit_cast<UInt64>(number)); }
    void addOne(std::integral auto number) {
        value = (value ^ UInt64(number)) * 0x9e3779b97f4a7c15;
        value ^= value >> 32;
    }
};

// Being used, a control changes in many ways.
Bool isAtRest(const GuiWidget& widget) {
    return !widget.active && !widget.hover &&
           !(widget.kind == GuiWidget::dropDown && static_cast<const GuiComboBox&>(widget).open);
}

// A new kind of control needs a case here, or show keeps a picture with its old value.
void addValue(Digest& look, const GuiWidget& widget) {
    switch (widget.kind) {
    case GuiWidget::checkBox:
        return look.add(static_cast<const GuiCheckBox&>(widget).state);
    case GuiWidget::slider:
        return look.add(static_cast<const GuiSlider&>(widget).value);
    case GuiWidget::dropDown:
        return look.add(static_cast<const GuiComboBox&>(widget).getSelectedId());
    case GuiWidget::colorSwatch:
        return look.add(static_cast<const GuiColorSwatch&>(widget).color);
    }
}

} // namespace

// All that the drawing reads; 0: it changes all the time.
UInt64 GuiBox::getLook() const {
    Digest look;
    // Whatever a change should make visible has to be added here. The position is left out, so a
    // moved box can keep its picture.
    look.add(title, Int32(mode), w, h, selected, hovered, headerButtons, nodeDisabled, hasEngineNode, showControls,
             previewLaidOut, previewX, previewSize, shaderKind, bakeSize, pluginPrefs->oslHostShaders,
             pluginPrefs->nodeFillColor, pluginPrefs->nodeTextColor, getCategoryColor(category));
    for (const BoxPin& output : outputs) look.add(output.relPos.x, output.relPos.y, output.hover);
    for (const BoxPin& row : rows) {
        // Hidden rows are not drawn, so neither their values nor a control in use there matter.
        if (!isVisible(row)) continue;
        if (row.widget && !isAtRest(*row.widget)) return 0;
        look.add(row.label, Int32(row.kind), row.relPos.x, row.relPos.y, row.isConnected(), row.collapsed,
                 row.sectionIndex, row.hover);
        if (row.widget) addValue(look, *row.widget);
    }
    return look.value;
}

void GuiBox::show(blHelper& canvas, const CanvasView& view, Float ratio) {
    constexpr Float kAround = 8;     // canvas units: frame and pins stand out
    constexpr Int32 kLargest = 4096; // pixels
    constexpr Float kPhases = 16;    // within a pixel
    const Float margin = std::ceil(kAround * view.zoom) + 1;
    // With w = 100, zoom 1 and ratio 2 the margin is 9 and the width (100 + 18 + 1) * 2 = 238. The
    // extra 1 is for the part of a pixel in `rest`.
    const Int32 width = Int32((w * view.zoom + 2 * margin + 1) * ratio);
    const Int32 height = Int32((h * view.zoom + 2 * margin + 1) * ratio);
    const UInt64 ownLook = comment || width > kLargest || height > kLargest ? 0 : getLook();
    if (ownLook == 0) return drawBL(canvas, view, false);

    const BLPoint at = view.toScreen({x, y}), corner{std::floor(at.x), std::floor(at.y)};
    // At 20.40 the rest is 0.40 * 16 = 6.4, rounded to 6, thus 0.375. Moves by whole pixels keep
    // it and reuse the picture.
    const BLPoint rest{std::round((at.x - corner.x) * kPhases) / kPhases,
                       std::round((at.y - corner.y) * kPhases) / kPhases};
    const Digest look(ownLook, view.zoom, ratio, rest.x, rest.y);
    if (picture.is_empty() || pictureLook != look.value) {
        pictureLook = look.value;
        picture.create(width, height, BL_FORMAT_PRGB32);
        // drawBL paints into canvas.context, so that is swapped for the picture's. The new one has
        // no scale yet, and a new image holds no defined pixels, hence clear_all and scale.
        const BLContext screen = std::exchange(canvas.context, BLContext(picture));
        canvas.context.clear_all();
        canvas.context.scale(ratio);
        // This offset puts the box's corner at margin + rest. With x = 50, zoom 2, margin 17 and
        // rest 0.25 it is -82.75, and 100 - 82.75 = 17.25.
        drawBL(canvas, {view.zoom, {margin + rest.x - x * view.zoom, margin + rest.y - y * view.zoom}}, false);
        canvas.context = screen;
    }
    // Divided by the ratio because the screen's context multiplies by it again: one pixel of the
    // picture meets one of the canvas.
    canvas.context.blit_image(BLRect(corner.x - margin, corner.y - margin, width / ratio, height / ratio), picture);
}
