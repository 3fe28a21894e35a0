#include "live/updatePacer.h"

#include "core/engine/apiUpdate.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/messages.h"
#include "core/pluginPrefs.h"

#include <algorithm>

Kept<UpdatePacer> updatePacer;

namespace {

constexpr Int32 kTurnMs = 5;

// How long to wait between two engine updates: it follows the time that they take.
class Pacing {
public:
    Bool isDue() {
        interval = std::max(interval, Float64(pluginPrefs->liveRefreshMs));
        return GeGetMilliSeconds() - last > interval;
    }
    void update() {
        const Float64 start = GeGetMilliSeconds();
        ApiUpdate("needApiUpdate");
        last = GeGetMilliSeconds();
        const Float64 elapsed = last - start;
        const Float64 candidate = elapsed > interval ? 2 * interval : interval;
        interval = elapsed < candidate ? candidate / 2 : candidate;
    }

private:
    Float64 interval = 50, last = GeGetMilliSeconds();
};

} // namespace

UpdatePacer::~UpdatePacer() {
    stop();
    End();
}

void UpdatePacer::Main() {
    running = true;
    Pacing pacing;
    while (running && !TestBreak()) {
        GeSleep(kTurnMs);
        if (moduleClosing || !isEngineFree()) continue; // half a scene is no use to the engine
        if (!needApiUpdate || !pacing.isDue()) continue;
        pacing.update();
        SpecialEventAdd(privateMessage::newImage);
    }
}
