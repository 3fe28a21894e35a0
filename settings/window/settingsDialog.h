// The settings window, as the live render drives it.
#pragma once

#include "c4d.h"

class SettingsDialog : public GeDialog {
public:
    void setDocument(BaseDocument* document);
    void showPage(Int32 main, Int32 inner); // 0: as it is
};
