// Lines of render information, as they are put over the bottom of a picture.
#pragma once

#include "c4d.h"

// As tall as lets the line fill the width, or smaller when that is more than a share of the picture; the clip map is as
// wide as the picture.
AutoFree<GeClipMap> drawRenderInfo(Int32 width, Int32 imageHeight, Float mostOfHeight, Float progress);
// As wide as its text, where that fits. Null: network rendering is off.
AutoFree<GeClipMap> drawNetRenderInfo(Int32 width, Int32 height);
void drawExportNotice(BaseBitmap& picture, Int32 frame); // in place of a rendered one
