// The pop-up in which the user types a part of a node's name. It posts `insertFoundNode` with the chosen entry's place
// in the catalogue.
#pragma once

#include "gui/dropDownArea.h"

class NodeSearchDialog : public GeDialog {
public:
    UInt32 categories = kAnyCategory; // only nodes that share a bit are listed

    Bool CreateLayout() override;
    Bool InitValues() override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;

private:
    void fillList();
    void choose(Int32 entry);
    void setOption(Int32 key, Bool on);

    SimpleListView list;
    SuggestionListArea searchField;
    Bool isClosing = false;
};
