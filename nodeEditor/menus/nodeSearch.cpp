#include "nodeEditor/menus/nodeSearch.h"

#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "gui/dialogGadget.h"
#include "gui/nodeChoice.h"

#include <algorithm>

namespace {

enum Gadget : Int32 { frame = 1, searchText = 1220, nodeList, sortButton, scriptsButton, clearButton, searchGroup };
enum Option : Int32 { isSorted = 2, listsScripts = 3 };
constexpr Int32 kEntryColumn = 0x6d4944; // "mID"

Bool getOption(Int32 key) {
    return pluginPrefs->nodeSearchOptions.GetBool(key);
}

} // namespace

Bool NodeSearchDialog::CreateLayout() {
    constexpr Int32 kIcon = 24, kButton = 31, kFieldWidth = 120, kFieldHeight = 20, kListWidth = 100, kListHeight = 200;
    const String icons = (GeGetPluginPath() + "res" + "32x").GetString() + "/";
    if (!GeDialog::CreateLayout()) return false;
    isClosing = false;
    SetTitle("Lumora nodes");
    GroupBegin(frame, layoutFlag::fillBoth, 1, 0, "Lumora nodes");
    GroupBegin(searchGroup, layoutFlag::fillWidth, 4, 1, "Search");
    addDialogBitmapButton(this, clearButton, "Clear search text", "Clear search text", icons + "clear.png", {}, kIcon,
                          kButton);
    searchField.catalogue = *nodeCatalog;
    AddUserArea(searchText, layoutFlag::fillWidth, kFieldWidth, kFieldHeight);
    AttachUserArea(searchField, searchText);
    addDialogBitmapButton(this, scriptsButton, "Show osl scripts", "Include osl scripts", icons + "script1.png",
                          icons + "script2.png", kIcon, kButton);
    addDialogBitmapButton(this, sortButton, "Sort", "Sort the suggestion list", icons + "sort1.png",
                          icons + "sort2.png", kIcon, kButton);
    GroupEnd();
    AddListView(nodeList, layoutFlag::fillBoth, kListWidth, kListHeight);
    list.Attach(*this, nodeList);
    return GroupEnd();
}

Bool NodeSearchDialog::InitValues() {
    BaseContainer columns;
    columns.SetInt32(listColumn::bmp, listColumn::LV_COLUMN_BMP);
    columns.SetInt32(listColumn::name, listColumn::LV_COLUMN_TEXT);
    columns.SetInt32(kEntryColumn, listColumn::LV_COLUMN_USERSPACE);
    list.SetLayout(columns.GetCount(), columns);
    searchField.filter.selectAll(); // the next word replaces the last one
    fillList();
    if (searchField.matches.empty()) { // it was meant for another wire
        searchField.setFilter({}, 0, true);
        fillList();
    }
    setBitmapButtonToggle(this, scriptsButton, !getOption(listsScripts));
    setBitmapButtonToggle(this, sortButton, getOption(isSorted));
    Activate(searchText);
    return true;
}

void NodeSearchDialog::fillList() {
    searchField.categoryMask = getOption(listsScripts) ? categories : categories & ~NODECAT_OSL;
    searchField.rebuild();
    std::vector<Int32> found = searchField.matches;
    if (!getOption(isSorted)) std::ranges::sort(found);
    while (list.GetRowCount() > 0) list.RemoveRow(list.GetRowId(list.GetRowCount() - 1));
    for (std::size_t i = 0; i < found.size(); ++i) {
        const NodeCatalogEntry& entry = searchField.catalogue[std::size_t(found[i])];
        BaseContainer row;
        if (entry.iconId) row.SetInt32(listColumn::bmp, entry.iconId);
        row.SetString(listColumn::name, entry.name);
        row.SetInt32(kEntryColumn, found[i]);
        list.SetRow(Int32(i), row);
    }
    const auto suggested = std::ranges::find(found, searchField.suggestion);
    if (suggested != found.end()) {
        const Int32 row = Int32(suggested - found.begin());
        list.SelectRows(&row, 1);
        list.ShowRow(row);
    }
    list.DataChanged();
    searchField.Redraw();
}

void NodeSearchDialog::choose(Int32 entry) {
    isClosing = true;
    Close();
    SpecialEventAdd(privateMessage::insertFoundNode, UInt64(entry));
}

void NodeSearchDialog::setOption(Int32 key, Bool on) {
    pluginPrefs->nodeSearchOptions.SetBool(key, on);
    writePluginPrefs(*pluginPrefs);
    fillList();
}

Bool NodeSearchDialog::Command(Int32 id, const BaseContainer& message) {
    const Int32 value = message.GetInt32(actionEntry::BFM_ACTION_VALUE);
    BaseContainer row;
    switch (id) {
    case searchText:
        if (message.GetBool(actionEntry::BFM_ACTION_ESC))
            SpecialEventAdd(privateMessage::nodeSearchDone);
        else if (message.Has(actionEntry::BFM_ACTION_VALUE))
            choose(value);
        else
            fillList();
        break;
    case nodeList:
        if (value == listAction::LV_SIMPLE_DOUBLECLICK &&
            list.GetRow(message.GetInt32(actionEntry::LV_SIMPLE_ITEM_ID), row))
            choose(row.GetInt32(kEntryColumn));
        break;
    case sortButton:
        setOption(isSorted, value != 0);
        break;
    case scriptsButton:
        setOption(listsScripts, value == 0);
        break;
    case clearButton:
        searchField.setFilter({}, 0, true);
        fillList();
        break;
    default:
        break;
    }
    return true;
}

Int32 NodeSearchDialog::Message(const BaseContainer& message, BaseContainer& result) {
    if (message.GetId() != windowMessage::BFM_LOSTFOCUS || isClosing) return GeDialog::Message(message, result);
    SpecialEventAdd(privateMessage::nodeSearchLostFocus);
    return true;
}
