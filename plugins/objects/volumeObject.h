// The volume object: fog that it makes itself, or a volume file.
#pragma once

#include "c4d.h"

// The volume file that a frame shows; empty: none.
String getVolumeFile(const BaseObject& object, Int32 frame);

// Gives the object a medium with two grey colours, in place of the one it has, and on demand an emission.
void createDefaultMedium(BaseList2D& object, Bool withEmission);
