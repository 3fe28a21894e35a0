// Final frames: their claim on the engine, and what each of them sends there.
#include "render/pictureViewer.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineContent.h"
#include "core/engine/engineGraph.h"
#include "core/engine/engineOwner.h"
#include "core/engine/graphCache.h"
#include "core/engine/network.h"
#include "core/engine/packages.h"
#include "core/engine/renderRegion.h"
#include "core/engine/renderStats.h"
#include "core/engineLock.h"
#include "core/flags.h"
#include "core/kept.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "core/objects/camera.h"
#include "core/updates.h"
#include "core/waiting.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "render/videoPost.h"
#include "res/description/VPrenderer.h"
#include "scene/camera.h"
#include "scene/engineScene.h"
#include "scene/geometry/instanceCollector.h"
#include "scene/imageObject.h"
#include "scene/lights/environmentLinker.h"
#include "scene/liveUpdates.h"
#include "scene/motion/motionProcessor.h"
#include "scene/motion/pvAnalysis.h"
#include "scene/motion/shutterSettings.h"
#include "scene/sceneSend.h"
#include "scene/statistics.h"
#include "settings/settings.h"
#include "viewer/imageSize.h"
#include "viewer/region.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::ApiRenderEngine, Lumora::Pin;

namespace {

enum AnalysisMode : Int32 { analyzeNothing, moveEverything, analyzeFrames };

// ---- What is kept from the first frame to the last

struct Sequence {
    EngineClaim claim;
    BaseDocument* document = nullptr;
    Bool isFirstFrame = true, usesAllDevices = false;
    std::vector<std::ptrdiff_t> materialPlaces; // in the document, in the order of the records
    // Of the live render, which gets it back
    Int32 clayMode = 0;
    Bool wasPaused = false;
};
Kept<Sequence> sequence;

struct FrameTimes {
    ElapsedTimer motion, scene, update;
};
Kept<FrameTimes> times;

Bool masksObjects(const Settings& settings) {
    using namespace Lumora::renderPass;
    constexpr Int32 kMasks[] = {objectId,       cryptoObjectNode,      cryptoObjectNodeName, cryptoObjectPinName,
                                cryptoInstance, cryptoGeometryNodeName};
    return std::ranges::any_of(settings.passes, [&](const RenderPassEntry& pass) {
        return ((settings.pass.enabled && pass.enabled) || pass.forced) &&
               std::ranges::find(kMasks, pass.renderPassId) != std::end(kMasks);
    });
}

// ---- One frame on its way into the engine

class FrameSend {
public:
    FrameSend(const BaseContainer& videoPost, const VideoPostStruct* call, Settings& settings)
        : videoPost(videoPost), call(call), settings(settings) {}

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

    const BaseContainer& videoPost;
    const VideoPostStruct* call;
    Settings& settings;
};

std::vector<BaseMaterial*> listMaterials(const BaseDocument& document) {
    std::vector<BaseMaterial*> materials;
    for (BaseMaterial* each = document.GetFirstMaterial(); each; each = each->GetNext()) materials.push_back(each);
    return materials;
}

// Of objects that no frame has shown yet.
Bool lacksMaterials() {
    const auto isMissing = [](const BaseMaterial* material) {
        return !std::ranges::count(matMngr->unusedMaterials, material) && !matMngr->findRecordByPtr(material);
    };
    return std::ranges::any_of(listMaterials(*sequence->document), isMissing);
}

Bool FrameSend::sendAll(Int32 analysisMode, Bool fullSend, Bool updateEngine) {
    ++engineScene->updateCount;
    if (pvAnalysis->isOn) analyze(analysisMode);
    engineScene->resetGroups();
    setEngineRenderRegion(false, {0, 0}, {0, 0}, 0);
    liveController->setRenderState(stateExporting);
    const Bool isSent = SendAndStartRender(sequence->document, fullSend, settings, imageSize->getImageSize());
    if (!isSent || isCancelled() || renderErrorFlag) {
        ApiRenderEngine::setRenderTargetNode(nullptr);
        return false;
    }
    if (!ApiRenderEngine::setRenderTargetNode(engineContent->renderTarget)) logPrint("renderTarget FALSE");
    setRRegionFromRndSettings(&videoPost);
    if (updateEngine) {
        stepVpSamples(&videoPost, settings, true);
        if (!ApiUpdate("SendAndStartRender", true)) return false;
        waitForImage();
    }
    if (!renderFailureFlag) logRenderStatistics(sceneFigures | memoryFigures);
    logDevices();
    return true;
}

Bool FrameSend::sendChanges(Float64 frame, Bool updateEngine) {
    BaseDocument* document = sequence->document;
    liveController->setRenderState(stateExporting);
    cancelExport = false;
    ++engineScene->updateCount;
    engineContent->document = document;
    matMngr->busy = true;
    matMngr->setDocument(document);
    if (hasOwnDocument()) adoptMaterials();
    sampleMotion(frame);
    matMngr->busy = false;
    if (pvCollectUnused) collectUnusedMaterials(document, matMngr->unusedMaterials, true, false);
    if (videoPost.GetBool(videoPostParam::checkMaterials) || lacksMaterials()) checkAndUpdate(*matMngr);
    if (isCancelled()) return false;

    times->scene.restart();
    updateCamera(settings, true);
    checkOtherUpdates(document);
    logStatus("Check Object Updates....");
    if (engineScene->checkObjects(document, false, shutterSettings->ofObjects))
        engineScene->generateObjects(document, true, shutterSettings->ofObjects, false);
    settings.applyKernelParams();
    settings.applyRenderAovs();
    settings.applyRenderPasses(false);
    if (isCancelled()) return false;
    setRRegionFromRndSettings(&videoPost);
    times->scene.stop();

    times->update.restart();
    if (updateEngine) {
        if (!ApiUpdate("startVpRender", true)) return false;
        waitForImage();
        if (renderFailureFlag) logMsg(LOG_RENDER, "Failure...");
    }
    if (!renderFailureFlag) logRenderStatistics(sceneFigures | memoryFigures);
    times->update.stop();
    logDevices();
    liveController->setRenderState(stateRendering);
    return true;
}

void FrameSend::analyze(Int32 mode) const {
    constexpr Float64 kBudget = 60000; // milliseconds
    PvAnalysis& analysis = *pvAnalysis;
    if (mode == analyzeFrames && call) {
        preparePvAnalysis(analysis, sequence->document, *call);
        analyzePvFrames(analysis, *call, kBudget);
        if (analysis.percentDone >= 100) return;
        analysis.docCopy.reset();
        analysis.frameObjects.clear();
    }
    analysis.allMoving = true;
}

// Not all materials have a record: some frames do without them.
void rememberMaterials() {
    const std::vector<BaseMaterial*> materials = listMaterials(*sequence->document);
    sequence->materialPlaces.clear();
    for (const std::unique_ptr<MatRecord>& record : matMngr->records)
        sequence->materialPlaces.push_back(std::ranges::find(materials, record->material) - materials.begin());
}

// The records follow the frame's own document, whose materials stand in the same order.
void FrameSend::adoptMaterials() const {
    const std::vector<BaseMaterial*> materials = listMaterials(*sequence->document);
    for (std::size_t i = 0; i < std::min(matMngr->records.size(), sequence->materialPlaces.size()); ++i) {
        const std::ptrdiff_t place = sequence->materialPlaces[i];
        if (place >= std::ssize(materials)) continue;
        MatRecord& record = *matMngr->records[i];
        record.material = materials[std::size_t(place)];
        record.baseLink.SetLink(record.material);
    }
}

// A key, or a cut to another camera, may have switched the blur on since the frame before.
void FrameSend::sampleMotion(Float64 frame) const {
    BaseDocument* document = sequence->document;
    readMotionBlurSettings(getRenderCamera(document));
    if (!shutterSettings->ofCamera && !shutterSettings->ofObjects) return;
    times->motion.restart();
    // Objects take their samples along to places between the document's frames. The next frame then needs new ones.
    const Bool keepsSamples = motionProcessor->isPrepared() && (!call || call->frameRate == document->GetFps());
    if (keepsSamples)
        motionProcessor->calculate(shutterSettings->alignment, frame, sceneScale);
    else
        ::sampleMotion(document);
    times->motion.stop();
}

// Until the engine shows the frame.
void FrameSend::waitForImage() const {
    constexpr Float64 kStatusEvery = 1000; // milliseconds
    const UInt64 level = ApiRenderEngine::getCurrentChangeLevel();
    Float64 nextStatus = 0;
    waitUntil([&] {
        if (renderFailureFlag || ApiRenderEngine::getRenderImageChangeLevel() >= level) return true;
        if (const Float64 now = GeGetMilliSeconds(); now >= nextStatus) {
            nextStatus = now + kStatusEvery;
            setExportStatus(exportUpdating, 0, true);
            logMsg(LOG_RENDER, "LVL:" + numberText(ApiRenderEngine::getRenderImageChangeLevel()) + " " +
                                   numberText(level) + "  " + numberText(deviceManager->renderDeviceCount()));
        }
        return false;
    });
}

} // namespace

void logFrameTimes(Float64 renderTime, Float64 totalTime) {
    const auto seconds = [](Float64 milliseconds) { return String::FloatToString(milliseconds / 1000) + "sec. "; };
    logPrint("mblurTM=" + seconds(times->motion.elapsed) + " createTM=" + seconds(times->scene.elapsed) + " updateTM=" +
             seconds(times->update.elapsed) + "renderTM:" + seconds(renderTime) + "  totalTM:" + seconds(totalTime));
}

Bool initVpRender(BaseDocument* document, const BaseContainer* videoPost, Int32 newWidth, Int32 newHeight, Int32 mode,
                  BaseThread* thread) {
    if (logMask & LOG_RENDER) writeLog(LOG_RENDER, true, "initVpRender(....)\n");
    EngineClaim claim = EngineClaim::waitFor(EngineOwner::finalFrames,
                                             [&] { return moduleClosing || (thread && thread->TestBreak()); });
    if (!claim) return false;
    imageSize->setFinalSize(newWidth, newHeight);
    initLumoraLive();
    if (!engineStarted) return false; // and nobody will call for the end of this render
    *sequence = {.claim = std::move(claim),
                 .document = document,
                 .clayMode = ApiRenderEngine::clayMode(),
                 .wasPaused = engineIsPaused(engineLock)};
    liveController->viewportRendering = pvAnalysis->isOn = false;
    const Bool sendsChanges = videoPost->GetInt32(videoPostParam::sendMode) == videoPostParam::updateFrames;
    const Bool isPacked = videoPost->GetBool(videoPostParam::packageOn);
    if (isPacked && !sendsChanges) mode = moveEverything; // as whole scenes do
    if (isPacked || sendsChanges) {
        if (mode == analyzeNothing) pvAnalysis->allMoving = false;
        pvAnalysis->isOn = mode == moveEverything || mode == analyzeFrames;
    }
    SpecialEventAdd(privateMessage::refreshToolbars);
    SpecialEventAdd(privateMessage::newImage); // the viewer says who renders
    return true;
}

Bool startVpRender(BaseDocument* document, const BaseContainer* videoPost, VideoPostStruct* call, Settings& settings,
                   Int32 mode, Float64 frame, Float64 motionFactor, Bool skipEngineUpdate) {
    constexpr Int32 kMostItems = 15000; // above it, updates that come with new documents cost more than a send
    if (logMask & LOG_RENDER) writeLog(LOG_RENDER, true, "startVpRender(.....)\n");
    sequence->document = document;
    if (!document) return false;
    vpCallRecord = call;
    liveController->setRenderState(stateIdle);

    using namespace videoPostParam;
    const Bool isPacked = videoPost->GetBool(packageOn); // and follows the nodes of the first frame
    Bool fullSend = !isPacked && videoPost->GetInt32(sendMode) != updateFrames;
    sequence->usesAllDevices = videoPost->GetBool(allDevices);
    pvCollectUnused = videoPost->GetBool(leaveOutUnused);
    ::clayMode = videoPost->GetInt32(videoPostParam::clayMode);
    setNetOptions({.enabled = videoPost->GetBool(netRendering),
                   .bindAll = videoPost->GetBool(netBindAll),
                   .steal = videoPost->GetBool(netStealSlaves)});
    motionProcessor->samplesPerFrame = Float32(std::max(motionFactor, 1.0)); // fewer would miss the shutter
    pvAnalysis->allApart = masksObjects(settings);

    FrameSend send(*videoPost, call, settings);
    if (!isPacked && send.hasOwnDocument() && countRootGraphItems() > kMostItems && call->seqFlag == 0) fullSend = true;
    logPrint(" ");
    logPrint("FRAME:" + String::FloatToString(frame) + " fps:" + String::FloatToString(document->GetFps()));
    if (sequence->isFirstFrame)
        sequence->usesAllDevices ? deviceManager->enableAllRenderDevices()
                                 : deviceManager->restoreDeviceStates(liveController->getRenderState());

    if (sequence->isFirstFrame || fullSend ? !send.sendAll(mode, fullSend, !skipEngineUpdate)
                                           : !send.sendChanges(frame, !skipEngineUpdate))
        return false;
    sequence->isFirstFrame = false;
    rememberMaterials();
    return true;
}

Bool stepVpSamples(const BaseContainer* videoPost, Settings& settings, Bool reset) {
    const Int32 step = videoPost->GetInt32(videoPostParam::sampleStep);
    ApiNode* target = step > 0 ? settings.getRenderTarget() : nullptr;
    if (!target) return false;
    ApiNode* kernel = target->connectedNode(Pin::kernel);
    if (reset) {
        settings.progressiveSamples = 0;
        settings.sampleLimit = kernel ? kernel->getPinInt(Pin::maxSamples) : 0;
    }
    settings.progressiveSamples = std::min(settings.progressiveSamples + step, settings.sampleLimit);
    logPrint("maxSamples=" + numberText(settings.sampleLimit) + "  incSamples=" + numberText(step));
    if (!kernel) return false;
    kernel->setPinValue(Pin::maxSamples, settings.progressiveSamples);
    if (!reset) ApiUpdate("");
    return true;
}

void VpRenderFinished() {
    if (logMask & LOG_RENDER) writeLog(LOG_RENDER, true, "VpRenderFinished()\n");
    vpCallRecord = nullptr;
    logStatus("Render finished...");
    setExportStatus(exportUpdated, 0, false);
    pvAnalysis->allApart = false;
    StatusSetText("Render finished:" + getRenderStatusText(Lumora::renderPass::beauty, statusDetails).line);
    cancelExport = true;
    pvAnalysis->isOn = pvCollectUnused = false;

    // The rendered document goes with the render, and so does all that was made from it.
    Sequence done = std::exchange(*sequence, {});
    dropPackages();
    clearGraphCache();
    BaseDocument* active = GetActiveDocument();
    matMngr->clear();
    matMngr->setDocument(active);
    engineContent->document = active;
    motionProcessor->samplesPerFrame = 1;
    ResetAndInit(false, true);
    setFilmRegion(false, {0, 0}, {0, 0}, 0);
    Lumora::ApiNetRenderManager::enable(false);

    ::clayMode = done.clayMode;
    ApiRenderEngine::setClayMode(done.clayMode);
    if (done.wasPaused) enginePause(engineLock);
    if (done.usesAllDevices) deviceManager->restoreDeviceStates(liveController->getRenderState());
    apiUpdateRunning = false;
    liveController->setRenderState(stateClosed);
    done.claim.giveBack();
    SpecialEventAdd(privateMessage::refreshToolbars);
    SpecialEventAdd(privateMessage::newImage);
}
