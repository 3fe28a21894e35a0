// Gadgets that several windows build in the same way.
#pragma once

#include "c4d.h"

// The picture of a tool button, in the style that the user has chosen.
String getToolIcon(const String& name);

// A toggle when there is a picture for the pressed state.
BitmapButtonGui* addDialogBitmapButton(GeDialog* dialog, Int32 id, const String& name, const String& toolTip,
                                       const String& image, const String& pressedImage, Int32 size, Int32 layoutFlags);
void setBitmapButtonImage(GeDialog& dialog, Int32 id, String file, Int32 size, Bool pressed = false); // size: points
void setBitmapButtonToggle(GeDialog* dialog, Int32 id, Bool state);
// Entries have the values 0, 1, 2 …
void addComboBoxWithItems(GeDialog* dialog, Int32 id, const String& label, Int32 width, Int32 height,
                          const std::vector<String>& items);

// A group of two parts with a border that the user moves: the share of the second one in percent.
Int32 getSplit(GeDialog* dialog, Int32 group);
void setSplit(GeDialog* dialog, Int32 group, Int32 percent);
