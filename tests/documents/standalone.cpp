// The scene in the engine's own program.
#include "catalogues/pluginIds.h"
#include "core/dialogs.h"
#include "core/engine/deviceManager.h"
#include "core/liveRender.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderLink.h"
#include "core/pluginPrefs.h"
#include "core/updates.h"
#include "lumora.h"
#include "tests/support/host.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <set>

using StandaloneTest = ModuleTest;
namespace fs = std::filesystem;

TEST_F(StandaloneTest, ScenesAreSavedAndOpenedThere) {
    BaseDocument* document = BaseDocument::Alloc();
    document->InsertObject(BaseObject::Alloc(objectType::cube));
    InsertDocument(document);
    SetActiveDocument(document);
    initLumoraLive();
    const fs::path folder = GeGetC4DPath(hostFolder::preferencesFolder).GetString().ToUtf8();
    const std::string scene = (folder / "room.lms").string(), program = (folder / "lumora").string();

    bench::settle();
    for (const char* when : {"before the first send", "after a reset"}) {
        SCOPED_TRACE(when);
        editInStandalone({});
        ASSERT_TRUE(Lumora::ApiProjectManager::loadProject((home.path + "/temp.lms").c_str()));
        Lumora::ApiNodeArray meshes;
        Lumora::ApiProjectManager::rootNodeGraph()->findNodes(Lumora::NodeType::mesh, meshes, true);
        EXPECT_EQ(meshes.size(), 1u);
        liveController->StopAndResetRender();
    }

    answerFile(Filename(scene));
    answerYesNo(true);
    exportStandaloneScene("lms"); // nobody has said where the program is
    ASSERT_TRUE(fs::exists(scene));
    EXPECT_TRUE(outsideCalls().empty());

    std::ofstream(program) << "-";
    pluginPrefs->standalonePath = String(program);
    editInStandalone(String(scene));
    ASSERT_EQ(outsideCalls().size(), 1u);
    EXPECT_EQ(outsideCalls()[0].file, String(scene));

    ASSERT_TRUE(Lumora::ApiProjectManager::loadProject(scene.c_str()));
    EXPECT_TRUE(Lumora::ApiProjectManager::rootNodeGraph()->findFirstNode(Lumora::NodeType::renderTarget));

    answerFile(Filename((folder / "gone" / "room.lms").string()));
    exportStandaloneScene("lms");
    EXPECT_FALSE(fs::exists(folder / "gone"));
    EXPECT_EQ(liveController->renderState, stateIdle);

    deviceManager->renderFlags = {}; // nothing can be sent, and the engine holds a former scene
    answerFile(Filename((folder / "former.lms").string()));
    exportStandaloneScene("lms");
    EXPECT_FALSE(fs::exists(folder / "former.lms"));
}

TEST_F(StandaloneTest, MaterialsOfASceneFileComeIntoTheDocument) {
    constexpr Int32 kKind = 2509, kAlbedo = 2517, kPower = 1131;
    const auto open = [] {
        BaseDocument* document = BaseDocument::Alloc();
        InsertDocument(document);
        SetActiveDocument(document);
        return document;
    };
    BaseDocument* source = open();
    BaseMaterial* stone = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    stone->SetName("stone");
    source->InsertMaterial(stone);
    addShaderToLink(stone, kAlbedo, pluginId::MarbleTexture)->SetParameter(kPower, 0.75);
    BaseObject* cube = BaseObject::Alloc(objectType::cube);
    source->InsertObject(cube);
    static_cast<TextureTag*>(cube->MakeTag(tagType::texture))->SetMaterial(stone);
    BaseObject* labelled = BaseObject::Alloc(objectType::cube); // with the stone below itself, in a graph of its own
    source->InsertObject(labelled);
    BaseMaterial* label = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    label->SetName("label");
    source->InsertMaterial(label);
    addFloatTextureToLink(label, 2545, 0.5);
    for (BaseMaterial* each : {stone, label})
        static_cast<TextureTag*>(labelled->MakeTag(tagType::texture, labelled->GetLastTag()))->SetMaterial(each);
    initLumoraLive();
    const Filename file = GeGetC4DPath(hostFolder::preferencesFolder) + "stone.lms";
    answerFile(file);
    answerYesNo(false);
    exportStandaloneScene("lms");

    BaseDocument* target = open();
    answerFile(file);
    loadStandaloneScene();
    const BaseMaterial* loaded = nullptr;
    Int32 count = 0;
    for (const BaseMaterial* each = target->GetFirstMaterial(); each; each = each->GetNext(), ++count)
        if (each->GetName() == "stone") loaded = each;
    ASSERT_TRUE(loaded);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(getPrmInt(loaded, kKind, 0), 2510); // diffuse
    const BaseShader* marble = getShader(loaded, kAlbedo);
    ASSERT_TRUE(marble && marble->GetType() == pluginId::MarbleTexture);
    EXPECT_FLOAT_EQ(Float32(getPrmFloat(marble, kPower, 0)), 0.75F);

    EXPECT_TRUE(target->DoUndo());
    EXPECT_FALSE(target->GetFirstMaterial());
    EXPECT_TRUE(target->DoRedo());
    EXPECT_EQ(loaded->GetDocument(), target);
    EXPECT_EQ(getShader(loaded, kAlbedo), marble);
}

// Whether the document or the engine's own program left them without a name. Nothing else of the scene is a material.
TEST_F(StandaloneTest, MaterialsWithoutANameGetOne) {
    constexpr Int32 kAlbedo = 2515;
    const Vector red(1, 0, 0), blue(0, 0, 1);
    BaseDocument* document = BaseDocument::Alloc();
    InsertDocument(document);
    SetActiveDocument(document);
    BaseMaterial* material = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    material->SetName("");
    material->SetParameter(kAlbedo, red);
    document->InsertMaterial(material);
    BaseObject* light = BaseObject::Alloc(objectType::light);
    light->SetParameter(lightParam::type, Int32(lightType::area));
    for (BaseObject* object : {light, BaseObject::Alloc(objectType::cube), BaseObject::Alloc(objectType::sphere)})
        document->InsertObject(object);
    static_cast<TextureTag*>(document->GetFirstObject()->MakeTag(tagType::texture))->SetMaterial(material);
    initLumoraLive();
    const Filename file = GeGetC4DPath(hostFolder::preferencesFolder) + "nameless.lms";
    answerFile(file);
    answerYesNo(false);
    exportStandaloneScene("lms");
    auto* made =
        Lumora::ApiNode::create(Lumora::NodeType::diffuseMaterial, Lumora::ApiProjectManager::rootNodeGraph(), true);
    made->setPinValue(Lumora::Pin::diffuse, Lumora::Float3{0, 0, 1});
    ASSERT_TRUE(Lumora::ApiProjectManager::saveProjectAs(file.GetString().ToUtf8().c_str()));

    document = BaseDocument::Alloc();
    InsertDocument(document);
    SetActiveDocument(document);
    answerFile(file);
    loadStandaloneScene();
    std::string colors;
    std::set<std::string> names;
    for (const BaseMaterial* each = document->GetFirstMaterial(); each; each = each->GetNext()) {
        EXPECT_TRUE(!each->GetName().IsEmpty() && names.insert(each->GetName().ToUtf8()).second);
        const Vector color = getPrmVector(each, kAlbedo, {});
        colors += color == red ? 'r' : color == blue ? 'b' : '-';
    }
    std::ranges::sort(colors);
    EXPECT_EQ(colors, "br");
}

// The engine's folder for what packages bring is emptied some day.
TEST_F(StandaloneTest, ImagesOfAPackageStayWithItsMaterials) {
    constexpr Int32 kAlbedo = 2517, kFile = 1100;
    const Filename folder = GeGetC4DPath(hostFolder::preferencesFolder), image = folder + "moss.png";
    std::ofstream(image.GetString().ToUtf8()) << "moss";
    initLumoraLive();
    BaseDocument* document = BaseDocument::Alloc();
    InsertDocument(document);
    SetActiveDocument(document);
    BaseMaterial* stone = BaseMaterial::Alloc(pluginId::LumoraMaterial);
    document->InsertMaterial(stone);
    addShaderToLink(stone, kAlbedo, pluginId::ImageTexture)->SetParameter(kFile, image.GetString());
    BaseObject* cube = BaseObject::Alloc(objectType::cube);
    document->InsertObject(cube);
    static_cast<TextureTag*>(cube->MakeTag(tagType::texture))->SetMaterial(stone);
    answerFile(folder + "stone.ivex");
    answerYesNo(false);
    exportStandaloneScene("ivex");

    fs::remove(image.GetString().ToUtf8()); // another machine
    document = BaseDocument::Alloc();
    InsertDocument(document);
    SetActiveDocument(document);
    document->SetDocumentPath(Filename(home.path));
    BaseMaterial* other = BaseMaterial::Alloc(pluginId::LumoraMaterial); // whose image is elsewhere, whatever it says
    document->InsertMaterial(other);
    const String elsewhere =
        String(Lumora::ApiInfo::unpackedFolder() + "/../" + fs::path(home.path).filename().string() + "/plain.png");
    std::ofstream(home.path + "/plain.png") << "plain";
    BaseList2D* plain = addShaderToLink(other, kAlbedo, pluginId::ImageTexture);
    plain->SetParameter(kFile, elsewhere);
    answerFile(folder + "stone.ivex");
    loadStandaloneScene();
    EXPECT_EQ(getPrmString(plain, kFile), elsewhere);
    ASSERT_NE(document->GetFirstMaterial(), other);
    const BaseShader* texture = getShader(document->GetFirstMaterial(), kAlbedo);
    ASSERT_TRUE(texture);
    const String kept = getPrmString(texture, kFile);
    EXPECT_TRUE(kept.StartsWith(String(home.path) + "/tex/")) << kept.ToUtf8();
    EXPECT_TRUE(fs::exists(kept.ToUtf8()));

    const std::string own = home.path + "/plain.png"; // it stays there, also when the engine has no such folder
    plain->SetParameter(kFile, String(own));
    setenv("TMPDIR", (home.path + "/gone").c_str(), true);
    ASSERT_TRUE(Lumora::ApiInfo::unpackedFolder().empty());
    answerFile(folder + "stone.ivex");
    loadStandaloneScene();
    EXPECT_EQ(getPrmString(plain, kFile), String(own));
    EXPECT_FALSE(fs::exists(home.path + "/tex" + own));
}
