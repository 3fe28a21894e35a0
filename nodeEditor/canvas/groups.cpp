// Boxes inside a box: the canvas shows one group at a time. The node of a member links to that of its group, and this
// to the members that its outputs stand for and to what feeds its members.
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>
#include <cmath>

// ---- Making and dissolving

void NodeGraphArea::makeGroupFromSelBoxes(GuiBox& group, const std::vector<GuiBox*>& list) {
    writeLog(LOG_NODES, true, "makeGroupFromSelBoxes");
    const UndoStep step(getOpenDocument());
    for (GuiBox* box : list)
        if (box != &group) box->group = group.getObject();
    updateGroups();
    updateGroupPorts();
    if (group.outputs.empty()) // what feeds nothing yet is meant for outside
        for (GuiBox* box : list)
            if (std::ranges::find(lines, box->boxId, &BoxConnection::fromBoxId) == lines.end()) addGroupOutput(*box);
    group.updateLayout(GuiBox::Height::fromRows);
    selectOnly(&group);
    writeBoxValuesToC4D();
    EventAdd();
    writeLog(LOG_NODES, false, " [OK]\n");
}

void NodeGraphArea::UnGroupSelBoxes(const std::vector<GuiBox*>& list) {
    writeLog(LOG_NODES, true, "UnGroupSelBoxes");
    const UndoStep step(getOpenDocument());
    std::vector<GuiBox*> members;
    for (GuiBox* group : list) {
        if (!group->isGroup()) continue;
        for (const auto& box : boxes)
            if (box->groupId == group->boxId) box->group = group->group, members.push_back(box.get());
        for (const BoxConnection& line : std::vector(lines)) { // in older scenes wires lead to the group itself
            GuiBox* target = line.fromBoxId == group->boxId ? findBoxById(line.toBoxId) : nullptr;
            const GuiBox* member =
                target && !group->outputs.empty() ? getWireSource(*group, group->outputs.front()) : nullptr;
            if (member) connectPinTo(*target, line.toPin, member->boxId, 0);
        }
        if (BaseList2D* node = group->getObject()) removeShader(static_cast<BaseShader*>(node));
        removeBox(group);
    }
    selectOnly(nullptr);
    updateGroups();
    makeRoom(members); // others may stand where they were
    writeBoxValuesToC4D();
    EventAdd();
    writeLog(LOG_NODES, false, " [OK]\n");
}

// ---- What is shown

void NodeGraphArea::enterGroup(Int32 groupId) {
    currentGroup = groupId;
    selectOnly(nullptr); // nothing that cannot be seen is selected
    updateGroups();
    Redraw();
}

// ---- Outputs

// With its members it is saved, copied and seen on other canvases. These may have found an owner after they were
// grouped.
void NodeGraphArea::followMembers(const GuiBox& group) {
    BaseList2D *node = group.getObject(), *owner = getShaderOwner(node), *next = nullptr;
    for (const auto& box : boxes) {
        BaseList2D* found = box->groupId == group.boxId ? getShaderOwner(box->getObject()) : nullptr;
        if (!found || found == tempMaterial.get()) continue;
        if (found == owner) return;
        next = found;
    }
    if (next) insertShader(next, static_cast<BaseShader*>(node));
}

// For older versions: the wires that leave the group, by its outputs.
BaseContainer NodeGraphArea::packWires(const GuiBox& group) const {
    const std::vector<BoxConnection> leaving = findGroupWires(group).leaving;
    const auto numberOf = [&](Int32 boxId) { return Int64(findBoxById(boxId)->number); };
    BaseContainer outputs;
    for (const BoxPin& output : group.outputs) {
        BaseContainer wires;
        for (const BoxConnection& line : leaving)
            if (line.fromBoxId == output.sourceBoxId)
                wires.SetInt64(wires.GetCount(), numberOf(line.fromBoxId) << 48 | Int64(line.fromPin) << 32 |
                                                     numberOf(line.toBoxId) << 16 | line.toPin);
        outputs.SetContainer(outputs.GetCount(), wires);
    }
    return outputs;
}

// The open undo step records it.
void NodeGraphArea::storeGroup(const GuiBox& group) {
    BaseList2D* node = group.getObject();
    if (!node) return;
    for (Int32 i = 0; i < groupLink::most; ++i) // another canvas shows what it stands for
        if (const BaseList2D* linked = getPrmLink(node, groupLink::firstOutput + i); linked && !findBox(linked)) return;
    std::vector<const BaseList2D*> outputs, inputs;
    for (const BoxPin& output : group.outputs)
        if (const GuiBox* member = findBoxById(output.sourceBoxId)) outputs.push_back(member->getObject());
    for (const BoxConnection& line : findGroupWires(group).entering)
        if (Int32(inputs.size()) < groupLink::most)
            addOnce<const BaseList2D*>(inputs, findBoxById(line.fromBoxId)->getObject());

    BaseContainer data = *node->GetDataInstance();
    if (BaseContainer* layout = data.GetContainerInstance(nodeEntry::boxLayout))
        layout->SetContainer(boxLayoutEntry::oldWires, packWires(group));
    for (const auto& [first, linked] :
         {std::pair(groupLink::firstOutput, &outputs), std::pair(groupLink::firstInput, &inputs)})
        for (Int32 i = 0; i < groupLink::most; ++i)
            if (i < Int32(linked->size()))
                data.SetLink(first + i, (*linked)[std::size_t(i)]);
            else
                data.RemoveData(first + i);
    if (data == *node->GetDataInstance()) return;
    recordChange(node);
    *node->GetDataInstance() = data;
}

void NodeGraphArea::addGroupOutput(GuiBox& member) {
    GuiBox* group = findBoxById(member.groupId);
    if (!group || std::ranges::find(group->outputs, member.boxId, &BoxPin::sourceBoxId) != group->outputs.end()) return;
    group->outputs.emplace_back("output", BoxPin::output).sourceBoxId = member.boxId;
    storeGroup(*group);
    updateGroupPorts();
}

void NodeGraphArea::removeGroupOutput(GuiBox& member) {
    GuiBox* group = findBoxById(member.groupId);
    if (!group) return;
    for (const BoxConnection& line : findGroupWires(*group).leaving)
        if (line.fromBoxId == member.boxId) disconnectBoxes(line.toBoxId, line.toPin);
    std::erase_if(group->outputs, [&](const BoxPin& output) { return output.sourceBoxId == member.boxId; });
    storeGroup(*group);
    updateGroupPorts();
}

// ---- The outputs of the open group

BLPoint NodeGraphArea::getPortPlace(Int32 port) const {
    constexpr Float kFromRight = 80, kFirst = 200, kStep = 100, kBelow = 40;
    const GuiBox* group = findBoxById(currentGroup);
    const Float steps = group ? Float(group->outputs.size()) - 1 : 0, room = view.size.y - kFirst - kBelow;
    const Float step = steps * kStep > room && room > 0 ? room / steps : kStep;
    return {view.size.x - kFromRight, kFirst + step * port};
}

Int32 NodeGraphArea::portAtPoint(const BLPoint& pixel) const {
    constexpr Float kReach = 10;
    const GuiBox* group = findBoxById(currentGroup);
    for (Int32 i = 0; group && i < Int32(group->outputs.size()); ++i)
        if (const BLPoint place = getPortPlace(i); std::hypot(place.x - pixel.x, place.y - pixel.y) < kReach) return i;
    return -1;
}

Bool NodeGraphArea::setPortSource(Int32 port, GuiBox& source) {
    GuiBox* group = findBoxById(currentGroup);
    if (!group || port < 0 || port >= Int32(group->outputs.size())) return false;
    const UndoStep step(getOpenDocument());
    const Int32 former = group->outputs[std::size_t(port)].sourceBoxId;
    std::vector<BoxConnection> fed = findGroupWires(*group).leaving;
    std::erase_if(fed, [&](const BoxConnection& line) { return line.fromBoxId != former; });
    const auto fits = [&](const BoxConnection& line) {
        return canConnect(*findBoxById(line.toBoxId), line.toPin, source);
    };
    if (!std::ranges::all_of(fed, fits)) return false;
    for (const BoxConnection& line : fed) connectPinTo(*findBoxById(line.toBoxId), line.toPin, source.boxId, 0);
    group->outputs[std::size_t(port)].sourceBoxId = source.boxId;
    storeGroup(*group);
    if (BaseList2D* node = group->getObject()) { // links may lead to the group itself
        node->SetDirty(dirty::dirtyData);
        node->Message(nodeMessage::changed);
        EventAdd();
    }
    updateGroupPorts();
    return true;
}
