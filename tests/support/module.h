// What tests of the module read from its files.
#pragma once

#include <fstream>
#include <sstream>
#include <string>

#include "core/log.h"

inline std::string readFile(const std::string& path) {
    std::ostringstream text;
    text << std::ifstream(path).rdbuf();
    return text.str();
}

// The log file without what was in it at the last call.
inline std::string newLog() {
    static std::size_t read = 0;
    const std::string log = readFile(getLogPath().GetString().ToUtf8());
    return log.substr(std::exchange(read, log.size()));
}
