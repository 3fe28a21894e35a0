// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/lumoraLive.h"

// clang-format off
void lumoraLive::loadStandaloneScene() {}
