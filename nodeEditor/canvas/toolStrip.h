// The strip at the left edge of the canvas: a row of categories, and below it the node types, to be dragged onto the
// canvas. A group of node types opens beside its button. It knows nothing of boxes and wires.
#pragma once

#include "gui/canvas/pushButton.h"

#include <vector>

class ToolStrip {
public:
    explicit ToolStrip(GeUserArea& area) : area(area) {}

    blHelper context;                       // its texts keep their size at every zoom
    std::vector<cButton> categories, nodes; // one node button for each entry of the catalogue

    void build();                           // after a change of the application options
    void setSearchText(const String& text); // lists only what contains it
    void fit();                             // after a change of the canvas's width
    void slide(Bool in);                    // out of sight, or back
    Bool isShown() const { return reveal > 0; }
    Bool comesAndGoes() const; // it shows while the pointer is near
    Float getRoom() const { return getRoom(area.GetWidth()); }
    Float getRoom(Float width) const; // that it takes at the left of a canvas so wide
    void draw(Bool byHost);

    cButton* buttonAt(const BLPoint& pixel, Float margin = 0);
    Bool markHovered(const cButton* button); // true: another one than before

    // ---- Mouse. True: it was for the strip, which then has it until the release.
    Bool turnWheel(const BLPoint& pixel, Bool up);
    Bool press(const BLPoint& pixel, const MouseState& mouse);
    void drag(const BLPoint& pixel, const MouseState& mouse);
    Int32 release(const BLPoint& pixel); // answers the entry of the catalogue that was dragged out; -1: none
    Bool isPressed() const { return gesture != resting; }
    Bool isNodeTaken(const BLPoint& pixel) const; // it follows the pointer

private:
    enum Gesture { resting, draggingNode, scrolling, switching } gesture = resting;
    GeUserArea& area;
    String searchText;
    Float reveal = 0;           // 0 hidden, 1 shown
    Float top = 24, bottom = 0; // of the list, in pixels
    Float topAtPress = 0;
    BLPoint pressed{};
    Int32 pressedEntry = -1; // of the catalogue
    Bool switchedTo = false; // what the touched categories are set to

    Float room = 0; // as last fitted

    void layOut();
    void placeCategories();
    Float getListStart() const;
    Bool isNarrow(Float width) const; // it would hide the canvas
    void setTop(Float newTop);
    void scrollTo(Float newTop);
    Bool isCategory(const cButton* button) const;
    void pressCategory(cButton& button, Bool alone);
    void pressNode(cButton& button);
};
