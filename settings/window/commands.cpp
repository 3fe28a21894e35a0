// What the user does in the settings window: edits of the render settings, and the menus.
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/container.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "core/options.h"
#include "core/updates.h"
#include "gui/presetListDialog.h"
#include "settings/colorManagement.h"
#include "settings/lutFile.h"
#include "settings/window/gadgets.h"
#include "settings/window/rows.h"
#include "settings/window/settingsDialog.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace settingsGadget;
using setting::Row, setting::Section;

namespace {

constexpr Int32 kFirstSetting = 3001, kFirstEntry = 1000, kLastEntry = 4000; // of the document's container

// Else an edit is stored in the document alone.
Bool reachesEngine() {
    return engineStarted && !isEngineLent() && showsActiveDocument();
}

Int32 codeOf(const Row<Settings>& row, Int32 light) {
    std::string text(row.code);
    if (text.size() < 4) text += setting::kMaskLetters[std::size_t(light)];
    return text[0] << 24 | text[1] << 16 | text[2] << 8 | text[3];
}

// Whether the row shows under this number; a light mask has ten.
template <class Record>
Bool hasGadget(const Row<Record>& row, Record& record, Int32 id) {
    const Int32 count = std::holds_alternative<UInt32*>(row.field(record)) ? setting::kLightCount : 1;
    return row.gadget && id >= row.gadget && id < row.gadget + count;
}

template <class Record>
const Row<Record>* findGadget(setting::Rows<Record> rows, Record& record, Int32 id) {
    const auto found = std::ranges::find_if(rows, [&](const auto& row) { return hasGadget(row, record, id); });
    return found == rows.end() ? nullptr : &*found;
}

} // namespace

Float SettingsDialog::Edit::number() const {
    return message.GetFloat(actionEntry::BFM_ACTION_VALUE, std::numeric_limits<Float>::quiet_NaN());
}

Bool SettingsDialog::Command(Int32 id, const BaseContainer& message) {
    if (id == mainTabs) GetInt32(mainTabs, mainPage);
    if (id == optionTabs) GetInt32(optionTabs, optionPage);
    tellHelpPage();
    if (!run(id, message) || !engineStarted) return true;
    RequestUpdate(updateOfCamera, true);
    requestApiUpdate("CoreMessage");
    return true;
}

Bool SettingsDialog::run(Int32 id, const BaseContainer& message) {
    for (const std::span<const Action> actions : {settingActions(), optionActions()})
        for (const Action& action : actions)
            if (id >= action.first && id <= action.last) return action.run(*this, {id, id - action.first, message});
    for (const Path& row : pathRows())
        if (id == row.gadget || id == row.button) {
            editPath(row, id == row.button);
            return false;
        }
    if (const auto* row = findGadget(optionRows(), *pluginPrefs, id)) return editOption(*row, {id, 0, message});
    for (const Section& section : setting::sections())
        if (const auto* row = findGadget(section.rows, *liveSettings, id))
            return editSetting(section, *row, {id, id - row->gadget, message});
    return true;
}

// ---- Render settings

void SettingsDialog::recordEdit(const Edit& edit) {
    if (!std::exchange(isDragging, edit.inDrag())) recordDocument(liveSettings->getDoc());
}

Bool SettingsDialog::editSetting(const Section& section, const Row<Settings>& row, const Edit& edit) {
    const String name(getEditedSection(section, row)), key(row.key);
    const Bool apply = reachesEngine();
    const setting::Field field = row.field(*liveSettings);
    recordEdit(edit);
    if (std::holds_alternative<Vector*>(field)) {
        liveSettings->setVectorByName(name, key, apply, edit.color());
    } else if (Float value = edit.number(); !std::isnan(value)) {
        if (!row.look.choices.empty()) value = fromGadget(row.look, edit.choice());
        if (section.byCode && !row.code.empty())
            liveSettings->setByCode(name, codeOf(row, edit.index), apply, value);
        else
            liveSettings->setByName(name, key, apply, value);
    }
    // What was not taken, or in another way, shows.
    if (!edit.inDrag()) setting::showRow(*this, row, *liveSettings);
    if (row.code == "ASMP") liveSettings->applyRenderPasses(true);
    if (name.IsEmpty() && engineStarted) RequestUpdate(updateOfMaterials); // how shaders are baked
    if (row.code == "TYPE") SpecialEventAdd(privateMessage::refreshToolbars);
    if (row.opens) showGroups();
    return true;
}

std::span<const SettingsDialog::Action> SettingsDialog::settingActions() {
    static constexpr auto post = [](Int32 message) {
        SpecialEventAdd(message);
        return true;
    };
    static constexpr auto setViewAndLook = [](const String& view, const String& look, Bool toneMapping) {
        recordDocument(liveSettings->getDoc());
        liveSettings->setOcioViewLook(view, look, toneMapping);
        if (liveColors->getOutputSpace() && liveSettings->colorSpace != Lumora::namedColorSpace::ocio)
            logStatus("The OCIO view shows once OCIO is chosen in the live viewer, in place of sRGB.");
        SpecialEventAdd(privateMessage::refreshToolbars);
        return post(privateMessage::newImage);
    };
    static constexpr Action kActions[] = {
        {kernelTabs, kernelTabs,
         [](SettingsDialog&, const Edit& edit) {
             static constexpr std::pair<Int32, KernelType> kKernels[] = {{infoChannels, kernelInfoChannels},
                                                                         {directLighting, kernelDirectLight},
                                                                         {pathTracing, kernelPathTracing},
                                                                         {pmc, kernelPmc},
                                                                         {photonTracing, kernelPhotons}};
             for (const auto& [page, kernel] : kKernels) {
                 if (page != edit.choice()) continue;
                 recordDocument(liveSettings->getDoc());
                 liveSettings->setByName("Krn", {}, reachesEngine(), kernel);
                 SpecialEventAdd(privateMessage::kernelChanged, UInt64(kernel), UInt64(-1));
             }
             return post(privateMessage::refreshToolbars);
         }},

        // Colours of the image
        {view, view,
         [](SettingsDialog&, const Edit& edit) {
             const auto& views = liveColors->getViews();
             const auto place = std::size_t(edit.choice());
             return place >= views.size() ||
                    setViewAndLook(views[place], liveSettings->ocioLookName, liveSettings->Ci.forceToneMapping);
         }},
        {look, look,
         [](SettingsDialog&, const Edit& edit) {
             std::vector<String> looks = {"Use view look(s)", "None"};
             looks.insert(looks.end(), liveColors->getLooks().begin(), liveColors->getLooks().end());
             const auto place = std::size_t(edit.choice());
             return place >= looks.size() ||
                    setViewAndLook(liveSettings->ocioViewName, looks[place], liveSettings->Ci.forceToneMapping);
         }},
        {forceToneMapping, forceToneMapping,
         [](SettingsDialog&, const Edit& edit) {
             return setViewAndLook(liveSettings->ocioViewName, liveSettings->ocioLookName, edit.isOn());
         }},
        {presetLuts, presetLuts,
         [](SettingsDialog& dialog, const Edit& edit) {
             const auto& luts = customLuts->files;
             const auto place = std::size_t(edit.choice() - 1);
             recordDocument(liveSettings->getDoc());
             liveSettings->customLutName = place < luts.size() ? luts[place] : String();
             liveSettings->writeToDoc(imagerPart);
             if (reachesEngine()) liveSettings->ApplyCImager();
             dialog.showLuts(); // one that this machine lacks is offered no longer
             dialog.showGroups();
             return true;
         }},
        {reloadLuts, reloadLuts,
         [](SettingsDialog& dialog, const Edit&) {
             LoadCustomLuts();
             dialog.showLuts();
             return false;
         }},

        // Menus
        {reset, reset, [](SettingsDialog&, const Edit&) { return post(privateMessage::resetSettings); }},
        {copy, copy, [](SettingsDialog&, const Edit&) { return post(privateMessage::copySettings); }},
        {paste, paste, [](SettingsDialog&, const Edit&) { return post(privateMessage::pasteSettings); }},
        {copyToVideoPost, copyToVideoPost,
         [](SettingsDialog&, const Edit&) { return post(privateMessage::settingsToVideoPost); }},
        {editPresets, editPresets,
         [](SettingsDialog& dialog, const Edit&) { return dialog.changePresets(false), true; }},
        {addPreset, addPreset, [](SettingsDialog& dialog, const Edit&) { return dialog.changePresets(true), true; }},
        {replacePreset, replacePreset,
         [](SettingsDialog& dialog, const Edit&) { return dialog.replaceCurrentPreset(), true; }},
        {firstPreset, lastPreset,
         [](SettingsDialog& dialog, const Edit& edit) { return dialog.applyPreset(edit.index), true; }},
        {help, help,
         [](SettingsDialog&, const Edit&) {
             showHelpPage("LiveViewerSettings.html", {});
             return true;
         }},
    };
    return kActions;
}

// ---- Presets

// Before each change: another host with the same preferences may have made some, too.
void SettingsDialog::readPresetsAgain() {
    const Bool hasCurrent = std::size_t(currentPreset) < presets.size();
    const BaseContainer current = hasCurrent ? presets[std::size_t(currentPreset)] : BaseContainer();
    readPresets(presets);
    const auto found = hasCurrent ? std::ranges::find(presets, current) : presets.end();
    currentPreset = found == presets.end() ? -1 : Int32(found - presets.begin());
}

void SettingsDialog::replaceCurrentPreset() {
    readPresetsAgain();
    if (currentPreset >= 0) {
        BaseContainer& preset = presets[std::size_t(currentPreset)];
        const BaseContainer values = liveSettings->getOwnValues();
        copyContainerRange(&values, &preset, kFirstSetting, kLastEntry);
        if (!writePresets(presets)) MessageDialog("The presets could not be written.");
    } else {
        MessageDialog("The selected preset is no longer there.");
    }
    buildMenus();
}

void SettingsDialog::changePresets(Bool add) {
    constexpr Int32 kPlace = 400, kIsCurrent = 1;
    readPresetsAgain();
    const PresetList before = presets;
    BaseContainer preset;
    if (add) {
        liveSettings->writeToDoc(allParts); // a new document holds only what differs from the start values
        const BaseContainer values = liveSettings->getOwnValues();
        copyContainerRange(&values, &preset, kFirstEntry, kLastEntry);
        preset.SetString(presetEntry::name, "preset" + numberText(presets.size()));
    }
    const Bool hasCurrent = std::size_t(currentPreset) < presets.size();
    if (hasCurrent) presets[std::size_t(currentPreset)].SetBool(kIsCurrent, true);
    PresetListDialog(add ? PresetListDialog::addEntries : PresetListDialog::editEntries, presets, preset)
        .openModal(kPlace, kPlace);
    if (hasCurrent) { // it may have another place now, or none
        currentPreset = -1;
        for (std::size_t i = 0; i < presets.size(); ++i)
            if (presets[i].RemoveData(kIsCurrent)) currentPreset = Int32(i);
    }
    PresetList now; // another host may have added some while the list was open
    readPresets(now);
    std::ranges::copy_if(now, std::back_inserter(presets),
                         [&](const BaseContainer& each) { return !std::ranges::count(before, each); });
    if (!writePresets(presets)) MessageDialog("The presets could not be written.");
    buildMenus();
}

void SettingsDialog::applyPreset(Int32 index) {
    if (!liveSettings->getContainer() || index >= Int32(presets.size())) return;
    currentPreset = index;
    recordDocument(liveSettings->getDoc());
    liveSettings->setByName("Ci", "gamma", true, 1); // what else a preset lacks stays
    copyContainerRange(&presets[std::size_t(index)], liveSettings->getContainer(), kFirstSetting, kLastEntry);
    liveSettings->followContainer();
    buildMenus();
}

// ---- Files and folders

static String findFault(const String& path, Bool isFolder) {
    if (path.IsEmpty() || GeFExist(path, isFolder)) return {};
    if (GeFExist(path, !isFolder)) return isFolder ? "This is a file, not a folder." : "This is a folder, not a file.";
    return isFolder ? "This folder does not exist." : "This file does not exist.";
}

void SettingsDialog::editPath(const Path& row, Bool choose) {
    String path;
    GetString(row.gadget, path);
    if (choose) {
        Filename chosen;
        const FILESELECT mode = row.kind == Path::folder ? FILESELECT::DIRECTORY : FILESELECT::LOAD;
        if (!FileSelect(FILESELECTTYPE::ANYTHING, mode, row.title, chosen, {}, path)) return;
        path = chosen.GetString();
        SetString(row.gadget, path);
    }
    const Bool hasFolder = path.FindFirst("/") >= 0 || path.FindFirst("\\") >= 0;
    const Bool isElsewhere = // a program in the system's path, a file beside the scene
        !hasFolder &&
        (row.kind == Path::program ||
         (row.kind == Path::texture && !resolveTexturePath(liveSettings->getDoc(), path, {}, true).IsEmpty()));
    const String fault = isElsewhere ? String() : findFault(path, row.kind == Path::folder);
    setting::showFault(*this, row.gadget, fault.IsEmpty() ? row.take(*this, path) : fault);
}

// ---- The window

// The pointer has left; the host wants to know what it looks like.
Int32 SettingsDialog::Message(const BaseContainer& message, BaseContainer& result) {
    if (message.GetId() == windowMessage::pointerLeft) {
        result.SetId(windowMessage::pointerLeft);
        result.SetInt32(1, pointer::pointerNormal);
        result.SetBool(3, true);
    }
    return GeDialog::Message(message, result);
}

Bool SettingsDialog::AskClose() {
    SpecialEventAdd(privateMessage::closeSettings);
    SpecialEventAdd(privateMessage::refreshToolbars);
    return false;
}
