// Updates of the engine that can wait a moment are made on a thread, so that dragging a value does not flood the
// engine. requestApiUpdate asks for them.
#pragma once

#include "c4d.h"
#include "core/kept.h"

#include <atomic>
#include <memory>

class UpdatePacer : public C4DThread {
public:
    std::atomic<Bool> running = false;

    ~UpdatePacer() override;
    void Main() override;
    const char* GetThreadName() override { return "UpdatePacer"; }
    void stop() { running = false; }
};

extern Kept<UpdatePacer> updatePacer;
