// The AOVs that there are, and the presets made of them, as the controller holds them from its start on.
#pragma once

#include "c4d.h"

class lumoraLive;

void buildAovTables(lumoraLive& live);
Bool readAovPresetList(lumoraLive& live); // as they are on the disk; false: it has none, and nothing changes
