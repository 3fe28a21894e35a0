// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/lumoraLive.h"
#include "viewer/renderDialog.h"

// clang-format off
Bool lumoraLive::openImageSaverDialog(const String&) { return false; }
