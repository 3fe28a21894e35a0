// The band over the lower edge of the live image: how the render is going, what it takes, and a button for each pass.
#pragma once

#include "core/engine/renderStats.h"
#include "gui/canvas/pushButton.h"

class InfoBar {
public:
    std::vector<cButton> passList; // the command is the pass

    // `progress`: of the beauty pass, 0 to 1.
    void draw(GeUserArea& view, Int32 left, Int32 right, Int32 bottom, Float progress);
    Bool selectPassButton(const MouseState& mouse); // true: that pass is shown now
    cButton* findPassButton(const MouseState& mouse);

private:
    struct Frame;

    static const BaseBitmap* load(AutoFree<BaseBitmap>& background, const char* name);
    void drawStatistics(Frame& frame, Float progress);
    void drawNetwork(Frame& frame);
    void drawMemory(Frame& frame);
    void drawDevices(Frame& frame);
    void buildPassButtons(GeUserArea& view, Float x, Float y, Float scale);

    AutoFree<BaseBitmap> line, device, memory; // backgrounds
};

String getCheckLine(); // what the last check and update took, and what they changed
