// Moves values smoothly from one number to another, in host time.
#pragma once

#include "c4d.h"
#include "core/kept.h"

#include <functional>
#include <vector>

struct AnimEntry {
    Bool active = false;
    Float start = 0, end = 0; // milliseconds of the host's clock
    Float startValue = 0, endValue = 0;
    Float* target = nullptr;
    const void* owner = nullptr;   // of the target: a node box or the canvas; or none
    std::function<void()> changed; // after each step that moved the value

    // From now on, within so many seconds. 0: at once.
    void animateTo(Float* target, Float duration, Float endValue);
    void animateFromTo(Float* target, Float duration, Float startValue, Float endValue);
    void animateAfter(Float* target, Float delay, Float duration, Float startValue, Float endValue);

    void step();
};

class cAnimManager {
public:
    GeDialog* owner = nullptr; // its timer drives the movements; null while there is no window

    void add(const AnimEntry& entry);     // replaces what moves the same value
    AnimEntry* find(const Float* target); // null: it rests
    Bool update();                        // a tick of the timer. False: everything rests
    void removeOwner(const void* owner);  // before the targets go
    void clear() { entries.clear(); }

private:
    std::vector<AnimEntry> entries;
};

extern Kept<cAnimManager> animManagerRef;
