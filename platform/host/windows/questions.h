// What the host asks the user, and the answers that were given in advance. Without an answer a question is dismissed.
#pragma once

#include <vector>

#include "c4d/container.h"

struct Question {
    enum Kind { popupMenu, message, yesNo, rename, file, color };
    Kind kind;
    String title, text;
    BaseContainer entries; // of a pop-up menu
};
std::vector<Question> askedQuestions();

void answerPopup(Int32 id);
void answerYesNo(Bool yes);
void answerRename(const String& text);
void answerFile(const Filename& path);
void answerColor(const Vector& color);
