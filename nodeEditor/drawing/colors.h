// The colours of the node editor, as the application options have them.
#pragma once

#include "nodeEditor/canvas/guiBox.h"

inline BLRgba toBL(const Vector& color, Float alpha = 1) {
    return {Float32(color.x), Float32(color.y), Float32(color.z), Float32(alpha)};
}
inline Vector toByte(const Vector& color) {
    return color * 255;
}

WidgetColors getWidgetColors();
Vector getNameColor(const BoxPin& row);
Vector getCategoryColor(UInt32 category); // of a title bar or a button: that of the first category that has one
