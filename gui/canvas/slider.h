// A number on a canvas: dragged, or typed after a click.
#pragma once

#include "gui/canvas/canvas.h"
#include "gui/lineEdit.h"

class GuiSlider : public GuiWidget {
public:
    GuiSlider() : GuiWidget(slider) {}
    void SetState(Bool on) override; // an inactive slider is not edited

    WidgetColors colors;
    Float value = 0;
    Float startValue = 0; // at the press, or before the typing
    Bool dragging = false, editing = false;

    // Both limits 0: any number. A step of 1 makes whole numbers. The soft range sets how fast a drag changes the
    // value.
    void setRange(Float32 minimum, Float32 maximum, Float32 step, Float32 softMinimum, Float32 softMaximum);
    void setValue(Float newValue);
    String formatValue() const { return format(value); }

    // True: the event was taken. The owner then writes the value back and draws anew.
    Bool mouseInput(const MouseState& state, Float mouseX, Float mouseY);
    Bool keyInput(Int32 code);

    void draw(GeClipMap& map);
    void drawBL(blHelper& canvas, Float radius);
    Int32 textWidth(const GeClipMap& map) const;
    Int32 textWidthBL(blHelper& canvas) const;

private:
    String format(Float number) const;
    void startEditing();
    void readText(); // the value from the text that is edited
    String shownText() const { return editing ? edit.text : formatValue(); }
    template <class Measure>
    void placeCaret(Float textX, const Measure& widthOf); // where the last click was
    Float fillLevel() const;                              // 0 to 1; below 0: the range is too wide to show

    Float minimum = 0, maximum = 1, step = 0.001;
    Float softMinimum = 0, softMaximum = 1;
    BLPoint press{};
    LineEdit edit;
    Bool caretRequested = false;
    Bool isClick = false; // the mouse has not moved since the press
};
