// Renders material previews one after the other on a thread of its own.
#pragma once

#include "core/engine/engineGraph.h"
#include "core/kept.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

// A picture that was asked for.
struct PreviewRequest {
    // ---- The order
    OwnGraph graph; // made for this picture alone; holds the material's node
    Lumora::ApiNode* node = nullptr;
    BaseLink material;
    Int32 size = 0, previewType = 0, samples = 0, colorConversion = 0;
    Bool viewport = false; // for the host's views: waits for a pause in the edits, and the material is told
    Bool isMix = false;
    Float64 queuedAt = 0;               // host clock, as all times
    std::atomic<Int32> dirtySum = 0;    // how the material was
    std::atomic<Bool> done = false;     // the bitmap is read from then on
    AutoFree<BaseBitmap> bitmap;        // none: it failed
    std::atomic<Int32> notifyCount = 0; // the material was told, or has looked itself

    // ---- Under the thread's lock
    Bool rendering = false, obsolete = false, told = false;
    Float64 finishedAt = 0;
};

// The state of a material that a picture belongs to, with that of what it mixes.
Int32 getPreviewDirtySum(BaseMaterial& material);

extern std::atomic<Float64> previewHoldUntil; // host clock: no preview begins before

class MatPreviewThread : public C4DThread {
public:
    std::atomic<Bool> running = false;

    void Main() override;
    const char* GetThreadName() override { return "MatPreviewThread"; }

    // A newer request for the same material and kind replaces those that still wait.
    void addRequest(OwnGraph graph, Lumora::ApiNode* node, BaseMaterial* material, const BaseBitmap& target,
                    Int32 previewType, Int32 samples, Int32 colorConversion, Bool viewport);
    // The newest request for the material that is at least as new as this dirty sum and as large; -1: however old.
    std::shared_ptr<PreviewRequest> findRequest(const BaseMaterial* material, Int32 dirtySum, Bool viewport,
                                                Int32 size = 0) const;
    // For a view, once the engine is free: its picture could not be made.
    void askAgain(BaseMaterial* material);
    void tellMaterials(); // whose pictures for the views are there; on the GUI thread, after each change event

private:
    using Request = std::shared_ptr<PreviewRequest>;
    Request takeNext();
    void render(PreviewRequest& request);
    void cleanUp();

    mutable std::mutex lock;
    std::vector<Request> queue;   // oldest first
    std::vector<BaseLink> missed; // materials that are told to ask again
};

extern Kept<MatPreviewThread> matPreviewThread;
