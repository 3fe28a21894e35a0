#include "nodeEditor/nodeEditorDialog.h"

#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/linkTo.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "gui/canvas/animManager.h"
#include "gui/nodeChoice.h"
#include "materials/matManager.h"
#include "nodeEditor/host/iconPreviewThread.h"
#include "nodeEditor/menus/insertNode.h"
#include "nodeEditor/menus/materialGraph.h"
#include "nodeEditor/menus/nodeSearch.h"

#include <algorithm>

std::shared_ptr<NodeEditorDialog> g_nodeEditorDialog;

namespace {

constexpr Int32 kViews = 10630, kCanvas = 10631, kAttributes = 1151;
constexpr Int32 kRestingTimer = 50; // ms

// The node whose graph stands for what the user has picked; null: it has none.
BaseList2D* findGraphNode(BaseList2D* node) {
    if (!node || !node->IsInstanceOf(baseType::object))
        return canOwnShaders(node) ||
                       (node && (node->IsInstanceOf(baseType::shader) || isLumoraMaterialType(node->GetType())))
                   ? node
                   : nullptr;
    auto* object = static_cast<BaseObject*>(node);
    const Int32 ofLight[] = {pluginId::LumoraLightTag, pluginId::LumoraDayLightTag},
                ofSky[] = {pluginId::LumoraEnvironmentTag};
    const auto find = [&](std::span<const Int32> types) -> BaseList2D* {
        for (const Int32 type : types)
            if (BaseTag* tag = object->GetTag(type)) return tag;
        return nullptr;
    };
    BaseList2D* tag = nullptr;
    if (object->GetType() == objectType::light) tag = find(ofLight);
    if (object->GetType() == objectType::sky) tag = find(ofSky);
    if (!tag) tag = object->GetTag(pluginId::LumoraObjectTag);
    return tag ? tag : node;
}

} // namespace

NodeEditorDialog::NodeEditorDialog() : canvas(std::make_unique<NodeGraphArea>()) {}

NodeEditorDialog::~NodeEditorDialog() {
    if (animManagerRef->owner == this) animManagerRef->owner = nullptr;
}

// ---- Layout

Bool NodeEditorDialog::CreateLayout() {
    constexpr Int32 kCanvasShare = 70, kWidth = 600, kHeight = 400, kAttributeWidth = 260;
    if (!GeDialog::CreateLayout()) return false;
    SetTitle("Lumora Node Editor");
    buildMenus();
    buildControlsPanel();
    GroupBegin(kViews, layoutFlag::fillBoth, 2, 1, "Node View");
    AddUserArea(kCanvas, layoutFlag::fillBoth, kWidth, kHeight);
    AttachUserArea(*canvas, kCanvas, areaFlag::areaCanvas);
    BaseContainer settings;
    settings.SetBool(descriptionGuiSetting::DESCRIPTION_ALLOWFOLDING, true);
    settings.SetBool(descriptionGuiSetting::DESCRIPTION_OBJECTSNOTINDOC, false);
    attributePanel = static_cast<DescriptionGui*>(AddCustomGui(kAttributes, customGui::CUSTOMGUI_DESCRIPTION, "Ctrls",
                                                               layoutFlag::fillBoth, kAttributeWidth, 0, settings));
    GroupEnd();
    BaseContainer weights;
    weights.SetInt32(2000, 2);
    weights.SetInt32(2001, kCanvasShare);
    weights.SetInt32(2002, 100 - kCanvasShare);
    GroupWeightsLoad(kViews, weights);
    animManagerRef->owner = this;
    updateMenuChecks();
    SetTimer(kRestingTimer);
    if (!followActiveDocument()) updateControls();
    return true;
}

Bool NodeEditorDialog::AskClose() {
    writeLog(LOG_RENDER, true, "NE AskClose");
    if (programEnding) return false;
    canvas->disableSolo();
    SpecialEventAdd(privateMessage::nodeEditorClosed);
    writeLog(LOG_RENDER, false, " OK\n");
    return false;
}

void NodeEditorDialog::DestroyWindow() {
    closeNodeSearch();
    closeMaterialGraph();
    canvas->writeBoxValuesToC4D();
    attributePanel = nullptr;
}

// ---- Called by others

void NodeEditorDialog::showObjectGraph(BaseList2D* node, Bool reset, Bool arrange) {
    BaseList2D* shown = findGraphNode(node);
    if (node && !shown) return;
    canvas->showGraph(shown, reset);
    if (arrange) canvas->autoArrange(canvas->findBox(shown));
    updateControls();
    canvas->Redraw();
}

// The nodes of the selected boxes, else the one whose graph is shown.
std::vector<LinkTo<BaseList2D>> NodeEditorDialog::findEditedNodes() const {
    const std::vector<BaseList2D*> selected = canvas->getSelectedObjects();
    BaseList2D* shown = canvas->getShownNode();
    if (selected.empty() && canvas->findBox(shown)) return {shown};
    return {selected.begin(), selected.end()};
}

void NodeEditorDialog::updateControls() {
    if (!attributePanel) return;
    editedNodes = findEditedNodes();
    AtomArray nodes;
    if (!pluginPrefs->editControls) return attributePanel->ShowNone();
    for (const auto& node : editedNodes) nodes.Append(node);
    if (nodes.GetCount() > 0)
        attributePanel->ShowNodes(nodes);
    else
        attributePanel->ShowNone();
}

void NodeEditorDialog::checkConnections() {
    if (!canvas->syncBoxesWithHost()) return;
    if (findEditedNodes() != editedNodes) updateControls(); // undo took one, or brought it back
    canvas->Redraw();
}

void NodeEditorDialog::applySettings() {
    updateMenuChecks();
    canvas->applyPrefs();
    canvas->Redraw();
}

void NodeEditorDialog::disableSolo() {
    canvas->disableSolo();
}

void NodeEditorDialog::suspend() {
    suspended = true;
}

void NodeEditorDialog::resume() {
    suspended = false;
}

// ---- Node search

// Beside the pointer, with the nodes that the wire can take.
void NodeEditorDialog::openNodeSearch() {
    constexpr Int32 kDistance = 64, kWidth = 320;
    if (!nodeSearch) nodeSearch = std::make_unique<NodeSearchDialog>();
    GuiBox* target = canvas->findBoxById(canvas->insertPopup.toBoxId);
    const BoxPin* row = target ? target->rowAt(canvas->insertPopup.toPin) : nullptr;
    nodeSearch->categories = row ? row->typeMask : kAnyCategory;
    Int32 x = Int32(canvas->pointerPos.x), y = Int32(canvas->pointerPos.y);
    canvas->LocalToScreen(x, y);
    nodeSearch->Open(dialogType::DLG_TYPE_ASYNC_POPUP_RESIZEABLE, kWindowPlugin, x + kDistance,
                     std::max(0, y - kDistance), kWidth, 0, nodeSearchWindow);
}

void NodeEditorDialog::closeNodeSearch() {
    canvas->closeInsertPopup();
    if (nodeSearch && nodeSearch->IsOpen()) nodeSearch->Close();
}

// ---- Messages

// The box may have gone since the message was posted.
static void toggleNode(NodeGraphArea& canvas, UInt64 address) {
    const auto found = std::ranges::find_if(
        canvas.boxes, [&](const auto& box) { return UInt64(reinterpret_cast<std::uintptr_t>(box.get())) == address; });
    BaseList2D* node = found != canvas.boxes.end() ? (*found)->getObject() : nullptr;
    if (!node) return;
    const UndoStep step(node->GetDocument());
    recordChange(node);
    node->SetParameter(nodeEntry::nodeDisabled, !(*found)->nodeDisabled);
    node->Message(nodeMessage::changed);
    EventAdd();
}

// The canvas shows the document in which the user works. True: it is another one now.
Bool NodeEditorDialog::followActiveDocument() {
    BaseDocument* document = GetActiveDocument();
    if (!document || document == canvas->getOpenDocument()) return false;
    if (canvas->returnToDocument(*document))
        updateControls();
    else
        showObjectGraph(findGraphNode(document->GetActiveMaterial()), true);
    return true;
}

void NodeEditorDialog::followActiveMaterial() {
    if (followActiveDocument()) return;
    const BaseDocument* document = GetActiveDocument();
    BaseMaterial* material = document ? document->GetActiveMaterial() : nullptr;
    if (material && pluginPrefs->autoLoadMaterials && material != canvas->getShownNode())
        showObjectGraph(material, false);
}

Bool NodeEditorDialog::CoreMessage(Int32 id, const BaseContainer& message) {
    if (suspended) return false;
    const UInt64 value = GetCoreValue(message, 1);
    // An address that no box knows leads to nothing.
    const auto boxOfNode = [&] { return canvas->findBox(reinterpret_cast<const BaseList2D*>(std::uintptr_t(value))); };
    const std::vector<NodeCatalogEntry>& catalog = *nodeCatalog;
    switch (id) {
    case coreMessage::activeMaterial:
        followActiveMaterial();
        break;
    case coreMessage::EVMSG_CHANGE:
        followActiveDocument();
        checkConnections();
        break;
    case privateMessage::redrawCanvas:
        value ? applySettings() : canvas->Redraw(); // the options have changed
        break;
    case privateMessage::canvasMenu:
        showContextMenu(canvas->menuBox);
        break;
    case privateMessage::openNodeSearch:
        openNodeSearch();
        break;
    case privateMessage::nodeSearchDone:
        closeNodeSearch();
        Activate(kCanvas);
        break;
    case privateMessage::nodeSearchLostFocus:
        closeNodeSearch();
        break;
    case privateMessage::insertFoundNode:
        Activate(kCanvas);
        if (value < catalog.size()) insertFoundNode(*canvas, catalog[std::size_t(value)]);
        break;
    case privateMessage::insertDraggedNode:
        Activate(kCanvas);
        if (value < catalog.size()) insertDraggedNode(*canvas, catalog[std::size_t(value)]);
        break;
    case privateMessage::toggleNode:
        toggleNode(*canvas, value);
        break;
    case privateMessage::unselectBoxes:
        canvas->selectOnly(nullptr);
        canvas->Redraw();
        break;
    case privateMessage::arrangeBox:
        canvas->autoArrange(boxOfNode());
        canvas->Redraw();
        break;
    case privateMessage::selectBox:
        canvas->selectOnly(boxOfNode());
        canvas->Redraw();
        break;
    case privateMessage::updateControls:
        updateControls();
        break;
    default:
        break;
    }
    return GeDialog::CoreMessage(id, message);
}

// Materials, tags and objects join the graph. Images become textures.
Int32 NodeEditorDialog::receiveDrag(const BaseContainer& message, BaseContainer& result) {
    Int32 type = 0, x = 0, y = 0;
    void* object = nullptr;
    if (message.GetBool(dragEntry::cancelled) || message.GetBool(dragEntry::lost) ||
        !GetDragObject(message, type, object) || !object || !canvas->getOpenDocument() ||
        !GetDropPosition(message, kCanvas, x, y) || x > canvas->GetWidth())
        return GeDialog::Message(message, result);
    if (type != dragType::dragNodes && type != dragType::dragImage && type != dragType::dragAssets) return false;
    if (!message.GetBool(dragEntry::dropped)) return SetDragDestination(pointer::pointerPin);

    const BLPoint place = canvas->view.toCanvas({Float(x), Float(y)});
    std::vector<Filename> files;
    if (type == dragType::dragImage) files.push_back(*static_cast<const Filename*>(object));
    if (type == dragType::dragAssets) {
        const auto& assets = *static_cast<const DraggedAssets*>(object);
        for (Int32 i = 0; i < assets.GetCount(); ++i)
            if (const Filename file = assets.GetAssetFile(i); !file.IsEmpty()) {
                logPrint("asset:" + file.GetString() + "  cnt:" + numberText(assets.GetCount()));
                files.push_back(file);
            }
    }
    if (type == dragType::dragNodes) {
        const auto& nodes = *static_cast<const AtomArray*>(object);
        for (Int32 i = 0; i < nodes.GetCount(); ++i) {
            auto* node = static_cast<BaseList2D*>(nodes.GetIndex(i));
            const Bool isMaterial = node->IsInstanceOf(baseType::material);
            BaseList2D* shown = isMaterial ? node : findGraphNode(node);
            if (shown && shown->GetDocument() == canvas->getOpenDocument() && (isMaterial || !canvas->boxes.empty()))
                canvas->addGraph(shown, place);
            else
                showObjectGraph(node, false);
        }
    }
    insertImages(*canvas, files, place);
    return true;
}

Int32 NodeEditorDialog::Message(const BaseContainer& message, BaseContainer& result) {
    if (message.GetId() == windowMessage::drag && !suspended) return receiveDrag(message, result);
    return GeDialog::Message(message, result);
}

void NodeEditorDialog::Timer(const BaseContainer&) {
    animManagerRef->update();
    if (canvas->view.zoom > previewZoom && !animManagerRef->find(&canvas->view.zoom)) {
        previewZoom = canvas->view.zoom;
        canvas->previewAllBoxes();
    }
    if (!suspended && canvas->iconThread->work()) canvas->Redraw();
}
