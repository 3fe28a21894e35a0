#include "render/aovs/aovManager.h"

#include "catalogues/nodes/ids.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderOwner.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "gui/dialogGadget.h"
#include "render/aovs/aovList.h"
#include "render/aovs/aovTable.h"
#include "settings/renderPass.h"

#include <algorithm>

using Lumora::NodeType;

namespace {

enum Gadget : Int32 {
    addableList = 13077,
    aovTree = 13078,
    filterGroup = 13080,
    presetGroup = 13081,
    searchLabel = 13082,
    searchField,
    clearSearch,
    toggleSearch,
    showGraph,
    categoryBox,
    outerGroup = 13093,
    aovColumn,
    listColumnGroup,
    description = 13099,
    presetBox = 13107,
    loadButton,
    saveButton,
    deleteButton,
    renameButton,
};

constexpr struct {
    AovCategory category;
    const char* name;
} kCategories[] = {
    {AovCategory(0), "All"},
    {aovBeautySurfaces, "Beauty surface"},
    {aovBeautyVolumes, "Beauty volume"},
    {aovDenoised, "Denoiser"},
    {aovInfo, "Info"},
    {aovAuxiliary, "Auxiliary"},
    {aovLight, "Lighting"},
    {aovRenderLayer, "Render layer"},
    {aovCustom, "Custom/global"},
};

Int32 getMost(NodeType type) {
    switch (type) {
    case NodeType::cryptomatteAov:
    case NodeType::lightAov:
    case NodeType::lightDirectAov:
    case NodeType::lightIndirectAov:
        return 10;
    case NodeType::customAov:
    case NodeType::globalTextureAov:
        return 100;
    default:
        return 1;
    }
}

BaseVideoPost* getVideoPost() {
    return findRenderVideoPost(GetActiveDocument());
}

// One undo step for all that happens to the AOVs of the active document.
template <class Change>
void change(const Change& change) {
    BaseVideoPost* videoPost = needRenderVideoPost(GetActiveDocument());
    if (!videoPost) return;
    {
        const UndoStep step(videoPost->GetDocument());
        change(videoPost);
    }
    noteAovChange(videoPost);
}

} // namespace

// ---- Layout

void RenderAovManager::buildAovColumn() {
    constexpr Int32 kFieldWidth = 120, kListWidth = 150, kSearchIcon = 24, kClearIcon = 16;
    const String icons = (GeGetPluginPath() + "res" + "32x").GetString() + "/";
    std::vector<String> categories;
    for (const auto& entry : kCategories) categories.push_back(entry.name);

    GroupBegin(aovColumn, layoutFlag::fillBoth, 1);
    GroupBorderSpace(4, 4, 4, 4);
    GroupBegin(filterGroup, layoutFlag::fillWidth, 3);
    addComboBoxWithItems(this, categoryBox, "Category", 0, 0, categories);
    addDialogBitmapButton(this, toggleSearch, {}, "Toggle search", icons + "search1.png", {}, kSearchIcon, 0);
    AddStaticText(searchLabel, layoutFlag::fitWidth, 0, 0, "Search");
    AddEditText(searchField, layoutFlag::fillWidth, kFieldWidth);
    addDialogBitmapButton(this, clearSearch, {}, "Clear search text", icons + "clear.png", {}, kClearIcon, 0);
    GroupEnd();
    AddListView(addableList, layoutFlag::fillBoth, kListWidth);
    addable.Attach(*this, addableList);
    GroupEnd();
}

void RenderAovManager::buildListColumn() {
    constexpr Int32 kGraphIcon = 24, kTreeHeight = 120, kDescriptionHeight = 160, kWidth = 300;
    GroupBegin(listColumnGroup, layoutFlag::fillBoth, 1);
    GroupBorderSpace(4, 4, 4, 4);
    GroupBegin(presetGroup, layoutFlag::fillWidth, 3);
    AddStaticText(0, layoutFlag::fitWidth, 0, 0, "Presets");
    AddComboBox(presetBox, layoutFlag::fillWidth);
    addDialogBitmapButton(this, showGraph, {}, "Show in node editor",
                          (GeGetPluginPath() + "res" + "ngCmd.png").GetString(), {}, kGraphIcon, 0);
    GroupEnd();
    GroupBegin(0, layoutFlag::fillWidth, 2); // in two lines: the window may be narrow
    AddButton(loadButton, layoutFlag::fillWidth, 0, 0, "Load");
    AddButton(saveButton, layoutFlag::fillWidth, 0, 0, "Save");
    AddButton(renameButton, layoutFlag::fillWidth, 0, 0, "Rename");
    AddButton(deleteButton, layoutFlag::fillWidth, 0, 0, "Delete");
    GroupEnd();

    BaseContainer settings;
    for (const Int32 id :
         {treeSetting::border, treeSetting::header, treeSetting::resizableHeader, treeSetting::alternatingRows,
          treeSetting::tvhl, treeSetting::tver, treeSetting::rsiz, treeSetting::tvck})
        settings.SetBool(id, true);
    for (const Int32 id : {treeSetting::noau, treeSetting::fixedLayout}) settings.SetBool(id, false);
    AddCustomGui(aovTree, customGui::guiTreeView, "tree", layoutFlag::fillBoth, kWidth, kTreeHeight, settings);
    BaseContainer folding;
    folding.SetBool(descriptionGuiSetting::DESCRIPTION_ALLOWFOLDING, true);
    AddCustomGui(description, customGui::CUSTOMGUI_DESCRIPTION, {}, layoutFlag::fillBoth, kWidth, kDescriptionHeight,
                 folding);
    GroupEnd();
}

Bool RenderAovManager::CreateLayout() {
    constexpr Int32 kFirstTimer = 1000;
    SetTitle("Lumora Render AOV Manager");
    GroupBegin(outerGroup, layoutFlag::fillBoth, 2, 0, {}, groupFlag::BFV_GRIDGROUP_ALLOW_WEIGHTS);
    GroupSpace(8, 4);
    buildAovColumn();
    buildListColumn();
    GroupEnd();
    auto* view = FindCustomGui<TreeViewGui>(aovTree, customGui::guiTreeView);
    if (!view || !tree.attach(view)) return false;
    SetTimer(kFirstTimer);
    return true;
}

Bool RenderAovManager::InitValues() {
    showSearch(false);
    BaseContainer columns;
    columns.SetInt32(listColumn::name, listColumn::LV_COLUMN_TEXT);
    addable.SetLayout(1, columns);
    table = aovTables->infos;
    for (AovInfo& aov : table) aov.maxCount = getMost(aov.aovType);
    readPresetsAgain();
    fillPresetMenu();
    updateList();
    return true;
}

void RenderAovManager::showSearch(Bool on) {
    searchShown = on;
    for (const Int32 id : {searchLabel, searchField, clearSearch}) HideElement(id, !on);
    if (!on) SetString(searchField, {}); // nothing unseen leaves AOVs out
    RelayoutGroup(filterGroup);
}

// ---- What is shown

void RenderAovManager::countAovs(const BaseVideoPost* videoPost) {
    for (AovInfo& aov : table) aov.count = 0;
    for (Int32 place = 0; place < getAovCount(videoPost); ++place) {
        const NodeType type = NodeType(getPrmInt(getAov(videoPost, place), nodes::renderAovParam::type, 0));
        const auto found = std::ranges::find(table, type, &AovInfo::aovType);
        if (found != table.end()) ++found->count;
    }
}

void RenderAovManager::showAddable() {
    String search;
    GetString(searchField, search);
    search = search.ToLower();
    std::vector<AovInfo> wanted;
    for (const AovInfo& aov : table)
        if (aov.count < aov.maxCount && (category == 0 || aov.category == category) &&
            aov.name.ToLower().Contains(search))
            wanted.push_back(aov);
    if (std::ranges::equal(wanted, shownAddable, {}, &AovInfo::aovType, &AovInfo::aovType)) return;
    shownAddable = wanted;
    while (addable.GetRowCount() > 0) addable.RemoveRow(addable.GetRowId(addable.GetRowCount() - 1));
    for (const AovInfo& aov : wanted) {
        BaseContainer row;
        row.SetString(listColumn::name, aov.name);
        addable.SetRow(Int32(aov.aovType), row);
    }
    addable.DataChanged();
}

void RenderAovManager::updateList() {
    const BaseVideoPost* videoPost = getVideoPost();
    countAovs(videoPost);
    showAddable();
    tree.rebuild(videoPost);
}

void RenderAovManager::showSelected() {
    AtomArray shown;
    for (BaseList2D* aov : tree.getSelected()) shown.Append(aov);
    if (auto* panel = FindCustomGui<DescriptionGui>(description, customGui::CUSTOMGUI_DESCRIPTION))
        panel->ShowNodes(shown);
}

void RenderAovManager::Timer(const BaseContainer&) {
    constexpr Int32 kTimer = 50;
    if (std::exchange(tree.columnsChanged, false)) tree.showColumns();
    if (std::exchange(tree.selectionChanged, false)) showSelected();
    SetTimer(kTimer);
}

Bool RenderAovManager::CoreMessage(Int32 id, const BaseContainer& message) {
    const Int32 value = Int32(GetCoreValue(message, 1));
    switch (id) {
    case coreMessage::EVMSG_CHANGE:
        updateList();
        break;
    case privateMessage::copyAovs:
        copySelected();
        break;
    case privateMessage::pasteAovs:
        pasteAt(value - 1);
        break;
    case privateMessage::deleteAovs:
        deleteSelected();
        break;
    case privateMessage::moveAovs:
        moveSelectedTo(value);
        break;
    case privateMessage::selectAovs: {
        std::vector<BaseList2D*> all;
        for (Int32 place = 0; value && tree.getAov(place); ++place) all.push_back(tree.getAov(place));
        tree.select(all);
        break;
    }
    default:
        break;
    }
    return GeDialog::CoreMessage(id, message);
}

Bool RenderAovManager::AskClose() {
    tree.clear();
    SpecialEventAdd(privateMessage::aovManagerClosed);
    return false;
}

// ---- Commands

Bool RenderAovManager::Command(Int32 id, const BaseContainer& message) {
    const Int32 value = message.GetInt32(actionEntry::BFM_ACTION_VALUE);
    switch (id) {
    case addableList:
        if (value == listAction::listEnter || value == listAction::LV_SIMPLE_DOUBLECLICK)
            change([&](BaseVideoPost* videoPost) {
                addRenderAov(videoPost, NodeType(message.GetInt32(actionEntry::LV_SIMPLE_ITEM_ID)));
            });
        break;
    case clearSearch:
        SetString(searchField, {});
        showAddable();
        break;
    case searchField:
        showAddable();
        break;
    case categoryBox:
        category = kCategories[std::clamp<std::size_t>(std::size_t(value), 0, std::size(kCategories) - 1)].category;
        showAddable();
        break;
    case toggleSearch:
        showSearch(!searchShown);
        showAddable();
        break;
    case showGraph:
        if (BaseVideoPost* videoPost = getVideoPost())
            SpecialEventAdd(privateMessage::showGraph, UInt64(reinterpret_cast<std::uintptr_t>(videoPost)));
        break;
    case presetBox:
        preset = value;
        break;
    case loadButton:
        loadPreset();
        break;
    case saveButton:
        savePreset();
        break;
    case renameButton:
        renamePreset();
        break;
    case deleteButton:
        deletePreset();
        break;
    default:
        break;
    }
    return true;
}

// ---- Presets

Bool RenderAovManager::hasPreset() const {
    return preset >= 0 && preset < Int32(aovTables->presets.size());
}

void RenderAovManager::fillPresetMenu() {
    RemoveChildren(presetBox);
    Int32 id = 0;
    for (const AovPreset& each : aovTables->presets)
        AddChild(presetBox, id++, each.name + (each.userPreset ? "*" : ""));
    SetInt32(presetBox, preset);
    RelayoutGroup(presetGroup);
}

// Before each change: another host with the same preferences may have made some, too.
void RenderAovManager::readPresetsAgain() {
    if (hasUnsaved) return;
    const std::vector<AovPreset>& presets = aovTables->presets;
    const BaseContainer chosen = hasPreset() ? presets[std::size_t(preset)].toContainer() : BaseContainer();
    if (!readAovPresets()) return;
    const auto found = std::ranges::find(presets, chosen, &AovPreset::toContainer);
    preset = found != presets.end() ? Int32(found - presets.begin()) : -1;
}

void RenderAovManager::storePresets() {
    hasUnsaved = !writeAovPresets();
    if (hasUnsaved) MessageDialog("The presets cannot be written. They last until Cinema 4D ends.");
    fillPresetMenu();
}

void RenderAovManager::loadPreset() {
    if (!hasPreset()) return;
    change([&](BaseVideoPost* videoPost) {
        for (const AovInfo& info : aovTables->presets[std::size_t(preset)].infos) addRenderAovFromInfo(videoPost, info);
    });
}

void RenderAovManager::savePreset() {
    std::vector<AovPreset>& presets = aovTables->presets;
    AovPreset made{"Preset" + numberText(Int64(presets.size()) + 1), true, {}};
    for (const BaseList2D* aov : tree.getSelected())
        made.infos.emplace_back().fromContainer(aov->GetName(), *aov->GetDataInstance());
    if (made.infos.empty())
        return MessageDialog("You need to select some render AOVs. Selected items will be saved as a new preset.");
    RenameDialog(made.name);
    readPresetsAgain();
    presets.push_back(made);
    preset = Int32(presets.size()) - 1;
    storePresets();
}

// Those that come with the module keep their names.
void RenderAovManager::renamePreset() {
    if (!hasPreset() || !aovTables->presets[std::size_t(preset)].userPreset) return;
    String name = aovTables->presets[std::size_t(preset)].name;
    if (!RenameDialog(name)) return;
    readPresetsAgain();
    if (!hasPreset()) return fillPresetMenu();
    aovTables->presets[std::size_t(preset)].name = name;
    storePresets();
}

void RenderAovManager::deletePreset() {
    if (!hasPreset() || !QuestionDialog("Are you sure to delete the current preset?")) return;
    readPresetsAgain();
    if (!hasPreset()) return fillPresetMenu();
    std::vector<AovPreset>& presets = aovTables->presets;
    presets.erase(presets.begin() + preset);
    preset = std::min(preset, Int32(presets.size()) - 1);
    storePresets();
}

// ---- The selected AOVs

// Whole copies: what hangs on the originals may be gone at the paste.
void RenderAovManager::copySelected() {
    clipboard.reset(BaseVideoPost::Alloc(pluginId::VPrenderer));
    for (BaseList2D* aov : tree.getSelected())
        insertRenderAov(clipboard.get(), copyShader(static_cast<BaseShader*>(aov), clipboard.get()), -1);
}

void RenderAovManager::pasteAt(Int32 place) {
    if (!clipboard) return;
    std::vector<BaseList2D*> pasted;
    change([&](BaseVideoPost* videoPost) {
        for (Int32 i = 0; i < getAovCount(clipboard.get()); ++i) {
            BaseShader* copy = copyShader(static_cast<BaseShader*>(getAov(clipboard.get(), i)), videoPost);
            insertRenderAov(videoPost, copy, place < 0 ? -1 : place + i);
            pasted.push_back(copy);
        }
    });
    updateList();
    tree.select(pasted);
}

void RenderAovManager::deleteSelected() {
    const std::vector<BaseList2D*> selected = tree.getSelected();
    if (selected.empty()) return;
    change([&](BaseVideoPost* videoPost) {
        for (const BaseList2D* aov : selected) removeRenderAov(videoPost, aov);
    });
}

void RenderAovManager::moveSelectedTo(Int32 place) {
    const BaseList2D* target = tree.getAov(place);
    if (!target) return;
    change([&](BaseVideoPost* videoPost) { moveRenderAovs(videoPost, tree.getSelected(), target); });
}
