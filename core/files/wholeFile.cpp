#include "core/files/wholeFile.h"

#include <filesystem>

static std::filesystem::path toPath(const Filename& name) {
    const std::string text = name.GetString().ToUtf8();
    return std::u8string(text.begin(), text.end());
}

Filename getFreshFile(const Filename& file) {
    return file.GetString() + ".new";
}

Bool replaceByFresh(const Filename& file) {
    std::error_code error;
    std::filesystem::rename(toPath(getFreshFile(file)), toPath(file), error);
    return !error;
}
