// The scene as the engine has it: saved as a scene file or package, opened in the engine's own program, or shown in its
// node-graph window.
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineGraph.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/toHost/matConverter.h"
#include "scene/camera.h"
#include "scene/lights/lightCollector.h"
#include "settings/settings.h"
#include "viewer/viewerSend.h"

using namespace Lumora;

namespace {

Filename getFolder(const BaseDocument* document) {
    const Filename folder = document->GetDocumentPath();
    return folder.IsEmpty() ? GeGetC4DPath(hostFolder::startupWriteFolder) : folder;
}

Bool saveScene(const Filename& file) {
    if (ApiRootNodeGraph* root = ApiProjectManager::rootNodeGraph()) root->unfold(true);
    if (ApiProjectManager::saveProjectAs(file.GetString().ToUtf8().c_str())) return true;
    logPrint("Lumora scene could'nt save!!!!");
    MessageDialog("The scene could not be saved to " + file.GetString());
    return false;
}

Bool sendForFile() {
    deviceManager->restoreDeviceStates(liveController->getRenderState());
    liveSettings->showPictureAgain();
    return sendToViewer(GetActiveDocument());
}

ApiNodeGraph* findGraphOf(const BaseMaterial* material) {
    ApiNodeGraph* root = ApiProjectManager::rootNodeGraph();
    if (!root || !material) return root;
    root->deleteUnconnectedItems();
    const MatRecord* record = matMngr->findRecord(material);
    return record && record->graph && isItemInGraph(root, record->graph) ? record->graph : root;
}

// Those that a package brought for its materials get a lasting place beside the document.
void keepFiles(BaseDocument* document) {
    const String passing(ApiInfo::unpackedFolder());
    if (passing.IsEmpty()) return; // it unpacks none
    AssetData assets;
    MultiMessage(document, nodeMessage::collectAssets, &assets);
    for (const AssetData::Asset& asset : assets.GetAssets()) {
        const String file = asset.file.GetString();
        if (!file.StartsWith(passing + "/") || file.Contains("/../")) continue; // a package may name what it likes
        const Filename copy = getFolder(document) + "tex" + file.SubStr(passing.GetLength());
        GeFCreateDirRec(copy.GetDirectory());
        if (!GeFExist(copy) && !GeFCopyFile(file, copy, 0)) {
            reportFailure("The file " + file + " could not be copied to " + copy.GetString());
            continue;
        }
        RenameAssetData request{asset.file, copy};
        request.noUndo = true; // the nodes are new
        MultiMessage(document, nodeMessage::renameAsset, &request);
    }
}

} // namespace

void exportStandaloneScene(const String& suffix) {
    Filename file;
    const EngineClaim claim = liveController->claimForUser();
    if (!claim || !FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::SAVE, "Save", file, suffix)) return;
    const Bool wasLive = liveController->renderState == stateRendering || liveController->renderState == stateFinished;
    if (engineStarted && sendForFile() && saveScene(file) &&
        QuestionDialog("Do you want to open the exported file in Lumora Standalone?"))
        editInStandalone(file.GetString());
    liveController->setRenderState(wasLive ? stateRendering
                                           : stateIdle); // the live render goes on, and follows edits again
    setExportStatus(exportUpdated, 0, false);
    if (wasLive) requestApiUpdate("EXPORTED");
}

// The materials of a scene file become those of the active document. The running render does not notice.
void loadStandaloneScene() {
    Filename file;
    if (!liveController->claimForUser() || !FileSelect(FILESELECTTYPE::ANYTHING, FILESELECT::LOAD, "Load", file, "lms"))
        return;
    if (!engineStarted) initLumoraLive();
    ApiRootNodeGraph* scene = engineStarted ? ApiRootNodeGraph::create(kVersion) : nullptr;
    if (!scene) return;
    if (scene->importFromFile(file.GetString().ToUtf8().c_str(), kVersion)) {
        scene->convertAndEvaluate();
        MatConverter().createMaterials(*scene);
        if (BaseDocument* document = GetActiveDocument()) keepFiles(document);
    } else {
        logStatus(" file could'nt be loaded!!!!");
        MessageDialog("The scene could not be loaded from " + file.GetString());
    }
    scene->destroy();
}

void editInStandalone(const String& name) {
    const BaseDocument* document = GetActiveDocument();
    if (!document) return;
    const Filename file = name.IsEmpty() ? getFolder(document) + "temp.lms" : Filename(name);
    if (name.IsEmpty() && engineStarted && !ApiRenderEngine::getRenderTargetNode()) { // it has no whole scene
        const EngineClaim claim = liveController->claimForUser();
        if (!claim) return;
        const Bool isSent = sendForFile();
        liveController->setRenderState(stateIdle);
        setExportStatus(exportUpdated, 0, false);
        if (!isSent) return;
    }
    if (name.IsEmpty() && !saveScene(file)) return;
    const Filename program = pluginPrefs->standalonePath;
    if (!program.GetDirectory().IsEmpty() && GeFExist(program)) { // a bare name may lie beside a stranger's scene
        GeExecuteProgram(program, file);
        return;
    }
    enum Page : Int32 { applicationPage = 13022, otherPage = 13007 };
    MessageDialog("Check your 'lumora.exe' location from Lumora Settings...");
    SpecialEventAdd(privateMessage::openSettings, applicationPage, otherPage);
}

// What belongs to the selected tag, or else to the selected material.
void showInNodeGraphWindow() {
    const BaseDocument* document = GetActiveDocument();
    const BaseTag* tag = document ? document->GetActiveTag() : nullptr;
    ApiNodeGraph* graph = ApiProjectManager::rootNodeGraph();
    if (tag && tag->GetType() == pluginId::LumoraCameraTag) {
        ApiNode* camera =
            engineContent->renderTarget ? engineContent->renderTarget->connectedNode(Pin::camera) : nullptr;
        if (camera) graph->selectItem(camera);
    } else if (tag && tag->GetType() == pluginId::LumoraLightTag) {
        graph = lightCollector->findGraph(tag->GetObject());
    } else if (document) {
        graph = findGraphOf(document->GetActiveMaterial());
    }
    if (graph) graph->showWindow(true, nullptr, false);
}

void newCloudRenderTask() {
    ApiRenderCloudManager::newRenderTask("test1");
}
