// A group of objects that do not move, as few meshes as possible.
#pragma once

#include "core/objects/objectSettings.h"
#include "lumora.h"

class MeshCollector;
struct ShutterSamples;

// Who is in the group, wherever it stands and however it looks: the same in copies of the document.
UInt64 identify(const std::vector<ObjectSettings>& records);

// One mesh for all objects that share an object layer; counts their triangles. Null: there is nothing to show.
Lumora::ApiNode* buildMergedGroup(MeshCollector& collector, std::vector<ObjectSettings> records,
                                  const ShutterSamples& shutter, Int32& triangles);
