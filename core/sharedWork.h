// Loops on all cores whose work may fail. An exception must not leave a thread of the host.
#pragma once

#include "c4d.h"

#include <functional>

// As ParallelFor. What one item throws is thrown here once all threads are done; the items that are left are not run.
void shareWork(Int32 first, Int32 last, const std::function<void(Int32)>& work);
