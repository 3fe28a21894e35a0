// Copies of boxes: the parameters of their nodes and the wires among them. The nodes themselves may go.
#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/container.h"
#include "core/nodes/undo.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "plugins/materials/materialFactory.h"

#include <algorithm>
#include <cmath>

using namespace boxLayoutEntry;

namespace {

constexpr Int32 kImageNodes[] = {pluginId::ImageTexture, pluginId::InstanceColor, pluginId::ImageTiles};
constexpr BLBox kNothing{1e30, 1e30, -1e30, -1e30};

void enclose(BLBox& all, const BLRect& rect) {
    all = {std::min(all.x0, rect.x), std::min(all.y0, rect.y), std::max(all.x1, rect.x + rect.w),
           std::max(all.y1, rect.y + rect.h)};
}

} // namespace

void NodeGraphArea::copySelBoxes() {
    BLBox all = kNothing;
    for (const GuiBox* box : collectSelectedBoxes()) enclose(all, box->getRect());
    const BLPoint pointer = view.toCanvas(pointerPos);
    copySelBoxes({std::max(all.x0, std::min(pointer.x, all.x1)), std::max(all.y0, std::min(pointer.y, all.y1))});
}

void NodeGraphArea::copySelBoxes(const BLPoint& grip) {
    writeLog(LOG_NODES, true, "copySelBoxes");
    clearClipboard();
    for (const GuiBox* box : withMembers(collectSelectedBoxes())) {
        BaseList2D* node = box->getObject();
        if (!node) continue;
        clipboardFiles.collect(node->GetDocument(), {&node, 1});
        ClipboardBox copy{.rect = {box->x - grip.x, box->y - grip.y, box->w, box->h},
                          .isShown = box->visible,
                          .hostPluginId = box->hostPluginId,
                          .oldBoxId = box->boxId,
                          .oldGroupId = box->groupId,
                          .title = node->GetName(),
                          .data = *node->GetDataInstance()};
        if (const Animation* animation = getAnimation(node)) copy.animation = *animation;
        forEachLink(copy.data, [](BaseLink& link) {
            const BaseList2D* target = link.ForceGetLink();
            if (target && (target->IsInstanceOf(baseType::shader) || target->IsInstanceOf(baseType::material)))
                link.Clear();
        });
        copy.data.RemoveData(nodeEntry::engineNodeStamp); // by which the way back from the engine finds the original
        if (std::ranges::count(kImageNodes, copy.hostPluginId)) // the file in use may no longer be the one last chosen
            copy.data.SetFilename(nodes::imageTexture::file,
                                  Filename(copy.data.GetString(nodes::imageTexture::fileText)));
        if (BaseContainer* layout = copy.data.GetContainerInstance(nodeEntry::boxLayout))
            for (const Int32 own : {boxGroup, canvasParts, oldGroup, oldId}) layout->RemoveData(own);
        if (box->isGroup())
            for (const BoxPin& output : box->outputs) copy.outputs.push_back(output.sourceBoxId);
        clipboardBoxes.push_back(std::move(copy));
    }
    const auto isCopied = [&](Int32 id) {
        return std::ranges::find(clipboardBoxes, id, &ClipboardBox::oldBoxId) != clipboardBoxes.end();
    };
    std::ranges::copy_if(lines, std::back_inserter(clipboardLines),
                         [&](const BoxConnection& line) { return isCopied(line.fromBoxId) && isCopied(line.toBoxId); });
    writeLog(LOG_NODES, false, " [OK]\n");
}

void NodeGraphArea::pasteTempBoxes() {
    if (clipboardBoxes.empty()) return;
    BLBox all = kNothing;
    for (const ClipboardBox& copy : clipboardBoxes)
        if (copy.isShown) enclose(all, copy.rect);
    const auto intoView = [&](Float pointer, Float from, Float to, Float first, Float last) {
        return std::max(first - from * view.zoom, std::min(pointer, last - to * view.zoom));
    };
    BLPoint place = view.toCanvas({intoView(pointerPos.x, all.x0, all.x1, toolStrip.getRoom(), view.size.x),
                                   intoView(pointerPos.y, all.y0, all.y1, 0, view.size.y)});
    constexpr Float kBeside = 10;
    const Float beside = kBeside / std::min(view.zoom, 1.0); // seen from afar too
    const BLRect& first = clipboardBoxes.front().rect;
    const auto isHidden = [&](const auto& box) {
        return box->visible && std::abs(box->x - first.x - place.x) < beside &&
               std::abs(box->y - first.y - place.y) < beside;
    };
    while (std::ranges::any_of(boxes, isHidden)) place = {place.x + beside, place.y + beside};
    pasteBoxesAt(place);
}

void NodeGraphArea::pasteBoxesAt(const BLPoint& grip) {
    if (clipboardBoxes.empty() || !getOpenDocument()) return;
    writeLog(LOG_NODES, true, "pasteTempBoxes");
    const UndoStep step(getOpenDocument());
    std::unordered_map<Int32, Int32> newIds;
    const GuiBox* open = findBoxById(currentGroup);
    selectAllBoxes(false);
    for (const ClipboardBox& copy : clipboardBoxes) {
        const BLPoint place{copy.rect.x + grip.x, copy.rect.y + grip.y};
        GuiBox* box = createGuiBox(nullptr, copy.hostPluginId, place);
        if (!box) continue;
        BaseList2D* node = box->getObject();
        BaseContainer data = copy.data, layout = data.GetContainer(nodeEntry::boxLayout);
        layout.SetVector(boxPosition, Vector(place.x - box->origin.x, place.y - box->origin.y, 0));
        layout.SetVector(boxSize, Vector(copy.rect.w, copy.rect.h, 0));
        if (open) layout.SetLink(boxGroup, open->getObject());
        data.SetContainer(nodeEntry::boxLayout, layout);
        data.SetBool(nodeEntry::previewThreaded, false);
        forEachLink(data, [&](BaseLink& link) { // what stays behind in another document
            if (!link.GetLink(node->GetDocument())) link.Clear();
        });
        for (const AnimationTrack& track : copy.animation.tracks) animationTrack(node, track.parameter) = track;
        *node->GetDataInstance() = data; // what an older node lacks has another meaning than in a new one
        clipboardFiles.findAgain(node->GetDocument(), {&node, 1});
        node->SetName({}); // else it would be in its own way
        node->SetName(box->getMaterial() ? freeMaterialName(copy.title, document) : copy.title);
        node->SetDirty(dirty::dirtyData);
        node->Message(nodeMessage::changed);
        readNode(*box);
        box->readLayout();
        box->selected = true;
        newIds[copy.oldBoxId] = box->boxId;
    }
    for (const ClipboardBox& copy : clipboardBoxes) // members come into the copy of their group
        if (const GuiBox* group = newIds.contains(copy.oldGroupId) ? findBoxById(newIds[copy.oldGroupId]) : nullptr)
            if (GuiBox* box = findBoxById(newIds[copy.oldBoxId])) box->group = group->getObject();
    updateGroups();
    for (const BoxConnection& line : clipboardLines)
        if (newIds.contains(line.fromBoxId) && newIds.contains(line.toBoxId))
            connectBoxes(newIds[line.fromBoxId], line.fromPin, newIds[line.toBoxId], line.toPin);
    for (const ClipboardBox& copy : clipboardBoxes)
        for (const Int32 member : copy.outputs)
            if (GuiBox* box = newIds.contains(member) ? findBoxById(newIds[member]) : nullptr) addGroupOutput(*box);
    for (GuiBox* box : collectSelectedBoxes()) assignToPreview(box);
    updateGroupPorts();
    for (const auto& box : boxes) box->selected &= box->visible;
    writeBoxValuesToC4D();
    showSelected();
    EventAdd();
    writeLog(LOG_NODES, false, " [OK]\n");
}
