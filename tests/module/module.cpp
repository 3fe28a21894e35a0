// What the host gets from the module when it loads it.
#include "tests/support/host.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>

#include "core/engine/deviceManager.h"
#include "core/exportWish.h"
#include "core/flags.h"
#include "core/liveRender.h"
#include "platform/engine/testing.h"

namespace {

struct Group {
    std::string kind;
    std::vector<Int32> ids;
};
// Documents, layouts and palettes of users hold these numbers.
// clang-format off
const Group kRegistered[] = {
    {"command", {1029499, 1029770, 1031193, 1031195}},
    {"message", {1029500}},
    {"command", {1033863, 1050513, 1033864, 1033865, 1033866, 1033867, 1033868, 1033869, 1051569, 1033870,
     1033872, 1035275, 1033871, 1033893, 1033894, 1054246, 1041569, 1033895, 1040116, 1040117, 1040118, 1053359,
     1058815, 1036589, 1037329, 1033873, 1035351, 1037665, 1033896, 1033954, 1033955, 1033956, 1050444, 1050447,
     1050462, 1050448, 1056716, 1056475, 1058335, 1031194}},
    {"scene hook", {1030798}},
    {"tag", {1029526}},
    {"video post", {1029525}},
    {"material", {1029622}},
    {"tag", {1029524}},
    {"shader", {1029504, 1029507, 1029506, 1029508, 1029503, 1029518, 1029522, 1033698, 1039681, 1029523,
     1029505, 1029511, 1029512, 1029517, 1029515, 1029516, 1029514}},
    {"material", {1029623}},
    {"shader", {1058775}},
    {"material", {1056989, 1057003}},
    {"shader", {1057004, 1058853, 1057005, 1057007, 1057006, 1059719}},
    {"material", {1058763}},
    {"shader", {1058798, 1059470, 1059770, 1059806, 1060156, 1060157, 1060155, 1060175, 1029510, 1029509,
     1029641, 1029642}},
    {"tag", {1029643, 1029754}},
    {"shader", {1029975, 1029520, 1038090, 1030961, 1039678, 1031460}},
    {"tag", {1029603}},
    {"custom GUI", {1030680, 1029945, 1030909}},
    {"shader", {1029513, 1031605, 1051204}},
    {"material", {1054119}},
    {"shader", {1054109, 1036940, 1036942, 1031901, 1032069, 1034143}},
    {"library", {1037965}},
    {"material", {1029501}},
    {"shader", {1038623, 1038877, 1038878, 1038879, 1038882, 1039376, 1039377, 1040369, 1052932, 1053031,
     1053013}},
    {"material", {1040075, 1052933}},
    {"shader", {1039813, 1040143}},
    {"object", {1035792, 1035961, 1050418}},
    {"shader", {1056125, 1056186, 1056188, 1056190, 1056189, 1056191, 1056193}},
    {"object", {1050417, 1059119}},
    {"shader", {1056908, 1056196, 1056192, 1056545}},
};
// clang-format on

std::string output(const std::string& command) {
    std::string text;
    FILE* pipe = popen(command.c_str(), "r");
    for (char part[4096]; pipe && fgets(part, sizeof part, pipe);) text += part;
    if (pipe) pclose(pipe);
    return text;
}

Bool consoleHolds(const String& text) {
    return std::ranges::any_of(consoleLines(), [&](const String& line) { return line.Contains(text); });
}

} // namespace

class HostVersionTest : public testing::TestWithParam<std::pair<std::string, std::string>> {};
INSTANTIATE_TEST_SUITE_P(Hosts, HostVersionTest,
                         testing::Values(std::pair("2023", "c4dLumora-R27"), std::pair("26", "c4dLumora-R26"),
                                         std::pair("25", "c4dLumora-R25")),
                         [](const auto& info) { return "R" + info.param.first; });

TEST_P(HostVersionTest, EveryPluginRegistersInOrder) {
    const auto& [host, folder] = GetParam();
    if (!std::filesystem::exists(kPlugins + folder)) GTEST_SKIP() << "Built for one host only.";

    std::vector<std::string> expected, found;
    for (const Group& group : kRegistered)
        for (const Int32 id : group.ids) expected.push_back(group.kind + " " + std::to_string(id));
    ASSERT_EQ(expected.size(), 145u);

    std::istringstream list(output(kPlugins + "../bin/c4dhost --list --host " + host));
    const std::set<std::string> ownLibraries = {"library 1030680", "library 1029945", "library 1030909"}; // of the GUIs
    for (std::string line; std::getline(list, line);) {
        const std::size_t kindEnd = line.find("  "), idEnd = line.find("  ", kindEnd + 2);
        if (kindEnd == std::string::npos) continue;
        const std::string plugin = line.substr(0, kindEnd) + " " + line.substr(kindEnd + 2, idEnd - kindEnd - 2);
        if (!ownLibraries.contains(plugin)) found.push_back(plugin);
    }
    const auto [now, before] = std::ranges::mismatch(found, expected);
    EXPECT_TRUE(now == found.end() && before == expected.end())
        << "There is " << (now == found.end() ? "nothing" : *now) << " in place of "
        << (before == expected.end() ? "nothing" : *before);
}

// "Save project" closes the scene and opens the saved one.
TEST(HostProgram, RendersTheSceneThatIsOpenInTheEnd) {
    const TestHome home;
    const std::string scene = home.path + "/room.c4d", picture = home.path + "/room.png";
    std::ofstream(scene) << "scene 1\nobject sphere {}";
    output(kPlugins + "../bin/c4dhost --size 20x10 --samples 1 --frame 0 --window 11999 " + home.path +
           "/viewer.png --step 'answer file " + home.path +
           "/project' --step 'menu File' --step 'menu \"Save project...\"' --render " + picture + " " + scene);
    EXPECT_TRUE(std::filesystem::exists(picture));
}

TEST(HostProgram, EntersAColorWhereOneBelongs) {
    const TestHome home;
    const std::string scene = home.path + "/red.c4d", saved = home.path + "/new.c4d";
    std::ofstream(scene) << "scene 1\nmaterial \"Lumora material\" \"Red\" { 2509 = 2516 }";
    const auto enterInto = [&](const char* gadget) { // the group "Albedo" begins with a number
        return output(kPlugins + "../bin/c4dhost --attributes Red --step 'enter " + gadget + " 0,1,0' --save " + saved +
                      " " + scene + " 2>&1");
    };
    EXPECT_NE(enterInto("2518").find("It takes no colour."), std::string::npos);
    EXPECT_FALSE(std::filesystem::exists(saved));
    enterInto("Albedo");
    std::ifstream file(saved);
    const std::string text{std::istreambuf_iterator(file), {}};
    EXPECT_NE(text.find("2515 = (0 1 0)"), text.npos);
}

// The host saves the frames of a film too, which tells how far it came.
TEST(HostProgram, KeepsThePicturesOfAFilmThatEndsEarly) {
    for (const std::string blocked : {"picture0001.png", "film0001.png"}) {
        SCOPED_TRACE(blocked);
        const TestHome home;
        std::filesystem::create_directory(home.path + "/" + blocked);
        std::ofstream(home.path + "/film.c4d") << R"(scene 1
            renderdata { 5016 = 0 5017 = time 0 25 5018 = time 200 25 5076 = 1 5041 = file "./film" }
            object sphere {})";
        const std::string said = output(kPlugins + "../bin/c4dhost --size 20x10 --samples 1 --render " + home.path +
                                        "/picture.png " + home.path + "/film.c4d 2>&1; echo status $?");
        EXPECT_NE(said.find(blocked), std::string::npos) << said;
        EXPECT_TRUE(said.ends_with("status 1\n")) << said;
        EXPECT_TRUE(std::filesystem::is_regular_file(home.path + "/picture0000.png"));
        EXPECT_TRUE(std::filesystem::exists(home.path + "/film0000.png"));
        EXPECT_FALSE(std::filesystem::exists(home.path + "/film0200.png"));
    }
}

TEST(HostProgram, TellsWhichFramesOfAFilmAreMissing) {
    const TestHome home;
    const auto render = [&](const std::string& frames) {
        std::ofstream(home.path + "/film.c4d")
            << "scene 1\nrenderdata { 5016 = 0 " + frames +
                   " videopost 1029525 { 3280 = 1 3291 = 1 3281 = file \"./passes\" } }\nobject sphere {}";
        return output(kPlugins + "../bin/c4dhost --size 20x10 --samples 1 --render " + home.path + "/picture.png " +
                      home.path + "/film.c4d 2>&1; echo status $?");
    };
    for (const char* blocked : {"/passes0001.exr", "/passes0003.exr"})
        std::filesystem::create_directory(home.path + blocked);
    const std::string said = render("5017 = time 0 25 5018 = time 3 25");
    for (const char* frame : {"0000", "0001", "0002", "0003"})
        EXPECT_EQ(said.find(std::string("passes of frame:") + frame) != std::string::npos,
                  std::filesystem::is_directory(home.path + "/passes" + frame + ".exr"))
            << said;
    EXPECT_TRUE(said.ends_with("status 1\n")) << said;
    EXPECT_TRUE(
        render("5017 = time 3 25 5018 = time 1 25").ends_with("the render settings name no frames.\nstatus 1\n"));
}

TEST(HostProgram, StopsAFilmWhenTheUserDoes) {
    const TestHome home;
    std::ofstream(home.path + "/film.c4d")
        << "scene 1\nrenderdata { 5016 = 0 5017 = time 0 25 5018 = time 100000 25 }\nobject sphere {}";
    const std::string command = "echo $$; exec " + kPlugins + "../bin/c4dhost --size 20x10 --samples 1 --render " +
                                home.path + "/picture.png " + home.path + "/film.c4d 2>&1";
    std::signal(SIGINT, SIG_DFL); // shells let what runs in the background ignore it
    FILE* pipe = popen(command.c_str(), "r");
    ASSERT_TRUE(pipe);
    std::string said;
    pid_t program = 0;
    for (char line[4096]; fgets(line, sizeof line, pipe); said += line) {
        if (!program) program = std::atoi(line);
        if (std::string(line).ends_with("picture0000.png\n")) kill(program, SIGINT);
    }
    EXPECT_EQ(WEXITSTATUS(pclose(pipe)), 1);
    EXPECT_TRUE(said.ends_with("c4dhost: The render was stopped.\n"));
    EXPECT_TRUE(std::filesystem::exists(home.path + "/picture0000.png"));
}

TEST(HostProgram, DropsPackagesIntoTheScene) {
    const TestHome home;
    const std::string package = home.path + "/room.ivex", saved = home.path + "/new.c4d";
    std::ofstream(package) << "no image";
    output(kPlugins + "../bin/c4dhost --window 11999 " + home.path + "/viewer.png --step 'drop 10608 5,5 " + package +
           "' --save " + saved);
    std::ifstream scene(saved);
    EXPECT_NE(std::string(std::istreambuf_iterator<char>(scene), {}).find("\"room.ivex\" @"), std::string::npos);
}

// ---- A host of another version

class OtherHostTest : public HostTest, public testing::WithParamInterface<Int32> {
protected:
    OtherHostTest() : HostTest({.hostVersion = GetParam()}) {}
};
INSTANTIATE_TEST_SUITE_P(Hosts, OtherHostTest, testing::Values(2022999, 2024000));

TEST_P(OtherHostTest, IsRefusedWithAReason) {
    String error;
    EXPECT_FALSE(session.LoadPlugin(Filename(kPlugins + "c4dLumora-R27"), error));
    EXPECT_TRUE(registrations().empty());
    EXPECT_FALSE(liveController);
    EXPECT_TRUE(consoleHolds("Lumora plugin(2023) and Cinema 4D R" + String::IntToString(GetParam() / 1000) +
                             " versions mismatch!\n"));
    session.End(); // all messages of the end, without a controller
}

// ---- Messages of the host

using StartTest = ModuleTest;

TEST_F(StartTest, AnswersTheHostsQuestions) {
    Int32 priority = 0;
    EXPECT_TRUE(PluginMessage(pluginMessage::modulePriority, &priority));
    EXPECT_EQ(priority, 10000);
    EXPECT_FALSE(PluginMessage(123456, nullptr));
    EXPECT_FALSE(PluginMessage(pluginMessage::moduleBroadcast, nullptr));
}

TEST_F(StartTest, MenuStandsBehindThePipelineOnce) {
    const auto describe = [](const BaseContainer& menu) {
        std::string text;
        for (Int32 i = 0; i < menu.GetCount(); ++i)
            text += std::to_string(menu.GetIndexId(i)) + menu.GetIndexData(i)->GetString().ToUtf8() + " ";
        return text;
    };
    const BaseContainer& editor = *FindMenuResource("M_EDITOR");
    const Int32 count = editor.GetCount();
    Int32 place = 0;
    while (place < count && editor.GetIndexData(place)->GetContainer()->GetString(4) != "IDS_EDITOR_PIPELINE") ++place;
    ASSERT_LT(place + 1, count);
    EXPECT_EQ(describe(*editor.GetIndexData(place + 1)->GetContainer()),
              "4Lumora 3ID_LUMORA_MATERIAL_CONVERT 2 3PLUGIN_CMD_1031193 3PLUGIN_CMD_1029499 3PLUGIN_CMD_1031195 ");

    PluginMessage(pluginMessage::buildMenus, nullptr);
    EXPECT_EQ(editor.GetCount(), count);
}

// ---- The command line

namespace {

// What is left of the arguments, null as "-".
std::string readArguments(std::vector<std::string> texts, Bool& taken) {
    std::vector<char*> pointers;
    std::string line, left;
    for (std::string& text : texts) {
        pointers.push_back(text.data());
        line += text + " ";
    }
    CommandLineArguments arguments{Int32(pointers.size()), pointers.data(), line};
    taken = PluginMessage(pluginMessage::commandLine, &arguments);
    for (const char* pointer : pointers) left += std::string(pointer ? pointer : "-") + " ";
    return left;
}

} // namespace

TEST_F(StartTest, CommandLineAsksForAnExport) {
    const struct {
        std::vector<std::string> arguments;
        const char* left;
        const char* path; // null: no export
        Int32 start, end, step;
    } cases[] = {
        {{"-exportIVEX", "/a.ivex", "10", "20", "2", "more", "-x", "y"}, "- - - - - - -x y ", "/a.ivex", 10, 20, 2},
        {{"a", "-exportIVEX", "/b.ivex"}, "a - - ", "/b.ivex", -1, -1, 0},
        {{"-exportIVEX", "/c.ivex", "five"}, "- - - ", "/c.ivex", 0, -1, 0},
        {{"-exportIVEX"}, "- ", nullptr, 0, 0, 0},
        {{"-exportIVEX", "-nogui"}, "- -nogui ", nullptr, 0, 0, 0},
        {{"-exportivex", "/d.ivex"}, "-exportivex /d.ivex ", nullptr, 0, 0, 0},
    };
    for (const auto& [arguments, left, path, start, end, step] : cases) {
        SCOPED_TRACE(left);
        exportWish->pending = false;
        clearConsole();
        Bool taken = false;
        EXPECT_EQ(readArguments(arguments, taken), left);
        EXPECT_EQ(taken, path != nullptr);
        EXPECT_EQ(exportWish->pending, path != nullptr);
        EXPECT_EQ(noGui, arguments.back() == "-nogui");
        if (!path) continue;
        EXPECT_EQ(exportWish->path, path);
        EXPECT_EQ(std::pair(exportWish->firstFrame, exportWish->lastFrame), std::pair(start, end));
        EXPECT_EQ(consoleLines(),
                  std::vector<String>({"Export ivex:" + String(path) + "  start:" + String::IntToString(start) +
                                       "  end:" + String::IntToString(end) + "  step:" + String::IntToString(step)}));
    }
}

TEST_F(StartTest, CommandLineChoosesDevices) {
    using Lumora::ApiRenderEngine;
    const auto active = [] {
        std::string text;
        for (Int32 i = 0; i < 4; ++i) text += ApiRenderEngine::isDeviceUsedForRendering(i) ? '1' : '0';
        return text;
    };
    Bool taken = false;
    EXPECT_EQ(readArguments({"-lumoraGPU", "0:TRUE"}, taken), "-lumoraGPU 0:TRUE "); // the engine does not run
    EXPECT_FALSE(taken);

    ASSERT_TRUE(Lumora::apiMode_Shared_start());
    Lumora::Testing::setDevices({{}, {}, {}, {}});
    engineStarted = true;
    EXPECT_EQ(readArguments({"-lumoraGPU", "0:TRUE 1:FALSE 3:TRUE 250:TRUE -1:TRUE x", "-next"}, taken), "- - -next ");
    EXPECT_TRUE(taken);
    EXPECT_EQ(active(), "1001");
    EXPECT_TRUE(deviceManager->renderFlags[3]);
    EXPECT_FALSE(deviceManager->renderFlags[1]);

    EXPECT_EQ(readArguments({"-lumoraGPU"}, taken), "- ");
    EXPECT_TRUE(taken);
    EXPECT_EQ(active(), "0000");
}
