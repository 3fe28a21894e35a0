#include "gui/menuBar.h"

void addMenus(GeDialog& window, std::span<const MenuLine> entries) {
    constexpr Int32 kFirstHostCommand = 1000000;
    Int32 open = 0;
    for (const auto& [level, id, text] : entries) {
        for (; open > level; --open) window.EndSubMenu();
        if (id == MenuLine::title) {
            window.BeginSubMenu(text);
            ++open;
        } else if (id == MenuLine::separator) {
            window.AddMenuSeparator();
        } else if (id >= kFirstHostCommand) {
            window.AddMenuCommand(id);
        } else {
            window.AddMenuEntry(id, text);
        }
    }
    for (; open > 0; --open) window.EndSubMenu();
}
