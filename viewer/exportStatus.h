// How far a send or an update has come. Who is at it says so through core/updates.h.
#pragma once

#include "core/flags.h"

extern SharedInt exportStatus;       // one of ExportStatus
extern SharedInt exportFlags;        // what the last update changed, in bits of EngineChange
String exportFlagsText(Int32 flags); // a letter for each kind
