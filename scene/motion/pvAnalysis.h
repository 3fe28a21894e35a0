// What changes over the frames of an animation, looked at before the picture viewer renders it.
#pragma once

#include "c4d.h"
#include "core/kept.h"
#include "core/objects/objectSettings.h"

struct PvAnalysis {
    std::atomic<Bool> isOn = false;      // it tells which objects move
    std::atomic<Bool> allMoving = false; // every object counts as moving
    std::atomic<Bool> allApart = false;  // a render pass has a mask for each object: none is merged with others
    // One record for each object seen so far; `group` is not 0 when it changes. Their host objects may be gone.
    ObjectSettingsList tracked;

    Float64 renderFps = 25;
    Float64 percentDone = 0;
    Float64 totalTime = 0; // milliseconds
    Int32 fromFrame = 0, toFrame = 0;
    Int32 currentFrame = 0; // the next one to look at
    Int32 passCount = 0;    // frames looked at

    AutoFree<BaseDocument> docCopy;           // moved through time; none: nothing is left to do
    std::vector<ObjectSettings> frameObjects; // of the frame in work
};

// Sets the range by the render settings: all frames that will be rendered.
void preparePvAnalysis(PvAnalysis& analysis, BaseDocument* document, const VideoPostStruct& call);
// Looks at frames until the range is done, the render is broken off, or the milliseconds are used up. The frames up to
// the one being rendered are always looked at. May be called again to go on.
void analyzePvFrames(PvAnalysis& analysis, const VideoPostStruct& call, Float64 budget);

extern Kept<PvAnalysis> pvAnalysis;
