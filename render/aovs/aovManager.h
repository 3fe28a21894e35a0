// The window in which the render AOVs of the active document are added, ordered and edited.
#pragma once

#include "render/aovs/aov.h"
#include "render/aovs/aovTree.h"

class RenderAovManager : public GeDialog {
public:
    Bool CreateLayout() override;
    Bool InitValues() override;
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    void Timer(const BaseContainer& message) override;
    Bool AskClose() override;

private:
    void buildAovColumn();
    void buildListColumn();
    void showSearch(Bool on);
    void updateList();
    void countAovs(const BaseVideoPost* videoPost);
    void showAddable();
    void showSelected(); // their parameters

    void fillPresetMenu();
    void readPresetsAgain();
    Bool hasPreset() const;
    void loadPreset();
    void savePreset();
    void renamePreset();
    void deletePreset();
    void storePresets();

    void copySelected();
    void pasteAt(Int32 place); // -1: at the end
    void deleteSelected();
    void moveSelectedTo(Int32 place);

    Bool searchShown = false;
    Int32 category = 0; // of the list, 0: all
    Int32 preset = 0;
    Bool hasUnsaved = false;    // presets that could not be written
    std::vector<AovInfo> table; // with the document's counts
    SimpleListView addable;
    std::vector<AovInfo> shownAddable;
    RenderAovTree tree;
    AutoFree<BaseVideoPost> clipboard; // in no document; it owns the copies
};
