// The whole scene on its way into the engine. The live render, final frames, exports and scene files take the same one:
// each has claimed the engine, and tells the user of it in its own way.
#pragma once

#include "lumora.h"

#include <exception>

class Settings;

// False: it failed or was broken off; the flags in core/flags.h say which. `mergeAll`: movable objects too.
Bool SendAndStartRender(BaseDocument* document, Bool mergeAll, Settings& settings, Lumora::Int2 size);

// Empties engine and caches. The defaults are a render target, with a picture of this size, and a material.
void ResetAndInit(Bool createDefaults, Bool keepGraph, Lumora::Int2 size = {});
// After a send or an update that could not come to its end. Nothing of the scene stays in the engine, so that there is
// room to go on and to save. The user is told why.
void dropScene(const std::exception& reason);

void createMaterials(BaseDocument* document);
void sampleMotion(BaseDocument* document); // of the whole scene, while the shutter is open
