#include "gui/listTree.h"

#include "gui/presetListDialog.h"

#include <algorithm>

using namespace hostColor;

namespace {

constexpr Int32 kInset = 4, kPictureSize = 20, kPictureSpace = 24;

ListTree::Row& rowOf(void* item) {
    return *static_cast<ListTree::Row*>(item);
}

// Cut in the middle when it is too long: both ends of a path tell more.
String fitText(const GeUserArea& area, const String& text, Int32 width) {
    if (area.DrawGetTextWidth(text) <= width) return text;
    const auto cut = [&](Int32 kept) {
        return text.Left(kept / 2) + "..." + text.SubStr(text.GetLength() - (kept - kept / 2));
    };
    Int32 kept = 0;
    for (Int32 most = text.GetLength() - 1; kept < most;) {
        const Int32 half = (kept + most + 1) / 2;
        area.DrawGetTextWidth(cut(half)) <= width ? kept = half : most = half - 1;
    }
    return cut(kept);
}

} // namespace

// ---- Rows and columns

Bool ListTree::attach(TreeViewGui* newView) {
    view = newView;
    rows.clear();
    selectionChanged = columnsChanged = false;
    showColumns();
    return view->SetRoot(this, this, nullptr);
}

void ListTree::showColumns() {
    BaseContainer visible;
    for (const Column& column : columns)
        if (column.visible) visible.SetInt32(column.id, column.type);
    if (view) view->SetLayout(visible.GetCount(), visible);
}

Bool ListTree::chooseColumns() {
    std::vector<BaseContainer> entries;
    for (const Column& column : columns) {
        BaseContainer& entry = entries.emplace_back();
        entry.SetString(presetEntry::name, column.title);
        entry.SetInt32(presetEntry::id, column.id);
        entry.SetBool(presetEntry::ticked, column.visible);
    }
    PresetListDialog(PresetListDialog::tickEntries, entries).openModal();
    for (std::size_t i = 0; i < columns.size(); ++i) columns[i].visible = entries[i].GetBool(presetEntry::ticked);
    return columnsChanged = true;
}

void ListTree::setRows(std::vector<Row*> newRows) {
    rows = std::move(newRows);
    for (std::size_t i = 0; i < rows.size(); ++i) rows[i]->place = Int32(i);
    refresh();
}

void ListTree::refresh() {
    if (view) view->Refresh();
}

ListTree::Row* ListTree::getRow(Int32 place) const {
    return place >= 0 && place < Int32(rows.size()) ? rows[std::size_t(place)] : nullptr;
}

void* ListTree::GetFirst(void*, void*) {
    return getRow(0);
}
void* ListTree::GetNext(void*, void*, void* item) {
    return getRow(rowOf(item).place + 1);
}
void* ListTree::GetPred(void*, void*, void* item) {
    return getRow(rowOf(item).place - 1);
}
Int64 ListTree::GetId(void*, void*, void* item) {
    return reinterpret_cast<std::intptr_t>(item);
}

// ---- Selection

Bool ListTree::IsSelected(void*, void*, void* item) {
    return rowOf(item).selected;
}

void ListTree::Select(void*, void*, void* item, Int32 mode) {
    if (mode == selectMode::selectNew)
        for (Row* row : rows) row->selected = false;
    rowOf(item).selected = mode != selectMode::selectRemove;
    selectionChanged = true;
}

// ---- Drawing

BaseBitmap* ListTree::getPicture(const Row&, Int32) const {
    return nullptr;
}

GuiColor ListTree::getColor(const Row& row) const {
    return row.selected ? colorTreeSelected : colorText;
}

Int32 ListTree::GetColumnWidth(void*, void*, void* item, Int32 column, GeUserArea* area) {
    constexpr Int32 kMargin = 12, kWidestText = 320; // until the user widens the column
    const Row& row = rowOf(item);
    return std::min(area->DrawGetTextWidth(getText(row, column)), kWidestText) +
           (getPicture(row, column) ? kPictureSpace : 0) + kMargin;
}
Int32 ListTree::GetHeaderColumnWidth(void*, void*, Int32 column, GeUserArea* area) {
    constexpr Int32 kMargin = 10;
    const auto found = std::ranges::find(columns, column, &Column::id);
    return found == columns.end() ? 0 : area->DrawGetTextWidth(found->title) + kMargin;
}
Int32 ListTree::GetLineHeight(void*, void*, void*, Int32, GeUserArea* area) {
    return std::max(area->GetFontHeight() + kInset, kPictureSize + kInset);
}

void ListTree::DrawCell(void*, void*, void* item, Int32 column, const Cell& cell, GeUserArea* area, const GuiColor&) {
    const Row& row = rowOf(item);
    BaseBitmap* picture = getPicture(row, column);
    if (picture && picture->GetBw() > 0)
        area->DrawBitmap(picture, cell.x + 1, cell.y + (cell.height - kPictureSize) / 2, kPictureSize, kPictureSize, 0,
                         0, picture->GetBw(), picture->GetBh(), blit::blitAlpha | blit::blitScaled);
    area->SetTextColor(getColor(row), colorTransparent);
    const Int32 left = picture ? kPictureSpace : kInset;
    area->DrawText(fitText(*area, getText(row, column), cell.width - left), cell.x + left,
                   cell.y + (cell.height - area->GetFontHeight()) / 2);
}

Bool ListTree::DrawHeaderCell(void*, void*, Int32 column, const Cell& cell, GeUserArea* area) {
    const auto found = std::ranges::find(columns, column, &Column::id);
    if (found == columns.end()) return false;
    const Int32 right = cell.x + cell.width - 1, bottom = cell.y + cell.height - 1;
    area->SetPen(colorBackground);
    area->FillRect(cell.x, cell.y, right, bottom);
    area->SetTextColor(colorText, colorBackground);
    area->DrawText(found->title, cell.x + kInset, cell.y + (cell.height - area->GetFontHeight()) / 2);
    area->SetPen(colorEdgeLight);
    area->DrawLine(cell.x, cell.y, right, cell.y);
    area->DrawLine(cell.x, cell.y, cell.x, bottom);
    area->SetPen(colorEdgeDark);
    area->DrawLine(right, cell.y, right, bottom);
    area->DrawLine(cell.x, bottom, right, bottom);
    return true;
}
