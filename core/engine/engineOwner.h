// Who works with the engine and the scene in it. Whoever does claims it for as long as it takes, and gives it back with
// the claim. Nothing waits for it on the GUI thread: what the live render is asked for meanwhile is refused, or noted
// for its next start.
#pragma once

#include "c4d.h"

#include <functional>

enum class EngineOwner : Int32 {
    nobody,
    liveRender,  // for a moment: it sends, follows edits or clears up
    finalFrames, // on the host's render thread
    exportJob,   // step by step on the GUI thread
};

EngineOwner getEngineOwner();
Bool isEngineFree(); // nobody is at work
Bool isEngineLent(); // to final frames or an export, or about to be
// For the GUI thread: `read` may look at what final frames write. It is left out while they have the engine, and they
// wait for its end.
void readBesideFinalFrames(const std::function<void()>& read);
const char* describeEngineOwner(); // for the user; null while it is not lent

class EngineClaim {
public:
    EngineClaim() = default;
    // False: somebody else has it. The live render's own steps may claim it again, one within the other.
    explicit EngineClaim(EngineOwner owner);
    // For other threads than the GUI's: waits until the live render has done its step.
    static EngineClaim waitFor(EngineOwner owner, const std::function<Bool()>& isCancelled);
    ~EngineClaim() { giveBack(); }
    EngineClaim(EngineClaim&& other) noexcept;
    EngineClaim& operator=(EngineClaim&& other) noexcept;

    explicit operator bool() const { return depth > 0; }
    Bool isOutermost() const { return depth == 1; } // and not within another step, whose scene may be half there
    void giveBack();

private:
    Int32 depth = 0;
};
