#include "core/files/wholeFile.h"

#include "core/log.h"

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

Bool setAsideDamaged(const Filename& file) {
    const Filename kept = file.GetString() + ".bad";
    std::error_code error;
    std::filesystem::rename(toPath(file), toPath(kept), error);
    warn(nullptr, file.GetString() + " is damaged. " +
                      (error ? String("It could not be moved away") : "It is kept as " + kept.GetFileString()));
    return !error;
}
