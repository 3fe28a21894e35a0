// Where the document says that a row's wire comes from.
#pragma once

#include "nodeEditor/canvas/guiBox.h"

BaseList2D* getLinkedNode(const GuiBox& box, Int32 row); // none: nothing is linked there
