// What plug-ins wanted to open outside the host: it is only noted.
#pragma once

#include <vector>

#include "c4d/string.h"

struct OutsideCall {
    const char* kind; // "file", "program" or "address"
    String target;
    String file; // for a program
};
std::vector<OutsideCall> outsideCalls();
