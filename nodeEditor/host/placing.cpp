// Where boxes go that come to the canvas: new ones, and whole materials that were arranged on a canvas of their own.
#include "core/nodes/container.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

#include <algorithm>

constexpr Float kGap = 40;

// ---- The layouts of other owners

static auto findPart(auto& parts, const BaseList2D* owner) {
    return std::ranges::find(parts, owner, [](const auto& part) { return part.owner.get(); });
}

BLPoint NodeGraphArea::findOrigin(BaseList2D* node) const {
    const auto part = findPart(parts, getShaderOwner(node));
    return part == parts.end() ? BLPoint{} : part->origin;
}

void NodeGraphArea::noteParts() {
    for (const auto& box : boxes) {
        BaseList2D* owner = getShaderOwner(box->getObject());
        if (owner && owner != shownNode && findPart(parts, owner) == parts.end()) parts.push_back({owner});
    }
}

// They are kept with the node whose graph is shown, as its view is: undo does not move them.
void NodeGraphArea::readParts() {
    parts.clear();
    const BaseContainer* layout =
        shownNode ? shownNode->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout) : nullptr;
    const BaseContainer stored = layout ? layout->GetContainer(boxLayoutEntry::canvasParts) : BaseContainer();
    for (Int32 i = 0; i + 1 < stored.GetCount(); i += 2)
        if (BaseList2D* owner = stored.GetLink(i, document)) {
            const Vector origin = stored.GetVector(i + 1);
            parts.push_back({owner, {origin.x, origin.y}});
        }
}

void NodeGraphArea::storeParts() {
    BaseContainer* layout =
        shownNode ? shownNode->GetDataInstance()->GetContainerInstance(nodeEntry::boxLayout) : nullptr;
    if (!layout) return;
    BaseContainer stored;
    for (const Part& part : parts) {
        if (!part.owner || part.owner->GetDocument() != document.get() || part.owner == tempMaterial.get()) continue;
        stored.SetLink(stored.GetCount(), part.owner);
        stored.SetVector(stored.GetCount(), {part.origin.x, part.origin.y, 0});
    }
    if (stored.GetCount() > 0)
        layout->SetContainer(boxLayoutEntry::canvasParts, stored);
    else
        layout->RemoveData(boxLayoutEntry::canvasParts);
}

void NodeGraphArea::storeLayout(GuiBox& box) {
    box.origin = findOrigin(box.getObject()); // a shader may have got another owner
    const GuiBox* group = findBoxById(box.groupId);
    box.writeLayout(view, !shownNode || box.getObject() == shownNode,
                    group ? group->number : getStoredBoxId(box.group.ForceGetLink()));
}

void NodeGraphArea::moveTogether(const std::vector<GuiBox*>& list, const BLPoint& way) {
    std::unordered_set<const BaseList2D*> owners;
    for (GuiBox* box : list) {
        box->setPosition(box->x + way.x, box->y + way.y);
        owners.insert(getShaderOwner(box->getObject()));
    }
    for (Part& part : parts)
        if (owners.contains(part.owner)) part.origin = {part.origin.x + way.x, part.origin.y + way.y};
}

// ---- New boxes

void NodeGraphArea::addGraph(BaseList2D* material, const BLPoint& place) {
    if (GuiBox* present = findBox(material)) return selectOnly(present);
    const UndoStep step(document);
    BoxSet before;
    for (const auto& box : boxes) before.insert(box.get());
    otherMaterials.push_back(material);
    buildGraph();
    GuiBox* root = findBox(material);
    if (!root) return;
    std::vector<GuiBox*> own;
    for (const auto& box : boxes)
        if (!before.contains(box.get())) own.push_back(box.get());
    moveTogether(own, {place.x - root->x, place.y - root->y});
    moveTogether(own, findRoom(own));
    selectOnly(root);
    writeBoxValuesToC4D();
    Redraw();
}

// What has a layout keeps it, but for a material that comes to others: it is moved as a whole. All else is arranged
// beside what it feeds.
void NodeGraphArea::placeNewBoxes(const std::vector<GuiBox*>& added) {
    const GuiBox* root = findBox(shownNode);
    for (GuiBox* box : added) {
        if (!box->noStoredLayout) {
            placePart(*box, added);
            continue;
        }
        std::vector<GuiBox*> fed;
        collectWireTargets(*box, fed, false);
        std::erase_if(fed, [](const GuiBox* target) { return target->noStoredLayout; });
        const GuiBox* above = findBox(getShaderOwner(box->getObject()));
        if (!above || above == box) above = root;
        if (!fed.empty()) {
            box->setPosition(fed[0]->x - box->w - kGap, fed[0]->y);
        } else if (above && above != box) {
            box->setPosition(above->x, above->y + above->h + kGap);
        } else { // loose nodes that were there first may feed it
            for (const auto& other : boxes)
                if (!other->noStoredLayout) box->x = std::max(box->x, other->x + other->w + kGap);
        }
        const std::vector<GuiBox*> arranged = autoArrange(box, true);
        makeRoom(arranged, !fed.empty());
        for (GuiBox* each : arranged) each->noStoredLayout = false;
    }
}

// It stays where it lies if it hides nothing there and feeds what is to its right.
void NodeGraphArea::placePart(GuiBox& first, const std::vector<GuiBox*>& added) {
    BaseList2D* owner = getShaderOwner(first.getObject());
    if (!owner || owner == shownNode || findPart(parts, owner) != parts.end()) return;
    std::vector<GuiBox*> own, fed;
    BoxSet waiting; // that have not found their place here
    for (GuiBox* box : added) {
        const BaseList2D* each = getShaderOwner(box->getObject());
        if (!box->noStoredLayout && each == owner) own.push_back(box);
        if (each != shownNode && findPart(parts, each) == parts.end()) waiting.insert(box);
    }
    parts.push_back({owner});
    collectWireTargets(first, fed, false);
    std::erase_if(fed, [&](const GuiBox* target) { return getShaderOwner(target->getObject()) == owner; });
    if (!fed.empty() && first.x + first.w > fed[0]->x)
        moveTogether(own, {fed[0]->x - kGap - first.w - first.x, fed[0]->y - first.y});
    moveTogether(own, findRoom(own, !fed.empty(), waiting));
}
