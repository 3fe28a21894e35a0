// A material as the engine would render it, for itself and as it is now, whether or not something is rendered.
#pragma once

#include "c4d.h"

#include <vector>

void saveMaterialPackage(BaseMaterial& material); // asks for the file
// The materials that the nodes belong to, as a scene of their own, which the host merges into others. Asks for the
// file.
void saveAsPreset(const std::vector<BaseList2D*>& nodes);
void showMaterialGraph(BaseMaterial& material); // in the engine's own window, in place of the one before
void closeMaterialGraph();
