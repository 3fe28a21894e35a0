// A started engine with a home and a temporary folder of its own.
#pragma once

#include "lumora.h"
#include "testing.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

namespace Lumora {

// Gives each test a started engine that works in a new temporary folder. The constructor points
// LUMORA_HOME and TMPDIR at that folder before the engine starts; the destructor exits the engine
// before it restores TMPDIR and deletes the folder. Tests make nodes in the root graph and poll
// with waitFor.
class StartedEngine : public testing::Test {
protected:
    StartedEngine() {
        // mkdtemp replaces the six X in place, so it needs a writable string.
        std::string name = (temporary / "lumora-test-XXXXXX").string();
        folder = mkdtemp(name.data());
        setenv("LUMORA_HOME", folder.c_str(), 1);
        setenv("TMPDIR", folder.c_str(), 1);
        unsetenv("OCIO");
        EXPECT_TRUE(apiMode_Shared_start());
        root = ApiProjectManager::rootNodeGraph();
    }
    ~StartedEngine() override {
        apiMode_Shared_exit();
        setenv("TMPDIR", temporary.c_str(), 1);
        std::filesystem::remove_all(folder);
    }

    std::string file(const char* name) const { return (folder / name).string(); }
    ApiNode* make(NodeType type, bool configure = true) { return ApiNode::create(type, root, configure); }

    // Polls as the module does; false after ten seconds.
    template <class Done>
    static bool waitFor(const Done& done) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        while (!done()) {
            if (std::chrono::steady_clock::now() > end) return false;
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return true;
    }

    // Initialised before the constructor body changes TMPDIR, so the destructor can put the old
    // location back.
    const std::filesystem::path temporary = std::filesystem::temp_directory_path();
    std::filesystem::path folder;
    ApiRootNodeGraph* root = nullptr;
};

} // namespace Lumora
