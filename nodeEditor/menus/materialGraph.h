// A material as the engine would render it, for itself and as it is now, whether or not something is rendered.
#pragma once

#include "c4d.h"

void showMaterialGraph(BaseMaterial& material);   // in the engine's own window
void saveMaterialPackage(BaseMaterial& material); // asks for the file
