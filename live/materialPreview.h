// Renders material previews one after the other on a thread of its own.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <atomic>
#include <memory>

// A picture that was asked for.
struct PreviewRequest {
    std::atomic<Bool> done = false;
    AutoFree<BaseBitmap> bitmap; // none: it failed
    Int32 notifyCount = 0;       // the material was told, or has looked itself
};

class MatPreviewThread : public C4DThread {
public:
    std::atomic<Bool> running = false;
    std::atomic<Bool> flush = false; // drops all requests at the next turn

    void Main() override;
    const char* GetThreadName() override { return "MatPreviewThread"; }
    Bool isIdle() const;
    // The newest request for the material that is at least as new as this dirty sum.
    PreviewRequest* findRequest(const BaseMaterial* material, Int32 dirtySum, Bool viewport);
};

extern std::unique_ptr<MatPreviewThread> matPreviewThread;
