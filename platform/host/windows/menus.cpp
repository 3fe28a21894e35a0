/*
 * Turns menu items, popup containers and combo box choices into one form, a tree of MenuEntry, so
 * that what uses a menu needn't know its source. It also places the titles of a window's menu bar,
 * and menuBarHeight is read off those places, so the height and the titles agree on the number of
 * lines.
 */
#include "platform/host/windows/menus.h"

#include "c4d/menu.h"
#include "platform/host/bitmaps/fonts.h"
#include "platform/host/nodes/registry.h"
#include "platform/host/windows/painting.h"

// Depth first, in the order shown. The id of a submenu itself doesn't count, but its entries are
// searched. The result points into this tree and lives no longer than it.
const MenuEntry* MenuEntry::find(Int32 wanted) const {
    for (const MenuEntry& each : entries) {
        if (each.kind == entry && each.id == wanted) return &each;
        if (const MenuEntry* found = each.find(wanted)) return found;
    }
    return nullptr;
}

const MenuEntry* MenuEntry::find(const String& wanted) const {
    for (const MenuEntry& each : entries) {
        if (each.kind == entry && each.text == wanted) return &each;
        if (const MenuEntry* found = each.find(wanted)) return found;
    }
    return nullptr;
}

// A command shows its registered name and picture; objects are made by their type.
MenuEntry readMenu(const MenuItem& menu) {
    MenuEntry read{.id = menu.id, .text = menu.text, .enabled = menu.enabled, .checked = menu.checked};
    if (menu.kind == MenuItem::separator) read.kind = MenuEntry::separator;
    if (menu.kind == MenuItem::sub) read.kind = MenuEntry::sub;
    if (menu.kind == MenuItem::command) {
        // When neither a command nor a node class is registered for the id, the item's own text
        // stays.
        if (const CommandPlugin* command = findCommand(menu.id))
            read.text = command->name;
        else if (const NodeClass* made = findNodeClass(menu.id))
            read.text = made->name;
        read.picture = findIcon(menu.id);
    }
    for (const auto& item : menu.items) read.entries.push_back(readMenu(*item));
    return read;
}

MenuEntry readMenu(const BaseContainer& popup) {
    const String kChecked = "&c&"; // at the end of a text
    MenuEntry read{.kind = MenuEntry::sub, .text = popup.GetString(popup::popupTitle)};
    for (Int32 i = 0; i < popup.GetCount(); ++i) {
        const GeData& value = *popup.GetIndexData(i);
        // A container inside the popup is a submenu and brings its own title.
        if (const BaseContainer* sub = value.GetContainer()) {
            read.entries.push_back(readMenu(*sub));
        } else if (const Int32 id = popup.GetIndexId(i); id != popup::popupTitle) {
            String text = value.GetString();
            // "Open&c&" has 7 characters, so length is 4 and the entry reads "Open", checked. A
            // text shorter than the mark gives a negative length and stays as it is.
            const Int32 length = text.GetLength() - kChecked.GetLength();
            const Bool checked = length >= 0 && text.SubStr(length, kChecked.GetLength()) == kChecked;
            read.entries.push_back({.id = id, .text = checked ? text.Left(length) : text, .checked = checked});
        }
    }
    return read;
}

MenuEntry readChoices(const Gadget& comboBox) {
    MenuEntry read{.kind = MenuEntry::sub};
    for (const Gadget::Choice& choice : comboBox.choices)
        read.entries.push_back(
            {.id = choice.id, .text = choice.text, .checked = choice.id == comboBox.value.GetInt32()});
    return read;
}

// In as many lines as the window's width takes; the last one touches the gadgets.
std::vector<MenuTitle> menuTitles(const Window& window) {
    constexpr Int32 kEdge = 10;
    std::vector<MenuTitle> titles;
    Int32 x = kEdge, y = 0;
    for (const auto& item : window.menu.items) {
        if (item->kind == MenuItem::separator) continue;
        MenuEntry menu = readMenu(*item);
        const Int32 width = Int32(textWidth(menu.text)) + 16;
        // The last item also has to leave room for what stands beside the menus.
        const Int32 beside = item == window.menu.items.back() ? window.besideMenus : 0;
        // The first title of a line stays there even when it is too wide; otherwise an empty line
        // would come before it.
        if (x > kEdge && x + width + beside > window.place.width) {
            x = kEdge;
            y += kMenuBarHeight;
        }
        titles.push_back({std::move(menu), {x, y, width, kMenuBarHeight}});
        x += width;
    }
    // Moves the lines up so that the last one ends at 0: two lines start at -2 and -1 times
    // kMenuBarHeight.
    for (MenuTitle& title : titles) title.place.y -= y + kMenuBarHeight;
    return titles;
}

Int32 menuBarHeight(const Window& window) {
    const std::vector<MenuTitle> titles = menuTitles(window);
    return titles.empty() ? kMenuBarHeight : -titles.front().place.y;
}
