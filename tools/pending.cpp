// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/dialogs.h"
#include "core/lumoraLive.h"

// clang-format off
void openLightManager() {}
void showHelpPage(const String&, const String&) {}
void showHelpTopic(Int32) {}
void closeHelp() {}
Bool lumoraLive::openIvexExportDialog() { return false; }
Bool lumoraLive::exportAnimatedIVEX(const String&, const String&, Bool, Bool, Bool) { return false; }
void lumoraLive::showInNodeGraphWindow() {}
void lumoraLive::newCloudRenderTask() {}
void lumoraLive::closeExportDialog() {}
