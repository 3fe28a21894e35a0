// The band over the lower edge of the live image: how the render is going, what it takes, and a button for each pass.
#pragma once

#include "core/engine/renderStats.h"
#include "gui/canvas/pushButton.h"

class InfoBar {
public:
    std::vector<cButton> passList; // the command is the pass

    void draw(GeUserArea& view, Int32 bottom, Float progress); // of the beauty pass, 0 to 1
    Bool selectPassButton(const MouseState& mouse);            // true: that pass is shown now
    cButton* findPassButton(const MouseState& mouse);

private:
    void drawPassButtons(GeUserArea& view, Int32 x, Int32 bottom);
};

String getCheckLine(); // what the last check and update took and changed; empty unless the log tells of geometry
