#include "gui/helpPage.h"

#include "core/messages.h"

#include <set>

void openHelpPage(const String& page) {
    // The message carries the text's address, so each of the few names is kept for the whole run.
    static std::set<std::string> pages;
    const std::string& name = *pages.insert(page.ToUtf8()).first;
    SpecialEventAdd(privateMessage::helpPage, UInt64(reinterpret_cast<std::uintptr_t>(name.c_str())));
}
