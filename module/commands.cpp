#include "module/commands.h"

#include "core/commandIds.h"
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/messages.h"
#include "core/updates.h"
#include "gui/helpPage.h"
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
    if (getEngineOwner() == EngineOwner::finalFrames) {
        MessageDialog("You can't use the QuillDb while Lumora is rendering in Picture Viewer!");
        return false;
    }
    MessageDialog("The QuillDB editor is not part of this edition.");
    return true;
}

Bool exportAnimated() {
    if (!liveController) return false;
    openAnimatedIvexExport("");
    return true;
}

Bool openHelp() {
    askForHelp("LumoraRenderforCinema4D.html");
    return true;
}

Bool pauseRender() {
    if (liveController && engineStarted) liveController->PauseRender(!Lumora::ApiRenderEngine::isRenderingPaused());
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
    RequestUpdate(updateOfCamera, true);
    return true;
}

Bool readSettings() {
    liveSettings->readPrmsFrScn(true);
    liveSettings->applyKernelParams();
    return true;
}

// The viewer tells when it does not start.
Bool startEngine() {
    if (!liveController || engineStarted) return true;
    initLumoraLive();
    return engineStarted || liveController->Execute(nullptr, nullptr);
}

Bool updateEngine() {
    requestApiUpdate("command");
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
    {commandId::daylight, "Lumora Daylight", "Create Lumora Daylight", "dayLghtCmd.png", object("daylight")},
    {commandId::planetarySky, "Lumora planetary", "Create Lumora planetary", "dayLghtCmd.png", object("planetary")},
    {commandId::areaLight, "Lumora Arealight", "Create Lumora Arealight", "ALghtCmd.png", object("arealight")},
    {commandId::camera, "Lumora Camera", "Create Lumora Camera", "camCmd.png", object("camera")},
    {commandId::textureEnvironment, "Texture Environment", "Create Texture Environment", "envGryCmd.png", object("env")},
    {commandId::hdriEnvironment, "Hdri Environment", "Create Hdri Environment", "envHdrCmd.png", object("env2")},
    {commandId::targetedAreaLight, "Lumora Targetted Arealight", nullptr, "ALghtTCmd.png", object("tarealight")},
    {commandId::iesLight, "Lumora Ies Light", nullptr, "ALghtICmd.png", object("ieslight")},
    {commandId::spotLight, "Volumetric Spot Light", "Lumora Volumetric Spot Light", "ALghtSCmd.png", object("spotlight")},
    {commandId::materialDatabase, 10066, "Lumora QuillDB Editor", "qldb.png", call(openQuillDb)},
    {commandId::nodeEditor, "Lumora Node Editor", "Open Node Editor", "ngCmd.png", post(privateMessage::openNodeEditor)},
    {commandId::textureManager, "Lumora Texture Manager", nullptr, "texture_man.png", post(privateMessage::openTextureManager)},
    {commandId::diffuseMaterial, "Lumora Diffuse Material", "Diffuse Material", "difmat.png", material("diffuse")},
    {commandId::glossyMaterial, "Lumora Glossy Material", "Glossy Material", "glsmat.png", material("glossy")},
    {commandId::specularMaterial, "Lumora Specular Material", "Specular Material", "spcmat.png", material("specular")},
    {commandId::hairMaterial, "Lumora Hair Material", "Hair Material", "hairmat.png", material("hair")},
    {commandId::universalMaterial, "Lumora Universal Material", "Universal Material", "unimat.png", material("univ")},
    {commandId::mixMaterial, "Lumora Mix Material", "Mix Material", "mixmat.png", material("mix")},
    {commandId::metallicMaterial, "Lumora Metallic Material", "Metallic Material", "mtlmat.png", material("metal")},
    {commandId::toonMaterial, "Lumora Toon Material", "Toon Material", "toonmat.png", material("toon")},
    {commandId::compositeMaterial, "Lumora Composite Material", nullptr, "Blendmat.png", material("composite")},
    {commandId::layeredMaterial, "Lumora Layered Material", nullptr, "Layered.png", material("layered")},
    {commandId::standardSurface, "Lumora Standard Surface", nullptr, "glsmat.png", material("std")},
    {commandId::fogVolume, "Lumora Fog Volume", nullptr, "vdb.png", object("fogvolume")},
    {commandId::vdbVolume, "Lumora Vdb Volume", nullptr, "vdb.png", object("vdbvolume")},
    {commandId::startRender, "Start Lumora X", nullptr, "sendCmd.png", post(privateMessage::startRender, startEngine)},
    {commandId::removeUnusedMaterials, "Remove Unused Materials", nullptr, "remMats1.png", call(removeUnused)},
    {commandId::exportAnimatedPackage, "Export Animated Ivex", nullptr, "remMats1.png", call(exportAnimated)},
    {commandId::help, "Lumora Help", "Opens Interactive Help Window", "helpWCmd.png", call(openHelp)},
    {commandId::pauseRender, "Pause Lumora X", nullptr, "pausecmd.png", call(pauseRender)},
    {commandId::stopRender, "Stop Lumora X", nullptr, "stopCmd.png", call(stopRender)},
    {commandId::resetRender, "Stop&Reset Lumora X", nullptr, "resetCmd.png", call(stopAndResetRender)},
    {commandId::checkUpdate, "Check for Lumora updates", nullptr, "chkUpdate.png", call(checkUpdate)},
    {commandId::showSettings, "Open Settings for Lumora X", nullptr, "setCmd.png", post(privateMessage::openSettings, readSettings)},
    {commandId::applySettings, "Read&apply settings for Lumora X", nullptr, "readSett.png", call(readSettings)},
    {commandId::updateEngine, "ApiUpdate Lumora X", nullptr, "apiUpdate.png", call(updateEngine)},
    {commandId::holdUpdates, "Hold updates", nullptr, "holdupd.png", post(privateMessage::refreshToolbars, holdUpdates)},
    {commandId::lightManager, "Lumora light manager", nullptr, "LM.png", post(privateMessage::openLightManager)},
    {commandId::aovManager, "Lumora AOV manager", nullptr, "aovcmd.png", post(privateMessage::openAovManager)},
    {commandId::test, "Test", nullptr, "testCmd.png", call(doNothing)},
};
// clang-format on

class TableCommand : public CommandData {
public:
    explicit TableCommand(const Action& action) : action(action) {}

    Bool Execute(BaseDocument*, GeDialog*) override {
        if (action.object) createObjectByType(action.object);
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
