// Saves a scene into a folder of its own, together with the image files that it uses.
#pragma once

#include "c4d.h"

// The folder `path` gets the scene and "tex" with the images. The document is then closed and the saved scene opened:
// on true the pointer is dead. On false it is still open, and its textures point where they did.
Bool saveProjectWithTextures(BaseDocument* document, const Filename& path);
