// Services that are declared but not built yet: each answers so that its callers go on.
#include "nodeEditor/nodeEditorDialog.h"

// clang-format off
void NodeEditorDialog::setDocument(BaseDocument*) {}
void NodeEditorDialog::showObjectGraph(BaseList2D*, Bool, Bool) {}
void NodeEditorDialog::updateControls() {}
void NodeEditorDialog::checkConnections() {}
void NodeEditorDialog::disableSolo() {}
void NodeEditorDialog::suspend() {}
void NodeEditorDialog::resume() {}
void NodeEditorDialog::stopPreviews() {}
