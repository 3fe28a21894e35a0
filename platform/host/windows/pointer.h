// The mouse and the keyboard as the user moves them: states that are prepared before a press and polled during it.
#pragma once

#include <functional>
#include <vector>

#include "c4d/container.h"

struct PointerState {
    Int32 x = 0, y = 0; // on the screen
    Int32 qualifier = 0;
    Float64 after = 0;                    // milliseconds that pass before the pointer gets here
    std::function<void()> look = nullptr; // called with the button down, once this place has been dealt with
};

void movePointer(const PointerState& state);
const PointerState& pointerState();

// What the pointer does while a button is down. Afterwards the button is up.
void prepareDrag(std::vector<PointerState> states);
BaseContainer nextInputState(Int32 device, Int32 channel);
void holdKey(Int32 key, Bool down); // until it is let go, whatever the pointer does
Bool isKeyHeld(Int32 key);
BaseContainer inputMessage(Int32 device, Int32 channel, Int32 value, Bool doubleClick = false);

Int32 shownPointer(); // the last GeShowMouse
