#include "materials/materialPreview.h"

#include "catalogues/pluginIds.h"
#include "core/elapsedTimer.h"
#include "core/engine/deviceManager.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "gui/bitmapTools.h"
#include "gui/sharedIcons.h"
#include "materials/matManager.h"
#include "materials/materialMaintenance.h"
#include "materials/previewThread.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <mutex>

namespace {

constexpr Int32 kDefaultSamples = 64;
constexpr Float kDefaultObjectSize = 0.1;

Int32 toByte(Float value) {
    return value > 0 ? Int32(std::min(255.0, value * 255)) : 0;
}

// `pixels` holds four floats a pixel, top row first.
void fillBitmap(BaseBitmap* bitmap, const std::vector<Float32>& pixels, Int32 colorConversion) {
    BaseBitmap* alpha = bitmap->GetFirstAlpha();
    if (!alpha) alpha = bitmap->AddChannel(true, true);
    const Float32* pixel = pixels.data();
    for (Int32 y = 0; y < bitmap->GetBh(); ++y) {
        for (Int32 x = 0; x < bitmap->GetBw(); ++x, pixel += 4) {
            const Vector color = TransformColor({pixel[0], pixel[1], pixel[2]}, colorConversion);
            bitmap->SetPixel(x, y, toByte(color.x), toByte(color.y), toByte(color.z));
            bitmap->SetAlphaPixel(alpha, x, y, toByte(pixel[3]));
        }
    }
}

const BaseBitmap* getBadge(PreviewBadge badge) {
    if (badge == PreviewBadge::None) return nullptr;
    return (badge == PreviewBadge::Mix ? sharedIcons->mixMaterialIcon : sharedIcons->blendMaterialIcon).get();
}

} // namespace

Bool MakePreview(Lumora::ApiNode* node, BaseBitmap* bitmap, Int32 previewType, Int32 samples, Int32 colorConversion,
                 PreviewBadge badge) {
    if (!liveController) return false;
    static std::recursive_mutex lock;
    const std::lock_guard onePreview(lock);
    ElapsedTimer timer;
    timer.restart();
    writeLog(LOG_MAT, true, "  MakePreview:" + (node ? String(node->name()) : String()));
    const Int32 width = bitmap ? bitmap->GetBw() : 0, height = bitmap ? bitmap->GetBh() : 0;
    if (!node || width < 1 || height < 1) {
        writeLog(LOG_MAT, false, " [FALSE]\n");
        return false;
    }

    if (deviceManager->AllDevicesOff()) deviceManager->followChoice();

    if (samples <= 0) samples = pluginPrefs->previewSamples;
    if (samples <= 0) samples = kDefaultSamples;
    const Float size = pluginPrefs->previewSize > 0 ? pluginPrefs->previewSize : kDefaultObjectSize;
    writeLog(LOG_MAT, false, " size=" + numberText(width) + "*" + numberText(height));

    std::vector<Float32> pixels(std::size_t(width) * std::size_t(height) * 4);
    const Bool rendered = Lumora::ApiRenderEngine::previewMaterial(
        node, {UInt32(width), UInt32(height)}, {0, 0, 1, 1}, samples, Float32(size), previewType,
        Lumora::bufferType::floats, Lumora::namedColorSpace::sRgb, pixels.data());
    fillBitmap(bitmap, pixels, colorConversion);
    blendOverlay(bitmap, getBadge(badge));

    writeLog(LOG_MAT, false, " done in:" + elapsedMsText(timer, true) + " [res:" + (rendered ? "1" : "0") + "]\n");
    return rendered;
}

Bool isEngineReady() {
    if (!liveController) return false;
    if (!engineStarted) initLumoraLive();
    if (!engineStarted) return false;
    if (deviceManager->renderDeviceCount() == 0) deviceManager->followChoice();
    return Lumora::ApiRenderEngine::getDeviceCount() > 0 && deviceManager->renderDeviceCount() > 0;
}

Bool isEngineBusy() {
    return !engineStarted || !isEngineFree() || matMngr->busy;
}

// ---- Materials

BaseMaterial* getSourceMaterial(const BaseMaterial* material) {
    auto* source = static_cast<BaseMaterial*>(material->GetDataInstance()->GetPointer(nodeEntry::sourceMaterial));
    return isMaterialInDocument(GetActiveDocument(), source) ? source : nullptr;
}

namespace {

// The host asks for pictures on several threads.
class PreviewClaim {
public:
    explicit PreviewClaim(MatManager& manager) : manager(manager), held(!manager.previewBusy.exchange(true)) {
        if (held && manager.busy) manager.previewBusy = held = false;
    }
    ~PreviewClaim() {
        if (held) manager.previewBusy = false;
    }
    PreviewClaim(const PreviewClaim&) = delete;
    explicit operator bool() const { return held; }

private:
    MatManager& manager;
    Bool held;
};

} // namespace

Bool createApiMatForPreview(MatManager& manager, BaseDocument* document, BaseMaterial* material, BaseBitmap* bitmap,
                            const PreviewOrder& order) {
    constexpr Int32 kDefaultPreviewSamples = 32;
    if (!document || !material || !bitmap || !liveController) return false;
    const auto refuseForNow = [&] {
        if (order.viewport) matPreviewThread->askAgain(material);
        return false;
    };
    if (apiUpdateRunning) return refuseForNow();
    BaseMaterial* source = order.threaded ? getSourceMaterial(material) : nullptr;
    if (source) {
        if (const auto known =
                matPreviewThread->findRequest(source, getPreviewDirtySum(*source), order.viewport, bitmap->GetBw())) {
            if (known->done && known->bitmap) known->bitmap->ScaleIt(bitmap);
            return known->done && known->bitmap;
        }
        const auto old = matPreviewThread->findRequest(source, -1, order.viewport);
        if (old && old->done && old->bitmap) old->bitmap->ScaleIt(bitmap); // until the new one is there
    }

    const PreviewClaim claim(manager);
    if (!claim) return refuseForNow();
    if (!isEngineReady()) return false;
    manager.clear();
    manager.setDocument(document);
    OwnGraph graph = createOwnGraph();
    if (!graph) return false;
    const Int32 samples = order.samples < 1 ? kDefaultPreviewSamples : order.samples;
    Lumora::ApiNode* node = manager.convertWithParts(graph.get(), material);
    Bool rendered = false;
    if (node && source) {
        matPreviewThread->addRequest(std::move(graph), node, source, *bitmap, order.previewType, samples,
                                     order.colorConversion, order.viewport);
    } else if (node) {
        const Bool isMix =
            order.previewType == Lumora::previewType::material && material->GetType() == pluginId::LumoraMixMaterial;
        rendered = MakePreview(node, bitmap, order.previewType, samples, order.colorConversion,
                               isMix ? PreviewBadge::Mix : PreviewBadge::None);
    }
    manager.records.clear();
    return rendered;
}

Bool previewSubMaterial(MatManager& manager, BaseShader* material, BaseBitmap* bitmap, Int32 samples) {
    BaseDocument* document = material->GetDocument();
    const PreviewClaim claim(manager);
    if (!document || !claim || !isEngineReady()) return false;
    manager.clear();
    manager.setDocument(document);
    const OwnGraph graph = createOwnGraph();
    if (!graph) return false;
    MatRecord record;
    record.graph = graph.get();
    return MakePreview(convertMaterialPart(manager, material, record), bitmap, Lumora::previewType::material, samples,
                       0, PreviewBadge::None);
}

// ---- Kept by the material

Bool loadStoredPreview(const BaseMaterial* material, BaseBitmap* bitmap) {
    const Int64 width = bitmap ? bitmap->GetBw() : 0;
    Int64 length = 0;
    const void* packed =
        material && width > 0 ? material->GetDataInstance()->GetMemory(nodeEntry::storedPreview, length) : nullptr;
    Bytes pixels;
    if (!packed || !Uncompress(packed, length, pixels) || Int64(pixels.size()) != width * width * 4) return false;
    const UInt8* pixel = pixels.data();
    for (Int32 y = 0; y < width; ++y) {
        for (Int32 x = 0; x < width; ++x, pixel += 4) bitmap->SetPixel(x, y, pixel[0], pixel[1], pixel[2]);
    }
    return true;
}

void fillPreviewGrey(BaseBitmap* bitmap) {
    if (bitmap) bitmap->Clear(200, 200, 200);
}
