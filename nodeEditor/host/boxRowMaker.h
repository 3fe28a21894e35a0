// The rows of a box: those of the node's table, and those that the node itself counts or names.
#pragma once

#include "nodeEditor/canvas/guiBox.h"

// As the node is now. Without a node, as a new one is.
std::vector<BoxPin> makeBoxRows(const BaseList2D* node, Int32 hostPluginId);
