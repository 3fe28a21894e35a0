// The passes of a finished frame: layers of the picture viewer, masks of render layers, and files. A file that cannot
// be written is tried twice, and does not stop the others.
#include "core/engine/renderStats.h"
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/waiting.h"
#include "gui/bitmapTools.h"
#include "render/videoPost.h"
#include "res/description/VPrenderer.h"
#include "settings/settings.h"
#include "viewer/images/renderBuffer.h"

#include <algorithm>

using Lumora::ApiRenderEngine;

namespace {

constexpr Int32 kMaskPass = Lumora::renderPass::renderLayerMask;

struct Format {
    Int32 choice, filter;
    const char* suffix;
    Bool hasAlpha, hasLayers;
};
constexpr Format kFormats[] = {
    {1, fileFormat::FILTER_TIF, ".tif", true, true},
    {2, fileFormat::FILTER_PSD, ".psd", true, true},
    {3, fileFormat::FILTER_EXR, ".exr", true, true},
    {4, fileFormat::FILTER_JPG, ".jpg", false, false},
    {5, fileFormat::FILTER_TGA, ".tga", true, false},
    {6, fileFormat::FILTER_PNG, ".png", true, false},
    {7, fileFormat::FILTER_PSB, ".psb", true, true},
    {videoPostParam::byEngine, fileFormat::FILTER_EXR, ".exr", true, true},
};

String secondsSince(Float64 start) {
    return String::FloatToString((GeGetMilliSeconds() - start) / 1000) + "sec. ";
}

Int32 getParameter(const MultipassBitmap& layer, Int32 id) {
    GeData value;
    return layer.GetParameter(id, value) ? value.GetInt32() : 0;
}

} // namespace

// Where the passes of one frame go, and how.
struct PassFiles {
    PassFiles(const BaseContainer& options, BaseDocument* document, Int32 frame)
        : document(document), frame(frame), name(options.GetFilename(videoPostParam::passFile)),
          separator(options.GetString(videoPostParam::passSeparator)),
          subfolders(options.GetBool(videoPostParam::passSubfolders)),
          beauty(options.GetBool(videoPostParam::includeBeauty)),
          denoisedBeauty(options.GetBool(videoPostParam::denoise) ||
                         options.GetBool(videoPostParam::denoisedBeautyPass)),
          depth(options.GetInt32(videoPostParam::passDepth)),
          compression(options.GetInt32(videoPostParam::exrCompression)),
          alphaType(options.GetInt32(videoPostParam::premultipliedAlpha)) {
        const Int32 choice = options.GetInt32(videoPostParam::passFormat);
        const Format* found = std::ranges::find(kFormats, choice, &Format::choice);
        if (found != std::end(kFormats)) format = found;
        if (format->filter == fileFormat::FILTER_EXR) depth = std::max(depth, 1); // there are no bytes in them
        multiLayer = format->hasLayers && options.GetBool(videoPostParam::multiLayerFile);
        isOn = options.GetBool(videoPostParam::passesOn) && !name.GetFileString().IsEmpty();
        if (format->hasAlpha) flags |= saveFlag::SAVEBIT_ALPHA;
        if (multiLayer) flags |= saveFlag::SAVEBIT_MULTILAYER;
        if (depth == 1) flags |= saveFlag::SAVEBIT_16BITCHANNELS;
        if (depth == 2) flags |= saveFlag::SAVEBIT_32BITCHANNELS;
    }

    Bool holdsFloats() const { return format->filter == fileFormat::FILTER_EXR || (depth == 2 && format->hasLayers); }
    Bool isByEngine() const { return format->choice == videoPostParam::byEngine; }
    String getPath() const { // of all passes
        return getFrameFile(document, name, frame, format->suffix);
    }
    String getPath(const String& pass, const char* suffix = nullptr) const {
        const Filename folder = subfolders ? name.GetDirectory() + Filename(pass) : name.GetDirectory();
        const Filename stem(withoutFormat(name).GetFileString() + separator + pass);
        return getFrameFile(document, folder + stem, frame, suffix ? suffix : format->suffix, separator);
    }
    Int32 save(const BaseBitmap& bitmap, const String& path) const {
        if (format->filter != fileFormat::FILTER_EXR) return bitmap.Save(path, format->filter, nullptr, flags);
        enum : Int32 { compressionEntry, halfFloats };
        BaseContainer exr, settings;
        exr.SetInt32(compressionEntry, compression);
        exr.SetBool(halfFloats, depth != 2);
        settings.SetContainer(0, exr);
        return bitmap.Save(path, format->filter, &settings, flags);
    }
    Int32 saveLayer(const MultipassBitmap& layer, const String& path) const {
        const Bool isMask = getParameter(layer, layerParam::MPBTYPE_USERSUBID) > 0;
        if (isMask && format->filter == fileFormat::FILTER_PNG)
            return saveBitmapFile(&layer, path, format->filter, 0, true);
        return save(layer, path);
    }

    BaseDocument* document;
    Int32 frame;
    Filename name;
    String separator;
    Bool subfolders, beauty, denoisedBeauty, multiLayer = false;
    Int32 depth, compression, alphaType, flags = 0;
    const Format* format = &kFormats[2];
    Bool isOn = false;
};

namespace {

// Twice, for a network drive that comes back.
template <class Save>
Bool saveTwice(const String& pass, const String& path, Save save) {
    const Float64 start = GeGetMilliSeconds();
    for (Int32 attempt = 0; attempt < 2; ++attempt) {
        if (save()) {
            logMsg(LOG_RENDER, "Render pass:" + pass + " saved to " + path + " in " + secondsSince(start));
            return true;
        }
        logPrint("Render pass:" + pass + " could'nt be saved to " + path);
    }
    return false;
}

Bool isSaved(const MultipassBitmap& layer) {
    return getParameter(layer, layerParam::MPBTYPE_USERID) >= 0 && getParameter(layer, layerParam::layerSaved) != 0;
}

Bool saveLayers(const PassFiles& files, const MultipassBitmap& passes, const VideoPostStruct& call) {
    Bool saved = true;
    for (Int32 i = 0; i < passes.GetLayerCount() && !isOver(call); ++i) {
        const MultipassBitmap* layer = passes.GetLayerNum(i);
        if (!isSaved(*layer)) continue;
        String pass = Lumora::ApiInfo::renderPassShortName(getParameter(*layer, layerParam::MPBTYPE_USERID));
        if (const Int32 mask = getParameter(*layer, layerParam::MPBTYPE_USERSUBID); mask != 0)
            pass += files.separator + numberText(mask);
        const String path = files.getPath(pass);
        saved &= saveTwice(pass, path, [&] { return files.saveLayer(*layer, path) == imageResult::IMAGERESULT_OK; });
    }
    return saved;
}

// Ids are in the bits of floats, and need their names beside them. So they are in files of the engine's, whatever the
// other passes are saved as.
Bool saveMattes(const PassFiles& files, const RenderBuffer& passes, Settings& settings, const VideoPostStruct& call) {
    Bool saved = true;
    for (const Int32 passId : getRenderedPasses()) {
        const RenderPassEntry* entry = settings.findPass(passId);
        MultipassBitmap* layer = passes.findPassLayer(passId);
        if (!entry || entry->category != aovCryptomatte || !layer || isOver(call)) continue;
        layer->SetParameter(layerParam::layerSaved, false);
        const String pass = Lumora::ApiInfo::renderPassShortName(passId), path = files.getPath(pass, ".exr");
        saved &= saveTwice(pass, path, [&] {
            return ApiRenderEngine::saveImage(passId, path.ToUtf8().c_str(), Lumora::saveFormat::exr32,
                                              Lumora::namedColorSpace::linearSRgb, Lumora::premultipliedAlpha::none,
                                              Lumora::exrCompression::zip, 0);
        });
    }
    return saved;
}

Bool saveMultiLayer(const PassFiles& files, const MultipassBitmap& passes, const VideoPostStruct& call) {
    Int32 count = 0;
    for (Int32 i = 0; i < passes.GetLayerCount(); ++i) count += isSaved(*passes.GetLayerNum(i));
    if (count == 0) return true;
    const String path = files.getPath();
    const Float64 start = GeGetMilliSeconds();
    showStatus(call, "Saving multi-layer pass file:" + path);
    Int32 result = files.save(passes, path);
    if (result != imageResult::IMAGERESULT_OK) result = files.save(passes, path);
    if (result != imageResult::IMAGERESULT_OK) {
        logPrint("Image:" + path + " couldn't be saved with error code:" + numberText(result));
        return false;
    }
    showStatus(call, "Passes is saved to:" + path + " in:" + secondsSince(start));
    return true;
}

} // namespace

Bool LumoraVpRenderer::processPasses(const BaseContainer& options, VideoPostStruct& call) {
    const PassFiles files(options, call.document, frameNumber);
    if (passBuffers.empty() && !files.isOn) return true;
    const Float64 start = GeGetMilliSeconds();
    logMsg(LOG_RENDER, "Process Lumora Passes -> en:" + numberText(options.GetBool(videoPostParam::passesOn)) +
                           " ext:" + files.format->suffix + " bits:" + numberText(files.flags) +
                           " saveML:" + numberText(files.multiLayer));
    RenderBuffer passes;
    Bool saved = takePicture(files, call, passes);
    String stored = "Passes stored in:" + secondsSince(start);
    if (options.GetBool(videoPostParam::passesOn) && !files.isByEngine()) {
        const Float64 before = GeGetMilliSeconds();
        if (renderMasks(options, call, passes)) stored += "  maskPasses render in:" + secondsSince(before);
    }
    if (isOver(call)) return true;
    showStatus(call, stored);
    if (files.isOn && !files.isByEngine()) {
        showStatus(call, "Saving render passes");
        // The picture may be denoised without a file of it.
        if (MultipassBitmap* layer = passes.findPassLayer(Lumora::renderPass::denoisedBeauty))
            layer->SetParameter(layerParam::layerSaved, options.GetBool(videoPostParam::denoisedBeautyPass));
        if (!files.holdsFloats()) passes.fitRanges(settings->getRenderTarget());
        if (const MultipassBitmap* bitmap = passes.getBitmap()) // none without passes
            saved &= files.multiLayer ? saveMultiLayer(files, *bitmap, call) : saveLayers(files, *bitmap, call);
    }
    if (saved) {
        showStatus(call, "Passes saved in:" + secondsSince(start));
    } else {
        const String failure = "Render passes of frame:" + getFrameText(frameNumber) + " couldn't be saved to " +
                               files.name.GetDirectory().GetString();
        showStatus(call, failure);
        reportFailure(failure);
    }
    return saved;
}

Bool LumoraVpRenderer::takePicture(const PassFiles& files, VideoPostStruct& call, RenderBuffer& passes) const {
    Bool taken = true;
    if (!passBuffers.empty() || !files.isByEngine()) {
        showStatus(call, "Storing render passes");
        const RenderBuffer::Request request{.bufferType = Lumora::bufferType::floats,
                                            .colorSpace = getColorSpace(),
                                            .alphaType = files.alphaType,
                                            .beauty = files.beauty,
                                            .denoisedBeauty = true,
                                            .isFinished = true};
        taken = passes.StoreAllRenderPasses(request) || files.isByEngine() || !files.isOn;
        showPasses(passes, call);
        if (files.isByEngine()) passes = {}; // the engine's files need their room
    }
    if (!files.isOn) return taken;
    return (files.isByEngine() ? saveByEngine(files, call) : saveMattes(files, passes, *settings, call)) && taken;
}

void LumoraVpRenderer::showPasses(const RenderBuffer& passes, VideoPostStruct& call) const {
    const ColorProfile* profile = colorSpace == Lumora::namedColorSpace::sRgb ? ColorProfile::GetDefaultSRGB()
                                                                              : ColorProfile::GetDefaultLinearRGB();
    for (const PassBuffer& buffer : passBuffers) {
        VPBuffer* layer = call.render ? call.render->GetBuffer(renderBuffer::postEffect, buffer.bufferId) : nullptr;
        if (!layer || !passes.findPassLayer(buffer.passId, buffer.layerMask)) continue;
        showStatus(call, "Displaying " + getRenderPassName(buffer.passId) + " pass");
        layer->SetColorProfile(profile);
        passes.getPass(layer, buffer.passId, buffer.layerMask != 0, buffer.layerMask);
    }
}

Bool LumoraVpRenderer::saveByEngine(const PassFiles& files, const VideoPostStruct& call) const {
    const Int32 compression = files.compression + 1;
    if (files.multiLayer) {
        const String path = files.getPath();
        showStatus(call, "Save as exr to file:" + path);
        const PassFile options{files.beauty, files.denoisedBeauty, files.depth == 1, compression, getColorSpace()};
        return saveTwice("all", path, [&] { return saveRenderPasses(settings->getRenderTarget(), path, options); });
    }
    Bool saved = true;
    for (const Int32 passId : getRenderedPasses()) {
        if (passId == Lumora::renderPass::beauty && !files.beauty) continue;
        if (isOver(call)) break;
        const String pass = Lumora::ApiInfo::renderPassShortName(passId), path = files.getPath(pass);
        saved &= saveTwice(pass, path, [&] {
            return ApiRenderEngine::saveImage(passId, path.ToUtf8().c_str(),
                                              files.depth == 1 ? Lumora::saveFormat::exr16 : Lumora::saveFormat::exr32,
                                              getColorSpace(), files.alphaType, compression, 0);
        });
    }
    return saved;
}

// One after the other, each with a single layer in the picture: the engine begins anew for each. A mask needs few
// samples once the time is over.
Bool LumoraVpRenderer::renderMasks(const BaseContainer& options, VideoPostStruct& call, RenderBuffer& passes) {
    constexpr UInt32 kHurried = 4;
    for (Int32 mask = 1; mask <= videoPostParam::layerMaskCount && !isOver(call); ++mask) {
        if (!options.GetBool(videoPostParam::firstLayerMask + mask - 1)) continue;
        logStatus("Activate render layer mask:" + numberText(mask));
        settings->applyRenderLayerMask(true, mask, false);
        Float32 shown = -1;
        const auto isDone = [&] {
            const Lumora::RenderPassStatistics pass = ApiRenderEngine::getRenderResultStatistics().pass(kMaskPass);
            if (pass.progress >= 1 || (timeIsOver && pass.samplesPerPixel >= kHurried)) return true;
            if (pass.progress != shown) {
                shown = pass.progress;
                showStatus(call, "Render layer mask:" + numberText(mask) + " samples:" +
                                     numberText(pass.samplesPerPixel) + "/" + numberText(pass.maxSamplesPerPixel));
                if (call.volumeData) call.volumeData->StatusSetBar(shown);
            }
            return false;
        };
        waitUntil(isDone, kAsLongAsItTakes, [&] { return isOver(call); });
        passes.StoreAllRenderPasses({.bufferType = Lumora::bufferType::floats,
                                     .colorSpace = getColorSpace(),
                                     .passes = {kMaskPass},
                                     .layerMask = mask});
        if (MultipassBitmap* layer = passes.findPassLayer(kMaskPass, mask))
            layer->SetParameter(layerParam::MPBTYPE_NAME, "RLMask" + numberText(mask));
    }
    if (!passes.findPassLayer(kMaskPass)) return false;
    showPasses(passes, call);
    settings->setAllPassPins(false);
    settings->applyRenderLayerMask(false, 0, false);
    return true;
}
