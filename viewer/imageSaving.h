// Saving of what the live viewer shows, to the file that the user names. What cannot be written is told; a file that
// was there stays then.
#pragma once

#include "c4d.h"

Bool savePassAs(Int32 passId, Bool exr, Bool linear); // false: cancelled, or it failed
Bool saveAllPassesAsExr();
Bool saveAllPassesAsPsd();

Bool hasImage();                                    // else the user is told
Bool reportSaved(Bool saved, const Filename& file); // returns `saved`
