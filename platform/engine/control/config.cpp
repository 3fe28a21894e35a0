#include "control/config.h"

#include <cstdlib>
#include <fstream>
#include <random>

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
    // The old file stays until the new one is whole. Each process writes beside it by itself.
    const std::filesystem::path path = configFolder() / (std::string(group) + ".conf"),
                                partial = path.string() + "." + std::to_string(std::random_device()()) + ".part";
    std::ofstream file(partial, std::ios::trunc);
    for (const auto& [name, value] : config) file << name << '=' << value << '\n';
    file.close();
    std::error_code error;
    if (file.good()) std::filesystem::rename(partial, path, error);
    if (file.good() && !error) return true;
    std::filesystem::remove(partial, error);
    return false;
}

} // namespace Lumora
