// Ready-made materials, by keyword.
#pragma once

#include "c4d.h"

// The new material lies in the active document and is its active one. Null for an unknown keyword.
BaseMaterial* createMaterialByType(const String& keyword);

BaseMaterial* findMaterialByName(const String& name); // in the active document
String uniqueMaterialName(const String& base);        // the base with the first free number from 1

const char* getMaterialHelpPage(Int32 kind); // of the main material
