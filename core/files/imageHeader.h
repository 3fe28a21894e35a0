// What image files say of themselves at their beginning.
#pragma once

#include "c4d.h"

// False for JPEG and for PNG files without one; of other files, and of missing ones, nobody knows.
Bool mayHaveAlpha(const Filename& name);
