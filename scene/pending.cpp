// Services that are declared but not built yet: each answers so that its callers go on.
#include "scene/geometry/ownGeometry.h"
// clang-format off
void buildGeodexNodes(ObjectLink& link, const ShutterSamples&) { reportLeftOut(link.settings->object); }
