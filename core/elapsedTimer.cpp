#include "core/elapsedTimer.h"

void ElapsedTimer::restart() {
    start = last = GeGetMilliSeconds();
    elapsed = 0;
    count = 0;
    running = true;
}

void ElapsedTimer::stop() {
    if (!running) return;
    last = GeGetMilliSeconds();
    elapsed = last - start;
    count += 1;
    running = false;
}

String elapsedMsText(ElapsedTimer& timer, Bool stop) {
    if (stop) timer.stop();
    return String::FloatToString(timer.elapsed) + "ms. ";
}

String elapsedSecText(ElapsedTimer& timer, Bool stop) {
    if (stop) timer.stop();
    return String::FloatToString(timer.elapsed / 1000) + "sec. ";
}
