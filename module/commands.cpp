#include "module/commands.h"

#include "core/engine/apiUpdate.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "core/updates.h"
#include "materials/materialMaintenance.h"
#include "plugins/materials/materialFactory.h"
#include "plugins/objects/objectFactory.h"
#include "settings/settings.h"

namespace {

// What a command does: makes an object or a material by keyword, posts a message, runs a function of its own.
struct Action {
    const char* object = nullptr;
    const char* material = nullptr;
    Int32 message = 0;
    Bool (*run)() = nullptr; // before the message
};
constexpr Action object(const char* keyword) {
    return {.object = keyword};
}
constexpr Action material(const char* keyword) {
    return {.material = keyword};
}
constexpr Action post(Int32 message, Bool (*run)() = nullptr) {
    return {.message = message, .run = run};
}
constexpr Action call(Bool (*run)()) {
    return {.run = run};
}

// A text, or the number of a text of the module.
struct Name {
    constexpr Name(const char* text) : text(text) {}
    constexpr Name(Int32 id) : id(id) {}
    String get() const { return text ? String(text) : GeLoadString(id); }
    const char* text = nullptr;
    Int32 id = 0;
};

struct Command {
    Int32 id;
    Name name;
    const char* help; // null: as the name
    const char* icon; // in "res"
    Action action;
};

Bool openQuillDb() {
    if (!liveController) return false;
    if (liveController->pvRendering) {
        MessageDialog("You can't use the QuillDb while Lumora is rendering in Picture Viewer!");
        return false;
    }
    return true;
}

Bool exportAnimated() {
    if (!liveController) return false;
    liveController->exportAnimatedIVEX("", "ivex", false, true, false);
    return true;
}

Bool openHelp() {
    static constexpr char kPage[] = "LumoraRenderforCinema4D.html";
    SpecialEventAdd(privateMessage::helpByName, UInt64(std::uintptr_t(kPage)), UInt64(std::uintptr_t(kPage)));
    return true;
}

Bool pauseRender() {
    if (liveController && liveController->engineStarted)
        liveController->PauseRender(!Lumora::ApiRenderEngine::isRenderingPaused());
    return true;
}

Bool stopRender() {
    if (liveController) liveController->StopRender();
    return true;
}

Bool stopAndResetRender() {
    if (liveController) liveController->StopAndResetRender();
    return true;
}

Bool checkUpdate() {
    RequestUpdate(updateOfCamera, false, true);
    return true;
}

Bool readSettings() {
    if (liveSettings) {
        liveSettings->readPrmsFrScn(true);
        liveSettings->applyKernelParams();
    }
    return true;
}

Bool updateEngine() {
    ApiUpdate(true, "");
    return true;
}

Bool holdUpdates() {
    if (liveController) liveController->holdUpdates = !liveController->holdUpdates;
    return true;
}

Bool removeUnused() {
    removeUnusedMaterials();
    return true;
}

Bool doNothing() {
    return true;
}

// clang-format off
constexpr Command kCommands[] = {
    {1033863, "Lumora Daylight", "Create Lumora Daylight", "dayLghtCmd.png", object("daylight")},
    {1050513, "Lumora planetary", "Create Lumora planetary", "dayLghtCmd.png", object("planetary")},
    {1033864, "Lumora Arealight", "Create Lumora Arealight", "ALghtCmd.png", object("arealight")},
    {1033865, "Lumora Camera", "Create Lumora Camera", "camCmd.png", object("camera")},
    {1033866, "Texture Environment", "Create Texture Environment", "envGryCmd.png", object("env")},
    {1033867, "Hdri Environment", "Create Hdri Environment", "envHdrCmd.png", object("env2")},
    {1033868, "Lumora Targetted Arealight", nullptr, "ALghtTCmd.png", object("tarealight")},
    {1033869, "Lumora Ies Light", nullptr, "ALghtICmd.png", object("ieslight")},
    {1051569, "Volumetric Spot Light", "Lumora Volumetric Spot Light", "ALghtSCmd.png", object("spotlight")},
    {1033870, 10066, "Lumora QuillDB Editor", "qldb.png", call(openQuillDb)},
    {1033872, "Lumora Node Editor", "Open Node Editor", "ngCmd.png", post(privateMessage::openNodeEditor)},
    {1035275, "Lumora Texture Manager", nullptr, "texture_man.png", post(privateMessage::openTextureManager)},
    {1033871, "Lumora Diffuse Material", "Diffuse Material", "difmat.png", material("diffuse")},
    {1033893, "Lumora Glossy Material", "Glossy Material", "glsmat.png", material("glossy")},
    {1033894, "Lumora Specular Material", "Specular Material", "spcmat.png", material("specular")},
    {1054246, "Lumora Hair Material", "Hair Material", "hairmat.png", material("hair")},
    {1041569, "Lumora Universal Material", "Universal Material", "unimat.png", material("univ")},
    {1033895, "Lumora Mix Material", "Mix Material", "mixmat.png", material("mix")},
    {1040116, "Lumora Metallic Material", "Metallic Material", "mtlmat.png", material("metal")},
    {1040117, "Lumora Toon Material", "Toon Material", "toonmat.png", material("toon")},
    {1040118, "Lumora Composite Material", nullptr, "Blendmat.png", material("composite")},
    {1053359, "Lumora Layered Material", nullptr, "Layered.png", material("layered")},
    {1058815, "Lumora Standard Surface", nullptr, "glsmat.png", material("std")},
    {1036589, "Lumora Fog Volume", nullptr, "vdb.png", object("fogvolume")},
    {1037329, "Lumora Vdb Volume", nullptr, "vdb.png", object("vdbvolume")},
    {1033873, "Start Lumora X", nullptr, "sendCmd.png", post(privateMessage::startRender)},
    {1035351, "Remove Unused Materials", nullptr, "remMats1.png", call(removeUnused)},
    {1037665, "Export Animated Ivex", nullptr, "remMats1.png", call(exportAnimated)},
    {1033896, "Lumora Help", "Opens Interactive Help Window", "helpWCmd.png", call(openHelp)},
    {1033954, "Pause Lumora X", nullptr, "pausecmd.png", call(pauseRender)},
    {1033955, "Stop Lumora X", nullptr, "stopCmd.png", call(stopRender)},
    {1033956, "Stop&Reset Lumora X", nullptr, "resetCmd.png", call(stopAndResetRender)},
    {1050444, "Check for Lumora updates", nullptr, "chkUpdate.png", call(checkUpdate)},
    {1050447, "Open Settings for Lumora X", nullptr, "setCmd.png", post(privateMessage::openSettings, readSettings)},
    {1050462, "Read&apply settings for Lumora X", nullptr, "readSett.png", call(readSettings)},
    {1050448, "ApiUpdate Lumora X", nullptr, "apiUpdate.png", call(updateEngine)},
    {1056716, "Hold updates", nullptr, "holdupd.png", post(privateMessage::refreshToolbars, holdUpdates)},
    {1056475, "Lumora light manager", nullptr, "LM.png", post(privateMessage::openLightManager)},
    {1058335, "Lumora AOV manager", nullptr, "aovcmd.png", post(privateMessage::openAovManager)},
    {1031194, "Test", nullptr, "testCmd.png", call(doNothing)},
};
// clang-format on

class TableCommand : public CommandData {
public:
    explicit TableCommand(const Action& action) : action(action) {}

    Bool Execute(BaseDocument*, GeDialog*) override {
        if (action.object) createObjectByType(action.object, 0);
        if (action.material) createMaterialByType(action.material);
        const Bool result = !action.run || action.run();
        if (action.message) SpecialEventAdd(action.message);
        return result;
    }

private:
    const Action& action;
};

} // namespace

void RegisterCommands() {
    for (const Command& command : kCommands) {
        const String name = command.name.get();
        const AutoFree<BaseBitmap> icon(LoadIcon(command.icon));
        auto data = std::make_unique<TableCommand>(command.action);
        if (RegisterCommand(command.id, name, pluginFlag::notInPluginMenu, icon.get(),
                            command.help ? String(command.help) : name, data.get()))
            data.release(); // the host's now
        else if (&command == std::end(kCommands) - 1)
            GePrint("Register ID_LUMORA_TEST_PLUGIN ERROR!!!!");
    }
}
