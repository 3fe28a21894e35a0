#include "core/files/texturePath.h"

#include "core/files/textFile.h"

#include "tests/support/host.h"

#include <fstream>

namespace {

namespace fs = std::filesystem;

class TexturePathTest : public HostTest {
protected:
    void SetUp() override {
        fs::create_directories(home.path + "/proj/scenes/tex");
        document->SetDocumentPath(Filename(home.path + "/proj/scenes"));
    }

    std::string put(const std::string& name) {
        const fs::path path = home.path + "/" + name;
        fs::create_directories(path.parent_path());
        std::ofstream(path) << name;
        return path.string();
    }

    AutoFree<BaseDocument> document{BaseDocument::Alloc()};
};

TEST_F(TexturePathTest, RelativeNamesStartAtTheScene) {
    const struct {
        const char *folder, *name, *path;
    } cases[] = {
        {"/proj", "./maps/wood.png", "/proj/maps/wood.png"},
        {"", "./maps/wood.png", "./maps/wood.png"},
        {"/proj/scenes", "../maps/wood.png", "/proj/maps/wood.png"},
        {"/proj", "../../../x.png", "/proj/x.png"},
        {"/a/b/c", "../../x/y/z.png", "/a/x/y/z.png"},
        {"/proj", "wood.png", "wood.png"},
        {"/proj", "/maps/wood.png", "/maps/wood.png"},
    };
    for (const auto& row : cases) {
        document->SetDocumentPath(row.folder);
        EXPECT_EQ(makeAbsolutePath(document.get(), row.name).GetString(), row.path) << row.folder << " " << row.name;
    }
}

TEST_F(TexturePathTest, OutputPathsNeedRenderSettings) {
    EXPECT_EQ(resolvePathTokens(nullptr, "./out.png"), "./out.png");
    if (!document->GetActiveRenderData()) document->InsertRenderData(RenderData::Alloc());
    for (const char* name : {"./out.png", "out.png"})
        EXPECT_EQ(resolvePathTokens(document.get(), name), home.path + "/proj/scenes/out.png");
    EXPECT_EQ(resolvePathTokens(document.get(), "/a/out.png"), "/a/out.png");
}

TEST_F(TexturePathTest, BareNamesAreSearchedWhenAsked) {
    const std::string inTex = put("proj/scenes/tex/wood.png"), elsewhere = put("maps/stone.png");
    const Filename none;
    EXPECT_EQ(resolveTexturePath(document.get(), "wood.png", none, true), inTex);
    EXPECT_EQ(resolveTexturePath(document.get(), "wood.png", none, false), "");
    EXPECT_EQ(resolveTexturePath(document.get(), "stone.png", none, true), "");
    EXPECT_EQ(resolveTexturePath(document.get(), "stone.png", Filename(home.path + "/maps"), false), elsewhere);
    EXPECT_EQ(resolveTexturePath(document.get(), "/gone/stone.png", none, true), "/gone/stone.png"); // untested
    EXPECT_EQ(resolveTexturePath(document.get(), "", none, true), "");
}

TEST_F(TexturePathTest, WhereTheHostWasStartedMeansNothing) {
    fs::current_path(home.path);
    for (const char* name : {"wood.png", "tex/wood.png", "maps/wood.png"}) {
        put(name);
        const std::string own = put("proj/scenes/" + std::string(name));
        EXPECT_EQ(resolveTexturePath(document.get(), name, {}, true), own);
    }
}

TEST_F(TexturePathTest, AnImageTextureKeepsWhatItsFileLedTo) {
    const AutoFree<BaseList2D> texture(BaseList2D::Alloc(objectType::null)); // any node keeps these parameters
    const auto kept = [&] { return texture->GetDataInstance()->GetString(993).ToUtf8(); };
    const auto get = [&] { return getImageTexturePath(document.get(), texture.get()).ToUtf8(); };
    const std::string wood = put("proj/scenes/tex/wood.png");
    texture->SetParameter(1100, "wood.png");
    EXPECT_EQ(get(), wood);
    EXPECT_EQ(kept(), wood);
    EXPECT_EQ(get(), wood);

    fs::remove(wood);
    EXPECT_EQ(get(), "");
    EXPECT_EQ(kept(), "");
    put("proj/scenes/tex/wood.png");
    EXPECT_EQ(get(), wood); // it has arrived
    const std::string stone = put("proj/scenes/stone.png");
    texture->SetParameter(1100, "stone.png");
    EXPECT_EQ(get(), stone);
    const std::string other = put("maps/wood.png"), oak = put("proj/scenes/tex/woods/oak.png");
    const std::pair<std::string, std::string> kChosen[] = {
        {"wood.png", wood},      {"/home/anna/tex/wood.png", wood}, // on another machine
        {other, other},          {"woods/oak.png", oak},
        {"woods\\oak.png", oak}, // from Windows
        {"wood.png", wood},      // and back to the one beside the scene
    };
    for (const auto& [name, file] : kChosen) {
        texture->SetParameter(1100, String(name));
        for (int render = 0; render < 3; ++render) EXPECT_EQ(get(), file) << name << ", " << render;
    }
}

TEST_F(TexturePathTest, LibraryFilesAreCopiedBesideTheScene) {
    // Addresses of the host's libraries begin with these words; here they are folders that it can copy from.
    fs::current_path(home.path);
    put("preset:/wood.png");
    put("asset:/stone.png");
    const std::string tex = home.path + "/proj/scenes/tex";
    const auto resolve = [&](const char* name) { return resolveTexturePath(document.get(), name, {}, true).ToUtf8(); };

    EXPECT_EQ(resolve("preset:/wood.png"), tex + "/wood.png");
    EXPECT_TRUE(fs::exists(tex + "/wood.png"));
    EXPECT_EQ(resolve("asset:/stone.png"), tex + "/assetdb/stone.png");
    EXPECT_TRUE(fs::exists(tex + "/assetdb/stone.png"));

    std::ofstream(tex + "/wood.png") << "painted over";
    EXPECT_EQ(resolve("preset:/wood.png"), tex + "/wood.png");
    String text;
    ASSERT_TRUE(readTextFile(Filename(tex + "/wood.png"), text));
    EXPECT_EQ(text, "painted over");

    // A stranger's folder may have such a name, and lead elsewhere.
    const std::string own = put("proj/scenes/assets/own.png");
    put("assets/secret.png"), put("secret.png");
    EXPECT_EQ(resolve("assets/own.png"), own);
    for (const char* name : {"assets/../secret.png", "asset:/../secret.png", "assets/secret.png"}) resolve(name);
    EXPECT_FALSE(fs::exists(tex + "/assetdb/secret.png"));

    document->SetDocumentPath({});
    EXPECT_EQ(resolve("preset:/wood.png"), home.path + "/tex/wood.png"); // never saved: the host's own folder
}

TEST_F(TexturePathTest, MissingFilesAreLookedForInTheTextureFolders) {
    const std::string inLibrary = put("library/planks/wood.png");
    const String chosen[] = {"", home.path + "/gone", home.path + "/library"};
    setTextureFolders(chosen);
    EXPECT_EQ(resolveTexturePath(document.get(), "wood.png", {}, true), inLibrary);
    EXPECT_EQ(resolveTexturePath(document.get(), "wood.png", {}, false), "");
    setTextureFolders({});
}

TEST(TexturePathTexts, AreSplit) {
    const struct {
        const char* text;
        std::vector<String> parts;
    } cases[] = {{"a,,b", {"a", "", "b"}}, {"a,b,", {"a", "b"}}, {",a", {"", "a"}}, {"", {}}, {"abc", {"abc"}}};
    for (const auto& row : cases) EXPECT_EQ(splitString(row.text, ","), row.parts) << row.text;
    EXPECT_EQ(splitPathFolders("/a\\b/c"), (std::vector<String>{"", "a", "b", "c"}));

    const String page = "<a>x</a><b>y</b><c>z";
    Int32 end = -1;
    EXPECT_EQ(getTagValue(page, "b", end), "y");
    EXPECT_EQ(end, 16);
    for (const char* name : {"c", "d", "wwwwwwwwwwwwww"}) EXPECT_EQ(getTagValue(page, name, end), "");
    EXPECT_EQ(end, 16);
    EXPECT_EQ(getTagValue("<a>x</a>", "a", end), "x");
    EXPECT_EQ(end, 8);
    EXPECT_EQ(getTagValue("<ab></ab>", "ab", end), ""); // nothing stands between the marks
}

TEST_F(TexturePathTest, TextFilesAreReadAndWrittenWhole) {
    const Filename file(home.path + "/note.txt");
    String text = "as before";
    EXPECT_FALSE(readTextFile(file, text));
    EXPECT_EQ(text, "as before");
    for (const char* written : {"Gr\xc3\xbc\xc3\x9f"
                                "e\n\n",
                                ""}) {
        writeTextFile(file, written);
        ASSERT_TRUE(readTextFile(file, text));
        EXPECT_EQ(text, written);
    }
    fs::resize_file(home.path + "/note.txt", std::uintmax_t(1) << 40); // takes no room on the disk
    EXPECT_FALSE(readTextFile(file, text));
}

} // namespace
