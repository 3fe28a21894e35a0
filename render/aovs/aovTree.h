// The render AOVs of a document as a list with columns: to select, switch, order and copy them.
#pragma once

#include "c4d.h"
#include "core/nodes/linkTo.h"

#include <memory>
#include <vector>

class RenderAovTree : public TreeViewFunctions {
public:
    struct Item {
        LinkTo<BaseList2D> aov;
        Int32 place = 0; // among the items
        Bool selected = false;
    };
    struct Column {
        Int32 id, type;
        const char* name;
        Bool visible = true;
    };

    Bool attach(TreeViewGui* newView); // false: the host refuses it
    void showColumns();
    void rebuild(const BaseVideoPost* videoPost); // selected AOVs stay selected; null: empty
    void clear();
    void select(const std::vector<BaseList2D*>& aovs);

    std::vector<BaseList2D*> getSelected() const; // in their order
    BaseList2D* getAov(Int32 place) const;        // null: there is none

    Bool selectionChanged = false, columnsChanged = false; // until the window has followed

    void* GetFirst(void* root, void* userData) override;
    void* GetNext(void* root, void* userData, void* item) override;
    Int32 GetColumnWidth(void* root, void* userData, void* item, Int32 column, GeUserArea* area) override;
    Int32 GetHeaderColumnWidth(void* root, void* userData, Int32 column, GeUserArea* area) override;
    Int32 GetLineHeight(void* root, void* userData, void* item, Int32 column, GeUserArea* area) override;
    Int32 GetHeaderHeight(void*, void*, GeUserArea*) override { return 24; }
    void DrawCell(void* root, void* userData, void* item, Int32 column, const Cell& cell, GeUserArea* area,
                  const GuiColor& background) override;
    Bool DrawHeaderCell(void* root, void* userData, Int32 column, const Cell& cell, GeUserArea* area) override;
    Bool IsSelected(void* root, void* userData, void* item) override;
    void Select(void* root, void* userData, void* item, Int32 mode) override;
    String GetName(void* root, void* userData, void* item) override;
    Int64 GetId(void* root, void* userData, void* item) override;
    Int32 IsChecked(void* root, void* userData, void* item, Int32 column) override;
    void SetCheck(void* root, void* userData, void* item, Int32 column, Bool on) override;
    Int32 GetDragType(void*, void*, void*) override { return kDragType; }
    Int32 AcceptDragObject(void* root, void* userData, void* target, Int32 type, void* dragged) override;
    void InsertObject(void* root, void* userData, void* target, Int32 type, void* dragged) override;
    void CreateContextMenu(void* root, void* userData, void* item, Int32 column, BaseContainer& menu) override;
    Bool ContextMenuCall(void* root, void* userData, void* item, Int32 column, Int32 id) override;
    void DeletePressed(void* root, void* userData) override;
    Bool HeaderClick(void* root, void* userData, Int32 column, Bool doubleClick) override;

private:
    static constexpr Int32 kDragType = 1;
    String getText(const Item& item, Int32 column) const;

    TreeViewGui* view = nullptr; // the window's
    std::vector<std::unique_ptr<Item>> items;
    std::vector<Column> columns;
    AutoFree<BaseBitmap> icon{BaseBitmap::Alloc()};
};
