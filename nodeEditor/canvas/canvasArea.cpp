// The canvas as a part of its window, and which part of the graph it shows.
#include "core/log.h"
#include "core/pluginPrefs.h"
#include "gui/canvas/animManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>

namespace {

Bool isFocusChange(const BaseContainer& message) {
    constexpr Int32 kReason = 7;
    const Int32 reason = message.GetInt32(kReason);
    return reason == windowMessage::gotFocus || reason == windowMessage::BFM_LOSTFOCUS;
}

} // namespace

Bool NodeGraphArea::Init() {
    writeLog(LOG_NODES, true, "Init\n");
    return applyPrefs();
}

Bool NodeGraphArea::GetMinSize(Int32& width, Int32& height) {
    width = height = 200;
    return true;
}

Bool NodeGraphArea::applyPrefs() {
    writeLog(LOG_NODES, true, "applyPrefs\n");
    toolStrip.build();
    toolStrip.fit();
    toolStrip.slide(toolStrip.getRoom() > 0);
    const Bool now = pluginPrefs->nodePreviews, isOther = std::exchange(previewsOn, now) != now;
    for (const auto& box : boxes) {
        box->updateLayout(isOther && box->previewShown ? GuiBox::Height::fromRows : GuiBox::Height::keep);
        if (isOther) assignToPreview(box.get());
    }
    return true;
}

void NodeGraphArea::DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) {
    if (isFocusChange(message) || GetWidth() <= 0 || GetHeight() <= 0) return;
    OffScreenOn();
    const BLPoint before = std::exchange(view.size, {Float(x2 - x1), Float(y2 - y1)});
    if (before.x > 0 && before.y > 0) { // what was in the middle stays there
        view.offset.x += (view.size.x - before.x) / 2;
        view.offset.y += (view.size.y - before.y) / 2;
    }
    showNewGraph();
    bindBoxesToMaterials();
    painter.draw();
}

// ---- Boxes that go

void NodeGraphArea::removeBox(GuiBox* box) {
    const auto found = std::ranges::find(boxes, box, &std::unique_ptr<GuiBox>::get);
    if (found == boxes.end()) return;
    removeConnectedLines(box->boxId);
    animManagerRef->removeOwner(box);
    if (menuBox == box) menuBox = nullptr;
    if (activeWidget && box->rowOfWidget(activeWidget)) activeWidget = nullptr;
    boxes.erase(found);
}

void NodeGraphArea::resetNodes() {
    writeLog(LOG_NODES, true, "resetNodes\n");
    for (const auto& box : boxes) animManagerRef->removeOwner(box.get());
    animManagerRef->removeOwner(this); // the next graph has a view of its own
    lines.clear();
    previewLines.clear();
    menuBox = nullptr;
    activeWidget = nullptr;
    boxes.clear();
}

// ---- View

// Such that the boxes fill the canvas beside the tool strip. False: there is nothing to see.
Bool NodeGraphArea::fitView(Bool onlySelected, CanvasView& fitting) const {
    constexpr Float kMargin = 20; // around the boxes
    BLBox all{1e30, 1e30, -1e30, -1e30};
    for (const auto& box : boxes) {
        if (!box->visible || (onlySelected && !box->selected)) continue;
        all = {std::min(all.x0, box->x - kMargin), std::min(all.y0, box->y - kMargin),
               std::max(all.x1, box->x + box->w + kMargin), std::max(all.y1, box->y + box->h + kMargin)};
    }
    const Float width = all.x1 - all.x0, height = all.y1 - all.y0;
    if (width <= 0 || height <= 0 || view.size.x <= 0) return false;
    constexpr Float kCategories = 24; // above the list
    const Float side = toolStrip.getRoom(), above = side > 0 ? kCategories : 0;
    const Float zoom =
        std::clamp(std::min((view.size.x - side) / width, (view.size.y - above) / height), kSmallestZoom, kLargestZoom);
    fitting = view;
    fitting.zoom = zoom;
    fitting.offset = {(side + view.size.x) / 2 - (all.x0 + width / 2) * zoom,
                      (above + view.size.y) / 2 - (all.y0 + height / 2) * zoom};
    return true;
}

void NodeGraphArea::frameBoxes(Bool onlySelected) {
    constexpr Float kSeconds = 0.5;
    CanvasView wanted;
    if (!fitView(onlySelected, wanted)) return;
    const std::pair<Float*, Float> moves[] = {
        {&view.zoom, wanted.zoom}, {&view.offset.x, wanted.offset.x}, {&view.offset.y, wanted.offset.y}};
    for (const auto& [value, end] : moves) {
        AnimEntry move;
        move.owner = this;
        move.changed = [this] { Redraw(); };
        move.animateTo(value, kSeconds, end);
        animManagerRef->add(move);
    }
}

// The strip was out of sight when the graph was left. What the user has moved beyond the edge stays there, unless that
// is all: he had gone on to another material on the same canvas.
void NodeGraphArea::uncoverBoxes() {
    constexpr Float kMargin = 20;
    isNewGraph = view.size.x > 0 && std::ranges::none_of(boxes, [&](const auto& box) {
                     const BLPoint from = view.toScreen({box->x, box->y}),
                                   to = view.toScreen({box->x + box->w, box->y + box->h});
                     return box->visible && to.x > 0 && to.y > 0 && from.x < view.size.x && from.y < view.size.y;
                 });
    Float left = 1e30;
    for (const auto& box : boxes)
        if (box->visible) left = std::min(left, view.toScreen({box->x, box->y}).x);
    const Float room = toolStrip.getRoom(view.size.x);
    if (left >= 0 && left < room) view.offset.x += room + kMargin - left;
}

// A graph that was never shown is seen as a whole, but not enlarged.
void NodeGraphArea::showNewGraph() {
    CanvasView wanted;
    if (!std::exchange(isNewGraph, false) || !fitView(false, wanted)) return;
    if (wanted.zoom > 1) {
        const BLPoint centre = wanted.toCanvas({view.size.x / 2, view.size.y / 2});
        wanted = {1, {view.size.x / 2 - centre.x, view.size.y / 2 - centre.y}, view.size};
    }
    if (const GuiBox* root = findBox(shownNode)) { // of a huge one, only the end
        const BLPoint corner = wanted.toScreen({root->x, root->y});
        if (corner.x < 0 || corner.y < 0 || corner.x > view.size.x || corner.y > view.size.y)
            wanted = {1, {view.size.x * 3 / 4 - root->x, view.size.y / 4 - root->y}, view.size};
    }
    view = wanted;
    writeBoxValuesToC4D(); // undo of the first edit comes back to this
}

void NodeGraphArea::setZoom(Float zoom) {
    zoomAround({view.size.x / 2, view.size.y / 2}, zoom);
    Redraw();
}
