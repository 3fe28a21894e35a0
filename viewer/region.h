// A region that the user draws on the live viewer's image.
#pragma once

#include "c4d.h"

struct RegionRecord {
    Bool active = false;
    Bool highlighted = false;
    Bool drawing = false;
    Bool filmRegion = false; // else a render region
    Float dragScale = 1.0, pixelRatio = 1.0;
    Int32 x = 0, y = 0, width = 0, height = 0; // image pixels; the size is negative when it was drawn up or to the left
    Int32 dragMode = 0;                        // 0 idle, 2 move, 4 draw
    Int32 startX = 0, startY = 0;
    Int32 savedWidth = 0, savedHeight = 0;
    Float startPointX = 0, startPointY = 0;
};
