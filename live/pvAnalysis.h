// What changes over the frames of an animation, looked at before the picture viewer renders it.
#pragma once

#include "scene/objectSettings.h"

struct PvAnalysis {
    std::atomic<Bool> allMoving = false; // every object counts as moving
    Float64 percentDone = 0;
    ObjectSettingsList tracked;          // one record for each object seen; `group` tells whether it changes
    VideoPostStruct* vpRecord = nullptr; // where progress texts go
};
