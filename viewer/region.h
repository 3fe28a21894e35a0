// The regions that the user draws on the live viewer's image, and that of final frames.
#pragma once

#include "c4d.h"
#include "core/kept.h"

#include <vector>

struct RegionRecord {
    Bool filmRegion = false; // else a render region
    Bool drawing = false;    // the user is at it
    Float pixelRatio = 1;
    Float x = 0, y = 0, width = 0, height = 0; // points of the image; drawn up or to the left the size is negative
    Int32 imageWidth = 0, imageHeight = 0;     // pixels of the image that it lies on
    Float startX = 0, startY = 0;              // of the drawing
};

struct Regions {
    Bool renderOn = false, filmOn = false;
    std::vector<RegionRecord> list;
    struct {
        Float64 left = 0, top = 0, right = 0, bottom = 0;
    } borders;                 // fractions of the image
    Int32 frameBarsHeight = 0; // rows of the viewer's image above and below the film frame, together
};
extern Kept<Regions> regions;

Bool setRRegionFromRndSettings(const BaseContainer* videoPost);
// True: a region changed. While the engine is lent they wait for the next start.
Bool processRegions(Float64 pixelRatio = 1.0);
Bool applyRegions(Float64 pixelRatio); // the caller has claimed the engine
