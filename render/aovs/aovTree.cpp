/*
 * Shows the render AOVs of a video post as rows and turns what the user does with them into
 * changes or requests. rebuild makes one row for each AOV and carries the selection over; the base
 * class then asks for text, pictures and check marks row by row. Switching an AOV on or off is
 * done here at once, with undo. Moving, copying, pasting, deleting and selecting from the menu are
 * only posted as special events, and the rows follow when select or rebuild is called.
 */
#include "render/aovs/aovTree.h"

#include "catalogues/choices.h"
#include "catalogues/nodes/ids.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "render/aovs/aov.h"
#include "render/aovs/aovList.h"

#include <algorithm>

using Lumora::NodeType;

namespace {

enum ColumnId : Int32 {
    numberColumn = fourCC("numb"),
    enabledColumn = fourCC("enab"),
    nameColumn = fourCC("tree"),
    typeColumn = fourCC("type"),
    subTypeColumn = fourCC("styp"),
};
enum MenuEntry : Int32 { copyEntry = 1001, pasteEntry, selectAllEntry, selectNoneEntry, deleteEntry };
NodeType typeOf(const BaseList2D* aov) {
    return NodeType(getPrmInt(aov, nodes::renderAovParam::type, 0));
}

String getSubType(const BaseList2D* aov) {
    using namespace nodes::renderAovParam;
    // The offset turns stored numbers into shown ones. Light 0 is the sun and 1 the ambient light,
    // so lamps start at 2: a stored 5 reads "Light 4". A custom AOV with index 0 reads "ID=1".
    const auto number = [&](Int32 id, Int32 offset) { return numberText(getPrmInt(aov, id, 0) + offset); };
    switch (typeOf(aov)) {
    case NodeType::lightAov:
    case NodeType::lightDirectAov:
    case NodeType::lightIndirectAov: {
        const Int32 light = getPrmInt(aov, lightId, 0);
        return light == 0 ? String("Sunlight") : light == 1 ? String("Ambient") : "Light " + number(lightId, -1);
    }
    case NodeType::cryptomatteAov:
        return choices::getLabel(choices::kCryptomatteTypes, getPrmInt(aov, cryptomatteType, 0));
    case NodeType::customAov:
    case NodeType::globalTextureAov:
        return "ID=" + number(nodes::renderAovParam::index, 1);
    default:
        return {};
    }
}

} // namespace

// ---- Items

RenderAovTree::RenderAovTree()
    : ListTree({{numberColumn, treeColumn::treeColumnDrawn, "#"},
                {enabledColumn, treeColumn::treeColumnCheck, "Enabled"},
                {nameColumn, treeColumn::treeColumnDrawn, "Name"},
                {typeColumn, treeColumn::treeColumnDrawn, "AOV"},
                {subTypeColumn, treeColumn::treeColumnDrawn, "Sub-type"}}) {
    icon->Init(GeGetPluginPath() + "res" + "32x" + "rndaov.png");
}

// Hands the base class plain pointers while `items` stays the owner. Every change of `items` must
// be followed by this call before the rows are used again, or the base class would hold rows that
// are gone.
void RenderAovTree::showItems() {
    std::vector<Row*> rows;
    for (const auto& item : items) rows.push_back(item.get());
    setRows(std::move(rows));
}

void RenderAovTree::rebuild(const BaseVideoPost* videoPost) {
    // The selection is kept in the rows themselves, so it has to be noted before they are
    // destroyed. AOVs are matched by node, not by place, and thus stay selected when they move.
    const std::vector<BaseList2D*> selected = getSelected();
    items.clear();
    // An empty place in the video post gives no row.
    for (Int32 place = 0; place < getAovCount(videoPost); ++place)
        if (BaseList2D* aov = ::getAov(videoPost, place)) {
            Item& item = *items.emplace_back(std::make_unique<Item>());
            item.aov = aov;
            item.selected = std::ranges::find(selected, aov) != selected.end();
        }
    // Both lists are in row order, so a new order of the selected AOVs counts as a change too: A,
    // B against B, A. The |= keeps a change that was noted earlier and not yet dealt with.
    selectionChanged |= getSelected() != selected; // some have gone
    showItems();
}

void RenderAovTree::clear() {
    items.clear();
    showItems();
}

void RenderAovTree::select(const std::vector<BaseList2D*>& aovs) {
    // Replaces the selection instead of adding to it: an empty list unselects everything, and AOVs
    // without a row are ignored.
    for (const auto& item : items) item->selected = std::ranges::find(aovs, item->aov.get()) != aovs.end();
    selectionChanged = true;
    showItems();
}

std::vector<BaseList2D*> RenderAovTree::getSelected() const {
    std::vector<BaseList2D*> selected;
    // A row whose link no longer gives a node is left out even when it is marked as selected.
    for (const auto& item : items)
        if (BaseList2D* aov = item->aov; aov && item->selected) selected.push_back(aov);
    return selected;
}

BaseList2D* RenderAovTree::getAov(Int32 place) const {
    // getRow tells whether the place exists; the index into `items` is valid because showItems
    // passes the rows on in the same order.
    return getRow(place) ? items[std::size_t(place)]->aov.get() : nullptr;
}

String RenderAovTree::GetName(void*, void*, void* item) {
    return getText(itemOf(item), nameColumn);
}

// ---- How it looks

String RenderAovTree::getText(const Row& row, Int32 column) const {
    const BaseList2D* aov = static_cast<const Item&>(row).aov;
    if (!aov) return {};
    switch (column) {
    case numberColumn:
        return numberText(row.place);
    case nameColumn:
        return aov->GetName();
    case typeColumn:
        // A type outside the table shows the name of a default AovInfo.
        return findAovInfo(typeOf(aov)).name;
    case subTypeColumn:
        return getSubType(aov);
    default:
        return {};
    }
}

BaseBitmap* RenderAovTree::getPicture(const Row&, Int32 column) const {
    return column == typeColumn ? icon.get() : nullptr;
}

// ---- What the user does. Changes of the list wait until the host is done with its items: the window makes them.

Int32 RenderAovTree::IsChecked(void*, void*, void* item, Int32 column) {
    // An AOV that lacks the parameter counts as enabled. Columns other than the check box report
    // off.
    const Bool on = column == enabledColumn && getPrmBool(itemOf(item).aov, nodes::renderAovParam::enabled, true);
    return on ? checkState::checkOn : checkState::checkOff;
}

// Of a selected AOV: all selected ones.
void RenderAovTree::SetCheck(void*, void*, void* item, Int32 column, Bool on) {
    BaseList2D* aov = itemOf(item).aov;
    if (column != enabledColumn || !aov) return;
    // One step spans the loop, so a single undo reverts the switch for all selected AOVs. The list
    // itself does not change here, which is why this need not wait for the window.
    const UndoStep step(aov->GetDocument());
    for (BaseList2D* each : itemOf(item).selected ? getSelected() : std::vector{aov}) {
        // Must come before the parameter is set, so that undo has the old value to return to.
        recordChange(each);
        each->SetParameter(nodes::renderAovParam::enabled, on);
        each->Message(nodeMessage::changed);
    }
    EventAdd();
}

Int32 RenderAovTree::AcceptDragObject(void*, void*, void* target, Int32 type, void*) {
    // Drops are taken only on a row, and only from drags with this tree's own type.
    if (!target) return dropAnswer::dropNone;
    return type == kDragType ? dropAnswer::dropAcceptedBelow : dropAnswer::dropRefused;
}
void RenderAovTree::InsertObject(void*, void*, void* target, Int32, void*) {
    // Sends the place of the row under the mouse, not its pointer, since rows may be rebuilt
    // before the event arrives.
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
        // The place is shifted by one to keep 0 free: pasting on the first row sends 1, on the
        // fifth 5.
        SpecialEventAdd(privateMessage::pasteAovs, item ? UInt64(itemOf(item).place) + 1 : 0);
        break;
    case selectAllEntry:
    case selectNoneEntry:
        // One event serves both entries: 1 selects all, 0 none.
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
    // A single click is accepted without effect; a double click opens the choice of columns and
    // passes on its result.
    return !doubleClick || chooseColumns();
}
