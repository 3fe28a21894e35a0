// Sends whose scene the viewer shows.
#pragma once

#include "c4d.h"

// Of the live render, an export or a scene file, with the live settings; each has claimed the engine. False: it failed
// or was broken off.
Bool sendToViewer(BaseDocument* document);
void showWholeScene(); // in place of a single material or texture
