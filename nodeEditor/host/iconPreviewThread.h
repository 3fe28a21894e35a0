// Renders the small pictures in the boxes of the node editor, one after the other.
//
// The GUI thread turns a node into engine nodes of their own and later takes the picture into the box; only the render
// between the two runs aside, and it knows nothing of boxes.
#pragma once

#include "core/engine/engineGraph.h"
#include "materials/matManager.h"
#include "nodeEditor/canvas/nodeGraphArea.h"

class IconPreviewThread : public C4DThread {
public:
    explicit IconPreviewThread(NodeGraphArea& canvas);
    ~IconPreviewThread() override { End(); }

    void addToPQ(const GuiBox& box);                 // once, however often it is asked
    void clearQueue() { queue.clear(), boxId = -1; } // what is being rendered belongs to no box any more

    // At each tick of the window: takes what is finished and starts the next one. True: a box has a new picture.
    Bool work();

    void Main() override;
    const char* GetThreadName() override { return "IconPreviewThread"; }

private:
    Bool order(const GuiBox& box);

    NodeGraphArea& canvas;
    MatManager manager;
    std::vector<Int32> queue; // box ids, oldest first
    Float64 settleTime = 0;   // host clock; edits come in rows

    // What is rendered
    Int32 boxId = -1; // -1: nothing
    OwnGraph graph;
    Lumora::ApiNode* node = nullptr;
    Int32 previewType = 0;
    AutoFree<BaseBitmap> bitmap;
    Bool rendered = false;
};
