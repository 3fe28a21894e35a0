// Keeps the canvas in step with the document: which nodes have a box, what these show, and where they lie.
#include "catalogues/pluginIds.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "gui/canvas/animManager.h"
#include "materials/matManager.h"
#include "nodeEditor/host/iconPreviewThread.h"
#include "nodeEditor/host/rowLink.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

NodeGraphArea::NodeGraphArea() : iconThread(std::make_unique<IconPreviewThread>(*this)) {
    const String font = GeGetPluginPath().GetString() + "/res/NotoSans-Regular.ttf";
    for (blHelper* context : {&mainContext, &toolStrip.context})
        if (context->face.create_from_file(font.ToUtf8().c_str()) != BL_SUCCESS)
            logPrint("Failed to load a font-face:" + font);
}

NodeGraphArea::~NodeGraphArea() {
    disableSolo();
    writeBoxValuesToC4D();
    removeTempMaterial();
    for (const LeftGraph& left : leftGraphs) {
        tempMaterial = left.tempMaterial;
        removeTempMaterial();
    }
    if (animManagerRef) animManagerRef->clear();
}

// ---- The graph

void NodeGraphArea::showGraph(BaseList2D* node, Bool reset, const std::vector<LinkTo<BaseList2D>>& others) {
    BaseDocument* next = node ? node->GetDocument() : nullptr;
    if (!next) next = GetActiveDocument(); // undo may have taken the node away
    if (next != document.get()) {
        leaveDocument();
        for (const LeftGraph& left : leftGraphs) // its loose nodes wait there
            if (left.document.get() == next) tempMaterial = left.tempMaterial;
    }
    if (node) logMsg(LOG_NODES, "DisplayGraph:" + node->GetName() + (reset ? " reset" : ""));
    if (node != shownNode.get()) reset = true;
    if (reset) {
        iconThread->clearQueue();
        writeBoxValuesToC4D();
        if (node != shownNode.get()) disableSolo();
        resetNodes();
        otherMaterials = others;
        currentGroup = 0;
    }
    shownNode = node;
    document = next;
    buildGraph();
    if (const GuiBox* root = reset ? findBox(node) : nullptr) isNewGraph = !root->readView(view);
    if (getPrmBool(node, nodeEntry::arrangeOnce, false)) { // made from another kind of material
        autoArrange(findBox(node));
        node->GetDataInstance()->SetInt32(nodeEntry::arrangeOnce, 0);
    }
    if (!isNewGraph) writeBoxValuesToC4D(); // undo of the first edit comes back to this
    Redraw();
}

void NodeGraphArea::leaveDocument() {
    disableSolo();
    writeBoxValuesToC4D();
    noteOtherMaterials();
    std::erase_if(leftGraphs, [&](const LeftGraph& each) { return !each.document || each.document == document; });
    if (document) leftGraphs.push_back({document, shownNode, otherMaterials, tempMaterial, view});
    resetNodes();
    document = nullptr;
    shownNode = nullptr;
    tempMaterial = nullptr;
}

Bool NodeGraphArea::returnToDocument(BaseDocument& left) {
    leaveDocument();
    const auto known = std::ranges::find(leftGraphs, &left, [](const LeftGraph& each) { return each.document.get(); });
    if (known == leftGraphs.end()) return purgeTempMaterials(&left), false;
    const LeftGraph graph = *known;
    document = graph.document;
    tempMaterial = graph.tempMaterial;
    showGraph(graph.shownNode, true, graph.otherMaterials);
    view = graph.view;
    isNewGraph = false;
    return !boxes.empty();
}

void NodeGraphArea::addGraph(BaseList2D* material, const BLPoint& place) {
    if (GuiBox* present = findBox(material)) return selectOnly(present);
    const UndoStep step(document);
    std::unordered_set<const GuiBox*> before, own;
    for (const auto& box : boxes) before.insert(box.get());
    GuiBox* root = createGuiBox(material, material->GetType(), place);
    if (!root) return;
    buildGraph();
    for (const auto& box : boxes)
        if (!before.contains(box.get())) own.insert(box.get());
    if (root->noStoredLayout) autoArrange(root);
    const BLPoint from{root->x, root->y};
    root->setPosition(place.x, place.y);
    moveClear(*root, own);
    for (const auto& box : boxes)
        if (own.contains(box.get()) && box.get() != root)
            box->setPosition(box->x + root->x - from.x, box->y + root->y - from.y);
    selectOnly(root);
    writeBoxValuesToC4D();
    Redraw();
}

void NodeGraphArea::noteOtherMaterials() {
    for (BaseList2D* owner : getMaterials())
        if (owner != shownNode.get() && owner->IsInstanceOf(baseType::material) &&
            std::ranges::find(otherMaterials, owner, &LinkTo<BaseList2D>::get) == otherMaterials.end())
            otherMaterials.push_back(owner);
}

std::vector<BaseList2D*> NodeGraphArea::getRoots() const {
    std::vector<BaseList2D*> roots = {shownNode};
    roots.insert(roots.end(), otherMaterials.begin(), otherMaterials.end());
    std::erase_if(roots, [&](const BaseList2D* root) { return !root || root->GetDocument() != document.get(); });
    return roots;
}

// Boxes for all that feeds the node, and for the shaders that it owns but does not use. Other materials that got a box
// keep it.
void NodeGraphArea::buildGraph() {
    ++passCounter;
    std::vector<GuiBox*> added;
    std::vector<BaseList2D*> owned;
    BoxesOfNodes known;
    for (const auto& box : boxes)
        if (const BaseList2D* node = box->getObject()) known.emplace(node, box.get());
    noteOtherMaterials();
    for (std::size_t done = 0; done < getRoots().size(); ++done) { // a mix leads to further materials
        BaseList2D* root = getRoots()[done];
        addTree(root, known, added);
        collectShaderTree(owned, root, true);
        noteOtherMaterials();
    }
    collectShaderTree(owned, tempMaterial.get(), true);
    for (BaseList2D* shader : owned) addTree(shader, known, added);

    for (Int32 i = Int32(boxes.size()) - 1; i >= 0; --i)
        if (GuiBox* box = boxes[std::size_t(i)].get(); box->passStamp != passCounter) removeBox(box);
    checkConnections();
    placeNewBoxes(added);
    separateMaterials(added);
    bindBoxesToMaterials();
    findMembers(added);
    updateGroupOutputs();
    updateGroupVisibility();
    if (matMngr && matMngr->soloMode && !findBox(matMngr->soloLink.ForceGetLink())) disableSolo(); // it has gone
}

void NodeGraphArea::addTree(BaseList2D* node, BoxesOfNodes& known, std::vector<GuiBox*>& added, Int32 depth) {
    if (!node || depth > kDeepestShader) return; // what a longer row leaves out comes with the shaders of its owner
    GuiBox*& box = known[node];
    if (box && box->passStamp == passCounter) return;
    if (!box) {
        box = createGuiBox(node, node->GetType(), {0, 0});
        if (!box) return;
        added.push_back(box);
    }
    box->passStamp = passCounter;
    for (Int32 i = 0; i < Int32(box->rows.size()); ++i)
        if (box->rows[std::size_t(i)].kind == BoxPin::input) addTree(getLinkedNode(*box, i), known, added, depth + 1);
}

// A new graph is arranged as a whole; into an old one, boxes come beside what they feed.
void NodeGraphArea::placeNewBoxes(const std::vector<GuiBox*>& added) {
    constexpr Float kGap = 40;
    std::vector<GuiBox*> loose;
    GuiBox* root = findBox(shownNode);
    std::unordered_set<const GuiBox*> arranged;
    if (root && root->noStoredLayout) {
        for (const auto& box : boxes) // loose nodes that were there first
            if (box->visible && !box->noStoredLayout) root->x = std::max(root->x, box->x + box->w + kGap);
        arranged = autoArrange(root);
    }
    for (GuiBox* box : added) {
        if (!box->noStoredLayout || arranged.contains(box)) continue;
        std::vector<GuiBox*> fed;
        collectWireTargets(*box, fed, false);
        if (fed.empty()) {
            loose.push_back(box);
            continue;
        }
        box->setPosition(fed[0]->x - box->w - kGap, fed[0]->y);
        moveClear(*box);
        box->noStoredLayout = false;
    }
    Float bottom = root ? root->y + root->h : 0;
    for (const auto& box : boxes)
        if (!box->noStoredLayout || box.get() == root) bottom = std::max(bottom, box->y + box->h);
    const std::size_t inRow = std::size_t(std::ceil(std::sqrt(loose.size())));
    Float left = root ? root->x : 0, top = bottom + kGap;
    for (std::size_t i = 0; i < loose.size(); ++i) {
        if (i % inRow == 0) left = root ? root->x : 0, top = bottom + kGap;
        loose[i]->setPosition(left, top);
        left += loose[i]->w + kGap;
        bottom = std::max(bottom, top + loose[i]->h);
    }
    for (GuiBox* box : added) {
        box->noStoredLayout = false;
        if (root && tempMaterial && getShaderOwner(box->getObject()) == tempMaterial.get()) moveClear(*box);
    }
}

// Each material has its layout from the canvas where it was shown alone, a copy that of its original. Where boxes would
// lie on each other, the whole material goes below the others.
void NodeGraphArea::separateMaterials(const std::vector<GuiBox*>& added) {
    constexpr Float kGap = 40;
    for (const GuiBox* root : added) {
        if (!root->getMaterial() || root->getObject() == shownNode.get()) continue;
        std::vector<GuiBox*> own, others;
        for (const auto& box : boxes)
            (getShaderOwner(box->getObject()) == root->getObject() ? own : others).push_back(box.get());
        const Bool isCovered = std::ranges::any_of(own, [&](const GuiBox* box) {
            return std::ranges::any_of(others,
                                       [&](const GuiBox* other) { return box->x == other->x && box->y == other->y; });
        });
        if (!isCovered) continue;
        const Float top = std::ranges::min(own, {}, &GuiBox::y)->y;
        Float bottom = top;
        for (const GuiBox* other : others) bottom = std::max(bottom, other->y + other->h);
        for (GuiBox* box : own) box->y += bottom + kGap - top;
    }
}

// ---- Changes elsewhere

void NodeGraphArea::bindBoxesToMaterials() {
    if (!matMngr || matMngr->getCount() == 0) return; // nothing was translated yet
    std::unordered_set<const BaseList2D*> translated;
    for (const auto& record : matMngr->records) {
        if (record->apiMat) translated.insert(record->baseLink.ForceGetLink());
        for (const NodeCacheEntry& entry : record->nodes)
            if (entry.item) translated.insert(entry.shader.get());
    }
    for (const auto& box : boxes) {
        const Bool isShader = !box->ownsShaders, isMaterial = box->getMaterial() != nullptr;
        const Bool hasNode = (!isShader && !isMaterial) || translated.contains(box->getObject());
        if (hasNode && !box->hasEngineNode) assignToPreview(box.get());
        box->hasEngineNode = hasNode;
    }
}

void NodeGraphArea::readNode(GuiBox& box) {
    const BaseList2D* node = box.getObject();
    box.lastDirty = node->GetDirty(dirty::dirtyData);
    box.title = node->GetName();
    updateRows(box);
    box.readRowValues();
    box.readShaderMode();
    box.readCommentData();
}

Bool NodeGraphArea::syncBoxesWithHost() {
    const std::vector<BaseList2D*> roots = getRoots();
    Bool changed = std::ranges::any_of(roots, [&](const BaseList2D* root) { return !findBox(root); });
    std::vector<GuiBox*> fed;
    for (const auto& box : boxes) {
        BaseList2D* node = box->getObject();
        const Int32 dirtyCount = node ? node->GetDirty(dirty::dirtyData) : -1;
        if (node && node->GetDocument() == document.get() && dirtyCount == box->lastDirty &&
            node->GetName() == box->title)
            continue;
        changed = true;
        if (!node) continue;
        const Float needed = box->measureNames(getFontFace());
        readNode(*box);
        if (gestureMode == noGesture) {
            if (animManagerRef) animManagerRef->removeOwner(box.get());
            const Int32 ownId = box->boxId;
            box->readLayout(); // undo may have moved it
            box->boxId = ownId;
            if (box->w == box->startWidth && box->measureNames(getFontFace()) > needed) widenForNames(*box);
        }
        fed.push_back(box.get());
        collectWireTargets(*box, fed, true);
    }
    if (!changed) return false;
    buildGraph();
    for (GuiBox* box : fed)
        if (std::ranges::find(boxes, box, &std::unique_ptr<GuiBox>::get) != boxes.end()) assignToPreview(box);
    if (gestureMode == noGesture) writeBoxValuesToC4D(); // else the next step would record what is no edit
    return true;
}

void NodeGraphArea::writeBoxValuesToC4D() {
    for (const auto& box : boxes) {
        if (box->isGroup()) storeGroup(*box);
        const Bool isSliding = animManagerRef && animManagerRef->find(&box->x); // to a place that is stored already
        if (!isSliding) box->writeLayout(view);
    }
}

void NodeGraphArea::assignToPreview(GuiBox* box) {
    if (!box || !box->previewShown) return;
    box->previewDirty = false;
    iconThread->addToPQ(*box);
}

void NodeGraphArea::previewAllBoxes() {
    for (const auto& box : boxes) assignToPreview(box.get());
}
