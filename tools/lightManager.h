// The window that lists the lights of the active document by light pass, with their main settings, and the objects that
// take part in a light pass.
#pragma once

#include "tools/lightTree.h"

class LightManagerDialog : public GeDialog {
public:
    Bool CreateLayout() override;
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    void Timer(const BaseContainer& message) override;
    Bool AskClose() override;

private:
    void addObjectLists();
    void addAttributePanel();
    void setDocument(BaseDocument* document);
    void showAttributes();

    // The selection in the list becomes the host's.
    struct Selection;
    void syncSelection();
    void selectLight(const LightItem& light, Selection& selection);
    void selectEmission(const LightItem& emission, Selection& selection);

    // Objects take part in a light pass by a switch of their object tag.
    void refillInExclude();
    void setTakesPart(const std::vector<BaseList2D*>& objects, Bool on);
    std::vector<BaseList2D*> getListed(Int32 gadget);

    LightTreeView tree;
    LinkTo<BaseDocument> document;
    std::vector<BaseList2D*> included; // as shown; never read
    Int32 listedPass = 1;
    Bool attributesShown = false, inNodeEditor = false, syncsSelection = true;
};
