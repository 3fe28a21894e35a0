// A stopwatch on the host's clock, in milliseconds.
#pragma once

#include "c4d.h"

#include <atomic>

struct ElapsedTimer {
    std::atomic<Float64> elapsed{0}; // windows show it while another thread works
    Float64 count = 0;               // how often it was stopped
    Float64 start = 0;
    Float64 last = 0;
    Bool running = false;

    void restart();
    void stop(); // does nothing unless it runs
};

// The elapsed time as "12.5ms. " or "0.013sec. "; with `stop` the timer is stopped first.
String elapsedMsText(ElapsedTimer& timer, Bool stop);
String elapsedSecText(ElapsedTimer& timer, Bool stop);
