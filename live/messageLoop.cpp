#include "live/messageLoop.h"

#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/engine/packages.h"
#include "core/engine/renderStats.h"
#include "core/exportWish.h"
#include "core/flags.h"
#include "core/kept.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/container.h"
#include "core/nodes/undo.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "core/objects/objectSettings.h"
#include "core/objects/objectWalk.h"
#include "core/pluginPrefs.h"
#include "core/trace.h"
#include "core/updates.h"
#include "gui/helpPage.h"
#include "live/documentSwitch.h"
#include "live/sceneHook.h"
#include "live/updatePacer.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "materials/previewThread.h"
#include "materials/toHost/matConverter.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "res/description/VPrenderer.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/statistics.h"
#include "settings/documentChange.h"
#include "settings/settings.h"
#include "settings/tables/tables.h"
#include "settings/window/settingsDialog.h"
#include "tools/versionDialog.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerLists.h"
#include "viewer/viewerSend.h"

#include <algorithm>
#include <cmath>

using Lumora::ApiRenderEngine;

namespace {

using Value = UInt64;

// ---- Start of a render

// The viewer shows the render, unless it goes into the host's viewport.
void prepareViewer(Bool intoViewport, Bool keepSize) {
    if (renderDlg ? !renderDlg->IsOpen() : !intoViewport) {
        if (renderDlg) closeRenderDialog();
        openRenderDialog();
    }
    if (!keepSize) imageSize->letViewerDecide();
}

void applyNotes() {
    if (const auto next = std::exchange(shownPass->next, {})) setDisplayPass(next->first, next->second);
    applyDisplayPass(); // final frames have shown the beauty
}

void takeViewportSize(const BaseDocument& document) {
    const BaseDraw* view = document.GetRenderBaseDraw();
    if (!view) return;
    const ViewFrame frame = view->GetFrame();
    imageSize->setResolution(frame.right - frame.left, frame.bottom - frame.top);
}

// While a scene is sent the node editor answers nothing.
class Sending {
public:
    explicit Sending(lumoraLive& live) : live(live) {
        live.showSending(true);
        if (g_nodeEditorDialog) g_nodeEditorDialog->suspend();
    }
    ~Sending() {
        if (g_nodeEditorDialog) g_nodeEditorDialog->resume();
        live.showSending(false);
        SpecialEventAdd(privateMessage::refreshToolbars);
    }
    Sending(const Sending&) = delete;

private:
    lumoraLive& live;
};

Bool startRender(lumoraLive& live, Value intoViewport, Value keepSize) {
    const EngineClaim claim = live.claimForUser();
    BaseDocument* document = GetActiveDocument();
    if (isTracing())
        logPrint("sendThread:" + String::PointerToString(&*updatePacer) +
                 " animRendering:" + numberText(getEngineOwner() == EngineOwner::finalFrames) +
                 " initOk:" + numberText(engineStarted.load()));
    if (!claim.isOutermost() || !engineStarted || !document) return true;
    if (isTracing())
        logPrint("Start Render:" + String::PointerToString(engineContent->document) + " " +
                 String::PointerToString(document));
    followDocumentSettings(*liveSettings); // the send reads them, and no later look would tell the windows
    applyNotes();
    prepareViewer(intoViewport != 0, keepSize != 0);
    setExportStatus(exportCopying, 0, false);
    live.setRenderState(stateExporting);
    setViewerTimers(pluginPrefs->liveRefreshMs);
    const Sending sending(live);
    live.viewportRendering = intoViewport != 0;

    disablePerfectSpheres(document);
    if (engineContent->document != document) { // place and region belong to the image of the former one
        if (renderDlg) renderDlg->view.resetPan();
        if (engineContent->document) regions->renderOn = false;
    }
    engineContent->document = document;
    if (intoViewport) takeViewportSize(*document);
    imageSize->followSize();
    forgetHookView();
    instanceCollector->reuseLinkedMeshes = pluginPrefs->sharedMeshInstances;
    deviceManager->restoreDeviceStates(live.getRenderState());

    if (!sendToViewer(document) || renderErrorFlag) return true;
    const Float64 start = GeGetMilliSeconds();
    ApiUpdate("STARTRENDER");
    logPrint("Api update time: " + String::FloatToString(GeGetMilliSeconds() - start) + " ms.");
    live.setRenderState(stateRendering);
    live.expectedLevel = ApiRenderEngine::getCurrentChangeLevel();
    return true;
}

Bool restartRender(lumoraLive& live, Value, Value) {
    {
        const EngineClaim claim = live.claimForUser();
        if (!claim.isOutermost() || !engineContent->renderTarget) return true;
        releaseEngine();
        if (!sendAborted) {
            if (!ApiRenderEngine::setRenderTargetNode(engineContent->renderTarget))
                logMsg(LOG_RENDER, "renderTarget FALSE");
            ApiRenderEngine::restartRendering();
            setViewerTimers(pluginPrefs->liveRefreshMs);
            live.setRenderState(stateRendering);
            return true;
        }
    }
    return startRender(live, live.viewportRendering, true); // the engine has half a scene
}

// ---- Size of the image

Bool resizeImage(lumoraLive&, Value width, Value height) {
    if (liveSettings->lockRes) return true;
    imageSize->letViewerDecide();
    imageSize->setViewerSize(Int32(width), Int32(height));
    return true;
}

Bool lockResolution(lumoraLive&, Value, Value) {
    if (renderDlg) renderDlg->view.pan = {};
    imageSize->letViewerDecide();
    imageSize->followSize();
    return true;
}

Bool endLayout(lumoraLive&, Value isLayout, Value) {
    if (isLayout) imageSize->endLayout();
    return true;
}

// ---- Kernel

Bool setKernel(lumoraLive&, Value kernel, Value channel) {
    if (Int32(channel) != -1) {
        liveSettings->showFact(Int32(channel));
    } else {
        liveSettings->setSavedKernelType(-1);
        liveSettings->setKernelType(Int32(kernel));
    }
    liveSettings->writeToDoc(allParts);
    liveSettings->fillDialog(settingsDlg.get());
    const EngineClaim claim(EngineOwner::liveRender);
    if (!engineStarted || !claim || !showsActiveDocument()) return true; // the next start applies it
    liveSettings->checkKernel();
    liveSettings->applyKernelParams();
    liveSettings->ApplyCImager();
    liveSettings->applyPostProcessing();
    updateCamera(*liveSettings, false);
    requestApiUpdate("MSG_KERNELCHANGED");
    return true;
}

// What is only looked at is no step to undo.
Bool setRenderMode(lumoraLive& live, Value index, Value) {
    if (!engineStarted) return true;
    if (index < std::size(kRenderModes)) {
        const RenderMode& mode = kRenderModes[index];
        shownPass->asAlpha = mode.alpha;
        const Int32 present = liveSettings->getOwnKernel();
        const Int32 colored = present == kernelInfoChannels ? kernelDirectLight : present;
        const Int32 wanted = mode.kernel == RenderMode::kAsBefore ? colored : mode.kernel;
        if (wanted != kernelInfoChannels && wanted != present) recordDocument(liveSettings->getDoc());
        setKernel(live, UInt64(wanted), UInt64(mode.channel));
    }
    SpecialEventAdd(privateMessage::engineUpdate);
    return true;
}

Bool setClayMode(lumoraLive&, Value mode, Value) {
    clayMode = Int32(mode);
    ApiRenderEngine::setClayMode(Int32(mode));
    SpecialEventAdd(privateMessage::engineUpdate);
    return true;
}

// ---- Devices

Bool readDevices(lumoraLive&, Value, Value) {
    deviceManager->readFromContainer(settingsDlg.get());
    deviceManager->followChoice();
    return true;
}

Bool changeDevices(lumoraLive& live, Value, Value) {
    readDevices(live, 0, 0);
    SpecialEventAdd(privateMessage::newImage);
    return true;
}

// ---- Materials

Bool addMaterial(lumoraLive&, Value address, Value) {
    if (materialConvertBusy) return true;
    if (!engineStarted) return false;
    if (matMngr->busy) return true;
    auto* material = reinterpret_cast<BaseMaterial*>(std::uintptr_t(address));
    BaseDocument* document = GetActiveDocument();
    if (!material) return false;
    if (!isMaterialInDocument(document, material)) {
        if (isTracing()) logPrint("c4d mat is not valid " + String::PointerToString(material));
        return false;
    }
    if (matMngr->findRecord(material)) return true;
    if (document == getRenderedDocument()) matMngr->addNewMaterial(material);
    EventAdd();
    return true;
}

Bool convertSelected(lumoraLive& live, Value, Value) {
    live.showSending(true);
    convertMaterials();
    live.showSending(false);
    return true;
}

// A stream of these keeps pushing the previews out.
Bool holdPreviews(lumoraLive&, Value milliseconds, Value) {
    constexpr Float64 kLongest = 5000;
    const Float64 now = GeGetMilliSeconds(), hold = Float64(Int32(milliseconds));
    Float64 until = previewHoldUntil;
    if (now >= until) until = now + hold;
    if (until - now < kLongest) until += hold;
    previewHoldUntil = until;
    return true;
}

// ---- Settings of the document

Kept<BaseContainer> settingsClipboard;

Bool resetSettings(lumoraLive&, Value, Value) {
    liveSettings->setDoc(GetActiveDocument(), engineStarted);
    recordDocument(liveSettings->getDoc());
    liveSettings->reset();
    if (renderDlg) renderDlg->view.resetPan(); // the zoom that it belongs to goes too
    liveSettings->followContainer();
    return true;
}

Bool copySettings(lumoraLive&, Value, Value) {
    if (liveSettings->getContainer()) *settingsClipboard = liveSettings->getOwnValues();
    return true;
}

Bool pasteSettings(lumoraLive&, Value, Value) {
    BaseContainer* settings = liveSettings->getContainer();
    if (!settings || settingsClipboard->GetCount() == 0 || *settings == *settingsClipboard) return true;
    recordDocument(liveSettings->getDoc());
    *settings = *settingsClipboard;
    EventAdd();
    liveSettings->followContainer();
    return true;
}

Bool copySettingsToVideoPost(lumoraLive&, Value, Value) {
    constexpr Int32 kFirst = 3000, kLast = 4000;
    BaseVideoPost* videoPost = needRenderVideoPost(GetActiveDocument());
    if (!videoPost || !liveSettings->getContainer()) return true;
    BaseContainer others = liveSettings->getOwnValues(); // documents of older versions have switches of passes too
    for (const auto& row : setting::passOptions) others.RemoveData(row.id);
    changeValues(videoPost, [&](BaseContainer& values) { copyContainerRange(&others, &values, kFirst, kLast); });
    EventAdd();
    return true;
}

// ---- Scene

Bool reloadPackage(lumoraLive&, Value, Value) {
    dropPackages();
    std::vector<ObjectSettings> objects;
    collectObjectSettings(GetActiveDocument(), objects, pluginId::IvexLoader);
    for (const ObjectSettings& record : objects)
        if (record.object) record.object->SetDirty(dirty::dirtyAll);
    RequestUpdate(updateOfObjects);
    EventAdd();
    return true;
}

Bool followChanges(lumoraLive&, Value, Value) {
    markMaterials();
    matPreviewThread->tellMaterials();
    followDocumentSettings(*liveSettings);
    pendingUpdateFlags |= updateOfScene | updateOfMaterials; // materials may follow any object
    return true;
}

template <Int32 flags>
Bool note(lumoraLive&, Value, Value) {
    pendingUpdateFlags |= flags;
    return true;
}

Bool updateEngine(lumoraLive&, Value, Value) {
    if (engineStarted) requestApiUpdate("Core1");
    return true;
}

// ---- Windows

Bool viewerClosed(lumoraLive& live, Value, Value) {
    if (!renderDlg || renderDlg->IsOpen()) return true;
    closeRenderDialog();
    live.endLiveRender();
    return true;
}

Bool toolbarClosed(lumoraLive& live, Value, Value) {
    closeLumoraDialog();
    if (!renderDlg) live.endLiveRender();
    return true;
}

Bool openSettings(lumoraLive&, Value mainPage, Value innerPage) {
    if (openWindow(settingsWindow)) settingsDlg->showPage(Int32(mainPage), Int32(innerPage));
    updateViewerToolbar(renderDlg.get());
    return true;
}

Bool showGraph(lumoraLive&, Value address, Value arrange) {
    BaseList2D* node = findOpenNode(address);
    if (address && !node) return true; // deleted since it was asked for
    if (openWindow(nodeEditorWindow)) g_nodeEditorDialog->showObjectGraph(node, true, arrange != 0);
    return true;
}

Bool openHelp(lumoraLive&, Value page, Value webPage) {
    const String name = getHelpPage(page);
    if (!page || !name.IsEmpty()) showHelpPage(name, getHelpPage(webPage)); // else it is no page of the module's
    return true;
}

template <WindowId id>
Bool open(lumoraLive&, Value, Value) {
    return openWindow(id) != nullptr;
}
template <WindowId id>
Bool close(lumoraLive&, Value, Value) {
    closeWindow(id);
    return true;
}

template <auto operation>
Bool call(lumoraLive& live, Value, Value) {
    if constexpr (std::is_member_function_pointer_v<decltype(operation)>)
        (live.*operation)();
    else
        operation();
    return true;
}

// ---- What is served

struct Handler {
    Int32 id;
    Bool (*run)(lumoraLive& live, Value first, Value second);
    Bool usesScene = false; // which belongs to the final frames while they render
};

using Live = lumoraLive;
constexpr Handler kHandlers[] = {
    {privateMessage::viewerClosed, viewerClosed},
    {privateMessage::toolbarClosed, toolbarClosed},
    {privateMessage::holdPreviews, holdPreviews},
    {privateMessage::redrawViews, [](Live&, Value, Value) { return DrawViews(drawFlag::redrawAll); }},
    {privateMessage::redrawViewportImage, [](Live&, Value, Value) { return DrawViews(drawFlag::redrawInDrag); }},

    {privateMessage::startRender, startRender},
    {privateMessage::restartRender, restartRender},
    {privateMessage::viewerSized, resizeImage},
    {privateMessage::resolutionLock, lockResolution},
    {privateMessage::refreshToolbars, endLayout},
    {privateMessage::kernelChanged, setKernel},
    {privateMessage::renderMode, setRenderMode},
    {privateMessage::clayMode, setClayMode, true},
    {privateMessage::devicesChanged, changeDevices},
    {privateMessage::devicesChanged2, changeDevices},
    {privateMessage::devicesChanged3, changeDevices},
    {privateMessage::readDevices, readDevices},
    {privateMessage::startEngine, call<initLumoraLive>},
    {privateMessage::reloadPackage, reloadPackage, true},
    {privateMessage::sceneInfo, call<showSceneInfo>, true},
    {privateMessage::engineUpdate, updateEngine},
    {privateMessage::postProcessingSwitched, updateEngine},

    {coreMessage::EVMSG_CHANGE, followChanges},
    {coreMessage::timeChanged, note<updateOfAll>},
    {coreMessage::editorMove, note<updateOfCamera>},
    {coreMessage::imagesChanged, note<updateOfLights>},
    {privateMessage::sceneChanged, note<updateOfScene | updateOfMaterials>},

    {privateMessage::materialAdded, addMaterial, true},
    {privateMessage::convertMaterials, convertSelected, true},
    {privateMessage::markSceneMaterials, call<markMaterials>},

    {privateMessage::resetSettings, resetSettings},
    {privateMessage::copySettings, copySettings},
    {privateMessage::pasteSettings, pasteSettings},
    {privateMessage::settingsToVideoPost, copySettingsToVideoPost},

    {privateMessage::helpByName, openHelp},
    {privateMessage::helpById, [](Live&, Value id, Value) { return showHelpTopic(Int32(id)), true; }},
    {privateMessage::showGraph, showGraph},
    {privateMessage::openNodeEditor, open<nodeEditorWindow>},
    {privateMessage::openTextureManager, open<textureManagerWindow>},
    {privateMessage::openTextureList, open<textureListWindow>},
    {privateMessage::openSettings, openSettings},
    {privateMessage::openLightManager, open<lightManagerWindow>},
    {privateMessage::openAovManager, open<aovManagerWindow>},
    {privateMessage::closeSettings, close<settingsWindow>},
    {privateMessage::lightManagerClosed, close<lightManagerWindow>},
    {privateMessage::helpClosed, close<helpWindow>},
    {privateMessage::aovManagerClosed, close<aovManagerWindow>},
    {privateMessage::versionCheckerClosed, close<versionWindow>},
    {privateMessage::exportClosed, close<exportWindow>},
    {privateMessage::oslEditorClosed, close<oslEditorWindow>},
    {privateMessage::textureManagerClosed, close<textureManagerWindow>},
    {privateMessage::nodeEditorClosed, close<nodeEditorWindow>},
};

// ---- Before any message

// An engine that failed renders nothing more until the next send or restart, and the user is told once.
void reportFailure(lumoraLive& live) {
    if (!renderFailureFlag || renderErrorFlag.exchange(true)) return;
    logStatus("Render Failure...Please check Lumora log window from 'Settings->Other->Show Render Log' button...");
    if (getEngineOwner() == EngineOwner::finalFrames)
        ApiRenderEngine::stopRendering(); // the render thread sees the flags, and clears up itself
    else
        logRenderStatistics(sceneFigures);
    live.setRenderState(stateIdle);
    if (!pluginPrefs->showCudaErrors) return;
    Lumora::ApiLogManager::openLumoraLogWindow();
    CallCommand(hostCommand::openConsole);
}

// Once a run, when the user wants it.
void checkVersions() {
    constexpr Float64 kCalmStart = 5000; // ms
    static Float64 due = 0;              // host clock; -1 once it was done
    if (!engineStarted || due < 0 || !pluginPrefs->checkUpdatesOnStart) return;
    if (due == 0) due = GeGetMilliSeconds() + kCalmStart;
    if (GeGetMilliSeconds() < due) return;
    due = -1;
    if (checkNewVersions(GeGetC4DPath(hostFolder::startupWriteFolder) + "test.html") > 0) openWindow(versionWindow);
}

void exportPackage() {
    if (!exportWish->pending.exchange(false)) return;
    GePrint("2-Start Ivex Export....");
    exportAnimatedIVEX(exportWish->path);
}

// The engine has a new one.
void followImage(const lumoraLive& live) {
    if (live.renderState < stateRendering) return;
    if (firstImagePending.exchange(false)) logRenderStatistics(memoryFigures);
    if (pluginPrefs->viewportRenderRefresh == 0) return;
    viewportImagePending = true;
    DrawViews(drawFlag::redrawInDrag);
}

// The engine still adds samples to an image that the viewer took for finished.
void followSamples(lumoraLive& live) {
    Float32 done = 0;
    if (live.renderState == stateFinished && isEngineFree() && !renderErrorFlag && !sendAborted &&
        !getPassProgress(Lumora::renderPass::beauty, done))
        live.setRenderState(stateRendering);
}

} // namespace

Bool LiveMessageData::CoreMessage(Int32 id, const BaseContainer& message) {
    const Bool isImageNew = id == privateMessage::newImage && newImagePosted.exchange(false);
    if (!liveController || moduleClosing || id == coreMessage::message1040060 || id == coreMessage::messageUpdc)
        return false;
    lumoraLive& live = *liveController;
    if (!engineStarted && exportWish->pending) {
        initLumoraLive();
        if (!engineStarted) return false;
    }
    checkVersions();
    reportFailure(live);
    followActiveDocument();
    if (id == coreMessage::documentRecalculated && engineStarted) exportPackage();
    followSamples(live);
    if (isImageNew) followImage(live);
    live.showStateName();

    const auto handler = std::ranges::find(kHandlers, id, &Handler::id);
    const Bool areFramesRendered = getEngineOwner() == EngineOwner::finalFrames;
    const Bool isServed = handler != std::end(kHandlers) && !(handler->usesScene && areFramesRendered);
    const Bool answer =
        isServed ? handler->run(live, GetCoreValue(message, 1), GetCoreValue(message, 2)) : !areFramesRendered;
    checkASyncUpdates();
    return answer;
}
