#include "nodeEditor/canvas/boxGraph.h"

#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"

GuiBox* BoxGraph::findBoxById(Int32 boxId) const {
    const auto found = std::ranges::find(boxes, boxId, &GuiBox::boxId);
    return boxId != -1 && found != boxes.end() ? found->get() : nullptr;
}

GuiBox* BoxGraph::findBox(const BaseList2D* node) const {
    if (!node) return nullptr;
    const auto found = std::ranges::find(boxes, node, &GuiBox::getObject);
    return found != boxes.end() ? found->get() : nullptr;
}

GuiBox* BoxGraph::insertBox(std::unique_ptr<GuiBox> box) {
    const auto place = box->boxKind == GuiBox::commentFrame
                           ? std::ranges::find_if(boxes, [](auto& other) { return other->boxKind == GuiBox::node; })
                           : boxes.end();
    return boxes.insert(place, std::move(box))->get();
}

// ---- Wires

void BoxGraph::enterGroupInput(GuiBox*& box, Int32& row) const {
    if (!box || !box->isGroup()) return;
    const BoxPin* input = box->rowAt(row);
    box = input ? findBoxById(input->memberBoxId) : nullptr;
    if (!box) return;
    const auto found = std::ranges::find(box->rows, input->linkParamId, &BoxPin::linkParamId);
    row = found == box->rows.end() ? -1 : Int32(found - box->rows.begin());
}

const BoxConnection* BoxGraph::findLineInto(Int32 toBoxId, Int32 toPin) const {
    GuiBox* target = findBoxById(toBoxId);
    enterGroupInput(target, toPin);
    toBoxId = target ? target->boxId : -1;
    const auto found = std::ranges::find_if(
        lines, [&](const BoxConnection& line) { return line.toBoxId == toBoxId && line.toPin == toPin; });
    return found == lines.end() ? nullptr : &*found;
}

void BoxGraph::removeConnection(Int32 index) {
    if (index < 0 || index >= Int32(lines.size())) return;
    writeLog(LOG_NODES, true, "removeConnection no:" + numberText(index));
    const auto line = lines.begin() + index;
    GuiBox* target = findBoxById(line->toBoxId);
    if (BoxPin* row = target ? target->rowAt(line->toPin) : nullptr) row->sourceBoxId = -1;
    lines.erase(line);
    writeLog(LOG_NODES, false, target && target->hasEngineNode ? " [OK]\n" : " [RET]\n");
}

void BoxGraph::removeConnectedLines(Int32 boxId) {
    writeLog(LOG_NODES, true, "removeConnectedLines boxID:" + numberText(boxId) + "\n");
    for (Int32 i = Int32(lines.size()) - 1; i >= 0; --i) {
        const BoxConnection& line = lines[std::size_t(i)];
        if (line.fromBoxId == boxId || line.toBoxId == boxId) removeConnection(i);
    }
}

void BoxGraph::collectWireTargets(const GuiBox& box, std::vector<GuiBox*>& list, Bool recursive) const {
    const GuiBox* source = &box;
    for (std::size_t next = list.size();; source = list[next++]) {
        for (const BoxConnection& line : lines) {
            if (line.fromBoxId != source->boxId) continue;
            GuiBox* target = findBoxById(line.toBoxId);
            if (target && std::ranges::find(list, target) == list.end()) list.push_back(target);
        }
        if (!recursive || next == list.size()) return;
    }
}

Bool BoxGraph::isUpstream(const GuiBox* box, const GuiBox* other) const {
    if (!box || !other) return false;
    if (box == other) return true;
    std::vector<GuiBox*> fed;
    collectWireTargets(*other, fed, true);
    return std::ranges::find(fed, box) != fed.end();
}

std::vector<GuiBox*> BoxGraph::withUpstream(const std::vector<GuiBox*>& list) const {
    std::vector<GuiBox*> all = withMembers(list); // a group is fed through them
    for (std::size_t i = 0; i < all.size(); ++i)
        for (const BoxPin& row : all[i]->rows)
            if (GuiBox* source = row.kind == BoxPin::input ? findBoxById(row.sourceBoxId) : nullptr;
                source && std::ranges::find(all, source) == all.end())
                all.push_back(source);
    return all;
}

// ---- Selection

GuiBox* BoxGraph::firstSelectedBox() const {
    const auto found = std::ranges::find(boxes, true, &GuiBox::selected);
    return found == boxes.end() ? nullptr : found->get();
}

std::vector<GuiBox*> BoxGraph::collectSelectedBoxes() const {
    std::vector<GuiBox*> list;
    for (const auto& box : boxes)
        if (box->selected) list.push_back(box.get());
    return list;
}

std::vector<BaseList2D*> BoxGraph::getSelectedObjects() const {
    std::vector<BaseList2D*> nodes;
    for (const auto& box : boxes)
        if (BaseList2D* node = box->selected ? box->getObject() : nullptr) nodes.push_back(node);
    return nodes;
}

GuiBox* BoxGraph::boxAtPoint(Float px, Float py, Float margin) const {
    const auto found = std::find_if(boxes.rbegin(), boxes.rend(), [&](const auto& box) {
        return box->visible && box->hitTest(px, py, margin) != GuiBox::miss;
    });
    return found == boxes.rend() ? nullptr : found->get();
}

// ---- Groups

constexpr Int32 kDeepest = 100; // groups of a damaged file may hold each other

void BoxGraph::updateGroups() {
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

std::vector<GuiBox*> BoxGraph::withMembers(const std::vector<GuiBox*>& list) const {
    std::vector<GuiBox*> all;
    for (GuiBox* box : list) addOnce(all, box);
    for (std::size_t i = 0; i < all.size(); ++i)
        for (const auto& box : boxes)
            if (all[i]->isGroup() && box->groupId == all[i]->boxId) addOnce(all, box.get());
    return all;
}

// Also in a group inside it.
Bool BoxGraph::isWithin(const GuiBox* box, const GuiBox& group) const {
    for (Int32 i = 0; box && box->groupId != 0 && i < kDeepest; ++i) {
        if (box->groupId == group.boxId) return true;
        box = findBoxById(box->groupId);
    }
    return false;
}

GuiBox* BoxGraph::getShownBox(GuiBox* box) const {
    for (Int32 i = 0; box && !box->visible; ++i) box = i < kDeepest ? findBoxById(box->groupId) : nullptr;
    return box;
}

BoxGraph::GroupWires BoxGraph::findGroupWires(const GuiBox& group) const {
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
void BoxGraph::updateGroupPorts() {
    for (const auto& group : boxes) {
        const BaseList2D* node = group->isGroup() ? group->getObject() : nullptr;
        if (!node) continue;
        std::vector<Int32> members;
        for (Int32 i = 0; i < groupLink::most; ++i)
            if (const GuiBox* member = findBox(getPrmLink(node, groupLink::firstOutput + i));
                member && (isWithin(member, *group) || member->groupId == group->groupId)) // also what was never put in
                addOnce(members, member->boxId);
        for (const BoxConnection& line : findGroupWires(*group).leaving) addOnce(members, line.fromBoxId);
        members.resize(std::min(members.size(), std::size_t(groupLink::most)));
        group->outputs.resize(members.size(), BoxPin("output", BoxPin::output));
        for (std::size_t i = 0; i < members.size(); ++i) {
            const String& name = findBoxById(members[i])->outputName;
            group->outputs[i].sourceBoxId = members[i];
            group->outputs[i].label = name.IsEmpty() ? "out" + numberText(Int32(i)) : name;
        }
        group->rows.clear();
        for (const auto& member : boxes)
            for (const BoxPin& row : member->rows) {
                if (member->groupId != group->boxId || row.groupName.IsEmpty() || !row.available) continue;
                BoxPin& input = group->rows.emplace_back(row.groupName, BoxPin::input);
                input.linkParamId = row.linkParamId;
                input.typeMask = row.typeMask;
                input.sourceBoxId = row.sourceBoxId;
                input.memberBoxId = member->boxId;
            }
        group->updateLayout(GuiBox::Height::followRows);
    }
}

GuiBox* BoxGraph::getWireSource(GuiBox& box, const BoxPin& output) const {
    return box.isGroup() ? findBoxById(output.sourceBoxId) : &box;
}

BLPoint BoxGraph::getWireStart(GuiBox& source, Int32 pin) const {
    const GuiBox* shown = getShownBox(&source);
    if (!shown || shown == &source) return source.pinPosition(pin, true);
    const auto output = std::ranges::find(shown->outputs, source.boxId, &BoxPin::sourceBoxId);
    return output == shown->outputs.end() ? BLPoint{shown->x + shown->w, shown->y + GuiBox::kTitleHeight / 2}
                                          : shown->pinPosition(*output);
}

BLPoint BoxGraph::getWireEnd(GuiBox& target, Int32 row) const {
    const GuiBox* shown = getShownBox(&target);
    if (!shown || shown == &target) return target.pinPosition(row, false);
    for (const BoxPin& input : shown->rows)
        if (input.memberBoxId == target.boxId && input.linkParamId == target.rows[std::size_t(row)].linkParamId)
            return shown->pinPosition(input);
    return {shown->x, shown->y + GuiBox::kTitleHeight / 2};
}

String BoxGraph::groupPortsTip(const GuiBox& group) const {
    const GroupWires wires = findGroupWires(group);
    String tip;
    for (std::size_t i = 0; i < group.outputs.size(); ++i) {
        tip += String(i == 0 ? "" : "\n") + group.outputs[i].label + ":";
        for (const BoxConnection& line : wires.leaving) {
            GuiBox* target = line.fromBoxId == group.outputs[i].sourceBoxId ? findBoxById(line.toBoxId) : nullptr;
            const BoxPin* row = target ? target->rowAt(line.toPin) : nullptr;
            if (row) tip += " " + target->title + ":" + row->label;
        }
    }
    return tip;
}
