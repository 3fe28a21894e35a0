#pragma once

#include <string>

namespace Lumora {

void logLine(const std::string& text); // of the engine: goes to the log callbacks

} // namespace Lumora
