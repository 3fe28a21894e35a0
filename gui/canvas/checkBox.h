// A switch on a canvas, or a box that steps through a few states with a picture each.
#pragma once

#include "gui/canvas/canvas.h"

#include <vector>

class GuiCheckBox : public GuiWidget {
public:
    struct State {
        Int32 value = 0;
        String label;
        BaseBitmap* icon = nullptr; // the owner's
    };

    GuiCheckBox() : GuiWidget(checkBox) {}
    void addItem(const String& label, Int32 value, BaseBitmap* icon) { states.push_back({value, label, icon}); }

    Int32 state = 0; // 0 off, 1 on; with states their index

    Bool mouseInput(const MouseState& mouse, Float mouseX, Float mouseY); // true: the state has changed
    void draw(GeClipMap& map) const;
    void drawBL(blHelper& canvas, Float radius) const;

private:
    BaseBitmap* getIcon() const; // null: there is none for the present state
    std::vector<State> states;
};
