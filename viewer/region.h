// A region that the user draws on the live viewer's image.
#pragma once

#include "c4d.h"

struct RegionRecord {
    Bool filmRegion = false; // else a render region
    Bool drawing = false;    // the user is at it
    Float pixelRatio = 1;
    Float x = 0, y = 0, width = 0, height = 0; // points of the image; drawn up or to the left the size is negative
    Int32 imageWidth = 0, imageHeight = 0;     // pixels of the image that it lies on
    Float startX = 0, startY = 0;              // of the drawing
};
