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
    for (blHelper* context : {&painter.context, &toolStrip.context})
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
    animManagerRef->clear();
}

// ---- The graph

void NodeGraphArea::showGraph(BaseList2D* node, Bool reset, const LeftGraph* known) {
    BaseDocument* next = node ? node->GetDocument() : nullptr;
    if (!next) next = GetActiveDocument(); // undo may have taken the node away
    if (next != document.get()) {
        leaveDocument();
        for (const LeftGraph& left : leftGraphs) // its loose nodes wait there
            if (left.document.get() == next) tempMaterial = left.tempMaterial;
    }
    if (node)
        logMsg(LOG_NODES, "DisplayGraph:" + node->GetName() + " reset=" + (reset ? "1" : "0") +
                              "  sameMat=" + (node == shownNode.get() ? "1" : "0"));
    if (node != shownNode.get()) reset = true;
    if (reset) {
        iconThread->clearQueue();
        writeBoxValuesToC4D();
        if (node != shownNode.get()) disableSolo();
        resetNodes();
        currentGroup = 0;
    }
    shownNode = node;
    document = next;
    if (reset) {
        otherMaterials = known ? known->otherMaterials : std::vector<LinkTo<BaseList2D>>();
        known ? void(parts = known->parts) : readParts();
    }
    buildGraph();
    if (const GuiBox* root = reset ? findBox(node) : nullptr) {
        isNewGraph = !root->readView(view);
        if (!isNewGraph) uncoverBoxes();
    }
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
    if (document) leftGraphs.push_back({document, shownNode, otherMaterials, parts, tempMaterial, view});
    resetNodes();
    otherMaterials.clear();
    parts.clear();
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
    showGraph(graph.shownNode, true, &graph);
    view = graph.view;
    isNewGraph = false;
    return !boxes.empty();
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
    noteParts();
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
    updateGroups();
    placeNewBoxes(added);
    bindBoxesToMaterials();
    updateGroupPorts();
    if (matMngr->soloMode && !findBox(matMngr->soloLink.ForceGetLink())) disableSolo(); // it has gone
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

// ---- Changes elsewhere

void NodeGraphArea::bindBoxesToMaterials() {
    const auto isOfMaterial = [](const BaseList2D* node) { return !node || node->IsInstanceOf(baseType::material); };
    const Bool isRendered = matMngr->getCount() > 0 && matMngr->document == document && isOfMaterial(shownNode);
    std::unordered_set<const BaseList2D*> translated;
    for (std::size_t i = 0; isRendered && i < matMngr->records.size(); ++i) {
        const auto& record = matMngr->records[i];
        if (record->apiMat) translated.insert(record->baseLink.ForceGetLink());
        for (const NodeCacheEntry& entry : record->nodes)
            if (entry.item) translated.insert(entry.shader.get());
    }
    for (const auto& box : boxes) {
        const Bool isShader = !box->ownsShaders, isMaterial = box->getMaterial() != nullptr;
        const Bool standsForOthers = box->isGroup() || box->hostPluginId == pluginId::RefShader; // their nodes are used
        const Bool hasNode =
            !isRendered || standsForOthers || (!isShader && !isMaterial) ||
            !isOfMaterial(getShaderOwner(box->getObject())) || // no record has those of tags and objects
            translated.contains(box->getObject());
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
            animManagerRef->removeOwner(box.get());
            box->origin = findOrigin(node);
            box->readLayout(); // undo may have moved it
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
    writeLog(LOG_NODES, true, "writeBoxValuesToC4D");
    updateGroupPorts();
    for (const auto& box : boxes) {
        if (box->isGroup() && undoOpen) followMembers(*box);
        const Bool isSliding = animManagerRef->find(&box->x); // to a place that is stored already
        if (!isSliding) storeLayout(*box);
        if (box->isGroup()) storeGroup(*box);
    }
    noteParts(); // materials that were pasted or made here stay where they are
    storeParts();
    writeLog(LOG_NODES, false, " [OK]\n");
}

void NodeGraphArea::assignToPreview(GuiBox* box) {
    if (!box) return;
    writeLog(LOG_NODES, true, "NG::assignToPreview box:" + box->title + (box->previewShown ? "\n" : " [CANCEL]\n"));
    if (!box->previewShown) return;
    box->previewDirty = false;
    iconThread->addToPQ(*box);
}

void NodeGraphArea::previewAllBoxes() {
    for (const auto& box : boxes) assignToPreview(box.get());
}
