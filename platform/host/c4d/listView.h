// Lists and trees in windows.
#pragma once

#include <memory>

#include "c4d/customGui.h"

// Rows of a list gadget, each a container by column id; further entries are kept. Rows may come before the columns.
class SimpleListView {
public:
    SimpleListView();
    ~SimpleListView();

    Bool Attach(SubDialog& dialog, Int32 id);
    void SetLayout(Int32 columnCount, const BaseContainer& columns); // column id -> a listColumn type
    void SetRow(Int32 row, const BaseContainer& values);
    void RemoveRow(Int32 row);
    Int32 GetRowCount() const;
    Int32 GetRowId(Int32 line) const; // -1 past the end
    Bool GetRow(Int32 row, BaseContainer& values) const;
    void SelectRows(const Int32* rows, Int32 count);
    Int32 GetSelectedRow() const; // the first one, -1: none
    void ShowRow(Int32 row);
    void DataChanged();

private:
    std::shared_ptr<struct ListRows> rows; // shared with the gadget
};

// What a tree asks its owner. Every operation gets the root and the user data of SetRoot, and items as the owner gave
// them; after SetRoot and Refresh the tree holds no old item.
class TreeViewFunctions {
public:
    struct Cell { // in coordinates of the area
        Int32 x = 0, y = 0, width = 0, height = 0;
    };
    struct MouseInfo {
        Int32 x = 0, y = 0; // the pointer
        Cell cell;
        Int32 channel = 0, qualifier = 0;
    };

    virtual ~TreeViewFunctions() = default;

    virtual void* GetFirst(void* root, void* userData);
    virtual void* GetDown(void* root, void* userData, void* item);
    virtual void* GetNext(void* root, void* userData, void* item);
    virtual void* GetPred(void* root, void* userData, void* item);

    virtual Int32 GetColumnWidth(void* root, void* userData, void* item, Int32 column, GeUserArea* area);
    virtual Int32 GetHeaderColumnWidth(void* root, void* userData, Int32 column, GeUserArea* area);
    virtual Int32 GetLineHeight(void* root, void* userData, void* item, Int32 column, GeUserArea* area);
    virtual Int32 GetHeaderHeight(void* root, void* userData, GeUserArea* area);

    virtual void DrawCell(void* root, void* userData, void* item, Int32 column, const Cell& cell, GeUserArea* area,
                          const GuiColor& background);
    virtual Bool DrawHeaderCell(void* root, void* userData, Int32 column, const Cell& cell, GeUserArea* area);

    virtual Bool IsSelected(void* root, void* userData, void* item);
    virtual void Select(void* root, void* userData, void* item, Int32 mode); // a selectMode
    virtual Bool IsOpened(void* root, void* userData, void* item);
    virtual void Open(void* root, void* userData, void* item, Bool on);
    virtual String GetName(void* root, void* userData, void* item);
    virtual Int64 GetId(void* root, void* userData, void* item);
    virtual Int32 IsChecked(void* root, void* userData, void* item, Int32 column); // a checkState
    virtual void SetCheck(void* root, void* userData, void* item, Int32 column, Bool on);

    virtual Int32 GetDragType(void* root, void* userData, void* item); // -1: it cannot be dragged
    // `target` may be null. Above 0: accepted, and InsertObject comes at the drop.
    virtual Int32 AcceptDragObject(void* root, void* userData, void* target, Int32 type, void* dragged);
    virtual void InsertObject(void* root, void* userData, void* target, Int32 type, void* dragged);

    virtual void CreateContextMenu(void* root, void* userData, void* item, Int32 column, BaseContainer& menu);
    virtual Bool ContextMenuCall(void* root, void* userData, void* item, Int32 column, Int32 id);

    virtual Bool InputEvent(void* root, void* userData, GeUserArea* area, const BaseContainer& message);
    virtual Bool MouseDown(void* root, void* userData, void* item, Int32 column, const MouseInfo& info);
    virtual Bool DoubleClick(void* root, void* userData, void* item, Int32 column, const MouseInfo& info);
    virtual Bool TestColumn(void* root, void* userData, Int32 column);
    virtual void DeletePressed(void* root, void* userData);
    virtual Bool HeaderClick(void* root, void* userData, Int32 column, Bool doubleClick);
};

class TreeViewGui : public BaseCustomGui {
public:
    TreeViewGui(Int32 guiId, const BaseContainer& settings);
    ~TreeViewGui() override;
    void SetLayout(Int32 columnCount, const BaseContainer& columns); // column id -> a treeColumn type
    Bool SetRoot(void* root, TreeViewFunctions* functions, void* userData);
    void Refresh();

private:
    friend struct TreeAccess;
    struct State;
    std::unique_ptr<State> state;
};
