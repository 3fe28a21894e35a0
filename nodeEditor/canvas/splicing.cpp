// A box is put into a wire, or pulled out of its chain, by dragging it.
#include "core/pluginPrefs.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>
#include <cmath>

// Shows what a release would do. Only a single shader is spliced.
void NodeGraphArea::previewSplice(const GuiBox& box) {
    constexpr Float kPullOut = 25; // pixels
    forgetSplice();
    const Bool isWanted = pluginPrefs->gesture == 1 || (pluginPrefs->gesture == 2 && mouse.alt);
    if (!isWanted || box.ownsShaders || collectSelectedBoxes().size() != 1) return;

    const auto into = std::ranges::find(lines, box.boxId, &BoxConnection::toBoxId);
    const auto from = std::ranges::find(lines, box.boxId, &BoxConnection::fromBoxId);
    if (into != lines.end() && from != lines.end() && std::abs(pointerPos.y - pressPos.y) > kPullOut) {
        into->state = from->state = BoxConnection::cut;
        splice = Splice::pullOut;
        return;
    }
    BoxConnection* wire = wireAtPoint(pointerPos, reach::kWireOfBox);
    const GuiBox* source = wire ? findBoxById(wire->fromBoxId) : nullptr;
    GuiBox* target = wire ? findBoxById(wire->toBoxId) : nullptr;
    if (!source || source == &box || !target || !canConnect(*target, wire->toPin, box)) return;
    wire->state = BoxConnection::replaced;
    splice = Splice::putIn;
    previewLines = {{.fromBoxId = wire->fromBoxId,
                     .fromPin = wire->fromPin,
                     .toBoxId = box.boxId,
                     .toPin = box.findRowFor(*source)},
                    {.fromBoxId = box.boxId, .toBoxId = wire->toBoxId, .toPin = wire->toPin}};
    for (BoxConnection& line : previewLines) line.state = BoxConnection::preview;
}

void NodeGraphArea::forgetSplice() {
    splice = Splice::none;
    previewLines.clear();
    for (BoxConnection& line : lines) line.state = BoxConnection::plain;
}

void NodeGraphArea::finishSplice() {
    const Splice wanted = splice;
    forgetSplice();
    GuiBox* box = firstSelectedBox();
    const BLPoint point = view.toCanvas(pointerPos);
    if (wanted == Splice::putIn && box) dropBoxOnTarget(*box, point.x, point.y, reach::kWireOfBox);
    if (wanted == Splice::pullOut) deleteBoxes(collectSelectedBoxes());
}

Bool NodeGraphArea::dropBoxOnTarget(GuiBox& box, Float px, Float py, Float tolerance) {
    constexpr Float kGap = 20;
    for (const auto& target : boxes) {
        if (target.get() == &box || !target->visible || target->hitTest(px, py) == GuiBox::miss) continue;
        Bool isOutput = false;
        const BoxPin* pin = target->pinAt(px, py);
        const Int32 row = pin ? target->pinIndex(pin, isOutput) : -1;
        if (!pin || isOutput || !connectPinTo(*target, row, box.boxId, 0)) return false;
        box.x = target->x - box.w - kGap;
        makeRoom({&box});
        return true;
    }

    const BoxConnection* wire = wireAtPoint(view.toScreen({px, py}), tolerance);
    GuiBox* source = wire ? findBoxById(wire->fromBoxId) : nullptr;
    GuiBox* target = wire ? findBoxById(wire->toBoxId) : nullptr;
    if (!source || !target) return false;
    const Int32 fromPin = wire->fromPin, toPin = wire->toPin;
    if (!connectPinTo(*target, toPin, box.boxId, 0)) return false;
    connectPinTo(box, box.findRowFor(*source), source->boxId, fromPin);

    std::vector<GuiBox*> feeding; // makes room itself
    for (GuiBox* each : withUpstream({source}))
        if (GuiBox* shown = getShownBox(each)) addOnce(feeding, shown);
    source = getShownBox(source), target = getShownBox(target); // closed groups stand where they are seen
    box.setPosition(std::min(px - box.w / 2, target->x - kGap - box.w), py);
    box.setPosition(box.x, py + findRoom({&box}, true, BoxSet(feeding.begin(), feeding.end())).y);
    const Bool overlaps = source->x <= box.x + box.w && box.x <= source->x + source->w && source->y <= box.y + box.h &&
                          box.y <= source->y + source->h;
    if (!overlaps) return true;
    const Float distance = source->x + source->w - box.x + kGap;
    for (GuiBox* each : feeding) slideBox(*each, {each->x - distance, each->y}, each->w);
    return true;
}
