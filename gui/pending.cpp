// Services that are declared but not built yet: each answers so that its callers go on.
#include "gui/animManager.h"

// clang-format off
cAnimManager* animManagerRef = nullptr;
