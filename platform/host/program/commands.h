// Commands by number, as menus and plug-ins call them.
#pragma once

#include <vector>

#include "c4d/system.h"

struct CommandCall {
    Int32 id = 0, subId = 0;
};
std::vector<CommandCall> calledCommands(); // every call, in order
void setHotkey(Int32 id, Bool down);
