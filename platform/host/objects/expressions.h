// The host's own tags that turn the object which bears them.
#pragma once

#include "c4d/plugins.h"

DataAllocator* findExpression(Int32 tagType); // null: the tag does nothing
