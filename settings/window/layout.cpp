// The pages of the settings window, in their order, and its menus.
#include "core/numberText.h"
#include "core/options.h"
#include "gui/presetListDialog.h"
#include "settings/window/gadgets.h"
#include "settings/window/rows.h"
#include "settings/window/settingsDialog.h"

#include <algorithm>

using namespace settingsGadget;
using setting::addText, setting::beginGroup, setting::Page;

namespace {

constexpr Int32 kLabelWidth = 170, kButtonWidth = 80;

void beginPage(SubDialog& dialog, Int32 id, const String& title) {
    constexpr Int32 kMargin = 6, kGap = 4;
    dialog.GroupBegin(id, layoutFlag::fillWidth | layoutFlag::alignTop, 1, 0, title);
    dialog.GroupBorderSpace(kMargin, kMargin, kMargin, kMargin);
    dialog.GroupSpace(0, kGap);
}

void addButton(SubDialog& dialog, Int32 id, const String& text, Int32 width = kButtonWidth) {
    dialog.AddButton(id, layoutFlag::alignLeft, width, 0, text);
}

void addNote(SubDialog& dialog, Int32 id, const char* text) {
    dialog.AddStaticText(id, layoutFlag::fillWidth, 0, 0, text);
    dialog.HideElement(id, true);
}

} // namespace

Bool SettingsDialog::CreateLayout() {
    constexpr Int32 kStart = 388; // where the host has no size for the window
    constexpr Int32 kTimer = 500;
    readPresetsAgain();
    buildMenus();
    SetTitle("Lumora settings");
    ScrollGroupBegin(content, layoutFlag::fillBoth, scrollFlag::scrollBoth, kStart, kStart);
    TabGroupBegin(mainTabs, layoutFlag::fillBoth);

    // A page with pages of its own, for each block of settings that has more than one.
    const auto addTabs = [&](Int32 id, const char* title, Int32 tabs, Bool dropDown, auto belongs) {
        GroupBegin(id, layoutFlag::fillBoth, 1, 0, title);
        if (id == imager) addNote(*this, ownImagerNote, "The camera's tag has an imager of its own.");
        TabGroupBegin(tabs, layoutFlag::fillBoth, dropDown);
        for (const Page& page : setting::pages())
            if (belongs(page)) addSettingsPage(page);
        GroupEnd();
        GroupEnd();
    };
    addTabs(kernels, "Kernels", kernelTabs, true,
            [](const Page& page) { return page.section != "Ci" && page.section != "Post" && !page.section.empty(); });
    addTabs(imager, "Camera Imager", imagerTabs, false, [](const Page& page) { return page.section == "Ci"; });
    for (const Page& page : setting::pages())
        if (page.section == "Post") addSettingsPage(page);

    GroupBegin(options, layoutFlag::fillBoth, 1, 0, "Settings");
    TabGroupBegin(optionTabs, layoutFlag::fillBoth);
    for (const Page& page : optionPages()) {
        addOptionPage(page);
        if (page.id == hostShaders) addColorManagement();
        if (page.id == paths) addLogOutput();
    }
    GroupEnd();
    GroupEnd();

    GroupEnd();
    SetInt32(kernelTabs, directLighting);
    hasOwnImager = hasOwnPost = false;
    SetTimer(kTimer);
    showPage(mainPage, mainPage == options ? optionPage : 0);
    return GroupEnd();
}

void SettingsDialog::buildMenus() {
    ClearMenu();
    BeginSubMenu("Settings");
    AddMenuEntry(reset, "Reset");
    AddMenuEntry(copy, "Copy");
    AddMenuEntry(paste, "Paste");
    AddMenuEntry(copyToVideoPost, "Copy To VideoPost");
    EndSubMenu();
    BeginSubMenu("Presets");
    AddMenuEntry(addPreset, "Add new preset");
    AddMenuEntry(replacePreset, "Replace selected preset");
    SetMenuEntryState(replacePreset, currentPreset >= 0, false);
    AddMenuEntry(editPresets, "Edit presets");
    AddMenuSeparator();
    for (Int32 i = 0; i < Int32(presets.size()); ++i) {
        AddMenuEntry(firstPreset + i, presets[std::size_t(i)].GetString(presetEntry::name, "name1"));
        SetMenuEntryState(firstPreset + i, true, i == currentPreset);
    }
    EndSubMenu();
    BeginSubMenu("Help");
    AddMenuEntry(help, "Interactive help");
    EndSubMenu();
    FinishMenu();
}

// ---- Render settings

void SettingsDialog::addSettingsPage(const Page& page) {
    beginPage(*this, page.id, String(page.title));
    if (page.id == post) addNote(*this, ownPostNote, "The camera's tag has post-processing of its own.");
    if (page.id == ocioView) {
        setting::addChoiceRow(*this, view, "OCIO view", page.labelWidth, layoutFlag::fillWidth);
        setting::addChoiceRow(*this, look, "OCIO look", page.labelWidth, layoutFlag::fillWidth);
    }
    if (page.id == customLut) {
        GroupBegin(0, layoutFlag::fillWidth, 2);
        setting::addChoiceRow(*this, presetLuts, "Preset LUTs", page.labelWidth, layoutFlag::fillWidth);
        addButton(*this, reloadLuts, "Reload");
        GroupEnd();
        AddSeparator(0);
        setting::addPathRow(*this, lutFile, chooseLut, "LUT filename", page.labelWidth, lutFileGroup);
    }
    setting::addPage(*this, page, setting::findSection(String(page.section))->rows, *liveSettings);
    GroupEnd();
}

// ---- Options

void SettingsDialog::addOptionPage(const Page& page) {
    beginPage(*this, page.id, String(page.title));
    setting::addPage(*this, page, optionRows(), *pluginPrefs, [&](Int32 group) {
        if (group == guiGroup) addButton(*this, applyGui, "Apply");
    });
    switch (page.id) {
    case devices:
        addDevices();
        break;
    case hostShaders: {
        const auto baking = std::ranges::find(setting::pages(), page.id, &Page::id);
        setting::addPage(*this, *baking, setting::general, *liveSettings, [&](Int32 group) {
            if (group != bakingGroup) return;
            addText(*this, "Note: It's CPU core count for render to texture. Only windows.");
            addText(*this, "Multi-cores can cause crashes, use at your own risk.");
            setting::beginRow(*this, "CPU cores", page.labelWidth);
            AddNumberField(cpuCores, layoutFlag::alignLeft);
            GroupEnd();
        });
        break;
    }
    case other:
        addButton(*this, emptyCache, "Empty texCache");
        break;
    case nodes:
        addButton(*this, resetColors, "Reset colors");
        break;
    case paths:
        setting::beginRow(*this, "Osl include directories", page.labelWidth, 3, includesGroup);
        AddMultiLineText(includes, layoutFlag::fillWidth, 120, 32);
        addButton(*this, applyIncludes, "Apply");
        GroupEnd();
        break;
    default:
        break;
    }
    GroupEnd();
}

void SettingsDialog::addDevices() {
    static constexpr struct {
        const char* title;
        Int32 first, width;
    } kColumns[] = {{"Available devices", firstDevice, 122},
                    {"Use priority", firstPriority, 80},
                    {"Image", firstImage, 60},
                    {"Real time", firstRealTime, 70},
                    {"Denoise", firstDenoise, 60}};
    AddCheckBox(useRtx, layoutFlag::fillWidth, 0, 0, "Use RTX acceleration");
    AddCheckBox(compositeAovs, layoutFlag::fillWidth, 0, 0, "Composite AOV outputs on GPU");
    AddSeparator(0);
    GroupBegin(0, layoutFlag::fillWidth, Int32(std::size(kColumns)));
    GroupSpace(4, 4);
    for (const auto& column : kColumns) addText(*this, column.title, column.width);
    for (Int32 i = 0; i < Lumora::ApiRenderEngine::getDeviceCount(); ++i)
        for (const auto& column : kColumns)
            AddCheckBox(column.first + i, layoutFlag::alignLeft, column.width, 0,
                        column.first == firstDevice ? "Device" + numberText(i) : String());
    GroupEnd();
    addButton(*this, deviceSettings, "Device settings");
}

void SettingsDialog::addColorManagement() {
    constexpr Int32 kWidth = 180, kFieldWidth = 100;
    beginPage(*this, colorManagement, "Color mgmt.");
    for (const char* line : {"To use OCIO:", "- select an OCIO view in a 'Settings/Camera imager/OCIO' section",
                             "  (display color management will assume RGB input), or",
                             "- select an OCIO color space when saving an image."})
        addText(*this, line);
    AddSeparator(0);
    setting::beginRow(*this, "Environment config file:", kWidth);
    AddEditText(environmentFile, layoutFlag::fillWidth, kFieldWidth);
    Enable(environmentFile, false);
    GroupEnd();
    AddCheckBox(useOtherFile, layoutFlag::fillWidth, 0, 0, "Use other config file");
    setting::addPathRow(*this, ocioFile, chooseOcio, "Config file", kWidth);
    AddSeparator(0);
    beginGroup(*this, intermediateGroup, 1, "Intermediate color space");
    AddCheckBox(automatic, layoutFlag::fillWidth, 0, 0, "Automatic(recommended)");
    GroupBegin(manualGroup, layoutFlag::fillWidth, 1);
    setting::addChoiceRow(*this, intermediate, "Lumora:", kWidth, layoutFlag::fillWidth);
    GroupBegin(0, layoutFlag::fillWidth, 2);
    setting::addChoiceRow(*this, intermediateOcio, "OCIO:", kWidth, layoutFlag::fillWidth);
    addButton(*this, selectSpace, "Select");
    GroupEnd();
    GroupEnd();
    GroupEnd();
    GroupEnd();
}

void SettingsDialog::addLogOutput() {
    constexpr Int32 kColumns = 4;
    beginPage(*this, logOutput, "Log output");
    beginGroup(*this, 0, kColumns, "Output flags");
    for (Int32 id = firstLogSwitch;
         const char* name : {"render", "env.", "material", "geometry", "light", "nodes", "particle", "motion"})
        AddCheckBox(id++, layoutFlag::fillWidth, 0, 0, name);
    GroupEnd();
    setting::beginRow(*this, "Log output file:", kLabelWidth);
    AddEditText(logFile, layoutFlag::fillWidth);
    Enable(logFile, false);
    GroupEnd();
    GroupBegin(0, layoutFlag::alignLeft, 2);
    addButton(*this, logReport, "Generate log report ");
    addButton(*this, renderLog, "Show render Log");
    GroupEnd();
    GroupEnd();
}
