// Who sees which message, and that eight threads can write, lock and update at once.
#include "core/log.h"

#include "core/engine/apiUpdate.h"
#include "core/engineLock.h"
#include "core/flags.h"
#include "tests/support/host.h"
#include "tests/support/module.h"

#include <filesystem>
#include <regex>
#include <thread>

using LogTest = ModuleTest;

// Log entries with their time stamps taken away.
static std::string entries() {
    return std::regex_replace(newLog(), std::regex(R"(\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\])"), "");
}

TEST_F(LogTest, MaskDecidesWhoSeesAMessage) {
    const struct {
        const char* name;
        Int32 mask;
        void (*write)();
        const char* file;
        std::size_t console, status;
    } cases[] = {
        {"always, off", 0, [] { logMsg(LOG_ALWAYS, "a"); }, "", 1, 1},
        {"materials, off", 0, [] { logMsg(LOG_MAT, "a"); }, "", 0, 0},
        {"materials, render", LOG_RENDER, [] { logMsg(LOG_MAT, "a"); }, "", 0, 0},
        {"render", LOG_RENDER, [] { logMsg(LOG_RENDER, "a"); }, "[1] a\n", 1, 1},
        {"status", LOG_RENDER, [] { logStatus("a"); }, "[1] a\n", 0, 1},
        {"status twice", LOG_RENDER | LOG_STATUS, [] { logStatus("a"); }, "[512] a\n[1] a\n", 1, 2},
        {"print", LOG_RENDER, [] { logPrint("a"); }, "[0] a\n", 1, 0},
        {"print, off", 0, [] { logPrint("a"); }, "", 1, 0},
        {"warning, off", 0, [] { warn(nullptr, "a"); }, "[0] a (warning)\n", 1, 0},
        {"failure, off", 0, [] { reportFailure("a"); }, "[0] a (failed)\n", 1, 0},
        {"without time", LOG_RENDER, [] { writeLog(LOG_RENDER, false, "a\n"); }, "a\n", 0, 0},
        {"engine", LOG_RENDER, [] { engineLogCallback(1, "a"); }, "[1] LMR:a\n", 1, 1},
        {"engine, off", 0, [] { engineLogCallback(1, "a"); }, "", 0, 0},
        {"empty engine", LOG_RENDER, [] { engineLogCallback(0, nullptr); }, "", 0, 0},
    };
    entries();
    for (const auto& [name, mask, write, file, console, status] : cases) {
        SCOPED_TRACE(name);
        logMask = mask;
        clearConsole();
        const std::size_t shownBefore = statusTexts().size();
        write();
        EXPECT_EQ(entries(), file);
        EXPECT_EQ(consoleLines().size(), console);
        EXPECT_EQ(statusTexts().size() - shownBefore, status);
        EXPECT_TRUE(!status || statusBar().text.StartsWith("Lumora:"));
    }
}

TEST_F(LogTest, LongEntriesAreCutAndAMissingFileIsReported) {
    entries();
    writeLog(LOG_RENDER, false, String(3000, U'x'));
    EXPECT_EQ(entries().size(), 2000u);

    const std::string path = getLogPath().GetString().ToUtf8();
    std::filesystem::remove(path);
    std::filesystem::create_directory(path);
    clearConsole();
    writeLog(LOG_RENDER, false, "a");
    EXPECT_EQ(consoleLines(), std::vector<String>({"Log write error:" + String(path)}));
}

// ---- Engine lock and guarded update

using EngineGuardTest = ModuleTest;

TEST_F(EngineGuardTest, LockIsHadByOneAndGivenUpAfterASecond) {
    EngineLock& lock = engineLock;
    {
        const EngineGuard first(lock);
        ASSERT_TRUE(first);
        clearConsole();
        EXPECT_FALSE(EngineGuard(lock));
        EXPECT_EQ(consoleLines(), std::vector<String>({"lock failed..."}));
        EXPECT_TRUE(lock.busy); // still the first one's
    }
    EXPECT_TRUE(EngineGuard(lock));
    EXPECT_FALSE(lock.busy);
}

// ---- Threads

using LogThreadsTest = ModuleTest;

TEST_F(LogThreadsTest, EightThreadsLogUpdateAndLockAtOnce) {
    constexpr Int32 kThreads = 8, kTurns = 40;
    ASSERT_TRUE(Lumora::apiMode_Shared_start());
    engineStarted = true; // the module stops it
    entries();
    std::atomic<Int32> inside = 0, locked = 0, updated = 0;
    std::vector<std::thread> threads;
    for (Int32 id = 0; id < kThreads; ++id) {
        threads.emplace_back([&, id] {
            const String mark = "<" + String(50, char32_t(U'a' + id)) + ">\n";
            for (Int32 turn = 0; turn < kTurns; ++turn) {
                writeLog(LOG_RENDER, true, mark);
                if (const EngineGuard guard(engineLock); guard) {
                    EXPECT_EQ(++inside, 1);
                    --inside;
                    ++locked;
                }
                updated += ApiUpdate("test");
            }
        });
    }
    for (std::thread& thread : threads) thread.join();

    EXPECT_GT(locked, 0);
    EXPECT_GT(updated, 0);
    Int32 whole = 0;
    const std::string log = entries();
    const std::regex entry(R"(\[1\] <([a-h])\1{49}>\n)");
    for (std::sregex_iterator it(log.begin(), log.end(), entry), end; it != end; ++it) ++whole;
    EXPECT_EQ(whole, kThreads * kTurns);
}
