// A group of objects that do not move, as few meshes as possible.
#pragma once

#include "core/objects/objectSettings.h"
#include "lumora.h"

class MeshCollector;
struct ShutterSamples;

// One mesh for all objects that share an object layer; counts their triangles. Null: there is nothing to show.
Lumora::ApiNode* buildMergedGroup(MeshCollector& collector, std::vector<ObjectSettings> records,
                                  const ShutterSamples& shutter, Int32& triangles);
