// Renders material previews one after the other on a thread of its own.
#pragma once

#include "c4d.h"
#include "lumora.h"

#include <atomic>
#include <memory>

class MatPreviewThread : public C4DThread {
public:
    std::atomic<Bool> running = false;
    std::atomic<Bool> flush = false; // drops all requests at the next turn

    void Main() override;
    const char* GetThreadName() override { return "MatPreviewThread"; }
    Bool isIdle() const;
};

extern std::unique_ptr<MatPreviewThread> matPreviewThread;
