// A small modal list of named entries: to tick some of them, or to rename, remove and add them. It changes the caller's
// entries as the user does; there is no way back.
#pragma once

#include "c4d.h"

#include <vector>

namespace presetEntry {
enum : Int32 {
    name = 3000, // String
    id = 3001,   // Int32, the caller's own
    ticked = 3002,
};
}

class PresetListDialog : public GeDialog {
public:
    enum Mode : Int32 { tickEntries, editEntries, addEntries };

    // What is added is a copy of the template.
    PresetListDialog(Mode mode, std::vector<BaseContainer>& entries, const BaseContainer& newEntry = {})
        : mode(mode), entries(entries), newEntry(newEntry) {}
    Bool openModal(Int32 x = -1, Int32 y = -1); // returns when it is closed

    Bool CreateLayout() override;
    Bool InitValues() override;
    Bool Command(Int32 id, const BaseContainer& message) override;

private:
    void fillList();
    void followList(const BaseContainer& message);
    BaseContainer* getCurrent();

    const Mode mode;
    std::vector<BaseContainer>& entries;
    BaseContainer newEntry;
    SimpleListView list;
    Int32 current = -1;
};
