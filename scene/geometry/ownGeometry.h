// Geometry that is no mesh: each brings its link's node in step with the link's record. Without one there is nothing to
// show. Place, layer, name and material follow by themselves.
#pragma once

#include "scene/objectLinker.h"

void buildFloorNode(ObjectLink& link);
void buildGeodexNodes(ObjectLink& link);     // a shape, or an operator with all below it
void buildIvexLoaderNodes(ObjectLink& link); // in a graph of its own

void dropGeometry(ObjectLink& link); // unless it belongs to another link
