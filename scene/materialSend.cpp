// The materials of a send.
#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "core/sharedWork.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "scene/sceneSend.h"

#include <algorithm>

namespace {

Bool tracksChecksum(Int32 type) {
    return type == pluginId::LumoraMaterial || type == pluginId::StandardSurface || type == pluginId::LumoraMixMaterial;
}

// One record for each material.
void registerMaterials(const BaseDocument& document) {
    const std::vector<BaseMaterial*>& unused = matMngr->unusedMaterials;
    for (BaseMaterial* material = document.GetFirstMaterial(); material; material = material->GetNext()) {
        if (isCancelled()) return;
        if (std::ranges::find(unused, material) != unused.end()) continue;
        MatRecord* record = matMngr->addMaterial(material);
        if (tracksChecksum(material->GetType())) matMngr->updateChecksum(*material, *record);
    }
}

void convertRecord(MatRecord* record) {
    if (record) matMngr->convertMat(record->material, *record);
}

void convertOnAllCores() {
    const Int32 wanted = GetWorldPreferences()->GetInt32(worldPreference::threadCount, 0);
    logPrint("Multi-threaded material conversion, thread count=" + numberText(wanted < 3 ? wanted : wanted - 2));
    shareWork(0, matMngr->getCount() - 1, [](Int32 i) {
        if (!isCancelled()) convertRecord(matMngr->getRecord(i));
    });
}

void convertInOrder() {
    for (Int32 i = 0; i < matMngr->getCount() && !isCancelled(); ++i) {
        MatRecord* record = matMngr->getRecord(i);
        if (!record || !record->material) continue;
        showExportText("Convert mat:" + record->material->GetName());
        convertRecord(record);
    }
}

} // namespace

void createMaterials(BaseDocument* document) {
    if (!document || !engineStarted) return;
    logMsg(LOG_RENDER, "******* createMaterials *******");
    setExportStatus(exportMaterials, 0, false);
    matMngr->clear();
    matMngr->setDocument(document);
    if (pvCollectUnused) collectUnusedMaterials(document, matMngr->unusedMaterials, true, false);

    logStatus("Create Materials....");
    registerMaterials(*document);
    if (pluginPrefs->multiThreadMaterials)
        convertOnAllCores();
    else
        convertInOrder();
    if (isCancelled()) logPrint("Cancel the material export...");
}
