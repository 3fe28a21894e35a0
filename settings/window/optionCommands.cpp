// Edits of the module's options in the settings window, and its buttons.
#include "core/engine/deviceManager.h"
#include "core/files/sessionLog.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/messages.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"
#include "core/options.h"
#include "core/updates.h"
#include "gui/nodeChoice.h"
#include "materials/osl/scriptFolder.h"
#include "settings/colorManagement.h"
#include "settings/lutFile.h"
#include "settings/window/gadgets.h"
#include "settings/window/rows.h"
#include "settings/window/settingsDialog.h"

#include <cmath>

using namespace settingsGadget;
using Lumora::ApiRenderEngine, Lumora::Attribute;

namespace {

Bool keepOptions() {
    SpecialEventAdd(privateMessage::sceneChanged); // some say what is rendered
    return writePluginPrefs(*pluginPrefs);
}

// One of the engine's own preferences. False: the engine does not run.
Bool setEnginePreference(Attribute attribute, const Lumora::Value& value) {
    if (!Lumora::ApiProjectManager::isValid()) return false;
    Lumora::ApiProjectManager::applicationPreferences()->set(attribute, value, true);
    return true;
}

void setDeviceSwitch(Attribute attribute, Bool DeviceManager::*kept, Bool on) {
    if (!setEnginePreference(attribute, on)) return;
    ApiRenderEngine::saveRenderDeviceConfig();
    DeviceManager& devices = *deviceManager;
    devices.*kept = on;
    devices.followChoice();
}

template <Int32 message>
Bool tell(auto&, const auto&) {
    SpecialEventAdd(message);
    return false;
}

void follow(setting::After after) {
    using setting::After;
    switch (after) {
    case After::redrawViews:
        SpecialEventAdd(privateMessage::redrawViews);
        break;
    case After::outOfCore:
        liveSettings->applyOutOfCore(*pluginPrefs);
        [[fallthrough]];
    case After::newImage:
        SpecialEventAdd(privateMessage::newImage);
        break;
    case After::nodeEditor:
        SpecialEventAdd(privateMessage::redrawCanvas, 1); // with its new options
        break;
    default:
        break;
    }
}

// Materials translate the host's noises and gradients in the one way or the other.
Bool switchOslShaders(Bool on) {
    if (!GeFExist(GeGetPluginPath() + "res" + "Cinema4Dnoises.osl")) {
        MessageDialog("This option is disabled for this version.\nIt will be available on next version!");
        return false;
    }
    pluginPrefs->oslHostShaders = on;
    keepOptions();
    SpecialEventAdd(privateMessage::redrawCanvas);
    for (BaseMaterial* material = GetActiveDocument()->GetFirstMaterial(); material; material = material->GetNext())
        if (ownsShaderOfType(material, shaderType::noiseShader) ||
            ownsShaderOfType(material, shaderType::gradientShader))
            material->Message(nodeMessage::MSG_UPDATE);
    if (engineStarted) RequestUpdate(updateOfMaterials);
    EventAdd();
    return true;
}

String moveLocalDb(const String& folder) {
    if (folder == pluginPrefs->localDbPath || folder.IsEmpty()) return {};
    const Bool move =
        QuestionDialog("Do you want to move the content to [" + folder + "]?\nThis is undoable operation.");
    if (!Lumora::ApiLocalDB::setRootDirectory(folder.ToUtf8().c_str(), move)) return "This folder cannot be used.";
    pluginPrefs->localDbPath = folder;
    keepOptions();
    return {};
}

} // namespace

Bool SettingsDialog::editOption(const setting::Row<PluginPrefs>& row, const Edit& edit) {
    const setting::Field field = row.field(*pluginPrefs);
    if (row.after == setting::After::nothing) return true; // taken by a button
    if (Vector* const* color = std::get_if<Vector*>(&field))
        **color = edit.color();
    else if (const Float value = edit.number(); !std::isnan(value))
        setting::assign(field, value);
    if (row.gadget == environmentColor) { // the scene has one of its own
        recordEdit(edit);
        liveSettings->setVectorByName("Other", "envClr", false, edit.color());
        if (engineStarted) RequestUpdate(updateOfLights);
    }
    if (!edit.inDrag()) { // the last action of a drag is none
        setting::showRow(*this, row, *pluginPrefs);
        keepOptions();
    }
    follow(row.after);
    return true;
}

std::span<const SettingsDialog::Action> SettingsDialog::optionActions() {
    constexpr Int32 kMostDevices = 99;
    static constexpr Action kActions[] = {
        // Devices: the live render reads the whole table
        {firstDevice, firstDevice + kMostDevices, tell<privateMessage::devicesChanged>},
        {firstPriority, firstPriority + kMostDevices, tell<privateMessage::readDevices>},
        {firstImage, firstImage + kMostDevices, tell<privateMessage::devicesChanged2>},
        {firstDenoise, firstDenoise + kMostDevices, tell<privateMessage::devicesChanged3>},
        {firstRealTime, firstRealTime + kMostDevices,
         [](SettingsDialog& dialog, const Edit& edit) {
             for (Int32 i = 0; i < ApiRenderEngine::getDeviceCount(); ++i) // one at most
                 if (i != edit.index) dialog.SetBool(firstRealTime + i, false);
             return tell<privateMessage::readDevices>(dialog, edit);
         }},
        {renderPriority, renderPriority,
         [](SettingsDialog&, const Edit& edit) {
             pluginPrefs->renderPriority = edit.choice();
             keepOptions();
             SpecialEventAdd(privateMessage::readDevices);
             return true;
         }},
        {useRtx, useRtx,
         [](SettingsDialog&, const Edit& edit) {
             setDeviceSwitch(Attribute::useRtxAcceleration, &DeviceManager::useRtx, edit.isOn());
             return true;
         }},
        {compositeAovs, compositeAovs,
         [](SettingsDialog&, const Edit& edit) {
             setDeviceSwitch(Attribute::compositeAovOutputsOnGpu, &DeviceManager::compositeAovsOnGpu, edit.isOn());
             return true;
         }},
        {deviceSettings, deviceSettings,
         [](SettingsDialog& dialog, const Edit&) {
             if (!engineStarted) return true;
             const Bool wasPaused = ApiRenderEngine::isRenderingPaused();
             ApiRenderEngine::pauseRendering();
             ApiRenderEngine::openDeviceSettings();
             ApiRenderEngine::saveRenderDeviceConfig();
             DeviceManager& devices = *deviceManager;
             devices.readDeviceSettings();
             devices.compositeAovsOnGpu = getAppPreference433();
             dialog.showDevices();
             if (!wasPaused) ApiRenderEngine::continueRendering();
             return true;
         }},

        // Shaders of the host
        {oslShaders, oslShaders,
         [](SettingsDialog& dialog, const Edit& edit) {
             if (!switchOslShaders(edit.isOn())) dialog.SetBool(oslShaders, pluginPrefs->oslHostShaders);
             return true;
         }},

        // Log
        {firstLogSwitch, firstLogSwitch + 7,
         [](SettingsDialog&, const Edit& edit) {
             static constexpr const char* kKeys[] = {"LOG_RENDER", "LOG_ENV",   "LOG_MAT",  "LOG_GEO",
                                                     "LOG_LGHT",   "LOG_NODES", "LOG_PART", "LOG_MOT"};
             liveSettings->setByName({}, kKeys[edit.index], false, edit.isOn());
             return true;
         }},
        {logReport, logReport,
         [](SettingsDialog&, const Edit&) {
             Filename file;
             if (FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::SAVE,
                            "Select the save location of lumoralog_report file for sending", file, "zip", {},
                            "lumoralog_report.zip") &&
                 !createBugReport(file))
                 MessageDialog("The report could not be written to " + file.GetString() + ".");
             return true;
         }},
        {renderLog, renderLog,
         [](SettingsDialog&, const Edit&) {
             Lumora::ApiLogManager::openLumoraLogWindow();
             return true;
         }},

        // Files
        {emptyCache, emptyCache, [](SettingsDialog&, const Edit&) { return askToDeleteTextureCache(), false; }},
        {applyIncludes, applyIncludes,
         [](SettingsDialog& dialog, const Edit&) {
             String text, missing;
             dialog.GetString(includes, text);
             std::vector<std::string> folders;
             for (const String& folder : splitString(text, "\n")) {
                 if (folder.IsEmpty()) continue;
                 folders.push_back(folder.ToUtf8());
                 if (!GeFExist(folder, true)) missing += "\n" + folder;
             }
             if (Lumora::ApiProjectManager::isValid())
                 Lumora::ApiProjectManager::applicationPreferences()->set(Attribute::oslIncludeDirectories, folders,
                                                                          true);
             if (!missing.IsEmpty()) MessageDialog("These are no folders:" + missing);
             return false;
         }},

        // Colour management
        {useOtherFile, useOtherFile,
         [](SettingsDialog& dialog, const Edit& edit) {
             pluginPrefs->ocioOptions.SetBool(ocioUseOtherFile, edit.isOn());
             setEnginePreference(Attribute::useOtherOcioConfiguration, edit.isOn());
             liveColors->loadOcioConfig();
             pluginPrefs->ocioOptions.SetString(ocioIntermediateName, {});
             liveSettings->setOcioViewLook({}, {}, liveSettings->Ci.forceToneMapping);
             dialog.showColorManagement();
             keepOptions();
             return true;
         }},
        {intermediate, intermediate,
         [](SettingsDialog&, const Edit& edit) {
             constexpr Int32 kLinearSrgb = 2; // as the engine numbers them, with ACES behind it
             pluginPrefs->ocioOptions.SetInt32(ocioIntermediate, edit.choice());
             setEnginePreference(Attribute::intermediateColorSpaceMode, kLinearSrgb + edit.choice());
             keepOptions();
             liveColors->updateOcioView();
             return true;
         }},
        {selectSpace, selectSpace,
         [](SettingsDialog& dialog, const Edit&) { return dialog.chooseIntermediateSpace(), true; }},
        {automatic, automatic,
         [](SettingsDialog& dialog, const Edit& edit) {
             pluginPrefs->ocioOptions.SetBool(ocioAutomatic, edit.isOn());
             setEnginePreference(Attribute::autoIntermediateColorSpace, edit.isOn());
             liveColors->updateOcioView();
             dialog.showColorManagement();
             keepOptions();
             return true;
         }},

        // Look of the windows
        {applyGui, applyGui,
         [](SettingsDialog& dialog, const Edit&) {
             for (const setting::Row<PluginPrefs>& row : optionRows())
                 if (Int32 value = 0;
                     row.gadget > firstLogSwitch + 7 && row.gadget < applyGui && dialog.GetInt32(row.gadget, value))
                     setting::assign(row.field(*pluginPrefs), Float(value));
             keepOptions();
             dialog.showAll(); // in the new look
             return true;
         }},
        {resetColors, resetColors,
         [](SettingsDialog& dialog, const Edit&) {
             for (const setting::Row<PluginPrefs>& row : optionRows())
                 if (const setting::Field field = row.field(*pluginPrefs); std::holds_alternative<Vector*>(field) &&
                                                                           row.gadget >= firstNodeColor &&
                                                                           row.gadget <= lastNodeColor)
                     setting::assign(field, row.reset);
             keepOptions();
             follow(setting::After::nodeEditor);
             dialog.showOptions();
             return true;
         }},
    };
    return kActions;
}

// ---- Files and folders

std::span<const SettingsDialog::Path> SettingsDialog::pathRows() {
    static constexpr Path kRows[] = {
        {lutFile, chooseLut, Path::texture, "Select *.CUBE",
         [](SettingsDialog&, const String& path) {
             recordDocument(liveSettings->getDoc());
             liveSettings->lutFile = path;
             liveSettings->writeToDoc(imagerPart);
             liveSettings->ApplyCImager();
             SpecialEventAdd(privateMessage::engineUpdate);
             return path.IsEmpty() ? String()
                                   : findLutFault(resolveTexturePath(liveSettings->getDoc(), path, {}, true));
         }},
        {ocioFile, chooseOcio, Path::file, "Select OCIO config file.",
         [](SettingsDialog& dialog, const String& path) { return dialog.takeOcioFile(path); }},
        {standalone, standalone + 1, Path::program, "Select lumora.exe",
         [](SettingsDialog&, const String& path) {
             pluginPrefs->standalonePath = path;
             keepOptions();
             return String();
         }},
        {localDb, localDb + 1, Path::folder, "Select new LocalDb directory.",
         [](SettingsDialog&, const String& path) { return moveLocalDb(path); }},
        {lutFolder, lutFolder + 1, Path::folder, "Select custom luts directory.",
         [](SettingsDialog& dialog, const String& path) {
             pluginPrefs->customLutPath = path;
             keepOptions();
             LoadCustomLuts();
             dialog.showLuts();
             return String();
         }},
        {oslFolder, oslFolder + 1, Path::folder, "Select OSL Script directory.",
         [](SettingsDialog&, const String& path) {
             if (path == pluginPrefs->oslScriptPath) return String();
             pluginPrefs->oslScriptPath = path;
             keepOptions();
             LoadOslScripts();
             buildNodeCatalog(oslScripts->files, oslScripts->categories);
             follow(setting::After::nodeEditor);
             return String();
         }},
    };
    return kRows;
}

String SettingsDialog::takeOcioFile(const String& path) {
    BaseContainer& chosen = pluginPrefs->ocioOptions;
    const Bool isNew = path != chosen.GetString(ocioConfigFile);
    chosen.SetString(ocioConfigFile, path);
    setEnginePreference(Attribute::ocioConfigurationFile, path.ToUtf8());
    liveColors->loadOcioConfig();
    if (isNew) {
        chosen.SetString(ocioIntermediateName, {});
        liveSettings->setOcioViewLook(liveSettings->ocioViewName, liveSettings->ocioLookName,
                                      liveSettings->Ci.forceToneMapping);
    }
    keepOptions();
    showColorManagement();
    return path.IsEmpty() || liveColors->isLoaded() ? "" : "This is no OCIO configuration.";
}

void SettingsDialog::chooseIntermediateSpace() {
    String label;
    const String name = liveColors->showColorSpaceMenu(label);
    if (name.IsEmpty()) return;
    pluginPrefs->ocioOptions.SetString(ocioIntermediateName, name);
    pluginPrefs->ocioOptions.SetString(ocioLabel, label);
    setEnginePreference(Attribute::intermediateColorSpaceName, name.ToUtf8());
    keepOptions();
    liveColors->updateOcioView();
    showColorManagement();
}
