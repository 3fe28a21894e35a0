// The course of a picture-viewer render, as the host calls for it: the sequence, its frames, and the end.
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/engine/apiUpdate.h"
#include "core/engine/engineOwner.h"
#include "core/engine/renderStats.h"
#include "core/files/texturePath.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/nodes/parameter.h"
#include "core/numberText.h"
#include "core/objects/camera.h"
#include "core/objects/tag.h"
#include "core/waiting.h"
#include "render/infoStamp.h"
#include "render/packageExport.h"
#include "render/pictureViewer.h"
#include "render/videoPost.h"
#include "res/description/VPrenderer.h"
#include "settings/settings.h"
#include "viewer/images/imageTransfer.h"
#include "viewer/images/renderBuffer.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

using Lumora::ApiRenderEngine, Lumora::Pin;

namespace {

constexpr Int32 kTurn = 10; // milliseconds between two looks at the engine

String progressText(const Lumora::RenderResultStatistics& result) {
    const auto pair = [](UInt32 count, UInt32 most) { return numberText(count) + "/" + numberText(most); };
    String text =
        "Render progress  cspp/maxspp:" +
        pair(result.otherBeautySamples ? result.otherBeautySamples : result.beautySamples, result.maxBeautySamples);
    if (result.infoSamples) text += "  ispp/imaxspp:" + pair(result.infoSamples, result.maxInfoSamples);
    if (result.denoisedSamples) text += "  dspp:" + numberText(result.denoisedSamples);
    return text;
}

Int32 breakOff(const VideoPostStruct& call, Int32 frame) {
    logPrint("Break rendering...");
    const char* reason = renderFailureFlag || renderErrorFlag ? "Render failure in frame:" : "User break in frame:";
    showStatus(call, reason + numberText(frame));
    return renderResult::userBreak;
}

// A camera with an imager of its own denoises by its own switch.
void denoiseCamera(const BaseDocument* document) {
    BaseTag* tag = findTag(getRenderCamera(document), pluginId::LumoraCameraTag);
    if (getPrmBool(tag, nodes::cameraTagParam::imagerOn, false)) setPrmInt(tag, nodes::cameraTagParam::denoise, 1);
}

// What is switched on and has no file to go to.
void warnOfMissingNames(const BaseContainer& options) {
    using namespace videoPostParam;
    const Bool onlyLayers = options.GetBool(passesToLayers) && options.GetFilename(passFile).IsEmpty();
    const struct {
        Bool isOn;
        Int32 file;
        const char* what;
    } files[] = {{options.GetBool(passesOn) && !onlyLayers, passFile, "render passes"},
                 {options.GetInt32(outputType) == outputAces, acesFile, "ACES image"},
                 {options.GetBool(saveDeepImage), deepFile, "deep image"},
                 {options.GetBool(packageOn), packageFile, "package of all frames"}};
    for (const auto& [isOn, file, what] : files)
        if (isOn && options.GetFilename(file).GetFileString().IsEmpty())
            warn(nullptr, "The " + String(what) + " will not be saved: the file has no name");
}

} // namespace

Bool isOver(const VideoPostStruct& call) {
    if (call.thread && call.thread->TestBreak() && !cancelExport.exchange(true)) logPrint("renderBreak!!!");
    return isCancelled() || renderErrorFlag || renderFailureFlag;
}

void showStatus(const VideoPostStruct& call, const String& text) {
    logStatus(text);
    if (call.volumeData) call.volumeData->StatusSetText(text);
}

Int32 LumoraVpRenderer::Execute(BaseVideoPost* videoPost, VideoPostStruct* call) {
    if (!videoPost || !call) return renderResult::outOfMemory;
    try {
        return runStage(videoPost, *call);
    } catch (const std::exception& reason) {
        reportFailure("The render ends, there may be too little memory for it: " + String(reason.what()));
        return renderResult::outOfMemory;
    }
}

Int32 LumoraVpRenderer::runStage(BaseVideoPost* videoPost, VideoPostStruct& call) {
    if (call.renderFlags & renderFlag::interactiveRegion) return renderResult::userBreak;
    if (!liveController) return renderResult::ok;
    const BaseContainer& options = *videoPost->GetDataInstance();
    if (call.volumeData) call.volumeData->SkipRenderProcess();
    frameNumber = call.denominator != 0 ? Int32(std::floor(call.frameRate * call.numerator / call.denominator)) : 0;
    switch (call.type) {
    case videoPostCall::frameSequence:
        if (call.open) return beginSequence(options, call);
        endSequence(options, call);
        return renderResult::ok;
    case videoPostCall::frame:
        if (call.open) cancelExport = newImageFlag = frameRendered = timeIsOver = false;
        return renderResult::ok;
    case videoPostCall::inner:
        return call.open ? renderFrame(options, call) : finishFrame(options, call);
    default:
        return renderResult::ok;
    }
}

// ---- The sequence

Int32 LumoraVpRenderer::beginSequence(const BaseContainer& options, VideoPostStruct& call) {
    if (colorSpace == Lumora::namedColorSpace::ocio && !outputSpace) {
        reportFailure("Select some OCIO color space!!!");
        MessageDialog("Render stopped because you need to select some OCIO color space to continue with the current "
                      "OCIO option!!!");
        return renderResult::assetMissing;
    }
    if (renderFailureFlag) {
        logPrint("reset failure...");
        ApiRenderEngine::resetRenderFailure();
        renderFailureFlag = false;
    }
    if (isEngineLent()) {
        MessageDialog("Cannot start render !!!");
        return renderResult::userBreak;
    }
    warnOfMissingNames(options);
    incompleteFrames = 0;
    rgbaBuffer = call.render ? call.render->GetBuffer(renderBuffer::rgba, 0) : nullptr;
    if (!rgbaBuffer) return renderResult::outOfMemory;
    settings = std::make_unique<Settings>();
    settings->resetDefaults();
    readSettings(options, call);
    const Bool started = initVpRender(call.document, &options, rgbaBuffer->GetInfo(bufferInfo::width),
                                      rgbaBuffer->GetInfo(bufferInfo::height),
                                      options.GetInt32(videoPostParam::analysisMode), call.thread);
    if (!started) {
        settings = nullptr;
        return renderResult::userBreak;
    }
    beginPackage(options, call);
    return renderResult::ok;
}

void LumoraVpRenderer::beginPackage(const BaseContainer& options, const VideoPostStruct& call) {
    exportOnly = false;
    const Filename file = options.GetFilename(videoPostParam::packageFile);
    if (!options.GetBool(videoPostParam::packageOn) || file.GetFileString().IsEmpty()) return;
    exportOnly = options.GetBool(videoPostParam::packageOnly);
    const RenderData* renderData = call.document->GetActiveRenderData();
    if (exportOnly && getPrmBool(renderData, renderDataParam::saveImage, false)) {
        exportOnly = false; // the frames are rendered, so that no empty pictures replace saved ones
        MessageDialog("Saving the render output is enabled! It's not allowed for Ivex exporting. Please disable the "
                      "and try again.");
        return;
    }
    package = std::make_unique<PackageExport>(resolvePathTokens(call.document, file.GetString()));
}

// Kernel and denoiser may be the video post's own. They go into the document, which is the render's copy.
void LumoraVpRenderer::readSettings(const BaseContainer& options, VideoPostStruct& call) {
    settings->setDoc(call.document, engineStarted);
    settings->readPrmsFrScn(true);
    if (options.GetBool(videoPostParam::useOwnKernel)) {
        settings->readPrmsBC(options, kernelPart);
        settings->writeToDoc(kernelPart);
    }
    if (!needsDenoiser(options)) return;
    settings->setByName("Ci", "enDenoise", false, 1);
    settings->setByName("Ci", "DenoiseVolume", false, 1);
    denoiseCamera(call.document);
}

void LumoraVpRenderer::endSequence(const BaseContainer& options, const VideoPostStruct& call) {
    if (!settings) return; // it never began, and another render may go on
    if (logMask & LOG_RENDER)
        logPrint("**** RENDER FINISHED ****  stat=" + numberText(Int32(liveController->renderState)));
    outputSpace.reset();
    if (package) {
        const Bool written = !isOver(call) && package->finish(call.frameRate);
        const String file = package->getFile().GetString();
        package.reset();
        if (written && options.GetBool(videoPostParam::openInStandalone)) editInStandalone(file);
    }
    VpRenderFinished();
    settings = nullptr;
    if (incompleteFrames > 0)
        showStatus(call, "Files of " + numberText(incompleteFrames) + " frames couldn't be saved, see the log");
}

// ---- One frame

Int32 LumoraVpRenderer::renderFrame(const BaseContainer& options, VideoPostStruct& call) {
    if (renderFailureFlag) return breakOff(call, frameNumber);
    const Float64 begun = GeGetMilliSeconds();
    showStatus(call, "Starting render frame:" + numberText(frameNumber));
    readSettings(options, call);
    pvMotionBlurMode = options.GetInt32(videoPostParam::motionBlurMode);
    applyDisplayPass();
    const Float time = call.denominator != 0 ? call.frameRate * call.numerator / call.denominator : 0;
    if (!startVpRender(call.document, &options, &call, *settings, options.GetInt32(videoPostParam::analysisMode), time,
                       options.GetFloat(videoPostParam::motionSamples), exportOnly))
        return breakOff(call, frameNumber);
    if (package && !package->addFrame(call.frameRate)) {
        package.reset();
        if (exportOnly) return renderResult::outOfMemory;
        // The pictures come all the same.
    }
    if (exportOnly) {
        drawExportNotice(*rgbaBuffer, frameNumber);
        return renderResult::ok;
    }
    const Float64 sent = GeGetMilliSeconds();
    timeIsOver = !renderSamples(options, call);
    if (isOver(call)) {
        copyImage(options, Lumora::renderPass::beauty, options.GetBool(videoPostParam::stamp)); // as far as it came
        return breakOff(call, frameNumber);
    }
    if (timeIsOver) endSamples();
    if (logMask == 0) logFrameTimes(GeGetMilliSeconds() - sent, GeGetMilliSeconds() - begun);
    liveController->setRenderState(stateFinished);
    frameRendered = true;
    return renderResult::ok;
}

Bool LumoraVpRenderer::renderSamples(const BaseContainer& options, VideoPostStruct& call) {
    const Float64 limit = options.GetFloat(videoPostParam::timeLimit) * 1000, start = GeGetMilliSeconds();
    while (!isOver(call)) {
        if (limit > 0 && GeGetMilliSeconds() - start >= limit) return false;
        // A result without passes belongs to a failure that is about to be reported.
        Float64 beauty = -1, info = -1, extra = -1;
        const Bool isCurrent = ApiRenderEngine::getRenderImageChangeLevel() >= ApiRenderEngine::getCurrentChangeLevel();
        if (getRenderProgress(beauty, info, extra) && isCurrent && std::max(beauty, info) >= 0) {
            // The engine may end with fewer than it is allowed, where little noise is left.
            const Bool mayHaveAll = settings->progressiveSamples >= settings->sampleLimit;
            if (mayHaveAll || !stepVpSamples(&options, *settings, false)) return true;
        }
        if (newImageFlag.exchange(false)) {
            showStatus(call, progressText(ApiRenderEngine::getRenderResultStatistics()));
            copyImage(options, Lumora::renderPass::beauty, true);
        }
        if (call.volumeData) call.volumeData->StatusSetBar(std::max({beauty, info, 0.0}));
        GeSleep(kTurn);
    }
    return true;
}

// The samples that there are become all that there will be.
void LumoraVpRenderer::endSamples() const {
    Lumora::ApiNode* target = settings->getRenderTarget();
    Lumora::ApiNode* kernel = target ? target->connectedNode(Pin::kernel) : nullptr;
    if (!kernel) return;
    const Int32 samples = Int32(ApiRenderEngine::getRenderResultStatistics().beautySamples);
    kernel->setPinValue(Pin::maxSamples, std::max(samples, 1));
    ApiUpdate("set max samples");
}

Int32 LumoraVpRenderer::finishFrame(const BaseContainer& options, VideoPostStruct& call) {
    if (!frameRendered) return renderResult::ok;
    copyImage(options, Lumora::renderPass::beauty, options.GetBool(videoPostParam::stamp));
    waitForDenoiser(call);
    if (options.GetBool(videoPostParam::denoise))
        copyImage(options, Lumora::renderPass::denoisedBeauty, options.GetBool(videoPostParam::stamp));
    Bool complete = saveWholeImages(options, call);
    if (!isOver(call)) complete &= processPasses(options, call);
    incompleteFrames += !complete; // the picture itself is there, and so are the other frames
    if (isOver(call)) return breakOff(call, frameNumber);
    logStatus("Frame finished");
    return renderResult::ok;
}

// For a layer, or only for a file.
Bool LumoraVpRenderer::needsDenoiser(const BaseContainer& options) const {
    const auto isWanted = [](const RenderPassEntry& pass) { return pass.enabled && pass.category == aovDenoised; };
    return std::ranges::any_of(passBuffers, [&](const PassBuffer& buffer) { return isDenoised(buffer.passId); }) ||
           (options.GetBool(videoPostParam::passesOn) &&
            (options.GetBool(videoPostParam::denoisedBeautyPass) || std::ranges::any_of(settings->passes, isWanted)));
}

Bool LumoraVpRenderer::isDenoised(Int32 passId) const {
    const RenderPassEntry* entry = settings->findPass(passId);
    return passId == Lumora::renderPass::denoisedBeauty || (entry && entry->category == aovDenoised);
}

// It begins once all samples are there, also after a time limit.
void LumoraVpRenderer::waitForDenoiser(const VideoPostStruct& call) const {
    Float32 shown = 1;
    const auto isDone = [&] {
        Float32 progress = 1;
        for (const Lumora::RenderPassStatistics& pass : ApiRenderEngine::getRenderResultStatistics().passes)
            if (isDenoised(pass.passId)) progress = std::min(progress, pass.progress);
        if (std::exchange(shown, progress) != progress)
            showStatus(call, "Denoising:" + String::FloatToString(progress));
        return progress >= 1;
    };
    waitUntil(isDone, kAsLongAsItTakes, [&] { return isOver(call); });
}

// An ACES image of the beauty, and the engine's deep image.
Bool LumoraVpRenderer::saveWholeImages(const BaseContainer& options, VideoPostStruct& call) const {
    constexpr Float32 kCompressionLevel = 45;
    const auto getFile = [&](Int32 id) {
        return getFrameFile(call.document, options.GetFilename(id), frameNumber, ".exr");
    };
    Bool complete = true;
    const auto report = [&](Bool saved, const char* kind, const String& file) {
        complete &= saved;
        saved ? logPrint("Saved " + String(kind) + " image:" + file)
              : reportFailure("Failed to save " + String(kind) + " image:" + file);
    };
    if (options.GetInt32(videoPostParam::outputType) == videoPostParam::outputAces)
        if (const String file = getFile(videoPostParam::acesFile); !file.IsEmpty())
            report(ApiRenderEngine::saveImage(Lumora::renderPass::beauty, file.ToUtf8().c_str(),
                                              Lumora::saveFormat::exr32, Lumora::namedColorSpace::aces20651,
                                              options.GetInt32(videoPostParam::premultipliedAlpha),
                                              Lumora::exrCompression::zips, kCompressionLevel),
                   "ACES", file);

    const String file = options.GetBool(videoPostParam::saveDeepImage) ? getFile(videoPostParam::deepFile) : String();
    if (file.IsEmpty()) return complete;
    if (!makesDeepImages(settings->getRenderTarget())) {
        reportFailure("\"Save deep image\" needs \"Deep image\" in the kernel's settings: " + file + " is not saved");
        return false;
    }
    waitForDeepImage([&] { return isOver(call); });
    if (!isOver(call)) report(ApiRenderEngine::saveDeepImage(file.ToUtf8().c_str(), getColorSpace()), "deep", file);
    return complete;
}
