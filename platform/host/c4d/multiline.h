// Texts of several lines in dialogs.
#pragma once

#include "c4d/dialog.h"

// Moves the cursor, which brings its line into view. Lines count from 1.
Bool SetMultiLinePos(SubDialog& dialog, Int32 id, Int32 line, Int32 position);
