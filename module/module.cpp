// Where the host enters the module: its start, the messages to it, and its end.
#include "core/commandIds.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/numberText.h"
#include "core/registrations.h"
#include "module/commandLine.h"

namespace {

constexpr Int32 kModulePriority = 10000;

void closeOnce() {
    if (!liveController || activityEnded) return;
    closeLumoraLive();
    activityEnded = true;
}

void addLumoraMenu() {
    const auto command = [](Int32 id) { return "PLUGIN_CMD_" + numberText(id); };
    BaseContainer* editor = FindMenuResource("M_EDITOR");
    if (!editor || MenuHolds(*editor, command(commandId::openViewer))) return;

    BaseContainer menu;
    menu.InsData(menuEntry::menuTitle, "Lumora");
    menu.InsData(menuEntry::menuCommand, "ID_LUMORA_MATERIAL_CONVERT");
    menu.InsData(menuEntry::menuSeparator, true);
    for (const Int32 id : {commandId::openToolbar, commandId::openViewer, commandId::openSettings})
        menu.InsData(menuEntry::menuCommand, command(id));
    InsertSubMenu(*editor, "IDS_EDITOR_PIPELINE", menu);
}

} // namespace

Bool PluginStart() {
    return registerPlugins();
}

void PluginEnd() {}

Bool PluginMessage(Int32 id, void* data) {
    switch (id) {
    case pluginMessage::modulePriority:
        *static_cast<Int32*>(data) = kModulePriority;
        return true;
    case pluginMessage::initResources:
        return GeResource().Init();
    case pluginMessage::activityStart:
        CheckLib(hostLibrary::particleLibrary);
        return false; // the host keeps it at hand
    case pluginMessage::activityEnd:
        closeOnce();
        return false;
    case pluginMessage::commandLine:
        return liveController && data && readCommandLine(*static_cast<CommandLineArguments*>(data));
    case pluginMessage::programEnds:
        if (liveController) programEnding = true;
        return false;
    case pluginMessage::buildMenus:
        addLumoraMenu();
        return false;
    case pluginMessage::moduleBroadcast:
        if (liveController && data) liveController->processPrivateMessage(*static_cast<BaseContainer*>(data));
        return false;
    default:
        return false;
    }
}
