// A choice on a canvas, with a list that opens below it.
#pragma once

#include "gui/canvas/canvas.h"

#include <vector>

class GuiComboBox : public GuiWidget {
public:
    GuiComboBox() : GuiWidget(dropDown) {}

    void addItem(const String& label, Float32 id) { items.push_back({Int32(id), label}); }
    String getItemLabel(Int32 id) const; // empty: no such item
    Int32 getSelectedId() const { return selectedId; }
    void setSelectedId(Int32 id); // an unknown one changes nothing

    WidgetColors colors;
    Bool open = false;

    Bool hitTest(const BLPoint& point, Float margin); // the open list counts too
    Bool hitTestList(const BLPoint& point, Float margin) const;
    Bool mouseInput(const MouseState& state, Float mouseX, Float mouseY); // true: the event was taken

    void draw(GeClipMap& map);
    void drawBL(blHelper& canvas, Float radius);
    // The open list, over all else. The offset is that of the canvas; `size` is the height of its text at scale 1.
    void drawList(GeUserArea& area, Float offsetX, Float offsetY, const Vector& background, Float size);
    void drawListBL(blHelper& canvas, Float offsetX, Float offsetY, Float radius);

private:
    struct Item {
        Int32 id = 0;
        String label;
    };
    void placeList(Float rowHeight, Float padding, Float widest); // the last: of the texts
    Int32 itemAt(Float mouseY) const;                             // -1: none

    std::vector<Item> items;
    Int32 selectedId = 0;
    Int32 highlighted = -1; // the item under the mouse
    Bool pending = false;   // a press waits for its release
    BLBox list{};           // as drawn last, in the owner's coordinates
    Float listRow = 0, listPadding = 0;
};
