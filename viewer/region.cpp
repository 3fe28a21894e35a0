#include "viewer/region.h"

#include "core/engine/engineContent.h"
#include "core/engine/engineOwner.h"
#include "core/engine/renderRegion.h"
#include "core/log.h"
#include "core/objects/document.h"
#include "viewer/imageSize.h"

#include <algorithm>

using Lumora::Int2, Lumora::UInt2;

Kept<Regions> regions;

// The part of the final image that the render settings name, by its borders.
static Bool applyFinalRegion(const BaseContainer& videoPost) {
    enum Entry : Int32 { regionOn = 1017, leftBorder, topBorder, rightBorder, bottomBorder };
    constexpr Float kNarrow = 16; // of a region whose borders meet
    Bool isOn = false;
    Int2 start, end;
    UInt32 value = 0;
    getFilmRegion(isOn, start, end, value);
    if (!videoPost.GetBool(regionOn)) {
        if (isOn) setFilmRegion(false, {0, 0}, {65536, 65536}, value);
        return isOn;
    }
    const auto span = [&](Int32 firstBorder, Int32 lastBorder, Int32 size, Int32& from, Int32& to) {
        Float low = videoPost.GetFloat(firstBorder) * size, high = size - videoPost.GetFloat(lastBorder) * size;
        if (low >= high) {
            low = high - kNarrow;
            high += kNarrow;
        }
        from = Int32(std::max(low, 0.0));
        to = Int32(std::min<Float>(high, size));
        return to > from;
    };
    const Int2 size = imageSize->getImageSize();
    Int2 wantedStart, wantedEnd;
    if (!span(leftBorder, rightBorder, size.x, wantedStart.x, wantedEnd.x) ||
        !span(topBorder, bottomBorder, size.y, wantedStart.y, wantedEnd.y) ||
        (isOn && start == wantedStart && end == wantedEnd))
        return false;
    setFilmRegion(true, wantedStart, wantedEnd, value);
    return true;
}

Bool setRRegionFromRndSettings(const BaseContainer* videoPost) {
    const Bool changed = videoPost && applyFinalRegion(*videoPost);
    writeLog(LOG_RENDER, true,
             "setRRegionFromRndSettings " + String::PointerToString(videoPost) + " ret=" + (changed ? "1" : "0") +
                 "\n");
    return changed;
}

// What the camera sees keeps its width and its middle, and a region stays on it.
static void fitRegion(RegionRecord& region, Int32 width, Int32 height, Float pixelRatio) {
    const Int32 oldWidth = std::exchange(region.imageWidth, width),
                oldHeight = std::exchange(region.imageHeight, height);
    if (oldWidth <= 0 || (oldWidth == width && oldHeight == height)) return;
    const Float scale = Float(width) / oldWidth;
    region.y = (region.y - oldHeight / pixelRatio / 2) * scale + height / pixelRatio / 2;
    for (Float* length : {&region.x, &region.width, &region.height}) *length *= scale;
}

// In image pixels, whichever way it was drawn.
static std::pair<UInt2, UInt2> getCorners(const RegionRecord& region, Float pixelRatio) {
    const auto pixel = [&](Float place) { return UInt32(std::max(0, Int32(place * pixelRatio))); };
    const auto [left, right] = std::minmax({region.x, region.x + region.width});
    const auto [top, bottom] = std::minmax({region.y, region.y + region.height});
    return {{pixel(left), pixel(top)}, {pixel(right), pixel(bottom)}};
}

static Bool applyRegion(const RegionRecord& region, UInt2 start, UInt2 end) {
    Bool isOn = false;
    UInt32 value = 0;
    const Bool hasArea = start.x < end.x && start.y < end.y;
    if (region.filmRegion) {
        const Bool wanted = regions->filmOn && hasArea;
        Int2 oldStart, oldEnd;
        const Int2 newStart{Int32(start.x), Int32(start.y)}, newEnd{Int32(end.x), Int32(end.y)};
        getFilmRegion(isOn, oldStart, oldEnd, value);
        if (wanted ? isOn && oldStart == newStart && oldEnd == newEnd : !isOn) return false;
        setFilmRegion(wanted, newStart, newEnd, value);
    } else {
        const Bool wanted = regions->renderOn && hasArea;
        UInt2 oldStart, oldEnd;
        getEngineRenderRegion(isOn, oldStart, oldEnd, value);
        if (wanted ? isOn && oldStart == start && oldEnd == end : !isOn) return false;
        setEngineRenderRegion(wanted, start, end, value);
    }
    return true;
}

Bool processRegions(Float64 pixelRatio) {
    const EngineClaim claim(EngineOwner::liveRender);
    return claim && applyRegions(pixelRatio);
}

Bool applyRegions(Float64 pixelRatio) {
    const Int32 width = imageSize->getWidth(), height = imageSize->getHeight();
    Bool changed = false;
    for (auto region = regions->list.rbegin(); region != regions->list.rend(); ++region) {
        fitRegion(*region, width, height, pixelRatio);
        const auto [start, end] = getCorners(*region, pixelRatio);
        if (!applyRegion(*region, start, end)) continue;
        changed = true;
        // The render settings can take the borders over.
        const Float half = regions->frameBarsHeight / 2, shown = std::max(1, height - regions->frameBarsHeight);
        regions->borders.left = Float(start.x) / std::max(1, width);
        regions->borders.right = (width - Float(end.x)) / std::max(1, width);
        regions->borders.top = std::max(0.0, (start.y - half) / shown);
        regions->borders.bottom = std::max(0.0, (height - half - end.y) / shown);
        if (findRenderVideoPost(getRenderedDocument())) EventAdd();
    }
    return changed;
}
