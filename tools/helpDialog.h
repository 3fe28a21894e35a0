// Shows pages of the manual: those beside the module, or else the same pages on the web.
#pragma once

#include "c4d.h"

class HelpDialog : public GeDialog {
public:
    HelpDialog();
    void openPage(const String& page, const String& webPage); // the second where the web has another name for it
    void showTopic(Int32 pluginId);

    Bool CreateLayout() override;
    Bool CoreMessage(Int32 id, const BaseContainer& message) override;
    Bool AskClose() override;

private:
    String webFolder;
    BaseContainer topics; // page name by plug-in id
};
