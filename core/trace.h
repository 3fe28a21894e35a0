// Traces for whoever looks for a fault: only with every category in the log mask.
#pragma once

#include "core/log.h"

inline Bool isTracing() {
    constexpr Int32 kAll = 0xffff;
    return logMask == kAll;
}
