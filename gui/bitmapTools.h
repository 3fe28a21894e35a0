// Scaling, blending, saving and labelling of host bitmaps.
#pragma once

#include "c4d.h"

void scaleBitmap(const BaseBitmap* source, BaseBitmap* target); // with its alpha channel
void blendOverlay(BaseBitmap* target, const BaseBitmap* overlay);

// `greyAlpha`: the alpha channel is the brightness of the picture. The result is an imageResult.
Int32 saveBitmapFile(const BaseBitmap* bitmap, const Filename& name, Int32 format, Int32 saveFlags, Bool greyAlpha);

// Outlines, with the current colour.
void drawFrameRect(GeUserArea* area, Int32 x1, Int32 y1, Int32 x2, Int32 y2);

String fitTextWidth(const GeClipMap* map, Int32 width, const String& text); // cut with dots when it is too long
String formatDuration(Float64 milliseconds);
