// The turns of the GUI thread: events, timers, and what follows a change of the document.
#pragma once

#include "c4d/container.h"
#include "c4d/messages.h"

// One turn: the events posted so far, due timers, and the update when the document has changed. True when there was
// something to do.
Bool runTurn();
// The document has changed, or the GUI thread has posted something itself. Timers and other threads do not count.
Bool hasOwnWork();

// Milliseconds until something is due, 0 when it is already.
Float64 timeToNextTurn();
// Sleeps until then, or until another thread posts something.
void waitForTurn(Float64 atMost);

void dropEvents(); // when the host ends

// Counts up with every core message that is delivered.
UInt64 coreMessageNumber();
