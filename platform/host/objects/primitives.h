// The host's primitives: cube, sphere, disc, plane, cylinder and cone.
#pragma once

#include "c4d/types.h"

class NodeData;

Bool isPrimitive(Int32 type);
NodeData* makePrimitiveData(); // the class object behind each of them
