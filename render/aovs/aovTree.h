// The render AOVs of a document as a list with columns: to select, switch, order and copy them.
#pragma once

#include "core/nodes/linkTo.h"
#include "gui/listTree.h"

#include <memory>

// Owns its rows but not the AOVs, which it reaches through links. It does not watch the document:
// after AOVs were added, removed or reordered, rebuild has to be called.
class RenderAovTree : public ListTree {
public:
    RenderAovTree();
    void rebuild(const BaseVideoPost* videoPost); // selected AOVs stay selected; null: empty
    void clear();
    void select(const std::vector<BaseList2D*>& aovs);

    std::vector<BaseList2D*> getSelected() const; // in their order
    BaseList2D* getAov(Int32 place) const;        // null: there is none

    String GetName(void* root, void* userData, void* item) override;
    Int32 IsChecked(void* root, void* userData, void* item, Int32 column) override;
    void SetCheck(void* root, void* userData, void* item, Int32 column, Bool on) override;
    Int32 GetDragType(void*, void*, void*) override { return kDragType; }
    Int32 AcceptDragObject(void* root, void* userData, void* target, Int32 type, void* dragged) override;
    void InsertObject(void* root, void* userData, void* target, Int32 type, void* dragged) override;
    void CreateContextMenu(void* root, void* userData, void* item, Int32 column, BaseContainer& menu) override;
    Bool ContextMenuCall(void* root, void* userData, void* item, Int32 column, Int32 id) override;
    void DeletePressed(void* root, void* userData) override;
    Bool HeaderClick(void* root, void* userData, Int32 column, Bool doubleClick) override;

protected:
    String getText(const Row& row, Int32 column) const override;
    BaseBitmap* getPicture(const Row& row, Int32 column) const override;

private:
    // Place and selection come from Row; the link is fetched anew at each use and has to be
    // checked for null.
    struct Item : Row {
        LinkTo<BaseList2D> aov;
    };
    // Both the type given to drags that start here and the one type accepted when dropping.
    static constexpr Int32 kDragType = 1;
    // Goes through Row because the rows are handed out as Row pointers; a direct cast from void to
    // Item would rely on both having the same address. The item must not be null, so callbacks
    // that can get none check first.
    static Item& itemOf(void* item) { return static_cast<Item&>(*static_cast<Row*>(item)); }
    void showItems();

    // Held by pointer so that a row keeps its address while the vector grows.
    std::vector<std::unique_ptr<Item>> items;
    AutoFree<BaseBitmap> icon{BaseBitmap::Alloc()};
};
