// The lights of a document below their light passes, with a column for each of their main settings, edited in place.
#pragma once

#include "gui/canvas/slider.h"
#include "tools/lightList.h"

#include <map>

class LightTreeView : public ListTree {
public:
    LightTreeView();
    void show(BaseDocument* document, Bool markActive); // null: no lights
    const LightList& getLights() const { return list; }

    Int32 chosenPass = 1; // the one that was marked last

    void* GetNext(void* root, void* userData, void* item) override;
    void* GetPred(void* root, void* userData, void* item) override;
    void* GetDown(void* root, void* userData, void* item) override;
    Bool IsOpened(void* root, void* userData, void* item) override;
    void Open(void* root, void* userData, void* item, Bool on) override;
    String GetName(void* root, void* userData, void* item) override;
    void Select(void* root, void* userData, void* item, Int32 mode) override;
    void DrawCell(void* root, void* userData, void* item, Int32 column, const Cell& cell, GeUserArea* area,
                  const GuiColor& background) override;

    Bool InputEvent(void* root, void* userData, GeUserArea* area, const BaseContainer& message) override;
    Bool MouseDown(void* root, void* userData, void* item, Int32 column, const MouseInfo& info) override;
    Int32 GetDragType(void* root, void* userData, void* item) override;
    Int32 AcceptDragObject(void* root, void* userData, void* target, Int32 type, void* dragged) override;
    void InsertObject(void* root, void* userData, void* target, Int32 type, void* dragged) override;
    Bool HeaderClick(void* root, void* userData, Int32 column, Bool doubleClick) override;

protected:
    String getText(const Row& row, Int32 column) const override;
    BaseBitmap* getPicture(const Row& row, Int32 column) const override;
    GuiColor getColor(const Row& row) const override;

private:
    // The number that was clicked last: it stays open for the keyboard while its row is selected.
    struct Edit {
        Edit(LightItem& item, const LightColumn& column)
            : item(&item), column(&column),
              cell(column.title, column.id, column.type, column.minimum, column.maximum, column.step) {}

        LightItem* item;
        const LightColumn* column;
        WidgetCell cell; // of a number
        GuiSlider& slider = static_cast<GuiSlider&>(*cell.widget);
        Bool recorded = false; // the change has its undo step
    };
    void endEdit() { edit.reset(); }
    Bool holdsEdit() const;
    void writeEdit();
    void dragNumber(LightItem& item, const LightColumn& column, const LightParameter& place, const MouseInfo& info);
    void toggle(const LightItem& item, const LightColumn& column, Bool on);
    void chooseShape(const LightParameter& place);
    void drawSlider(const Cell& cell, GeUserArea& area);

    LightList list;
    std::unique_ptr<Edit> edit;
    GeUserArea* area = nullptr; // the host's, of the last input
    BaseContainer lastInput;
    AutoFree<BaseBitmap> okIcon, cancelIcon, onIcon, offIcon;
    std::map<Int32, AutoFree<BaseBitmap>> kindIcons; // by the type of what makes a light one of the engine
};
