// Materials that are not the module's own.
#pragma once

#include "materials/matManager.h"

void convertStandardMaterial(MatManager& manager, BaseMaterial* material, MatRecord& record); // the host's
void convertForeignMaterial(MatManager& manager, BaseMaterial* material, MatRecord& record);  // of other renderers
