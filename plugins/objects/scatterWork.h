// Scattering may take long: the status bar shows how far it is, and it ends when the user or the host wants that.
#pragma once

#include "c4d.h"

class ScatterWork {
public:
    struct Stopped {}; // thrown

    ScatterWork(const BaseObject& object, BaseThread* thread) : object(object), thread(thread) {}
    ~ScatterWork();
    ScatterWork(const ScatterWork&) = delete;

    // To be called all along; most calls take no time.
    void goOn(Float64 done, Float64 all) {
        constexpr UInt32 kBetweenLooks = 64;
        if (++calls % kBetweenLooks == 0) look(done / all);
    }

private:
    void look(Float64 share);

    const BaseObject& object;
    BaseThread* const thread; // may be none
    UInt32 calls = 0;
    Float64 begin = GeGetMilliSeconds(), lastLook = begin;
    Bool isShown = false;
};
