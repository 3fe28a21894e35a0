// Boxes inside a box: the canvas shows one group at a time. The node of a member links to that of its group, and this
// to the members that its outputs stand for and to what feeds its members.
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/container.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

namespace {

constexpr Int32 kFirstOutput = 1100, kFirstInput = 1200, kMostLinks = kFirstInput - kFirstOutput;

template <class T>
void addOnce(std::vector<T>& list, const T& item) {
    if (std::ranges::find(list, item) == list.end()) list.push_back(item);
}

} // namespace

// ---- Making and dissolving

void NodeGraphArea::makeGroupFromSelBoxes(GuiBox& group, const std::vector<GuiBox*>& list) {
    logMsg(LOG_NODES, "makeGroupFromSelBoxes");
    const UndoStep step(getOpenDocument());
    for (GuiBox* box : list)
        if (box != &group) box->group = group.getObject();
    updateGroups();
    updateGroupOutputs();
    if (group.outputs.empty()) // what feeds nothing yet is meant for outside
        for (GuiBox* box : list)
            if (std::ranges::find(lines, box->boxId, &BoxConnection::fromBoxId) == lines.end()) addGroupOutput(*box);
    group.updateLayout(GuiBox::Height::fromRows);
    selectOnly(&group);
    writeBoxValuesToC4D();
    EventAdd();
}

void NodeGraphArea::UnGroupSelBoxes(const std::vector<GuiBox*>& list) {
    logMsg(LOG_NODES, "UnGroupSelBoxes");
    const UndoStep step(getOpenDocument());
    for (GuiBox* group : list) {
        if (!group->isGroup()) continue;
        for (const auto& box : boxes)
            if (box->groupId == group->boxId) box->group = group->group;
        if (BaseList2D* node = group->getObject()) removeShader(static_cast<BaseShader*>(node));
        removeBox(group);
    }
    selectOnly(nullptr);
    updateGroups();
    writeBoxValuesToC4D();
    EventAdd();
}

std::vector<GuiBox*> NodeGraphArea::withMembers(const std::vector<GuiBox*>& list) const {
    std::vector<GuiBox*> all;
    for (GuiBox* box : list) addOnce(all, box);
    for (std::size_t i = 0; i < all.size(); ++i)
        for (const auto& box : boxes)
            if (all[i]->isGroup() && box->groupId == all[i]->boxId) addOnce(all, box.get());
    return all;
}

// ---- What is shown

void NodeGraphArea::updateGroups() {
    std::unordered_map<const BaseList2D*, Int32> groups;
    for (const auto& box : boxes)
        if (const BaseList2D* node = box->isGroup() ? box->getObject() : nullptr) groups.emplace(node, box->boxId);
    if (const GuiBox* open = findBoxById(currentGroup); !open || !open->isGroup()) currentGroup = 0;
    for (const auto& box : boxes) {
        const auto group = groups.find(box->group.ForceGetLink());
        box->groupId = group == groups.end() ? 0 : group->second;
        box->visible = box->groupId == currentGroup;
    }
}

void NodeGraphArea::enterGroup(Int32 groupId) {
    currentGroup = groupId;
    selectOnly(nullptr); // nothing that cannot be seen is selected
    updateGroups();
    Redraw();
}

constexpr Int32 kDeepest = 100; // groups of a damaged file may hold each other

// Also in a group inside it.
Bool NodeGraphArea::isWithin(const GuiBox* box, const GuiBox& group) const {
    for (Int32 i = 0; box && box->groupId != 0 && i < kDeepest; ++i) {
        if (box->groupId == group.boxId) return true;
        box = findBoxById(box->groupId);
    }
    return false;
}

GuiBox* NodeGraphArea::getShownBox(GuiBox* box) const {
    for (Int32 i = 0; box && !box->visible; ++i) box = i < kDeepest ? findBoxById(box->groupId) : nullptr;
    return box;
}

// ---- Outputs

NodeGraphArea::GroupWires NodeGraphArea::findGroupWires(const GuiBox& group) const {
    std::unordered_set<Int32> members;
    for (const auto& box : boxes)
        if (isWithin(box.get(), group)) members.insert(box->boxId);
    GroupWires wires;
    for (const BoxConnection& line : lines) {
        const Bool fromInside = members.contains(line.fromBoxId), toInside = members.contains(line.toBoxId);
        if (fromInside && !toInside) wires.leaving.push_back(line);
        if (!fromInside && toInside) wires.entering.push_back(line);
    }
    const auto placeOfSource = [&](const BoxConnection& line) {
        const GuiBox* source = findBoxById(line.fromBoxId);
        return std::pair(source->y, source->x);
    };
    for (auto* list : {&wires.leaving, &wires.entering}) std::ranges::stable_sort(*list, {}, placeOfSource);
    return wires;
}

// Those that the group has keep their order; a member that feeds something outside without one gets the next.
void NodeGraphArea::updateGroupOutputs() {
    for (const auto& group : boxes) {
        const BaseList2D* node = group->isGroup() ? group->getObject() : nullptr;
        if (!node) continue;
        std::vector<Int32> members;
        for (Int32 i = 0; i < kMostLinks; ++i)
            if (const GuiBox* member = findBox(getPrmLink(node, kFirstOutput + i)); isWithin(member, *group))
                addOnce(members, member->boxId);
        for (const BoxConnection& line : findGroupWires(*group).leaving) addOnce(members, line.fromBoxId);
        members.resize(std::min(members.size(), std::size_t(kMostLinks)));
        group->outputs.resize(members.size(), BoxPin("output", BoxPin::output));
        for (std::size_t i = 0; i < members.size(); ++i) group->outputs[i].sourceBoxId = members[i];
        group->updateLayout(GuiBox::Height::keep);
    }
}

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

// The open undo step records it.
void NodeGraphArea::storeGroup(const GuiBox& group) {
    BaseList2D* node = group.getObject();
    if (!node) return;
    std::vector<const BaseList2D*> outputs, inputs;
    for (const BoxPin& output : group.outputs)
        if (const GuiBox* member = findBoxById(output.sourceBoxId)) outputs.push_back(member->getObject());
    for (const BoxConnection& line : findGroupWires(group).entering)
        if (Int32(inputs.size()) < kMostLinks)
            addOnce<const BaseList2D*>(inputs, findBoxById(line.fromBoxId)->getObject());

    BaseContainer data = *node->GetDataInstance();
    if (BaseContainer* layout = data.GetContainerInstance(nodeEntry::boxLayout))
        layout->RemoveData(boxLayoutEntry::oldWires);
    for (const auto& [first, linked] : {std::pair(kFirstOutput, &outputs), std::pair(kFirstInput, &inputs)})
        for (Int32 i = 0; i < kMostLinks; ++i)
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
    updateGroupOutputs();
}

void NodeGraphArea::removeGroupOutput(GuiBox& member) {
    GuiBox* group = findBoxById(member.groupId);
    if (!group) return;
    for (const BoxConnection& line : findGroupWires(*group).leaving)
        if (line.fromBoxId == member.boxId) disconnectBoxes(line.toBoxId, line.toPin);
    std::erase_if(group->outputs, [&](const BoxPin& output) { return output.sourceBoxId == member.boxId; });
    storeGroup(*group);
    updateGroupOutputs();
}

String NodeGraphArea::groupPortsTip(const GuiBox& group) const {
    const GroupWires wires = findGroupWires(group);
    String tip;
    for (std::size_t i = 0; i < group.outputs.size(); ++i) {
        tip += String(i == 0 ? "" : "\n") + "out" + numberText(Int32(i)) + ":";
        for (const BoxConnection& line : wires.leaving) {
            GuiBox* target = line.fromBoxId == group.outputs[i].sourceBoxId ? findBoxById(line.toBoxId) : nullptr;
            const BoxPin* row = target ? target->rowAt(line.toPin) : nullptr;
            if (row) tip += " " + target->title + ":" + row->label;
        }
    }
    return tip;
}

// ---- Wires at the edge of a group

GuiBox* NodeGraphArea::getWireSource(GuiBox& box, const BoxPin& output) const {
    return box.isGroup() ? findBoxById(output.sourceBoxId) : &box;
}

BLPoint NodeGraphArea::getWireStart(GuiBox& source, Int32 pin) const {
    const GuiBox* shown = getShownBox(&source);
    if (!shown || shown == &source) return source.pinPosition(pin, true);
    const auto output = std::ranges::find(shown->outputs, source.boxId, &BoxPin::sourceBoxId);
    return output == shown->outputs.end() ? BLPoint{shown->x + shown->w, shown->y + GuiBox::kTitleHeight / 2}
                                          : shown->pinPosition(*output);
}

BLPoint NodeGraphArea::getWireEnd(GuiBox& target, Int32 row) const {
    const GuiBox* shown = getShownBox(&target);
    return !shown || shown == &target ? target.pinPosition(row, false)
                                      : BLPoint{shown->x, shown->y + GuiBox::kTitleHeight / 2};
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
    updateGroupOutputs();
    return true;
}
