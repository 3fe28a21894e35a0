// The fixed lists that the controller holds from its start on.
#pragma once

class lumoraLive;

void buildStartTables(lumoraLive& live);
