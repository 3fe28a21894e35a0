// Services that are declared but not built yet: each answers so that its callers go on.
#include "core/dialogs.h"
#include "core/lumoraLive.h"
#include "core/registrations.h"
#include "module/menuCommands.h"
#include "viewer/renderDialog.h"

// clang-format off
std::shared_ptr<NodeEditorDialog> g_nodeEditorDialog;

Bool installConnectLibrary() {
    alignas(16) static std::array<char, 96> table{};
    return InstallLibrary(hostLibrary::connectLibrary, table.data(), Lumora::kVersion, 96);
}
