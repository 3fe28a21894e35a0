#include "gui/canvas/animManager.h"

#include <algorithm>

Kept<cAnimManager> animManagerRef;

constexpr Int32 kMovingTimer = 5, kRestingTimer = 50; // ms

// ---- One movement

void AnimEntry::animateTo(Float* value, Float duration, Float end) {
    animateAfter(value, 0, duration, *value, end);
}

void AnimEntry::animateFromTo(Float* value, Float duration, Float from, Float to) {
    animateAfter(value, 0, duration, from, to);
}

void AnimEntry::animateAfter(Float* value, Float delay, Float duration, Float from, Float to) {
    target = value;
    *target = startValue = from;
    endValue = to;
    start = GeGetMilliSeconds() + delay * 1000;
    end = start + duration * 1000;
    active = true;
    step();
}

// The value rests until a delayed movement begins.
void AnimEntry::step() {
    const Float now = GeGetMilliSeconds();
    active = end > now;
    const Float part = active ? std::max(0.0, (now - start) / (end - start)) : 1;
    const Float value = active ? startValue + (endValue - startValue) * part : endValue;
    if (value == *target) return;
    *target = value;
    if (changed) changed();
}

// ---- All of them

void cAnimManager::add(const AnimEntry& entry) {
    std::erase_if(entries, [&](const AnimEntry& other) { return other.target == entry.target; });
    entries.push_back(entry);
    if (owner) owner->SetTimer(kMovingTimer);
}

AnimEntry* cAnimManager::find(const Float* target) {
    const auto found = std::ranges::find(entries, target, &AnimEntry::target);
    return found == entries.end() ? nullptr : &*found;
}

Bool cAnimManager::update() {
    if (entries.empty()) return false;
    for (AnimEntry& entry : entries)
        if (entry.active) entry.step();
    std::erase_if(entries, [](const AnimEntry& entry) { return !entry.active; });
    if (entries.empty() && owner) owner->SetTimer(kRestingTimer);
    return true;
}

void cAnimManager::removeOwner(const void* gone) {
    std::erase_if(entries, [&](const AnimEntry& entry) { return entry.owner == gone; });
}
