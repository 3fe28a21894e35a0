// Host and engine, as the module knows them; precompiled for every unit. The few that draw include Blend2D.
#pragma once

#include "c4d.h"
#include "lumora.h"
