// A run that died leaves its log and files to the next one.
#include "core/files/sessionLog.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <unistd.h>

#include "tests/support/host.h"

namespace fs = std::filesystem;

class SessionLogTest : public HostTest {
protected:
    const fs::path base = GeGetC4DPath(hostFolder::startupWriteFolder).GetString().ToUtf8();
    const fs::path log = base / "c4dlumoralog.txt", reports = base / "_bugreports", archives = reports / "lumora";

    // `modified`: local time of today's noon plus so many seconds.
    static void write(const fs::path& path, const std::string& text, Int32 modified = 0) {
        fs::create_directories(path.parent_path());
        std::ofstream(path) << text;
        std::tm noon{.tm_mday = 5, .tm_mon = 0, .tm_year = 123};
        noon.tm_hour = 12, noon.tm_isdst = -1;
        const auto time = std::chrono::system_clock::from_time_t(std::mktime(&noon) + modified);
        fs::last_write_time(path, std::chrono::file_clock::from_sys(time));
    }

    static std::vector<std::string> names(const fs::path& folder, const std::string& part) {
        std::vector<std::string> found;
        std::error_code error;
        for (const auto& entry : fs::directory_iterator(folder, error))
            if (const std::string name = entry.path().filename().string(); name.find(part) != name.npos)
                found.push_back(name);
        std::ranges::sort(found);
        return found;
    }

    // Names in a zip file, from the entries of its directory.
    static std::vector<std::string> packed(const fs::path& zip) {
        std::ifstream file(zip, std::ios::binary);
        const std::string bytes{std::istreambuf_iterator<char>(file), {}};
        std::vector<std::string> found;
        for (std::size_t at = 0; (at = bytes.find("PK\x01\x02", at)) != bytes.npos; at += 46)
            found.push_back(bytes.substr(at + 46, UInt8(bytes[at + 28]) + 256 * UInt8(bytes[at + 29])));
        return found;
    }

    Bool check() {
        std::atomic<Bool> crashed = true;
        checkLastSessionLog(crashed);
        return crashed;
    }
};

// From noon to ten seconds after it.
static const std::string kLog = "[2023-01-05 12:00:00][1] Register LumoraLive\n[2023-01-05 12:00:10][1] ApiUpdate\n";

TEST_F(SessionLogTest, OnlyAnUnfinishedLogIsACrash) {
    EXPECT_FALSE(check()); // the first start
    write(log, kLog + "[2023-01-05 12:00:11][1] All closed\n");
    EXPECT_FALSE(check());
    EXPECT_FALSE(fs::exists(archives));
    write(log, kLog);
    EXPECT_TRUE(check());
    write(log, "");
    EXPECT_TRUE(check());
}

// The process that started the tests stands for another host.
TEST_F(SessionLogTest, HostsSideBySideHaveALogEach) {
    const auto logOf = [](Int64 process) {
        return "[2023-01-05 12:00:00][0] Process:" + std::to_string(process) + "\n";
    };
    constexpr Int64 kGone = 99999999;
    write(log, logOf(kGone));
    EXPECT_EQ(findSessionLog().GetString().ToUtf8(), log.string());
    EXPECT_TRUE(check());
    fs::remove_all(archives);
    write(log, logOf(getppid()));
    const fs::path second = findSessionLog().GetString().ToUtf8();
    EXPECT_NE(second, log);
    EXPECT_FALSE(check());
    write(second, logOf(kGone)); // it crashed, and what the first one uses stays
    EXPECT_EQ(findSessionLog().GetString().ToUtf8(), second.string());
    EXPECT_FALSE(check());
    EXPECT_EQ(names(archives, "bugreport").size(), 1u);
    write(log, logOf(kGone) + "All closed\n"); // nobody runs: the crash is looked at first
    EXPECT_EQ(findSessionLog().GetString().ToUtf8(), second.string());
    EXPECT_TRUE(check());
}

TEST_F(SessionLogTest, FilesOfTheRunArePacked) {
    write(log, kLog, 10);
    write(reports / "a.txt", "last second", 10);
    write(reports / "b.txt", "too late", 11);
    write(reports / "c.zip", "zip", 5);
    write(reports / "d.png", "no report", 5);
    write(reports / "e.c4d", std::string(999999, 'x'), 5);
    write(reports / "f.c4d", std::string(1000000, 'x'), 5);
    ASSERT_TRUE(check());

    const auto made = names(archives, "bugreport");
    ASSERT_EQ(made.size(), 1u);
    std::vector<std::string> expected = {"a.txt", "c.zip", "e.c4d", "c4dlumoralog.txt"};
    if (GetFreeSpace("c:") <= 5'000'000'000) std::erase(expected, "e.c4d");
    EXPECT_EQ(packed(archives / made[0]), expected);

    const fs::path report = reports / "z.zip"; // which is not packed itself
    createBugReport(report.c_str());
    EXPECT_EQ(packed(report), (std::vector<std::string>{"c.zip", "c4dlumoralog.txt", "lumora/" + made[0]}));
    EXPECT_TRUE(consoleLines().back().StartsWith("datFn:"));
}

TEST_F(SessionLogTest, OldArchivesAndLogsGo) {
    const auto numbered = [&](const char* start, Int32 number) {
        return archives / (start + std::to_string(1000 + number));
    };
    for (Int32 i = 0; i < 25; ++i) write(numbered("bugreport_", i), "", i);
    for (Int32 i = 0; i < 8; ++i) write(numbered("c4dlumoralog_", i), "", i);
    write(log, kLog);
    ASSERT_TRUE(check());
    const auto left = names(archives, "bugreport");
    ASSERT_EQ(left.size(), 21u); // with the new one
    EXPECT_EQ(left[0], "bugreport_1005");
    EXPECT_EQ(names(archives, "c4dlumoralog").front(),
              "c4dlumoralog_1005"); // not newer than the last archive that went

    fs::remove_all(archives);
    for (Int32 i = 0; i < 600; ++i) write(numbered("c4dlumoralog_", i), "");
    ASSERT_TRUE(check());
    const auto logs = names(archives, "c4dlumoralog");
    ASSERT_EQ(logs.size(), 512u);
    EXPECT_EQ(logs[0], "c4dlumoralog_1088");
}

TEST(LogTimeTest, IsReadFromItsBrackets) {
    const auto text = [](const char* line) { return parseLogTime(textBetween(line, '[', ']')).Format("%F %T"); };
    EXPECT_EQ(text("[2023-01-05 10:11:12][1] a"), "2023-01-05 10:11:12");
    for (const char* line : {"", "[", "no time", "[2023-01-05]", "[ 10:11:12]", "2023-01-05 10:11:12]["})
        EXPECT_EQ(text(line), "2000-01-01 00:00:00") << line;
}
