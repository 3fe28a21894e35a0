#include "module/menuCommands.h"

#include "core/commandIds.h"
#include "core/dialogs.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "materials/toHost/matConverter.h"
#include "module/commands.h"

#include <memory>

namespace {

Bool openToolbar() {
    if (liveController) openToolbarDialog();
    return true;
}

Bool openSettings() {
    openWindow(settingsWindow);
    return true;
}

struct Command {
    Int32 id, name;
    const char *icon, *help, *failure;
    Bool (*run)();
};
// clang-format off
constexpr Command kCommands[] = {
    {commandId::convertMaterials, 10042, "convCmd.png", "Material Convert", "Register CONVERT_MATERIALS ERROR!!!!", convertMaterials},
    {commandId::openToolbar, 10057, "lumora.tiff", "Start Render", "Register OPEN_LUMORA_DIALOG ERROR!!!!", openToolbar},
    {commandId::openSettings, 10058, "setcmd.png", "Open Lumora Settings", "Register OPEN_SETTINGS ERROR!!!!", openSettings},
};
// clang-format on

} // namespace

void registerControllerCommands() {
    for (const Command& command : kCommands) {
        auto data = std::make_unique<FunctionCommand>(command.run);
        if (RegisterCommand(command.id, GeLoadString(command.name), 0, AutoFree(LoadIcon(command.icon)).get(),
                            command.help, data.get()))
            data.release(); // the host's now
        else
            logPrint(command.failure);
    }
}
