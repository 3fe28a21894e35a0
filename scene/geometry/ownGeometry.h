// Geometry that is no mesh: each brings its link's node in step with the link's record. Without one there is nothing to
// show. Place, layer, name and material follow by themselves.
#pragma once

#include "scene/motion/shutterSamples.h"
#include "scene/objectLinker.h"

void buildFloorNode(ObjectLink& link, const ShutterSamples& shutter);
void buildHairNode(ObjectLink& link, const ShutterSamples& shutter);
void buildVolumeNode(ObjectLink& link, const ShutterSamples& shutter);
Bool updateVolumeLayer(const ObjectLink& link); // which a volume has on a pin of its own; false for other objects
void buildGeodexNodes(ObjectLink& link, const ShutterSamples& shutter);     // a shape, or an operator with all below it
void buildIvexLoaderNodes(ObjectLink& link, const ShutterSamples& shutter); // in a graph of its own

// An operator without a material looks like the first shape below it that has one.
const BaseMaterial* materialOfSolid(const ObjectSettings& record);

void dropGeometry(ObjectLink& link); // unless it belongs to another link
