/*
 * Every 50 milliseconds at most, asks the thread for a break, which throws Stopped; after half a
 * second it shows progress, which the destructor clears.
 */
#include "plugins/objects/scatterWork.h"

ScatterWork::~ScatterWork() {
    if (isShown) StatusClear();
}

void ScatterWork::look(Float64 share) {
    constexpr Float64 kPause = 50, kUnnoticed = 500; // milliseconds
    const Float64 now = GeGetMilliSeconds();
    if (now - lastLook < kPause) return;
    lastLook = now;
    if (thread && thread->TestBreak()) throw Stopped();
    if (now - begin < kUnnoticed) return;
    if (!isShown) StatusSetText("Scattering \"" + object.GetName() + "\"");
    isShown = true;
    StatusSetBar(Int32(100 * share));
}
