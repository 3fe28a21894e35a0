#include "materials/previewThread.h"

#include "catalogues/pluginIds.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/messages.h"
#include "core/nodes/changes.h"
#include "core/nodes/shaderTree.h"
#include "core/objects/document.h"
#include "core/pluginPrefs.h"
#include "materials/matManager.h"
#include "materials/materialPreview.h"

#include <algorithm>

std::atomic<Float64> previewHoldUntil = 0;
Kept<MatPreviewThread> matPreviewThread;

namespace {

// Milliseconds
constexpr Int32 kTurn = 50;
constexpr Float64 kPause = 300;    // after the last edit
constexpr Float64 kTellAfter = 50; // of the end of a render
constexpr Float64 kKept = 2000;    // for the material to fetch the picture
constexpr Float64 kLongestWait = 200000;

constexpr UInt32 kMostChanges = 0x7FFFFFFF; // -1 asks for any request

// The viewer can list the previews in work.
void announceChange() {
    constexpr Int32 kShown = 2;
    if (pluginPrefs->previewMode == kShown) SpecialEventAdd(privateMessage::newImage);
}

} // namespace

Int32 getPreviewDirtySum(BaseMaterial& material) {
    UInt32 sum = 0;
    for (const BaseMaterial* part : getMaterialParts(&material)) sum += UInt32(countChanges(part));
    return Int32(sum & kMostChanges);
}

// ---- Requests

void MatPreviewThread::addRequest(OwnGraph graph, Lumora::ApiNode* node, BaseMaterial* material,
                                  const BaseBitmap& target, Int32 previewType, Int32 samples, Int32 colorConversion,
                                  Bool viewport) {
    if (!material || !node) return;
    const auto request = std::make_shared<PreviewRequest>();
    request->graph = std::move(graph);
    request->node = node;
    request->material.SetLink(material);
    request->isMix = material->GetType() == pluginId::LumoraMixMaterial;
    request->size = target.GetBw();
    request->previewType = previewType;
    request->samples = samples;
    request->colorConversion = colorConversion;
    request->viewport = viewport;
    request->dirtySum = getPreviewDirtySum(*material);
    request->queuedAt = GeGetMilliSeconds();
    {
        const std::lock_guard guard(lock);
        for (const Request& older : queue)
            if (!older->done && !older->rendering && older->viewport == viewport &&
                older->dirtySum <= request->dirtySum && older->material == request->material)
                older->obsolete = true;
        queue.push_back(request);
    }
    announceChange();
}

std::shared_ptr<PreviewRequest> MatPreviewThread::findRequest(const BaseMaterial* material, Int32 dirtySum,
                                                              Bool viewport, Int32 size) const {
    const std::lock_guard guard(lock);
    const auto found = std::find_if(queue.rbegin(), queue.rend(), [&](const Request& request) {
        return request->viewport == viewport && (dirtySum == -1 || request->dirtySum >= dirtySum) &&
               request->size >= size && request->material.ForceGetLink() == material;
    });
    return found == queue.rend() ? nullptr : *found;
}

void MatPreviewThread::askAgain(BaseMaterial* material) {
    const std::lock_guard guard(lock);
    if (std::ranges::none_of(missed, [&](const BaseLink& link) { return link.ForceGetLink() == material; }))
        missed.emplace_back(material);
}

// Deleting and editing happen on the GUI thread, so only there a material can be spoken to.
void MatPreviewThread::tellMaterials() {
    constexpr Int32 kRedrawNow = 1282;
    std::vector<BaseMaterial*> materials;
    std::vector<BaseLink> asked;
    {
        const std::lock_guard guard(lock);
        if (isEngineFree()) asked.swap(missed);
        for (const Request& request : queue) {
            if (!request->viewport || !request->done || request->told) continue;
            request->told = true;
            auto* material = static_cast<BaseMaterial*>(request->material.ForceGetLink());
            if (!material || !isDocumentOpen(material->GetDocument())) continue;
            ++request->notifyCount;
            request->dirtySum += 2; // the messages below count as changes
            materials.push_back(material);
        }
    }
    for (const BaseLink& link : asked)
        if (auto* material = static_cast<BaseMaterial*>(link.ForceGetLink())) material->Update(false, true);
    if (materials.empty()) return;
    previewHoldUntil = 0;
    for (BaseMaterial* material : materials) {
        material->Message(nodeMessage::changed);
        material->Update(false, true);
    }
    GeSyncMessage(kRedrawNow);
}

// ---- The thread

void MatPreviewThread::Main() {
    running = true;
    while (running && !TestBreak()) {
        if (engineStarted && isEngineFree())
            if (const Request request = takeNext()) render(*request);
        GeSleep(kTurn);
        cleanUp();
    }
}

MatPreviewThread::Request MatPreviewThread::takeNext() {
    const Float64 now = GeGetMilliSeconds();
    const std::lock_guard guard(lock);
    const auto next = std::ranges::find_if(queue, [&](const Request& request) {
        return !request->done && !request->obsolete && (!request->viewport || now - request->queuedAt >= kPause);
    });
    if (next == queue.end()) return nullptr;
    (*next)->rendering = true;
    return *next;
}

void MatPreviewThread::render(PreviewRequest& request) {
    announceChange();
    const Bool withBadge =
        request.previewType == Lumora::previewType::material && (request.isMix || !request.material.ForceGetLink());
    AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
    bitmap->Init(request.size, request.size, 24);
    if (MakePreview(request.node, bitmap.get(), request.previewType, request.samples, request.colorConversion,
                    withBadge ? PreviewBadge::Mix : PreviewBadge::None))
        request.bitmap = std::move(bitmap);
    request.graph = nullptr;
    {
        const std::lock_guard guard(lock);
        request.rendering = false;
        request.finishedAt = GeGetMilliSeconds();
        request.done = true;
    }
    announceChange();
}

void MatPreviewThread::cleanUp() {
    const Float64 now = GeGetMilliSeconds();
    std::vector<Request> gone;
    Bool someWait = false; // to be told
    {
        const std::lock_guard guard(lock);
        const auto isOver = [&](const Request& request) {
            const Bool isFetched = request->done && (!request->viewport || request->told);
            return request->obsolete || !request->material.ForceGetLink() || now - request->queuedAt >= kLongestWait ||
                   (isFetched && now - request->finishedAt >= kKept);
        };
        const auto first = std::stable_partition(queue.begin(), queue.end(), [&](auto& one) { return !isOver(one); });
        gone.assign(std::move_iterator(first), std::move_iterator(queue.end()));
        queue.erase(first, queue.end());
        someWait = std::ranges::any_of(queue, [&](const Request& request) {
            return request->viewport && request->done && !request->told && now - request->finishedAt >= kTellAfter;
        });
        someWait |= !missed.empty() && isEngineFree() && now >= previewHoldUntil;
    }
    if (!gone.empty()) announceChange();
    if (someWait) EventAdd(); // tellMaterials follows
}
