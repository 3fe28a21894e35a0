// The texts of a module by number, from "res/strings.str" in its folder.
#pragma once

#include "c4d/string.h"

class GeResource {
public:
    Bool Init(); // false: the file is missing or damaged
};

String GeLoadString(Int32 id); // empty for an unknown number
