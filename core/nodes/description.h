// What node classes need while the host asks for their description or sends them its buttons.
#pragma once

#include "c4d.h"

// `singleId` is the one element that the host asks for, or null. Elements outside it are left alone.
void hideDescElement(Description* description, const DescID* singleId, Int32 id, Bool hide);
// What an element does, for bubble help and manual. Nothing where the host did not ask for it.
void setDescHelp(Description* description, Int32 id, const String& text);
// Of a value and its link only one is shown: the link when it holds a shader.
void showValueOrLink(const BaseList2D* node, Description* description, const DescID* singleId, Int32 valueId,
                     Int32 linkId);

// The help button of a node, in the group of such buttons, and its picture from the module's "res" folder.
Bool addDescBitmapButton(Int32 id, Description* description, Int32 size);
void setDescriptionBitmap(Int32 id, const String& file, Int32 messageType, void* messageData);

Int32 getDescCommandId(const void* commandData); // of the pressed button
