// Ready-made materials, by keyword.
#pragma once

#include "c4d.h"

// The new material lies in the document and is its active one. Null for an unknown keyword.
BaseMaterial* createMaterialByType(const String& keyword, BaseDocument* document = GetActiveDocument());

BaseMaterial* findMaterialByName(const String& name, const BaseDocument* document = GetActiveDocument());
// The base with the first free number from 1.
String uniqueMaterialName(const String& base, const BaseDocument* document = GetActiveDocument());
// For a copy: the name itself where it is free, else with another number.
String freeMaterialName(const String& name, const BaseDocument* document = GetActiveDocument());
