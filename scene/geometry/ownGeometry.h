// The module's own geometry objects as engine nodes.
#pragma once

#include "c4d.h"
#include "lumora.h"

// Null: there is nothing to show.
Lumora::ApiNode* buildGeodexNodes(BaseObject* object);
Lumora::ApiNode* buildIvexLoaderNodes(BaseObject* object); // in a graph of its own
