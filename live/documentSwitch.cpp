#include "live/documentSwitch.h"

#include "core/dialogs.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/engine/graphCache.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/trace.h"
#include "materials/matManager.h"
#include "settings/settings.h"
#include "settings/window/settingsDialog.h"
#include "tools/exportDialog.h"
#include "viewer/renderDialog.h"

namespace {

// The rendered document is closed: nothing of it may stay.
void forgetRenderedDocument() {
    const EngineClaim claim(EngineOwner::liveRender);
    if (!claim.isOutermost()) return; // a later message comes here again
    liveController->clearEngine();
}

void showSettings() {
    updateMenuStates(renderDlg.get());
    updateViewerToolbar(renderDlg.get());
    updateViewerToolbar(toolbarDlg.get());
    if (renderDlg) renderDlg->redrawView(); // a finished image too says whose it is
    liveSettings->fillDialog(settingsDlg.get());
    if (exportDlg && exportDlg->IsOpen()) exportDlg->fillColorSpaces();
}

} // namespace

void followActiveDocument() {
    convertOldDocument(GetActiveDocument());
    if (!engineStarted) return;
    const EngineOwner owner = getEngineOwner();
    if (owner == EngineOwner::liveRender || owner == EngineOwner::exportJob) return; // they use the live settings
    if (owner == EngineOwner::nobody && !engineContent->document &&
        (engineContent->renderTarget || matMngr->getCount() > 0))
        forgetRenderedDocument();
    BaseDocument* document = GetActiveDocument();
    if (!document || (document == liveSettings->getDoc() && liveSettings->docLive)) return;
    if (owner == EngineOwner::nobody) {
        matMngr->stampMaterialAddresses();
        clearGraphCache();
    }
    liveSettings->resetDefaults();
    liveSettings->setDoc(document, true);
    liveSettings->readPrmsFrScn(false);
    liveController->viewportRendering = false;
    showSettings();
    // Somebody may have changed them while the user looked elsewhere.
    if (engineContent->renderTarget && showsActiveDocument()) liveSettings->followContainer();
    if (isTracing()) GePrint("INTERNAL MESSAGE: [DOCUMENT CHANGED]");
}
