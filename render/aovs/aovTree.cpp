#include "render/aovs/aovTree.h"

#include "catalogues/nodes/ids.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "gui/presetListDialog.h"
#include "render/aovs/aovList.h"

#include <algorithm>

using Lumora::NodeType;
using namespace hostColor;

namespace {

enum ColumnId : Int32 {
    numberColumn = fourCC("numb"),
    enabledColumn = fourCC("enab"),
    nameColumn = fourCC("tree"),
    typeColumn = fourCC("type"),
    subTypeColumn = fourCC("styp"),
};
enum MenuEntry : Int32 { copyEntry = 1001, pasteEntry, selectAllEntry, selectNoneEntry, deleteEntry };
constexpr Int32 kIconSize = 20, kIconSpace = 24, kInset = 4;

RenderAovTree::Item& itemOf(void* item) {
    return *static_cast<RenderAovTree::Item*>(item);
}

NodeType typeOf(const BaseList2D* aov) {
    return NodeType(getPrmInt(aov, nodes::renderAovParam::type, 0));
}

String getSubType(const BaseList2D* aov) {
    enum : Int32 { cryptomatteType = 1821, lightId = 1822, index = 3390 };
    const auto number = [&](Int32 id, Int32 offset) { return String::IntToString(getPrmInt(aov, id, 0) + offset); };
    switch (typeOf(aov)) {
    case NodeType::lightAov:
    case NodeType::lightDirectAov:
    case NodeType::lightIndirectAov: {
        const Int32 light = getPrmInt(aov, lightId, 0);
        return light == 0 ? String("Sunlight") : light == 1 ? String("Ambient") : "Light " + number(lightId, -1);
    }
    case NodeType::cryptomatteAov:
        return liveController->cryptomatteChoices.GetString(getPrmInt(aov, cryptomatteType, 0));
    case NodeType::customAov:
    case NodeType::globalTextureAov:
        return "ID=" + number(index, 1);
    default:
        return {};
    }
}

} // namespace

// ---- Items and columns

Bool RenderAovTree::attach(TreeViewGui* newView) {
    using namespace treeColumn;
    view = newView;
    columns = {{numberColumn, treeColumnDrawn, "#"},
               {enabledColumn, treeColumnCheck, "Enabled"},
               {nameColumn, treeColumnDrawn, "Name"},
               {typeColumn, treeColumnDrawn, "AOV"},
               {subTypeColumn, treeColumnDrawn, "Sub-type"}};
    selectionChanged = columnsChanged = false;
    icon->Init(GeGetPluginPath() + "res" + "32x" + "rndaov.png");
    return view->SetRoot(this, this, nullptr);
}

void RenderAovTree::showColumns() {
    BaseContainer visible;
    for (const Column& column : columns)
        if (column.visible) visible.SetInt32(column.id, column.type);
    if (view) view->SetLayout(visible.GetCount(), visible);
}

void RenderAovTree::rebuild(const BaseVideoPost* videoPost) {
    const std::vector<BaseList2D*> selected = getSelected();
    items.clear();
    for (Int32 place = 0; place < getAovCount(videoPost); ++place)
        if (BaseList2D* aov = ::getAov(videoPost, place))
            items.push_back(
                std::make_unique<Item>(aov, Int32(items.size()), std::ranges::find(selected, aov) != selected.end()));
    if (view) view->Refresh();
}

void RenderAovTree::clear() {
    items.clear();
    if (view) view->Refresh();
}

void RenderAovTree::select(const std::vector<BaseList2D*>& aovs) {
    for (const auto& item : items) item->selected = std::ranges::find(aovs, item->aov.get()) != aovs.end();
    selectionChanged = true;
    if (view) view->Refresh();
}

std::vector<BaseList2D*> RenderAovTree::getSelected() const {
    std::vector<BaseList2D*> selected;
    for (const auto& item : items)
        if (BaseList2D* aov = item->aov; aov && item->selected) selected.push_back(aov);
    return selected;
}

BaseList2D* RenderAovTree::getAov(Int32 place) const {
    return place >= 0 && place < Int32(items.size()) ? items[std::size_t(place)]->aov.get() : nullptr;
}

void* RenderAovTree::GetFirst(void*, void*) {
    return items.empty() ? nullptr : items.front().get();
}
void* RenderAovTree::GetNext(void*, void*, void* item) {
    const std::size_t next = std::size_t(itemOf(item).place) + 1;
    return next < items.size() ? items[next].get() : nullptr;
}
String RenderAovTree::GetName(void*, void*, void* item) {
    return getText(itemOf(item), nameColumn);
}
Int64 RenderAovTree::GetId(void*, void*, void* item) {
    return reinterpret_cast<std::intptr_t>(item);
}

// ---- How it looks

String RenderAovTree::getText(const Item& item, Int32 column) const {
    const BaseList2D* aov = item.aov;
    if (!aov) return {};
    switch (column) {
    case numberColumn:
        return String::IntToString(item.place);
    case nameColumn:
        return aov->GetName();
    case typeColumn:
        return liveController->findAovInfo(typeOf(aov)).name;
    case subTypeColumn:
        return getSubType(aov);
    default:
        return {};
    }
}

Int32 RenderAovTree::GetColumnWidth(void*, void*, void* item, Int32 column, GeUserArea* area) {
    constexpr Int32 kMargin = 10, kWideMargin = 30;
    if (column == enabledColumn) return area->DrawGetTextWidth("Enabled") + kMargin;
    return area->DrawGetTextWidth(getText(itemOf(item), column)) + (column == numberColumn ? kMargin : kWideMargin);
}
Int32 RenderAovTree::GetHeaderColumnWidth(void*, void*, Int32 column, GeUserArea* area) {
    constexpr Int32 kMargin = 10;
    const auto found = std::ranges::find(columns, column, &Column::id);
    return found == columns.end() ? 0 : area->DrawGetTextWidth(found->name) + kMargin;
}
Int32 RenderAovTree::GetLineHeight(void*, void*, void*, Int32, GeUserArea* area) {
    return Int32(std::max(area->GetFontHeight() * 1.2, kIconSize + 4.0));
}

void RenderAovTree::DrawCell(void*, void*, void* item, Int32 column, const Cell& cell, GeUserArea* area,
                             const GuiColor&) {
    const Bool hasIcon = column == typeColumn && icon->GetBw() > 0;
    if (hasIcon)
        area->DrawBitmap(icon.get(), cell.x, cell.y + 2, kIconSize, kIconSize, 0, 0, icon->GetBw(), icon->GetBh(),
                         blit::blitAlpha | blit::blitScaled);
    area->SetTextColor(itemOf(item).selected ? colorTreeSelected : colorText, colorTransparent);
    area->DrawText(getText(itemOf(item), column), cell.x + (hasIcon ? kIconSpace : kInset),
                   cell.y + (cell.height - area->GetFontHeight()) / 2);
}

Bool RenderAovTree::DrawHeaderCell(void*, void*, Int32 column, const Cell& cell, GeUserArea* area) {
    const auto found = std::ranges::find(columns, column, &Column::id);
    if (found == columns.end()) return false;
    const Int32 right = cell.x + cell.width - 1, bottom = cell.y + cell.height - 1;
    area->SetPen(colorBackground);
    area->FillRect(cell.x, cell.y, right, bottom);
    area->SetTextColor(colorText, colorBackground);
    area->DrawText(found->name, cell.x + kInset, cell.y + (cell.height - area->GetFontHeight()) / 2);
    area->SetPen(colorEdgeLight);
    area->DrawLine(cell.x, cell.y, right, cell.y);
    area->DrawLine(cell.x, cell.y, cell.x, bottom);
    area->SetPen(colorEdgeDark);
    area->DrawLine(right, cell.y, right, bottom);
    area->DrawLine(cell.x, bottom, right, bottom);
    return true;
}

// ---- What the user does. Changes of the list wait until the host is done with its items: the window makes them.

Bool RenderAovTree::IsSelected(void*, void*, void* item) {
    return itemOf(item).selected;
}

void RenderAovTree::Select(void*, void*, void* item, Int32 mode) {
    if (mode == selectMode::selectNew)
        for (const auto& other : items) other->selected = false;
    itemOf(item).selected = mode != selectMode::selectRemove;
    selectionChanged = true;
}

Int32 RenderAovTree::IsChecked(void*, void*, void* item, Int32 column) {
    const Bool on = column == enabledColumn && getPrmBool(itemOf(item).aov, nodes::renderAovParam::enabled, true);
    return on ? checkState::checkOn : checkState::checkOff;
}

// Of a selected AOV: all selected ones.
void RenderAovTree::SetCheck(void*, void*, void* item, Int32 column, Bool on) {
    BaseList2D* aov = itemOf(item).aov;
    if (column != enabledColumn || !aov) return;
    const UndoStep step(aov->GetDocument());
    for (BaseList2D* each : itemOf(item).selected ? getSelected() : std::vector{aov}) {
        recordChange(each);
        each->SetParameter(nodes::renderAovParam::enabled, on);
        each->Message(nodeMessage::changed);
    }
    EventAdd();
}

Int32 RenderAovTree::AcceptDragObject(void*, void*, void* target, Int32 type, void*) {
    if (!target) return dropAnswer::dropNone;
    return type == kDragType ? dropAnswer::dropAcceptedBelow : dropAnswer::dropRefused;
}
void RenderAovTree::InsertObject(void*, void*, void* target, Int32, void*) {
    if (target) SpecialEventAdd(privateMessage::moveAovs, UInt64(itemOf(target).place));
}

void RenderAovTree::CreateContextMenu(void*, void*, void*, Int32, BaseContainer& menu) {
    menu.Clear();
    menu.SetString(copyEntry, "Copy");
    menu.SetString(pasteEntry, "Paste");
    menu.SetString(selectAllEntry, "Select all");
    menu.SetString(selectNoneEntry, "Unselect all");
    menu.SetString(deleteEntry, "Delete");
}

Bool RenderAovTree::ContextMenuCall(void*, void*, void* item, Int32, Int32 id) {
    switch (id) {
    case copyEntry:
        SpecialEventAdd(privateMessage::copyAovs);
        break;
    case pasteEntry: // 0: nothing was under the mouse
        SpecialEventAdd(privateMessage::pasteAovs, item ? UInt64(itemOf(item).place) + 1 : 0);
        break;
    case selectAllEntry:
    case selectNoneEntry:
        SpecialEventAdd(privateMessage::selectAovs, id == selectAllEntry);
        break;
    case deleteEntry:
        SpecialEventAdd(privateMessage::deleteAovs);
        break;
    default:
        break;
    }
    return true;
}

void RenderAovTree::DeletePressed(void*, void*) {
    SpecialEventAdd(privateMessage::deleteAovs);
}

Bool RenderAovTree::HeaderClick(void*, void*, Int32, Bool doubleClick) {
    if (!doubleClick) return true;
    std::vector<BaseContainer> entries;
    for (const Column& column : columns) {
        BaseContainer& entry = entries.emplace_back();
        entry.SetString(presetEntry::name, column.name);
        entry.SetInt32(presetEntry::id, column.id);
        entry.SetBool(presetEntry::ticked, column.visible);
    }
    PresetListDialog(PresetListDialog::tickEntries, entries).openModal();
    for (std::size_t i = 0; i < columns.size(); ++i) columns[i].visible = entries[i].GetBool(presetEntry::ticked);
    return columnsChanged = true;
}
