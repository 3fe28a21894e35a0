// Which boxes the user means, and what happens to them as a whole.
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "materials/materialMaintenance.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>

GuiBox* NodeGraphArea::firstSelectedBox() const {
    const auto found = std::ranges::find(boxes, true, &GuiBox::selected);
    return found == boxes.end() ? nullptr : found->get();
}

std::vector<GuiBox*> NodeGraphArea::collectSelectedBoxes() const {
    std::vector<GuiBox*> list;
    for (const auto& box : boxes)
        if (box->selected) list.push_back(box.get());
    return list;
}

std::vector<BaseList2D*> NodeGraphArea::getSelectedObjects() const {
    std::vector<BaseList2D*> nodes;
    for (const auto& box : boxes)
        if (BaseList2D* node = box->selected ? box->getObject() : nullptr) nodes.push_back(node);
    return nodes;
}

GuiBox* NodeGraphArea::boxAtPoint(Float px, Float py, Float margin) const {
    const auto found = std::find_if(boxes.rbegin(), boxes.rend(), [&](const auto& box) {
        return box->visible && box->hitTest(px, py, margin) != GuiBox::miss;
    });
    return found == boxes.rend() ? nullptr : found->get();
}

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

std::vector<GuiBox*> NodeGraphArea::withUpstream(const std::vector<GuiBox*>& list) const {
    std::vector<GuiBox*> all = list;
    for (std::size_t i = 0; i < all.size(); ++i)
        for (const BoxPin& row : all[i]->rows)
            if (GuiBox* source = row.kind == BoxPin::input ? findBoxById(row.sourceBoxId) : nullptr;
                source && std::ranges::find(all, source) == all.end())
                all.push_back(source);
    return all;
}

void NodeGraphArea::selectHierarchy(GuiBox* box) {
    if (!box) return;
    for (GuiBox* each : withUpstream({box}))
        if (GuiBox* shown = getShownBox(each)) shown->selected = true;
}

// ---- What is done to them

namespace {

// Materials go last: with them go their shaders. Tags, objects and the video post are edited here, but belong
// elsewhere.
std::vector<GuiBox*> sortForDeletion(std::vector<GuiBox*> list) {
    std::erase_if(list, [](const GuiBox* box) {
        if (!box->ownsShaders || box->getMaterial()) return false;
        warn(box->getObject(), "The node editor does not delete this. Its own manager does.");
        return true;
    });
    std::ranges::stable_partition(list, [](const GuiBox* box) { return !box->ownsShaders; });
    return list;
}

} // namespace

void NodeGraphArea::renameSelectedBoxes() {
    const UndoStep step(getOpenDocument());
    for (GuiBox* box : collectSelectedBoxes()) {
        BaseList2D* node = box->getObject();
        String name = node ? node->GetName() : String();
        if (!node || !RenameDialog(name) || name == node->GetName()) continue;
        recordChange(node);
        node->SetName(name);
        box->title = name;
        EventAdd();
    }
}

void NodeGraphArea::deleteBoxes(const std::vector<GuiBox*>& list) {
    const UndoStep step(getOpenDocument());
    std::vector<BaseMaterial*> materials;
    for (GuiBox* box : sortForDeletion(withMembers(list))) {
        logMsg(LOG_NODES, "Delbox:" + box->title);
        const auto into = std::ranges::find(lines, box->boxId, &BoxConnection::toBoxId);
        const auto from = std::ranges::find(lines, box->boxId, &BoxConnection::fromBoxId);
        BoxConnection bypass; // closes the gap
        if (into != lines.end() && from != lines.end())
            bypass = {into->fromBoxId, into->fromPin, from->toBoxId, from->toPin};
        BaseList2D* node = box->getObject();
        const BaseList2D* owner = getShaderOwner(node);
        for (Int32 i = Int32(lines.size()) - 1; i >= 0; --i) {
            const BoxConnection line = lines[std::size_t(i)];
            if (line.fromBoxId == box->boxId) disconnectBoxes(line.toBoxId, line.toPin);
        }
        if (BaseMaterial* material = box->getMaterial())
            materials.push_back(material);
        else if (node && getShaderOwner(node) == owner) // else it has gone to another material, which needs it too
            giveUpShader(static_cast<BaseShader*>(node));
        removeBox(box);
        if (GuiBox* target = findBoxById(bypass.toBoxId))
            connectPinTo(*target, bypass.toPin, bypass.fromBoxId, bypass.fromPin);
    }
    removeMaterials(materials);
    if (!materials.empty()) buildGraph(); // their shaders have gone too
    writeBoxValuesToC4D();                // groups forget their members
    EventAdd();
    SpecialEventAdd(privateMessage::updateControls);
}
