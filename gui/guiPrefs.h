// How the module's controls look; they follow the preferences.
#pragma once

#include "c4d.h"

#include <atomic>

extern std::atomic<Int32> floatSliderPref; // bits: 2 as the host's, 9 the module's own
extern std::atomic<Int32> colorGuiPref;    // 1 the module's own, 2 the host's
