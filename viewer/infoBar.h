// The band over the lower edge of the live image: how the render is going, what it takes, and a button for each pass.
#pragma once

#include "gui/canvas/pushButton.h"

class InfoBar {
public:
    std::vector<cButton> passList; // the command is the pass
    Bool allPassesShown = false;   // while the pointer is over them; else the row of the present one alone

    void draw(GeUserArea& view, Int32 bottom, Float progress); // of the beauty pass, 0 to 1
    Bool selectPassButton(const MouseState& mouse);            // true: that pass is shown now
    cButton* findPassButton(const MouseState& mouse);
    Bool covers(const BLPoint& at) const { // as last drawn; what lies behind cannot be clicked
        return at.y >= lineTop || (at.x < panel.width && at.y >= panel.top);
    }

    struct Panel { // above the line, at the left
        Int32 width = 0, top = 0;
    };

private:
    void drawPassButtons(GeUserArea& view, Int32 x, Int32 bottom);

    Int32 lineTop = INT32_MAX;
    Panel panel;
};

Int32 countSentNodes(); // 0 during final frames
String getCheckLine();  // what the last check and update took and changed
