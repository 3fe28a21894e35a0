#include "live/documentSwitch.h"

#include "core/dialogs.h"
#include "core/lumoraLive.h"
#include "materials/matManager.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "scene/lights/environmentLinker.h"
#include "settings/settings.h"
#include "settings/window/settingsDialog.h"
#include "viewer/renderDialog.h"

namespace {

// The document that was watched is closed: nothing of it may stay.
void forgetDocument(lumoraLive& live) {
    for (Lumora::ApiRootNodeGraph* graph : live.ivexRootGraphs) graph->destroy();
    live.ivexRootGraphs.clear();
    prevMatMngr->cancel = true;
    for (MatManager* manager : {prevMatMngr.get(), matMngr.get()}) {
        while (manager->busy || manager->previewBusy) GeSleep(10);
        manager->clear();
    }
}

void showDocument(lumoraLive& live) {
    if (settingsDlg) settingsDlg->setDocument(live.watchedDoc);
    for (EnvironmentLinker* linker : {live.envLinker.get(), live.envLinker2.get()})
        if (linker) linker->setDocument(live.watchedDoc);
    if (toolbarDlg) toolbarDlg->setDocuments(live.watchedDoc, live.sendDoc);
    if (renderDlg) {
        renderDlg->setDocuments(live.watchedDoc, live.sendDoc);
        updateMenuStates(renderDlg.get());
    }
    updateViewerToolbar(renderDlg.get());
    updateViewerToolbar(toolbarDlg.get());
    if (g_nodeEditorDialog) g_nodeEditorDialog->stopPreviews();
    liveSettings->fillDialog(settingsDlg.get());
}

} // namespace

Bool followActiveDocument(lumoraLive& live) {
    if (!live.engineStarted) return false;
    BaseDocument* document = GetActiveDocument();
    if (!document || document == live.watchedDoc) return true;
    matMngr->stampMaterialAddresses();
    live.clearGraphCache();
    if (!live.watchedDocLink.ForceGetLink()) forgetDocument(live);
    matMngr->setDocument(document, document);
    live.watchedDocLink.SetLink(document);
    live.watchedDoc = document;

    liveSettings->resetDefaults();
    liveSettings->setDoc(document, live.engineStarted);
    liveSettings->readPrmsFrScn(false);
    live.viewportRendering = false;
    showDocument(live);
    return true;
}
