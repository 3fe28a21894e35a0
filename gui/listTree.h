// A list in the host's tree view: rows that can be selected, and columns with texts and pictures. The owner keeps the
// rows, and calls `setRows` whenever there are others.
#pragma once

#include "c4d.h"

#include <vector>

class ListTree : public TreeViewFunctions {
public:
    struct Row {
        Int32 place = 0; // in the list
        Bool selected = false;
    };
    struct Column {
        Int32 id, type; // a treeColumn
        const char* title;
        Bool visible = true;
    };

    Bool attach(TreeViewGui* newView); // false: the host refuses it
    void showColumns();
    void setRows(std::vector<Row*> newRows);
    Row* getRow(Int32 place) const; // null: there is none

    // Until the window has followed.
    Bool selectionChanged = false, columnsChanged = false;

    void* GetFirst(void* root, void* userData) override;
    void* GetNext(void* root, void* userData, void* item) override;
    void* GetPred(void* root, void* userData, void* item) override;
    Int32 GetColumnWidth(void* root, void* userData, void* item, Int32 column, GeUserArea* area) override;
    Int32 GetHeaderColumnWidth(void* root, void* userData, Int32 column, GeUserArea* area) override;
    Int32 GetLineHeight(void* root, void* userData, void* item, Int32 column, GeUserArea* area) override;
    Int32 GetHeaderHeight(void*, void*, GeUserArea*) override { return 24; }
    void DrawCell(void* root, void* userData, void* item, Int32 column, const Cell& cell, GeUserArea* area,
                  const GuiColor& background) override;
    Bool DrawHeaderCell(void* root, void* userData, Int32 column, const Cell& cell, GeUserArea* area) override;
    Bool IsSelected(void* root, void* userData, void* item) override;
    void Select(void* root, void* userData, void* item, Int32 mode) override;
    Int64 GetId(void* root, void* userData, void* item) override;

protected:
    explicit ListTree(std::vector<Column> columns) : columns(std::move(columns)) {}

    virtual String getText(const Row& row, Int32 column) const = 0;
    virtual BaseBitmap* getPicture(const Row& row, Int32 column) const; // before the text; null: none
    virtual GuiColor getColor(const Row& row) const;                    // of its texts
    Bool chooseColumns();                                               // asks the user which ones to show

    void refresh();

    std::vector<Column> columns;

private:
    TreeViewGui* view = nullptr; // the window's
    std::vector<Row*> rows;
};
