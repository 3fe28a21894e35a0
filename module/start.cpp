// Makes the controller and everything that the other plug-ins of the module rely on.
#include "core/commandIds.h"
#include "core/edition.h"
#include "core/files/sessionLog.h"
#include "core/files/texturePath.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "gui/nodeChoice.h"
#include "gui/sharedIcons.h"
#include "live/messageLoop.h"
#include "live/updatePacer.h"
#include "materials/matManager.h"
#include "materials/osl/scriptFolder.h"
#include "materials/previewThread.h"
#include "module/commands.h"
#include "module/hostVersion.h"
#include "module/menuCommands.h"
#include "render/aovs/aovTable.h"
#include "settings/lutFile.h"
#include "settings/settings.h"

namespace {

constexpr Int32 kMainLoopId = 1029500;

Bool isOurHost() {
    const Int32 version = GetHostVersion();
    if (version >= kHostVersion && version < kHostVersion + 1000) return true;
    GePrint("Lumora plugin(" + String(kHostVersionText) + ") and Cinema 4D R" + numberText(version / 1000) +
            " versions mismatch!\nPlease make sure that you read the installation information.");
    return false;
}

// The host owns and ends the command. When it refuses it, the controller stays all the same.
void makeController() {
    static std::unique_ptr<lumoraLive> refused;
    auto controller = std::make_unique<lumoraLive>();
    liveController = controller.get();
    openLogFile();
    buildAovTables();
    loadIcons();
    writeLog(LOG_RENDER, true, "Register LumoraLive\n");
    if (RegisterCommand(commandId::openViewer, GeLoadString(10003), 0, AutoFree(LoadIcon("lumora.tiff")).get(),
                        "c4dLumoraBridge", controller.get())) {
        controller.release();
    } else {
        refused = std::move(controller);
        writeLog(LOG_RENDER, true, "Lumora Render register ERROR!!!!");
    }
}

void logSystem() {
    const BaseContainer machine = GetMachineInfo();
    const auto text = [&](Int32 id) {
        const GeData& value = machine.GetData(id);
        return value.GetType() == dataType::typeString ? value.GetString()
               : value.IsEmpty()                       ? String()
                                                       : String::FloatToString(value.GetFloat());
    };
    const String hostVersion = numberText(GetHostVersion());
    const String speed = machine.Has(machineInfo::processorSpeed)
                             ? String::FloatToString(machine.GetFloat(machineInfo::processorSpeed) / 1000)
                             : String();

    logPrint("Loaded Lumora DLL:" + String(Lumora::ApiInfo::lumoraName()) +
             "  version:" + numberText(Lumora::ApiInfo::lumoraVersion()) + "  SDK:" + kEngineSdkText);
    logPrint(String(kEdition) + " for Cinema 4D " + kModuleVersionText +
             "  built for:" + numberText(kHostVersion / 100) + "   C4D vers:" + hostVersion);
    logPrint("C4D:" + hostVersion + "  comp:[" + text(machineInfo::computerName) + "]  OS:[" +
             text(machineInfo::osKind) + "] " + text(machineInfo::osName) +
             "  versType:" + numberText(GetVersionType()));
    logPrint("CPU:[" + text(machineInfo::processorName) + "]  speed:" + speed + " GHz  numOfCpu:" +
             text(machineInfo::processorCount) + (machine.GetInt32(machineInfo::threadsPerCore) > 1 ? "Ht" : ""));
    logPrint("Plugins:[" + text(machineInfo::pluginList) + "]");
}

// Other plug-ins read there which version of the module the user has.
void stampVersion() {
    enum Entry : Int32 { version = 5000, versionText, engineVersion };
    BaseContainer stamp;
    if (GetWorldPluginData(worldData::versionStamp, stamp) && stamp.GetInt32(version) == kModuleVersion) return;
    stamp.Clear();
    stamp.SetInt32(version, kModuleVersion);
    stamp.SetString(versionText, kModuleVersionText);
    stamp.SetInt32(engineVersion, kModuleVersion);
    if (!SetWorldPluginData(worldData::versionStamp, stamp, true)) GePrint("SetWorldPluginData failed!");
}

void registerMainLoop() {
    auto mainLoop = std::make_unique<LiveMessageData>();
    if (RegisterMessagePlugin(kMainLoopId, "", 0, mainLoop.get()))
        mainLoop.release(); // the host's now
    else
        logPrint("Register MESSAGEPLUGIN ERROR!!!!");
}

void start(C4DThread& thread) {
    thread.Start(threadMode::asynchronous, threadPriority::lowestPriority);
}

} // namespace

Bool registerLumoraLive() {
    if (!isOurHost()) return false;
    checkLastSessionLog(lastSessionCrashed); // before the controller empties the log
    makeController();
    logSystem();
    stampVersion();
    readPluginPrefs(*pluginPrefs);
    setTextureFolders(pluginPrefs->texturePaths);
    registerControllerCommands();
    registerMainLoop();
    RegisterCommands();
    prevMatMngr->isPreviewManager = true;
    liveSettings->resetDefaults(); // new video posts start with them
    start(*updatePacer);
    start(*matPreviewThread);

    LoadOslScripts();
    LoadCustomLuts();
    buildNodeCatalog(oslScripts->files, oslScripts->categories);
    return true;
}
