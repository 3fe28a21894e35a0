// The render video post: has the engine make the frames that the host renders into the picture viewer.
#include "core/engine/renderStats.h"
#include "core/log.h"
#include "core/lumoraLive.h"
#include "core/registrations.h"
#include "res/description/VPrenderer.h"
#include "settings/settings.h"

#include <algorithm>
#include <memory>

using Lumora::ApiRenderEngine;

namespace {

constexpr Int32 kTurn = 100; // milliseconds between two looks at the engine

struct Start {
    Int32 id;
    Float value;
    Bool isInt = true;
};
// clang-format off
constexpr Start kStartValues[] = {
    {videoPostParam::sendMode, videoPostParam::updateFrames}, {videoPostParam::clayMode, 0}, {videoPostParam::outputType, 2},
    {videoPostParam::bufferType, Lumora::bufferType::floats}, {videoPostParam::colorChoice, 0}, {videoPostParam::sampleStep, 0},
    {videoPostParam::timeLimit, 0, false}, {videoPostParam::motionBlurMode, 2}, {videoPostParam::motionSamples, 1, false},
    {videoPostParam::analysisMode, 1}, {videoPostParam::premultipliedAlpha, Lumora::premultipliedAlpha::linearized},
};
// clang-format on

class LumoraVpRenderer : public VideoPostData {
public:
    Bool Init(BaseList2D* node) override;
    Int32 GetRenderInfo(BaseVideoPost*) override {
        return videoPostRenderInfo::motionMatrices | videoPostRenderInfo::motionGeometry;
    }
    Int32 Execute(BaseVideoPost* videoPost, VideoPostStruct* call) override;

private:
    // The stages of a render, in the host's order.
    Int32 beginSequence(const BaseContainer& options, VideoPostStruct& call);
    Int32 renderFrame(const BaseContainer& options, VideoPostStruct& call);
    void endSequence();

    void renderSamples(const BaseContainer& options, VideoPostStruct& call);
    void copyImage(const BaseContainer& options) const;

    std::unique_ptr<Settings> settings; // while a sequence renders
    VPBuffer* rgbaBuffer = nullptr;
};

Bool isOver(const VideoPostStruct& call) {
    if (call.thread && call.thread->TestBreak()) cancelExport = true;
    return cancelExport || sendAborted || renderErrorFlag || renderFailureFlag;
}

void showStatus(const VideoPostStruct& call, const String& text) {
    logStatus(text);
    if (call.volumeData) call.volumeData->StatusSetText(text);
}

Int32 getColorSpace(const BaseContainer& options) {
    using namespace Lumora::namedColorSpace;
    switch (options.GetInt32(videoPostParam::colorChoice)) {
    case 0:
        return options.GetBool(videoPostParam::linearOutput) ? linearSRgb : sRgb;
    case 1:
        return linearSRgb;
    case 2:
        return aces20651;
    case 3:
        return acesCg;
    default:
        return sRgb;
    }
}

Bool LumoraVpRenderer::Init(BaseList2D* node) {
    BaseContainer& options = *node->GetDataInstance();
    if (liveSettings) liveSettings->writeDefaults(options);
    options.SetBool(videoPostParam::checkMaterials, true);
    options.SetBool(videoPostParam::tonemapFlag, true);
    for (const Start& start : kStartValues)
        start.isInt ? options.SetInt32(start.id, Int32(start.value)) : options.SetFloat(start.id, start.value);
    return true;
}

Int32 LumoraVpRenderer::Execute(BaseVideoPost* videoPost, VideoPostStruct* call) {
    if (!videoPost || !call) return renderResult::outOfMemory;
    if (call->renderFlags & renderFlag::interactiveRegion) return renderResult::userBreak;
    if (!liveController) return renderResult::ok;
    const BaseContainer& options = *videoPost->GetDataInstance();
    if (call->volumeData) call->volumeData->SkipRenderProcess();
    switch (call->type) {
    case videoPostCall::frameSequence:
        if (call->open) return beginSequence(options, *call);
        endSequence();
        return renderResult::ok;
    case videoPostCall::frame:
        if (call->open) cancelExport = newImageFlag = false;
        return renderResult::ok;
    case videoPostCall::inner:
        return call->open ? renderFrame(options, *call) : Int32(renderResult::ok);
    default:
        return renderResult::ok;
    }
}

Int32 LumoraVpRenderer::beginSequence(const BaseContainer& options, VideoPostStruct& call) {
    if (renderFailureFlag) {
        logPrint("reset failure...");
        ApiRenderEngine::resetRenderFailure();
        renderFailureFlag = false;
    }
    if (liveController->pvRendering) {
        MessageDialog("Cannot start render !!!");
        return renderResult::userBreak;
    }
    rgbaBuffer = call.render ? call.render->GetBuffer(renderBuffer::rgba, 0) : nullptr;
    if (!rgbaBuffer) return renderResult::outOfMemory;
    settings = std::make_unique<Settings>();
    settings->resetDefaults();
    settings->setDoc(call.document, liveController->engineStarted);
    settings->readPrmsFrScn(true);
    const Bool started = liveController->initVpRender(call.document, &options, rgbaBuffer->GetInfo(bufferInfo::width),
                                                      rgbaBuffer->GetInfo(bufferInfo::height),
                                                      options.GetInt32(videoPostParam::analysisMode));
    return started ? renderResult::ok : renderResult::userBreak;
}

Int32 LumoraVpRenderer::renderFrame(const BaseContainer& options, VideoPostStruct& call) {
    lumoraLive& live = *liveController;
    if (renderFailureFlag) {
        logPrint("Break rendering...");
        return renderResult::userBreak;
    }
    const Float frame = call.denominator != 0 ? call.frameRate * call.numerator / call.denominator : 0;
    showStatus(call, "Starting render frame:" + String::FloatToString(frame));
    settings->setDoc(call.document, true);
    settings->readPrmsFrScn(true);
    live.pvMotionBlurMode = options.GetInt32(videoPostParam::motionBlurMode);
    live.setDisplayPass(Lumora::renderPass::beauty, Lumora::Pin::none);
    if (!live.startVpRender(call.document, &options, &call, *settings, options.GetInt32(videoPostParam::analysisMode),
                            frame, options.GetFloat(videoPostParam::motionSamples), false))
        return renderResult::userBreak;
    renderSamples(options, call);
    if (renderFailureFlag || renderErrorFlag) {
        logPrint("Break rendering...");
        return renderResult::userBreak;
    }
    copyImage(options);
    live.setRenderState(stateFinished);
    logStatus("Frame finished");
    return renderResult::ok;
}

// Until the engine has all samples, or the time is over.
void LumoraVpRenderer::renderSamples(const BaseContainer& options, VideoPostStruct& call) {
    const Float64 limit = options.GetFloat(videoPostParam::timeLimit) * 1000, start = GeGetMilliSeconds();
    while (!isOver(call) && (limit <= 0 || GeGetMilliSeconds() - start < limit)) {
        // A result without passes belongs to a failure that is about to be reported.
        Float64 beauty = -1, info = -1, extra = -1;
        if (getRenderProgress(beauty, info, extra) && std::max(beauty, info) >= 0) {
            const Int32 samples = Int32(ApiRenderEngine::getRenderResultStatistics().beautySamples);
            if (samples >= settings->sampleLimit || !liveController->stepVpSamples(&options, *settings, false)) return;
        }
        if (newImageFlag.exchange(false)) {
            const Lumora::RenderResultStatistics statistics = ApiRenderEngine::getRenderResultStatistics();
            showStatus(call, "Render progress  cspp/maxspp:" + String::IntToString(Int64(statistics.beautySamples)) +
                                 "/" + String::IntToString(Int64(statistics.maxBeautySamples)));
            copyImage(options);
        }
        if (call.volumeData) call.volumeData->StatusSetBar(std::max({beauty, info, 0.0}));
        GeSleep(kTurn);
    }
}

// What both have in common; the rest of the buffer stays.
template <class Component>
void copyRows(const Lumora::ApiRenderImage& image, VPBuffer& buffer) {
    const Int32 width = std::min(Int32(image.width), buffer.GetInfo(bufferInfo::width));
    const Int32 height = std::min(Int32(image.height), buffer.GetInfo(bufferInfo::height));
    const auto channels = std::size_t(std::clamp(buffer.GetInfo(bufferInfo::channels), 3, 4));
    std::vector<Component> line(std::size_t(width) * channels);
    for (Int32 y = 0; y < height; ++y) {
        const auto* pixel = static_cast<const Component*>(image.pixels) + std::size_t(y) * image.pitch * 4;
        for (auto to = line.begin(); to != line.end(); pixel += 4) to = std::copy_n(pixel, channels, to);
        buffer.SetLine(0, y, width, line.data(), Int32(sizeof(Component)) * 8, false);
    }
}

void LumoraVpRenderer::copyImage(const BaseContainer& options) const {
    constexpr Int32 kPass = Lumora::renderPass::beauty;
    Lumora::ApiRenderImages images;
    if (!ApiRenderEngine::synchronousTonemap(&kPass, 1, options.GetInt32(videoPostParam::bufferType),
                                             options.GetBool(videoPostParam::tonemapFlag), getColorSpace(options),
                                             options.GetInt32(videoPostParam::premultipliedAlpha), images))
        return;
    if (images.count && images[0].pixels)
        images[0].type == Lumora::imageType::rgbaFloats ? copyRows<Float32>(images[0], *rgbaBuffer)
                                                        : copyRows<UInt8>(images[0], *rgbaBuffer);
    ApiRenderEngine::freeRenderImages(images);
}

void LumoraVpRenderer::endSequence() {
    liveController->VpRenderFinished();
    settings = nullptr;
}

} // namespace

Bool RegisterVPrenderer() {
    return RegisterVideoPostPlugin(
        videoPostType::VPrenderer, GeLoadString(10005), pluginFlag::renderEngine | pluginFlag::multipass,
        []() -> NodeData* { return new LumoraVpRenderer; }, "VPrenderer", 0, 0);
}
