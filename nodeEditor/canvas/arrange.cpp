// Places boxes side by side.
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>

namespace {

// What feeds a box stands in a column to its left, from the height of the first wire down. Below each of these boxes
// there is room for all that feeds it. Answers where that ends.
Float arrangeInputs(const NodeGraphArea& canvas, GuiBox& box, std::vector<const GuiBox*>& placed) {
    constexpr Float kColumnGap = 40, kGap = 10;
    placed.push_back(&box);
    Float columnX = 0, nextY = 0, bottom = box.y + box.h;
    Bool isFirst = true;
    for (const BoxPin& row : box.rows) {
        GuiBox* source = row.kind == BoxPin::input ? canvas.findBoxById(row.sourceBoxId) : nullptr;
        if (!source || std::ranges::find(placed, source) != placed.end()) continue;
        if (std::exchange(isFirst, false)) {
            columnX = box.x - kColumnGap - source->w;
            nextY = box.pinPosition(row).y;
        }
        source->setPosition(columnX, nextY);
        nextY = arrangeInputs(canvas, *source, placed) + kGap;
        bottom = std::max(bottom, nextY - kGap);
    }
    return bottom;
}

} // namespace

void NodeGraphArea::autoArrange(GuiBox* box) {
    std::vector<const GuiBox*> placed;
    if (box) arrangeInputs(*this, *box, placed);
}
