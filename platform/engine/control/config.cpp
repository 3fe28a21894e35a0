#include "control/config.h"

#include <cstdlib>
#include <fstream>

namespace Lumora {

std::filesystem::path configFolder() {
    const auto variable = [](const char* name) {
        const char* value = std::getenv(name);
        return std::filesystem::path(value ? value : "");
    };
    std::error_code error;
    if (const std::filesystem::path chosen = variable("LUMORA_HOME"); !chosen.empty()) {
        std::filesystem::create_directories(chosen, error);
        return chosen;
    }
#ifdef _WIN32
    std::filesystem::path folder = variable("APPDATA");
#else
    std::filesystem::path folder = variable("XDG_CONFIG_HOME");
    if (folder.empty() && !variable("HOME").empty()) folder = variable("HOME") / ".config";
#endif
    if (folder.empty()) folder = std::filesystem::temp_directory_path(error);
    folder /= "Lumora";
    std::filesystem::create_directories(folder, error);
    return folder;
}

Config readConfig(const char* group) {
    Config config;
    std::ifstream file(configFolder() / (std::string(group) + ".conf"));
    for (std::string line; std::getline(file, line);)
        if (const std::size_t equals = line.find('='); equals != line.npos)
            config[line.substr(0, equals)] = line.substr(equals + 1);
    return config;
}

bool writeConfig(const char* group, const Config& config) {
    std::ofstream file(configFolder() / (std::string(group) + ".conf"), std::ios::trunc);
    for (const auto& [name, value] : config) file << name << '=' << value << '\n';
    file.close();
    return file.good();
}

} // namespace Lumora
