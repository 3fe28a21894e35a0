// How shaders of the host become images for the engine. Read and written with every document's settings, but one for
// the module.
#pragma once

#include "c4d.h"

#include <atomic>

extern std::atomic<Bool> rndTexEnable;  // bake the host's shaders that have no translation
extern std::atomic<Bool> rndTexHdr;     // into float images
extern std::atomic<Bool> rndTexHdrDisp; // the same for displacement
extern std::atomic<Int32> shdTextSize;  // edge of such an image, in pixels
