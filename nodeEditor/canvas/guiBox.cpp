#include "nodeEditor/canvas/guiBox.h"

#include "catalogues/pluginIds.h"
#include "core/pluginPrefs.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr Float kRow = 13.2, kGap = 8, kSide = 28; // of a row; around the rows; beside the preview
constexpr Float kSmallPreview = 16, kRoomAboveRows = 4, kRoomBelowPreview = 22;
constexpr Float kEdge = 8; // of a frame
constexpr Float kFrameTitle = 40, kLowFrame = 32;

Bool isInside(const BLRect& rect, Float px, Float py) {
    return px >= rect.x && px <= rect.x + rect.w && py >= rect.y && py <= rect.y + rect.h;
}

Float snap(Float value, Int32 step) {
    return Float(Int64(value) / step * step);
}

} // namespace

Bool BoxPin::accepts(UInt32 category) const {
    return kind == input && (category == 0 ? typeMask & NODECAT_TEXTURE : typeMask & category) != 0;
}

GuiBox::GuiBox(Int32 hostPluginId, Int32 boxId, UInt32 category, const BLRect& place)
    : hostPluginId(hostPluginId), boxId(boxId), category(category),
      boxKind(hostPluginId == pluginId::CustomNode ? commentFrame : node), x(place.x), y(place.y), w(place.w),
      h(place.h), startWidth(place.w), showControls(pluginPrefs->embeddedGui) {
    if (boxKind == commentFrame)
        comment = std::make_unique<CommentBoxData>();
    else
        outputs.emplace_back("output", BoxPin::output);
}

// ---- Layout

Bool GuiBox::isVisible(const BoxPin& row) const {
    if (row.sectionIndex >= 0 && rows[std::size_t(row.sectionIndex)].collapsed) return false;
    return row.available && row.shown && (row.kind != BoxPin::control || showControls);
}

Int32 GuiBox::countVisibleRows() const {
    return Int32(std::ranges::count_if(rows, [&](const BoxPin& row) { return isVisible(row); }));
}

void GuiBox::updateLayout(Height height) {
    if (boxKind != node) return;
    const Int32 visibleRows = countVisibleRows();
    const Bool wantsPreview = previewShown && mode != titleOnly && pluginPrefs->nodePreviews;
    if (height == Height::followRows) (mode == full ? h : fullHeight) += (visibleRows - laidOutRows) * kRow;
    if (height == Height::fromRows && mode == full) {
        h = std::max<Float>(visibleRows, Float(outputs.size())) * kRow + kTitleHeight;
        h += wantsPreview ? kRoomBelowPreview + w - kSide + 2 * kGap : kRoomAboveRows + kGap;
    }

    // The rows lie below the picture, which takes what they leave.
    Float top = kTitleHeight + kRoomAboveRows, room = h - kTitleHeight - kRoomAboveRows;
    const Float size = std::floor(std::min(h - kRow * visibleRows - kTitleHeight - 2 * kGap, w - kSide));
    previewLaidOut = wantsPreview && size > 1;
    if (previewLaidOut) {
        if (previewSize != size) previewDirty = true;
        previewSize = size;
        previewX = (w - size) / 2;
        top = size + kTitleHeight + kGap;
        room = h - kRoomBelowPreview - size - kGap;
    }
    rowStep = (room - kGap) / h / std::max(visibleRows, 1);

    Float next = rowStep / 2 + top / h, last = next;
    const Float inputX = pluginPrefs->nodeEditorNewStyle ? -1.1 / w : 7 / w;
    for (BoxPin& row : rows) {
        row.relPos.x = row.kind == BoxPin::section ? 7 / w : inputX;
        if (isVisible(row)) {
            last = row.relPos.y = next;
            next += rowStep;
        } else { // its wires end at the header that folds it, or between two rows
            const Bool folded = row.sectionIndex >= 0 && isVisible(rows[std::size_t(row.sectionIndex)]);
            row.relPos.y = last + (folded ? 0 : rowStep / 2);
        }
    }
    for (std::size_t i = 0; i < outputs.size(); ++i)
        outputs[i].relPos = {1 - 10 / w, Float(i) / Float(outputs.size() + 1) + kTitleHeight / 2 / h};
    laidOutRows = visibleRows;
}

void GuiBox::applyMode() {
    if (mode == full) {
        if (fullHeight > 0) w = fullWidth, h = fullHeight;
        if (fullPreview > 0) previewSize = std::floor(fullPreview);
    } else {
        h = kTitleHeight;
        if (mode == smallPreview) previewSize = kSmallPreview;
    }
    if (previewShown) previewDirty = true;
    updateLayout(Height::keep);
}

void GuiBox::setMode(Mode newMode) {
    if (newMode == mode) return;
    if (mode == full) fullPreview = previewSize, fullWidth = w, fullHeight = h;
    previousMode = std::exchange(mode, newMode);
    applyMode();
}

void GuiBox::restoreMode() {
    if (previousMode == mode) return;
    mode = previousMode;
    applyMode();
}

void GuiBox::setSize(Float newW, Float newH) {
    w = std::max(newW, kMinimumWidth);
    h = std::max(newH, 12.0 * countVisibleRows() + 20);
}

void GuiBox::snapToGrid(Int32 step) {
    if (step <= 1) return;
    x = snap(x, step), y = snap(y, step), w = snap(w, step);
    if (const Float height = snap(h, step); height >= kTitleHeight) h = height;
}

void GuiBox::setRowsShown(Bool on) {
    for (BoxPin& row : rows) row.shown = on;
}

void GuiBox::toggleControls() {
    showControls = !showControls;
}

// ---- What lies at a place

Int32 GuiBox::hitTest(Float px, Float py, Float margin) const {
    constexpr Float kPinRoom = 10; // inputs stand out to the left
    if (px < x - margin - kPinRoom || px > x + w + margin || py < y - margin || py > y + h + margin) return miss;
    if (boxKind == commentFrame) {
        Int32 edges = 0;
        if (std::abs(x + w - px) <= kEdge) edges |= right;
        if (std::abs(x - px) <= kEdge) edges |= left;
        if (std::abs(y + h - py) <= kEdge) edges |= bottom;
        if (std::abs(y - py) <= kEdge) edges |= top;
        if (edges) return edge | edges;
        return h <= kLowFrame || py <= y + kFrameTitle ? body : miss;
    }
    return px >= x - margin || const_cast<GuiBox*>(this)->pinAt(px, py) ? body : miss;
}

BoxPin* GuiBox::pinAt(Float px, Float py) {
    const auto isNear = [&](const BoxPin& pin) {
        const BLPoint centre = pinPosition(pin);
        return std::hypot(centre.x - px, centre.y - py) < reach::kPin;
    };
    for (BoxPin& pin : outputs)
        if (isNear(pin)) return &pin;
    for (BoxPin& row : rows)
        if (row.kind == BoxPin::input && mode == full && isVisible(row) && isNear(row)) return &row;
    return nullptr;
}

BoxPin* GuiBox::headerAt(Float px, Float py) {
    if (mode != full || px < x || px > x + w) return nullptr;
    for (BoxPin& row : rows)
        if (row.kind == BoxPin::section && isVisible(row) && std::abs(pinPosition(row).y - py) < getRowHeight() / 2)
            return &row;
    return nullptr;
}

BLRect GuiBox::getResizeHandle() const {
    constexpr Float kSize = 14;
    const Float size = std::min(kSize, h - kTitleHeight + 3);
    return {x + w - size, y + h - size, size, size};
}
BLRect GuiBox::getModeButton() const {
    constexpr Float kSize = 8;
    return {x + 4, y + (kTitleHeight - kSize) / 2, kSize, kSize};
}
BLRect GuiBox::getToggle(Toggle toggle) const {
    constexpr Float kSize = 12, kRight = 30;
    return {x + w - kRight - (toggle == enableToggle ? kSize : 0), y + (kTitleHeight - kSize) / 2, kSize, kSize};
}
BLRect GuiBox::getPreview() const {
    return {x + previewX, y + kRoomBelowPreview, previewSize, previewSize};
}

Bool GuiBox::holds(const GuiBox& other) const {
    return boxKind == commentFrame && other.x > x && other.y > y && other.x + other.w < x + w &&
           other.y + other.h < y + h;
}

Bool GuiBox::overResizeHandle(Float px, Float py, const CanvasView& view) const {
    return view.showsDetails() && mode == full && isInside(getResizeHandle(), px, py);
}
Bool GuiBox::overModeButton(Float px, Float py, const CanvasView& view) const {
    return view.showsDetails() && boxKind == node && isInside(getModeButton(), px, py);
}
GuiBox::Toggle GuiBox::toggleAt(Float px, Float py, const CanvasView& view) const {
    if (!headerButtons || !view.showsDetails() || boxKind != node) return noToggle;
    for (const Toggle toggle : {controlsToggle, enableToggle})
        if (isInside(getToggle(toggle), px, py)) return toggle;
    return noToggle;
}
String GuiBox::headerToggleTip(Toggle toggle) const {
    if (toggle == controlsToggle) return showControls ? "Show gui controls" : "Hide gui controls";
    if (toggle == enableToggle) return nodeDisabled ? "Enable node" : "Disable node";
    return {};
}

// ---- Pins and selection

BLPoint GuiBox::pinPosition(Int32 index, Bool fromOutputs) const {
    const std::vector<BoxPin>& pins = fromOutputs ? outputs : rows;
    return index >= 0 && index < Int32(pins.size()) ? pinPosition(pins[std::size_t(index)]) : BLPoint{x, y};
}

Int32 GuiBox::pinIndex(const BoxPin* pin, Bool& fromOutputs) const {
    for (const std::vector<BoxPin>* pins : {&rows, &outputs}) {
        fromOutputs = pins == &outputs;
        for (std::size_t i = 0; i < pins->size(); ++i)
            if (&(*pins)[i] == pin) return Int32(i);
    }
    return -1;
}

// What the node changes or mixes comes before the amount by which it does so.
Int32 GuiBox::findRowFor(const GuiBox& source) const {
    const nodes::Node* table = nodes::findByHost(hostPluginId);
    Int32 found = -1;
    for (Int32 i = Int32(rows.size()) - 1; i >= 0; --i) {
        const BoxPin& row = rows[std::size_t(i)];
        if (!isVisible(row) || !row.accepts(source.category)) continue;
        if (table && table->channelLink >= 0 && row.linkParamId == table->channelLink) return i;
        found = i;
    }
    return found;
}

Bool GuiBox::setHoverPin(const BoxPin* pin) {
    Bool changed = false;
    for (std::vector<BoxPin>* pins : {&rows, &outputs})
        for (BoxPin& each : *pins) changed |= std::exchange(each.hover, &each == pin) != each.hover;
    return changed;
}
