// What follows edits beside the objects: materials, lights, surroundings and images.
#pragma once

#include "c4d.h"

Bool checkMaterialUpdates();
Int32 checkOtherUpdates(BaseDocument* document); // lights, environments and images; what changed
