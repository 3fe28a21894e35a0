#pragma once

#include <string>

namespace Lumora {

void logLine(const std::string& text);    // of the engine: goes to the log callbacks
void logWarning(const std::string& text); // likewise, each once: what the user should mend
void logFailure(const std::string& text); // likewise, each time: what he asked for and does not get

} // namespace Lumora
