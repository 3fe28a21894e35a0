// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/dialogs.h"
#include "core/lumoraLive.h"
#include "module/menuCommands.h"
#include "viewer/renderDialog.h"

// clang-format off
std::shared_ptr<NodeEditorDialog> g_nodeEditorDialog;
