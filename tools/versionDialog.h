// Tells whether newer versions of the module are published.
#pragma once

#include "c4d.h"

// Fetches the list of versions, writes a page about the newer ones and returns their number. It waits for the answer.
Int32 checkNewVersions(const Filename& report);

class VersionDialog : public GeDialog {
public:
    Bool CreateLayout() override;
    Bool Command(Int32 id, const BaseContainer& message) override;
    Bool AskClose() override;
};
