/*
 * Plays the user's mouse and keyboard from prepared data. prepareDrag queues states, and each
 * mouse poll through nextInputState takes one off, makes it the current state and reports the
 * button as down until the queue is empty. movePointer sets the current state directly, while held
 * keys are kept apart and leave the queue alone.
 */
#include "platform/host/windows/pointer.h"

#include <deque>
#include <set>
#include <utility>

#include "c4d/userArea.h"
#include "platform/host/program/clock.h"

namespace {

PointerState current;
std::deque<PointerState> drag;
std::set<Int32> heldKeys;
Int32 shown = pointer::pointerNormal;

} // namespace

void movePointer(const PointerState& state) {
    current = state;
}
const PointerState& pointerState() {
    return current;
}
void prepareDrag(std::vector<PointerState> states) {
    drag.assign(states.begin(), states.end());
}

BaseContainer inputMessage(Int32 device, Int32 channel, Int32 value, Bool doubleClick) {
    BaseContainer message(windowMessage::input);
    message.SetInt32(inputEntry::BFM_INPUT_DEVICE, device);
    message.SetInt32(inputEntry::BFM_INPUT_CHANNEL, channel);
    message.SetInt32(inputEntry::BFM_INPUT_QUALIFIER, current.qualifier);
    message.SetFloat(inputEntry::BFM_INPUT_X, current.x);
    message.SetFloat(inputEntry::BFM_INPUT_Y, current.y);
    message.SetInt32(inputEntry::BFM_INPUT_VALUE, value);
    message.SetBool(inputEntry::BFM_INPUT_DOUBLECLICK, doubleClick);
    return message;
}

void holdKey(Int32 key, Bool down) {
    if (down)
        heldKeys.insert(key);
    else
        heldKeys.erase(key);
}

Bool isKeyHeld(Int32 key) {
    return heldKeys.contains(key);
}

BaseContainer nextInputState(Int32 device, Int32 channel) {
    if (device == inputDevice::keyboard) return inputMessage(device, channel, isKeyHeld(channel));
    // The callback belongs to the place being left, so it runs before the next state is taken. The
    // exchange clears it first, so it runs once even if it polls again.
    if (const auto look = std::exchange(current.look, nullptr)) look();
    // With two states queued, two polls answer 1 at their places and the third answers 0, still at
    // the second place.
    const Bool down = !drag.empty();
    if (down) {
        current = std::move(drag.front());
        drag.pop_front();
        if (current.after > 0) advanceClock(current.after);
    }
    return inputMessage(device, channel, down);
}

void GeShowMouse(Int32 pointer) {
    shown = pointer;
}
Int32 shownPointer() {
    return shown;
}
