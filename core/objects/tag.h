// Finds the tags of an object.
#pragma once

#include "c4d.h"

BaseTag* findTag(const BaseObject* object, Int32 type);
const BaseSelect* findSelectionTag(const BaseObject* object, const String& name);
// The tag of that type and the same name on the mesh that stands for the tag's object.
BaseTag* findCacheTag(const BaseTag* tag, Int32 type);
