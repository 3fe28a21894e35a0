// Tags, polygons and the materials that texture tags put on an object.
#pragma once

#include "c4d.h"

BaseTag* findTag(const BaseObject* object, Int32 type);
const BaseSelect* findSelectionTag(const BaseObject* object, const String& name);
// The tag of that type and the same name on the mesh that stands for the tag's object.
BaseTag* findCacheTag(const BaseTag* tag, Int32 type);

Bool isTriangle(const Polygon& polygon);

// The materials of the nearest object on the way up that has texture tags; a tag without material gives a null.
void collectObjectMaterials(const BaseObject* object, std::vector<BaseMaterial*>& materials);
// The same for the tags themselves. The two lists do not run in parallel: only materials that exist are listed.
void collectTextureTags(const BaseObject* object, std::vector<BaseMaterial*>& materials, std::vector<BaseTag*>& tags);
