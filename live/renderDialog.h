// The windows of the live render: the viewer, and the toolbar alone.
#pragma once

#include "c4d.h"

class RenderDialog : public GeDialog {
public:
    enum Gadget : Int32 { stateText = 10609 };

    void setStatusText(const String& text); // the line above the image
    void setExportProgress(const String& text, Bool threaded);
    void getViewSize(Int32& width, Int32& height) const; // of the image that fits the window
    void setResolution(Int32 width, Int32 height);
    void setDocuments(BaseDocument* active, BaseDocument* sent);
    void redrawView();
    void updateMenuStates();
};

class ToolbarDialog : public GeDialog {
public:
    void setDocuments(BaseDocument* active, BaseDocument* sent);
    void setExportingState(Bool on);
};

void updateViewerToolbar(GeDialog* dialog); // of either window; none: nothing
void setViewerTimers(Int32 milliseconds);
