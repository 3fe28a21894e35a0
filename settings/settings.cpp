#include "settings/settings.h"

#include "core/log.h"
#include "settings/tables/tables.h"

Kept<Settings> liveSettings;

Settings::Settings() : passes(makeRenderPassTable()) {
    resetDefaults();
}

void Settings::resetDefaults() {
    for (const setting::Section& section : setting::sections()) setting::reset(section.rows, *this);
    setting::reset(setting::display, *this);

    videoPostChanges = -1;
    docLive = noisePassNeeded = false;
    kernelType = kernelDirectLight, savedKernelType = -1;
    for (MatRecord& record : aovInputRecords) record.dirtySum = -1;
}

void Settings::setDoc(BaseDocument* document, Bool live) {
    if (!document) return logPrint("Settings's doc is NULL");
    doc = document;
    docLive = live;
}
