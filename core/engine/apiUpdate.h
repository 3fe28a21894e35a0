// The one way in which scene changes reach the engine.
#pragma once

#include "c4d.h"
#include "core/elapsedTimer.h"

// Commits all pending changes, one thread after the other. False: refused, because an update is running while the
// engine's image lags behind. `caller`, and whether it waits for the image, only appear in the log.
Bool ApiUpdate(const String& caller, Bool waits = false);

// Leaves the update to the thread that paces them.
void requestApiUpdate(const String& caller);

Bool canApiUpdate();

extern ElapsedTimer updateTimer; // of the last update
