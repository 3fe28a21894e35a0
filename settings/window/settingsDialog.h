// The settings window: the render settings of the active document and the options of the module. Its pages, what they
// show and what an edit does are loops over the tables of settings; by hand stands only what is special.
#pragma once

#include "core/pluginPrefs.h"
#include "settings/presets.h"
#include "settings/tables/tables.h"

class SettingsDialog : public GeDialog {
public:
    void showAll(); // of the active document
    void showSettings(Settings& settings);
    void showPage(Int32 main, Int32 inner); // 0: as it is

    Bool CreateLayout() override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;
    void Timer(const BaseContainer& message) override;
    Bool AskClose() override;

private:
    // ---- Layout
    void buildMenus();
    void addSettingsPage(const setting::Page& page);
    void addOptionPage(const setting::Page& page);
    void addColorManagement();
    void addLogOutput();
    void addDevices();

    // ---- Filling
    void showOptions();
    void showDevices();
    void showLuts();
    void showColorManagement();
    void showViewAndLook();
    void showGroups();    // those that a switch opens
    void showOverrides(); // what the camera has of its own waits here
    void tellHelpPage() const;

    // ---- Commands
    struct Edit {
        Int32 id, index; // the gadget, and its place among those that share an action
        const BaseContainer& message;

        Float number() const; // not a number: something else was typed
        Bool isOn() const { return number() != 0; }
        Int32 choice() const { return message.GetInt32(actionEntry::BFM_ACTION_VALUE); }
        Vector color() const { return message.GetVector(actionEntry::BFM_ACTION_VALUE); }
        Bool inDrag() const { return message.GetInt32(actionEntry::inDrag) != 0; }
    };
    // True: camera and engine follow, as after most edits.
    struct Action {
        Int32 first, last;
        Bool (*run)(SettingsDialog& dialog, const Edit& edit);
    };
    // A file or folder that is typed or chosen.
    struct Path {
        enum Kind : UInt8 { file, folder, program, texture };
        Int32 gadget, button;
        Kind kind;
        const char* title;                                          // of the chooser
        String (*take)(SettingsDialog& dialog, const String& path); // what is wrong with it
    };
    static std::span<const Action> settingActions();
    static std::span<const Action> optionActions();
    static std::span<const Path> pathRows();
    Bool run(Int32 id, const BaseContainer& message);
    void recordEdit(const Edit& edit); // one undo step
    Bool editSetting(const setting::Section& section, const setting::Row<Settings>& row, const Edit& edit);
    Bool editOption(const setting::Row<PluginPrefs>& row, const Edit& edit);
    void editPath(const Path& row, Bool choose);
    void readPresetsAgain();
    void changePresets(Bool add);
    void replaceCurrentPreset();
    void applyPreset(Int32 index);
    String takeOcioFile(const String& path);
    void chooseIntermediateSpace();

    PresetList presets;
    Int32 currentPreset = -1;                      // none: the settings of a scene are no preset
    Bool isDragging = false;                       // a slider: all of its way is one undo step
    Bool hasOwnImager = false, hasOwnPost = false; // the rendered camera, as shown
    Int32 mainPage = 0, optionPage = 0;            // as the user left them, for the next layout
};
