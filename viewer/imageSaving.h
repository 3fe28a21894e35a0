// Saving of what the live viewer shows, to the file that the user names. What cannot be written is told; a file that
// was there stays then.
#pragma once

#include "c4d.h"

#include <functional>

Bool savePassAs(Int32 passId, Bool exr, Bool linear); // false: cancelled, or it failed
Bool saveAllPassesAsExr();
Bool saveAllPassesAsPsd();

// After an edit the view still shows the image before, and the engine has none for a moment: `later` runs when it has.
// Without a render the user is told.
Bool hasImage(std::function<void()> later);
void serveWaitingForImage();
Bool reportSaved(Bool saved, const Filename& file); // returns `saved`
