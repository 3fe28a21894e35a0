// Services that are declared but not built yet: each answers so that its callers go on.
#include "nodeEditor/canvas/nodeGraphArea.h"

// clang-format off

// ---- canvas/groups.cpp
void NodeGraphArea::makeGroupFromSelBoxes(GuiBox&, const std::vector<GuiBox*>&) {}
void NodeGraphArea::UnGroupSelBoxes(const std::vector<GuiBox*>&) {}
void NodeGraphArea::enterGroup(Int32) {}
Bool NodeGraphArea::groupPortMouse(const MouseState&) { return false; }
void NodeGraphArea::drawGroupPorts(blHelper&, Float, Float) {}

// ---- canvas/toolStrip.cpp
void NodeGraphArea::buildToolStrip() {}
void NodeGraphArea::layoutToolStrip(Bool) {}
void NodeGraphArea::scrollToolStrip(Float) {}
