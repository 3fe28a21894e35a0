// Files are written beside the old one first: whatever happens on the way, one of them is whole.
#pragma once

#include "c4d.h"

Filename getFreshFile(const Filename& file); // where the new one is written
Bool replaceByFresh(const Filename& file);   // false: the old one is still there

// Moves a damaged file to FILE.bad, so that nothing overwrites what may still be saved of it, and tells the user.
Bool setAsideDamaged(const Filename& file);
