// A labelled value of a list's row, with the widget that edits it.
#pragma once

#include "gui/canvas/canvas.h"

#include <memory>

struct WidgetCell {
    enum Type : Int32 { text, number, color, flag, choice };

    WidgetCell(const String& label, Int32 code, Type type, Float minimum, Float maximum, Float step);

    Bool bound = true; // holds a value of the host: only such cells are drawn, edited and written back
    String label;
    Int32 code = 0; // of its column
    Type type = text;
    Vector value; // a single number is x
    Float step = 0;
    std::unique_ptr<GuiWidget> widget; // none for a text
};
