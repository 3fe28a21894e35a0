// The host as a program: what it prints, and how it ends.
#include <array>
#include <cstdio>
#include <fstream>

#include "tests/support/host.h"

namespace {

// What a finished run leaves behind: its exit status and all it printed. A status of -1 means the
// program could not be started.
struct Outcome {
    int status = 0;
    std::string text;
};

// Runs the built program through the shell, so arguments with spaces need quotes inside the
// string. Error output is joined to normal output, which lets the tests find messages in the same
// text.
Outcome run(const std::string& arguments) {
    Outcome result;
    std::FILE* pipe = popen((kPlugins + "../bin/c4dhost " + arguments + " 2>&1").c_str(), "r");
    if (!pipe) return {-1, {}};
    std::array<char, 4096> part;
    while (std::fgets(part.data(), part.size(), pipe)) result.text += part.data();
    // pclose waits for the program to end and returns a packed status, from which WEXITSTATUS
    // takes the exit code.
    result.status = WEXITSTATUS(pclose(pipe));
    return result;
}

// The space at the end matters, since the tests append their own options directly.
const std::string kSample = "--plugin " + kPlugins + "sample ";

} // namespace

TEST(Program, ListsWhatAPluginRegisters) {
    const Outcome listed = run(kSample + "--list");
    EXPECT_EQ(listed.status, 0);
    // The compared text is exactly 32 characters long, so this checks that the command is listed
    // first, with its columns.
    EXPECT_EQ(listed.text.substr(0, 32), "command  2000001  Sample command");
    EXPECT_NE(listed.text.find("custom GUI  2000009  Sample GUI\n"), std::string::npos);
}

TEST(Program, DoesNothingMoreOnceItWasToldToQuit) {
    const TestHome home;
    const std::string before = home.path + "/before.c4d", after = home.path + "/after.c4d";
    // Options are carried out from left to right. Command 12104 quits between the two saves, so
    // the first file exists, the second does not, and quitting early still counts as success.
    EXPECT_EQ(run(kSample + "--save " + before + " --command 12104 --save " + after).status, 0);
    EXPECT_TRUE(GeFExist(Filename(before)));
    EXPECT_FALSE(GeFExist(Filename(after)));
}

TEST(Program, SaysWhatIsWrongInOneLine) {
    // Each case gives one wrong argument and a text its message must contain. "/dev/null/balls"
    // fails for every user, because /dev/null is not a folder and nothing can be made inside it.
    // 1033872 is refused for lying above the limit of 1000000.
    const struct {
        std::string arguments, text;
    } cases[] = {
        {"--unknown", "Unknown option --unknown."},
        {"--size 12", "--size takes WIDTHxHEIGHT, not \"12\"."},
        {"--frame", "--frame needs a value."},
        {"--samples none", "--samples takes a number from 1 to 1000000, not \"none\"."},
        {"--window 1033872 a.png", "--window takes a number from 0 to 1000000, not \"1033872\"."},
        {"--host 99", "--host takes 2023, 26 or 25, not \"99\"."},
        {"--plugin /no/folder", "There is no plug-in folder /no/folder."},
        {"--live x.png", "There is no scene to render."},
        {"--render x.exr room.c4d", "--render takes a PNG file, not \"x.exr\"."},
        {kSample + "--materials /dev/null/balls", "The folder /dev/null/balls cannot be made."},
        {kSample + "no.scene", "no.scene"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.arguments);
        const Outcome failed = run(each.arguments);
        EXPECT_EQ(failed.status, 1);
        EXPECT_NE(failed.text.find(each.text), std::string::npos) << failed.text;
        // Exactly one line break means that neither a usage text nor a second error follows the
        // message.
        EXPECT_EQ(std::count(failed.text.begin(), failed.text.end(), '\n'), 1);
    }
}

TEST(Program, OpensASceneAndRendersWithWhatThePluginOffers) {
    const TestHome home;
    const std::string scene = home.path + "/room.c4d", picture = home.path + "/a.png";
    {
        // The scene is written by a session in this process. The inner block ends that session
        // before the program is started on the file.
        Session session({.home = Filename(home.path)});
        BaseDocument* document = BaseDocument::Alloc();
        document->InsertObject(BaseObject::Alloc(objectType::cube));
        EXPECT_TRUE(SaveDocument(document, Filename(scene)));
        // This document was never inserted into the host's list, so the test has to free it.
        BaseDocument::Free(document);
    }
    const Outcome opened = run(kSample + scene);
    EXPECT_EQ(opened.status, 0);
    // Searching backwards from position 0 can match just at the start, so this asks whether the
    // output begins with the file name and an indented line.
    EXPECT_EQ(opened.text.rfind("room.c4d\n  ", 0), 0u) << opened.text;
    const Outcome shown = run(kSample + "--attributes Cube --step list " + scene);
    EXPECT_NE(shown.text.find("\"Cube\""), std::string::npos) << shown.text;
    EXPECT_NE(run(kSample + "--attributes Nobody " + scene).status, 0);
    // Without "-live" the sample offers no live viewer, and the program ends with 3 and not with
    // the 1 of a wrong argument.
    const Outcome refused = run(kSample + "--live " + picture + " " + scene);
    EXPECT_EQ(refused.status, 3);
    EXPECT_EQ(refused.text, "c4dhost: The module has no live viewer that renders.\n");

    // What follows the lone "--" is meant for the plug-in. It is the one difference from the
    // refused run above, and it makes the live render succeed.
    const Outcome rendered = run(kSample + "--live " + picture + " " + scene + " -- -live");
    EXPECT_EQ(rendered.status, 0) << rendered.text;
    const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
    ASSERT_EQ(image->Init(Filename(picture)), imageResult::IMAGERESULT_OK);
    Int32 red = 0, green = 0, blue = 0;
    image->GetPixel(0, 0, red, green, blue);
    EXPECT_EQ(red, 240); // the last image
}

TEST(Program, ShowsWindowsAndDoesWhatTheUserWould) {
    const TestHome home;
    const auto picture = [&](const char* name) { return home.path + "/" + name + ".png"; };
    // The steps run in the order given, so the first picture shows the window before the click and
    // the second one after it. The name is given before the click, and the list then shows it as
    // the label of the check box.
    const Outcome done = run(kSample + "--window 77 " + picture("first") +
                             " --step \"answer name Changed\" --step 'click \"Sample switch\"' " +
                             "--step list --step 'menu File' --ratio 2 --window 77 " + picture("menu") + " --save " +
                             home.path + "/new.c4d");
    EXPECT_EQ(done.status, 0) << done.text;
    EXPECT_NE(done.text.find("check box \"Changed\""), std::string::npos) << done.text;
    EXPECT_NE(done.text.find("menu \"Sample command\""), std::string::npos) << done.text;
    const AutoFree<BaseBitmap> first(BaseBitmap::Alloc()), menu(BaseBitmap::Alloc());
    ASSERT_EQ(first->Init(Filename(picture("first"))), imageResult::IMAGERESULT_OK);
    ASSERT_EQ(menu->Init(Filename(picture("menu"))), imageResult::IMAGERESULT_OK);
    // Between the two pictures the ratio is set to 2, so the same window must come out at least
    // twice as wide.
    EXPECT_GE(menu->GetBw(), 2 * first->GetBw());
    EXPECT_TRUE(std::filesystem::exists(home.path + "/new.c4d"));
    // The stream is a temporary that closes at the end of this statement, so the file is complete
    // when the next run reads it.
    std::ofstream(home.path + "/red.c4d") << "scene 1\nmaterial mat \"Red\" { 2100 = (1 0 0) shader color \"Plain\" }";
    EXPECT_EQ(run(kSample + "--materials " + home.path + "/balls " + home.path + "/red.c4d").status, 0);
    EXPECT_TRUE(std::filesystem::exists(home.path + "/balls/Red.png"));
    // "Red" is the material and "Plain" the shader inside it. Either can be dropped on gadget 103
    // by its name, which the check box then shows.
    for (const std::string name : {"Red", "Plain"}) {
        const Outcome dropped = run(kSample + "--window 77 " + picture("drop") + " --step 'drop 103 " + name +
                                    "' --step list " + home.path + "/red.c4d");
        EXPECT_NE(dropped.text.find("check box \"" + name + "\""), std::string::npos) << dropped.text;
    }

    const std::pair<const char*, const char*> faults[] = {
        {"--step 'click 5'", "click 5: No window has a gadget 5."},
        {"--step jump", "jump: There is no such step."},
        {"--window 78 x.png", "No command opens a window 78."},
    };
    for (const auto& [arguments, text] : faults) {
        const Outcome failed = run(kSample + arguments);
        EXPECT_EQ(failed.status, 1);
        // The whole output is compared, so a failing step may print nothing besides its message.
        EXPECT_EQ(failed.text, std::string("c4dhost: ") + text + "\n");
    }
}

// An object and a material are called "Oak", and an object like a kind.
TEST(Program, TellsNodesOfOneNameApart) {
    const TestHome home;
    const std::string scene = home.path + "/oak.c4d", saved = home.path + "/new.c4d";
    std::ofstream(scene) << "scene 1\nobject cube \"Oak\" {}\nobject null \"material\" {}\nmaterial 2000006 \"Oak\" {}";
    // A name alone finds the cube before the material. A kind in front of the name decides between
    // them, but "material" with nothing after it is itself a name and finds the null object.
    const struct {
        std::string name, copied;
    } cases[] = {{"Oak", "object cube"},
                 {"object Oak", "object cube"},
                 {"material Oak", "material 2000006"},
                 {"material", "object null"}};
    for (const auto& [name, copied] : cases) {
        SCOPED_TRACE(name);
        // Copying and pasting shows which node was selected, because its kind then appears twice
        // in the saved file.
        EXPECT_EQ(run(kSample + "--step 'select " + name + "' --step 'key ctrl C' --step 'key ctrl V' --save " + saved +
                      " " + scene)
                      .status,
                  0);
        std::ifstream file(saved);
        int count = 0;
        // Counts the lines that begin with the kind. For "material Oak" these are the original
        // "material 2000006" and its copy, which makes 2.
        for (std::string line; std::getline(file, line);) count += line.rfind(copied, 0) == 0;
        EXPECT_EQ(count, 2);
    }
    // The second selection must replace the first: the delete key removes the cube and leaves the
    // material in the file.
    EXPECT_EQ(run(kSample + "--step 'select material Oak' --step 'select object Oak' --step 'key delete' --save " +
                  saved + " " + scene)
                  .status,
              0);
    std::ifstream file(saved);
    const std::string rest{std::istreambuf_iterator(file), {}};
    EXPECT_EQ(rest.find("object cube"), rest.npos);
    EXPECT_NE(rest.find("material 2000006"), rest.npos);
    const auto list = [&](const std::string& node) {
        return run(kSample + "--attributes '" + node + "' --step list " + scene).text;
    };
    // The bare name and the name with its kind must show the same attributes, while those of the
    // material differ although its window has the same title.
    EXPECT_EQ(list("object Oak"), list("Oak"));
    EXPECT_NE(list("material Oak"), list("Oak"));
    EXPECT_NE(list("material Oak").find("window 0 \"Oak\""), std::string::npos);
}
