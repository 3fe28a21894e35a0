#include "gui/lineEdit.h"

#include <algorithm>

void LineEdit::setText(const String& newText, Int32 newCaret) {
    text = newText;
    moveCaret(newCaret);
}

void LineEdit::moveCaret(Int32 place) {
    caret = selectionStart = std::clamp(place, 0, text.GetLength());
    selectionLength = 0;
}

void LineEdit::select(Int32 from, Int32 to, Int32 newCaret) {
    selectionStart = from;
    selectionLength = to - from;
    caret = newCaret;
}

void LineEdit::removeSelection() {
    text.Delete(selectionStart, selectionLength);
    if (selectionLength > 0) caret = selectionStart;
    selectionLength = 0;
}

Bool LineEdit::editByKey(Int32 code, Int32 qualifiers) {
    using namespace key;
    constexpr Int32 kFirstCharacter = 32, kLastCharacter = 61439;
    const Int32 length = text.GetLength();
    const Bool extends = qualifiers & qualifier::qualifierShift;
    switch (code) {
    case keyHome:
        extends ? select(0, caret, 0) : moveCaret(0);
        return true;
    case keyEnd:
        extends ? select(caret, length, length) : moveCaret(length);
        return true;
    case keyLeft:
        moveCaret(caret - 1);
        return true;
    case keyRight:
        moveCaret(caret + 1);
        return true;
    case keyBackspace:
    case keyDelete:
        if (selectionLength > 0)
            removeSelection();
        else if (code == keyDelete)
            text.Delete(caret, 1);
        else if (caret > 0)
            text.Delete(--caret, 1);
        return true;
    default:
        const Int32 character = code == keySpace ? ' ' : code;
        if (character < kFirstCharacter || character > kLastCharacter) return false;
        if (qualifiers & qualifier::qualifierCtrl) {
            if (character == 'A' || character == 'a') selectAll();
            return true;
        }
        removeSelection();
        text.Insert(caret++, String(1, char32_t(character)));
        return true;
    }
}
