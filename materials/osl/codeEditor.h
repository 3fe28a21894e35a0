// The window in which the script of one node is written. What is typed goes into the node at once, and the render
// follows.
#pragma once

#include "c4d.h"

class OslCodeDialog : public GeDialog {
public:
    void setNode(BaseList2D* node); // null: none. A node that has no script is refused.
    BaseList2D* getNode();          // when it lives in the active document
    void showMessages();            // of the node; none when the text is one that it does not have yet

    Bool CreateLayout() override;
    Bool InitValues() override;
    Int32 Message(const BaseContainer& message, BaseContainer& result) override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;
    Bool AskClose() override;

private:
    static constexpr Float64 kNever = -1e9;
    Bool searchHidden = false;
    Int32 lastDataChange = 0;   // of the node, when its code was read or written
    Float64 lastTyped = kNever; // into this text: when, in milliseconds
    Filename script;            // last read or written, relative to the folder of scripts

    void showSearch(Bool on);
    void readCode();
    void assignCode(Bool reset); // into the node, to be compiled
    void noteTyping();           // before it: opens an undo step, or goes on with the last one
    void goToError();
    void fillScripts();
    void loadScript();
    void saveScript();
    void changeText(const String& code);
    void replaceText();
    void convertText();
};
