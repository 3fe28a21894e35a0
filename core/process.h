// Processes of this machine, told apart by their numbers.
#pragma once

#include "c4d.h"

Int64 getProcessId();
Bool isProcessAlive(Int64 id); // false too for those of other users
