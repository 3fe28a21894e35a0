#include "documents/projectSave.h"

#include "catalogues/nodes/ids.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"

#include "tests/support/document.h"

#include <fstream>
#include <set>
#include <sstream>

namespace {

namespace fs = std::filesystem;

class ProjectSaveTest : public DocumentTest {
protected:
    std::string put(const std::string& name, const std::string& content) const {
        const fs::path path = home.path + "/" + name;
        fs::create_directories(path.parent_path());
        std::ofstream(path) << content;
        return path.string();
    }

    static std::string read(const fs::path& path) {
        std::stringstream text;
        text << std::ifstream(path).rdbuf();
        return text.str();
    }

    // An image texture in a material of its own.
    static BaseShader* addImage(const std::string& file) {
        BaseMaterial* material = BaseMaterial::Alloc(materialType::LumoraMaterial);
        GetActiveDocument()->InsertMaterial(material, nullptr);
        return addImageTextureToLink(material, nodes::universalMaterial::opacityLink, file);
    }

    // File names of the image textures in the active document, first material first.
    static std::vector<std::string> getNames() {
        std::vector<std::string> names;
        for (BaseMaterial* material = GetActiveDocument()->GetFirstMaterial(); material;
             material = material->GetNext()) {
            names.push_back(getPrmString(material->GetFirstShader(), nodes::imageTexture::fileText).ToUtf8());
        }
        return names;
    }

    std::set<std::string> listProject() const {
        std::set<std::string> files;
        for (const auto& entry : fs::recursive_directory_iterator(project)) {
            if (entry.is_regular_file()) files.insert(fs::relative(entry, project).string());
        }
        return files;
    }

    Bool save() { return saveProjectWithTextures(GetActiveDocument(), Filename(project)); }

    const std::string project = home.path + "/saved/MyScene";
};

TEST_F(ProjectSaveTest, SceneAndTexturesMoveIntoTheFolder) {
    addImage(put("maps/wood.png", "wood"));
    addImage(put("maps/wood.png", "wood"));
    ASSERT_TRUE(save());
    EXPECT_EQ(listProject(), (std::set<std::string>{"MyScene.c4d", "tex/wood.png"}));
    EXPECT_EQ(getNames(), (std::vector<std::string>{"wood.png", "wood.png"}));
    EXPECT_EQ(GetActiveDocument()->GetFilePath().GetString(), project + "/MyScene.c4d");
    EXPECT_EQ(GetFirstDocument()->GetNext(), nullptr); // the old one is closed

    ASSERT_TRUE(saveProjectWithTextures(GetActiveDocument(), Filename(project + "/"))); // again, from there
    EXPECT_EQ(listProject(), (std::set<std::string>{"MyScene.c4d", "tex/wood.png"}));
}

TEST_F(ProjectSaveTest, DifferentFilesOfOneNameStayApart) {
    addImage(put("oak/wood.png", "oak"));
    addImage(put("elm/wood.png", "elm"));
    put("saved/MyScene/tex/wood.png", "from an earlier project");
    ASSERT_TRUE(save());
    const std::vector<std::string> names = getNames();
    ASSERT_EQ(names.size(), 2u);
    EXPECT_EQ(read(project + "/tex/" + names[0]), "elm");
    EXPECT_EQ(read(project + "/tex/" + names[1]), "oak");
    EXPECT_EQ(read(project + "/tex/wood.png"), "from an earlier project");
}

TEST_F(ProjectSaveTest, AllFramesOfASequenceAreCopiedUnderOneName) {
    for (const char* frame : {"0001", "0002", "0003", "0004"}) put(std::string("seq/tex.") + frame + ".png", frame);
    put("saved/MyScene/tex/tex.0002.png", "another picture");
    BaseShader* shader = addImage(home.path + "/seq/tex.0000.png"); // which is no file itself
    shader->SetParameter(bitmapShaderParam::firstFrame, 1);
    shader->SetParameter(bitmapShaderParam::lastFrame, 3);
    ASSERT_TRUE(save());
    EXPECT_EQ(getNames(), std::vector<std::string>{"tex_2.0000.png"});
    EXPECT_EQ(read(project + "/tex/tex_2.0003.png"), "0003");
    EXPECT_FALSE(fs::exists(project + "/tex/tex_2.0004.png"));
}

TEST_F(ProjectSaveTest, AnotherSceneInTheFolderIsKept) {
    put("saved/MyScene/MyScene.c4d", "years of work");
    ASSERT_TRUE(save());
    EXPECT_EQ(read(project + "/MyScene_2.c4d"), "years of work");
}

TEST_F(ProjectSaveTest, TexturesThatCannotBeCopiedKeepTheirPath) {
    GetActiveDocument()->SetDocumentPath(Filename(home.path + "/old"));
    const std::string found = put("old/tex/wood.png", "wood");
    addImage("/gone/stone.png");
    addImage("wood.png");
    put("saved/MyScene/tex", "a file where the folder should be");
    ASSERT_TRUE(save());
    EXPECT_EQ(getNames(), (std::vector<std::string>{found, "/gone/stone.png"}));
}

TEST_F(ProjectSaveTest, ASceneThatCannotBeSavedStaysOpenAsItWas) {
    const std::string wood = put("maps/wood.png", "wood");
    addImage(wood);
    BaseDocument* document = GetActiveDocument();
    fs::create_directories(project + "/MyScene.c4d/in the way");
    EXPECT_FALSE(save());
    EXPECT_EQ(GetActiveDocument(), document);
    EXPECT_EQ(getNames(), std::vector<std::string>{wood});
    EXPECT_EQ(read(wood), "wood");
}

} // namespace
