// The pages of the manual: what each one is about, in words. Parameters, ranges and defaults are added from the tables.
#pragma once

#include "c4d.h"

#include <span>
#include <string_view>

namespace manual {

struct Page {
    std::string_view file, title, text;
    Int32 type = 0;                             // the class that it describes
    Int32 parameter = 0, value = 0;             // set before: the page is about one kind of the class
    std::initializer_list<Int32> settings = {}; // pages of the settings window
    Bool options = false;                       // of the whole module
    Bool contents = false;                      // lists all pages
};

std::span<const Page> pages();

} // namespace manual
