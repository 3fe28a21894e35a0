#include "tools/textureWindow.h"

#include "catalogues/choices.h"
#include "core/dialogs.h"
#include "core/liveRender.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "gui/dialogGadget.h"
#include "materials/materialMaintenance.h"

#include <algorithm>

namespace {

enum Column : Int32 {
    statusColumn = fourCC("chck"),
    nameColumn = fourCC("tree"),
    iconColumn = fourCC("icon"),
    pathColumn = fourCC("path"),
    sizeColumn = fourCC("size"),
    importColumn = fourCC("impt"),
    memoryColumn = fourCC("vram"),
    realColumn = fourCC("real"),
    newColumn = fourCC("newp"),
    usageColumn = fourCC("usag"),
    materialColumn = fourCC("mats"),
};
constexpr Int32 kDrawn = treeColumn::treeColumnDrawn;

// They last until the host ends.
struct {
    Bool inAttributeManager = false, showProperties = true, autoUpdate = false;
} options;

const TextureRow& textureOf(const ListTree::Row& row) {
    return static_cast<const TextureRow&>(row);
}

AutoFree<BaseBitmap> loadIcon(const char* name) {
    return AutoFree<BaseBitmap>(LoadIcon(name));
}

} // namespace

// ---- The tree

TextureTree::TextureTree(std::vector<Column> columns)
    : ListTree(std::move(columns)), okIcon(loadIcon("ok.png")), cancelIcon(loadIcon("cancel.png")) {}

String TextureTree::GetName(void*, void*, void* item) {
    return getText(*static_cast<Row*>(item), nameColumn);
}

String TextureTree::getText(const Row& item, Int32 column) const {
    const TextureRow& row = textureOf(item);
    const BaseList2D *shader = row.shader, *owner = row.owner;
    if (!shader) return {};
    switch (column) {
    case nameColumn:
        return shader->GetName();
    case pathColumn:
        return row.storedPath;
    case sizeColumn:
        if (row.isUnreadable()) return "This is no picture.";
        if (row.isLightProfile()) return "Light profile";
        return numberText(row.width) + "*" + numberText(row.height) + "*" + numberText(row.depth);
    case importColumn:
        return choices::getLabel(choices::kTextureCompressions, row.importType);
    case memoryColumn:
        return formatBytes(UInt64(row.getMemory()));
    case realColumn:
        return row.realPath;
    case newColumn:
        return row.newPath;
    case usageColumn:
        return row.used ? "Used" : "Unused";
    case materialColumn:
        return owner ? owner->GetName() : String();
    default:
        return {};
    }
}

BaseBitmap* TextureTree::getPicture(const Row& item, Int32 column) const {
    const TextureRow& row = textureOf(item);
    if (column == statusColumn) return (row.fileExists && !row.isUnreadable() ? okIcon : cancelIcon).get();
    const auto* shader = static_cast<const BaseShader*>(row.shader.get());
    if (column != iconColumn || !shader) return nullptr;
    IconData icon;
    return shader->GetIcon(icon) ? icon.bitmap : nullptr;
}

// ---- The window

Bool TextureWindow::CreateLayout() {
    constexpr Int32 kTreeWidth = 400, kTreeHeight = 200, kPropertiesWidth = 150, kLine = 16, kFirstTimer = 100;
    ClearMenu();
    BeginSubMenu("Edit");
    AddMenuEntry(inAttributeManager, "Show In Attribute Manager");
    AddMenuEntry(showProperties, "Show Texture Properties");
    AddMenuEntry(removeUnused, "Remove Unused Materials");
    AddMenuEntry(autoUpdate, "Auto Update");
    EndSubMenu();
    FinishMenu();

    GroupBegin(outerGroup, layoutFlag::fillBoth, 1);
    GroupBegin(listGroup, layoutFlag::fillBoth, 2, 0, {}, groupFlag::BFV_GRIDGROUP_ALLOW_WEIGHTS);
    BaseContainer settings;
    for (const Int32 id : {treeSetting::header, treeSetting::resizableHeader, treeSetting::alternatingRows})
        settings.SetBool(id, true);
    auto* view = static_cast<TreeViewGui*>(
        AddCustomGui(textureTree, customGui::guiTreeView, {}, layoutFlag::fillBoth, kTreeWidth, kTreeHeight, settings));
    if (options.showProperties) {
        BaseContainer folding;
        folding.SetBool(descriptionGuiSetting::DESCRIPTION_ALLOWFOLDING, true);
        AddCustomGui(propertiesView, customGui::CUSTOMGUI_DESCRIPTION, {}, layoutFlag::fillBoth, kPropertiesWidth, 0,
                     folding);
    }
    GroupEnd();
    addControls();
    AddButton(updateButton, layoutFlag::fillWidth, 0, kLine, "Update List");
    AddStaticText(memoryText, layoutFlag::fillWidth, 0, kLine, "Vram usage:");
    GroupEnd();
    if (!view || !tree.attach(view)) return false;

    showChecks();
    setPropertiesPart(0);
    scan();
    SetTimer(kFirstTimer);
    return true;
}

void TextureWindow::showChecks() {
    SetMenuEntryState(inAttributeManager, true, options.inAttributeManager);
    SetMenuEntryState(showProperties, true, options.showProperties);
    SetMenuEntryState(autoUpdate, true, options.autoUpdate);
}

void TextureWindow::setPropertiesPart(Int32 percent) {
    setSplit(this, listGroup, percent);
    propertiesFolded = percent == 0;
}

// The user has moved the border between list and properties.
Int32 TextureWindow::Message(const BaseContainer& message, BaseContainer& result) {
    if (message.GetId() == windowMessage::splitMoved)
        if (const Int32 percent = getSplit(this, listGroup)) propertiesPercent = percent;
    return GeDialog::Message(message, result);
}

void TextureWindow::scan() {
    updatePending = liveController->renderState == stateExporting;
    if (!updatePending) {
        document = GetActiveDocument();
        textures.scan(document);
    }
    previewReplacement();
    showRows();
}

void TextureWindow::showRows() {
    std::vector<ListTree::Row*> shown;
    for (const auto& row : textures.rows) {
        if (isWanted(*row))
            shown.push_back(row.get());
        else // what nobody sees is not edited along with the others
            tree.selectionChanged |= std::exchange(row->selected, false);
    }
    tree.setRows(std::move(shown));
    SetString(memoryText, textures.getMemoryText());
}

void TextureWindow::showSelected() {
    AtomArray shaders;
    for (const auto& row : textures.rows)
        if (BaseList2D* shader = row->shader; shader && row->selected) shaders.Append(shader);
    auto* view = FindCustomGui<DescriptionGui>(propertiesView, customGui::CUSTOMGUI_DESCRIPTION);
    if (view) view->ShowNodes(options.showProperties ? shaders : AtomArray());
    const Bool folded = !view || !options.showProperties || shaders.GetCount() == 0;
    if (folded != propertiesFolded) setPropertiesPart(folded ? 0 : propertiesPercent);

    if (!options.inAttributeManager || shaders.GetCount() == 0) return;
    const auto chosen = std::ranges::find_if(textures.rows, [](const auto& row) { return row->selected; });
    BaseList2D* owner = (*chosen)->owner;
    BaseDocument* active = GetActiveDocument();
    if (owner && owner->IsInstanceOf(baseType::material) && owner->GetDocument() == active)
        active->SetActiveMaterial(static_cast<BaseMaterial*>(owner), selectMode::selectNew);
    ShowInAttributeManager((*chosen)->shader);
    EventAdd();
}

Bool TextureWindow::CoreMessage(Int32 id, const BaseContainer& message) {
    if (id == coreMessage::documentRecalculated && liveController->renderState != stateExporting) {
        if (textures.removeDeleted()) {
            tree.selectionChanged = true; // the properties may show what has gone
            showRows();
        }
        updatePending |= options.autoUpdate;
    }
    return GeDialog::CoreMessage(id, message);
}

void TextureWindow::Timer(const BaseContainer&) {
    constexpr Int32 kReading = 20, kResting = 100;
    if (std::exchange(tree.selectionChanged, false)) showSelected();
    const Bool isFree = liveController->renderState != stateExporting;
    if (isFree && updatePending) scan(); // at once: many pictures take a while to read
    const Bool hasRead = isFree && textures.readNext();
    if (hasRead) showRows();
    SetTimer(hasRead ? kReading : kResting);
}

Bool TextureWindow::Command(Int32 id, const BaseContainer&) {
    switch (id) {
    case updateButton:
        scan();
        break;
    case removeUnused:
        removeUnusedMaterials();
        break;
    case inAttributeManager:
        options.inAttributeManager = !options.inAttributeManager;
        break;
    case showProperties:
        options.showProperties = !options.showProperties;
        showSelected();
        break;
    case autoUpdate:
        options.autoUpdate = !options.autoUpdate;
        break;
    default:
        return true;
    }
    showChecks();
    return true;
}

// ---- The texture manager

namespace {

enum ManagerGadget : Int32 {
    replaceButton = 13235,
    replaceFrom,
    filterText,
    filterWidth,
    filterHeight,
    filterMode,
    replaceTo,
};
enum FilterMode : Int32 { greater, equal, smaller };

// 0: any size.
Bool fits(Int32 size, Int32 wanted, Int32 mode) {
    if (wanted == 0 || mode < greater || mode > smaller) return true;
    return mode == greater ? size >= wanted : mode == equal ? size == wanted : size <= wanted;
}

} // namespace

TextureDialog::TextureDialog()
    : TextureWindow({{statusColumn, kDrawn, ""},
                     {nameColumn, kDrawn, "Texture"},
                     {iconColumn, kDrawn, ""},
                     {pathColumn, kDrawn, "Suggested Path"},
                     {sizeColumn, kDrawn, "Size"},
                     {importColumn, kDrawn, "Import type"},
                     {memoryColumn, kDrawn, "Vram"},
                     {realColumn, kDrawn, "Real Path"},
                     {newColumn, kDrawn, "New File Path"},
                     {usageColumn, kDrawn, "Usage"},
                     {materialColumn, kDrawn, "Materials"}}) {}

void TextureDialog::addControls() {
    constexpr Int32 kLabel = 70, kField = 120, kNumber = 60, kMostPixels = 16384;
    SetTitle("Lumora texture manager");
    GroupBegin(0, layoutFlag::fillWidth, 8);
    AddStaticText(0, layoutFlag::fitWidth, kLabel, 0, "Filter...");
    AddStaticText(0, layoutFlag::fitWidth, kLabel, 0, "Filename:");
    AddEditText(filterText, layoutFlag::fillWidth, kField);
    AddStaticText(0, layoutFlag::fitWidth, 0, 0, "Size:");
    AddNumberField(filterWidth, 0, kNumber);
    AddStaticText(0, layoutFlag::fitWidth, 0, 0, "*");
    AddNumberField(filterHeight, 0, kNumber);
    AddComboBox(filterMode, 0, kField);
    static constexpr const char* kModes[] = {"Greater than", "Equals", "Smaller than"};
    for (Int32 mode = greater; mode <= smaller; ++mode) AddChild(filterMode, mode, kModes[mode]);
    for (const Int32 id : {filterWidth, filterHeight}) SetInt32(id, 0, 0, kMostPixels);
    SetInt32(filterMode, greater);
    GroupEnd();
    GroupBegin(0, layoutFlag::fillWidth, 6);
    AddStaticText(0, layoutFlag::fitWidth, kLabel, 0, "Replace...");
    AddStaticText(0, layoutFlag::fitWidth, kLabel, 0, "Filename:");
    AddEditText(replaceFrom, layoutFlag::fillWidth, kField);
    AddStaticText(0, layoutFlag::fitWidth, 0, 0, "With:");
    AddEditText(replaceTo, layoutFlag::fillWidth, kField);
    AddButton(replaceButton, 0, 80, 0, "Replace");
    GroupEnd();
}

Bool TextureDialog::isWanted(const TextureRow& row) const {
    String text;
    Int32 width = 0, height = 0, mode = greater;
    GetString(filterText, text);
    GetInt32(filterWidth, width);
    GetInt32(filterHeight, height);
    GetInt32(filterMode, mode);
    return row.storedPath.ToLower().Contains(text.ToLower()) && fits(row.width, width, mode) &&
           fits(row.height, height, mode);
}

void TextureDialog::previewReplacement() {
    String from, to;
    GetString(replaceFrom, from);
    GetString(replaceTo, to);
    textures.previewReplacement(from, to);
    for (const auto& row : textures.rows)
        if (!isWanted(*row)) row->newPath = {}; // what nobody sees stays as it is
}

Bool TextureDialog::Command(Int32 id, const BaseContainer& message) {
    switch (id) {
    case replaceButton:
        scan(); // names may have changed elsewhere
        textures.replace(document);
        scan();
        return true;
    case replaceFrom:
    case replaceTo:
    case filterText:
    case filterWidth:
    case filterHeight:
    case filterMode:
        scan();
        return true;
    default:
        return TextureWindow::Command(id, message);
    }
}

Bool TextureDialog::AskClose() {
    SpecialEventAdd(privateMessage::textureManagerClosed);
    return false;
}

// ---- The plain list

LayerDialog::LayerDialog()
    : TextureWindow({{statusColumn, kDrawn, "Enabled"},
                     {nameColumn, kDrawn, "Texture"},
                     {memoryColumn, kDrawn, "Vram"},
                     {realColumn, kDrawn, "Real Path"},
                     {newColumn, kDrawn, "New File Path"}}) {}
