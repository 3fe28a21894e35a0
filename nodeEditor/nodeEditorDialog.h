// The node editor's window, as the live render drives it.
#pragma once

#include "c4d.h"

class NodeEditorDialog : public GeDialog {
public:
    void setDocument(BaseDocument* document);
    void showObjectGraph(BaseList2D* node, Bool arrange, Bool select);
    void updateControls();
    void checkConnections();
    void disableSolo();
    void suspend(); // until `resume` it answers nothing and draws no previews
    void resume();
    void stopPreviews(); // and waits for their thread
};
