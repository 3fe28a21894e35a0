// What the host asks the user, and the answers that were given in advance. Without an answer a question is dismissed.
#pragma once

#include <vector>

#include "c4d/container.h"

struct Question {
    enum Kind { popupMenu, message, yesNo, rename, file, color };
    Kind kind;
    String title, text;
    BaseContainer entries;         // of a pop-up menu
    Int32 x = 0, y = 0, flags = 0; // where it opened on the screen
    Int32 chosen = 0;              // its entry, 0: dismissed
};
std::vector<Question> askedQuestions();

void answerPopup(Int32 id); // a menu that does not offer the entry is dismissed
void answerPopup(const String& text);
void answerYesNo(Bool yes);
void answerRename(const String& text);
void answerFile(const Filename& path);
void answerColor(const Vector& color);
