// What the host watches about threads.
#pragma once

#include "c4d/thread.h"

void adoptGuiThread(); // the calling thread is the GUI thread from now on

// Threads whose object was deleted while Main still ran: a fault of the plug-in, since the members that Main uses were
// gone by then.
Int32 lateThreads();
