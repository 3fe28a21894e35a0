// A region that the user draws on the live viewer's image.
#pragma once

#include "c4d.h"

struct RegionRecord {
    Bool active = false;
    Bool highlighted = false;
    Bool drawing = false;
    Bool filmRegion = false; // else a render region
    Float dragScale = 1.0, pixelRatio = 1.0;
    Float x = 0, y = 0, width = 0, height = 0; // points of the image; drawn up or to the left the size is negative
    Int32 imageWidth = 0, imageHeight = 0;     // pixels of the image that it lies on
    Int32 dragMode = 0;                        // 0 idle, 2 move, 4 draw
    Int32 startX = 0, startY = 0;
    Float startPointX = 0, startPointY = 0;
};
