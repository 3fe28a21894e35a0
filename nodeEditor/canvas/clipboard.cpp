// Copies of boxes: the parameters of their nodes and the wires among them. The nodes themselves may go.
#include "catalogues/pluginIds.h"
#include "core/nodes/container.h"
#include "core/nodes/undo.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "plugins/materials/materialFactory.h"

#include <algorithm>
#include <cmath>

using namespace boxLayoutEntry;

void NodeGraphArea::copySelBoxes() {
    clearClipboard();
    const BLPoint pointer = view.toCanvas(pointerPos);
    for (const GuiBox* box : withMembers(collectSelectedBoxes())) {
        const BaseList2D* node = box->getObject();
        if (!node) continue;
        ClipboardBox copy{.rect = {box->x - pointer.x, box->y - pointer.y, box->w, box->h},
                          .hostPluginId = box->hostPluginId,
                          .oldBoxId = box->boxId,
                          .title = node->GetName(),
                          .data = *node->GetDataInstance()};
        forEachLink(copy.data, [](BaseLink& link) { link.SetLink(nullptr); });
        copy.data.RemoveData(nodeEntry::engineNodeStamp); // by which the way back from the engine finds the original
        if (box->isGroup())
            for (const BoxPin& output : box->outputs) copy.outputs.push_back(output.sourceBoxId);
        clipboardBoxes.push_back(std::move(copy));
    }
    const auto isCopied = [&](Int32 id) {
        return std::ranges::find(clipboardBoxes, id, &ClipboardBox::oldBoxId) != clipboardBoxes.end();
    };
    std::ranges::copy_if(lines, std::back_inserter(clipboardLines),
                         [&](const BoxConnection& line) { return isCopied(line.fromBoxId) && isCopied(line.toBoxId); });
}

void NodeGraphArea::pasteTempBoxes() {
    if (clipboardBoxes.empty() || !getOpenDocument()) return;
    const UndoStep step(getOpenDocument());
    BLPoint start = view.toCanvas(pointerPos);
    const auto hidesBox = [&](const auto& box) {
        const auto& copy = clipboardBoxes.front().rect;
        return std::abs(box->x - copy.x - start.x) < 1 && std::abs(box->y - copy.y - start.y) < 1;
    };
    do {
        constexpr Float kBeside = 10;
        start = {start.x + kBeside, start.y + kBeside};
    } while (std::ranges::any_of(boxes, hidesBox));
    std::unordered_map<Int32, Int32> newIds;
    selectAllBoxes(false);
    for (const ClipboardBox& copy : clipboardBoxes) {
        const BLPoint place{copy.rect.x + start.x, copy.rect.y + start.y};
        GuiBox* box = createGuiBox(nullptr, copy.hostPluginId, place);
        if (!box) continue;
        BaseList2D* node = box->getObject();
        BaseContainer data = copy.data, layout = data.GetContainer(nodeEntry::boxLayout);
        layout.SetVector(boxPosition, Vector(place.x, place.y, 0));
        layout.SetVector(boxSize, Vector(copy.rect.w, copy.rect.h, 0));
        layout.SetInt32(boxGroup, currentGroup);
        layout.SetInt32(boxId, box->boxId);
        data.SetContainer(nodeEntry::boxLayout, layout);
        data.SetBool(nodeEntry::previewThreaded, false);
        copyContainerRange(&data, node->GetDataInstance(), 0, INT32_MAX);
        node->SetName(box->ownsShaders ? uniqueMaterialName(copy.title) : copy.title);
        node->SetDirty(dirty::dirtyData);
        node->Message(nodeMessage::changed);
        readNode(*box);
        box->readLayout();
        box->selected = true;
        newIds[copy.oldBoxId] = box->boxId;
    }
    for (const ClipboardBox& copy : clipboardBoxes) // members come into the copy of their group
        if (const Int32 group = copy.data.GetContainer(nodeEntry::boxLayout).GetInt32(boxGroup); newIds.contains(group))
            if (GuiBox* box = findBoxById(newIds[copy.oldBoxId])) box->groupId = newIds[group];
    for (const BoxConnection& line : clipboardLines)
        if (newIds.contains(line.fromBoxId) && newIds.contains(line.toBoxId))
            connectBoxes(newIds[line.fromBoxId], line.fromPin, newIds[line.toBoxId], line.toPin);
    for (const ClipboardBox& copy : clipboardBoxes)
        for (const Int32 member : copy.outputs)
            if (GuiBox* box = newIds.contains(member) ? findBoxById(newIds[member]) : nullptr) addGroupOutput(*box);
    for (GuiBox* box : collectSelectedBoxes()) assignToPreview(box);
    updateGroupOutputs();
    updateGroupVisibility();
    for (const auto& box : boxes) box->selected &= box->visible;
    writeBoxValuesToC4D();
    showSelected();
    EventAdd();
}
