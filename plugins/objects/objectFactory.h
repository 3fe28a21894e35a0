// Ready-made cameras, lights, skies and module objects, with their tags, by keyword.
#pragma once

#include "c4d.h"

// The new object lies in the document and is its active one. Null for an unknown keyword or a refused target.
// `subType` tells SDF primitives and Geodex operators apart.
BaseObject* createObjectByType(const String& keyword, Int32 subType = 0, BaseDocument* document = GetActiveDocument());
