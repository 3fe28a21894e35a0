// Services that are declared but not built yet: each answers so that its callers go on.
#include "plugins/volumeObject.h"

// clang-format off
Bool VolumeObject::createDefaultMedium(BaseList2D*, Bool) { return false; }
