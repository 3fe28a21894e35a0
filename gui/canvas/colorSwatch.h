// A colour on a canvas, and the one window in which all of them are chosen.
#pragma once

#include "core/nodes/linkTo.h"
#include "gui/canvas/canvas.h"

class GuiColorSwatch : public GuiWidget {
public:
    GuiColorSwatch() : GuiWidget(colorSwatch) {}

    Vector color;                // linear, 0 to 1
    Int32 displayConversion = 1; // a colorCode of the host

    void draw(GeClipMap& map) const;
    void drawBL(blHelper& canvas, Float radius) const;
    Bool mouseInput(const MouseState& state, Float mouseX, Float mouseY); // a press opens the chooser for its parameter
};

// Writes each change into the parameter at once; all changes until the window loses the focus are one undo step.
class ColorInputDialog : public GeDialog {
public:
    // An open one turns to the new parameter.
    static void show(BaseList2D* node, Int32 parameterId, const Vector& color);

    Bool CreateLayout() override;
    Bool InitValues() override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;
    void DestroyWindow() override { endEdit(); }

private:
    void endEdit();

    BaseLink target;
    Int32 parameterId = 0;
    Vector value;                   // of the parameter
    LinkTo<BaseDocument> undoOwner; // has a step open for the changes
};
extern std::shared_ptr<ColorInputDialog> colorChooserDialog; // null: not opened yet
