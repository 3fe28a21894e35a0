// Starting, pausing, stopping and resetting the render.
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/engine/enginePin.h"
#include "core/engine/graphCache.h"
#include "core/engine/network.h"
#include "core/engine/packages.h"
#include "core/engineLock.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "materials/moGraphCache.h"
#include "nodeEditor/nodeEditorDialog.h"
#include "scene/camera.h"
#include "scene/engineScene.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/imageObject.h"
#include "scene/lights/environmentLinker.h"
#include "scene/lights/lightCollector.h"
#include "scene/motion/motionProcessor.h"
#include "scene/sceneDrop.h"
#include "scene/sceneSend.h"
#include "settings/colorManagement.h"
#include "settings/lutFile.h"
#include "settings/settings.h"
#include "viewer/imageSize.h"
#include "viewer/region.h"
#include "viewer/renderDialog.h"

#include <limits>

using Lumora::ApiNode, Lumora::ApiRenderEngine, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

// ---- State

// Windows belong to the GUI thread.
static void refreshToolbars() {
    if (IsMainThread())
        updateViewerToolbar(renderDlg.get());
    else
        SpecialEventAdd(privateMessage::refreshToolbars);
}

void lumoraLive::setRenderState(Int32 state) {
    if (renderState.exchange(state) == state) return;
    refreshToolbars();
    if (IsMainThread()) showStateName(); // else the next message does
}

void lumoraLive::showSending(Bool on) {
    if (!IsMainThread()) return SpecialEventAdd(privateMessage::refreshToolbars);
    if (toolbarDlg) toolbarDlg->setExportingState(on);
}

EngineClaim lumoraLive::claimForUser() {
    EngineClaim claim(EngineOwner::liveRender);
    if (const char* owner = claim ? nullptr : describeEngineOwner()) {
        logStatus(owner);
        SpecialEventAdd(privateMessage::newImage); // the viewer says it too
    }
    return claim;
}

// ---- Send

namespace {

void loadImages(BaseDocument* document) {
    const Lumora::Int2 size = imageSize->getImageSize();
    for (ImageObject* image : {&*foregroundImage, &*backgroundImage}) {
        image->targetWidth = size.x;
        image->targetHeight = size.y;
        image->reload(document);
    }
}

} // namespace

void lumoraLive::SendAndStartRender(BaseDocument* document, Bool mergeAll, Settings* settings) {
    const Bool isFinal = getEngineOwner() == EngineOwner::finalFrames;
    releaseEngine();
    if (static Bool isFirst = true; std::exchange(isFirst, false))
        logPrint(CheckLib(hostLibrary::fumeLibrary) ? "FumeFX library initialised."
                                                    : "FumeFx library initialisation error!");
    setRenderState(stateExporting);
    cancelExport = false;
    pendingUpdateFlags = 0; // the send brings all; edits from here on are new
    inDragEnabled = true;
    initLumoraLive();
    if (!engineStarted) {
        CallCommand(hostCommand::command430000731);
        return setRenderState(stateFinished);
    }
    if (!isFinal) liveColors->updateOcioView();
    if (!deviceManager->checkSupportedDevice()) {
        renderErrorFlag = true;
        return setRenderState(stateFinished);
    }
    updateCount = 0;
    if (!settings) settings = liveSettings.get();
    settings->applySubSampleMode();
    prepareNetRendering();
    if (!isFinal) {
        firstImagePending = true;
        expectedLevel = 0;
    }
    if (clayMode != ApiRenderEngine::clayMode()) ApiRenderEngine::setClayMode(clayMode);
    ElapsedTimer timer;
    timer.restart();

    engineContent->document = document;
    if (document) sceneScale = Float32(getDocUnitScale(document));
    SpecialEventAdd(privateMessage::refreshToolbars);
    try {
        sendSceneToLumoraRender(document, mergeAll, *settings);
    } catch (const std::exception& reason) {
        dropScene(reason);
    }
    if (sendAborted) {
        logStatus("Render Breaked....");
        return setRenderState(stateFinished);
    }
    loadImages(document);
    updateCamera(settings, true);
    if (!ApiRenderEngine::setRenderTargetNode(engineContent->renderTarget)) {
        logPrint("renderTarget FALSE");
        cancelExport = renderErrorFlag = renderFailureFlag = true;
        return setRenderState(stateFinished);
    }
    if (!isFinal && renderDlg && renderDlg->IsOpen()) applyRegions(renderDlg->GetPixelRatio()); // on the new target
    logStatus("Update started");
    if (renderErrorFlag) logStatus("Render Error");
    timer.stop();
    const String time = "Total export Time = " + String::FloatToString(timer.elapsed) + " ms";
    logMsg(LOG_RENDER, time);
    logStatus(time);
    SpecialEventAdd(privateMessage::refreshToolbars);
}

// ---- Stop, pause, reset

void lumoraLive::StopRender() {
    writeLog(LOG_RENDER, true, "StopRender()\n");
    if (!engineStarted) return;
    const EngineClaim claim = claimForUser();
    if (!claim.isOutermost()) return;
    ApiRenderEngine::stopRendering();
    Lumora::ApiNetRenderManager::enable(false);
    setRenderState(stateIdle);
}

void lumoraLive::releaseEngine() {
    if (engineIsPaused(engineLock)) engineContinue(engineLock);
    if (renderFailureFlag) ApiRenderEngine::resetRenderFailure();
    renderFailureFlag = renderErrorFlag = false;
}

void lumoraLive::PauseRender(Bool pause) {
    const EngineClaim claim = claimForUser();
    if (!claim.isOutermost()) return;
    if (engineIsPaused(engineLock) != pause) {
        if (pause)
            enginePause(engineLock);
        else
            releaseEngine();
        if (ApiRenderEngine::getRenderTargetNode()) setRenderState(pause ? stateIdle : stateRendering);
    }
    setViewerTimers(pause ? 0 : Int32(pluginPrefs->liveRefreshMs));
    updateViewerToolbar(toolbarDlg.get());
}

void lumoraLive::clearEngine() {
    engineStop(engineLock);
    ApiRenderEngine::stopRendering(); // also when others hold the lock for long
    dropPackages();
    matMngr->clear();
    ResetAndInit(false, false);
    engineScene->unlinkObjects();
    clearGraphCache();
    viewportRendering = apiUpdateRunning = false;
    deviceManager->disableAllDevices();
    Lumora::ApiNetRenderManager::enable(false);
    setRenderState(stateClosed);
    setExportStatus(exportUpdated, 0, false);
    SpecialEventAdd(privateMessage::newImage);
}

void lumoraLive::StopAndResetRender() {
    writeLog(LOG_RENDER, true, "StopAndResetRender()\n");
    if (!engineStarted) return;
    const EngineClaim claim = claimForUser();
    if (!claim.isOutermost()) return;
    clearEngine();
}

void lumoraLive::endLiveRender() {
    const EngineClaim claim(EngineOwner::liveRender);
    if (!engineStarted || !claim.isOutermost()) return; // engine, scene and network stay with their owner
    clearEngine();
    Lumora::ApiProjectManager::resetProject();
    expectedLevel = std::numeric_limits<UInt64>::max(); // a new viewer shows nothing before the next send
}

// What the viewer shows alone is the GUI thread's: final frames show all, and leave it as it is.
static void showSceneAgain() {
    if (getEngineOwner() == EngineOwner::finalFrames) return;
    setMaterialPreviewMode(false, nullptr);
    if (g_nodeEditorDialog) g_nodeEditorDialog->disableSolo();
}

void lumoraLive::ResetAndInit(Bool createDefaults, Bool keepGraph) {
    logMsg(LOG_RENDER, "ResetAndInit " + numberText(createDefaults));
    ApiRenderEngine::setRenderTargetNode(nullptr);
    engineContent->renderTarget = nullptr;
    showSceneAgain();
    sendAborted = moduleClosing.load();
    restartLinkIDs();
    customLuts->lastFile = customLuts->lastCustom = Filename();
    backgroundImage->reset();
    foregroundImage->reset();
    for (const auto& [linker, isSecond] : {std::pair(envLinker.get(), false), std::pair(envLinker2.get(), true)}) {
        if (!linker) continue;
        linker->setTargetPin(isSecond);
        linker->reset();
    }
    instanceCollector->clear();
    if (!keepGraph) lightCollector->clear();
    engineScene->particleManager.clear();
    moGraphCache->clear();
    logStatus("RESET PROJECT");
    if (!keepGraph) Lumora::ApiProjectManager::rootNodeGraph()->clear();
    logStatus("Init defaults");
    if (createDefaults) createLumoraDefaults();
    ResetCaches(keepGraph);
    logMsg(LOG_RENDER, "ResetAndInit [OK]\n");
}

void lumoraLive::ResetCaches(Bool keepLights) {
    writeLog(LOG_RENDER, true, "ResetCaches");
    sceneLights->clear();
    if (!keepLights) lightCollector->clear();
    motionProcessor->clear();
    writeLog(LOG_RENDER, false, " [OK]\n");
}

void lumoraLive::createLumoraDefaults() {
    const Lumora::Int2 size = imageSize->getImageSize();
    writeLog(LOG_RENDER, true,
             "createLumoraDefaults  resolution=" + numberText(size.x) + "*" + numberText(size.y) + "\n");
    Lumora::ApiNodeGraph* graph = Lumora::ApiProjectManager::rootNodeGraph();
    ApiNode* target = ApiNode::create(NodeType::renderTarget, graph, true);
    engineContent->renderTarget = target;
    if (!target) return;
    target->createInternal(Pin::animationSettings, NodeType::animationSettings);
    matMngr->defaultMat = ApiNode::create(NodeType::diffuseMaterial, graph, true);
    MatManager::setColorPin(matMngr->defaultMat, Pin::diffuse, Vector(0.8));
    if (ApiNode* camera = target->inputNode(Pin::camera)) {
        setPin(*camera, Pin::target, Vector());
        setPin(*camera, Pin::position, Vector(4, 1, 0));
    }
    if (ApiNode* film = target->connectedNode(Pin::filmSettings)) setPin(*film, Pin::resolution, size);
}
