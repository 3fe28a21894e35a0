// Ids of things by their names, as compositing programs expect them in mattes.
#pragma once

#include <cstdint>
#include <string_view>

namespace Lumora::Render {

std::uint32_t hashName(std::string_view name);

} // namespace Lumora::Render
