// Starts the host for a test, with a home folder of its own that goes with it.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/host/testing.h"

const std::string kPlugins = LUMORA_PLUGIN "/../"; // the plug-in folders of the build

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

// The host without a plug-in.
class HostTest : public testing::Test {
protected:
    explicit HostTest(SessionOptions options = {}) : session(below(home, std::move(options))) {}

    // A plug-in folder of the build, by name.
    void load(const std::string& plugin) {
        String error;
        ASSERT_TRUE(session.LoadPlugin(Filename(kPlugins + plugin), error)) << error.ToUtf8();
    }

    TestHome home;
    Session session; // ends before its folder goes

private:
    static SessionOptions below(const TestHome& home, SessionOptions options) {
        options.home = Filename(home.path);
        return options;
    }
};

// The host with the module, as a user has it after the start.
class ModuleTest : public HostTest {
protected:
    using HostTest::HostTest;
    void SetUp() override { load("c4dLumora-R27"); }
};
