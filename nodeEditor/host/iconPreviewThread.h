// Renders the small pictures in the boxes of the node editor, one after the other.
#pragma once

#include "nodeEditor/canvas/nodeGraphArea.h"

class IconPreviewThread {
public:
    explicit IconPreviewThread(NodeGraphArea& canvas) : canvas(canvas) {}
    ~IconPreviewThread() { stop(); }

    void addToPQ(const GuiBox& box); // once, however often it is asked
    Int32 queueCount() const;
    void clearQueue();
    void wait(); // until no box is being rendered: before boxes go
    void stop();

private:
    NodeGraphArea& canvas;
};
