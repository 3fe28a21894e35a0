// What the host keeps of a material's look.
#pragma once

#include "c4d/bitmap.h"
#include "c4d/material.h"

struct MaterialPictures {
    AutoFree<BaseBitmap> thumbnail, viewport;
    Bool thumbnailOld = true, viewportOld = true;
    Int32 thumbnailChanges = 0, viewportChanges = 0; // change counts of the material when they were drawn
    Bool drawn = false;                              // the thumbnail is there; else it is asked for again
    Float nextThumbnail = 0;                         // milliseconds: not asked for again before
};

struct MaterialAccess {
    static MaterialPictures& pictures(BaseMaterial& material) { return *material.pictures; }
    static BaseList2D* make(Int32 type) { return new BaseMaterial(type); }
};
