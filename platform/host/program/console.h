// What the host has been told to write, and where it is shown.
#pragma once

#include <functional>
#include <vector>

#include "c4d/system.h"

std::vector<String> consoleLines();
void clearConsole();

struct StatusBar {
    String text;
    Int32 percent = 0;
};
StatusBar statusBar();
std::vector<String> statusTexts(); // every text that was shown, in order
