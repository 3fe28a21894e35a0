// Services that are declared but not built yet: each answers so that its callers go on.
#include "gui/animManager.h"
#include "gui/guiPrefs.h"

// clang-format off
cAnimManager* animManagerRef = nullptr;
std::atomic<Int32> floatSliderPref = 10;
std::atomic<Int32> colorGuiPref = 1;
