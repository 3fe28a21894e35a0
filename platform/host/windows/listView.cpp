/*
 * Keeps the rows of a list gadget in one ListRows object. After Attach the gadget holds the same
 * shared pointer, so what SetRow or SelectRows change is there for the next painting without being
 * sent on. ShowRow merely notes an id, and the painting settles it through bringIntoView.
 */
#include "c4d/listView.h"

#include <algorithm>

#include "platform/host/windows/gadget.h"
#include "platform/host/windows/lists.h"

// Points into the vector, so adding or removing rows makes the result invalid.
ListRows::Row* ListRows::find(Int32 id) {
    const auto found = std::find_if(rows.begin(), rows.end(), [&](const Row& row) { return row.id == id; });
    return found == rows.end() ? nullptr : &*found;
}

void ListRows::bringIntoView(Int32 lines) {
    // The exchange clears the wish, so it moves the list once; an unknown id is dropped.
    if (const Row* row = find(std::exchange(wanted, -1))) {
        const Int32 line = Int32(row - rows.data());
        first = std::clamp(first, line - std::max(lines, 1) + 1, line);
    }
    first = std::clamp(first, 0, std::max(Int32(rows.size()) - 1, 0));
}

SimpleListView::SimpleListView() : rows(std::make_shared<ListRows>()) {}
SimpleListView::~SimpleListView() = default;

// A new opening of the window starts with an empty list.
Bool SimpleListView::Attach(SubDialog& dialog, Int32 id) {
    Layout* layout = DialogAccess::state(dialog).layout.get();
    Gadget* gadget = layout ? layout->find(id) : nullptr;
    if (!gadget || gadget->kind != Gadget::listView) return false;
    // Emptied in place, columns included, so SetLayout and SetRow have to follow Attach.
    if (gadget->list != rows) *rows = ListRows();
    gadget->list = rows;
    return true;
}

void SimpleListView::SetLayout(Int32, const BaseContainer& columns) {
    rows->columns = columns;
}

void SimpleListView::SetRow(Int32 row, const BaseContainer& values) {
    // A known id keeps its line and its selection.
    if (ListRows::Row* found = rows->find(row))
        found->values = values;
    else
        rows->rows.push_back({row, values});
}

void SimpleListView::RemoveRow(Int32 row) {
    std::erase_if(rows->rows, [&](const ListRows::Row& each) { return each.id == row; });
}

Int32 SimpleListView::GetRowCount() const {
    return Int32(rows->rows.size());
}
Int32 SimpleListView::GetRowId(Int32 line) const {
    return line >= 0 && line < GetRowCount() ? rows->rows[line].id : -1;
}

Bool SimpleListView::GetRow(Int32 row, BaseContainer& values) const {
    const ListRows::Row* found = rows->find(row);
    if (found) values = found->values;
    return found != nullptr;
}

void SimpleListView::SelectRows(const Int32* ids, Int32 count) {
    // Replaces the former selection; a count of 0 clears it.
    for (ListRows::Row& row : rows->rows) row.selected = std::find(ids, ids + count, row.id) != ids + count;
}

Int32 SimpleListView::GetSelectedRow() const {
    for (const ListRows::Row& row : rows->rows) {
        if (row.selected) return row.id;
    }
    return -1;
}

void SimpleListView::ShowRow(Int32 row) {
    rows->wanted = row;
}
void SimpleListView::DataChanged() {} // rows are read where they stand
