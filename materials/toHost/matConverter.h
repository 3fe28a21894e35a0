// Turns the host's materials, and those of other renderers, into the module's own.
#pragma once

#include "c4d.h"

#include <vector>

class MatConverter {
public:
    // The selected ones of the active document; its texture tags follow. Each material in `before` is replaced by the
    // one at the same place in `after`.
    void convertSelectedMaterials(BaseDocument* document, std::vector<BaseMaterial*>& before,
                                  std::vector<BaseMaterial*>& after);
};

Bool convertMaterials(); // the selected ones of the active document, into the module's
