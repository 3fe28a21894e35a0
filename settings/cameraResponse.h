// The camera response curves of the engine, in the order of the settings window.
#pragma once

#include "c4d.h"

struct ResponseEntry {
    Int32 id;
    String name;
};

// Null until the names were asked for. Ends with an entry without a name.
extern const ResponseEntry* responseTable;

// Camera tags keep the ids with this added.
inline constexpr Int32 kResponseOffset = 5000;

std::vector<String> getResponseNames();
Int32 findResponseIndex(Int32 id); // place in the table, -1 when it has none or was not asked for yet
