// What the engine remembers from one run to the next: small texts by name, a file each group.
#pragma once

#include <filesystem>
#include <map>
#include <string>

namespace Lumora {

using Config = std::map<std::string, std::string>;

std::filesystem::path configFolder(); // made when it is missing
Config readConfig(const char* group); // empty when there is none
bool writeConfig(const char* group, const Config& config);

} // namespace Lumora
