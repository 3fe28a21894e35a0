// The node that all geometry of the scene hangs on, and what its inputs hold.
#pragma once

#include "lumora.h"

#include <cstdint>

namespace mainGroupInput {
enum : std::int32_t {
    lights = 0,
    firstGroup = 1, // of the four object groups
    instances = 5,
    particles = 6,
    hair = 7,
    count,
};
}

// On the scene's render target; null before a send.
Lumora::ApiNode* getMainGroup();
