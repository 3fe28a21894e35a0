// Rendering on other machines of the network.
#pragma once

#include "c4d.h"
#include "lumora.h"

// Of final frames, as their video post says. The live render follows the preferences.
struct NetOptions {
    Bool enabled = false, bindAll = false, steal = false;
};
void setNetOptions(const NetOptions& options);

void watchNetwork(); // from the start of the engine on
Lumora::NetRenderStatus getNetStatus();
void prepareNetRendering(); // for the present owner of the engine
