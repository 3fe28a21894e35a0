// Which boxes the user means, and what happens to them as a whole.
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "gui/canvas/animManager.h"
#include "materials/materialMaintenance.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>

// ---- Choosing

void NodeGraphArea::showSelected() {
    SpecialEventAdd(privateMessage::updateControls);
}

void NodeGraphArea::selectOnly(GuiBox* box) {
    selectAllBoxes(false);
    if (box) box->selected = true;
    showSelected();
}

void NodeGraphArea::selectAllBoxes(Bool select) {
    for (const auto& box : boxes) box->selected = select && box->visible;
    if (!select) activateWidget(nullptr);
}

void NodeGraphArea::activateWidget(GuiWidget* widget) {
    for (const auto& box : boxes) {
        BoxPin* before = activeWidget != widget ? box->rowOfWidget(activeWidget) : nullptr;
        if (before && box->getObject()) {
            const UndoStep step(getOpenDocument());
            box->writeRowValue(*before);
        }
        box->setActiveWidget(widget);
    }
    activeWidget = widget;
}

void NodeGraphArea::selectHierarchy(GuiBox* box) {
    if (!box) return;
    for (GuiBox* each : withUpstream({box}))
        if (GuiBox* shown = getShownBox(each)) shown->selected = true;
}

// ---- What is done to them

namespace {

// A box after all that it feeds: what another material uses too keeps its inputs when it goes before them.
void addAfterUsers(GuiBox* box, const BoxGraph& graph, std::vector<GuiBox*>& left, std::vector<GuiBox*>& sorted) {
    if (std::erase(left, box) == 0) return;
    for (const BoxConnection& line : graph.lines)
        if (line.fromBoxId == box->boxId) addAfterUsers(graph.findBoxById(line.toBoxId), graph, left, sorted);
    sorted.push_back(box);
}

// Materials go last: with them go their shaders. Tags, objects and the video post are edited here, but belong
// elsewhere.
std::vector<GuiBox*> sortForDeletion(const BoxGraph& graph, std::vector<GuiBox*> left) {
    std::erase_if(left, [](const GuiBox* box) {
        if (!box->ownsShaders || box->getMaterial()) return false;
        warn(box->getObject(), "The node editor does not delete this. Its own manager does.");
        return true;
    });
    std::vector<GuiBox*> list;
    while (!left.empty()) addAfterUsers(left.front(), graph, left, list);
    std::ranges::stable_partition(list, [](const GuiBox* box) { return !box->ownsShaders; });
    return list;
}

} // namespace

void NodeGraphArea::renameSelectedBoxes() {
    const UndoStep step(getOpenDocument());
    for (GuiBox* box : collectSelectedBoxes()) {
        BaseList2D* node = box->getObject();
        if (!node) continue;
        const String former = box->comment ? box->comment->title : node->GetName();
        String name = former;
        if (!RenameDialog(name) || name == former) continue;
        box->rename(name);
        EventAdd();
    }
}

void NodeGraphArea::deleteBoxes(const std::vector<GuiBox*>& list) {
    const UndoStep step(getOpenDocument());
    std::vector<BaseMaterial*> materials;
    Bool hadGuests = false;
    for (GuiBox* box : sortForDeletion(*this, withMembers(list))) {
        logPrint("Delbox:" + box->title + " " + numberText(box->groupId));
        const auto into = std::ranges::find(lines, box->boxId, &BoxConnection::toBoxId);
        const auto from = std::ranges::find(lines, box->boxId, &BoxConnection::fromBoxId);
        BoxConnection bypass; // closes the gap
        if (into != lines.end() && from != lines.end())
            bypass = {into->fromBoxId, into->fromPin, from->toBoxId, from->toPin};
        BaseList2D* node = box->getObject();
        const BaseList2D* owner = getShaderOwner(node);
        const Bool staysElsewhere = isGuest(node);
        hadGuests |= staysElsewhere;
        for (Int32 i = Int32(lines.size()) - 1; i >= 0; --i) {
            const BoxConnection line = lines[std::size_t(i)];
            if (line.fromBoxId == box->boxId) disconnectBoxes(line.toBoxId, line.toPin);
        }
        if (BaseMaterial* material = box->getMaterial())
            materials.push_back(material);
        else if (node && !staysElsewhere && getShaderOwner(node) == owner) // else another material needs it too
            giveUpShader(static_cast<BaseShader*>(node));
        removeBox(box);
        if (GuiBox* target = findBoxById(bypass.toBoxId))
            connectPinTo(*target, bypass.toPin, bypass.fromBoxId, bypass.fromPin);
    }
    removeMaterials(materials);
    if (hadGuests || !materials.empty()) buildGraph(); // what only they brought has gone too
    writeBoxValuesToC4D();                             // groups forget their members
    EventAdd();
    SpecialEventAdd(privateMessage::updateControls);
}

// The new place is stored at once; only the picture follows.
void NodeGraphArea::slideBox(GuiBox& box, const BLPoint& place, Float width) {
    constexpr Float kSeconds = 0.2;
    struct {
        Float *number, to, from = *number;
    } const numbers[] = {{&box.x, place.x}, {&box.y, place.y}, {&box.w, width}};
    for (const auto& [number, to, from] : numbers) *number = to;
    box.updateLayout(GuiBox::Height::keep);
    storeLayout(box);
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
    constexpr Float kGap = 10;
    std::vector<GuiBox*> selected = collectSelectedBoxes();
    const UndoStep step(getOpenDocument());
    const auto mean = [&](Float GuiBox::*number) {
        Float sum = 0;
        for (const GuiBox* box : selected) sum += box->*number;
        return sum / Float(selected.size());
    };
    const Float x = mean(&GuiBox::x), y = mean(&GuiBox::y), width = mean(&GuiBox::w);
    std::ranges::sort(selected, {},
                      [&](const GuiBox* box) { return inRow ? std::pair(box->x, box->y) : std::pair(box->y, box->x); });
    Float end = -1e30; // of the one before: those that would hide each other move on
    const auto clear = [&](Float at) { return at < end ? end + kGap : at; };
    for (GuiBox* box : selected) {
        const BLPoint place = inRow ? BLPoint(clear(box->x), y) : BLPoint(x, clear(box->y));
        end = inRow ? place.x + box->w : place.y + box->h;
        slideBox(*box, place, inRow ? box->w : width);
    }
}

void NodeGraphArea::setPreviewOfBoxes(Bool onlySelected, Bool on) {
    const UndoStep step(getOpenDocument());
    for (const auto& box : boxes) {
        if (!box->visible || (onlySelected && !box->selected)) continue;
        box->previewShown = on;
        box->updateLayout(GuiBox::Height::fromRows);
        storeLayout(*box);
        assignToPreview(box.get());
    }
    Redraw();
}
