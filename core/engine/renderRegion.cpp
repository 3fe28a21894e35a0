#include "core/engine/renderRegion.h"

#include "core/log.h"

using namespace Lumora;

namespace {

// Of a film without a region.
constexpr Int2 kWholeStart{0, 0}, kWholeSize{65536, 65536};

} // namespace

void getEngineRenderRegion(Bool& on, UInt2& start, UInt2& end, UInt32& value) {
    ApiRenderEngine::getRenderRegion(on, start, end, value);
}

void setEngineRenderRegion(Bool on, UInt2 start, UInt2 end, UInt32 value) {
    ApiRenderEngine::setRenderRegion(on, start, end, value);
}

void getFilmRegion(Bool& on, Int2& start, Int2& end, UInt32& value) {
    const ApiNode* target = ApiRenderEngine::getRenderTargetNode();
    const ApiNode* film = target ? target->connectedNode(Pin::filmSettings) : nullptr;
    if (!film) return;
    const Int2 size = film->getPinInt2(Pin::filmRegionSize);
    start = film->getPinInt2(Pin::filmRegionStart);
    end = {start.x + size.x, start.y + size.y};
    value = 0;
    on = start != kWholeStart || size != kWholeSize;
}

void setFilmRegion(Bool on, Int2 start, Int2 end, UInt32 /*value*/) {
    const ApiNode* target = ApiRenderEngine::getRenderTargetNode();
    if (!target) return;
    ApiNode* film = target->connectedNode(Pin::filmSettings);
    if (!film) {
        logPrint("Null film_settings");
        return;
    }
    const Int2 wantedStart = on ? start : kWholeStart;
    const Int2 wantedSize = on ? Int2{end.x - start.x, end.y - start.y} : kWholeSize;
    if (film->getPinInt2(Pin::filmRegionStart) == wantedStart && film->getPinInt2(Pin::filmRegionSize) == wantedSize) {
        return;
    }
    film->setPinValue(Pin::filmRegionStart, wantedStart, true);
    film->setPinValue(Pin::filmRegionSize, wantedSize, true);
}
