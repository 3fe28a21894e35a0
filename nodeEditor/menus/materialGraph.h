// A material as the engine would render it, for itself and as it is now, whether or not something is rendered.
#pragma once

#include "c4d.h"

void saveMaterialPackage(BaseMaterial& material); // asks for the file
void showMaterialGraph(BaseMaterial& material);   // in the engine's own window, in place of the one before
void closeMaterialGraph();
