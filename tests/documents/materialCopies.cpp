// Copying objects and materials from one document to another.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/instanceColor.h"
#include "catalogues/pluginIds.h"
#include "core/files/texturePath.h"
#include "core/nodes/parameter.h"
#include "tests/support/host.h"

#include <filesystem>
#include <fstream>

using MaterialCopyTest = ModuleTest;

TEST_F(MaterialCopyTest, AnObjectBringsItsMixWithAllPartsAndNothingOfItsNeighbours) {
    enum : Int32 { firstPart = 1271, secondPart = 1272 };
    const auto makeDocument = [] {
        BaseDocument* document = BaseDocument::Alloc();
        InsertDocument(document);
        SetActiveDocument(document);
        return document;
    };
    const auto addMaterial = [](BaseDocument* document, Int32 type, const char* name) {
        BaseMaterial* material = BaseMaterial::Alloc(type);
        material->SetName(name);
        document->InsertMaterial(material);
        return material;
    };
    const auto namesIn = [](BaseDocument* document) {
        std::multiset<std::string> names;
        for (BaseMaterial* each = document->GetFirstMaterial(); each; each = each->GetNext())
            names.insert(each->GetName().ToUtf8());
        return names;
    };
    BaseDocument* source = makeDocument();
    BaseMaterial* mix = addMaterial(source, pluginId::LumoraMixMaterial, "mix");
    mix->GetDataInstance()->SetLink(firstPart, addMaterial(source, pluginId::LumoraMaterial, "red"));
    mix->GetDataInstance()->SetLink(secondPart, addMaterial(source, pluginId::LumoraMaterial, "blue"));
    BaseMaterial* other = addMaterial(source, pluginId::LumoraMaterial, "other");
    BaseObject *neighbour = BaseObject::Alloc(objectType::cube), *object = BaseObject::Alloc(objectType::cube);
    source->InsertObject(neighbour);
    source->InsertObject(object);
    for (const auto& [target, material] : {std::pair(object, mix), std::pair(neighbour, other)})
        static_cast<TextureTag*>(target->MakeTag(tagType::texture))->SetMaterial(material);

    AtomArray copied;
    copied.Append(object);
    copyNodes(source, copied);
    BaseDocument* target = makeDocument();
    for (Int32 paste = 1; paste <= 2; ++paste) {
        AtomArray pasted;
        ASSERT_TRUE(pasteNodes(target, &pasted));
        EXPECT_EQ(namesIn(target).count("other"), 0u);
        EXPECT_EQ(namesIn(target).count("red"), std::size_t(paste));
        BaseMaterial* copy = nullptr;
        for (BaseList2D* node : pasted)
            if (node->GetType() == pluginId::LumoraMixMaterial) copy = static_cast<BaseMaterial*>(node);
        ASSERT_TRUE(copy);
        for (const auto& [link, name] : {std::pair<Int32, const char*>(firstPart, "red"), {secondPart, "blue"}}) {
            const BaseList2D* part = getPrmLink(copy, link);
            ASSERT_TRUE(part) << paste;
            EXPECT_EQ(part->GetName(), name);
            EXPECT_EQ(part->GetDocument(), target);
        }
    }
    target->DoUndo();
    EXPECT_EQ(namesIn(target), (std::multiset<std::string>{"mix", "red", "blue"})); // of the first paste
}

TEST_F(MaterialCopyTest, ColorsAndHairComeFromTheCopies) {
    openText(R"(scene 1
        material "Lumora material" "striped" @striped {
            2517 = @color  shader "Instance color" @color { 1115 = 1  1116 = @inner }
        }
        material "Hair material" "brown" @brown {}
        object null "set" @set {
            object cube "inner" @inner { tag texture { 1010 = @striped } }
            object 1017305 "hair" { tag 1017729 { 1000 = @brown } }
        }
        select object @set
    )");
    BaseDocument* source = GetActiveDocument();
    AtomArray selected;
    source->GetActiveObjects(selected);
    copyNodes(source, selected);
    BaseDocument* target = BaseDocument::Alloc();
    InsertDocument(target);
    SetActiveDocument(target);
    CloseDocument(source);

    for (Int32 paste = 1; paste <= 2; ++paste) {
        ASSERT_TRUE(pasteNodes(target));
        BaseObject* copy = target->GetFirstObject()->GetDown();
        const BaseMaterial* material = static_cast<TextureTag*>(copy->GetTag(tagType::texture))->GetMaterial();
        ASSERT_TRUE(material && material->GetDocument() == target) << paste;
        EXPECT_EQ(getPrmLink(material->GetFirstShader(), nodes::instanceColor::sourceLink), copy) << paste;
        const BaseList2D* hair = getPrmLink(copy->GetNext()->GetFirstTag(), hairMaterialParam::material);
        EXPECT_TRUE(hair && hair->GetDocument() == target) << paste;
    }
}

// Both scenes have files beside them.
TEST_F(MaterialCopyTest, FilesBesideTheFormerSceneAreFoundFromTheOther) {
    const auto write = [&](const std::string& name, const std::string& text) {
        std::filesystem::create_directories(std::filesystem::path(home.path + "/" + name).parent_path());
        std::ofstream(home.path + "/" + name) << text;
    };
    for (const char* name : {"one/wood.png", "one/tex/host.png", "one/clones.csv"}) write(name, name);
    for (const char* scene : {"one/equal.png", "two/equal.png"}) write(scene, "the same");
    write("two/wood.png", "two/wood.png"); // another one
    write("two/other.c4d", "scene 1");
    write("one/card.c4d", R"(scene 1
        material "Lumora material" @card {
            2517 = @wood   shader "Image texture" @wood { 1100 = "wood.png" }
            2523 = @equal  shader "Image texture" @equal { 1100 = "equal.png" }
            2532 = @host   shader Bitmap @host { 1000 = file "./tex/host.png" }
        }
        object "Lumora Scatter" @clones {
            10002 = 3  10042 = file "clones.csv"
            object cube { tag texture { 1010 = @card } }
        }
        select object @clones
    )");
    ASSERT_TRUE(LoadFile(home.path + "/one/card.c4d"));
    BaseDocument* source = GetActiveDocument();
    const auto findImages = [](BaseDocument* document) { // as who renders them does
        std::set<std::string> paths;
        for (BaseShader* each = document->GetFirstMaterial()->GetFirstShader(); each; each = each->GetNext())
            if (each->GetType() == pluginId::ImageTexture) paths.insert(getImageTexturePath(document, each).ToUtf8());
        return paths;
    };
    EXPECT_EQ(findImages(source), (std::set<std::string>{home.path + "/one/equal.png", home.path + "/one/wood.png"}));
    AtomArray selected;
    source->GetActiveObjects(selected);
    copyNodes(source, selected);
    ASSERT_TRUE(LoadFile(home.path + "/two/other.c4d"));
    CloseDocument(source);
    BaseDocument* target = GetActiveDocument();
    ASSERT_TRUE(pasteNodes(target));

    AssetData files;
    MultiMessage(target, nodeMessage::collectAssets, &files);
    std::set<std::string> found;
    for (const AssetData::Asset& asset : files.GetAssets())
        found.insert(resolveTexturePath(target, asset.file, {}, true).ToUtf8().substr(home.path.size()));
    EXPECT_EQ(found,
              (std::set<std::string>{"/one/wood.png", "/two/equal.png", "/one/tex/host.png", "/one/clones.csv"}));
    EXPECT_EQ(findImages(target), (std::set<std::string>{home.path + "/one/wood.png", home.path + "/two/equal.png"}));
}
