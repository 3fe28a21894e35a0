// The package of an animation that the command line asks for.
#pragma once

#include "core/flags.h"
#include "core/kept.h"

struct ExportWish {
    SharedFlag pending = false; // until a document is there
    String path;
    Int32 firstFrame = -1, lastFrame = -1;
};
inline Kept<ExportWish> exportWish;
