// Starts the host for a test, with a home folder of its own that goes with it.
#pragma once

#include <gtest/gtest.h>

#include "platform/host/testing.h"
#include "tests/support/home.h"

#include <fstream>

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
    // From a file; it becomes the active document.
    static void openFile(const std::string& path) {
        String error;
        ASSERT_TRUE(LoadFile(Filename(path), &error)) << error.ToUtf8();
    }
    void openText(const char* scene) const {
        const std::string path = home.path + "/scene.c4d";
        std::ofstream(path) << scene;
        openFile(path);
    }
};
