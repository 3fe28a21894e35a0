// The started engine: renderer, devices, and the thread for its callbacks.
#pragma once

#include "control/callbacks.h"
#include "control/devices.h"
#include "control/log.h"
#include "control/pictures.h"
#include "render/renderer.h"
#include "store/store.h"

#include <atomic>

namespace Lumora {

class Engine {
public:
    static Engine* get(); // null while it is not started

    Engine();

    // Hands the committed scene to the renderer. `update`: takes the pending changes in first.
    void commit(bool update);
    bool setTarget(ApiNode* node);
    void setPaused(bool on); // the caller's wish; without a device nothing renders either
    bool isPaused() const { return paused; }
    void restart(); // ends a pause
    void devicesChanged();
    void announceImage(); // a new-image callback on an engine thread

    std::atomic<std::uint64_t> level{0};
    std::atomic<std::int32_t> clayMode{0}, subSampleMode{1};
    std::atomic<float> frameRate{24};

    struct Region {
        bool on = false;
        UInt2 start, end;
        std::uint32_t value = 0;
    };
    Region region() const;
    void setRegion(const Region& region);

    Devices devices;
    AsyncTonemap tonemap;
    Worker worker;

private:
    void pauseOrProceed();

    mutable std::mutex mutex; // of what follows
    Region area;
    std::atomic<bool> paused{false};
    std::mutex commits; // one after the other

public:
    Render::Renderer renderer; // last: its threads use the rest
};

} // namespace Lumora
