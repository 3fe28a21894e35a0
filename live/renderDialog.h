// The live viewer.
#pragma once

#include "c4d.h"

class RenderDialog : public GeDialog {
public:
    enum Gadget : Int32 { stateText = 10609 };

    void setStatusText(const String& text); // the line above the image
    void setExportProgress(const String& text, Bool threaded);
};
