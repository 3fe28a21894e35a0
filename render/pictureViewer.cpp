// Final frames: what the render video post asks of the controller, on the host's render thread.
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineGraph.h"
#include "core/engine/renderRegion.h"
#include "core/engine/renderStats.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/messages.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "res/description/VPrenderer.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/imageObject.h"
#include "scene/lights/environmentLinker.h"
#include "scene/motion/motionProcessor.h"
#include "scene/motion/pvAnalysis.h"
#include "scene/sendThread.h"
#include "settings/settings.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::ApiRenderEngine, Lumora::Pin;

namespace {

enum AnalysisMode : Int32 { analyzeNothing, moveEverything, analyzeFrames };
constexpr Int32 kAllStatistics = 3;

// ---- One frame on its way into the engine

class FrameSend {
public:
    FrameSend(lumoraLive& live, const BaseContainer& videoPost, const VideoPostStruct* call, Settings& settings)
        : live(live), videoPost(videoPost), call(call), settings(settings) {}

    // Each answers false when it was broken off.
    Bool sendAll(Int32 analysisMode, Bool fullSend, Bool updateEngine);
    Bool sendChanges(Float64 frame, Bool updateEngine);

    // Later frames come with a copy of the document of their own.
    Bool hasOwnDocument() const { return call && call->seqIndex >= 2; }

private:
    void analyze(Int32 mode) const;
    void adoptMaterials() const;
    void sampleMotion(Float64 frame) const;
    void waitForImage() const;

    lumoraLive& live;
    const BaseContainer& videoPost;
    const VideoPostStruct* call;
    Settings& settings;
};

Bool FrameSend::sendAll(Int32 analysisMode, Bool fullSend, Bool updateEngine) {
    ++live.updateCount;
    if (live.pvAnalyse) analyze(analysisMode);
    sendThread->resetGroups();
    setEngineRenderRegion(false, {0, 0}, {0, 0}, 0);
    live.SendAndStartRender(live.pvDocument, fullSend, &settings);
    if (isCancelled() || renderErrorFlag) {
        ApiRenderEngine::setRenderTargetNode(nullptr);
        return false;
    }
    if (!ApiRenderEngine::setRenderTargetNode(live.renderTarget)) logPrint("renderTarget FALSE");
    live.setRRegionFromRndSettings(&videoPost);
    if (updateEngine) {
        live.stepVpSamples(&videoPost, settings, true);
        if (!ApiUpdate("SendAndStartRender")) return false;
        waitForImage();
    }
    if (!renderFailureFlag) live.logRenderStatistics(kAllStatistics);
    live.logDevices();
    return true;
}

Bool FrameSend::sendChanges(Float64 frame, Bool updateEngine) {
    BaseDocument* document = live.pvDocument;
    live.setRenderState(stateExporting);
    cancelExport = false;
    ++live.updateCount;
    live.activeDoc = document;
    matMngr->busy = true;
    matMngr->setDocument(document);
    if (hasOwnDocument()) adoptMaterials();
    getRootGraphItems(live.rootItems);
    sampleMotion(frame);
    matMngr->busy = false;
    if (live.pvCollectUnused) collectUnusedMaterials(document, matMngr->unusedMaterials, true, false);
    if (videoPost.GetBool(videoPostParam::checkMaterials)) checkAndUpdate(*matMngr, live.rootItems);
    if (isCancelled()) return false;

    live.sceneUpdateTimer.restart();
    live.updateCamera(&settings, true);
    live.checkOtherUpdates(document);
    logStatus("Check Object Updates....");
    if (sendThread->checkObjects(document, false, live.objectMotionBlur))
        sendThread->GenerateObjectsNEW(document, true, live.objectMotionBlur, false);
    settings.applyKernelParams();
    settings.applyRenderAovs();
    settings.applyRenderPasses(false);
    if (isCancelled()) return false;
    live.setRRegionFromRndSettings(&videoPost);
    live.sceneUpdateTimer.stop();

    live.apiUpdateTimer.restart();
    if (updateEngine) {
        if (!ApiUpdate("startVpRender")) return false;
        waitForImage();
    }
    if (!renderFailureFlag) live.logRenderStatistics(kAllStatistics);
    live.apiUpdateTimer.stop();
    live.logDevices();
    live.setRenderState(stateRendering);
    return true;
}

void FrameSend::analyze(Int32 mode) const {
    constexpr Float64 kBudget = 60000; // milliseconds
    PvAnalysis& analysis = *live.pvAnalysis;
    if (mode == analyzeFrames && call) {
        preparePvAnalysis(analysis, live.pvDocument, *call);
        analyzePvFrames(analysis, *call, kBudget);
        if (analysis.percentDone >= 100) return;
        analysis.docCopy.reset();
        analysis.frameObjects.clear();
    }
    analysis.allMoving = true;
}

// The records follow the frame's own document, whose materials stand in the same order.
void FrameSend::adoptMaterials() const {
    constexpr Int32 kTurn = 5; // milliseconds
    while (matMngr->previewBusy && !isCancelled()) GeSleep(kTurn);
    std::vector<BaseMaterial*> leftOut; // these have no record
    if (live.pvCollectUnused) collectUnusedMaterials(live.pvDocument, leftOut, true, false);
    BaseMaterial* material = live.pvDocument->GetFirstMaterial();
    for (const std::unique_ptr<MatRecord>& record : matMngr->records) {
        while (material && std::ranges::find(leftOut, material) != leftOut.end()) material = material->GetNext();
        if (!material) return;
        record->material = material;
        record->baseLink.SetLink(material);
        material = material->GetNext();
    }
}

void FrameSend::sampleMotion(Float64 frame) const {
    if (!live.cameraMotionBlur && !live.objectMotionBlur) return;
    live.motionTimer.restart();
    live.motionProcessor->calculate(live.shutterAlignment, frame, sceneScale);
    live.motionTimer.stop();
}

// Until the engine shows the frame.
void FrameSend::waitForImage() const {
    constexpr Int32 kTurn = 5; // milliseconds
    constexpr Float64 kStatusEvery = 1000;
    const UInt64 level = ApiRenderEngine::getCurrentChangeLevel();
    Float64 nextStatus = 0;
    while (ApiRenderEngine::getRenderImageChangeLevel() < level && !isCancelled()) {
        if (renderFailureFlag) return logMsg(LOG_RENDER, "Failure...");
        if (const Float64 now = GeGetMilliSeconds(); now >= nextStatus) {
            nextStatus = now + kStatusEvery;
            live.setExportStatus(exportUpdating, 0, true);
            logMsg(LOG_RENDER, "LVL:" + String::IntToString(Int64(ApiRenderEngine::getRenderImageChangeLevel())) + " " +
                                   String::IntToString(Int64(level)) + "  " +
                                   String::IntToString(live.deviceManager->renderDeviceCount()));
        }
        GeSleep(kTurn);
    }
}

// ---- The way back to the live render

// A send by another thread sees the flags and ends soon.
void waitForOtherSend(const lumoraLive& live) {
    constexpr Int32 kTurn = 100; // milliseconds
    constexpr Float64 kLongest = 10000;
    const Float64 start = GeGetMilliSeconds();
    while ((live.sendBusy || (sendThread && !sendThread->isIdle())) && GeGetMilliSeconds() - start < kLongest) {
        logMsg(LOG_RENDER, "wait stop exporting...");
        GeSleep(kTurn);
    }
}

// One at a time: a live send that is under way ends first, and none begins until the final frames are done.
void beginFinalFrames(lumoraLive& live) {
    constexpr Int32 kTurn = 5; // milliseconds
    while ((sendThread && !sendThread->isIdle()) || live.sendBusy.exchange(true)) GeSleep(kTurn);
    live.pvRendering = true;
    live.sendBusy = false;
    live.pvEndsPaused = live.engineStarted && engineIsPaused(live.engineLock);
}

} // namespace

Bool lumoraLive::initVpRender(BaseDocument* document, const BaseContainer* videoPost, Int32 newWidth, Int32 newHeight,
                              Int32 mode) {
    if (logMask & LOG_RENDER) writeLog(LOG_RENDER, true, "initVpRender(....)\n");
    beginFinalFrames(*this);
    pvDocument = document;
    pvFirstFrame = true;
    viewportRendering = pvAnalyse = false;
    if (videoPost->GetInt32(videoPostParam::sendMode) == videoPostParam::updateFrames) {
        if (mode == analyzeNothing) pvAnalysis->allMoving = false;
        pvAnalyse = mode == moveEverything || mode == analyzeFrames;
    }
    setInteractive(false);
    savedWidth = width;
    savedHeight = height;
    if (newWidth != 0 && newHeight != 0) {
        width = newWidth;
        height = newHeight;
    }
    initLumoraLive();
    if (engineStarted) return true;
    // Nobody will call for the end of this render.
    width = savedWidth;
    height = savedHeight;
    pvRendering = pvAnalyse = false;
    return false;
}

Bool lumoraLive::startVpRender(BaseDocument* document, const BaseContainer* videoPost, VideoPostStruct* call,
                               Settings& settings, Int32 mode, Float64 frame, Float64 motionFactor,
                               Bool skipEngineUpdate) {
    constexpr Int32 kMostItems = 15000; // above it, updates that come with new documents cost more than a send
    if (logMask & LOG_RENDER) writeLog(LOG_RENDER, true, "startVpRender(.....)\n");
    pvDocument = document;
    if (!document || !sendThread || !sendThread->isIdle()) return false;
    vpCallRecord = call;
    setRenderState(stateIdle);

    using namespace videoPostParam;
    Bool fullSend = videoPost->GetInt32(sendMode) != updateFrames;
    pvEnableAllDevices = videoPost->GetBool(allDevices);
    pvCollectUnused = videoPost->GetBool(leaveOutUnused);
    if (pvFirstFrame) savedClayMode = ApiRenderEngine::clayMode();
    ::clayMode = videoPost->GetInt32(videoPostParam::clayMode);
    netRenderEnabled = videoPost->GetBool(netRendering);
    netBindAll = videoPost->GetBool(videoPostParam::netBindAll);
    netStealSlaves = videoPost->GetBool(videoPostParam::netStealSlaves);
    motionProcessor->samplesPerFrame = Float32(motionFactor);
    pvAnalysis->vpRecord = call;
    setInteractive(false);

    FrameSend send(*this, *videoPost, call, settings);
    if (send.hasOwnDocument() && itemArraySize(rootItems) > kMostItems && call->seqFlag == 0) fullSend = true;
    logPrint(" ");
    logPrint("FRAME:" + String::FloatToString(frame) + " fps:" + String::FloatToString(document->GetFps()));
    if (pvFirstFrame)
        pvEnableAllDevices ? deviceManager->enableAllRenderDevices() : deviceManager->restoreDeviceStates(renderState);

    if (pvFirstFrame || fullSend ? !send.sendAll(mode, fullSend, !skipEngineUpdate)
                                 : !send.sendChanges(frame, !skipEngineUpdate))
        return false;
    pvFirstFrame = false;
    return true;
}

Bool lumoraLive::stepVpSamples(const BaseContainer* videoPost, Settings& settings, Bool reset) {
    const Int32 step = videoPost->GetInt32(videoPostParam::sampleStep);
    ApiNode* target = step > 0 ? settings.getRenderTarget() : nullptr;
    if (!target) return false;
    ApiNode* kernel = target->connectedNode(Pin::kernel);
    if (reset) {
        settings.progressiveSamples = 0;
        settings.sampleLimit = kernel ? kernel->getPinInt(Pin::maxSamples) : 0;
        settings.sampleStep = step;
    }
    settings.progressiveSamples = std::min(settings.progressiveSamples + step, settings.sampleLimit);
    logPrint("maxSamples=" + String::IntToString(settings.sampleLimit) +
             "  incSamples=" + String::IntToString(settings.sampleStep));
    if (!kernel) return false;
    kernel->setPinValue(Pin::maxSamples, settings.progressiveSamples);
    if (!reset) ApiUpdate("");
    return true;
}

void lumoraLive::VpRenderFinished() {
    if (logMask & LOG_RENDER) writeLog(LOG_RENDER, true, "VpRenderFinished()\n");
    vpCallRecord = nullptr;
    pvAnalysis->vpRecord = nullptr;
    logStatus("Render finished...");
    cancelExport = true;
    pvAnalyse = pvCollectUnused = false;
    waitForOtherSend(*this);

    if (graphCache) graphCache->clear();
    for (Lumora::ApiRootNodeGraph* graph : ivexRootGraphs) graph->destroy();
    ivexRootGraphs.clear();
    ::clayMode = savedClayMode;
    ApiRenderEngine::setClayMode(savedClayMode);

    // The rendered document goes with the render.
    BaseDocument* active = GetActiveDocument();
    pvDocument = nullptr;
    matMngr->clear();
    matMngr->setDocument(active);
    activeDoc = active;
    ResetCaches(true);
    renderTarget = nullptr;
    previewGraph = nullptr;
    for (EnvironmentLinker* linker : {envLinker.get(), envLinker2.get()})
        if (linker) linker->reset();
    instanceCollector->clear();
    motionProcessor->samplesPerFrame = 1;
    getRootGraphItems(rootItems);
    backgroundImage->reset();
    foregroundImage->reset();

    const String line = getRenderStatusText(Lumora::renderPass::beauty, statusDetails).line;
    ResetAndInit(false, true);
    setFilmRegion(false, {0, 0}, {0, 0}, 0);
    StatusSetText("Render finished:" + line);
    stateName = line; // the viewer shows it with the next message
    Lumora::ApiNetRenderManager::enable(false);
    width = savedWidth;
    height = savedHeight;
    setRenderState(stateClosed);
    apiUpdateRunning = false;
    if (std::exchange(pvEndsPaused, false)) enginePause(engineLock);
    if (std::exchange(pvEnableAllDevices, false)) deviceManager->restoreDeviceStates(renderState);
    pvRendering = false;
    setInteractive(true);
    SpecialEventAdd(privateMessage::viewerSized, UInt64(savedWidth), UInt64(savedHeight));
}
