#include "gui/helpPage.h"

#include "core/messages.h"

#include <algorithm>
#include <set>

namespace {

std::set<std::string> pages; // few, so each is kept for the whole run

UInt64 addressOf(const std::string& page) {
    return UInt64(reinterpret_cast<std::uintptr_t>(page.c_str()));
}

UInt64 keep(const String& page) {
    return addressOf(*pages.insert(page.ToUtf8()).first);
}

} // namespace

void openHelpPage(const String& page) {
    SpecialEventAdd(privateMessage::helpPage, keep(page));
}

void askForHelp(const String& page) {
    SpecialEventAdd(privateMessage::helpByName, keep(page), keep(page));
}

String getHelpPage(UInt64 address) {
    const auto page = std::ranges::find(pages, address, addressOf);
    return page == pages.end() ? String() : String(*page);
}
