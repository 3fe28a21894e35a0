// The help window: which page it shows.
#include "gui/helpPage.h"
#include "platform/host/nodes/registry.h"
#include "tests/support/host.h"
#include "tests/support/module.h"

#include <filesystem>
#include <regex>
#include <set>

namespace {

using HelpTest = ModuleTest;
enum : Int32 { helpWindow = 11989, pageView = 5000 };

String shownPage() {
    bench::settle();
    GeDialog* window = bench::findWindow(helpWindow);
    return window ? bench::look(*window, pageView).address : String();
}

} // namespace

TEST_F(HelpTest, HelpButtonsShowThePageOfTheirNode) {
    openHelpPage("Other.html");
    EXPECT_EQ(shownPage(), ""); // that message only turns pages

    SpecialEventAdd(18010); // without a page
    EXPECT_EQ(shownPage(), "");
    EXPECT_TRUE(bench::findWindow(helpWindow));
    SpecialEventAdd(18011, 1029505);
    EXPECT_TRUE(shownPage().EndsWith("/manual/html/MixTexture.html"));
    openHelpPage("Other.html");
    EXPECT_EQ(shownPage(), "https://help.lumora.example/cinema4d/Other.html");
    askForHelp("http://elsewhere.example");
    EXPECT_EQ(shownPage(), "http://elsewhere.example");
    for (const Int32 message : {18010, 18013}) SpecialEventAdd(message, 5, 7); // of another plug-in
    EXPECT_EQ(shownPage(), "http://elsewhere.example");

    GeDialog* window = bench::findWindow(helpWindow);
    ASSERT_TRUE(bench::closeWindow(*window));
    bench::settle();
    EXPECT_FALSE(bench::findWindow(helpWindow));
    EXPECT_TRUE(bench::restoreWindow(1029499, {.subId = helpWindow}));
    EXPECT_TRUE(bench::findWindow(helpWindow));
}

TEST_F(HelpTest, WhateverCanAskForHelpHasAPage) {
    const auto hasPage = [] { return GeFExist(Filename(shownPage())); };
    for (const Registration& plugin : registrations()) {
        if (!findNodeClass(plugin.id) || !findNodeClass(plugin.id)->baseType) continue;
        SpecialEventAdd(18011, UInt64(plugin.id));
        EXPECT_TRUE(hasPage()) << plugin.id;
    }
    constexpr UInt64 kOutputs = 1029527, kPasses = 1029528, kPlanetary = 1029755;
    for (const UInt64 topic : {kOutputs, kPasses, kPlanetary}) {
        SpecialEventAdd(18011, topic);
        EXPECT_TRUE(hasPage()) << topic;
    }
    for (const char* page : {"index.html",
                             "lmrdlg.html",
                             "LumoraRenderforCinema4D.html",
                             "LiveViewerSettings.html",
                             "NODEEDITOR.html",
                             "set-dev.html",
                             "set-oth.html",
                             "set-env.html",
                             "set-c4d.html",
                             "dl.html",
                             "deep.html",
                             "pt.html",
                             "ph.html",
                             "pmc.html",
                             "ci.html",
                             "post.html",
                             "DiffuseMaterial.html",
                             "GlossyMaterial.html",
                             "SpecularMaterial.html",
                             "MetallicMaterial.html",
                             "ToonMaterial.html",
                             "UniversalMaterial.html",
                             "Gradient.html",
                             "Side.html",
                             "SpotLight.html",
                             "ToonLight.html",
                             "HDRTextureEnvironment.html"}) {
        askForHelp(page);
        EXPECT_TRUE(hasPage()) << page;
    }
}

TEST_F(HelpTest, PagesOfSettingsSayWhatANewDocumentHas) {
    askForHelp("pt.html");
    const std::string page = readFile(shownPage().ToUtf8());
    const std::pair<const char*, const char*> rows[] = {{"Max. samples", "16000"},
                                                        {"Ray epsilon", "0.0001"},
                                                        {"Keep environment", "on"},
                                                        {"White light spectrum", "D65"},
                                                        {"Compatibility mode", "2022.1-RC1-[r2]"}};
    for (const auto& [name, value] : rows) { // between them may stand what the parameter does
        const std::string cell = "</td><td>";
        const std::size_t row = page.find(std::string("<td><b>") + name), next = page.find(cell, row);
        ASSERT_NE(next, page.npos) << name;
        EXPECT_EQ(page.substr(next + cell.size(), std::string(value).size() + 1), std::string(value) + "<") << name;
    }
    const std::size_t lights = page.find("<h2>Lights</h2>"); // of the settings that follow, these alone are about lamps
    EXPECT_LT(page.find("<td><b>Path term. power"), lights);
    EXPECT_LT(page.find("<td><b>Compatibility mode"), lights);
    EXPECT_GT(page.find("<td><b>Light IDs action"), lights);
}

TEST_F(HelpTest, PagesSayWhatTheirSubjectHas) {
    const struct {
        const char *page, *has, *lacks;
    } cases[] = {{"LumoraLightTag.html", "Distribution", "Barn doors"},
                 {"SpotLight.html", "Barn doors", "Distribution"},
                 {"ToonLight.html", "Cast shadows", "Barn doors"},
                 {"RenderPassAOV.html", "Crypto type", "Barn doors"},
                 {"Volume.html", "layer of clouds", "Slope"}};
    for (const auto& [name, has, lacks] : cases) {
        askForHelp(name);
        const std::string page = readFile(shownPage().ToUtf8());
        EXPECT_NE(page.find(has), page.npos) << name;
        EXPECT_EQ(page.find(lacks), page.npos) << name;
    }
}

// Links between the pages, to headings in them, and to the icons of the viewer's buttons.
TEST(Manual, HasNoDeadLinks) {
    const std::filesystem::path folder = kPlugins + "c4dLumora-R27/manual/html";
    const auto read = [](const std::filesystem::path& file) {
        std::ifstream in(file);
        return std::string(std::istreambuf_iterator<char>(in), {});
    };
    const std::regex link("(?:href|src)=\"([^\"#]*)#?([^\"]*)\"");
    std::set<std::string> known;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        if (entry.path().extension() != ".html") continue;
        const std::string text = read(entry.path());
        for (std::sregex_iterator each(text.begin(), text.end(), link), end; each != end; ++each) {
            const std::string file = (*each)[1], place = (*each)[2];
            if (!known.insert((file.empty() ? entry.path().filename().string() : file) + "#" + place).second) continue;
            const std::filesystem::path target = file.empty() ? entry.path() : folder / file;
            ASSERT_TRUE(std::filesystem::exists(target)) << entry.path() << " leads to " << file;
            EXPECT_TRUE(place.empty() || read(target).find("id=\"" + place + "\"") != std::string::npos)
                << entry.path() << " leads to " << file << "#" << place;
        }
    }
    EXPECT_GT(known.size(), 100U);
}
