// The menu bar of the node editor and the tools above its canvas.
#include "catalogues/nodeCatalog.h"
#include "core/messages.h"
#include "core/nodes/undo.h"
#include "core/objects/document.h"
#include "core/pluginPrefs.h"
#include "gui/dialogGadget.h"
#include "gui/helpPage.h"
#include "gui/menuBar.h"
#include "gui/nodeChoice.h"
#include "materials/matManager.h"
#include "materials/toHost/matConverter.h"
#include "nodeEditor/canvas/nodeGraphArea.h"
#include "nodeEditor/menus/insertNode.h"
#include "nodeEditor/nodeEditorDialog.h"

namespace {

// clang-format off
enum Command : Int32 {
    help = 10190,
    createFromEngine = 10236, updateFromEngine, // without an entry, for scripts
    autoLoadMaterials = 10238, updatePreviewsOnDrag, editControls, openSettings, newStyle, snapToGrid, snapToNodes,
    showMaterial, showObject,
    showRenderAovs = 10248, selectSubNodes, arrangeSelected,
    childSelection = 10252, minimize, frameAll, frameSelected, zoomHalf, zoomFull, zoomOneAndHalf, zoomDouble,
    searchText = 10501,
    controls = 10629,
    gridButton = 10639, nodesButton,
    firstNode = 20000, // the first entry of the catalogue
};

using enum MenuLine::Kind;

constexpr MenuLine kEdit[] = {
    {0, title, "Edit"},
        {1, showMaterial, "Get C4D Material"},
        {1, autoLoadMaterials, "Auto Load Materials"},
        {1, updatePreviewsOnDrag, "Update Previews on drag"},
        {1, editControls, "Edit Controls"},
        {1, openSettings, "Settings"},
        {1, title, "Snap"},
            {2, snapToGrid, "Snap to grid"},
            {2, snapToNodes, "Snap to nodes"},
        {1, newStyle, "New style"},
};
constexpr MenuLine kView[] = {
    {0, title, "View"},
        {1, selectSubNodes, "Select Sub Nodes"},
        {1, arrangeSelected, "Auto Arrange Selected"},
        {1, childSelection, "Child Selection"},
        {1, minimize, "Minimize Node"},
        {1, frameAll, "Frame All"},
        {1, frameSelected, "Frame Selected"},
        {1, title, "Zoom"},
            {2, zoomHalf, "0.5"},
            {2, zoomFull, "1.0"},
            {2, zoomOneAndHalf, "1.5"},
            {2, zoomDouble, "2.0"},
    {0, title, "Help"},
        {1, help, "Node editor"},
};
constexpr struct {
    Int32 command;
    const char *text, *icon;
} kTools[] = {
    {gridButton, "Snap to grid", "snap1"},
    {nodesButton, "Snap to nodes", "snap2"},
};
// clang-format on

// One menu for each section of the catalogue, and in it one for each node with variants.
void addCreateMenu(GeDialog& window) {
    const std::vector<NodeCatalogEntry>& catalog = *nodeCatalog;
    Bool isOpen = false, inVariants = false;
    window.BeginSubMenu("Create");
    for (std::size_t i = 0; i < catalog.size(); ++i) {
        if (inVariants && catalog[i].parentIndex == 0) {
            window.EndSubMenu();
            inVariants = false;
        }
        if (isEmptyGroup(catalog, i)) continue;
        if (catalog[i].hasVariants) {
            window.BeginSubMenu(catalog[i].name);
            inVariants = true;
            continue;
        }
        if (catalog[i].pluginId) {
            window.AddMenuEntry(firstNode + Int32(i), catalog[i].name);
            continue;
        }
        if (std::exchange(isOpen, true)) window.EndSubMenu();
        window.BeginSubMenu(catalog[i].name);
    }
    if (inVariants) window.EndSubMenu();
    if (isOpen) window.EndSubMenu();
    window.EndSubMenu();
}

// Null: not an option.
Bool* findOption(Int32 command, NodeGraphArea& canvas) {
    switch (command) {
    case autoLoadMaterials:
        return &pluginPrefs->autoLoadMaterials;
    case updatePreviewsOnDrag:
        return &pluginPrefs->updatePreviewsOnDrag;
    case editControls:
        return &pluginPrefs->editControls;
    case snapToGrid:
    case gridButton:
        return &canvas.snapToGridOn;
    case snapToNodes:
    case nodesButton:
        return &canvas.snapToNodesOn;
    case childSelection:
        return &canvas.childSelectionOn;
    default:
        return nullptr;
    }
}

void minimizeSelected(NodeGraphArea& canvas) {
    const UndoStep step(canvas.getOpenDocument());
    for (GuiBox* box : canvas.collectSelectedBoxes()) box->setMode(GuiBox::titleOnly);
    canvas.writeBoxValuesToC4D();
}

// Each selected box with all that feeds it.
void selectTrees(NodeGraphArea& canvas) {
    const std::vector<GuiBox*> selected = canvas.collectSelectedBoxes();
    canvas.selectAllBoxes(false);
    for (GuiBox* box : selected) canvas.selectHierarchy(box);
    canvas.showSelected();
}

} // namespace

void NodeEditorDialog::buildMenus() {
    ClearMenu();
    addMenus(*this, kEdit);
    addCreateMenu(*this);
    addMenus(*this, kView);
    FinishMenu();
}

void NodeEditorDialog::buildControlsPanel() {
    constexpr Int32 kColumns = 24, kIcon = 24, kButton = 27, kSearchGroup = 22, kSearchLabel = 80, kSearchWidth = 160;
    GroupBegin(controls, layoutFlag::alignLeft | layoutFlag::fitHeight, kColumns, 0, "Controls");
    GroupSpace(4, 2);
    for (const auto& tool : kTools) {
        addDialogBitmapButton(this, tool.command, tool.text, tool.text, getToolIcon(String(tool.icon) + "-off"),
                              getToolIcon(String(tool.icon) + "-on"), kIcon, kButton);
        HideElement(tool.command, !(pluginPrefs->toolbarButtons >> (&tool - kTools) & 1)); // as the viewer's first ones
    }
    GroupBegin(kSearchGroup, layoutFlag::fitWidth, 2, 0, "Controls");
    AddStaticText(0, layoutFlag::fitWidth, kSearchLabel, 0, "Search");
    AddEditText(searchText, layoutFlag::fitWidth, kSearchWidth);
    GroupEnd();
    AddSeparator(0, true);
    AddButton(showMaterial, 0, 0, 0, "Get Active material");
    AddButton(showObject, 0, 0, 0, "Get Active tag/object");
    AddButton(showRenderAovs, 0, 0, 0, "Render AOVs");
    GroupEnd();
}

void NodeEditorDialog::updateMenuChecks() {
    for (const Int32 command :
         {autoLoadMaterials, updatePreviewsOnDrag, editControls, snapToGrid, snapToNodes, childSelection})
        SetMenuEntryState(command, true, *findOption(command, *canvas));
    SetMenuEntryState(newStyle, true, pluginPrefs->nodeEditorNewStyle != 0);
    for (const auto& tool : kTools) setBitmapButtonToggle(this, tool.command, *findOption(tool.command, *canvas));
}

Bool NodeEditorDialog::Command(Int32 id, const BaseContainer&) {
    enum SettingsPage : Int32 { settingsPage = 13022, nodesPage = 13012 };
    BaseDocument* document = GetActiveDocument();
    if (Bool* option = findOption(id, *canvas)) {
        *option = !*option;
        writePluginPrefs(*pluginPrefs);
        updateMenuChecks();
        updateControls();
    }
    switch (id) {
    case help:
        askForHelp("NODEEDITOR.html");
        break;
    case createFromEngine:
        if (const GuiBox* box = canvas->firstSelectedBox(); box && box->getMaterial())
            MatConverter().createMaterialFromNode(matMngr->getApiMat(box->getMaterial()));
        EventAdd();
        break;
    case updateFromEngine:
        canvas->updateC4Dmaterial();
        break;
    case openSettings:
        SpecialEventAdd(privateMessage::openSettings, settingsPage, nodesPage);
        break;
    case newStyle:
        pluginPrefs->nodeEditorNewStyle = !pluginPrefs->nodeEditorNewStyle;
        writePluginPrefs(*pluginPrefs);
        updateMenuChecks();
        canvas->applyPrefs();
        break;
    case showMaterial:
        if (BaseMaterial* active = document ? document->GetActiveMaterial() : nullptr) showObjectGraph(active, true);
        break;
    case showObject:
        if (BaseObject* active = document ? document->GetActiveObject() : nullptr) showObjectGraph(active, true);
        break;
    case showRenderAovs:
        if (BaseVideoPost* render = needRenderVideoPost(document)) showObjectGraph(render, true);
        break;
    case selectSubNodes:
        selectTrees(*canvas);
        break;
    case arrangeSelected: {
        const UndoStep step(canvas->getOpenDocument());
        canvas->autoArrange(canvas->firstSelectedBox());
        canvas->writeBoxValuesToC4D();
        break;
    }
    case minimize:
        minimizeSelected(*canvas);
        break;
    case frameAll:
    case frameSelected:
        canvas->frameBoxes(id == frameSelected);
        break;
    case zoomHalf:
    case zoomFull:
    case zoomOneAndHalf:
    case zoomDouble:
        canvas->setZoom(0.5 * (id - zoomHalf + 1));
        break;
    case searchText: {
        String text;
        GetString(searchText, text);
        canvas->toolStrip.setSearchText(text);
        break;
    }
    default: {
        const std::vector<NodeCatalogEntry>& catalog = *nodeCatalog;
        if (id < firstNode || id >= firstNode + Int32(catalog.size()) || !canvas->getOpenDocument()) break;
        insertFromMenu(*canvas, catalog[std::size_t(id - firstNode)]);
        Activate(canvas->GetId()); // the next key is for the new node
    }
    }
    canvas->Redraw();
    return true;
}
