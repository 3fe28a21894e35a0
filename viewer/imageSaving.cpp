#include "viewer/imageSaving.h"

#include "core/liveRender.h"
#include "core/log.h"
#include "settings/colorManagement.h"
#include "viewer/images/imageManager.h"
#include "viewer/images/imageTransfer.h"

using Lumora::ApiRenderEngine;

Bool hasImage() {
    // After an edit the view still shows the image before, and the engine has none for a moment.
    constexpr Int32 kTurn = 20, kTurns = 100;
    for (Int32 turn = 0; turn < kTurns && liveController->renderState == stateRendering; ++turn) {
        if (!getRenderedPasses().empty()) break;
        GeSleep(kTurn);
    }
    if (!getRenderedPasses().empty()) return true;
    MessageDialog("There is no image yet.");
    return false;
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
    const Int32 space = linear ? Lumora::namedColorSpace::linearSRgb : Lumora::namedColorSpace::sRgb;
    return reportSaved(ApiRenderEngine::saveImage(passId, file.GetString().ToUtf8().c_str(),
                                                  exr ? Lumora::saveFormat::exr32 : Lumora::saveFormat::png16, space,
                                                  getPremultipliedAlphaType(), Lumora::exrCompression::zip,
                                                  kCompressionLevel),
                       file);
}

Bool saveAllPassesAsExr() {
    if (!hasImage()) return false;
    if (makesDeepImages(liveController->renderTarget) && !ApiRenderEngine::canSaveDeepImage()) {
        MessageDialog("A deep image can be saved once the render is finished.");
        return false;
    }
    Filename file;
    if (!FileSelect(FILESELECTTYPE::IMAGES, FILESELECT::SAVE, "Save all passes as exr", file, "exr")) return false;
    PassFile options;
    if (liveColors->getOutputSpace() && getViewerForm().colorSpace.info)
        options.colorSpace = liveColors->getOutputSpace();
    return reportSaved(saveRenderPasses(liveController->renderTarget, file.GetString(), options), file);
}

Bool saveAllPassesAsPsd() {
    RenderBuffer passes; // of this moment
    if (!hasImage() || !passes.StoreAllRenderPasses(getViewerForm())) return false;
    Filename file;
    if (!FileSelect(FILESELECTTYPE::IMAGES, FILESELECT::SAVE, "Save Image", file, "psd")) return false;
    return reportSaved(passes.getBitmap()->Save(file, fileFormat::FILTER_PSD, nullptr, saveFlag::SAVEBIT_MULTILAYER) ==
                           imageResult::IMAGERESULT_OK,
                       file);
}
