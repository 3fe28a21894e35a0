// Transforms and points of moving objects, sampled over the shutter interval.
#pragma once

#include "c4d.h"

class MotionProcessor {
public:
    void clear();
};
