#include "materials/toHost/matConverter.h"

#include "core/flags.h"
#include "core/log.h"

Bool convertMaterials() {
    materialConvertBusy = true;
    logStatus("Material convert started...");
    std::vector<BaseMaterial*> before, after;
    MatConverter().convertSelectedMaterials(GetActiveDocument(), before, after);
    materialConvertBusy = false;
    return true;
}
