#include "nodeEditor/host/iconPreviewThread.h"

#include "catalogues/pluginIds.h"
#include "core/engine/engineOwner.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/numberText.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "materials/materialPreview.h"
#include "materials/toEngine/shaderTranslation.h"

#include <algorithm>
#include <utility>

IconPreviewThread::IconPreviewThread(NodeGraphArea& canvas) : canvas(canvas) {
    manager.isPreviewManager = true;
}

void IconPreviewThread::addToPQ(const GuiBox& box) {
    constexpr Float64 kPause = 200; // after the last of a row of edits, unless pictures are to follow each
    settleTime = GeGetMilliSeconds() + (pluginPrefs->updatePreviewsOnDrag ? 0 : kPause);
    if (std::ranges::find(queue, box.boxId) != queue.end()) return;
    queue.push_back(box.boxId);
    logMsg(LOG_NODES, "  addToPQ:" + box.title + "   id:" + numberText(box.boxId));
}

Bool IconPreviewThread::work() {
    if (IsRunning()) return false;
    Bool changed = false;
    if (boxId != -1) {
        GuiBox* box = canvas.findBoxById(boxId);
        if (box && rendered) {
            blHelper::fromBitmap(*bitmap, box->previewImage);
            box->forgetPicture();
            changed = true;
        }
        graph = nullptr;
        boxId = -1;
    }
    const Bool isBusy = !liveController || !isEngineFree() || matMngr->busy;
    while (!isBusy && !queue.empty() && GeGetMilliSeconds() >= settleTime) {
        const GuiBox* next = canvas.findBoxById(queue.front());
        queue.erase(queue.begin());
        if (!next || !next->hasPreview() || !order(*next)) continue;
        boxId = next->boxId;
        Start(threadMode::asynchronous, threadPriority::lowestPriority);
        break;
    }
    return changed;
}

Bool IconPreviewThread::order(const GuiBox& box) {
    constexpr Int32 kMost = 512;
    BaseList2D* source = box.getObject();
    BaseDocument* document = source ? source->GetDocument() : nullptr;
    const Float ratio = std::max(canvas.GetPixelRatio(), 1.0);
    const Int32 size = std::clamp(Int32(box.previewSize * canvas.view.zoom * ratio), 16, kMost);
    if (!document || !isEngineReady()) return false;
    bitmap.reset(BaseBitmap::Alloc());
    if (!bitmap || bitmap->Init(size, size) != imageResult::IMAGERESULT_OK) return false;
    manager.setDocument(document);
    graph = createOwnGraph();
    if (!graph) return false;

    if (BaseMaterial* material = box.getMaterial()) {
        previewType = Lumora::previewType::material;
        node = manager.convertWithParts(graph.get(), material);
    } else if (source->IsInstanceOf(baseType::shader)) {
        auto* shader = static_cast<BaseShader*>(source);
        const Bool isMaterial = shader->GetType() == pluginId::LumoraSubMaterial;
        previewType = isMaterial ? Lumora::previewType::material : Lumora::previewType::texture;
        MatRecord record;
        record.graph = graph.get();
        node = isMaterial ? convertMaterialPart(manager, shader, record)
                          : convertLumoraNodes(manager, nullptr, Lumora::Pin::none, shader, &record);
    }
    manager.clear();
    if (node)
        logMsg(LOG_NODES,
               "box:" + String(node->name()) + ".generatePreview()  apiNode:" + String::PointerToString(node));
    else
        graph = nullptr;
    return node != nullptr;
}

// The engine finishes what it has begun, and a closing window waits for it: so the number of samples grows while they
// come fast enough.
void IconPreviewThread::Main() {
    constexpr Int32 kFirst = 2, kUsual = 64;
    constexpr Float64 kLongest = 500; // ms that a single render should take
    const Int32 wanted = pluginPrefs->previewSamples > 0 ? pluginPrefs->previewSamples : kUsual;
    Bool isReady = false; // the first render also reads images and makes the room: it says nothing of the next ones
    for (Int32 samples = std::min(kFirst, wanted), last = 0; samples > 0 && samples >= 2 * last && !TestBreak();) {
        const Float64 start = GeGetMilliSeconds();
        rendered = MakePreview(node, bitmap.get(), previewType, samples, 0, PreviewBadge::None);
        if (!rendered) return;
        if (!std::exchange(isReady, true)) continue;
        const Float64 each = std::max((GeGetMilliSeconds() - start) / samples, 0.01);
        last = samples;
        samples = std::min(wanted, Int32(kLongest / each));
    }
}
