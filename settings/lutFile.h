// LUT files, before the engine gets them: it renders without those that it cannot read.
#pragma once

#include "c4d.h"

String findLutFault(const Filename& file); // empty: none
