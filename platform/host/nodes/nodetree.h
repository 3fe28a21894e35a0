// Walks over nodes.
#pragma once

#include "c4d/node.h"

// The node and everything below it that is saved with it: no caches. The visited node may be removed or freed, its
// later neighbours may not.
void forEachNode(BaseList2D* root, const std::function<void(BaseList2D*)>& visit);
