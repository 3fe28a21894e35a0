// Menus as the user sees them, whatever they were made from.
#pragma once

#include <vector>

#include "c4d/container.h"

class BaseBitmap;
class Gadget;
struct MenuItem;

struct MenuEntry {
    enum Kind { entry, separator, sub };
    Kind kind = entry;
    Int32 id = 0;
    String text;
    const BaseBitmap* picture = nullptr; // of a command
    Bool enabled = true, checked = false;
    std::vector<MenuEntry> entries;

    const MenuEntry* find(Int32 wanted) const; // an entry that can be chosen, at any depth
    const MenuEntry* find(const String& wanted) const;
};

MenuEntry readMenu(const MenuItem& menu);       // of a menu bar, or the whole bar
MenuEntry readMenu(const BaseContainer& popup); // as ShowPopupMenu takes it
MenuEntry readChoices(const Gadget& comboBox);  // of a drop-down list

struct OpenMenu {
    MenuEntry menu;
    Int32 x = 0, y = 0; // on the screen
};
