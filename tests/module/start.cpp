// The controller from its registration to the last line of its log.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <regex>
#include <thread>

#include "catalogues/nodeCatalog.h"
#include "core/dialogs.h"
#include "core/engine/engineOwner.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "core/log.h"
#include "core/pluginPrefs.h"
#include "gui/nodeChoice.h"
#include "render/aovs/aovTable.h"
#include "tests/support/host.h"
#include "tests/support/module.h"
#include "viewer/renderDialog.h"

using LiveStartTest = ModuleTest;

TEST_F(LiveStartTest, AovsAndFirstPresets) {
    ASSERT_GT(aovTables->infos.size(), 9u);
    EXPECT_EQ(Int32(aovTables->infos.front().aovType), 185);
    EXPECT_EQ(Int32(aovTables->infos[9].aovType), 191); // the filter, behind what it filters
    EXPECT_EQ(Int32(aovTables->infos.back().aovType), 202);

    std::string presets;
    for (const AovPreset& preset : aovTables->presets) {
        presets += preset.name.ToUtf8() + ":";
        for (const AovInfo& info : preset.infos)
            presets += " " + std::to_string(Int32(info.aovType)) + "/" + std::to_string(info.subValue);
        presets += "\n";
    }
    EXPECT_EQ(presets, "Beauty surface: 188/0 196/0 197/0 222/0 229/0 238/0 244/0\n"
                       "Light passes: 205/0 205/1 205/2 205/3 205/4 205/5 205/6 205/7 205/8 205/9 205/10\n"
                       "Denoised passes: 190/0 194/0 224/0 228/0 232/0 195/0 247/0 249/0\n");
}

TEST_F(LiveStartTest, OtherPluginsReadTheVersion) {
    BaseContainer stamp;
    ASSERT_TRUE(GetWorldPluginData(worldData::versionStamp, stamp));
    EXPECT_EQ(stamp.GetInt32(5000), 12000007);
    EXPECT_EQ(stamp.GetString(5001), "2022.1-RC1-[r2]");
    EXPECT_EQ(stamp.GetInt32(5002), 12000007);
}

TEST_F(LiveStartTest, LogNamesModuleEngineAndMachine) {
    const std::string log = newLog();
    for (const char* line :
         {R"(\[1\] Register LumoraLive\n)", R"(\[0\] Loaded Lumora DLL:.+  version:12000007  SDK:2022.1 RC 1\n)",
          R"(Lumora X for Cinema 4D 2022.1-RC1-\[r2\]  built for:20230   C4D vers:2023\d{3}\n)",
          R"(C4D:2023\d{3}  comp:\[.*\]  OS:\[\d\] .*  versType:0\n)",
          R"(CPU:\[.*\]  speed:[\d.]+ GHz  numOfCpu:\d+(Ht)?\n)", R"(Plugins:\[.*\]\n)"})
        EXPECT_TRUE(std::regex_search(log, std::regex(line))) << line << "\n" << log;
}

TEST_F(LiveStartTest, EndIsLoggedOnceAndNothingIsAsked) {
    const std::string path = getLogPath().GetString().ToUtf8();
    newLog();
    session.End();
    const std::string log = readFile(path);
    std::string lines;
    for (const char* line : {"closeLumoraLive\n", "closeAll\n", "Stopping threads [OK]\n", "All closed\n"}) {
        const std::size_t at = log.find(std::string("[1] ") + line);
        ASSERT_NE(at, log.npos) << line;
        EXPECT_EQ(log.find(std::string("[1] ") + line, at + 1), log.npos) << line;
        lines += line;
    }
    EXPECT_TRUE(log.ends_with("All closed\n"));
    EXPECT_TRUE(askedQuestions().empty());
}

namespace {

struct Viewer : RenderDialog {
    Bool CreateLayout() override { return AddStaticText(stateText, 0, 100, 10, "") != nullptr; }
};

} // namespace

TEST_F(LiveStartTest, ViewerNamesTheState) {
    auto viewer = std::make_shared<Viewer>();
    renderDlg = viewer;
    viewer->Open(dialogType::DLG_TYPE_ASYNC, 1029499);
    const auto shown = [&](Int32 state) {
        liveController->renderState = state;
        liveController->showStateName();
        return bench::look(*viewer, 10609).text;
    };
    EXPECT_EQ(shown(2), ""); // the engine does not run
    engineStarted = true;
    const std::pair<Int32, const char*> states[] = {{1, " [READY] "},     {2, " [READY] "}, {4, " [EXPORTING] "},
                                                    {5, " [RENDERING] "}, {7, " [IDLE] "},  {3, " [IDLE] "},
                                                    {6, " [FINISHED] "}};
    for (const auto& [state, text] : states) EXPECT_EQ(shown(state), text);
    engineStarted = false;
    renderDlg = nullptr;
}

TEST_F(LiveStartTest, TheNodeEditorOffersScriptsThatCameMeanwhile) {
    pluginPrefs->oslScriptPath = home.path + "/scripts";
    std::filesystem::create_directories(home.path + "/scripts/own");
    std::ofstream(home.path + "/scripts/own/late.osl") << "shader late(output color result = 0) {}";
    openWindow(nodeEditorWindow);
    EXPECT_TRUE(std::ranges::count(*nodeCatalog, String("own/late.osl"), &NodeCatalogEntry::scriptPath));
}

// ---- The end during a send

using LiveEndThreadsTest = ModuleTest;

TEST_F(LiveEndThreadsTest, EndWaitsForTheSendThatItBreaksOff) {
    liveController->renderState = stateExporting;
    std::atomic<Bool> ended = false;
    std::atomic<Bool> begun = false;
    std::thread send([&] {
        const EngineClaim claim(EngineOwner::liveRender);
        begun = true;
        while (!sendAborted || !cancelExport) GeSleep(1);
        GeSleep(50);
        ended = true;
    });
    while (!begun) GeSleep(1);
    session.End();
    EXPECT_TRUE(ended);
    send.join();
    ASSERT_EQ(askedQuestions().size(), 1u);
    EXPECT_EQ(askedQuestions()[0].text,
              "Update of Lumora Scene is still in progress.\nIt will be forced to be closed.");
}

// ---- When the host refuses something

class RefusedTest : public HostTest, public testing::WithParamInterface<std::pair<Int32, std::string>> {};
INSTANTIATE_TEST_SUITE_P(Ids, RefusedTest,
                         testing::Values(std::pair(1029499, "Lumora Render register ERROR!!!!"),
                                         std::pair(1029770, "Register CONVERT_MATERIALS ERROR!!!!"),
                                         std::pair(1029500, "Register MESSAGEPLUGIN ERROR!!!!")));

TEST_P(RefusedTest, StartGoesOnAndSaysSo) {
    refuseRegistration(GetParam().first);
    load("c4dLumora-R27");
    EXPECT_NE(newLog().find(GetParam().second), std::string::npos);
    EXPECT_TRUE(std::ranges::count(registrations(), 1056545, &Registration::id)); // one of the last
}

TEST_F(HostTest, ClassThatIsRefusedStopsTheStart) {
    refuseRegistration(1029504);
    String error;
    EXPECT_FALSE(session.LoadPlugin(Filename(kPlugins + "c4dLumora-R27"), error));
    EXPECT_EQ(registrations().back().id, 1029524); // the one before it
    session.End();
}

TEST_F(HostTest, StartGoesOnWithoutALogFile) {
    std::filesystem::create_directory(home.path + "/c4dlumoralog.txt");
    load("c4dLumora-R27");
    EXPECT_TRUE(getLogPath().IsEmpty());
    EXPECT_TRUE(std::ranges::any_of(
        consoleLines(), [](const String& line) { return line.StartsWith("Couldn't created the log file:"); }));
}
