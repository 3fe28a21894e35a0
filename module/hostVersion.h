// The host version that this build of the module belongs to.
#pragma once

#include <cstdint>

extern const std::int32_t kHostVersion; // thousands count: 2023000 accepts 2023000 to 2023999
extern const char* const kHostVersionText;
