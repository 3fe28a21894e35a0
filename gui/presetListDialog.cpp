#include "gui/presetListDialog.h"

#include "core/dialogs.h"

namespace {

enum Gadget : Int32 {
    listGadget = 1111,
    addButton = 10509,
    closeButton = 10510,
    removeButton = 10511,
    nameField = 10512
};
enum Column : Int32 { checkColumn = fourCC("chck"), nameColumn = fourCC("name"), iconColumn = fourCC("icon") };

String getName(const BaseContainer& entry) {
    return entry.GetString(presetEntry::name, "name1");
}

} // namespace

Bool PresetListDialog::openModal(Int32 x, Int32 y) {
    constexpr Int32 kWidth = 200, kHeight = 400;
    return Open(dialogType::dialogModal, -1, x, y, kWidth, kHeight, listWindow);
}

BaseContainer* PresetListDialog::getCurrent() {
    return current >= 0 && current < Int32(entries.size()) ? &entries[std::size_t(current)] : nullptr;
}

Bool PresetListDialog::CreateLayout() {
    constexpr Int32 kListWidth = 100, kListHeight = 200, kNameWidth = 120;
    static constexpr const char* kTitles[] = {"list", "edit", "add"};
    SetTitle(kTitles[mode]);
    GroupBegin(0, layoutFlag::fillBoth, 1, 0, "Controls");
    AddListView(listGadget, layoutFlag::fillBoth, kListWidth, kListHeight);
    list.Attach(*this, listGadget);
    if (mode != tickEntries) {
        AddEditText(nameField, layoutFlag::fillWidth, kNameWidth);
        AddButton(removeButton, layoutFlag::fillWidth, 0, 0, "Remove Preset");
    }
    if (mode == addEntries) {
        SetString(nameField, "New preset");
        AddButton(addButton, layoutFlag::fillWidth, 0, 0, "Add Preset");
    }
    AddButton(closeButton, layoutFlag::fillWidth, 0, 0, "Close");
    return GroupEnd();
}

// Presets have no check boxes: a preset keeps a setting under the number of the tick.
Bool PresetListDialog::InitValues() {
    BaseContainer columns;
    if (mode == tickEntries) columns.SetInt32(checkColumn, listColumn::listColumnCheck);
    columns.SetInt32(nameColumn, listColumn::LV_COLUMN_TEXT);
    list.SetLayout(columns.GetCount(), columns);
    current = -1;
    fillList();
    return true;
}

void PresetListDialog::fillList() {
    while (list.GetRowCount() > 0) list.RemoveRow(list.GetRowId(list.GetRowCount() - 1));
    for (Int32 i = 0; i < Int32(entries.size()); ++i) {
        const BaseContainer& entry = entries[std::size_t(i)];
        BaseContainer row;
        row.SetString(nameColumn, getName(entry));
        if (mode == tickEntries) row.SetBool(checkColumn, entry.GetBool(presetEntry::ticked));
        list.SetRow(i, row);
    }
    list.DataChanged();
}

void PresetListDialog::followList(const BaseContainer& message) {
    const Int32 action = message.GetInt32(actionEntry::BFM_ACTION_VALUE);
    const Int32 row = message.GetInt32(actionEntry::LV_SIMPLE_ITEM_ID, -1);
    if (action == listAction::listSelection) {
        current = row;
        const BaseContainer* entry = getCurrent();
        SetString(nameField, entry ? getName(*entry) : String());
    } else if (action == listAction::listCheck && row >= 0 && row < Int32(entries.size())) {
        entries[std::size_t(row)].SetBool(presetEntry::ticked, message.GetBool(actionEntry::listChecked));
    }
}

Bool PresetListDialog::Command(Int32 id, const BaseContainer& message) {
    String name;
    GetString(nameField, name);
    switch (id) {
    case listGadget:
        followList(message);
        break;
    case nameField:
        if (BaseContainer* entry = getCurrent()) {
            entry->SetString(presetEntry::name, name);
            fillList();
        }
        break;
    case addButton:
        newEntry.SetString(presetEntry::name, name);
        entries.push_back(newEntry);
        current = Int32(entries.size()) - 1;
        fillList();
        break;
    case removeButton:
        if (!getCurrent()) break;
        entries.erase(entries.begin() + current);
        current = -1;
        fillList();
        break;
    case closeButton:
        Close();
        break;
    default:
        break;
    }
    return true;
}
