#include "platform/host/program/resources.h"

#include <dlfcn.h>

#include <filesystem>

const std::string& libraryFolder() {
    static const std::string folder = [] {
        Dl_info info{};
        dladdr(reinterpret_cast<const void*>(&libraryFolder), &info);
        return std::filesystem::absolute(info.dli_fname ? info.dli_fname : ".").parent_path().string();
    }();
    return folder;
}

const std::string& hostResources() {
    static const std::string folder = (std::filesystem::path(libraryFolder()).parent_path() / "res").string();
    return folder;
}
