// The camera imager with its LUT and colour management, and post-processing.
#include "core/files/texturePath.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/numberText.h"
#include "settings/enginePins.h"
#include "settings/lutFile.h"
#include "settings/oldExposure.h"

using Lumora::ApiNode, Lumora::Attribute, Lumora::NodeType, Lumora::Pin;

void Settings::checkCameraImager() {
    ApiNode* target = getRenderTarget();
    if (!target) return;
    if (target->inputNode(Pin::imager)) return logMsg(LOG_RENDER, "use active CameraImager");
    const ApiNode* imager = target->createInternal(Pin::imager, NodeType::cameraImager);
    logMsg(LOG_RENDER, "create CameraImager: " + String::PointerToString(imager));
}

void Settings::ApplyCImager() {
    ApiNode* target = getRenderTarget();
    ApiNode* imager = target ? target->inputNode(Pin::imager) : nullptr;
    if (!imager) return;
    logMsg(LOG_RENDER, "ApplyCImager enDenoise:" + numberText(Ci.denoise));

    // Scenes of old versions keep their exposure; the engine gets the converted one.
    const Float32 stored = Ci.exposure;
    if (hasOldExposure(pluginVersion)) {
        Ci.exposure = convertOldExposure(Ci.exposure, Ci.fStop, Ci.iso);
        logPrint("Apply new exposure:" + String::FloatToString(Ci.exposure) + " from:" + String::FloatToString(stored) +
                 "  version:" + numberText(pluginVersion) + "  resp:" + numberText(Ci.cameraResponse));
    }
    pushRows(setting::cameraImager, *this, *imager, [&](setting::Text key) {
        if (key == "order") {
            applyCustomLut(lutFile, imager, doc, customLutName, Ci.lutStrength);
        } else if (key == "ocioTnmap") {
            applyOcioNodes(*imager);
        }
    });
    Ci.exposure = stored;
}

void Settings::applyOcioNodes(ApiNode& imager) {
    ApiNode* view = imager.inputNode(Pin::ocioView);
    const Int32 split = ocioViewName.FindFirst(": ");
    if (view && split >= 0) {
        view->set(Attribute::ocioDisplayName, ocioViewName.Left(split).ToUtf8(), true);
        view->set(Attribute::ocioViewName, ocioViewName.SubStr(split + 2).ToUtf8(), true);
    }
    if (ApiNode* look = imager.inputNode(Pin::ocioLook)) {
        const Bool ofView = ocioLookName.IsEmpty() || ocioLookName == "Use view look(s)" || ocioLookName == "None";
        look->set(Attribute::useViewLooks, ofView, true);
        look->set(Attribute::ocioLookName, ofView ? std::string() : ocioLookName.ToUtf8(), true);
    }
}

Bool Settings::applyCustomLut(const Filename& file, ApiNode* imager, BaseDocument* document, const Filename& customName,
                              Float32 strength) {
    Filename &lastFile = customLuts->lastFile, &lastCustom = customLuts->lastCustom;
    ApiNode* lut = imager->inputNode(Pin::customLut);
    Bool changed = false;
    if (file.IsEmpty() && customName.IsEmpty()) {
        if (lut) lut->destroy();
        lastFile = file, lastCustom = customName;
        return false;
    }
    if (file != lastFile || customName != lastCustom) {
        const Filename path = customName.IsEmpty() ? Filename(resolveTexturePath(document, file, {}, true))
                                                   : Filename(customLuts->folder) + customName;
        if (const String fault = findLutFault(path); !fault.IsEmpty())
            warn(nullptr,
                 "The LUT " + (customName.IsEmpty() ? file : customName).GetString() + " is not used: " + fault);
        if (GeFExist(path)) {
            if (!lut) lut = imager->createInternal(Pin::customLut, NodeType::lut);
            if (lut) lut->set(Attribute::fileName, path.GetString().ToUtf8(), true);
        } else if (lut) {
            lut->destroy();
            lut = nullptr;
        }
        changed = true;
        lastFile = file, lastCustom = customName;
    }
    if (lut && setPin(*lut, Pin::strength, strength)) changed = true;
    return changed;
}

void Settings::applyPostProcessing() {
    ApiNode* target = getRenderTarget();
    ApiNode* post = target ? target->inputNode(Pin::postProcessing) : nullptr;
    if (!post) return;
    const Bool switched = post->getPinBool(Pin::postProcessingEnabled) != Post.enabled;
    if (!pushRows(setting::postProcessing, *this, *post)) return;
    SpecialEventAdd(switched ? privateMessage::postProcessingSwitched : privateMessage::engineUpdate);
}
