// The AOVs that there are, and the presets made of them, as the controller holds them from its start on.
#pragma once

class lumoraLive;

void buildAovTables(lumoraLive& live);
