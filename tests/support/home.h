// Where a test or benchmark runs: beside the build that it belongs to, in a home folder of its own.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>

// Found at run time: with a path compiled in, no two builds could share what the compiler cache holds.
const std::string kBuild = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path().string();
const std::string kPlugins = kBuild + "/plugins/";

class TestHome {
public:
    TestHome() {
        path = (std::filesystem::temp_directory_path() / "test-XXXXXX").string();
        if (!mkdtemp(path.data())) std::abort();
        setenv("LUMORA_HOME", path.c_str(), 1); // where the engine keeps its files
    }
    ~TestHome() {
        std::error_code error;
        std::filesystem::remove_all(path, error);
    }
    TestHome(const TestHome&) = delete;
    TestHome& operator=(const TestHome&) = delete;

    std::string path;
};
