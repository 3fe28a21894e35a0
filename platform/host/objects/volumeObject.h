// Host volume objects and their caches.
#pragma once

#include "c4d/types.h"

class BaseList2D;
class NodeData;

NodeData* allocateVolume();
BaseList2D* makeVolumeCache(Int32 type);
