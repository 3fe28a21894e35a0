// Loops whose items run side by side.
#pragma once

#include "c4d/types.h"

#include <functional>

// Runs body(i) for every index from first to last, and returns when all are done. Neighbouring items share a job, the
// last job takes the rest; one job runs on the calling thread.
void ParallelFor(Int32 first, Int32 last, const std::function<void(Int32)>& body);
