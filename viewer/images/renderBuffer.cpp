#include "viewer/images/renderBuffer.h"

#include "core/engine/engineGraph.h"
#include "core/engine/renderStats.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/waiting.h"
#include "viewer/images/enginePixels.h"

#include <algorithm>

using Lumora::ApiNode, Lumora::ApiRenderEngine, Lumora::ApiRenderImage, Lumora::NodeType, Lumora::Pin;

namespace {

constexpr Int32 kNoPass = -1;

Int32 getParameter(const MultipassBitmap& layer, Int32 id, Int32 otherwise) {
    GeData value;
    return layer.GetParameter(id, value) ? value.GetInt32() : otherwise;
}

template <class Component>
void copyRows(const ApiRenderImage& image, Int32 components, BaseBitmap& target) {
    constexpr Int32 kMode = std::is_same_v<Component, UInt8> ? colorMode::ARGB8 : colorMode::ARGBFloat;
    const Int32 width = std::min(Int32(image.width), target.GetBw());
    const Int32 height = std::min(Int32(image.height), target.GetBh());
    std::vector<std::array<Component, 4>> row(std::size_t(width), std::array<Component, 4>{});
    for (Int32 y = 0; y < height; ++y) {
        const Component* pixel = pixelRow<Component>(image, components, y);
        for (auto& argb : row) {
            const auto [red, green, blue, alpha] = readPixel(pixel, components);
            argb = {alpha, red, green, blue};
            pixel += components;
        }
        target.SetPixelCnt(0, y, width, row.data(), sizeof(row[0]), kMode, writeFlag::setPixelFlag30);
    }
}

void scaleColors(BaseBitmap& bitmap, Float32 factor, Float32 offset) {
    const Int32 width = bitmap.GetBw();
    std::vector<std::array<Float32, 4>> row(std::size_t(width), std::array<Float32, 4>{});
    for (Int32 y = 0; y < bitmap.GetBh(); ++y) {
        bitmap.GetPixelCnt(0, y, width, row.data(), sizeof(row[0]), colorMode::ARGBFloat);
        for (auto& argb : row)
            for (Int32 c = 1; c < 4; ++c) argb[c] = argb[c] * factor + offset;
        bitmap.SetPixelCnt(0, y, width, row.data(), sizeof(row[0]), colorMode::ARGBFloat, writeFlag::setPixelFlag30);
    }
}

// The engine's images, for as long as they are copied.
struct TonemappedImages {
    Lumora::ApiRenderImages images;
    ~TonemappedImages() { ApiRenderEngine::freeRenderImages(images); }
};

String describeKernel(const ApiNode* kernel) {
    if (!kernel) return {};
    const auto depths = [&](const char* label, Pin first, Pin second, Pin third) {
        const auto text = [&](Pin pin) { return numberText(kernel->getPinInt(pin)); };
        return String(label) + "[" + text(first) + "/" + text(second) + "/" + text(third) + "]";
    };
    switch (kernel->type()) {
    case NodeType::directLightingKernel:
        return depths("DL", Pin::directDiffuseDepth, Pin::directGlossyDepth, Pin::directSpecularDepth);
    case NodeType::pathTracingKernel:
        return depths("PT", Pin::diffuseDepth, Pin::glossyDepth, Pin::scatterDepth);
    case NodeType::pmcKernel:
        return "PMC[]";
    case NodeType::infoChannelKernel:
        return "Info[]";
    default:
        return {};
    }
}

} // namespace

// ---- Which passes

std::vector<Int32> orderPasses(const std::vector<Int32>& passes) {
    std::vector<Int32> ordered = passes;
    std::ranges::stable_partition(ordered, [](Int32 pass) { return !holdsFacts(pass); });
    return ordered;
}

std::vector<Int32> getRenderedPasses() {
    std::vector<Int32> passes;
    for (const Lumora::RenderPassStatistics& pass : ApiRenderEngine::getRenderResultStatistics().passes)
        passes.push_back(pass.passId);
    return orderPasses(passes);
}

static void leaveOut(std::vector<Int32>& passes, Bool beauty, Bool denoisedBeauty) {
    if (!beauty) std::erase(passes, Int32(Lumora::renderPass::beauty));
    if (!denoisedBeauty) std::erase(passes, Int32(Lumora::renderPass::denoisedBeauty));
}

// ---- Storing

Bool RenderBuffer::StoreAllRenderPasses(const Request& request) {
    std::vector<Int32> passes = request.passes.empty() ? getRenderedPasses() : orderPasses(request.passes);
    const Bool hasImage = !passes.empty();
    leaveOut(passes, request.beauty, request.denoisedBeauty);
    if (hasImage && passes.empty()) return true;
    logMsg(LOG_RENDER,
           "StoreAllRenderPasses:" + String::PointerToString(this) + "  passCnt:" + numberText(passes.size()) + " ");
    logStatus("Store render passes of count:" + numberText(passes.size()));
    const Float64 start = GeGetMilliSeconds();
    Bool tonemapped = false, stored = false;
    const std::size_t atOnce = request.isFinished ? 1 : passes.size();
    for (std::size_t i = 0; i < passes.size(); i += atOnce) {
        TonemappedImages result;
        tonemapped |= ApiRenderEngine::synchronousTonemap(&passes[i], UInt32(atOnce), request.bufferType, false,
                                                          request.colorSpace, request.alphaType, result.images);
        for (const ApiRenderImage& image : result.images) stored |= addLayer(image, request);
    }
    if (!tonemapped) {
        logPrint("Failed to tonemap the render passes!");
        return false;
    }
    logPrint("stored passes in:" + String::FloatToString(GeGetMilliSeconds() - start) + "msec  cores=1");
    return stored;
}

Bool RenderBuffer::addLayer(const ApiRenderImage& image, const Request& request) {
    const PixelLayout* layout = findPixelLayout(image);
    if (!layout || !image.pixels) return false;
    const Int32 mode = layout->isFloat ? colorMode::ARGBFloat : colorMode::ARGB8;
    const Bool isSrgb = !request.colorSpace.info && request.colorSpace.named == Lumora::namedColorSpace::sRgb;
    const ColorProfile* profile = isSrgb ? ColorProfile::GetDefaultSRGB() : ColorProfile::GetDefaultLinearRGB();
    if (!multipass) {
        multipass.reset(MultipassBitmap::Alloc(Int32(image.width), Int32(image.height), mode));
        if (!multipass) return false;
        multipass->SetColorProfile(profile);
        multipass->SetParameter(layerParam::MPBTYPE_USERID, kNoPass);
    }
    MultipassBitmap* layer = multipass->AddLayer(mode);
    if (!layer) return false;
    layer->SetColorProfile(profile);
    layer->SetParameter(layerParam::MPBTYPE_USERID, image.passId);
    layer->SetParameter(layerParam::MPBTYPE_USERSUBID, request.layerMask);
    layer->SetParameter(layerParam::MPBTYPE_NAME, getRenderPassName(image.passId));
    layer->SetParameter(layerParam::layerSaved, true);
    layout->isFloat ? copyRows<Float32>(image, layout->components, *layer)
                    : copyRows<UInt8>(image, layout->components, *layer);
    return true;
}

void RenderBuffer::fitRanges(const ApiNode* renderTarget) {
    struct Range {
        NodeType aov;
        Int32 pass;
        Pin most;
    };
    constexpr Range kRanges[] = {
        {NodeType::zDepthAov, Lumora::renderPass::zDepth, Pin::zDepthMax},
        {NodeType::volumeZDepthFrontAov, Lumora::renderPass::volumeZDepthFront, Pin::zDepthMax},
        {NodeType::volumeZDepthBackAov, Lumora::renderPass::volumeZDepthBack, Pin::zDepthMax},
        {NodeType::motionVectorAov, Lumora::renderPass::motionVector, Pin::maxSpeed},
        {NodeType::uvCoordinatesAov, Lumora::renderPass::uvCoordinates, Pin::uvMax}};
    const ApiNode* passes = renderTarget ? renderTarget->connectedNode(Pin::renderPasses) : nullptr;
    for (Int32 i = passes ? passes->staticPinCount() : 0; passes && i < passes->pinCount(); ++i) {
        const ApiNode* aov = passes->connectedNodeIx(i);
        const auto range = std::ranges::find(kRanges, aov ? aov->type() : NodeType::anyType, &Range::aov);
        if (range == std::end(kRanges)) continue;
        MultipassBitmap* layer = findPassLayer(range->pass);
        const Float32 most = aov->getPinFloat(range->most);
        if (!layer || most <= 0) continue;
        const Bool hasDirection = range->pass == Lumora::renderPass::motionVector; // no movement is middle grey
        scaleColors(*layer, (hasDirection ? 0.5F : 1.0F) / most, hasDirection ? 0.5F : 0.0F);
    }
}

void RenderBuffer::describe(const ApiNode* renderTarget) {
    const Lumora::RenderResultStatistics result = ApiRenderEngine::getRenderResultStatistics();
    description = describeKernel(renderTarget ? renderTarget->connectedNode(Pin::kernel) : nullptr) + " [" +
                  secondsToClock(result.renderTime) + "] spp/maxspp:" + numberText(result.beautySamples) + "/" +
                  numberText(result.maxBeautySamples);
}

// ---- Reading

MultipassBitmap* RenderBuffer::findPassLayer(Int32 passId, Int32 layerMask) const {
    const Int32 count = multipass ? multipass->GetLayerCount() : 0;
    for (Int32 i = 0; i < count; ++i) {
        MultipassBitmap* layer = multipass->GetLayerNum(i);
        if (getParameter(*layer, layerParam::MPBTYPE_USERID, kNoPass) == passId &&
            (layerMask == 0 || getParameter(*layer, layerParam::MPBTYPE_USERSUBID, 0) == layerMask))
            return layer;
    }
    return nullptr;
}

Bool RenderBuffer::getPass(BaseBitmap* target, Int32 passId, Bool opaque, Int32 layerMask) const {
    if (!target) return false;
    const MultipassBitmap* layer = findPassLayer(passId, layerMask);
    if (!layer) {
        logPrint("pass [" + getRenderPassName(passId) + "] ID:" + numberText(passId) + " not found...");
        return false;
    }
    const Int32 width = std::min(layer->GetBw(), target->GetBw()), height = std::min(layer->GetBh(), target->GetBh());
    std::vector<std::array<Float32, 4>> row(std::size_t(width), std::array<Float32, 4>{});
    for (Int32 y = 0; y < height; ++y) {
        layer->GetPixelCnt(0, y, width, row.data(), sizeof(row[0]), colorMode::ARGBFloat);
        if (opaque)
            for (auto& argb : row) argb[0] = 1;
        target->SetPixelCnt(0, y, width, row.data(), sizeof(row[0]), colorMode::ARGBFloat, writeFlag::setPixelFlag30);
    }
    return true;
}

// ---- All passes in one file

Bool makesDeepImages(const ApiNode* renderTarget) {
    const ApiNode* kernel = renderTarget ? renderTarget->connectedNode(Pin::kernel) : nullptr;
    return kernel && kernel->getPinBool(Pin::deepImage);
}

Bool waitForDeepImage(const std::function<Bool()>& isCalledOff) {
    constexpr Float64 kLongest = 60000; // milliseconds
    return waitUntil(ApiRenderEngine::canSaveDeepImage, kLongest, isCalledOff);
}

Bool saveRenderPasses(ApiNode* renderTarget, const String& path, const PassFile& options) {
    constexpr Float32 kCompressionLevel = 45;
    if (!renderTarget) {
        logPrint("RT is null!");
        return false;
    }
    if (!isItemInGraph(nullptr, renderTarget)) return false;
    std::vector<Int32> passes = getRenderedPasses();
    leaveOut(passes, options.beauty, options.denoisedBeauty);
    if (passes.empty()) {
        logPrint("No render passes to save!");
        return true;
    }
    std::vector<std::string> names;
    for (const Int32 pass : passes) names.push_back(Lumora::ApiInfo::renderPassName(pass));
    std::vector<Lumora::RenderPassExport> list;
    for (std::size_t i = 0; i < passes.size(); ++i) list.push_back({passes[i], names[i].c_str()});

    const std::string file = path.ToUtf8();
    const auto count = UInt32(list.size());
    Bool saved = false;
    if (makesDeepImages(renderTarget)) {
        waitForDeepImage(isCancelled);
        saved = ApiRenderEngine::saveRenderPassesDeepExr(file.c_str(), list.data(), count, options.colorSpace,
                                                         options.compression);
        logPrint("saveRenderPasses DeepExr " + numberText(saved));
    } else {
        saved = ApiRenderEngine::saveRenderPassesMultiExr(file.c_str(), list.data(), count, options.halfFloats,
                                                          options.colorSpace, false, options.compression,
                                                          kCompressionLevel);
    }
    if (saved)
        logMsg(LOG_RENDER, "Saved render passes to:" + path + " comp:" + numberText(options.compression));
    else
        logPrint("Failed to export render passes:" + path);
    return saved;
}
