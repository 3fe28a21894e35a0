// The menu bar of a window, written as a table.
#pragma once

#include "c4d.h"

#include <span>

struct MenuLine {
    enum Kind : Int32 { title = 0, separator = -1 }; // instead of an id

    Int32 level; // 0: a menu of the bar
    Int32 id;    // a command of the host brings its own name
    const char* text = "";
};

void addMenus(GeDialog& window, std::span<const MenuLine> entries);
