#include "tools/exportJob.h"

#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineContent.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/document.h"
#include "core/objects/objectWalk.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "materials/matManager.h"
#include "res/description/VPrenderer.h"
#include "scene/engineScene.h"
#include "scene/lights/lightCollector.h"
#include "scene/liveUpdates.h"
#include "scene/motion/shutterSettings.h"
#include "scene/sceneSend.h"
#include "settings/colorManagement.h"
#include "settings/settings.h"
#include "viewer/imageSize.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/images/renderBuffer.h"
#include "viewer/renderDialog.h"
#include "viewer/viewerSend.h"

#include <cmath>
#include <cstdio>

using Lumora::ApiRenderCloudManager, Lumora::ApiRenderEngine, Lumora::ApiSceneExporter;

namespace {

// The engine tells of an upload on threads of its own, also when the window has gone meanwhile.
struct Upload {
    std::atomic<Bool> running = false;
    std::mutex lock; // guards the others
    std::string asset, error;
    Float32 progress = 0;
};
Upload upload;

Bool uploadProgressCallback(const char* asset, float progress, void*) {
    logStatus("Uploading the asset: %" + String::FloatToString(progress) + " " + String(asset ? asset : ""));
    const std::lock_guard guard(upload.lock);
    upload.asset = asset ? asset : "";
    upload.progress = progress;
    return true;
}

void uploadDoneCallback(Bool ok, const char* text, const char* sceneGuid, const char* parentGuid, const char* rootGuid,
                        const char* scene, void*) {
    const auto shown = [](const char* value) { return String(value ? value : ""); };
    if (ok)
        logStatus("Uploading Completed. Scene:" + shown(scene) + "  sceneGUID:" + shown(sceneGuid) +
                  "  parentGuid:" + shown(parentGuid) + "  rootGuid:" + shown(rootGuid));
    {
        const std::lock_guard guard(upload.lock);
        upload.error = ok ? "" : std::string("Uploading failed: ") + (text ? text : "");
    }
    upload.running = false;
}

// Into the record too, so that the document keeps it.
Bool chooseFile(FILESELECTTYPE type, const char* title, const char* suffix, const String& proposed, String& file,
                String& stored) {
    const Filename former = withoutFormat(Filename(proposed));
    Filename path;
    if (!FileSelect(type, FILESELECT::SAVE, title, path, suffix, former.GetDirectory(), former.GetFileString()))
        return false;
    file = stored = path.GetString();
    liveSettings->writeToDoc(noPart);
    return true;
}

} // namespace

// ---- Start

Bool ExportJob::chooseIvexFile() {
    const BaseDocument* active = GetActiveDocument();
    const String name = active ? active->GetDocumentName().GetFileStringNoSuffix() : String();
    return chooseFile(FILESELECTTYPE::ANYTHING, "Select any Ivex filename to save", "ivex", name, options.packageFile,
                      liveSettings->exportPackageFile);
}

Bool ExportJob::chooseImageFile() {
    return chooseFile(FILESELECTTYPE::IMAGES, "Select image filename to save", options.isExr() ? "exr" : "png",
                      options.imageFile, options.imageFile, liveSettings->exportImageFile);
}

void ExportJob::takeRange(Int32 from, Int32 to) {
    frameRate = document->GetFps();
    firstFrame = document->GetMinTime().GetFrame(frameRate);
    lastFrame = document->GetMaxTime().GetFrame(frameRate);
    timeSteps = 1;
    RenderData* renderData = document->GetActiveRenderData();
    if (liveSettings->exportUseRenderSettings && renderData) {
        const BaseContainer& data = *renderData->GetDataInstance();
        if (const BaseVideoPost* videoPost = findRenderVideoPost(document); videoPost && options.makesPackage)
            timeSteps = std::max(1, Int32(getPrmFloat(videoPost, videoPostParam::motionSamples, 1)));
        const BaseTime start = data.GetTime(renderDataParam::from), end = data.GetTime(renderDataParam::to);
        if (!(start == end)) {
            frameRate = data.GetInt32(renderDataParam::frameRate, frameRate);
            if (data.GetInt32(renderDataParam::frameMode) != frameMode::all) {
                firstFrame = start.GetFrame(frameRate);
                lastFrame = end.GetFrame(frameRate);
            }
        }
    }
    if (from != -1) firstFrame = from;
    if (to != -1) lastFrame = to;
    currentFrame = firstFrame;
    stepsDone = 0;
}

Bool ExportJob::start(Int32 from, Int32 to) {
    if (isRunning()) return false;
    if (const char* owner = describeEngineOwner()) return showProgress(owner), false;
    if (!engineStarted) initLumoraLive();
    if (!engineStarted) return false; // and the user knows why
    if (options.makesPackage && options.packageFile.IsEmpty() && !chooseIvexFile()) return false;
    if (options.asksForImages) {
        options.showsResult = true;
        if (!renderDlg || !renderDlg->IsOpen()) openRenderDialog(); // the pictures are made there
    }
    document = GetActiveDocument();
    startTime = GeGetMilliSeconds();
    fault = {};
    brokeOff = false;
    if (!document) return false;
    formerTime = document->GetTime();
    takeRange(from, to);
    showProgress("Preparing for export... 0/" + numberText(countSteps()));
    engine = EngineClaim(EngineOwner::exportJob);
    if (!engine) return false;
    liveController->showSending(true);
    engineScene->exportMode = options.makesPackage;
    if (!sendScene()) {
        endExportMode();
        liveController->setRenderState(stateIdle);
        giveBack();
        return false;
    }
    phase = Phase::frame;
    return true;
}

Bool ExportJob::sendScene() {
    imageSize->setResFromRndSettings(document);
    disablePerfectSpheres(document);
    setTime(BaseTime(currentFrame, frameRate));
    deviceManager->restoreDeviceStates(liveController->getRenderState());
    liveSettings->showPictureAgain();
    const Bool isSent = sendToViewer(document);
    // Which has read the document's settings: the file is that of this export.
    if (options.makesPackage)
        liveSettings->exportPackageFile = options.packageFile;
    else
        liveSettings->exportImageFile = options.imageFile;
    liveSettings->writeToDoc(noPart);
    if (!isSent || isCancelled()) return false;
    if (Lumora::ApiNode* shutter = engineContent->renderTarget->connectedNode(Lumora::Pin::animationSettings);
        shutter && !shutterSettings->ofCamera) // else the engine blurs the way from one frame to the next
        shutter->setPinValue(Lumora::Pin::shutterTime, 0.0F, true);
    Lumora::ApiRootNodeGraph* root = Lumora::ApiProjectManager::rootNodeGraph();
    root->setName(document->GetDocumentName().GetFileStringNoSuffix().ToUtf8());
    root->unfold(true);
    if (const RenderData* data = document->GetActiveRenderData(); data && liveSettings->exportUseRenderSettings)
        if (const Filename file = data->GetDataInstance()->GetFilename(renderDataParam::outputPath); !file.IsEmpty())
            engineContent->renderTarget->setName(file.GetFileStringNoSuffix().ToUtf8());
    if (!options.makesPackage) return true;

    packagePath = withoutFormat(options.packageFile).GetString() + ".ivex";
    if (view) packagePath = resolvePathTokens(document, packagePath); // a command line starts from its own folder
    GeFCreateDirRec(Filename(packagePath).GetDirectory());
    Lumora::ApiNode* const target = engineContent->renderTarget;
    exporter.reset(ApiSceneExporter::create(packagePath.ToUtf8().c_str(), &target, 1,
                                            Float32(1.0 / timeSteps / frameRate), nullptr, 0, 1));
    if (exporter) return true;
    const String failure = "Can't write " + packagePath + " file...";
    showProgress(failure);
    reportFailure(failure);
    MessageDialog(failure);
    return false;
}

// The host's document goes there, with all that moves.
void ExportJob::setTime(const BaseTime& time) {
    StopAllThreads();
    document->SetTime(time);
    document->ExecutePasses(nullptr, true, true, true, buildFlag::livePasses);
    EventAdd();
    DrawViews(drawFlag::redrawExportStep);
}

// ---- Steps

Bool ExportJob::step() {
    if (isRunning() && phase != Phase::upload && (!document || !isDocumentOpen(document) || isCancelled())) finish();
    switch (phase) {
    case Phase::idle:
        break;
    case Phase::frame:
        try {
            exportFrame();
        } catch (const std::exception& reason) {
            fault = "The export ends, there may be too little memory for it: " + String(reason.what());
            reportFailure(fault);
            brokeOff = true;
            finish();
        }
        break;
    case Phase::picture:
        waitForPicture();
        break;
    case Phase::samples:
        waitForSamples();
        break;
    case Phase::upload:
        followUpload();
        break;
    }
    return isRunning();
}

void ExportJob::exportFrame() {
    const String frame = numberText(Int64(std::floor(currentFrame))) + "/" + numberText(lastFrame);
    const String line = "Exporting frame:" + String::FloatToString(currentFrame) + "/" + numberText(lastFrame);
    noGui ? GePrint(line) : logPrint(line);
    if (view)
        view->showState((options.asksForImages ? "Processing frame:" : "Exporting frame:") + frame +
                        ", press to cancel.");
    liveController->setRenderState(stateExporting);
    if (stepsDone > 0) { // the first one has just been sent
        showProgress("Evaluating...");
        setTime(BaseTime(currentFrame, frameRate));
        checkAndUpdate(*matMngr);
        sampleMotion(document);
        updateCamera(*liveSettings, true);
        checkOtherUpdates(document);
        const Bool motion = shutterSettings->ofObjects, otherMoments = engineScene->needsOtherMoments(document, motion);
        if (engineScene->checkObjects(document, false, motion) || otherMoments)
            engineScene->generateObjects(document, true, motion, true);
        if (isCancelled()) return finish();
    }
    if (exporter) {
        showProgress("Writing Ivex frame...");
        exporter->exportSample(0, 0);
    }
    if (!isPictureWanted()) return nextStep();
    ApiUpdate({});
    awaitedLevel = ApiRenderEngine::getCurrentChangeLevel();
    phase = Phase::picture;
}

// At the last time step of a frame.
Bool ExportJob::isPictureWanted() const {
    const Bool isShown = options.showsResult && renderDlg && renderDlg->IsOpen();
    return (options.asksForImages || isShown) && stepsDone % timeSteps == timeSteps - 1;
}

void ExportJob::nextStep() {
    const Float next = firstFrame + Float(++stepsDone) / timeSteps;
    if (next >= lastFrame + 1) return finish();
    currentFrame = next;
    phase = Phase::frame;
}

// ---- Pictures

void ExportJob::waitForPicture() {
    if (renderFailureFlag || renderErrorFlag) return saveImage();
    if (ApiRenderEngine::getRenderImageChangeLevel() < awaitedLevel) return;
    liveController->setRenderState(stateRendering);
    if (renderDlg) renderDlg->redrawView(true);
    if (options.imageFile.IsEmpty()) return nextStep();
    phase = Phase::samples;
}

void ExportJob::waitForSamples() {
    if (renderFailureFlag || renderErrorFlag) return saveImage();
    if (newImageFlag.exchange(false) && renderDlg) renderDlg->redrawView(true);
    const Lumora::RenderResultStatistics statistics = ApiRenderEngine::getRenderResultStatistics();
    const Lumora::RenderPassStatistics beauty = statistics.pass(Lumora::renderPass::beauty);
    const Bool isDone = std::ranges::all_of(statistics.passes, [](const auto& pass) { return pass.progress >= 1; });
    if (isDone || beauty.samplesPerPixel >= beauty.maxSamplesPerPixel) return saveImage();
    showProgress("Render samples:" + numberText(beauty.samplesPerPixel) + "/" + numberText(beauty.maxSamplesPerPixel));
}

void ExportJob::saveImage() {
    const Filename pattern(options.imageFile);
    Filename folder = pattern.GetDirectory();
    if (folder.IsEmpty()) folder = document->GetDocumentPath();
    if (folder.IsEmpty()) folder = GeGetC4DPath(hostFolder::startupWriteFolder);
    const String path = getFrameFile(document, folder + Filename(pattern.GetFileString()),
                                     Int32(std::floor(currentFrame)), options.isExr() ? ".exr" : ".png");
    showProgress("Saving image to:" + path);
    if (!renderFailureFlag && !renderErrorFlag && writeImage(path))
        logPrint("image saved to:" + path + ", frame:" + String::FloatToString(currentFrame) +
                 "  format:" + numberText(options.fileType) + "  cs:" + numberText(options.colorSpace) +
                 (options.halfFloats ? " Half" : "") + (options.savesPasses ? " savepasses" : ""));
    else
        reportFailure(fault = path + " could'nt saved!!!!");
    nextStep();
}

Bool ExportJob::writeImage(const String& path) const {
    constexpr Float32 kCompressionLevel = 45;
    Lumora::ApiOutputColorSpaceInfo* info =
        options.colorSpace == Lumora::namedColorSpace::ocio
            ? liveColors->createOcioColorSpace(options.ocioSpace, options.forceToneMapping, options.ocioLook)
            : Lumora::ApiOutputColorSpaceInfo::createKnownColorSpace(options.colorSpace, options.forceToneMapping);
    if (!info) return false;
    Bool saved = false;
    if (options.savesPasses && options.isExr())
        saved = saveRenderPasses(
            engineContent->renderTarget, path,
            {.halfFloats = options.halfFloats, .compression = options.compression, .colorSpace = info});
    else
        saved = ApiRenderEngine::saveImage(shownPass->id, path.ToUtf8().c_str(), options.fileType, info,
                                           options.alphaType, options.compression, kCompressionLevel);
    info->destroy();
    return saved;
}

// ---- End

String ExportJob::tellEnd() const {
    if (!fault.IsEmpty()) return fault;
    return stepsDone >= countSteps() ? "Export completed." : "Export stopped.";
}

void ExportJob::endExportMode() {
    engineScene->exportMode = false;
    exporter.reset();
}

void ExportJob::finish() {
    if (!isRunning()) return;
    const Bool wasUploading = std::exchange(phase, Phase::idle) == Phase::upload;
    if (exporter) {
        finishPackage();
        if (isRunning()) return; // it is sent to the cloud, for which the engine needs the scene
    } else if (!wasUploading) {
        endExportMode();
        showProgress(tellEnd());
        if (view) view->showState("Export finished, press to start again.");
    }
    if (!options.makesPackage && renderDlg) {
        liveController->setRenderState(stateRendering); // with the last frame
        setViewerTimers(pluginPrefs->liveRefreshMs);    // nothing may have been sent before
    } else {
        resetEngine();
    }
    giveBack();
}

void ExportJob::giveBack() {
    if (document && isDocumentOpen(document)) setTime(formerTime);
    engine.giveBack();
    imageSize->followSize(); // the pictures had one of their own
    liveController->showSending(false);
    SpecialEventAdd(privateMessage::refreshToolbars);
    SpecialEventAdd(privateMessage::newImage, 1);
}

void ExportJob::finishPackage() {
    showProgress("Finishing export...");
    const Bool written = exporter->finish(Float32(frameRate), true, false) && !brokeOff;
    endExportMode();
    if (view) view->showState("Start export");
    showProgress(written ? tellEnd() : "Export error!");
    if (!written) reportFailure("The package " + packagePath + " could not be written.");
    if (written && view && liveSettings->exportOpenStandalone) editInStandalone(packagePath);
    if (written && options.sendsToCloud) startUpload();
}

// The package's scene does not follow edits.
void ExportJob::resetEngine() {
    lightCollector->clear();
    StatusClear();
    showWholeScene();
    ResetAndInit(false, false);
    liveController->setRenderState(stateIdle);
    setExportStatus(exportUpdated, 0, false);
}

void ExportJob::startUpload() {
    showProgress("sendToCloud...");
    if (upload.running.exchange(true)) return showProgress("Another upload is still under way.");
    phase = Phase::upload;
    ApiRenderCloudManager::uploadCurrentProject(nullptr, uploadProgressCallback, uploadDoneCallback, nullptr);
}

void ExportJob::followUpload() {
    if (upload.running) {
        const std::lock_guard guard(upload.lock);
        return showProgress("Uploading %" + String::FloatToString(upload.progress) + " of asset:" + upload.asset);
    }
    finish();
    const std::lock_guard guard(upload.lock);
    showProgress(upload.error.empty() ? String("Uploading completed.") : String(upload.error));
}

void ExportJob::showProgress(const String& message) {
    const Int64 steps = countSteps();
    if (view) {
        const String time = String::FloatToString((GeGetMilliSeconds() - startTime) / 1000);
        view->showProgress("Export frame:" + String::FloatToString(currentFrame) + " of " + numberText(lastFrame) +
                               "  timeSteps=" + numberText(timeSteps) + "  time=" + time + " sec.",
                           message);
        StatusSetBar(steps > 0 ? Int32(stepsDone * 100 / steps) : 0);
    }
    writeLog(LOG_RENDER, true, message + "\n");
}
