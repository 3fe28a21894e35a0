// Places boxes side by side.
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "gui/canvas/animManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>

namespace {

struct Source {
    GuiBox* box;
    Float height; // of the wire's end
};

// What feeds a box, as it is shown; a closed group is fed through its members.
std::vector<Source> findSources(const NodeGraphArea& canvas, GuiBox& box) {
    std::vector<Source> sources;
    const auto add = [&](Int32 boxId, Float height) {
        GuiBox* source = canvas.getShownBox(canvas.findBoxById(boxId));
        if (source && source != &box) sources.push_back({source, height});
    };
    for (const BoxPin& row : box.rows)
        if (row.kind == BoxPin::input && row.isConnected()) add(row.sourceBoxId, box.pinPosition(row).y);
    for (const BoxConnection& line : canvas.lines)
        if (box.isGroup() && canvas.getShownBox(canvas.findBoxById(line.toBoxId)) == &box) add(line.fromBoxId, box.y);
    return sources;
}

using BoxSet = std::unordered_set<const GuiBox*>;

BoxSet collectTree(const NodeGraphArea& canvas, GuiBox& root) {
    BoxSet tree{&root};
    std::vector<GuiBox*> reached{&root};
    for (std::size_t i = 0; i < reached.size(); ++i)
        for (const auto& [source, height] : findSources(canvas, *reached[i]))
            if (tree.insert(source).second) reached.push_back(source);
    return tree;
}

// What feeds a box stands in a column to its left, from the height of the first wire down, or below what stands there.
// Below each of these boxes there is room for all that feeds it. Answers where that ends.
Float arrangeInputs(const NodeGraphArea& canvas, GuiBox& box, const BoxSet& tree, BoxSet& placed, Int32 depth = 0) {
    constexpr Float kColumnGap = 40, kGap = 10;
    placed.insert(&box);
    Float columnX = 0, nextY = 0, bottom = box.y + box.h;
    Bool isFirst = true;
    for (const auto& [source, height] : findSources(canvas, box)) {
        if (depth >= kDeepestShader || placed.contains(source)) continue;
        if (std::exchange(isFirst, false)) {
            columnX = box.x - kColumnGap - source->w;
            nextY = height;
        }
        source->setPosition(columnX, nextY);
        canvas.moveClear(*source, tree);
        nextY = arrangeInputs(canvas, *source, tree, placed, depth + 1) + kGap;
        bottom = std::max(bottom, nextY - kGap);
    }
    return bottom;
}

} // namespace

std::unordered_set<const GuiBox*> NodeGraphArea::autoArrange(GuiBox* box) {
    BoxSet placed;
    if (box) arrangeInputs(*this, *box, collectTree(*this, *box), placed);
    return placed;
}

void NodeGraphArea::moveClear(GuiBox& box, const std::unordered_set<const GuiBox*>& others) const {
    constexpr Float kGap = 20;
    const auto isInTheWay = [&](const auto& other) { // pins stand out at the sides
        return other.get() != &box && other->visible && !other->noStoredLayout && other->boxKind == GuiBox::node &&
               box.x < other->x + other->w + reach::kPin && other->x < box.x + box.w + reach::kPin &&
               box.y < other->y + other->h && other->y < box.y + box.h && !others.contains(other.get());
    };
    if (box.boxKind != GuiBox::node) return;
    const auto find = [&] { return std::ranges::find_if(boxes, isInTheWay); };
    for (auto other = find(); other != boxes.end(); other = find()) box.y = (*other)->y + (*other)->h + kGap;
}

// The new place is stored at once; only the picture follows.
void NodeGraphArea::slideBox(GuiBox& box, const BLPoint& place, Float width) {
    constexpr Float kSeconds = 0.2;
    struct {
        Float *number, to, from = *number;
    } const numbers[] = {{&box.x, place.x}, {&box.y, place.y}, {&box.w, width}};
    for (const auto& [number, to, from] : numbers) *number = to;
    box.updateLayout(GuiBox::Height::keep);
    box.writeLayout(view);
    if (!animManagerRef) return;
    AnimEntry move;
    move.owner = &box;
    move.changed = [this, &box] {
        box.updateLayout(GuiBox::Height::keep);
        Redraw();
    };
    for (const auto& [number, to, from] : numbers) {
        move.animateFromTo(number, kSeconds, from, to);
        animManagerRef->add(move);
    }
}

void NodeGraphArea::alignSelBoxes(Bool inRow) {
    const std::vector<GuiBox*> selected = collectSelectedBoxes();
    const UndoStep step(getOpenDocument());
    const auto mean = [&](Float GuiBox::*number) {
        Float sum = 0;
        for (const GuiBox* box : selected) sum += box->*number;
        return sum / Float(selected.size());
    };
    const Float x = mean(&GuiBox::x), y = mean(&GuiBox::y), width = mean(&GuiBox::w);
    for (GuiBox* box : selected) inRow ? slideBox(*box, {box->x, y}, box->w) : slideBox(*box, {x, box->y}, width);
}

void NodeGraphArea::setPreviewOfBoxes(Bool onlySelected, Bool on) {
    const UndoStep step(getOpenDocument());
    for (const auto& box : boxes) {
        if (!box->visible || (onlySelected && !box->selected)) continue;
        box->previewShown = on;
        box->updateLayout(GuiBox::Height::fromRows);
        box->writeLayout(view);
        assignToPreview(box.get());
    }
    Redraw();
}
