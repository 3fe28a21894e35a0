// The host's clock, which tests can move on.
#pragma once

#include "c4d/system.h"

void advanceClock(Float64 milliseconds);
