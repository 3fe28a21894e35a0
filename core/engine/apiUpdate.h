// The one way in which scene changes reach the engine.
#pragma once

#include "c4d.h"

// Commits all pending changes, one thread after the other. False: refused, because an update is running while the
// engine's image lags behind. `wait` and `caller` only appear in the log.
Bool ApiUpdate(Bool wait, const String& caller);

// Leaves the update to the scene-send thread, which paces it; while the picture viewer renders it is made at once.
void requestApiUpdate(const String& caller);

Bool canApiUpdate();
Bool viewportRefreshDue(Float64 refresh); // `refresh`: the preference for viewport rendering

// Keys of material records: 1, 2, 3 ... after a reset, each given out once.
Int32 nextMatId();
void resetMatIdCounter();
