// The texture manager: what it lists, and replacing parts of file names.
#include "catalogues/nodes/ids.h"
#include "catalogues/nodes/tags.h"
#include "catalogues/pluginIds.h"
#include "core/messages.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/nodes/undo.h"
#include "tests/support/document.h"

namespace {

class TextureWindowTest : public DocumentTest {
protected:
    enum : Int32 { window = 11994, tree = 13769, replaceButton = 13235, replaceFrom, filterText, memoryText = 13253 };
    enum : Int32 { updateButton = 13232, replaceTo = 13241, autoUpdate = 13258, imagePath = 1100, albedoLink = 2517 };

    std::string makeImage(const char* name, Int32 size) const {
        const AutoFree<BaseBitmap> image(BaseBitmap::Alloc());
        image->Init(size, size);
        const Filename file = GeGetC4DPath(hostFolder::preferencesFolder) + name;
        EXPECT_EQ(image->Save(file, fileFormat::FILTER_PNG, nullptr, 0), imageResult::IMAGERESULT_OK);
        return file.GetString().ToUtf8();
    }
    BaseShader* useImage(const std::string& file) const { // in a material on an object
        BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
        document->InsertMaterial(material);
        BaseObject* object = BaseObject::Alloc(objectType::cube);
        document->InsertObject(object);
        static_cast<TextureTag*>(object->MakeTag(tagType::texture))->SetMaterial(material);
        return addImageTextureToLink(material, albedoLink, file);
    }
    GeDialog* open() const {
        SpecialEventAdd(18030);
        bench::settle();
        bench::runFor(3000);
        return bench::findWindow(window);
    }
};

} // namespace

TEST_F(TextureWindowTest, CountsEachFileOnceAndReplacesNamesInOneStep) {
    const std::string wood = makeImage("wood.png", 1024), stone = makeImage("stone.png", 512);
    BaseShader *first = useImage(wood), *second = useImage(wood);
    useImage("gone.png");
    GeDialog* manager = open();
    ASSERT_TRUE(manager);
    EXPECT_EQ(bench::look(*manager, memoryText).text, "VRam Usage:4Mb   Used Texture Count:2");

    ASSERT_TRUE(bench::type(*manager, replaceFrom, "wood") && bench::type(*manager, replaceTo, "stone"));
    EXPECT_EQ(getPrmString(first, imagePath), String(wood)); // only shown so far
    ASSERT_TRUE(bench::press(*manager, replaceButton));
    bench::settle();
    bench::runFor(3000);
    EXPECT_EQ(getPrmString(first, imagePath), String(stone));
    EXPECT_EQ(getPrmString(second, imagePath), String(stone));
    EXPECT_EQ(bench::look(*manager, memoryText).text, "VRam Usage:1Mb   Used Texture Count:2");
    document->DoUndo();
    EXPECT_EQ(getPrmString(first, imagePath), String(wood));
    EXPECT_EQ(getPrmString(second, imagePath), String(wood));
    ASSERT_TRUE(bench::press(*manager, updateButton));
    bench::runFor(1000);
    EXPECT_EQ(bench::look(*manager, memoryText).text, "VRam Usage:4Mb   Used Texture Count:2"); // and shows them again
    ASSERT_TRUE(bench::press(*manager, replaceButton)); // works on the names as they are now
    EXPECT_EQ(getPrmString(first, imagePath), String(stone));
    ASSERT_TRUE(bench::type(*manager, replaceFrom, "stone") && bench::type(*manager, replaceTo, "old/stone2"));
    for (Int32 click = 0; click < 2; ++click) {
        ASSERT_TRUE(bench::press(*manager, replaceButton));
        EXPECT_TRUE(getPrmString(first, imagePath).Contains("/old/stone2.png"));
    }

    CloseDocument(document);
    bench::settle();
    bench::runFor(3000);
    EXPECT_TRUE(bench::closeWindow(*manager));
    bench::settle();
    EXPECT_FALSE(bench::findWindow(window));
}

TEST_F(TextureWindowTest, ListsWhatUndoBringsBackAndWhatEachSkyUses) {
    const BaseList2D* texture = useImage(makeImage("wood.png", 1024));
    document->InsertObject(BaseObject::Alloc(objectType::sky)); // a plain one before the other
    BaseObject* sky = BaseObject::Alloc(objectType::sky);
    document->InsertObject(sky, nullptr, document->GetFirstObject());
    addImageTextureToLink(sky->MakeTag(pluginId::LumoraEnvironmentTag), nodes::environmentTagParam::texture,
                          makeImage("sky.png", 512));
    GeDialog* manager = open();
    ASSERT_TRUE(manager);
    const auto countUsed = [&] {
        EventAdd();
        bench::settle();
        bench::runFor(1000);
        const std::string text = bench::look(*manager, memoryText).text.ToUtf8();
        return text.substr(text.rfind(':') + 1);
    };
    const auto countShown = [&] { // beside the list
        AtomArray shown;
        manager->FindCustomGui<DescriptionGui>(13250, customGui::CUSTOMGUI_DESCRIPTION)->GetShown(shown);
        return shown.GetCount();
    };
    EXPECT_EQ(countUsed(), "2");
    ASSERT_TRUE(bench::click(*bench::findArea(*manager, tree), {60, 55})); // the second row
    bench::runFor(1000);
    EXPECT_EQ(countShown(), 1);
    {
        const UndoStep step(document);
        BaseMaterial* material = document->GetFirstMaterial();
        document->AddUndo(undo::UNDOTYPE_DELETE, material);
        material->Remove();
    }
    EXPECT_EQ(countUsed(), "1");
    EXPECT_EQ(countShown(), 0);
    document->DoUndo();
    ASSERT_TRUE(bench::press(*manager, updateButton));
    EXPECT_EQ(countUsed(), "2");

    // What the filter hides is not renamed.
    ASSERT_TRUE(bench::type(*manager, filterText, "sky") && bench::type(*manager, replaceFrom, ".png") &&
                bench::type(*manager, replaceTo, ".jpg") && bench::press(*manager, replaceButton));
    EXPECT_TRUE(getPrmString(texture, imagePath).Contains("wood.png"));
    ASSERT_TRUE(bench::type(*manager, filterText, "") && bench::press(*manager, replaceButton));
    EXPECT_TRUE(getPrmString(texture, imagePath).Contains("wood.jpg"));
}

TEST_F(TextureWindowTest, FollowsTheActiveDocumentAndEachEditWhenAskedTo) {
    useImage(makeImage("wood.png", 1024));
    GeDialog* manager = open();
    ASSERT_TRUE(manager);
    const auto textAfterAWhile = [&] {
        EventAdd();
        bench::settle();
        bench::runFor(3000);
        return bench::look(*manager, memoryText).text;
    };
    document = BaseDocument::Alloc();
    InsertDocument(document);
    SetActiveDocument(document);
    BaseShader* stone = useImage(makeImage("stone.png", 512));
    EXPECT_EQ(textAfterAWhile(), "VRam Usage:4Mb   Used Texture Count:1");
    ASSERT_TRUE(bench::press(*manager, updateButton));
    EXPECT_EQ(textAfterAWhile(), "VRam Usage:1Mb   Used Texture Count:1");

    stone->SetParameter(DescID(imagePath), GeData(String(makeImage("rock.png", 1024))));
    addImageTextureToLink(document->GetFirstMaterial(), nodes::universalMaterial::bumpLink,
                          makeImage("relief.png", 1024));
    EXPECT_EQ(textAfterAWhile(), "VRam Usage:1Mb   Used Texture Count:1");
    ASSERT_TRUE(bench::chooseMenu(*manager, autoUpdate));
    EXPECT_EQ(textAfterAWhile(), "VRam Usage:8Mb   Used Texture Count:2");
}

TEST_F(TextureWindowTest, ShowsEditsWhileItStillReadsPictures) {
    constexpr Int32 kMany = 200;
    std::vector<BaseShader*> textures;
    std::string file;
    for (Int32 i = 0; i < kMany; ++i)
        textures.push_back(useImage(file = makeImage(("tile" + std::to_string(i) + ".png").c_str(), 8)));
    SpecialEventAdd(18030);
    bench::settle();
    GeDialog* manager = bench::findWindow(window);
    ASSERT_TRUE(manager);
    const auto countUsed = [&] {
        bench::runFor(300);
        const std::string text = bench::look(*manager, memoryText).text.ToUtf8();
        return text.substr(text.rfind(':') + 1);
    };
    EXPECT_EQ(countUsed(), "200");
    ASSERT_TRUE(bench::chooseMenu(*manager, autoUpdate));
    textures.front()->SetParameter(DescID(imagePath), GeData(String(file)));
    EventAdd();
    bench::settle();
    EXPECT_EQ(countUsed(), "199");
}

TEST_F(TextureWindowTest, ListsBakedShadersAlsoWithoutALiveRender) {
    SpecialEventAdd(privateMessage::startEngine);
    bench::settle();
    BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    document->InsertMaterial(material);
    BaseShader* unknown = BaseShader::Alloc(shaderType::textureShader1011111);
    material->InsertShader(unknown);
    material->SetParameter(albedoLink, GeData(BaseLink(unknown)));
    BaseObject* object = BaseObject::Alloc(objectType::cube);
    document->InsertObject(object);
    static_cast<TextureTag*>(object->MakeTag(tagType::texture))->SetMaterial(material);
    GeDialog* manager = open();
    ASSERT_TRUE(manager);
    EXPECT_EQ(bench::look(*manager, memoryText).text, "VRam Usage:64Kb   Used Texture Count:1"); // 128 * 128 pixels
}
