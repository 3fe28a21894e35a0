// The three interfaces through which the module reaches the outside; precompiled for every unit.
#pragma once

#include "blend2d.h"
#include "c4d.h"
#include "lumora.h"
