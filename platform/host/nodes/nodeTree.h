// Walks over nodes.
#pragma once

#include "c4d/node.h"

// The node and everything below it that is saved with it: no caches. The visited node may be removed or freed, its
// later neighbours may not.
void forEachNode(BaseList2D* root, const std::function<void(BaseList2D*)>& visit);

// Whether one of the nodes stands above it: what is done to that one takes it along.
inline Bool isBelowAny(const BaseList2D* node, const AtomArray& nodes) {
    for (const BaseList2D* up = node->GetUp(); up; up = up->GetUp())
        if (nodes.Contains(up)) return true;
    return false;
}
