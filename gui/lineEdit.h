// The text of a one-line field that the module draws itself, with its caret and selection.
#pragma once

#include "c4d.h"

struct LineEdit {
    String text;
    Int32 caret = 0;
    Int32 selectionStart = 0, selectionLength = 0;

    void setText(const String& newText, Int32 newCaret);
    void moveCaret(Int32 place); // drops the selection
    void select(Int32 from, Int32 to, Int32 newCaret);
    void selectAll() { select(0, text.GetLength(), text.GetLength()); }
    void removeSelection();
    Bool editByKey(Int32 code, Int32 qualifiers); // false: not a key for the text
};
