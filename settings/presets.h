// Named presets of the render settings, kept in a file for the user.
#pragma once

#include "c4d.h"

#include <vector>

using PresetList = std::vector<BaseContainer>;

Bool readPresets(PresetList& list);        // replaces the list; the module brings presets for users without their own
Bool writePresets(const PresetList& list); // false: the file could not be written
