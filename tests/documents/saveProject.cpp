// The scene with its files, in a folder of its own.
#include "core/dialogs.h"
#include "core/files/texturePath.h"
#include "platform/host/windows/questions.h"
#include "tests/support/module.h"
#include "tests/support/pictureViewer.h"

#include <array>
#include <filesystem>
#include <fstream>
#include <set>

namespace fs = std::filesystem;

class SaveProjectTest : public ModuleTest {
protected:
    using Color = std::array<Float32, 3>;

    void SetUp() override {
        ModuleTest::SetUp();
        for (const char* folder : {"one", "two", "scene"}) fs::create_directories(home.path + "/" + folder);
        savePicture("one/wood.png", 200, 0, 0);
        savePicture("two/wood.png", 0, 200, 0); // another one
        savePicture("scene/near.png", 0, 0, 200);
        savePicture("one/host.png", 200, 200, 0);
        savePicture("one/tile1.png", 90, 90, 90);
        savePicture("two/tile1.png", 200, 0, 200); // a set of two
        savePicture("two/tile2.png", 0, 200, 200);
        std::ofstream(home.path + "/two/stripes.osl")
            << "#include \"own.h\"\nshader s(output color out = 0) { out = stripes(u); }";
        std::ofstream(home.path + "/two/own.h") << "#ifndef OWN\n#define OWN\n#include \"deeper.h\"\n#endif\n";
        std::ofstream(home.path + "/two/deeper.h")
            << "#include \"own.h\"\ncolor stripes(float x) { return color(x, 0.5, 0); }";
        std::ofstream(home.path + "/two/clones.csv") << "1,0,0,250,0,1,0,0,0,0,1,10\n";
    }

    void savePicture(const std::string& name, Int32 red, Int32 green, Int32 blue) const {
        const AutoFree<BaseBitmap> picture(BaseBitmap::Alloc());
        picture->Init(4, 4);
        for (Int32 i = 0; i < 16; ++i) picture->SetPixel(i % 4, i / 4, red, green, blue);
        ASSERT_EQ(picture->Save(Filename(home.path + "/" + name), fileFormat::FILTER_PNG, nullptr, 0), 1);
    }

    // A row of cards, each with a shader that names a file in its own way, and a clone that a file has placed.
    void openCards() const {
        const std::string one = home.path + "/one/", two = home.path + "/two/";
        const std::string shaders[] = {"\"Image texture\" \"\" @0 { 1100 = \"" + one + "wood.png\" }",
                                       "\"Image texture\" \"\" @1 { 1100 = \"" + two + "wood.png\" }",
                                       "\"Image texture\" \"\" @2 { 1100 = \"./near.png\" }",
                                       "\"Image texture\" \"\" @3 { 1100 = \"/gone/lost.png\" }",
                                       "\"Image texture\" \"\" @4 { 1100 = \"" + one + "tile1.png\" }",
                                       "\"Image tiles\" \"\" @5 { 1100 = \"" + two +
                                           "tile1.png\" 1114 = 2 1115 = 1 1116 = \"tile%01d.png\" 1117 = 1 }",
                                       "\"OSL texture\" \"\" @6 { 1899 = 1 1907 = file \"" + two + "stripes.osl\" }",
                                       "Bitmap \"\" @7 { 1000 = file \"" + one + "host.png\" }",
                                       "\"Image tiles\" \"\" @8 { 1100 = \"" + two + "tile1.png\" 1114 = 1 1115 = 2 }",
                                       "\"Image tiles\" \"\" @9 { 1100 = \"/gone/tile1.png\" }"};
        std::ofstream scene(home.path + "/scene/cards.c4d");
        scene << "scene 1\n1100 = @camera\n"
                 "1029499 = container 1029499 { 3001 = 2 3045 = 401 3063 = 4 3190 = (1 1 1) }\n"
                 "renderdata { 5008 = 90.0 5009 = 10.0 videopost 1029525 { } }\n"
                 "object camera \"Camera\" @camera { position (0 0 -900) 500 = 36.0 }\n";
        const std::string card = "points 4 { -45 45 0 45 45 0 45 -45 0 -45 -45 0 } polygons 1 { 0 1 2 3 } "
                                 "tag uvw { uv 1 { 0 0 1 0 1 1 0 1 } } tag texture { 1004 = 6 1010 = @m";
        for (std::size_t i = 0; i < std::size(shaders); ++i) {
            const std::string number = std::to_string(i);
            scene << "material \"Lumora material\" \"\" @m" << number << " { 2509 = 2510 2517 = @" << number
                  << " shader " << shaders[i] << " }\nobject polygon \"\" { position (" << -400 + 100 * int(i)
                  << " 0 0) " << card << number << " } }\n";
        }
        scene << "object \"Lumora Scatter\" \"\" { 10002 = 3 10042 = file \"" << two
              << "clones.csv\" object polygon \"\" { " << card << "0 } } }\n";
        scene.close();
        openFile(home.path + "/scene/cards.c4d");
    }

    static std::vector<Color> render() {
        EXPECT_EQ(renderFrames(GetActiveDocument()), renderResult::ok);
        const BaseBitmap& picture = *viewerPictures().back().image;
        const Int32 width = picture.GetBw();
        std::vector<Color> colors(std::size_t(width) * std::size_t(picture.GetBh()));
        for (Int32 y = 0; y < picture.GetBh(); ++y)
            picture.GetPixelCnt(0, y, width, &colors[std::size_t(y * width)], sizeof(Color), colorMode::RGBFloat);
        return colors;
    }
};

TEST_F(SaveProjectTest, LooksTheSameInAnotherFolder) {
    openCards();
    const std::vector<Color> before = render();
    EXPECT_GT(std::set<Color>(before.begin(), before.end()).size(), 8u);
    answerFile(Filename(home.path + "/film.c4d"));
    saveProject();
    ASSERT_EQ(GetActiveDocument()->GetFilePath(), Filename(home.path + "/film/film.c4d"));
    EXPECT_FALSE(GetActiveDocument()->GetNext() || GetActiveDocument()->GetPred()); // the other one is closed
    for (const char* lost : {"/gone/lost.png", "/gone/tile1.png"})
        EXPECT_TRUE(askedQuestions().back().text.Contains(lost)) << lost;
    CloseDocument(GetActiveDocument());

    for (const char* folder : {"one", "two", "scene"}) fs::remove_all(home.path + "/" + folder);
    fs::create_directories(home.path + "/elsewhere");
    fs::rename(home.path + "/film", home.path + "/elsewhere/moved");
    openFile(home.path + "/elsewhere/moved/film.c4d");
    EXPECT_EQ(render(), before);
}

// Files beside the scene are found before those in "tex".
TEST_F(SaveProjectTest, LooksTheSameInAFolderWithOtherFiles) {
    fs::create_directories(home.path + "/film");
    savePicture("film/wood.png", 200, 200, 200);
    openCards();
    const std::vector<Color> before = render();
    answerFile(Filename(home.path + "/film"));
    saveProject();
    EXPECT_EQ(render(), before);
}

// The live render has found its images before.
TEST_F(SaveProjectTest, LooksTheSameAfterASaveIntoAnotherFolder) {
    for (const char* name : {"near1.png", "near2.png"}) savePicture(std::string("scene/") + name, 9, 9, 9);
    for (const std::string type : {"Image texture", "Instance color"}) {
        for (const Int32 last : {0, 2}) {
            SCOPED_TRACE(type + (last ? ", a sequence" : ""));
            const std::string film = home.path + "/" + type + std::to_string(last);
            std::ofstream(home.path + "/scene/near.c4d")
                << "scene 1\nmaterial \"Lumora material\" { 2517 = @image shader \"" << type
                << "\" @image { 1100 = \"near1.png\" 2001 = " << last << " } }";
            openFile(home.path + "/scene/near.c4d");
            BaseDocument* document = GetActiveDocument();
            BaseShader* image = document->GetFirstMaterial()->GetFirstShader();
            EXPECT_TRUE(GeFExist(getImageTexturePath(document, image)));
            document->SetDocumentPath(Filename(home.path + "/one"));
            answerFile(Filename(film));
            saveProject();
            EXPECT_TRUE(fs::exists(film + "/tex/near1.png"));
            EXPECT_EQ(fs::exists(film + "/tex/near2.png"), last == 2);
        }
    }
}

TEST_F(SaveProjectTest, TakesAllFramesOfASequence) {
    for (const std::string type : {"Image texture", "Instance color"}) {
        SCOPED_TRACE(type);
        for (const char* frame : {"1", "2", "3"}) savePicture(std::string("scene/flash") + frame + ".png", 9, 9, 9);
        std::ofstream(home.path + "/scene/flash.c4d")
            << "scene 1\nmaterial \"Lumora material\" { 2517 = @image shader \"" << type
            << "\" @image { 1100 = \"flash1.png\" 2000 = 1 2001 = 3 } }";
        openFile(home.path + "/scene/flash.c4d");
        answerFile(Filename(home.path + "/" + type));
        saveProject();
        for (const char* frame : {"1", "2", "3"})
            EXPECT_TRUE(fs::exists(home.path + "/" + type + "/tex/flash" + frame + ".png")) << frame;
    }
}

TEST_F(SaveProjectTest, TheOpenSceneStaysWhenItFails) {
    openCards();
    const BaseDocument* document = GetActiveDocument();
    std::ofstream(home.path + "/film") << "no folder";
    answerFile(Filename(home.path + "/film"));
    saveProject();
    EXPECT_EQ(GetActiveDocument(), document);
    EXPECT_TRUE(askedQuestions().back().text.Contains("cannot be made"));
}

TEST_F(SaveProjectTest, AnotherSceneIsReplacedOnlyWhenTheUserSaysSo) {
    openCards();
    fs::create_directories(home.path + "/film");
    std::ofstream(home.path + "/film/film.c4d") << "another";
    for (const Bool replaces : {false, true}) {
        answerFile(Filename(home.path + "/film"));
        answerYesNo(replaces);
        saveProject();
        EXPECT_EQ(readFile(home.path + "/film/film.c4d") == "another", !replaces);
    }
    answerFile(Filename(home.path + "/film")); // its own file needs no question
    saveProject();
    EXPECT_FALSE(askedQuestions().back().text.Contains("Replace"));
}
