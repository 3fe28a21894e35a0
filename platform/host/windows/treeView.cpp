/*
 * Shows a tree whose items belong to the program and turns mouse and keyboard input into calls on
 * its TreeViewFunctions. For drawing and for input alike, rows() walks the open items into a flat
 * list, columns() measures widths from that list, and rowAt and columnAt find what lies under a
 * point. Nearly every call on the functions may change the tree, so SetRoot and Refresh raise
 * `generation`, and handlers compare it before they touch an item again. The first part holds the
 * base answers, which leave the decisions to the tree.
 */
#include <algorithm>
#include <map>

#include "c4d/listView.h"
#include "c4d/menu.h"
#include "platform/host/windows/gadget.h"
#include "platform/host/windows/lists.h"
#include "platform/host/windows/pointer.h"

// ---- What the functions answer when nobody overrides them

void* TreeViewFunctions::GetFirst(void*, void*) {
    return nullptr;
}
void* TreeViewFunctions::GetDown(void*, void*, void*) {
    return nullptr;
}
void* TreeViewFunctions::GetNext(void*, void*, void*) {
    return nullptr;
}
void* TreeViewFunctions::GetPred(void*, void*, void*) {
    return nullptr;
}
Int32 TreeViewFunctions::GetColumnWidth(void*, void*, void*, Int32, GeUserArea*) {
    return 0;
}
// Negative, so that it loses against any measured cell when the widest is taken in columns().
Int32 TreeViewFunctions::GetHeaderColumnWidth(void*, void*, Int32, GeUserArea*) {
    return -1;
}
Int32 TreeViewFunctions::GetLineHeight(void*, void*, void*, Int32, GeUserArea* area) {
    return area->GetFontHeight() + 2;
}
Int32 TreeViewFunctions::GetHeaderHeight(void*, void*, GeUserArea*) {
    return 24;
}
void TreeViewFunctions::DrawCell(void*, void*, void*, Int32, const Cell&, GeUserArea*, const GuiColor&) {}
Bool TreeViewFunctions::DrawHeaderCell(void*, void*, Int32, const Cell&, GeUserArea*) {
    return false;
}
Bool TreeViewFunctions::IsSelected(void*, void*, void*) {
    return false;
}
void TreeViewFunctions::Select(void*, void*, void*, Int32) {}
Bool TreeViewFunctions::IsOpened(void*, void*, void*) {
    return false;
}
void TreeViewFunctions::Open(void*, void*, void*, Bool) {}
String TreeViewFunctions::GetName(void*, void*, void*) {
    return {};
}
// The address serves as the id, so it holds only as long as the item stays where it is.
Int64 TreeViewFunctions::GetId(void*, void*, void* item) {
    return Int64(reinterpret_cast<std::intptr_t>(item));
}
Int32 TreeViewFunctions::IsChecked(void*, void*, void*, Int32) {
    return 0;
}
void TreeViewFunctions::SetCheck(void*, void*, void*, Int32, Bool) {}
// With this answer TreeArea::drag gives up before it polls the mouse.
Int32 TreeViewFunctions::GetDragType(void*, void*, void*) {
    return dropAnswer::dropNone;
}
Int32 TreeViewFunctions::AcceptDragObject(void*, void*, void*, Int32, void*) {
    return dropAnswer::dropRefused;
}
void TreeViewFunctions::InsertObject(void*, void*, void*, Int32, void*) {}
void TreeViewFunctions::CreateContextMenu(void*, void*, void*, Int32, BaseContainer&) {}
// False lets showMenu go on to its own fold and unfold entries.
Bool TreeViewFunctions::ContextMenuCall(void*, void*, void*, Int32, Int32) {
    return false;
}
Bool TreeViewFunctions::InputEvent(void*, void*, GeUserArea*, const BaseContainer&) {
    return false;
}
// False lets pressLeft go on with checking, folding, selecting and dragging.
Bool TreeViewFunctions::MouseDown(void*, void*, void*, Int32, const MouseInfo&) {
    return false;
}
Bool TreeViewFunctions::DoubleClick(void*, void*, void*, Int32, const MouseInfo&) {
    return false;
}
Bool TreeViewFunctions::TestColumn(void*, void*, Int32 column) {
    return column != fourCC("tree");
}
void TreeViewFunctions::DeletePressed(void*, void*) {}
Bool TreeViewFunctions::HeaderClick(void*, void*, Int32, Bool) {
    return false;
}

namespace {

constexpr Int32 kIndent = 16, kFoldMark = 14, kOwnWidth = 80, kBar = 8;
constexpr Int32 kFold = fourCC("fold"), kUnfold = fourCC("unfo"); // the host's own menu entries

// One visible item. `y` is in the area's own coordinates with scrolling already taken off, so it
// is negative for rows above the view.
struct Row {
    void* item;
    Int32 depth;
    Int32 y, height;
    Bool hasChildren;
};

// `x` has the sideways scrolling already taken off.
struct Column {
    Int32 id, type;
    Int32 x, width;
};

Bool isTreeColumn(Int32 type) {
    return type == treeColumn::treeColumnTree || type == treeColumn::treeColumnHost;
}

} // namespace

// The tree holds no items between two calls: rows are asked for whenever they are needed.
class TreeArea : public GeUserArea {
public:
    void* root = nullptr;
    void* userData = nullptr;
    TreeViewFunctions* functions = nullptr;
    BaseContainer columnTypes;
    UInt64 generation = 0; // grows when old items may be gone

    // Remembered widths otherwise only grow, so they have to be dropped when root or columns
    // change.
    void forgetWidths() { widths.clear(); }

    Bool GetMinSize(Int32& width, Int32& height) override {
        width = 160;
        height = 100;
        return true;
    }

    void DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer&) override;
    Bool InputEvent(const BaseContainer& message) override;

private:
    std::vector<Row> rows() { return rows(GetHeight()); } // down to the last one in view
    std::vector<Row> rows(Int32 end);
    std::vector<Column> columns(const std::vector<Row>& rows);
    void addRows(std::vector<Row>& rows, void* item, Int32 depth, Int32 end);
    Int32 longestScroll();
    Int32 headerHeight() { return functions->GetHeaderHeight(root, userData, this); }
    void drawCell(const Row& row, const Column& column, Bool selected);
    void pressLeft(const BaseContainer& message, Int32 x, Int32 y);
    void showMenu(const Row* row, const Column* column);
    void select(void* item, Int32 qualifier);
    void selectUpTo(void* item, Bool adds);
    Bool drag(void* item); // false: the button came up over the same item
    const Row* rowAt(const std::vector<Row>& rows, Int32 y) const;
    const Column* columnAt(const std::vector<Column>& columns, Int32 x) const;
    Int32 hiddenWidth() const { return std::max(wholeWidth - GetWidth(), 0); }
    void drawBar();
    void dragBar(Int32 start);

    Int32 scroll = 0, scrollX = 0;
    Int32 wholeWidth = 0;          // of the columns
    std::map<Int32, Int32> widths; // of columns, by the cells that were in view so far
    void* anchor = nullptr;        // chosen last, where a row of items begins; only compared, for it may be gone
};

struct TreeViewGui::State {
    TreeArea area;
};

struct TreeAccess {
    static GeUserArea& area(TreeViewGui& tree) { return tree.state->area; }
};
GeUserArea& treeArea(TreeViewGui& tree) {
    return TreeAccess::area(tree);
}

TreeViewGui::TreeViewGui(Int32 guiId, const BaseContainer& settings)
    : BaseCustomGui(guiId, settings), state(std::make_unique<State>()) {}
// Stands here because destroying the state needs the complete State type.
TreeViewGui::~TreeViewGui() = default;

// Each entry of the container is a column: its id is the column's id, its value the column's type.
void TreeViewGui::SetLayout(Int32, const BaseContainer& columns) {
    state->area.columnTypes = columns;
    state->area.forgetWidths();
}

// Null functions are allowed and leave an empty tree, which is why drawing and input check for
// them. Raising the generation tells a handler that is still running, and may have caused this
// call, that its items can be gone.
Bool TreeViewGui::SetRoot(void* root, TreeViewFunctions* functions, void* userData) {
    state->area.root = root;
    state->area.functions = functions;
    state->area.userData = userData;
    state->area.forgetWidths();
    ++state->area.generation;
    return functions != nullptr;
}

void TreeViewGui::Refresh() {
    ++state->area.generation;
    state->area.Redraw();
}

// ---- Rows and columns

void TreeArea::addRows(std::vector<Row>& rows, void* item, Int32 depth, Int32 end) {
    // Goes through siblings in a loop and through children by recursion, so the rows come out from
    // top to bottom.
    for (; item; item = functions->GetNext(root, userData, item)) {
        // Rows above the view are still walked, since their heights decide where the visible ones
        // lie. Once the last row reaches `end`, this test stops the outer levels too.
        if (!rows.empty() && rows.back().y + rows.back().height >= end) return;
        Int32 height = 0;
        // A row is as high as the highest line that one of its columns asks for.
        for (Int32 i = 0; i < std::max(columnTypes.GetCount(), 1); ++i)
            height = std::max(height, functions->GetLineHeight(root, userData, item, columnTypes.GetIndexId(i), this));
        void* down = functions->GetDown(root, userData, item);
        // With a header of 24 and a scroll of 30 the first row starts at -6; if it is 20 high, the
        // next starts at 14.
        const Int32 y = rows.empty() ? headerHeight() - scroll : rows.back().y + rows.back().height;
        rows.push_back({item, depth, y, height, down != nullptr});
        if (down && functions->IsOpened(root, userData, item)) addRows(rows, down, depth + 1, end);
    }
}

// With INT32_MAX as `end` the list covers all unfolded rows, in view or not.
std::vector<Row> TreeArea::rows(Int32 end) {
    std::vector<Row> rows;
    if (functions) addRows(rows, functions->GetFirst(root, userData), 0, end);
    return rows;
}

// Walks the whole tree and adds `scroll` back, because the rows have it taken off. With a header
// of 24, ten rows of 20, a height of 100 and a scroll of 50, the last row ends at 174, so the
// result is 174 + 50 - 100 = 124. The bar at the bottom adds 8 when it shows.
Int32 TreeArea::longestScroll() {
    const std::vector<Row> all = rows(INT32_MAX);
    const Int32 below = hiddenWidth() > 0 ? kBar : 0;
    return all.empty() ? 0 : std::max(all.back().y + all.back().height + scroll + below - GetHeight(), 0);
}

// Besides the list this updates `widths`, `wholeWidth` and `scrollX`, so hiddenWidth() is up to
// date only after a call.
std::vector<Column> TreeArea::columns(const std::vector<Row>& rows) {
    std::vector<Column> columns;
    Int32 x = 0;
    for (Int32 i = 0; functions && i < columnTypes.GetCount(); ++i) {
        const Int32 id = columnTypes.GetIndexId(i), type = columnTypes.GetIndexData(i)->GetInt32();
        // Starting from the widest cell seen so far keeps columns from shrinking and jumping as
        // wide rows scroll out of view.
        Int32& widest = widths[id];
        Int32 width = std::max(widest, functions->GetHeaderColumnWidth(root, userData, id, this));
        for (const Row& row : rows) {
            if (row.y + row.height <= 0) continue;
            Int32 cell = functions->GetColumnWidth(root, userData, row.item, id, this);
            if (type == treeColumn::treeColumnHost)
                cell = std::max(cell, DrawGetTextWidth(functions->GetName(root, userData, row.item)) + 4);
            // A cell of 50 at depth 2 needs 50 + 2 * 16 + 14 = 96.
            if (isTreeColumn(type)) cell += row.depth * kIndent + kFoldMark;
            width = std::max(width, cell);
        }
        // Stored before the fallback is applied, so a stand-by width of 80 is not remembered and
        // cannot hold a column wider than its cells once there are some.
        widest = width;
        if (width <= 0) width = type == treeColumn::treeColumnCheck ? kIndent + 4 : kOwnWidth;
        columns.push_back({id, type, x, width});
        x += width;
    }
    wholeWidth = x;
    // The wheel and the bar change `scrollX` without checking it; here it is brought into range.
    // This needs the new `wholeWidth`, and the columns can only be shifted afterwards.
    scrollX = std::clamp(scrollX, 0, hiddenWidth());
    for (Column& column : columns) column.x -= scrollX;
    return columns;
}

// The result points into the list that was passed, so the caller has to keep that list. A point on
// the border of two rows belongs to the lower one.
const Row* TreeArea::rowAt(const std::vector<Row>& rows, Int32 y) const {
    const auto found =
        std::find_if(rows.begin(), rows.end(), [&](const Row& row) { return y >= row.y && y < row.y + row.height; });
    return found == rows.end() ? nullptr : &*found;
}

const Column* TreeArea::columnAt(const std::vector<Column>& columns, Int32 x) const {
    const auto found = std::ranges::find_if(
        columns, [&](const Column& column) { return x >= column.x && x < column.x + column.width; });
    return found == columns.end() ? nullptr : &*found;
}

// ---- Drawing

void TreeArea::drawCell(const Row& row, const Column& column, Bool selected) {
    TreeViewFunctions::Cell cell{column.x, row.y, column.width, row.height};
    const GuiColor background = selected ? hostColor::colorSelection : hostColor::colorEdit;
    if (isTreeColumn(column.type)) {
        const Int32 indent = row.depth * kIndent;
        if (row.hasChildren) {
            const Float x = cell.x + indent + 2, y = cell.y + cell.height / 2.0;
            SetPen(hostColor::colorText);
            if (functions->IsOpened(root, userData, row.item)) { // points down, else to the right
                DrawLine(x, y - 2, x + 4, y + 2);
                DrawLine(x + 4, y + 2, x + 8, y - 2);
            } else {
                DrawLine(x + 2, y - 4, x + 6, y);
                DrawLine(x + 6, y, x + 2, y + 4);
            }
        }
        // The room for the mark is left free on rows without children too, so that names of one
        // depth line up.
        cell.x += indent + kFoldMark;
        cell.width -= indent + kFoldMark;
    }
    if (column.type == treeColumn::treeColumnHost) {
        SetTextColor(selected ? hostColor::colorTreeSelected : hostColor::colorTreeText);
        DrawText(functions->GetName(root, userData, row.item), cell.x, cell.y + (cell.height - GetFontHeight()) / 2);
    }
    if (column.type == treeColumn::treeColumnCheck) {
        const Int32 x = cell.x + (cell.width - 12) / 2, y = cell.y + (cell.height - 12) / 2;
        SetPen(hostColor::colorText);
        DrawFrame(x, y, x + 11, y + 11);
        if (functions->IsChecked(root, userData, row.item, column.id) == checkState::checkOn)
            FillRect(x + 3, y + 3, x + 8, y + 8);
    }
    // Called last, with the cell that remains beside indent and mark, so the program can draw over
    // what the host has put there.
    functions->DrawCell(root, userData, row.item, column.id, cell, this, background);
}

void TreeArea::DrawMsg(Int32 x1, Int32 y1, Int32 x2, Int32 y2, const BaseContainer& message) {
    if (message.GetInt32(drawEntry::reason)) return;
    SetPen(hostColor::colorEdit);
    FillRect(x1, y1, x2, y2);
    if (!functions) return;
    const std::vector<Row> all = rows();
    // Needs the rows first, since it measures their cells.
    const std::vector<Column> shown = columns(all);
    const Int32 header = headerHeight();
    for (const Row& row : all) {
        if (row.y + row.height <= header || row.y >= GetHeight()) continue;
        const Bool selected = functions->IsSelected(root, userData, row.item);
        if (selected) {
            SetPen(hostColor::colorSelection);
            FillRect(0, row.y, GetWidth(), row.y + row.height - 1);
        }
        for (const Column& column : shown) drawCell(row, column, selected);
    }
    // The header comes after the rows because the first visible row may reach up beneath it and
    // has to be covered.
    SetPen(hostColor::colorBackground);
    FillRect(0, 0, GetWidth(), header - 1);
    for (const Column& column : shown)
        functions->DrawHeaderCell(root, userData, column.id, {column.x, 0, column.width, header}, this);
    if (hiddenWidth() > 0) drawBar();
}

void TreeArea::drawBar() {
    const Int32 top = GetHeight() - kBar, width = GetWidth();
    // Multiplies in 64 bits to stay clear of overflow. The division relies on drawBar being called
    // only when something is hidden, so `wholeWidth` is above zero. A view of 200 on columns of
    // 500, scrolled by 100, gets a bar from 40 to 120.
    const auto toBar = [&](Int32 x) { return Int32(Int64(x) * width / wholeWidth); };
    SetPen(hostColor::colorEdit);
    FillRect(0, top, width, GetHeight());
    SetPen(hostColor::colorEdgeLight);
    FillRect(toBar(scrollX), top + 1, toBar(scrollX + width), GetHeight() - 2);
}

// ---- Input

void TreeArea::dragBar(Int32 start) {
    const Int32 before = scrollX;
    BaseContainer input;
    while (GetInputState(inputDevice::mouse, mouseChannel::mouseLeft, input) &&
           input.GetInt32(inputEntry::BFM_INPUT_VALUE)) {
        Int32 x = input.GetInt32(inputEntry::BFM_INPUT_X), y = input.GetInt32(inputEntry::BFM_INPUT_Y);
        Global2Local(x, y);
        // Reckons from where the drag began, not from the last step, so rounding does not add up.
        // In a view of 200 on columns of 500, moving the pointer by 10 scrolls by 25.
        scrollX = before + (x - start) * wholeWidth / std::max(GetWidth(), 1);
        Redraw();
    }
}

Bool TreeArea::InputEvent(const BaseContainer& message) {
    if (!functions) return false;
    const UInt64 before = generation;
    // The program sees every event before the tree does. It may set a new root here, hence the
    // generation taken before.
    const Bool taken = functions->InputEvent(root, userData, this, message);
    const Int32 channel = message.GetInt32(inputEntry::BFM_INPUT_CHANNEL);
    if (message.GetInt32(inputEntry::BFM_INPUT_DEVICE) == inputDevice::keyboard) {
        // The delete key reaches DeletePressed only when the program has not already used it.
        const Bool deletes = !taken && channel == key::keyDelete;
        if (deletes) functions->DeletePressed(root, userData);
        return taken || deletes;
    }
    if (!functions || generation != before) return true;
    Int32 x = message.GetInt32(inputEntry::BFM_INPUT_X), y = message.GetInt32(inputEntry::BFM_INPUT_Y);
    Global2Local(x, y);
    if (channel == mouseChannel::mouseWheel) {
        const Int32 way = message.GetInt32(inputEntry::BFM_INPUT_VALUE) * GetFontHeight() * 3;
        // Sideways scrolling is limited later in columns(). The vertical one has no such place and
        // must be limited here, at the price of walking the whole tree.
        if (message.GetInt32(inputEntry::BFM_INPUT_QUALIFIER) & qualifier::qualifierShift)
            scrollX -= way;
        else
            scroll = std::clamp(scroll - way, 0, longestScroll());
        Redraw();
    } else if (channel == mouseChannel::mouseLeft) {
        pressLeft(message, x, y);
    } else if (channel == mouseChannel::mouseRight) {
        // Both lists need names, because showMenu gets pointers into them.
        const std::vector<Row> all = rows();
        const std::vector<Column> shown = columns(all);
        showMenu(rowAt(all, y), columnAt(shown, x));
    }
    return true;
}

void TreeArea::pressLeft(const BaseContainer& message, Int32 x, Int32 y) {
    const Bool doubleClick = message.GetBool(inputEntry::BFM_INPUT_DOUBLECLICK);
    const Int32 qualifier = message.GetInt32(inputEntry::BFM_INPUT_QUALIFIER);
    const std::vector<Row> all = rows();
    // Must come before the bar is tested, for it brings `wholeWidth` up to date.
    const std::vector<Column> shown = columns(all);
    // The bar lies over the rows, so it takes the press before any row can.
    if (hiddenWidth() > 0 && y >= GetHeight() - kBar) return dragBar(x);
    const Column* column = columnAt(shown, x);
    const Int32 columnId = column ? column->id : 0;
    if (y < headerHeight()) {
        functions->HeaderClick(root, userData, columnId, doubleClick);
        return;
    }

    const Row* row = rowAt(all, y);
    TreeViewFunctions::MouseInfo info{x, y, {}, mouseChannel::mouseLeft, qualifier};
    if (row && columnId) info.cell = {column->x, row->y, column->width, row->height};
    void* item = row ? row->item : nullptr;
    const UInt64 before = generation;
    // The functions are asked in turn, and any of them may replace the root or refresh. After that
    // `item` must not be passed on, so this is asked after such calls.
    const auto stillThere = [&] { return functions && generation == before; };
    // Also called with a null item for a press below the last row, so that the program can react
    // to empty space.
    if (functions->MouseDown(root, userData, item, row ? columnId : 0, info) || !stillThere()) return;
    if (doubleClick) {
        functions->DoubleClick(root, userData, item, columnId, info);
        if (!stillThere()) return;
    }
    if (!item) return;
    // A click anywhere in the cell switches the check, not just one on the box.
    if (columnId && column->type == treeColumn::treeColumnCheck) {
        const Bool on = functions->IsChecked(root, userData, item, columnId) == checkState::checkOn;
        functions->SetCheck(root, userData, item, columnId, !on);
    } else if (const Int32 mark = row->depth * kIndent; columnId && isTreeColumn(column->type) && row->hasChildren &&
                                                        x - column->x >= mark && x - column->x < mark + kFoldMark) {
        functions->Open(root, userData, item, !functions->IsOpened(root, userData, item));
    } else {
        // Of several selected ones all are dragged, so only the end of the click tells that one was meant.
        const Bool isPlain = !(qualifier & (qualifier::qualifierCtrl | qualifier::qualifierShift));
        // True for a plain press on a selected item. Selecting it at once would drop the others
        // before they could be dragged.
        const Bool waits = isPlain && functions->IsSelected(root, userData, item);
        if (!waits) select(item, qualifier);
        const Bool isDragged = stillThere() && drag(item);
        // drag() returns false if the pointer never left the item, so the press was a click after
        // all and the item becomes the only selected one.
        if (waits && !isDragged && stillThere()) select(item, qualifier);
    }
    Redraw();
}

void TreeArea::select(void* item, Int32 qualifier) {
    const Bool adds = qualifier & qualifier::qualifierCtrl;
    // Leaves the anchor alone, so several clicks with Shift all reach from the same item.
    if (qualifier & qualifier::qualifierShift) return selectUpTo(item, adds);
    anchor = item;
    // With Ctrl a selected item is taken out and another one added.
    const Bool removes = adds && functions->IsSelected(root, userData, item);
    functions->Select(root, userData, item,
                      removes ? selectMode::selectRemove
                      : adds  ? selectMode::selectAdd
                              : selectMode::selectNew);
}

// From the item that was chosen last.
void TreeArea::selectUpTo(void* item, Bool adds) {
    // The anchor may have been scrolled out of view, so all unfolded rows are needed.
    const std::vector<Row> all = rows(INT32_MAX);
    const auto placeOf = [&](const void* wanted) { return std::ranges::find(all, wanted, &Row::item); };
    auto from = placeOf(anchor), to = placeOf(item);
    // The anchor may have been deleted or folded away. Then the clicked item becomes the new
    // anchor and the range is that one row.
    if (from == all.end()) from = placeOf(anchor = item);
    if (to < from) std::swap(from, to);
    const UInt64 before = generation;
    for (auto row = from; row <= to && functions && generation == before; ++row)
        functions->Select(root, userData, row->item,
                          row == from && !adds ? selectMode::selectNew : selectMode::selectAdd);
}

// Follows the pointer until the button is up; the row below it is asked whether it takes the item.
Bool TreeArea::drag(void* item) {
    const UInt64 before = generation;
    const Int32 type = functions->GetDragType(root, userData, item);
    // The caller then treats the press as a click.
    if (type == dropAnswer::dropNone) return false;
    Bool moved = false;
    void* target = nullptr;
    Int32 accepted = dropAnswer::dropRefused;
    BaseContainer input;
    while (generation == before && GetInputState(inputDevice::mouse, mouseChannel::mouseLeft, input) &&
           input.GetInt32(inputEntry::BFM_INPUT_VALUE)) {
        Int32 x = input.GetInt32(inputEntry::BFM_INPUT_X), y = input.GetInt32(inputEntry::BFM_INPUT_Y);
        Global2Local(x, y);
        // Asked anew at each step, for the functions may have changed the tree since the last one.
        const std::vector<Row> all = rows();
        const Row* below = rowAt(all, y);
        target = below ? below->item : nullptr;
        // Stays true when the pointer comes back, so leaving an item and returning to it is no
        // click.
        moved |= target != item;
        // An item is never offered to itself. Over empty space the program is asked with a null
        // target.
        accepted =
            target == item ? dropAnswer::dropRefused : functions->AcceptDragObject(root, userData, target, type, item);
    }
    // Uses the answer for the last place with the button down. If the generation has changed, both
    // target and item may be gone, and nothing is inserted.
    if (generation == before && accepted > 0) functions->InsertObject(root, userData, target, type, item);
    return moved;
}

void TreeArea::showMenu(const Row* row, const Column* column) {
    void* item = row ? row->item : nullptr;
    const Int32 columnId = column ? column->id : 0;
    BaseContainer menu;
    // The host's own entries come first and only for rows that can be folded; the program adds to
    // the same container.
    if (row && row->hasChildren) {
        menu.SetString(kFold, "Fold");
        menu.SetString(kUnfold, "Unfold");
    }
    functions->CreateContextMenu(root, userData, item, columnId, menu);
    const UInt64 before = generation;
    // An empty menu is not shown at all and counts as dismissed.
    const Int32 chosen =
        menu.GetCount() ? ShowPopupMenu(nullptr, mousePosition::MOUSEPOS, mousePosition::MOUSEPOS, menu) : 0;
    // The order matters: the generation is compared before the item is passed on. The program gets
    // the first say even on the host's own entries, and its true ends the matter.
    if (!chosen || generation != before || functions->ContextMenuCall(root, userData, item, columnId, chosen)) return;
    if (item && (chosen == kFold || chosen == kUnfold)) functions->Open(root, userData, item, chosen == kUnfold);
}
