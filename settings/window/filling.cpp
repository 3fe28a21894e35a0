// What the settings window shows.
#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/options.h"
#include "gui/floatSlider.h"
#include "gui/helpPage.h"
#include "settings/colorManagement.h"
#include "settings/lutFile.h"
#include "settings/window/gadgets.h"
#include "settings/window/rows.h"
#include "settings/window/settingsDialog.h"

#include <algorithm>
#include <cstdlib>

using namespace settingsGadget;
using Lumora::ApiRenderEngine, Lumora::Attribute;

namespace {

constexpr Int32 kKernelPages[] = {infoChannels, directLighting, pathTracing, pmc, photonTracing}; // by kernel type

Int32 getValue(const SubDialog& dialog, Int32 id) {
    Int32 value = 0;
    dialog.GetInt32(id, value);
    return value;
}

Int32 findTabs(Int32 mainPage) {
    return mainPage == kernels ? kernelTabs : mainPage == imager ? imagerTabs : mainPage == options ? optionTabs : 0;
}

// The last one that is equal, or -1.
Int32 findLast(const std::vector<String>& list, const String& text) {
    return Int32(std::find(list.rbegin(), list.rend(), text).base() - list.begin()) - 1;
}

void fillList(SubDialog& dialog, Int32 id, std::initializer_list<const char*> first, const std::vector<String>& more) {
    Int32 entry = 0;
    dialog.RemoveChildren(id);
    for (const char* text : first) dialog.AddChild(id, entry++, text);
    for (const String& text : more) dialog.AddChild(id, entry++, text);
}

} // namespace

void Settings::fillDialog(SettingsDialog* dialog) {
    if (dialog && dialog->IsOpen()) dialog->showSettings(*this);
}

void SettingsDialog::showAll() {
    liveSettings->setDoc(GetActiveDocument(), engineStarted);
    liveSettings->readPrmsFrScn(true);
    showColorManagement();
    showOptions();
    showDevices();
    showSettings(*liveSettings);
}

void SettingsDialog::showPage(Int32 main, Int32 inner) {
    if (main) SetInt32(mainTabs, main);
    if (const Int32 tabs = findTabs(getValue(*this, mainTabs)); tabs && inner) SetInt32(tabs, inner);
}

// ---- Render settings

void SettingsDialog::showSettings(Settings& settings) {
    for (const setting::Section& section : setting::sections()) setting::showValues(*this, section.rows, settings);
    setting::showValues(*this, setting::display, settings);
    for (Int32 bit = 0; bit < 8; ++bit) SetBool(firstLogSwitch + bit, logMask >> bit & 1);
    SetString(logFile, getLogPath().GetString());
    SetString(lutFile, settings.lutFile.GetString());
    showLuts();
    showViewAndLook();
    if (settings.kernelType >= 0 && settings.kernelType < std::ssize(kKernelPages))
        SetInt32(kernelTabs, kKernelPages[settings.kernelType]);
    showGroups();
    tellHelpPage();
}

void SettingsDialog::showLuts() {
    std::vector<String> luts = customLuts->files;
    const String chosen = liveSettings->customLutName.GetString(); // maybe on another machine
    if (!chosen.IsEmpty() && findLast(luts, chosen) < 0) luts.push_back(chosen);
    fillList(*this, presetLuts, {"none"}, luts);
    SetInt32(presetLuts, findLast(luts, chosen) + 1);
}

void SettingsDialog::showViewAndLook() {
    const auto& [views, looks] = std::tie(liveColors->getViews(), liveColors->getLooks());
    fillList(*this, view, {}, views);
    fillList(*this, look, {"Use view look(s)", "None"}, looks);
    SetInt32(view, std::max(0, findLast(views, liveSettings->ocioViewName)));
    const Int32 own = findLast(looks, liveSettings->ocioLookName);
    SetInt32(look, own >= 0 ? own + 2 : liveSettings->ocioLookName == "None");
}

void SettingsDialog::showGroups() {
    for (const setting::Section& section : setting::sections())
        for (const setting::Row<Settings>& row : section.rows) {
            Bool on = false;
            if (row.opens && GetBool(row.gadget, on)) HideElement(row.opens, !on);
        }
    HideElement(lutFileGroup, !liveSettings->customLutName.IsEmpty());
    RelayoutGroup(content);
}

void SettingsDialog::showOverrides() {
    const auto show = [&](Bool& shown, Bool own, Int32 note, setting::Rows<Settings> rows) {
        if (std::exchange(shown, own) == own) return;
        for (const setting::Row<Settings>& row : rows)
            if (row.gadget) Enable(row.gadget, !own);
        HideElement(note, !own);
        RelayoutGroup(content);
    };
    if (hasOwnImager != cameraImagerOverride)
        for (const Int32 id : {presetLuts, lutFile, chooseLut}) Enable(id, hasOwnImager);
    show(hasOwnImager, cameraImagerOverride, ownImagerNote, setting::cameraImager);
    show(hasOwnPost, cameraPostOverride, ownPostNote, setting::postProcessing);
}

void SettingsDialog::Timer(const BaseContainer&) {
    showOverrides();
}

void SettingsDialog::tellHelpPage() const {
    static constexpr struct {
        Int32 page;
        const char* name;
    } kPages[] = {
        {devices, "set-dev.html"},     {other, "set-oth.html"},     {environment, "set-env.html"},
        {hostShaders, "set-c4d.html"}, {directLighting, "dl.html"}, {infoChannels, "deep.html"},
        {pathTracing, "pt.html"},      {photonTracing, "ph.html"},  {pmc, "pmc.html"},
        {imager, "ci.html"},           {post, "post.html"},
    };
    const Int32 main = getValue(*this, mainTabs);
    const Int32 shown = main == kernels || main == options ? getValue(*this, findTabs(main)) : main;
    for (const auto& [page, name] : kPages)
        if (page == shown) openHelpPage(name);
}

// ---- Options

void SettingsDialog::showOptions() {
    constexpr Float kGigabyte = 1 << 30;
    PluginPrefs& prefs = *pluginPrefs;
    prefs.bakeCpuCores = 1;
    setting::showValues(*this, optionRows(), prefs);
    SetInt32(cpuCores, prefs.bakeCpuCores, 1, 1);
    if (auto* slider = FindCustomGui<LumoraFloatSlider>(ramLimit, pluginId::LumoraFloatSlider)) {
        const Float most = Float32(GetPhysicalMemory()) / kGigabyte;
        slider->setValueAndRange(prefs.ramLimitGb, 0, most, 0, most, 0.01);
    }
    SetColor(environmentColor, liveSettings->envClr);
    Enable(localDb, false); // its content may have to move, so only the chooser changes it
    if (!Lumora::ApiProjectManager::isValid()) return;
    String folders;
    for (const std::string& folder :
         Lumora::ApiProjectManager::applicationPreferences()->getStringArray(Attribute::oslIncludeDirectories))
        folders += String(folder) + "\n";
    SetString(includes, folders);
}

void SettingsDialog::showDevices() {
    SetBool(useRtx, getAppPreference352());
    SetBool(compositeAovs, getAppPreference433());
    SetInt32(renderPriority, pluginPrefs->renderPriority);
    if (!engineStarted) return;
    for (Int32 i = 0; i < ApiRenderEngine::getDeviceCount(); ++i) {
        SetString(firstDevice + i, numberText(i + 1) + ":" + ApiRenderEngine::getDeviceName(i));
        SetBool(firstDevice + i, ApiRenderEngine::isDeviceUsedForRendering(i));
        SetBool(firstPriority + i, ApiRenderEngine::deviceUsesPriority(i));
        SetBool(firstImage + i, ApiRenderEngine::isDeviceUsedForTonemapping(i));
        SetBool(firstRealTime + i, ApiRenderEngine::realTimeDeviceIndex() == i);
        SetBool(firstDenoise + i, ApiRenderEngine::isDeviceUsedForDenoising(i));
    }
}

void SettingsDialog::showColorManagement() {
    constexpr Int32 kLinearSrgb = 2, kAces = 3; // as the engine numbers them
    BaseContainer& chosen = pluginPrefs->ocioOptions;
    if (chosen.GetBool(ocioAutomatic)) {
        if (liveColors->getIntermediateSpace() == kLinearSrgb || liveColors->getIntermediateSpace() == kAces)
            chosen.SetInt32(ocioIntermediate, liveColors->getIntermediateSpace() - kLinearSrgb);
        chosen.SetString(ocioIntermediateName, liveColors->getIntermediateSpaceName());
        chosen.SetString(ocioLabel, {});
    }
    fillList(*this, intermediate, {"Linear sRGB", "ACES 2065-1"}, {});
    SetInt32(intermediate, chosen.GetInt32(ocioIntermediate));
    SetBool(useOtherFile, chosen.GetBool(ocioUseOtherFile));
    SetString(ocioFile, chosen.GetString(ocioConfigFile));
    for (const Int32 id : {ocioFile, chooseOcio}) Enable(id, chosen.GetBool(ocioUseOtherFile));
    const char* variable = std::getenv("OCIO");
    SetString(environmentFile, variable ? variable : "");

    const String name = chosen.GetString(ocioIntermediateName), label = chosen.GetString(ocioLabel);
    RemoveChildren(intermediateOcio);
    if (!name.IsEmpty()) AddChild(intermediateOcio, 0, label.IsEmpty() ? name : label + "(" + name + ")");
    SetInt32(intermediateOcio, 0);
    SetBool(automatic, chosen.GetBool(ocioAutomatic));
    Enable(manualGroup, !chosen.GetBool(ocioAutomatic));
    HideElement(intermediateGroup, !liveColors->isLoaded());
    showViewAndLook();
    RelayoutGroup(colorManagement);
}
