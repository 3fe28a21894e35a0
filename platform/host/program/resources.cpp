/*
 * Finds the folder of the library that holds this code, once per process, and derives the resource
 * folder and the paths of libraries loaded on demand from it.
 */
#include "platform/host/program/resources.h"

#include "c4d/system.h"

#include <dlfcn.h>

#include <filesystem>

const std::string& libraryFolder() {
    static const std::string folder = [] {
        Dl_info info{};
        dladdr(reinterpret_cast<const void*>(&libraryFolder), &info);
        // Without a file name from dladdr, "." makes this the working folder.
        return std::filesystem::absolute(info.dli_fname ? info.dli_fname : ".").parent_path().string();
    }();
    return folder;
}

const std::string& hostResources() {
    static const std::string folder = (std::filesystem::path(libraryFolder()).parent_path() / "res").string();
    return folder;
}

const void* loadLibrary(const std::string& library, const char* offer) {
    void* const loaded = dlopen((libraryFolder() + "/lib" + library + ".so").c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!loaded) GePrint(String("Not loaded: ") + dlerror());
    return loaded ? dlsym(loaded, offer) : nullptr;
}
