// The host's clock, which tests can move on.
#pragma once

#include "c4d/system.h"

void advanceClock(Float64 milliseconds);

// While one exists the clock stands still, but for advanceClock and the GUI thread's GeSleep.
class ClockHold {
public:
    ClockHold();
    ~ClockHold();
    ClockHold(const ClockHold&) = delete;
    ClockHold& operator=(const ClockHold&) = delete;
};
