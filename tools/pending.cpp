// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/dialogs.h"
#include "core/lumoraLive.h"

// clang-format off
Bool lumoraLive::openIvexExportDialog() { return false; }
Bool lumoraLive::exportAnimatedIVEX(const String&, const String&, Bool, Bool, Bool) { return false; }
