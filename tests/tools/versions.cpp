// The check for newer versions, with a script that stands in for the download.
#include "core/dialogs.h"
#include "core/messages.h"
#include "tests/support/host.h"
#include "tools/versionDialog.h"

#include <fstream>
#include <sstream>

namespace {

class VersionTest : public ModuleTest {
protected:
    void TearDown() override {
        onScript(nullptr);
        ModuleTest::TearDown();
    }
    // The page and the number of versions, when the server answers so.
    std::pair<std::string, Int32> check(const std::string& list) {
        const std::string folder = GeGetC4DPath(hostFolder::startupWriteFolder).GetString().ToUtf8();
        onScript([&](const String& code) {
            EXPECT_TRUE(code.Contains("https://"));
            if (!list.empty()) std::ofstream(folder + "/updates2020.txt") << list;
        });
        const Int32 count = checkNewVersions(String(folder + "/test.html"));
        std::stringstream page;
        page << std::ifstream(folder + "/test.html").rdbuf();
        return {page.str(), count};
    }
};

std::string version(const std::string& number, const std::string& title, const std::string& more = {}) {
    return "<version><number>" + number + "</number><title>" + title + "</title>" + more + "</version>\n";
}

} // namespace

TEST_F(VersionTest, NewerOnesAreListedAndShownAsText) {
    const auto [page, count] = check(
        version("12000006", "old") + version("12000007", "2022.1-RC1-[r2]") + version("x", "none") +
        version("12000008", "<script>new</script>",
                "<plink>javascript:alert()</plink><changes><feature>a "
                "<b>b</b></feature><feature><img></feature></changes>") +
        version("12000009", "newest", "<plink>https://forum.example/1</plink><slink>https://forum.example/2</slink>"));
    EXPECT_EQ(count, 2);
    for (const char* text : {"There are newer versions", "&lt;script&gt;new", "<li>a <b>b</b></li>", "&lt;img&gt;",
                             "href=\"https://forum.example/1\"", "href=\"https://forum.example/2\" download target="})
        EXPECT_NE(page.find(text), std::string::npos) << text;
    for (const char* text : {"<script>", "javascript:", "old"}) EXPECT_EQ(page.find(text), std::string::npos) << text;
}

TEST_F(VersionTest, WithoutAnAnswerThereIsAConnectionError) {
    EXPECT_EQ(check(version("12000008", "new")).second, 1);
    const auto [page, count] = check({}); // the script cannot run: the old list does not count
    EXPECT_EQ(count, 0);
    EXPECT_NE(page.find("Connection error!"), std::string::npos);
}

TEST_F(VersionTest, NewerOnesAreAnnouncedWhileTheUserWorks) {
    const std::string folder = GeGetC4DPath(hostFolder::startupWriteFolder).GetString().ToUtf8();
    onScript([&](const String&) { std::ofstream(folder + "/updates2020.txt") << version("12000008", "new"); });
    SpecialEventAdd(privateMessage::startEngine);
    bench::settle();
    EXPECT_FALSE(bench::findWindow(versionWindow));
    bench::runFor(10000);
    EventAdd();
    bench::settle();
    EXPECT_TRUE(bench::findWindow(versionWindow));
}
