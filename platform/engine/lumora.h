// The render engine's interface.
#pragma once

#include <cstdint>

namespace Lumora {

struct ApiInfo {
    static const char* lumoraName();
    static std::int32_t lumoraVersion();
};

} // namespace Lumora
