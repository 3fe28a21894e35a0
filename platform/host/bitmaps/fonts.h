// The one font in which the host writes: the same widths in every run and on every machine. From any thread.
#pragma once

#include <cairo.h>

#include "c4d/string.h"

constexpr Float kHostFontSize = 12; // pixels

Float textWidth(const String& text, Float size = kHostFontSize, Bool bold = false);
Float textHeight(Float size = kHostFontSize); // of a line
// Draws in the source colour of the context; x, y is the top left corner.
void drawText(cairo_t* context, const String& text, Float x, Float y, Float size = kHostFontSize, Bool bold = false);
