// Boxes inside a box: the canvas shows one group at a time.
#include "nodeEditor/canvas/nodeGraphArea.h"

void NodeGraphArea::updateGroupVisibility() {
    for (const auto& box : boxes) {
        if (box->groupId != 0 && !findBoxById(box->groupId)) box->groupId = 0; // its group has gone
        box->visible = box->groupId == currentGroup;
    }
}
