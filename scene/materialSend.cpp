// The materials of a send.
#include "core/dialogs.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"

#include <algorithm>

namespace {

Bool tracksChecksum(Int32 type) {
    return type == materialType::LumoraMaterial || type == materialType::StandardSurface ||
           type == materialType::LumoraMixMaterial;
}

// One record for each material, tied to the same material of the document that is sent.
void registerMaterials(const BaseDocument& active, const BaseDocument& sent,
                       const std::vector<BaseMaterial*>& skipped) {
    BaseMaterial* twin = &active != &sent ? sent.GetFirstMaterial() : nullptr;
    for (BaseMaterial* material = active.GetFirstMaterial(); material; material = material->GetNext()) {
        if (isCancelled()) return;
        MatRecord* record =
            std::ranges::find(skipped, material) == skipped.end() ? matMngr->addMaterial(material) : nullptr;
        if (record && tracksChecksum(material->GetType())) record->checksum = matMngr->calcMatChecksum(material);
        if (!twin) continue;
        setUniqueIdWord(twin, wordLinkID, getUniqueIdWord(material, wordLinkID));
        if (record) record->sentTwin = twin;
        twin = twin->GetNext();
    }
}

void convertRecord(MatRecord* record) {
    if (record) matMngr->convertMat(record->sentTwin ? record->sentTwin.get() : record->material, *record);
}

void convertOnAllCores() {
    const Int32 wanted = GetWorldPreferences()->GetInt32(worldPreference::threadCount, 0);
    logPrint("Multi-threaded material conversion, thread count=" +
             String::IntToString(wanted < 3 ? wanted : wanted - 2));
    ParallelFor(0, matMngr->getCount() - 1, [](Int32 i) {
        if (!isCancelled()) convertRecord(matMngr->getRecord(i));
    });
}

void convertInOrder(lumoraLive& live) {
    for (Int32 i = 0; i < matMngr->getCount() && !isCancelled(); ++i) {
        MatRecord* record = matMngr->getRecord(i);
        if (!record || !record->material) continue;
        live.showExportText("Convert mat:" + record->material->GetName());
        convertRecord(record);
    }
}

} // namespace

void lumoraLive::createMaterials() {
    if (!matMngr || !activeDoc || !sendDoc || !engineStarted) return;
    logMsg(LOG_RENDER, "******* createMaterials *******");
    setExportStatus(exportMaterials, 0, false);
    std::vector<BaseMaterial*> unused;
    if (pvRendering) collectUnusedMaterials(activeDoc, unused, true, false);
    matMngr->clear();
    matMngr->setDocument(activeDoc, sendDoc);
    matMngr->unusedMaterials = unused;

    logStatus("Create Materials....");
    setWindowsDocument(activeDoc);
    registerMaterials(*activeDoc, *sendDoc, pvCollectUnused ? unused : std::vector<BaseMaterial*>());
    if (pluginPrefs->multiThreadMaterials)
        convertOnAllCores();
    else
        convertInOrder(*this);
    if (isCancelled()) logPrint("Cancel the material export...");
}
