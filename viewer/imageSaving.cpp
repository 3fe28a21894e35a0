#include "viewer/imageSaving.h"

#include "core/engine/engineContent.h"
#include "core/kept.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/numberText.h"
#include "settings/colorManagement.h"
#include "viewer/images/imageManager.h"
#include "viewer/images/imageTransfer.h"

using Lumora::ApiRenderEngine;

static Kept<std::function<void()>> waitingForImage;

Bool hasImage(std::function<void()> later) {
    if (!getRenderedPasses().empty()) return true;
    if (liveController->renderState == stateRendering)
        *waitingForImage = std::move(later);
    else
        MessageDialog("There is no image yet.");
    return false;
}

void serveWaitingForImage() {
    if (!*waitingForImage) return;
    const Bool isThere = !getRenderedPasses().empty();
    if (!isThere && liveController->renderState == stateRendering) return;
    if (const auto action = std::exchange(*waitingForImage, nullptr); isThere) action();
}

Bool reportSaved(Bool saved, const Filename& file) {
    if (saved) {
        logPrint("image saved " + file.GetString());
    } else {
        logPrint("Image could'nt save!!!!");
        MessageDialog("The image could not be saved to\n" + file.GetString() +
                      "\nIs there such a folder, with the right to write and enough room?");
    }
    return saved;
}

Bool savePassAs(Int32 passId, Bool exr, Bool linear) {
    constexpr Float32 kCompressionLevel = 45;
    const String suffix = exr ? "exr" : "png", name = Lumora::ApiInfo::renderPassName(passId);
    Filename file;
    if (!FileSelect(FILESELECTTYPE::IMAGES, FILESELECT::SAVE, "Save the " + name + " pass as *." + suffix, file, suffix,
                    {}, name))
        return false;
    logPrint("saveRenderPass prmAlphaType:" + numberText(getPremultipliedAlphaType()));
    const Int32 space = linear ? Lumora::namedColorSpace::linearSRgb : Lumora::namedColorSpace::sRgb;
    return reportSaved(ApiRenderEngine::saveImage(passId, file.GetString().ToUtf8().c_str(),
                                                  exr ? Lumora::saveFormat::exr32 : Lumora::saveFormat::png16, space,
                                                  getPremultipliedAlphaType(), Lumora::exrCompression::zip,
                                                  kCompressionLevel),
                       file);
}

Bool saveAllPassesAsExr() {
    if (!hasImage([] { saveAllPassesAsExr(); })) return false;
    if (makesDeepImages(engineContent->renderTarget) && !ApiRenderEngine::canSaveDeepImage()) {
        MessageDialog("A deep image can be saved once the render is finished.");
        return false;
    }
    Filename file;
    if (!FileSelect(FILESELECTTYPE::IMAGES, FILESELECT::SAVE, "Save all passes as exr", file, "exr")) return false;
    PassFile options;
    if (liveColors->getOutputSpace() && getViewerForm().colorSpace.info)
        options.colorSpace = liveColors->getOutputSpace();
    return reportSaved(saveRenderPasses(engineContent->renderTarget, file.GetString(), options), file);
}

Bool saveAllPassesAsPsd() {
    RenderBuffer passes; // of this moment
    if (!hasImage([] { saveAllPassesAsPsd(); }) || !passes.StoreAllRenderPasses(getViewerForm())) return false;
    Filename file;
    if (!FileSelect(FILESELECTTYPE::IMAGES, FILESELECT::SAVE, "Save Image", file, "psd")) return false;
    return reportSaved(passes.getBitmap()->Save(file, fileFormat::FILTER_PSD, nullptr, saveFlag::SAVEBIT_MULTILAYER) ==
                           imageResult::IMAGERESULT_OK,
                       file);
}
