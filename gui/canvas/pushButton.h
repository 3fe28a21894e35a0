// The push button of the module's canvases: tool strips, and the passes below the live viewer's image.
#pragma once

#include "gui/canvas/canvas.h"

class cButton {
public:
    enum Style : Int32 { progressBar = 2, highlight, dropArrow };

    cButton(const String& label, Int32 command, Float x, Float y, Float w, Float h)
        : label(label), command(command), x(x), y(y), w(w), h(h) {}

    String label, toolTip;
    Int32 command = 0; // what the owner does on a click
    Float x = 0, y = 0, w = 0, h = 0;
    Float opacity = 1;
    Float progress = 0;
    Float textSize = 0;
    Bool sizeFromHeight = true;
    Bool centered = true;
    Int32 style = progressBar;
    Bool visible = true;                     // hidden buttons neither draw nor take input
    Bool active = false, secondFlag = false; // the right button switches the second one
    Bool stripe = false;
    Bool hover = false; // set by the owner
    BLPoint mouse{};

    void setFillColor(const Vector& color) { fillColor = toColor(color); } // 0 to 255
    void setTextColor(const Vector& color) { textColor = toColor(color); }
    void setActiveColor(const Vector& color) { activeColor = toColor(color); }

    void draw(GeUserArea& area, Float zoom, Float offsetX, Float offsetY);
    void drawBL(blHelper& canvas, Float zoom, Float offsetX, Float offsetY);
    Bool hitTest(const MouseState& state, Float margin);

private:
    static BLRgba32 toColor(const Vector& color) {
        return {UInt32(Int32(color.x)), UInt32(Int32(color.y)), UInt32(Int32(color.z))};
    }
    BLRgba32 fade(const BLRgba32& color, Float brightness = 1) const;
    BLRgba32 getFace() const;
    void place(Float zoom, Float offsetX, Float offsetY);

    BLRgba32 fillColor{55, 55, 55}, textColor{220, 220, 220}, activeColor{55, 55, 55};
    Float left = 0, top = 0, right = 0, bottom = 0; // on the canvas, as drawn last
};
